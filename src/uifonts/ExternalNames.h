// The public names of system fonts, which stand for their hidden names outside the library.
#pragma once

#include "platform/plinth/PLString.h"

bool HasSystemFontPrefix(const PLString* name);    // "KestrelSystemUIFont"
bool HasExternalFontPrefix(const PLString* name);  // "KestrelExternalUIFont"

// The full name of the font with this hidden name; null for null.
const PLString* FullNameForSynthetic(const PLString* name);
