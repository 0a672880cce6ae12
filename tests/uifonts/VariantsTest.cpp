/*
 * Checks how one system font leads to its relatives: by bold, italic, condensed, monospaced and
 * leading traits, and by design, weight, width and slant. The first tests stay within the tables
 * and compare type numbers, going from a type to its name, to the name of the variant and back to
 * a type. The later ones make real fonts and compare physical names, sizes and line heights.
 * Together they fix what is kept when a single trait changes, and which font is taken when a
 * family has no exact match.
 */
#include <gtest/gtest.h>

#include "UIFonts.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"

namespace {

constexpr uint32_t kBoldItalic = kQLTraitBold | kQLTraitItalic;

// Finds the variant by names alone, without making a font. The result is read straight from a
// table row, so the name that is found must have one. Where a family lacks the variant, the answer
// may be the type that was asked about.
uint32_t VariantType(uint32_t type, uint32_t traits, uint32_t mask) {
  return SystemFontNamed(FindFontNameForNameAndTrait(UIFontNameForUIType(type), 0, traits, mask))->type;
}

// The descriptor holds nothing but traits, neither a name nor a size, so the traits alone have to
// select the font.
TPLRef<QLFont> FontWithTraits(std::initializer_list<PLDictionary::Pair> traits) {
  return FontFor({{kQLFontTraitsAttribute, PLDictionary::Make(traits)}});
}

}  // namespace

// Regular, italic, bold and bold italic; at standard, tight and loose leading.
TEST(Variants, OfTextStylesAreFoundFromEveryMemberOfTheFamily) {
  // A number that is repeated within a row shows where variants share a font. In the second row
  // bold leads to 57, the same as regular, and loose leading falls back to the standard one; only
  // tight leading has types of its own, 59 and 60.
  const uint32_t kFamilies[][12] = {
      {55, 100, 235, 236, 56, 101, 237, 238, 239, 239, 240, 240},
      {57, 58, 57, 58, 59, 60, 59, 60, 57, 58, 57, 58},
      {62, 64, 61, 63, 66, 68, 65, 67, 97, 99, 96, 98},
      {88, 89, 87, 307, 91, 92, 90, 308, 309, 310, 311, 312},
      {94, 95, 93, 313, 129, 130, 128, 314, 315, 316, 317, 318},
      {110, 111, 112, 113, 114, 115, 116, 117, 118, 119, 120, 121},
      {194, 195, 196, 197, 198, 199, 200, 201, 202, 203, 204, 205},
      {220, 226, 227, 228, 220, 226, 227, 228, 220, 226, 227, 228},
      {229, 229, 230, 230, 231, 231, 232, 232, 233, 233, 234, 234},
      {265, 265, 266, 266, 265, 265, 266, 266, 265, 265, 266, 266},
      {267, 319, 268, 320, 267, 319, 268, 320, 267, 319, 268, 320},
      {323, 323, 324, 324, 323, 323, 324, 324, 323, 323, 324, 324},
  };
  const uint32_t kLeadings[] = {0, kQLTraitTightLeading, kQLTraitLooseLeading};
  for (const auto& family : kFamilies) {
    for (const uint32_t from : family) {
      // The low two bits of the column serve directly as the italic and bold traits, and the
      // column divided by four selects the leading. Column 6 is 2, bold, with tight leading, which
      // is 237 in the first family. The full mask replaces all traits of the starting type, so
      // each member of a family has to give the same twelve answers.
      for (uint32_t i = 0; i < 12; ++i)
        EXPECT_EQ(VariantType(from, i % 4 | kLeadings[i / 4], ~0u), family[i]) << from;
    }
  }
}

TEST(Variants, OfSingleFonts) {
  // A trait that is in the mask but not in traits is removed, as when the heavy italic font loses
  // bold and becomes the plain italic one. A request may be met in part: light with bold italic
  // gives light italic. If nothing fits, the type stays, as with bold for the condensed body. One
  // call can also add and remove: condensed regular becomes system bold.
  const struct {
    QLFontUIFontType from;
    uint32_t traits, mask;
    QLFontUIFontType to;
  } kCases[] = {
      {kQLUIFontSubhead, kBoldItalic, kBoldItalic, kQLUIFontEmphasizedSubhead},
      {kQLUIFontShortItalicSubhead, kQLTraitBold, kQLTraitBold, kQLUIFontShortItalicSubhead},
      {kQLUIFontShortBody, kQLTraitLooseLeading, kQLTraitLooseLeading, kQLUIFontBody},
      {kQLUIFontEmphasizedExtraLargeTitle, kQLTraitItalic, kQLTraitItalic, kQLUIFontItalicExtraLargeTitle},
      {kQLUIFontTitle1, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCondensedTitle1},
      {kQLUIFontCondensedBody, kQLTraitBold, kQLTraitBold, kQLUIFontCondensedBody},
      {kQLUIFontSection1, kBoldItalic, kBoldItalic, kQLUIFontSection1},
      {kQLUIFontSystem, kQLTraitBold, kQLTraitBold, kQLUIFontSystemEmphasized},
      {kQLUIFontSystemBold, kQLTraitItalic, kQLTraitItalic, kQLUIFontSystemBoldItalic},
      {kQLUIFontSystemLight, kBoldItalic, kBoldItalic, kQLUIFontSystemLightItalic},
      {kQLUIFontSystemHeavyItalic, 0, kQLTraitBold, kQLUIFontSystemItalic},
      {kQLUIFontSystemBold, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCondensedBold},
      {kQLUIFontSystemEmphasized, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCompactBold},
      {kQLUIFontSystemThin, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCondensedThin},
      {kQLUIFontSystemThinItalic, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCompactItalic},
      {kQLUIFontCoreHeavy, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCoreCondensedHeavy},
      {kQLUIFontCoreHeavyItalic, kQLTraitCondensed, kQLTraitCondensed, kQLUIFontCondensedBold},
      {kQLUIFontCondensedRegular, kQLTraitBold, kQLTraitBold | kQLTraitCondensed, kQLUIFontSystemBold},
      {kQLUIFontCoreCondensedThin, 0, kQLTraitCondensed, kQLUIFontCoreThin},
      {kQLUIFontCondensedRegular, kBoldItalic, kBoldItalic, kQLUIFontCondensedBold},
      {kQLUIFontRoundedLight, kQLTraitBold, kQLTraitBold, kQLUIFontRoundedSemibold},
      {kQLUIFontRoundedHeavy, 0, kQLTraitBold, kQLUIFontRoundedRegular},
      {kQLUIFontRoundedHeavy, kQLTraitItalic, kQLTraitItalic, kQLUIFontRoundedHeavy},
      {kQLUIFontSerifItalic, kQLTraitBold, kQLTraitBold, kQLUIFontSerifSemiboldItalic},
      {kQLUIFontMonospacedHeavy, 0, kQLTraitBold, kQLUIFontMonospacedRegular},
  };
  for (const auto& [from, traits, mask, to] : kCases) EXPECT_EQ(VariantType(from, traits, mask), to) << from;
  // Asking by text style has to agree with the table: bold leads to the emphasized style of the
  // same name.
  EXPECT_EQ(Text(QLFontDescriptorGetTextStyleWithSymbolicTraits(kQLUIFontTextStyleBody, kQLTraitBold)),
            Text(kQLUIFontTextStyleEmphasizedBody));
  EXPECT_EQ(
      Text(QLFontDescriptorGetTextStyleWithSymbolicTraits(kQLUIFontTextStyleExtraLargeTitle, kQLTraitBold)),
      Text(kQLUIFontTextStyleEmphasizedExtraLargeTitle));
}

TEST(Variants, LeadThereAndBack) {
  // Makes a text style at an enlarged content size, with one more attribute. The platform is part
  // of it because the desktop ignores the size category. The extra attribute is what a variant
  // could lose on the way.
  const auto large = [](const PLString* style, const PLString* key, PLTypeRef value) {
    return FontFor(PLAdopt(QLFontDescriptorCreateWithTextStyleAndAttributes(
        style, kQLFontContentSizeCategoryXXL,
        PLDictionary::Make({{kQLFontTextStylePlatformAttribute, PLNumber::Make(0)}, {key, value}}))));
  };
  const PLString* body = kQLUIFontTextStyleBody;
  const auto serif = PLDictionary::Make({{kQLFontUIFontDesignTrait, kQLFontUIFontDesignSerif}});
  const auto largeBody = large(body, kQLFontTraitsAttribute, serif);
  // The trait need not show literally in the name: bold gives Semibold for the body style and for
  // the monospaced font, and italic keeps the Medium of the emphasized caption.
  const struct {
    TPLRef<QLFont> font;
    uint32_t trait;
    const char* variant;
  } kCases[] = {
      {UIFont(kQLUIFontSystem, 30), kQLTraitBold, ".ZRKX-Bold"},
      {UIFont(kQLUIFontSystem, 30), kQLTraitItalic, ".ZRKX-RegularItalic"},
      {UIFont(kQLUIFontSystem, 30), kQLTraitCondensed, ".ZRKXSemiCondensed-Regular"},
      {UIFont(kQLUIFontSystem, 30), kQLTraitMonospaced, ".ZRMono-Regular"},
      {UIFont(kQLUIFontSystemBoldItalic), kQLTraitMonospaced, ".ZRMono-BoldItalic"},
      {UIFont(kQLUIFontMonospacedRegular), kQLTraitBold, ".ZRMono-Semibold"},
      {UIFont(kQLUIFontCompactRegular), kQLTraitBold, ".ZRCompact-Bold"},
      {UIFont(kQLUIFontEmphasizedCaption1), kQLTraitItalic, ".ZRKX-MediumItalic"},
      {UIFont(kQLUIFontTitle0), kQLTraitItalic, ".ZRKX-RegularItalic"},
      {largeBody, kQLTraitBold, ".ZRSerif-Semibold"},
      {largeBody, kQLTraitItalic, ".ZRSerif-RegularItalic"},
      {large(kQLUIFontTextStyleExtraLargeTitle, kQLFontTraitsAttribute, serif), kQLTraitItalic,
       ".ZRSerif-BoldItalic"},
      {large(body, kQLFontDescriptorLanguageAttribute, PLSTR("th")), kQLTraitBold, ".ZRKX-Semibold"},
      {large(body, kQLFontLineSpacingOverrideAttribute, PLNumber::Make(40)), kQLTraitBold, ".ZRKX-Semibold"},
      {large(body, kQLFontLegibilityWeightAttribute, PLNumber::Make(1)), kQLTraitItalic,
       ".ZRKX-SemiboldItalic"},
  };
  for (const auto& [font, trait, physical] : kCases) {
    SCOPED_TRACE(PhysicalName(font) + " to " + physical);
    // The trait is set and then cleared with the same mask, so the second step has to undo the
    // first: ".ZRKX-Regular" to ".ZRKX-Bold" and back.
    const auto there = Variant(font, trait, trait), back = Variant(there, 0, trait);
    EXPECT_EQ(PhysicalName(there), physical);
    EXPECT_EQ(PhysicalName(back), PhysicalName(font));
    // Size and line height are compared for both steps. This is where a lost size category,
    // language or line spacing would show, even though the physical font is right.
    for (const auto& made : {there, back}) {
      EXPECT_TRUE(QLFontIsSystemUIFont(made));
      EXPECT_EQ(QLFontGetSize(made), QLFontGetSize(font));
      EXPECT_NEAR(LineHeightOf(made), LineHeightOf(font), 0.03);
    }
  }
}

TEST(Variants, TakeTheSizeThatIsAskedForWithThem) {
  const auto system = PLAdopt(QLFontDescriptorCreateForUIType(kQLUIFontSystem, 13, nullptr));
  const auto bold = PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(uint32_t(kQLTraitBold))}});
  // The new attributes are laid over a descriptor of size 13. Both the bold trait and the size of
  // 30 have to win over what it held.
  const auto font = FontFor(PLAdopt(QLFontDescriptorCreateCopyWithAttributes(
      system,
      PLDictionary::Make({{kQLFontTraitsAttribute, bold}, {kQLFontSizeAttribute, PLNumber::Make(30)}}))));
  EXPECT_EQ(PhysicalName(font), ".ZRKX-Bold");
  EXPECT_EQ(QLFontGetSize(font), 30);
}

TEST(Designs, AreFoundByTraits) {
  const auto number = [](double value) { return PLNumber::Make(value); };
  const PLString* design = kQLFontUIFontDesignTrait;
  // Values without an exact member go to what the family has: a serif weight of -0.8 gives
  // Regular, and a monospaced weight of 1 gives Heavy. The rounded design is expected without an
  // italic, although a slant is asked for.
  const std::pair<TPLRef<QLFont>, const char*> kCases[] = {
      {FontWithTraits({{design, kQLFontUIFontDesignSoft}}), ".ZRKXSoft-Regular"},
      {FontWithTraits({{design, kQLFontUIFontDesignRounded},
                       {kQLFontWeightTrait, number(0.3)},
                       {kQLFontSlantTrait, number(0.1)}}),
       ".ZRKXRounded-Semibold"},
      {FontWithTraits({{design, kQLFontUIFontDesignSerif},
                       {kQLFontWeightTrait, number(-0.8)},
                       {kQLFontSlantTrait, number(0.1)}}),
       ".ZRSerif-RegularItalic"},
      {FontWithTraits({{design, kQLFontUIFontDesignMonospaced}, {kQLFontWeightTrait, number(1)}}),
       ".ZRMono-Heavy"},
      {FontWithTraits({{design, kQLFontUIFontDesignDefault}, {kQLFontWidthTrait, number(0.2)}}),
       ".ZRKXExpanded-Regular"},
      {FontWithTraits({{design, kQLFontUIFontDesignCompact}, {kQLFontSymbolicTrait, number(kBoldItalic)}}),
       ".ZRCompact-BoldItalic"},
  };
  for (const auto& [font, physical] : kCases) EXPECT_EQ(PhysicalName(font), physical);
  EXPECT_EQ(QLFontGetUIFontDesign(kCases[0].first), kQLFontUIFontDesignSoft);
  // A name can only stand for a standard weight, so 0.35 becomes Semibold here. A font that is
  // made from traits with the same value is varied instead.
  EXPECT_EQ(Text(PLAdopt(QLFontDescriptorCopyNameForSystemFontOfWeight(0.35))),
            ".KestrelSystemUIFontSemibold");
}

TEST(Designs, TakeTheRestFromTheFontBefore) {
  // The attributes name a single trait. The weight, slant, width and design that are not mentioned
  // have to come from the font that is copied.
  const auto with = [](const TPLRef<QLFont>& font, const PLString* trait, PLTypeRef value) {
    const auto traits = PLDictionary::Make({{trait, value}});
    const auto attributes =
        PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make({{kQLFontTraitsAttribute, traits}})));
    return PLAdopt(QLFontCreateCopyWithAttributes(font, 0, nullptr, attributes));
  };
  const auto design = [&](const TPLRef<QLFont>& font, const PLString* value) {
    return with(font, kQLFontUIFontDesignTrait, value);
  };
  const auto rounded = design(UIFont(kQLUIFontSystemBold), kQLFontUIFontDesignRounded);
  const auto serif = FontFor(
      PLAdopt(QLFontDescriptorCreateWithTextStyle(PLSTR("QLFontSystemUISerifBoldItalic"), nullptr, nullptr)));
  // Two cases start from the rounded font, which is itself a result, so bold has to survive a
  // second change of design. The last ones change the weight and keep the family, serif or
  // condensed.
  const std::pair<TPLRef<QLFont>, const char*> kCases[] = {
      {rounded, ".ZRKXRounded-Bold"},
      {design(rounded, kQLFontUIFontDesignMonospaced), ".ZRMono-Bold"},
      {design(rounded, kQLFontUIFontDesignDefault), ".ZRKX-Bold"},
      {design(serif, kQLFontUIFontDesignDefault), ".ZRKX-BoldItalic"},
      {design(Variant(UIFont(kQLUIFontSystem), kQLTraitItalic, kQLTraitItalic), kQLFontUIFontDesignSerif),
       ".ZRSerif-RegularItalic"},
      {with(serif, kQLFontWeightTrait, PLNumber::Make(0.3)), ".ZRSerif-SemiboldItalic"},
      {with(UIFont(kQLUIFontCondensedRegular), kQLFontWeightTrait, PLNumber::Make(0.4)),
       ".ZRKXCondensed-Bold"},
  };
  for (const auto& [font, physical] : kCases) EXPECT_EQ(PhysicalName(font), physical);
}

TEST(Designs, InterpolateBetweenStandardWeights) {
  // 0.35 lies halfway between Semibold at 0.3 and Bold at 0.4, so the weight axis is expected
  // halfway between 600 and 700, at 650.
  const auto font = FontWithTraits(
      {{kQLFontUIFontDesignTrait, kQLFontUIFontDesignDefault}, {kQLFontWeightTrait, PLNumber::Make(0.35)}});
  const auto variation = PLAdopt(QLFontCopyVariation(font));
  // The next check reads through this pointer, so the test has to stop here when the font has no
  // variation.
  ASSERT_TRUE(variation);
  EXPECT_NEAR(PLDoubleOf(variation->value(&kWeightAxis)).value_or(0), 650, 0.01);
  // No size was given, and the font comes out at 12. Its ascent has to match that of the system
  // font although the weight is varied.
  EXPECT_NEAR(QLFontGetAscent(font), QLFontGetAscentForSystemFontOfSize(12), 0.01);
}

TEST(Designs, HaveTheirMembers) {
  for (const auto& [family, count] : {std::pair(".KestrelSystemUIFont", 29),
                                      {".KestrelSystemUIFontCore", 27},
                                      {".KestrelSystemUIFontCompact", 18},
                                      {".KestrelMacaoChineseFont", 8},
                                      {".KestrelThaiFont", 3}}) {
    // A family that is not found counts as having 0 members, so it fails with its name instead of
    // stopping the test.
    const auto members = TDescriptorSource().CopyMatchingDescriptorsForFamily(String(family), 0, nullptr);
    EXPECT_EQ(members ? members->count() : 0, count) << family;
  }
}
