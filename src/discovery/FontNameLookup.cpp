// Fonts by name, and the names of all fonts.
#include <quillet/QLFontManager.h>

#include "core/Containers.h"
#include "core/locale/Languages.h"
#include "discovery/DescriptorFilter.h"
#include "discovery/MatchingRequest.h"
#include "discovery/RequestCaching.h"
#include "discovery/SystemFonts.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLText.h"

// --- By name

namespace {

const PLString* TailguardName() { return PLSTR("Tailguard"); }

// Answers depend on the look-up too. No matching option has these bits.
uint32_t CacheOptions(uint32_t options, uint32_t lookup, const SystemFontWishes& wishes) {
  // The look-up flags start at bit 26, so a flag of 1 becomes 0x04000000, and flags above 0x3F
  // would be shifted out. The wished language is not part of the key. It adds the uncached bit
  // instead, so that an answer for one language is not taken for another's.
  return options | lookup << 26 | (wishes.language ? uint32_t(kQLMatchUncached) : 0u);
}

}  // namespace

// Goes from the cache through spliced fonts and the registry to names of instances, and the first
// hit ends the search. Only what comes out of the last two steps is stored.
TPLRef<QLFontDescriptor> TDescriptorSource::CopyFontDescriptorPerPostScriptName(
    const PLString* name, uint32_t options, uint32_t lookup, const SystemFontWishes& wishes) const {
  TPLRef<PLString> known = PLShare(name);
  // The replacement comes before the cache, so a hidden name and its substitute share one entry.
  // Requests for the interface font keep the hidden name.
  if (!(lookup & kNameLookupKeepHiddenNames) && !(options & kMatchSystemUIRequest)) {
    known = SubstituteFontNameForInvisibleFontName(name);
  }
  if (!known) return nullptr;
  const TCachedRequest cached(known, CacheOptions(options, lookup, wishes));
  if (TPLRef<QLFontDescriptor> answer; cached.CopyDescriptor(answer)) return answer;

  // Only another spelling such as "tailguard" ends here; the exact name goes on through the usual
  // steps.
  if (!PLEqual(known, TailguardName()) &&
      PLStringCompare(known, TailguardName(), kPLCompareCaseInsensitive) == 0) {
    return CopyTailguard();
  }
  if (!(options & kQLMatchNoSplicedFonts)) {
    if (auto found = CopySplicedDescriptorForName(known, wishes)) {
      return CopyFontDescriptorWithOptions(std::move(found), options, nullptr);
    }
  }
  TPLRef<QLFontDescriptor> found;
  if (const auto url = CopyXTypeFontWithName(known, options, lookup)) {
    found = CopyDescriptorForFontURL(url, PLString::MakeUTF8(url->path()));
  }
  // This calls back into this method with the part before the first underscore. That part has no
  // underscore of its own, so the second round goes no deeper.
  if (!found) found = CopyFontDescriptorFromVariationPostScriptName(known, options, lookup);
  // Options go on before the answer is stored, since a hit in the cache is returned as it is.
  found = CopyFontDescriptorWithOptions(std::move(found), options, nullptr);
  cached.Add(found);
  return found;
}

// Asks twice: first strictly by PostScript name with system fonts preferred, then, when that finds
// nothing, without the caller's look-up flags and without kQLMatchSystemFirst.
TPLRef<QLFontDescriptor> TDescriptorSource::CopySystemFontDescriptorByName(const PLString* name,
                                                                           UIFontFlag ui,
                                                                           uint32_t lookup) const {
  constexpr uint32_t kSystemLookup = kNameLookupPostScriptNameOnly | kNameLookupPreferSystemFonts;
  const uint32_t options = kQLMatchNoActivation | kQLMatchNames |
                           (ui == UIFontFlag::UserInterface ? uint32_t(kQLMatchSystemUI) : 0u);
  auto found =
      CopyFontDescriptorPerPostScriptName(name, options | kQLMatchSystemFirst, lookup | kSystemLookup);
  return found ? found : CopyFontDescriptorPerPostScriptName(name, options);
}

// Changes the answer only for requests with an interface bit. Otherwise, and for null or a
// descriptor without base font, the argument comes back as it is.
TPLRef<QLFontDescriptor> TDescriptorSource::CopyFontDescriptorWithOptions(TPLRef<QLFontDescriptor> descriptor,
                                                                          uint32_t options,
                                                                          const PLNumber* size) const {
  const TBaseFont* font =
      descriptor && options & kMatchSystemUIRequest ? descriptor->object.GetBaseFont() : nullptr;
  if (!font) return descriptor;
  if (size) {
    const TPLMutableDictionary attributes(descriptor->object.CopyAttributes());
    attributes->set(kQLFontSizeAttribute, size);
    return TPLBase_NEW<QLFontDescriptor>(descriptor->object, font, attributes.get());
  }
  const uint32_t kept = options & kMatchKept;
  // A new descriptor is made only when a kept bit is missing. With kept 6 and options 2, 6 & ~2 is
  // 4, so one is made; with options 7 the result is 0 and the old one is returned.
  return kept & ~descriptor->object.Options() ? TPLBase_NEW<QLFontDescriptor>(font, kept) : descriptor;
}

std::pair<const PLString*, const PLString*> TDescriptorSource::GetPostScriptNameAndAttribute(
    const PLDictionary* request) {
  if (const auto* name = request->value<PLString>(kQLFontPostScriptNameAttribute)) {
    return {name, kQLFontPostScriptNameAttribute};
  }
  // The key comes back even when there is no name under it, so callers have to test the first
  // member.
  return {request->value<PLString>(kQLFontNameAttribute), kQLFontNameAttribute};
}

// --- Hidden names

bool TDescriptorSource::ShouldSubstituteInvisibleFontName(const PLString* name) {
  // The descriptor of the font for menu keys says no more than its name, and may be stored.
  return name && name->view().starts_with(u'.') && name->view() != u".Keyboard" &&
         !name->view().starts_with(kSystemUISynthetic->view());
}

TPLRef<PLString> TDescriptorSource::SubstituteFontNameForInvisibleFontName(const PLString* name) {
  if (!ShouldSubstituteInvisibleFontName(name)) return PLShare(name);
  QLFontLogSystemFontNameRequest(name);
  return CopyDefaultFontName(XTGenericFamily::Serif);
}

// --- The names of all fonts

TPLRef<PLArray> TDescriptorSource::CopyAvailableFamilyNames(const PLString* language) const {
  const auto names = language ? XTCopyFamilyNamesForLanguage(
                                    LanguageIdentifierByNormalizing(
                                        language, LanguageIdentifierNormalizationUsage::LocalizedNames),
                                    kXTScopeAll, kXTNoHiddenFonts)
                              : XTCopyAvailableFamilyNames(kXTScopeAll, kXTNoHiddenFonts);
  // The registry was asked to leave out hidden fonts, so the interface family is added separately
  // when it is to be seen.
  const PLString* ofInterface = QLFontManagerSystemVisibleFontsEnabled()
                                    ? GetUIFontFamilyNameForDesign(kQLFontUIFontDesignDefault)
                                    : nullptr;
  if (!ofInterface) return names;
  const TPLMutableArray all(names);
  // Finds the first name that is not less: with "Alpha" and "Gamma", "Beta" lands at 1. The result
  // is in order only if the registry's list is sorted the way CompareFamilyNames compares.
  PLIndex place = 0;
  while (place < all->count() && CompareFamilyNames(all->at(place), ofInterface, nullptr) < 0) ++place;
  all->insert(place, ofInterface);
  return all;
}

TPLRef<PLArray> TDescriptorSource::CopyAvailablePostScriptNames() const {
  const auto names = XTCopyAvailableFontNames(kXTScopeAll, kXTNoHiddenFonts);
  if (!QLFontManagerSystemVisibleFontsEnabled()) return names;
  TPLMutableArray all(names);
  all.AppendArray(FontNamesForFamily(GetUIFontFamilyNameForDesign(kQLFontUIFontDesignDefault)));
  return all;
}

int TDescriptorSource::CompareFamilyNames(PLTypeRef a, PLTypeRef b, void*) {
  if (a == b) return 0;
  const auto *left = PLCast<PLString>(a), *right = PLCast<PLString>(b);
  // Anything that is not a string sorts before the strings, and two such objects count as equal.
  if (!left || !right) return left ? 1 : right ? -1 : 0;
  // Digits compare by value, so "Face 2" stands before "Face 10".
  return PLStringCompare(left, right,
                         kPLCompareCaseInsensitive | kPLCompareLocalized | kPLCompareNumerically);
}
