/*
 * Checks an 'opbd' header once, then finds a glyph's side values through the lookup table behind
 * it.
 */
#include "faces/tables/TVXTOpbdTable.h"

TVXTOpbdTable::TVXTOpbdTable(TableView table) {
  const auto* const header = table.record<Header>();
  if (!header || header->version != 0x00010000 || header->format > uint16_t(Format::ControlPoints)) return;
  const TVXTLookupTable offsets(table.from(sizeof(Header)));
  if (!offsets.IsAccessWithinRange()) return;
  // The members are set only after every check, so an early return leaves fTable empty and IsValid
  // false.
  fTable = table;
  fOffsets = offsets;
  fFormat = Format(uint16_t(header->format));
}

const TVXTOpbdTable::SideValues* TVXTOpbdTable::GetSideValues(uint16_t glyph) const {
  const uint32_t offset = fOffsets.OffsetForGlyph(glyph).value_or(0);  // as arrays have it for their gaps
  return offset ? fTable.record<SideValues>(offset) : nullptr;
}
