// Line breaking: at the last break opportunity (UAX #14) that fits, or else at a cluster boundary.
#include <unicode/uchar.h>

#include <algorithm>
#include <limits>
#include <utility>

#include "core/LineBreakOpportunities.h"
#include "core/TCharStreamIterator.h"
#include "core/ThreadSettings.h"
#include "layout/typesetting/TTypesetter.h"
#include "text/LineText.h"

namespace {

TypesetterContext ContextOf(const TLine& line, PLIndex* tabOverflow) {
  return {.line = line, .text = *line.Stream(), .tabOverflow = tabOverflow};
}

// Characters that share a glyph, as in a ligature, may fit in part. Answers the count with those that do.
PLIndex DecomposeLastChars(const TypesetterContext& context, PLIndex start, PLIndex count, double width,
                           double offset) {
  const PLIndex next = start + count;
  if (next >= context.text.end() - 1 || context.line.RunCount() == 0) return count;
  const PLIndex index = context.line.FindRunWithCharIndex(next);
  if (index >= context.line.RunCount()) return count;
  const TRun& run = context.line.RunAt(index);
  PLIndex glyph = run.GetGlyphIndexForCharIndex<false>(next);
  const PLIndex end = std::min(run.GetNextChar(next, &glyph), context.text.end());

  TCharStreamIterator text(context.text);
  for (PLIndex last = next; last < end; ++last) {
    text.GetFullChar(last);
    if (last + 1 >= end) break;
    TLine line(context.line.SharedStream());
    TTypesetter::FillLine(context, line, {start, last + 1 - start}, width, offset);
    if (!(line.Width() <= width)) break;
    count = last + 1 - start;
  }
  return count;
}

// The last break opportunity within the characters that fit, but none inside a ruby base that the next line
// can have whole.
PLIndex FindLineBreak(const TypesetterContext& context, PLIndex start, const Break& fitting) {
  if (!HasText(context.line)) return fitting.count;
  const TAttributes* const attributes = context.line.GetAttributesAtCharIndex(start + fitting.count);
  const PLIndex count = context.text.FindLineBreak({start, fitting.count}, fitting.flags & kBreakRequired,
                                                   attributes ? attributes->language.get() : nullptr);
  if (context.line.Has(TLine::kLineRuby) && !(fitting.flags & kBreakRequired)) {
    const PLIndex before = context.line.GetIndivisibleRange(start + count).location - start;
    // White space at the start of a base draws the break into it again.
    if (before > 0 && before < count)
      return before < fitting.count ? FindLineBreak(context, start, {0, before, 0}) : before;
  }
  return count;
}

// Where nothing fits that shows, a line takes one letter, but of a ruby base as many as fit without the ruby.
PLIndex CountAtLeast(const TypesetterContext& context, PLIndex start, double width, const Break& fitting) {
  if (fitting.count > 0 && (fitting.width > 0 || (fitting.flags & kBreakRequired))) return fitting.count;
  const PLIndex base = context.line.GetIndivisibleRange(start).end() - start;
  PLIndex count = 0;
  while (base > 1 && count < base) {
    const TRun& run = context.line.RunAt(context.line.FindRunWithCharIndex(start + count));
    const Break found =
        run.TRun::FindBreak(start + count, width, context.text, TabMeasurementBehavior::Skipped);
    count += found.count;
    width -= found.width;
    if (found.count == 0 || start + count < run.stringRange.end()) break;
  }
  return std::max({count, fitting.count, EndOfFirstLetter(context.text, start) - start});
}

// Whole letters: callers who decide on each run themselves get none where the first one does not fit.
PLIndex CountLetters(const TypesetterContext& context, PLIndex start, double width, const Break& fitting,
                     const BreakAcceptance& accepts) {
  if (!accepts) return CountAtLeast(context, start, width, fitting);
  const bool isEnough =
      fitting.flags & kBreakRequired || start + fitting.count >= EndOfFirstLetter(context.text, start);
  return isEnough ? fitting.count : 0;
}

// Whether the last run of a line may be wider than was found. Ruby at its end can't reach over what begins
// the next line, and a platter that is cut gets an end.
bool CanEndWider(const TLine& source, PLIndex end) {
  if (!source.Has(TLine::kLineSpecialWidths)) return false;
  const PLIndex last = source.FindRunWithCharIndex(end - 1);
  return last < source.RunCount() && source.RunAt(last).CanUpdateWidth();
}

bool FitsByItself(const TypesetterContext& context, PLRange range, PLIndex countWithoutSpace, double width,
                  double offset) {
  const TLine& source = context.line;
  const PLIndex end = range.location + countWithoutSpace;
  if (EndOfFirstLetter(context.text, range.location) >= end ||
      source.GetIndivisibleRange(range.location).end() >= end)
    return true;
  TLine line(source.SharedStream());
  TTypesetter::FillLine(context, line, range, width, offset);
  const Break found = line.FindWidthOverflow(range.location, width, TabMeasurementBehavior::Measured);
  return (found.flags & kBreakRequired) ||
         found.count + line.GetTrailingWhitespace().characters >= range.length;
}

PLIndex CountWithoutSpaceAtEnd(const TCharStream& stream, PLIndex start, PLIndex count) {
  TCharStreamIterator text(stream);
  while (count > 0 && u_isUWhiteSpace(text.GetChar(start + count - 1))) --count;
  return count;
}

// Callers go on from where a line ends, so it takes at least one character and at most all that are left.
// Only those who decide on each run themselves are told that nothing fits.
Break WithinLine(const TypesetterContext& context, PLIndex start, Break found,
                 const BreakAcceptance& accepts) {
  const PLIndex rest = std::max(context.line.StringRange().end() - start, 0L);
  found.count = std::min(std::max(found.count, accepts ? 0L : 1L), rest);
  return found;
}

Break SuggestLineBreak(const TypesetterContext& context, PLIndex start, double width, double offset,
                       const BreakAcceptance& accepts) {
  using enum TTypesetter::CutClusters;
  Break found = TTypesetter::FindGraphicalBreak(context, start, width, offset, accepts, Estimated);
  if ((found.flags & kBreakInCluster) && found.count > 0) {
    const PLIndex count = FindLineBreak(context, start, found);
    if (count > 0 && count < found.count) return {found.flags, count, found.width};
    found = TTypesetter::FindGraphicalBreak(context, start, width, offset, accepts, Measured);
  }
  if (found.flags & kBreakNowhere) return WithinLine(context, start, found, accepts);
  if (found.count == 0) found.count = DecomposeLastChars(context, start, 0, width, offset);
  found.count = CountLetters(context, start, width, found, accepts);
  found.count = FindLineBreak(context, start, found);
  while (context.line.Has(TLine::kLineSpecialWidths)) {
    const PLIndex count = CountWithoutSpaceAtEnd(context.text, start, found.count);
    if (!CanEndWider(context.line, start + count) ||
        FitsByItself(context, {start, found.count}, count, width, offset))
      break;
    // No word is cut because of the space behind it.
    if (count < found.count && !HasLineBreakInside(context.text, {start, count}) &&
        FitsByItself(context, {start, count}, count, width, offset))
      break;
    found.count = std::min(FindLineBreak(context, start, {0, count - 1, 0}), count - 1);
  }
  return WithinLine(context, start, found, accepts);
}

// Grapheme clusters stay whole, even one that is wider than the line.
PLIndex SnapToCluster(const TCharStream& text, PLIndex start, const Break& fitting) {
  if (fitting.count == 0) return 0;
  const PLIndex end = start + fitting.count;
  const PLRange cluster =
      text.GetClusterRangeAtIndex(end - 1, PLStringCharacterClusterType::ComposedCharacter);
  const bool isTaken = cluster.location <= start || (fitting.flags & kBreakRequired);  // CR LF is one, too
  return (isTaken || cluster.end() <= end ? std::max(cluster.end(), end) : cluster.location) - start;
}

Break SuggestClusterBreak(const TypesetterContext& context, PLIndex start, double width, double offset,
                          const BreakAcceptance& accepts) {
  Break found;
  if (start >= context.line.StringRange().end()) return {kBreakNowhere, 0, 0};
  if (width > LineBreakEpsilon()) {
    found = TTypesetter::FindGraphicalBreak(context, start, width, offset, accepts);
    if (found.flags & kBreakNowhere) return WithinLine(context, start, found, accepts);
    if (!(found.flags & kBreakRequired) && found.width - width <= LineBreakEpsilon())
      found.count = DecomposeLastChars(context, start, found.count, width, offset);
  }
  found.count = CountLetters(context, start, width, found, accepts);
  // Before a cluster that goes, the line may have other glyphs than were measured, as a visible virama.
  const PLIndex measured = std::exchange(found.count, SnapToCluster(context.text, start, found));
  while ((found.count < measured || CanEndWider(context.line, start + found.count)) &&
         !FitsByItself(context, {start, found.count}, found.count, width, offset)) {
    const PLIndex shorter = SnapToCluster(context.text, start, {0, found.count - 1, 0});
    if (shorter >= found.count) break;
    found.count = shorter;
  }
  return WithinLine(context, start, found, accepts);
}

}  // namespace

Break TTypesetter::SuggestLineBreak(PLIndex start, double width, double offset,
                                    const BreakAcceptance& accepts) const {
  return ::SuggestLineBreak(GetContext(), start, width, offset, accepts);
}

Break TTypesetter::SuggestClusterBreak(PLIndex start, double width, double offset,
                                       const BreakAcceptance& accepts) const {
  return ::SuggestClusterBreak(GetContext(), start, width, offset, accepts);
}

Break TTypesetter::SuggestLineBreak(const TLine& line, PLIndex start, double width, double offset,
                                    PLIndex* tabOverflow) {
  return ::SuggestLineBreak(ContextOf(line, tabOverflow), start, width, offset, {});
}

Break TTypesetter::SuggestClusterBreak(const TLine& line, PLIndex start, double width, double offset,
                                       PLIndex* tabOverflow) {
  return ::SuggestClusterBreak(ContextOf(line, tabOverflow), start, width, offset, {});
}

PLIndex TTypesetter::GetTabOverflowIndex(const TLine& line, PLIndex start, double offset) {
  PLIndex index = -1;
  if (!line.Has(kLineTabs)) return index;
  FindGraphicalBreak(ContextOf(line, &index), start, std::numeric_limits<double>::max(), offset, {});
  return index;
}
