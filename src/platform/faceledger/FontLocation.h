// What a font URL says: a file or a font in memory, and perhaps one face of it.
#pragma once

#include <string>

#include "platform/plinth/PLURL.h"

struct FontLocation {
  std::string file;            // the path, or the location that stands for a font in memory; "" for neither
  std::string postScriptName;  // "": every face of the file
  bool isInMemory = false;
};

FontLocation FontLocationOf(const PLURL* url);
