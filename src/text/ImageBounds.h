// Ink bounds of glyphs, against their advances.
#pragma once

#include "text/TRun.h"

// With the stroke around the glyphs, of which half lies outside. Null and empty rectangles stay so.
DRRect GetInkBounds(const TRun& run, DRContext* context, PLRange range, double& x, double& y);

// Where a context shows ink that lies there in a line. Its text matrix changes the shapes of glyphs, but not
// the way between them, unless the line has a matrix of its own.
DRRect InkInContext(DRRect ink, const TLine& line, DRContext* context);

enum class LeftOrRight : uint8_t { Left, Right };

// The side bearing of a glyph: how far its ink lies inside its advance on one side.
double GetOpticalBoundsAdjustment(LeftOrRight side, const TRun& run, PLIndex glyph);
