// CJK punctuation spacing: Chinese and Japanese punctuation is compressed where two marks meet and at the
// ends of a line.
#pragma once

#include <quillet/QLLanguage.h>

#include <cstdint>

class TAttributes;

class CJKCompositionEngine {
 public:
  static bool IsEnabled();  // for this process
  static bool IsEnabled(QLCompositionLanguage language, const TAttributes& attributes);

  // Punctuation by where its ink lies in the em box.
  enum CharacterClass : uint8_t {
    kOpeningBracket,
    kOpeningAngle,  // and curly brackets, which reach further into the em box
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
