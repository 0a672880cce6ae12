#include "layout/typesetting/SplitSyllables.h"

#include <algorithm>

#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

// Only left-to-right text is reordered.
bool ShareCharacters(const TRun& run, const TRun& next) {
  return PLRangesOverlap(run.stringRange, next.stringRange) && !run.IsRightToLeft() &&
         !next.IsRightToLeft() && run.Font().GetBaseFont() == next.Font().GetBaseFont();
}

struct SyllableEnd {
  PLIndex glyphs;     // of the run
  PLIndex character;  // all later glyphs stand for this one or for those behind it
};

SyllableEnd FindSyllableEnd(const TStorageRange& glyphs, PLIndex character) {
  SyllableEnd end{0, character};
  for (PLIndex i = 0, reach = character; i < glyphs.Length(); ++i) {
    reach = std::max(reach, glyphs.StringIndexAt(i) + glyphs.AttachmentCountAt(i) + 1);
    if (glyphs.StringIndexAt(i) < end.character) end = {i + 1, reach};
  }
  return end;
}

void AppendFirstGlyphs(TRun& run, const TRun& next, PLIndex count) {
  const PLIndex first = run.GlyphCount();
  run.storageRange.DetachStorage();
  run.storageRange.InsertGlyphs({first, count});
  for (PLIndex i = 0; i < count; ++i)
    run.storageRange.SetGlyphEntry(first + i, next.storageRange.GetGlyphEntry(i));
  run.glyphOrder = std::max(run.glyphOrder, TRun::GlyphOrder::NonMonotonic);
}

// How many of the run's last glyphs belong to the next one: those that shaping put before its consonant, such
// as half of a split vowel. The text of both runs is in order but for these.
PLIndex CountGlyphsOfNext(const TRun& run, const TRun& next) {
  const PLIndex border = next.stringRange.location;
  const auto isOfNext = [=](const TRun& from, PLIndex i) {
    return from.storageRange.StringIndexAt(i) >= border;
  };
  for (PLIndex i = 0; i < next.GlyphCount(); ++i)
    if (!isOfNext(next, i)) return 0;
  PLIndex own = run.GlyphCount();
  while (own > 0 && isOfNext(run, own - 1)) --own;
  for (PLIndex i = 0; i < own; ++i)
    if (isOfNext(run, i)) return 0;
  return own > 0 ? run.GlyphCount() - own : 0;
}

// With their characters, up to those of a third run.
void MoveLastGlyphs(TRun& run, TRun& next, PLIndex count, PLIndex startOfThird) {
  const PLIndex first = run.GlyphCount() - count;
  next.storageRange.DetachStorage();
  next.storageRange.InsertGlyphs({0, count});
  for (PLIndex i = 0; i < count; ++i)
    next.storageRange.SetGlyphEntry(i, run.storageRange.GetGlyphEntry(first + i));
  next.glyphOrder = std::max(next.glyphOrder, TRun::GlyphOrder::NonMonotonic);
  run.TruncateStorageRange({0, first});
  const PLIndex start = next.stringRange.location, end = std::min(run.stringRange.end(), startOfThird);
  run.stringRange.length = start - run.stringRange.location;
  next.stringRange.length = std::max(next.stringRange.end(), end) - start;
}

}  // namespace

bool GatherSplitSyllables(TLine& line) {
  bool moved = false;
  for (PLIndex i = 1; i < line.RunCount(); ++i) {
    TRun &run = line.RunAt(i - 1), &next = line.RunAt(i);
    if (!ShareCharacters(run, next)) continue;
    if (const PLIndex count = CountGlyphsOfNext(run, next)) {
      const bool isLast = i + 1 == line.RunCount();
      MoveLastGlyphs(run, next, count,
                     isLast ? line.StringRange().end() : line.RunAt(i + 1).stringRange.location);
      moved = true;
      continue;
    }
    const SyllableEnd end = FindSyllableEnd(next.storageRange, run.stringRange.end());
    if (end.glyphs == 0) continue;
    // A special run can't go, nor be left without glyphs.
    if (end.glyphs == next.GlyphCount() && next.attributes.Has(TAttributes::kSpecialRun)) continue;
    AppendFirstGlyphs(run, next, end.glyphs);
    run.stringRange = PLRangeUnion(run.stringRange, next.stringRange);
    if (end.glyphs == next.GlyphCount()) {
      line.SimpleRunDelete(i);
    } else {
      next.TruncateStorageRange({end.glyphs, next.GlyphCount() - end.glyphs});
      next.stringRange = {end.character, next.stringRange.end() - end.character};
      run.stringRange.length = end.character - run.stringRange.location;
    }
    moved = true;
    i = std::max(i - 2, 0L);  // the run may now share characters with the one before it
  }
  return moved;
}
