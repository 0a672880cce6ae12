#include "platform/tracery/DocumentCharacters.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include "platform/plinth/PLUnicode.h"

bool IsSpaceInDocument(std::u16string_view characters) {
  const char16_t first = characters.empty() ? ' ' : characters.front();
  return first <= ' ' || (first >= 0x7F && u_isUWhiteSpace(first));
}

bool IsControlInDocument(char32_t c) { return (c < 0x20 && c != '\t') || (c >= 0x7F && c < 0xA0); }

// Soft hyphens and the like can't be seen. Joiners belong to the spelling, but not in Latin, Greek or
// Cyrillic.
static bool IsUnseen(char32_t c, char16_t before) {
  constexpr char16_t kFirstWithJoiners = 0x590;
  return c == 0xAD || c == 0x200B || c == 0x2060 || (c == kZWNJ && before < kFirstWithJoiners);
}

void AppendForDocument(std::u16string_view characters, std::string& text) {
  constexpr char32_t kReplacementCharacter = 0xFFFD;
  for (size_t next = 0; next < characters.size();) {
    const char16_t before = characters[next > 0 ? next - 1 : 0];
    char32_t character = PLNextCodePoint(characters, next);
    if (character - 0x20 < 0x7F - 0x20) {  // most text
      text.push_back(char(character));
      continue;
    }
    // What stands alone has a glyph of its own, which many viewers would show as U+FFFD without text.
    if (IsControlInDocument(character) || (characters.size() > 1 && IsUnseen(character, before))) continue;
    if (character == '\t') character = ' ';
    // Cairo would take them for invalid text, and draw nothing more into the document.
    if (U_IS_SURROGATE(character) || U_IS_UNICODE_NONCHAR(character)) character = kReplacementCharacter;
    char bytes[U8_MAX_LENGTH];
    int length = 0;
    U8_APPEND_UNSAFE(bytes, length, character);
    text.append(bytes, size_t(length));
  }
}
