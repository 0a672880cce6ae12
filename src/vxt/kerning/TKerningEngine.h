// Positions glyphs: kerning, marks and tracking.
#pragma once

#include "core/TCharStream.h"
#include "shaping/TRunGlue.h"

struct TKerningEngine {
  // Whether anything changed. The flags are those of encoding.
  static bool PositionGlyphs(TRunGlue& glyphs, const TCharStream& text, uint32_t encodingFlags);
};
