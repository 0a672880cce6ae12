// FreeType's face of a font, for outlines and for the formats that have no tables.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <mutex>
#include <vector>

#include "platform/facereader/OutlineCache.h"
#include "platform/facereader/TableView.h"

// Opened on first use, since names, maps and widths do without. One thread at a time may use it.
class FreeTypeFace {
 public:
  // The bytes must outlive the face. Without coordinates it stays at the standard ones.
  FreeTypeFace(TableView file, unsigned index, std::vector<double> coordinates);
  ~FreeTypeFace();

  class Lock {
   public:
    explicit Lock(const FreeTypeFace& face)
        : fLock(face.fMutex), fFace(face.fFace), fOutlines(face.fOutlines) {}
    explicit operator bool() const { return fFace; }  // false for a damaged font
    operator FT_Face() const { return fFace; }
    FT_Face operator->() const { return fFace; }
    OutlineCache& outlines() const { return fOutlines; }

   private:
    std::lock_guard<std::mutex> fLock;
    const FT_Face& fFace;
    OutlineCache& fOutlines;
  };
  Lock lock() const;

 private:
  void open() const;

  const TableView fFile;
  const unsigned fIndex;
  const std::vector<double> fCoordinates;
  mutable std::once_flag fOpened;
  mutable std::mutex fMutex;
  mutable FT_Face fFace = nullptr;
  mutable OutlineCache fOutlines;
};
