#include "platform/tracery/DRImage.h"

namespace {
constexpr PLIndex kLargestSide = 32767;  // cairo's
}

TPLRef<DRImage> DRImage::Make(PLIndex width, PLIndex height, PLIndex rowBytes,
                              std::unique_ptr<uint8_t[]> pixels) {
  const bool fits = width > 0 && width <= kLargestSide && height > 0 && height <= kLargestSide;
  if (!pixels || !fits || rowBytes < 4 * width || rowBytes % 4 || rowBytes > INT32_MAX) return nullptr;
  return PLAdopt(new DRImage(width, height, rowBytes, std::move(pixels)));
}

CairoSurface DRImage::surface() const {
  return CairoSurface(cairo_image_surface_create_for_data(fPixels.get(), CAIRO_FORMAT_ARGB32, int(fWidth),
                                                          int(fHeight), int(fRowBytes)));
}

PLIndex DRImageGetWidth(DRImageRef image) { return image ? image->width() : 0; }
PLIndex DRImageGetHeight(DRImageRef image) { return image ? image->height() : 0; }

bool DRImageWritePNG(DRImageRef image, const char* path) {
  return image && path && cairo_surface_write_to_png(image->surface().get(), path) == CAIRO_STATUS_SUCCESS;
}
