// Where drawing puts the artwork of a glyph: coloured outlines, pictures and SVG documents. Artwork follows
// the turns and the slant of the text matrix, but is not enlarged by it.
#pragma once

#include "platform/tracery/DRContext.h"

class ArtworkPlacement {
 public:
  explicit ArtworkPlacement(DRContext* context);

  // The matrix for a context whose origin is that of the glyph.
  DRAffineTransform MatrixAt(DRPoint position) const {
    const DRPoint place = DRPointApplyAffineTransform(position, fFromTextSpace);
    return DRAffineTransformTranslate(fMatrix, place.x, place.y);
  }

 private:
  DRAffineTransform fFromTextSpace;
  DRAffineTransform fMatrix;
};
