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

// --- Drawing by positions

DRPoint TSpecialWidthRun::Origin() const {
  const Positions* const places = GetPositions();
  return places ? DRPoint{places->offset.width, places->offset.height} : DRPoint();
}

DRAffineTransform TSpecialWidthRun::GetTextMatrixOfLine(DRContext* context) const {
  const DRAffineTransform ofRun = DRContextGetTextMatrix(context);
  if (!attributes.textMatrix) return ofRun;
  DRAffineTransform ofLine = DRAffineTransformConcat(DRAffineTransformInvert(*attributes.textMatrix), ofRun);
  ofLine.tx = ofRun.tx;
  ofLine.ty = ofRun.ty;
  return ofLine;
}

void TSpecialWidthRun::DrawGlyphsByPositions(DRContext* context, PLRange range) const {
  if (const Positions* const places = GetPositions()) {
    const DRAffineTransform matrix = DRContextGetTextMatrix(context);
    DRContextSetTextMatrix(context, DRAffineTransformTranslate(matrix, -Origin().x, -Origin().y));
    DrawGlyphsAtPositions(context, range, places->points.data(), {.drawsBackground = false});
    DRContextSetTextMatrix(context, matrix);
  }
  PassGlyphs(context, range);
}

// The turn is one of user space. So that it holds for flipped and scaled text too, the text matrix of the
// line becomes a part of that space for the time.
void TSpecialWidthRun::DrawTurnedGlyphs(DRContext* context, PLRange range, const DRPoint* positions,
                                        const DrawGlyphsAtPositionsConfiguration& configuration,
                                        double offset) const {
  if (offset == 0) return TRun::DrawGlyphsAtPositions(context, range, positions, configuration);
  const DRAffineTransform matrix = DRContextGetTextMatrix(context);
  DRContextSaveGState(context);
  DRContextConcatCTM(context, GetTextMatrixOfLine(context));
  DRContextSetTextMatrix(context, attributes.textMatrix.value_or(DRAffineTransformIdentity));
  DrawRotatedGlyphsAtPositions(context, range, positions, configuration, offset);
  DRContextRestoreGState(context);
  DRContextSetTextMatrix(context, matrix);
}

DRRect TSpecialWidthRun::GetTurnedImageBounds(DRContext* context, PLRange range, double& x, double& y,
                                              double offset) const {
  if (offset == 0) return TRun::GetImageBounds(context, range, x, y);
  const DRPoint pivot{x - InitialAdvance().width - Origin().x - offset,
                      y - InitialAdvance().height + attributes.OwnBaselineOffset()};
  const DRRect ink = TRun::GetImageBounds(context, range, x, y);
  if (DRRectIsNull(ink)) return ink;
  return DRRectApplyAffineTransform(ink, {0, 1, -1, 0, pivot.x + pivot.y, pivot.y - pivot.x});
}
