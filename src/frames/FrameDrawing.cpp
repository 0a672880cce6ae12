// Draws the lines of a frame in their places.
#include "frames/TFrame.h"
#include "frames/VerticalLines.h"
#include "platform/tracery/DRContext.h"

void TFrame::DrawFrame(DRContext* context) const {
  if (!IsHorizontal()) return DrawFrameVertical(context);
  for (size_t i = 0; i < fPlaced.origins.size(); ++i) {
    const DRPoint origin = fPlaced.origins[i];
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
  for (size_t i = 0; i < fPlaced.origins.size(); ++i) {
    const DRPoint origin = fPlaced.origins[i];
    const DRPoint start = DRPointApplyAffineTransform(
        {origin.x + fFrameRect.origin.x, origin.y + fFrameRect.origin.y}, kUpThePage);
    DRContextSetTextPosition(context, start.x, start.y);
    GetLineAtIndex(PLIndex(i))->object.DrawGlyphs(context);
  }
  DRContextSetCTM(context, before);
}
