// Outlines made of lines and curves.
#pragma once

#include <tracery/DRGeometry.h>

#include <functional>

using DRPathRef = const struct DRPath*;
using DRMutablePathRef = struct DRPath*;

enum class DRPathElementKind : uint8_t { Move, Line, Quad, Cubic, Close };
struct DRPathElement {
  DRPathElementKind kind;
  // A Quad keeps its control point in points[0] and its end in points[1]; a Cubic has controls in
  // points[0] and points[1] and its end in points[2]. Close carries no point, so whoever walks the
  // elements has to remember where the subpath began.
  DRPoint points[3];  // 1, 1, 2, 3 and 0 of them, the end point last
  // Compares all three points whatever the kind, so entries that a kind does not use must be equal
  // too, or two lines to the same point count as different.
  friend bool operator==(const DRPathElement&, const DRPathElement&) = default;
};

extern "C" {
PL_EXPORT PLTypeID DRPathGetTypeID();
// The mutable reference converts to DRPathRef by itself, as that only adds const, so a path can go
// to the reading functions while it is being built.
PL_EXPORT DRMutablePathRef DRPathCreateMutable();
PL_EXPORT DRPathRef DRPathCreateWithRect(DRRect rect, const DRAffineTransform* transform);
PL_EXPORT DRPathRef DRPathCreateWithEllipseInRect(DRRect rect, const DRAffineTransform* transform);
// Corners are quarters of a circle; a radius too large becomes half the shorter side.
PL_EXPORT DRPathRef DRPathCreateWithRoundedRect(DRRect rect, DRFloat radius,
                                                const DRAffineTransform* transform);
PL_EXPORT DRPathRef DRPathCreateCopyByTransformingPath(DRPathRef path, const DRAffineTransform* transform);
PL_EXPORT void DRPathMoveToPoint(DRMutablePathRef path, DRFloat x, DRFloat y);
PL_EXPORT void DRPathAddLineToPoint(DRMutablePathRef path, DRFloat x, DRFloat y);
PL_EXPORT void DRPathAddQuadCurveToPoint(DRMutablePathRef path, DRFloat cx, DRFloat cy, DRFloat x, DRFloat y);
PL_EXPORT void DRPathAddCurveToPoint(DRMutablePathRef path, DRFloat c1x, DRFloat c1y, DRFloat c2x,
                                     DRFloat c2y, DRFloat x, DRFloat y);
PL_EXPORT void DRPathCloseSubpath(DRMutablePathRef path);
PL_EXPORT void DRPathAddRect(DRMutablePathRef path, DRRect rect);
PL_EXPORT void DRPathAddPath(DRMutablePathRef path, const DRAffineTransform* transform, DRPathRef added);
PL_EXPORT bool DRPathIsEmpty(DRPathRef path);
PL_EXPORT bool DRPathIsRect(DRPathRef path, DRRect* rect);
PL_EXPORT DRRect DRPathGetBoundingBox(DRPathRef path);  // tight; the null rectangle for an empty path
PL_EXPORT bool DRPathContainsPoint(DRPathRef path, DRPoint point, bool evenOdd);
// The std::function parameter means that callers have to be C++; the C linkage only keeps the name
// unmangled.
PL_EXPORT void DRPathApply(DRPathRef path, const std::function<void(const DRPathElement&)>& visit);
}
