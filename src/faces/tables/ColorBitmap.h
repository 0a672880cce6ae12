// What the readers of bitmap strikes find for a glyph.
#pragma once

#include <tracery/DRGeometry.h>

#include "platform/facereader/TableView.h"

struct ColorBitmap {
  TableView image;       // encoded; empty when the record is too short to hold one
  uint32_t graphicType;  // 'png ', 'jpg ', 'tiff', 'emjc' or one that is not drawn
  DRPoint origin;        // the lower left corner, in pixels of the strike
  uint32_t offset;       // of the record in its table: glyphs that share an image have the same
  double strikeSize;     // pixels to the em
  bool isFlipped = false;
};
