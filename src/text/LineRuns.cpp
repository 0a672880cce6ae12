// The run list of a line, and the chain of its runs in logical order.
//
// While a line is built its runs are only listed; they are linked once they are complete. Later changes keep
// up both.
#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

// A morph table rearranges glyphs across runs and leaves the ranges of the runs as they are.
bool WasGivenGlyphsFromOutside(const TRun& run, PLRange characters) {
  if (run.glyphOrder != TRun::GlyphOrder::NonMonotonic || !(run.shapingBits & TRun::kShapedWithMorph))
    return false;
  for (PLIndex i = 0; i < run.GlyphCount(); ++i)
    if (!characters.contains(run.storageRange.StringIndexAt(i))) return true;
  return false;
}

// Whether the line begins or ends between two runs that were shaped together.
bool IsCutFromNeighbour(const TRun& run, PLRange line) {
  const TRun* const before = run.stringRange.location == line.location ? run.previous : nullptr;
  const TRun* const after = run.stringRange.end() == line.end() ? run.next : nullptr;
  return (before && before->IsUnsafeToBreakBefore(run)) || (after && run.IsUnsafeToBreakBefore(*after));
}

}  // namespace

// Runs that come from elsewhere go on belonging to their line until this one is handed out.
void TLine::Hold(QLRun& run) {
  if (!run.run().line) run.run().line = this;
}

// Whoever keeps the run must not reach this line through it, nor runs that may be gone.
void TLine::Release(QLRun& run) {
  if (run.run().line == this) run.run().line = nullptr;
  if (IsLinked()) run.run().next = run.run().previous = nullptr;
}

// A run belongs to one line, which has given its glyphs their places. Other lines take copies.
void TLine::SetRunArray(const PLArray* runs) {
  for (const PLTypeRef object : *runs) {
    const auto* const run = PLCast<QLRun>(object);
    if (!run) continue;
    const bool isFree = !run->run().line && !run->run().positions.isPublished();
    TPLRef<QLRun> own = isFree ? PLShare(run) : run->CloneEntire();
    own->run().keptDeletedGlyph = run->run().keptDeletedGlyph;
    AppendRun(std::move(own));
  }
  if (fRuns.empty()) return;
  // Not from the first run to the last: the runs of a right-to-left line come in visual order.
  PLIndex start = RunAt(0).stringRange.location, end = start;
  for (const QLRun* run : fRuns) {
    start = std::min(start, run->run().stringRange.location);
    end = std::max(end, run->run().stringRange.end());
  }
  fStringRange = {start, end - start};
}

void TLine::AppendRun(TPLRef<QLRun> run) {
  QLRun& added = *fRuns.emplace_back(std::move(run));
  Hold(added);
  UpdateCachedMetricsForRun(added.run());
}

void TLine::InsertRun(PLIndex index, QLRun* run) {
  fRuns.insert(fRuns.begin() + index, PLShare(run));
  Hold(*run);
  UpdateCachedMetricsForRun(run->run());
}

QLRun* TLine::InsertPartialRun(PLIndex index, const QLRun* run, PLRange range) {
  const TPLRef<QLRun> part = run->CloneRange(range, TRun::SubrangingStyle::BetweenClusters);
  if (WasGivenGlyphsFromOutside(part->run(), fStringRange) || IsCutFromNeighbour(run->run(), fStringRange))
    part->run().glyphOrder = TRun::GlyphOrder::Broken;
  InsertRun(index, part);
  return part;
}

void TLine::InsertLastRun(PLIndex index, TPLRef<QLRun> run) {
  LinkLastRun(run->run());
  InsertRun(index, run);
}

// Without a care for the characters.
void TLine::SimpleRunDelete(PLIndex index) {
  Unlink(*fRuns[size_t(index)]);
  fRuns.erase(fRuns.begin() + index);
}

// --- Links
//
// The runs of a line that is not linked may be links of another line's chain, and are left so.

// What stands before the run in the chain, be it the line itself, is tied to another one in its place.
void TLine::TieBefore(const TRun& run, TRun* other) {
  if (fFirstRun == &run) {
    fFirstRun = other;
  } else if (IsLinked() && run.previous) {
    run.previous->next = other;
  }
}

void TLine::TieBehind(const TRun& run, TRun* other) {
  if (fLastRun == &run) {
    fLastRun = other;
  } else if (IsLinked() && run.next) {
    run.next->previous = other;
  }
}

void TLine::Unlink(QLRun& run) {
  TieBefore(run.run(), run.run().next);
  TieBehind(run.run(), run.run().previous);
  Release(run);
}

void TLine::LinkLastRun(TRun& run) {
  run.previous = fLastRun;
  run.next = nullptr;
  (fLastRun ? fLastRun->next : fFirstRun) = &run;
  fLastRun = &run;
}

void TLine::LinkRunBefore(TRun& run, TRun& next) {
  if (!IsLinked()) return;
  TieBefore(next, &run);
  run.previous = next.previous;
  run.next = &next;
  next.previous = &run;
}

// The chain from first to last comes where the old run was.
void TLine::LinkInPlaceOf(TRun& old, TRun& first, TRun& last) {
  if (!IsLinked()) return;
  TieBefore(old, &first);
  TieBehind(old, &last);
  first.previous = old.previous;
  last.next = old.next;
}

void TLine::LinkRuns() {
  fFirstRun = fLastRun = nullptr;
  for (QLRun* run : fRuns) {
    if (fLastRun && run->run().stringRange.location != fLastRun->stringRange.end()) break;
    LinkLastRun(run->run());
  }
}

// Entry i is the list position of the run that comes i-th in logical order.
void TLine::LinkRunsWithOrder(TInlineVector<PLIndex, 30>& order) {
  if (order.size() != fRuns.size()) return;
  for (size_t i = 0; i < order.size(); ++i) {
    LinkLastRun(RunAt(order[i]));
    order[i] = PLIndex(i);
  }
}

// --- Replacing

void TLine::ReplaceRun(PLIndex index, TPLRef<QLRun> run) {
  TPLRef<QLRun>& place = fRuns[size_t(index)];
  if (run == place) return;
  LinkInPlaceOf(place->run(), run->run(), run->run());
  Release(*place);
  Hold(*run);
  place = std::move(run);
}

void TLine::ReplaceRun(PLIndex index, TLine&& runs) {
  if (runs.fRuns.empty()) return;
  if (!runs.fFirstRun) runs.LinkRuns();
  LinkInPlaceOf(RunAt(index), *runs.fFirstRun, *runs.fLastRun);
  Release(*fRuns[size_t(index)]);
  for (QLRun* run : runs.fRuns)
    if (run->run().line == &runs) run->run().line = this;
  fRuns[size_t(index)] = runs.fRuns[0];
  fRuns.insert(fRuns.begin() + index + 1, runs.fRuns.begin() + 1, runs.fRuns.end());
  runs.fRuns.clear();  // they are not its own to release
  runs.fFirstRun = runs.fLastRun = nullptr;
}

void TLine::DetachRun(PLIndex index) {
  TPLRef<QLRun> own = fRuns[size_t(index)]->CloneEntire();
  own->run().storageRange.DetachStorage();
  ReplaceRun(index, std::move(own));
}

void TLine::DetachRuns() {
  fRunArray.reset();
  for (PLIndex index = 0; index < RunCount(); ++index) DetachRun(index);
}

// --- Splitting and joining

// The run's first characters become a run before it.
bool TLine::SplitRun(PLIndex index, PLIndex characters, TRun::SubrangingStyle style) {
  const TPLRef<QLRun> whole = fRuns[size_t(index)];
  const auto [start, length] = whole->run().stringRange;
  if (characters <= 0 || characters >= length) return false;
  const TPLRef<QLRun> beginning = whole->CloneRange({start, characters}, style);
  TRun& first = beginning->run();
  if (first.GlyphCount() == 0) return false;

  // Other lines may share the run.
  if (style == TRun::SubrangingStyle::AllGlyphs) ReplaceRun(index, whole->CloneEntire());
  TRun& rest = RunAt(index);
  rest.TruncateBeginToChar(start + characters);
  first.stringRange.length = rest.stringRange.location - start;  // with all of the cluster at its end
  Hold(*beginning);
  LinkRunBefore(first, rest);
  fRuns.insert(fRuns.begin() + index, beginning);
  return true;
}

bool TLine::AbsorbRunFollowing(PLIndex index) {
  if (index + 1 >= RunCount()) return false;
  TRun& run = RunAt(index);
  const TRun& following = RunAt(index + 1);
  if (!run.AbsorbFollowingRun(following)) return false;
  const PLIndex start = std::min(run.stringRange.location, following.stringRange.location);
  run.stringRange = {start, std::max(run.stringRange.end(), following.stringRange.end()) - start};
  SimpleRunDelete(index + 1);
  return true;
}

// A ruby base has several runs where its font or its attributes change.
PLRange TLine::GetIndivisibleRange(PLIndex character) const {
  const PLIndex index = Has(kLineRuby) ? FindRunWithCharIndex(character) : RunCount();
  const auto rubyAt = [&](PLIndex run) -> PLTypeRef {
    const bool hasRuby = run >= 0 && run < RunCount() && RunAt(run).attributes.Has(TAttributes::kHasRuby);
    return hasRuby ? RunAt(run).attributes.ParsedDictionary()->value(kQLRubyAnnotationAttributeName)
                   : nullptr;
  };
  const PLTypeRef ruby = Holds(index, character) ? rubyAt(index) : nullptr;
  if (!ruby) return {character, 1};
  PLIndex run = index;
  while (rubyAt(run - 1) == ruby) --run;
  PLRange base = RunAt(index).stringRange;
  bool isIndivisible = false;
  for (; rubyAt(run) == ruby; ++run) {
    base = PLRangeUnion(base, RunAt(run).stringRange);
    isIndivisible |= RunAt(run).IsIndivisible();
  }
  return isIndivisible ? base : PLRange{character, 1};
}
