// The fonts in the system's font folders, as fontconfig's cache tells them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/faceledger/FaceSource.h"

struct InstalledFonts {
  std::shared_ptr<FcConfig> configuration;  // the system's rules for families and languages
  std::shared_ptr<const FaceSource> faces;
  bool isComplete = true;  // false when the process had no file descriptor left to look for fonts
};

// From the configured folders, or from these when there are any. No font is opened that the cache has.
InstalledFonts LoadInstalledFonts(const std::vector<std::string>& folders);
