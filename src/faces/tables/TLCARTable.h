// The 'lcar' table, formats 0 and 1: ligature caret positions, as distances or control points.
#pragma once

#include "platform/facereader/TableView.h"

class TLCARTable {
 public:
  enum class Format : uint16_t { Distances = 0, ControlPoints = 1 };

  explicit TLCARTable(TableView table) : fTable(table), fHeader(table.record<Header>()) {}

  // Without even a header it leaves the answer to the 'GDEF' table.
  explicit operator bool() const { return fHeader; }
  Format ValueFormat() const { return Format(uint16_t(fHeader->format)); }
  // Signed font units or indices of control points; none where the table is damaged.
  Array<BE16> GetLigatureCaretPositions(uint16_t glyph) const;

 private:
  struct Header {
    BE32 version;
    BE16 format;
  };

  TableView fTable;
  const Header* fHeader;
};
