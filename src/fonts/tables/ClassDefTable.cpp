/*
 * Finds the class of a glyph from either form of a class table: an array from a first glyph on, or
 * ranges. The constructor picks the form and trims the view, and the lookups then work on the
 * typed arrays.
 */
#include "fonts/tables/ClassDefTable.h"

#include <algorithm>

namespace OTL {

ClassDefTable::ClassDefTable(TableView table) {
  switch (table.u16(0)) {
    case 1: {
      // Trimming keeps bytes behind the table out of comparisons. Three glyphs take 6 + 3 * 2 = 12
      // bytes.
      const size_t size = 6 + size_t(table.u16(4)) * sizeof(BE16);
      fTable = table.part(0, size);
      fFirstGlyph = fTable.u16(2);
      fClasses = fTable.array<BE16>(6, fTable.u16(4));
      break;
    }
    case 2: {
      const size_t size = 4 + size_t(table.u16(2)) * sizeof(GlyphRangeRecord);
      fTable = table.part(0, size);
      fRanges = fTable.array<GlyphRangeRecord>(4, fTable.u16(2));
      break;
    }
    default:
      break;
  }
}

uint16_t ClassDefTable::ClassInRanges(uint16_t glyph) const {
  const GlyphRangeRecord& range = LastRecordUpTo(fRanges.begin(), fRanges.size(), glyph);
  return glyph >= range.first && glyph <= range.last ? range.value : 0;
}

void ClassDefTable::PopulateGlyphClassBitmap(uint16_t glyphClass, GlyphBits bits) const {
  Iterate([&](uint16_t first, uint16_t last, uint16_t value) {
    if (value == glyphClass) AddGlyphs(bits, first, last);
  });
}

// Tables with equal classes but different forms are unequal.
bool operator==(const ClassDefTable& a, const ClassDefTable& b) {
  return std::ranges::equal(a.fTable.bytes(), b.fTable.bytes());
}

}  // namespace OTL
