// Reads fonts that fontconfig has not listed: files and data that a program registers.
#pragma once

#include <memory>
#include <string>

#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FaceSource.h"

inline const FcChar8* FcText(const std::string& text) {
  return reinterpret_cast<const FcChar8*>(text.c_str());
}

struct FontFileContents {
  std::shared_ptr<const FaceSource> faces;  // null when the file is not fit for use
  QLFontManagerError error = kXTNoError;
};
FontFileContents ReadFontFile(const std::string& path);

// Null when the data holds no sound font with a name.
std::shared_ptr<const FaceSource> ReadFontData(const PLData* data);
std::shared_ptr<const FaceSource> ReadInMemoryFont(const DRFont* font);
