// The 'kern' table, with the header of version 0 or of version 1.0, and its subtable formats 0 to 3.
#pragma once

#include <optional>

#include "faces/tables/KerningPairs.h"

struct KernSubtable {
  // As version 1.0 stores them, with a bit that only version 0 has.
  enum Coverage : uint16_t {
    kFormat = 0x00FF,
    kOverride = 0x0800,
    kVariation = 0x2000,
    kCrossStream = 0x4000,
    kVertical = 0x8000,
  };
  enum Format : uint8_t { kOrderedList = 0, kStateTable = 1, kClassTable = 2, kCompactClasses = 3 };

  Format GetFormat() const { return Format(coverage & kFormat); }
  TableView Body() const { return data.from(headerSize); }
  bool HoldsFormatHeader() const;  // true for a format that is not known
  KerningPairs OrderedPairs() const;

  TableView data;  // from the subtable's header to the end of the whole table
  size_t headerSize = 0;
  size_t length = 0;  // 0 when it tells nothing of where the next subtable begins
  uint16_t coverage = 0;
  int16_t tupleIndex = 0;
  bool hasMinimumValues = false;
};

class KernTable {
 public:
  explicit KernTable(TableView table);

  bool IsValid() const { return bool(fTable); }
  size_t SubtableCount() const { return fSubtableCount; }
  // None when its header is cut off. The offset is the sum of the lengths of those before it.
  std::optional<KernSubtable> SubtableAt(size_t offset) const;

 private:
  TableView fTable;
  size_t fSubtableCount = 0;
  bool fIsVersion0 = false;
};

// Format 1. A state is the offset of its row from the header.
class KernStateTable {
 public:
  struct Header {
    BE16 nClasses;
    BE16 classTableOffset;
    BE16 stateArrayOffset;
    BE16 entryTableOffset;
    BE16 valueTableOffset;
  };
  struct Entry {
    BE16 newState;
    BE16 flags;
  };
  enum Flags : uint16_t { kValueOffset = 0x3FFF, kPush = 0x8000 };
  static constexpr int16_t kLastValue = 1;  // a bit of the value itself

  explicit KernStateTable(const KernSubtable& subtable);  // which holds its format header

  uint16_t StartState() const { return fHeader.stateArrayOffset; }
  uint16_t FetchClass(uint16_t glyph) const;
  const Entry* EntryFor(uint16_t state, uint16_t glyphClass) const;  // null outside the table
  Array<BEI16> ValuesFrom(const Entry& entry) const;                 // to the end of the table

 private:
  TableView fBody;
  const Header& fHeader;
  uint16_t fFirstGlyph;
  Array<uint8_t> fClasses;
};

// Format 2. Classes are offsets from the subtable: of a row on the left, into the row on the right.
class KernClassTable {
 public:
  struct Header {
    BE16 rowWidth;
    BE16 leftClassTableOffset;
    BE16 rightClassTableOffset;
    BE16 kerningArrayOffset;
  };

  explicit KernClassTable(const KernSubtable& subtable);                 // which holds its format header
  std::optional<int16_t> ValueFor(uint16_t left, uint16_t right) const;  // none when the subtable is damaged

 private:
  struct Classes {
    Classes(const KernSubtable& subtable, size_t offset);
    size_t Of(uint16_t glyph, size_t otherwise) const;

    uint16_t firstGlyph = 0;
    Array<BE16> values;
  };

  TableView fData;
  const Header& fHeader;
  Classes fLeft, fRight;
};

// Format 3. Classes and indices of values are single bytes.
class KernCompactClasses {
 public:
  struct Header {
    BE16 glyphCount;
    uint8_t kernValueCount;
    uint8_t leftClassCount;
    uint8_t rightClassCount;
    uint8_t flags;
  };

  explicit KernCompactClasses(const KernSubtable& subtable);             // which holds its format header
  std::optional<int16_t> ValueFor(uint16_t left, uint16_t right) const;  // none when the subtable is damaged

 private:
  size_t fRightClassCount;
  Array<BEI16> fValues;
  Array<uint8_t> fLeft, fRight, fIndices;
};
