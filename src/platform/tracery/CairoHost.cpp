#include "platform/tracery/CairoHost.h"

#include <tracery/DRCairo.h>

#include <cmath>

#include "platform/tracery/DRPainting.h"

namespace {

DRSize DeviceScaleOf(cairo_t* cairo) {
  DRSize scale;
  cairo_surface_get_device_scale(cairo_get_group_target(cairo), &scale.width, &scale.height);
  return scale;
}

// Recordings count, since they may be replayed at any size.
bool IsVectorSurface(cairo_surface_t* surface) {
  switch (cairo_surface_get_type(surface)) {
    case CAIRO_SURFACE_TYPE_PDF:
    case CAIRO_SURFACE_TYPE_PS:
    case CAIRO_SURFACE_TYPE_SVG:
    case CAIRO_SURFACE_TYPE_SCRIPT:
    case CAIRO_SURFACE_TYPE_RECORDING:
      return true;
    default:
      return false;
  }
}

}  // namespace

DRAffineTransform CairoHost::toPixels() const {
  if (fDepth > 0) return fToPixels;
  cairo_matrix_t m;
  cairo_get_matrix(fCairo, &m);
  const auto [sx, sy] = DeviceScaleOf(fCairo);
  return {m.xx * sx, m.yx * sy, m.xy * sx, m.yy * sy, m.x0 * sx, m.y0 * sy};
}

void CairoHost::borrow(std::span<const Clip> clips) {
  fToPixels = toPixels();
  if (fDepth++ > 0) return;
  const auto [sx, sy] = DeviceScaleOf(fCairo);
  fFromPixels = {1 / sx, 0, 0, 1 / sy, 0, 0};

  cairo_save(fCairo);
  cairo_identity_matrix(fCairo);
  if (cairo_has_current_point(fCairo)) fPath.reset(cairo_copy_path(fCairo));
  cairo_scale(fCairo, fFromPixels.a, fFromPixels.d);
  cairo_set_fill_rule(fCairo, CAIRO_FILL_RULE_WINDING);
  cairo_set_line_cap(fCairo, CAIRO_LINE_CAP_BUTT);
  cairo_set_line_join(fCairo, CAIRO_LINE_JOIN_MITER);
  cairo_set_miter_limit(fCairo, 10);
  cairo_set_antialias(fCairo, CAIRO_ANTIALIAS_DEFAULT);
  for (const Clip& clip : clips) {
    DRPath path;
    path.addRect(clip.rect);
    DRSetCairoPath(fCairo, path, clip.toPixels);
    cairo_clip(fCairo);
  }
  cairo_new_path(fCairo);
}

void CairoHost::giveBack() {
  if (--fDepth > 0) return;
  cairo_new_path(fCairo);
  if (fPath) {
    cairo_identity_matrix(fCairo);
    cairo_append_path(fCairo, fPath.get());
    fPath.reset();
  }
  cairo_restore(fCairo);
}

DRContextRef DRCairoContextCreate(cairo_t* cairo, DRFloat height) {
  if (!cairo || cairo_status(cairo) != CAIRO_STATUS_SUCCESS || !std::isfinite(height)) return nullptr;
  const bool isVector = IsVectorSurface(cairo_get_target(cairo));
  return new DRContext(isVector ? DRContextType::PDF : DRContextType::Bitmap, cairo, height);
}
