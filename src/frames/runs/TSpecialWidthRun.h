// What runs have in common that take their width only when they stand in a line.
#pragma once

#include "text/TLine.h"

class TSpecialWidthRun : public TRun {
 public:
  explicit TSpecialWidthRun(const TRun& run) : TRun(run) {}
  TSpecialWidthRun(const TRun& run, PLRange range, SubrangingStyle style) : TRun(run, range, style) {}

  // Tells the line breaker to measure a trial line before it trusts the break.
  Break FindBreak(PLIndex start, double width, const TCharStream& stream,
                  TabMeasurementBehavior tabs) const override;

 protected:
  // Leaves the text position where drawing the glyphs would.
  void PassGlyphs(DRContext* context, PLRange range) const;

  DRPoint Origin() const;  // in the line, before the initial advance
  // While the run is drawn at its positions: the text matrix without that of the run.
  DRAffineTransform GetTextMatrixOfLine(DRContext* context) const;
  // DrawGlyphs for runs that can only be drawn at their positions.
  void DrawGlyphsByPositions(DRContext* context, PLRange range) const;
  // A quarter turn to the left around the point (-offset, 0) of the line. An offset of 0 turns nothing.
  void DrawTurnedGlyphs(DRContext* context, PLRange range, const DRPoint* positions,
                        const DrawGlyphsAtPositionsConfiguration& configuration, double offset) const;
  DRRect GetTurnedImageBounds(DRContext* context, PLRange range, double& x, double& y, double offset) const;
};

// Adds to the advance of the glyph, or of the nearest one before it that is not deleted, and answers which it
// was. Without one it adds to the initial advance of the run, and answers -1.
PLIndex AddSpaceAfterGlyph(TRun& run, PLIndex glyph, double space);

// The run at the index with its neighbours on both sides, as far as they have the same value of an attribute.
template <class ValueOf>
PLRange AdjacentRuns(const TLine& line, PLIndex index, const ValueOf& valueOf) {
  const auto value = valueOf(line.RunAt(index));
  PLIndex first = index, end = index + 1;
  while (first > 0 && valueOf(line.RunAt(first - 1)) == value) --first;
  while (end < line.RunCount() && valueOf(line.RunAt(end)) == value) ++end;
  return {first, end - first};
}
