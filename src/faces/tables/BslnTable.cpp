/*
 * Finds the parts of the table in the constructor, which sets the values last, so that they stay
 * empty if an earlier check fails.
 */
#include "faces/tables/BslnTable.h"

BslnTable::BslnTable(TableView table) : fHeader(table.record<Header>()) {
  if (!fHeader || fHeader->format > (kHasMap | kHasControlPoints)) return;
  size_t values = sizeof(Header);
  if (fHeader->format & kHasControlPoints) {
    fStandardGlyph = table.u16(values);
    values += sizeof(BE16);
  }
  if (HasMap()) {
    // The map follows the 32 values: at byte 72, or at 74 after a standard glyph.
    fMap = TVXTLookupTable(table.from(values + kBaselineCount * sizeof(BE16)));
    if (!fMap.IsAccessWithinRange()) return;
  }
  fValues = table.array<BE16>(values, kBaselineCount);
}
