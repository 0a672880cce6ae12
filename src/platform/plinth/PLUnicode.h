// Code point predicates, and UTF-16 encoding and decoding.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

constexpr bool PLIsASCIILetter(char32_t c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }
constexpr bool PLIsASCIIDigit(char32_t c) { return c >= '0' && c <= '9'; }
constexpr int PLHexDigitValue(char32_t c) {  // -1 when it is none
  if (PLIsASCIIDigit(c)) return int(c - '0');
  return (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? int((c | 0x20) - 'a' + 10) : -1;
}

constexpr long kPLCharacterCount = 0x110000;  // of all code points

constexpr bool PLIsHighSurrogate(char32_t unit) { return (unit & 0xFFFFFC00) == 0xD800; }
constexpr bool PLIsLowSurrogate(char32_t unit) { return (unit & 0xFFFFFC00) == 0xDC00; }
constexpr char32_t PLCombineSurrogates(char16_t high, char16_t low) {
  return 0x10000 + ((char32_t(high) - 0xD800) << 10) + (char32_t(low) - 0xDC00);
}

constexpr char32_t kZWNJ = 0x200C, kZWJ = 0x200D;

// Asks for one of several forms of the character before it. The first two ask for text or emoji presentation.
constexpr char32_t kTextSelector = 0xFE0E, kEmojiSelector = 0xFE0F;
constexpr bool PLIsVariationSelector(char32_t c) {
  return (c >= 0xFE00 && c <= 0xFE0F) || (c >= 0xE0100 && c <= 0xE01EF);
}
constexpr bool PLIsSkinTone(char32_t c) { return c >= 0x1F3FB && c <= 0x1F3FF; }  // of the emoji before it

// Writes one or two units and returns how many.
constexpr size_t PLEncodeUTF16(char32_t character, char16_t* units) {
  if (character < 0x10000) {
    units[0] = char16_t(character);
    return 1;
  }
  units[0] = char16_t(0xD7C0 + (character >> 10));
  units[1] = char16_t(0xDC00 + (character & 0x3FF));
  return 2;
}

// The code point at the index, which moves past it. A lone surrogate is returned as it is.
constexpr char32_t PLNextCodePoint(std::u16string_view units, size_t& index) {
  const char16_t unit = units[index++];
  if (PLIsHighSurrogate(unit) && index < units.size() && PLIsLowSurrogate(units[index])) {
    return PLCombineSurrogates(unit, units[index++]);
  }
  return unit;
}

bool PLDecodeUTF8(std::string_view text, std::u16string& units);  // false when the text is not valid
std::string PLEncodeUTF8(std::u16string_view units);              // lone surrogates become U+FFFD
