// Draws the lines of a frame at their origins.
#include "frames/TFrame.h"
#include "frames/VerticalLines.h"
#include "layout/drawing/VisibleBand.h"
#include "platform/tracery/DRContext.h"

// The last line is always drawn: it leaves the text position where callers expect it.
bool TFrame::IsPassedOver(const VisibleBand& band, size_t line, double baseline) const {
  return line + 1 < fPlaced.origins.size() && band.Hides(GetLineAtIndex(PLIndex(line))->object, baseline);
}

void TFrame::DrawFrame(DRContext* context) const {
  if (!IsHorizontal()) return DrawFrameVertical(context);
  const VisibleBand band(context);
  for (size_t i = 0; i < fPlaced.origins.size(); ++i) {
    const DRPoint origin = fPlaced.origins[i];
    if (IsPassedOver(band, i, origin.y + fFrameRect.origin.y)) continue;
    DRContextSetTextPosition(context, origin.x + fFrameRect.origin.x, origin.y + fFrameRect.origin.y);
    const bool isClipped = i < fPlaced.clipped.size() && fPlaced.clipped[i];
    if (isClipped) {
      context->save();
      context->clip(fPath->bounds());
    }
    GetLineAtIndex(PLIndex(i))->object.DrawGlyphs(context);
    if (isClipped) context->restore();
  }
}

void TFrame::DrawFrameVertical(DRContext* context) const {
  const DRAffineTransform before = DRContextGetCTM(context);
  DRContextConcatCTM(context, kDownThePage);
  const VisibleBand band(context);
  for (size_t i = 0; i < fPlaced.origins.size(); ++i) {
    const DRPoint origin = fPlaced.origins[i];
    const DRPoint start = DRPointApplyAffineTransform(
        {origin.x + fFrameRect.origin.x, origin.y + fFrameRect.origin.y}, kUpThePage);
    if (IsPassedOver(band, i, start.y)) continue;
    DRContextSetTextPosition(context, start.x, start.y);
    GetLineAtIndex(PLIndex(i))->object.DrawGlyphs(context);
  }
  DRContextSetCTM(context, before);
}
