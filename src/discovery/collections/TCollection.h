// A saved query over the installed fonts, and its last answer.
#pragma once

#include <quillet/KXFontCollection.h>

#include <mutex>

#include "core/TPLBase.h"
#include "platform/bedrock/KXObservers.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"

enum CollectionFlags : uint32_t {
  kCollectionRemovesDuplicates = 0x1,
  kCollectionIncludesDisabledFonts = 0x2,
  kCollectionDisallowsAutoActivation = 0x4,
  kCollectionIncludesInvisibleFonts = 0x8,
  kCollectionIncludesStubFonts = 0x10,
};

enum class Mutability { Immutable, Mutable };

// The lock is held only to read or replace the fields: matching runs on a copy of them, so that a caller's
// filter may use the collection.
class TCollection {
 public:
  TCollection(const PLArray* query, const PLDictionary* options, Mutability = Mutability::Immutable);
  TCollection(const TCollection& source, const PLArray* furtherQuery, const PLDictionary* options,
              Mutability);
  TCollection(QLFontCollectionFilterCallback filter, const PLData* context, const PLDictionary* options);

  static TPLRef<PLArray> CreateQueryForAllFonts();

  bool IsMutable() const { return fMutability == Mutability::Mutable; }
  bool HasFilter() const { return CopyFields().filter; }
  bool operator==(const TCollection& other) const { return CopyFields() == other.CopyFields(); }

  TPLRef<PLArray> CopyQueryDescriptors() const { return PLArrayImmutableCopy(CopyFields().query); }
  TPLRef<PLArray> CopyExclusionDescriptors() const { return PLArrayImmutableCopy(CopyFields().exclusions); }
  TPLRef<PLDictionary> CopyAttributes() const;  // never null
  TPLRef<PLDictionary> CopyOptions() const;
  void SetQueryDescriptors(const PLArray* query) { SetDescriptors(&Fields::query, query); }
  void SetExclusionDescriptors(const PLArray* exclusions) { SetDescriptors(&Fields::exclusions, exclusions); }
  void SetAttributes(const PLDictionary* attributes);
  void SetOptions(const PLDictionary* options);
  void SetAll(const TCollection& source);

  // Null options stand for the collection's own.
  TPLRef<PLArray> CopyMatchingFontDescriptors(const PLDictionary* options = nullptr) const;
  TPLRef<PLArray> CopyMatchingFontDescriptorsForFamily(const PLString* family) const;
  // What other descriptors match under this collection's options. Null for nothing.
  TPLRef<PLArray> CopyMatchesForDescriptors(const PLArray* descriptors) const;

  // --- The dictionary that archives hold (CollectionArchives.cpp)
  void InitFromDictionary(const PLDictionary& dictionary);
  TPLRef<PLDictionary> CreateDictionaryForArchiving(const PLDictionary* furtherAttributes) const;

 private:
  struct Fields {
    uint32_t flags = 0;  // CollectionFlags
    TPLRef<PLArray> query = nullptr;
    TPLRef<PLArray> exclusions = nullptr;
    TPLRef<PLDictionary> attributes = nullptr;
    QLFontCollectionFilterCallback filter = nullptr;
    TPLRef<PLData> filterContext = nullptr;

    bool operator==(const Fields& other) const;
    TPLRef<PLArray> CopyMatches() const;
  };

  Fields CopyFields() const;
  void SetDescriptors(TPLRef<PLArray> Fields::*list, const PLArray* descriptors);

  const Mutability fMutability = Mutability::Immutable;
  mutable std::mutex fCollectionLock;
  Fields fFields;
  // The last answer counts only for these flags, and until fonts change.
  mutable TPLRef<PLArray> fMatches;
  mutable uint32_t fMatchesFlags = 0;
  mutable uint32_t fMatchesGeneration = 0;
};

template <>
struct TPLTraits<TCollection> {
  static constexpr PLType kType{"QLFontCollection"};
  static constexpr TPLForwards kForwards{.equality = true};
};

struct __QLFontCollection final : TPLBase<TCollection> {
  using TPLBase::TPLBase;
  void willDestroy() override;

  mutable KXObservers observers;
};
using QLCollection = __QLFontCollection;

// Lets a new collection hear of fonts that come and go (CollectionChanges.cpp).
void _QLFontCollectionCreated(const QLCollection* collection);

template <class... Arguments>
TPLRef<QLCollection> CreateCollection(Arguments&&... arguments) {
  auto collection = TPLBase_NEW<QLCollection>(std::forward<Arguments>(arguments)...);
  if (collection) _QLFontCollectionCreated(collection);
  return collection;
}
