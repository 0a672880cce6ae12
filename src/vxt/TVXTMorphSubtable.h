// One pass of a 'morx' subtable over the glyphs of a view. Each type of subtable has a file of its own.
#pragma once

#include "faces/tables/MorxSubtable.h"
#include "text/glue/GlyphGrowth.h"
#include "text/glue/TRunGlue.h"

enum class MorphActionResultCode {
  Done,     // also when the state machine met data outside its subtable, and ended there
  Stopped,  // a client has no room for more glyphs
  Invalid,
};
inline bool IsFailure(MorphActionResultCode result) { return result != MorphActionResultCode::Done; }

// What all subtables together may make of a text, so that no font keeps its machines busy.
struct MorphBudget {
  MorphBudget() = default;
  explicit MorphBudget(PLIndex length)
      : glyphs((kMostGrowth - 1) * length), steps((1 << 17) + (int64_t(length) << 7)) {}
  bool Spend(int64_t count) { return (steps -= count) >= 0; }

  PLIndex glyphs = 0;  // to insert
  int64_t steps = 0;   // that stay on a glyph, ligature actions, and glyphs that are passed over by others
};

class TVXTMorphSubtable {
 public:
  TVXTMorphSubtable(const MorxSubtable& subtable, TRunGlue& glyphs, MorphBudget& budget);

  // Without the deleted and the missing glyphs at both ends.
  static PLRange GlyphsWorthMorphing(TRunGlue& glyphs) {
    return glyphs.GlyphRangeByTrimming([](TRunGlue::TGlyph glyph) { return glyph.IsIgnorable(); });
  }

  MorphActionResultCode Process();
  bool HasChangedGlyphs() const { return fHasChangedGlyphs; }

 private:
  // What the entries of each type do.
  class Rearrangement;
  class Contextual;
  class Ligatures;
  class Insertion;

  void DoRearrangementSubtable();
  void DoContextualSubtable();
  void DoLigatureSubtable();
  void DoSwashSubtable();
  MorphActionResultCode DoInsertionSubtable();

  // In MorphStateMachine.h.
  template <class Actions>
  void RunStateMachine(Actions& actions);
  template <class Actions, class Glyph>
  void RunStateMachineFrom(Glyph glyph, Actions& actions);

  uint16_t FetchClass(uint16_t glyph) const {
    return fSubtable.memo.Get(glyph, [this](uint16_t glyph) { return fSubtable.states.FetchClass(glyph); });
  }
  // A machine starts within the range, but runs on to the end of the view.
  PLIndex FindFirstGlyph() const { return fDirection > 0 ? fRange.location : fRange.end() - 1; }
  // Where marks are until an entry sets them.
  PLIndex StartOfView() const { return fDirection > 0 ? 0 : fGlyphs.length() - 1; }
  bool Replace(PLIndex index, uint16_t glyph, uint16_t replacement);

  const MorxSubtable& fSubtable;
  TRunGlue& fGlyphs;
  const PLRange fRange;
  const int fDirection;  // in the view: 1 is from left to right
  MorphBudget& fBudget;
  bool fHasChangedGlyphs = false;
};
