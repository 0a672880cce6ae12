// The OpenType ClassDef table, formats 1 and 2. A glyph that it does not list has class 0.
#pragma once

#include "faces/tables/GlyphBits.h"
#include "faces/tables/GlyphRecords.h"
#include "platform/facereader/TableView.h"

namespace OTL {

class ClassDefTable {
 public:
  ClassDefTable() = default;
  explicit ClassDefTable(TableView table);  // absent when the table does not fit whole

  explicit operator bool() const { return !fTable.empty(); }
  uint16_t ClassOf(uint16_t glyph) const {
    if (!fRanges.empty()) return ClassInRanges(glyph);
    return fClasses[size_t(glyph) - fFirstGlyph];  // below the first glyph the index is out of range
  }

  // Calls visit(first glyph, last glyph, class) in the order of the table.
  template <class Visit>
  void Iterate(Visit&& visit) const {
    uint32_t glyph = fFirstGlyph;
    for (const BE16& value : fClasses) {
      if (glyph > 0xFFFF) break;
      visit(uint16_t(glyph), uint16_t(glyph), uint16_t(value));
      ++glyph;
    }
    for (const GlyphRangeRecord& range : fRanges)
      visit(uint16_t(range.first), uint16_t(range.last), uint16_t(range.value));
  }
  void PopulateGlyphClassBitmap(uint16_t glyphClass, GlyphBits bits) const;

  friend bool operator==(const ClassDefTable& a, const ClassDefTable& b);  // byte for byte

 private:
  uint16_t ClassInRanges(uint16_t glyph) const;

  TableView fTable;  // exactly its bytes
  uint16_t fFirstGlyph = 0;
  Array<BE16> fClasses;
  Array<GlyphRangeRecord> fRanges;
};

}  // namespace OTL
