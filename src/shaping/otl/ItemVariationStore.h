// How much the values of a variable font change at its current coordinates.
#pragma once

#include <span>

#include "platform/facereader/TableView.h"

namespace OTL {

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

 private:
  TableView fTable;
  size_t fRegionCount = 0;
  size_t fAxisCount = 0;
  Array<RegionAxisCoordinates> fRegions;  // all axes of a region, then those of the next
  Array<BE32> fDataOffsets;
};

}  // namespace OTL
