// The Sequence, AlternateSet and LigatureSet tables of GSUB lookup types 2 to 4.
#pragma once

#include "faces/tables/LayoutTables.h"

namespace OTL {

// A sequence, the alternates or the ligatures; absent when the glyph has none.
inline RecordList<BE16> ListForGlyph(TableView subtable, uint32_t coverageIndex) {
  const uint16_t offset = CountedArray<BE16>(subtable, ListSubstField::kListCount)[coverageIndex - 1];
  return offset ? RecordList<BE16>(subtable.from(offset)) : RecordList<BE16>();
}

// Calls takes(ligature, components behind the first one) for the ligatures that begin with a glyph, until it
// answers true. A damaged ligature hides those behind it.
template <class Takes>
bool FindLigature(const RecordList<BE16>& ligatures, const Takes& takes) {
  for (const BE16& offset : ligatures.records) {
    const TableView ligature = ligatures.table.from(offset);
    const size_t count = ligature.u16(LigatureField::kComponentCount);
    if (!ligature.holds(0, LigatureField::kComponentGlyphIDs)) return false;
    if (count == 0) continue;
    const auto components = ligature.array<BE16>(LigatureField::kComponentGlyphIDs, count - 1);
    if (components.size() != count - 1) return false;
    if (takes(ligature.u16(LigatureField::kGlyph), components)) return true;
  }
  return false;
}

}  // namespace OTL
