// The attributes that ask for a variant of a system font, with all else about it as it was.
#include <quillet/QLTextStyle.h>

#include "core/Containers.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"
#include "faces/FontTraits.h"
#include "uifonts/spliced/SpliceKeys.h"
#include "uifonts/styles/TextStyles.h"

namespace {

const PLString* HiddenNameOf(const TDescriptor& descriptor, const TBaseFont& face) {
  const PLDictionary* splice = face.GetSplicedDict();
  const auto* spliceName = splice ? splice->value<PLString>(kFOFontNameKey) : nullptr;
  if (!descriptor.IsSystemUIFont()) return face.IsSpliced() ? spliceName : nullptr;

  const PLDictionary* attributes = descriptor.GetAttributes(true);
  const auto* style = attributes->value<PLString>(kQLFontDescriptorTextStyleAttribute);
  if (const auto* name = FindFontNameForTextStyle(style ? style : face.GetTextStyle(), nullptr, nullptr))
    return name;
  return spliceName ? spliceName : attributes->value<PLString>(kQLFontNameAttribute);
}

// Also of the extra large titles, whose names don't lead to it: design and platform count only with a style.
const PLString* TextStyleOfVariant(const PLString* name) {
  const SystemFont& font = *SystemFontNamed(name);
  return font.family == SystemFamily::TextStyle ? &font.textStyle : TextStyleForUIFontName(name);
}

// The design, weight and so on that a text style was asked for with, but for those that the mask changes.
TPLRef<PLDictionary> TraitsForVariant(const PLDictionary* styleTraits, const PLString* variant,
                                      uint32_t requested, uint32_t mask) {
  const TPLMutableDictionary traits(styleTraits);
  if (mask & kQLTraitBold) traits->remove(kQLFontWeightTrait);
  if (mask & (kQLTraitExpanded | kQLTraitCondensed)) traits->remove(kQLFontWidthTrait);
  if (!(mask & kQLTraitItalic)) return traits;

  // A style without an italic variant is slanted by the trait.
  const bool needsTrait =
      requested & kQLTraitItalic && variant->view().find(u"Italic") == std::u16string_view::npos;
  traits->remove(kQLFontSymbolicTrait);
  if (needsTrait) traits->set(kQLFontSymbolicTrait, PLNumber::Make(uint32_t(kQLTraitItalic)));
  return traits;
}

}  // namespace

bool SystemUIFontAttributesForSymbolicTraits(PLMutableDictionary& attributes, uint32_t traits, uint32_t mask,
                                             const TDescriptor& descriptor) {
  const TBaseFont* face = descriptor.GetBaseFont();
  if (!face) return false;
  const PLString* variant = FindFontNameForNameAndTrait(HiddenNameOf(descriptor, *face),
                                                        face->GetSymbolicTraitsInternal(), traits, mask);
  if (!variant) return false;
  attributes.set(kQLFontNameAttribute, variant);

  // What was asked for together with the traits goes before what the font had.
  const auto carry = [&](const PLString* key) {
    auto value = descriptor.CopyAttributeExternal(key);
    if (value) attributes.add(key, value);
    return value;
  };
  if (const PLString* style = TextStyleOfVariant(variant)) {
    attributes.set(kQLFontDescriptorTextStyleAttribute, style);
    const auto old = descriptor.CopyAttributeExternal(kQLFontTextStyleTraitsAttribute);
    const auto kept = TraitsForVariant(PLCast<PLDictionary>(old), variant, traits, mask);
    if (kept->count()) attributes.set(kQLFontTraitsAttribute, kept);
    carry(kQLFontTextStylePlatformAttribute);
  }
  // Or a bold word would have other line heights and fallback fonts than the text around it.
  for (const PLString* key :
       {kQLFontDescriptorLanguageAttribute, kQLFontLanguageAwareLineHeightRatioAttribute,
        kQLFontLineSpacingOverrideAttribute, kQLFontLegibilityWeightAttribute,
        kQLFontIgnoreLegibilityWeightAttribute}) {
    if (PLTypeRef value = descriptor.GetAttributes(true)->value(key)) attributes.add(key, value);
  }
  carry(kQLFontOpticalSizeAttribute);
  carry(kQLFontFeatureSettingsAttribute);
  const auto size = carry(kQLFontSizeAttribute);
  const auto category = PLIntegerOf(carry(kQLFontSizeCategoryAttribute));
  if (category && (traits & kQLTraitCondensed || !size)) {
    const auto platform =
        TextStylePlatformOf(descriptor.CopyAttributeExternal(kQLFontTextStylePlatformAttribute));
    if (const double own = MapTextStyleSizeCategory(variant, *category, platform))
      attributes.set(kQLFontSizeAttribute, PLNumber::Make(own));
  }
  return true;
}
