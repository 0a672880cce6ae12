// The VXT lookup table, formats 0, 2, 4, 6, 8 and 10, by which 'morx', 'kerx', 'prop' and others map glyphs
// to values.
#pragma once

#include <functional>
#include <optional>

#include "platform/facereader/TableView.h"

// A lookup table has no length of its own, so it is given with all that follows it in the table that holds
// it. A damaged one has no value for any glyph.
class TVXTLookupTable {
 public:
  TVXTLookupTable() = default;
  explicit TVXTLookupTable(TableView table);
  // For a reader that is kept: looks at all units once, and makes searches quick when they are in order.
  void PrepareSearches();
  size_t UnitsSize() const { return size_t(fUnitSize) * fCount; }  // in bytes

  bool IsValid() const { return fFormat != kInvalid; }
  // The format is known and its header and units are there. An array of format 8 or 10 can be so and not be
  // valid, which is no reason to give up the table that holds it.
  bool IsAccessWithinRange() const { return fIsWithinRange; }

  TableView ValueForGlyph(uint16_t glyph) const;  // empty when there is none
  // For tables of 16-bit values. Format 10 may store them narrower or wider.
  std::optional<uint16_t> NumberForGlyph(uint16_t glyph) const;
  // For offsets and indices, which are as wide as the table stores them. Of wider ones the low 32 bits.
  std::optional<uint32_t> OffsetForGlyph(uint16_t glyph) const;

  // Reports the mapped ranges in stored order, a terminator of format 2 or 6 too. False for format 10 and for
  // a damaged table.
  using VisitRange = std::function<void(uint16_t first, uint16_t last, uint16_t value)>;
  bool Iterate(const VisitRange& visit) const;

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
  // What formats 2, 4 and 6 begin with. The hints for searching may be wrong and are not read.
  struct Units {
    BE16 format;
    BE16 size;
    BE16 count;
    BE16 searchHints[3];
  };
  static_assert(sizeof(Units) == 12);

  // What the units of formats 2 and 4, and those of format 6, begin with.
  struct Segment {
    BE16 lastGlyph;
    BE16 firstGlyph;
    BE16 value;  // format 4: the offset of the values
  };
  struct Single {
    BE16 glyph;
    BE16 value;
  };
  static constexpr size_t kSimpleValues = 2, kTrimmedValues = 6, kVectorValues = 8;  // where they begin
  static constexpr uint16_t kEndOfUnits = 0xFFFF;

  TableView UnitAt(size_t index) const { return fTable.part(sizeof(Units) + index * fUnitSize, fUnitSize); }
  TableView FirstUnitFrom(uint16_t glyph) const;
  void IterateSegmentArray(const VisitRange& visit) const;
  TableView FindSegment(uint16_t glyph) const;
  TableView FindSingle(uint16_t glyph) const;
  TableView InArray(uint16_t glyph, size_t offset) const;

  TableView fTable;
  uint16_t fFormat = kInvalid;
  uint16_t fUnitSize = 2;
  uint16_t fFirst = 0;  // of the arrays
  uint16_t fCount = 0;  // of units, or of the values of an array
  bool fIsWithinRange = false;
  bool fAscends = false;  // so that bisecting the units finds the one that a walk would
};
