// Percent-encoding of URLs: "%20" for a space.
#pragma once

#include <string>
#include <string_view>

#include "platform/plinth/PLUnicode.h"

// Whether a character may stand in a URL's text; the escape sign and the brackets around its
// parts ("#", "[", "]") only may where they have that meaning.
constexpr bool PLIsPlainInURL(char32_t c) {
  return PLIsASCIILetter(c) || PLIsASCIIDigit(c) ||
         (c < 0x80 && c != 0 &&
          std::string_view("-._~:/?@!$&'()*+,;=").find(char(c)) != std::string_view::npos);
}

// Escapes each byte that may not stand in a URL, and those of `also`.
std::string PLEscapeBytes(std::string_view bytes, std::string_view also = {});
// An escape that is damaged or cut short stays as it is.
std::string PLUnescapeBytes(std::string_view text);
