/*
 * Keeps one list of observers for the whole process and calls those that match when a notification
 * is posted. Adding, removing and matching happen under one lock, the calls themselves outside it.
 */
#include "platform/plinth/PLNotificationCenter.h"

#include <mutex>
#include <vector>

namespace {

struct Observer {
  void* observer;
  PLNotificationCallback callback;
  TPLRef<PLString> name;
  PLTypeRef object;  // only its address counts
};

constinit std::mutex gObserversLock;

std::vector<Observer>& Observers() {
  static auto& observers = *new std::vector<Observer>;
  return observers;
}

}  // namespace

void PLNotificationCenterAddObserver(void* observer, PLNotificationCallback callback, const PLString* name,
                                     PLTypeRef object) {
  if (!callback || !name) return;
  std::lock_guard lock(gObserversLock);
  // The same observer may be added twice and is then called twice.
  Observers().push_back({observer, callback, PLStringImmutableCopy(name), object});
}

// Removes all entries of the observer with that name, or with whatever name if it is null.
void PLNotificationCenterRemoveObserver(void* observer, const PLString* name) {
  std::lock_guard lock(gObserversLock);
  std::erase_if(Observers(), [&](const Observer& entry) {
    return entry.observer == observer && (!name || PLEqual(entry.name, name));
  });
}

void PLNotificationCenterPost(const PLString* name, PLTypeRef object, const PLDictionary* userInfo) {
  std::vector<Observer> told;
  {
    std::lock_guard lock(gObserversLock);
    for (const Observer& entry : Observers()) {
      // An entry without an object hears the notification for any object. Matches are copied, so
      // they are called in the order they were added.
      if (PLEqual(entry.name, name) && (!entry.object || entry.object == object)) told.push_back(entry);
    }
  }
  // Callbacks may add and remove observers, so no lock is held.
  for (const Observer& entry : told) entry.callback(entry.observer, name, object, userInfo);
}
