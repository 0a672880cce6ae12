// Where a line is drawn: how its own coordinates, which begin at its origin, lie in those of a context.
#pragma once

#include "platform/tracery/DRContext.h"

struct TLineDrawContext {
  TLineDrawContext() = default;
  // At the text position. Glyphs at positions go through the text matrix as a whole; where they follow one
  // another by their advances, it changes only their shapes.
  enum class Placement { ByPositions, ByAdvances };
  explicit TLineDrawContext(DRContext* context, Placement placement = Placement::ByPositions);

  DRContext* context = nullptr;  // null: nothing is drawn
  DRAffineTransform transform;   // from the line to the context
  DRAffineTransform glyphShape;  // of the glyphs in the line
  double deviceScale = 1;        // pixels for a unit across the line
  double baseline = 0;           // above an edge of pixels, in units of the line
};
