// Zeroes the advances of marks: the pen stays behind their base.
#pragma once

#include "text/glue/TRunGlue.h"

// Of the glyphs that 'GDEF' classes as marks, unless the font's 'GSUB' is made for other scripts. Anchored
// marks stay on their bases. Whether an advance changed.
bool ZeroMarkWidths(TRunGlue& glyphs);
// Of the glyphs whose characters are marks.
bool ZeroCombiningMarkWidths(TRunGlue& glyphs);
