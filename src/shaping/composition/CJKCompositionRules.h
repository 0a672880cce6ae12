// The spacing between classes of CJK punctuation, and on which side of the em box each has its ink.
#pragma once

#include <quillet/QLLanguage.h>

#include <cstdint>

struct CJKCompositionRules {
  enum CharacterClass : uint8_t {
    kOpeningBracket,
    kOpeningQuote,
    kClosingBracket,
    kClosingQuote,
    kStop,
    kNarrow,
    kWide,
    kNotAdjusted,
  };
  // Vertical text stands upright in a column.
  static CharacterClass GetCharacterClass(char32_t character, QLCompositionLanguage language,
                                          bool isVertical = false);

  // For two characters that follow each other, in ems.
  struct Spacing {
    double firstSpace = 0;   // after the first one
    double secondSpace = 0;  // before the second one
    bool trimFirst = false;  // takes away the empty side between them
    bool trimSecond = false;
    bool tightenFirst = false;  // a little closer still
    bool tightenSecond = false;

    bool IsApplied() const { return firstSpace != 0 || secondSpace != 0 || trimFirst; }
  };
  static Spacing GetCharacterSpacing(QLCompositionLanguage language, char32_t first,
                                     CharacterClass firstClass, char32_t second, CharacterClass secondClass);

  // Whether the ink stands at the left or the right edge. Angle and curly brackets, which are told apart,
  // keep a little distance.
  static bool ShouldGlyphImageLeftFlush(QLCompositionLanguage language, bool isVertical, char32_t character,
                                        bool* isBracket);
  static bool ShouldGlyphImageRightFlush(QLCompositionLanguage language, bool isVertical, char32_t character,
                                         bool* isBracket);
};
