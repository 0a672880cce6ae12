// The ink of glyphs within the room that they take.
#pragma once

#include "layout/model/TRun.h"

enum class LeftOrRight : uint8_t { Left, Right };

// How far the ink of a glyph lies inside its advance on one side.
double GetOpticalBoundsAdjustment(LeftOrRight side, const TRun& run, PLIndex glyph);
