// Fields that most tables within GSUB, GPOS and GDEF have.
#pragma once

#include "platform/facereader/TableView.h"

namespace OTL {

// Subtables, Coverage, ClassDef and Anchor tables begin with it.
inline uint16_t FormatOf(TableView table) { return table.u16(0); }

// The records behind a count of 16 bits; empty when not all of them fit.
template <class Record>
Array<Record> CountedArray(TableView table, size_t countField) {
  return table.array<Record>(countField + sizeof(BE16), table.u16(countField));
}

}  // namespace OTL
