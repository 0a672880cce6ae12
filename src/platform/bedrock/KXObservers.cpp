/*
 * Keeps a list of callbacks by observer and property, and calls those of one property before and
 * after a change. The lock covers the list but not the calls, so a callback may use this object
 * again.
 */
#include "platform/bedrock/KXObservers.h"

void KXObservers::add(const void* observer, const PLString* property, Callback callback) {
  std::lock_guard lock(fLock);
  fObservers.push_back({observer, PLStringImmutableCopy(property), std::move(callback)});
}

// Drops each entry that matches both, so an observer added twice for a property goes entirely. The
// observer's address is just compared, not followed.
void KXObservers::remove(const void* observer, const PLString* property) {
  std::vector<Observer> removed;  // freed after unlocking
  std::lock_guard lock(fLock);
  for (auto entry = fObservers.begin(); entry != fObservers.end();) {
    if (entry->observer == observer && PLEqual(entry->property, property)) {
      removed.push_back(std::move(*entry));
      entry = fObservers.erase(entry);
    } else {
      ++entry;
    }
  }
}

void KXObservers::announce(const PLString* property, KXChange change) const {
  // Works on copies: a callback removed by an earlier one in this round is still called, and one
  // added now waits for the next change.
  std::vector<Callback> told;
  {
    std::lock_guard lock(fLock);
    for (const Observer& entry : fObservers) {
      if (PLEqual(entry.property, property)) told.push_back(entry.callback);
    }
  }
  for (const Callback& callback : told) callback(property, change);  // they may add and remove observers
}
