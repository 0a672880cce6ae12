// The space around Chinese and Japanese punctuation.
#include <gmock/gmock.h>
#include <quillet/QLParagraphStyle.h>

#include "core/Containers.h"
#include "shaping/composition/CJKCompositionRules.h"
#include "support/Lines.h"

namespace {

using Rules = CJKCompositionRules;
constexpr auto kJapanese = QLCompositionLanguage::Japanese,
               kSimplified = QLCompositionLanguage::SimplifiedChinese,
               kTraditional = QLCompositionLanguage::TraditionalChinese;

TEST(CJKComposition, SpacesPairsOfCharacters) {
  struct {
    QLCompositionLanguage language;
    const char16_t* pair;
    double first, second;
  } const cases[] = {
      {kJapanese, u"漢「", 0, 0.4},    {kJapanese, u"」漢", 0.4, 0},     {kJapanese, u"、「", 0.4, 0},
      {kJapanese, u"。「", 0.5, 0},    {kJapanese, u"」「", 0.25, 0.25}, {kJapanese, u"。。", 0.5, 0},
      {kSimplified, u"。。", 0.25, 0}, {kJapanese, u"、a", 0.4, 0},      {kJapanese, u"a\u2018", 0, 0},
      {kJapanese, u"\u2019a", 0, 0},   {kTraditional, u"3月", 0.04, 0},  {kJapanese, u")漢", 0.125, 0},
      {kJapanese, u"漢(", 0, 0.125},   {kTraditional, u"，（", 0.25, 0}, {kJapanese, u"漢字", 0, 0},
      {kJapanese, u"가。", 0, 0},
  };
  for (const auto& [language, pair, first, second] : cases) {
    const Rules::Spacing spacing =
        Rules::GetCharacterSpacing(language, pair[0], Rules::GetCharacterClass(pair[0], language), pair[1],
                                   Rules::GetCharacterClass(pair[1], language));
    EXPECT_EQ(spacing.firstSpace, first) << PLString::Make(pair)->utf8();
    EXPECT_EQ(spacing.secondSpace, second) << PLString::Make(pair)->utf8();
  }
}

// Widths in ems. Without rules each sign takes a whole square.
TEST(CJKComposition, SetsPunctuationCloser) {
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc");
  const auto font = FontOf(PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t()), 24);
  const auto widthOf = [&](const char16_t* text, QLCompositionLanguage language) {
    TPLMutableDictionary attributes;
    attributes->set(kQLFontAttributeName, font);
    const auto style = PLAdopt(const_cast<QLParagraphStyle*>(QLParagraphStyleCreate(nullptr, 0)));
    QLParagraphStyleSetCompositionLanguage(style, language);
    attributes->set(kQLParagraphStyleAttributeName, style);
    return LineOf(text, PLDictionaryImmutableCopy(attributes))->object.Width() / 24;
  };
  EXPECT_NEAR(widthOf(u"漢、「漢」。", QLCompositionLanguage::None), 6, 0.01);
  EXPECT_NEAR(widthOf(u"漢字漢字", kJapanese), 4, 0.01);
  const double japanese = widthOf(u"漢、「漢」。", kJapanese);
  EXPECT_LT(japanese, 5.5);
  EXPECT_GT(japanese, 4);
}

}  // namespace
