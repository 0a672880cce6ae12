/*
 * Builds a variable font's instance and answers for its names, traits and graphics font.
 * Constructors that take a base first get its font without the optical size, then apply the
 * variation in InitFromBase; those that take a graphics font give TBaseFont a varied copy and read
 * the axis values back from it. Only an instance made for an optical size, or a copy of one, holds
 * fUnvariedFont, and that changes what names, codable variations and descriptors report.
 */
#include "faces/TInstanceFont.h"

#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "faces/FontURLs.h"
#include "platform/plinth/PLFormat.h"

// Names and URLs tell the axis values of an instance, but for an optical size that was chosen for it.

TInstanceFont::TInstanceFont(const TBaseFont& base, const PLDictionary* variation) : TBaseFont(base) {
  const auto axes = base.CopyVariationAxes();
  InitFromBase(base, CopyGraphicsFontOfBase(base, variation), CreateValidVariation(axes, variation));
}

TInstanceFont::TInstanceFont(const TBaseFont& base, is_validated_t, const PLDictionary* variation)
    : TBaseFont(base) {
  // Kept so that a further instance made from this one starts without the size, instead of putting
  // one size on top of another.
  fUnvariedFont = CopyGraphicsFontOfBase(base, variation);
  InitFromBase(base, fUnvariedFont, variation);
}

TInstanceFont::TInstanceFont(const DRFont* graphicsFont, const GraphicsVariation& variation)
    : TBaseFont(CreateCopyOfFontWithVariation(graphicsFont, variation)) {
  InitFromGraphicsFont(variation);
}

TInstanceFont::TInstanceFont(const DRFont* graphicsFont, const GraphicsVariation& variation,
                             is_unregistered_t unregistered)
    : TBaseFont(CreateCopyOfFontWithVariation(graphicsFont, variation), unregistered) {
  InitFromGraphicsFont(variation);
}

TInstanceFont::TInstanceFont(const TInstanceFont& other)
    : TBaseFont(other),
      fWeight(other.fWeight),
      fVariedFont(other.fVariedFont),
      fUnvariedFont(other.fUnvariedFont) {
  // The published names and the fallbacks key are not copied; the new object works them out again
  // when asked.
  SetVariation(other.fVariation);
}

// The base at all axis values but the size.
TPLRef<DRFont> TInstanceFont::CopyGraphicsFontOfBase(const TBaseFont& base, const PLDictionary* variation) {
  const DRFont* unvaried =
      base.IsInstance() ? static_cast<const TInstanceFont&>(base).fUnvariedFont.get() : nullptr;
  const auto font = unvaried ? PLShare(unvaried) : base.CopyGraphicsFont();
  auto withoutSize = PLMake<PLMutableDictionary>(variation);
  // Done on a copy, so the caller's dictionary keeps its size. A request for weight 700 and size
  // 14 leaves weight 700 here; InitFromBase applies the 14 afterwards.
  withoutSize->remove(&kOpticalSizeAxis);
  return CreateFontWithVariation(font, withoutSize);
}

void TInstanceFont::InitFromBase(const TBaseFont& base, const DRFont* font, const PLDictionary* variation) {
  if (base.IsInstance()) fWeight = static_cast<const TInstanceFont&>(base).fWeight;
  // Without a font only the inherited weight is set. fVariation and fVariedFont stay null, and
  // CopyGraphicsFont then falls back to the native font.
  if (!font) return;
  bool isInMemory;
  if (const auto url = CreateFontURLFromFont(font, &isInMemory)) SetURL(url);
  SetPostScriptName(font->postScriptName);
  // With no variation given, the axis values are read from the font itself.
  SetVariation(variation ? PLShare(variation) : CreateVariationDictFromGraphicsFont(font));
  fVariedFont = CreateFontWithVariation(font, variation);
}

void TInstanceFont::InitFromGraphicsFont(const GraphicsVariation& variation) {
  // TBaseFont was built with the varied copy, so its native font already has the axis values. This
  // comes first because the next line reads them from fVariedFont.
  fVariedFont = CopyNativeFont();
  SetVariation(CreateVariationDictFromGraphicsFont(fVariedFont, variation));
}

void TInstanceFont::SetVariation(TPLRef<PLDictionary> variation) {
  fVariation = std::move(variation);
  // Set from the member, as the argument has been moved from. Both must change together, or the
  // attribute would tell other axis values than CopyVariation().
  fAttributes.Set(kQLFontVariationAttribute, fVariation);
}

TPLRef<DRFont> TInstanceFont::CopyGraphicsFont() const {
  return fVariedFont ? fVariedFont : CopyNativeFont();
}

// Borrowed, and null where CopyGraphicsFont would fall back to the native font.
const DRFont* TInstanceFont::GetGraphicsFont() const { return fVariedFont; }

const DRFont* TInstanceFont::GetGraphicsFontForNames() const {
  return fUnvariedFont ? fUnvariedFont : GetInitializedGraphicsFont();
}

TPLRef<const PLObject> TInstanceFont::CopyAttribute(unsigned long attribute,
                                                    TPLRef<PLString>* language) const {
  if (attribute != kIDCodableVariation) return TBaseFont::CopyAttribute(attribute, language);
  if (!fUnvariedFont) return fVariation;
  // With a derived size, the second dictionary gives the axis values as they were before the size
  // was applied.
  return CreateCodableVariationFromDefaultVariation(fVariation,
                                                    CreateVariationDictFromGraphicsFont(fUnvariedFont));
}

// --- Names

namespace {

TPLRef<PLString> FullName(const PLString* family, const PLString* style) {
  return style ? PLFormat("%@ %@", family, style) : PLShare(family);
}

}  // namespace

TPLRef<PLString> TInstanceFont::CopyName(const PLString* nameKey) const {
  // Both style keys share one published string, which is looked up under the sub-family key
  // whichever was asked for.
  if (PLEqual(nameKey, kQLFontSubFamilyNameKey) || PLEqual(nameKey, kQLFontPreferredSubFamilyNameKey))
    return PLShare(fStyleName.get([this] { return TBaseFont::CopyName(kQLFontSubFamilyNameKey); }));

  // Other than for a named instance, the full name is put together, so that family "Foo" and style
  // "Bold" give "Foo Bold". The nested calls use other keys and so never come back to fFullName.
  // Without a family the base class answers.
  if (PLEqual(nameKey, kQLFontFullNameKey) && !IsNamedInstance(fVariedFont)) {
    const auto* name = fFullName.get([this]() -> TPLRef<PLString> {
      const auto family = CopyName(kQLFontFamilyNameKey);
      return family ? FullName(family, CopyName(kQLFontSubFamilyNameKey)) : nullptr;
    });
    if (name) return PLShare(name);
  }
  return TBaseFont::CopyName(nameKey);
}

TPLRef<PLString> TInstanceFont::CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                                  TPLRef<PLString>* language) const {
  if (PLEqual(nameKey, kQLFontFullNameKey)) {
    // The language is not asked for here, because the one reported is that of the style.
    if (const auto family = TBaseFont::CopyLocalizedName(kQLFontFamilyNameKey, languages, nullptr))
      return FullName(family, CopyLocalizedName(kQLFontSubFamilyNameKey, languages, language));
  }
  return TBaseFont::CopyLocalizedName(nameKey, languages, language);
}

// The name of the named instance that has the same weight, or nearly.
const PLString* TInstanceFont::GetPresetFallbacksKey() const {
  // Any step that fails gives null, and the PostScript name of this instance is used instead.
  const auto* key = fPresetFallbacksKey.get([this]() -> TPLRef<PLString> {
    const FRFont* parserFont = DRFontGetParserFont(fVariedFont);
    if (!parserFont || !fVariation) return nullptr;
    // Weight is the only axis in the request; the other axis values of this instance are not
    // passed on.
    const AxisRequest weight{Tag("wght"), PLDoubleOf(fVariation->value(&kWeightAxis))};
    const auto instance = CreateClosestInstanceVariation(fVariedFont, {&weight, 1}, CopyVariationAxes());
    if (!instance || instance->count() == 0) return nullptr;
    std::vector<FRAxisValue> values;
    for (const auto& [tag, value, hash] : instance->entries())
      values.push_back({uint32_t(PLIntegerOf(tag).value_or(0)), PLDoubleOf(value).value_or(0)});
    return FRFontCopyPostScriptName(FRFontCreateWithVariation(parserFont, values));
  });
  return key ? key : GetPostScriptName();
}

// --- Traits and descriptors

uint32_t TInstanceFont::GetSymbolicTraitsInternal() const {
  if (const auto known = PLIntegerOf(fAttributes.Copy(kQLFontSymbolicTrait))) return uint32_t(*known);
  const auto traits = CopyTraitsInternal();
  const auto* symbolic = traits ? traits->value<PLNumber>(kQLFontSymbolicTrait) : nullptr;
  // The 0 is not stored, so the next call tries again.
  if (!symbolic) return 0;
  fAttributes.Set(kQLFontSymbolicTrait, symbolic);
  return uint32_t(symbolic->integer());
}

TPLRef<PLDictionary> TInstanceFont::ModifyTraitsDictionary(const PLDictionary* traits) const {
  // Null when no weight was set, rather than an unchanged copy.
  if (!fWeight) return nullptr;
  auto modified = PLMake<PLMutableDictionary>(traits);
  modified->set(kQLFontWeightTrait, PLNumber::Make(*fWeight));
  return modified;
}

void TInstanceFont::AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                                            TInlineVector<TPLRef<const PLObject>, 30>& values) const {
  // A derived size leaves out the whole variation, not just the size axis.
  if (HasDerivedOpticalSize() || !fVariation || fVariation->count() == 0) return;
  keys.push_back(kQLFontVariationAttribute);
  // Keys and values pair up by index, so each push to one needs a push to the other.
  values.push_back(fVariation);
}

TPLRef<PLString> TInstanceFont::DebugDescription() const {
  return PLFormat("InstanceFont <url: %@>", CopyFontURL().get());
}
