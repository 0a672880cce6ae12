// What the features of real fonts make of text.
#include <gtest/gtest.h>
#include <plinth/PLAttributedString.h>

#include "core/Containers.h"
#include "core/Strings.h"
#include "faces/TInstanceFont.h"
#include "faces/features/QLFeatureSetting.h"
#include "platform/plinth/PLBitVector.h"
#include "support/Lines.h"

namespace {

constexpr char kSans[] = "truetype/dejavu/DejaVuSans.ttf", kSerif[] = "truetype/dejavu/DejaVuSerif.ttf",
               kNotoSans[] = "truetype/noto/NotoSans-Regular.ttf",
               kNotoSerif[] = "truetype/noto/NotoSerif-Regular.ttf",
               kCJK[] = "opentype/noto/NotoSansCJK-Regular.ttc#postscript-name=NotoSansCJKjp-Regular";

// Size 20 is what the width tests divide by later. Null settings leave the attribute out, while an
// empty array is still passed on.
TPLRef<QLFont> InstalledFont(const std::string& file, const PLArray* settings = nullptr) {
  const auto url = URL("file:///usr/share/fonts/" + file);
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  if (!settings) return FontOf(face, 20);
  return FontOf(face, 20, nullptr, {{kQLFontFeatureSettingsAttribute, settings}});
}

// Features are pairs of a tag and its value, and a null language leaves that attribute out. In the
// expected names a bar stands between runs. The CJK font has numbers for names.
struct Case {
  const char* font;
  std::vector<std::pair<const char*, int>> features;
  const char* language;
  const char16_t* text;
  const char* glyphs;
};

TEST(ShapedText, HasTheFormsOfItsFeaturesAndLanguage) {
  // Bars come where the script changes. Characters of no script go with a neighbour: in "a (ж)"
  // both parentheses join the letter within, while the space stays with the a. A line break limits
  // this: in "ж 1\n1 a" the first 1 belongs to the ж before it, the second to the a after it.
  // Breaks come out as space glyphs.
  const Case cases[] = {
      {kSans, {}, nullptr, u"office fly", "o uniFB03 c e space fl y"},
      {kSerif, {}, nullptr, u"fi", "fi"},
      {kNotoSans, {}, nullptr, u"affine", "a f_f_i n e"},
      {kSans, {{"liga", 0}}, nullptr, u"office", "o f f i c e"},
      {kSans, {}, nullptr, u"fist", "fi s t"},
      {kSans, {{"dlig", 1}}, nullptr, u"fist", "fi uniFB06"},
      {kSans, {}, "sr", u"об", "uni043E uniF6C5"},
      {kNotoSerif, {}, "sr", u"б", "uni0431.loclSRB"},
      {kNotoSerif, {}, "ru", u"б", "uni0431"},
      {"truetype/quicksand/Quicksand-Regular.ttf", {}, "crh", u"fi", "f i.loclTRK"},
      {kNotoSans, {}, "mo", u"ş", "uni0219"},
      {kNotoSans, {{"smcp", 1}}, nullptr, u"Ab f!", "A b.sc space f.sc exclam.sc"},
      {kNotoSerif, {{"c2sc", 1}}, nullptr, u"AbC", "a.sc b c.sc"},
      {kNotoSans, {{"frac", 1}}, nullptr, u"23/45", "two.numr three.numr fraction four.dnom five.dnom"},
      {kNotoSans, {{"onum", 1}}, nullptr, u"10", "one.tosf zero.tosf"},
      {kSans, {}, nullptr, u"fi жfi", "fi space | uni0436 | fi"},
      {kCJK, {}, nullptr, u"office 骨", "80 58977 68 70 1 | 45132"},
      {kCJK, {}, "zh-Hans", u"骨", "45133"},
      {kSans, {}, nullptr, u"بدب", "uni0628 uniFEAA uniFE91"},
      {kSans, {}, nullptr, u"a (ж)", "a space | parenleft uni0436 parenright"},
      {kSans, {}, nullptr, u"ж 1\n1 a\n\nb", "uni0436 space one space | one space a space space b"},
      {kSans, {}, nullptr, u"1 (\nж\n1", "one space parenleft space | uni0436 space | one"},
  };
  for (const auto& [file, features, language, text, glyphs] : cases) {
    // The array is handed over even if a row has no features, so these rows also check that empty
    // settings leave the font's defaults on.
    auto list = PLMake<PLMutableArray>();
    for (const auto& [tag, value] : features)
      list->append(
          QLFeatureSetting::MakeOpenType(FourCharCodeFromString(PLString::MakeASCII(tag)), uint32_t(value)));
    const auto font = InstalledFont(file, list);
    TPLMutableDictionary attributes;
    attributes->set(kQLFontAttributeName, font);
    if (language) attributes->set(kQLLanguageAttributeName, PLString::MakeASCII(language));
    const auto line = LineOf(text, PLDictionaryImmutableCopy(attributes));
    EXPECT_EQ(NamesOf(line->object), glyphs) << file;
  }
}

// Widths in units of the font, with what its 'GPOS' table takes from the first letter.
TEST(ShapedText, IsKerned) {
  // The width is the sum of the advances less the kerning of each pair. AV has 1401 + 1401 - 131 =
  // 2671 units. AVAVA has four pairs, so four letters lose 131 each and the last keeps its whole
  // advance: 4 * 1270 + 1401 = 6481.
  struct {
    const char* font;
    const char16_t* text;
    long width;
  } const cases[] = {
      {kSans, u"AV", 1401 + 1401 - 131},          {kSans, u"To", 1251 + 1253 - 348},
      {kSans, u"LT", 1141 + 1251 - 282},          {kNotoSans, u"AV", 639 + 600 - 40},
      {kNotoSans, u"To", 556 + 605 - 70},         {kNotoSerif, u"AV", 705 + 675 - 80},
      {kSans, u"AVAVA", 4 * (1401 - 131) + 1401},
  };
  for (const auto& [file, text, width] : cases) {
    const auto font = InstalledFont(file);
    const auto line = LineOf(text, InFont(font));
    // Dividing by the size and multiplying by the units per em turns the width into units of the
    // font, which need not come out whole in floating point.
    EXPECT_EQ(std::lround(line->object.Width() / 20 * QLFontGetUnitsPerEm(font)), width) << file;
    TPLMutableDictionary attributes;
    attributes->set(kQLFontAttributeName, font);
    // A kerning of 0 is not the same as no attribute: it turns the font's own kerning off. The
    // line gets wider, since the pairs here all move closer.
    attributes->set(kQLKernAttributeName, PLNumber::Make(0.0));
    const double unkerned = LineOf(text, PLDictionaryImmutableCopy(attributes))->object.Width();
    EXPECT_GT(unkerned, line->object.Width());
    const auto setting = QLFeatureSetting::MakeOpenType(Tag("kern"), 0);
    const auto settings = PLArray::Make({setting.get()});
    EXPECT_EQ(LineOf(text, InFont(InstalledFont(file, settings)))->object.Width(), unkerned);
  }
}

// Also where the run before has no letter to tell its script.
TEST(ShapedText, IsKernedAcrossColours) {
  const auto font = InstalledFont(kSans);
  const std::u16string_view text = u"“A";
  const auto coloured = PLAdopt(PLAttributedStringCreateMutable(PLString::Make(text), InFont(font)));
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  // Only the quotation mark turns red, so the colours meet inside the kerned pair. The width must
  // still be exactly that of the plain line.
  PLAttributedStringSetAttribute(coloured, {0, 1}, kQLForegroundColorAttributeName, red);
  const double width = LineOf(text, InFont(font))->object.Width();
  EXPECT_EQ(PLAdopt(QLLineCreateWithAttributedString(coloured))->object.Width(), width);
}

// Signs of code are joined by contextual rules, which see all of them.
TEST(ShapedText, HasContextsButNoLigaturesAcrossColours) {
  // In the first row each sign keeps a glyph of its own: the first becomes blank and the second
  // gets the joined form, so there is one for each colour. A ligature would leave one glyph for
  // two colours, so f and i, which join in plain text, stay apart. The rows with ab show the bare
  // division by colour.
  struct {
    const char* font;
    const char16_t* text;
    const char* glyphs;
  } const cases[] = {
      {"truetype/jetbrains-mono/JetBrainsMono-Regular.ttf", u"->", "SPC | hyphen_greater.liga"},
      {"truetype/jetbrains-mono/JetBrainsMono-Regular.ttf", u"ab", "a | b"},
      {kSans, u"fi", "f | i"},
      {kSans, u"ab", "a | b"},
  };
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  for (const auto& [file, text, glyphs] : cases) {
    const auto coloured =
        PLMake<PLMutableAttributedString>(PLString::Make(text), InFont(InstalledFont(file)));
    coloured->setAttribute({0, 1}, kQLForegroundColorAttributeName, red.get());
    EXPECT_EQ(NamesOf(PLAdopt(QLLineCreateWithAttributedString(coloured))->object), glyphs) << file;
  }
}

// German has it between the parts of a word. This font lacks it, and has a narrow f before tall letters.
TEST(ShapedText, FitsLettersAcrossANonJoiner) {
  const auto font = InstalledFont("truetype/vollkorn/Vollkorn-Italic.ttf");
  // Three characters give two glyphs: the non-joiner leaves nothing behind, and f still gets its
  // calt form from the l beyond it.
  EXPECT_EQ(NamesOf(LineOf(u"f\u200Cl", InFont(font))->object), "f.calt l");
}

// Their glyphs for joined signs reach back to the left.
TEST(ShapedText, HasPlainSignsBetweenRightToLeftWords) {
  const auto font = InstalledFont("truetype/jetbrains-mono/JetBrainsMono-Regular.ttf");
  for (const char16_t* text : {u"א->ב", u"ا->ب"}) {
    // Names come as they stand on the line, from left to right. Between these letters the signs
    // run from right to left, so > stands left of the hyphen and is mirrored to less. The bars in
    // the search make sure that the signs are a run of their own.
    const auto names = NamesOf(LineOf(text, InFont(font))->object);
    EXPECT_NE(names.find("| less hyphen |"), std::string::npos) << names;
  }
}

// As primers show vowels. None of these characters is a letter of the script.
TEST(ShapedText, JoinsMarksOnATatweel) {
  const auto font = InstalledFont("truetype/dejavu/DejaVuSans.ttf");
  const auto names = NamesOf(LineOf(u"\u0640\u0651\u064E", InFont(font))->object);
  EXPECT_NE(names.find("uni0651064E"), std::string::npos) << names;
}

// A font with features for no script in particular.
TEST(ShapedText, HasTheRingOfAThaiVowelBelowTheTone) {
  const auto font = InstalledFont("truetype/noto/NotoLoopedThaiUI-Regular.ttf");
  // Three characters make four glyphs: U+0E33 is divided into the ring U+0E4D and the vowel
  // U+0E32, and the ring moves before the tone mark U+0E49, which takes its small form.
  EXPECT_EQ(NamesOf(LineOf(u"\u0E19\u0E49\u0E33", InFont(font))->object),
            "uni0E19 uni0E4D uni0E49.small uni0E32");
}

TEST(ShapedText, IsKernedOnlyWhereTheAttributesAllowIt) {
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(u"AVAV"), InFont(InstalledFont(kSans)));
  // The last two letters may not be kerned, and neither may the pair on the border, the V before
  // them with their A. Only the first pair loses 131, which leaves 5604 - 131 = 5473 units, about
  // 53.447 at size 20.
  text->setAttribute({2, 2}, kQLKernAttributeName, PLNumber::Make(0));
  EXPECT_NEAR(PLAdopt(QLLineCreateWithAttributedString(text))->object.Width(), (4 * 1401 - 131) * 20 / 2048.0,
              0.001);
}

TEST(ShapedText, FollowsTheWeightOfAVariableFont) {
  const auto face = FixtureFace("Substitutions1.ttf");
  // Axis values are keyed by the number of the tag. Face and text are the same in both lines, so z
  // in place of y comes from the weight.
  const auto bold = PLDictionary::Make({{PLNumber::Make(Tag("wght")), PLNumber::Make(900)}});
  EXPECT_EQ(NamesOf(LineOf(u"ffx", InFont(FontOf(face, 20)))->object), "G y");
  EXPECT_EQ(NamesOf(LineOf(u"ffx", InFont(FontOf(PLMake<TInstanceFont>(*face, bold), 20)))->object), "G z");
}

// The font's rules are the same for all scripts, and so text is divided only for those of its language.
TEST(ShapedText, IsDividedByScriptButForMathematics) {
  // This language system requires no feature (0xFFFF) and lists one, at index 0. The script uses
  // it both as its default and for ENG, so English is named by the font without having rules of
  // its own.
  const auto system = TableWriter().u16({0, 0xFFFF, 1, 0});
  const auto script = TableWriter().offset16(system).u16({1}).u32(Tag("ENG ")).offset16(system);
  const auto coverage = TableWriter().u16({1, 2, 1, 2});
  // The lookup adds 1 to each covered glyph, 1 and 2. The 'cmap' below maps a to 1 and U+0431 to
  // 2, so the rules touch both letters.
  const auto lookup =
      TableWriter().u16({1, 0, 1}).offset16(TableWriter().u16({1}).offset16(coverage).u16({1}));
  const auto table =
      TableWriter()
          .u16({1, 0})
          .offset16(TableWriter().u16({1}).u32(Tag("DFLT")).offset16(script))
          .offset16(TableWriter().u16({1}).u32(Tag("ccmp")).offset16(TableWriter().u16({0, 1, 0})))
          .offset16(TableWriter().u16({1}).offset16(lookup));
  const auto face = FixtureFace(
      "Plain.ttf", {{Tag("GSUB"), BytesOf(table)}, {Tag("cmap"), CharacterMapTable({{'a', 1}, {0x431, 2}})}});
  // The table names English, so "en" divides the Latin letter from the Cyrillic one. The script
  // subtag for mathematics keeps them together, as does German, which the table does not name.
  const std::pair<const PLString*, PLIndex> cases[] = {
      {PLSTR("en"), 2}, {PLSTR("en-Zmth"), 1}, {PLSTR("de"), 1}};
  for (const auto& [language, runs] : cases) {
    const auto attributes =
        PLDictionary::Make({{kQLFontAttributeName, FontOf(face, 20)}, {kQLLanguageAttributeName, language}});
    EXPECT_EQ(LineOf(u"aб", attributes)->object.RunCount(), runs) << language->utf8();
  }
}

TEST(ShapedText, HasOtherGlyphsInVerticalLines) {
  const auto font = InstalledFont(kCJK);
  const char16_t text[] = u"「、骨：";
  uint16_t glyphs[4];
  // Success does not mean that each character has a vertical form: 骨 keeps 45132, its glyph in
  // horizontal lines.
  EXPECT_TRUE(QLFontGetVerticalGlyphsForCharacters(font, text, glyphs, 4));
  EXPECT_EQ(glyphs[0], 59006);
  EXPECT_EQ(glyphs[1], 58980);
  EXPECT_EQ(glyphs[2], 45132);
  EXPECT_EQ(glyphs[3], 65454) << "which only one of the two features has";
  EXPECT_FALSE(QLFontGetVerticalGlyphsForCharacters(font, u"\uE123", glyphs, 1)) << "no such glyph";
}

TEST(ShapedText, IsSpecialInTheLanguagesThatTheFontNames) {
  const auto languages = PLAdopt(QLFontCopyShapingLanguages(InstalledFont(kSans)));
  for (const char* language : {"Latn", "Arab", "srp", "mkd"})
    EXPECT_TRUE(languages->contains(PLString::MakeASCII(language))) << language;
  EXPECT_FALSE(languages->contains(PLSTR("deu")));
}

// So that most text need not be shaped. Of a ligature the second letter counts.
TEST(ShapedText, IsWhatTheFontHasRulesFor) {
  const auto font = InstalledFont(kSans);
  QLFontInitializeShapingGlyphs(font);
  const auto needsShaping = [&](std::u16string_view text, const PLString* language = nullptr) {
    std::vector<uint16_t> glyphs(text.size());
    QLFontGetGlyphsForCharacters(font, text.data(), glyphs.data(), std::ssize(glyphs));
    return font->object.NeedsShapingForGlyphs(glyphs.data(), std::ssize(glyphs), language);
  };
  EXPECT_FALSE(needsShaping(u"From the top"));
  EXPECT_TRUE(needsShaping(u"fly"));
  EXPECT_TRUE(needsShaping(u"ab\u0301"));
  EXPECT_FALSE(needsShaping(u"\u0431"));
  // The letter has another form in Serbian, so the same glyph needs shaping or not depending on
  // the language.
  EXPECT_TRUE(needsShaping(u"\u0431", PLSTR("sr")));
}

TEST(ShapedText, ChangesWhereAFeatureHasForms) {
  const auto font = InstalledFont(kNotoSans);
  // Takes the plain glyph of the character and looks up its bit in the coverage, which has a bit
  // for each glyph of the font, set where the feature makes a change.
  const auto changes = [&](const char16_t character, const PLDictionary* setting) {
    uint16_t glyph = 0;
    QLFontGetGlyphsForCharacters(font, &character, &glyph, 1);
    const auto coverage = PLAdopt(QLFontCopyGlyphCoverageForFeature(font, setting));
    EXPECT_EQ(PLBitVectorGetCount(coverage), QLFontGetGlyphCount(font));
    return PLBitVectorGetBitAtIndex(coverage, glyph);
  };
  const auto smallCapitals = PLDictionary::Make({{kQLFontOpenTypeFeatureTag, PLSTR("smcp")}});
  EXPECT_TRUE(changes(u'a', smallCapitals));
  EXPECT_FALSE(changes(u'A', smallCapitals));
  EXPECT_TRUE(changes(u'a', QLFeatureSetting::MakeVXT(37, 1))) << "the same by its type and selector";
  EXPECT_FALSE(changes(u'a', QLFeatureSetting::MakeOpenType(Tag("swsh"), 1)));
  EXPECT_FALSE(changes(u'a', PLDictionary::Make({}))) << "no setting at all";
  // A null font is no error but gives a count of 0.
  EXPECT_EQ(PLAdopt(QLFontCopyGlyphCoverageForFeature(nullptr, smallCapitals))->count(), 0);
}

}  // namespace
