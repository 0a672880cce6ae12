// The 'name' table: a font's names in its languages.
#pragma once

#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLArray.h"

class FRNameTable {
 public:
  explicit FRNameTable(const FRFont* font);  // keeps the font

  // In English, else as first recorded. Null when there is no such name.
  TPLRef<PLString> name(uint16_t nameID) const;
  TPLRef<PLString> name(uint16_t nameID, const PLString* locale) const;  // exactly that locale's
  TPLRef<PLArray> locales(uint16_t nameID) const;                         // identifiers such as "zh-Hant", in table order

 private:
  struct Record;
  TPLRef<FRFont> fFont;
  std::vector<Record> fRecords;
};
