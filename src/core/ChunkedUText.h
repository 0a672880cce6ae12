// An ICU UText over a stream whose text is not contiguous.
#pragma once

#include <unicode/utext.h>

#include "core/TCharStream.h"

// The stream must start at 0. It is not touched when the text, or a copy that ICU keeps of it, is closed.
UText* OpenChunkedUText(UText* text, const TCharStream& stream);
