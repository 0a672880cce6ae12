// Whether a line can look at its characters.
#pragma once

#include "text/TLine.h"

// A line of runs that outlived their own line has glyphs, but no text.
inline bool HasText(const TLine& line) { return line.StringRange().end() <= line.Stream()->end(); }
