// The graphics font: a face as drawing knows it, without a size. QLFontCreateWithGraphicsFont makes a font of
// it.
#pragma once

#include <plinth/PLData.h>

using DRFontRef = const struct DRFont*;

extern "C" {
// From the bytes of a font file; of a collection, the first face. Null when they are no font.
PL_EXPORT DRFontRef DRFontCreateWithData(PLDataRef data);
}
