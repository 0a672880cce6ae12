/*
 * Splits a font URL into file and face: the fragment gives the PostScript name, the host or the
 * path gives the file.
 */
#include "platform/faceledger/FontLocation.h"

#include <algorithm>

#include "platform/tracery/DRFontURL.h"

FontLocation FontLocationOf(const PLURL* url) {
  FontLocation location;
  if (!url) return location;
  for (auto& [key, value] : DRFontURLGetItems(url->fragment())) {
    if (key == kDRFontURLName) location.postScriptName = std::move(value);
  }
  std::replace(location.postScriptName.begin(), location.postScriptName.end(), '/', ';');
  const auto host = url->netLocation();
  std::string memory = host ? host->utf8() : std::string();
  // The host is tested before the path, so an in-memory location wins over a file path.
  location.isInMemory = memory.starts_with(kDRFontURLInMemory);
  if (location.isInMemory) {
    location.file = std::move(memory);
  } else if (url->isFile()) {
    location.file = url->path();
  }
  return location;
}
