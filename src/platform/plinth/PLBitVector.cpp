/*
 * Sets runs of bits, both ends included and cut to the vector's size, and compares whole vectors.
 */
#include "platform/plinth/PLBitVector.h"

#include <algorithm>

void PLBitVector::set(PLIndex first, PLIndex last) {
  for (PLIndex i = std::max(first, 0L); i <= last && i < count(); ++i) fBits[size_t(i)] = true;
}

bool PLBitVector::equal(const PLObject& other) const {
  return fBits == static_cast<const PLBitVector&>(other).fBits;
}
