// Spaces Chinese and Japanese punctuation by the rules of CJKCompositionEngine.
#pragma once

#include "core/TCharStream.h"

class TLine;

struct TCompositionEngine {
  static bool AdjustSpacing(TLine& line, const TCharStream& text);  // whether anything changed
};
