// A small picture for tests that look at what was drawn.
#pragma once

#include <string>
#include <vector>

#include "platform/tracery/DRContext.h"

inline constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kNothing = 0;

struct Canvas {
  explicit Canvas(PLIndex width, PLIndex height) : context(PLAdopt(DRBitmapContextCreate(width, height))) {}

  void color(uint32_t argb) {
    const auto component = [&](int shift) { return (argb >> shift & 0xFF) / 255.0; };
    const auto color = PLAdopt(DRColorCreateSRGB(component(16), component(8), component(0), component(24)));
    DRContextSetFillColor(context, color);
    DRContextSetStrokeColor(context, color);
  }
  void fill(uint32_t argb, DRRect rect) {
    color(argb);
    DRContextFillRect(context, rect);
  }
  // Pixels from the lower left, colours multiplied by alpha.
  uint32_t operator()(int x, int y) const {
    const auto image = context->copyImage();
    const auto surface = image->surface();
    const uint8_t* row = cairo_image_surface_get_data(surface.get()) +
                         (image->height() - 1 - y) * cairo_image_surface_get_stride(surface.get());
    return reinterpret_cast<const uint32_t*>(row)[x];
  }
  // '#' where a row is opaque, '.' where it is empty and '+' between.
  std::string row(int y) const {
    std::string text;
    for (int x = 0; x < DRImageGetWidth(context->copyImage()); ++x) {
      const uint32_t alpha = (*this)(x, y) >> 24;
      text += alpha == 0xFF ? '#' : alpha ? '+' : '.';
    }
    return text;
  }

  TPLRef<DRContext> context;
};

inline std::vector<uint8_t> AlphaOf(const Canvas& canvas) {
  const auto image = canvas.context->copyImage();
  const auto surface = image->surface();
  std::vector<uint8_t> alpha;
  for (int y = 0; y < image->height(); ++y) {
    const uint8_t* const row =
        cairo_image_surface_get_data(surface.get()) + y * cairo_image_surface_get_stride(surface.get());
    for (int x = 0; x < image->width(); ++x) alpha.push_back(row[4 * x + 3]);
  }
  return alpha;
}
