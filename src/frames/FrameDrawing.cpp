// Draws the lines of a frame at their origins.
#include "frames/TFrame.h"
#include "frames/VerticalLines.h"
#include "layout/drawing/VisibleBand.h"
#include "platform/tracery/DRContext.h"

void TFrame::DrawFrame(DRContext* context) const {
  const DRAffineTransform before = DRContextGetCTM(context);
  const DRAffineTransform toLines = IsHorizontal() ? DRAffineTransformIdentity : kUpThePage;
  if (!IsHorizontal()) DRContextConcatCTM(context, kDownThePage);
  const DRRect limits = DRRectApplyAffineTransform(fPath->bounds(), toLines);
  const VisibleBand band(context);
  const auto drawLine = [&](size_t i, void (TLine::*draw)(DRContext*) const) {
    const TLine& line = GetLineAtIndex(PLIndex(i))->object;
    const DRPoint origin = fPlaced.origins[i];
    const DRPoint start = DRPointApplyAffineTransform(
        {origin.x + fFrameRect.origin.x, origin.y + fFrameRect.origin.y}, toLines);
    // The last line is always drawn: it leaves the text position where callers expect it.
    if (i + 1 < fPlaced.origins.size() && band.Hides(line, start.y)) return;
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
  for (size_t i = 0; i < fPlaced.origins.size(); ++i)
    if (GetLineAtIndex(PLIndex(i))->object.Has(TLine::kLineBackgrounds)) drawLine(i, &TLine::DrawBackgrounds);
  for (size_t i = 0; i < fPlaced.origins.size(); ++i) drawLine(i, &TLine::DrawForeground);
  if (!IsHorizontal()) DRContextSetCTM(context, before);
}
