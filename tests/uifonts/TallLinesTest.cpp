// Outsets, the line heights of tall scripts, and the weights for users who find text hard to read.
#include <gtest/gtest.h>
#include <quillet/QLSystemFont.h>
#include <quillet/QLTextStyle.h>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/system/Program.h"
#include "support/Lines.h"
#include "uifonts/spliced/TallLines.h"

namespace {

constexpr double kTopOutset = 0.249452, kBottomOutset = 0.354925, kAscent = 1980 / 2048.0,
                 kDescent = 432 / 2048.0;

TPLRef<QLFont> BodyFont(std::initializer_list<PLDictionary::Pair> attributes, double size = 0) {
  const auto all = PLMake<PLMutableDictionary>(PLDictionary::Make(attributes));
  all->set(kQLFontTextStylePlatformAttribute, PLNumber::Make(int32_t(kQLFontTextStylePlatformTouch)));
  const auto descriptor =
      PLAdopt(QLFontDescriptorCreateWithTextStyleAndAttributes(kQLUIFontTextStyleBody, nullptr, all));
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, size, nullptr));
}

TEST(Outsets, AreThoseOfTheSystemFontForTheLanguage) {
  const auto topOf = [](const QLFont* font, const char* language) {
    double top = -1;
    QLFontGetLanguageAwareOutsetsForLanguage(font, nullptr, &top, nullptr, nullptr,
                                             language ? String(language) : nullptr);
    return top;
  };
  const auto system = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 10, nullptr));
  double left, top, right, bottom;
  ASSERT_TRUE(QLFontGetLanguageAwareOutsets(system, &left, &top, &right, &bottom));
  EXPECT_EQ((std::array{left, top, right, bottom}),
            (std::array{0.193035 * 10, kTopOutset * 10, 0.124001 * 10, kBottomOutset * 10}));
  EXPECT_NEAR(QLFontGetAscent(system) + topOf(system, "ur-Aran"), 19.04, 0.01)
      << "the ascent of the font for Urdu";
  EXPECT_EQ(topOf(DejaVuSans(10), "ur-Aran"), top);
  const auto vertical =
      FontOf(BaseFontOf(system), 10, nullptr,
             {{kQLFontOrientationAttribute, PLNumber::Make(int32_t(kQLFontOrientationVertical))}});
  EXPECT_EQ(topOf(vertical, nullptr), -1);
}

TEST(TallLines, TextStylesGrowToTheLineHeightOfTheirLanguage) {
  for (const char* language : {"en", "vi", "th", "ur-Aran"}) {
    double leading;
    QLFontDescriptorGetLanguageAwareTextStyleSize(
        kQLUIFontTextStyleBody, nullptr, kQLFontTextStylePlatformTouch, nullptr, &leading, String(language));
    const auto font = BodyFont({{kQLFontDescriptorLanguageAttribute, String(language)}});
    EXPECT_NEAR(LineHeightOf(font), leading, 0.01) << language;
    EXPECT_EQ(QLFontHasExuberatedLineHeight(font), language != std::string("en"));
    EXPECT_EQ(leading > 22, language != std::string("en"));
  }
}

// Pseudo-localised text has no language of its own.
TEST(TallLines, ASettingIsForTextWithoutALanguage) {
  PLPreferencesSetValue(PLSTR("KXTallLocalizedStrings"), PLSTR("my"));
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  const double tall = LineHeightOf(BodyFont({}));
  EXPECT_NEAR(LineHeightOf(BodyFont({{kQLFontDescriptorLanguageAttribute, PLSTR("en")}})), 22, 0.01);
  EXPECT_GT(tall, 23);
}

TEST(TallLines, ARatioBelowOneIsThePartOfTheOutsetsThatLinesTakeIn) {
  EXPECT_EQ(QLFontGetExuberatedLineHeightForLineHeight(20), 20);
  PLPreferencesSetValue(PLSTR("KXLanguageAwareAdjustmentRatio"), PLNumber::Make(1.5));
  PLLocaleSetPreferredLanguages(Strings({"en", "th"}));
  EXPECT_TRUE(QLFontHasExuberatedLineHeight(nullptr));
  EXPECT_NEAR(QLFontGetExuberatedLineHeightForLineHeight(kAscent + kDescent),
              kAscent + kDescent + kTopOutset + kBottomOutset, 1e-9);

  const auto font = BodyFont({{kQLFontLanguageAwareLineHeightRatioAttribute, PLNumber::Make(0.5)}});
  double top;
  ASSERT_TRUE(QLFontGetLanguageAwareOutsets(font, nullptr, &top, nullptr, nullptr));
  EXPECT_EQ(top, 0) << "less by the user's ratio, which is at most 1";
  EXPECT_NEAR(QLFontGetAscent(font), 17 * (kAscent + 0.5 * kTopOutset), 0.01);
}

TEST(TallLines, AFixedLineHeightHoldsAtEverySize) {
  for (const double size : {17.0, 12.0, 24.0})
    EXPECT_NEAR(LineHeightOf(BodyFont({{kQLFontLineSpacingOverrideAttribute, PLNumber::Make(30.0)}}, size)),
                30, 1e-9);
}

TEST(TallLines, TheTallestLanguageOfAString) {
  const std::pair<const char*, const char*> cases[] = {
      {"plain é 日本", "none"}, {"Việt", "vi"}, {"Việt ไทย عربي", "th"}, {"عربي", "ar"}};
  for (const auto& [text, language] : cases)
    EXPECT_EQ(Text(PLAdopt(QLFontCopyTallestTextStyleLanguageForString(String(text)))), language);
  PLLocaleSetPreferredLanguages(Strings({"ur-Aran", "ar"}));
  EXPECT_EQ(Text(PLAdopt(QLFontCopyTallestTextStyleLanguageForString(String("عربي")))), "ur");
}

TEST(LanguageParameters, FollowTheUsersFirstLanguage) {
  const auto of = [](const char* language) {
    PLLocaleSetPreferredLanguages(Strings({language}));
    const auto [isCJK, leastWeight] = DetermineLanguageSpecificParameters();
    return std::pair(isCJK, int(leastWeight));
  };
  EXPECT_EQ(of("zh-Hant"), std::pair(true, 0));
  EXPECT_EQ(of("ta"), std::pair(false, 3));
  SetFeatureEnabled("AltIndicUIFont", true);
  EXPECT_EQ(of("hi"), std::pair(false, 0));
  EXPECT_EQ(of("th"), std::pair(false, 2));
}

TEST(Accessibility, BoldTextStepsFromTheStandardWeightBelow) {
  const std::pair<double, double> cases[] = {{NAN, kQLFontWeightThin},     {-0.4, kQLFontWeightRegular},
                                             {0.1, kQLFontWeightSemibold}, {0.2295, kQLFontWeightBold},
                                             {0.3, kQLFontWeightHeavy},    {0.4, kQLFontWeightBlack},
                                             {5, kQLFontWeightBlack}};
  for (const auto& [weight, bold] : cases)
    EXPECT_EQ(QLFontGetAccessibilityBoldWeightOfWeight(weight), bold) << weight;
}

TEST(Accessibility, OnlySystemFontsHaveGrades) {
  EXPECT_FALSE(QLFontCreateCopyOfSystemUIFontWithGrade(DejaVuSans(10), 2));
  const auto graded = PLAdopt(QLFontCreateCopyOfSystemUIFontWithGrade(BodyFont({}), 2));
  EXPECT_EQ(Text(BaseFontOf(graded)->GetPostScriptName()), ".ZRKX-RegularG2");
  EXPECT_EQ(QLFontGetSize(graded), 17);
}

}  // namespace
