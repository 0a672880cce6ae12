// The layers of coloured glyphs, from version 0 of a font's 'COLR' table.
#pragma once

#include "platform/facereader/TableView.h"

struct COLRLayerRecord {
  static constexpr uint16_t kTextColor = 0xFFFF;  // in place of an entry

  BE16 glyph;
  BE16 paletteIndex;  // an entry of the font's palette
};
static_assert(sizeof(COLRLayerRecord) == 4);

// From the bottom up; empty for a plain glyph.
Array<COLRLayerRecord> LayerRecordsForGlyph(TableView colr, uint16_t glyph);

// The glyphs that have layers.
template <class Visit>
void EnumerateGlyphsWithLayerRecords(TableView colr, const Visit& visit);

// --- Inside the table

struct COLRBaseGlyphRecord {
  BE16 glyph;  // in ascending order
  BE16 firstLayerIndex;
  BE16 numLayers;
};
static_assert(sizeof(COLRBaseGlyphRecord) == 6);
Array<COLRBaseGlyphRecord> BaseGlyphRecordsOf(TableView colr);

template <class Visit>
void EnumerateGlyphsWithLayerRecords(TableView colr, const Visit& visit) {
  for (const COLRBaseGlyphRecord& base : BaseGlyphRecordsOf(colr)) {
    if (base.numLayers) visit(uint16_t(base.glyph));
  }
}
