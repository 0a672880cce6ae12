/*
 * Paints a blurred, coloured silhouette of a recorded drawing. DRDrawShadow() finds the part of
 * the drawing that matters, draws it into a mask of alpha only, blurs the rows and then the
 * columns, and paints the shadow's colour through the mask at the offset. The blur comes from
 * three box passes, so it spreads by three radii; reach() and DRDrawShadow() both count on that.
 */
#include "platform/tracery/DRShadow.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {
constexpr DRFloat kLargestBlur = 500;
constexpr DRFloat kFarthestShadow = 100000;

// In pixels of the mask. Viewers smooth those of a page.
constexpr DRFloat kLargestBoxRadius = 16, kLargestBoxRadiusOnPage = 2;
constexpr DRFloat kMostShadowPixels = 16 << 20;

// Three passes of a box make nearly a bell curve.
constexpr int kPasses = 3;

DRFloat BoxRadius(DRFloat blur) { return blur > 0 ? std::min(blur, kLargestBlur) / 2 : 0; }

// The mean of 2 radius + 1 pixels around each one; all is empty beyond the ends.
void BlurOnce(const uint8_t* from, uint8_t* to, int count, int radius) {
  // The share is a fraction of 2^24, which replaces a division for each pixel. Even a window full
  // of 255 stays below 2^32 with the rounding added. With radius 1, a lone 255 becomes 85 in three
  // pixels.
  const uint32_t share = (1u << 24) / uint32_t(2 * radius + 1);
  uint32_t sum = 0;
  for (int i = 0; i < std::min(radius, count); ++i) sum += from[i];
  for (int i = 0; i < count; ++i) {
    if (i + radius < count) sum += from[i + radius];
    to[i] = uint8_t((sum * share + (1u << 23)) >> 24);
    if (i >= radius) sum -= from[i - radius];
  }
}

void BlurLine(uint8_t* pixels, int count, ptrdiff_t step, int radius, std::vector<uint8_t>& buffer) {
  buffer.resize(size_t(count) * 2);
  uint8_t *from = buffer.data(), *to = from + count;
  for (int i = 0; i < count; ++i) from[i] = pixels[i * step];
  // The swap after each pass leaves the newest result in from, also after the last one.
  for (int pass = 0; pass < kPasses; ++pass, std::swap(from, to)) BlurOnce(from, to, count, radius);
  for (int i = 0; i < count; ++i) pixels[i * step] = from[i];
}

void Blur(cairo_surface_t* mask, int radius) {
  // Cairo needs the flush before its pixels are touched directly, and the mark afterwards.
  cairo_surface_flush(mask);
  uint8_t* pixels = cairo_image_surface_get_data(mask);
  const int width = cairo_image_surface_get_width(mask), height = cairo_image_surface_get_height(mask);
  const ptrdiff_t stride = cairo_image_surface_get_stride(mask);
  std::vector<uint8_t> buffer;
  for (int y = 0; y < height; ++y) BlurLine(pixels + y * stride, width, 1, radius, buffer);
  for (int x = 0; x < width; ++x) BlurLine(pixels + x, height, stride, radius, buffer);
  cairo_surface_mark_dirty(mask);
}
}  // namespace

DRFloat DRShadow::reach() const {
  if (!color) return 0;
  // An offset of (3, 4) with a blur of 10 reaches 5 + 15 + 1 = 21 pixels.
  return std::min(std::hypot(offset.width, offset.height), kFarthestShadow) + kPasses * BoxRadius(blur) + 1;
}

void DRDrawShadow(cairo_t* target, cairo_surface_t* recording, const cairo_rectangle_t& ink,
                  const DRShadow& shadow, DRFloat alpha, int finest) {
  // The part of the drawing whose shadow can fall inside the clip.
  double left, top, right, bottom;
  cairo_clip_extents(target, &left, &top, &right, &bottom);
  const double dx = shadow.offset.width, dy = -shadow.offset.height;
  const double radius = BoxRadius(shadow.blur), reach = kPasses * radius + 1;
  // The clip is moved back by the offset, cut to the ink, and widened by what the blur can carry
  // in. With a clip from 0 to 100, dx 10, ink from 20 to 220 and reach 16, this gives 4 to 106.
  left = std::floor(std::max(left - dx, ink.x) - reach);
  top = std::floor(std::max(top - dy, ink.y) - reach);
  right = std::ceil(std::min(right - dx, ink.x + ink.width) + reach);
  bottom = std::ceil(std::min(bottom - dy, ink.y + ink.height) + reach);
  if (!(right > left && bottom > top)) return;

  // A wide blur leaves no detail that would need more pixels.
  const double largest = finest > 1 ? kLargestBoxRadiusOnPage : kLargestBoxRadius;
  // A radius of 50 allows 16 / 50 = 0.32 mask pixels for each of the target, and is then 16 in the
  // mask. Radius 0 gives infinity, which sets no limit.
  const double resolution = std::min(
      {double(finest), largest / radius, std::sqrt(kMostShadowPixels / ((right - left) * (bottom - top)))});
  const CairoSurface mask(cairo_image_surface_create(CAIRO_FORMAT_A8,
                                                     int(std::ceil((right - left) * resolution)),
                                                     int(std::ceil((bottom - top) * resolution))));
  // A mask in an error state would pass its error on to the target, so the shadow is left out
  // instead.
  if (cairo_surface_status(mask.get()) != CAIRO_STATUS_SUCCESS) return;
  cairo_surface_set_device_scale(mask.get(), resolution, resolution);
  const CairoContext shape(cairo_create(mask.get()));
  cairo_set_source_surface(shape.get(), recording, -left, -top);
  cairo_paint(shape.get());
  if (const int pixels = int(std::lround(radius * resolution))) Blur(mask.get(), pixels);

  // The colour must not be null here.
  const DRColor& color = *shadow.color;
  cairo_set_source_rgba(target, color.red, color.green, color.blue, color.alpha * alpha);
  cairo_mask_surface(target, mask.get(), left + dx, top + dy);
}
