// The methods of a face that work on descriptors or have to match one.
#include <quillet/QLFont.h>

#include <limits>

#include "core/Collections.h"
#include "core/TInlineVector.h"
#include "fontdiscovery/TDescriptorSource.h"
#include "fonts/face/FontAttributes.h"
#include "fonts/face/FontNameTable.h"
#include "fonts/face/TDRFontCache.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"

// Returns the descriptor whose font has the smallest TraitsDistance to the wanted values. A single
// descriptor is returned without being measured, and the first one is the answer when no other is
// nearer than infinity.
TPLRef<QLFontDescriptor> TBaseFont::CreateVariantWithTraitsMatchingDescriptors(const TTraitsValues& values,
                                                                               const PLArray* descriptors) {
  if (!descriptors || descriptors->count() == 0) return nullptr;
  const auto* nearest = descriptors->at<QLFontDescriptor>(0);
  if (descriptors->count() == 1) return PLShare(nearest);
  if (!nearest || !nearest->object.GetBaseFont()) return nullptr;
  double shortest = std::numeric_limits<double>::infinity();
  for (PLTypeRef element : *descriptors) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = descriptor ? descriptor->object.GetBaseFont() : nullptr;
    // A descriptor without a font gets the shortest distance so far, which fails the strict
    // comparison below and so passes it over.
    const double distance = font ? font->TraitsDistance(values) : shortest;
    // Written as a negation so that NaN is skipped too. Of equal distances the earlier descriptor
    // wins.
    if (!(distance < shortest)) continue;
    nearest = descriptor;
    shortest = distance;
    if (distance == 0) break;
  }
  return PLShare(nearest);
}

// What is shown in place of a font whose file cannot be opened.
TPLRef<DRFont> TBaseFont::CopyStandInFont() const {
  const TDescriptorSource source;
  // A component font tries the default document font first and falls through to the tailguard only
  // when that can't be had.
  if (IsComponent()) {
    if (auto font = CopyNativeFontForDescriptor(source.CreateDefaultDescriptor(UIFontFlag::Document)))
      return font;
  }
  return CopyNativeFontForDescriptor(source.CopyTailguard());
}

TPLRef<DRFont> TBaseFont::CopyNativeFontForDescriptor(const QLFontDescriptor* descriptor) const {
  const TBaseFont* baseFont = descriptor ? descriptor->object.GetBaseFont() : nullptr;
  if (!baseFont) return nullptr;
  TPLRef<DRFont> font = TDRFontCache::CopyFont(baseFont->CopyFontURL());
  if (font && baseFont->IsTailguard()) SetFlags(kFontIsTailguard, kFontIsTailguard);
  return font;
}

// Gets the family names of many fonts with one property request and keeps each name in its font.
// Descriptors without a font or a URL are left out.
void TBaseFont::PreloadFamilyNames(const PLArray* descriptors) {
  if (!descriptors) return;
  TInlineVector<const TBaseFont*, 128> fonts;
  auto urls = PLMake<PLMutableArray>();
  for (PLTypeRef element : *descriptors) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = descriptor ? descriptor->object.GetBaseFont() : nullptr;
    const auto url = font ? font->CopyFontURL() : nullptr;
    if (!url) continue;
    // Both lists grow together, after the checks, so that one index finds a font and its URL in
    // the loop below.
    fonts.push_back(font);
    urls->append(url);
  }
  const auto names = XTCopyPropertyForFonts(urls, kXTFontPropertyFamilyName, kXTScopeAll);
  // The request may give no dictionary, and then no font gets a name. A font missing from it is
  // left as it was.
  for (size_t i = 0; names && i < fonts.size(); ++i) {
    if (const auto* name = names->value<PLString>(urls->at(PLIndex(i))))
      fonts[i]->KeepName(kQLFontFamilyNameKey, name);
  }
}

// --- PostScript name aliases

namespace {

// The null placeholder when there are none.
TPLRef<const PLObject> FindPostScriptNameAliases(const TBaseFont& font) {
  auto aliases = font.CopyXTPropertyValue(kXTFontPropertyNameAliases);
  // The metadata is consulted only if the property is not an array. An array that is empty counts
  // as an answer and ends in the placeholder.
  if (!PLCast<PLArray>(aliases)) {
    const auto metadata = font.CopyMetadata(false);
    const PLString* key = PLSTR("MTD_Typeface_ID_Orvane_PostscriptName_Aliases");
    aliases.Retain(metadata ? metadata->value<PLArray>(key) : nullptr);
  }
  const auto* names = PLCast<PLArray>(aliases);
  if (!names || names->count() == 0) return PLShare(PLObjectOf(kPLNull));
  return CreateSetWithArray(names);
}

}  // namespace

// Goes from the cheapest test to the costliest: the font's own name, then the name of the
// variation instance that the alias leads to, then the set of aliases, which is built on first
// need and kept as an attribute.
bool TBaseFont::HasPostScriptNameAlias(const PLString* alias) const {
  if (!alias || alias->length() == 0) return false;
  if (PLEqual(alias, fPostScriptName)) return true;
  const auto instance = TDescriptorSource().CopyFontDescriptorFromVariationPostScriptName(alias, 1, 0);
  if (instance) {
    // The alias may be another spelling of an instance's name, so the name that its descriptor
    // reports is what gets compared.
    const auto name = instance->object.CopyAttribute(kIDPostScriptName, kQLFontPostScriptNameAttribute);
    if (PLEqual(name, fPostScriptName)) return true;
  }
  auto aliases = CopyAttributeInternal(kQLFontPostScriptNameAliasesAttribute);
  if (!aliases) {
    aliases = FindPostScriptNameAliases(*this);
    // Having no aliases is stored too, as the null placeholder. It is not a null pointer, so the
    // next call does not search again.
    SetAttributeInternal(aliases, kQLFontPostScriptNameAliasesAttribute);
  }
  // The placeholder is not a set, so the cast gives null and the answer is false.
  const auto* names = PLCast<PLSet>(aliases);
  return names && names->contains(alias);
}
