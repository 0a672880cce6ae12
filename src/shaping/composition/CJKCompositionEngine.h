// Chinese and Japanese punctuation, set closer where two signs meet or a line begins or ends.
#pragma once

#include <quillet/QLLanguage.h>

#include <cstdint>

class TAttributes;

class CJKCompositionEngine {
 public:
  static bool IsEnabled();  // for this process
  static bool IsEnabled(QLCompositionLanguage language, const TAttributes& attributes);

  // Signs by how they stand in their square.
  enum CharacterClass : uint8_t {
    kOpeningBracket,
    kOpeningAngle,  // and curly brackets, which reach further into the square
    kOpeningQuote,
    kClosingBracket,
    kClosingAngle,
    kClosingQuote,
    kIdeographicStop,
    kComma,
    kFullwidthStop,
    kFullwidthMark,  // of an exclamation, a question and the like
    kNarrow,
    kSpace,
    kNotAdjusted,
    kWide,
  };
  static CharacterClass GetCharacterClass(char32_t character);

 private:
  static bool ShouldIgnoreCurlyQuotes();
};
