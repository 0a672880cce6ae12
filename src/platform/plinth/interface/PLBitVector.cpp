/*
 * Reads the type, count and bits of a vector, answering 0 or false when the reference fails its
 * cast.
 */
#include "platform/plinth/PLBitVector.h"

PLTypeID PLBitVectorGetTypeID() { return PLBitVector::kType.identifier(); }

PLIndex PLBitVectorGetCount(PLBitVectorRef vector) {
  return PLCast<PLBitVector>(vector) ? vector->count() : 0;
}

bool PLBitVectorGetBitAtIndex(PLBitVectorRef vector, PLIndex index) {
  return PLCast<PLBitVector>(vector) && vector->bit(index);
}
