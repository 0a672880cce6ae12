/*
 * Reads a variable font's axes and named instances, and turns design coordinates into the
 * normalized 16.16 positions that the tables of variations use. One header check stands before
 * both readers, so a table that fails it yields neither axes nor instances. Instances are read
 * against the axes, whose limits their coordinates must obey. Normalizing expects one coordinate
 * for each axis, already inside its range; it scales each side of the standard value on its own
 * and then bends the result through the 'avar' maps.
 */
#include "platform/facereader/DesignSpace.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "platform/facereader/Fixed.h"

namespace {

struct VariationHeader {
  BE32 version;
  BE16 axesOffset;
  BE16 reserved;
  BE16 axisCount;
  BE16 axisSize;
  BE16 instanceCount;
  BE16 instanceSize;
};
static_assert(sizeof(VariationHeader) == 16);

struct AxisRecord {
  BE32 tag;
  BEI32 minimum;
  BEI32 standard;
  BEI32 maximum;
  BE16 flags;
  BE16 nameID;
};
static_assert(sizeof(AxisRecord) == 20);

constexpr uint16_t kHiddenAxis = 0x1;
constexpr unsigned kMostAxes = 64;  // no font has nearly as many

struct InstanceHeader {  // its coordinates follow, and then often the ID of a PostScript name
  BE16 nameID;
  BE16 flags;
};
struct AvarHeader {  // the maps of the axes follow, each behind its count
  BE16 majorVersion, minorVersion, reserved;
  BE16 axisCount;
};
struct AxisValueMap {
  BEI16 from;
  BEI16 to;
};
static_assert(sizeof(InstanceHeader) == 4 && sizeof(AvarHeader) == 8 && sizeof(AxisValueMap) == 4);

// Null when the axes can't be read; the font then counts as static.
const VariationHeader* ReadHeader(TableView fvar) {
  const auto* header = fvar.record<VariationHeader>();
  // The axis size must match exactly, because the axes are read as a plain array with the record's
  // own stride.
  const bool valid = header && header->version >> 16 == 1 && header->axisSize == sizeof(AxisRecord) &&
                     header->axisCount > 0 && header->axisCount <= kMostAxes;
  return valid && fvar.holds(header->axesOffset, header->axisCount * sizeof(AxisRecord)) ? header : nullptr;
}

int32_t Normalized(double value, const FRAxis& axis) {
  // The differences are taken in 64 bits, as two 16.16 values can lie further apart than 32 bits
  // hold. On an axis of 100, 400 and 900, 650 gives 250 / 500 = 0.5, and 250 gives -150 / 300 =
  // -0.5.
  const int64_t distance = int64_t(FixedOf(value)) - FixedOf(axis.standard);
  const double end = distance < 0 ? axis.minimum : axis.maximum;
  const int64_t range = std::abs(int64_t(FixedOf(end)) - FixedOf(axis.standard));
  return range == 0 ? 0 : int32_t(DividedAndRounded(distance * kFixedOne, range));
}

// The line through the pair of mapped points around the value.
int32_t Bent(int32_t value, Array<AxisValueMap> map) {
  // 2.14 to 16.16: 16384 becomes 65536, which is 1.
  const auto fixed = [](int16_t f2dot14) { return int32_t(f2dot14) * 4; };
  // Finds the first point beyond the value. With points 0 to 0, 0.5 to 0.25 and 1 to 1, 0.75 lies
  // in the second pair and becomes 0.25 + 0.25 * 0.75 / 0.5 = 0.625. A value at or past the last
  // point stays as it is, as it does with fewer than two points.
  for (size_t i = 1; i < map.size(); ++i) {
    const int32_t fromEnd = fixed(map[i].from);
    if (value >= fromEnd) continue;
    const int32_t from = fixed(map[i - 1].from), to = fixed(map[i - 1].to);
    // Keeps the divisor positive. Later pairs are reached with the value at or past their start,
    // so just the first can fail here.
    if (fromEnd <= from) return value;
    const int64_t bent =
        to + DividedAndRounded(int64_t(value - from) * (fixed(map[i].to) - to), fromEnd - from);
    return int32_t(std::clamp<int64_t>(bent, -kFixedOne, kFixedOne));
  }
  return value;
}

}  // namespace

std::vector<FRAxis> ReadAxes(TableView fvar) {
  std::vector<FRAxis> axes;
  const VariationHeader* header = ReadHeader(fvar);
  if (!header) return axes;
  for (const AxisRecord& record : fvar.array<AxisRecord>(header->axesOffset, header->axisCount)) {
    FRAxis axis{
        record.tag,    DoubleOf(record.minimum),         DoubleOf(record.standard), DoubleOf(record.maximum),
        record.nameID, (record.flags & kHiddenAxis) != 0};
    // An axis with limits out of order is pinned, not dropped: indexes must still match the
    // coordinates and the 'avar' maps, and std::clamp needs ordered limits.
    if (axis.minimum > axis.standard || axis.standard > axis.maximum)
      axis.minimum = axis.maximum = axis.standard;
    axes.push_back(axis);
  }
  return axes;
}

std::vector<FRNamedInstance> ReadNamedInstances(TableView fvar) {
  std::vector<FRNamedInstance> instances;
  const VariationHeader* header = ReadHeader(fvar);
  if (!header) return instances;
  // With two axes this is 4 + 8 = 12 bytes; an instance size of 14 leaves room for the PostScript
  // name ID.
  const size_t coordinatesEnd = sizeof(InstanceHeader) + header->axisCount * sizeof(BEI32);
  if (header->instanceSize < coordinatesEnd) return instances;
  const std::vector<FRAxis> axes = ReadAxes(fvar);
  TableView records = fvar.from(header->axesOffset + header->axisCount * sizeof(AxisRecord));
  // Stops at the first record that is cut off, whatever the count claims.
  for (unsigned i = 0; i < header->instanceCount && records.size() >= header->instanceSize; ++i) {
    FRNamedInstance instance{records.header<InstanceHeader>().nameID, kNoName, {}};
    if (header->instanceSize >= coordinatesEnd + sizeof(BE16))
      instance.postScriptNameID = records.u16(coordinatesEnd);
    const auto coordinates = records.array<BEI32>(sizeof(InstanceHeader), axes.size());
    for (size_t axis = 0; axis < axes.size(); ++axis) {
      instance.coordinates.push_back(LimitedToAxis(DoubleOf(coordinates[axis]), axes[axis]));
    }
    instances.push_back(std::move(instance));
    records = records.from(header->instanceSize);
  }
  return instances;
}

double LimitedToAxis(double value, const FRAxis& axis) {
  // NaN would pass through std::clamp unchanged.
  if (std::isnan(value)) return axis.standard;
  return DoubleOf(FixedOf(std::clamp(value, axis.minimum, axis.maximum)));
}

std::vector<int32_t> NormalizedCoordinates(std::span<const FRAxis> axes, std::span<const double> coordinates,
                                           TableView avar) {
  std::vector<int32_t> normalized;
  const auto& header = avar.header<AvarHeader>();
  const size_t bentAxes = header.majorVersion == 1 ? size_t(header.axisCount) : 0;
  size_t mapAt = sizeof(header);
  for (size_t i = 0; i < axes.size(); ++i) {
    int32_t value = Normalized(coordinates[i], axes[i]);
    if (i < bentAxes) {
      // The maps differ in length, so each is found by stepping over those before it: one with
      // three points takes 2 + 12 bytes.
      const size_t count = avar.u16(mapAt);
      mapAt += sizeof(BE16);
      value = Bent(value, avar.array<AxisValueMap>(mapAt, count));
      mapAt += count * sizeof(AxisValueMap);
    }
    normalized.push_back(value);
  }
  return normalized;
}
