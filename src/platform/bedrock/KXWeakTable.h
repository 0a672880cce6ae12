// A table of weak references, keyed by address. Safe to use from several threads.
#pragma once

#include <mutex>
#include <unordered_set>

#include "platform/plinth/PLObject.h"

class KXWeakTable {
 public:
  void add(PLTypeRef object);
  void remove(PLTypeRef object);  // an object must leave before its memory does

  TPLRef<const PLObject> member(PLTypeRef object) const;  // null unless the object is here and lives on

 private:
  mutable std::mutex fLock;
  std::unordered_set<PLTypeRef> fObjects;
};
