// Character classes for the engine of Thai and Lao.
#pragma once

#include "shaping/engines/OpenTypeClassTable.h"

namespace ThaiClass {
enum : uint32_t {
  kOther = 0,
  kConsonant = 1,
  kLeadingVowel = 2,
  kFollowingVowel = 3,
  kAboveVowel = 4,
  kAboveSign = 5,
  kToneMark = 6,
  kSilencer = 7,
  kBelowVowel = 8,
  kBelowSign = 9,
  kSaraAm = 10,  // nikhahit and SARA AA in one character
  kCategory = 0xFFFF,
  kPlaces = 0xFFFF0000,  // of marks: a bit for each place where one may stand
};
}  // namespace ThaiClass

class ThaiClassTable : public OpenTypeClassTable {
 public:
  template <size_t N>
  constexpr ThaiClassTable(char16_t first, const std::array<uint32_t, N>& classes, char16_t nikhahitSign,
                           char16_t saraAaVowel)
      : OpenTypeClassTable(first, classes), nikhahit(nikhahitSign), saraAa(saraAaVowel) {}

  // The two parts of the script's SARA AM.
  const char16_t nikhahit;
  const char16_t saraAa;
};

const ThaiClassTable& GetThaiClassTable();
const ThaiClassTable& GetLaoClassTable();
