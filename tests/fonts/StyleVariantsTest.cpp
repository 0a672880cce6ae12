#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include "discovery/TDescriptorSource.h"
#include "faces/FontTraits.h"
#include "fonts/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "support/Faces.h"
#include "support/NameTable.h"
#include "support/Objects.h"

namespace {

std::string NameOf(QLFontRef font) { return font ? PLAdopt(QLFontCopyPostScriptName(font))->utf8() : "none"; }

TPLRef<QLFont> FontWithName(const char* postScriptName) {
  const auto url = XTCopyFontWithName(PLString::MakeASCII(postScriptName), kXTScopeAll, 0);
  const auto descriptor = TDescriptorSource().CopyDescriptorForFontURL(url);
  return TPLBase_NEW<QLFont>(descriptor.get(), 14.0, nullptr, nullptr);
}

TEST(StyleVariants, AreFoundInTheFamily) {
  XTSetFontFolders({"/usr/share/fonts/truetype/dejavu", TEST_FONTS});
  constexpr uint32_t kBoldItalic = kQLTraitBold | kQLTraitItalic;
  const struct {
    const char* font;
    uint32_t traits, mask;
    const char* variant;
  } cases[] = {
      {"DejaVuSans", kQLTraitBold, kQLTraitBold, "DejaVuSans-Bold"},
      {"DejaVuSans", kBoldItalic, kBoldItalic, "DejaVuSans-BoldOblique"},
      {"DejaVuSans-Bold", kQLTraitItalic, kQLTraitItalic, "DejaVuSans-BoldOblique"},  // stays bold
      {"DejaVuSans-BoldOblique", 0, kQLTraitBold, "DejaVuSans-Oblique"},
      {"DejaVuSansCondensed", kQLTraitBold, kQLTraitBold, "DejaVuSansCondensed-Bold"},  // stays narrow
      {"DejaVuSansCondensed", kQLTraitCondensed, kQLTraitCondensed, "DejaVuSansCondensed"},
      {"DejaVuSans", 0, kQLTraitBold, "DejaVuSans"},
      {"Plain-Bold", kQLTraitItalic, kQLTraitItalic,
       "Plain-Bold"},  // the nearest of a family without italics
  };
  for (const auto& [name, traits, mask, variant] : cases) {
    const auto font = FontWithName(name);
    const auto found = PLAdopt(QLFontCreateCopyWithSymbolicTraits(font, 0, nullptr, traits, mask));
    EXPECT_EQ(NameOf(found), variant) << name << ", " << traits;
    EXPECT_EQ(found ? found->object.GetSize() : 0, 14) << name;
  }
  const auto bold = FontWithName("DejaVuSans-Bold");
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateCopyWithFamily(bold, 0, nullptr, PLSTR("DejaVu Serif")))),
            "DejaVuSerif-Bold");
  EXPECT_EQ(NameOf(PLAdopt(QLFontCreateCopyWithFamily(bold, 0, nullptr, PLSTR("Missing")))), "none");
}

TEST(StyleVariants, StandWhereTheFontDoesOnOtherAxes) {
  XTSetFontFolders({TEST_FONTS});
  const PLNumber slantAxis(PLNumber::Kind::Int64, int64_t(Tag("slnt")));
  const struct {
    const char* font;
    const PLNumber& axis;
    double value;
    uint32_t trait;
    double weight, slant;
    const char* why;
  } cases[] = {
      {"Variable-Regular", slantAxis, 0, kQLTraitBold, 600, 0, "the bold member"},
      {"Variable-Regular", slantAxis, -6, kQLTraitBold, 700, -6, "no member is bold and slanted"},
      {"Variable-LightSlanted", slantAxis, -12, kQLTraitBold, 700, -12, "the same"},
      {"Variable-Regular", kWeightAxis, 500, kQLTraitItalic, 500, -12, "the slanted member, no lighter"},
  };
  for (const auto& c : cases) {
    const auto descriptor = PLAdopt(QLFontCopyFontDescriptor(FontWithName(c.font)));
    const auto font = PLAdopt(QLFontCreateWithFontDescriptor(
        PLAdopt(QLFontDescriptorCreateCopyWithVariation(descriptor, &c.axis, c.value)), 0, nullptr));
    const auto variant = PLAdopt(QLFontCreateCopyWithSymbolicTraits(font, 0, nullptr, c.trait, c.trait));
    const auto variation = PLAdopt(QLFontCopyVariation(variant));
    EXPECT_EQ(PLDoubleOf(variation->value(&slantAxis)).value_or(0), c.slant) << c.why;
    EXPECT_EQ(PLDoubleOf(variation->value(&kWeightAxis)), c.weight) << c.why;
  }
}

TEST(StyleVariants, AreUsedAsTheFontIs) {
  XTSetFontFolders({TEST_FONTS});
  const auto list = PLArray::Make({FontWithName("Upright-Regular")->object.GetDescriptor()});
  const auto tags = PLArray::Make({PLSTR("smcp")});
  const auto request = PLDictionary::Make({{kQLFontNameAttribute, PLSTR("Plain-Regular")},
                                           {kQLFontOrientationAttribute, PLNumber::Make(2)},
                                           {kQLFontCascadeListAttribute, list},
                                           {kQLFontDescriptorLanguageAttribute, PLSTR("ja")},
                                           {kQLFontFixedAdvanceAttribute, PLNumber::Make(9)},
                                           {kQLFontFeatureSettingsAttribute, tags}});
  const auto font = PLAdopt(
      QLFontCreateWithFontDescriptor(PLAdopt(QLFontDescriptorCreateWithAttributes(request)), 12, nullptr));
  const auto with = [&](uint32_t traits, uint32_t mask) {
    return PLAdopt(QLFontCreateCopyWithSymbolicTraits(font, 0, nullptr, traits, mask));
  };
  for (const auto& [copy, name] :
       {std::pair(with(kQLTraitBold, kQLTraitBold), "Plain-Bold"),
        {with(0, kQLTraitBold), "Plain-Regular"},
        {PLAdopt(QLFontCreateCopyWithFamily(font, 0, nullptr, PLSTR("Variable"))), "Variable-Regular"}}) {
    EXPECT_EQ(NameOf(copy), name);
    for (const PLString* key : {kQLFontOrientationAttribute, kQLFontCascadeListAttribute,
                                kQLFontDescriptorLanguageAttribute, kQLFontFixedAdvanceAttribute})
      EXPECT_TRUE(PLEqual(PLAdopt(PLObjectOf(QLFontCopyAttribute(copy, key))),
                          PLAdopt(PLObjectOf(QLFontCopyAttribute(font, key)))))
          << name << Text(key);
  }
  EXPECT_FALSE(QLFontIsVertical(with(0, kQLTraitVertical)));
  EXPECT_TRUE(QLFontIsVertical(with(kQLTraitVertical, kQLTraitVertical)));
}

TEST(StyleVariants, AreOfTheSameDesignWhereAFamilyHasSeveral) {
  XTSetFontFolders({"/nowhere"});
  for (const std::u16string design : {u"8", u"12"})
    for (const auto& [style, weight] : {std::pair(u"Regular", 400), {u"Bold", 700}}) {
      const auto names = NameTable({{kEnglish, 1, u"Text " + design},
                                    {kEnglish, 6, u"Text" + design + u"-" + style},
                                    {kEnglish, 16, u"Text"}});
      ASSERT_TRUE(XTRegisterDataFont(PLMake<PLData>(
          FontWithTables("Plain.ttf", {{Tag("name"), names}, {Tag("OS/2"), OS2Table(uint16_t(weight))}}))));
    }
  for (const std::string design : {"Text8", "Text12"}) {
    const auto font = FontWithName((design + "-Regular").c_str());
    EXPECT_EQ(
        NameOf(PLAdopt(QLFontCreateCopyWithSymbolicTraits(font, 0, nullptr, kQLTraitBold, kQLTraitBold))),
        design + "-Bold");
  }
}

// Registers a family with a face of each weight.
TPLRef<PLString> FamilyWithWeights(std::initializer_list<uint16_t> weights) {
  static char16_t next = u'A';
  const std::u16string family{u'W', next++};
  for (uint16_t weight : weights) {
    const std::u16string digit(1, char16_t('0' + weight / 100));
    const auto names = NameTable({{kEnglish, 1, family}, {kEnglish, 6, family + u"-" + digit}});
    const auto data =
        PLMake<PLData>(FontWithTables("Plain.ttf", {{Tag("name"), names}, {Tag("OS/2"), OS2Table(weight)}}));
    EXPECT_TRUE(XTRegisterDataFont(data));
  }
  return PLString::Make(family);
}

TEST(StyleVariants, AreChosenForStyleSheetsByWeight) {
  XTSetFontFolders({"/nowhere"});
  const struct {
    std::initializer_list<uint16_t> weights;
    uint32_t traits;
    char chosen;
    const char* why;
  } cases[] = {
      {{300, 400}, 0, '4', "the same weight"},
      {{300, 500}, 0, '5', "medium for regular"},
      {{300, 600}, 0, '3', "rather lighter"},
      {{600, 900}, 0, '6', "the nearest heavier one"},
      {{600, 800, 900}, kQLTraitBold, '8', "rather heavier"},
      {{300, 600}, kQLTraitBold, '6', "the nearest lighter one"},
      {{300, 400}, kQLTraitItalic, '4', "upright when there is no italic"},
  };
  for (const auto& [weights, traits, chosen, why] : cases) {
    const auto family = FamilyWithWeights(weights);
    const auto font = PLAdopt(_QLFontCreateWithNameAndSymbolicTraits(family, traits, 12));
    EXPECT_EQ(NameOf(font).back(), chosen) << why;
  }
  EXPECT_EQ(_QLFontCreateWithNameAndSymbolicTraits(PLSTR("Missing"), 0, 12), nullptr);
}

}  // namespace
