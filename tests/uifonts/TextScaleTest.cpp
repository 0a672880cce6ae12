// Secondary text beside a text style.
#include <gtest/gtest.h>
#include <quillet/QLSystemFont.h>
#include <quillet/QLTextStyle.h>

#include "support/Lines.h"

namespace {

TPLRef<QLFont> StyleFont(const PLString* style, double size) {
  return PLAdopt(QLFontCreateWithFontDescriptor(
      PLAdopt(QLFontDescriptorCreateWithTextStyle(style, nullptr, nullptr)), size, nullptr));
}

TPLRef<PLDictionary> SecondaryIn(const QLFont* primary, std::initializer_list<PLDictionary::Pair> more = {}) {
  const auto attributes = PLMake<PLMutableDictionary>(PLDictionary::Make(more));
  attributes->set(kQLFontAttributeName, primary);
  attributes->set(kQLTextScaleAttributeName, kQLTextScaleSecondary);
  return attributes;
}

// "13.6 at 510 + 0.25": the size, the weight class and the tracking.
std::string RecipeOf(const QLFont* font, const PLDictionary* attributes) {
  const auto recipe = PLAdopt(QLFontCopyTextScaleRecipeForStringAttributes(font, attributes));
  if (!recipe) return "none";
  const auto* scaled = recipe->value<QLFont>(kQLFontAttributeName);
  auto weight = BaseFontOf(scaled)->CopyWeightAxisValue();
  if (!weight) weight = BaseFontOf(scaled)->CopyCSSWeight();
  std::ostringstream text;
  text << QLFontGetSize(scaled) << " at " << weight->real();
  if (const auto tracking = PLDoubleOf(recipe->value(kQLTrackingAttributeName))) text << " + " << *tracking;
  return text.str();
}

TPLRef<QLFont> Installed(const char* name) {
  return PLAdopt(QLFontCreateWithName(String(name), 17, nullptr));
}

TEST(TextScale, RecipesInterpolateSizeRatioAndWeight) {
  const auto body = StyleFont(kQLUIFontTextStyleBody, 17), large = StyleFont(kQLUIFontTextStyleBody, 43.5);
  const auto ratio = [&](PLTypeRef value) { return SecondaryIn(body, {{PLSTR("KXTextScaleRatio"), value}}); };
  EXPECT_EQ(RecipeOf(body, SecondaryIn(body)), "13.6 at 510 + 0.25");
  EXPECT_EQ(RecipeOf(large, SecondaryIn(large)), "27.405 at 537.835 + 0.125");
  EXPECT_EQ(RecipeOf(body, ratio(PLNumber::Make(1.2))), "20.4 at 358 + 0");
  EXPECT_EQ(RecipeOf(body, ratio(PLSTR("0.86"))), "14.62 at 455 + 0.125");

  // One family in two weights, twice: the second answers are kept ones.
  const auto light = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystemLight, 17, nullptr));
  const auto bold = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystemEmphasized, 17, nullptr));
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(RecipeOf(light, SecondaryIn(body)), "13.6 at 410 + 0.25");
    EXPECT_EQ(RecipeOf(bold, SecondaryIn(body)), "13.6 at 810 + 0.25");
  }
  EXPECT_EQ(RecipeOf(body, InFont(body)), "none");
  EXPECT_EQ(RecipeOf(body, SecondaryIn(DejaVuSans(17))), "none");
}

TEST(TextScale, StaticFontsTakeTheNearestMemberOfTheirFamily) {
  const auto body = StyleFont(kQLUIFontTextStyleBody, 17);
  EXPECT_EQ(RecipeOf(Installed("NotoSansThai-Bold"), SecondaryIn(body)), "13.6 at 400");
  EXPECT_EQ(RecipeOf(Installed("Vollkorn-Regular"), SecondaryIn(body)), "13.6 at 500");
  EXPECT_EQ(RecipeOf(Installed("Vollkorn-Bold"),
                     SecondaryIn(body, {{PLSTR("KXTextScaleStaticWeightMatching"), kPLBooleanFalse}})),
            "13.6 at 700");
}

TEST(TextScale, LinesScaleFallbackFontsToo) {
  const auto line = LineOf(u"Ab ไทย", SecondaryIn(StyleFont(kQLUIFontTextStyleBody, 17)));
  ASSERT_EQ(line->object.RunCount(), 2);
  for (PLIndex i = 0; i < 2; ++i) EXPECT_DOUBLE_EQ(line->object.RunAt(i).Font().GetSize(), 13.6);
  const TFont& latin = line->object.RunAt(0).Font();
  EXPECT_TRUE(latin.IsSystemUIFontAndForShaping());
  EXPECT_NEAR(latin.GetAscent(), 13.6 * 1980 / 2048, 0.003);
}

}  // namespace
