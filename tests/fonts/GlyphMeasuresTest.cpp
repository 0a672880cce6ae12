/*
 * Checks advances, bounding boxes, vertical positions, carets in ligatures and optical margins of
 * glyphs. Expected values come from the fonts' own 'hmtx' and 'vmtx' tables and from the known
 * shapes of the fixtures, scaled from an em of 1000 to the size of the font. Later tests replace
 * single tables, written with TableWriter, to reach cases that the fixtures lack, such as glyphs
 * without width, negative advances and positioning features. Boxes are compared through IsRect,
 * with a small tolerance.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>
#include <quillet/QLFontDescriptor.h>

#include <cmath>

#include "faces/TInstanceFont.h"
#include "support/Fonts.h"

namespace {

constexpr double kSize = 20, kUnitsPerEm = 1000;

// Turns edges into origin and size, since shapes are easier to state by their edges: Box(50, 0,
// 450, 700) is 400 wide and 700 high.
DRRect Box(double left, double bottom, double right, double top) {
  return {{left, bottom}, {right - left, top - bottom}};
}

MATCHER_P(IsRect, expected, "") {
  const double* actual = &arg.origin.x;
  const double* wanted = &expected.origin.x;
  for (int i = 0; i < 4; ++i) {
    // Written as a negation so that a NaN counts as a mismatch; a plain test for too large a
    // difference would let it pass.
    if (!(std::abs(actual[i] - wanted[i]) < 1e-9)) {
      *result_listener << "(" << arg.origin.x << ", " << arg.origin.y << ", " << arg.size.width << ", "
                       << arg.size.height << ")";
      return false;
    }
  }
  return true;
}

// One of the tables 'hmtx' and 'vmtx'.
double AdvanceIn(const TBaseFont& face, uint16_t glyph, bool vertical) {
  const auto header = face.CopyTable(vertical ? Tag("vhea") : Tag("hhea"));
  const auto metrics = face.CopyTable(vertical ? Tag("vmtx") : Tag("hmtx"));
  // Byte 34 of either header has the number of full records. Glyphs beyond the last record share
  // its advance.
  const size_t last = TableView(header.get()).u16(34) - 1u;
  // A record has four bytes, the advance and then a bearing, of which only the advance is read.
  return TableView(metrics.get()).u16(std::min<size_t>(glyph, last) * 4);
}

// All glyphs of five kinds of fonts, against the numbers in their tables and the shapes that were drawn.
TEST(GlyphMeasures, AgreeWithTheFont) {
  struct Case {
    const char* font;
    bool vertical;
    std::vector<DRRect> boxes;
    // Zero means that the face is used as it is, without making an instance.
    double weight = 0;        // of an instance
    // Units by which the weight widens glyphs 2 and 3, whose advances in the table are those of
    // the default instance. At 900 it is 300 units, or 6 points at this size.
    double widerLetters = 0;  // than in the tables
  };
  const DRRect notdef = Box(50, 0, 450, 700), space = {}, a = Box(20, 0, 580, 700), x = Box(30, 0, 470, 500);
  // The place in the list is the number of the glyph. The two kinds of outlines differ in glyphs 3
  // and 5.
  const std::vector<DRRect> trueType = {notdef, space, a, Box(0, 0, 600, 350), x, Box(20, 0, 580, 950)};
  const std::vector<DRRect> cff = {notdef, space, a, Box(0, 0, 600, 525), x, Box(0, -100, 1000, 900)};
  const Case cases[] = {
      {"Plain.ttf", false, trueType},
      {"Upright.otf", false, cff},
      {"Variable.ttf",
       false,
       {notdef, space, Box(20, 0, 880, 700), Box(0, 0, 900, 350), Box(30, 0, 470, 530)},
       900,
       300},
      {"Collection.ttc#postscript-name=Plain-Bold", false, trueType},
      {"Upright.otf", true, cff},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.font) + (c.vertical ? ", vertical" : ""));
    TPLRef<TBaseFont> face = FixtureFace(c.font);
    if (c.weight) {
      const auto weight = PLNumber::Make(c.weight), axis = PLNumber::Make(Tag("wght"));
      face = PLMake<TInstanceFont>(*face, PLDictionary::Make({{axis.get(), weight.get()}}));
    }
    const auto font = c.vertical ? VerticalFont(face, kSize) : FontOf(face, kSize);
    const double scale = kSize / kUnitsPerEm;
    const auto count = long(c.boxes.size());
    // Stops here on a mismatch, because the loop uses the glyph as an index into the boxes.
    ASSERT_EQ(QLFontGetGlyphCount(font), count);

    double sum = 0;
    for (uint16_t glyph = 0; glyph < count; ++glyph) {
      SCOPED_TRACE(glyph);
      const double wider = glyph == 2 || glyph == 3 ? c.widerLetters : 0;
      const double advance = (AdvanceIn(*face, glyph, c.vertical) + wider) * scale;
      // Starts with impossible values, so that a height of 0 below must have been written by the
      // call.
      DRSize size{-1, -1};
      EXPECT_NEAR(QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, &glyph, &size, 1), advance,
                  1e-9);
      EXPECT_NEAR(size.width, advance, 1e-9);
      EXPECT_EQ(size.height, 0);
      sum += advance;

      DRRect expected = DRRectApplyAffineTransform(c.boxes[glyph], {scale, 0, 0, scale, 0, 0});
      if (c.vertical) {
        // Turned to the left, with the middle of the glyph's width on the line and its origin at the pen.
        const double origin = glyph == 2 ? 850 : 880, width = AdvanceIn(*face, glyph, false);
        // Glyph 2 is 600 wide and has its origin at 850. Its box from 20 to 580 and up to 700
        // becomes x from (850 - 700) * 0.02 = 3 to 17, and y from (20 - 300) * 0.02 = -5.6 to 5.6.
        expected = DRRectApplyAffineTransform(c.boxes[glyph],
                                              {0, scale, -scale, 0, origin * scale, -width / 2 * scale});
      }
      DRRect box;
      EXPECT_THAT(QLFontGetBoundingRectsForGlyphs(font, kQLFontOrientationDefault, &glyph, &box, 1),
                  IsRect(expected));
      EXPECT_THAT(box, IsRect(expected));
      for (const uint32_t style : {0u, 5u}) {
        box = QLFontGetTransformedBoundingRectsForGlyphsAndStyle(font, kQLFontOrientationDefault, style,
                                                                 nullptr, &glyph, nullptr, 1);
        // Here an empty box comes back as zeros, whereas the call above keeps the place to which
        // the transform moved it. For vertical text the two differ.
        EXPECT_THAT(box, IsRect(DRRectIsEmpty(expected) ? DRRect() : expected)) << "style " << style;
      }
    }
    // Lists six glyphs, but the call takes only as many as the font has; the variable font has
    // five.
    const std::vector<uint16_t> glyphs = {0, 1, 2, 3, 4, 5};
    EXPECT_NEAR(QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, glyphs.data(), nullptr, count),
                sum, 1e-9);
  }
}

// At 13 points the "x" is 6.5 wide, halfway between whole points, so each kind of rounding shows
// in the result.
TEST(GlyphMeasures, FollowSizeMatrixAndStyle) {
  const auto face = FixtureFace("Plain.ttf");
  const DRAffineTransform wide{2, 0, 0, 1, 0, 0}, leaning{1, 0, 0.25, 1, 0, 0};
  const auto fixed = PLNumber::Make(7.6);
  const auto plain = FontOf(face, 13), stretched = FontOf(face, 13, &wide),
             slanted = FontOf(face, 13, &leaning);
  const auto monospaced = FontOf(face, 13, nullptr, {{kQLFontFixedAdvanceAttribute, fixed.get()}});
  struct Case {
    const char* what;
    const QLFont* font;
    uint32_t style;
    const DRAffineTransform* matrix;
    double advance;  // of "x", which is half an em wide
  };
  // Style 5 keeps fractions and style 1 rounds to whole points. Rounding comes after the font's
  // matrix: 6.5 * 2 stays 13, while rounding first would give 7 * 2 = 14. Slanting moves only what
  // lies above the baseline and leaves the advance alone. A fixed advance of 7.6 is rounded like
  // others, to 8.
  const Case cases[] = {
      {"ideal", plain, 5, nullptr, 6.5},
      {"to whole points", plain, 1, nullptr, 7},
      {"fitted to pixels", plain, 0, nullptr, 7},
      {"fitted to parts of pixels", plain, 4, nullptr, 6.5},
      {"stretched by the font", stretched, 5, nullptr, 13},
      {"fitted after stretching", stretched, 0, nullptr, 13},
      {"stretched by the caller", plain, 5, &wide, 13},
      {"slanted", slanted, 5, nullptr, 6.5},
      {"fixed", monospaced, 5, nullptr, 7.6},
      {"fixed to whole points", monospaced, 1, nullptr, 8},
  };
  const uint16_t x = 4;
  for (const Case& c : cases) {
    EXPECT_DOUBLE_EQ(QLFontGetTransformedAdvancesForGlyphsAndStyle(c.font, kQLFontOrientationDefault, c.style,
                                                                   c.matrix, &x, nullptr, 1),
                     c.advance)
        << c.what;
    // The call below has no parameter for a matrix, so the row with the caller's matrix cannot be
    // compared.
    if (c.matrix) continue;
    DRSize size;
    QLFontGetUnsummedAdvancesForGlyphsAndStyle(c.font, kQLFontOrientationDefault, c.style, &x, &size, 1);
    EXPECT_DOUBLE_EQ(size.width, c.advance) << c.what;
  }
  DRRect box = QLFontGetBoundingRectsForGlyphs(slanted, kQLFontOrientationDefault, &x, nullptr, 1);
  // The lean adds a quarter of the height to x. The top is at half an em, so the right edge moves
  // by 0.125 em, while the lower left corner stays on the baseline.
  EXPECT_THAT(box, IsRect(Box(0.03 * 13, 0, (0.47 + 0.25 * 0.5) * 13, 6.5)));
}

// Marks and other glyphs without a width keep it, whatever is done to the others.
TEST(GlyphMeasures, LeaveGlyphsWithoutAdvanceAlone) {
  std::string widths;
  // Writes six records of 'hmtx', high byte first, each with a bearing of zero. Glyph 2 gets the
  // width 0.
  for (const int width : {500, 250, 0, 650, 500, 1000}) widths += {char(width >> 8), char(width), 0, 0};
  const auto face = FixtureFace("Plain.ttf", {{Tag("hmtx"), widths}});
  const auto track = PLNumber::Make(100), fixed = PLNumber::Make(9.0);
  const uint16_t glyphs[] = {2, 4};
  DRSize advances[2];
  const auto tracked = FontOf(face, 10, nullptr, {{kQLFontUnscaledTrackingAttribute, track.get()}});
  // Glyph 4 has 5 points and gets 100 units of tracking, which is 1 more at this size. Tracking on
  // glyph 2 as well would make the sum 7.
  EXPECT_DOUBLE_EQ(QLFontGetAdvancesForGlyphs(tracked, kQLFontOrientationDefault, glyphs, advances, 2), 6);
  EXPECT_EQ(advances[0].width, 0);
  const auto monospaced = FontOf(face, 10, nullptr, {{kQLFontFixedAdvanceAttribute, fixed.get()}});
  // Only glyph 4 takes the fixed advance; with both it would be 18.
  EXPECT_EQ(QLFontGetAdvancesForGlyphs(monospaced, kQLFontOrientationDefault, glyphs, advances, 2), 9);
  EXPECT_EQ(advances[0].width, 0);
}

// Some old fonts have a negative advance, though the format has none.
TEST(GlyphMeasures, MayStepBack) {
  std::string widths;
  // The two bytes of -53 are FF CB, which read without a sign would be 65483.
  for (const int width : {500, 250, -53, 650, 500, 1000}) widths += {char(width >> 8), char(width), 0, 0};
  // At a size of 1000 one unit is one point, so the expected value is the number in the table.
  const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("hmtx"), widths}}), 1000);
  const uint16_t glyph = 2;
  EXPECT_EQ(QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, &glyph, nullptr, 1), -53);
}

TEST(GlyphMeasures, TellWhereVerticalTextHasItsGlyphs) {
  const auto face = FixtureFace("Upright.otf");
  const uint16_t a = 2;
  DRSize translation;
  QLFontGetVerticalTranslationsForGlyphs(VerticalFont(face, 10), &a, &translation, 1);
  // The glyph is moved left by half of its width of 600 units and down by its vertical origin of
  // 850, which makes 3 and 8.5 points.
  EXPECT_DOUBLE_EQ(translation.width, -3);
  EXPECT_DOUBLE_EQ(translation.height, -8.5);
  // An orientation that is asked for outranks that of the font, in both directions: a vertical
  // font gives the width of 6, a horizontal one the vertical advance of 9.
  EXPECT_EQ(QLFontGetAdvancesForGlyphs(VerticalFont(face, 10), kQLFontOrientationHorizontal, &a, nullptr, 1),
            6);
  EXPECT_EQ(QLFontGetAdvancesForGlyphs(FontOf(face, 10), kQLFontOrientationVertical, &a, nullptr, 1), 9);
}

// A space beside a letter does not widen the box around both, and nothing has the box of nothing.
TEST(GlyphMeasures, UniteWhatShows) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  const uint16_t glyphs[] = {1, 2, 1};
  const auto orientation = kQLFontOrientationDefault;
  // The boxes are united as if each glyph stood at the origin. Advances play no part, or the space
  // in front would move the letter's box to the right.
  EXPECT_THAT(QLFontGetBoundingRectsForGlyphs(font, orientation, glyphs, nullptr, 3),
              IsRect(Box(0.2, 0, 5.8, 7)));
  // For no glyphs this call and the optical one give the null rectangle, while the transformed
  // variant gives one of zeros.
  EXPECT_TRUE(DRRectIsNull(QLFontGetBoundingRectsForGlyphs(font, orientation, glyphs, nullptr, 0)));
  EXPECT_EQ(
      QLFontGetTransformedBoundingRectsForGlyphsAndStyle(font, orientation, 5, nullptr, glyphs, nullptr, 0),
      DRRect());
  EXPECT_TRUE(DRRectIsNull(QLFontGetOpticalBoundsForGlyphs(font, glyphs, nullptr, 0, 0)));
  EXPECT_TRUE(DRRectIsNull(QLFontGetBoundingRectsForGlyphs(nullptr, orientation, glyphs, nullptr, 1)));
  EXPECT_EQ(QLFontGetAdvancesForGlyphs(nullptr, orientation, glyphs, nullptr, 1), 0);
}

// --- Carets and margins

TEST(GlyphMeasures, FindCaretsInsideLigatures) {
  const auto value = [](std::initializer_list<int> fields) { return TableWriter().u16(fields); };
  // A coverage table with glyph 2 alone, so that glyph 3 has no carets at the end of the test.
  const TableWriter coverage = value({1, 1, 2});
  TableWriter ligature;
  // Three carets: at 200 units, at point 2 of the outline, and at a point 0x8000 that the outline
  // does not have.
  ligature.u16({3}).offset16(value({1, 200})).offset16(value({2, 2})).offset16(value({2, 0x8000}));
  TableWriter list;
  // The list of ligatures holds its coverage, a count of one and that ligature; 'GDEF' refers to
  // it in its fourth offset.
  list.offset16(coverage).u16({1}).offset16(ligature);
  TableWriter gdef;
  gdef.u16({1, 0, 0, 0}).offset16(list).u16({0});
  const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("GDEF"), BytesOf(gdef)}}), 10);
  double positions[] = {-1, -1, -1, -1};
  // The third caret is counted although it has no position, and its place in the array keeps the
  // -1.
  EXPECT_EQ(QLFontGetLigatureCaretPositions(font, 2, positions, 4), 3);
  EXPECT_THAT(positions, testing::ElementsAre(2, 5.8, -1, -1)) << "the second is a corner of the outline";
  // Null with a length of 0 asks for the number of carets. Null with a length of 3 has no room for
  // them and gives 0.
  EXPECT_EQ(QLFontGetLigatureCaretPositions(font, 2, nullptr, 0), 3);
  EXPECT_EQ(QLFontGetLigatureCaretPositions(font, 2, nullptr, 3), 0);
  EXPECT_EQ(QLFontGetLigatureCaretPositions(font, 3, positions, 4), 0);
}

TEST(GlyphMeasures, LetSomeGlyphsHangOverTheMargins) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  const uint16_t glyphs[] = {2, 4};
  DRRect boxes[2];
  QLFontGetOpticalBoundsForGlyphs(font, glyphs, boxes, 2, 0);
  const double ascent = QLFontGetAscent(font), descent = QLFontGetDescent(font);
  // Without features for the margins, the box is as wide as the advance and as high as the line.
  EXPECT_THAT(boxes[0], IsRect(Box(0, -descent, 6, ascent)));

  // Glyph 2 loses 50 units on the left, glyphs 2 and 4 lose 30 on the right.
  const auto single = [](const TableWriter& subtable) {
    // A lookup of type 1, for single adjustments, with no flags and one subtable.
    return TableWriter().u16({1, 0, 1}).offset16(subtable);
  };
  TableWriter left, right;
  // The one value for the covered glyph is a horizontal placement. Moving glyph 2 by 50 to the
  // left means that its left edge counts from 0.5 points.
  left.u16({1}).offset16(TableWriter().u16({1, 1, 2})).u16({1, -50});
  // Format 2 has values of its own for glyphs 2 and 4: a placement, 7 or 8, and an advance of -30.
  // Only the advance counts for the right margin; the placements must not show in the boxes.
  right.u16({2}).offset16(TableWriter().u16({1, 2, 2, 4})).u16({5, 2, 7, -30, 8, -30});
  TableWriter lookups, features, scripts, gpos;
  lookups.u16({2}).offset16(single(left)).offset16(single(right));
  // Feature 0 uses lookup 0 and feature 1 uses lookup 1, so the order of the two must match that
  // of the lookups above.
  features.u16({2}).u32(Tag("lfbd")).offset16(TableWriter().u16({0, 1, 0}));
  features.u32(Tag("rtbd")).offset16(TableWriter().u16({0, 1, 1}));
  TableWriter script;
  // The default language has no required feature, hence 0xFFFF, and lists features 0 and 1. The 0
  // after it says that there are no other languages.
  script.offset16(TableWriter().u16({0, 0xFFFF, 2, 0, 1})).u16({0});
  scripts.u16({1}).u32(Tag("DFLT")).offset16(script);
  gpos.u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups);
  const auto hanging = FontOf(FixtureFace("Plain.ttf", {{Tag("GPOS"), BytesOf(gpos)}}), 10);
  QLFontGetOpticalBoundsForGlyphs(hanging, glyphs, boxes, 2, 0);
  EXPECT_THAT(boxes[0], IsRect(Box(0.5, -descent, 5.7, ascent)));
  // Glyph 4 loses 0.3 of its 5 points on the right and, not being covered by the left feature,
  // nothing on the left.
  EXPECT_THAT(boxes[1], IsRect(Box(0, -descent, 4.7, ascent)));
}

}  // namespace
