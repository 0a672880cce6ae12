// Text whose clusters a client widens or narrows when the line is finished.
#pragma once

#include "frames/runs/TSpecialWidthRun.h"

class TMetricsDelegateRun final : public TSpecialWidthRun {
 public:
  explicit TMetricsDelegateRun(const TRun& run) : TSpecialWidthRun(run) {}
  TMetricsDelegateRun(const TMetricsDelegateRun&) = default;
  TMetricsDelegateRun(const TMetricsDelegateRun& other, PLRange range, SubrangingStyle style)
      : TSpecialWidthRun(other, range, style), fIsMeasured(other.fIsMeasured) {}

  bool CanUpdateWidth() const override { return true; }
  // Of adjacent runs with the same delegate, the last one in logical order does it for all.
  double UpdateWidth(TLine* line, PLIndex runIndex, double position) override;

 private:
  bool fIsMeasured = false;  // lines that are made of another keep the space that was added there
};

struct QLMetricsDelegateRun final : TPLRunBase<QLMetricsDelegateRun, TMetricsDelegateRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};
