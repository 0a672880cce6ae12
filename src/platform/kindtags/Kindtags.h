// The types of image files: their identifiers and file extensions.
#pragma once

#include "platform/plinth/PLString.h"

extern const PLStringRef kKTTypePNG;
extern const PLStringRef kKTTypeJPEG;
extern const PLStringRef kKTTypeTIFF;
extern const PLStringRef kKTTypeHEIC;

// Both are null for what they don't know.
const PLString* KTGetTypeOfFileName(const PLString* name);
const PLString* KTGetPreferredExtension(const PLString* type);
