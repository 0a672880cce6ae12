// The graphical break: where a line is full, regardless of break opportunities.
//
// The advances of the paragraph line tell it for most text. Where they don't, because a line has other glyphs
// or other widths when it stands alone, lines are built and measured.
#include <algorithm>
#include <limits>
#include <numeric>

#include "core/TCharStreamIterator.h"
#include "core/ThreadSettings.h"
#include "layout/typesetting/TTabEngine.h"
#include "layout/typesetting/TTypesetter.h"

namespace {

class GraphicalBreak {
 public:
  GraphicalBreak(const TypesetterContext& context, PLIndex start, double width, double offset,
                 const BreakAcceptance& accepts, TTypesetter::CutClusters cuts)
      : fContext(context),
        fAccepts(accepts),
        fSource(&context.line),
        fStart(start),
        fRest(context.line.StringRange().end() - start),
        fWidth(width),
        fOffset(offset),
        fMeasuresCuts(cuts == TTypesetter::CutClusters::Measured) {}

  Break Find() {
    if (fRest <= 0) return {kBreakNowhere, 0, 0};
    Break found = Search(*fSource, fStart);
    const bool isTracked = fSource->Has(TLine::kLineTracking);
    if (!(found.flags & kBreakInexact) && !isTracked) return found;
    if (found.flags & kBreakSpecialWidths) found = WithSpecialWidths(found);
    if (found.flags & kBreakTabs) found = WithTabs(found);
    const bool isCut = (fMeasuresCuts && (found.flags & kBreakInCluster)) ||
                       ((found.flags & kBreakTabs) && !(found.flags & (kBreakNowhere | kBreakRequired)));
    if (!fTabOverflow && isCut && found.count > 0) found = WithOwnGlyphs(found);
    // Behind a run that was refused there is no room to gain.
    const bool endsAtRefusal = found.flags & kBreakNotAcceptedWhole;
    if (!fTabOverflow && !endsAtRefusal && isTracked) found = WithHangingTracking(found);
    if (fTabOverflow) return *fTabOverflow;

    found.flags = (found.flags & ~uint32_t(kBreakNowhere)) | fRefusal;
    if (found.count >= fRest) found.flags |= kBreakNowhere;
    return found;
  }

 private:
  // By the advances that the glyphs have.
  Break Search(const TLine& line, PLIndex from) {
    const Break found = line.FindWidthOverflow(from, fWidth, TabMeasurementBehavior::Skipped, fAccepts);
    fRefusal |= found.flags & kBreakNotAcceptedWhole;
    return found;
  }

  // --- Lines to measure

  // So many characters from the start on, as they would be handed out. False when there is room up to a tab
  // that has no stop: that ends the search.
  bool Build(TLine& line, PLIndex count) {
    line.CopyStringRange(fContext.line, {fStart, count});
    TTypesetter::MakeLineConsistent(fContext, line);
    TTypesetter::ReorderRunsIfNecessary(fContext, line);
    line.UpdateWidth(fOffset);
    if (!line.Has(TLine::kLineTabs)) return true;
    const auto tabs = TTabEngine(line, fContext.text).ApplyTabs(fOffset, fWidth);
    const bool hasRoom = tabs.position - fOffset - fWidth <= LineBreakEpsilon();
    if (!tabs.overflowed || !hasRoom || !fContext.tabOverflow) return true;
    *fContext.tabOverflow = tabs.stringIndex;
    fTabOverflow = {kBreakNowhere | kBreakTabs, tabs.stringIndex - fStart, tabs.position - fOffset};
    return false;
  }
  Break Measure(const TLine& line, double width) const {
    return line.FindWidthOverflow(fStart, width, TabMeasurementBehavior::Measured);
  }

  // --- What the first measure leaves out

  // Runs that decide on their width do so in a line. What lies far behind the break has no part in that.
  Break WithSpecialWidths(const Break& found) {
    for (PLIndex reach = 2 * found.count + 32;; reach *= 4) {
      const PLIndex count = std::min(reach, fRest);
      auto line = std::make_unique<TLine>(fSource->SharedStream());
      line->CopyStringRange(*fSource, {fStart, count});
      TTypesetter::MakeLineConsistent(fContext, *line);
      TTypesetter::ReorderRunsIfNecessary(fContext, *line);
      if (line->UpdateWidth(fOffset) == 0) return found;
      const Break again = Search(*line, fStart);
      if ((again.flags & kBreakNowhere) && count < fRest) continue;
      fSized = std::move(line);
      fSource = fSized.get();
      return fSized->Has(TLine::kLineBidi) ? WithoutTextBehind(again, found.count) : again;
    }
  }
  // Bidi reordering may put text from behind the break between the runs of a platter. That makes two platters
  // of it, which are wider.
  Break WithoutTextBehind(Break found, PLIndex most) {
    for (PLIndex end = most + 1; end - found.count > 1;) {
      const PLIndex count = std::midpoint(found.count, end);
      TLine line(fSource->SharedStream());
      if (!Build(line, count)) break;
      const Break exact = Measure(line, fWidth);
      if (exact.count + line.GetTrailingWhitespace().characters >= count) {
        found = {exact.flags, count, exact.width};
      } else {
        end = count;
      }
    }
    return found;
  }

  // Tabs have no width in the first measure, so that many of them seem to fit. They are tried a few at a
  // time, each with the column behind it.
  Break WithTabs(Break found) {
    for (PLIndex tabs = 32;; tabs *= 4) {
      const PLIndex count = LengthOfColumns(tabs, found.count);
      TLine line(fSource->SharedStream());
      if (!Build(line, count)) return found;
      const Break exact = Measure(line, fWidth);
      if (!(exact.flags & kBreakNowhere)) return exact;
      if (count < found.count) continue;
      if (!(found.flags & kBreakMoreTabs)) return exact;
      while (found.count < 2 * count && (found.flags & kBreakMoreTabs)) {
        const Break further = Search(*fSource, fStart + found.count);
        found = {further.flags, found.count + further.count, 0};
      }
    }
  }
  PLIndex LengthOfColumns(PLIndex tabs, PLIndex limit) const {
    TCharStreamIterator text(fContext.text);
    for (PLIndex i = 0; i < limit; ++i)
      if (text.GetChar(fStart + i) == '\t' && tabs-- == 0) return i;
    return limit;
  }

  // Glyphs are reshaped where a line is cut through a cluster, and tabs change where it is cut through the
  // column behind them. They may then need more room.
  Break WithOwnGlyphs(const Break& found) {
    Break exact;
    for (PLIndex count = found.count; count > 0; count = std::min(exact.count, count - 1)) {
      TLine line(fSource->SharedStream());
      if (!Build(line, count)) return found;
      exact = Measure(line, fWidth);
      if (exact.flags & (kBreakRequired | kBreakNowhere)) return exact;
      if (exact.count + line.GetTrailingWhitespace().characters >= count) return {0, count, line.Width()};
    }
    return exact;
  }

  // The space that tracking adds after a line's last character may lie beyond its end, so one more may fit.
  Break WithHangingTracking(const Break& found) {
    Break best;
    for (PLIndex count = found.count;;) {
      TLine line(fSource->SharedStream());
      if (!Build(line, count)) return found;
      if (!line.Has(TLine::kLineTracking) && !IsTrackedAt(fStart + count))
        return best.count > 0 ? best : found;
      const double hanging = HangingWidth(line);
      // Tabs behind the one that reached the end are not placed yet.
      if (line.Has(TLine::kLineTabs)) TTabEngine(line, fContext.text).ApplyTabs(fOffset, fWidth + hanging);
      Break exact = Measure(line, fWidth + hanging);
      exact.width -= hanging;
      if (exact.flags & kBreakRequired) return exact;
      if (exact.flags & kBreakNowhere) exact.flags = found.flags;
      if (exact.count > best.count) best = exact;
      if (exact.count < count || count >= fRest) return best;
      const PLRange next = fContext.text.GetClusterRangeAtIndex(
          fStart + count, PLStringCharacterClusterType::ComposedCharacter);
      count = std::min(next.end() - fStart, fRest);
    }
  }
  bool IsTrackedAt(PLIndex index) const {
    const TAttributes* const attributes = fSource->GetAttributesAtCharIndex(index);
    return attributes && attributes->Has(TAttributes::kChangesSpacing);
  }
  static double HangingWidth(const TLine& line) {
    return line.Has(TLine::kLineRightToLeftParagraph)
               ? line.GetLeftPartialHangingGlyphCountAndWidth(nullptr).second +
                     line.GetRightHangersGlyphCountAndWidth(nullptr).second
               : line.GetLeftHangersGlyphCountAndWidth(nullptr).second +
                     line.GetRightPartialHangingGlyphCountAndWidth(nullptr).second;
  }

  const TypesetterContext& fContext;
  const BreakAcceptance& fAccepts;
  uint32_t fRefusal = 0;
  const TLine* fSource;  // the paragraph line, or one with its special widths
  std::unique_ptr<TLine> fSized;
  const PLIndex fStart;
  const PLIndex fRest;  // characters from the start on
  const double fWidth;
  const double fOffset;
  const bool fMeasuresCuts;
  std::optional<Break> fTabOverflow;
};

}  // namespace

Break TTypesetter::FindGraphicalBreak(const TypesetterContext& context, PLIndex start, double width,
                                      double offset, const BreakAcceptance& accepts, CutClusters cuts) {
  return GraphicalBreak(context, start, width, offset, accepts, cuts).Find();
}
