// Bitmap strikes, from a font's 'sbix' table. An unreadable table has none.
#pragma once

#include <optional>

#include "faces/tables/ColorBitmap.h"

class TsbixContext {
 public:
  explicit TsbixContext(TableView table);

  bool AllowsImages() const { return fFlags & kAllowsImages; }
  bool DrawsOutlines() const { return fFlags & kDrawsOutlines; }  // over the images

  // From the first strike that has the glyph in so many pixels to the em, else from the last one that has it.
  std::optional<ColorBitmap> Find(uint16_t glyph, double targetSize) const;

 private:
  enum Flags : uint16_t { kAllowsImages = 0x1, kDrawsOutlines = 0x2 };

  TableView fTable;
  Array<BE32> fStrikeOffsets;
  uint16_t fFlags = 0;
};
