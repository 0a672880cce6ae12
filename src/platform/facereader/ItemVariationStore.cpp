/*
 * Computes how far a variable font's numbers move at given coordinates. Each region of the design
 * space gets a scalar, the product of its factors on all axes, and a value is the sum of a row's
 * deltas times the scalars of their regions. ItemVariationStore can work the scalars out at each
 * lookup, while InstanceDeltas prepares them once and hands them in. DeltaSetIndexMap supplies the
 * outer and inner numbers that select the row for a glyph. Stores that can't be read end up adding
 * 0.
 */
#include "platform/facereader/ItemVariationStore.h"

#include <algorithm>

#include "platform/facereader/Fixed.h"

namespace {

// The top bit of wordDeltaCount is a flag for wider deltas; the other 15 bits are the count.
constexpr uint16_t kLongWords = 0x8000;

struct StoreHeader {
  BE16 format;
  BE32 regionListOffset;
  BE16 dataCount;  // the offsets of the data follow
};
struct RegionListHeader {
  BE16 axisCount;
  BE16 regionCount;
};
struct DataHeader {  // the numbers of its regions follow, then a row of deltas for each item
  BE16 itemCount;
  BE16 wordDeltaCount;
  BE16 regionCount;
};
// These sizes hold only while the BE types need no alignment: a plain uint32_t would move
// regionListOffset from byte 2 to byte 4.
static_assert(sizeof(StoreHeader) == 8 && sizeof(RegionListHeader) == 4 && sizeof(DataHeader) == 6);

struct VariationIndex {
  static constexpr uint16_t kDeltaFormat = 0x8000;
  BE16 outer, inner;
  BE16 deltaFormat;  // a Device table has its own formats there
};
static_assert(sizeof(VariationIndex) == 6);

struct IndexMapHeader {  // the count follows, in format 1 of 32 bits
  uint8_t format;
  uint8_t entryFormat;
};

// One row of deltas: the first of them are stored in twice the width of the others.
class DeltaRow {
 public:
  DeltaRow(TableView row, size_t wordCount, bool longWords)
      : fRow(row), fWordCount(wordCount), fLong(longWords) {}

  // Each wide delta before the index counts twice. With 2 wide ones, index 3 lies at byte 3 + 2 =
  // 5, or at byte 10 with long words. The cast to int8_t restores the sign, so 0xFF is -1.
  double operator[](size_t index) const {
    const size_t narrow = fLong ? 2 : 1;
    const size_t offset = (index + std::min(index, fWordCount)) * narrow;
    if (index < fWordCount) return fLong ? fRow.i32(offset) : fRow.i16(offset);
    return fLong ? fRow.i16(offset) : int8_t(fRow.u8(offset));
  }

 private:
  TableView fRow;
  size_t fWordCount;
  bool fLong;
};

}  // namespace

double RegionScalar(double coordinate, double start, double peak, double end) {
  // An axis with a peak of 0 or with limits that make no sense is left out: its factor is 1, as 0
  // would silence the whole region.
  const bool counts = peak != 0 && start <= peak && peak <= end && !(start < 0 && end > 0);
  // The peak goes first, as it may coincide with start or end, where the next line would give 0.
  // This also keeps the divisors below from being 0. With 0, 8192 and 16384, both 4096 and 12288
  // give 0.5.
  if (!counts || coordinate == peak) return 1;
  if (coordinate <= start || coordinate >= end) return 0;
  return coordinate < peak ? (coordinate - start) / (peak - start) : (end - coordinate) / (end - peak);
}

double ItemVariationStore::RegionAxisCoordinates::ComputeScalar(int16_t coordinate) const {
  return RegionScalar(coordinate, start, peak, end);
}

bool ItemVariationStore::Initialize(TableView table) {
  *this = {};
  if (!table) return true;
  const auto& header = table.header<StoreHeader>();
  const TableView regions = table.from(header.regionListOffset);
  const auto& [axisCount, regionCount] = regions.header<RegionListHeader>();
  // Widened first, since the product of two 16-bit counts can overflow an int.
  const size_t coordinateCount = size_t(regionCount) * axisCount;
  // Nothing is stored before this check, so a failed store stays as empty as the reset left it.
  if (!table.holds(sizeof(header), header.dataCount * sizeof(BE32)) || header.regionListOffset == 0 ||
      !regions.holds(sizeof(RegionListHeader), coordinateCount * sizeof(RegionAxisCoordinates))) {
    return false;
  }
  fTable = table;
  fRegionCount = regionCount;
  fAxisCount = axisCount;
  fRegions = regions.array<RegionAxisCoordinates>(sizeof(RegionListHeader), coordinateCount);
  fDataOffsets = table.array<BE32>(sizeof(header), header.dataCount);
  return true;
}

double ItemVariationStore::ComputeScalar(size_t region, Coordinates coordinates) const {
  double scalar = 1;
  // Axes without a coordinate count as 1. A factor of 0 settles the product, so the loop ends
  // there.
  for (size_t axis = 0; axis < std::min(fAxisCount, coordinates.size()) && scalar != 0; ++axis) {
    scalar *= fRegions[region * fAxisCount + axis].ComputeScalar(coordinates[axis]);
  }
  return scalar;
}

double ItemVariationStore::ValueForDeltaSet(uint16_t outer, uint16_t inner, Coordinates coordinates,
                                            const double* scalars) const {
  // The pair of 0xFFFF marks an item that doesn't vary.
  if ((outer == 0xFFFF && inner == 0xFFFF) || fDataOffsets[outer] == 0) return 0;
  const TableView data = fTable.from(fDataOffsets[outer]);
  const auto& header = data.header<DataHeader>();
  const size_t regionCount = header.regionCount, wordCount = header.wordDeltaCount & ~kLongWords;
  const bool longWords = header.wordDeltaCount & kLongWords;
  // 3 regions with 1 wide delta make a row of 4 bytes, or of 8 with long words.
  const size_t rowSize = (regionCount + wordCount) * (longWords ? 2 : 1);
  const size_t rows = sizeof(header) + regionCount * sizeof(BE16);
  if (!data.holds(rows, header.itemCount * rowSize) || inner >= header.itemCount || wordCount > regionCount)
    return 0;

  const auto regions = data.array<BE16>(sizeof(header), regionCount);
  const DeltaRow deltas(data.part(rows + inner * rowSize, rowSize), wordCount, longWords);
  double value = 0;
  for (size_t i = 0; i < regionCount; ++i) {
    const uint16_t region = regions[i];
    // Must precede the use of scalars, a bare pointer with room for fRegionCount values. A bad
    // region drops the whole sum instead of returning part of it.
    if (region >= fRegionCount) return 0;
    value += deltas[i] * (scalars ? scalars[region] : ComputeScalar(region, coordinates));
  }
  return value;
}

double ItemVariationStore::ValueForDevice(TableView parent, uint16_t offset, Coordinates coordinates) const {
  if (!offset || coordinates.empty()) return 0;
  const auto& index = parent.from(offset).header<VariationIndex>();
  const bool varies = index.deltaFormat == VariationIndex::kDeltaFormat;
  return varies ? ValueForDeltaSet(index.outer, index.inner, coordinates) : 0;
}

InstanceDeltas::InstanceDeltas(TableView store, std::span<const int32_t> normalized) {
  // Leaving fScalars empty is what marks the deltas as unusable for delta().
  if (!fStore.Initialize(store) || fStore.fAxisCount != normalized.size() || normalized.empty()) return;
  fScalars.assign(fStore.fRegionCount, 1);
  // Regions lie one after another with all their axes: with 2 axes, i = 5 is axis 1 of region 2.
  // Dividing by 4 turns 32768 in 16.16 into 8192, both of them 0.5, and as a double it keeps the
  // finer fraction.
  for (size_t i = 0; i < fStore.fRegions.size(); ++i) {
    const auto& axis = fStore.fRegions[i];
    // 16.16 has two more bits of fraction than the region's 2.14.
    fScalars[i / normalized.size()] *=
        RegionScalar(normalized[i % normalized.size()] / 4.0, axis.start, axis.peak, axis.end);
  }
}

double InstanceDeltas::delta(unsigned outer, unsigned inner) const {
  // Checked before narrowing, because 0x10000 would wrap around to row or table 0.
  if (fScalars.empty() || outer > 0xFFFF || inner > 0xFFFF) return 0;
  return fStore.ValueForDeltaSet(uint16_t(outer), uint16_t(inner), {}, fScalars.data());
}

DeltaSetIndexMap::DeltaSetIndexMap(TableView map) {
  const auto& [format, entryFormat] = map.header<IndexMapHeader>();
  // An empty or unknown map keeps fCount at 0, so each glyph uses its own number.
  if (map.empty() || format > 1) return;
  // Both sizes are stored less one: 0x17 means entries of 2 bytes with 8 inner bits.
  fEntrySize = (entryFormat >> 4 & 0x3) + 1;
  fInnerBits = (entryFormat & 0xF) + 1;
  constexpr size_t kCountAt = sizeof(IndexMapHeader);
  fEntries = map.from(kCountAt + (format == 0 ? sizeof(BE16) : sizeof(BE32)));
  const size_t count = format == 0 ? map.u16(kCountAt) : map.u32(kCountAt);
  // A count larger than the data is cut to the entries that are there.
  fCount = unsigned(std::min(count, fEntries.size() / fEntrySize));
}

DeltaSetIndexMap::Index DeltaSetIndexMap::operator[](unsigned glyph) const {
  if (fCount == 0) return {0, glyph};
  const size_t at = size_t(std::min(glyph, fCount - 1)) * fEntrySize;  // the last entry is for the rest
  // Entries are big-endian, with outer above inner: 0x0203 with 8 inner bits is outer 2, inner 3.
  unsigned entry = 0;
  for (size_t i = 0; i < fEntrySize; ++i) entry = entry << 8 | fEntries.u8(at + i);
  return {entry >> fInnerBits, entry & ((1u << fInnerBits) - 1)};
}
