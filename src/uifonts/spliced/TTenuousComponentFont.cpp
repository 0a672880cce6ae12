/*
 * Implements a component font that answers from the splice and component dictionaries as far as it
 * can. What they don't tell goes through Substantiate, which looks for the file once and remembers
 * the result. Constructors settle the variation: either it follows from an optical size, or the
 * caller gives it and fIsExplicitVariation marks it. The graphics font, the reported variation and
 * the descriptor attributes depend on that mark.
 */
#include "uifonts/spliced/TTenuousComponentFont.h"

#include <quillet/QLFont.h>
#include <quillet/QLFontManager.h>

#include "core/locale/TallScripts.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/TDRFontCache.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLUnicode.h"

TTenuousComponentFont::TTenuousComponentFont(const PLDictionary* component, const TSplicedFontDict& splice,
                                             uint32_t flags)
    : TComponentFont(component, splice.Get(), flags,
                     flags & kComponentHasVariations ? splice.Value<PLString>(kFOFontPathKey) : nullptr) {
  // Only components with variations take the splice's URL here; the others have their file looked
  // for when it is needed.
  if (HasVariations()) fFoundURL.Retain(splice.Value<PLURL>(kFOFontURLKey));
  InitWithOpticalSize(PLDoubleOf(component->value(kFOOpticalSize)).value_or(0));
}

// A std::once_flag can't be copied, so the copy is built anew from the dictionaries, with the URL
// handed over to spare it a search. The variation isn't taken along; the constructors that
// delegate here set their own.
TTenuousComponentFont::TTenuousComponentFont(const TTenuousComponentFont& source)
    : TComponentFont(source.fComponent, source.fSplice.Get(), source.fFlags, source.fPath),
      fFoundURL(source.CopyFontURL()) {
  SetOpticalSizeRecords(source.fOwn, source.fPrevious);
}

TTenuousComponentFont::TTenuousComponentFont(const TTenuousComponentFont& source, double opticalSize)
    : TTenuousComponentFont(source) {
  InitWithOpticalSize(opticalSize);
}

TTenuousComponentFont::TTenuousComponentFont(const TTenuousComponentFont& source,
                                             const PLDictionary* variation)
    : TTenuousComponentFont(source) {
  fVariation.Retain(variation);
  fIsExplicitVariation = true;
}

// font must be a TTenuousComponentFont, for the cast doesn't check. A literal 0 as the second
// argument would fit both overloads equally and not compile; write 0.0 or nullptr.
TPLRef<TBaseFont> CreateTenuousComponentFont(const TBaseFont& font, const PLDictionary* variation) {
  return PLMake<TTenuousComponentFont>(static_cast<const TTenuousComponentFont&>(font), variation);
}

TPLRef<TBaseFont> CreateTenuousComponentFont(const TBaseFont& font, double opticalSize) {
  return PLMake<TTenuousComponentFont>(static_cast<const TTenuousComponentFont&>(font), opticalSize);
}

bool TTenuousComponentFont::Equal(const TBaseFont& font) const {
  // Comes before the cast, which relies on the other font being of this class.
  if (!TComponentFont::Equal(font)) return false;
  const auto& other = static_cast<const TTenuousComponentFont&>(font);
  return (!IsVaried() && !other.IsVaried()) || PLEqual(CopyVariation(), other.CopyVariation());
}

// --- The file

bool TTenuousComponentFont::Substantiate() const {
  // Threads that come in meanwhile wait. A failed search isn't repeated: fFoundURL stays null and
  // the answer stays false. A URL set by a constructor makes the search unnecessary.
  std::call_once(fSubstantiation, [this] {
    if (!fFoundURL) fFoundURL = FindURL();
  });
  return fFoundURL != nullptr;
}

TPLRef<PLURL> TTenuousComponentFont::FindURL() const {
  // A component that names its file is matched with that file. If this fails, there is no second
  // attempt by name alone.
  if (const auto* file = fComponent->value<PLURL>(kFOURLKey)) {
    const auto descriptor = CopyComponentFontDescriptor(fPostScriptName, file, kQLMatchSystemUI);
    if (const TBaseFont* font = BaseFontOf(descriptor)) return font->CopyFontURL();
    PLLog(PLLogLevel::Error, "TTenuousComponentFont: Unable to substantiate font with name: %@ and url: %@",
          fPostScriptName.get(), file);
    return nullptr;
  }
  auto url = XTCopyFontWithName(fPostScriptName, kXTScopeAll, kXTPreferSystemFonts | kXTPostScriptNameOnly);
  if (!url)
    PLLog(PLLogLevel::Error, "TTenuousComponentFont: Unable to substantiate font with name: %@",
          fPostScriptName.get());
  return url;
}

const DRFont* TTenuousComponentFont::GetVariationGraphicsFont() const {
  return fVariationGraphicsFont.get([this] {
    const auto plain = CopyNativeFont();
    // Has to come before fFoundURL is used below. Without a file the plain font stands in.
    if (!Substantiate()) return plain;
    // A variation given by the caller is applied directly; one that follows from an optical size
    // goes through TDRFontCache with the file's URL. If no font comes of it, the plain one is
    // returned.
    const auto varied = fIsExplicitVariation
                            ? CreateFontWithVariation(plain, fVariation)
                            : TDRFontCache::CopyFontWithOpticalSizeVariation(plain, fFoundURL, fVariation);
    return varied ? varied : plain;
  });
}

TPLRef<DRFont> TTenuousComponentFont::CopyGraphicsFont() const {
  return IsVaried() ? PLShare(GetVariationGraphicsFont()) : CopyNativeFont();
}

const DRFont* TTenuousComponentFont::GetGraphicsFont() const {
  return IsVaried() ? GetVariationGraphicsFont() : TBaseFont::GetGraphicsFont();
}

namespace {

// The interface's fonts have no colours and no converted tables.
bool IsNeverInComponents(uint32_t tag) {
  return tag == Tag("amor") || tag == Tag("sbix") || tag == Tag("CBLC") || tag == Tag("CBDT") ||
         tag == Tag("COLR") || tag == Tag("SVG ");
}

}  // namespace

bool TTenuousComponentFont::HasTable(uint32_t tag) const {
  if (tag == Tag("trak") || tag == Tag("STAT")) return HasVariations();
  // The cheap test comes first, as Substantiate may have to search for the file.
  return !IsNeverInComponents(tag) && Substantiate() && TBaseFont::HasTable(tag);
}

TPLRef<PLData> TTenuousComponentFont::CopyTable(uint32_t tag) const {
  // Leaves out STAT on the same condition as HasTable, so that the two agree.
  if (IsNeverInComponents(tag) || (tag == Tag("STAT") && !HasVariations())) return nullptr;
  return Substantiate() ? TBaseFont::CopyTable(tag) : nullptr;
}

// --- Variations and optical sizes

void TTenuousComponentFont::InitWithOpticalSize(double size) {
  const auto axis = CopyOpticalSizeAxis();
  // Without an optical size axis the size has no effect, and fVariation stays as it was.
  if (!axis) return;
  const double value = ClampValueToRangeOfAxis(size, axis);
  // On an axis from 17 to 28 with 17 as its default, a size of 12 is clamped to 17 and counts as
  // the default, while 20 doesn't and gets a variation of its own.
  fIsDefaultVariation = value == 0 || PLDoubleOf(axis->value(kQLFontVariationAxisDefaultValueKey)) == value;
  const auto standard = CopyDefaultVariation();
  fVariation = fIsDefaultVariation ? standard : CopyVariationWithValue(standard, &kOpticalSizeAxis, value);
}

// Leaves fVariation aside, so that it can be the starting point for it and the standard that
// kIDCodableVariation compares with.
TPLRef<PLDictionary> TTenuousComponentFont::CopyDefaultVariation() const {
  if (!HasVariations()) return nullptr;
  const auto* variation = fSplice.Value<PLDictionary>(kFOVariationsKey);
  return variation ? PLShare(variation) : TBaseFont::CopyVariation();
}

TPLRef<PLDictionary> TTenuousComponentFont::CopyVariation() const {
  if (!HasVariations()) return nullptr;
  // The caller's values are checked against the axes here, and the result is kept apart;
  // fVariation itself stays as given.
  if (fIsExplicitVariation)
    return PLShare(
        fValidVariation.get([this] { return CreateValidVariation(CopyVariationAxes(), fVariation); }));
  return fVariation ? fVariation : CopyDefaultVariation();
}

TPLRef<PLArray> TTenuousComponentFont::CopyVariationAxes() const {
  if (!HasVariations()) return nullptr;
  const auto* axes = fSplice.Value<PLArray>(kFOVariationAxesKey);
  return axes ? PLShare(axes) : TBaseFont::CopyVariationAxes();
}

TPLRef<PLDictionary> TTenuousComponentFont::CopyOpticalSizeAxis() const {
  return Has(kComponentHasOpticalSizeAxis) ? TBaseFont::CopyOpticalSizeAxis() : nullptr;
}

bool TTenuousComponentFont::GetOpticalPointSizes(double* lower, double* upper) const {
  // A component with a range of characters but no optical size gives false. An optical one reaches
  // from its own size to the next larger: 20 to 34 for the middle one of 34, 20 and 0. The largest
  // has an empty record before it and reports 0 as its upper end.
  if (!IsOpticalFont()) return !Has(kComponentHasRange) && TBaseFont::GetOpticalPointSizes(lower, upper);
  *lower = fOwn.opticalSize;
  *upper = fPrevious.opticalSize;
  return true;
}

// --- Attributes

TPLRef<const PLObject> TTenuousComponentFont::CopyAttribute(unsigned long attribute,
                                                            TPLRef<PLString>* language) const {
  const auto shared = [](PLTypeRef value) { return PLShare(PLObjectOf(value)); };
  if (const PLString* key = TSplicedFontDict::KeyOfAttribute(attribute)) return shared(fSplice.Value(key));
  switch (attribute) {
    case kIDTraits:
    case kIDVariation:
    case kIDCharacterSet:
      return TBaseFont::CopyAttribute(attribute, language);
    case kIDMatrix:
      return nullptr;
    case kIDTextStyle:
      return shared(GetTextStyle());
    case kIDSizeCategory:
      return shared(GetComponentAttribute(kFOSizeCategoryKey));
    case kIDTextStylePlatform:
      return shared(fSplice.Value(kFOPlatformKey));
    case kIDTextStyleTraits:
      return shared(fTextStyleTraits.get([this] { return CreateTextStyleTraits(); }));
    case kIDCodableVariation:
      // The default goes without saying, so a value is given only for a departure from it.
      if (!HasVariations() || fIsDefaultVariation) return nullptr;
      return CreateCodableVariationFromDefaultVariation(fVariation, CopyDefaultVariation());
    default:
      return Substantiate() ? TBaseFont::CopyAttribute(attribute, language) : nullptr;
  }
}

// Read from the component, while TSplicedFont takes its text style from the splice.
const PLString* TTenuousComponentFont::GetTextStyle() const {
  return fComponent->value<PLString>(kQLFontDescriptorTextStyleAttribute);
}

// What the request for the font said beside its text style.
TPLRef<PLDictionary> TTenuousComponentFont::CreateTextStyleTraits() const {
  auto traits = PLMake<PLMutableDictionary>();
  // The design is told for text style fonts and those of the interface, and then only if it isn't
  // the default.
  const PLString* design = IsTextStyleFont() || IsSystemUI() ? fSplice.GetDesign() : nullptr;
  if (design && !PLEqual(design, kQLFontUIFontDesignDefault)) traits->set(kQLFontUIFontDesignTrait, design);
  if (PLTypeRef weight = fSplice.Value(kFOWeightKey)) traits->set(kQLFontWeightTrait, weight);
  if (const double width = fSplice.Metric(kFOWidthKey).value_or(0); width != 0)
    traits->set(kQLFontWidthTrait, PLNumber::Make(width));
  const PLString* style = GetTextStyle();
  // A style with Italic in its name already says so, and the trait would say it twice.
  const bool isItalicStyle = style && style->view().find(u"Italic") != std::u16string_view::npos;
  if (!isItalicStyle && fSplice.Metric(kFOItalicAngleKey))
    traits->set(kQLFontSymbolicTrait, PLNumber::Make(uint32_t(kQLTraitItalic)));
  if (PLTypeRef grade = fSplice.Value(kFOGradeKey)) traits->set(kQLFontGradeTrait, grade);
  return traits->count() ? PLDictionaryImmutableCopy(traits) : nullptr;
}

void TTenuousComponentFont::AddDescriptorAttributes(TInlineVector<PLTypeRef, 30>& keys,
                                                    TInlineVector<TPLRef<const PLObject>, 30>& values) const {
  TComponentFont::AddDescriptorAttributes(keys, values);
  // A variation that follows from the optical size is left out. The caller's is told as it was
  // given, not as CopyVariation checked it.
  if (!fIsExplicitVariation || !fVariation) return;
  keys.push_back(kQLFontVariationAttribute);
  values.push_back(fVariation);
}

TPLRef<PLDictionary> TTenuousComponentFont::CopyTraitsInternal() const {
  const auto known = fAttributes.Copy(kQLFontTraitsAttribute);
  // known has to stay in scope here, as traits is only a borrowed pointer to what it holds.
  if (const auto* traits = PLCast<PLDictionary>(known)) return PLShare(traits);
  bool fromMetadata = false;
  auto traits = CreateTraitsValuesPerFontInfo(&fromMetadata);
  fAttributes.Set(kQLFontTraitsAttribute, traits);
  return traits;
}

// --- Names

const PLString* TTenuousComponentFont::FindFamilyName() const {
  const auto* components = IsOpticalFont() ? fSplice.Value<PLArray>(kFOComponentsKey) : nullptr;
  for (PLIndex i = 0; components && i < components->count(); ++i) {
    const auto* component = components->at<PLDictionary>(i);
    if (!component || !PLEqual(component->value(kFOFontNameKey), fPostScriptName)) continue;
    // An entry with the right name but no family doesn't end the search; the splice's family is
    // the last resort.
    if (const auto* family = component->value<PLString>(kFOFontFamilyNameKey)) return family;
  }
  return fSplice.Value<PLString>(kFOFontFamilyNameKey);
}

TPLRef<PLString> TTenuousComponentFont::CopyName(const PLString* nameKey) const {
  const auto is = [&](const PLString* key) { return PLEqual(nameKey, key); };
  // A lambda, so that the file is looked for only once the dictionaries have no answer.
  const auto ofFile = [&] { return Substantiate() ? TBaseFont::CopyName(nameKey) : nullptr; };
  const auto orOfSplice = [&](const PLString* name, const PLString* key) {
    const auto found = name ? PLShare(name) : fSplice.CopyName(key);
    return found ? found : ofFile();
  };
  const bool isNamedBySplice = Has(kComponentIsNamedBySplice);
  // While system fonts are visible, an interface font that the splice names goes by the splice's
  // PostScript, full and marketing names. Otherwise it keeps its own PostScript name and takes the
  // other two from the file.
  const bool isShown = isNamedBySplice && IsSystemUI() && QLFontManagerSystemVisibleFontsEnabled();

  if (is(kQLFontPostScriptNameKey)) return isShown ? fSplice.CopyName(nameKey) : fPostScriptName;
  if (is(kQLFontSyntheticNameKey))
    return orOfSplice(IsTextStyleFont() ? GetSyntheticName() : nullptr, nameKey);
  if (is(kQLFontSyntheticFamilyNameKey) || (isNamedBySplice && is(kQLFontFamilyNameKey)))
    return orOfSplice(FindFamilyName(), kQLFontFamilyNameKey);
  if (!isNamedBySplice || (!isShown && (is(kQLFontFullNameKey) || is(kQLFontMarketingNameKey))))
    return ofFile();
  return orOfSplice(nullptr, nameKey);
}

// --- Characters

const PLCharacterSet* TTenuousComponentFont::GetRepertoireRange() const {
  // Null means no limit, also when the flag is set but the value is no character set.
  return Has(kComponentHasRange) ? fComponent->value<PLCharacterSet>(kFOUnicodeRangeKey) : nullptr;
}

TPLRef<PLCharacterSet> TTenuousComponentFont::CreateCharacterSet() const {
  return Substantiate() ? TComponentFont::CreateCharacterSet() : nullptr;
}

long TTenuousComponentFont::CharactersCovered(const char16_t* characters, long count,
                                              bool* firstCovered) const {
  const PLCharacterSet* range = GetRepertoireRange();
  const bool mayCover = !range || CharacterSetCoversCharacters(range, characters, count);
  // A count of 0 instead of an early return leaves it to the base class to deal with firstCovered.
  return TComponentFont::CharactersCovered(characters, mayCover ? count : 0, firstCovered);
}

PLRange TTenuousComponentFont::CharacterRangeCovered(const char16_t* characters, long count) const {
  const PLCharacterSet* range = GetRepertoireRange();
  const bool mayCover = !range || CharacterSetCoversCharacters(range, characters, count);
  return mayCover ? TComponentFont::CharacterRangeCovered(characters, count) : PLRange();
}

// The members of a family of the interface may be stood for by different installed fonts, which don't have
// the same characters. So only those in one file share what is known of them.
TPLRef<const PLObject> TTenuousComponentFont::CopyLanguagePropertiesCacheKey() const {
  PLTypeRef key = fSplice.Value(kFOLanguagePropertiesCacheKey);
  if (!key) key = GetComponentAttribute(kFOLanguagePropertiesCacheKey);
  // The file is asked for only when there is a key to pair it with. Lacking either, the font's URL
  // is the key.
  const auto file = key ? CopyFileURL() : nullptr;
  if (!file) return CopyFontURL();
  return PLArray::Make({key, file});
}

// --- Metrics

bool TTenuousComponentFont::GetUnscaledAdvances(const uint16_t* glyphs, double* advances,
                                                AdvanceStride stride, long count) const {
  const auto* name = Has(kComponentOverridesAdvances)
                         ? fComponent->value<PLString>(kFOGlyphHAdvancesPerAltFontKey)
                         : nullptr;
  const auto other = name ? CopyComponentFontDescriptor(name, nullptr, kQLMatchSystemUI) : nullptr;
  // The glyph numbers are passed on unchanged, so the other font must have its glyphs in the same
  // order. If it can't be found, the component's own advances are used.
  if (const TBaseFont* font = BaseFontOf(other))
    return font->GetUnscaledAdvances(glyphs, advances, stride, count);
  return TComponentFont::GetUnscaledAdvances(glyphs, advances, stride, count);
}

double TTenuousComponentFont::GetCapHeight(const DRAffineTransform& matrix) const {
  // A recorded cap height of 0 means none was given. One that comes to 700 in the file's units
  // gives 14 with d 0.02 and ty 0.
  if (!Has(kComponentHasCapHeight) || fOwn.capHeight == 0) return TBaseFont::GetCapHeight(matrix);
  return matrix.d * InUnitsOfFile(fOwn.capHeight) + matrix.ty;
}

bool TTenuousComponentFont::HasExuberatedLineHeight() const {
  // The locale counts only when the splice gives a line height ratio; without one the answer is
  // the base class's.
  return (Has(kSpliceHasLineHeightRatio) && CurrentLocaleIsExuberated()) ||
         TComponentFont::HasExuberatedLineHeight();
}
