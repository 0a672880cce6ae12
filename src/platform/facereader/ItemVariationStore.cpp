#include "platform/facereader/ItemVariationStore.h"

#include <algorithm>

#include "platform/facereader/Fixed.h"

namespace {

struct StoreHeader {
  BE16 format;
  BE32 regionsOffset;
  BE16 dataCount;
};
static_assert(sizeof(StoreHeader) == 8);

struct RegionAxis {  // 2.14
  BEI16 start;
  BEI16 peak;
  BEI16 end;
};
static_assert(sizeof(RegionAxis) == 6);

struct DataHeader {
  BE16 itemCount;
  BE16 wideCount;
  BE16 regionCount;
};
static_assert(sizeof(DataHeader) == 6);

constexpr unsigned kLongDeltas = 0x8000;  // wide ones have four bytes, the others two

double DoubleOf2Dot14(int16_t value) { return value / 16384.0; }

}  // namespace

double RegionScalar(double coordinate, double start, double peak, double end) {
  const bool counts = peak != 0 && start <= peak && peak <= end && !(start < 0 && end > 0);
  if (!counts || coordinate == peak) return 1;
  if (coordinate <= start || coordinate >= end) return 0;
  return coordinate < peak ? (coordinate - start) / (peak - start) : (end - coordinate) / (end - peak);
}

ItemVariationStore::ItemVariationStore(TableView store, std::span<const int32_t> normalized) {
  const auto* header = store.record<StoreHeader>();
  if (!header || header->format != 1) return;
  const TableView regions = store.from(header->regionsOffset);
  const size_t axisCount = regions.u16(0);
  if (axisCount != normalized.size()) return;
  const auto axes = regions.array<RegionAxis>(4, axisCount * regions.u16(2));
  for (size_t at = 0; at + axisCount <= axes.size() && axisCount; at += axisCount) {
    double scalar = 1;
    for (size_t i = 0; i < axisCount; ++i) {
      const RegionAxis& axis = axes[at + i];
      scalar *= RegionScalar(DoubleOf(normalized[i]), DoubleOf2Dot14(axis.start), DoubleOf2Dot14(axis.peak),
                             DoubleOf2Dot14(axis.end));
    }
    fScalars.push_back(float(scalar));
  }
  fStore = store;
  fDataOffsets = store.arrayThatFits<BE32>(sizeof(StoreHeader), header->dataCount);
}

double ItemVariationStore::delta(unsigned outer, unsigned inner) const {
  if (outer >= fDataOffsets.size()) return 0;
  const TableView data = fStore.from(fDataOffsets[outer]);
  const auto* header = data.record<DataHeader>();
  if (!header || inner >= header->itemCount) return 0;
  const size_t regionCount = header->regionCount;
  const auto regions = data.array<BE16>(sizeof(DataHeader), regionCount);
  const size_t wideCount = header->wideCount & ~kLongDeltas;
  const size_t narrowSize = header->wideCount & kLongDeltas ? 2 : 1;
  if (wideCount > regionCount) return 0;
  const size_t rowSize = narrowSize * (regionCount + wideCount);
  const TableView row = data.part(sizeof(DataHeader) + 2 * regionCount + inner * rowSize, rowSize);

  double delta = 0;
  for (size_t i = 0, at = 0; i < regions.size() && !row.empty(); ++i) {
    const bool isWide = i < wideCount;
    const size_t size = isWide ? 2 * narrowSize : narrowSize;
    const int32_t value = size == 4 ? row.i32(at) : size == 2 ? row.i16(at) : int8_t(row.u8(at));
    const size_t region = regions[i];
    if (region < fScalars.size()) delta += value * double(fScalars[region]);
    at += size;
  }
  return delta;
}

DeltaSetIndexMap::DeltaSetIndexMap(TableView map) {
  const unsigned format = map.u8(0), entryFormat = map.u8(1);
  if (map.empty() || format > 1) return;
  fEntrySize = (entryFormat >> 4 & 0x3) + 1;
  fInnerBits = (entryFormat & 0xF) + 1;
  fEntries = map.from(format == 0 ? 4 : 6);
  const size_t count = format == 0 ? map.u16(2) : map.u32(2);
  fCount = unsigned(std::min(count, fEntries.size() / fEntrySize));
}

DeltaSetIndexMap::Index DeltaSetIndexMap::operator[](unsigned glyph) const {
  if (fCount == 0) return {0, glyph};
  const size_t at = size_t(std::min(glyph, fCount - 1)) * fEntrySize;  // the last entry is for the rest
  unsigned entry = 0;
  for (size_t i = 0; i < fEntrySize; ++i) entry = entry << 8 | fEntries.u8(at + i);
  return {entry >> fInnerBits, entry & ((1u << fInnerBits) - 1)};
}
