// The variants of a glyph, as the font's 'Zapf' table groups them.
#pragma once

#include <vector>

#include "faces/tables/TVXTLookupTable.h"
#include "platform/plinth/PLData.h"

class ZapfTable {
 public:
  ZapfTable(TPLRef<PLData> data, size_t glyphCount);

  // The glyphs of the glyph's groups, itself perhaps among them; none in an unusable table.
  std::vector<uint16_t> VariantsForGlyph(uint16_t glyph) const;

 private:
  struct GlyphInfo;
  const GlyphInfo* GlyphInfoForGlyph(uint16_t glyph) const;
  size_t PlaceOfGroup(uint32_t offset) const { return size_t(fGroups) + offset; }
  struct Variants {
    std::vector<uint16_t> glyphs;
    size_t unread;  // numbers in the table; groups that lie over each other use them up
  };
  void AppendVariants(size_t group, Variants& variants) const;
  size_t AppendGlyphs(size_t offset, size_t count, Variants& variants) const;

  const TPLRef<PLData> fData;
  const TableView fTable;
  const uint32_t fGroups;   // where the groups begin
  Array<BE32> fOffsets;     // of the glyph infos, by glyph, or
  TVXTLookupTable fLookup;  // the same for some glyphs
};
