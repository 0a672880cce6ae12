/*
 * Finds a glyph's value in a lookup table of one of several formats. The constructor reads the
 * header and sets fFormat once the units are known to fit, and ValueForGlyph chooses the search by
 * it. Results are views of the value's bytes, empty when a search finds no value for the glyph.
 */
#include "fonts/tables/TVXTLookupTable.h"

TVXTLookupTable::TVXTLookupTable(TableView table) : fTable(table) {
  constexpr uint16_t kTrimmedValues = 6, kVectorValues = 8;
  const uint16_t format = table.u16(0);
  size_t values = 0;
  switch (format) {
    case kSimpleArray:
      // This format has no count, so there is nothing more to check here.
      if (table.size() >= sizeof(BE16)) fFormat = format;
      return;
    case kSegmentSingle:
    case kSegmentArray:
    case kSingleTable:
      fUnitSize = table.u16(2);
      fCount = table.u16(4);
      values = sizeof(Units);
      break;
    case kTrimmedArray:
      fFirst = table.u16(2);
      fCount = table.u16(4);
      values = kTrimmedValues;
      break;
    case kVector:
      fUnitSize = table.u16(2);
      fFirst = table.u16(4);
      fCount = table.u16(6);
      values = kVectorValues;
      break;
    default:
      return;
  }
  // The glyphs must stay within 16 bits: a first glyph of 0xFFF0 goes with at most 16 values.
  if (fUnitSize && fFirst + fCount <= 0x10000 && table.holds(values, size_t(fUnitSize) * fCount))
    fFormat = format;
}

TableView TVXTLookupTable::ValueForGlyph(uint16_t glyph) const {
  // This glyph marks the end of a list of units, so a search for it could take the end marker for
  // a value.
  constexpr uint16_t kEndOfUnits = 0xFFFF;
  switch (fFormat) {
    case kSimpleArray:
      // Two bytes of format come first, so glyph 5 has its value at 12.
      return fTable.part(2 + 2 * size_t(glyph), 2);
    case kTrimmedArray:
      return InArray(glyph, 6);
    case kVector:
      return InArray(glyph, 8);
    case kSingleTable:
      return glyph == kEndOfUnits ? TableView() : FindSingle(glyph);
    case kSegmentSingle:
      return glyph == kEndOfUnits ? TableView() : FindSegment(glyph).from(4);
    case kSegmentArray: {
      const TableView segment = glyph == kEndOfUnits ? TableView() : FindSegment(glyph);
      if (!segment) return {};
      // The segment's offset starts at the table. If glyphs 10 to 20 have theirs at 40, glyph 12
      // is at 40 + 2 * 2 = 44.
      return fTable.part(segment.u16(4) + 2 * size_t(glyph - segment.u16(2)), 2);
    }
    default:
      return {};
  }
}

TableView TVXTLookupTable::InArray(uint16_t glyph, size_t offset) const {
  if (glyph < fFirst || glyph - fFirst >= fCount) return {};
  return fTable.part(offset + size_t(fUnitSize) * (glyph - fFirst), fUnitSize);
}

// The unit of the range that the glyph is in: its last glyph, its first one and a value.
TableView TVXTLookupTable::FindSegment(uint16_t glyph) const {
  constexpr uint16_t kSmallest = 6;
  // Smaller units could not hold both glyphs and a value.
  if (fUnitSize < kSmallest) return {};
  for (size_t i = 0; i < fCount; ++i) {
    const TableView segment = fTable.part(sizeof(Units) + i * fUnitSize, fUnitSize);
    // Units are in ascending order, so the first whose last glyph isn't below this one decides. If
    // it starts later, the glyph is in a gap.
    if (segment.u16(0) < glyph) continue;
    return segment.u16(2) <= glyph ? segment : TableView();
  }
  return {};
}

TableView TVXTLookupTable::FindSingle(uint16_t glyph) const {
  constexpr uint16_t kSmallest = 4;
  if (fUnitSize < kSmallest) return {};
  for (size_t i = 0; i < fCount; ++i) {
    const TableView unit = fTable.part(sizeof(Units) + i * fUnitSize, fUnitSize);
    if (unit.u16(0) < glyph) continue;
    // The view begins behind the glyph, at the value.
    return unit.u16(0) == glyph ? unit.from(2) : TableView();
  }
  return {};
}
