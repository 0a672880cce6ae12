// The ValueRecord of 'GPOS': adjustments of a glyph's placement and advance.
#pragma once

#include <bit>
#include <optional>

#include "faces/tables/GDEF.h"

namespace OTL {

class ValueRecord {
 public:
  // The bits of a ValueFormat. A record has a number for each bit that is set, in this order.
  enum Field : uint16_t { kXPlacement = 0x1, kYPlacement = 0x2, kXAdvance = 0x4, kYAdvance = 0x8 };
  static constexpr int kDeviceShift = 4;  // from a field to its Device or VariationIndex offset

  ValueRecord() = default;
  // The record stands at an offset from its parent, from which its own offsets count.
  ValueRecord(TableView parent, size_t at, uint16_t format) : fParent(parent), fAt(at), fFormat(format) {}

  static size_t SizeOf(uint16_t format) { return size_t(std::popcount(format)) * sizeof(BE16); }
  bool Fits() const { return fParent.holds(fAt, SizeOf(fFormat)); }
  uint16_t Format() const { return fFormat; }
  // In font units; 0 when the record has no such field.
  double Value(Field field, const GDEF& gdef, ItemVariationStore::Coordinates coordinates) const {
    double value = fFormat & field ? fParent.i16(OffsetOf(field)) : 0;
    const auto device = uint16_t(field << kDeviceShift);
    if (fFormat & device && !coordinates.empty())
      value += gdef.Variations().ValueForDevice(fParent, fParent.u16(OffsetOf(device)), coordinates);
    return value;
  }

 private:
  size_t OffsetOf(uint16_t field) const { return fAt + SizeOf(fFormat & (field - 1)); }

  TableView fParent;
  size_t fAt = 0;
  uint16_t fFormat = 0;
};

// The record of a single adjustment subtable (type 1) for a glyph, by its coverage index.
std::optional<ValueRecord> FindSinglePosValue(TableView subtable, size_t coverageIndex);

}  // namespace OTL
