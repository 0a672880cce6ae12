// The OpenType item variation store, shared by 'HVAR', 'VVAR', 'MVAR', 'GDEF' and 'BASE'.
#pragma once

#include <span>
#include <vector>

#include "platform/facereader/TableView.h"

class ItemVariationStore {
 public:
  // The font's normalized coordinates in 2.14 numbers, one for each axis.
  using Coordinates = std::span<const int16_t>;

  // Where on one axis a region lies: it counts fully at the peak and not at all outside start and end.
  struct RegionAxisCoordinates {
    BEI16 start, peak, end;
    double ComputeScalar(int16_t coordinate) const;
  };
  static_assert(sizeof(RegionAxisCoordinates) == 6);

  // False, with a store that changes nothing, when the table does not fit. No table is no fault.
  bool Initialize(TableView table);

  double ComputeScalar(size_t region, Coordinates coordinates) const;
  // In font units, not rounded. The scalars of all regions may be handed in, computed once.
  double ValueForDeltaSet(uint16_t outer, uint16_t inner, Coordinates coordinates,
                          const double* scalars = nullptr) const;
  // The same for a VariationIndex table, at an offset from its parent. No offset and Device tables, which
  // only hint pixels, give 0.
  double ValueForDevice(TableView parent, uint16_t offset, Coordinates coordinates) const;

 private:
  friend class InstanceDeltas;

  TableView fTable;
  size_t fRegionCount = 0;
  size_t fAxisCount = 0;
  Array<RegionAxisCoordinates> fRegions;  // all axes of a region, then those of the next
  Array<BE32> fDataOffsets;
};

// A store at one instance of the font, with the scalars of its regions computed once.
class InstanceDeltas {
 public:
  InstanceDeltas() = default;
  // Normalized coordinates in 16.16, one for each axis. An unreadable store has no deltas.
  InstanceDeltas(TableView store, std::span<const int32_t> normalized);

  double delta(unsigned outer, unsigned inner) const;

 private:
  ItemVariationStore fStore;
  std::vector<double> fScalars;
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

// The scalar of a variation region at a coordinate of one axis: 1 at its peak, 0 outside it.
double RegionScalar(double coordinate, double start, double peak, double end);
