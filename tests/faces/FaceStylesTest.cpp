/*
 * Checks how weight, width, slant and symbolic traits are derived from a font's OS/2 table or from
 * the axes of a variable font, and how the nearest style in a family is chosen by them. The same
 * value is seen on two scales: traits with 0 as the normal weight and width, and CSS numbers with
 * 400 and 100. The family test builds on the first part, as its members differ only in the weight
 * class of their OS/2 table and in their style name.
 */
#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include <cmath>

#include "discovery/TDescriptorSource.h"
#include "faces/FontStyleInfo.h"
#include "faces/FontTraits.h"
#include "support/Faces.h"
#include "support/Fonts.h"
#include "support/NameTable.h"

namespace {

TEST(FaceStyles, ComeFromTheTableOfMetrics) {
  // A weight class below ten counts in hundreds, so 7 is read as 700 and gives 0.4. A weight of
  // 2000 is held at 1000, while the impossible width 200 falls back to normal. Byte 63 is the low
  // half of the selection flags, where 0x20 is the bold bit, and it lifts 400 to 700. A table cut
  // to 70 bytes is ignored as a whole, so its 700 has no effect.
  const struct {
    std::string table;
    float weight, width;
    uint32_t symbolic;
    int cssWeight;
    double cssWidth;
    const char* why;
  } cases[] = {
      {OS2Table(400, 5, 8), 0, 0, 0x80000000, 400, 100, "a plain sans serif"},
      {OS2Table(7, 9, 0), 0.4f, 0.4f, kQLTraitBold | kQLTraitExpanded, 700, 200, "the weight in hundreds"},
      {OS2Table(0, 3, 0), -0.897f, -0.2f, kQLTraitCondensed, 1, 75, "no weight"},
      {OS2Table(2000, 200, 0), 1, 0, kQLTraitBold, 1000, 100, "numbers that don't exist"},
      {OS2Table(400).replace(63, 1, 1, 0x20), 0.4f, 0, kQLTraitBold, 700, 100, "only its flags say bold"},
      {OS2Table(700, 1, 0).substr(0, 70), 0, 0, 0, 400, 100, "a table that is too short"},
  };
  for (const auto& [table, weight, width, symbolic, cssWeight, cssWidth, why] : cases) {
    const auto face = FaceWithTables({{Tag("OS/2"), table}});
    ASSERT_TRUE(face) << why;
    const TTraitsValues* traits = face->CreateTraitsValues();
    EXPECT_FLOAT_EQ(float(traits->weight), weight) << why;
    EXPECT_FLOAT_EQ(float(traits->width), width) << why;
    EXPECT_EQ(traits->symbolic, symbolic) << why;
    EXPECT_EQ(face->CopyCSSWeight()->integer(), cssWeight) << why;
    EXPECT_EQ(face->CopyCSSWidth()->real(), cssWidth) << why;
  }
}

TEST(FaceStyles, FollowTheAxes) {
  const struct {
    const char* name;
    uint32_t symbolic;
    float weight, slant;
    int cssWeight;
  } cases[] = {
      {"Variable.ttf#postscript-name=Variable-Regular", 0, 0, 0, 400},
      {"Variable.ttf#postscript-name=Variable-Bold", kQLTraitBold, 0.3f, 0, 600},
      {"Variable.ttf#postscript-name=Variable-LightSlanted", kQLTraitItalic, -0.6f, 12 / 180.0f, 100},
  };
  for (const auto& [name, symbolic, weight, slant, cssWeight] : cases) {
    const auto face = FixtureFace(name);
    const auto traits = face->CopyTraits(false);
    EXPECT_EQ(GetSymbolicTraitsFromTraits(traits), symbolic) << name;
    EXPECT_FLOAT_EQ(float(*StyleValuesOfTraits(traits).weight), weight) << name;
    EXPECT_FLOAT_EQ(float(*StyleValuesOfTraits(traits).slant), slant) << name;
    EXPECT_EQ(face->CopyCSSWeight()->integer(), cssWeight) << name;
    // Asking for vertical traits adds one bit and leaves the others as they are.
    EXPECT_EQ(GetSymbolicTraitsFromTraits(face->CopyTraits(true)), symbolic | kQLTraitVertical);
  }
}

TEST(FaceStyles, ThatAreNearestAreFoundInAFamily) {
  struct Member {
    uint16_t weightClass;
    std::u16string style;
  };
  // Builds a family with one face for each member and gives the style name of the one found, or
  // "none" for an empty family.
  const auto nearest = [](double weight, const std::vector<Member>& members) {
    auto family = PLMake<PLMutableArray>();
    for (const auto& [weightClass, style] : members) {
      const auto face = FaceWithTables(
          {{Tag("OS/2"), OS2Table(weightClass)}, {Tag("name"), NameTable({{kEnglish, 2, style}})}});
      family->append(TPLBase_NEW<QLFontDescriptor>(face.get()));
    }
    const auto found =
        TDescriptorSource::CreateVariantWithTraitsMatchingDescriptors(family, {.weight = weight});
    return found ? Text(found->object.GetBaseFont()->CopyName(kQLFontStyleNameKey)) : "none";
  };
  const std::vector<Member> family = {{300, u"Light"}, {400, u"Regular"}, {700, u"Bold"}};
  EXPECT_EQ(nearest(kQLFontWeightMedium, family), "Regular");
  EXPECT_EQ(nearest(kQLFontWeightSemibold, family), "Bold");
  EXPECT_EQ(nearest(1, {{300, u"Light"}}), "Light") << "there is no other";
  // All three are equally near, so the name decides: "Regular" wins although it comes last. In the
  // next line the plain "Bold" wins over the condensed one in the same way.
  EXPECT_EQ(nearest(0, {{400, u"Book"}, {400, u"Condensed"}, {400, u"Regular"}}), "Regular");
  EXPECT_EQ(nearest(0.4, {{700, u"Condensed Bold"}, {700, u"Bold"}}), "Bold");
  // A comparison with NAN is false, so no member is ever nearer than another. One must be returned
  // all the same, here the first.
  EXPECT_EQ(nearest(NAN, family), "Light") << "no distance at all";
  EXPECT_EQ(nearest(0, {}), "none");
}

}  // namespace
