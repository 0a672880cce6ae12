// Puts the runs of a line in visual order.
#pragma once

#include "layout/typesetting/TBidiLevelsProvider.h"
#include "text/TLine.h"

struct TRunReorder {
  static void ReorderRuns(TBidiLevelsProvider& levels, TLine& line);
  static void ReorderRuns(TLine& line, bool isRightToLeft);  // in a paragraph of that direction
  static void ReorderRuns(TLine& line);                      // by their bidi levels alone

 private:
  // The next runs together that have the level or a higher one; they begin at the run count when there are
  // none.
  static PLRange FindRunRange(const TLine& line, int level, PLRange previous);
};
