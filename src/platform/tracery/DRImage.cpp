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
  CairoSurface surface(cairo_image_surface_create_for_data(fPixels.get(), CAIRO_FORMAT_ARGB32, int(fWidth),
                                                           int(fHeight), int(fRowBytes)));
  static constinit cairo_user_data_key_t key{};
  const auto release = [](void* image) { PLRelease(static_cast<DRImage*>(image)); };
  if (cairo_surface_set_user_data(surface.get(), &key, const_cast<DRImage*>(this), release) ==
      CAIRO_STATUS_SUCCESS)
    PLRetain(this);
  return surface;
}

PLIndex DRImageGetWidth(DRImageRef image) { return image ? image->width() : 0; }
PLIndex DRImageGetHeight(DRImageRef image) { return image ? image->height() : 0; }

bool DRImageWritePNG(DRImageRef image, const char* path) {
  return image && path && cairo_surface_write_to_png(image->surface().get(), path) == CAIRO_STATUS_SUCCESS;
}
