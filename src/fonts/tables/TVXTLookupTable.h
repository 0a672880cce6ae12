// The form in which the morph, kerning and property tables map glyphs to small values.
#pragma once

#include "platform/facereader/TableView.h"

// A lookup table has no length of its own, so it is given with all that follows it in the table that holds
// it. A damaged one has no value for any glyph.
class TVXTLookupTable {
 public:
  TVXTLookupTable() = default;
  explicit TVXTLookupTable(TableView table);

  bool IsValid() const { return fFormat != kInvalid; }
  TableView ValueForGlyph(uint16_t glyph) const;  // empty when there is none

 private:
  enum Format : uint16_t {
    kSimpleArray = 0,
    kSegmentSingle = 2,  // one value for a range of glyphs
    kSegmentArray = 4,   // a value for each glyph of a range
    kSingleTable = 6,
    kTrimmedArray = 8,
    kVector = 10,  // a trimmed array with values of any size
    kInvalid = 0xFFFF,
  };
  // What formats 2, 4 and 6 begin with. Their units are walked: the hints for searching may be wrong.
  struct Units {
    BE16 format;
    BE16 size;
    BE16 count;
    BE16 searchHints[3];
  };
  static_assert(sizeof(Units) == 12);

  TableView FindSegment(uint16_t glyph) const;
  TableView FindSingle(uint16_t glyph) const;
  TableView InArray(uint16_t glyph, size_t offset) const;

  TableView fTable;
  uint16_t fFormat = kInvalid;
  uint16_t fUnitSize = 2;
  uint16_t fFirst = 0;  // of the arrays
  uint16_t fCount = 0;  // of units, or of the values of an array
};
