/*
 * Holds plain addresses that keep nothing alive; member() turns one into an owning reference.
 */
#include "platform/bedrock/KXWeakTable.h"

void KXWeakTable::add(PLTypeRef object) {
  std::lock_guard lock(fLock);
  fObjects.insert(object);
}

void KXWeakTable::remove(PLTypeRef object) {
  std::lock_guard lock(fLock);
  fObjects.erase(object);
}

TPLRef<const PLObject> KXWeakTable::member(PLTypeRef object) const {
  std::lock_guard lock(fLock);
  // The lookup comes first, so that an address which has left is not followed. The lock is held
  // until the object is retained, which keeps remove() waiting meanwhile.
  if (!fObjects.contains(object) || !PLObjectOf(object)->retainUnlessDying()) return nullptr;
  return TPLRef<const PLObject>::Adopt(PLObjectOf(object));
}
