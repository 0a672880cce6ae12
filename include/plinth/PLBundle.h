// A folder of translated texts: property lists named "<language>.lproj/<table>.strings".
#pragma once

#include <plinth/PLURL.h>

using PLBundleRef = const struct PLBundle*;

extern "C" {
PL_EXPORT PLBundleRef PLBundleCreate(PLURLRef folder);  // null when there is no such folder
}
