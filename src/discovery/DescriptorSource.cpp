// The fonts that meet a request, and lists of all fonts. The sources are asked in turn: UI fonts,
// downloadable fonts, the registry, and the user's composite fonts.
#include <quillet/QLFontManager.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "core/Collections.h"
#include "core/Containers.h"
#include "core/TInlineVector.h"
#include "discovery/DescriptorFilter.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "discovery/RequestCaching.h"
#include "discovery/SystemFonts.h"
#include "faces/FontTraits.h"
#include "faces/FontURLs.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"

namespace {

bool IsEmpty(const PLArray* array) { return !array || !array->count(); }

// What of a request says how its font is to be used. A size of 0 says nothing.
TPLRef<PLDictionary> AttributesToCarry(const PLDictionary& request) {
  auto carried = PLMake<PLMutableDictionary>();
  for (const auto& [key, value, hash] : request.entries()) {
    // A size that is missing a number counts as 0 and is dropped. From a request for a family at
    // 12, only the size of 12 is carried, since the family is what selects the font.
    const bool saysNothing = PLEqual(key, kQLFontSizeAttribute) && !PLDoubleOf(value).value_or(0);
    if (!GetMatchableAttributes()->contains(key) && !saysNothing) carried->set(key, value);
  }
  return carried;
}

TPLRef<PLArray> CarryAttributes(TPLRef<PLArray> descriptors, const PLDictionary& request, uint32_t options) {
  if (!descriptors || !(options & kQLMatchCarryAttributes)) return descriptors;
  const auto carried = AttributesToCarry(request);
  if (!carried->count()) return descriptors;
  // Each descriptor is made anew with the extra attributes. The ones passed in may belong to a
  // cache and must not take on what a single request says.
  return CreateCopyOfArrayByApplyingFunction(descriptors, [&](PLTypeRef descriptor) {
    return TPLBase_NEW<QLFontDescriptor>(PLCast<QLFontDescriptor>(descriptor)->object, carried.get());
  });
}

// Where a request is looked up.
struct Search {
  // The search holds references, so it must not outlive the call whose request and source it uses.
  const TDescriptorSource& source;
  const PLDictionary& reduced;  // what of the request selects fonts
  const PLComparison compare;
  const uint32_t options;

  TPLRef<PLArray> inRegistry() const;
  TPLRef<PLArray> byName() const;
};

TPLRef<PLArray> Search::inRegistry() const {
  uint32_t registryOptions;
  const auto properties = CopyXTypeRequestProperties(&reduced, options, registryOptions);
  // Nothing here is a question for the registry. Null makes the caller try the name instead.
  if (!properties->count()) return nullptr;
  if (PLIntegerOfText(properties->value(kQLFontEnabledAttribute)).value_or(0)) registryOptions = 0;
  // Must come before the query, which relies on the callback for properties that only an opened
  // font can tell.
  TeachRegistryToMatchFonts();
  const auto urls = XTCopyFontsWithProperties(properties, kXTScopeAll, registryOptions);
  if (IsEmpty(urls)) return nullptr;
  auto found = PLMake<PLMutableArray>();
  for (PLTypeRef url : *urls) {
    auto descriptor = source.CopyDescriptorForFontURL(PLCast<PLURL>(url));
    // The assignment is inside the condition: a null from CopyFontDescriptorWithOptions keeps the
    // font out of the result.
    if ((descriptor = source.CopyFontDescriptorWithOptions(std::move(descriptor), options, nullptr)))
      found->append(descriptor.get());
  }
  // These fonts join only if the registry found some itself, since an empty answer has returned
  // above.
  if (IsOnlySearchableAttributeInRequest(&reduced, kQLFontDesignLanguagesAttribute)) {
    source.AddSystemVisibleFontDescriptors(*found, compare);
  }
  return found;
}

// The name may be one that the registry does not know as such.
TPLRef<PLArray> Search::byName() const {
  // The lookup by name checks no other attribute, so it is used only when the name is all that the
  // request selects by. It also stays unused when downloads are ruled out.
  if (options & kQLMatchNoDownloads || reduced.count() != 1) return nullptr;
  const PLString* name = TDescriptorSource::GetPostScriptNameAndAttribute(&reduced).first;
  const auto found = name ? source.CopyFontDescriptorPerPostScriptName(name, options) : nullptr;
  return found ? PLArray::Make({found.get()}) : nullptr;
}

}  // namespace

// --- Requests

TPLRef<PLArray> TDescriptorSource::CopyDescriptorsForRequest(const PLDictionary* request,
                                                             const PLSet* mandatory, PLComparison compare,
                                                             uint32_t options) const {
  // No request gets null, whereas one that selects nothing gets the default font further down.
  if (!request) return nullptr;
  if (request->contains(kQLFontWildcardNameMatchAttribute)) {
    return CopyDescriptorsForWildcards(*request, mandatory, compare, options);
  }
  const auto reduced = CopyMandatoryMatchableRequest(request, mandatory);
  // What can be downloaded selects no font, so the caches can't tell such a request from others.
  const bool isDownloadable = PLIntegerOfText(request->value(kQLFontDownloadableAttribute)).value_or(0) != 0;
  const TCachedRequest cached(reduced, isDownloadable ? options | kQLMatchUncached : options, compare);
  // The return value says whether the cache answered, the array what it answered. A null array can
  // thus be an answer, and CarryAttributes lets it through.
  if (TPLRef<PLArray> known; cached.CopyDescriptors(known)) {
    return CarryAttributes(std::move(known), *request, options);
  }

  const Search search{*this, *reduced, compare, options};
  TPLRef<PLArray> found;
  // Nothing selects a font, so the answer is the default font for documents alone and not all
  // fonts.
  if (!reduced->count() && !isDownloadable) {
    if (const auto descriptor = CreateDefaultDescriptor(UIFontFlag::Document)) {
      found = PLArray::Make({descriptor.get()});
    }
  } else {
    if (!(options & kQLMatchNoSplicedFonts)) {
      const auto ofInterface = CopySplicedDescriptorsForRequest(request, options, {});
      // An answer from the interface fonts ends the search here. It is neither added to the cache
      // nor freed of duplicates, and no attributes are carried over to it.
      if (auto sorted = CopySortedDescriptorsForRequest(ofInterface, request, compare)) return sorted;
    }
    if (isDownloadable && !(options & kQLMatchNoDownloads)) {
      // Returns before Add is reached, so what can be downloaded is asked for anew each time. With
      // kQLMatchNoDownloads such a request goes to the registry like any other.
      return CarryAttributes(CopyDownloadableDescriptorsForRequest(reduced, options), *request, options);
    }
    found = search.inRegistry();
    if (IsEmpty(found)) found = search.byName();
  }

  if (found && !isDownloadable) {
    // Filtering sorts as well, so the two cases exclude each other. Fonts asked for by family are
    // sorted by the order within a family, which spares comparing the same family name again and
    // again.
    if (options & kQLMatchNoDuplicates) {
      found = CreateDescriptorArrayFilteringDuplicates(found, compare);
    } else if (request->contains(kQLFontFamilyNameAttribute)) {
      found = CreateSortedArray(found, WithinFamily(compare));
    }
  }
  // Stored before the attributes are carried over, so the cache holds plain descriptors. Requests
  // that differ only in carried attributes can then share one entry.
  cached.Add(found);
  return CarryAttributes(std::move(found), *request, options);
}

// Patterns for names select among the fonts that the rest of the request selects.
TPLRef<PLArray> TDescriptorSource::CopyDescriptorsForWildcards(const PLDictionary& request,
                                                               const PLSet* mandatory, PLComparison compare,
                                                               uint32_t options) const {
  const TPLMutableDictionary rest(&request);
  // Without this removal the call below would come straight back to this method and never end.
  rest->remove(kQLFontWildcardNameMatchAttribute);
  const auto wildcards = PLDictionary::Make(
      {{kQLFontWildcardNameMatchAttribute, request.value(kQLFontWildcardNameMatchAttribute)}});
  const auto among = [&](const PLArray* candidates) {
    return CopyDescriptorsForRequestFromArray(candidates, wildcards, compare, options);
  };
  // If the rest selects nothing, CopyDescriptorsForRequest would answer with the default font
  // alone, and the patterns would see a single candidate. In that case they are tried on all
  // fonts.
  if (CopyMandatoryMatchableRequest(rest, mandatory)->count()) {
    return among(CopyDescriptorsForRequest(rest, mandatory, compare, options));
  }
  // On the path above the attributes were carried over by CopyDescriptorsForRequest. The list of
  // all fonts knows nothing of the request, so it has to be done here.
  return CarryAttributes(among(CopyAllDescriptorsInternal(options, nullptr)), *rest, options);
}

TPLRef<QLFontDescriptor> TDescriptorSource::CopyDescriptorForRequest(const PLDictionary* request,
                                                                     const PLSet* keys,
                                                                     uint32_t options) const {
  if (!keys) keys = GetMatchableNameAttributes();
  const auto found = CopyDescriptorsForRequest(request, keys, nullptr, options);
  if (IsEmpty(found)) return nullptr;
  // A single find is returned without a look at its traits or the remaining attributes, as there
  // is nothing to choose from.
  if (found->count() == 1) return PLShare(found->at<QLFontDescriptor>(0));

  // Traits are approached, the other attributes are met where a font does.
  const TPLMutableDictionary rest(request);
  // The keys were met by the search, so asking for them again would be wasted. Traits are taken
  // out as well, because as a condition they would reject a font that is merely near.
  for (const auto& entry : keys->entries()) rest->remove(entry.key);
  rest->remove(kQLFontTraitsAttribute);
  const auto* traits = request->value<PLDictionary>(kQLFontTraitsAttribute);
  auto best =
      CopyDescriptorForRequestFromArray(found, rest, traits, options | kQLMatchNoActivation | kQLMatchNames);
  // If no font meets the remaining attributes, they are given up, and the nearest by traits among
  // all that were found is taken.
  return best ? best : CreateVariantWithTraitsMatchingDescriptors(found, traits);
}

TPLRef<QLFontDescriptor> TDescriptorSource::CreateVariantWithTraitsMatchingDescriptors(
    const PLArray* descriptors, const PLDictionary* traits) const {
  StyleValues style = StyleValuesOfTraits(traits);
  // Symbolic bits are turned into numbers, so that one distance covers both ways of asking. Bold
  // and condensed together give a weight of 0.4, a width of -0.2 and a slant of 0. Expanded wins
  // if condensed is set too.
  if (const uint32_t symbolic = GetSymbolicTraitsFromTraits(traits)) {
    style.fillFrom({.weight = symbolic & kQLTraitBold ? 0.4f : 0,
                    .width = symbolic & kQLTraitExpanded    ? 0.2
                             : symbolic & kQLTraitCondensed ? -0.2
                                                            : 0,
                    .slant = symbolic & kQLTraitItalic ? 0.06944444 : 0});
  }
  return CreateVariantWithTraitsMatchingDescriptors(descriptors, style.traits());
}

TPLRef<QLFontDescriptor> TDescriptorSource::CreateVariantWithTraitsMatchingDescriptors(
    const PLArray* descriptors, const TTraitsValues& values) {
  if (!descriptors || descriptors->count() == 0) return nullptr;
  const auto* nearest = descriptors->at<QLFontDescriptor>(0);
  if (descriptors->count() == 1) return PLShare(nearest);
  // The first font is the answer if no measured distance turns out smaller than infinity, so it
  // has to have a font. Later elements without one are merely skipped.
  if (!nearest || !nearest->object.GetBaseFont()) return nullptr;

  // Some files give a condensed or light face the numbers of the regular one. So those come first whose
  // style's name fits, for which no file is opened; mostly the very first is it.
  struct Candidate {
    const QLFontDescriptor* descriptor;
    double distanceByName;
  };
  std::vector<Candidate> candidates;
  for (PLTypeRef element : *descriptors) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = descriptor ? descriptor->object.GetBaseFont() : nullptr;
    if (!font) continue;
    const auto style = StyleValuesOfName(font->CopyName(kQLFontStyleNameKey));
    candidates.push_back({descriptor, DistanceBetween(style.traits(), values)});
  }
  // A stable sort keeps the order of the list among styles whose names are equally near.
  std::ranges::stable_sort(candidates, {}, &Candidate::distanceByName);

  double shortest = std::numeric_limits<double>::infinity();
  for (const Candidate& candidate : candidates) {
    const double distance = candidate.descriptor->object.GetBaseFont()->TraitsDistance(values);
    // On a tie the earlier candidate stays, so the nearer name wins. Written this way, a distance
    // that is NaN never replaces the best so far.
    if (!(distance < shortest)) continue;
    nearest = candidate.descriptor;
    shortest = distance;
    // Nothing is nearer than 0, so the remaining fonts are not measured. For distances of 0.3, 0
    // and 0.1 the third is never asked for.
    if (distance == 0) break;
  }
  return PLShare(nearest);
}

TPLRef<PLArray> TDescriptorSource::CopyMatchingDescriptorsForFamily(const PLString* family, uint32_t options,
                                                                    PLComparison compare) const {
  if (!family) return nullptr;
  return CopyDescriptorsForRequest(PLDictionary::Make({{kQLFontFamilyNameAttribute, family}}), nullptr,
                                   compare, options);
}

// --- All fonts

void TDescriptorSource::PreloadFamilyNames(const PLArray* descriptors) {
  // Asks the registry for all family names in one query and stores them with the fonts, so that a
  // sort afterwards need not fetch them one by one.
  if (!descriptors) return;
  // Runs in step with the array of URLs: a font at place i belongs to the URL at place i. That is
  // why a font without a URL is left out of both. The pointers are borrowed from the descriptors
  // and hold only for this call.
  TInlineVector<const TBaseFont*, 128> fonts;
  auto urls = PLMake<PLMutableArray>();
  for (PLTypeRef element : *descriptors) {
    const auto* descriptor = PLCast<QLFontDescriptor>(element);
    const TBaseFont* font = descriptor ? descriptor->object.GetBaseFont() : nullptr;
    const auto url = font ? font->CopyFontURL() : nullptr;
    if (!url) continue;
    fonts.push_back(font);
    urls->append(url);
  }
  const auto names = XTCopyPropertyForFonts(urls, kXTFontPropertyFamilyName, kXTScopeAll);
  for (size_t i = 0; names && i < fonts.size(); ++i) {
    // A font for which the registry has no name keeps what it had.
    if (const auto* name = names->value<PLString>(urls->at(PLIndex(i))))
      fonts[i]->Attributes().SetName(kQLFontFamilyNameKey, name);
  }
}

TPLRef<PLArray> TDescriptorSource::CopyAllDescriptorsInternal(uint32_t options, PLComparison compare) const {
  auto all = PLMake<PLMutableArray>();
  const auto add = [&](const PLArray* urls) {
    for (PLIndex i = 0; urls && i < urls->count(); ++i) {
      const auto* url = urls->at<PLURL>(i);
      if (IsInMemoryFontURL(url)) continue;
      if (const auto descriptor = CopyDescriptorForFontURL(url)) all->append(descriptor.get());
    }
  };
  const uint32_t registryOptions = RegistryOptions(options);
  add(XTCopyAvailableFontURLs(kXTScopeAll, registryOptions));
  // The list of available fonts is complemented by a second query for those that are disabled.
  if (options & kQLMatchDisabledToo) {
    const auto disabled = PLDictionary::Make({{kQLFontEnabledAttribute, kPLBooleanFalse}});
    add(XTCopyFontsWithProperties(disabled, kXTScopeAll, registryOptions));
  }
  AddSystemVisibleFontDescriptors(*all, nullptr);
  if (!compare) return all;
  // Has to come before the sort, whose comparisons ask for family names many times over.
  PreloadFamilyNames(all);
  return CreateSortedArray(all, compare);
}

namespace {

// A list that holds until fonts change. It is made without the lock: that takes long, and other locks.
class KeptDescriptors {
 public:
  template <class Make>
  TPLRef<PLArray> get(const Make& make) {
    // Read before the list is made. If fonts change in the meantime, the list is stored under the
    // old number and the next call makes it again; read afterwards, it would pass an outdated list
    // off as current.
    const uint32_t generation = TGenerationSeed::Current();
    {
      const std::lock_guard lock(fLock);
      if (fDescriptors && fGeneration == generation) return fDescriptors;
    }
    // Two threads may get here together and both make a list. Each returns its own, and the one
    // stored last is kept.
    const TPLRef<PLArray> made = make();
    // Declared before the lock, so it is destroyed after it. The swap puts the replaced array
    // here, and its release, which may free many descriptors, happens when the lock is no longer
    // held.
    TPLRef<PLArray> old = made;
    const std::lock_guard lock(fLock);
    std::swap(fDescriptors, old);
    fGeneration = generation;
    return made;
  }

 private:
  std::mutex fLock;
  TPLRef<PLArray> fDescriptors;
  uint32_t fGeneration = 0;
};

}  // namespace

TPLRef<PLArray> TDescriptorSource::CopyAllDescriptorsSorted(uint32_t options) const {
  const auto make = [&] {
    return CopyAllDescriptorsInternal(options, CompareDescriptorsByTraitsAndPrecedence);
  };
  // Never deleted, so no destructor takes the lists away at exit from a thread that still uses
  // them.
  static KeptDescriptors* const lists = new KeptDescriptors[2];  // without hidden fonts, and with them
  // A list with disabled fonts is made anew on each call and does not touch the kept ones.
  return options & kQLMatchDisabledToo ? make() : lists[options & kQLMatchNames ? 1 : 0].get(make);
}

void TDescriptorSource::AddSystemVisibleFontDescriptors(PLMutableArray& descriptors,
                                                        PLComparison compare) const {
  if (!QLFontManagerSystemVisibleFontsEnabled()) return;
  const auto family = GetUIFontFamilyNameForDesign(kQLFontUIFontDesignDefault);
  // Asks by family alone. Search::inRegistry comes back to this method only for requests by design
  // language, so the two do not call each other without end.
  const auto fonts =
      CopyMatchingDescriptorsForFamily(family, 0, CompareDescriptorsByTraitsAndPrecedenceForSingleFamily);
  // Appended in one block at the end, sorted only within itself. A caller that needs one order
  // throughout has to sort the whole array afterwards, as CopyAllDescriptorsInternal does.
  descriptors.append(CreateSortedArray(fonts, WithinFamily(compare)));
}
