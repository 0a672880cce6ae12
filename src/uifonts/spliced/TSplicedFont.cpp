/*
 * Makes one font out of a splice dictionary and a list of component fonts. Create turns the
 * dictionary into a cascade list, the constructor resolves the first component, and EvalComponents
 * reads the optical sizes into fOpticalSizes. Whether that vector is empty decides much of what
 * follows: with records, a size picks a component and the primary one speaks for the characters;
 * without them, the characters of the components are put together. Names and attributes are looked
 * for in the dictionary before the primary component or the base class is asked.
 */
#include "uifonts/spliced/TSplicedFont.h"

#include <quillet/QLFont.h>

#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "platform/plinth/PLFormat.h"
#include "uifonts/spliced/SplicedFonts.h"

// --- What the layers below ask for

namespace {

// Null gives null. The cast is unchecked and rests on IsSpliced being true for this class alone.
const TSplicedFont* AsSplicedFont(const TBaseFont* font) {
  return font && font->IsSpliced() ? static_cast<const TSplicedFont*>(font) : nullptr;
}

}  // namespace

TPLRef<QLFontDescriptor> CreateSplicedFontFromStash(const PLDictionary* splice, bool suppressesUIOption) {
  const auto font = TSplicedFont::Create(splice);
  const uint32_t options = suppressesUIOption ? uint32_t(kQLMatchSystemFirst) : kDescriptorSystemUIRequest;
  return font ? TPLBase_NEW<QLFontDescriptor>(font.get(), options) : nullptr;
}

TPLRef<TBaseFont> CopyOpticalSizeComponent(const TBaseFont* font, double size) {
  const TSplicedFont* spliced = AsSplicedFont(font);
  return PLShare(spliced ? spliced->GetOpticalSizeComponent(size) : nullptr);
}

const TBaseFont* GetTenuousComponentFont(const TBaseFont* font) {
  if (const TSplicedFont* spliced = AsSplicedFont(font)) font = &spliced->Primary();
  return font && font->GetType() == Tag("TTFD") ? font : nullptr;
}

// --- Making it

TPLRef<TSplicedFont> TSplicedFont::Create(const PLDictionary* dictionary) {
  TSplicedFontDict splice(dictionary);
  // Has to come before splice is moved from below. The null check also serves the constructor,
  // which dereferences the first component without looking.
  auto cascadeList = CreateCascadeList(splice);
  return cascadeList ? PLMake<TSplicedFont>(std::move(splice), std::move(cascadeList)) : nullptr;
}

TPLRef<PLURL> TSplicedFont::SynthesiseURL(const PLString* name) {
  return PLURL::MakeWithString(PLFormat("file://system-synthetic-spliced-font#postscript-name=%@", name));
}

// The base class is initialised first, so it can still read its URL and name from splice before
// fSplice takes the contents over.
TSplicedFont::TSplicedFont(TSplicedFontDict splice, TPLRef<PLArray> cascadeList)
    : TBaseFont(SynthesiseURL(splice.FindFontName(kNoNameCode)), splice.FindFontName(kNoNameCode),
                is_unregistered_t()),
      fSplice(std::move(splice)),
      fCascadeList(std::move(cascadeList)),
      fPrimary(*ComponentAt(0)) {
  EvalComponents();
}

// Weight, width and traits come from the splice's metrics and are the same in all records filled
// here; the rest is the component's. A component also gets the record before its own, which is
// that of the next larger size. The first one gets an empty record instead.
void TSplicedFont::EvalComponents() {
  StyleValues style;
  uint32_t symbolic = 0;
  fSplice.GetTraitsValuesFromMetrics(style, symbolic);
  for (size_t i = 0; i < size_t(fCascadeList->count()); ++i) {
    // A component of another class is passed over; if others fill the list, its record keeps its
    // zeros.
    const TComponentFont* component = TComponentFont::Of(ComponentAt(PLIndex(i)));
    if (!component) continue;
    const auto number = [&](const PLString* key) {
      return PLDoubleOf(component->GetComponentAttribute(key));
    };
    // Tests whether there is a size at all, as 0 is a size too. When the first component looked at
    // has none, fOpticalSizes stays empty and the font is not optical.
    if (!number(kFOOpticalSize)) break;
    // Takes the full length at once, so that a record has the index of its component.
    fOpticalSizes.resize(size_t(fCascadeList->count()));
    fOpticalSizes[i] = {
        .opticalSize = *number(kFOOpticalSize),
        .leadingOverride = number(kFOComponentLeadingOverride).value_or(0),
        .lineSpacingOverrideRatio = number(kFOComponentLineSpacingOverrideRatio).value_or(0),
        .trackingAmount = number(kFOTrackingAmount).value_or(0),
        .weight = style.weight,
        .width = style.width.value_or(0),
        .capHeight = int32_t(PLIntegerOf(component->GetComponentAttribute(kFOCapHeightKey)).value_or(0)),
        .symbolicTraits = symbolic};
    // It was made for this font, and nobody else has it yet.
    const_cast<TComponentFont*>(component)->SetOpticalSizeRecords(
        fOpticalSizes[i], i ? fOpticalSizes[i - 1] : TOpticalSizeRecord());
  }
}

// --- Optical sizes

const TBaseFont* TSplicedFont::GetOpticalSizeComponent(double size) const {
  constexpr double kSameSize = 0.01;
  // Written as a negation so that NaN is turned down along with negative sizes; 0 passes.
  if (!IsOpticalFont() || !(size + kSameSize > 0)) return nullptr;
  // With components from 34, 20 and 0 points, 40 stays at index 0, 19.995 stops at 1 because 20 is
  // not above 20.005, and 12 goes on to 2. The last component also takes sizes below its own.
  size_t index = 0;
  while (index + 1 < fOpticalSizes.size() && fOpticalSizes[index].opticalSize > size + kSameSize) ++index;
  return ComponentAt(PLIndex(index));
}

bool TSplicedFont::GetOpticalPointSizes(double* lower, double* upper) const {
  if (!IsOpticalFont()) return false;
  *lower = 0;
  *upper = fOpticalSizes.front().opticalSize;
  return true;
}

TPLRef<QLFontDescriptor> TSplicedFont::CopyPhysicalFontDescriptor(double size) const {
  constexpr double kStandardSize = 12;
  // Size 0 means none was given: the component is picked as for 12 points, yet the 0 itself is
  // passed on to it.
  const TBaseFont* component = GetOpticalSizeComponent(size != 0 ? size : kStandardSize);
  return (component ? *component : fPrimary).CopyPhysicalFontDescriptor(size);
}

// --- Attributes

bool TSplicedFont::Equal(const TBaseFont& other) const {
  // The cascade lists are not compared, so equal dictionaries make equal fonts.
  return AsSplicedFont(&other) && PLEqual(GetSplicedDict(), other.GetSplicedDict());
}

TPLRef<const PLObject> TSplicedFont::CopyAttribute(unsigned long attribute,
                                                   TPLRef<PLString>* language) const {
  if (attribute == kIDSizeCategory || attribute == kIDTextStyleTraits)
    return fPrimary.CopyAttribute(attribute);
  const PLString* key = attribute == kIDTextStyle ? kQLFontDescriptorTextStyleAttribute
                                                  : TSplicedFontDict::KeyOfAttribute(attribute);
  // A known key without a value in the dictionary gives null; the base class is asked about the
  // other attributes.
  return key ? PLShare(PLObjectOf(fSplice.Value(key))) : TBaseFont::CopyAttribute(attribute, language);
}

void TSplicedFont::AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                                           TInlineVector<TPLRef<const PLObject>, 30>& values) const {
  const auto add = [&](const PLString* key, PLTypeRef value) {
    if (!value) return;
    keys.push_back(key);
    values.push_back(PLShare(PLObjectOf(value)));
  };
  if (!IsOpticalFont()) {
    add(kQLFontDescriptorTextStyleAttribute, GetTextStyle());
    // The copy is a temporary, but it lives until add returns, and by then values has its own
    // share.
    if (GetTextStyle()) add(kQLFontTraitsAttribute, fPrimary.CopyAttribute(kIDTextStyleTraits));
    add(kQLFontDescriptorLanguageAttribute, fSplice.Value(kFOLanguageKey));
  }
  for (const auto& [key, value] : fSplice.RequestAttributes()) add(key, value);
}

TPLRef<PLString> TSplicedFont::DebugDescription() const {
  return PLFormat("SplicedFont <name: %@, cascade list: %@>\n", fPostScriptName.get(), fCascadeList.get());
}

TPLRef<PLDictionary> TSplicedFont::CreateTraitsValuesPerFontInfo(bool* fromMetadata) const {
  *fromMetadata = true;
  // A weight of 0 is known as well. Without one, the dictionary works the values out from its
  // metrics and names.
  const bool isKnown = IsOpticalFont() && fOpticalSizes.front().weight;
  return fSplice.CreateTraitsValuesPerFontInfo(isKnown ? fOpticalSizes.front().style() : StyleValues());
}

TPLRef<PLDictionary> TSplicedFont::CopyVariation() const {
  // The flag in the dictionary comes first: without it, a variation of the primary component goes
  // unreported.
  if (!HasVariations()) return nullptr;
  const auto* variation = fSplice.Value<PLDictionary>(kFOVariationsKey);
  return variation ? PLShare(variation) : fPrimary.CopyVariation();
}

TPLRef<PLArray> TSplicedFont::CopyVariationAxes() const {
  if (!HasVariations()) return nullptr;
  const auto* axes = fSplice.Value<PLArray>(kFOVariationAxesKey);
  return axes ? PLShare(axes) : fPrimary.CopyVariationAxes();
}

// --- Names

TPLRef<PLString> TSplicedFont::CopyName(const PLString* nameKey) const {
  if (!nameKey) return nullptr;
  auto name =
      fSplice.CopyName(PLEqual(nameKey, kQLFontSyntheticFamilyNameKey) ? kQLFontFamilyNameKey : nameKey);
  return name ? name : fPrimary.CopyName(nameKey);
}

TPLRef<PLString> TSplicedFont::CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                                 TPLRef<PLString>* language) const {
  const int code = FontNameCodeForKey(nameKey);
  LocalizedName name = IsSystemUI() ? fSplice.FindLocalizedName(code) : LocalizedName();
  if (!name.text) return fPrimary.CopyLocalizedName(nameKey, languages, language);
  name = CopyLocalizedFontNameFromResources(name.text, code, languages);
  if (language) *language = std::move(name.language);
  return std::move(name.text);
}

bool TSplicedFont::IsInvisible() const {
  // A missing or empty name hides the font too. Emptiness is tested first because front may not be
  // called on an empty view.
  const auto isHidden = [this](const PLString* nameKey) {
    const auto name = CopyName(nameKey);
    return !name || name->view().empty() || name->view().front() == u'.';
  };
  return fSplice.IsInvisibleSplice() || isHidden(kQLFontFullNameKey) || isHidden(kQLFontFamilyNameKey);
}

// --- Characters and metrics

TPLRef<PLCharacterSet> TSplicedFont::CopyRepertoireRange() const {
  return PLShare(fRepertoire.get([this] {
    const auto all = PLMake<PLMutableCharacterSet>();
    for (PLIndex i = 0; i < fCascadeList->count(); ++i) {
      auto characters = ComponentAt(i)->CopyRepertoireRange();
      if (!characters) characters = ComponentAt(i)->CopyCharacterSet();
      if (characters) all->add(*characters);
    }
    return PLCharacterSetImmutableCopy(all);
  }));
}

// The components of an optical font stand for sizes, so the primary one answers for the
// characters. CharactersCovered makes the same choice and has to stay in step.
TPLRef<PLCharacterSet> TSplicedFont::CreateCharacterSet() const {
  return IsOpticalFont() ? fPrimary.CopyCharacterSet() : CopyRepertoireRange();
}

long TSplicedFont::CharactersCovered(const char16_t* characters, long count, bool* firstCovered) const {
  return IsOpticalFont() ? fPrimary.CharactersCovered(characters, count, firstCovered)
                         : TBaseFont::CharactersCovered(characters, count, firstCovered);
}

StrikeMetrics TSplicedFont::CalculateFontMetrics(bool vertical, double size) const {
  // The base metrics are taken at size 0; the real size comes in with the component's adjustment
  // below.
  StrikeMetrics metrics = TBaseFont::CalculateFontMetrics(vertical, 0);
  if (const TComponentFont* component = TComponentFont::Of(&fPrimary))
    component->AdjustLineMetrics(vertical, metrics, size);
  return metrics;
}
