/*
 * Works out a tracking amount by interpolating twice, first between point sizes and then between
 * tracks. FindTrackBracket serves both steps: it gives the two neighbours of a value and how far
 * it lies between them. The offsets to the sizes and to each track's values count from the start
 * of the table, not from the track data.
 */
#include "faces/tables/TVXTTrakTable.h"

#include <algorithm>
#include <cmath>

namespace {

struct TrakHeader {
  BE16 majorVersion;
  BE16 minorVersion;
  BE16 format;
  BE16 horizontalOffset;
  BE16 verticalOffset;
};
static_assert(sizeof(TrakHeader) == 10);

struct TrackData {
  BE16 trackCount;
  BE16 sizeCount;
  BE32 sizesOffset;
};
static_assert(sizeof(TrackData) == 8);

struct TrackEntry {
  BEI32 track;  // 16.16
  BE16 nameIndex;
  BE16 valuesOffset;
};
static_assert(sizeof(TrackEntry) == 8);

// Where a value lies between two neighbours of an ascending list. Beyond its ends both are the same one.
struct TrackBracket {
  size_t low = 0;
  size_t high = 0;
  double fraction = 0;

  double Between(double atLow, double atHigh) const { return atLow + fraction * (atHigh - atLow); }
};

template <class FixedAt>
TrackBracket FindTrackBracket(double value, size_t count, const FixedAt& fixedAt) {
  // Converting NaN to an integer is undefined, so it takes the first entry instead.
  if (std::isnan(value)) return {};
  // The list is compared in 16.16, where 12.5 is 819200. The clamp keeps the conversion within
  // int32_t.
  const auto fixed = int32_t(std::clamp(value * 0x1p16, double(INT32_MIN), double(INT32_MAX)));
  size_t high = 0;
  while (high < count && fixedAt(high) < fixed) ++high;
  // The callers make sure that count is not 0, or this would wrap.
  if (high == count) return {count - 1, count - 1};
  if (high == 0 || fixedAt(high) == fixed) return {high, high};
  const double from = float(fixedAt(high - 1)) * 0x1p-16f, to = float(fixedAt(high)) * 0x1p-16f;
  // Between 12 and 24, a value of 15 has the fraction 0.25. Large neighbours that differ as
  // integers can round to the same float, and the test then avoids dividing by zero.
  return {high - 1, high, from == to ? 0 : (value - from) / (to - from)};
}

}  // namespace

double TVXTTrakTable::UnscaledTrackAmountForSize(double pointSize, bool vertical, double track) const {
  const auto* const header = fTable.record<TrakHeader>();
  if (!header || header->majorVersion != 1) return 0;
  const size_t offset = vertical ? header->verticalOffset : header->horizontalOffset;
  // An offset of 0 means that there is no tracking for this direction.
  const auto* const data = offset ? fTable.record<TrackData>(offset) : nullptr;
  if (!data) return 0;
  const auto tracks = fTable.array<TrackEntry>(offset + sizeof(TrackData), data->trackCount);
  const auto sizes = fTable.array<BEI32>(data->sizesOffset, data->sizeCount);
  if (tracks.empty() || sizes.empty()) return 0;

  const auto size = FindTrackBracket(pointSize, sizes.size(), [&](size_t i) { return int32_t(sizes[i]); });
  // The size bracket is the same for every track, so it is found once and applied to the values of
  // both neighbouring tracks.
  const auto amountOf = [&](size_t entry) {
    const auto values = fTable.array<BEI16>(tracks[entry].valuesOffset, sizes.size());
    return size.Between(values[size.low], values[size.high]);
  };
  const auto entry =
      FindTrackBracket(track, tracks.size(), [&](size_t i) { return int32_t(tracks[i].track); });
  return entry.Between(amountOf(entry.low), amountOf(entry.high));
}
