// A subtable of 'morx': its header, and the records of its five types.
#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "faces/tables/TVXTStateTable.h"

struct MorxRearrangementEntry {
  enum Flags : uint16_t { kMarkFirst = 0x8000, kMarkLast = 0x2000, kVerb = 0x000F };
  bool ChangesGlyphs() const { return flags & kVerb; }
  bool HasAction() const { return flags & (kMarkFirst | kMarkLast | kVerb); }

  BE16 newState;
  BE16 flags;
};
static_assert(sizeof(MorxRearrangementEntry) == 4);

constexpr uint16_t kNoMorxIndex = 0xFFFF;

struct MorxContextualHeader {
  TVXTStateTable::Header states;
  BE32 substitutionTableOffset;  // to the offsets of lookup tables, which count from there
};
struct MorxContextualEntry {
  enum Flags : uint16_t { kSetMark = 0x8000 };
  bool ChangesGlyphs() const { return (markIndex & currentIndex) != kNoMorxIndex; }
  bool HasAction() const { return flags & kSetMark || ChangesGlyphs(); }

  BE16 newState;
  BE16 flags;
  BE16 markIndex;
  BE16 currentIndex;
};
static_assert(sizeof(MorxContextualHeader) == 20 && sizeof(MorxContextualEntry) == 8);

struct MorxLigatureHeader {
  TVXTStateTable::Header states;
  BE32 ligActionOffset;
  BE32 componentOffset;
  BE32 ligatureOffset;
};
struct MorxLigatureEntry {
  enum Flags : uint16_t { kSetComponent = 0x8000, kPerformAction = 0x2000 };
  bool ChangesGlyphs() const { return flags & kPerformAction; }
  bool HasAction() const { return flags & (kSetComponent | kPerformAction); }

  BE16 newState;
  BE16 flags;
  BE16 ligActionIndex;
};
struct MorxLigatureAction {
  enum Flags : uint32_t { kLast = 0x80000000, kStore = 0x40000000 };
  // Added to a component's glyph, it gives an index into the component array. The 30 bits are signed.
  int32_t Offset() const { return int32_t(word << 2) >> 2; }

  BE32 word;
};
static_assert(sizeof(MorxLigatureHeader) == 28 && sizeof(MorxLigatureEntry) == 6);

struct MorxInsertionHeader {
  TVXTStateTable::Header states;
  BE32 insertionActionOffset;  // to the glyphs
};
struct MorxInsertionEntry {
  enum Flags : uint16_t {
    kSetMark = 0x8000,
    kCurrentIsKashidaLike = 0x2000,
    kMarkedIsKashidaLike = 0x1000,
    kCurrentInsertBefore = 0x0800,
    kMarkedInsertBefore = 0x0400,
    kCurrentInsertCount = 0x03E0,
    kMarkedInsertCount = 0x001F,
  };
  int CurrentCount() const {
    return currentInsertIndex != kNoMorxIndex ? (flags & kCurrentInsertCount) >> 5 : 0;
  }
  int MarkedCount() const { return markedInsertIndex != kNoMorxIndex ? flags & kMarkedInsertCount : 0; }
  bool ChangesGlyphs() const { return CurrentCount() || MarkedCount(); }
  bool HasAction() const { return flags & kSetMark || ChangesGlyphs(); }

  BE16 newState;
  BE16 flags;
  BE16 currentInsertIndex;
  BE16 markedInsertIndex;
};
static_assert(sizeof(MorxInsertionHeader) == 20 && sizeof(MorxInsertionEntry) == 8);

// Remembers small answers of a lookup table, a byte for each glyph: a text passes through dozens of
// subtables, and asks each about every glyph. Threads that meet here store the same values.
class GlyphMemo {
 public:
  GlyphMemo() = default;
  explicit GlyphMemo(std::span<std::atomic<uint8_t>> zeros) : fValues(zeros) {}

  static constexpr unsigned kUnknown = ~0u;
  unsigned Known(uint16_t glyph) const {
    return glyph < fValues.size() ? fValues[glyph].load(std::memory_order_relaxed) - 1u : kUnknown;
  }
  template <class Find>
  uint16_t Get(uint16_t glyph, const Find& find) const {
    if (const unsigned known = Known(glyph); known != kUnknown) [[likely]]
      return uint16_t(known);
    const uint16_t value = find(glyph);
    if (value < UINT8_MAX && glyph < fValues.size())
      fValues[glyph].store(uint8_t(value + 1), std::memory_order_relaxed);
    return value;
  }

 private:
  std::span<std::atomic<uint8_t>> fValues;  // plus one; 0 is unknown
};

struct MorxSubtable {
  struct Header {
    BE32 length;
    BE32 coverage;
    BE32 subFeatureFlags;
  };
  static_assert(sizeof(Header) == 12);
  enum Coverage : uint32_t {
    kVertical = 0x80000000,
    kDescending = 0x40000000,
    kAnyOrientation = 0x20000000,
    kLogicalOrder = 0x10000000,
    kTypeMask = 0xFF,
  };
  enum class Type : uint8_t {
    Rearrangement = 0,
    Contextual = 1,
    Ligature = 2,
    Noncontextual = 4,
    Insertion = 5
  };

  MorxSubtable(const Header& header, TableView body);

  Type GetType() const { return Type(coverage & kTypeMask); }
  bool AppliesTo(bool isVertical) const {
    return coverage & kAnyOrientation || bool(coverage & kVertical) == isVertical;
  }

  // Whether a class from the memo leaves the machine in its first state, with nothing done.
  bool IsIdle(unsigned known) const { return isIdle[known + 1]; }

  uint32_t coverage;
  uint32_t subFeatureFlags;
  TableView body;                              // what follows the header
  bool isValid = false;                        // the type is known, and its header and its lookup table fit
  TVXTStateTable states;                       // of all types but the noncontextual one,
  TVXTLookupTable replacements;                // which has these
  std::vector<TVXTLookupTable> substitutions;  // of the contextual one
  GlyphMemo memo;                              // of the classes, or the replacements
  std::array<bool, 256> isIdle{};              // by class plus one
  TableView glyphBitmap;  // the glyphs that it may act on; empty when the table does not tell
};
