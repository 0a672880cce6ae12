/*
 * Tests fonts one by one against the attributes of a request and picks from an array of
 * descriptors those that pass. A Request is built once per search and then asked about each
 * candidate: isMetBy tells whether the font has what is wanted, setsBack whether the options hold
 * it back all the same. The search for many drops fonts that are set back, the search for one
 * keeps them in a second list to fall back on. The registry gets the same test as a callback and
 * asks it about one property at a time.
 */
#include "discovery/DescriptorFilter.h"

#include <quillet/QLFont.h>

#include "core/Strings.h"
#include "core/locale/Languages.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLText.h"

PL_STRING_CONSTANT(kQLFontWildcardNameKey, "QLFontWildcardNameMatchKeyName");
PL_STRING_CONSTANT(kQLFontWildcardStringKey, "QLFontWildcardNameMatchKeyString");
PL_STRING_CONSTANT(kQLFontWildcardTypeKey, "QLFontWildcardNameMatchKeyType");

// --- Comparisons of what is asked for with a font

namespace {

// A font without this name fails. Case does not count here, while the plain names in
// NamesAskedFor::fit are compared with PLEqual.
bool IsSameName(const PLString* asked, const PLString* name) {
  return name && (PLEqual(asked, name) || PLStringCompare(asked, name, kPLCompareCaseInsensitive) == 0);
}

struct NamesAskedFor {
  const PLString* family = nullptr;
  const PLString* full = nullptr;
  const PLString* style = nullptr;

  bool any() const { return family || full || style; }

  // Of the names asked for one must fit, or all.
  enum class Need { One, All };
  // Goes through the names twice, first as CopyName gives them, then localized. Each round has to
  // succeed by itself: with Need::All, a family that fits only by its plain name and a style that
  // fits only by its localized one give false.
  bool fit(const TBaseFont& font, Need need, bool plainOnly) const {
    return fit(need, [&](const PLString* key,
                         const PLString* asked) { return PLEqual(asked, font.CopyName(key)); }) ||
           (!plainOnly && fit(need, [&](const PLString* key, const PLString* asked) {
             const auto name = font.CopyLocalizedName(key, nullptr, nullptr);
             return name && StringCompare(asked, name) == 0;
           }));
  }

 private:
  // One loop serves both needs. With One it stops with true at the first name that fits, with All
  // it stops with false at the first that does not. Names not asked for are skipped, so when
  // nothing is asked One ends with false and All with true.
  bool fit(Need need, const auto& fits) const {
    const std::pair<const PLString*, const PLString*> names[] = {
        {kQLFontFamilyNameKey, family}, {kQLFontFullNameKey, full}, {kQLFontStyleNameKey, style}};
    for (const auto& [key, asked] : names) {
      if (asked && fits(key, asked) == (need == Need::One)) return need == Need::One;
    }
    return need == Need::All;
  }
};

// A wildcard without a key or a pattern, or of a type not listed below, fits no font rather than
// every font.
bool FitsWildcard(const TBaseFont& font, const PLDictionary* wildcard) {
  const auto* key = wildcard ? wildcard->value<PLString>(kQLFontWildcardNameKey) : nullptr;
  const auto* pattern = wildcard ? wildcard->value<PLString>(kQLFontWildcardStringKey) : nullptr;
  if (!key || !pattern) return false;
  // Only one name is tried. The plain name counts just when there is no localized one, so a
  // pattern that fits only the plain name can fail.
  auto name = font.CopyLocalizedName(key, nullptr, nullptr);
  if (!name) name = font.CopyName(key);
  if (!name || pattern->length() > name->length()) return false;

  uint32_t options = kPLCompareCaseInsensitive | kPLCompareDiacriticInsensitive;
  switch (QLFontWildcardType(PLIntegerOf(wildcard->value(kQLFontWildcardTypeKey)).value_or(-1))) {
    case QLFontWildcardType::Prefix:
      options |= kPLCompareAnchored;
      break;
    case QLFontWildcardType::Suffix:
      // Searching backwards moves the anchor to the end of the name: as a suffix "Bold" fits "Some
      // Bold" but not "Bold Some".
      options |= kPLCompareAnchored | kPLCompareBackwards;
      break;
    case QLFontWildcardType::Contains:
      break;
    default:
      return false;
  }
  return PLStringFind(name, pattern->view(), {0, name->length()}, options).location != kPLNotFound;
}

// The font must have all the characters. One that can't tell its character set fails, unlike a
// font that is silent about a trait.
bool HasCharacters(const TBaseFont& font, const PLCharacterSet& characters) {
  const auto covered = font.CopyCharacterSet();
  return covered && covered->containsAll(characters);
}

bool HasTraits(const TBaseFont& font, const PLDictionary& asked) {
  const auto traits = font.CopyTraitsInternal();
  for (const auto& [key, value, hash] : asked.entries()) {
    const PLTypeRef has = traits ? traits->value(key) : nullptr;
    if (PLEqual(key, kQLFontSymbolicTrait)) {
      // The font may have more bits than are asked for, but none fewer. Asked for 2, a font with 3
      // passes since 2 & ~3 is 0; asked for 6, it fails since 4 is left over. A font without
      // symbolic traits fails even when 0 is asked.
      const auto bits = uint32_t(PLIntegerOf(value).value_or(0));
      if (!has || (bits & ~uint32_t(PLIntegerOf(has).value_or(0)))) return false;
    } else if (!has) {
      continue;  // what a font does not tell doesn't speak against it
    } else if (PLEqual(key, kQLFontWeightTrait) || PLEqual(key, kQLFontWidthTrait) ||
               PLEqual(key, kQLFontSlantTrait)) {
      // Numbers count as the same within kSameTrait. The test is written as a negated "less than"
      // so that a NaN fails too.
      if (!(std::abs(PLDoubleOf(value).value_or(0) - PLDoubleOf(has).value_or(0)) < kSameTrait)) return false;
    } else if (!PLEqual(value, has)) {
      return false;
    }
  }
  return true;
}

// An array, or what stands for an array of one.
template <class One>
TPLRef<PLArray> ArrayOf(PLTypeRef value) {
  // The elements of a given array are not checked here, only a lone value is. Null for any other
  // type makes the condition count as absent.
  if (const auto* array = PLCast<PLArray>(value)) return PLShare(array);
  return PLCast<One>(value) ? PLArray::Make({value}) : nullptr;
}

// What a request asks of a font. Values of another type than expected count as absent.
class Request {
 public:
  Request(const PLDictionary& request, uint32_t options)
      : fOptions(options),
        fPostScriptName(request.value<PLString>(kQLFontPostScriptNameAttribute)),
        fName(request.value<PLString>(kQLFontNameAttribute)),
        fNames{request.value<PLString>(kQLFontFamilyNameAttribute),
               request.value<PLString>(kQLFontDisplayNameAttribute),
               request.value<PLString>(kQLFontStyleNameAttribute)},
        fWildcards(ArrayOf<PLDictionary>(request.value(kQLFontWildcardNameMatchAttribute))),
        fDesignLanguages(LanguagesIn(request, kQLFontDesignLanguagesAttribute)),
        fLanguages(LanguagesIn(request, kQLFontLanguagesAttribute)),
        fCharacters(request.value<PLCharacterSet>(kQLFontCharacterSetAttribute)),
        fTraits(request.value<PLDictionary>(kQLFontTraitsAttribute)),
        fURL(request.value<PLURL>(kQLFontURLAttribute)),
        fFormat(request.value<PLNumber>(kQLFontFormatAttribute)),
        fScope(request.value<PLNumber>(kQLFontRegistrationScopeAttribute)),
        fSearchDomain(request.value<PLNumber>(kQLFontSearchDomainAttribute)),
        fUserInstalled(request.value<PLBoolean>(kQLFontUserInstalledAttribute)),
        fSetsBackHidden(!(options & kQLMatchNames) && !fName && !fNames.family) {}

  // The cheap questions first.
  bool isMetBy(const TBaseFont& font) const {
    const bool plainOnly = fOptions & kQLMatchPlainNames;
    // An attribute that is absent lets each font pass. The text under kQLFontNameAttribute may be
    // the PostScript, family, full or style name, and one fit is enough, but family, display and
    // style names asked for separately must fit together. Format and scope have to be equal, while
    // a search domain needs just one shared bit: 6 accepts a font with 2 and refuses one with 1.
    return (!fPostScriptName || IsSameName(fPostScriptName, font.GetPostScriptName())) &&
           (!fName || IsSameName(fName, font.GetPostScriptName()) ||
            NamesAskedFor{fName, fName, fName}.fit(font, NamesAskedFor::Need::One, plainOnly)) &&
           (!fNames.any() || fNames.fit(font, NamesAskedFor::Need::All, plainOnly)) && fitsWildcards(font) &&
           (!fDesignLanguages || font.HasDesignLanguages(fDesignLanguages)) &&
           (!fLanguages || font.SupportsLanguages(fLanguages)) &&
           (!fCharacters || HasCharacters(font, *fCharacters)) && (!fTraits || HasTraits(font, *fTraits)) &&
           (!fURL || PLEqual(fURL, font.CopyFileURL())) &&
           (!fFormat || PLEqual(fFormat, PLNumber::Make(int32_t(font.GetFormat())))) &&
           (!fScope || PLEqual(fScope, PLNumber::Make(int32_t(font.GetScope())))) &&
           (!fSearchDomain || (int32_t(fSearchDomain->integer()) & font.GetSearchDomain())) &&
           (!fUserInstalled || fUserInstalled->value == font.IsUserInstalled());
  }

  bool setsBack(const TBaseFont& font) const {
    return (fOptions & kQLMatchSystemFirst && !font.IsKestrelFont()) ||
           (fSetsBackHidden && font.IsInvisible()) || (fOptions & kQLMatchNoTailguard && font.IsTailguard());
  }
  // kQLMatchNoTailguard is not among the reasons. When it is the only one in force, fonts set back
  // stay out and the search for one can end with null.
  bool takesSetBack() const { return fOptions & kQLMatchSystemFirst || fSetsBackHidden; }

 private:
  // Languages are brought to canonical form once for the request, not again for each font.
  static TPLRef<PLArray> LanguagesIn(const PLDictionary& request, const PLString* key) {
    const auto languages = ArrayOf<PLString>(request.value(key));
    return languages ? CreateCanonicalLanguages(languages) : nullptr;
  }

  bool fitsWildcards(const TBaseFont& font) const {
    // All wildcards must fit. Without any, the font passes.
    for (PLIndex i = 0; fWildcards && i < fWildcards->count(); ++i) {
      if (!FitsWildcard(font, fWildcards->at<PLDictionary>(i))) return false;
    }
    return true;
  }

  const uint32_t fOptions;
  // The raw pointers here and below are borrowed from the request's dictionary, which must outlive
  // this object.
  const PLString* const fPostScriptName;
  const PLString* const fName;
  const NamesAskedFor fNames;
  const TPLRef<PLArray> fWildcards, fDesignLanguages, fLanguages;
  const PLCharacterSet* const fCharacters;
  const PLDictionary* const fTraits;
  const PLURL* const fURL;
  const PLNumber *const fFormat, *const fScope, *const fSearchDomain;
  const PLBoolean* const fUserInstalled;
  // Must stay below fOptions, fName and fNames: members are initialized in the order of their
  // declaration, and this one is computed from those three.
  const bool fSetsBackHidden;
};

// InitBaseFont has to come first, as BaseFontIfKnown only hands out what is already there. Callers
// skip a null, be it from an element of another type or from a descriptor that leads to no font.
const TBaseFont* FontOf(const QLFontDescriptor* descriptor, uint32_t options) {
  if (!descriptor) return nullptr;
  descriptor->object.InitBaseFont(options);
  return descriptor->object.BaseFontIfKnown();
}

}  // namespace

// Asks only isMetBy, so a hidden font can meet a request. kQLMatchPlainNames is not passed, so
// localized names count as well.
bool MeetsRequest(const TBaseFont& font, const PLDictionary& request) {
  return Request(request, kQLMatchNames).isMetBy(font);
}

// --- Filters

TPLRef<PLArray> CopyDescriptorsForRequestFromArray(const PLArray* candidates, const PLDictionary* request,
                                                   PLComparison compare, uint32_t options) {
  if (!candidates || !candidates->count()) return nullptr;
  // An empty request keeps each candidate as it is: neither the options that set fonts back nor
  // kQLMatchNoDuplicates are applied on this path.
  if (!request || !request->count()) return CreateSortedArray(candidates, compare);
  const Request wanted(*request, options);
  auto found = PLMake<PLMutableArray>();
  for (PLTypeRef candidate : *candidates) {
    const TBaseFont* font = FontOf(PLCast<QLFontDescriptor>(candidate), options);
    if (font && wanted.isMetBy(*font) && !wanted.setsBack(*font)) found->append(candidate);
  }
  if (!found->count()) return nullptr;
  return options & kQLMatchNoDuplicates ? CreateDescriptorArrayFilteringDuplicates(found, compare)
                                        : CreateSortedArray(found, compare);
}

TPLRef<QLFontDescriptor> CopyDescriptorForRequestFromArray(const PLArray* candidates,
                                                           const PLDictionary* request,
                                                           const PLDictionary* traits, uint32_t options) {
  if (!candidates) return nullptr;
  // The request must not be null here, unlike in the function above. An empty one is met by every
  // font.
  const Request wanted(*request, options);
  auto found = PLMake<PLMutableArray>(), setBack = PLMake<PLMutableArray>();
  for (PLTypeRef candidate : *candidates) {
    const TBaseFont* font = FontOf(PLCast<QLFontDescriptor>(candidate), options);
    if (font && wanted.isMetBy(*font)) (wanted.setsBack(*font) ? setBack : found)->append(candidate);
  }
  // Fonts set back are used only when no other font met the request. With both lists empty the
  // call below returns null.
  if (!found->count() && wanted.takesSetBack()) found = std::move(setBack);
  return TDescriptorSource().CreateVariantWithTraitsMatchingDescriptors(found, traits);
}

TPLRef<PLArray> CopySortedDescriptorsForRequest(const PLArray* descriptors, const PLDictionary* request,
                                                PLComparison compare) {
  const auto* traits = request->value<PLDictionary>(kQLFontTraitsAttribute);
  const bool namesFont = request->contains(kQLFontFamilyNameAttribute) ||
                         TDescriptorSource::GetPostScriptNameAndAttribute(request).first;
  const bool isForInterface = request->contains(kQLFontDescriptorTextStyleAttribute) ||
                              (traits && traits->contains(kQLFontUIFontDesignTrait));
  // A request that names a font needs descriptors to go on. One for the interface goes on without
  // them, and CreateSortedArray then passes the null along. For the caller in
  // CopyDescriptorsForRequest null means that the search continues elsewhere.
  if (!(descriptors && descriptors->count() && namesFont) && !isForInterface) return nullptr;
  return CreateSortedArray(descriptors, WithinFamily(compare));
}

// --- The registry's questions

namespace {

bool FontHasProperty(const PLURL* url, const PLString* key, PLTypeRef value) {
  const auto descriptor = TDescriptorSource().CopyDescriptorForFontURL(url);
  const TBaseFont* font = BaseFontOf(descriptor);
  // The dictionary is a temporary that lives to the end of this statement, and so outlives the
  // Request that borrows from it.
  return font && MeetsRequest(*font, *PLDictionary::Make({{key, value}}));
}

}  // namespace

void TeachRegistryToMatchFonts() {
  // The initializer of a local static runs once, even when several threads arrive together. So
  // this may be called before each query, and later calls cost no more than a check.
  [[maybe_unused]] static const bool isTaught = [] {
    XTSetPropertyMatcher(FontHasProperty);
    return true;
  }();
}
