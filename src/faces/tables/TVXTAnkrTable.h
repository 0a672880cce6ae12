// Anchor points of glyphs that are no part of their outlines, from a font's 'ankr' table.
#pragma once

#include <tracery/DRGeometry.h>

#include "faces/tables/TVXTLookupTable.h"

class TVXTAnkrTable {
 public:
  explicit TVXTAnkrTable(TPLRef<PLData> table);  // may be null

  bool IsDamaged() const { return fIsDamaged; }
  // In font units; (0, 0) for an anchor that the glyph does not have.
  DRPoint GetControlPointCoordinates(uint16_t glyph, uint16_t anchor) const;

 private:
  struct Header {
    BE16 version;
    BE16 flags;
    BE32 lookupTableOffset;
    BE32 glyphDataTableOffset;
  };
  struct Anchor {
    BEI16 x, y;
  };

  TPLRef<PLData> fData;
  TVXTLookupTable fOffsets;
  TableView fGlyphData;  // for each glyph a 32-bit count and the anchors
  bool fIsDamaged = false;
};
