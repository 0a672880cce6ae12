// Small images for tests.
#pragma once

#include <algorithm>
#include <vector>

#include "support/Canvas.h"

// The left half in one colour and the right half in another.
inline TPLRef<DRImage> Halves(PLIndex width, PLIndex height, uint32_t left, uint32_t right) {
  Canvas canvas(width, height);
  const DRSize half{double(width / 2), double(height)};
  canvas.fill(left, {{0, 0}, half});
  canvas.fill(right, {{half.width, 0}, half});
  return canvas.context->copyImage();
}

// Red, green, blue and alpha, from the upper left.
inline std::vector<int> PixelOf(const DRImage* image, PLIndex x, PLIndex y) {
  const PLIndex rowBytes = 4 * DRImageGetWidth(image);
  std::vector<uint8_t> pixels(size_t(rowBytes * DRImageGetHeight(image)));
  if (!DRImageGetPixels(image, pixels.data(), rowBytes)) return {};
  const auto pixel = pixels.begin() + y * rowBytes + 4 * x;
  return {pixel, pixel + 4};
}

// For lossy formats.
inline bool IsNear(const std::vector<int>& pixel, const std::vector<int>& expected) {
  return std::ranges::equal(pixel, expected, [](int a, int b) { return std::abs(a - b) <= 4; });
}
