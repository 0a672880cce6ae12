// Draws the lines of a frame at their origins.
#include <algorithm>
#include <functional>
#include <limits>

#include "frames/TFrame.h"
#include "frames/VerticalLines.h"
#include "layout/drawing/VisibleBand.h"
#include "platform/tracery/DRContext.h"

// How far ink may stand from the baseline of any line; infinite where baselines don't follow one another down
// the frame.
double TFrame::GetLargestReach() const {
  double largest = fLargestReach.load(std::memory_order_relaxed);
  if (largest >= 0) return largest;
  const auto baselineOf = [&](DRPoint origin) { return IsHorizontal() ? origin.y : origin.x; };
  if (std::ranges::is_sorted(fPlaced.origins, std::greater(), baselineOf)) {
    for (PLIndex i = 0; i < fPlaced.lines->count(); ++i)
      largest = std::max(largest, VisibleBand::ReachOf(GetLineAtIndex(i)->object));
  } else {
    largest = std::numeric_limits<double>::infinity();
  }
  fLargestReach.store(largest, std::memory_order_relaxed);
  return largest;
}

void TFrame::DrawFrame(DRContext* context) const {
  const DRAffineTransform before = DRContextGetCTM(context);
  const DRAffineTransform toLines = IsHorizontal() ? DRAffineTransformIdentity : kUpThePage;
  if (!IsHorizontal()) DRContextConcatCTM(context, kDownThePage);
  const DRRect limits = DRRectApplyAffineTransform(fPath->bounds(), toLines);
  const VisibleBand band(context);
  const auto& origins = fPlaced.origins;
  const auto startOf = [&](DRPoint origin) {
    return DRPointApplyAffineTransform({origin.x + fFrameRect.origin.x, origin.y + fFrameRect.origin.y},
                                       toLines);
  };

  auto first = origins.begin(), end = origins.end();
  constexpr size_t kManyLines = 200;  // for fewer it costs more than it saves
  if (origins.size() > kManyLines) {
    const auto [lowest, highest] = band.BaselinesInSight(GetLargestReach());
    first = std::partition_point(first, end - 1, [&](DRPoint o) { return startOf(o).y > highest; });
    end = std::partition_point(first, end, [&](DRPoint o) { return startOf(o).y >= lowest; });
  }
  const auto drawLine = [&](auto place, void (TLine::*draw)(DRContext*) const) {
    const auto i = size_t(place - origins.begin());
    const TLine& line = GetLineAtIndex(PLIndex(i))->object;
    if (draw == &TLine::DrawBackgrounds && !line.Has(TLine::kLineBackgrounds)) return;
    const DRPoint start = startOf(*place);
    // The last line is always drawn: it leaves the text position where callers expect it.
    if (i + 1 < origins.size() && band.Hides(line, start.y)) return;
    DRContextSetTextPosition(context, start.x, start.y);
    const bool isClipped = i < fPlaced.clipped.size() && fPlaced.clipped[i];
    if (isClipped) {
      context->save();
      context->clip(limits);
    }
    (line.*draw)(context);
    if (isClipped) context->restore();
  };
  // All backgrounds come first: descenders may reach into the next line.
  for (auto line = first; line != end; ++line) drawLine(line, &TLine::DrawBackgrounds);
  for (auto line = first; line != end; ++line) drawLine(line, &TLine::DrawForeground);
  if (end != origins.end()) drawLine(origins.end() - 1, &TLine::DrawForeground);
  if (!IsHorizontal()) DRContextSetCTM(context, before);
}
