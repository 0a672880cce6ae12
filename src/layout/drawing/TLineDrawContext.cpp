#include "layout/drawing/TLineDrawContext.h"

#include <cmath>

TLineDrawContext::TLineDrawContext(DRContext* context) : context(context) {
  constexpr double kSmallestScale = 0.001;
  const DRAffineTransform matrix = DRContextGetCTM(context);
  const double scale = std::sqrt(std::abs(matrix.a * matrix.d - matrix.c * matrix.b));
  if (scale > kSmallestScale) deviceScale = scale;
}
