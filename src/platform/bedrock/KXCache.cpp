/*
 * Keeps values in a list ordered by their last use, with an index from key to list entry. Each
 * lookup moves its entry to the front, and set drops entries from the back until the new cost
 * fits. The list, the index and the sum of costs change together under one lock.
 */
#include "platform/bedrock/KXCache.h"

#include <list>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace {

// Keys match by PLEqual, not by address, so an equal key in another object finds the same entry.
struct KeyHash {
  using is_transparent = void;
  size_t operator()(PLTypeRef key) const { return PLHash(key); }
};
struct KeyEqual {
  using is_transparent = void;
  bool operator()(PLTypeRef a, PLTypeRef b) const { return PLEqual(a, b); }
};

}  // namespace

struct KXCache::State {
  struct Entry {
    TPLRef<const PLObject> key;
    TPLRef<const PLObject> value;
    size_t cost;
  };
  using Entries = std::list<Entry>;

  std::string name;
  size_t costLimit;

  std::mutex lock;
  size_t cost = 0;
  Entries entries;  // the one used last stands first
  std::unordered_map<PLTypeRef, Entries::iterator, KeyHash, KeyEqual> index;  // its keys live in the entries

  // What leaves the cache is freed by the caller after unlocking: its destructor may come back here.
  void take(Entries::iterator entry, Entries& removed) {
    index.erase(entry->key.get());
    cost -= entry->cost;
    removed.splice(removed.end(), entries, entry);
  }
  void take(PLTypeRef key, Entries& removed) {
    if (const auto found = index.find(key); found != index.end()) take(found->second, removed);
  }
};

KXCache::KXCache(std::string name, size_t costLimit)
    : fState(new State{std::move(name), costLimit, {}, 0, {}, {}}) {}
KXCache::~KXCache() = default;

TPLRef<const PLObject> KXCache::value(PLTypeRef key) const {
  std::lock_guard lock(fState->lock);
  const auto found = fState->index.find(key);
  if (found == fState->index.end()) return nullptr;
  // Splicing relinks the entry without moving it in memory, so the iterator in the index stays
  // valid.
  fState->entries.splice(fState->entries.begin(), fState->entries, found->second);
  return found->second->value;
}

void KXCache::set(PLTypeRef key, PLTypeRef value, size_t cost) {
  // Declared before the lock and so destroyed after it, which frees the objects once the cache is
  // unlocked.
  State::Entries removed;
  std::lock_guard lock(fState->lock);
  fState->take(key, removed);
  // The old value is gone even when the new one is refused. The check also keeps costLimit - cost
  // from wrapping around: with a limit of 10, 8 held and a cost of 4, entries go until at most 6
  // is held.
  if (!value || cost > fState->costLimit) return;
  while (fState->cost > fState->costLimit - cost) fState->take(std::prev(fState->entries.end()), removed);
  fState->entries.push_front({PLShare(PLObjectOf(key)), PLShare(PLObjectOf(value)), cost});
  fState->index.emplace(key, fState->entries.begin());
  fState->cost += cost;
}

void KXCache::remove(PLTypeRef key) {
  State::Entries removed;
  std::lock_guard lock(fState->lock);
  fState->take(key, removed);
}

void KXCache::removeIf(const std::function<bool(PLTypeRef key)>& isRemoved) {
  State::Entries removed;
  std::lock_guard lock(fState->lock);
  for (auto entry = fState->entries.begin(); entry != fState->entries.end();) {
    // Taken first, because splicing the entry into removed changes its successor.
    const auto next = std::next(entry);
    if (isRemoved(entry->key.get())) fState->take(entry, removed);
    entry = next;
  }
}

void KXCache::removeAll() {
  State::Entries removed;
  std::lock_guard lock(fState->lock);
  fState->index.clear();
  fState->cost = 0;
  removed.swap(fState->entries);
}
