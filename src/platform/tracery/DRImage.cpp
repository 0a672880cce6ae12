/*
 * Keeps pictures as 32-bit ARGB pixels with premultiplied alpha, the layout that cairo and pixman
 * draw from directly. The factories check the dimensions and return null when these or the memory
 * don't suffice. RGBA bytes are converted on the way in and back to straight alpha on the way out.
 * Scaled copies are drawn through cairo and cached in the image under a lock. The surfaces handed
 * out share the pixels instead of copying them.
 */
#include "platform/tracery/DRImage.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace {

constexpr PLIndex kLargestSide = 32767;  // cairo's

bool IsImageSize(int64_t width, int64_t height) {
  return width > 0 && width <= kLargestSide && height > 0 && height <= kLargestSide;
}

}  // namespace

TPLRef<DRImage> DRImage::Make(PLIndex width, PLIndex height, PLIndex rowBytes,
                              std::unique_ptr<uint8_t[]> pixels) {
  const bool fits = IsImageSize(width, height);
  // Rows must hold whole pixels, and their length must fit the int that surface() and pixman()
  // pass on. On refusal the pixels are freed with the parameter.
  if (!pixels || !fits || rowBytes < 4 * width || rowBytes % 4 || rowBytes > INT32_MAX) return nullptr;
  return PLAdopt(new DRImage(width, height, rowBytes, std::move(pixels)));
}

TPLRef<DRImage> DRImage::MakeBlank(PLIndex width, PLIndex height) {
  if (!IsImageSize(width, height)) return nullptr;
  // A failed allocation gives a null pointer, which Make turns into a null image. The trailing
  // parentheses zero the pixels, making them transparent.
  std::unique_ptr<uint8_t[]> pixels(new (std::nothrow) uint8_t[size_t(4 * width * height)]());
  return Make(width, height, 4 * width, std::move(pixels));
}

bool DRImage::IsSizeToDecode(int64_t width, int64_t height) {
  // 16,777,216 pixels, or 64 MiB at 4 bytes each. A width of 32767 thus allows 512 rows but not
  // 513.
  constexpr int64_t kMostPixels = 4096 * 4096;
  return IsImageSize(width, height) && width * height <= kMostPixels;
}

TPLRef<DRImage> DRImage::MakeFromRGBA(PLIndex width, PLIndex height, PLIndex rowBytes, const uint8_t* pixels,
                                      Alpha alpha) {
  const PLIndex pixelBytes = alpha == Alpha::None ? 3 : 4;
  // Dividing the row length avoids multiplying a width that has not been checked yet; MakeBlank
  // checks it next.
  auto image = pixels && rowBytes / pixelBytes >= width ? MakeBlank(width, height) : nullptr;
  for (PLIndex y = 0; image && y < height; ++y) {
    for (PLIndex x = 0; x < width; ++x) {
      const uint8_t* const rgba = pixels + y * rowBytes + x * pixelBytes;
      const uint32_t a = alpha == Alpha::None ? 0xFF : rgba[3];
      const auto color = [&](uint32_t c) {
        // Straight colours are multiplied by alpha and rounded: 200 at alpha 128 gives 25727 / 255
        // = 100. Others are capped at alpha, which a premultiplied colour may not exceed.
        return alpha == Alpha::Straight ? (c * a + 127) / 255 : std::min(c, a);
      };
      const uint32_t argb = a << 24 | color(rgba[0]) << 16 | color(rgba[1]) << 8 | color(rgba[2]);
      std::memcpy(&image->fPixels[size_t(y * image->fRowBytes + 4 * x)], &argb, sizeof argb);
    }
  }
  return image;
}

void DRImage::getStraightRGBA(uint8_t* pixels, PLIndex rowBytes) const {
  for (PLIndex y = 0; y < fHeight; ++y) {
    for (PLIndex x = 0; x < fWidth; ++x) {
      uint32_t argb;
      std::memcpy(&argb, &fPixels[size_t(y * fRowBytes + 4 * x)], sizeof argb);
      const uint32_t a = argb >> 24;
      const auto color = [&](int shift) {
        // Reverses the multiplication with rounding, though not exactly: 100 at alpha 128 gives
        // 25564 / 128 = 199, where 200 went in. Alpha 0 has no colour to recover and would divide
        // by zero.
        return uint8_t(a ? ((argb >> shift & 0xFF) * 255 + a / 2) / a : 0);
      };
      const uint8_t rgba[] = {color(16), color(8), color(0), uint8_t(a)};
      std::memcpy(pixels + y * rowBytes + 4 * x, rgba, sizeof rgba);
    }
  }
}

TPLRef<DRImage> DRImage::reduced(PLIndex width, PLIndex height) const {
  // Held while drawing too, so threads asking for the same size share one copy.
  const std::lock_guard lock(fReducedLock);
  for (const auto& known : fReduced) {
    if (known->fWidth == width && known->fHeight == height) return known;
  }
  const auto image = MakeBlank(width, height);
  if (!image) return nullptr;
  const CairoContext cr(cairo_create(image->surface().get()));
  cairo_scale(cr.get(), double(width) / double(fWidth), double(height) / double(fHeight));
  cairo_set_source_surface(cr.get(), surface().get(), 0, 0);
  cairo_pattern_set_filter(cairo_get_source(cr.get()), CAIRO_FILTER_GOOD);
  // Samples beyond the border repeat the edge pixels; otherwise the edges would blend with
  // transparency.
  cairo_pattern_set_extend(cairo_get_source(cr.get()), CAIRO_EXTEND_PAD);
  cairo_paint(cr.get());

  // Together they take no more than twice the memory of the image.
  fReduced.push_back(image);
  PLIndex pixels = 0;
  // Adds up from the newest copy back. With a limit of 20000 pixels and copies of 8000, 9000 and
  // 6000, oldest first, the sums are 6000, 15000 and 23000, so the 8000 goes. base() points just
  // past the copy that broke the limit, so it and all older ones are erased.
  const auto tooOld = std::find_if(fReduced.rbegin(), fReduced.rend(), [&](const auto& kept) {
    return (pixels += kept->fWidth * kept->fHeight) > 2 * fWidth * fHeight;
  });
  fReduced.erase(fReduced.begin(), tooOld.base());
  return image;
}

CairoSurface DRImage::surface() const {
  CairoSurface surface(cairo_image_surface_create_for_data(fPixels.get(), CAIRO_FORMAT_ARGB32, int(fWidth),
                                                           int(fHeight), int(fRowBytes)));
  // Only the address of the key matters to cairo.
  static constinit cairo_user_data_key_t key{};
  const auto release = [](void* image) { PLRelease(static_cast<DRImage*>(image)); };
  // The surface keeps the image alive until cairo calls release. If attaching fails, release will
  // not be called, so no reference is taken.
  if (cairo_surface_set_user_data(surface.get(), &key, const_cast<DRImage*>(this), release) ==
      CAIRO_STATUS_SUCCESS)
    PLRetain(this);
  return surface;
}

// Unlike surface(), this takes no reference: the image must outlive the result.
PixmanImage DRImage::pixman() const {
  return PixmanImage(pixman_image_create_bits(PIXMAN_a8r8g8b8, int(fWidth), int(fHeight),
                                              reinterpret_cast<uint32_t*>(fPixels.get()), int(fRowBytes)));
}

DRImageRef DRImageCreate(PLIndex width, PLIndex height, const uint8_t* pixels, PLIndex rowBytes) {
  return DRImage::MakeFromRGBA(width, height, rowBytes, pixels, DRImage::Alpha::Straight).detach();
}

bool DRImageGetPixels(DRImageRef image, uint8_t* pixels, PLIndex rowBytes) {
  // The buffer needs a row of rowBytes for each line of the image; bytes beyond the 4 * width used
  // are left alone.
  if (!image || !pixels || rowBytes < 4 * image->width()) return false;
  image->getStraightRGBA(pixels, rowBytes);
  return true;
}

PLIndex DRImageGetWidth(DRImageRef image) { return image ? image->width() : 0; }
PLIndex DRImageGetHeight(DRImageRef image) { return image ? image->height() : 0; }

bool DRImageWritePNG(DRImageRef image, const char* path) {
  return image && path && cairo_surface_write_to_png(image->surface().get(), path) == CAIRO_STATUS_SUCCESS;
}
