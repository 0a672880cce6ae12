// The transform for a glyph's artwork: colour layers, bitmaps and SVG documents. Artwork follows the rotation
// and skew of the text matrix, but not its scale. The font matrix applies to it as to any outline.
#pragma once

#include "fonts/drawing/GlyphDrawing.h"

class TDRImageData;

class ArtworkPlacement {
 public:
  ArtworkPlacement(DRContext* context, const DrawGlyphsConfiguration& configuration);

  // The matrix for a context whose origin is that of the glyph.
  DRAffineTransform MatrixAt(DRPoint position) const {
    return DRAffineTransformConcat(
        fShape, DRAffineTransformTranslate(fMatrix, position.x * fEnlargement, position.y * fEnlargement));
  }
  void DrawImage(DRContext* context, const TDRImageData& image, DRPoint position) const;

 private:
  DRAffineTransform fShape;
  DRAffineTransform fMatrix;
  double fEnlargement = 1;  // of positions, by the text matrix
};
