/*
 * Asks the font's table first, then the Arabic engine and last the generic one, and remembers the
 * engine whose actions have to run later. A run with a delegate is set aside before any engine is
 * asked. NoteActions gathers the glyphs of the parts served with actions, and AddPostcompensation
 * hands them on as one entry, so it has to follow the last GenerateMaximas.
 */
#include "positioning/justification/TRunJustifier.h"

#include <algorithm>

#include "text/Ranges.h"

TRunJustifier::Served TRunJustifier::GenerateMaximas(const TJustEngineImplementation::Request& request,
                                                     JustMaximaList& maxima, bool& pendingBoundary) {
  if (fPlace.line.RunAt(fPlace.index).attributes.Has(TAttributes::kHasRunDelegate)) {
    std::fill_n(maxima.begin() + fPlace.glyphOffset + request.glyphs.location, request.glyphs.length,
                JustLeftRightMaxima{.priority = kNotJustifiable});
    pendingBoundary = false;
    return Served::Generically;
  }
  if (fTable.GenerateMaximas(request, maxima, pendingBoundary)) {
    NoteActions(fTable, request.glyphs);
    return Served::ByTable;
  }
  if (!fTable.HasPostcompensation() && fArabic.GenerateMaximas(request, maxima, pendingBoundary)) {
    NoteActions(fArabic, request.glyphs);
    return Served::WithKashidas;
  }
  fGeneric.GenerateMaximas(request, maxima, pendingBoundary);
  return Served::Generically;
}

void TRunJustifier::NoteActions(TJustEngineImplementation& engine, PLRange glyphs) {
  if (!engine.HasPostcompensation()) return;
  fGlyphsWithActions = fWithActions ? PLRangeUnion(fGlyphsWithActions, glyphs) : glyphs;
  // One pointer is enough: the Arabic engine is asked only when the table has no postcompensation,
  // so the two never both get here for one run.
  fWithActions = &engine;
}

void TRunJustifier::AddPostcompensation(PostcompList& list) {
  if (!fWithActions) return;
  list.push_back({fPlace.index, fPlace.glyphOffset, fGlyphsWithActions, fWithActions->TakeCategories(),
                  fWithActions->PostcompTable()});
}

void TRunJustifier::LetFirstTakeTheRest(JustMaximaList& maxima, PLRange glyphs, JustPriority ofLetters) {
  const std::span all(maxima.data() + glyphs.location, size_t(glyphs.length));
  if (std::ranges::any_of(all, &JustLeftRightMaxima::unlimited)) return;
  uint16_t first = kNotJustifiable;
  for (const JustLeftRightMaxima& limits : all)
    if (limits.left + limits.right != 0) first = std::min(first, limits.priority);
  if (first >= ofLetters) return;
  // Priority alone decides: for priorities 1, 3 and 1 with limits, and ofLetters at 3, first is 1
  // and the two outer glyphs take the rest.
  for (JustLeftRightMaxima& limits : all) limits.unlimited = limits.priority == first;
}
