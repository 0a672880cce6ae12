// Fills a path of any shape, band after band. A band is as high as a line, which goes where the path has
// room: left and right of an obstacle, there are two parts of it.
#include <algorithm>
#include <cmath>
#include <span>

#include "core/LineBreakOpportunities.h"
#include "frames/LineHeights.h"
#include "frames/LinePlacement.h"
#include "frames/TFramesetter.h"
#include "frames/TPathProcessor.h"
#include "frames/VerticalLines.h"
#include "text/Ranges.h"

namespace {

// Positions are measured along the line from the side of the frame where lines begin, be that the left one or
// the top.
class PathRoom {
 public:
  using Span = TPathProcessor::Span;

  PathRoom(const DRPath* path, PathEdge edge, const PLArray* clippingPaths, DRRect frame, bool isHorizontal)
      : fIsHorizontal(isHorizontal),
        fFrame(frame),
        fClipping(clippingPaths, !isHorizontal),
        fPath(isHorizontal ? PLShare(path) : CopyLevelPath(path)),
        fProcessor(fPath, edge, fClipping) {}

  bool IsHorizontal() const { return fIsHorizontal; }
  double Length() const { return fIsHorizontal ? fFrame.size.width : fFrame.size.height; }
  bool IsExhausted() const { return fProcessor.IsExhausted(); }
  void ForgetWork() { fProcessor.ForgetWork(); }
  double Depth() const { return fIsHorizontal ? fFrame.size.height : fFrame.size.width; }
  // What is wider waits for no other place. All the length counts until text has waited in vain.
  double WidestPlace() const { return fWidestPlace; }
  void SetWidestPlace(double width) { fWidestPlace = width; }

  // In the order of their positions. The limits are measured from the lower left corner of the frame.
  TInlineVector<Span, 5> GetSpans(double bottom, double top) {
    const double across = fIsHorizontal ? fFrame.origin.y : fFrame.origin.x;
    const double along = fIsHorizontal ? fFrame.origin.x : -(fFrame.origin.y + fFrame.size.height);
    TInlineVector<Span, 5> spans;
    for (const auto& [start, end] : fProcessor.SlicePathH(across + bottom, across + top))
      spans.push_back({start - along, end - along});
    return spans;
  }

  // Of a line in the coordinates of the frame.
  DRPoint PositionAt(double along, double baseline) const {
    return {fIsHorizontal ? along : fFrame.size.height - along, baseline};
  }

 private:
  const bool fIsHorizontal;
  const DRRect fFrame;
  const TClippingPathInfo fClipping;
  const TPLRef<DRPath> fPath;
  TPathProcessor fProcessor;
  double fWidestPlace = Length();
};

struct BandHeights {
  double ascent = 0, descent = 0, leading = 0;

  BandHeights() = default;
  explicit BandHeights(const LineHeights& line)
      : ascent(line.ascent + line.spaceBefore),
        descent(line.descent),
        leading(line.leading + line.spaceAfter) {}
  double Height() const { return ascent + descent; }
  double Sum() const { return Height() + leading; }
  void Include(const BandHeights& other) {
    ascent = std::max(ascent, other.ascent);
    descent = std::max(descent, other.descent);
    leading = std::max(leading, other.leading);
  }
  bool IsWithin(const BandHeights& limits) const {
    return ascent <= limits.ascent && descent <= limits.descent && leading <= limits.leading;
  }
};

// Where the text stands that a band begins with.
struct TextPlace {
  PLRange rest;
  bool isFirstLine;
  bool startsParagraph;
  bool isRightToLeft;      // the text before it
  bool hasWaited = false;  // for this band, as the one before it would have cut a word
};

// Whether not even the first letter, syllable or ruby base has room.
bool IsWiderThan(double width, const TTypesetter& typesetter, PLIndex start) {
  const QLLineBreakMode mode = GetLineBreakMode(typesetter.GetAttributesAtCharIndex(start));
  const auto ofAnyHeight = [](PLIndex) -> uint8_t { return 0; };
  return WrapsLines(mode) && SuggestBreak(typesetter, mode, start, width, 0, ofAnyHeight).count == 0;
}

// Lays out one band, which may have to be done again with more height.
class TPathFrameLinesetter {
 public:
  TPathFrameLinesetter(const TTypesetter& typesetter, PathRoom& room, const TextPlace& place, double top,
                       const BandHeights& band, bool forward, bool integerMetrics)
      : fTypesetter(typesetter),
        fRoom(room),
        fStart(place),
        fAttributes(typesetter.GetAttributesAtCharIndex(place.rest.location)),
        fMode(GetLineBreakMode(fAttributes)),
        fHead(GetHeadIndent(fAttributes, place.startsParagraph)),
        fTail(GetTailIndent(fAttributes)),
        fTop(top),
        fBand(band),
        fForward(forward),
        fIntegerMetrics(integerMetrics) {}

  void LayoutLines(const BreakAcceptance& accepts) {
    const auto spans = fRoom.GetSpans(fTop - fBand.Height(), fTop);
    fResult.isRightToLeft = fStart.isRightToLeft;
    if (FillSpans(spans, accepts)) return;
    fResult = Result();
    fResult.isRightToLeft = !fStart.isRightToLeft;
    FillSpans(spans, accepts);
  }

  struct Result {
    PlacedLines lines;
    PLIndex count = 0;  // of characters
    uint32_t flags = 0;
    BandHeights heights;
    double widestPlace = 0;  // without indents
    bool isRightToLeft = false;
    bool endsParagraph = false;
    bool waits = false;        // for the next band, which has room for a whole word
    bool fitsNowhere = false;  // its line has no finite height, so that other bands would not help
  };
  Result TakeResult() { return std::move(fResult); }

 private:
  // False when it is found that the text begins at the other end.
  bool FillSpans(std::span<const PathRoom::Span> spans, const BreakAcceptance& accepts) {
    for (size_t i = 0; i < spans.size(); ++i) {
      const PathRoom::Span room = Indented(spans[fResult.isRightToLeft ? spans.size() - 1 - i : i]);
      if (!(room.length() > 0)) continue;
      fResult.widestPlace = std::max(fResult.widestPlace, room.length());
      const size_t later = spans.size() - 1 - i;
      LineInParagraph line =
          CreateLine(room, fResult.isRightToLeft ? spans.first(later) : spans.last(later), accepts);
      if (!line.line) continue;
      const bool isFirst = fResult.count == 0 && line.line->object.StringRange().length > 0;
      if (isFirst && fRoom.IsHorizontal() && line.IsRightToLeft() != fResult.isRightToLeft) return false;
      if (!Place(std::move(line), room) || IsFull()) break;
    }
    return true;
  }

  PathRoom::Span Indented(const PathRoom::Span& span) const {
    double start = fHead, end = fTail > 0 ? fTail : fRoom.Length() + fTail;
    if (fResult.isRightToLeft) std::tie(start, end) = std::pair(fRoom.Length() - end, fRoom.Length() - start);
    return {std::max(span.start, start), std::min(span.end, end)};
  }

  // None when not even one character has room, unless the band would have no line at all, nor when a word had
  // to be cut that has room in a later part of the band or in the next one. Lines that don't wrap are
  // measured when they are made: what truncation leaves out must not make the band higher.
  LineInParagraph CreateLine(const PathRoom::Span& room, std::span<const PathRoom::Span> later,
                             const BreakAcceptance& accepts) {
    const PLIndex start = fStart.rest.location + fResult.count, rest = fStart.rest.length - fResult.count;
    const double width = WrapsLines(fMode) ? room.length() : kUnlimited;
    const double offset = OffsetOf(room);
    const BreakAcceptance& accepted = WrapsLines(fMode) ? accepts : BreakAcceptance();
    Break found = SuggestBreak(fTypesetter, fMode, start, width, offset, accepted);
    if (found.count == 0 && IsWiderThan(fRoom.WidestPlace(), fTypesetter, start))
      found = SuggestBreak(fTypesetter, fMode, start, width, offset, {});
    // A place that is too narrow says nothing about the height that text wants in the one before it.
    fResult.flags = found.flags | (fResult.flags & kBreakNotAcceptedWhole);
    if (found.count == 0 && !fResult.lines.origins.empty()) return {};
    if (CutsWord(found) && HasRoomForWord(room, later)) return {};
    const PLRange range{start, found.count < 0 ? rest : std::min(found.count, rest)};
    LineInParagraph line{CreateFilledLine(fTypesetter, range, width, offset), fAttributes, fMode, false};
    if (line.line) line.endsParagraph = ParagraphEndsWith(line.line->object);
    Truncate(line, room.length());
    return line;
  }

  // Where the place begins on a line that has all the room.
  double OffsetOf(const PathRoom::Span& room) const {
    return fResult.isRightToLeft ? fRoom.Length() - room.end : room.start;
  }

  // Whether a break lies inside the first word that is left.
  bool CutsWord(const Break& found) const {
    constexpr uint32_t kNotForWidth = kBreakNowhere | kBreakRequired | kBreakNotAcceptedWhole;
    const PLIndex start = fStart.rest.location + fResult.count;
    return fMode == QLLineBreakMode::WordWrapping && !(found.flags & kNotForWidth) && found.count > 0 &&
           !HasLineBreakInside(*fTypesetter.Stream(), {start, found.count + 1});
  }

  // A word that has waited for this band is not to wait for ever.
  bool HasRoomForWord(const PathRoom::Span& narrow, std::span<const PathRoom::Span> later) {
    const auto hasRoom = [&](const PathRoom::Span& span) {
      const PathRoom::Span room = Indented(span);
      if (!(room.length() > narrow.length())) return false;
      const PLIndex start = fStart.rest.location + fResult.count;
      const auto ofAnyHeight = [](PLIndex) -> uint8_t { return 0; };
      const Break found = SuggestBreak(fTypesetter, fMode, start, room.length(), OffsetOf(room), ofAnyHeight);
      return found.count != 0 && !CutsWord(found);
    };
    if (std::ranges::any_of(later, hasRoom)) return true;
    if (fStart.hasWaited && fResult.count == 0) return false;
    const double next = fForward ? fTop + fBand.Sum() : fTop - fBand.Sum();
    return fResult.waits = std::ranges::any_of(fRoom.GetSpans(next - fBand.Height(), next), hasRoom);
  }

  bool Place(LineInParagraph line, const PathRoom::Span& room) {
    const PLIndex count = line.line->object.StringRange().length;
    const bool endsParagraph = line.endsParagraph;
    const LineHeights metrics = GetLineMetrics(line.line->object, {.isFirstLine = fStart.isFirstLine,
                                                                   .startsParagraph = fStart.startsParagraph,
                                                                   .endsParagraph = endsParagraph,
                                                                   .integerMetrics = fIntegerMetrics,
                                                                   .isForward = fForward});
    const BandHeights heights(metrics);
    fResult.fitsNowhere = !std::isfinite(heights.Sum());
    const double baseline = fForward ? fTop - fBand.Height() + metrics.spaceBefore + metrics.descent
                                     : fTop - (count > 0 ? heights.ascent : fBand.ascent);
    const LineSlot slot{fRoom.PositionAt(room.start, baseline), room.length(), fRoom.IsHorizontal()};
    if (!AppendLine(std::move(line), slot, fResult.lines)) return false;
    if (fResult.count == 0) fResult.heights = heights;
    fResult.heights.Include(heights);
    fResult.count += count;
    fResult.endsParagraph = endsParagraph;
    return true;
  }

  bool IsFull() const {
    return fResult.count >= fStart.rest.length ||
           (fResult.flags & (kBreakNowhere | kBreakRequired | kBreakNotAcceptedWhole));
  }

  const TTypesetter& fTypesetter;
  PathRoom& fRoom;
  const TextPlace fStart;
  const TAttributes* const fAttributes;
  const QLLineBreakMode fMode;
  const double fHead, fTail;
  const double fTop;
  const BandHeights fBand;
  const bool fForward;
  const bool fIntegerMetrics;
  Result fResult;
};

class PathFiller {
 public:
  PathFiller(const TTypesetter& typesetter, PathRoom& room, bool forward, double inset, bool integerMetrics,
             PLRange range)
      : fTypesetter(typesetter),
        fRoom(room),
        fForward(forward),
        fIntegerMetrics(integerMetrics),
        fPosition(forward ? inset : room.Depth() - inset),
        fPlace{range, true, ParagraphStartsAt(*typesetter.Stream(), range.location), false} {}

  void Fill() {
    int emptyBands = 0;
    do emptyBands += FillBands();
    while (emptyBands < kMostInAll && GoesBackForWaitingText());
  }

  PLIndex NextCharacter() const { return fPlace.rest.location; }
  PlacedLines TakeLines() { return std::move(fPlaced); }

 private:
  using Result = TPathFrameLinesetter::Result;
  // Text whose lines have hardly any height must not keep a large frame busy for ever, nor text that fits on
  // no step of a staircase.
  static constexpr int kMostEmptyBands = 10'000, kMostInAll = 50'000;

  // The bands since text found no room.
  struct Wait {
    double position = 0, height = 0;        // of the first one
    size_t lines = 0;                       // before it; those that follow are empty
    double firstPlace = 0, laterPlace = 0;  // the widest ones
  };

  // Returns how many bands without text there are at the end.
  int FillBands() {
    int emptyBands = 0;
    while (fPlace.rest.length > 0 && !fRoom.IsExhausted()) {
      const Result band = LayoutBand();
      const size_t linesBefore = fPlaced.origins.size();
      fPlaced.Append(band.lines);
      fWidestPlace = std::max(fWidestPlace, band.widestPlace);
      const double step = band.heights.Sum();
      if (band.count > 0) {
        fPlace = {{fPlace.rest.location + band.count, fPlace.rest.length - band.count},
                  false,
                  band.endsParagraph,
                  band.isRightToLeft};
        emptyBands = 0;
        fWait = {};
        fRoom.ForgetWork();
      } else if (band.fitsNowhere || !(step > 0) || ++emptyBands > kMostEmptyBands) {
        break;
      } else if (fWait.firstPlace == 0) {
        fWait = {fPosition, band.heights.Height(), linesBefore, band.widestPlace};
      } else {
        fWait.laterPlace = std::max(fWait.laterPlace, band.widestPlace);
      }
      fPlace.hasWaited = band.waits;
      fPosition += fForward ? step : -step;
      if (!(fForward ? fPosition < fRoom.Depth() : fPosition > 0)) break;
    }
    return emptyBands;
  }

  // A letter, syllable or ruby base that has room nowhere must not hold up the text behind it: it reaches out
  // of the place where it came. Where there was room above, the frame may be full, unless it goes on as a
  // column. Letters are about half as wide as their lines are high; pictures may be of any shape.
  bool GoesBackForWaitingText() {
    const double widest = std::max(fWait.firstPlace, fWait.laterPlace);
    if (fPlace.rest.length == 0 || fRoom.IsExhausted() || !(widest > 0 && widest < fRoom.WidestPlace()) ||
        !IsWiderThan(widest, fTypesetter, fPlace.rest.location))
      return false;
    // Its own indents may leave a picture no more room in the next column.
    const TAttributes* const waiting = fTypesetter.GetAttributesAtCharIndex(fPlace.rest.location);
    const double head = GetHeadIndent(waiting, fPlace.startsParagraph), tail = GetTailIndent(waiting);
    const double line = (tail > 0 ? tail : fRoom.Length() + tail) - head;
    const bool isPictureWithRoom = waiting && waiting->Has(TAttributes::kHasRunDelegate) &&
                                   !IsWiderThan(line, fTypesetter, fPlace.rest.location);
    const bool isColumn =
        !isPictureWithRoom && 2 * fWait.firstPlace >= fWait.height && fWait.laterPlace >= fWait.firstPlace;
    if (!isColumn && !IsWiderThan(fWidestPlace, fTypesetter, fPlace.rest.location)) return false;
    fRoom.SetWidestPlace(widest);
    fRoom.ForgetWork();
    fPosition = fWait.position;
    fPlaced.CutTo(fWait.lines);
    fWait = {};
    return true;
  }

  // The first character says how high the band must be. Where larger text follows, the band is done again
  // with the height that it asks for, as long as more text finds room that way.
  Result LayoutBand() {
    const BandHeights first = HeightsOf(fPlace.rest.location);
    BandHeights largest;
    Result kept = LayoutBand(first, largest);
    // Within one word the height may grow several times.
    for (uint32_t flags = kept.flags; flags & kBreakNotAcceptedWhole;) {
      Result higher = LayoutBand(largest, largest);
      flags = higher.flags;
      if (higher.count > kept.count) kept = std::move(higher);
    }
    if (kept.count == 0) kept.heights = first;
    return kept;
  }
  // A line may turn out higher than its characters said.
  Result LayoutBand(BandHeights band, BandHeights& largest) {
    for (;;) {
      const double top = fForward ? fPosition + band.Height() : fPosition;
      TPathFrameLinesetter linesetter(fTypesetter, fRoom, fPlace, top, band, fForward, fIntegerMetrics);
      linesetter.LayoutLines([&](PLIndex character) -> uint8_t {
        largest.Include(HeightsOf(character));
        return largest.IsWithin(band) ? 0 : kBreakNotAcceptedWhole;
      });
      Result result = linesetter.TakeResult();
      if (result.fitsNowhere || !(result.heights.Height() > band.Height())) return result;
      band.Include(result.heights);
    }
  }
  BandHeights HeightsOf(PLIndex character) const {
    return BandHeights(GetCharMetricsForLine(fTypesetter, fPlace.rest.location, character,
                                             {.isFirstLine = fPlace.isFirstLine,
                                              .startsParagraph = fPlace.startsParagraph,
                                              .endsParagraph = false,
                                              .integerMetrics = fIntegerMetrics}));
  }

  const TTypesetter& fTypesetter;
  PathRoom& fRoom;
  const bool fForward;
  const bool fIntegerMetrics;
  double fPosition;         // where the band begins
  double fWidestPlace = 0;  // of all bands
  Wait fWait;
  TextPlace fPlace;
  PlacedLines fPlaced;
};

}  // namespace

void TFramesetter::FrameInPath(TFrame& frame, PLRange range) const {
  const PathEdge edge{frame.fPathWidth, frame.fFillRule == kQLFramePathFillEvenOdd};
  PathRoom room(frame.fPath, edge, frame.fClippingPaths, frame.fFrameRect, frame.IsHorizontal());
  PathFiller filler(Typesetter(), room, frame.fProgression == kQLFrameProgressionLeftToRight,
                    frame.fPathWidth / 2, frame.fIntegerLineMetrics && frame.IsHorizontal(), range);
  filler.Fill();
  frame.fVisibleStringRange.length = filler.NextCharacter() - range.location;
  frame.fPlaced = filler.TakeLines();
}
