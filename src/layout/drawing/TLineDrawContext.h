// The context and transform with which a line's decorations and attribute overrides are drawn.
#pragma once

#include "platform/tracery/DRContext.h"

struct TLineDrawContext {
  TLineDrawContext() = default;
  explicit TLineDrawContext(DRContext* context);

  // What replaces the text matrix of the context, for callers that want to know where things would be drawn.
  bool usesOwnTransform = false;
  DRContext* context = nullptr;  // null: nothing is drawn
  DRPoint origin;
  DRAffineTransform transform;
  double deviceScale = 1;  // pixels for a point
};
