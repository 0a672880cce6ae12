// Where a context can show ink. Lines above and below need not be drawn, nor runs beside it.
#pragma once

#include <limits>

#include "text/TLine.h"

class VisibleBand {
 public:
  explicit VisibleBand(DRContext* context);

  // How far ink may stand from the baseline of a line, above or below.
  static double ReachOf(const TLine& line);
  struct Baselines {
    double lowest, highest;
  };
  Baselines BaselinesInSight(double reach) const { return {fBottom - reach, fTop + reach}; }
  bool Hides(const TLine& line, double baseline) const;
  bool Hides(const TRun& run, double pen) const;

 private:
  static constexpr double kFar = std::numeric_limits<double>::infinity();
  double fBottom = -kFar, fTop = kFar;
  double fLeft = -kFar, fRight = kFar;
};
