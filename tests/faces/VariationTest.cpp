/*
 * Checks dictionaries that map the axes of a font to values, from cleaning them up to setting them
 * on graphics fonts. Values are first fitted to the range of their axis, then whole variations are
 * made valid, merged and compared with a default. After that, weight, width and slant traits are
 * derived from them. The last test applies variations to fixture fonts and reads them back, where
 * the standard value of an axis is left out.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include <limits>

#include "faces/FontVariation.h"
#include "support/Objects.h"

namespace {

constexpr double kNoNumber = std::numeric_limits<double>::quiet_NaN();

// A fragment after # picks a named instance of the file; otherwise the first font is taken. Null
// means that the file gave no fonts.
TPLRef<DRFont> Fixture(const std::string& fileAndFragment) {
  const auto fonts = DRFontCreateFontsWithURL(URL("file://" TEST_FONTS "/" + fileAndFragment));
  return fonts.empty() ? nullptr : fonts.front();
}

// An array of five characters admits just tags of four letters with their terminator, checked when
// compiling.
TPLRef<PLNumber> Axis(const char (&tag)[5]) { return PLNumber::Make(Tag(tag)); }

TPLRef<PLDictionary> Variation(std::initializer_list<std::pair<TPLRef<PLNumber>, double>> values) {
  auto variation = PLMake<PLMutableDictionary>();
  for (const auto& [axis, value] : values) variation->set(axis, PLNumber::Make(value));
  return variation;
}

// Of one axis, from 100 to 900 with 400 as its standard value unless told otherwise.
TPLRef<PLArray> Axes(const char (&tag)[5], const PLString* name = nullptr, double minimum = 100,
                     double standard = 400, double maximum = 900) {
  auto axis = PLMake<PLMutableDictionary>();
  axis->set(kQLFontVariationAxisIdentifierKey, Axis(tag));
  axis->set(kQLFontVariationAxisMinimumValueKey, PLNumber::Make(minimum));
  axis->set(kQLFontVariationAxisDefaultValueKey, PLNumber::Make(standard));
  axis->set(kQLFontVariationAxisMaximumValueKey, PLNumber::Make(maximum));
  if (name) axis->set(kQLFontVariationAxisNameKey, name);
  return PLArray::Make({axis.get()});
}

TEST(Variations, KeepFourDecimalsInsideTheirAxis) {
  const auto axes = Axes("wght");
  const auto* axis = axes->at<PLDictionary>(0);
  // Further decimals are cut off; rounding would give 123.4568. Without an axis the value is left
  // as it is.
  EXPECT_EQ(ClampValueToRangeOfAxis(123.456789, axis), 123.4567);
  EXPECT_EQ(ClampValueToRangeOfAxis(123.456789, nullptr), 123.456789);
  EXPECT_EQ(ClampValueToRangeOfAxis(950, axis), 900);
  EXPECT_EQ(ClampValueToRangeOfAxis(50, axis), 100);
  // Cutting the product as it stands would make this 402.0099.
  EXPECT_EQ(ClampValueToRangeOfAxis(402.01, axis), 402.01) << "402.01 * 10000 is a little less than 4020100";
  // The limit is compared at four decimals too: 900.00004 counts as 900, while 900.0001 is still
  // outside.
  EXPECT_TRUE(IsValueInRangeOfAxis(900.00004, axis));
  EXPECT_FALSE(IsValueInRangeOfAxis(900.0001, axis));
  EXPECT_FALSE(IsValueInRangeOfAxis(500, nullptr));
}

TEST(Variations, AreMadeValidForTheAxes) {
  const auto axes = Axes("wght", PLSTR("Weight"));
  // Keys may be tags or names of axes, and values numbers or text; the result has tags and numbers
  // only. A value that can't be read as a number is dropped along with its axis.
  const auto valid = [&](PLTypeRef key, PLTypeRef value) {
    return CreateValidVariation(axes, PLDictionary::Make({{key, value}}));
  };
  const auto weight = Axis("wght"), width = Axis("wdth");
  const auto number = [](double value) { return PLNumber::Make(value); };
  EXPECT_TRUE(PLEqual(valid(weight, number(2000)), Variation({{weight, 900}})));
  EXPECT_TRUE(PLEqual(valid(weight, PLSTR("2000")), Variation({{weight, 900}})));
  EXPECT_TRUE(PLEqual(valid(weight, PLSTR("700")), Variation({{weight, 700}})));
  EXPECT_TRUE(PLEqual(valid(PLSTR("Weight"), number(700)), Variation({{weight, 700}})));
  EXPECT_TRUE(PLEqual(valid(weight, number(400)), Variation({}))) << "the standard value says nothing";
  EXPECT_TRUE(PLEqual(valid(weight, PLArray::Make({})), Variation({})));
  EXPECT_TRUE(PLEqual(valid(weight, number(kNoNumber)), Variation({})));
  EXPECT_EQ(CreateValidVariation(axes, PLSTR("wght")), nullptr);

  // With nothing to correct, the same object comes back and not an equal copy. The width stays
  // although the axes do not include it.
  const auto untouched = Variation({{weight, 700}, {width, 5}});
  EXPECT_EQ(CreateValidVariation(axes, untouched), untouched);
}

TEST(Variations, AreMerged) {
  const auto axes = Axes("wght", PLSTR("Weight"));
  const auto weight = Axis("wght"), width = Axis("wdth");
  const auto base = Variation({{weight, 700}, {width, 5}});
  // The second variation wins: "1000" is read as a number and held at 900. "Other" names no axis
  // and is dropped, while the width of the base is kept.
  const auto byName = PLDictionary::Make({{PLSTR("Weight"), PLSTR("1000")}, {PLSTR("Other"), PLSTR("1")}});
  EXPECT_TRUE(PLEqual(CreateMergedVariation(axes, base, byName), Variation({{weight, 900}, {width, 5}})));
  EXPECT_TRUE(
      PLEqual(AddDefaultsToVariation(axes, Variation({{width, 5}})), Variation({{width, 5}, {weight, 400}})));
  EXPECT_TRUE(PLEqual(CopyVariationWithValue(base, width, 6), Variation({{weight, 700}, {width, 6}})));

  // The weight is the same in both and opsz is missing from the default, so neither is written;
  // only the width differs. If nothing is left the result is null, and without a default the
  // variation itself comes back.
  const auto other = Variation({{weight, 700}, {width, 6}, {Axis("opsz"), 12}});
  EXPECT_TRUE(PLEqual(CreateCodableVariationFromDefaultVariation(other, base), Variation({{width, 6}})));
  EXPECT_EQ(CreateCodableVariationFromDefaultVariation(other, other), nullptr);
  EXPECT_EQ(CreateCodableVariationFromDefaultVariation(other, nullptr), other);
}

TEST(Variations, TellWeightWidthAndSlant) {
  struct Case {
    TPLRef<PLArray> axes;
    uint32_t tag;
    double value, trait;
    int classValue;  // -1: not told
    const char* why;
  };
  const auto widths = Axes("wdth", nullptr, 25, 100, 400);
  // A weight axis from 1 has classes, and one from 0 does not. The latter gives its distance from
  // the standard value as a part of the whole axis: (900 - 400) / 900, times 0.99. An axis without
  // an extent must give 0 instead of dividing by it, and a slant of -12 degrees gives a positive
  // trait.
  const Case cases[] = {
      {Axes("wght"), Tag("wght"), 700, 0.4f, 700, "the weight of its class"},
      {Axes("wght", nullptr, 1), Tag("wght"), 1200, 1, 1200, "beyond the classes, of the last one"},
      {Axes("wght", nullptr, 1), Tag("wght"), 1e9, 1, 65535, "beyond what a class can be"},
      {Axes("wght", nullptr, 0), Tag("wght"), 900, 500 * 0.99 / 900, -1, "no classes: the part of the axis"},
      {Axes("wght", nullptr, 0, 0, 0), Tag("wght"), 0, 0, -1, "an axis without an extent"},
      {widths, Tag("wdth"), 100, 0, 5, ""},
      {widths, Tag("wdth"), 112.5, 0.1f, 6, ""},
      {widths, Tag("wdth"), 30, -0.5f, 0, "narrower than any class"},
      {widths, Tag("wdth"), 300, 0.5f, 10, "wider than any class"},
      {Axes("slnt", nullptr, -15, 0, 0), Tag("slnt"), -12, 12.0 / 180, -1, "degrees"},
  };
  for (const Case& c : cases) {
    const auto* axis = c.axes->at<PLDictionary>(0);
    const auto variation = Variation({{PLNumber::Make(c.tag), c.value}});
    // The function fills in at most the class that fits the axis, so whichever is set is the one
    // to compare; for a slant both stay null.
    TPLRef<PLNumber> weightClass, widthClass;
    EXPECT_DOUBLE_EQ(DetermineVariationValue(c.tag, variation, axis, &weightClass, &widthClass), c.trait)
        << c.value << ' ' << c.why;
    const PLNumber* found = weightClass ? weightClass.get() : widthClass.get();
    EXPECT_EQ(found ? found->integer() : -1, c.classValue) << c.value << ' ' << c.why;
  }
  const auto axes = Axes("wght");
  EXPECT_EQ(DetermineVariationValue(Tag("wght"), nullptr, axes->at<PLDictionary>(0)), 0) << "regular";
}

TEST(Variations, SetGraphicsFonts) {
  // The bold instance stands at weight 600 and slant 0, the regular one at the standard values of
  // 400 and 0.
  const auto regular = Fixture("Variable.ttf"), bold = Fixture("Variable.ttf#postscript-name=Variable-Bold");
  const auto coordinates = [](const DRFont* font) { return font->parserFont->coordinates; };
  const auto weight = Axis("wght"), slant = Axis("slnt");
  EXPECT_EQ(CreateFontWithVariation(regular, nullptr), regular);
  EXPECT_EQ(CreateFontWithVariation(regular, Variation({})), regular);
  // A variation replaces the place of the instance and does not build on it, so the weight falls
  // from 600 back to 400.
  const auto light = CreateFontWithVariation(bold, Variation({{slant, -6}}));
  EXPECT_THAT(coordinates(light), testing::ElementsAre(400, -6)) << "what is left out has its standard value";
  EXPECT_THAT(coordinates(CreateFontWithVariation(bold, Variation({}))), testing::ElementsAre(400, 0));
  // Text is read as a number; the null slant and "Ink", which is no axis of the font, are passed
  // over without spoiling the weight.
  const auto byName = PLDictionary::Make(
      {{PLSTR("Weight"), PLSTR("350.5")}, {PLSTR("Slant"), kPLNull}, {PLSTR("Ink"), weight}});
  EXPECT_THAT(coordinates(CreateFontWithVariation(bold, byName)), testing::ElementsAre(350.5, 0));
  const auto plain = Fixture("Plain.ttf");
  EXPECT_EQ(CreateFontWithVariation(plain, Variation({{weight, 700}})), plain);

  // What counts is the place on the axes: no instance has a slant of -6, while a font without axes
  // passes as named.
  EXPECT_TRUE(IsNamedInstance(regular));
  EXPECT_TRUE(IsNamedInstance(bold));
  EXPECT_FALSE(IsNamedInstance(light));
  EXPECT_TRUE(IsNamedInstance(plain));

  // An empty dictionary says that the font stands at its standard values, null that it has no axes
  // at all.
  EXPECT_TRUE(PLEqual(CreateVariationDictFromGraphicsFont(regular), Variation({})));
  EXPECT_TRUE(PLEqual(CreateVariationDictFromGraphicsFont(light), Variation({{slant, -6}})));
  EXPECT_EQ(CreateVariationDictFromGraphicsFont(plain), nullptr);
  // Unlike setting a variation, adding one keeps the weight of 600 from the instance. The font has
  // no opsz axis, so two values are left.
  const auto added =
      VariationsForGraphicsFontByAddingVariation(bold, Variation({{slant, -3}, {Axis("opsz"), 9}}));
  ASSERT_TRUE(added.values);
  EXPECT_EQ(added.values->count(), 2);
  EXPECT_THAT(coordinates(CreateCopyOfFontWithVariation(regular, added)), testing::ElementsAre(600, -3));
  // The added values count here instead of the regular font's own, which would give an empty
  // dictionary.
  EXPECT_TRUE(
      PLEqual(CreateVariationDictFromGraphicsFont(regular, added), Variation({{weight, 600}, {slant, -3}})));
}

}  // namespace
