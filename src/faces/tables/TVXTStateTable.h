// The extended state table, on which the subtables of 'morx' and formats 1 and 4 of 'kerx' are built.
#pragma once

#include "faces/CharacterProps.h"
#include "faces/tables/TVXTLookupTable.h"

class TVXTStateTable {
 public:
  // The offsets count from the header's first byte. Each kind of subtable has more of them behind it.
  struct Header {
    BE32 nClasses;
    BE32 classTableOffset;
    BE32 stateArrayOffset;
    BE32 entryTableOffset;
  };
  static_assert(sizeof(Header) == 16);

  enum Class : uint16_t { kEndOfText = 0, kOutOfBounds = 1, kDeletedGlyph = 2 };  // those of every font
  static constexpr uint16_t kStartOfText = 0;                                     // the first state
  static constexpr uint16_t kDontAdvance = 0x4000;                                // among an entry's flags

  // The state array with the entries that it names. Neither has a count: they may reach to the subtable's
  // end.
  template <class Entry>
  struct Transitions {
    // Null outside the subtable. A class beyond the last one reads into the row of the next state.
    const Entry* EntryFor(uint16_t state, uint16_t glyphClass) const {
      const uint64_t cell = uint64_t(state) * nClasses + glyphClass;
      if (cell >= cells.size()) return nullptr;
      const size_t index = cells.begin()[cell];
      return index < entries.size() ? entries.begin() + index : nullptr;
    }

    uint32_t nClasses;
    Array<BE16> cells;
    Array<Entry> entries;
  };

  TVXTStateTable() = default;
  // From the header to the end of the subtable.
  explicit TVXTStateTable(TableView table) : fTable(table), fHeader(table.record<Header>()) {
    if (fHeader) fClasses = TVXTLookupTable(table.from(fHeader->classTableOffset));
  }

  bool IsValid() const { return fClasses.IsAccessWithinRange(); }
  void PrepareSearches() { fClasses.PrepareSearches(); }

  const TVXTLookupTable& Classes() const { return fClasses; }
  uint16_t FetchClass(uint16_t glyph) const {
    return glyph == kNoGlyph ? uint16_t(kDeletedGlyph)
                             : fClasses.NumberForGlyph(glyph).value_or(kOutOfBounds);
  }

  // Of a valid table.
  template <class Entry>
  Transitions<Entry> GetTransitions() const {
    return {fHeader->nClasses, fTable.arrayThatFits<BE16>(fHeader->stateArrayOffset, SIZE_MAX),
            fTable.arrayThatFits<Entry>(fHeader->entryTableOffset, SIZE_MAX)};
  }

 private:
  TableView fTable;
  const Header* fHeader = nullptr;
  TVXTLookupTable fClasses;
};
