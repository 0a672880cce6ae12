// Where carets stand inside ligatures, from a font's 'lcar' table.
#pragma once

#include "platform/facereader/TableView.h"

// Not built yet: the reader of 'lcar' tables. An absent one leaves the answer to the 'GDEF' table.
class TLCARTable {
 public:
  enum class Format : uint16_t { Distances = 0, ControlPoints = 1 };

  explicit TLCARTable(TableView) {}

  explicit operator bool() const { return false; }
  Format ValueFormat() const { return Format::Distances; }
  Array<BE16> GetLigatureCaretPositions(uint16_t) const { return {}; }
};
