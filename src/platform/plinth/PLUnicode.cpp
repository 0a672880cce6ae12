/*
 * Converts whole texts between UTF-8 and UTF-16, one code point at a time. Decoding gives up at
 * the first malformed sequence, while encoding replaces what it cannot express and goes on.
 */
#include "platform/plinth/PLUnicode.h"

#include <unicode/utf8.h>

bool PLDecodeUTF8(std::string_view text, std::u16string& units) {
  units.clear();
  // No UTF-8 sequence yields more units than it has bytes, so this is enough room.
  units.reserve(text.size());
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
  const size_t length = text.size();
  for (size_t i = 0; i < length;) {
    UChar32 character;
    U8_NEXT(bytes, i, length, character);
    // The units decoded so far stay in the output, so it is meaningful only when true is returned.
    if (character < 0) return false;
    char16_t encoded[2];
    units.append(encoded, PLEncodeUTF16(char32_t(character), encoded));
  }
  return true;
}

std::string PLEncodeUTF8(std::u16string_view units) {
  std::string text;
  text.reserve(units.size());
  for (size_t i = 0; i < units.size();) {
    char32_t character = PLNextCodePoint(units, i);
    // Proper pairs are already joined by PLNextCodePoint, so a surrogate seen here is a lone one,
    // which UTF-8 may not contain.
    if (PLIsHighSurrogate(character) || PLIsLowSurrogate(character)) character = 0xFFFD;
    uint8_t bytes[4];
    size_t count = 0;
    U8_APPEND_UNSAFE(bytes, count, character);
    text.append(reinterpret_cast<const char*>(bytes), count);
  }
  return text;
}
