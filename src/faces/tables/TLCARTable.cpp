/*
 * Finds a ligature's carets in two steps: the lookup table gives an offset from the table's start,
 * where a count precedes the values.
 */
#include "faces/tables/TLCARTable.h"

#include "faces/tables/TVXTLookupTable.h"

Array<BE16> TLCARTable::GetLigatureCaretPositions(uint16_t glyph) const {
  // The header is read untested, so callers must check the bool operator first.
  if (fHeader->version != 0x00010000 || ValueFormat() > Format::ControlPoints) return {};
  const auto offset = TVXTLookupTable(fTable.from(sizeof(Header))).NumberForGlyph(glyph);
  if (!offset || *offset == 0) return {};  // arrays have 0 for the glyphs between their ligatures
  return fTable.array<BE16>(*offset + sizeof(BE16), fTable.u16(*offset));
}
