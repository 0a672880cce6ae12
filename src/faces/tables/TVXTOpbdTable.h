// The 'opbd' table, formats 0 and 1: the optical bounds of glyphs, as distances or control points.
#pragma once

#include "faces/tables/TVXTLookupTable.h"

class TVXTOpbdTable {
 public:
  enum class Format : uint16_t { Distances = 0, ControlPoints = 1 };
  // How far the glyph moves to meet a margin on that side, in font units, or the control point that meets it.
  struct SideValues {
    BEI16 left, top, right, bottom;
  };
  static constexpr int16_t kNoControlPoint = -1;

  explicit TVXTOpbdTable(TableView table);

  bool IsValid() const { return bool(fTable); }
  Format ValueFormat() const { return fFormat; }
  const SideValues* GetSideValues(uint16_t glyph) const;  // null when it has none

 private:
  struct Header {
    BE32 version;
    BE16 format;
  };

  TableView fTable;
  TVXTLookupTable fOffsets;
  Format fFormat = Format::Distances;
};
