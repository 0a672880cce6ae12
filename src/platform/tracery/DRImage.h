// A picture that does not change.
#pragma once

#include <tracery/DRContext.h>

#include <memory>

#include "platform/plinth/PLObject.h"
#include "platform/tracery/Cairo.h"

struct DRImage final : PLTyped<DRImage> {
  static constexpr PLType kType{"DRImage"};

  // Rows from the top; blue, green, red and alpha bytes, the colours multiplied by alpha.
  // Null when the sizes do not fit together.
  static TPLRef<DRImage> Make(PLIndex width, PLIndex height, PLIndex rowBytes,
                              std::unique_ptr<uint8_t[]> pixels);

  PLIndex width() const { return fWidth; }
  PLIndex height() const { return fHeight; }

  // Threads share images but not surfaces: each drawing makes its own, over the same pixels. It keeps
  // the image.
  CairoSurface surface() const;

 private:
  DRImage(PLIndex width, PLIndex height, PLIndex rowBytes, std::unique_ptr<uint8_t[]> pixels)
      : fWidth(width), fHeight(height), fRowBytes(rowBytes), fPixels(std::move(pixels)) {}

  PLIndex fWidth, fHeight, fRowBytes;
  std::unique_ptr<uint8_t[]> fPixels;
};
