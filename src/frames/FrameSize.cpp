// Measures the frame size that a text needs within constraints.
#include <algorithm>
#include <cmath>

#include "core/TCharStreamIterator.h"
#include "frames/LinePlacement.h"
#include "frames/TFramesetter.h"
#include "platform/plinth/PLLineEnds.h"

namespace {

constexpr double kUnbounded = 10'000'000;

double Bounded(double constraint) { return constraint > 0 ? std::min(constraint, kUnbounded) : kUnbounded; }

bool HasTab(const TCharStream& text, PLRange range) {
  TCharStreamIterator characters(text);
  while (range.length > 0 && characters.GetChar(range.end() - 1) != '\t') --range.length;
  return range.length > 0;
}

// With its indents, and without what may lie beyond the margins: punctuation before it, white space behind
// it. But tabs that have room in this line would begin another one there. They have no width in a line that
// wraps before the end of the frame's text.
double RoomOfLine(const TLine& line, PLIndex textEnd, double available) {
  const PLIndex start = line.StringRange().location, end = line.StringRange().end();
  const TAttributes* const attributes = line.GetAttributesAtCharIndex(start);
  const double head = GetHeadIndent(attributes, ParagraphStartsAt(*line.Stream(), start));
  const double tail = std::min(0.0, GetTailIndent(attributes));
  const double room = head + line.Width() - line.GetHangingWidthAtStart() - tail;
  if (GetLineBreakMode(attributes) == QLLineBreakMode::CharWrapping) return room;
  const auto [count, glyphs, width] = line.GetTrailingWhitespace();
  if (!line.Has(TLine::kLineTabs) || !HasTab(*line.Stream(), {end - count, count})) return room - width;
  const bool wraps = end < textEnd && !PLEndsLine(TCharStreamIterator(*line.Stream()).GetChar(end - 1));
  return std::max(room - width, wraps ? available : std::min(room, available));
}

}  // namespace

DRSize TFramesetter::SuggestFrameSize(PLRange range, const PLDictionary* attributes, DRSize constraints,
                                      PLRange* fitRange) const {
  const auto path = PLMake<DRPath>();
  path->addRect({{0, 0}, {Bounded(constraints.width), Bounded(constraints.height)}});
  Extent extent;
  const TPLRef<QLFrame> object = CreateFrame(range, path, attributes, extent);
  if (!object) return {};
  const TFrame& frame = object->object;
  if (fitRange) *fitRange = frame.fVisibleStringRange;
  if (frame.Lines()->count() == 0) return {};

  const DRSize size = path->bounds().size;
  const double available = (frame.IsHorizontal() ? size.width : size.height) - frame.fPathWidth;
  double along = 0;
  for (PLIndex i = 0; i < frame.Lines()->count(); ++i)
    along =
        std::max(along, RoomOfLine(frame.GetLineAtIndex(i)->object, frame.StringRange().end(), available));
  double across = extent.end;
  if (!frame.IsHorizontal()) {
    const TLine& last = frame.GetLineAtIndex(frame.Lines()->count() - 1)->object;
    across = std::max(across, extent.used + last.Ascent());
  }
  if (frame.fIntegerLineMetrics) across = std::ceil(across);
  along += frame.fPathWidth;
  across += frame.fPathWidth;
  return frame.IsHorizontal() ? DRSize{along, across} : DRSize{across, along};
}
