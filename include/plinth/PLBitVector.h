// A row of bits: one for each glyph of a font, say.
#pragma once

#include <plinth/PLBase.h>

using PLBitVectorRef = const struct PLBitVector*;

extern "C" {
PL_EXPORT PLTypeID PLBitVectorGetTypeID();
PL_EXPORT PLIndex PLBitVectorGetCount(PLBitVectorRef vector);
PL_EXPORT bool PLBitVectorGetBitAtIndex(PLBitVectorRef vector, PLIndex index);  // false outside
}
