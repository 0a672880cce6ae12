// Lines up the baselines of runs in different scripts.
#pragma once

#include "core/TCharStream.h"
#include "positioning/baselines/TBaselineInfo.h"

class TLine;

struct TBaselineEngine {
  static bool AlignBaselines(TLine& line, const TCharStream& text);  // whether the height of a run changed
  static TBaselineInfo GetBaselineInfo(const TFont& font, uint32_t scriptTag);  // as far as the font tells
};
