// Locations of files and fonts.
#pragma once

#include <plinth/PLBase.h>

#include <string>

extern "C" {
PL_EXPORT PLTypeID PLURLGetTypeID();
PL_EXPORT PLURLRef PLURLCreateWithString(PLStringRef text);  // null when it is not a URL's text
PL_EXPORT PLURLRef PLURLCreateWithPath(const char* path, bool isDirectory = false);

PL_EXPORT PLStringRef PLURLGetString(PLURLRef url);
// The length of the file's path in bytes, 0 when the URL has none. Path and a zero byte are written
// when they fit into the buffer.
PL_EXPORT PLIndex PLURLGetPath(PLURLRef url, char* buffer, PLIndex size);
}

inline std::string PLURLPath(PLURLRef url) {
  std::string path(static_cast<size_t>(PLURLGetPath(url, nullptr, 0)), '\0');
  PLURLGetPath(url, path.data(), static_cast<PLIndex>(path.size()) + 1);
  return path;
}
