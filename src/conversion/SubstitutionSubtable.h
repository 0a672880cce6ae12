// What the GSUB subtables of lookup types 1 to 4 have in common.
#pragma once

#include "faces/tables/LayoutTables.h"

class SubstitutionSubtable {
 public:
  explicit SubstitutionSubtable(TableView table) : fTable(table), fHeader(table.record<Header>()) {}

  uint16_t Format() const { return fHeader ? uint16_t(fHeader->format) : 0; }  // 0 when it is cut short
  TableView Coverage() const { return fHeader ? fTable.from(fHeader->coverageOffset) : TableView(); }
  uint16_t Delta() const { return Count(); }  // of a single substitution in format 1

  // The others have a value for each coverage index: a substitute, or the offset of a list.
  Array<BE16> Values() const { return fTable.array<BE16>(sizeof(Header), Count()); }
  bool HoldsValues() const { return fHeader && Values().size() == Count(); }
  // A Sequence, an AlternateSet or a LigatureSet; absent when there is none or it does not fit.
  OTL::RecordList<BE16> ListAt(size_t coverageIndex) const {
    const uint16_t offset = Values()[coverageIndex];
    return OTL::RecordList<BE16>(offset ? fTable.from(offset) : TableView());
  }

 private:
  struct Header {
    BE16 format;
    BE16 coverageOffset;
    BE16 count;
  };
  static_assert(sizeof(Header) == 6);

  uint16_t Count() const { return fHeader ? uint16_t(fHeader->count) : 0; }

  TableView fTable;
  const Header* fHeader;
};
