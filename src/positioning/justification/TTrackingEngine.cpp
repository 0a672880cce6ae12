/*
 * Walks the runs from last to first and adds the amount in one of two ways. Where every glyph can
 * take the same, TrackRun widens them in place; otherwise TJustEngine gets the run together with
 * the neighbours before it that share its word. Going backwards keeps the indexes of the runs
 * still to come valid, whatever happens to those already done.
 */
#include "positioning/justification/TTrackingEngine.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "positioning/justification/TClusterWalk.h"
#include "positioning/justification/TJustEngine.h"
#include "shaping/TScriptRun.h"

namespace {

bool HasJoinedLetters(const TLine& line, const TCharStream& text, PLIndex run) {
  const auto script = TScriptRun::FirstScriptOf(line, text, line.RunAt(run));
  return script && IsJoiningScript(*script);
}

// Whether a word is cut between two runs that stand beside each other: at a change of colour, say. Signs in
// another font than the letters are spaced by themselves.
bool ShareWord(const TLine& line, const TCharStream& text, PLIndex index) {
  const TRun &run = line.RunAt(index), &other = line.RunAt(index + 1);
  // Only this run is asked about a delegate: the other is the one TrackRuns has reached, which has
  // passed the same test.
  if (run.storageRange.Level() != other.storageRange.Level() ||
      run.attributes.Has(TAttributes::kHasRunDelegate) || !(run.Font() == other.Font()))
    return false;
  // The later start is the border in either direction: runs over 5 to 9 and 0 to 5 meet at 5, so
  // characters 4 and 5 are looked at.
  const PLIndex border = std::max(run.stringRange.location, other.stringRange.location);
  TCharStreamIterator units(text);
  return !u_isUWhiteSpace(units.GetChar(border - 1)) && !u_isUWhiteSpace(units.GetChar(border));
}

// Whether not every glyph can take the same amount.
bool NeedsClusters(const TLine& line, const TCharStream& text, PLIndex index) {
  const TRun& run = line.RunAt(index);
  const TBaseFont* const face = run.Font().GetBaseFont();
  return run.glyphOrder != TRun::GlyphOrder::Plain || line.Has(TLine::kLineOutOfStringOrder) ||
         (run.shapingBits & TRun::kHasCombiningMarks) || (face && face->HasTable(Tag("just"))) ||
         TClusterWalk::FindCutClusters(line, text, index).right || HasJoinedLetters(line, text, index);
}

}  // namespace

bool TTrackingEngine::TrackRuns(TLine& line, const TCharStream& text, PLRange runs, double amount) {
  if (amount == 0) return false;
  bool changed = false;
  for (PLIndex first = runs.end() - 1, last = first; first >= runs.location; last = --first) {
    TRun& run = line.RunAt(first);
    if (run.GlyphCount() == 0 || run.attributes.Has(TAttributes::kHasRunDelegate)) continue;
    bool needsClusters = NeedsClusters(line, text, first);
    for (; first > runs.location && ShareWord(line, text, first - 1); --first) {
      needsClusters = needsClusters || NeedsClusters(line, text, first - 1);
      // As long as no run needs clusters, first stays put. So run is still the one at first below,
      // and the neighbour gets a turn of its own.
      if (!needsClusters) break;
    }
    if (needsClusters) {
      TJustEngine::ApplyTrackingToRuns(line, text, {first, last + 1 - first}, amount);
    } else {
      TSimpleTracking::TrackRun(run, amount);
    }
    changed = true;
  }
  return changed;
}

void TSimpleTracking::TrackRun(TRun& run, double amount) {
  TStorageRange& glyphs = run.storageRange;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    if (glyphs.IsDeleted(i)) continue;
    const DRSize advance = glyphs.AdvanceAt(i);
    // A width of 5 with an amount of -7 ends at 0, not at -2.
    glyphs.SetAdvance(i, {std::max(0.0, advance.width + amount), advance.height});
  }
}
