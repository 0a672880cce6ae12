#include "frames/runs/TTateChuYokoRun.h"

double GetTateChuYokoOffset(const TRun& run) {
  constexpr double kTolerance = 0.001;
  const TRun::Positions* const places = run.GetPositions();
  if (!places || places->points.empty()) return 0;
  // Without the space that justification or ruby added around it.
  const PLIndex last = run.GlyphCount() - 1;
  const uint16_t lastGlyph = run.storageRange.GlyphAt(last);
  const double width = run.storageRange.GetWidth({0, last}) +
                       QLFontGetAdvancesForGlyphs(run.attributes.FontObject(), kQLFontOrientationDefault,
                                                  &lastGlyph, nullptr, 1);
  if (!(width - (run.GetAscent() + run.GetDescent()) < kTolerance)) return 0;
  // Vertical fonts have these glyphs rotated, and the first position tells half the width of the column.
  if (run.attributes.verticalForms) return places->points[0].x - places->offset.width - places->offset.height;
  return -places->offset.width - run.InitialAdvance().width - width / 2;
}

void TTateChuYokoRun::DrawGlyphs(DRContext* context, PLRange range) const {
  GetTateChuYokoOffset(*this) != 0 ? DrawGlyphsByPositions(context, range) : TRun::DrawGlyphs(context, range);
}

void TTateChuYokoRun::DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                            const DrawGlyphsAtPositionsConfiguration& configuration) const {
  DrawTurnedGlyphs(context, range, positions, configuration, GetTateChuYokoOffset(*this));
}

DRRect TTateChuYokoRun::GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const {
  return GetTurnedImageBounds(context, range, x, y, GetTateChuYokoOffset(*this));
}
