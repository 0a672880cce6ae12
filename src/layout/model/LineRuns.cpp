// The run list of a line, and the chain of its runs in the order of the text.
//
// While a line is built its runs are only listed; they are linked once they are complete. Later changes keep
// up both.
#include <algorithm>

#include "layout/model/TLine.h"

// Runs that come from elsewhere go on belonging to their line until this one is handed out.
void TLine::Hold(QLRun& run) {
  if (!run.run().line) run.run().line = this;
}

void TLine::Release(QLRun& run) {
  if (run.run().line == this) run.run().line = nullptr;
}

void TLine::SetRunArray(const PLArray* runs) {
  for (const PLTypeRef run : *runs) AppendRun(PLShare(static_cast<const QLRun*>(run)));
  if (fRuns.empty()) return;
  const PLIndex start = RunAt(0).stringRange.location;
  fStringRange = {start, RunAt(RunCount() - 1).stringRange.end() - start};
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
  part->run().line = this;
  InsertRun(index, part);
  return part;
}

void TLine::InsertLastRun(PLIndex index, TPLRef<QLRun> run) {
  LinkLastRun(run->run());
  InsertRun(index, run);
}

void TLine::SimpleRunDelete(PLIndex index) {
  Release(*fRuns[size_t(index)]);
  fRuns.erase(fRuns.begin() + index);
}

// --- Links

void TLine::LinkLastRun(TRun& run) {
  run.previous = fLastRun;
  run.next = nullptr;
  (fLastRun ? fLastRun->next : fFirstRun) = &run;
  fLastRun = &run;
}

void TLine::LinkRunBefore(TRun& run, TRun& next) {
  run.previous = next.previous;
  run.next = &next;
  next.previous = &run;
  if (run.previous) {
    run.previous->next = &run;
  } else if (fFirstRun == &next) {
    fFirstRun = &run;
  }
}

// The chain from first to last comes where the old run was. In a line that is not linked yet nothing was
// there.
void TLine::LinkInPlaceOf(TRun& old, TRun& first, TRun& last) {
  first.previous = old.previous;
  last.next = old.next;
  if (old.previous) {
    old.previous->next = &first;
  } else if (fFirstRun == &old) {
    fFirstRun = &first;
  }
  if (old.next) {
    old.next->previous = &last;
  } else if (fLastRun == &old) {
    fLastRun = &last;
  }
}

void TLine::LinkRuns() {
  fFirstRun = fLastRun = nullptr;
  for (QLRun* run : fRuns) {
    if (fLastRun && run->run().stringRange.location != fLastRun->stringRange.end()) break;
    LinkLastRun(run->run());
  }
}

// Entry i is the list position of the run that comes i-th in the text.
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
  for (QLRun* run : runs.fRuns) {
    runs.Release(*run);
    Hold(*run);
  }
  fRuns[size_t(index)] = runs.fRuns[0];
  fRuns.insert(fRuns.begin() + index + 1, runs.fRuns.begin() + 1, runs.fRuns.end());
}

void TLine::DetachRun(PLIndex index) {
  TPLRef<QLRun> own = fRuns[size_t(index)]->CloneEntire();
  own->run().line = this;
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
  first.line = this;

  if (style == TRun::SubrangingStyle::AllGlyphs) {  // shared with other lines perhaps
    const TPLRef<QLRun> rest = whole->CloneRange({start + characters, length - characters}, style);
    rest->run().line = this;
    ReplaceRun(index, rest);
  } else {
    whole->run().TruncateBeginToChar(start + characters);
  }
  TRun& rest = RunAt(index);
  first.stringRange.length =
      rest.stringRange.location - start;  // a cluster at the edge belongs to its first half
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
