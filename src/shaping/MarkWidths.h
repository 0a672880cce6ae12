// Marks take no room of their own: the pen stays behind the letter that they belong to.
#pragma once

#include "shaping/TRunGlue.h"

// Joiners don't show either: a mark behind one stands on the letter before it.
bool IsJoiner(const TRunGlue& glyphs, uint16_t glyph);

// Of the glyphs that the font calls marks, unless its substitutions are made for other scripts. Those that
// were put on their letters stay there. Whether an advance changed.
bool ZeroMarkWidths(TRunGlue& glyphs);
// Of the glyphs whose characters are marks.
bool ZeroCombiningMarkWidths(TRunGlue& glyphs);
