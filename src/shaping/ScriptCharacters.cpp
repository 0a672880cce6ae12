#include "shaping/ScriptCharacters.h"

#include <unicode/uchar.h>

bool IsRightAssociative(char32_t character) {
  if (character < 0x80) return character == '(' || character == '[' || character == '{';
  constexpr char32_t kDottedCircle = 0x25CC;
  // Operators that describe an ideograph by its parts, which follow them.
  constexpr char32_t kFirstUnaryOperator = 0x2FFE, kLastUnaryOperator = 0x2FFF;
  const auto code = UChar32(character);
  return character == kDottedCircle ||
         (character >= kFirstUnaryOperator && character <= kLastUnaryOperator) ||
         u_getIntPropertyValue(code, UCHAR_BIDI_PAIRED_BRACKET_TYPE) == U_BPT_OPEN ||
         u_hasBinaryProperty(code, UCHAR_IDS_BINARY_OPERATOR) ||
         u_hasBinaryProperty(code, UCHAR_IDS_TRINARY_OPERATOR);
}
