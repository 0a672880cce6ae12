// Tate-chu-yoko: a few characters that stand side by side across a vertical line. They are laid out as
// sideways text, and drawn a quarter turn to the left when they are no wider than the line is.
#pragma once

#include "frames/runs/TSpecialWidthRun.h"

class TTateChuYokoRun final : public TSpecialWidthRun {
 public:
  using TSpecialWidthRun::TSpecialWidthRun;

  double GetLeading() const override { return 0; }
  void DrawGlyphs(DRContext* context, PLRange range) const override;
  void DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                             const DrawGlyphsAtPositionsConfiguration& configuration) const override;
  DRRect GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const override;
};

struct QLTateChuYokoRun final : TPLRunBase<QLTateChuYokoRun, TTateChuYokoRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};

// For TRun::DrawRotatedGlyphsAtPositions: the glyphs turn around the point (-offset, 0) of their line. 0 when
// they don't turn.
double GetTateChuYokoOffset(const TRun& run);
