// Chinese and Japanese punctuation, set closer where two signs meet or a line begins or ends.
#pragma once

#include <quillet/QLLanguage.h>

class TAttributes;

class CJKCompositionEngine {
 public:
  static bool IsEnabled();  // for this process
  static bool IsEnabled(QLCompositionLanguage language, const TAttributes& attributes);
};
