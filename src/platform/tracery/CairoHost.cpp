#include "platform/tracery/CairoHost.h"

#include <tracery/DRCairo.h>

#include <cmath>

#include "platform/tracery/DRPainting.h"

namespace {

// Without the whole pixels of the device offset, which change with each cairo_push_group.
DRAffineTransform DeviceTransformOf(cairo_t* cairo) {
  cairo_surface_t* const surface = cairo_get_group_target(cairo);
  double sx, sy, dx, dy;
  cairo_surface_get_device_scale(surface, &sx, &sy);
  cairo_surface_get_device_offset(surface, &dx, &dy);
  return {sx, 0, 0, sy, dx - std::floor(dx), dy - std::floor(dy)};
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
  if (fDepth > 0 || fSessions > 0) return fToPixels;
  cairo_matrix_t m;
  cairo_get_matrix(fCairo, &m);
  return DRAffineTransformConcat({m.xx, m.yx, m.xy, m.yy, m.x0, m.y0}, DeviceTransformOf(fCairo));
}

const PixelCanvas* CairoHost::canvas() {
  if (fDepth > 0) return nullptr;
  if (fSessions == 0) fCanvas = PixelCanvas::Of(fCairo, toPixels());
  return fCanvas ? &*fCanvas : nullptr;
}

void CairoHost::beginSession() {
  if (fSessions == 0) {
    fToPixels = toPixels();
    canvas();
  }
  ++fSessions;
}

void CairoHost::borrow(std::span<const Clip> clips) {
  fToPixels = toPixels();
  if (fDepth++ > 0) return;
  fFromPixels = DRAffineTransformInvert(DeviceTransformOf(fCairo));

  cairo_save(fCairo);
  cairo_identity_matrix(fCairo);
  fPath.reset(cairo_copy_path(fCairo));
  fHasCurrentPoint = cairo_has_current_point(fCairo);
  const cairo_matrix_t fromPixels = DRCairoMatrix(fFromPixels);
  cairo_set_matrix(fCairo, &fromPixels);
  cairo_set_tolerance(fCairo, 0.1);
  cairo_set_fill_rule(fCairo, CAIRO_FILL_RULE_WINDING);
  cairo_set_line_cap(fCairo, CAIRO_LINE_CAP_BUTT);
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
  cairo_identity_matrix(fCairo);
  cairo_append_path(fCairo, fPath.get());
  if (!fHasCurrentPoint) cairo_new_sub_path(fCairo);
  fPath.reset();
  cairo_restore(fCairo);
}

DRContextRef DRCairoContextCreate(cairo_t* cairo, DRFloat height) {
  if (!cairo || cairo_status(cairo) != CAIRO_STATUS_SUCCESS || !std::isfinite(height)) return nullptr;
  const bool isVector = IsVectorSurface(cairo_get_target(cairo));
  return new DRContext(isVector ? DRContextType::PDF : DRContextType::Bitmap, cairo, height);
}
