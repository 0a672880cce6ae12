/*
 * Checks the conversions between the ways to describe a style: weights and widths as traits, the
 * classes that stand for them, the words in a style name, and the symbolic bits. Values read from
 * a name or given directly go into a dictionary of traits, from which the bits are read back.
 * Numbers and bits must agree there, but a bit that was given survives a number that does not call
 * for it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "faces/FontTraits.h"

namespace {

std::optional<double> Number(const PLDictionary* traits, const PLString* key) {
  return PLDoubleOf(traits->value(key));
}

TEST(StyleValues, ClassesStandForWeightsAndWidths) {
  // These fit straight lines between the classes: with 500 at 0.2 and 600 at 0.3, a weight of 0.23
  // gives 500 + 0.03 / 0.1 * 100 = 530. Results stay within 0 and 1000, and NAN gives 0.
  const struct {
    double weight;
    int weightClass;
  } weights[] = {{0, 400},  {0.4, 700}, {0.23, 530}, {0.35, 650}, {-0.9, 0},
                 {1, 1000}, {7, 1000},  {-7, 0},     {NAN, 0}};
  for (const auto& [weight, weightClass] : weights) EXPECT_EQ(ClassOfWeight(weight), weightClass) << weight;
  const struct {
    uint16_t weightClass;
    float weight;
  } classes[] = {{400, 0}, {450, 0.1f}, {700, 0.4f}, {1000, 1}, {0, -0.9f}, {65535, 1}};
  for (const auto& [weightClass, weight] : classes)
    EXPECT_EQ(WeightOfClass(weightClass), weight) << weightClass;

  // One class is a step of 0.1 from 5, so 0.05 is half a step and rounds up to 6. The results 0
  // and 10 lie just outside the classes 1 to 9.
  const struct {
    double width;
    int widthClass;
  } widths[] = {{0, 5}, {0.2, 7}, {0.05, 6}, {-1, 0}, {0.5, 10}};
  for (const auto& [width, widthClass] : widths) EXPECT_EQ(ClassOfWidth(width), widthClass) << width;
  EXPECT_EQ(WidthPercentOfClass(5), 100);
  EXPECT_EQ(WidthPercentOfClass(9), 200);
  EXPECT_EQ(WidthPercentOfClass(65535), 100) << "a class that does not exist";
}

TEST(StyleValues, StyleNamesTellThem) {
  using Value = std::optional<float>;
  constexpr float kSlant = 0.06944444f;
  // An empty value means that the name says nothing about it, unlike the slant of 0 that "Upright"
  // states.
  const struct {
    const char* name;
    Value weight, width, slant;
  } cases[] = {
      {"Extra Bold Italic", 0.5f, {}, kSlant},  // not "Bold"
      {"Semibold Condensed", 0.3f, -0.2f, {}},
      {"W3", -0.23f, {}, {}},
      {"Upright", {}, {}, 0.0f},
      {"Überfett", {}, {}, {}},
  };
  for (const auto& [name, weight, width, slant] : cases) {
    const StyleValues values = StyleValuesOfName(PLString::MakeUTF8(name));
    EXPECT_EQ(values.weight, weight) << name;
    EXPECT_EQ(values.width, width) << name;
    EXPECT_EQ(values.slant, slant) << name;
  }
}

TEST(StyleValues, SymbolicTraitsFollowThem) {
  // The first two rows stand on either side of the limits: 0.24 is bold and 0.239 is not, 0.16 is
  // expanded and 0.15 is not.
  const struct {
    StyleValues values;
    uint32_t given, symbolic;
  } cases[] = {
      {{0.239, 0.15, 1e-7}, 0, kQLTraitComposite},
      {{0.24, 0.16, -0.07}, 0, kQLTraitComposite | kQLTraitBold | kQLTraitExpanded | kQLTraitItalic},
      {{{}, -0.16, {}}, kQLTraitBold, kQLTraitComposite | kQLTraitBold | kQLTraitCondensed},
      {{0.0, {}, {}}, kQLTraitBold, kQLTraitComposite | kQLTraitBold},  // no bit gets lost
  };
  for (const auto& [values, given, symbolic] : cases) {
    EXPECT_EQ(GetSymbolicTraitsFromTraits(CreateTraitValues(values, given, nullptr)), symbolic);
  }
  EXPECT_EQ(Number(CreateTraitValues({{}, {}, 1e-7}, 0, nullptr), kQLFontSlantTrait), 0.0);
}

TEST(StyleValues, RegularIsNearestToMediumAndBoldToSemibold) {
  // A plain difference would fail here: 0.23 is only 0.07 away from class 600 but 0.23 from class
  // 400, and 0.3 lies half way between 500 and 700.
  const auto distance = [](double weight, uint16_t weightClass) {
    return DistanceBetween({0, weight, 0, 0}, {0, WeightOfClass(weightClass), 0, 0});
  };
  EXPECT_LT(distance(0.23, 400), distance(0.23, 600));  // the class that some bold faces have
  EXPECT_LT(distance(0.3, 700), distance(0.3, 500));
}

TEST(StyleValues, SymbolicTraitsCanBeChanged) {
  const auto traits = CreateTraitValues({.weight = 0.4, .width = {}, .slant = {}}, kQLTraitItalic, nullptr);
  // The last argument selects the bits to change and the one before it gives their new state:
  // italic goes, monospaced comes, and bold stays because it was not selected.
  const auto upright =
      CreateTraitsWithSymbolicTraits(traits, kQLTraitMonospaced, kQLTraitMonospaced | kQLTraitItalic);
  EXPECT_EQ(GetSymbolicTraitsFromTraits(upright), kQLTraitComposite | kQLTraitBold | kQLTraitMonospaced);
  EXPECT_EQ(Number(upright, kQLFontWeightTrait), 0.4);
  // Clearing every bit removes the entry instead of storing a 0.
  EXPECT_FALSE(CreateTraitsWithSymbolicTraits(traits, 0, ~0u)->contains(kQLFontSymbolicTrait));
  // Without traits to start from, the 3 is taken whole; limited to the mask it would be 1.
  EXPECT_EQ(GetSymbolicTraitsFromTraits(CreateTraitsWithSymbolicTraits(nullptr, 3, 1)), 3u);
}

}  // namespace
