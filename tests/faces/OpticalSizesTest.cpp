/*
 * Checks where fonts with an optical size axis end up on it. A descriptor's attributes carry the
 * wish, and the point size stands in when there is none. The resulting font is then asked for its
 * optical size and its variation, which can differ: the size stays as it was asked for, while the
 * place is held inside the axis. Fonts asked for by name come from the test folder, so that is set
 * before they are made.
 */
#include <gtest/gtest.h>
#include <quillet/QLFont.h>
#include <quillet/QLFontManager.h>

#include "faces/FontAttributes.h"
#include "faces/FontVariation.h"
#include "platform/faceledger/FaceLedger.h"
#include "support/Fonts.h"

namespace {

TPLRef<PLNumber> Number(double value) { return PLNumber::Make(value); }

// A null opticalSize leaves the attribute out. A variation of 0 means none, so place 0 can't be
// asked for here.
TPLRef<QLFont> Font(const char* name, double size, PLTypeRef opticalSize = nullptr, double variation = 0) {
  auto attributes = PLMake<PLMutableDictionary>();
  attributes->set(kQLFontNameAttribute, PLString::MakeASCII(name).get());
  if (opticalSize) attributes->set(kQLFontOpticalSizeAttribute, opticalSize);
  if (variation) {
    const auto place = PLDictionary::Make({{&kOpticalSizeAxis, Number(variation).get()}});
    attributes->set(kQLFontVariationAttribute, place);
  }
  const auto descriptor = PLAdopt(QLFontDescriptorCreateWithAttributes(attributes));
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, size, nullptr));
}

// Where the font stands on its axis; 0 at the standard place.
double PlaceOf(const QLFont* font) {
  // A font without a variation and one whose variation leaves this axis out both give 0.
  const auto variation = PLAdopt(QLFontCopyVariation(font));
  const auto* size = variation ? variation->value<PLNumber>(&kOpticalSizeAxis) : nullptr;
  return size ? size->real() : 0;
}

// The fixture has an axis from 8 to 24 points, with 12 as its standard.
TEST(OpticalSizes, MoveFontsOnTheirAxis) {
  XTSetFontFolders({TEST_FONTS});
  struct Case {
    double size;
    TPLRef<const PLObject> asked;
    double variation;  // 0: none
    double opticalSize, place;
    bool isDerived;
    const char* why;
  };
  const TPLRef<const PLObject> nothing, automatic(PLSTR("AUTO")), none(PLSTR("none")), other(PLSTR("large"));
  // At 40 points the optical size stays 40, but the place stops at 24, the end of the axis. At 12
  // points and with "none" the size and place are the same, and only the first counts as derived.
  const Case cases[] = {
      {18, nothing, 0, 18, 18, true, "by itself"},
      {12, nothing, 0, 12, 0, true, "its standard size"},
      {40, nothing, 0, 40, 24, true, "beyond the axis"},
      {18, other, 0, 18, 18, true, "a word that means nothing"},
      {18, automatic, 0, 18, 18, true, ""},
      {18, none, 0, 12, 0, false, "the standard one"},
      {18, Number(20), 0, 20, 20, true, ""},
      {18, Number(0), 0, 0, 0, false, "left alone"},
      {18, Number(-1), 0, 0, 0, false, "left alone"},
      {18, nothing, 10, 18, 10, false, "who places the font on the axis has it there"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::to_string(c.size) + ' ' + Text(c.asked.get()) + ' ' + c.why);
    const auto font = Font("Optical-Regular", c.size, c.asked.get(), c.variation);
    EXPECT_EQ(font->object.GetOpticalSize(), c.opticalSize);
    EXPECT_EQ(PlaceOf(font), c.place);
    EXPECT_EQ(QLFontHasDerivedOpticalSize(font), c.isDerived);
  }
  const auto large = Font("Optical-Regular", 18);
  EXPECT_EQ(Text(PLAdopt(QLFontCopyPostScriptName(large)).get()), "Optical-Regular");
  // The font was made without this attribute, so the answer is the automatic choice that applies
  // to it.
  const auto attribute = QLFontCopyAttribute(large, kQLFontOpticalSizeAttribute);
  EXPECT_EQ(Text(TPLRef<const PLObject>::Adopt(PLObjectOf(attribute)).get()), "auto");
  EXPECT_EQ(QLFontGetWeight(Font("Optical-Bold", 18)), QLFontGetWeight(Font("Optical-Bold", 12)));
}

TEST(OpticalSizes, LeaveTheOtherAxesAlone) {
  XTSetFontFolders({TEST_FONTS});
  const auto weightOf = [](const QLFont* font) {
    return PLDoubleOf(PLAdopt(QLFontCopyVariation(font))->value(&kWeightAxis));
  };
  const auto fontOf = [](const QLFontDescriptor* descriptor) {
    // Size 0 leaves the size to the descriptor, which the comparison with the stored attributes
    // relies on.
    return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
  };
  const auto weighing = [&](double size, double weight) {
    const auto descriptor = PLAdopt(QLFontCopyFontDescriptor(Font("Optical-Regular", size)));
    return fontOf(PLAdopt(QLFontDescriptorCreateCopyWithVariation(descriptor, &kWeightAxis, weight)));
  };
  for (const double size : {12.0, 18.0}) {  // the standard one, and another
    // Were these equal, setting the weight would have had no effect on the font.
    EXPECT_FALSE(PLEqual(weighing(size, 500), weighing(size, 700)));
    for (const double weight : {500.0, 700.0}) {
      SCOPED_TRACE(std::to_string(size) + ' ' + std::to_string(weight));
      const auto font = weighing(size, weight);
      EXPECT_EQ(weightOf(font), weight);
      // The font has to move to 20 even from 18, where it already had a place on the axis: a place
      // that follows from the size must not stick as if someone had asked for it.
      const auto larger = PLAdopt(QLFontCreateCopyWithAttributes(font, 20, nullptr, nullptr));
      EXPECT_EQ(weightOf(larger), weight);
      EXPECT_EQ(PlaceOf(larger), 20);
      // Rebuilt from nothing but its stored attributes, the font must come out equal, with its
      // weight and place.
      const auto stored = PLAdopt(QLFontDescriptorCopyAttributes(PLAdopt(QLFontCopyFontDescriptor(larger))));
      EXPECT_TRUE(PLEqual(fontOf(PLAdopt(QLFontDescriptorCreateWithAttributes(stored))), larger));
    }
  }
}

TEST(OpticalSizes, ChooseAmongTheFontsOfAFamily) {
  XTSetFontFolders({TEST_FONTS});
  const auto nameAt = [](const char* name, double opticalSize) {
    // The point size is 12 throughout, so only the attribute can decide between the fonts.
    const auto font = Font(name, 12, Number(opticalSize));
    return Text(PLAdopt(QLFontCopyPostScriptName(font)).get());
  };
  EXPECT_EQ(nameAt("Sized-Text", 12), "Sized-Text");
  EXPECT_EQ(nameAt("Sized-Text", 19.9), "Sized-Text");
  // The border at 20 belongs to Display. The choice works in both directions, as Sized-Display
  // asked for at 12 gives Sized-Text.
  EXPECT_EQ(nameAt("Sized-Text", 20), "Sized-Display");
  EXPECT_EQ(nameAt("Sized-Display", 12), "Sized-Text");
  EXPECT_EQ(nameAt("Sized-Text", 100), "Sized-Text") << "none is drawn for so large a size";
  EXPECT_EQ(nameAt("Plain-Regular", 20), "Plain-Regular");
  EXPECT_EQ(Font("Plain-Regular", 20)->object.GetOpticalSize(), 0);
}

TEST(OpticalSizes, FollowTheSizeOfColorEmoji) {
  const auto emoji = PLMake<EmojiFace>();
  EXPECT_EQ(FontOf(emoji.get(), 18)->object.GetOpticalSize(), 18);
}

// The fonts of a file that nobody registered can't be looked up again by what their descriptor says.
TEST(OpticalSizes, StayAtTheStandardOneWhereADescriptorAsksForIt) {
  const auto faces =
      PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(URL("file://" TEST_FONTS "/Optical.ttf")));
  // At 20 points, a font left to itself would move to 20. Asking for the standard 12 must keep it
  // from that, and shows as 0 because the variation leaves the standard out; 11 and 13 show that
  // the values next to it are kept as they are.
  for (const auto& [asked, place] : {std::pair(11, 11), {12, 0}, {13, 13}}) {
    const auto variation = PLDictionary::Make({{&kOpticalSizeAxis, Number(asked)}});
    const auto descriptor = PLAdopt(QLFontDescriptorCreateCopyWithAttributes(
        faces->at<QLFontDescriptor>(0), PLDictionary::Make({{kQLFontVariationAttribute, variation}})));
    EXPECT_EQ(PlaceOf(PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 20, nullptr))), place);
  }
}

}  // namespace
