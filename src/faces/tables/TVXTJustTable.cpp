/*
 * Reads one direction's part of the table and tells from it which category each glyph gets and how
 * far a glyph of some category may change. Read fills the members step by step, and the
 * constructor clears them all when it fails, so a damaged table looks empty. AssignCategories runs
 * the state machine that ReadStateTable has found; its categories are what WidthDeltaFor searches
 * for.
 */
#include "faces/tables/TVXTJustTable.h"

#include <algorithm>

#include "faces/CharacterProps.h"

namespace {

struct JustHeader {
  BE32 version;
  BE16 format;
  BE16 horizontalOffset;
  BE16 verticalOffset;
};
static_assert(sizeof(JustHeader) == 10);

// The lookup table of the width-delta clusters follows.
struct JustDirectionHeader {
  BE16 categoryTableOffset;
  BE16 widthDeltasOffset;
  BE16 postcompensationOffset;
};
static_assert(sizeof(JustDirectionHeader) == 6);

struct JustCategoryHeader {
  enum Coverage : uint16_t { kDescending = 0x4000 };

  BE16 length;
  BE16 coverage;
  BE32 featureFlags;
};
static_assert(sizeof(JustCategoryHeader) == 8);

// Offsets, and the states themselves, count from this header.
struct JustStateHeader {
  BE16 classCount;
  BE16 classTableOffset;
  BE16 stateArrayOffset;
  BE16 entryTableOffset;
};
static_assert(sizeof(JustStateHeader) == 8);

struct JustClassHeader {
  BE16 firstGlyph;
  BE16 glyphCount;
};

struct JustStateEntry {
  enum Flags : uint16_t {
    kSetMark = 0x8000,
    kDontAdvance = 0x4000,
    kMarkCategoryMask = 0x3F80,
    kMarkCategoryShift = 7,
    kCurrentCategoryMask = 0x7F,
  };

  BE16 newState;
  BE16 flags;
};

enum JustClass : uint8_t { kJustEndOfText = 0, kJustOutOfBounds = 1, kJustDeletedGlyph = 2 };

}  // namespace

TVXTJustTable::TVXTJustTable(TableView table, bool vertical) {
  if (Read(table, vertical)) return;
  *this = {};
  fIsDamaged = true;
}

bool TVXTJustTable::Read(TableView table, bool vertical) {
  constexpr uint32_t kVersion = 0x10000;
  constexpr size_t kSmallestLookup = 18;
  const auto* const header = table.record<JustHeader>();
  if (!header || header->version != kVersion) return false;
  const size_t offset = vertical ? header->verticalOffset : header->horizontalOffset;
  // Having no data for this direction is not damage: the object just tests as false.
  if (offset == 0) return true;
  if (!table.holds(offset, sizeof(JustDirectionHeader) + kSmallestLookup)) return false;

  const auto& direction = table.from(offset).header<JustDirectionHeader>();
  fClusterOffsets = TVXTLookupTable(table.from(offset + sizeof direction));
  fWidthDeltas = table.from(direction.widthDeltasOffset);
  if (!fWidthDeltas) return false;
  if (direction.postcompensationOffset) {
    fPostcompensation = table.from(direction.postcompensationOffset);
    if (fPostcompensation.size() < kSmallestLookup) return false;
  }
  return !direction.categoryTableOffset || ReadStateTable(table.from(direction.categoryTableOffset));
}

bool TVXTJustTable::ReadStateTable(TableView subtable) {
  constexpr size_t kSmallestSubtable = 26, kSmallestClassTable = 6;
  if (subtable.size() < kSmallestSubtable) return false;
  fIsDescending = subtable.header<JustCategoryHeader>().coverage & JustCategoryHeader::kDescending;
  fStates = subtable.from(sizeof(JustCategoryHeader));
  const TableView classes = fStates.from(fStates.header<JustStateHeader>().classTableOffset);
  if (classes.size() < kSmallestClassTable) return false;
  const auto& header = classes.header<JustClassHeader>();
  fFirstClassified = header.firstGlyph;
  fClasses = classes.arrayThatFits<uint8_t>(sizeof header, header.glyphCount);
  return true;
}

uint8_t TVXTJustTable::ClassOf(uint16_t glyph) const {
  if (glyph == kNoGlyph) return kJustDeletedGlyph;
  // A glyph below the first one, such as 5 when that is 10, wraps around to a huge index and so
  // counts as out of bounds.
  const size_t index = size_t(glyph) - fFirstClassified;
  return index < fClasses.size() ? fClasses[index] : uint8_t(kJustOutOfBounds);
}

// There must be at least as many categories as glyphs. After a failure those written so far stay.
bool TVXTJustTable::AssignCategories(std::span<const uint16_t> glyphs, std::span<uint16_t> categories) const {
  using enum JustStateEntry::Flags;
  constexpr int kMostStepsOnOneGlyph = 256;
  const size_t count = glyphs.size();
  if (count == 0) return true;
  // The end of the text counts as the last glyph once more.
  const auto indexOf = [&](size_t passed) {
    // For 4 glyphs in descending order, 0 to 3 passed give the indices 3 to 0, and 4, the end of
    // the text, gives 0 again.
    passed = std::min(passed, count - 1);
    return fIsDescending ? count - 1 - passed : passed;
  };
  const auto& header = fStates.header<JustStateHeader>();
  // A state is the byte offset of its row, so adding a class gives the cell. The mark starts on
  // the glyph that is processed first, in case an entry uses it before one has set it.
  size_t state = header.stateArrayOffset, mark = indexOf(0);
  int steps = 0;
  for (size_t passed = 0; passed <= count;) {
    const size_t index = indexOf(passed);
    const size_t cell = state + (passed == count ? uint8_t(kJustEndOfText) : ClassOf(glyphs[index]));
    const auto* const entry =
        fStates.record<JustStateEntry>(header.entryTableOffset + sizeof(JustStateEntry) * fStates.u8(cell));
    if (cell >= fStates.size() || !entry || ++steps > kMostStepsOnOneGlyph) return false;

    const uint16_t flags = entry->flags;
    // The old mark gets its category before this glyph can become the mark. Flags 0x8185 give
    // category 3 to the old mark and 5 to this glyph, then move the mark here. A category of 0
    // changes nothing.
    if (flags & kMarkCategoryMask) categories[mark] = (flags & kMarkCategoryMask) >> kMarkCategoryShift;
    if (flags & kCurrentCategoryMask) categories[index] = flags & kCurrentCategoryMask;
    if (flags & kSetMark) mark = index;
    state = entry->newState;
    // Only moving on resets the count, so a glyph may take 256 steps and the next one fails.
    if (flags & kDontAdvance) continue;
    ++passed;
    steps = 0;
  }
  return true;
}

const JustWidthDelta* TVXTJustTable::WidthDeltaFor(uint16_t glyph, uint16_t category) const {
  const TableView offset = fClusterOffsets.ValueForGlyph(glyph);
  if (!offset) return nullptr;
  const TableView cluster = fWidthDeltas.from(offset.u16(0));
  // A cluster is a 32-bit count and then records of 24 bytes, so the second one is at 28. The
  // first match wins. The pointer leads into the table's data, which must outlive it.
  for (const JustWidthDelta& delta : cluster.arrayThatFits<JustWidthDelta>(sizeof(BE32), cluster.u32(0)))
    if (delta.category == category) return &delta;
  return nullptr;
}
