// Rounds advances to whole points in the runs that ask for it.
#pragma once

#include "text/TLine.h"

class TIntegerizationEngine {
 public:
  explicit TIntegerizationEngine(TLine& line) : fLine(line) {}
  void SnapToIntegerMetrics();

 private:
  static void SnapRunToIntegerMetrics(TRun& run);

  TLine& fLine;
};
