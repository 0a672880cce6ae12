/*
 * Maps a visibility and a name to the one object that stands for them, so that those who look a
 * collection up share it. A single mutex guards the table. It is not recursive, so a method that
 * holds it calls lookUpLocked() and not lookUp(). Files are not touched here: whoever changes them
 * also has to change the table.
 */
#include "discovery/collections/DesignatedCollections.h"

#include <algorithm>

DesignatedCollections& DesignatedCollections::Shared() {
  static auto& collections = *new DesignatedCollections;
  return collections;
}

TPLRef<QLCollection> DesignatedCollections::at(const CollectionKey& key) const {
  const std::lock_guard lock(fLock);
  const auto found = fCollections.find(key);
  return found == fCollections.end() ? nullptr : found->second;
}

// The caller must hold the lock. The narrowest visibility comes first, so the user's "Titles"
// hides the computer's.
TPLRef<QLCollection> DesignatedCollections::lookUpLocked(const CollectionKey& key) const {
  for (const uint32_t tried : kVisibilities) {
    const auto found = fCollections.find({tried, key.name});
    if (Reaches(key.visibility, tried) && found != fCollections.end()) return found->second;
  }
  return nullptr;
}

TPLRef<QLCollection> DesignatedCollections::lookUp(const CollectionKey& key) const {
  const std::lock_guard lock(fLock);
  return lookUpLocked(key);
}

bool DesignatedCollections::contains(const QLCollection& collection) const {
  const std::lock_guard lock(fLock);
  return std::ranges::any_of(fCollections,
                             [&](const auto& entry) { return entry.second.get() == &collection; });
}

std::vector<std::string> DesignatedCollections::namesOfProcess() const {
  const std::lock_guard lock(fLock);
  std::vector<std::string> names;
  for (const auto& [key, collection] : fCollections) {
    if (key.visibility == KXFontCollectionVisibilityProcess) names.push_back(key.name);
  }
  return names;
}

// What leaves the table is released after unlocking: its observers may hold anything.

void DesignatedCollections::set(const CollectionKey& key, const QLCollection& collection) {
  // Declared before the guard and so destroyed after it. The swap leaves the replaced object here,
  // if there was one.
  TPLRef<QLCollection> other(&collection);
  const std::lock_guard lock(fLock);
  std::swap(fCollections[key], other);
}

TPLRef<QLCollection> DesignatedCollections::addUnlessFound(const CollectionKey& key,
                                                           const QLCollection& collection) {
  const std::lock_guard lock(fLock);
  // The test and the insertion share one lock, so threads that load the same collection at once
  // all get the object that was added first.
  if (auto known = lookUpLocked(key)) return known;
  return fCollections[key] = PLShare(&collection);
}

void DesignatedCollections::remove(const CollectionKey& key) {
  decltype(fCollections)::node_type removed;
  const std::lock_guard lock(fLock);
  removed = fCollections.extract(key);
}

void DesignatedCollections::rename(const CollectionKey& key, const std::string& name) {
  decltype(fCollections)::node_type moved;
  const std::lock_guard lock(fLock);
  moved = fCollections.extract(key);
  // The object that had the new name, if any, ends up in the node and is released with it after
  // unlocking. An unknown old name changes nothing.
  if (moved) std::swap(fCollections[{key.visibility, name}], moved.mapped());
}
