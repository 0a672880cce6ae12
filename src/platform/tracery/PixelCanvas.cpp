#include "platform/tracery/PixelCanvas.h"

#include <cmath>

namespace {

PixmanImage ImageOf(cairo_surface_t* surface) {
  if (cairo_surface_get_type(surface) != CAIRO_SURFACE_TYPE_IMAGE) return nullptr;
  const cairo_format_t format = cairo_image_surface_get_format(surface);
  unsigned char* const pixels = cairo_image_surface_get_data(surface);
  if (!pixels || (format != CAIRO_FORMAT_ARGB32 && format != CAIRO_FORMAT_RGB24)) return nullptr;
  return PixmanImage(pixman_image_create_bits(
      format == CAIRO_FORMAT_ARGB32 ? PIXMAN_a8r8g8b8 : PIXMAN_x8r8g8b8,
      cairo_image_surface_get_width(surface), cairo_image_surface_get_height(surface),
      reinterpret_cast<uint32_t*>(pixels), cairo_image_surface_get_stride(surface)));
}

std::optional<PixelBox> ClipOf(cairo_t* cairo, const DRAffineTransform& toPixels) {
  const std::unique_ptr<cairo_rectangle_list_t, CairoDestroy<cairo_rectangle_list_destroy>> clip(
      cairo_copy_clip_rectangle_list(cairo));
  if (clip->status != CAIRO_STATUS_SUCCESS || clip->num_rectangles != 1) return std::nullopt;
  const auto& [x, y, width, height] = clip->rectangles[0];
  return WholePixels({{x, y}, {width, height}}, toPixels);
}

// As cairo rounds it.
pixman_color_t Premultiplied(const DRColor& color, DRFloat alpha) {
  const DRFloat opacity = color.alpha * alpha;
  const auto component = [&](DRFloat value) { return uint16_t(value * opacity * 0xFFFF + 0.5); };
  return {component(color.red), component(color.green), component(color.blue), component(1)};
}

}  // namespace

std::optional<PixelBox> WholePixels(DRRect rect, const DRAffineTransform& toPixels) {
  const bool isUpright = (toPixels.b == 0 && toPixels.c == 0) || (toPixels.a == 0 && toPixels.d == 0);
  if (!isUpright) return std::nullopt;
  const auto [origin, size] = DRRectApplyAffineTransform(rect, toPixels);
  bool isWhole = true;
  const auto edge = [&](DRFloat position) {
    constexpr DRFloat kTolerance = 1.0 / 1024, kFarthest = 1 << 22;
    const DRFloat nearest = std::round(position);
    isWhole &= std::abs(position - nearest) < kTolerance && std::abs(nearest) < kFarthest;
    return isWhole ? int(nearest) : 0;
  };
  const PixelBox box{edge(origin.x), edge(origin.y), edge(origin.x + size.width),
                     edge(origin.y + size.height)};
  return isWhole ? std::optional(box) : std::nullopt;
}

PixelCanvas::PixelCanvas(cairo_surface_t* surface, PixmanImage image, const PixelBox& clip)
    : fSurface(surface), fImage(std::move(image)), fClip(clip) {
  double x, y;
  cairo_surface_get_device_offset(surface, &x, &y);
  fX = int(std::floor(x));
  fY = int(std::floor(y));
}

std::optional<PixelCanvas> PixelCanvas::Of(cairo_t* cairo, const DRAffineTransform& toPixels) {
  cairo_surface_t* const surface = cairo_get_group_target(cairo);
  PixmanImage image = ImageOf(surface);
  const auto clip = image ? ClipOf(cairo, toPixels) : std::nullopt;
  if (!clip) return std::nullopt;
  return PixelCanvas(surface, std::move(image), *clip);
}

void PixelCanvas::fill(const PixelBox& box, const DRColor& color, DRFloat alpha) const {
  const PixelBox seen = box & fClip;
  if (seen.isEmpty()) return;
  const pixman_color_t pixel = Premultiplied(color, alpha);
  const pixman_box32_t inImage{seen.left + fX, seen.top + fY, seen.right + fX, seen.bottom + fY};
  cairo_surface_flush(fSurface);
  pixman_image_fill_boxes(PIXMAN_OP_OVER, fImage.get(), &pixel, 1, &inImage);
  cairo_surface_mark_dirty(fSurface);
}

void PixelCanvas::fill(const CoverageBuffer& coverage, const DRColor& color, DRFloat alpha) const {
  const PixelBox &box = coverage.box, seen = box & fClip;
  if (seen.isEmpty()) return;
  const pixman_color_t pixel = Premultiplied(color, alpha);
  const PixmanImage source(pixman_image_create_solid_fill(&pixel));
  const PixmanImage mask(pixman_image_create_bits(
      PIXMAN_a8, box.width(), box.height(), reinterpret_cast<uint32_t*>(coverage.pixels), coverage.rowBytes));
  if (!source || !mask) return;
  cairo_surface_flush(fSurface);
  pixman_image_composite32(PIXMAN_OP_OVER, source.get(), mask.get(), fImage.get(), 0, 0, seen.left - box.left,
                           seen.top - box.top, seen.left + fX, seen.top + fY, seen.width(), seen.height());
  cairo_surface_mark_dirty(fSurface);
}

void PixelCanvas::draw(const DRImage& image, const PixelBox& box, DRFloat alpha) const {
  const PixelBox seen = box & fClip;
  if (seen.isEmpty()) return;
  const PixmanImage source = image.pixman();
  const pixman_color_t opacity{0, 0, 0, uint16_t(alpha * 0xFFFF + 0.5)};
  const PixmanImage mask(alpha < 1 ? pixman_image_create_solid_fill(&opacity) : nullptr);
  if (!source || (alpha < 1 && !mask)) return;
  cairo_surface_flush(fSurface);
  pixman_image_composite32(PIXMAN_OP_OVER, source.get(), mask.get(), fImage.get(), seen.left - box.left,
                           seen.top - box.top, 0, 0, seen.left + fX, seen.top + fY, seen.width(),
                           seen.height());
  cairo_surface_mark_dirty(fSurface);
}
