/*
 * Tests font descriptors, which hold a set of attributes and look for a matching font only when
 * something needs it. Many checks therefore depend on order: asking for the font, its weight or
 * its family resolves a descriptor, and copies made after that may take over the font instead of
 * searching again. The tests cover what is stored, when two descriptors are equal, which font a
 * changed copy ends up with, and how features, variations and traits are added. The fixture's
 * helpers adopt what the create and copy functions return, so the tests need no releases.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontManager.h>

#include "discovery/TDescriptor.h"
#include "faces/FontTraits.h"
#include "platform/faceledger/FaceLedger.h"
#include "support/FontNames.h"
#include "support/Objects.h"
#include "support/SfntFile.h"

namespace {

using Descriptor = TPLRef<QLFontDescriptor>;

class Descriptors : public testing::Test {
 protected:
  // Runs before each test, so a test that points the folders elsewhere does not affect the next
  // one of this fixture.
  void SetUp() override { XTSetFontFolders({TEST_FONTS}); }

  // A size of 0 or less is not stored as an attribute.
  static Descriptor Named(const char* name, double size = 0) {
    return PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLString::MakeASCII(name), size));
  }
  static Descriptor With(std::initializer_list<PLDictionary::Pair> attributes) {
    return PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make(attributes)));
  }
  static Descriptor Copy(const Descriptor& source, std::initializer_list<PLDictionary::Pair> attributes) {
    return PLAdopt(QLFontDescriptorCreateCopyWithAttributes(source, PLDictionary::Make(attributes)));
  }
  // Null means that neither the attributes nor the font have an answer. The question itself may
  // cause the search for the font.
  static TPLRef<const PLObject> Attribute(const Descriptor& descriptor, const PLString* key) {
    return TPLRef<const PLObject>::Adopt(PLObjectOf(QLFontDescriptorCopyAttribute(descriptor, key)));
  }
  // Searches for the font if that hasn't happened yet. To look without searching, the tests use
  // IsResolved or BaseFontIfKnown.
  static const TBaseFont* FontOf(const Descriptor& descriptor) { return descriptor->object.GetBaseFont(); }

  const TPLRef<PLNumber> f12 = PLNumber::Make(12.0);
  const TPLRef<PLNumber> f650 = PLNumber::Make(650.0);
};

TEST_F(Descriptors, HoldWhatTheyWereMadeWith) {
  EXPECT_EQ(QLFontDescriptorCreateWithNameAndSize(nullptr, 12), nullptr);
  EXPECT_EQ(QLFontDescriptorCreateWithAttributes(nullptr), nullptr);
  const auto plain = Named("Plain-Regular");
  // Just the name: no size was given, and -1 counts as none.
  EXPECT_EQ(plain->object.GetAttributes(false)->count(), 1);
  EXPECT_EQ(Named("Plain-Regular", -1)->object.GetAttributes(false)->count(), 1);
  EXPECT_EQ(Text(Attribute(Named("Plain-Regular", 12), kQLFontSizeAttribute)), "12");
  EXPECT_FALSE(plain->object.IsResolved());

  // What a font is used with is never its own; everything else is.
  EXPECT_EQ(Attribute(plain, kQLFontSizeAttribute), nullptr);
  // The question about the size was answered without a search. The family name below is not among
  // the attributes, so that one needs the font.
  EXPECT_FALSE(plain->object.IsResolved());
  EXPECT_EQ(Text(Attribute(plain, kQLFontFamilyNameAttribute)), "Plain");
  EXPECT_EQ(Attribute(plain, kQLFontFeatureSettingsAttribute), nullptr);
  EXPECT_EQ(Attribute(plain, PLSTR("KXFontDescriptorHiddenAttribute")), nullptr);
  // Created with no options, yet the top bit reads as set. In the same way 0x40000000 reads as
  // 0xC0000000 in the next test.
  EXPECT_EQ(QLFontDescriptorGetOptions(plain), 0x80000000u);
}

TEST_F(Descriptors, OfNoFontAnswerFromTheirAttributes) {
  const auto languages = PLArray::Make({PLSTR("ar")});
  const auto names = PLDictionary::Make({{PLSTR("en"), PLSTR("Nowhere")}, {PLSTR("de"), PLSTR("Nirgends")}});
  const auto localized = PLDictionary::Make({{kQLFontFamilyNameAttribute, names.get()}});
  // No font has this name, so whatever the calls below return comes from these attributes or is a
  // default for a missing font.
  const auto nowhere = With({{kQLFontNameAttribute, PLSTR("Nowhere")},
                             {kQLFontDesignLanguagesAttribute, languages.get()},
                             {PLSTR("KXQLFontLocalizedNamesForNonNormalizedAttribute"), localized.get()}});
  EXPECT_EQ(FontOf(nowhere), nullptr);
  EXPECT_TRUE(QLFontDescriptorIsValid(nowhere));
  EXPECT_TRUE(QLFontDescriptorIsVisible(nowhere));
  EXPECT_FALSE(QLFontDescriptorIsKestrelFont(nowhere));
  EXPECT_EQ(QLFontDescriptorGetWeight(nowhere), 0);
  // There is no font whose variants could be searched, so the result is null and not a copy of the
  // source.
  EXPECT_EQ(QLFontDescriptorCreateCopyWithSymbolicTraits(nowhere, kQLTraitBold, kQLTraitBold), nullptr);
  EXPECT_TRUE(PLEqual(Attribute(nowhere, kQLFontDownloadedAttribute), kPLBooleanFalse));
  // The language is returned with a reference of its own, like the name, and both have to be
  // adopted.
  PLStringRef language = nullptr;
  const auto family = TPLRef<const PLObject>::Adopt(
      PLObjectOf(QLFontDescriptorCopyLocalizedAttribute(nowhere, kQLFontFamilyNameAttribute, &language)));
  EXPECT_EQ(Text(family), "Nowhere");
  EXPECT_EQ(Text(PLAdopt(language)), "en");

  // Plain-Regular is installed, so a search would succeed. That the font is null shows that this
  // option prevents the search.
  const auto stub = PLAdopt(QLFontDescriptorCreateWithAttributesAndOptions(
      PLDictionary::Make({{kQLFontNameAttribute, PLSTR("Plain-Regular")}}), 0x40000000));
  EXPECT_EQ(QLFontDescriptorGetOptions(stub), 0xC0000000u);
  EXPECT_EQ(FontOf(stub), nullptr) << "an asset that isn't installed was searched for";
}

// Equality looks at the attributes and at some of the option bits: 0x10007 makes no difference,
// 0x400 does.
TEST_F(Descriptors, AreEqualByFontAttributesAndKindOfRequest) {
  const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, PLSTR("Plain-Regular")}});
  const auto with = [&](uint32_t options) {
    return PLAdopt(QLFontDescriptorCreateWithAttributesAndOptions(attributes, options));
  };
  const auto plain = Named("Plain-Regular");
  struct Case {
    Descriptor other;
    bool isEqual;
    const char* why;
  };
  const Case cases[] = {
      {with(0), true, "the same request"},
      {with(0x10007), true, "options of the search alone"},
      {with(0x400), false, "a font of the user interface"},
      {Named("Plain-Regular", 12), false, "more attributes"},
      {Named("Upright-Regular"), false, "another font"},
      {Named("Nowhere"), false, "no font"},
      {TPLBase_NEW<QLFontDescriptor>(FontOf(plain)), true, "made from the font itself"},
  };
  // Compared both ways round, since equality has to be symmetric. Hashes are compared only for
  // equal pairs, because unequal ones may collide.
  for (const Case& c : cases) {
    EXPECT_EQ(PLEqual(plain, c.other), c.isEqual) << c.why;
    EXPECT_EQ(PLEqual(c.other, plain), c.isEqual) << c.why;
    if (c.isEqual) {
      EXPECT_EQ(PLHash(plain), PLHash(c.other)) << c.why;
    }
  }
  // Hashing has to work without a font or attributes, and two such descriptors must hash alike.
  const auto empty = TPLBase_NEW<QLFontDescriptor>(static_cast<const TBaseFont*>(nullptr));
  EXPECT_EQ(PLHash(empty), PLHash(TPLBase_NEW<QLFontDescriptor>(static_cast<const TBaseFont*>(nullptr))));
}

TEST_F(Descriptors, CopiesKeepTheFontWhileTheyMeanTheSame) {
  const auto plain = Named("Plain-Regular");
  // With nothing to add, the copy is the same object with one more reference.
  EXPECT_EQ(Copy(plain, {}), plain);
  EXPECT_FALSE(Copy(plain, {{kQLFontSizeAttribute, f12.get()}})->object.IsResolved()) << "searched too early";
  // Resolves the source, which the cases below rely on: a copy can only take over a font that is
  // already known.
  ASSERT_TRUE(FontOf(plain));
  QLFontDescriptorSetClientObject(plain, f12);

  const auto grade = PLDictionary::Make({{kQLFontGradeTrait, f12.get()}});
  // A size or matrix says how a font is used, so the copy keeps it. The other attributes may call
  // for another font, so the copy has to search.
  struct Case {
    const PLString* key;
    PLTypeRef value;
    bool keepsFont;
  };
  const Case cases[] = {
      {kQLFontSizeAttribute, f12, true},
      {kQLFontMatrixAttribute, f12, true},
      {kQLFontLineSpacingOverrideAttribute, f12, false},
      {kQLFontLegibilityWeightAttribute, f12, false},
      {kQLFontTraitsAttribute, grade, false},
  };
  for (const Case& c : cases) {
    const auto copy = Copy(plain, {{c.key, c.value}});
    // Must come before NameOf, which makes the copy find its font and would hide whether it was
    // taken over.
    EXPECT_EQ(copy->object.BaseFontIfKnown(), c.keepsFont ? FontOf(plain) : nullptr) << Text(c.key);
    EXPECT_EQ(NameOf(copy), "Plain-Regular") << Text(c.key);
    EXPECT_TRUE(PLEqual(Attribute(copy, c.key), c.value));
    // The client object goes along to each copy, whether or not the font does.
    EXPECT_EQ(QLFontDescriptorGetClientObject(copy), f12);
  }
}

TEST_F(Descriptors, CopiesFindAnotherFontWhereTheyAskForOne) {
  const auto bold =
      PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(uint32_t(kQLTraitBold)).get()}});
  const PLDictionary::Pair name{kQLFontNameAttribute, PLSTR("Plain-Regular")},
      family{kQLFontFamilyNameAttribute, PLSTR("Plain")}, otherFamily{family.first, PLSTR("Variable")},
      isBold{kQLFontTraitsAttribute, bold.get()};
  // When an added attribute contradicts the source, the added one wins and what conflicts with it
  // gives way. Plain-Regular with the family Variable becomes Variable-Regular, so the old name no
  // longer counts. Added traits don't override a name: Plain-Regular asked to be bold stays as it
  // is.
  const struct {
    std::vector<PLDictionary::Pair> source, added;
    const char *font, *why;
  } cases[] = {
      {{family}, {isBold}, "Plain-Bold", "one of the family"},
      {{name}, {isBold}, "Plain-Regular", "no other font has that name"},
      {{name}, {{name.first, PLSTR("Upright-Regular")}}, "Upright-Regular", "a new name"},
      {{name, family}, {{name.first, PLSTR("Upright-Regular")}}, "Upright-Regular", "of another family"},
      {{name}, {otherFamily}, "Variable-Regular", "a new family"},
      {{family, isBold}, {otherFamily}, "Variable-Bold", "the same style of a new family"},
      {{{name.first, PLSTR("Plain-Bold")}}, {family}, "Plain-Bold", "it is of that family"},
      {{name}, {{kQLFontDisplayNameAttribute, PLSTR("Plain Bold")}}, "Plain-Bold", "a new full name"},
  };
  for (const auto& [source, added, font, why] : cases) {
    const auto descriptor = PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make(source)));
    // The first round copies from a descriptor that has not searched yet. The weight asked for at
    // the end of that round makes it find its font, so the second round copies from a resolved
    // one. Both must lead to the same font.
    for (const char* when : {"new", "used"}) {
      EXPECT_EQ(
          NameOf(PLAdopt(QLFontDescriptorCreateCopyWithAttributes(descriptor, PLDictionary::Make(added)))),
          font)
          << why << ", from a " << when << " descriptor";
      QLFontDescriptorGetWeight(descriptor);
    }
  }
}

TEST_F(Descriptors, CopiesKeepFontsThatNoSearchFinds) {
  // With no fonts installed a search by name fails, so a copy can only have the right name if it
  // took the font from its source.
  XTSetFontFolders({"/nowhere"});
  const auto inFile =
      PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(URL("file://" TEST_FONTS "/Plain.ttf")));
  // One font exists only in memory and one only in a file that was never registered.
  const Descriptor fonts[] = {
      PLAdopt(QLFontManagerCreateFontDescriptorFromData(PLMake<PLData>(FontWithTables("Plain.ttf", {})))),
      PLShare(inFile->at<QLFontDescriptor>(0))};
  const auto list = PLArray::Make({fonts[0].get()});
  const auto number = PLNumber::Make(1);
  for (const Descriptor& font : fonts) {
    const std::pair<Descriptor, const char*> copies[] = {
        {Copy(font, {{kQLFontCascadeListAttribute, list.get()}}), "with fonts to stand in"},
        {Copy(font, {{kQLFontDescriptorLanguageAttribute, PLSTR("ja")}}), "for a language"},
        {Copy(font, {{kQLFontLineSpacingOverrideAttribute, f12.get()}}), "with other lines"},
        {PLAdopt(QLFontDescriptorCreateCopyWithFeature(font, number, number)), "with a feature"},
        {PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(font, kQLTraitVertical, kQLTraitVertical)),
         "for vertical text"},
        {PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(Copy(font, {{kQLFontSizeAttribute, f12.get()}}),
                                                              0, kQLTraitBold)),
         "that is not bold, as before"},
    };
    for (const auto& [copy, why] : copies) EXPECT_EQ(NameOf(copy), "Plain-Regular") << why;
  }
}

TEST_F(Descriptors, CollectFeatureSettings) {
  const auto number = [](int value) { return PLNumber::Make(value); };
  const auto plain = Named("Plain-Regular");
  // Takes the type and the selector of the feature as numbers and puts them at the end of the
  // settings.
  const auto ligatures = PLAdopt(QLFontDescriptorCreateCopyWithFeature(plain, number(1), number(2)));
  const auto twice = PLAdopt(QLFontDescriptorCreateCopyWithFeature(ligatures, number(1), number(2)));
  // The same feature added twice is kept twice: settings are appended, not merged.
  EXPECT_EQ(PLCast<PLArray>(Attribute(twice, kQLFontFeatureSettingsAttribute))->count(), 2);
  // Without a selector there is nothing to add, and the source itself comes back.
  EXPECT_EQ(PLAdopt(QLFontDescriptorCreateCopyWithFeature(plain, number(1), nullptr)), plain);

  const auto more = PLArray::Make({PLSTR("smcp")});
  // Copying with a list of settings appends it to the existing one, giving 2 + 1 = 3 with the new
  // entry last. Other attributes are replaced, not joined.
  const auto all = Copy(twice, {{kQLFontFeatureSettingsAttribute, more.get()}});
  const auto settings = Attribute(all, kQLFontFeatureSettingsAttribute);
  ASSERT_EQ(PLCast<PLArray>(settings)->count(), 3);
  EXPECT_EQ(Text(PLCast<PLArray>(settings)->at(2)), "smcp");
  // A value that is no array can't be joined. It removes the settings instead of being stored.
  EXPECT_EQ(
      Attribute(Copy(all, {{kQLFontFeatureSettingsAttribute, f12.get()}}), kQLFontFeatureSettingsAttribute),
      nullptr);
}

TEST_F(Descriptors, VaryTheirFont) {
  const auto at = [](const Descriptor& source, const PLNumber* axis, double value) {
    return PLAdopt(QLFontDescriptorCreateCopyWithVariation(source, axis, value));
  };
  const auto variationOf = [](const Descriptor& descriptor) { return FontOf(descriptor)->CopyVariation(); };
  // Axes are keyed by their four-letter tag as a number, so this equals the key in the font's
  // variation dictionary.
  const PLNumber slant(PLNumber::Kind::Int64, int64_t(Tag("slnt")));

  const auto leaning = Named("Variable-LightSlanted");
  // Only the weight is set, and the slant of -12 from the named instance has to be carried over.
  const auto heavier = at(leaning, &kWeightAxis, 650);
  EXPECT_EQ(PLDoubleOf(variationOf(heavier)->value(&kWeightAxis)), 650);
  EXPECT_EQ(PLDoubleOf(variationOf(heavier)->value(&slant)), -12) << "another axis moved";
  EXPECT_TRUE(PLEqual(Attribute(heavier, kQLFontVariationAttribute), variationOf(heavier)));

  // The instance already stands at weight 100, so the copy shares its font and no variation is
  // stored.
  const auto same = at(leaning, &kWeightAxis, 100);
  EXPECT_EQ(FontOf(same), FontOf(leaning));
  EXPECT_FALSE(same->object.GetAttributes(false)->contains(kQLFontVariationAttribute));
  // Without an axis the source itself is returned.
  EXPECT_EQ(at(leaning, nullptr, 100), leaning);
  EXPECT_EQ(FontOf(at(Named("Plain-Regular"), &kWeightAxis, 650))->GetType(), Tag("TBFD"));

  // A request that names font and variation in one.
  const auto variation = PLDictionary::Make({{&kWeightAxis, f650.get()}});
  const auto asked =
      With({{kQLFontNameAttribute, PLSTR("Variable-Regular")}, {kQLFontVariationAttribute, variation.get()}});
  // The variation must reach the font whether it comes with the name, as here, or is added in a
  // copy, as below.
  EXPECT_EQ(PLDoubleOf(variationOf(asked)->value(&kWeightAxis)), 650);
  const auto copied = Copy(Named("Variable-Regular"), {{kQLFontVariationAttribute, variation.get()}});
  EXPECT_TRUE(PLEqual(variationOf(copied), variationOf(asked)));
}

TEST_F(Descriptors, FindTheVariantWithOtherTraits) {
  const auto regular = Named("Variable-Regular");
  // The mask says which traits to change and the other argument gives their new values, so 0 with
  // the bold mask takes bold away.
  const auto with = [&](const Descriptor& source, uint32_t traits, uint32_t mask) {
    return PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(source, traits, mask));
  };
  const auto bold = with(regular, kQLTraitBold, kQLTraitBold);
  EXPECT_EQ(NameOf(bold), "Variable-Bold");
  EXPECT_EQ(NameOf(with(bold, 0, kQLTraitBold)), "Variable-Regular");
  EXPECT_EQ(NameOf(with(Named("Upright-Regular"), kQLTraitItalic, kQLTraitItalic)), "Upright-Regular")
      << "none is italic";

  // The variant takes the place of a free instance, wherever that stands on the axes.
  const auto lighter = PLAdopt(QLFontDescriptorCreateCopyWithVariation(regular, &kWeightAxis, 350));
  EXPECT_EQ(NameOf(with(lighter, kQLTraitBold, kQLTraitBold)), "Variable-Bold");
  // With no fonts installed there is no family to choose from, so bold can only be reached by
  // moving the weight axis of the font itself.
  XTSetFontFolders({"/nowhere"});
  const auto inFile =
      PLAdopt(QLFontManagerCreateFontDescriptorsFromURL(URL("file://" TEST_FONTS "/Variable.ttf")));
  const auto heavier = with(PLShare(inFile->at<QLFontDescriptor>(0)), kQLTraitBold, kQLTraitBold);
  // Compared with a tolerance, since the weight is calculated from a position on the axis.
  EXPECT_NEAR(QLFontDescriptorGetWeight(heavier), 0.4, 0.001) << "without a family the axes serve";
  XTSetFontFolders({TEST_FONTS});

  // Text that runs downwards is set in the same font.
  const auto traitsOf = [](const Descriptor& descriptor) {
    return GetSymbolicTraitsFromTraits(PLCast<PLDictionary>(Attribute(descriptor, kQLFontTraitsAttribute)));
  };
  // Vertical is a trait of the request and not of another font, so the font stays and the trait
  // shows in the attributes.
  const auto vertical = with(regular, kQLTraitVertical, kQLTraitVertical);
  EXPECT_EQ(NameOf(vertical), "Variable-Regular");
  EXPECT_EQ(traitsOf(vertical), kQLTraitVertical);
  // Only the bold part leads to another font. The vertical part is kept beside it, so both bits
  // are read back.
  const auto boldVertical = with(regular, kQLTraitBold | kQLTraitVertical, kQLTraitBold | kQLTraitVertical);
  EXPECT_EQ(NameOf(boldVertical), "Variable-Bold");
  EXPECT_EQ(traitsOf(boldVertical), kQLTraitBold | kQLTraitVertical);
}

}  // namespace
