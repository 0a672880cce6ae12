// Where the ink of Chinese and Japanese punctuation stands in its square.
#pragma once

#include <quillet/QLLanguage.h>

struct CJKCompositionRules {
  // At the left or the right edge. Angle and curly brackets, which are told apart, keep a little distance.
  static bool ShouldGlyphImageLeftFlush(QLCompositionLanguage language, char32_t character, bool* isBracket);
  static bool ShouldGlyphImageRightFlush(QLCompositionLanguage language, char32_t character, bool* isBracket);
};
