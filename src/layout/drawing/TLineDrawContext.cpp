#include "layout/drawing/TLineDrawContext.h"

#include <cmath>

TLineDrawContext::TLineDrawContext(DRContext* context, Placement placement)
    : context(context), transform(DRContextGetTextMatrix(context)) {
  constexpr double kSmallestScale = 0.001, kPrintedPixels = 20;  // for a point of a document
  if (placement == Placement::ByAdvances) {
    const DRAffineTransform shape = transform;
    const double height = std::hypot(shape.b, shape.d);
    const double up = std::copysign(height > kSmallestScale ? height : 1, shape.d);
    transform = {1, 0, 0, up, shape.tx, shape.ty};
    glyphShape = {shape.a, shape.b / up, shape.c, shape.d / up, 0, 0};
  }
  const DRAffineTransform device =
      DRAffineTransformConcat(transform, DRContextGetUserSpaceToDeviceSpaceTransform(context));
  const double length = std::hypot(device.a, device.b), area = device.a * device.d - device.b * device.c;
  if (!(std::abs(area) > kSmallestScale * length)) return;
  deviceScale = std::abs(area) / length;
  baseline = (device.a * device.ty - device.b * device.tx) / area;
  if (DRContextGetType(context) == DRContextType::PDF) deviceScale *= kPrintedPixels;
}
