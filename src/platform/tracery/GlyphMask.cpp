#include "platform/tracery/GlyphMask.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/facereader/GlyphOutline.h"
#include "platform/plinth/PLPerThread.h"
#include "platform/tracery/DRPath.h"

namespace {

constexpr int kUnits = 64;  // of a pixel
// Beyond this many pixels FreeType refuses.
constexpr double kFarthestPoint = 1 << 14;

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

}  // namespace

void GlyphMask::clear() {
  fSizes.clear();
  fPoints.clear();
  fTags.clear();
  fContourEnds.clear();
  constexpr FT_Pos kFar = std::numeric_limits<FT_Pos>::max();
  fBounds = {kFar, kFar, -kFar, -kFar};
  fIsTooLarge = false;
}

void GlyphMask::add(const FRFont& font, uint16_t glyph, const DRAffineTransform& toPixels) {
  UseGlyphOutline(font, glyph, [&](const FT_Outline& outline) { addOutline(outline, toPixels); });
}

void GlyphMask::addOutline(const FT_Outline& outline, const DRAffineTransform& toPixels) {
  for (int i = 0; i < outline.n_points; ++i) {
    const DRPoint point = DRTransformed({double(outline.points[i].x), double(outline.points[i].y)}, toPixels);
    if (!(std::abs(point.x) < kFarthestPoint && std::abs(point.y) < kFarthestPoint)) {
      fIsTooLarge = true;
      return;
    }
    const FT_Vector place{InUnits(point.x), InUnits(point.y)};
    fPoints.push_back(place);
    fBounds = {std::min(fBounds.xMin, place.x), std::min(fBounds.yMin, place.y),
               std::max(fBounds.xMax, place.x), std::max(fBounds.yMax, place.y)};
  }
  fTags.insert(fTags.end(), outline.tags, outline.tags + outline.n_points);
  fContourEnds.insert(fContourEnds.end(), outline.contours, outline.contours + outline.n_contours);
  fSizes.push_back({outline.n_points, outline.n_contours});
}

// Where two glyphs touch within a pixel, each covers a part of its own.
void GlyphMask::addSpans(int y, int count, const FT_Span* spans) {
  uint8_t* const row = fPixels.data() + ptrdiff_t(y - fTop) * fRowBytes - fLeft;
  for (const FT_Span* span = spans; span < spans + count; ++span) {
    for (int x = span->x; x < span->x + span->len; ++x)
      row[x] = uint8_t(std::min(row[x] + span->coverage, 0xFF));
  }
}

bool GlyphMask::paint(cairo_t* cr) {
  const FT_Library library = PLPerThread<Rasterizer>().library;
  if (fIsTooLarge || !library) return false;
  if (fSizes.empty()) return true;

  double clipLeft, clipTop, clipRight, clipBottom;
  cairo_clip_extents(cr, &clipLeft, &clipTop, &clipRight, &clipBottom);
  const auto inside = [](double edge) { return int(std::clamp(edge, -kFarthestPoint, kFarthestPoint)); };
  fLeft = std::max(FloorOfPixel(fBounds.xMin), inside(std::floor(clipLeft)));
  fTop = std::max(FloorOfPixel(fBounds.yMin), inside(std::floor(clipTop)));
  const int right = std::min(CeilingOfPixel(fBounds.xMax), inside(std::ceil(clipRight)));
  const int bottom = std::min(CeilingOfPixel(fBounds.yMax), inside(std::ceil(clipBottom)));
  if (right <= fLeft || bottom <= fTop) return true;
  fRowBytes = cairo_format_stride_for_width(CAIRO_FORMAT_A8, right - fLeft);
  fPixels.assign(size_t(fRowBytes) * size_t(bottom - fTop), 0);

  FT_Raster_Params parameters{};
  parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
  parameters.gray_spans = [](int y, int count, const FT_Span* spans, void* mask) {
    static_cast<GlyphMask*>(mask)->addSpans(y, count, spans);
  };
  parameters.user = this;
  parameters.clip_box = {fLeft, fTop, right, bottom};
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
  const CairoSurface mask(cairo_image_surface_create_for_data(fPixels.data(), CAIRO_FORMAT_A8, right - fLeft,
                                                              bottom - fTop, fRowBytes));
  cairo_mask_surface(cr, mask.get(), fLeft, fTop);
  return true;
}
