#include "shaping/composition/CJKCompositionRules.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "platform/plinth/PLUnicode.h"
#include "text/CJKCompositionEngine.h"

namespace {

using Engine = CJKCompositionEngine;
using Rules = CJKCompositionRules;

constexpr char32_t kOpeningSingle = 0x2018, kClosingSingle = 0x2019, kOpeningDouble = 0x201C,
                   kClosingDouble = 0x201D;

// Space after the first character and before the second one, in ems.
constexpr struct {
  double first, second;
} kSpacingValues[] = {
    {0, 0},    {0.25, 0.25}, {0.2, 0.2}, {0.2, 0},   {0.25, 0},  {0.4, 0},  {0, 0.4}, {0.5, 0},
    {0.25, 0}, {0, 0.25},    {0.25, 0},  {0.125, 0}, {0, 0.125}, {0, 0.25}, {0, 0.2},
};

// By language, class of the first character and class of the second one.
constexpr uint8_t kTable[3][8][8] = {
    {{13, 13, 0, 0, 0, 0, 0, 0},
     {13, 13, 0, 0, 0, 0, 0, 0},
     {1, 1, 4, 4, 11, 5, 5, 0},
     {1, 1, 4, 4, 11, 4, 10, 0},
     {7, 7, 4, 4, 7, 7, 7, 7},
     {6, 13, 0, 0, 0, 0, 11, 0},
     {6, 13, 0, 0, 0, 12, 0, 0},
     {0, 0, 0, 0, 0, 0, 0, 0}},
    {{13, 13, 0, 0, 0, 0, 0, 0},
     {13, 13, 0, 0, 0, 0, 0, 0},
     {1, 1, 4, 4, 11, 5, 5, 0},
     {1, 1, 4, 4, 11, 4, 10, 0},
     {7, 7, 4, 4, 4, 7, 7, 7},
     {6, 13, 0, 0, 0, 0, 11, 0},
     {6, 13, 0, 0, 0, 12, 0, 0},
     {0, 0, 0, 0, 0, 0, 0, 0}},
    {{14, 0, 0, 0, 0, 0, 0, 0},
     {0, 0, 0, 0, 0, 0, 0, 0},
     {2, 0, 3, 0, 9, 5, 5, 0},
     {0, 0, 0, 0, 0, 0, 0, 0},
     {8, 0, 4, 0, 9, 8, 8, 8},
     {6, 0, 0, 0, 9, 0, 11, 0},
     {6, 0, 0, 0, 9, 12, 0, 0},
     {0, 0, 0, 0, 9, 0, 0, 0}},
};

constexpr bool IsOpening(uint8_t c) { return c == Rules::kOpeningBracket || c == Rules::kOpeningQuote; }
constexpr bool IsClosing(uint8_t c) { return c == Rules::kClosingBracket || c == Rules::kClosingQuote; }
constexpr bool IsDayOrMonth(char32_t c) { return c == 0x65E5 || c == 0x6708; }

constexpr bool OpensNarrow(char32_t c) { return c == '(' || c == '{' || c == 0xAB || c == 0x2039; }
constexpr bool ClosesNarrow(char32_t c) { return c == ')' || c == '}' || c == 0xBB || c == 0x203A; }

// As dashes, ellipses, question marks, iteration marks and stars do, of all that isn't adjusted itself.
bool FillsSquare(char32_t character) {
  constexpr uint32_t kUnseen = U_GC_ZS_MASK | U_GC_MN_MASK | U_GC_ME_MASK | U_GC_CF_MASK;
  const auto isIn = [=](char32_t first, char32_t last) { return character >= first && character <= last; };
  const bool isQuote = isIn(0x2018, 0x201F), isLetterlike = isIn(0x2100, 0x214F);
  const bool isColon = isIn(0xFF1A, 0xFF1B);  // has room on both sides
  if (character < 0x2010 || isQuote || isLetterlike || isColon) return false;
  const auto code = UChar32(character);
  const int32_t width = u_getIntPropertyValue(code, UCHAR_EAST_ASIAN_WIDTH);
  UErrorCode status = U_ZERO_ERROR;
  return (width == U_EA_FULLWIDTH || width == U_EA_WIDE || width == U_EA_AMBIGUOUS) &&
         !(U_GET_GC_MASK(code) & kUnseen) && uscript_getScript(code, &status) != USCRIPT_HANGUL;
}

}  // namespace

Rules::CharacterClass Rules::GetCharacterClass(char32_t character, QLCompositionLanguage language,
                                               bool isVertical) {
  const bool isJapanese = language == QLCompositionLanguage::Japanese;
  const bool isTraditional = language == QLCompositionLanguage::TraditionalChinese;
  const bool isCorner = isVertical && !isJapanese;  // the form that upright quotes have
  switch (Engine::GetCharacterClass(character)) {
    case Engine::kOpeningBracket:
    case Engine::kOpeningAngle:
      return kOpeningBracket;
    case Engine::kClosingBracket:
    case Engine::kClosingAngle:
      return kClosingBracket;
    case Engine::kOpeningQuote:
      return isTraditional ? kNotAdjusted : isCorner ? kOpeningBracket : kOpeningQuote;
    case Engine::kClosingQuote:
      return isTraditional ? kNotAdjusted : isCorner ? kClosingBracket : kClosingQuote;
    case Engine::kIdeographicStop:
    case Engine::kComma:
      return kStop;
    case Engine::kFullwidthStop:
      return isJapanese ? kStop : kNotAdjusted;
    case Engine::kFullwidthMark:  // too high for half a square of a column
      return isJapanese || isVertical ? kNotAdjusted : kStop;
    case Engine::kNarrow:
      return isVertical ? kWide : kNarrow;
    case Engine::kWide:
      return kWide;
    default:
      return kNotAdjusted;
  }
}

Rules::Spacing Rules::GetCharacterSpacing(QLCompositionLanguage language, char32_t first,
                                          CharacterClass firstClass, char32_t second,
                                          CharacterClass secondClass) {
  // Brackets keep their distance from such a sign, as from an ideograph.
  if (firstClass == kNotAdjusted && IsOpening(secondClass) && FillsSquare(first)) firstClass = kWide;
  if (secondClass == kNotAdjusted && IsClosing(firstClass) && FillsSquare(second)) secondClass = kWide;

  const bool isTraditional = language == QLCompositionLanguage::TraditionalChinese;
  const auto isInEngineClass = [](char32_t character, Engine::CharacterClass ofClass) {
    return Engine::GetCharacterClass(character) == ofClass;
  };
  Spacing spacing;
  spacing.trimFirst =
      (firstClass == kStop && IsClosing(secondClass)) ||
      (IsClosing(firstClass) && secondClass != kNotAdjusted && !(isTraditional && secondClass == kStop)) ||
      (IsOpening(firstClass) && IsOpening(secondClass));
  spacing.trimSecond =
      (IsOpening(secondClass) && firstClass != kNotAdjusted && !(isTraditional && firstClass == kStop)) ||
      (IsClosing(firstClass) && IsClosing(secondClass)) ||
      (firstClass == kStop && (IsClosing(secondClass) || secondClass == kStop));
  spacing.tightenFirst =
      IsClosing(firstClass) && IsClosing(secondClass) && isInEngineClass(first, Engine::kClosingAngle);
  spacing.tightenSecond =
      IsOpening(firstClass) && IsOpening(secondClass) && isInEngineClass(second, Engine::kOpeningAngle);

  const bool endsNumber = firstClass == kNarrow && PLIsASCIIDigit(first);
  const bool beginsNumber = secondClass == kNarrow && PLIsASCIIDigit(second);
  if ((endsNumber && IsDayOrMonth(second)) || (IsDayOrMonth(first) && beginsNumber)) {
    spacing.firstSpace = 0.04;
    return spacing;
  }

  // Brackets and quotes that belong to narrow text are spaced like it, outside.
  uint8_t row = firstClass, column = secondClass;
  if (firstClass == kNotAdjusted && secondClass == kWide && ClosesNarrow(first)) row = kNarrow;
  if (firstClass == kWide && secondClass == kNotAdjusted && OpensNarrow(second)) column = kNarrow;
  if (second == kOpeningSingle && row == kNarrow) {
    column = kNarrow;
    spacing.trimSecond = false;
  } else if (first == kClosingSingle && column == kNarrow) {
    row = kNarrow;
    spacing.trimFirst = false;
  }
  if (isTraditional) {
    if ((first == kOpeningSingle || first == kOpeningDouble) && IsOpening(secondClass)) {
      spacing.trimSecond = false;
    } else if ((second == kClosingSingle || second == kClosingDouble) && IsClosing(firstClass)) {
      spacing.trimFirst = false;
    }
  }
  const auto& values =
      kSpacingValues[kTable[int(language) - int(QLCompositionLanguage::Japanese)][row][column]];
  spacing.firstSpace = values.first;
  spacing.secondSpace = values.second;
  const bool isAfterComma = !isTraditional && firstClass == kStop && isInEngineClass(first, Engine::kComma);
  if (isAfterComma && (IsOpening(secondClass) || column == kNarrow)) {
    spacing.firstSpace = 0.4;
    spacing.secondSpace = 0;
  }
  return spacing;
}

bool Rules::ShouldGlyphImageLeftFlush(QLCompositionLanguage language, bool isVertical, char32_t character,
                                      bool* isBracket) {
  const CharacterClass ofClass = GetCharacterClass(character, language, isVertical);
  if (isBracket) *isBracket = Engine::GetCharacterClass(character) == Engine::kOpeningAngle;
  return IsOpening(ofClass);
}

bool Rules::ShouldGlyphImageRightFlush(QLCompositionLanguage language, bool isVertical, char32_t character,
                                       bool* isBracket) {
  const CharacterClass ofClass = GetCharacterClass(character, language, isVertical);
  if (isBracket) *isBracket = Engine::GetCharacterClass(character) == Engine::kClosingAngle;
  return ofClass == kClosingBracket || ofClass == kStop;
}
