// An image that pixman paints on. Cairo takes as long to set an operation up as to paint a word, so where it
// has nothing to add pixman is called directly. The pixels are the same.
#pragma once

#include <optional>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRColor.h"
#include "platform/tracery/DRImage.h"
#include "platform/tracery/GlyphMask.h"

// The pixels of a rectangle. None if an edge lies inside of some.
std::optional<PixelBox> WholePixels(DRRect rect, const DRAffineTransform& toPixels);

class PixelCanvas {
 public:
  // Goes by the clip that the cairo context has now. None where that is more than a rectangle of whole
  // pixels, or where the target is no image in colour. The matrix leads from the user space of the context to
  // pixels.
  static std::optional<PixelCanvas> Of(cairo_t* cairo, const DRAffineTransform& toPixels);

  const PixelBox& clip() const { return fClip; }
  void fill(const PixelBox& box, const DRColor& color, DRFloat alpha) const;
  void fill(const CoverageBuffer& coverage, const DRColor& color, DRFloat alpha) const;
  void draw(const DRImage& image, const PixelBox& box, DRFloat alpha) const;  // of the same size

 private:
  PixelCanvas(cairo_surface_t* surface, PixmanImage image, const PixelBox& clip);

  cairo_surface_t* fSurface;  // lives longer
  PixmanImage fImage;
  PixelBox fClip;
  int fX, fY;  // of the pixel (0, 0) in the image
};
