/*
 * Checks the header once, prepares the glyph lookup, and then finds each anchor through the
 * glyph's offset into the glyph data.
 */
#include "faces/tables/TVXTAnkrTable.h"

TVXTAnkrTable::TVXTAnkrTable(TPLRef<PLData> table) : fData(std::move(table)) {
  // Having no table is not damage.
  if (!fData) return;
  const TableView bytes(fData.get());
  const auto* const header = bytes.record<Header>();
  fIsDamaged = !header || header->version != 0 || header->flags != 0;
  if (fIsDamaged) return;
  fOffsets = TVXTLookupTable(bytes.from(header->lookupTableOffset));
  fOffsets.PrepareSearches();
  fGlyphData = bytes.from(header->glyphDataTableOffset);
}

DRPoint TVXTAnkrTable::GetControlPointCoordinates(uint16_t glyph, uint16_t anchor) const {
  const auto offset = fOffsets.NumberForGlyph(glyph);
  if (!offset) return {};
  // The anchors start 4 bytes behind the offset, after their count.
  const Anchor& point =
      fGlyphData.arrayThatFits<Anchor>(*offset + sizeof(BE32), fGlyphData.u32(*offset))[anchor];
  return {double(point.x), double(point.y)};
}
