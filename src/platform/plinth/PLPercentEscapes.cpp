/*
 * Turns bytes into percent escapes and back, one byte at a time, so a UTF-8 character of several
 * bytes becomes several escapes.
 */
#include "platform/plinth/PLPercentEscapes.h"

#include "platform/plinth/PLText.h"

std::string PLEscapeBytes(std::string_view bytes, std::string_view also) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  text.reserve(bytes.size());
  for (char c : bytes) {
    // As a signed char, a byte from 0x80 on could be negative and index before the digits.
    const auto byte = static_cast<unsigned char>(c);
    if (PLIsPlainInURL(byte) && also.find(c) == std::string_view::npos) {
      text += c;
    } else {
      text += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    }
  }
  return text;
}

std::string PLUnescapeBytes(std::string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    // Both digits must exist: "%4" at the end stays as it is, while "%41" gives "A".
    if (text[i] == '%' && i + 2 < text.size()) {
      const int high = PLHexDigitValue(static_cast<unsigned char>(text[i + 1]));
      const int low = PLHexDigitValue(static_cast<unsigned char>(text[i + 2]));
      if (high >= 0 && low >= 0) {
        bytes += char(high << 4 | low);
        // Skips the two digits; the loop itself steps over the sign.
        i += 2;
        continue;
      }
    }
    bytes += text[i];
  }
  return bytes;
}

TPLRef<PLString> PLStringRemovePercentEscapes(const PLString* string) {
  return string ? PLString::MakeUTF8(PLUnescapeBytes(string->utf8())) : nullptr;
}
