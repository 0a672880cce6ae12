#include "fonts/drawing/ArtworkPlacement.h"

#include <cmath>

ArtworkPlacement::ArtworkPlacement(DRContext* context, const DrawGlyphsConfiguration& configuration)
    : fShape(configuration.glyphTransform) {
  DRAffineTransform text = DRContextGetTextMatrix(context);
  const DRAffineTransform ofPage =
      DRAffineTransformConcat(DRAffineTransformInvert(configuration.run.textMatrix), text);
  const double height = std::hypot(ofPage.c, ofPage.d);
  if (height > 1) {
    text = DRAffineTransformScale(text, 1 / height, 1 / height);
    fEnlargement = height;
  }
  fMatrix = DRAffineTransformConcat(text, DRContextGetCTM(context));
}
