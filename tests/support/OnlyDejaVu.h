// A machine with fewer fonts than this one.
#pragma once

#include <cstdlib>
#include <filesystem>

#include "platform/faceledger/FaceLedger.h"

// Those of the smallest package: three families, regular and bold.
inline void InstallOnlyDejaVu() {
  const std::filesystem::path folder = std::string(getenv("XDG_DATA_HOME")) + "/only";
  std::filesystem::create_directory(folder);
  for (const std::string family : {"DejaVuSans", "DejaVuSerif", "DejaVuSansMono"}) {
    for (const std::string& file : {family + ".ttf", family + "-Bold.ttf"})
      std::filesystem::create_symlink("/usr/share/fonts/truetype/dejavu/" + file, folder / file);
  }
  XTSetFontFolders({folder});
}
