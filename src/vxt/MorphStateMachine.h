// Drives the state tables of rearrangement, contextual, ligature and insertion subtables.
#pragma once

#include "faces/tables/StateLoopGuard.h"
#include "text/glue/GlyphAccess.h"
#include "vxt/MorphProbes.h"
#include "vxt/TVXTMorphSubtable.h"

// One transition after the other. What stays on a glyph does so as long as it makes progress there, and as
// the budget lasts.
template <class Entry>
class MorphTransitions {
 public:
  enum Next { kAdvance, kStay, kEnd };

  MorphTransitions(const MorxSubtable& subtable, MorphBudget& budget)
      : table(subtable.states.GetTransitions<Entry>()), fBudget(budget) {}

  // `perform` may return false to end the pass.
  template <class Perform>
  [[gnu::always_inline]] Next Take(uint16_t glyph, uint16_t glyphClass, const Perform& perform) {
    const Entry* const entry = table.EntryFor(state, glyphClass);
    if (!entry || !perform(*entry)) return kEnd;
    const uint16_t old = std::exchange(state, entry->newState);
    const bool stays =
        entry->flags & TVXTStateTable::kDontAdvance && fGuard.MayStay(glyph, old, state) && fBudget.Spend(1);
    return stays ? kStay : kAdvance;
  }
  void Advance() { fGuard.Advance(); }

  const TVXTStateTable::Transitions<Entry> table;
  uint16_t state = TVXTStateTable::kStartOfText;

 private:
  MorphBudget& fBudget;
  StateLoopGuard fGuard;
};

// Most steps of most machines only change the state or move a mark. This takes such steps, in a loop that
// calls nothing, up to a glyph that needs more or to the last one.
template <class Actions, class Glyph>
[[gnu::noinline]] uint16_t TakePlainSteps(
    const MorxSubtable& subtable, const TVXTStateTable::Transitions<typename Actions::Entry>& transitions,
    uint16_t state, Glyph& cursor, PLIndex step, PLIndex last, Actions& actions) {
  const GlyphMemo classes = subtable.memo;
  Glyph glyph = cursor;
  for (; glyph.Index() != last; glyph.MoveBy(step)) {
    if (state == TVXTStateTable::kStartOfText) {
      while (glyph.Index() != last && subtable.IsIdle(classes.Known(glyph.glyphID()))) glyph.MoveBy(step);
      if (glyph.Index() == last) break;
    }
    if (glyph.IsDeleted()) continue;
    const unsigned glyphClass = classes.Known(glyph.glyphID());
    if (glyphClass == GlyphMemo::kUnknown) break;
    const auto* entry = transitions.EntryFor(state, uint16_t(glyphClass));
    // Where a match fails, machines commonly go back to an earlier state and look at the glyph again.
    if (entry && entry->flags & TVXTStateTable::kDontAdvance && !entry->HasAction())
      entry = transitions.EntryFor(entry->newState, uint16_t(glyphClass));
    if (!entry || entry->flags & TVXTStateTable::kDontAdvance || entry->ChangesGlyphs()) break;
    actions.Mark(*entry, glyph.Index());
    state = entry->newState;
  }
  cursor.MoveBy(glyph.Index() - cursor.Index());
  return state;
}

// Actions have:
//   Entry                       the record of their entry table
//   bool Perform(entry, index)  false ends the pass
//   Mark(entry, index)          for entries that change no glyph
//   ActsAtEnd()                 whether the end of the text may change glyphs
//   IsTraced(), Trace(state, glyph, class, entry)
template <class Actions>
void TVXTMorphSubtable::RunStateMachine(Actions& actions) {
  WithGlyphCursor(fGlyphs, FindFirstGlyph(), [&](auto first) { RunStateMachineFrom(first, actions); });
}

// Deleted glyphs cause no transition. At the end of the text the last glyph stays the current one.
template <class Actions, class Glyph>
void TVXTMorphSubtable::RunStateMachineFrom(Glyph glyph, Actions& actions) {
  using Transitions = MorphTransitions<typename Actions::Entry>;
  Transitions transitions(fSubtable, fBudget);
  const PLIndex step = fDirection, last = step > 0 ? fGlyphs.length() - 1 : 0;
  const bool isTraced = Actions::IsTraced();
  const auto transit = [&](uint16_t glyphClass) __attribute__((always_inline)) {
    const uint16_t id = glyph.glyphID();
    return transitions.Take(id, glyphClass, [&](const auto& entry) {
      if (isTraced) [[unlikely]]
        actions.Trace(transitions.state, id, glyphClass, entry);
      return actions.Perform(entry, glyph.Index());
    });
  };

  for (;;) {
    const auto next = glyph.IsDeleted() ? Transitions::kAdvance : transit(FetchClass(glyph.glyphID()));
    if (next == Transitions::kEnd) return;
    if (next == Transitions::kStay) continue;
    transitions.Advance();
    if (glyph.Index() == last) break;
    glyph.MoveBy(step);
    if (!isTraced)
      transitions.state =
          TakePlainSteps(fSubtable, transitions.table, transitions.state, glyph, step, last, actions);
  }
  if (!actions.ActsAtEnd()) return;
  while (transit(TVXTStateTable::kEndOfText) == Transitions::kStay) {
  }
}
