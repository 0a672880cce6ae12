/*
 * Turns a stored query into an array of font descriptors and keeps the last answer. A request
 * copies the collection's Fields under the lock, lets go of it, and has Fields::CopyMatches match,
 * exclude, filter and drop duplicates on that copy; the lock is then taken again to store the
 * answer. The setters replace fields under the same lock. Option dictionaries, flags and matching
 * options are translated through one table.
 */
#include "discovery/collections/TCollection.h"

#include <algorithm>

#include "core/Collections.h"
#include "core/Generations.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"

PL_STRING_CONSTANT(kQLFontCollectionRemoveDuplicatesOption, "KXQLFontCollectionRemoveDuplicatesOption");
PL_STRING_CONSTANT(kQLFontCollectionIncludeDisabledFontsOption,
                   "KXQLFontCollectionIncludeDisabledFontsOption");
PL_STRING_CONSTANT(kQLFontCollectionDisallowAutoActivationOption,
                   "KXQLFontCollectionDisallowAutoActivationOption");
PL_STRING_CONSTANT(kQLFontCollectionIncludeInvisibleFontsOption,
                   "KXQLFontCollectionIncludeInvisibleFontsOption");
PL_STRING_CONSTANT(kQLFontCollectionIncludeStubFontsOption, "KXQLFontCollectionIncludeStubFontsOption");
PL_STRING_CONSTANT(KXFontCollectionRemoveDuplicatesOption, "KXQLFontCollectionRemoveDuplicatesOption");
PL_STRING_CONSTANT(KXFontCollectionIncludeDisabledFontsOption,
                   "KXQLFontCollectionIncludeDisabledFontsOption");
PL_STRING_CONSTANT(KXFontCollectionDisallowAutoActivationOption,
                   "KXQLFontCollectionDisallowAutoActivationOption");

namespace {

// One row ties an option key to its flag and to what the flag adds to matching. Removing
// duplicates adds 0, because CopyMatches does that itself once the matches are there.
constexpr struct {
  uint32_t flag;
  uint32_t matchingOptions;
  const PLStringRef* key;
} kCollectionFlagsMapping[] = {
    {kCollectionRemovesDuplicates, 0, &kQLFontCollectionRemoveDuplicatesOption},
    {kCollectionIncludesDisabledFonts, kQLMatchDisabledToo, &kQLFontCollectionIncludeDisabledFontsOption},
    {kCollectionDisallowsAutoActivation, kQLMatchNoActivation,
     &kQLFontCollectionDisallowAutoActivationOption},
    {kCollectionIncludesInvisibleFonts, kQLMatchNames, &kQLFontCollectionIncludeInvisibleFontsOption},
    {kCollectionIncludesStubFonts, kQLMatchStubsToo, &kQLFontCollectionIncludeStubFontsOption},
};

uint32_t MakeFlags(const PLDictionary* options) {
  uint32_t flags = 0;
  for (const auto& row : kCollectionFlagsMapping) {
    // Null options give no flags, and a value that reads as 0 or as no integer leaves its flag
    // off.
    if (options && PLIntegerOfText(options->value(*row.key)).value_or(0)) flags |= row.flag;
  }
  return flags;
}

uint32_t MatchingOptionsOf(uint32_t flags) {
  // These three options hold for every collection; the flags can only add to them. Flags 0x12, for
  // instance, add kQLMatchDisabledToo and kQLMatchStubsToo.
  uint32_t options = kQLMatchNoActivation | kQLMatchUncached | kQLMatchCarryAttributes;
  for (const auto& row : kCollectionFlagsMapping) {
    if (flags & row.flag) options |= row.matchingOptions;
  }
  return options;
}

// Joins the matches of the descriptors in order, without looking for repeats: a font that two
// descriptors match is there twice. A null or empty list gives null, as does one that matches
// nothing.
TPLRef<PLArray> MatchesOfEach(const PLArray* descriptors, uint32_t flags) {
  auto matches = PLMake<PLMutableArray>();
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    const auto* descriptor = descriptors->at<QLFontDescriptor>(i);
    if (!descriptor) continue;
    const auto found = descriptor->object.CreateMatchingDescriptors(nullptr, MatchingOptionsOf(flags));
    matches->append(found.get());
  }
  return matches->count() ? matches : nullptr;
}

// True just for a lone descriptor without attributes, the form that CreateQueryForAllFonts makes.
// An empty query is not such a request and matches nothing.
bool AsksForAllFonts(const PLArray& query) {
  const auto* only = query.count() == 1 ? query.at<QLFontDescriptor>(0) : nullptr;
  if (!only) return false;
  const auto attributes = only->object.CopyAttributes();
  return !attributes || !attributes->count();
}

const PLDictionary* AttributesOfMatch(PLTypeRef match) {
  return PLCast<QLFontDescriptor>(match)->object.GetAttributes(true);
}

// A font is excluded when it has all the attributes of a font that an exclusion matches.
TPLRef<PLArray> WithoutExcluded(const PLArray& fonts, const PLArray& excluded) {
  auto kept = PLMake<PLMutableArray>();
  for (PLTypeRef font : fonts) {
    const PLDictionary* own = AttributesOfMatch(font);
    const auto isOwn = [&](const PLDictionary::Entry& entry) {
      return PLEqual(own->value(entry.key), entry.value);
    };
    bool isExcluded = false;
    // A font without attributes of its own is kept. An exclusion match {family A, bold} removes a
    // font {A, bold, condensed} but not {A, condensed}; one with no attributes removes every font
    // that has some.
    for (PLIndex i = 0; own && !isExcluded && i < excluded.count(); ++i) {
      const PLDictionary* other = AttributesOfMatch(excluded.at(i));
      isExcluded = !other || std::ranges::all_of(other->entries(), isOwn);
    }
    if (!isExcluded) kept->append(font);
  }
  return kept;
}

// Collecting in a set merges equal fonts and loses their order, so the result is sorted anew,
// whatever the collection's flags say about duplicates.
TPLRef<PLArray> FilteredBy(QLFontCollectionFilterCallback filter, const PLData* context,
                           const PLArray& fonts) {
  PLMutableSet kept;
  for (PLTypeRef font : fonts) {
    if (filter(PLCast<QLFontDescriptor>(font), context ? context->bytes().data() : nullptr)) kept.add(font);
  }
  return CreateSortedArrayWithSet(&kept, nullptr, nullptr);
}

// Null when the descriptor asks for another family.
TPLRef<QLFontDescriptor> NarrowedToFamily(const QLFontDescriptor* descriptor, const PLString* family) {
  if (!descriptor) return nullptr;
  const PLDictionary* stored = descriptor->object.GetAttributes(false);
  if (PLTypeRef own = stored ? stored->value(kQLFontFamilyNameAttribute) : nullptr) {
    return PLEqual(own, family) ? PLShare(descriptor) : nullptr;
  }
  // The descriptor names no family, so a copy of its attributes gets the wanted one; the
  // descriptor in the stored query stays as it is.
  const TPLMutableDictionary attributes(descriptor->object.CopyAttributes());
  attributes->set(kQLFontFamilyNameAttribute, family);
  return PLAdopt(QLFontDescriptorCreateWithAttributes(attributes));
}

}  // namespace

TCollection::TCollection(const PLArray* query, const PLDictionary* options, Mutability mutability)
    : fMutability(mutability), fFields{.flags = MakeFlags(options), .query = PLShare(query)} {}

// Starts from the source's fields, its exclusions, attributes and filter included. Options can
// switch flags on but not off: a source with 0x1 and options that give 0x8 make 0x9. The source's
// last answer is not taken over.
TCollection::TCollection(const TCollection& source, const PLArray* furtherQuery, const PLDictionary* options,
                         Mutability mutability)
    : fMutability(mutability), fFields(source.CopyFields()) {
  fFields.flags |= MakeFlags(options);
  PLMutableArray query(fFields.query);
  query.append(furtherQuery);
  fFields.query = PLArrayImmutableCopy(&query);
}

// The query for all fonts lets the filter judge every font that the flags admit. Mutability keeps
// its default, so such a collection is immutable.
TCollection::TCollection(QLFontCollectionFilterCallback filter, const PLData* context,
                         const PLDictionary* options)
    : fFields{.flags = MakeFlags(options),
              .query = CreateQueryForAllFonts(),
              .filter = filter,
              .filterContext = PLShare(context)} {}

TPLRef<PLArray> TCollection::CreateQueryForAllFonts() {
  return PLArray::Make({PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make({}))).get()});
}

// --- Fields

bool TCollection::Fields::operator==(const Fields& other) const {
  // Filters are equal when they are the same function, while their contexts are compared by
  // PLEqual.
  return flags == other.flags && filter == other.filter && PLEqual(query, other.query) &&
         PLEqual(exclusions, other.exclusions) && PLEqual(attributes, other.attributes) &&
         PLEqual(filterContext, other.filterContext);
}

// The copy holds its own references, so its lists outlive a setter that replaces them meanwhile.
// Take one copy for values that must belong together.
TCollection::Fields TCollection::CopyFields() const {
  const std::lock_guard lock(fCollectionLock);
  return fFields;
}

TPLRef<PLDictionary> TCollection::CopyAttributes() const {
  const auto attributes = CopyFields().attributes;
  return attributes ? PLDictionaryImmutableCopy(attributes) : PLDictionary::Make({});
}

TPLRef<PLDictionary> TCollection::CopyOptions() const {
  const uint32_t flags = CopyFields().flags;
  auto options = PLMake<PLMutableDictionary>();
  for (const auto& row : kCollectionFlagsMapping) {
    if (flags & row.flag) options->set(*row.key, kPLBooleanTrue);
  }
  return options;
}

// An empty list is stored as null, so an empty query and no query are the same. The last answer
// must go, because the check for reusing it looks at flags and generation but not at the lists.
void TCollection::SetDescriptors(TPLRef<PLArray> Fields::*list, const PLArray* descriptors) {
  const std::lock_guard lock(fCollectionLock);
  fFields.*list = descriptors && descriptors->count() ? PLShare(descriptors) : nullptr;
  fMatches = nullptr;
}

// Attributes play no part in matching, so the last answer stays.
void TCollection::SetAttributes(const PLDictionary* attributes) {
  const std::lock_guard lock(fCollectionLock);
  fFields.attributes = PLShare(attributes);
}

// Replaces the flags rather than adding to them. The last answer may stay, since it is stored with
// its flags and is passed over when they differ.
void TCollection::SetOptions(const PLDictionary* options) {
  const std::lock_guard lock(fCollectionLock);
  fFields.flags = MakeFlags(options);
}

void TCollection::SetAll(const TCollection& source) {
  // The source is read before this collection's lock is taken. Holding both locks would let two
  // collections that copy each other block forever, and would block at once when the source is
  // this collection.
  Fields fields = source.CopyFields();
  const std::lock_guard lock(fCollectionLock);
  // After the swap the local holds the old fields. It was declared before the lock guard, so it
  // lets go of them after the lock is released.
  std::swap(fFields, fields);
  fMatches = nullptr;
}

// --- Matching

TPLRef<PLArray> TCollection::Fields::CopyMatches() const {
  // Exclusions are matched under the same flags as the query, and the filter sees only what they
  // leave. Duplicates go last: removed earlier, the copy that stays might be one that is then
  // excluded or rejected, and the font would be lost. The result is null without a query or
  // matches, but can be an empty array once exclusions or the filter have removed everything.
  if (!query) return nullptr;
  auto fonts = AsksForAllFonts(*query)
                   ? TDescriptorSource().CopyAllDescriptorsInternal(MatchingOptionsOf(flags), nullptr)
                   : MatchesOfEach(query, flags);
  if (!fonts) return nullptr;
  if (const auto excluded = MatchesOfEach(exclusions, flags)) fonts = WithoutExcluded(*fonts, *excluded);
  if (filter) fonts = FilteredBy(filter, filterContext, *fonts);
  if (flags & kCollectionRemovesDuplicates) fonts = CreateDescriptorArrayFilteringDuplicates(fonts, nullptr);
  return fonts;
}

TPLRef<PLArray> TCollection::CopyMatchingFontDescriptors(const PLDictionary* options) const {
  // Read first: an answer during which fonts changed must not count as current.
  const uint32_t generation = TGenerationSeed::Current();
  std::unique_lock lock(fCollectionLock);
  const uint32_t flags = options ? MakeFlags(options) : fFields.flags;
  if (fMatches && fMatchesFlags == flags && fMatchesGeneration == generation) return fMatches;
  Fields asked = fFields;
  lock.unlock();

  // Given options take the place of the collection's flags for this answer; they are not added to
  // them.
  asked.flags = flags;
  const auto matches = asked.CopyMatches();

  lock.lock();
  // The answer is stored only if both lists are still the same objects. The copy keeps the old
  // ones alive, so a new list cannot turn up at an old address. If generation 7 was read and fonts
  // changed to 8 during matching, the answer is stored under 7 and the next call matches again.
  if (asked.query.get() == fFields.query.get() && asked.exclusions.get() == fFields.exclusions.get()) {
    fMatches = matches;
    fMatchesFlags = flags;
    fMatchesGeneration = generation;
  }
  return matches;
}

TPLRef<PLArray> TCollection::CopyMatchingFontDescriptorsForFamily(const PLString* family) const {
  Fields asked = CopyFields();
  if (!asked.query || !family) return nullptr;
  // Works on the copy, so neither the query nor the last answer changes. Descriptors of another
  // family become null and add no matches. A query for all fonts becomes one for {family}, and so
  // goes through ordinary matching.
  asked.query = CreateCopyOfArrayByApplyingFunction(asked.query, [&](PLTypeRef descriptor) {
    return NarrowedToFamily(PLCast<QLFontDescriptor>(descriptor), family);
  });
  return asked.CopyMatches();
}

// Takes over just the flags: exclusions, the filter and the removal of duplicates do not apply
// here.
TPLRef<PLArray> TCollection::CopyMatchesForDescriptors(const PLArray* descriptors) const {
  return MatchesOfEach(descriptors, CopyFields().flags);
}
