// The characters behind which a line must end (UAX #14: BK, CR, LF and NL).
#pragma once

constexpr bool PLEndsLine(char32_t character) {
  return (character >= '\n' && character <= '\r') || character == 0x85 || character == 0x2028 ||
         character == 0x2029;
}
