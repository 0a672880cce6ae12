#include "frames/LineTruncation.h"

// Not built yet: cutting.
TPLRef<QLLine> CreateTruncatedLine(const QLLine* line, double width, QLLineTruncationType, const QLLine*,
                                   const TLine::TokenHandler&) {
  constexpr double kTolerance = 0.0002;
  return width + kTolerance >= line->object.Width() ? PLShare(line) : nullptr;
}
