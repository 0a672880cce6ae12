// The bidi levels of a line's runs, and splitting runs for reordering.
#include <algorithm>
#include <limits>

#include "text/TLine.h"

void TLine::SetLevel(PLIndex index, uint8_t level, TRun::SubrangingStyle style) {
  if (style == TRun::SubrangingStyle::AllGlyphs) DetachRun(index);
  TRun& run = RunAt(index);
  if ((level ^ run.storageRange.Level()) & 1) run.ReverseGlyphs();
  run.storageRange.SetLevel(level);
}

// Splits runs at the ends of the range, but never a cluster: one that the range ends in gets the level as a
// whole. Answers how many characters that took in behind the range.
PLIndex TLine::SetLevelRange(PLRange range, uint8_t level, TRun::SubrangingStyle style) {
  if (fRuns.empty()) return 0;
  PLIndex next = range.location;
  while (next < range.end()) {
    PLIndex index = FindRunWithCharIndex(next);
    if (!Holds(index, next)) break;
    const PLIndex runEnd = RunAt(index).stringRange.end();
    PLIndex length;
    const PLRange part = RunAt(index).NormalizeRange({next, std::min(range.end(), runEnd) - next}, &length);
    if (length > 0) {
      if (SplitRun(index, part.location - RunAt(index).stringRange.location, style)) ++index;
      SplitRun(index, length, style);
      SetLevel(index, level, style);
    }
    next = std::clamp(part.location + length, next + 1, runEnd);
  }
  return next - range.end();
}

void TLine::ReverseRuns(PLRange runs) {
  const auto first = fRuns.begin() + runs.location;
  std::reverse(first, first + runs.length);
  SetFlag(kLineVisualOrder);
}

void TLine::RotateRuns(PLIndex first, PLIndex middle, PLIndex last) {
  std::rotate(fRuns.begin() + first, fRuns.begin() + middle, fRuns.begin() + last);
  SetFlag(kLineOutOfStringOrder);
}

// --- A glyph by itself

namespace {

// The characters of the glyphs before or after one whose characters are given.
PLRange CharactersBeside(const TStorageRange& glyphs, PLRange beside, PLRange characters) {
  PLIndex start = std::numeric_limits<PLIndex>::max(), end = 0;
  for (PLIndex i = beside.location; i < beside.end() && !characters.contains(glyphs.StringIndexAt(i)); ++i) {
    start = std::min(start, glyphs.StringIndexAt(i));
    end = std::max(end, glyphs.StringIndexAt(i) + glyphs.AttachmentCountAt(i) + 1);
  }
  return end > start ? PLRange{start, end - start} : PLRange();
}

}  // namespace

int TLine::SeparateCharWithGlyphIndex(PLIndex* runIndex, PLIndex glyph) {
  if (*runIndex < 0 || *runIndex >= RunCount()) return 0;
  const TPLRef<QLRun> object = fRuns[size_t(*runIndex)];
  TRun& run = object->run();
  const TStorageRange& glyphs = run.storageRange;
  if (glyph < 0 || glyph >= run.GlyphCount() || (glyphs.PropsAt(glyph) & kGlyphInsertionGroup)) return 0;

  const PLRange characters{glyphs.StringIndexAt(glyph), glyphs.AttachmentCountAt(glyph) + 1};
  const PLRange windows[] = {{0, glyph}, {glyph + 1, run.GlyphCount() - glyph - 1}};
  PLRange parts[2];
  for (int i = 0; i < 2; ++i) parts[i] = CharactersBeside(glyphs, windows[i], characters);
  if (parts[0].length == 0 && parts[1].length == 0) return 0;

  TInlineVector<TRun*, 2> added;
  for (int i = 0; i < 2; ++i) {
    if (parts[i].length == 0) continue;
    const TPLRef<QLRun> part = object->CloneEntire();
    Hold(*part);
    part->run().TruncateStorageRange(windows[i]);
    part->run().stringRange = parts[i];
    const bool isBefore = (i == 0) != run.IsRightToLeft();
    fRuns.insert(fRuns.begin() + *runIndex + !isBefore, part);
    *runIndex += isBefore;
    added.push_back(&part->run());
  }
  run.TruncateStorageRange({glyph, 1});
  run.stringRange = characters;

  std::sort(added.begin(), added.end(),
            [](const TRun* a, const TRun* b) { return a->stringRange.location < b->stringRange.location; });
  TRun* const following = run.next;
  for (TRun* part : added) {
    if (part->stringRange.location < characters.location) {
      LinkRunBefore(*part, run);
    } else if (following) {
      LinkRunBefore(*part, *following);
    } else if (IsLinked()) {
      LinkLastRun(*part);
    }
  }
  return int(added.size());
}
