/*
 * Takes the context's matrices at construction, divides an enlargement out of the text matrix and
 * gives it to the positions instead, so that images keep their size but land where the text puts
 * them.
 */
#include "fonts/drawing/ArtworkPlacement.h"

#include <cmath>

#include "fonts/images/TDRImageData.h"

ArtworkPlacement::ArtworkPlacement(DRContext* context, const DrawGlyphsConfiguration& configuration)
    : fShape(configuration.glyphTransform) {
  DRAffineTransform text = DRContextGetTextMatrix(context);
  const DRAffineTransform ofPage =
      DRAffineTransformConcat(DRAffineTransformInvert(configuration.run.textMatrix), text);
  const double height = std::hypot(ofPage.c, ofPage.d);
  const bool isTurned = std::abs(ofPage.d) < std::abs(ofPage.c);
  // At height 2 the matrix is halved and position 10 becomes 20, so the glyph stays in place.
  if (height > 1 || (configuration.keepsImageSize && !isTurned)) {
    text = DRAffineTransformScale(text, 1 / height, 1 / height);
    fEnlargement = height;
  }
  fMatrix = DRAffineTransformConcat(text, DRContextGetCTM(context));
}

void ArtworkPlacement::DrawImage(DRContext* context, const TDRImageData& image, DRPoint position) const {
  const DRAffineTransform outside = DRContextGetCTM(context);
  DRContextSetCTM(context, DRAffineTransformConcat(fShape, fMatrix));
  const DRPoint point{position.x * fEnlargement, position.y * fEnlargement};
  // fShape in the matrix would move the position too; its inverse cancels that.
  image.DrawAtPoint(context, DRTransformed(point, DRAffineTransformInvert(fShape)));
  DRContextSetCTM(context, outside);
}
