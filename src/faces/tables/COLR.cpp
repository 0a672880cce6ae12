/*
 * Finds the layers of a glyph by a binary search among the base glyph records, whose first index
 * and count select a run of the layer records.
 */
#include "faces/tables/COLR.h"

#include <algorithm>

namespace {

struct COLRHeader {
  BE16 version;
  BE16 numBaseGlyphRecords;
  BE32 baseGlyphRecordsOffset;
  BE32 layerRecordsOffset;
  BE16 numLayerRecords;
};
static_assert(sizeof(COLRHeader) == 14);

}  // namespace

Array<COLRBaseGlyphRecord> BaseGlyphRecordsOf(TableView colr) {
  const auto* const header = colr.record<COLRHeader>();
  if (!header) return {};
  return colr.array<COLRBaseGlyphRecord>(header->baseGlyphRecordsOffset, header->numBaseGlyphRecords);
}

Array<COLRLayerRecord> LayerRecordsForGlyph(TableView colr, uint16_t glyph) {
  const auto bases = BaseGlyphRecordsOf(colr);
  const auto base = std::lower_bound(
      bases.begin(), bases.end(), glyph,
      [](const COLRBaseGlyphRecord& record, uint16_t wanted) { return record.glyph < wanted; });
  // For a glyph without a record the search stops at the next higher one, hence the comparison.
  if (base == bases.end() || base->glyph != glyph) return {};
  constexpr size_t kMostLayers = 1024;  // fonts have some dozens, but glyphs may share theirs
  // The index counts records of 4 bytes in an array that all glyphs use: 10 means 40 bytes past
  // its start.
  const size_t first =
      colr.header<COLRHeader>().layerRecordsOffset + sizeof(COLRLayerRecord) * base->firstLayerIndex;
  return colr.arrayThatFits<COLRLayerRecord>(first, std::min<size_t>(base->numLayers, kMostLayers));
}
