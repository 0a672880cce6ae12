// The languages that a morph table names by number, from a font's 'ltag' table.
#pragma once

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLDictionary.h"

class TVXTLtagTable {
 public:
  struct Header {
    BE32 version;
    BE32 flags;
    BE32 numTags;
  };
  struct TagRange {
    BE16 offset;
    BE16 length;
  };
  static_assert(sizeof(Header) == 12 && sizeof(TagRange) == 4);

  explicit TVXTLtagTable(TableView table) : fTable(table) {}

  // From canonical language identifiers to the index of their first tag. Null for a damaged table.
  TPLRef<PLDictionary> CopyLanguageTags() const;

 private:
  TableView fTable;
};
