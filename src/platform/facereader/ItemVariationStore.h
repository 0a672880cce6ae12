// Differences to a table's numbers at a font's variation coordinates.
#pragma once

#include <span>
#include <vector>

#include "platform/facereader/TableView.h"

// The store that 'HVAR', 'MVAR' and the layout tables have in common.
class ItemVariationStore {
 public:
  ItemVariationStore() = default;
  // Coordinates in 16.16, one for each axis. An unreadable store changes nothing.
  ItemVariationStore(TableView store, std::span<const int32_t> normalized);

  double delta(unsigned outer, unsigned inner) const;

 private:
  TableView fStore;
  Array<BE32> fDataOffsets;
  std::vector<float> fScalars;  // how much each region counts at the coordinates
};

// Which entry of a store a glyph has: 'HVAR' and 'VVAR' may share entries between glyphs.
class DeltaSetIndexMap {
 public:
  DeltaSetIndexMap() = default;
  explicit DeltaSetIndexMap(TableView map);

  struct Index {
    unsigned outer, inner;
  };
  Index operator[](unsigned glyph) const;

 private:
  TableView fEntries;
  unsigned fCount = 0;  // 0: each glyph has the entry of its number
  unsigned fEntrySize = 1;
  unsigned fInnerBits = 16;
};

// How much a region counts at a coordinate of one axis: 1 at its peak, 0 outside it.
double RegionScalar(double coordinate, double start, double peak, double end);
