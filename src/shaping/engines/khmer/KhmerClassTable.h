// Character classes for the Khmer engine.
#pragma once

#include "shaping/engines/OpenTypeClassTable.h"

namespace KhmerClass {
enum : uint32_t {
  kOther = 0,
  kConsonant = 1,
  kRo = 2,
  kRegisterConsonant = 3,  // one that takes a register shifter
  kJoiner = 4,
  kRegisterShifter = 5,
  kRobat = 6,
  kCoeng = 7,  // subscripts the next consonant
  kVowel = 8,
  kSignAbove = 9,
  kSignAfter = 10,
  kCategory = 0xFFFF,

  kStandsAfter = 0x10000,
  kStandsAbove = 0x20000,
  kStandsBelow = 0x40000,
  kStandsBefore = 0x80000,
  kIsRo = 0x1000000,
  kSplits = 0x2000000,  // a split vowel with a pre-base part
  kNeedsBase = 0x4000000,
  kIsCoeng = 0x8000000,
  kIsRegisterShifter = 0x10000000,
  kIsAboveVowel = 0x20000000,
};
}  // namespace KhmerClass

const OpenTypeClassTable& GetKhmerClassTable();
