// White space at the ends of runs and lines. It takes room in the line, but none within the margins. On a
// platter it is a part of that.
//
// "Left" and "right" are visual; "leading" and "trailing" are logical.
#include <algorithm>

#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

bool IsSpace(const TStorageRange& glyphs, PLIndex glyph) {
  return glyphs.IsDeleted(glyph) ||
         (glyphs.PropsAt(glyph) & (kGlyphWhitespace | kGlyphTab)) == kGlyphWhitespace;
}

// At the end of the text, tabs and line ends count as well.
bool IsTrailing(const TStorageRange& glyphs, PLIndex glyph) {
  return glyphs.IsDeleted(glyph) || (glyphs.PropsAt(glyph) & kGlyphWhitespace);
}

}  // namespace

// --- Left and right

// In right-to-left text, marks stand left of the glyph that they belong to, which may be a space.
std::pair<PLIndex, double> TRun::GetLeftWhitespaceGlyphCountAndWidth() const {
  if (attributes.Has(TAttributes::kHasEncapsulation)) return {};
  PLIndex count = 0;
  double width = InitialAdvance().width;
  for (; count < GlyphCount(); ++count) {
    if (!IsSpace(storageRange, count)) break;
    width += storageRange.AdvanceWidthAt(count);
  }
  return {count, width};
}

std::pair<PLIndex, double> TRun::GetRightWhitespaceGlyphCountAndWidth() const {
  if (attributes.Has(TAttributes::kHasEncapsulation)) return {};
  PLIndex count = 0;
  double width = 0;
  for (PLIndex i = GlyphCount(); --i >= 0 && IsSpace(storageRange, i); ++count)
    width += storageRange.AdvanceWidthAt(i);
  return {count, width};
}

std::pair<PLIndex, double> TLine::GetLeftWhitespaceGlyphCountAndWidth() const {
  PLIndex count = 0;
  double width = 0;
  for (const QLRun* run : fRuns) {
    const auto [glyphs, glyphWidth] = run->run().GetLeftWhitespaceGlyphCountAndWidth();
    count += glyphs;
    width += glyphWidth;
    if (glyphs < run->run().GlyphCount()) break;
  }
  return {count, width};
}

std::pair<PLIndex, double> TLine::GetRightWhitespaceGlyphCountAndWidth() const {
  PLIndex count = 0;
  double width = 0;
  for (PLIndex i = RunCount(); --i >= 0;) {
    const auto [glyphs, glyphWidth] = RunAt(i).GetRightWhitespaceGlyphCountAndWidth();
    count += glyphs;
    width += glyphWidth;
    if (glyphs < RunAt(i).GlyphCount()) break;
  }
  return {count, width};
}

// --- Trailing

TRun::Whitespace TRun::GetTrailingWhitespace() const {
  if (GlyphCount() == 0 || attributes.Has(TAttributes::kHasEncapsulation)) return {};
  auto [character, glyph] = ResolveCharIndex(stringRange.end() - 1);
  Whitespace space;
  PLIndex start = stringRange.end();
  while (stringRange.contains(character)) {
    if (!IsTrailing(storageRange, glyph)) {
      // That of a right-to-left letter, or in a right-to-left line, stands within the line.
      if (storageRange.Level() == 0) space.width += GetTrackingAfter(glyph);
      break;
    }
    ++space.glyphs;
    space.width += storageRange.AdvanceWidthAt(glyph);
    start = character;
    character = GetPrevChar(character, &glyph);
  }
  if (character < stringRange.location) start = stringRange.location;  // deleted glyphs are passed over
  space.characters = stringRange.end() - start;
  return space;
}

// Behind the last character that shows, wherever that stands in the line.
TRun::Whitespace TLine::GetWhitespaceAtEndOfText() const {
  const TRun& last = RunAt(FindRunWithCharIndex(fStringRange.end() - 1));
  TRun::Whitespace all;
  for (const TRun* run = &last; run; run = run->previous) {
    if (run->storageRange.Level() != last.storageRange.Level()) break;
    const TRun::Whitespace space = run->GetTrailingWhitespace();
    all.characters += space.characters;
    all.glyphs += space.glyphs;
    all.width += space.width;
    if (space.characters < run->stringRange.length) break;
  }
  return all;
}

// Only where the text ends at the end of the line: a stretch in the other direction there keeps its spaces.
TRun::Whitespace TLine::GetTrailingWhitespace() const {
  const PLIndex edge = Has(kLineRightToLeftParagraph) ? 0 : RunCount() - 1;
  const bool endsThere = !fRuns.empty() && FindRunWithCharIndex(fStringRange.end() - 1) == edge;
  return endsThere ? GetWhitespaceAtEndOfText() : TRun::Whitespace();
}

void TLine::SetTrailingWhitespaceLevel(uint8_t level) {
  const PLIndex count = GetWhitespaceAtEndOfText().characters;
  if (count == 0) return;
  PLIndex start = fStringRange.end() - count;
  // White space that a morph table has moved among other glyphs keeps their level.
  if (const TRun& run = RunAt(FindRunWithCharIndex(start)); run.IsReorderedAcross(start))
    start = run.stringRange.end();
  SetLevelRange({start, fStringRange.end() - start}, level, TRun::SubrangingStyle::AllGlyphs);
  if (!Has(kLineVisualOrder)) return;
  std::ranges::stable_sort(fRuns, {}, [=](const QLRun* run) {
    const PLIndex location = run->run().stringRange.location;
    return location < start ? 0 : level & 1 ? -location - 1 : location + 1;
  });
}

// --- Without white space, and without what stands before a tab

std::pair<PLRange, double> TLine::GetVisibleGlyphRangeAndWidth() const {
  if (Has(kLineRightToLeftParagraph)) {
    const auto [count, width] = GetLeftWhitespaceGlyphCountAndWidth();
    return {{count, fGlyphCount - count}, fWidth - width};
  }
  const auto [count, width] = GetRightWhitespaceGlyphCountAndWidth();
  return {{0, fGlyphCount - count}, fWidth - width};
}

// The range begins or ends where the line does.
PLRange TLine::GetUnanchoredGlyphRange(PLRange glyphs) const {
  if (!Has(kLineTabs)) return glyphs;
  const bool isRightToLeft = Has(kLineRightToLeftParagraph);
  PLIndex start = isRightToLeft ? 0 : fGlyphCount;  // of the run, among the line's glyphs
  for (PLIndex i = 0; i < RunCount(); ++i) {
    const TRun& run = RunAt(isRightToLeft ? i : RunCount() - 1 - i);
    const PLIndex count = run.GlyphCount();
    if (!isRightToLeft) start -= count;
    const PLRange part = PLRangeIntersection(glyphs, {start, count});
    if (part.length > 0 && run.storageRange.Has(TStorageRange::kHasTabs)) {
      const PLIndex from = (isRightToLeft ? part.location : part.end() - 1) - start;
      const PLIndex tab = run.storageRange.FindTabGlyph(from, isRightToLeft ? 1 : -1, nullptr);
      if (tab >= 0 && tab < count && glyphs.contains(start + tab)) {
        return isRightToLeft ? PLRange{glyphs.location, start + tab - glyphs.location}
                             : PLRange{start + tab + 1, glyphs.end() - (start + tab + 1)};
      }
    }
    if (isRightToLeft) start += count;
  }
  return glyphs;
}
