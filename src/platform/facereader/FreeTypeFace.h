// FreeType's face of a font, for outlines and for the formats that have no tables.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <atomic>
#include <mutex>
#include <vector>

#include "platform/facereader/OutlineCache.h"
#include "platform/facereader/TableView.h"

// Opened on first use, since names, maps and widths do without. One thread at a time may use it. FreeType
// keeps some 60 KB for each, so only those that were used last stay open.
class FreeTypeFace {
 public:
  // The bytes must outlive the face. Without coordinates it stays at the standard ones.
  FreeTypeFace(TableView file, unsigned index, const std::vector<double>& coordinates);
  ~FreeTypeFace();

  class Lock {
   public:
    explicit Lock(const FreeTypeFace& face)
        : fLock(face.fMutex), fFace(face.opened()), fOutlines(face.fOutlines) {}
    explicit operator bool() const { return fFace; }  // false for a damaged font
    operator FT_Face() const { return fFace; }
    FT_Face operator->() const { return fFace; }
    OutlineCache& outlines() const { return fOutlines; }

   private:
    std::lock_guard<std::mutex> fLock;
    const FT_Face fFace;
    OutlineCache& fOutlines;
  };
  Lock lock() const { return Lock(*this); }
  // For whoever uses it without a lock: it stays open, and is null for a damaged font.
  FT_Face permanent() const;

 private:
  FT_Face opened() const;
  void open() const;
  bool closeUnlessLocked() const;

  const TableView fFile;
  const unsigned fIndex;
  mutable std::vector<FT_Fixed> fCoordinates;  // which FreeType takes as not const
  mutable std::mutex fMutex;
  mutable FT_Face fFace = nullptr;
  mutable bool fIsDamaged = false;
  mutable std::atomic<uint64_t> fLastUse = 0;
  mutable OutlineCache fOutlines;
};
