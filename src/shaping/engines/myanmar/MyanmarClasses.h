// Character classes for the Myanmar engine.
#pragma once

#include <cstdint>

namespace MyanmarClass {
// From the medial consonants on, marks are in the order in which they follow their base.
enum : uint32_t {
  kConsonant = 0,
  kDigitZero = 1,
  kDigit = 2,
  kGenericBase = 3,
  kVirama = 4,
  kIndependentVowel = 5,
  kOther = 6,
  kPunctuation = 7,
  kSymbol = 8,
  kVariationSelector = 9,
  kWordJoiner = 10,
  kSpace = 11,
  kAsat = 12,
  kMedialYa = 13,
  kMedialRa = 14,
  kMedialWa = 15,
  kMedialHa = 16,
  kMedialLa = 17,
  kVowelBefore = 18,
  kVowelAbove = 19,
  kVowelBelow = 20,
  kAnusvara = 21,  // and the vowel sign AI, which is placed as it is
  kDotBelow = 22,
  kVowelAfter = 23,
  kToneMark = 24,
  kVisarga = 25,  // and the tone marks that stand where it does
  kJoiner = 26,
};
}  // namespace MyanmarClass

uint32_t GetMyanmarCharClass(char16_t character);
