// Makes lines as wide as their column, by space between words and letters and by longer glyphs.
#pragma once

#include "layout/model/TLine.h"

struct TJustEngine {
  // The factor says how much of the gap to fill, from 0 to 1. Null when the line can't be made that narrow.
  static TPLRef<QLLine> CreateJustifiedLine(const TLine& line, double factor, double width, uint64_t options);
};
