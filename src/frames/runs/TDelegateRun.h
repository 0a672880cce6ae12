// The run of a run delegate: room in a line for an inline object of the client's.
#pragma once

#include "frames/runs/TSpecialWidthRun.h"
#include "text/TRunDelegate.h"

class TDelegateRun final : public TSpecialWidthRun {
 public:
  explicit TDelegateRun(const TRun& run);
  TDelegateRun(const TDelegateRun&) = default;
  TDelegateRun(const TDelegateRun& other, PLRange range, SubrangingStyle style);

  void DrawGlyphs(DRContext* context, PLRange range) const override;
  void DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                             const DrawGlyphsAtPositionsConfiguration& configuration) const override;
  double GetAscent() const override { return fAscent; }
  double GetDescent() const override { return fDescent; }
  double GetLeading() const override { return 0; }
  bool CanUpdateWidth() const override { return true; }
  double UpdateWidth(TLine* line, PLIndex runIndex, double position) override;

 private:
  void SetAdvances(double width);

  const TPLRef<const QLRunDelegate> fDelegate;
  const double fAscent;
  const double fDescent;
  const double fWidth;  // of a glyph, when the run was made. With 0 nothing is drawn, whatever it is later
};

struct QLDelegateRun final : TPLRunBase<QLDelegateRun, TDelegateRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};
