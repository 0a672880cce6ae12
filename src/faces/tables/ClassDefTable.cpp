#include "faces/tables/ClassDefTable.h"

#include <algorithm>

namespace OTL {

ClassDefTable::ClassDefTable(TableView table) {
  switch (FormatOf(table)) {
    case 1: {
      const size_t size =
          ClassDef1Field::kClassValues + size_t(table.u16(ClassDef1Field::kGlyphCount)) * sizeof(BE16);
      fTable = table.part(0, size);
      fFirstGlyph = fTable.u16(ClassDef1Field::kStartGlyphID);
      fClasses = CountedArray<BE16>(fTable, ClassDef1Field::kGlyphCount);
      break;
    }
    case 2: {
      const size_t size = ClassDef2Field::kRangeRecords +
                          size_t(table.u16(ClassDef2Field::kRangeCount)) * sizeof(GlyphRangeRecord);
      fTable = table.part(0, size);
      fRanges = CountedArray<GlyphRangeRecord>(fTable, ClassDef2Field::kRangeCount);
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

bool operator==(const ClassDefTable& a, const ClassDefTable& b) {
  return std::ranges::equal(a.fTable.bytes(), b.fTable.bytes());
}

}  // namespace OTL
