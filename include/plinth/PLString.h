// Text, kept as UTF-16 units.
#pragma once

#include <plinth/PLBase.h>

#include <string>

extern "C" {
PL_EXPORT PLTypeID PLStringGetTypeID();

// Null when the text is not valid UTF-8. Without a length it ends at its zero byte.
PL_EXPORT PLStringRef PLStringCreateWithUTF8(const char* text, PLIndex length = -1);
PL_EXPORT PLStringRef PLStringCreateWithUTF16(const char16_t* units, PLIndex length);

PL_EXPORT PLIndex PLStringGetLength(PLStringRef string);         // in units
PL_EXPORT const char16_t* PLStringGetUnits(PLStringRef string);  // they live as long as the string

// The length of the text in bytes. Text and a zero byte are written when they fit into the buffer.
PL_EXPORT PLIndex PLStringGetUTF8(PLStringRef string, char* buffer, PLIndex size);
}

inline std::string PLStringAsUTF8(PLStringRef string) {
  std::string text(static_cast<size_t>(PLStringGetUTF8(string, nullptr, 0)), '\0');
  PLStringGetUTF8(string, text.data(), static_cast<PLIndex>(text.size()) + 1);
  return text;
}
