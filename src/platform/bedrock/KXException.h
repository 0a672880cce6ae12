// What a caller did wrong, thrown inside the library and caught before it reaches a C function.
#pragma once

#include <source_location>

#include "platform/plinth/PLString.h"

struct KXException {
  TPLRef<PLString> name;
  TPLRef<PLString> reason;
};

extern const PLStringRef kKXInternalInconsistencyException;
extern const PLStringRef kKXInvalidArchiveException;

// Raises "Invalid parameter not satisfying: <condition>", and logs it with the function that was called.
void KXRequire(bool satisfied, const char* condition,
               std::source_location caller = std::source_location::current());
