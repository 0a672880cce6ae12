/*
 * Tests faces that stand at a point on the axes of a variable font. An instance is made from a
 * graphics font or another face together with a dictionary of axis values, and its coordinates,
 * names, URL, traits and sized fonts must then agree on that point. Other tests cover the axes a
 * file declares, the marking of faces as invalid by URL, and the choice of the named instance
 * nearest to a request. Font folders and preferred languages are set by the tests that need them
 * and are not put back there.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "faces/TFontValidator.h"
#include "faces/TInstanceFont.h"
#include "fonts/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLocale.h"
#include "support/Fonts.h"
#include "support/Objects.h"

namespace {

// Gives a value for each axis in the order of the font, weight first in these fixtures, with the
// defaults included. CopyVariation leaves defaults out, so the two are checked separately.
std::vector<double> Coordinates(const TBaseFont& face) {
  return face.GetInitializedGraphicsFont()->parserFont->coordinates;
}

// Keys are the axis tags as numbers. An empty list gives an empty dictionary, not null, and the
// tests tell these apart: empty is a variable face at its defaults, null a face without axes.
TPLRef<PLDictionary> Variation(std::initializer_list<std::pair<uint32_t, double>> values) {
  auto variation = PLMake<PLMutableDictionary>();
  for (const auto& [tag, value] : values) variation->set(PLNumber::Make(tag), PLNumber::Make(value));
  return variation;
}

// A face without a weight axis gives -1, which no expected weight here can be mistaken for.
double WeightOf(const TBaseFont& face) {
  const auto weight = face.CopyWeightAxisValue();
  return weight ? weight->real() : -1;
}

// The registry and the font file must say the same, and static fonts nothing.
TEST(FaceVariations, AreThoseOfTheFile) {
  // Has to come before the faces are made, as the registered ones are looked up among the fonts of
  // these folders.
  XTSetFontFolders({TEST_FONTS});
  for (const bool registered : {true, false}) {
    const auto face = [&](const char* file, const std::string& name) {
      // The fragment picks one face out of the file, so Optical.ttf can give both its regular and
      // its bold.
      const auto url = URL("file://" TEST_FONTS "/" + std::string(file) + "#postscript-name=" + name);
      return registered ? PLMake<TBaseFont>(url, nullptr, nullptr)
                        : PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
    };
    const auto regular = face("Optical.ttf", "Optical-Regular"), bold = face("Optical.ttf", "Optical-Bold");
    const auto axes = regular->CopyVariationAxes();
    ASSERT_TRUE(axes);
    EXPECT_EQ(axes->count(), 2);
    const auto* size = axes->at<PLDictionary>(1);
    EXPECT_EQ(PLIntegerOf(size->value(kQLFontVariationAxisIdentifierKey)), Tag("opsz"));
    EXPECT_EQ(Text(size->value(kQLFontVariationAxisNameKey)), "Optical Size");
    EXPECT_TRUE(PLIsTrue(size->value(kQLFontVariationAxisHiddenKey)));
    EXPECT_TRUE(PLEqual(regular->CopyOpticalSizeAxis(), size));
    // Regular stands at the defaults, so its variation is empty, while bold names only the weight
    // it changes. The static face below has null instead.
    EXPECT_TRUE(PLEqual(regular->CopyVariation(), Variation({})));
    EXPECT_TRUE(PLEqual(bold->CopyVariation(), Variation({{Tag("wght"), 700}})));
    EXPECT_EQ(WeightOf(*regular), 400);
    EXPECT_EQ(WeightOf(*bold), 700);

    const auto plain = face("Plain.ttf", "Plain-Regular");
    EXPECT_EQ(plain->CopyVariationAxes(), nullptr);
    EXPECT_EQ(plain->CopyVariation(), nullptr);
    EXPECT_EQ(plain->CopyOpticalSizeAxis(), nullptr);
    EXPECT_EQ(WeightOf(*plain), -1);
  }
}

TEST(FaceVariations, NameAxesInTheUsersLanguage) {
  // The language must be set before the axes are copied. Only the weight has another name in
  // German; the second axis keeps "Optical Size".
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("de")}));
  const auto axes = FixtureFace("Optical.ttf")->CopyVariationAxesExternal();
  EXPECT_EQ(Text(axes->at<PLDictionary>(0)->value(kQLFontVariationAxisNameKey)), "Stärke");
  EXPECT_EQ(Text(axes->at<PLDictionary>(1)->value(kQLFontVariationAxisNameKey)), "Optical Size");
}

TEST(FaceVariations, TellTheSizesOfAFace) {
  double lower = 0, upper = 0;
  EXPECT_TRUE(FixtureFace("Optical.ttf")->GetOpticalPointSizes(&lower, &upper));
  EXPECT_EQ(lower, 8);
  EXPECT_EQ(upper, 24);
  // Whether there are sizes is told by the result alone, so callers have to check it before they
  // use the two numbers.
  EXPECT_FALSE(FixtureFace("Plain.ttf")->GetOpticalPointSizes(&lower, &upper)) << "its table is of version 4";
}

TEST(InstanceFonts, AreFoundAgainByTheirURL) {
  const auto face = FixtureFace("Variable.ttf");
  struct Case {
    double weight;
    const char *postScriptName, *style, *fullName;
  };
  // A weight of 600 is that of the instance named Bold, so its names are used. No instance has
  // 350.5, so the PostScript name gets the tag and the value in 16.16 fixed point: 350 is 015E and
  // the half is 8000.
  const Case cases[] = {
      {600, "Variable-Bold", "Bold", "Variable Bold"},
      {350.5, "Variable-Regular_wght015E8000", "Regular", "Variable Regular"},
  };
  for (const Case& c : cases) {
    // Only the weight is given here; the slant is filled in from the font, which is why the
    // coordinates have a 0 that the variation does not mention.
    const auto values = VariationsForGraphicsFontByAddingVariation(face->GetInitializedGraphicsFont(),
                                                                   Variation({{Tag("wght"), c.weight}}));
    const auto instance = PLMake<TInstanceFont>(face->GetInitializedGraphicsFont(), values);
    EXPECT_THAT(Coordinates(*instance), testing::ElementsAre(c.weight, 0));
    EXPECT_TRUE(PLEqual(instance->CopyVariation(), Variation({{Tag("wght"), c.weight}})));
    EXPECT_EQ(WeightOf(*instance), c.weight);
    EXPECT_EQ(Text(instance->GetPostScriptName()), c.postScriptName);
    EXPECT_EQ(Text(instance->CopyName(kQLFontStyleNameKey)), c.style);
    EXPECT_EQ(Text(instance->CopyName(kQLFontFullNameKey)), c.fullName);
    EXPECT_EQ(instance->GetSymbolicTraitsInternal() == kQLTraitBold, c.weight == 600);
    EXPECT_FALSE(instance->HasDerivedOpticalSize());

    // The URL alone must carry enough to make the same face again, also for 350.5, which has no
    // named instance to refer to.
    const auto descriptor = TDescriptorSource().CopyDescriptorForFontURL(instance->CopyFontURL());
    ASSERT_TRUE(descriptor && descriptor->object.GetBaseFont());
    const TBaseFont& again = *descriptor->object.GetBaseFont();
    EXPECT_THAT(Coordinates(again), testing::ElementsAre(c.weight, 0)) << Text(instance->CopyFontURL());
    EXPECT_TRUE(PLEqual(again.CopyVariation(), instance->CopyVariation()));
    EXPECT_TRUE(PLMake<TInstanceFont>(*instance)->Equal(*instance));
  }
}

// For each size there is an instance, but it goes by the name and the URL of the face.
TEST(InstanceFonts, ForAnOpticalSizePassForTheirFace) {
  const TInstanceFont::is_validated_t validated;
  const auto bold = FixtureFace("Optical.ttf#postscript-name=Optical-Bold");
  // The dictionary is the whole position of the new face, so the 700 of the bold face has to be
  // repeated beside the optical size.
  const auto small =
      PLMake<TInstanceFont>(*bold, validated, Variation({{Tag("wght"), 700}, {Tag("opsz"), 9}}));
  EXPECT_TRUE(small->HasDerivedOpticalSize());
  EXPECT_THAT(Coordinates(*small), testing::ElementsAre(700, 9));
  EXPECT_EQ(Text(small->GetPostScriptName()), "Optical-Bold");
  EXPECT_TRUE(PLEqual(small->CopyFontURL(), bold->CopyFontURL()));
  // Neither the codable variation nor the descriptor attributes may mention the 9. It is derived,
  // and a descriptor that carried it would no longer stand for Optical-Bold itself.
  EXPECT_EQ(small->CopyAttribute(kIDCodableVariation, nullptr), nullptr);
  const auto attributes = small->CreateDescriptorAttributes();
  EXPECT_FALSE(attributes->contains(kQLFontVariationAttribute));

  const auto large =
      PLMake<TInstanceFont>(*small, validated, Variation({{Tag("wght"), 700}, {Tag("opsz"), 20}}));
  EXPECT_THAT(Coordinates(*large), testing::ElementsAre(700, 20));
  // Compares pointers: an instance made from another instance shares the font that names come
  // from, so the names do not change however many sizes are derived in turn.
  EXPECT_EQ(large->GetGraphicsFontForNames(), small->GetGraphicsFontForNames());

  // Regular weight is left out of a variation, so the bold face must not show through.
  const auto regular = PLMake<TInstanceFont>(*small, validated, Variation({{Tag("opsz"), 20}}));
  // The new variation replaces that of the small face and is not added to it. With no weight given
  // the result is the default 400, not the 700 it was made from, and the name follows.
  EXPECT_THAT(Coordinates(*regular), testing::ElementsAre(400, 20));
  EXPECT_EQ(Text(regular->GetPostScriptName()), "Optical-Regular");
}

TEST(InstanceFonts, CanHaveAWeightOfTheirOwn) {
  const auto face = FixtureFace("Variable.ttf");
  const auto instance = PLMake<TInstanceFont>(*face, Variation({{Tag("wght"), 700}}));
  const auto traits = PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(2).get()}});
  // Null means that there is nothing to change, as is the case until the instance gets a weight of
  // its own.
  EXPECT_EQ(instance->ModifyTraitsDictionary(traits), nullptr);
  instance->SetWeight(0.25);
  // Both ways of copying an instance, with and without a new variation, must take the weight
  // along. The modified dictionary then has two entries, the symbolic trait it was given and the
  // weight.
  for (const auto& copy :
       {PLMake<TInstanceFont>(*instance), PLMake<TInstanceFont>(*instance, Variation({}))}) {
    const auto modified = copy->ModifyTraitsDictionary(traits);
    ASSERT_TRUE(modified);
    EXPECT_EQ(PLDoubleOf(modified->value(kQLFontWeightTrait)), 0.25);
    EXPECT_EQ(modified->count(), 2);
  }
}

TEST(InstanceFonts, AreMarkedWhenTheFileOfTheirFaceLeavesTheRegistry) {
  const auto url = URL("file://" TEST_FONTS "/Variable.ttf");
  const auto face = PLMake<TBaseFont>(url, nullptr, nullptr);
  const auto instance = PLMake<TInstanceFont>(*face, Variation({{Tag("wght"), 700}}));
  PLMake<TInstanceFont>(*face, Variation({{Tag("wght"), 800}}));  // gone at once: nobody may remember it
  // URLs are compared whole: that of the file marks the face made from it, but not the instance,
  // whose URL also names a face. Only the second call, with the instance's own URL, marks that
  // one.
  TFontValidator::InvalidateFonts(PLArray::Make({url.get()}));
  EXPECT_FALSE(face->IsValid());
  EXPECT_TRUE(instance->IsValid()) << "it has the URL that names the face in the file";
  TFontValidator::InvalidateFonts(PLArray::Make({instance->CopyFontURL().get()}));
  EXPECT_FALSE(instance->IsValid());
}

TEST(InstanceFonts, AnswerForTheirSizedFonts) {
  const auto face = FixtureFace("Variable.ttf");
  const auto instance = PLMake<TInstanceFont>(*face, Variation({{Tag("wght"), 600}}));
  const auto font = [](const TBaseFont* of) {
    const auto descriptor = TPLBase_NEW<QLFontDescriptor>(of);
    return TPLBase_NEW<QLFont>(descriptor.get(), 12, nullptr, nullptr);
  };
  // Left without a value because GetVariationValues must set it in either case, also to 0 when it
  // returns null, as for the plain font below.
  size_t count;
  const auto varied = font(instance);
  const int16_t* values = varied->object.GetVariationValues(&count);
  ASSERT_EQ(count, 2u);
  // Values are in 2.14 fixed point, where 0x4000 is 1. Straight scaling would give (600 - 400) /
  // (900 - 400) = 0.4, but the font maps this to 0.8, about 13107. The tolerance of 2 is for
  // rounding.
  EXPECT_NEAR(values[0], 0.8 * 0x4000, 2) << "600 of 400 to 900, as the font bends its axis";
  EXPECT_EQ(values[1], 0);
  // The Copy functions hand over a reference, which PLAdopt takes so that it is released again.
  EXPECT_TRUE(PLEqual(PLAdopt(QLFontCopyVariation(varied)), instance->CopyVariation()));
  EXPECT_EQ(PLAdopt(QLFontCopyVariationAxes(varied))->count(), 2);
  EXPECT_FALSE(QLFontHasDerivedOpticalSize(varied));

  const auto plain = font(FixtureFace("Plain.ttf"));
  EXPECT_EQ(plain->object.GetVariationValues(&count), nullptr);
  EXPECT_EQ(count, 0u);
  // Needs no PLAdopt, since the expected null leaves nothing to release.
  EXPECT_EQ(QLFontCopyVariationAxesInternal(plain), nullptr);
}

// Bold and leaning instances: Regular (400, 0), Bold (600, 0), Light Slanted (100, -12).
TEST(ClosestInstance, IsFoundByWhatCountsMost) {
  XTSetFontFolders({TEST_FONTS});
  const auto face = FixtureFace("Variable.ttf");
  const DRFont* font = face->GetInitializedGraphicsFont();
  // A request without a value, as in kAnyWeight, names the axis but no place on it, and the
  // default instance is then good enough.
  const AxisRequest kBold{Tag("wght"), 640}, kThin{Tag("wght"), 100}, kLight{Tag("wght"), 300},
      kLeaning{Tag("slnt"), -12}, kAnyWeight{Tag("wght"), {}};
  struct Case {
    std::vector<AxisRequest> requests;
    TPLRef<PLDictionary> variation;
    const char* why;
  };
  // For 640 the candidates are 40, 240 and 540 away, so Bold at 600 wins. The expected variations
  // list both axes, even at their defaults, unlike CopyVariation. Three requests exceed the two
  // axes of the font and give null.
  const Case cases[] = {
      {{kBold}, Variation({{Tag("wght"), 600}, {Tag("slnt"), 0}}), "the nearest weight"},
      {{kLight},
       Variation({{Tag("wght"), 400}, {Tag("slnt"), 0}}),
       "the thin one leans, which nobody asked for"},
      {{kThin, kLeaning}, Variation({{Tag("wght"), 100}, {Tag("slnt"), -12}}), "both"},
      {{kAnyWeight}, Variation({{Tag("wght"), 400}, {Tag("slnt"), 0}}), "the standard one"},
      {{}, nullptr, "nothing asked for"},
      {{kBold, kLeaning, kThin}, nullptr, "more than the font has axes"},
  };
  for (const Case& c : cases) {
    const auto closest = CreateClosestInstanceVariation(font, c.requests);
    // Some cases expect null, so the comparison has to take two nulls as equal.
    EXPECT_TRUE(PLEqual(closest, c.variation)) << c.why << ": " << Text(closest);
  }
  // A static font has no instances to choose from, so even a sensible request gives null.
  EXPECT_EQ(CreateClosestInstanceVariation(FixtureFace("Plain.ttf")->GetInitializedGraphicsFont(), {{kBold}}),
            nullptr);

  const auto bold = PLMake<TInstanceFont>(*face, Variation({{Tag("wght"), 640}}));
  // No instance has the weight 640, yet the key is the plain name of the nearest one, Bold at 600,
  // so that fallbacks kept by name are found for weights in between.
  EXPECT_EQ(Text(bold->GetPresetFallbacksKey()), "Variable-Bold");
}

}  // namespace
