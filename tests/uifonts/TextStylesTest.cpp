#include <gtest/gtest.h>

#include "UIFonts.h"
#include "discovery/names/SystemFontTable.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"

namespace {

constexpr auto kTouch = kQLFontTextStylePlatformTouch, kDesktop = kQLFontTextStylePlatformDesktop,
               kStrip = kQLFontTextStylePlatformTouchStrip, kDefault = kQLFontTextStylePlatformDefault;

TPLRef<PLString> Style(const std::string& name) { return String("UIQLFontTextStyle" + name); }

TPLRef<QLFont> StyleFont(const PLString* style, int category, QLFontTextStylePlatform platform,
                         std::initializer_list<PLDictionary::Pair> more = {}) {
  PLMutableDictionary attributes(PLDictionary::Make(more));
  attributes.set(kQLFontTextStylePlatformAttribute, PLNumber::Make(int32_t(platform)));
  return FontFor(PLAdopt(QLFontDescriptorCreateWithTextStyleAndAttributes(
      style, QLFontDescriptorGetContentSizeCategoryFromIndex(category), &attributes)));
}

}  // namespace

TEST(TextStyles, HaveTheirSizesAndWeights) {
  const struct {
    const char* style;
    int category;
    QLFontTextStylePlatform platform;
    double size, leading, weight;
  } kCases[] = {
      {"Body", 3, kTouch, 17, 22, kQLFontWeightRegular},
      {"Body", 11, kTouch, 53, 62, kQLFontWeightRegular},
      {"Body", 14, kTouch, 17, 22, kQLFontWeightRegular},
      {"Body", 11, kDesktop, 13, 16, kQLFontWeightRegular},
      {"Body", 0, kDefault, 13, 16, kQLFontWeightRegular},
      {"ShortBody", 3, kTouch, 17, 20, kQLFontWeightRegular},
      {"TallEmphasizedItalicBody", 3, kTouch, 17, 24, kQLFontWeightSemibold},
      {"Subhead1", 3, kTouch, 15, 20, kQLFontWeightRegular},
      {"Headline2", 9, kTouch, 20, 26, kQLFontWeightRegular},
      {"EmphasizedHeadline", 3, kTouch, 17, 22, kQLFontWeightSemibold},
      {"EmphasizedHeadline", 3, kDesktop, 13, 16, kQLFontWeightHeavy},
      {"EmphasizedCaption1", 3, kDesktop, 10, 13, kQLFontWeightMedium},
      {"EmphasizedCaption2", 3, kDesktop, 10, 13, kQLFontWeightSemibold},
      {"EmphasizedFootnote2", 3, kDesktop, 10, 13, kQLFontWeightRegular},
      {"EmphasizedTitle1", 7, kTouch, 38, 46, kQLFontWeightBold},
      {"EmphasizedSubtitle1", 11, kTouch, 20.5, 23, kQLFontWeightSemibold},
      {"EmphasizedExtraLargeTitle2", 0, kTouch, 25, 31, kQLFontWeightBlack},
      {"Section3", 11, kTouch, 49, 60, kQLFontWeightBlack},
      {"Headline", 9, kStrip, 15, 18, kQLFontWeightRegular},
      {"ShortEmphasizedCaption1", 9, kStrip, 12, 12, kQLFontWeightBold},
      {"CondensedTitle2", 3, kStrip, 22, 28, kQLFontWeightBold},
      {"PreferredSizeRegular", 3, kTouch, 12, 14.4, 0},
      {"PreferredSizeRegular-20", 0, kTouch, 10, 12, 0},
      {"Poem", 3, kTouch, 0, 0, 0},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.style);
    double weight = 0, leading = 0;
    EXPECT_EQ(QLFontDescriptorGetTextStyleSize(Style(c.style), PLNumber::Make(c.category), c.platform,
                                               &weight, &leading),
              c.size);
    EXPECT_DOUBLE_EQ(leading, c.leading);
    EXPECT_EQ(weight, c.weight);
  }
}

TEST(TextStyles, FontsAgreeWithTheSizesInEveryCategoryOnEveryPlatform) {
  PLPreferencesSetValue(PLSTR("UseDynamicType"), kPLBooleanTrue);
  EXPECT_EQ(QLFontDescriptorGetTextStyleSize(kQLUIFontTextStyleBody, kQLFontContentSizeCategoryXS, kDesktop,
                                             nullptr, nullptr),
            10);
  int styles = 0;
  for (const SystemFont& row : AllSystemFonts()) {
    const PLString* style = &row.textStyle;
    if (!QLFontDescriptorCanCreateWithTextStyle(style) || row.baseStyle == kQLUIFontPreferredSizeRegular)
      continue;
    ++styles;
    for (const auto platform : {kTouch, kDesktop, kStrip}) {
      for (int category = 0; category < 12; ++category) {
        SCOPED_TRACE(Text(style) + " " + std::to_string(category) + " on " + std::to_string(platform));
        double weight, leading;
        const double size =
            QLFontDescriptorGetTextStyleSize(style, PLNumber::Make(category), platform, &weight, &leading);
        const auto font = StyleFont(style, category, platform);
        for (const auto& made : {font, ThroughDescriptor(font)}) {
          ASSERT_EQ(QLFontGetSize(made), size);
          ASSERT_NEAR(LineHeightOf(made), leading, 0.03);
          ASSERT_EQ(Text(QLFontGetTextStyle(made)), Text(style));
          const bool isItalic = Text(style).find("Italic") != std::string::npos;
          const std::string face =
              std::string("-") + WeightWord(StandardWeightsAround(weight).lower) + (isItalic ? "Italic" : "");
          ASSERT_TRUE(PhysicalName(made).ends_with(face)) << PhysicalName(made);
        }
      }
    }
  }
  EXPECT_EQ(styles, 154);
}

TEST(TextStyles, TakeADesignAWeightAndAWidth) {
  const auto number = [](double value) { return PLNumber::Make(value); };
  const auto caption = [](std::initializer_list<PLDictionary::Pair> traits, int32_t legibility = 0) {
    return StyleFont(kQLUIFontTextStyleCaption1, 6, kTouch,
                     {{kQLFontTraitsAttribute, PLDictionary::Make(traits)},
                      {kQLFontLegibilityWeightAttribute, PLNumber::Make(legibility)}});
  };
  const std::pair<TPLRef<QLFont>, const char*> kCases[] = {
      {caption({{kQLFontUIFontDesignTrait, kQLFontUIFontDesignRounded}, {kQLFontWeightTrait, number(0.4)}}),
       ".ZRKXRounded-Bold"},
      {caption({{kQLFontUIFontDesignTrait, kQLFontUIFontDesignSerif},
                {kQLFontSymbolicTrait, number(kQLTraitItalic)}}),
       ".ZRSerif-RegularItalic"},
      {caption({{kQLFontUIFontDesignTrait, kQLFontUIFontDesignMonospaced}}), ".ZRMono-Regular"},
      {caption({{kQLFontWidthTrait, number(-0.3)}}), ".ZRKXCompressed-Regular"},
      {caption({{kQLFontGradeTrait, number(2)}}), ".ZRKX-RegularG2"},
      {caption({}, 1), ".ZRKX-Semibold"},
      {caption({{kQLFontWeightTrait, number(0.4)}}, 1), ".ZRKX-Black"},
  };
  for (const auto& [font, physical] : kCases) {
    EXPECT_EQ(PhysicalName(font), physical);
    EXPECT_EQ(PhysicalName(ThroughDescriptor(font)), physical);
    EXPECT_EQ(QLFontGetSize(font), 18) << physical;
    EXPECT_NEAR(LineHeightOf(font), 23, 0.03) << physical;
  }
}

TEST(TextStyles, AreTallerForTallScripts) {
  const auto leadingFor = [](const char* language, const PLString* style = kQLUIFontTextStyleBody) {
    double leading;
    QLFontDescriptorGetLanguageAwareTextStyleSize(style, nullptr, kDesktop, nullptr, &leading,
                                                  String(language));
    const auto font = FontFor(PLAdopt(QLFontDescriptorCreateWithTextStyle(style, nullptr, String(language))));
    EXPECT_NEAR(LineHeightOf(font), leading, 0.03) << language;
    return leading;
  };
  EXPECT_EQ(leadingFor("de"), 16);
  for (const char* language : {"vi", "ar", "hi", "th", "ur"}) EXPECT_GT(leadingFor(language), 16) << language;
  EXPECT_NEAR(leadingFor("vi", kQLUIFontTextStyleTallBody), 18, 1e-9) << "as high as that needs by itself";
  const auto ascentFor = [](const char* language) {
    return QLFontGetAscent(FontFor(
        PLAdopt(QLFontDescriptorCreateWithTextStyle(kQLUIFontTextStyleTallBody, nullptr, String(language)))));
  };
  EXPECT_EQ(ascentFor("vi"), ascentFor("de")) << "for the accents of capitals";
}

TEST(TextStyles, AskedAgainFollowWhatHasChanged) {
  const auto body = [](PLTypeRef category = nullptr) {
    return PLAdopt(QLFontDescriptorCreateWithTextStyle(kQLUIFontTextStyleBody, category, nullptr));
  };
  const auto early = body();
  EXPECT_NE(early, body());
  EXPECT_NEAR(LineHeightOf(FontFor(body())), 16, 0.03);
  EXPECT_EQ(QLFontGetSize(PLAdopt(QLFontCreateWithFontDescriptor(body(), 20, nullptr))), 20);

  PLLocaleSetPreferredLanguages(Strings({"th"}));
  for (const auto& descriptor : {early, body()}) EXPECT_NEAR(LineHeightOf(FontFor(descriptor)), 19, 0.03);
}

TEST(TextStyles, OfVariableSizeCarryItInTheirName) {
  const auto font =
      StyleFont(kQLFontSystemPreferredSizeBold, 3, kTouch, {{kQLFontSizeAttribute, PLNumber::Make(17.0)}});
  EXPECT_EQ(Text(QLFontGetTextStyle(font)), "UIQLFontTextStylePreferredSizeBold-17");
  EXPECT_EQ(QLFontGetSize(font), 17);
  EXPECT_EQ(PhysicalName(ThroughDescriptor(font)), ".ZRKX-Bold");
  EXPECT_NEAR(LineHeightOf(font), 17 * 2412 / 2048.0, 0.03);
  EXPECT_EQ(QLFontGetSize(StyleFont(QLFontGetTextStyle(font), 3, kTouch)), 17);
}

TEST(TextStyles, UnknownOnesGiveTheFontOfDocuments) {
  const auto font =
      FontFor(PLAdopt(QLFontDescriptorCreateWithTextStyle(Style("Poem"), nullptr, PLSTR("en"))));
  EXPECT_EQ(PhysicalName(font), PhysicalName(UIFont(kQLUIFontDocument)));
  EXPECT_EQ(QLFontGetSize(font), 12);
  EXPECT_FALSE(QLFontDescriptorCanCreateWithTextStyle(kQLFontDescriptorTextStyleBold));
  EXPECT_EQ(QLFontDescriptorGetContentSizeCategoryIndex(PLSTR("Huge")), 3);
}
