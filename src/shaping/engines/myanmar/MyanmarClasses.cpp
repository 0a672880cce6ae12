#include "shaping/engines/myanmar/MyanmarClasses.h"

#include <unicode/uchar.h>

#include "faces/VisibleFormatters.h"
#include "shaping/engines/OpenTypeClassTable.h"

using namespace MyanmarClass;

namespace {

constexpr CharacterClasses kClasses[] = {
    {0x1000, 0x1020, kConsonant},   {0x1021, 0x102A, kIndependentVowel},
    {0x102B, 0x102C, kVowelAfter},  {0x102D, 0x102E, kVowelAbove},
    {0x102F, 0x1030, kVowelBelow},  {0x1031, 0x1031, kVowelBefore},
    {0x1032, 0x1032, kAnusvara},    {0x1033, 0x1035, kVowelAbove},
    {0x1036, 0x1036, kAnusvara},    {0x1037, 0x1037, kDotBelow},
    {0x1038, 0x1038, kVisarga},     {0x1039, 0x1039, kVirama},
    {0x103A, 0x103A, kAsat},        {0x103B, 0x103B, kMedialYa},
    {0x103C, 0x103C, kMedialRa},    {0x103D, 0x103D, kMedialWa},
    {0x103E, 0x103E, kMedialHa},    {0x103F, 0x103F, kConsonant},
    {0x1040, 0x1040, kDigitZero},   {0x1041, 0x1049, kDigit},
    {0x104A, 0x104B, kPunctuation}, {0x104C, 0x104D, kSymbol},
    {0x104E, 0x104E, kConsonant},   {0x104F, 0x104F, kSymbol},
    {0x1050, 0x1051, kConsonant},   {0x1052, 0x1055, kIndependentVowel},
    {0x1056, 0x1057, kVowelAfter},  {0x1058, 0x1059, kVowelBelow},
    {0x105A, 0x105D, kConsonant},   {0x105E, 0x105F, kMedialYa},
    {0x1060, 0x1060, kMedialLa},    {0x1061, 0x1061, kConsonant},
    {0x1062, 0x1062, kVowelAfter},  {0x1063, 0x1064, kToneMark},
    {0x1065, 0x1066, kConsonant},   {0x1067, 0x1068, kVowelAfter},
    {0x1069, 0x106D, kToneMark},    {0x106E, 0x1070, kConsonant},
    {0x1071, 0x1074, kVowelAbove},  {0x1075, 0x1081, kConsonant},
    {0x1082, 0x1082, kMedialWa},    {0x1083, 0x1083, kVowelAfter},
    {0x1084, 0x1084, kVowelBefore}, {0x1085, 0x1086, kVowelAbove},
    {0x1087, 0x108D, kVisarga},     {0x108E, 0x108E, kConsonant},
    {0x108F, 0x108F, kVisarga},     {0x1090, 0x1099, kDigit},
    {0x109A, 0x109C, kVisarga},     {0x109D, 0x109D, kVowelAbove},
    {0x109E, 0x109F, kSymbol},
};

constexpr CharacterClasses kExtendedBClasses[] = {
    {0xA9E0, 0xA9E4, kConsonant}, {0xA9E5, 0xA9E5, kVowelAbove}, {0xA9E6, 0xA9E6, kSymbol},
    {0xA9E7, 0xA9EF, kConsonant}, {0xA9F0, 0xA9F9, kDigit},      {0xA9FA, 0xA9FE, kConsonant},
};

constexpr CharacterClasses kExtendedAClasses[] = {
    {0xAA60, 0xAA6F, kConsonant}, {0xAA70, 0xAA70, kSymbol},    {0xAA71, 0xAA76, kConsonant},
    {0xAA77, 0xAA79, kSymbol},    {0xAA7A, 0xAA7A, kConsonant}, {0xAA7B, 0xAA7B, kToneMark},
    {0xAA7C, 0xAA7D, kVisarga},   {0xAA7E, 0xAA7F, kConsonant},
};

constexpr auto kBlock = ClassesOfBlock<0x1000, 0x109F>(kClasses, kOther);
constexpr auto kExtendedBBlock = ClassesOfBlock<0xA9E0, 0xA9FF>(kExtendedBClasses, kOther);
constexpr auto kExtendedABlock = ClassesOfBlock<0xAA60, 0xAA7F>(kExtendedAClasses, kOther);
constexpr OpenTypeClassTable kTables[] = {
    {0x1000, kBlock}, {0xA9E0, kExtendedBBlock}, {0xAA60, kExtendedABlock}};

// Placeholders on which marks are shown in isolation.
bool IsGenericBase(char16_t character) {
  switch (character) {
    case 0x00A0:
    case 0x00D7:
    case 0x2022:
    case 0x25CC:
      return true;
    default:
      return (character >= 0x2012 && character <= 0x2015) || (character >= 0x25FB && character <= 0x25FE);
  }
}

}  // namespace

uint32_t GetMyanmarCharClass(char16_t character) {
  for (const OpenTypeClassTable& table : kTables) {
    if (table.Has(character)) return table.ClassOf(character);
  }
  if (character == kZWNJ || character == kZWJ) return kJoiner;
  if (character == 0x2060) return kWordJoiner;
  if (IsGenericBase(character)) return kGenericBase;
  if (character >= 0xFE00 && character <= 0xFE0F) return kVariationSelector;
  return U_GET_GC_MASK(character) & U_GC_Z_MASK ? kSpace : kOther;
}
