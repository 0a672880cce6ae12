// Ink bounds of glyphs, against their advances.
#pragma once

#include "text/TRun.h"

// With the stroke around the glyphs, of which half lies outside. Null and empty rectangles stay so.
DRRect GetInkBounds(const TRun& run, DRContext* context, PLRange range, double& x, double& y);

enum class LeftOrRight : uint8_t { Left, Right };

// The side bearing of a glyph: how far its ink lies inside its advance on one side.
double GetOpticalBoundsAdjustment(LeftOrRight side, const TRun& run, PLIndex glyph);
