#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include "fontdiscovery/TDescriptorSource.h"
#include "fonts/face/FontTraits.h"
#include "fonts/sized/TFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "support/Faces.h"
#include "support/NameTable.h"

namespace {

std::string NameOf(QLFontRef font) { return font ? PLAdopt(QLFontCopyPostScriptName(font))->utf8() : "none"; }

TPLRef<QLFont> FontWithName(const char* postScriptName) {
  const auto url = XTCopyFontWithName(PLString::MakeASCII(postScriptName), kXTScopeAll, 0);
  const auto descriptor = TDescriptorSource().CopyDescriptorForFontURL(url);
  return TPLBase_NEW<QLFont>(descriptor.get(), 14.0, nullptr, nullptr);
}

TEST(StyleVariants, AreFoundInTheFamily) {
  XTSetFontFolders({"/usr/share/fonts/truetype/dejavu"});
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
      {"DejaVuSans", 0, kQLTraitBold, "DejaVuSans"},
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
