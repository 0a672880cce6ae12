// The objects that stand for named collections in this process. Safe to use from several threads.
#pragma once

#include <compare>
#include <map>
#include <string>
#include <vector>

#include "discovery/collections/TCollection.h"

constexpr uint32_t kVisibilities[] = {KXFontCollectionVisibilityProcess, KXFontCollectionVisibilityUser,
                                      KXFontCollectionVisibilityComputer};  // in the order of a look-up

// Whether a look-up with the first visibility tries the second.
constexpr bool Reaches(uint32_t visibility, uint32_t tried) { return tried <= visibility; }

// A name in one visibility.
struct CollectionKey {
  uint32_t visibility;
  std::string name;  // UTF-8

  auto operator<=>(const CollectionKey&) const = default;
};

class DesignatedCollections {
 public:
  static DesignatedCollections& Shared();

  TPLRef<QLCollection> at(const CollectionKey& key) const;
  TPLRef<QLCollection> lookUp(const CollectionKey& key) const;  // also in the narrower visibilities
  bool contains(const QLCollection& collection) const;          // this very object
  std::vector<std::string> namesOfProcess() const;              // these collections are nowhere else

  void set(const CollectionKey& key, const QLCollection& collection);
  // Gives the one that is looked up from now on.
  TPLRef<QLCollection> addUnlessFound(const CollectionKey& key, const QLCollection& collection);
  void remove(const CollectionKey& key);
  void rename(const CollectionKey& key, const std::string& name);

 private:
  TPLRef<QLCollection> lookUpLocked(const CollectionKey& key) const;

  mutable std::mutex fLock;
  std::map<CollectionKey, TPLRef<QLCollection>> fCollections;
};
