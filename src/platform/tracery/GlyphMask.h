// Rasterizes glyphs into coverage masks. It takes a fraction of the time that cairo needs to fill their
// outlines.
#pragma once

#include <ft2build.h>
#include FT_OUTLINE_H

#include <algorithm>
#include <climits>
#include <optional>
#include <vector>

#include "platform/tracery/GlyphCache.h"

struct PixelBox {
  int left = INT_MAX, top = INT_MAX, right = INT_MIN, bottom = INT_MIN;

  bool isEmpty() const { return right <= left || bottom <= top; }
  int width() const { return right - left; }
  int height() const { return bottom - top; }
  PixelBox operator|(const PixelBox& b) const {
    return {std::min(left, b.left), std::min(top, b.top), std::max(right, b.right),
            std::max(bottom, b.bottom)};
  }
  PixelBox operator&(const PixelBox& b) const {
    return {std::max(left, b.left), std::max(top, b.top), std::min(right, b.right),
            std::min(bottom, b.bottom)};
  }
};

// A byte for each pixel of a box. Where two glyphs touch within a pixel each covers a part of its own, so
// coverage adds up.
struct CoverageBuffer {
  uint8_t* pixels;
  int rowBytes;
  PixelBox box;

  uint8_t* at(int x, int y) const { return pixels + ptrdiff_t(y - box.top) * rowBytes + (x - box.left); }
};

// Outlines at their exact positions, for FreeType's rasterizer.
class GlyphOutlines {
 public:
  void clear();
  void add(const FRFont& font, uint16_t glyph, const DRAffineTransform& toPixels);

  bool isTooLarge() const { return fIsTooLarge; }
  PixelBox bounds() const;
  void addCoverage(const CoverageBuffer& buffer);

 private:
  using Tag = std::remove_pointer_t<decltype(FT_Outline::tags)>;
  using ContourEnd = std::remove_pointer_t<decltype(FT_Outline::contours)>;
  struct Size {
    decltype(FT_Outline::n_points) points;
    decltype(FT_Outline::n_contours) contours;
  };

  void addOutline(const FT_Outline& outline, const DRAffineTransform& toPixels);

  // The outlines of all glyphs, one after another, in 64ths of a pixel. Vectors are kept for their storage.
  std::vector<Size> fSizes;
  std::vector<FT_Vector> fPoints;
  std::vector<Tag> fTags;
  std::vector<ContourEnd> fContourEnds;
  PixelBox fBounds;
  bool fIsTooLarge = false;
};

// The glyphs of one call as one shape.
class GlyphMask {
 public:
  // The matrix leads from font units to pixels; its translation does not count. Quantized glyphs stand at the
  // nearest quarter of a pixel, where they are small. The pen is as in the cache.
  void begin(const DRFont& font, const DRAffineTransform& shape, double pen, bool quantizes,
             const PixelBox& clip);
  void add(uint16_t glyph, DRPoint origin);
  // The cache was full before all glyphs were in it. The others would not look as they do at other times.
  bool mustBeginAgain() const { return fLacksCached && fCache->makesRoomNextTime(); }
  // Until the next call. None when the glyphs are too large, or are to be stroked and not in the cache.
  std::optional<CoverageBuffer> finish();

 private:
  struct Placed {
    PixelBox box;
    uint32_t offset;
    int rowBytes;
  };

  bool addCached(uint16_t glyph, DRPoint origin);
  void addCoverage(const Placed& glyph, const CoverageBuffer& buffer) const;

  const DRFont* fFont = nullptr;
  std::optional<uint64_t> fToken;  // of the font whose box is known
  DRRect fFontBox;
  DRAffineTransform fShape;
  double fPen = 0;
  bool fLacksCached = false;
  bool fLacksStrokes = false;
  PixelBox fClip;
  DRRect fOrigins;  // of glyphs that may reach into the clip
  GlyphCache* fCache = nullptr;
  std::vector<Placed> fPlaced;
  PixelBox fPlacedBounds;
  GlyphOutlines fOutlines;
  std::vector<uint8_t> fPixels;
};
