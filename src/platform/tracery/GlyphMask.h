// How much of each pixel glyphs cover. It takes a fraction of the time that cairo needs to fill their
// outlines.
#pragma once

#include <ft2build.h>
#include FT_OUTLINE_H

#include <vector>

#include "platform/facereader/FRFont.h"
#include "platform/tracery/Cairo.h"

class GlyphMask {
 public:
  void clear();
  void add(const FRFont& font, uint16_t glyph, const DRAffineTransform& toPixels);
  // Paints all glyphs as one shape, with the source of the context, whose matrix is the identity. False when
  // they are too large, and nothing was painted.
  bool paint(cairo_t* cr);

 private:
  using Tag = std::remove_pointer_t<decltype(FT_Outline::tags)>;
  using ContourEnd = std::remove_pointer_t<decltype(FT_Outline::contours)>;
  struct Size {
    decltype(FT_Outline::n_points) points;
    decltype(FT_Outline::n_contours) contours;
  };

  void addOutline(const FT_Outline& outline, const DRAffineTransform& toPixels);
  void addSpans(int y, int count, const FT_Span* spans);

  // The outlines of all glyphs, one after another, in 64ths of a pixel. Vectors are kept for their storage.
  std::vector<Size> fSizes;
  std::vector<FT_Vector> fPoints;
  std::vector<Tag> fTags;
  std::vector<ContourEnd> fContourEnds;
  FT_BBox fBounds;
  bool fIsTooLarge = false;

  std::vector<uint8_t> fPixels;
  int fLeft = 0, fTop = 0, fRowBytes = 0;
};
