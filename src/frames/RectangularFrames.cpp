// Fills a rectangle line after line, until it or the text ends.
#include <algorithm>
#include <cmath>
#include <limits>

#include "frames/LineHeights.h"
#include "frames/LinePlacement.h"
#include "frames/LineTruncation.h"
#include "frames/TFramesetter.h"
#include "text/Ranges.h"

namespace {

constexpr double kTolerance = 0.0002;  // by which a line may overlap the edge

struct RectangleOptions {
  int32_t progression;
  int64_t maximumLines;
  bool hangingDescenders;
  bool hangingLeading;
  bool integerMetrics;
};

// Lengths are measured along the lines and across them, whichever way they run.
class RectangleFiller {
 public:
  RectangleFiller(const TTypesetter& typesetter, const RectangleOptions& options, DRSize size, double inset,
                  PLRange range)
      : fTypesetter(typesetter),
        fOptions(options),
        fIsHorizontal(options.progression == kQLFrameProgressionTopToBottom),
        fAlong(fIsHorizontal ? size.width : size.height),
        fAcross(fIsHorizontal ? size.height : size.width),
        fHeight(size.height),
        fInset(inset),
        fPosition(options.progression == kQLFrameProgressionLeftToRight ? 0 : fAcross),
        fRest(range),
        fStartsParagraph(ParagraphStartsAt(*typesetter.Stream(), range.location)) {}

  void Fill() {
    while (fRest.length > 0 && AddLine()) {
    }
    if (fOptions.maximumLines == 0 && fRest.length > 0 && !fPlaced.origins.empty()) MarkThatTextGoesOn();
  }

  PLIndex NextCharacter() const { return fRest.location; }
  const TFramesetter::Extent& Extent() const { return fExtent; }
  PlacedLines TakeLines() { return std::move(fPlaced); }

 private:
  // False when the frame is full.
  bool AddLine() {
    const TAttributes* const attributes = fTypesetter.GetAttributesAtCharIndex(fRest.location);
    const QLLineBreakMode mode = LimitedMode(GetLineBreakMode(attributes));
    const double head = GetHeadIndent(attributes, fStartsParagraph), tail = GetTailIndent(attributes);
    const double width = tail > 0 ? tail - head : fAlong - head + tail;

    const Break found = SuggestBreak(fTypesetter, mode, fRest.location, width, head);
    const PLIndex count = found.count < 0 ? fRest.length : std::min(found.count, fRest.length);
    if (count == 0) return false;
    const PLRange range{fRest.location, count};
    LineInParagraph line{CreateFilledLine(fTypesetter, range, WrapsLines(mode) ? width : kUnlimited, head),
                         attributes, mode, false};
    if (!line.line) return false;
    line.endsParagraph = ParagraphEndsWith(line.line->object);
    const TPLRef<QLLine> whole = line.line;
    Truncate(line, width);
    // In the narrowest columns the ellipsis stands alone.
    if (!line.line) line.line = CreateLineWithEllipsis(whole, range, kUnlimited);
    if (!line.line) return false;

    const LineHeights heights = GetLineMetrics(line.line->object, {.isFirstLine = fPlaced.origins.empty(),
                                                                   .startsParagraph = fStartsParagraph,
                                                                   .endsParagraph = line.endsParagraph,
                                                                   .integerMetrics = fOptions.integerMetrics,
                                                                   .isForward = IsForward()});
    if (!MoveTo(heights)) return false;

    const double start = line.IsRightToLeft() ? RightToLeftStart(tail) : head;
    const bool endsParagraph = line.endsParagraph;
    fLast = {{PositionOfLine(start), width, fIsHorizontal}, head, bool(found.flags & kBreakRequired)};
    if (!AppendLine(std::move(line), fLast.slot, fPlaced)) return false;

    fRest = {fRest.location + count, fRest.length - count};
    fCarry += heights.leading + heights.spaceAfter;
    fStartsParagraph = endsParagraph;
    return fExtent.used + fCarry < fAcross;
  }

  // The last line allowed shows what it leaves out. Those before it don't, or the text between would be
  // missing.
  QLLineBreakMode LimitedMode(QLLineBreakMode mode) const {
    if (fOptions.maximumLines <= 0) return mode;
    const bool isLast = PLIndex(fPlaced.origins.size()) + 1 == fOptions.maximumLines;
    if (isLast) return TruncatesLines(mode) ? mode : QLLineBreakMode::TruncatingTail;
    return TruncatesLines(mode) ? QLLineBreakMode::WordWrapping : mode;
  }

  // Moves on to the baseline of the next line. What that line takes up behind its baseline is carried to the
  // line after it. False, and nothing changes, when the line does not fit.
  bool MoveTo(const LineHeights& heights) {
    const bool forward = IsForward();
    const double advance = fCarry + heights.spaceBefore + (forward ? heights.descent : heights.ascent);
    const double used = fExtent.used + advance, end = used + RoomBehindBaseline(heights);
    if (!std::isfinite(used) || !(end - fAcross <= kTolerance)) return false;
    fExtent = {used, std::max(fExtent.end, end)};
    fPosition += forward ? advance : -advance;
    fCarry = forward ? heights.ascent : heights.descent;
    return true;
  }
  // That must lie in the rectangle.
  double RoomBehindBaseline(const LineHeights& heights) const {
    if (IsForward()) return heights.ascent + heights.fitDescent - heights.descent;
    const double descent = fOptions.hangingDescenders ? 0 : heights.fitDescent;
    const double all = fOptions.hangingLeading ? 0 : heights.fitDescent + heights.leading;
    return std::max({0.0, descent, all});
  }
  bool IsForward() const { return fOptions.progression == kQLFrameProgressionLeftToRight; }

  // Their head indent is at the right, so it only makes them shorter.
  double RightToLeftStart(double tail) const { return tail > 0 ? fAlong - tail : -tail; }

  DRPoint PositionOfLine(double start) const {
    return {fIsHorizontal ? start + fInset : fHeight + fInset - start, fPosition + fInset};
  }

  // Makes the last line anew, with the rest of the text behind it, and truncates it.
  void MarkThatTextGoesOn();

  const TTypesetter& fTypesetter;
  const RectangleOptions fOptions;
  const bool fIsHorizontal;
  const double fAlong;   // how long lines can be
  const double fAcross;  // how much room there is for them beside each other
  const double fHeight;
  const double fInset;
  double fPosition;   // of the last baseline
  double fCarry = 0;  // behind that, before the next line begins
  PLRange fRest;
  bool fStartsParagraph;
  struct {
    LineSlot slot;
    double head;
    bool endsAtLineBreak;
  } fLast;  // line
  PlacedLines fPlaced;
  TFramesetter::Extent fExtent;
};

void RectangleFiller::MarkThatTextGoesOn() {
  const size_t last = fPlaced.origins.size() - 1;
  const TLine& before = fPlaced.GetLineAtIndex(PLIndex(last))->object;
  const PLRange shown = before.StringRange();
  const TAttributes* const attributes = fTypesetter.GetAttributesAtCharIndex(shown.location);
  QLLineBreakMode mode = GetLineBreakMode(attributes);
  if (!TruncatesLines(mode)) mode = QLLineBreakMode::TruncatingTail;
  PLIndex end = fRest.end();
  if (mode == QLLineBreakMode::TruncatingTail) {  // later paragraphs need not be laid out to be left out
    end = shown.end();
    while (end < fRest.end() && !fTypesetter.Stream()->IsParagraphSeparator(end - 1)) ++end;
  }
  const PLRange range{shown.location, end - shown.location};
  LineInParagraph line{CreateFilledLine(fTypesetter, range, fLast.slot.width, fLast.head), attributes, mode,
                       true};
  if (!line.line) return;
  if (fLast.endsAtLineBreak && line.mode == QLLineBreakMode::TruncatingTail) {
    const PLIndex separator =
        fTypesetter.Stream()->GetRangeOfParagraphSeparatorAtIndex(shown.end() - 1).length;
    const PLIndex start = shown.end() - separator;
    line.line = CreateLineWithEllipsis(line.line, {start, end - start}, fLast.slot.width);
    line.mode = QLLineBreakMode::WordWrapping;
  }
  Truncate(line, fLast.slot.width);
  if (!line.line) return;
  line.line->object.CopyHeights(before);
  PlacedLines marked;
  if (!AppendLine(std::move(line), fLast.slot, marked)) return;
  fPlaced.lines->set(PLIndex(last), marked.GetLineAtIndex(0));
  fPlaced.origins[last] = marked.origins[0];
}

}  // namespace

void TFramesetter::FrameInRect(TFrame& frame, PLRange range, Extent& extent) const {
  const double inset = frame.fPathWidth / 2;
  const DRRect room = inset == 0 ? frame.fFrameRect : DRRectInset(frame.fFrameRect, inset, inset);
  RectangleFiller filler(Typesetter(),
                         {frame.fProgression, frame.fMaximumNumberOfLines, frame.fHangingDescenders,
                          frame.fHangingLeading, frame.fIntegerLineMetrics},
                         room.size, inset, range);
  filler.Fill();
  extent = filler.Extent();
  frame.fVisibleStringRange.length = filler.NextCharacter() - range.location;
  frame.fPlaced = filler.TakeLines();
}
