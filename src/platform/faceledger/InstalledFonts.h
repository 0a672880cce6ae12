// The fonts in the system's font folders, as fontconfig's cache tells them.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/faceledger/FaceSource.h"

struct InstalledFonts {
  std::shared_ptr<FcConfig> configuration;  // the system's rules for families and languages
  std::shared_ptr<const FaceSource> faces;
  std::map<std::string, std::string> folders;  // those that were searched, and their versions
  bool isComplete = true;  // false when the process had no file descriptor left to look for fonts

  bool isCurrent() const;  // no font has come or gone since
};

// From the configured folders, or from these when there are any. No font is opened that the cache has.
InstalledFonts LoadInstalledFonts(const std::vector<std::string>& folders);
