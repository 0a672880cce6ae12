// Copies of a line and of parts of it, and the links between its runs.
#include <algorithm>
#include <numeric>

#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

// One that stands for no character.
bool IsHyphenBehind(const TRun& run, PLRange text) { return run.stringRange == PLRange{text.end(), 0}; }

}  // namespace

void TLine::CopyStringRange(const TLine& source, PLRange range) {
  CopyRuns(source, range);
  if (Has(kLineComposition)) RemoveSpaceAtEnds();
}

// Characters that were kept apart have no neighbour where a line is cut between them, nor before white space
// at its end.
void TLine::RemoveSpaceAtEnds() {
  const auto remove = [this](TRun* run, TStorageRange::NeighbourSpace space, PLIndex blank) {
    if (space.before == 0 && space.after == 0) return;
    run->storageRange.DetachStorage();
    run->storageRange.AddSpaceAtEnds({-space.before, -space.after}, blank);
    fWidth -= space.before + space.after;
  };
  if (!fFirstRun || !fLastRun || fFirstRun->IsRightToLeft() || fLastRun->IsRightToLeft()) return;
  remove(fFirstRun, {fFirstRun->storageRange.GetSpaceAtEnds().before, 0}, 0);
  for (TRun* run = fLastRun; run && !run->IsRightToLeft(); run = run->previous) {
    const PLIndex blank = run->GetTrailingWhitespace().glyphs;
    remove(run, {0, run->storageRange.GetSpaceAtEnds(blank).after}, blank);
    if (blank < run->GlyphCount()) break;
  }
}

void TLine::CopyRuns(const TLine& source, PLRange range) {
  const bool isFinished = source.Has(kLineVisualOrder) || !source.Has(kLineBidi);
  if (range == source.fStringRange && isFinished) {
    *this = source;
    return;
  }
  fStream = source.fStream;
  fGivenLevels = source.fGivenLevels;
  fStringRange = range;
  fFlags |= source.fFlags & kLineVertical;
  if (range.length == 0 || source.fRuns.empty()) return;
  fFlags |= source.fFlags & kLineGlyphFixups;
  if (source.Has(kLineOutOfStringOrder) || source.Has(kLineVisualOrder)) return CopyRunsInTheirOrder(source);

  while (range.length > 0) {
    const PLIndex index = source.FindRunWithCharIndex(range.location);
    if (index >= source.RunCount()) break;
    const PLRange part = PLRangeIntersection(source.RunAt(index).stringRange, range);
    if (part.length == 0) break;
    LinkLastRun(InsertPartialRun(RunCount(), source.RunObjectAt(index), part)->run());
    range = {part.end(), range.end() - part.end()};
  }
  if (const QLRun* last = source.fRuns.back(); IsHyphenBehind(last->run(), fStringRange))
    LinkLastRun(InsertPartialRun(RunCount(), last, last->run().stringRange)->run());
}

// With some on both sides, which may share characters with them or have none.
PLRange TLine::FindRunsNear(PLRange characters) const {
  constexpr PLIndex kMargin = 32;
  PLIndex first = FindRunWithCharIndex(characters.location), end = first, missing = characters.length;
  const auto take = [&](PLIndex index) {
    missing -= PLRangeIntersection(RunAt(index).stringRange, characters).length;
  };
  while (missing > 0 && (first > 0 || end < RunCount())) {
    if (end < RunCount()) take(end++);
    if (first > 0) take(--first);
  }
  first = std::max(first - kMargin, 0L);
  return {first, std::min(end + kMargin, RunCount()) - first};
}

void TLine::CopyRunsInTheirOrder(const TLine& source) {
  const PLRange near = source.FindRunsNear(fStringRange);
  for (PLIndex index = near.location; index < near.end(); ++index) {
    const QLRun* const object = source.RunObjectAt(index);
    const TRun& run = object->run();
    const PLRange part = PLRangeIntersection(run.stringRange, fStringRange);
    if (part.length > 0) {
      InsertPartialRun(RunCount(), object, part);
    } else if (IsHyphenBehind(run, fStringRange)) {
      InsertPartialRun(RunCount(), object, run.stringRange);
    }
  }
  LinkRunsAsIn(source);
}

void TLine::LinkRunsAsIn(const TLine& source) {
  fGivenLevels = source.fGivenLevels;
  fFlags |= source.fFlags & (kLineKeptFlags & ~kLineMovable);
  if (LinkRunsByText()) fFlags &= ~uint32_t(kLineOutOfStringOrder);
}

// Whether the runs are listed in logical order too.
bool TLine::LinkRunsByText() {
  TInlineVector<PLIndex, 30> order(fRuns.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [this](PLIndex a, PLIndex b) {
    return RunAt(a).stringRange.location < RunAt(b).stringRange.location;
  });
  const bool isListed = std::is_sorted(order.begin(), order.end());
  fFirstRun = fLastRun = nullptr;
  LinkRunsWithOrder(order);
  return isListed;
}

void TLine::CopyMeasures(const TLine& source) {
  fStream = source.fStream;
  fGivenLevels = source.fGivenLevels;
  fStringRange = source.fStringRange;
  fWidth = source.fWidth;
  fAscent = source.fAscent;
  fDescent = source.fDescent;
  fLeading = source.fLeading;
  fGlyphCount = source.fGlyphCount;
  fBackgroundHeights = source.fBackgroundHeights;
  fFillOffset = source.fFillOffset;
}

TLine& TLine::operator=(const TLine& source) {
  if (this == &source) return *this;
  ClearLine();
  CopyMeasures(source);
  fFlags = source.fFlags & ~uint32_t(kLineMovable);
  for (const QLRun* run : source.fRuns) {
    const auto& copy = fRuns.emplace_back(run->CloneEntire());
    copy->run().line = this;
  }
  LinkRunsByText();
  return *this;
}

// The source gets what this line had.
TLine& TLine::operator=(TLine&& source) {
  if (!source.Has(kLineMovable)) return *this = source;
  CopyMeasures(source);
  constexpr uint32_t kUpperHalf = 0xFFFF0000;
  const uint32_t flags = fFlags;
  fFlags = source.fFlags;
  source.fFlags = (source.fFlags & ~kUpperHalf) | (flags & kUpperHalf);
  std::swap(fRuns, source.fRuns);
  std::swap(fFirstRun, source.fFirstRun);
  std::swap(fLastRun, source.fLastRun);
  for (QLRun* run : fRuns) run->run().line = this;
  for (QLRun* run : source.fRuns) run->run().line = &source;
  return *this;
}
