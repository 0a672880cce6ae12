// The extended kerning table 'kerx', versions 2 to 4, and its subtable formats 0, 1, 2, 4 and 6.
#pragma once

#include "faces/tables/KerningPairs.h"
#include "faces/tables/TVXTStateTable.h"

struct KerxSubtable {
  struct Header {
    BE32 length;
    BE32 coverage;
    BE32 tupleCount;
  };
  enum Coverage : uint32_t {
    kFormat = 0xFF,
    kDescending = 0x10000000,  // state machines run from the last glyph to the first
    kCrossStream = 0x40000000,
    kVertical = 0x80000000,
  };
  enum Format : uint8_t {
    kOrderedList = 0,
    kContextual = 1,
    kClassArray = 2,
    kAttachment = 4,
    kIndexArray = 6,
  };

  Format GetFormat() const { return Format(coverage & kFormat); }
  TableView Body() const { return data.from(sizeof(Header)); }
  bool HoldsFormatHeader() const;  // true for a format that is not known
  KerningPairs OrderedPairs() const;

  TableView data;  // from the subtable's header to the end of the whole table
  uint32_t length;
  uint32_t coverage;
  uint32_t tupleCount;  // when not 0, formats 0 and 6 store offsets of so many deltas in place of values
};

class KerxTable {
 public:
  KerxTable(TableView table, size_t glyphCount);

  bool IsValid() const { return fHeader; }
  size_t SubtableCount() const { return fHeader->nTables; }
  // None when it does not fit. The offset is the sum of the lengths of those before it.
  std::optional<KerxSubtable> SubtableAt(size_t offset) const;
  TableView GlyphBitmap(size_t subtable) const;  // the glyphs that it acts on; empty when that is not known

 private:
  struct Header {
    BE16 version;
    BE16 padding;
    BE32 nTables;
  };
  enum Version : uint16_t { kFirstVersion = 2, kWithBitmaps = 3, kWithTuples = 4 };

  const Header* fHeader;
  TableView fSubtables;
  TableView fBitmaps;  // with their offsets in front
  size_t fBitmapSize;
};

// What formats 1 and 4 share. They differ in what the index of an entry leads to.
class KerxStateTable {
 public:
  struct Header {
    TVXTStateTable::Header states;
    BE32 actions;  // format 1: the offset of the values; format 4: the type and offset of the actions
  };
  struct Entry {
    BE16 newState;
    BE16 flags;
    BE16 actionIndex;
  };
  enum Flags : uint16_t { kResetCrossStream = 0x2000, kPush = 0x8000, kMark = 0x8000 };
  static constexpr uint16_t kNoAction = 0xFFFF;
  static constexpr int16_t kEndOfValues = -1;

  enum class ActionType { ControlPoints, AnchorPoints, Coordinates, None };
  struct PointAction {  // indices of control points or of anchors
    BE16 mark;
    BE16 current;
  };
  struct CoordinateAction {
    BEI16 markX, markY;
    BEI16 currentX, currentY;
  };

  explicit KerxStateTable(const KerxSubtable& subtable);  // which holds its format header

  uint16_t StartState() const { return TVXTStateTable::kStartOfText; }
  uint16_t FetchClass(uint16_t glyph) const { return fStates.FetchClass(glyph); }
  const Entry* EntryFor(uint16_t state, uint16_t glyphClass) const {
    return fTransitions.EntryFor(state, glyphClass);
  }

  // Format 1: to the end of the table.
  Array<BEI16> ValuesFrom(const Entry& entry) const {
    return fBody.arrayThatFits<BEI16>(fActions + entry.actionIndex * sizeof(BEI16), SIZE_MAX);
  }
  // Format 4. An action outside the table is null.
  ActionType GetActionType() const { return ActionType(fActions >> kActionTypeShift); }
  template <class Action>
  const Action* ActionOf(const Entry& entry) const {
    return fBody.record<Action>((fActions & kActionOffset) + entry.actionIndex * sizeof(Action));
  }

 private:
  static constexpr uint32_t kActionTypeShift = 30, kActionOffset = 0x00FFFFFF;

  TableView fBody;
  uint32_t fActions;
  TVXTStateTable fStates;
  TVXTStateTable::Transitions<Entry> fTransitions;
};

// Format 2. The classes of a pair add up to a byte offset into the kerning array.
class KerxClassArray {
 public:
  struct Header {
    BE32 rowWidth;
    BE32 leftClassTableOffset;
    BE32 rightClassTableOffset;
    BE32 kerningArrayOffset;
  };

  explicit KerxClassArray(const KerxSubtable& subtable);                 // which holds its format header
  std::optional<int16_t> ValueFor(uint16_t left, uint16_t right) const;  // none outside the table

 private:
  TVXTLookupTable fLeft, fRight;
  TableView fValues;
};

// Format 6. The row and the column of a pair add up to an index into the kerning array.
class KerxIndexArray {
 public:
  struct Header {
    BE32 flags;
    BE16 rowCount;
    BE16 columnCount;
    BE32 rowIndexTableOffset;
    BE32 columnIndexTableOffset;
    BE32 kerningArrayOffset;
    BE32 kerningVectorOffset;
  };

  explicit KerxIndexArray(const KerxSubtable& subtable);  // which holds its format header

  bool empty() const { return fHeader.rowCount == 0 || fHeader.columnCount == 0; }
  size_t IndexFor(uint16_t left, uint16_t right) const;  // 0 for a pair without kerning
  // A value, or with tuples an offset into the kerning vector. None outside the table.
  std::optional<uint32_t> ElementAt(size_t index) const;
  TableView KerningVector() const { return fData.from(fHeader.kerningVectorOffset); }

 private:
  static constexpr uint32_t kValuesAreLong = 1;

  TableView fData;
  const Header& fHeader;
  TVXTLookupTable fRows, fColumns;
};
