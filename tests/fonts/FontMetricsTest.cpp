/*
 * Checks what a font reports about its lines: heights, strokes, slant, largest advance and the
 * size of color emoji. Many of the tests take a face from a fixture file, swap in tables written
 * on the spot, and make a font of 10 points from it. The answers are then compared with numbers
 * worked out from those tables; with an em of 1000, 100 units make one point. Values come through
 * the public QLFont calls or straight from the object behind the font.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>
#include <quillet/QLFontDescriptor.h>
#include <quillet/QLSystemFont.h>

#include <limits>

#include "support/Fonts.h"

namespace {

// The fixtures' lines go from 800 above to 200 below, with a gap of 90, in an em of 1000.
TEST(FontMetrics, ComeFromTheLineTables) {
  // Heights are kept as fractions of the em: to the nearest 1/65536 of TrueType fonts, and a little too large
  // of others.
  const double fixed = 1.0 / 65536, larger = 134218 / 134217.728;
  // Expected heights are fractions of the em, multiplied by the size of 10 below. For TrueType,
  // 0.8 * 65536 = 52428.8 becomes 52429 and 0.2 * 65536 = 13107.2 becomes 13107, so one errs
  // upwards and the other downwards.
  struct Case {
    const char* font;
    bool vertical;
    double ascent, descent, leading;
  };
  const Case cases[] = {
      {"Plain.ttf", false, 52429 * fixed, 13107 * fixed, 5898 * fixed},
      {"Collection.ttc#postscript-name=Plain-Bold", false, 52429 * fixed, 13107 * fixed, 5898 * fixed},
      {"Variable.ttf", false, 52429 * fixed, 13107 * fixed, 5898 * fixed},
      {"Upright.otf", false, 0.8 * larger, 0.2 * larger, 0.09 * larger},
      {"Upright.otf", true, 0.5 * larger, 0.5 * larger, 0.02 * larger},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.font);
    const auto face = FixtureFace(c.font);
    const auto font = c.vertical ? VerticalFont(face, 10) : FontOf(face, 10);
    EXPECT_DOUBLE_EQ(QLFontGetAscent(font), c.ascent * 10);
    EXPECT_DOUBLE_EQ(QLFontGetDescent(font), c.descent * 10);
    EXPECT_DOUBLE_EQ(QLFontGetLeading(font), c.leading * 10);
    // Unlike the line heights, 700 and 500 units come out as exactly 7 and 5 points, without a
    // rounded fraction.
    EXPECT_DOUBLE_EQ(QLFontGetCapHeight(font), 7);
    EXPECT_DOUBLE_EQ(QLFontGetXHeight(font), 5);
    EXPECT_EQ(QLFontGetUnitsPerEm(font), 1000u);
    EXPECT_EQ(QLFontIsVertical(font), c.vertical);
    // A vertical font still knows the ascent of horizontal lines, which must equal that of an
    // upright font of the same face and size.
    const double horizontal = QLFontGetAscent(FontOf(face, 10));
    EXPECT_DOUBLE_EQ(font->object.GetHorizontalAscentDescent().first, horizontal);
  }
  // An em of 2048 needs no fractions.
  std::string head = BytesOf(TableWriter().u16({1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 2048}));
  // The ten words written above end with the units per em; zeros fill the rest of the 54 bytes
  // that a 'head' table has.
  head.resize(54);
  // 1/2048 is a power of two and has an exact binary form, so the 800 units come back whole.
  EXPECT_EQ(FixtureFace("Plain.ttf", {{Tag("head"), head}})->InitFontMetrics(0).ascent, 800);
}

TEST(FontMetrics, FollowTheMatrix) {
  const auto face = FixtureFace("Upright.otf");
  struct Case {
    const char* what;
    DRAffineTransform matrix;
    double factor;
  };
  // The factors fit d times the sign of b + d. Upside down gives -1 * -1 = 1, while climbing has b
  // + d = 0.5 and gives -1 * 1 = -1.
  const Case cases[] = {
      {"twice as high", {1, 0, 0, 2, 0, 0}, 2},
      {"upside down", {1, 0, 0, -1, 0, 0}, 1},
      {"upside down and climbing", {1, 1.5, 0, -1, 0, 0}, -1},
      {"falling", {1, -1.5, 0, 1, 0, 0}, -1},
  };
  const double ascent = QLFontGetAscent(FontOf(face, 10));
  for (const Case& c : cases) {
    const auto font = FontOf(face, 10, &c.matrix);
    EXPECT_DOUBLE_EQ(QLFontGetAscent(font), ascent * c.factor) << c.what;
    // The vertical scale is size over em, 10 / 1000, times b + d: 0.02, -0.01, 0.005 and -0.005
    // for the four rows.
    EXPECT_DOUBLE_EQ(font->object.InitStrikeMetrics().scale.y, (c.matrix.b + c.matrix.d) / 100) << c.what;
  }
}

// The ascent for lines grows where accented capitals would touch the line above.
TEST(FontMetrics, GiveAccentsRoom) {
  // Builds a whole 'hhea' of 18 words. Only the ascent and the gap vary; the descent stays at 200
  // below, and the last word counts the six records in 'hmtx'.
  const auto lines = [](int ascent, int gap = 0) {
    return U16({1, 0, ascent, -200, gap, 1000, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 6});
  };
  const std::string lowLines = lines(600);
  // U+00C0 leads either to glyph 2, which is 700 high, or to glyph 4, which is 500 high. Against
  // an ascent of 600 the first sticks out and the second does not.
  const std::string accented = CharacterMapTable({{0xC0, 2}}), plain = CharacterMapTable({{0xC0, 4}});
  struct Case {
    const char* what;
    std::map<uint32_t, std::string> tables;
    bool hasRoom;
  };
  // The ascent grows only in the first row. The others each take away one condition: the letter is
  // no higher than the line, is missing, there is a gap, or a 'STAT' table is present, for which a
  // single byte is enough.
  const Case cases[] = {
      {"high letter", {{Tag("hhea"), lowLines}, {Tag("cmap"), accented}}, false},
      {"as high as the line", {{Tag("hhea"), lines(700)}, {Tag("cmap"), accented}}, true},
      {"low letter", {{Tag("hhea"), lowLines}, {Tag("cmap"), plain}}, true},
      {"no letter", {{Tag("hhea"), lowLines}}, true},
      {"with a gap", {{Tag("hhea"), lines(600, 90)}, {Tag("cmap"), accented}}, true},
      {"styled by a table", {{Tag("hhea"), lowLines}, {Tag("cmap"), accented}, {Tag("STAT"), "-"}}, true},
  };
  for (const Case& c : cases) {
    const auto face = FixtureFace("Plain.ttf", c.tables);
    const auto font = FontOf(face, 10);
    const double ascent = QLFontGetAscent(font), height = ascent + QLFontGetDescent(font);
    // The addition is a fifth of ascent plus descent. With about 6 and 2 points that is 1.6, so
    // the default ascent is about 7.6.
    EXPECT_DOUBLE_EQ(QLFontGetDefaultAscent(font), c.hasRoom ? ascent : ascent + height * 0.2) << c.what;
    const auto measures = PLAdopt(QLFontStrikeMetricsCreateDictionaryRepresentation(font));
    // The dictionary has a seventh entry just where the default ascent differs from the plain one.
    EXPECT_EQ(measures->count(), c.hasRoom ? 6 : 7) << c.what;
    if (c.hasRoom) continue;
    // The adjustment is not kept in the font: changing it alters the answer of a font that has
    // already been asked.
    QLFontSwapDefaultLineHeightAdjustment(0.5);
    EXPECT_DOUBLE_EQ(QLFontGetDefaultAscent(font), ascent + height * 0.5);
    QLFontSwapDefaultLineHeightAdjustment(0);
    EXPECT_DOUBLE_EQ(QLFontGetDefaultAscent(VerticalFont(face, 10)), QLFontGetAscent(VerticalFont(face, 10)));
  }
}

TEST(FontMetrics, TellTheOtherOpinionsOfLines) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  double a = 0, b = 0, c = 0;
  // Starts as true, so that the later check for false proves that the call wrote it.
  bool preferred = true;
  ASSERT_TRUE(QLFontGetTypographicMetrics(font, &a, &b, &c, &preferred));
  EXPECT_THAT((std::vector{a, b, c}), testing::Pointwise(testing::DoubleEq(), {7.5, -2.5, 1.0}));
  EXPECT_FALSE(preferred);
  ASSERT_TRUE(QLFontGetClippingMetrics(font, &a, nullptr));
  EXPECT_DOUBLE_EQ(a, 9);
  EXPECT_DOUBLE_EQ(font->object.GetWindowsDescent(), 3);

  const auto silent = FontOf(FixtureFace("Plain.ttf", {{Tag("OS/2"), ""}}), 10);
  EXPECT_FALSE(QLFontGetTypographicMetrics(silent, &a, nullptr, nullptr, &preferred));
  // The 9 is left from the clipping metrics above: a call that fails does not touch its outputs.
  EXPECT_DOUBLE_EQ(a, 9);
  EXPECT_DOUBLE_EQ(silent->object.GetWindowsDescent(), QLFontGetDescent(silent));
}

TEST(FontMetrics, PlaceStrokesUnderAndThroughText) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  // The reported position is the middle of the stroke: an upper edge at -1 less half of the
  // thickness of 0.5 gives -1.25.
  EXPECT_DOUBLE_EQ(QLFontGetUnderlinePosition(font), -1.25) << "the table has the stroke's upper edge";
  EXPECT_DOUBLE_EQ(QLFontGetUnderlineThickness(font), 0.5);
  // The stroke through the text runs at half of the x-height, 5 / 2 = 2.5, and is as thick as the
  // underline.
  EXPECT_EQ(font->object.GetStrikethroughPositionAndThickness(), std::pair(2.5, 0.5));

  // Without any such numbers: from the room below the baseline, 2.9 points that count as 3.
  const auto bare = FontOf(FixtureFace("Plain.ttf", {{Tag("post"), ""}}), 10);
  // The room is a descent of 2 and a leading of 0.9, rounded up to 3, which makes the stroke about
  // 0.708 thick.
  EXPECT_NEAR(QLFontGetUnderlineThickness(bare), 0.2361515 * 3, 1e-6);
  EXPECT_DOUBLE_EQ(QLFontGetUnderlinePosition(bare), -2 * QLFontGetUnderlineThickness(bare));

  // Without small letters the stroke is where 'OS/2' has it.
  std::string os2 = U16({4, 500, 400, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 80, 300});
  os2.resize(96);
  // Maps nothing but 'A', so there is no small letter from which an x-height could be taken.
  const std::string capitals = CharacterMapTable({{'A', 2}});
  const auto high = FontOf(FixtureFace("Plain.ttf", {{Tag("OS/2"), os2}, {Tag("cmap"), capitals}}), 10);
  const auto [position, thickness] = high->object.GetStrikethroughPositionAndThickness();
  EXPECT_DOUBLE_EQ(thickness, 0.8);
  EXPECT_DOUBLE_EQ(position, 2.6);
}

// Degrees against the clock: what leans to the right has a negative angle.
TEST(FontMetrics, TellTheSlant) {
  // The angle is a 16.16 number: the word -12 is its whole part and the 0 after it the fraction.
  std::string post = U16({3, 0, -12, 0, -100, 50});
  post.resize(32);
  const auto angleOf = [](const TBaseFont* face) { return QLFontGetSlantAngle(FontOf(face, 10)); };
  EXPECT_EQ(angleOf(FixtureFace("Plain.ttf")), 0);
  EXPECT_EQ(angleOf(FixtureFace("Plain.ttf", {{Tag("post"), post}})), -12);
  EXPECT_EQ(angleOf(FixtureFace("Variable.ttf#postscript-name=Variable-LightSlanted")), -12)
      << "where 'post' has the angle of the upright instance";
  EXPECT_EQ(QLFontGetSlantAngle(PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystemItalic, 0, nullptr))),
            -12.5);
}

TEST(FontMetrics, TellTheLargestAdvance) {
  constexpr uint16_t kLetter = 2;
  // The largest advance is the sixth word, 1000. Cutting at 34 bytes puts the number of 'hmtx'
  // records, added below, in its place at the end.
  std::string hhea = U16({1, 0, 900, -300, 0, 1000});
  hhea.resize(34);
  const auto face = FixtureFace("Plain.ttf", {{Tag("hhea"), hhea + U16({6})}});
  EXPECT_EQ(QLFontGetMaximumAdvance(FontOf(face, 10)), 10);
  const auto vertical = VerticalFont(face, 10);  // with neither 'vhea' nor 'vmtx'
  // Without vertical tables the height of the line serves as advance: 900 + 300 units, or 12
  // points. A single glyph gets the same.
  EXPECT_DOUBLE_EQ(QLFontGetMaximumAdvance(vertical), 12);
  EXPECT_DOUBLE_EQ(QLFontGetAdvancesForGlyphs(vertical, kQLFontOrientationDefault, &kLetter, nullptr, 1), 12);
}

TEST(FontMetrics, EnlargeColorEmoji) {
  const auto emoji = PLMake<EmojiFace>();
  // The first two rows fit an addition of a quarter of what is missing to 24: 12 + 3 = 15 and 20 +
  // 1 = 22. From 24 on only a trace is added.
  const std::pair<double, double> sizes[] = {{12, 15}, {20, 22}, {24, 24.0001}, {30, 30.0001}};
  for (const auto& [size, effective] : sizes) {
    const auto font = FontOf(emoji, size);
    EXPECT_DOUBLE_EQ(font->object.GetEffectiveSize(), effective);
    EXPECT_LT(font->object.GetColorBitmapFontTranslate().y, 0);
    const uint16_t b = 3;  // 650 units wide
    // Advances of emoji are whole points, rounded after the enlargement: 0.65 * 15 = 9.75 gives
    // 10.
    EXPECT_EQ(QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, &b, nullptr, 1),
              std::round(0.65 * effective));
  }
  EXPECT_EQ(FontOf(FixtureFace("Plain.ttf"), 12)->object.GetColorBitmapFontTranslate(), DRPoint());
}

// A null font gives fixed answers instead of failing: an em of 1000, heights of 0 and a null box.
// The tracking floor tells no font, which has 0, from a font without a limit, which has the lowest
// double.
TEST(FontMetrics, AnswerWithoutAFont) {
  EXPECT_EQ(QLFontGetUnitsPerEm(nullptr), 1000u);
  EXPECT_EQ(QLFontGetAscent(nullptr), 0);
  EXPECT_TRUE(DRRectIsNull(QLFontGetBoundingBox(nullptr)));
  EXPECT_TRUE(QLFontShouldAntiAlias(nullptr));
  EXPECT_EQ(QLFontGetTrackingFloor(nullptr), 0);
  EXPECT_EQ(QLFontGetTrackingFloor(FontOf(FixtureFace("Plain.ttf"), 10)),
            std::numeric_limits<double>::lowest());
}

TEST(FontMetrics, NoteWhatABaselineTableHasBesides) {
  // Writes a 'BASE' table of version 1.0 with a horizontal axis that has a list of tags but no
  // scripts. The list alone decides the answer: "tall" beside the two usual baselines makes it
  // true.
  const auto withTags = [](std::initializer_list<const char*> tags) {
    TableWriter list, axis, base;
    list.u16({int(tags.size())});
    // Tag takes the five characters of a literal, so the terminating zero is spelled out for a tag
    // that comes as a pointer.
    for (const char* tag : tags) list.u32(Tag({tag[0], tag[1], tag[2], tag[3], 0}));
    axis.offset16(list).u16({0});
    base.u16({1, 0}).offset16(axis).u16({0});
    return FixtureFace("Plain.ttf", {{Tag("BASE"), BytesOf(base)}})->HasScriptSpecificMetrics();
  };
  EXPECT_FALSE(withTags({"ideo", "romn"}));
  EXPECT_TRUE(withTags({"ideo", "romn", "tall"}));
  EXPECT_FALSE(FixtureFace("Plain.ttf")->HasScriptSpecificMetrics());
}

}  // namespace
