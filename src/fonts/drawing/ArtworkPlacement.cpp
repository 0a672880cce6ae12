#include "fonts/drawing/ArtworkPlacement.h"

#include <cmath>

ArtworkPlacement::ArtworkPlacement(DRContext* context) : fMatrix(DRContextGetCTM(context)) {
  constexpr double kEpsilon = 0x1p-52;
  DRAffineTransform text = DRContextGetTextMatrix(context);
  const bool onlyMoves = std::abs(text.a - 1) <= kEpsilon && std::abs(text.b) <= kEpsilon &&
                         std::abs(text.c) <= kEpsilon && std::abs(text.d - 1) <= kEpsilon;
  if (onlyMoves) {
    fFromTextSpace = {1, 0, 0, 1, text.tx, text.ty};
    return;
  }
  const double height = std::hypot(text.c, text.d);
  if (height > 1) {
    text = DRAffineTransformScale(text, 1 / height, 1 / height);
    fFromTextSpace = {height, 0, 0, height, 0, 0};
  }
  fMatrix = DRAffineTransformConcat(text, fMatrix);
}
