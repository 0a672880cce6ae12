/*
 * Looks up the classes of glyphs, which format 1 lists for consecutive glyphs and format 2 for
 * ranges; the constructor fills the array for one of them and cuts the table to the bytes in use,
 * on which comparison relies.
 */
#include "faces/tables/ClassDefTable.h"

#include <algorithm>

#include "faces/tables/LayoutTables.h"

namespace OTL {
namespace {

struct ClassDefFormat1 {
  BE16 format, startGlyphID, glyphCount;
};
struct ClassDefFormat2 {
  BE16 format, rangeCount;
};
static_assert(sizeof(ClassDefFormat1) == 6 && sizeof(ClassDefFormat2) == 4);

}  // namespace

ClassDefTable::ClassDefTable(TableView table) {
  switch (FormatOf(table)) {
    case 1: {
      const auto& header = table.header<ClassDefFormat1>();
      fTable = table.part(0, sizeof(header) + header.glyphCount * sizeof(BE16));
      fFirstGlyph = header.startGlyphID;
      fClasses = fTable.array<BE16>(sizeof(header), header.glyphCount);
      break;
    }
    case 2: {
      const auto& header = table.header<ClassDefFormat2>();
      fTable = table.part(0, sizeof(header) + header.rangeCount * sizeof(GlyphRangeRecord));
      fRanges = fTable.array<GlyphRangeRecord>(sizeof(header), header.rangeCount);
      break;
    }
    default:
      break;
  }
}

uint16_t ClassDefTable::ClassInRanges(uint16_t glyph) const {
  const GlyphRangeRecord& range = LastRecordUpTo(fRanges.begin(), fRanges.size(), glyph);
  // The record found need not contain the glyph, so both ends are tested. A glyph in a gap between
  // ranges has class 0.
  return glyph >= range.first && glyph <= range.last ? range.value : 0;
}

void ClassDefTable::PopulateGlyphClassBitmap(uint16_t glyphClass, GlyphBits bits) const {
  Iterate([&](uint16_t first, uint16_t last, uint16_t value) {
    if (value == glyphClass) AddGlyphs(bits, first, last);
  });
}

bool operator==(const ClassDefTable& a, const ClassDefTable& b) {
  // Compares the encoding, not the meaning: the same classes written in different formats are
  // unequal, while two tables of unknown format are both empty and equal.
  return std::ranges::equal(a.fTable.bytes(), b.fTable.bytes());
}

}  // namespace OTL
