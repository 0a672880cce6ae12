#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "platform/tracery/DRPainting.h"
#include "platform/tracery/DocumentResources.h"

namespace {
constexpr DRFloat kWidestPen = 1 << 16;  // pixels

DRPath PathOf(DRRect rect) {
  DRPath path;
  path.addRect(rect);
  return path;
}
}  // namespace

bool DRIsUsable(const DRAffineTransform& m) {
  return std::isnormal(m.a * m.d - m.b * m.c) && std::isfinite(m.tx) && std::isfinite(m.ty);
}

DRPainting::DRPainting(DRContext& context) : fContext(context) {
  const DRContext::State& state = context.state;
  // A document still holds the text that is not seen.
  const bool unseen = state.alpha == 0 && context.type == DRContextType::Bitmap;
  if (unseen || !DRIsUsable(context.toPixels())) return;
  fLayered = state.shadow.color && state.alpha > 0 && !state.clears;
  if (fLayered) context.beginLayer();
  cairo_t* const cr = fAccess.emplace(context);
  cairo_set_operator(cr, state.clears ? CAIRO_OPERATOR_CLEAR : CAIRO_OPERATOR_OVER);
  cairo_set_antialias(cr, state.antialias ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
}

DRPainting::~DRPainting() {
  fAccess.reset();
  if (fLayered) fContext.endLayer();
}

void DRPainting::setColor(const DRColor& color) const {
  cairo_set_source_rgba(*fAccess, color.red, color.green, color.blue, color.alpha * fContext.state.alpha);
}

void DRPainting::mask(const CoverageBuffer& coverage, const DRColor& color) const {
  const PixelBox& box = coverage.box;
  const CairoSurface mask(cairo_image_surface_create_for_data(coverage.pixels, CAIRO_FORMAT_A8, box.width(),
                                                              box.height(), coverage.rowBytes));
  setColor(color);
  cairo_mask_surface(*fAccess, mask.get(), box.left, box.top);
}

void DRSetCairoPath(cairo_t* cr, const DRPath& path, const DRAffineTransform& matrix) {
  bool valid = true;
  const auto pixels = [&](DRPoint point) {
    const auto [x, y] = DRTransformed(point, matrix);
    valid &= !std::isnan(x) && !std::isnan(y);
    return DRPoint{std::clamp(x, -kFarthestPixel, kFarthestPixel),
                   std::clamp(y, -kFarthestPixel, kFarthestPixel)};
  };
  DRPoint current;
  cairo_new_path(cr);
  for (const auto& [kind, points] : path.elements()) {
    switch (kind) {
      case DRPathElementKind::Move:
        current = pixels(points[0]);
        cairo_move_to(cr, current.x, current.y);
        break;
      case DRPathElementKind::Line:
        current = pixels(points[0]);
        cairo_line_to(cr, current.x, current.y);
        break;
      case DRPathElementKind::Quad: {
        const DRPoint control = pixels(points[0]), end = pixels(points[1]);
        cairo_curve_to(cr, (current.x + 2 * control.x) / 3, (current.y + 2 * control.y) / 3,
                       (end.x + 2 * control.x) / 3, (end.y + 2 * control.y) / 3, end.x, end.y);
        current = end;
        break;
      }
      case DRPathElementKind::Cubic: {
        const DRPoint control1 = pixels(points[0]), control2 = pixels(points[1]);
        current = pixels(points[2]);
        cairo_curve_to(cr, control1.x, control1.y, control2.x, control2.y, current.x, current.y);
        break;
      }
      case DRPathElementKind::Close:
        cairo_close_path(cr);
        break;
    }
  }
  if (!valid) cairo_new_path(cr);
}

void DRContext::clip(DRRect rect) {
  state.isClipped = true;
  if (activeHost()) return state.hostClips.push_back({rect, toPixels()});
  const Access cr(*this);
  DRSetCairoPath(cr, PathOf(rect), toPixels());
  cairo_clip(cr);
}

void DRContext::fill(const DRPath& path) {
  DRPainting cr(*this);
  if (!cr) return;
  cr.setColor(*state.fill);
  DRSetCairoPath(cr, path, toPixels());
  cairo_fill(cr);
}

void DRContext::fill(DRRect rect) {
  const auto box = WholePixels(rect, toPixels());
  const PixelCanvas* const pixels = box ? canvas() : nullptr;
  pixels ? pixels->fill(*box, *state.fill, state.alpha) : fill(PathOf(rect));
}

void DRContext::stroke(const DRPath& path, bool isText) {
  DRPainting cr(*this);
  if (!cr) return;
  cr.setColor(*state.stroke);
  DRSetCairoPath(cr, path, toPixels());
  // Cairo's pen is a polygon as fine as the tolerance, which a wide one does not need.
  const DRFloat scale = DRScaleOf(toPixels()), width = std::min(state.lineWidth, kWidestPen / scale);
  cairo_save(cr);
  cairo_set_tolerance(cr, std::max(cairo_get_tolerance(cr), width * scale / 200));
  cr->setMatrix(toPixels());
  cairo_set_line_width(cr, width);
  // Mitres would stick out of letters with sharp corners, such as M. They are cairo's default: a caller's
  // choice stands.
  if (isText && cairo_get_line_join(cr) == CAIRO_LINE_JOIN_MITER)
    cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
  cairo_set_dash(cr, state.dashes.data(), int(state.dashes.size()), state.dashPhase);
  cairo_stroke(cr);
  cairo_restore(cr);
}

// The copy of an image that has about one pixel for each of the bitmap, when that is less than the image has.
// The matrix maps the unit square to the image's place. Where the copy fits the pixel grid but for a shift,
// the matrix is moved onto the grid: filtering a second time would only blur it.
static TPLRef<DRImage> ReducedForPixels(const DRImage& image, DRAffineTransform& place) {
  const DRFloat width = std::max(std::round(std::hypot(place.a, place.b)), 1.0);
  const DRFloat height = std::max(std::round(std::hypot(place.c, place.d)), 1.0);
  const DRFloat ownWidth = DRFloat(image.width()), ownHeight = DRFloat(image.height());
  if (width >= ownWidth && height >= ownHeight) return nullptr;
  const DRAffineTransform onGrid{std::round(place.a), std::round(place.b),  std::round(place.c),
                                 std::round(place.d), std::round(place.tx), std::round(place.ty)};
  const DRFloat distortion = std::abs(place.a - onGrid.a) + std::abs(place.b - onGrid.b) +
                             std::abs(place.c - onGrid.c) + std::abs(place.d - onGrid.d);
  if (distortion < 1e-6 && DRIsUsable(onGrid)) place = onGrid;
  return image.reduced(PLIndex(std::min(width, ownWidth)), PLIndex(std::min(height, ownHeight)));
}

void DRContext::draw(const DRImage& original, DRRect rect) {
  DRAffineTransform place = DRAffineTransformConcat(
      {rect.size.width, 0, 0, -rect.size.height, rect.origin.x, rect.origin.y + rect.size.height},
      toPixels());
  // Cairo's coordinates wrap around farther out, and it fails for good on an image that lands in sight so.
  if (!DRIsUsable(place) || std::max(std::abs(place.tx), std::abs(place.ty)) > kFarthestPixel) return;
  const auto reduced = type == DRContextType::Bitmap ? ReducedForPixels(original, place) : nullptr;
  const DRImage& image = reduced ? *reduced : original;
  const DRFloat width = DRFloat(image.width()), height = DRFloat(image.height());
  const DRAffineTransform pixels{place.a / width,  place.b / width, place.c / height,
                                 place.d / height, place.tx,        place.ty};
  if (!DRIsUsable(pixels)) return;
  const bool isOwnSize = pixels.a == 1 && pixels.b == 0 && pixels.c == 0 && pixels.d == 1;
  if (const auto box = isOwnSize ? WholePixels({{0, 0}, {width, height}}, pixels) : std::nullopt) {
    if (const PixelCanvas* const target = canvas()) return target->draw(image, *box, state.alpha);
  }
  DRPainting cr(*this);
  if (!cr) return;
  cairo_save(cr);
  cr->setMatrix(pixels);
  // Or enlarged edges fade out. Within a turned clip cairo composites row by row, so others do without:
  // also reduced copies, which may be up to half a pixel too small.
  const bool isTurned = pixels.a != 0 && pixels.b != 0;
  const bool hasSharpEdges = type != DRContextType::Bitmap || !isTurned || DRScaleOf(pixels) > 1.5;
  if (hasSharpEdges) {
    cairo_rectangle(cr, 0, 0, width, height);
    cairo_clip(cr);
  }
  if (type == DRContextType::Bitmap) {
    cairo_set_source_surface(cr, image.surface().get(), 0, 0);
    if (hasSharpEdges) cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_PAD);
  } else {
    cairo_set_source_surface(cr, resources().surfaceOf(image), 0, 0);
  }
  cairo_paint_with_alpha(cr, state.alpha);
  cairo_restore(cr);
}

TPLRef<DRImage> DRContext::copyImage() const {
  if (type != DRContextType::Bitmap || !fSurface) return nullptr;
  cairo_surface_t* surface = fSurface.get();
  cairo_surface_flush(surface);
  const PLIndex height = cairo_image_surface_get_height(surface),
                rowBytes = cairo_image_surface_get_stride(surface);
  auto pixels = std::make_unique_for_overwrite<uint8_t[]>(size_t(height * rowBytes));
  std::memcpy(pixels.get(), cairo_image_surface_get_data(surface), size_t(height * rowBytes));
  return DRImage::Make(cairo_image_surface_get_width(surface), height, rowBytes, std::move(pixels));
}

void DRContextFillPath(DRContextRef context, DRPathRef path) {
  if (context && path) context->fill(*path);
}

void DRContextFillRect(DRContextRef context, DRRect rect) {
  if (context) context->fill(rect);
}

void DRContextStrokePath(DRContextRef context, DRPathRef path) {
  if (context && path) context->stroke(*path);
}

void DRContextStrokeLine(DRContextRef context, DRPoint from, DRPoint to) {
  if (!context) return;
  DRPath line;
  line.move(from);
  line.line(to);
  context->stroke(line);
}

void DRContextClearRect(DRContextRef context, DRRect rect) {
  if (!context) return;
  context->state.clears = true;
  context->fill(PathOf(rect));
  context->state.clears = false;
}

void DRContextClipToRect(DRContextRef context, DRRect rect) {
  if (context) context->clip(rect);
}

void DRContextDrawImage(DRContextRef context, DRRect rect, DRImageRef image) {
  if (context && image) context->draw(*image, rect);
}

DRImageRef DRBitmapContextCreateImage(DRContextRef context) {
  return context ? context->copyImage().detach() : nullptr;
}
