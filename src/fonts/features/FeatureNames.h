// What the features of fonts are called.
#pragma once

#include "platform/plinth/PLString.h"

// By the negative number that stands for a feature type or selector, in the user's language; null for others.
// The index tells its place among the names.
TPLRef<PLString> CopyStaticOTFeatureName(int code, uint32_t* entryIndex);
// Of the features that have a tag and no type; null for others.
TPLRef<PLString> CopyLocalizedOTFeatureName(const PLString* tag);
