#include "platform/tracery/GlyphMask.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/facereader/GlyphOutline.h"
#include "platform/plinth/PLPerThread.h"
#include "platform/tracery/DRPath.h"

namespace {

constexpr int kUnits = 64;  // of a pixel
// Beyond this many pixels FreeType refuses.
constexpr double kFarthestPoint = 1 << 14;

constexpr int kLargestMaskSide = 32767;  // of an image, for cairo and pixman

// FreeType lets each library be used by one thread only.
struct Rasterizer {
  Rasterizer() {
    if (FT_Init_FreeType(&library)) library = nullptr;
  }
  ~Rasterizer() { FT_Done_FreeType(library); }

  FT_Library library = nullptr;
};

// Rounded, by cutting the fraction off a number that is always positive.
FT_Pos InUnits(double pixels) {
  constexpr int kShift = int(kFarthestPoint) * kUnits;
  return FT_Pos(pixels * kUnits + (kShift + 0.5)) - kShift;
}

int FloorOfPixel(FT_Pos position) { return int(position >> 6); }
int CeilingOfPixel(FT_Pos position) { return int((position + kUnits - 1) >> 6); }

uint8_t AddedCoverage(uint8_t a, uint8_t b) { return uint8_t(std::min(a + b, 0xFF)); }

}  // namespace

void GlyphOutlines::clear() {
  fSizes.clear();
  fPoints.clear();
  fTags.clear();
  fContourEnds.clear();
  fBounds = {};
  fIsTooLarge = false;
}

void GlyphOutlines::add(const FRFont& font, uint16_t glyph, const DRAffineTransform& toPixels) {
  UseGlyphOutline(font, glyph, [&](const FT_Outline& outline) { addOutline(outline, toPixels); });
}

void GlyphOutlines::addOutline(const FT_Outline& outline, const DRAffineTransform& toPixels) {
  for (int i = 0; i < outline.n_points; ++i) {
    const DRPoint point = DRTransformed({double(outline.points[i].x), double(outline.points[i].y)}, toPixels);
    if (!(std::abs(point.x) < kFarthestPoint && std::abs(point.y) < kFarthestPoint)) {
      fIsTooLarge = true;
      return;
    }
    const int x = int(InUnits(point.x)), y = int(InUnits(point.y));
    fPoints.push_back({x, y});
    fBounds = fBounds | PixelBox{x, y, x, y};
  }
  fTags.insert(fTags.end(), outline.tags, outline.tags + outline.n_points);
  fContourEnds.insert(fContourEnds.end(), outline.contours, outline.contours + outline.n_contours);
  fSizes.push_back({outline.n_points, outline.n_contours});
}

PixelBox GlyphOutlines::bounds() const {
  if (fPoints.empty()) return {};
  return {FloorOfPixel(fBounds.left), FloorOfPixel(fBounds.top), CeilingOfPixel(fBounds.right),
          CeilingOfPixel(fBounds.bottom)};
}

void GlyphOutlines::addCoverage(const CoverageBuffer& buffer) {
  const PixelBox clip = buffer.box & bounds();
  const FT_Library library = clip.isEmpty() ? nullptr : PLPerThread<Rasterizer>().library;
  if (!library) return;
  FT_Raster_Params parameters{};
  parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
  parameters.gray_spans = [](int y, int count, const FT_Span* spans, void* target) {
    for (const FT_Span& span : std::span(spans, size_t(count))) {
      for (uint8_t& pixel : std::span(static_cast<const CoverageBuffer*>(target)->at(span.x, y), span.len))
        pixel = AddedCoverage(pixel, span.coverage);
    }
  };
  parameters.user = const_cast<CoverageBuffer*>(&buffer);
  parameters.clip_box = {clip.left, clip.top, clip.right, clip.bottom};
  FT_Outline outline{};
  outline.points = fPoints.data();
  outline.tags = fTags.data();
  outline.contours = fContourEnds.data();
  for (const Size& size : fSizes) {
    outline.n_points = size.points;
    outline.n_contours = size.contours;
    FT_Outline_Render(library, &outline, &parameters);
    outline.points += size.points;
    outline.tags += size.points;
    outline.contours += size.contours;
  }
}

// --- The mask of a run

void GlyphMask::begin(const DRFont& font, const DRAffineTransform& shape, double pen, bool quantizes,
                      const PixelBox& clip) {
  fFont = &font;
  fShape = shape;
  fShape.tx = fShape.ty = 0;
  fPen = pen;
  fClip = clip;
  fPlaced.clear();
  fPlacedBounds = {};
  fOutlines.clear();
  fCache = quantizes && GlyphCache::Takes(font, shape, pen) ? &GlyphCache::OfThread() : nullptr;
  if (fCache) fCache->select(font, shape, pen);
  fLacksCached = false;
  fLacksStrokes = pen > 0 && !fCache;

  if (fToken != font.token) {
    // The font's box may be too small: variable fonts have that of their default instance.
    const double slack = 2.0 * DRFontGetUnitsPerEm(&font);
    fFontBox = DRRectInset(DRFontGetFontBBox(&font), -slack, -slack);
    fToken = font.token;
  }
  const DRRect ink = DRRectInset(DRRectApplyAffineTransform(fFontBox, fShape), -pen / 2, -pen / 2);
  fOrigins = {{clip.left - ink.origin.x - ink.size.width, clip.top - ink.origin.y - ink.size.height},
              {clip.width() + ink.size.width, clip.height() + ink.size.height}};
}

void GlyphMask::add(uint16_t glyph, DRPoint origin) {
  const double x = origin.x - fOrigins.origin.x, y = origin.y - fOrigins.origin.y;
  if (!(x >= 0 && x <= fOrigins.size.width && y >= 0 && y <= fOrigins.size.height)) return;
  if (fCache && addCached(glyph, origin)) return;
  fLacksCached = fCache != nullptr;
  if (fPen > 0) {
    fLacksStrokes = true;
    return;
  }
  DRAffineTransform matrix = fShape;
  matrix.tx = origin.x;
  matrix.ty = origin.y;
  fOutlines.add(*fFont->parserFont, glyph, matrix);
}

bool GlyphMask::addCached(uint16_t glyph, DRPoint origin) {
  static_assert(GlyphCache::kSubpixels == 4);
  constexpr int kShift = 1 << 26;  // keeps the numbers positive, so that cutting off rounds
  const int x = int(origin.x * 4 + (kShift + 0.5)) - kShift, y = int(origin.y * 4 + (kShift + 0.5)) - kShift;
  const GlyphCache::Mask* const mask = fCache->find(glyph, x & 3, y & 3);
  if (!mask) return false;
  const int left = (x >> 2) + mask->left, top = (y >> 2) + mask->top;
  const PixelBox box{left, top, left + mask->width, top + mask->height};
  if ((box & fClip).isEmpty()) return true;
  fPlaced.push_back({box, mask->offset, mask->rowBytes()});
  fPlacedBounds = fPlacedBounds | box;
  return true;
}

// Whole blocks: the zeros at the end of a row may reach into the next row of the buffer, or behind the last.
void GlyphMask::addCoverage(const Placed& glyph, const CoverageBuffer& buffer) const {
  using Block = uint8_t __attribute__((vector_size(GlyphCache::kBlock)));
  const auto combine = [&](auto sum) {
    const uint8_t* const pixels = fCache->pixels() + glyph.offset;
    const ptrdiff_t fromStep = glyph.rowBytes, toStep = buffer.rowBytes;
    for (int x = 0; x < glyph.rowBytes; x += GlyphCache::kBlock) {
      const uint8_t* from = pixels + x;
      uint8_t* to = buffer.at(glyph.box.left + x, glyph.box.top);
      for (int rows = glyph.box.height(); rows > 0; --rows, from += fromStep, to += toStep) {
        Block present, added;
        std::memcpy(&present, to, sizeof present);
        std::memcpy(&added, from, sizeof added);
        present = sum(present, added);
        std::memcpy(to, &present, sizeof present);
      }
    }
  };
  if (fPen > 0) {  // strokes of joined letters overlap
    combine([](Block a, Block b) { return a > b ? a : b; });
  } else {
    combine([](Block a, Block b) {
      const Block room = ~a;
      return a + (b < room ? b : room);
    });
  }
}

std::optional<CoverageBuffer> GlyphMask::finish() {
  if (fOutlines.isTooLarge() || fLacksStrokes) return {};
  const PixelBox outlines = fOutlines.bounds() & fClip;
  const PixelBox box = outlines.isEmpty() ? fPlacedBounds : fPlacedBounds | outlines;
  if (box.isEmpty()) return CoverageBuffer{};
  if (std::max(box.width(), box.height()) > kLargestMaskSide) return {};
  const int rowBytes = (box.width() + 3) & ~3;
  fPixels.assign(size_t(rowBytes) * size_t(box.height()) + GlyphCache::kBlock, 0);
  const CoverageBuffer buffer{fPixels.data(), rowBytes, box};
  for (const Placed& glyph : fPlaced) addCoverage(glyph, buffer);
  fOutlines.addCoverage(buffer);
  return buffer;
}
