/*
 * Finds the physical font that a component names and wraps it in a font that answers from three
 * places: the component's dictionary for advances, matrix and mapping, the splice for names and
 * line decoration, and the base class for the rest. Flags fixed at construction decide which place
 * is asked. Optical components also carry two size records, from which leading and tracking are
 * interpolated, so SetOpticalSizeRecords must run before those or the traits are asked for.
 * Physical traits are kept apart from the presented ones and are computed once.
 */
#include "uifonts/spliced/TComponentFont.h"

#include <quillet/QLFont.h>

#include <cmath>

#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "platform/plinth/PLFormat.h"
#include "platform/substitutes/SubstitutionTable.h"
#include "uifonts/ExternalNames.h"
#include "uifonts/spliced/SplicedFonts.h"

// --- Finding the physical font

TPLRef<QLFontDescriptor> CopyComponentFontDescriptor(const PLString* name, const PLURL* url,
                                                     uint32_t options) {
  // These are added whatever the caller passes, because callers that hold the lock of the spliced
  // fonts rely on the second one.
  options |= kQLMatchNames | kQLMatchNoSplicedFonts;
  if (!url) {
    return TDescriptorSource().CopyFontDescriptorPerPostScriptName(name, options,
                                                                   kNameLookupPostScriptNameOnly);
  }
  // The name goes along with the URL because one font file can hold several faces.
  const auto request = PLDictionary::Make({{kQLFontNameAttribute, name}, {kQLFontURLAttribute, url}});
  return TDescriptorSource().CopyDescriptorForRequest(request, nullptr, options);
}

TPLRef<PLCharacterSet> CreateCharacterSetForFont(const PLString* postScriptName) {
  const auto descriptor = TDescriptorSource().CopyFontDescriptorPerPostScriptName(
      postScriptName, kQLMatchSystemUICopy | kQLMatchNoSplicedFonts | kQLMatchNames,
      kNameLookupPostScriptNameOnly | kNameLookupPreferSystemFonts);
  const TBaseFont* font = BaseFontOf(descriptor);
  return font ? font->CopyCharacterSet() : nullptr;
}

// The null splice makes the constructor take over the splice dictionary of the physical font. The
// component must not be null, as its flags are read at once.
TPLRef<TBaseFont> CreateComponentFont(const TBaseFont* font, const PLDictionary* component) {
  return font ? PLMake<TComponentFont>(*font, component, nullptr) : nullptr;
}

// --- The font

namespace {

// Other methods use a value without a null test once its flag is set, as the constructor does with
// the matrix. A flag may therefore be set only after a look-up with the same key and type that
// they use.
uint32_t FlagsOfPlainComponent(const PLDictionary& component) {
  uint32_t flags = 0;
  if (component.value<PLDictionary>(kFOGlyphHAdvancesOverrideKey)) flags |= kComponentOverridesAdvances;
  if (component.value<PLArray>(kFOMatrixKey)) flags |= kComponentHasMatrix;
  if (component.value<PLData>(kFOcmapOverrideKey)) flags |= kComponentOverridesCmap;
  if (component.value<PLCharacterSet>(kFOUnicodeCharSetKey) ||
      component.value<PLCharacterSet>(kQLFontCharacterSetAttribute))
    flags |= kComponentHasCharacterSet;
  if (component.value<PLString>(kFOUnicodeCharSetTrimKey)) flags |= kComponentIsTrimmed;
  return flags;
}

// Elements that are absent or not numbers count as 0, so [1, 0, 0.2, 1] gives a slant without
// translation.
DRAffineTransform MatrixOf(const PLArray& elements) {
  const auto at = [&](PLIndex i) {
    return i < elements.count() ? PLDoubleOf(elements.at(i)).value_or(0) : 0;
  };
  return {at(0), at(1), at(2), at(3), at(4), at(5)};
}

}  // namespace

TComponentFont::TComponentFont(const TBaseFont& physical, const PLDictionary* component,
                               const PLDictionary* splice)
    : TBaseFont(physical),
      fFlags(FlagsOfPlainComponent(*component)),
      fSplice(splice ? splice : physical.GetSplicedDict()),
      fComponent(PLShare(component)) {
  // A name that came with the physical font is kept; the component's fills in only when there is
  // none.
  if (!fPostScriptName) SetPostScriptName(component->value<PLString>(kFOFontNameKey));
  // The URL of an instance or of a spliced font doesn't lead to the outlines that it draws.
  if (physical.GetType() != Tag("TBFD")) {
    fGraphicsFont.reset();
    fGraphicsFont.publish(physical.CopyGraphicsFont());
  }
  fAttributes.SetAll(component);
  if (Has(kComponentHasMatrix)) fMatrix = MatrixOf(*component->value<PLArray>(kFOMatrixKey));
  if (Has(kComponentOverridesCmap)) fCmap.emplace(component->value<PLData>(kFOcmapOverrideKey));
}

// The flags are taken as given, not derived from the dictionary, and neither fMatrix nor fCmap is
// filled in.
TComponentFont::TComponentFont(const PLDictionary* component, const PLDictionary* splice, uint32_t flags,
                               const PLString* path)
    : TBaseFont(nullptr, path, component->value<PLString>(kFOFontNameKey)),
      fFlags(flags),
      fSplice(splice),
      fComponent(PLShare(component)) {
  fAttributes.SetAll(component);
}

const TComponentFont* TComponentFont::Of(const TBaseFont* font) {
  return font && font->IsComponent() ? static_cast<const TComponentFont*>(font) : nullptr;
}

void TComponentFont::SetOpticalSizeRecords(const TOpticalSizeRecord& own,
                                           const TOpticalSizeRecord& previous) {
  fOwn = own;
  fPrevious = previous;
}

// The dictionary that only limits the characters of a font doesn't name it, and line heights are the
// splice's.
bool TComponentFont::Equal(const TBaseFont& font) const {
  if (this == &font) return true;
  // The types must match before the cast below, which would otherwise read members that the other
  // font doesn't have.
  if (GetType() != font.GetType()) return false;
  const auto& other = static_cast<const TComponentFont&>(font);
  const auto agreeOn = [&](const PLString* key) {
    return PLEqual(fSplice.Value(key), other.fSplice.Value(key));
  };
  return fFlags == other.fFlags && PLEqual(fURL, other.fURL) && PLEqual(fComponent, other.fComponent) &&
         agreeOn(kFOLineSpacingOverrideKey) && agreeOn(kFOLanguageAwareLineHeightRatioKey);
}

void TComponentFont::AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                                             TInlineVector<TPLRef<const PLObject>, 30>& values) const {
  // Keys and values are parallel lists. A null value adds to neither, which keeps their indices in
  // step.
  const auto add = [&](const PLString* key, PLTypeRef value) {
    if (!value) return;
    keys.push_back(key);
    values.push_back(PLShare(PLObjectOf(value)));
  };
  if (PLTypeRef style =
          IsOpticalFont() ? GetComponentAttribute(kQLFontDescriptorTextStyleAttribute) : nullptr) {
    add(kQLFontDescriptorTextStyleAttribute, style);
    // The size category goes only with a text style, so an optical font that is not a text style
    // font gets the style and its traits alone.
    if (IsTextStyleFont()) add(kQLFontSizeCategoryAttribute, GetComponentAttribute(kFOSizeCategoryKey));
    add(kQLFontTraitsAttribute, CopyAttribute(kIDTextStyleTraits));
  }
  for (const auto& [key, value] : fSplice.RequestAttributes()) add(key, value);
}

TPLRef<QLFontDescriptor> TComponentFont::CopyPhysicalFontDescriptor(double) const {
  // The request holds nothing but the URL, so neither the component's dictionary nor the splice
  // takes part, and the size is ignored.
  return TDescriptorSource().CopyDescriptorForFontURL(CopyFontURL());
}

TPLRef<PLString> TComponentFont::DebugDescription() const {
  return PLFormat("ComponentFont <url: %@, attributes: %@>\n", CopyFontURL().get(),
                  CreateDescriptorAttributes().get());
}

// --- Names

TPLRef<PLString> TComponentFont::CopyName(const PLString* nameKey) const {
  // Only these four names are the splice's, and only for fonts of the interface. Any other name
  // still comes from the physical font.
  const bool isOfSplice =
      IsSystemUI() && (PLEqual(nameKey, kQLFontPostScriptNameKey) || PLEqual(nameKey, kQLFontFullNameKey) ||
                       PLEqual(nameKey, kQLFontFamilyNameKey) || PLEqual(nameKey, kQLFontSubFamilyNameKey));
  return isOfSplice ? fSplice.CopyName(nameKey) : TBaseFont::CopyName(nameKey);
}

TPLRef<PLString> TComponentFont::CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                                   TPLRef<PLString>* language) const {
  if (!IsSystemUI()) return TBaseFont::CopyLocalizedName(nameKey, languages, language);
  const int code = FontNameCodeForKey(nameKey);
  // The full name of a text style font is built from its design and physical weight; all other
  // names are looked up in the splice. If neither yields one, text and language both come back
  // empty.
  const PLString* name = code == kFRFullName && IsTextStyleFont() ? FullNameForSynthetic(GetSyntheticName())
                                                                  : fSplice.FindFontName(code);
  auto localized = name ? CopyLocalizedFontNameFromResources(name, code, languages) : LocalizedName();
  if (language) *language = std::move(localized.language);
  return std::move(localized.text);
}

// The design is the splice's, but weight and italics are those of the physical font. Default
// traits stand in when it has none.
const PLString* TComponentFont::GetSyntheticName() const {
  const TTraitsValues* physical = GetPhysicalTraitsValues();
  const TTraitsValues traits = physical ? *physical : TTraitsValues();
  return GetNameForSystemFontOfWeight(fSplice.GetDesign(), traits.weight, false,
                                      traits.symbolic & kQLTraitItalic);
}

// --- Traits

uint32_t TComponentFont::GetSymbolicTraitsInternal() const {
  return IsOpticalFont() ? fOwn.symbolicTraits : TBaseFont::GetSymbolicTraitsInternal();
}

uint32_t TComponentFont::GetPhysicalSymbolicTraits() const {
  const TTraitsValues* traits = GetPhysicalTraitsValues();
  return traits ? traits->symbolic : 0;
}

const TTraitsValues* TComponentFont::GetPhysicalTraitsValues() const {
  return fPhysicalTraits.get([this]() -> std::unique_ptr<TTraitsValues> {
    bool fromMetadata = false;
    // The base class is named explicitly: a virtual call would reach the override below, which may
    // answer with the traits of the optical record or the splice instead of the physical ones.
    auto traits = TBaseFont::CreateTraitsValuesPerFontInfo(&fromMetadata);
    // Traits from metadata are taken as they are; the others are adjusted to the variation, if the
    // component has one.
    if (traits && !fromMetadata && Has(kComponentHasVariations))
      traits = CreateTraitsWithVariation(traits, CopyVariation(), CopyVariationAxes(), *this);
    return traits ? std::make_unique<TTraitsValues>(CreateTraitsValuesFromTraitsDictionary(traits)) : nullptr;
  });
}

TPLRef<PLDictionary> TComponentFont::CreateTraitsValuesPerFontInfo(bool* fromMetadata) const {
  // An optical component with a weight in its record is described by that record alone, and its
  // traits are reported as metadata so that callers know their origin.
  if (IsOpticalFont() && fOwn.weight) {
    *fromMetadata = true;
    return CreateTraitValues(fOwn.style(), GetSymbolicTraitsInternal(), fSplice.GetDesign());
  }
  // The splice's branch leaves the caller's flag as it was, so the caller has to initialize it.
  return fSplice.GetMetrics() ? fSplice.CreateTraitsValuesPerFontInfo()
                              : TBaseFont::CreateTraitsValuesPerFontInfo(fromMetadata);
}

// --- Metrics

double InterpolateOpticalValue(double size, double fallback, double ownSize, double own, double otherSize,
                               double other) {
  constexpr double kSame = 0.01;
  // The fallback takes the place of a component's own value of 0 as the starting point.
  const double start = own != 0 ? own : fallback;
  if (std::abs(ownSize - size) < kSame) return start;
  if (other == 0) return own;
  if (std::abs(other - own) < kSame) return other;
  // With 10 at size 20 and 6 at size 28, size 24 gives 10 + 4 / 8 * (6 - 10) = 8. Nothing is
  // clamped, so size 32 gives 4. Equal sizes would divide by zero and yield the start instead.
  return otherSize == ownSize ? start : start + (size - ownSize) / (otherSize - ownSize) * (other - start);
}

double TComponentFont::InUnitsOfFile(double value) const {
  // A value of 0 returns early, so "none" stays 0 and no graphics font is needed for it.
  const DRFont* font = value != 0 ? GetInitializedGraphicsFont() : nullptr;
  const ReportedMetrics* reported = font ? font->reportedMetrics : nullptr;
  // If the reported em is 1000 and the file's is 2048, 100 becomes 204.8. Fonts without reported
  // metrics need no conversion.
  return reported ? value * DRFontGetUnitsPerEm(font) / reported->unitsPerEm : value;
}

StrikeMetrics TComponentFont::CalculateFontMetrics(bool vertical, double size) const {
  StrikeMetrics metrics = TBaseFont::CalculateFontMetrics(vertical, 0);
  // The base class is asked with size 0; the real size reaches only this adjustment.
  AdjustLineMetrics(vertical, metrics, size);
  return metrics;
}

double TComponentFont::GetOpticalLeading(double size, double leading) const {
  // A fixed line height already settles the distance between lines, so the leading passes through
  // unchanged.
  if (!IsOpticalFont() || HasFixedLineHeight()) return leading;
  return InterpolateOpticalValue(size, leading, fOwn.opticalSize, InUnitsOfFile(fOwn.leadingOverride),
                                 fPrevious.opticalSize, InUnitsOfFile(fPrevious.leadingOverride));
}

int TComponentFont::GetUnscaledTrackAmount(const PLDictionary* attributes, double size, bool vertical,
                                           uint32_t unitsPerEm) const {
  // An own amount of 0 means that the record sets no tracking, and the base class decides,
  // whatever the record for larger sizes holds.
  if (!IsOpticalFont() || fOwn.trackingAmount == 0)
    return TBaseFont::GetUnscaledTrackAmount(attributes, size, vertical, unitsPerEm);
  const double thousandths = InterpolateOpticalValue(size, 0, fOwn.opticalSize, fOwn.trackingAmount,
                                                     fPrevious.opticalSize, fPrevious.trackingAmount);
  // The cast drops the fraction towards zero: -12.5 thousandths at 2048 units per em are -25.6,
  // which becomes -25.
  return int(thousandths * unitsPerEm / 1000);
}

bool TComponentFont::GetUnscaledAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                                         long count) const {
  const auto* overrides = Has(kComponentOverridesAdvances)
                              ? fComponent->value<PLDictionary>(kFOGlyphHAdvancesOverrideKey)
                              : nullptr;
  if (!overrides) return TBaseFont::GetUnscaledAdvances(glyphs, advances, stride, count);
  // The whole buffer of count times stride slots is cleared, including those between the advances.
  // With a stride of 2, glyph 3 writes slot 6 and slot 7 stays 0.
  std::fill_n(advances, count * long(stride), 0.0);
  for (long i = 0; i < count; ++i) {
    const PLNumber glyph(PLNumber::Kind::Int32, int64_t(glyphs[i]), PLObject::kConstant);
    // A glyph that the dictionary doesn't list gets an advance of 0, not that of the physical
    // font.
    advances[i * long(stride)] = PLDoubleOf(overrides->value(&glyph)).value_or(0);
  }
  return true;
}

double TComponentFont::GetUnderlinePosition(const DRAffineTransform& matrix) const {
  // Here and in the next three methods the physical font's value is computed first and handed to
  // the splice, whose answer is final.
  return fSplice.GetUnderlinePosition(TBaseFont::GetUnderlinePosition(matrix), matrix);
}

double TComponentFont::GetUnderlineThickness(const DRAffineTransform& matrix) const {
  return fSplice.GetUnderlineThickness(TBaseFont::GetUnderlineThickness(matrix), matrix);
}

double TComponentFont::GetSlantAngle(const DRAffineTransform& matrix) const {
  return fSplice.GetSlantAngle(TBaseFont::GetSlantAngle(matrix));
}

double TComponentFont::GetMaxAdvance(const DRAffineTransform& matrix, bool vertical) const {
  return fSplice.GetMaxAdvance(TBaseFont::GetMaxAdvance(matrix, vertical), matrix);
}
