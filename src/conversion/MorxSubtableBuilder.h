// What all 'morx' subtables that the library writes are built on: the header with its coverage bitmap, and
// the extended state table.
#pragma once

#include <map>

#include "conversion/ConversionLimits.h"
#include "conversion/TableBytes.h"
#include "core/TInlineVector.h"
#include "faces/tables/MorxSubtable.h"

// The glyphs at which a subtable can act. The engine skips it for a text that has none of them.
class CoverageBitmap {
 public:
  static size_t SizeFor(size_t glyphCount) { return (std::min<size_t>(glyphCount, 0x10000) + 7) / 8; }

  CoverageBitmap() = default;
  explicit CoverageBitmap(size_t glyphCount) : fBits(SizeFor(glyphCount)) {}

  void Add(uint16_t glyph) {
    if (glyph / 8u < fBits.size()) fBits[glyph / 8] |= std::byte(1 << glyph % 8);
  }
  const TableBytes& Bytes() const { return fBits; }

 private:
  TableBytes fBits;
};

// Collects the substitutes of glyphs for a lookup table, and marks the glyphs in a bitmap if it has one.
class GlyphTableBuilder {
 public:
  static constexpr uint16_t kNoSubstitute = 0;

  GlyphTableBuilder(size_t glyphCount, CoverageBitmap* bitmap)
      : fTable(NewLKTHandle(int64_t(glyphCount), kNoSubstitute)), fBitmap(bitmap) {}

  void Add(uint16_t glyph, uint16_t substitute) {
    if (LKTAddRange(fTable.get(), glyph, glyph, substitute) && fBitmap) fBitmap->Add(glyph);
  }
  LKTOwner Take() { return std::move(fTable); }
  TPLRef<PLData> CreateLookupTable() const { return LKTCreateLookupTable(fTable.get()); }

 private:
  LKTOwner fTable;
  CoverageBitmap* fBitmap;
};

// Calls visit(glyph, substitute) for a table of substitutes, but not for the gaps of a trimmed array.
void ForEachSubstitute(const PLData* lookupTable, const std::function<void(uint16_t, uint16_t)>& visit);

// The glyphs in those gaps stay as they are. Not every engine reads a 0 so: here they are their own
// substitutes.
void AppendSubstitutes(TableBytes& subtable, const PLData* lookupTable);

struct MorxSubtableOptions {
  uint32_t coverage;  // MorxSubtable::Coverage, without the type
  uint32_t subFeatureFlags;
};

class MorxSubtableBuilder {
 public:
  const CoverageBitmap& Bitmap() const { return fBitmap; }

 protected:
  void From(size_t glyphCount, MorxSubtableOptions options, MorxSubtable::Type type);
  // The header, with room for the body. Empty when the length does not fit its field.
  TableBytes CreateSubtableDataInternal(uint64_t bodyLength) const;

  CoverageBitmap fBitmap;

 private:
  MorxSubtableOptions fOptions{};
};

// An entry of a ligature subtable.
struct MorxStateEntryOne {
  uint16_t newState = 0;
  uint16_t flags = 0;
  uint16_t actionIndex = 0;  // counts only with kPerformAction

  std::array<uint16_t, 3> Words() const { return {newState, flags, actionIndex}; }
  bool HasIndex() const { return false; }
  auto operator<=>(const MorxStateEntryOne&) const = default;
};

// An entry of a contextual subtable, with its mark index and current index, or of an insertion subtable, with
// its current and marked insert index.
struct MorxStateEntryTwo {
  uint16_t newState = 0;
  uint16_t flags = 0;
  uint16_t firstIndex = kNoMorxIndex;
  uint16_t secondIndex = kNoMorxIndex;

  std::array<uint16_t, 4> Words() const { return {newState, flags, firstIndex, secondIndex}; }
  bool HasIndex() const { return firstIndex != kNoMorxIndex || secondIndex != kNoMorxIndex; }
  auto operator<=>(const MorxStateEntryTwo&) const = default;
};

// Numbers the classes of a state table as they are needed.
class ClassTableBuilder {
 public:
  static constexpr uint16_t kFirstClass = 4;  // those below are the same in all tables

  explicit ClassTableBuilder(size_t glyphCount)
      : fTable(NewLKTHandle(int64_t(glyphCount), TVXTStateTable::kOutOfBounds)) {}

  uint16_t NewClass() { return uint16_t(fCount++); }
  bool Set(uint16_t glyph, uint16_t glyphClass) {
    return LKTAddRange(fTable.get(), glyph, glyph, glyphClass);
  }
  std::optional<uint16_t> ClassOf(uint16_t glyph) const {
    const uint32_t value = LKTGetValue(fTable.get(), glyph);
    return value & kLKTPresent ? std::optional(uint16_t(value)) : std::nullopt;
  }

  size_t Count() const { return fCount; }
  TPLRef<PLData> CreateLookupTable() const { return LKTCreateLookupTable(fTable.get()); }

 private:
  LKTOwner fTable;
  size_t fCount = kFirstClass;
};

template <class Entry>
class MorxStateTableSubtableBuilder : public MorxSubtableBuilder {
 protected:
  static constexpr uint16_t kFirstState = 2;  // after the start of the text and that of a line
  static constexpr size_t kMostOfAnything = 0xFFFF;
  static constexpr Entry kStartAgain{.flags = TVXTStateTable::kDontAdvance};
  using Row = std::span<uint16_t>;  // an entry index for each class; valid until the next state is added

  // The glyphs that the lookup skips get a last class. False when so many states can't be written.
  bool SetClasses(ClassTableBuilder& classes, const GlyphList& ignored, size_t stateCount,
                  ConversionLimits& limits);

  uint16_t GetActionIndex(const Entry& entry);  // equal entries are shared
  void AddFirstEntries();                       // 0 does nothing, 1 is kStartAgain
  // States 0 and 1, in which nothing happens but what `fill` enters.
  void AddStartStates(const std::function<void(Row)>& fill);
  // A state in the middle of a match. It passes over deleted and ignored glyphs; any other is read again in
  // the state to go on from.
  Row AddMatchingState(uint16_t afterFailure = TVXTStateTable::kStartOfText);

  void PopulateBitmap(size_t glyphCount);

  // The state table and the arrays of the subtable's type, whose offsets follow those of the state table.
  TPLRef<PLData> CreateStateTableData(std::initializer_list<std::span<const std::byte>> arrays) const;

  size_t fClassCount = 0;
  TPLRef<PLData> fClassTable;
  TInlineVector<uint16_t, 30> fStateArray;
  TInlineVector<Entry, 30> fEntries;

 private:
  Row AddState(const Entry& entry);
  const Entry* EntryFor(size_t state, size_t glyphClass) const;
  bool StateNeedsAction(size_t state, size_t glyphClass) const;

  std::optional<uint16_t> fIgnoredClass;
  std::map<Entry, uint16_t> fEntryIndices;
};

extern template class MorxStateTableSubtableBuilder<MorxStateEntryOne>;
extern template class MorxStateTableSubtableBuilder<MorxStateEntryTwo>;
