// Finds the combining marks that are not yet composed with, or positioned on, their bases.
#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

bool IsInserted(const TRun& run, PLIndex glyph) {
  return run.storageRange.PropsAt(glyph) & (kGlyphInserted | kGlyphInsertedAsKashida);
}

// In the order of the text, deleted glyphs as well.
PLIndex NextGlyph(const TRun& run, PLIndex glyph) {
  const PLIndex from = run.storageRange.StringIndexAt(glyph);
  const int step = run.IsRightToLeft() ? -1 : 1;
  do {
    glyph += step;
  } while (run.glyphOrder == TRun::GlyphOrder::NonMonotonic && glyph >= 0 && glyph < run.GlyphCount() &&
           run.storageRange.StringIndexAt(glyph) < from);
  return glyph;
}

}  // namespace

PLRange TRun::GetNextUncombinedCharRange(PLIndex from, bool* hasBase) const {
  PLIndex base = from;
  *hasBase = false;
  for (PLIndex glyph = GetGlyphIndexForCharIndex<false>(from); HasGlyph(glyph);
       glyph = NextGlyph(*this, glyph)) {
    PLIndex character = storageRange.StringIndexAt(glyph);
    if (IsMark(glyph)) {
      if (!*hasBase) base = character;
      do {
        character = GetNextChar(character, &glyph);
      } while (HasGlyph(glyph) && (IsMark(glyph) || IsInserted(*this, glyph)));
      return {base, character - base};
    }
    if (!IsVisible(glyph)) continue;
    if (storageRange.PropsAt(glyph) & kGlyphLineBreak) {
      *hasBase = false;
    } else if (!IsInserted(*this, glyph)) {
      base = character;
      *hasBase = true;
    }
  }
  *hasBase = false;
  return {stringRange.end(), 0};
}

PLIndex TRun::GetLeadingUncombinedCharCount() const {
  for (PLIndex glyph = PositionOfGlyph(0); HasGlyph(glyph); glyph = NextGlyph(*this, glyph)) {
    if (IsVisible(glyph) && !IsMark(glyph) && !IsInserted(*this, glyph))
      return storageRange.StringIndexAt(glyph) - stringRange.location;
  }
  return stringRange.length;
}

bool TRun::AppendMappedCharsInRange(PLRange range, TInlineVector<PLIndex, 30>& characters) const {
  constexpr size_t kMost = 30;
  if (GlyphCount() == 0 || range.length == 0) return true;
  const auto [first, last] = std::minmax(
      {GetGlyphIndexForCharIndex<true>(range.location), GetGlyphIndexForCharIndex<true>(range.end() - 1)});
  for (PLIndex glyph = first; glyph <= last; ++glyph) {
    const PLIndex character = storageRange.StringIndexAt(glyph);
    if (!IsVisible(glyph) || (!characters.empty() && characters.back() == character)) continue;
    characters.push_back(character);
    if (characters.size() > kMost) return false;
  }
  return true;
}

// --- Across runs

PLRange TLine::GetNextUncombinedCharRange(PLIndex from, bool* hasBase, int* direction) const {
  *hasBase = false;
  *direction = 1;
  const PLIndex index = fRuns.empty() ? 0 : FindRunWithCharIndex(from);
  if (index >= RunCount()) return {fStringRange.end(), 0};

  const TRun* run = &RunAt(index);
  PLRange marks;
  for (;; run = run->next) {
    marks = run->GetNextUncombinedCharRange(std::max(from, run->stringRange.location), hasBase);
    if (marks.length > 0 || !run->next) break;
  }
  *direction = run->IsRightToLeft() ? -1 : 1;
  if (marks.length == 0) return marks;

  // The base of the run's first marks is in a run before it. Components of a ligature may lie between them.
  const PLIndex start = run->stringRange.location;
  if (!*hasBase && start > from && marks.location < start + run->GetLeadingUncombinedCharCount()) {
    for (const TRun* before = run->previous; before; before = before->previous) {
      const PLIndex base = before->GetTrailingBaseChar();
      *hasBase = base >= before->stringRange.location;
      if (*hasBase) marks = {base, marks.end() - base};
      if (*hasBase || before->stringRange.location <= from) break;
    }
  }
  // And they may go on behind it.
  if (marks.end() == run->stringRange.end()) {
    for (const TRun* after = run->next; after; after = after->next) {
      const PLIndex count = after->GetLeadingUncombinedCharCount();
      marks.length += count;
      if (count < after->stringRange.length) break;
    }
  }
  return marks;
}

bool TLine::GetMappedCharsInRange(PLRange range, TInlineVector<PLIndex, 30>& characters) const {
  characters.clear();
  const PLIndex index = fRuns.empty() ? 0 : FindRunWithCharIndex(range.location);
  if (index >= RunCount()) return true;
  for (const TRun* run = &RunAt(index); run; run = run->next) {
    const PLRange part = PLRangeIntersection(range, run->stringRange);
    if (part.length == 0) break;
    if (!run->AppendMappedCharsInRange(part, characters)) return false;
  }
  return true;
}
