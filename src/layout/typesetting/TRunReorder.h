// Puts the runs of a line in visual order.
#pragma once

#include "layout/model/TLine.h"
#include "layout/typesetting/TBidiLevelsProvider.h"

struct TRunReorder {
  static void ReorderRuns(TBidiLevelsProvider& levels, TLine& line);
  static void ReorderRuns(TLine& line);  // by the levels that the runs have
};
