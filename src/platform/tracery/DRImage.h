// An immutable image.
#pragma once

#include <tracery/DRContext.h>

#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "platform/plinth/PLObject.h"
#include "platform/tracery/Cairo.h"

struct DRImage final : PLTyped<DRImage> {
  static constexpr PLType kType{"DRImage"};

  // Rows from the top; blue, green, red and alpha bytes, the colours multiplied by alpha.
  // Null when the sizes do not fit together.
  static TPLRef<DRImage> Make(PLIndex width, PLIndex height, PLIndex rowBytes,
                              std::unique_ptr<uint8_t[]> pixels);
  // All transparent, for its maker to fill before anybody else sees it.
  static TPLRef<DRImage> MakeBlank(PLIndex width, PLIndex height);
  // What an image file may ask for: decoders check its header by this before they allocate anything.
  static bool IsSizeToDecode(int64_t width, int64_t height);

  // Red, green, blue and alpha bytes, as programs and codecs have them.
  enum class Alpha { Straight, Premultiplied, None };  // none: three bytes a pixel
  static TPLRef<DRImage> MakeFromRGBA(PLIndex width, PLIndex height, PLIndex rowBytes, const uint8_t* pixels,
                                      Alpha alpha);
  void getStraightRGBA(uint8_t* pixels, PLIndex rowBytes) const;

  PLIndex width() const { return fWidth; }
  PLIndex height() const { return fHeight; }

  // Threads share images but not surfaces: each drawing makes its own, over the same pixels. It keeps
  // the image.
  CairoSurface surface() const;
  PixmanImage pixman() const;  // the same, but it does not keep the image

  // The image in fewer pixels, each the average of those it covers. The last few sizes are kept.
  TPLRef<DRImage> reduced(PLIndex width, PLIndex height) const;

 private:
  DRImage(PLIndex width, PLIndex height, PLIndex rowBytes, std::unique_ptr<uint8_t[]> pixels)
      : fWidth(width), fHeight(height), fRowBytes(rowBytes), fPixels(std::move(pixels)) {}

  PLIndex fWidth, fHeight, fRowBytes;
  std::unique_ptr<uint8_t[]> fPixels;

  mutable std::mutex fReducedLock;
  mutable std::vector<TPLRef<DRImage>> fReduced;  // the oldest first
};
