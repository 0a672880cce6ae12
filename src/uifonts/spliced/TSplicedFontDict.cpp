/*
 * Reads names, metrics and traits out of a splice dictionary and turns them into the values fonts
 * work with. A missing entry gives null or an empty optional, and the methods that take a standard
 * then return that. Traits are collected in stages: values already known, then the metrics, then
 * hints in the font's names. No state is kept beyond the dictionary, so the calls need no order.
 */
#include "uifonts/spliced/TSplicedFontDict.h"

#include "core/locale/Languages.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "platform/substitutes/SubstitutionTable.h"

// Slants are fractions of a half turn, hence the division by 180. A width of 0 is passed on as
// known, not as absent.
StyleValues TOpticalSizeRecord::style() const {
  return {weight, width, symbolicTraits & kQLTraitItalic ? kItalicAngleOfInterface / 180 : 0};
}

const PLString* TSplicedFontDict::KeyOfAttribute(unsigned long attribute) {
  switch (attribute) {
    case kIDLanguageAwareLineHeightRatio:
      return kFOLanguageAwareLineHeightRatioKey;
    case kIDLineSpacingOverride:
      return kFOLineSpacingOverrideKey;
    case kIDLegibilityWeight:
      return kFOLegibilityWeightKey;
    case kIDIgnoreLegibilityWeight:
      return kFOIgnoreLegibilityWeightKey;
    default:
      return nullptr;
  }
}

// --- Names

const PLString* TSplicedFontDict::FindFontName(int code, const PLString* language) const {
  constexpr int kUnnamed = 255;
  if (code == kFRPostScriptName || code == kUnnamed || code == kNoNameCode)
    return Value<PLString>(kFOFontNameKey);
  // The family key goes before the list of names and is not checked against the language.
  if (const auto* family = code == kFRFamilyName ? Value<PLString>(kFOFontFamilyNameKey) : nullptr)
    return family;
  const auto* names = Value<PLArray>(kFOFontNamesArrayKey);
  // Runs from the back, so the last fitting entry wins: with three entries the body sees 2, 1, 0.
  for (PLIndex i = names ? names->count() : 0; i-- > 0;) {
    const auto* entry = names->at<PLDictionary>(i);
    if (!entry || PLIntegerOfText(entry->value(kFOTypeKey)) != code) continue;
    if (!language || PLEqual(language, entry->value(kFOLanguageKey)))
      return entry->value<PLString>(kFOStringKey);
  }
  return nullptr;
}

// The user's languages are tried in their order. If none fits, a name in whatever language is
// taken, and the language is reported as null. Without a list of languages there is no name at
// all.
LocalizedName TSplicedFontDict::FindLocalizedName(int code) const {
  const auto languages = CopyPreferredAndSystemLanguages();
  if (!languages || languages->count() == 0) return {};
  for (PLTypeRef element : *languages) {
    const auto* language = PLCast<PLString>(element);
    if (const PLString* name = FindFontName(code, language)) return {PLShare(name), PLShare(language)};
  }
  return {PLShare(FindFontName(code)), nullptr};
}

TPLRef<PLString> TSplicedFontDict::CopyName(const PLString* nameKey) const {
  return PLShare(FindFontName(FontNameCodeForKey(nameKey)));
}

bool TSplicedFontDict::IsInvisibleSplice() const {
  for (const int code : {kFRPostScriptName, kFRFullName, kFRFamilyName}) {
    // The first of these names that exists decides, and the rest are not looked at.
    if (const PLString* name = FindFontName(code)) return name->view().starts_with(u'.');
  }
  return false;
}

bool TSplicedFontDict::IsSystemUISplice() const {
  if (const PLString* design = GetDesign()) return PLEqual(design, kQLFontUIFontDesignDefault);
  const PLString* family = FindFontName(kFRFamilyName);
  return family && family->view().starts_with(kSystemUISynthetic->view());
}

// --- Metrics

const PLDictionary* TSplicedFontDict::GetMetrics() const {
  const auto* metrics = Value<PLDictionary>(kFOFontMetricsKey);
  return metrics && metrics->count() ? metrics : nullptr;
}

std::optional<double> TSplicedFontDict::Metric(const PLString* key) const {
  const PLDictionary* metrics = GetMetrics();
  return metrics ? PLDoubleOfText(metrics->value(key)) : std::nullopt;
}

DRRect TSplicedFontDict::ModifyRawBoundingBox(DRRect standard) const {
  const auto left = Metric(PLSTR("xMin")), bottom = Metric(PLSTR("yMin"));
  const auto right = Metric(PLSTR("xMax")), top = Metric(PLSTR("yMax"));
  // One missing edge brings back the standard. Edges from -100, -200 to 900, 800 become the corner
  // -100, -200 and a size of 1000 by 1000.
  if (!left || !bottom || !right || !top) return standard;
  return {{*left, *bottom}, {*right - *left, *top - *bottom}};
}

double TSplicedFontDict::GetUnderlinePosition(double standard, const DRAffineTransform& matrix) const {
  const auto position = Metric(PLSTR("underlinePosition"));
  // With d 0.012, ty 0 and a position of -100 this gives -1.2.
  return position ? matrix.d * *position + matrix.ty : standard;
}

double TSplicedFontDict::GetUnderlineThickness(double standard, const DRAffineTransform& matrix) const {
  const auto thickness = Metric(PLSTR("underlineThickness"));
  return thickness ? matrix.d * *thickness + matrix.ty : standard;
}

double TSplicedFontDict::GetMaxAdvance(double standard, const DRAffineTransform& matrix) const {
  const auto advance = Metric(PLSTR("advanceMax"));
  return advance ? matrix.a * *advance + matrix.tx : standard;
}

// --- Traits

namespace {

// "w5", or "w5.5" for a little more. The third character is not looked at.
std::optional<double> WeightOfClassText(std::u16string_view text) {
  constexpr double kTenthOfStep = 0.02;
  // Keeps the index between 0 and 8. The text w5.5 gives entry 4 plus five times 0.02, while three
  // characters are too few for tenths.
  if (text.size() < 2 || text[0] != u'w' || text[1] < u'1' || text[1] > u'9') return std::nullopt;
  const bool hasTenths = text.size() >= 4 && text[3] >= u'0' && text[3] <= u'9';
  return kQLFontDefaultWeights[text[1] - u'1'] + (hasTenths ? kTenthOfStep * (text[3] - u'0') : 0);
}

constexpr int64_t kStandardWidthClass = 5;

}  // namespace

// Flags are added to symbolic, except for the class bits, which are replaced. Without metrics
// nothing changes; with them, slant and width are set in the end, to 0 if need be.
void TSplicedFontDict::GetTraitsValuesFromMetrics(StyleValues& values, uint32_t& symbolic) const {
  const PLDictionary* metrics = GetMetrics();
  if (!metrics) return;
  const auto integer = [&](const PLString* key) { return PLIntegerOfText(metrics->value(key)); };
  if (integer(kFOIsFixedPitchKey).value_or(0)) symbolic |= kQLTraitMonospaced;

  if (!values.slant) {
    const auto angle = Metric(kFOItalicAngleKey);
    values.slant = angle.value_or(0) / 180;
    // An angle of 0 sets the flag too; being there is enough.
    if (angle) symbolic |= kQLTraitItalic;
  }
  if (const auto* weightClass = values.weight ? nullptr : metrics->value<PLString>(kFOWeightClassKey)) {
    const std::u16string_view text = weightClass->view();
    // Goes by the second character alone: w6 is bold, w5 is not.
    if (text.size() >= 2 && (text[1] < u'0' || text[1] > u'5')) symbolic |= kQLTraitBold;
    values.weight = WeightOfClassText(text);
  }
  if (!values.width) {
    const auto* width = metrics->value<PLNumber>(kFOWidthKey);
    const int64_t widthClass =
        width ? ClassOfWidth(width->real()) : integer(kFOWidthClassKey).value_or(kStandardWidthClass);
    // The cast turns a negative class into a huge number, so one comparison rejects both ends, and
    // the width becomes 0.
    values.width = width                                           ? width->real()
                   : uint64_t(widthClass) < std::size(kWidthScale) ? kWidthScale[widthClass]
                                                                   : 0;
    if (widthClass != kStandardWidthClass)
      symbolic |= widthClass > kStandardWidthClass ? kQLTraitExpanded : kQLTraitCondensed;
  }
  // The upper byte is the class, the lower one the subclass: 0x0801 gives 8. Zero and negative
  // values leave the class bits alone.
  if (const int64_t familyClass = integer(PLSTR("familyClass")).value_or(0); familyClass > 0)
    symbolic = (symbolic & ~kQLTraitClassMask) | uint32_t(familyClass >> 8) << kQLTraitClassShift;
  if (metrics->contains(kFOShortTraitKey)) symbolic |= kQLTraitTightLeading;
  if (metrics->contains(kFOTallTraitKey)) symbolic |= kQLTraitLooseLeading;
}

TPLRef<PLDictionary> TSplicedFontDict::CreateTraitsValuesPerFontInfo(StyleValues values) const {
  uint32_t symbolic = 0;
  if (!values.width || !values.slant) GetTraitsValuesFromMetrics(values, symbolic);
  for (const int code : {kFRFullName, kFRFamilyName, kFRStyleName}) {
    // Names are the last resort, and reading them stops as soon as nothing is missing.
    if (values.isComplete()) break;
    if (const PLString* name = FindFontName(code)) values.fillFrom(StyleValuesOfName(name));
  }
  return CreateTraitValues(values, symbolic, GetDesign());
}

// --- What the font was asked for with

std::array<std::pair<const PLString*, PLTypeRef>, 5> TSplicedFontDict::RequestAttributes() const {
  // A legibility weight that is there but not true is left out, whereas any value at all under the
  // ignore key turns that attribute on.
  PLTypeRef legibility = Value(kFOLegibilityWeightKey);
  return {{{kQLFontIgnoreLegibilityWeightAttribute,
            Value(kFOIgnoreLegibilityWeightKey) ? kPLBooleanTrue : nullptr},
           {kQLFontLegibilityWeightAttribute, PLIsTrue(legibility) ? legibility : nullptr},
           {kQLFontTextStylePlatformAttribute, Value(kFOPlatformKey)},
           {kQLFontLineSpacingOverrideAttribute, Value(kFOLineSpacingOverrideKey)},
           {kQLFontLanguageAwareLineHeightRatioAttribute, Value(kFOLanguageAwareLineHeightRatioKey)}}};
}
