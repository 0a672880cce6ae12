// Observers of an object's named properties. The object holds this and announces the changes itself.
#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "platform/plinth/PLString.h"

enum class KXChange { Will, Did };

class KXObservers {
 public:
  using Callback = std::function<void(const PLString* property, KXChange change)>;

  void add(const void* observer, const PLString* property, Callback callback);
  void remove(const void* observer, const PLString* property);

  // Called at once on this thread, in the order in which the observers came.
  void willChange(const PLString* property) const { announce(property, KXChange::Will); }
  void didChange(const PLString* property) const { announce(property, KXChange::Did); }

 private:
  struct Observer {
    const void* observer;
    TPLRef<PLString> property;
    Callback callback;
  };
  void announce(const PLString* property, KXChange change) const;

  mutable std::mutex fLock;
  std::vector<Observer> fObservers;
};
