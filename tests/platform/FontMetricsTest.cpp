/*
 * Measures glyphs and lines and compares them with numbers worked out by hand for the fixtures, or
 * with the raw tables of fonts installed on the machine. Most values are in font units, 1000 to
 * the em in the fixtures; points appear only where a matrix is passed. The last tests look at side
 * effects of measuring: floating-point flags, and how many FreeType faces stay open.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cfenv>
#include <filesystem>

#include "platform/facereader/FreeTypeFace.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPath.h"
#include "support/Bytes.h"
#include "support/SfntFile.h"

namespace {

std::string Fixture(const std::string& name) { return std::string(TEST_FONTS "/") + name; }

// The result stays 0, the number of the missing glyph, when the font doesn't map the character.
uint16_t GlyphOf(const DRFont* font, char32_t character) {
  uint16_t glyph = 0;
  FRFontGetGlyphsForCharacterRange(font->parserFont, character, 1, &glyph);
  return glyph;
}

// Starts at -1, which no case expects, so a call that writes nothing can't pass for a width of 0.
double WidthOf(const DRFont* font, uint16_t glyph) {
  double width = -1;
  FRFontGetGlyphIdealAdvanceWidths(font->parserFont, &glyph, &width, 1);
  return width;
}

// Expected values follow from the shapes that the fixtures are drawn with.
TEST(FontMetrics, GlyphsAreMeasuredByTheirCurves) {
  // Widths and boxes of variations are worked out from the two ends. Weight 500 takes two fifths
  // of the change: the A is 600 + 0.4 × 300 = 720 wide and its box 560 + 0.4 × 300 = 680. The
  // pixel font's A is 6/8 of 1000, so 750. The B with a quadratic curve reaches 350, half of 700,
  // and the cubic one 525, three quarters of it.
  const struct {
    const char* file;
    std::vector<FRAxisValue> at;
    char32_t character;
    double width;
    DRRect box;
    const char* why;
  } cases[] = {
      {"Plain.ttf", {}, 'A', 600, {{20, 0}, {560, 700}}, "straight lines"},
      {"Plain.ttf",
       {},
       'B',
       650,
       {{0, 0}, {600, 350}},
       "a quadratic curve bulges half way to its control point"},
      {"Plain.ttf", {}, ' ', 250, {}, "nothing to see"},
      {"Plain.ttf", {}, 0x1F600, 1000, {{20, 0}, {560, 950}}, "a glyph made of others"},
      {"Upright.otf", {}, 'B', 650, {{0, 0}, {600, 525}}, "a cubic curve, three quarters"},
      {"Pixels.bdf", {}, 'A', 750, {}, "six pixels of eight to the em, and no outline"},
      {"Variable.ttf", {}, 'A', 600, {{20, 0}, {560, 700}}, "standard coordinates"},
      {"Variable.ttf", {{Tag("wght"), 900}}, 'A', 900, {{20, 0}, {860, 700}}, "the heaviest"},
      {"Variable.ttf",
       {{Tag("wght"), 500}},
       'A',
       720,
       {{20, 0}, {680, 700}},
       "a fifth of the way bent to two fifths"},
      {"Unnamed.ttf",
       {{Tag("wght"), 500}},
       'A',
       720,
       {{20, 0}, {680, 700}},
       "widths without a table of their own"},
      {"Unnamed.ttf", {{Tag("slnt"), -6}}, 'x', 500, {{60, 0}, {440, 500}}, "half slanted"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.why);
    const auto face = DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture(test.file)))[0];
    const auto font = DRFontCreateWithVariations(face, test.at);
    const uint16_t glyph = GlyphOf(font, test.character);
    EXPECT_EQ(WidthOf(font, glyph), test.width);
    EXPECT_EQ(FRFontGetGlyphIdealBounds(font->parserFont, glyph), test.box);

    const DRAffineTransform twelvePoints{0, 12, -12, 0, 1, 0};  // and a quarter turn
    // The box is in thousandths of an em while the device matrix scales a whole em, hence 0.012
    // for 12. The turn swaps the sides: a box of 560 by 700 becomes 8.4 wide and 6.72 high.
    const DRRect turned = DRRectApplyAffineTransform(test.box, {0, 0.012, -0.012, 0, 1, 0});
    const DRRect device = FRFontGetGlyphDeviceBounds(font->parserFont, twelvePoints, glyph);
    const auto path = DRFontCreateGlyphPath(font, glyph, nullptr);
    // The space and the bitmap letter have no outline, so there is no path at all, not an empty
    // one.
    if (test.box == DRRect{}) {
      EXPECT_EQ(device, DRRect{});
      EXPECT_FALSE(path);
    } else {
      EXPECT_NEAR(device.origin.x, turned.origin.x, 1e-9);
      EXPECT_NEAR(device.size.height, turned.size.height, 1e-9);
      // The path was made without a matrix, so its box is in font units and has to match exactly.
      EXPECT_EQ(DRPathGetBoundingBox(path), test.box);
    }
  }
}

// The raw bytes of the machine's fonts, read here without the library's readers of widths and outlines.
TEST(FontMetrics, AgreeWithTheTablesOfInstalledFonts) {
  for (const char* path : {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                           "/usr/share/fonts/truetype/dejavu/DejaVuSerif-BoldItalic.ttf",
                           "/usr/share/fonts/truetype/noto/NotoSansMongolian-Regular.ttf",
                           "/usr/share/fonts/truetype/noto/NotoNastaliqUrdu-Regular.ttf",
                           "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf",
                           "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc"}) {
    SCOPED_TRACE(path);
    // Fonts that aren't installed are skipped, so on a machine with none of them this test checks
    // nothing.
    if (!std::filesystem::exists(path)) continue;
    const auto font = DRFontCreateFontsWithURL(PLURL::MakeWithPath(path))[0];
    const FRFont& parser = *font->parserFont;
    const TableView hhea = parser.table(Tag("hhea")), hmtx = parser.table(Tag("hmtx")),
                    head = parser.table(Tag("head"));
    const TableView loca = parser.table(Tag("loca")), glyf = parser.table(Tag("glyf"));
    const auto line = DRFontGetHMetrics(font);
    ASSERT_TRUE(line);
    EXPECT_EQ(line->ascent, hhea.i16(4));
    EXPECT_EQ(line->descent, hhea.i16(6));
    EXPECT_EQ(DRFontGetUnitsPerEm(font), head.u16(18));

    const PLIndex count = DRFontGetNumberOfGlyphs(font);
    EXPECT_EQ(WidthOf(font, uint16_t(count)), 0) << "past the last glyph";
    double widest = 0;
    PLIndex otherWidths = 0, outside = 0, tight = 0;
    for (PLIndex glyph = 0; glyph < count; ++glyph) {
      // Byte 34 of hhea holds the number of full width records, and glyphs after the last record
      // share its width. With 3 records glyph 7 uses record 2, at byte 8 of hmtx.
      const unsigned last = hhea.u16(34) - 1u;
      const double width = WidthOf(font, uint16_t(glyph));
      widest = std::max(widest, width);
      otherWidths += width != hmtx.u16(4 * std::min(unsigned(glyph), last));
      // Fonts with outlines in another format have no glyf table; only their widths are compared.
      if (glyf.empty()) continue;
      const bool longOffsets = head.u16(50) == 1;
      const auto offset = [&](PLIndex i) {
        // Short offsets are stored halved, so a stored 50 means byte 100.
        return longOffsets ? loca.u32(size_t(4 * i)) : 2 * loca.u16(size_t(2 * i));
      };
      // Two equal neighbouring offsets mean a glyph without an outline. Its view is left empty, as
      // the offset would lead to the data of the next glyph.
      const TableView shape = offset(glyph) == offset(glyph + 1) ? TableView() : glyf.from(offset(glyph));
      const DRRect box = FRFontGetGlyphIdealBounds(&parser, uint16_t(glyph));
      // The space between the table's box and the measured one at the left, bottom, right and top;
      // negative means that the measured box sticks out. One unit is allowed for rounding: an edge
      // at 20.5 where the table has 20 leaves 0.5 and is tight, one at 18 leaves -2 and is
      // outside.
      const double room[] = {box.origin.x - shape.i16(2), box.origin.y - shape.i16(4),
                             shape.i16(6) - box.origin.x - box.size.width,
                             shape.i16(8) - box.origin.y - box.size.height};
      outside += std::ranges::any_of(room, [](double space) { return space < -1; });
      tight += std::ranges::all_of(room, [](double space) { return space <= 1; });
    }
    EXPECT_EQ(otherWidths, 0);
    EXPECT_EQ(outside, 0);
    // Without this, boxes measured far too small would pass, since they never stick out.
    EXPECT_TRUE(glyf.empty() || tight > count / 2) << "only some fonts put their boxes around control points";
    EXPECT_EQ(widest, line->maximumAdvance);
  }
}

TEST(FontMetrics, LinesAndLettersFollowTheVariation) {
  const auto face = DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture("Variable.ttf")))[0];
  const FRAxisValue heaviest{Tag("wght"), 900};
  const auto heavy = DRFontCreateWithVariations(face, {&heaviest, 1});
  EXPECT_EQ(DRFontGetXHeight(face), 500);
  EXPECT_EQ(DRFontGetXHeight(heavy), 530);
  EXPECT_EQ(DRFontGetCapHeight(heavy), 700);
  EXPECT_EQ(DRFontGetUnderlineThickness(heavy), 80);
  // Half the thickness of 80 is taken from the top: -100 - 40 = -140.
  EXPECT_EQ(DRFontGetUnderlinePosition(heavy), -140) << "the middle of the stroke whose top is at -100";
  EXPECT_EQ(DRFontGetHMetrics(heavy)->ascent, 800);
  EXPECT_EQ(FRFontGetTypoMetrics(heavy->parserFont)->descender, -250);
  EXPECT_EQ(FRFontGetWinMetrics(heavy->parserFont)->descent, 300);
  EXPECT_EQ(FRFontGetStrikeout(heavy->parserFont)->position, 300);
  // Axis positions with 14 bits for the fraction: 0x4000 is 1, the far end of the weight axis, and
  // 0 is the slant left at its default.
  EXPECT_THAT(FRFontGetVariationValues(heavy->parserFont), testing::ElementsAre(0x4000, 0));
}

TEST(FontMetrics, VerticalTextHangsFromItsOrigins) {
  const struct {
    const char* file;
    char32_t character;
    int32_t height;
    DRSize offset;
    const char* why;
  } cases[] = {
      {"Upright.otf", 'A', 900, {-300, -850}, "an origin of its own"},
      {"Upright.otf", 'x', 1000, {-250, -880}, "the font's usual origin"},
      {"Plain.ttf", 'A', 1000, {-300, -800}, "no vertical tables: the height of a line"},
  };
  for (const auto& [file, character, height, offset, why] : cases) {
    SCOPED_TRACE(why);
    const auto font = DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture(file)))[0];
    const uint16_t glyph = GlyphOf(font, character);
    int32_t advance = 0;
    DRSize found;
    EXPECT_TRUE(DRFontGetGlyphVerticalAdvances(font, &glyph, 1, &advance));
    EXPECT_TRUE(DRFontGetGlyphVerticalOffsets(font, &glyph, 1, &found));
    EXPECT_EQ(advance, height);
    EXPECT_EQ(found, offset);
    const DRRect box = FRFontGetGlyphIdealBounds(font->parserFont, glyph);
    // The offset leads from the horizontal origin to the vertical one. The A of Plain.ttf has its
    // corner at (20, 0), so in vertical text it lies at (-280, -800).
    EXPECT_EQ(FRFontGetGlyphIdealVerticalBounds(font->parserFont, glyph),
              DRRectOffset(box, offset.width, offset.height));
  }
  const auto upright = DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture("Upright.otf")))[0];
  EXPECT_EQ(DRFontGetVMetrics(upright)->lineGap, 20);

  // An em for a column, where the table leaves its heights at 0 or has those of a horizontal line.
  for (const std::string& heights : {FromHex("00000000"), FromHex("0370FF88"), FromHex("03700078")}) {
    // The replaced table has 4 bytes of version, 4 of heights and 28 zeros, 36 in all. The heights
    // are 0 and 0, 880 and -120, then 880 and 120; all three must give way to half an em on either
    // side.
    const auto bytes =
        FontWithTables("Upright.otf", {{Tag("vhea"), FromHex("00010000") + heights + std::string(28, '\0')}});
    const auto font = DRFontCreateFontsFromData(PLMake<PLData>(bytes))[0];
    EXPECT_EQ(DRFontGetVMetrics(font)->ascent, 500);
    EXPECT_EQ(DRFontGetVMetrics(font)->descent, -500);
  }
}

TEST(FontMetrics, AdvancesComeInPointsWithAMatrix) {
  const auto font = DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture("Plain.ttf")))[0];
  // The second number is past the glyphs of the font. It must give an empty size without failing
  // the call or spoiling its neighbour.
  const uint16_t glyphs[] = {GlyphOf(font, 'B'), 0xFFFF};
  const DRAffineTransform size{12, 0, 0, 12, 0, 0};
  DRSize advances[2];
  ASSERT_TRUE(DRFontGetGlyphAdvancesForStyle(font, &size, 5, glyphs, 2, advances));
  // 650 units at 12 points are 650 × 12 / 1000 = 7.8. The same request with style 0 gives the
  // whole number 8, and without a matrix the width stays in font units.
  EXPECT_DOUBLE_EQ(advances[0].width, 7.8);
  EXPECT_EQ(advances[1], DRSize{});
  ASSERT_TRUE(DRFontGetGlyphAdvancesForStyle(font, &size, 0, glyphs, 2, advances));
  EXPECT_EQ(advances[0].width, 8);
  ASSERT_TRUE(DRFontGetGlyphAdvancesForStyle(font, nullptr, 0, glyphs, 2, advances));
  EXPECT_EQ(advances[0].width, 650);
  EXPECT_TRUE(DRFontGetGlyphAdvancesForStyle(font, nullptr, 0, nullptr, 0, nullptr));
}

// Some programs trap them.
TEST(FontMetrics, MeasuringRaisesNoFloatingPointErrors) {
  for (const char* path : {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                           "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc"}) {
    const auto font = FRFontCreateFontsWithPath(path).at(0);
    // The flags stay set until cleared, so whatever opening the font raised is dropped here and
    // only measuring is judged. Inexact results aren't tested for, as ordinary rounding raises
    // that flag.
    std::feclearexcept(FE_ALL_EXCEPT);
    for (uint16_t glyph = 0; glyph < 500; ++glyph) FRFontGetGlyphIdealBounds(font, glyph);
    EXPECT_FALSE(std::fetestexcept(FE_DIVBYZERO | FE_INVALID)) << path;
  }
}

// A font chooser shows hundreds.
TEST(FontMetrics, OnlyFontsOfLateKeepFreeTypesFaceOpen) {
  const auto file = FontFile::Open("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto once = PLMake<FRFont>(file, 0u), again = PLMake<FRFont>(file, 0u);
  int mark = 0;
  // FreeType leaves this field to its client and a newly opened face has it null, so the mark
  // shows later whether a face is still the same one.
  for (const FRFont* font : {once.get(), again.get()}) font->freeType->lock()->generic.data = &mark;
  std::vector<TPLRef<FRFont>> others;
  for (int i = 0; i < 200; ++i) {
    others.push_back(PLMake<FRFont>(file, 0u));
    // The 200 others stay alive in the vector, and the font named again is locked after each of
    // them, so it remains among the latest. The one named once isn't touched in the loop.
    for (const FRFont* font : {others.back().get(), again.get()}) EXPECT_TRUE(font->freeType->lock());
  }
  EXPECT_EQ(again->freeType->lock()->generic.data, &mark);
  // Its face was closed and opened anew on this lock, which is why the mark is gone. The font
  // object itself goes on working, as the next line checks.
  EXPECT_EQ(once->freeType->lock()->generic.data, nullptr);
  EXPECT_EQ(FRFontGetGlyphIdealBounds(once, 36), FRFontGetGlyphIdealBounds(again, 36));
}

}  // namespace
