// Lines up the baselines of runs in different scripts.
#pragma once

#include "core/TCharStream.h"

class TLine;

struct TBaselineEngine {
  static bool AlignBaselines(TLine& line, const TCharStream& text);  // whether anything changed
};
