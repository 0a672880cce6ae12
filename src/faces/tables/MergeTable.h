// The 'MERG' table: which neighbouring glyphs are merged before antialiasing, by class.
#pragma once

#include "core/TInlineVector.h"
#include "faces/tables/ClassDefTable.h"
#include "platform/plinth/PLData.h"

namespace OTL {

class MergeTable {
 public:
  explicit MergeTable(const PLData* data);

  explicit operator bool() const { return fClassCount != 0; }
  uint16_t ClassCount() const { return fClassCount; }
  uint16_t MergeClassForGlyph(uint16_t glyph) const;
  // The flags for a glyph of one class and the next one of another; 0 for classes that the table lacks.
  uint8_t MergeEntry(uint16_t firstClass, uint16_t secondClass) const;

 private:
  TPLRef<const PLData> fData;
  uint16_t fClassCount = 0;
  TableView fEntries;  // a row for each first class
  TInlineVector<ClassDefTable, 2> fClassDefs;
};

}  // namespace OTL
