// Deleting runs, characters and glyphs of a line. Its characters stay covered by the runs that remain.
#include <algorithm>

#include "text/TLine.h"

namespace {

bool HasGlyphFor(const TRun& run, PLIndex character) {
  if (run.GlyphCount() == 0) return false;
  const PLIndex glyph = run.GetGlyphIndexForCharIndex<true>(character);
  const PLIndex first = run.storageRange.StringIndexAt(glyph);
  return character >= first && character <= first + run.storageRange.AttachmentCountAt(glyph);
}

}  // namespace

// The run that the text comes to next in the direction; null at the line's ends.
TRun* TLine::Neighbour(const TRun& run, int direction) const {
  TRun* const linked = direction < 0 ? run.previous : run.next;
  const PLIndex character = direction < 0 ? run.stringRange.location - 1 : run.stringRange.end();
  // Shaping may have reordered glyphs across linked runs.
  if (IsLinked() && linked && linked->stringRange.contains(character)) return linked;
  const PLIndex index = FindRunWithCharIndex(character);
  return Holds(index, character) ? &RunAt(index) : nullptr;
}

// The run's characters go to the run before it, or at the line's start to the one after it. False when there
// is none: then the run has to stay.
bool TLine::BequeathCharacters(TRun& run) {
  const auto [start, length] = run.stringRange;
  const PLIndex end = start + length;
  const bool isFirst = start <= fStringRange.location;
  TRun* const heir = Neighbour(run, isFirst ? 1 : -1);
  if (!heir || heir == &run) return false;
  PLRange& range = heir->stringRange;
  const PLIndex firstCommon = std::max(start, range.location), endOfCommon = std::min(end, range.end());
  if (isFirst) {
    range = {start, std::max(end, range.end()) - start};
  } else if (end > range.end()) {
    heir->storageRange.DetachStorageIfShared();
    heir->IncrementAttachCountForChar(range.end() - 1, end - range.end());
    range.length = end - range.location;
  }
  // Where glyphs were reordered across runs, the characters of one lie among those of another.
  for (PLIndex character = firstCommon; character < endOfCommon; ++character) {
    if (HasGlyphFor(*heir, character)) continue;
    heir->storageRange.DetachStorageIfShared();
    heir->IncrementAttachCountForChar(character - 1, 1);
  }
  return true;
}

void TLine::DeleteRun(PLIndex index) {
  TRun& run = RunAt(index);
  if (RunCount() > 1 && !BequeathCharacters(run)) return;
  fGlyphCount -= run.GlyphCount();
  SimpleRunDelete(index);
}

// There may be thousands, so the list is closed up only once.
void TLine::DeleteInvisibleRuns(const TRun& kept) {
  size_t first = fRuns.size();
  for (size_t i = fRuns.size(); i-- > 0;) {
    TRun& run = fRuns[i]->run();
    if (&run != &kept && run.HasOnlyDeletedGlyphs() && BequeathCharacters(run)) {
      fGlyphCount -= run.GlyphCount();
      run.stringRange.length = 0;  // the line must not find it any more
      Unlink(*fRuns[i]);
    } else if (--first != i) {
      std::swap(fRuns[first], fRuns[i]);
    }
  }
  fRuns.erase(fRuns.begin(), fRuns.begin() + first);
}

// Whether the run went, because it has no glyphs any more.
bool TLine::AttachToPreviousRun(PLIndex index, PLIndex characters) {
  TRun& run = RunAt(index);
  if (run.GlyphCount() == 0) {
    const PLIndex count = RunCount();
    DeleteRun(index);
    return RunCount() < count;
  }
  TRun* const previous = run.stringRange.location > fStringRange.location ? Neighbour(run, -1) : nullptr;
  if (previous && previous != &run) {
    run.stringRange = {run.stringRange.location + characters, run.stringRange.length - characters};
    previous->IncrementAttachCountForChar(previous->stringRange.end() - 1, characters);
    previous->stringRange.length += characters;
  }
  return false;
}

void TLine::DeleteChars(PLIndex count, const PLIndex* characters) {
  if (fRuns.empty()) return;
  const PLIndex* const end = characters + std::max(count, 0L);
  while (characters != end) {
    const PLIndex index = FindRunWithCharIndex(*characters);
    if (index >= RunCount()) return;
    TRun& run = RunAt(index);
    const PLIndex* const next =
        std::find_if(characters + 1, end, [&](PLIndex c) { return c >= run.stringRange.end(); });
    const PLIndex glyphs = run.GlyphCount();
    const PLIndex left = run.DeleteChars(fStringRange.location, next - characters, characters);
    fGlyphCount += run.GlyphCount() - glyphs;
    if (left > 0) AttachToPreviousRun(index, left);
    characters = next;
  }
}

// The indices are counted from the first glyph of that run on.
void TLine::DeleteGlyphs(PLIndex firstRun, PLIndex count, const PLIndex* glyphs) {
  const PLIndex* const end = glyphs + std::max(count, 0L);
  TInlineVector<PLIndex, 30> inRun;
  PLIndex passed = 0;
  for (PLIndex index = firstRun; index < RunCount() && glyphs != end;) {
    TRun& run = RunAt(index);
    const PLIndex before = run.GlyphCount();
    inRun.clear();
    for (; glyphs != end && *glyphs < passed + before; ++glyphs) inRun.push_back(*glyphs - passed);
    passed += before;
    const PLIndex left = run.DeleteGlyphs(fStringRange.location, PLIndex(inRun.size()), inRun.data());
    fGlyphCount += run.GlyphCount() - before;
    if (left == 0 || !AttachToPreviousRun(index, left)) ++index;
  }
}
