// Bitmap strikes of PNG images, from a font's 'CBLC' (locations) and 'CBDT' (data) tables, in the form that
// those of 'sbix' have. Unreadable tables have none.
#pragma once

#include <optional>

#include "faces/tables/ColorBitmap.h"

class CBDTStrikes {
 public:
  CBDTStrikes(TableView locations, TableView data) : fLocations(locations), fData(data) {}

  struct Bitmap : ColorBitmap {
    DRSize size;  // in pixels, as the glyph's metrics have it
  };
  // From the smallest strike that has the glyph in so many pixels to the em, else from the largest.
  std::optional<Bitmap> Find(uint16_t glyph, double targetSize) const;

 private:
  TableView fLocations, fData;
};
