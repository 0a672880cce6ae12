// The baselines of fonts and scripts, and lines on which they meet.
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include "core/Containers.h"
#include "positioning/baselines/TBaselineEngine.h"
#include "support/MorphTables.h"

namespace {

// Looks at the listed classes and ignores others that info may hold. A missing value ends this
// helper, not the test that called it, before the empty optional is read.
void ExpectBaselines(const TBaselineInfo& info,
                     std::initializer_list<std::pair<BaselineClass, double>> expected) {
  for (const auto& [baseline, value] : expected) {
    ASSERT_TRUE(info[baseline]) << int(baseline);
    EXPECT_NEAR(*info[baseline], value, 1e-6) << int(baseline);
  }
}

// At a size of as many points as an em has units.
TEST(Baselines, AreThoseOfTheFont) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 1000, nullptr));
  // Low and high lie an em apart, the centre is halfway at (880 - 120) / 2 = 380, and the ICF
  // edges lie 46 inside: -120 + 46 = -74 and 880 - 46 = 834.
  ExpectBaselines(TBaselineEngine::GetBaselineInfo(font->object, Tag("hani")),
                  {{kBaselineRoman, 0},
                   {kBaselineIdeographicLow, -120},
                   {kBaselineIdeographicHigh, 880},
                   {kBaselineIdeographicCentered, 380},
                   {kBaselineICFBottom, -74},
                   {kBaselineICFTop, 834}});
  // Vertical values count from the middle of the em, hence the 500 taken off each: a Roman
  // baseline at 120 becomes -380, and the ICF edges end up 454 to either side.
  ExpectBaselines(TBaselineEngine::GetBaselineInfo(TAttributes::VerticalCopyOf(font)->object, Tag("hani")),
                  {{kBaselineRoman, 120 - 500},
                   {kBaselineIdeographicLow, -500},
                   {kBaselineIdeographicHigh, 500},
                   {kBaselineICFBottom, 46 - 500},
                   {kBaselineICFTop, 954 - 500}});
}

TEST(Baselines, AreMadeUpFromMetricsOtherwise) {
  const auto font = DejaVuSans(20);
  const StrikeMetrics& metrics = font->object.InitStrikeMetrics();
  ExpectBaselines(TBaselineEngine::GetBaselineInfo(font->object, Tag("latn")),
                  {{kBaselineRoman, 0}, {kBaselineHanging, metrics.capHeight}});
}

// Latin text moves to the place that the reference gives, and Hindi hangs from its own.
TEST(Baselines, MeetTheReferenceOfTheText) {
  const auto roman = PLNumber::Make(5.0), hanging = PLNumber::Make(30.0);
  const auto reference =
      PLDictionary::Make({{kQLBaselineClassRoman, roman.get()}, {kQLBaselineClassHanging, hanging.get()}});
  TPLMutableDictionary attributes;
  const auto font = DejaVuSans(20);
  attributes->set(kQLFontAttributeName, font);
  attributes->set(kQLBaselineReferenceInfoAttributeName, reference);
  const auto line = LineOf(u"ab \u0915", PLDictionaryImmutableCopy(attributes));
  ASSERT_GE(line->object.RunCount(), 2);
  // A run moves by the reference less the baseline of its own font, here 5 - 0.
  EXPECT_EQ(line->object.RunAt(0).attributes.BaselineOffset(), 5);
  // Taken from the end, as there may be more than two runs.
  const TRun& hindi = line->object.RunAt(line->object.RunCount() - 1);
  // The hanging baseline of the font is its cap height, so that is what comes off the reference of
  // 30.
  EXPECT_NEAR(hindi.attributes.BaselineOffset(), 30 - hindi.Font().InitStrikeMetrics().capHeight, 1e-6);
  const TRun& latin = line->object.RunAt(0);
  // A line without Hindi, whose own shift could otherwise decide the ascent. The ascent of the run
  // leaves the shift out, and that of the line has it.
  EXPECT_NEAR(LineOf(u"ab", PLDictionaryImmutableCopy(attributes))->object.Ascent(), latin.GetAscent() + 5,
              1e-6);

  // Lines that are cut from it are shaped again, and stay where they are.
  const auto khmer =
      PLMake<PLAttributedString>(PLString::Make(u"កម្ពុជាកម្ពុជា").get(), PLDictionaryImmutableCopy(attributes));
  // In horizontal lines the offset must be 5. For vertical ones the test asks just that each cut
  // agrees with the first line.
  for (const PLTypeRef isVertical : {kPLBooleanFalse, kPLBooleanTrue}) {
    const auto options = PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, isVertical}});
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(khmer, options));
    const auto offsetOf = [&](PLRange range) {
      return PLAdopt(QLTypesetterCreateLine(typesetter, range))->object.RunAt(0).attributes.BaselineOffset();
    };
    const double offset = offsetOf({});
    if (isVertical == kPLBooleanFalse) {
      EXPECT_EQ(offset, 5);
    }
    // The ends fall inside syllables as well, so a piece may be shaped quite differently from the
    // whole and must still keep the offset.
    for (PLIndex end = 1; end < khmer->length(); ++end) EXPECT_EQ(offsetOf({0, end}), offset) << end;
  }
}

// The vowel sign is moved before the subscript, into the run that has the reference.
TEST(Baselines, DoNotSplitAReorderedSyllable) {
  const auto text =
      PLMake<PLMutableAttributedString>(PLString::Make(u"\u1780\u17D2\u179A\u17BE"), InFont(DejaVuSans(20)));
  // Makes a new line from text at each call, so the second count sees the attribute set in
  // between.
  const auto glyphCount = [&] {
    return QLLineGetGlyphCount(PLAdopt(QLLineCreateWithAttributedString(text)));
  };
  const PLIndex plain = glyphCount();
  // The range ends after the sign U+17D2 and before the consonant that it makes a subscript, so
  // the attributes change in the middle of the syllable. Shaping must go over that border for the
  // count to stay as it was.
  text->setAttribute({0, 2}, kQLBaselineReferenceInfoAttributeName,
                     PLDictionary::Make({{kQLBaselineClassRoman, PLNumber::Make(5.0).get()}}));
  EXPECT_EQ(glyphCount(), plain);
}

// The table may say how high the lines of a script are.
TEST(Baselines, ComeWithLineHeightsOfTheScript) {
  // Subtables are built from the inside out, since offset16 takes a finished one. Each of these is
  // a format, 1, and a coordinate in font units.
  const auto ascent = TableWriter().u16({1, 950}), descent = TableWriter().u16({1, -350}),
             roman = TableWriter().u16({1, 0});
  // The 2 is the index of the default baseline and the 3 the number of values. The values must
  // stand in the order of the tags below: hasc, hdsc, romn.
  const auto values = TableWriter().u16({2, 3}).offset16(ascent).offset16(descent).offset16(roman);
  const auto script = TableWriter().offset16(values).u16({0, 0});
  const auto scripts = TableWriter().u16({1}).u32(Tag("latn")).offset16(script);
  const auto tags = TableWriter().u16({3}).u32(Tag("hasc")).u32(Tag("hdsc")).u32(Tag("romn"));
  const auto axis = TableWriter().offset16(tags).offset16(scripts);
  const auto table = TableWriter().u16({1, 0}).offset16(axis).u16({0});
  const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("BASE"), BytesOf(table)}}), 10);
  const auto line = LineOf(u"AB", InFont(font));
  // At size 10, 950 thousandths of an em are 9.5. The descent is -350 in the table and positive in
  // the line.
  EXPECT_NEAR(line->object.Ascent(), 9.5, 1e-6);
  EXPECT_NEAR(line->object.Descent(), 3.5, 1e-6);
}

// Each script has its Roman baseline elsewhere. One that the table lacks takes that of another.
TEST(Baselines, AreThoseOfTheScript) {
  // A script with one Roman baseline and no line heights or languages.
  const auto scriptAt = [](int baseline) {
    const auto values = TableWriter().u16({0, 1}).offset16(TableWriter().u16({1, baseline}));
    return TableWriter().offset16(values).u16({0, 0});
  };
  const auto tableWith = [&](bool isVertical, std::initializer_list<std::pair<uint32_t, int>> baselines) {
    auto scripts = TableWriter().u16({int(baselines.size())});
    for (const auto& [tag, baseline] : baselines) scripts.u32(tag).offset16(scriptAt(baseline));
    const auto axis = TableWriter().offset16(TableWriter().u16({1}).u32(Tag("romn"))).offset16(scripts);
    auto table = TableWriter().u16({1, 0});
    // The offset of the horizontal axis comes first and that of the vertical one second, with 0
    // for the axis that is absent.
    if (isVertical) table.u16({0});
    table.offset16(axis);
    if (!isVertical) table.u16({0});
    return FixtureFace("Plain.ttf", {{Tag("BASE"), BytesOf(table)}});
  };
  const auto many = FontOf(
      tableWith(false, {{Tag("cyrl"), 10}, {Tag("DFLT"), 20}, {Tag("deva"), 30}, {Tag("latn"), 40}}), 1000);
  // "dev2" finds the entry of "deva", and "thai" has none and takes DFLT. No script at all takes
  // the first entry, which is why DFLT must not stand first here: the two ways out would look
  // alike.
  const std::pair<uint32_t, double> cases[] = {
      {Tag("dev2"), 30}, {Tag("latn"), 40}, {Tag("thai"), 20}, {0, 10}};
  for (const auto& [script, baseline] : cases)
    ExpectBaselines(TBaselineEngine::GetBaselineInfo(many->object, script), {{kBaselineRoman, baseline}});

  // Of no use to text that is not vertical.
  const auto face = tableWith(true, {{Tag("latn"), 40}});
  // The table has a vertical axis alone. Used by mistake, its 40 would be 0.4 at size 10 and the
  // offset 4.6 instead of 5.
  TPLMutableDictionary attributes;
  attributes->set(kQLFontAttributeName, FontOf(face, 10));
  const auto roman = PLNumber::Make(5.0);
  attributes->set(kQLBaselineReferenceInfoAttributeName,
                  PLDictionary::Make({{kQLBaselineClassRoman, roman.get()}}));
  // The face is held apart from the font so that it can be asked for the table before and after
  // the line is made.
  EXPECT_TRUE(face->CopyTable(Tag("BASE")));
  const auto line = LineOf(u"AB", PLDictionaryImmutableCopy(attributes));
  EXPECT_EQ(line->object.RunAt(0).attributes.BaselineOffset(), 5);
  EXPECT_FALSE(face->CopyTable(Tag("BASE"))) << "it is not asked again";
}

// The values of the first baselines, behind the standard glyph if the format has one. The map puts glyph 2 on
// the hanging baseline and glyph 3 on one without a meaning.
TPLRef<QLFont> FontWithBsln(int format, std::vector<int> values, uint32_t version = 0x00010000) {
  // Formats 0 and 1 give distances, 2 and 3 points of a glyph, and the odd ones add a map from
  // glyphs to baselines. The centred ideographic baseline is the default.
  TableWriter table;
  table.u32(version).u16({format, kBaselineIdeographicCentered});
  // Fills up with zeros to the 32 values of the table, plus one for the standard glyph.
  values.resize(format < 2 ? 32 : 33);
  for (const int value : values) table.u16({value});
  // An array for two glyphs from glyph 2 on. Glyphs outside it, such as 4, keep the default
  // baseline.
  if (format % 2) table.u16({8, 2, 2, kBaselineHanging, 9});
  const std::string characters = CharacterMapTable({{'A', 2}, {'1', 2}, {'2', 3}, {'3', 4}});
  return FontOf(FixtureFace("Plain.ttf", {{Tag("bsln"), BytesOf(table)}, {Tag("cmap"), characters}}), 500);
}

TEST(Baselines, ComeFromABslnTable) {
  // Size 500 halves the units: 300 becomes 150, and the cap height of 700 becomes 350. With format
  // 2 the first value, 5, is the glyph, and the rest are points in the order of the classes.
  ExpectBaselines(TBaselineEngine::GetBaselineInfo(FontWithBsln(0, {0, 300, -140, 0, 220, 860})->object, 0),
                  {{kBaselineRoman, 0},
                   {kBaselineIdeographicCentered, 150},
                   {kBaselineIdeographicLow, -70},
                   {kBaselineHanging, 350},  // the cap height, for want of a value
                   {kBaselineMath, 110},
                   {kBaselineIdeographicHigh, 430}});
  // A composite glyph, whose points 4 and 5 are at 700 and 950.
  ExpectBaselines(TBaselineEngine::GetBaselineInfo(FontWithBsln(2, {5, 0, 4, 0, 5, 0xFFFF})->object, 0),
                  {{kBaselineRoman, 0},
                   {kBaselineIdeographicCentered, 350},
                   {kBaselineHanging, 475},
                   {kBaselineMath, 125}});
}

TPLRef<QLLine> AlignedLine(const QLFont* font, std::u16string_view text) {
  // The three references differ, so an offset tells which baseline was used.
  const auto reference =
      PLDictionary::Make({{kQLBaselineClassRoman, PLNumber::Make(5.0).get()},
                          {kQLBaselineClassIdeographicCentered, PLNumber::Make(130.0).get()},
                          {kQLBaselineClassHanging, PLNumber::Make(400.0).get()}});
  return LineOf(text, PLDictionary::Make({{kQLFontAttributeName, font},
                                          {kQLBaselineReferenceInfoAttributeName, reference.get()}}));
}

TEST(Baselines, OfABslnTableAlignRunsAndGlyphs) {
  // Halved, these are Roman 20, centred 150, low 0 and hanging 300. "A" is Latin and aligns by its
  // Roman baseline, 5 - 20, even though the map puts its glyph on the hanging one.
  const std::vector<int> values = {40, 300, 0, 600};
  EXPECT_EQ(AlignedLine(FontWithBsln(1, values), u"A")->object.RunAt(0).attributes.BaselineOffset(), 5 - 20);

  // Text without a script stands where the table says.
  EXPECT_EQ(AlignedLine(FontWithBsln(0, values), u"123")->object.RunAt(0).attributes.BaselineOffset(), -20);
  // The run takes the default baseline, 130 - 150 = -20, and each glyph makes up its own
  // difference. The first hangs at 400 - 300 = 100, so its origin is 120. The second has a
  // baseline without meaning and is brought back to 0 by 20. The third is not in the map and
  // stays.
  const auto line = AlignedLine(FontWithBsln(1, values), u"123");
  const TRun& run = line->object.RunAt(0);
  EXPECT_EQ(run.attributes.BaselineOffset(), -20);
  EXPECT_EQ(run.storageRange.OriginAt(0).y, 20 + 400 - 300);
  EXPECT_EQ(run.storageRange.OriginAt(1).y, 20);
  EXPECT_EQ(run.storageRange.OriginAt(2).y, 0);
}

TEST(Baselines, OfADamagedBslnTableAreSynthesized) {
  // A wrong version, then a format that does not exist. Using the value 40 would give 5 - 20, so
  // the plain 5 shows that it was ignored.
  for (const auto& font : {FontWithBsln(0, {40}, 0x8000), FontWithBsln(4, {40})}) {
    const morx::Messages messages;
    // The second line must not add a message.
    for (int i = 0; i < 2; ++i)
      EXPECT_EQ(AlignedLine(font, u"A")->object.RunAt(0).attributes.BaselineOffset(), 5);
    EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith("Quillet: Invalid 'bsln' Table In ")));
  }
}

}  // namespace
