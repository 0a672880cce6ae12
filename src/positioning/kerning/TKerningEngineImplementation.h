// What the engines for 'kerx' and 'kern' share: their subtables note deltas, which move the glyphs at the
// end.
//
// Glyphs stand from left to right in both directions of writing, as both tables expect them. A delta moves
// its glyph and all that follow.
#pragma once

#include <map>

#include "faces/features/RequestedOTFeatures.h"
#include "faces/tables/KerningPairs.h"
#include "faces/tables/StateLoopGuard.h"
#include "faces/tables/TVXTStateTable.h"
#include "text/glue/GlyphAccess.h"
#include "text/glue/SyncState.h"

// The glyphs that a state machine has pushed. It is a ring, and reading takes nothing off it.
class KerningStack {
 public:
  static constexpr size_t kMostValues = 32;  // of one action: a list that lacks its end stops here

  bool empty() const { return fPushes == 0; }
  void Push(PLIndex glyph) { fSlots[fPushes++ % fSlots.size()] = glyph; }
  PLIndex BelowTop(size_t depth) const { return fSlots[(fPushes - 1 - depth) % fSlots.size()]; }

 private:
  std::array<PLIndex, 8> fSlots{};
  size_t fPushes = 0;
};

class TKerningEngineImplementation {
 protected:
  // How the values of the current subtable count.
  struct ValueRules {
    bool isCrossStream = false;
    bool overrides = false;  // what earlier subtables gave the glyph
    double multiplier = 1;
  };

  explicit TKerningEngineImplementation(TRunGlue& glyphs);

  bool SuitsView(bool isVertical, bool isCrossStream) const {
    return isVertical == fGlyphs.IsVertical() && !(isCrossStream && isVertical);
  }
  // Reports damage, and the face gives the table up.
  void Invalidate(uint32_t tag, const char* what) const;

  // The face keeps the first-pair index under this number.
  void IndexPairs(KerningPairs& pairs, size_t number) const;
  // Notes valueFor(left, right) for all neighbours but deleted glyphs, until it gives none.
  template <class ValueFor>
  void KernPairs(const ValueFor& valueFor);
  // Calls perform(entry, index) for each transition, until it answers false. At the end of the text the index
  // is that of no glyph.
  template <class Table, class Perform>
  void RunStateMachine(const Table& table, bool isDescending, const Perform& perform);

  bool IsGlyph(PLIndex index) const { return index >= 0 && index < fLength; }
  void HandleKern(PLIndex index, int16_t value);
  void HandleCrossStreamReset(PLIndex index);
  // False when the view can take no space before its first glyph.
  bool MergeDeltas(SyncState& sync);

  TRunGlue& fGlyphs;
  const TFont& fFont;
  const PLIndex fLength;
  const TRunGlue::Scale fScale;  // x along the line
  ValueRules fRules;

 private:
  // In font units.
  struct TVXTDeltaXListEntry {
    PLIndex index;
    int16_t amount;
    bool overrides;
  };
  struct TVXTDeltaYListEntry {
    int16_t amount = 0;
    bool resets = false;  // first back to the baseline
  };

  void RemoveOverriddenDeltas();
  bool MergeXDeltas();
  bool MoveMarkAlone(const TVXTDeltaXListEntry& first, const TVXTDeltaXListEntry& second);
  bool MergeYDeltas();
  bool AddSpaceBefore(PLIndex index, DRSize space);
  bool TransferDeletedAdvances();

  TInlineVector<TVXTDeltaXListEntry, 64> fXDeltas;  // in the order in which they came
  std::map<PLIndex, TVXTDeltaYListEntry> fYDeltas;
  bool fHasOverrides = false;
  bool fDeletedGlyphHasAdvance = false;
};

template <class ValueFor>
void TKerningEngineImplementation::KernPairs(const ValueFor& valueFor) {
  WithGlyphCursor(fGlyphs, 0, [&](auto glyph) {
    uint16_t left = glyph.glyphID();
    PLIndex leftIndex = 0;
    for (glyph.MoveBy(1); glyph.Index() < fLength; glyph.MoveBy(1)) {
      if (glyph.IsDeleted()) continue;
      const uint16_t right = glyph.glyphID();
      const std::optional<int16_t> value = valueFor(left, right);
      if (!value) return;
      if (*value && !fGlyphs.IsLineEndBetween(leftIndex, glyph.Index())) HandleKern(glyph.Index(), *value);
      left = right;
      leftIndex = glyph.Index();
    }
  });
}

template <class Table, class Perform>
void TKerningEngineImplementation::RunStateMachine(const Table& table, bool isDescending,
                                                   const Perform& perform) {
  StateLoopGuard guard;
  uint16_t state = table.StartState();
  for (PLIndex index = isDescending ? fLength - 1 : 0;;) {
    const bool isAtEnd = !IsGlyph(index);
    const uint16_t glyph = isAtEnd ? kNoGlyph : fGlyphs.GetGlyphID(index);
    const auto* const entry =
        table.EntryFor(state, isAtEnd ? uint16_t(TVXTStateTable::kEndOfText) : table.FetchClass(glyph));
    if (!entry || !perform(*entry, index) || isAtEnd) return;
    const uint16_t old = std::exchange(state, entry->newState);
    if (entry->flags & TVXTStateTable::kDontAdvance && guard.MayStay(glyph, old, state)) continue;
    guard.Advance();
    index += isDescending ? -1 : 1;
  }
}
