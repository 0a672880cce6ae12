// Bytes: a font file in memory, say.
#pragma once

#include <plinth/PLBase.h>

extern "C" {
PL_EXPORT PLTypeID PLDataGetTypeID();
PL_EXPORT PLDataRef PLDataCreate(const void* bytes, PLIndex length);  // copies them
PL_EXPORT PLIndex PLDataGetLength(PLDataRef data);
PL_EXPORT const void* PLDataGetBytes(PLDataRef data);  // they live as long as the data
}
