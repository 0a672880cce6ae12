// Text from a format: %@ an object, %s UTF-8 text, %p, %d, %u, %ld, %lu, %X, %f, %g, %c and %%,
// with the usual flags, width and precision.
#pragma once

#include <cstdarg>

#include "platform/plinth/PLString.h"

TPLRef<PLString> PLFormat(const char* format, ...);
TPLRef<PLString> PLFormatArguments(const char* format, va_list arguments);
