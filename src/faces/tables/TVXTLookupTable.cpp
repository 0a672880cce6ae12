/*
 * Reads a lookup table in place and finds the value that a glyph maps to. The constructor sets the
 * format only once the header and what it counts have passed its checks, and the lookups and
 * Iterate switch on that format, so a rejected table yields nothing. Searches in formats 2, 4 and
 * 6 go through FirstUnitFrom, which bisects if PrepareSearches was called and found the units in
 * order, and otherwise walks them. Iterate goes the other way and reports the mappings themselves.
 */
#include "faces/tables/TVXTLookupTable.h"

#include <algorithm>
#include <ranges>

namespace {

struct TrimmedArrayHeader {
  BE16 format, firstGlyph, glyphCount;
};
struct VectorHeader {
  BE16 format, unitSize, firstGlyph, glyphCount;
};

}  // namespace

TVXTLookupTable::TVXTLookupTable(TableView table) : fTable(table) {
  const uint16_t format = table.u16(0);
  size_t values = 0;
  switch (format) {
    // This array has no count of its own, so fCount stays 0 and the range check below asks only
    // for the format word.
    case kSimpleArray:
      values = kSimpleValues;
      break;
    case kSegmentSingle:
    case kSegmentArray:
    case kSingleTable:
      fUnitSize = table.header<Units>().size;
      fCount = table.header<Units>().count;
      values = sizeof(Units);
      break;
    case kTrimmedArray:
      fFirst = table.header<TrimmedArrayHeader>().firstGlyph;
      fCount = table.header<TrimmedArrayHeader>().glyphCount;
      values = kTrimmedValues;
      break;
    case kVector:
      fUnitSize = table.header<VectorHeader>().unitSize;
      fFirst = table.header<VectorHeader>().firstGlyph;
      fCount = table.header<VectorHeader>().glyphCount;
      values = kVectorValues;
      break;
    default:
      return;
  }
  // Without the cast, a unit size and count of 0xFFFF each would overflow int.
  fIsWithinRange = table.holds(values, size_t(fUnitSize) * fCount);
  // An array may not run past glyph 0xFFFF: from a first glyph of 0xFFF0 it can have 16 values but
  // not 17. One that fails here leaves fIsWithinRange set and the format invalid.
  if (fIsWithinRange && (fUnitSize || format != kVector) && fFirst + fCount <= 0x10000) fFormat = format;
}

void TVXTLookupTable::PrepareSearches() {
  if (fFormat != kSegmentSingle && fFormat != kSegmentArray && fFormat != kSingleTable) return;
  fAscends = fUnitSize >= sizeof(Single);
  // Equal keys count as ascending, because bisecting still lands on the first of them, as a walk
  // does.
  for (size_t i = 1; i < fCount && fAscends; ++i) fAscends = UnitAt(i - 1).u16(0) <= UnitAt(i).u16(0);
}

TableView TVXTLookupTable::ValueForGlyph(uint16_t glyph) const {
  switch (fFormat) {
    case kSimpleArray:
      return fTable.part(kSimpleValues + 2 * size_t(glyph), 2);
    case kTrimmedArray:
      return InArray(glyph, kTrimmedValues);
    case kVector:
      return InArray(glyph, kVectorValues);
    case kSingleTable:
      // 0xFFFF is the key of the terminating unit, so it is not searched for.
      return glyph == kEndOfUnits ? TableView() : FindSingle(glyph);
    case kSegmentSingle:
      return glyph == kEndOfUnits ? TableView() : FindSegment(glyph).from(offsetof(Segment, value));
    case kSegmentArray: {
      const TableView unit = glyph == kEndOfUnits ? TableView() : FindSegment(glyph);
      if (!unit) return {};
      const auto& segment = unit.header<Segment>();
      // The offset counts from the start of the lookup table. In a segment that begins at glyph 10
      // with value 100, glyph 13 has its value at 106.
      return fTable.part(segment.value + 2 * size_t(glyph - segment.firstGlyph), 2);
    }
    default:
      return {};
  }
}

TableView TVXTLookupTable::InArray(uint16_t glyph, size_t offset) const {
  if (glyph < fFirst || glyph - fFirst >= fCount) return {};
  return fTable.part(offset + size_t(fUnitSize) * (glyph - fFirst), fUnitSize);
}

std::optional<uint16_t> TVXTLookupTable::NumberForGlyph(uint16_t glyph) const {
  const TableView value = ValueForGlyph(glyph);
  if (!value) return std::nullopt;
  if (fFormat != kVector) return value.u16(0);
  // Values are big-endian, so the last two bytes are the low 16 bits: 00 01 02 03 gives 0x0203.
  return value.size() == 1 ? value.u8(0) : value.u16(value.size() - sizeof(BE16));
}

std::optional<uint32_t> TVXTLookupTable::OffsetForGlyph(uint16_t glyph) const {
  const TableView value = ValueForGlyph(glyph);
  if (!value) return std::nullopt;
  uint32_t number = 0;
  for (const std::byte byte : value.bytes().last(std::min(value.size(), sizeof(number))))
    number = number << 8 | uint32_t(byte);
  return number;
}

// The first unit whose glyph, or last glyph, is not below this one.
TableView TVXTLookupTable::FirstUnitFrom(uint16_t glyph) const {
  if (fUnitSize < sizeof(Single)) return {};
  const auto isBelow = [&](size_t index) { return fTable.u16(sizeof(Units) + index * fUnitSize) < glyph; };
  const auto indices = std::views::iota(0u, unsigned(fCount));
  // With keys 10, 20 and 30, glyph 15 gives index 1. Bisecting needs all keys below the glyph to
  // come first, so unordered units are walked.
  const auto found =
      fAscends ? std::ranges::partition_point(indices, isBelow) : std::ranges::find_if_not(indices, isBelow);
  return found != indices.end() ? UnitAt(*found) : TableView();
}

TableView TVXTLookupTable::FindSegment(uint16_t glyph) const {
  const TableView unit = FirstUnitFrom(glyph);
  const Segment* const segment = unit.record<Segment>();
  // The search compared last glyphs only. With segments 5 to 10 and 20 to 30, glyph 15 reaches the
  // second, which begins above it.
  return segment && segment->firstGlyph <= glyph ? unit : TableView();
}

TableView TVXTLookupTable::FindSingle(uint16_t glyph) const {
  const TableView unit = FirstUnitFrom(glyph);
  const Single* const single = unit.record<Single>();
  return single && single->glyph == glyph ? unit.from(offsetof(Single, value)) : TableView();
}

namespace {

void IterateValues(uint16_t glyph, Array<BE16> values, const TVXTLookupTable::VisitRange& visit) {
  for (const uint16_t value : values) {
    visit(glyph, glyph, value);
    // This wraps to 0 after glyph 0xFFFF, but the callers pass no values beyond that glyph.
    ++glyph;
  }
}

}  // namespace

bool TVXTLookupTable::Iterate(const VisitRange& visit) const {
  switch (fFormat) {
    case kSimpleArray:
      IterateValues(0, fTable.arrayThatFits<BE16>(kSimpleValues, 0x10000), visit);
      return true;
    case kTrimmedArray:
      IterateValues(fFirst, fTable.array<BE16>(kTrimmedValues, fCount), visit);
      return true;
    case kSegmentSingle:
      for (size_t i = 0; i < fCount; ++i)
        if (const auto* unit = UnitAt(i).record<Segment>())
          visit(unit->firstGlyph, unit->lastGlyph, unit->value);
      return true;
    case kSingleTable:
      for (size_t i = 0; i < fCount; ++i)
        if (const auto* unit = UnitAt(i).record<Single>()) visit(unit->glyph, unit->glyph, unit->value);
      return true;
    case kSegmentArray:
      IterateSegmentArray(visit);
      return true;
    default:
      return false;
  }
}

// Glyphs that an earlier segment hides from searches are left out, so overlapping segments cost no more.
void TVXTLookupTable::IterateSegmentArray(const VisitRange& visit) const {
  // One past the last glyph reported. For a glyph below it, a search stops at an earlier segment,
  // so later segments count only from here on.
  size_t next = 0;
  for (size_t i = 0; i < fCount; ++i) {
    const Segment* const segment = UnitAt(i).record<Segment>();
    if (!segment || segment->firstGlyph == kEndOfUnits) return;
    const size_t first = std::max<size_t>(segment->firstGlyph, next), end = segment->lastGlyph + 1u;
    if (first >= end) continue;
    // When 10 to 20 is followed by 15 to 25, the second is reported from 21, which is 12 bytes
    // into its values.
    const size_t offset = segment->value + sizeof(BE16) * (first - segment->firstGlyph);
    IterateValues(uint16_t(first), fTable.array<BE16>(offset, end - first), visit);
    next = end;
  }
}
