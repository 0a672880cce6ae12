// The background colour of a run: its rectangle, snapped to pixels.
#include <quillet/QLRun.h>

#include <algorithm>
#include <cmath>

#include "layout/geometry/VisibleGlyphs.h"
#include "layout/model/TLine.h"
#include "platform/tracery/DRContextText.h"

// From the run's place in the line.
DRRect TRun::GetBackgroundRect() const {
  double x = 0, width = storageRange.Width() + InitialAdvance().width;
  if (!line) {
    const double descent = std::max(GetDescent(), Font().GetWindowsDescent());
    return {{x, -descent}, {width, GetAscent() + descent}};
  }
  const bool endsLine = stringRange.end() == line->StringRange().end();
  if (attributes.decoration & TAttributes::kTrimsWhitespaceBackground && endsLine) {
    const double whitespace = IsRightToLeft() ? GetLeftWhitespaceGlyphCountAndWidth().second
                                              : GetRightWhitespaceGlyphCountAndWidth().second;
    width -= whitespace;
    if (IsRightToLeft()) x = whitespace;
  }
  return {{x, -line->Descent()}, {width, line->Ascent() + line->Descent()}};
}

namespace {

// Backgrounds of neighbours neither overlap nor leave a gap when both end where a pixel does.
DRRect FittedToPixels(DRRect rect, const DRAffineTransform& toDevice) {
  const bool isAligned = (toDevice.b == 0 && toDevice.c == 0) || (toDevice.a == 0 && toDevice.d == 0);
  if (!isAligned) return rect;  // no side of it lies along pixels
  DRRect device = DRRectApplyAffineTransform(rect, toDevice);
  const bool isColumn = toDevice.a == 0;
  double &start = isColumn ? device.origin.y : device.origin.x,
         &length = isColumn ? device.size.height : device.size.width;
  const double end = std::floor(start + length);
  start = std::floor(start);
  length = end - start;
  return DRRectApplyAffineTransform(device, DRAffineTransformInvert(toDevice));
}

}  // namespace

void TRun::DrawBackground(DRContext* context, PLRange range, const TAttributes* given) const {
  if (!given && line && line->HasCommonBackground()) return;
  if (!(given ? *given : attributes).SetContextAttributesForBackground(context)) return;
  DRPoint pen = DRContextGetTextPosition(context);
  if (const Positions* const inLine = GetPositions())
    pen = {pen.x + inLine->offset.width, pen.y + inLine->offset.height};

  DRRect rect = GetBackgroundRect();
  if (DRContextHasFlippedText(context)) rect.origin.y = -rect.origin.y - rect.size.height;
  rect = DRRectOffset(rect, pen.x, pen.y);
  if (range.length < GlyphCount()) {
    const double initial = InitialAdvance().width;
    const double before = storageRange.GetWidth({0, range.location});
    rect.origin.x = pen.x + (range.location > 0 ? before + initial : 0);
    rect.size.width = storageRange.GetWidth(range) + (range.location > 0 ? 0 : initial);
  }
  if (DRContextGetType(context) != DRContextType::PDF)  // which has no pixels
    rect = FittedToPixels(rect, DRContextGetUserSpaceToDeviceSpaceTransform(context));
  DRContextFillRect(context, rect);
  DRContextRestoreGState(context);
}

namespace {

struct Heights {
  double ascent, descent;
};

Heights BackgroundHeightsOf(const TFont& font, bool isVertical) {
  if (isVertical) return {font.GetAscent(), font.GetDescent()};
  double ascent, descent, leading;
  font.GetDefaultMetrics(ascent, descent, leading);
  return {ascent, font.GetWindowsDescent()};
}

DRRect BackgroundBounds(const TRun& run, PLRange glyphs) {
  const TLine& line = *run.line;
  double x = run.InitialAdvance().width - line.GetLeftHangingWidth();
  for (PLIndex i = 0; i < line.RunCount() && &line.RunAt(i) != &run; ++i)
    x += line.RunAt(i).storageRange.Width() + line.RunAt(i).InitialAdvance().width;
  x += run.storageRange.GetWidth({0, glyphs.location});

  const auto [ascent, descent] = BackgroundHeightsOf(run.Font(), line.Has(TLine::kLineVertical));
  const double lowest = run.rareData ? run.rareData->crossStreamMinimum : 0;
  const double highest = run.rareData ? run.rareData->crossStreamMaximum : 0;
  const double below = descent - lowest;
  const double y = run.InitialAdvance().height + run.attributes.BaselineOffset();
  return {{x, y - below}, {run.storageRange.GetWidth(glyphs), highest + ascent + below}};
}

}  // namespace

DRRect QLRunGetBackgroundBounds(QLRunRef object, PLRange range) {
  if (!object || !object->run().line) return DRRectNull;
  const auto glyphs = VisibleGlyphs(object->run()).ToRun(range);
  return glyphs ? BackgroundBounds(object->run(), *glyphs) : DRRectNull;
}
