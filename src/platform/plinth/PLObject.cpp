/*
 * Holds the parts of the object base that need other types, and the plain functions that accept
 * null and pass on to an object's virtual ones.
 */
#include "platform/plinth/PLObject.h"

#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLString.h"

// Raises the count only from a value above zero, so an object being destroyed is not revived. A
// failed exchange reloads the count, and the loop tests it again.
bool PLObject::retainUnlessDying() const {
  int32_t count = refs.load(std::memory_order_relaxed);
  while (count > 0) {
    if (refs.compare_exchange_weak(count, count + 1, std::memory_order_acquire, std::memory_order_relaxed))
      return true;
  }
  return count == kConstant;
}

TPLRef<PLString> PLObject::describe() const { return PLFormat("<%s %p>", type().name, this); }

PLTypeRef PLRetain(PLTypeRef object) {
  if (object) PLObjectOf(object)->retain();
  return object;
}

void PLRelease(PLTypeRef object) {
  if (object) PLObjectOf(object)->release();
}

PLIndex PLGetRetainCount(PLTypeRef object) {
  return object ? PLObjectOf(object)->refs.load(std::memory_order_relaxed) : 0;
}

PLTypeID PLGetTypeID(PLTypeRef object) { return object ? PLObjectOf(object)->type().identifier() : 0; }

// The types must match before equal() is called, since overrides cast `other` without checking.
bool PLEqual(PLTypeRef a, PLTypeRef b) {
  if (a == b) return true;
  if (!a || !b) return false;
  const PLObject& left = *PLObjectOf(a);
  const PLObject& right = *PLObjectOf(b);
  return &left.type() == &right.type() && left.equal(right);
}

uint64_t PLHash(PLTypeRef object) { return object ? PLObjectOf(object)->hash() : 0; }

// The caller owns the result and must release it.
PLStringRef PLCopyDescription(PLTypeRef object) {
  return object ? PLObjectOf(object)->describe().detach() : nullptr;
}
