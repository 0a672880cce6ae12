// The heights between which a context can show ink. Lines beyond them need not be drawn.
#pragma once

#include <limits>

#include "text/TLine.h"

class VisibleBand {
 public:
  explicit VisibleBand(DRContext* context);

  bool Hides(const TLine& line, double baseline) const;

 private:
  double fBottom = -std::numeric_limits<double>::infinity();
  double fTop = std::numeric_limits<double>::infinity();
};
