#pragma once

#include <plinth/PLBase.h>

#include <algorithm>
#include <string_view>

// Gives text to a caller's buffer, whole with a zero byte or not at all, and tells its length.
inline PLIndex WriteOut(std::string_view text, char* buffer, PLIndex size) {
  const auto length = PLIndex(text.size());
  if (buffer && length < size) *std::copy(text.begin(), text.end(), buffer) = '\0';
  return length;
}
