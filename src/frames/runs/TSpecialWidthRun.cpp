#include "frames/runs/TSpecialWidthRun.h"

#include "platform/tracery/DRContext.h"

Break TSpecialWidthRun::FindBreak(PLIndex start, double width, const TCharStream& stream,
                                  TabMeasurementBehavior tabs) const {
  Break found = TRun::FindBreak(start, width, stream, tabs);
  found.flags |= kBreakSpecialWidths;
  return found;
}

void TSpecialWidthRun::PassGlyphs(DRContext* context, PLRange range) const {
  const DRPoint pen = DRContextGetTextPosition(context);
  const double initial = range.location == 0 ? InitialAdvance().width : 0;
  DRContextSetTextPosition(context, pen.x + initial + storageRange.GetWidth(range), pen.y);
}

PLIndex AddSpaceAfterGlyph(TRun& run, PLIndex glyph, double space) {
  TStorageRange& glyphs = run.storageRange;
  while (glyph >= 0 && glyphs.IsDeleted(glyph)) --glyph;
  if (glyph < 0) {
    run.AdvanceInitialAdvance({space, 0});
  } else {
    const DRSize advance = glyphs.AdvanceAt(glyph);
    glyphs.SetAdvance(glyph, {advance.width + space, advance.height});
  }
  return glyph;
}
