// Points, sizes, rectangles and transforms. The y axis points up.
#pragma once

#include <plinth/PLBase.h>

using DRFloat = double;

struct DRPoint {
  DRFloat x = 0, y = 0;
  friend bool operator==(const DRPoint&, const DRPoint&) = default;
};

struct DRSize {
  DRFloat width = 0, height = 0;
  friend bool operator==(const DRSize&, const DRSize&) = default;
};

struct DRRect {
  DRPoint origin;
  DRSize size;
  friend bool operator==(const DRRect&, const DRRect&) = default;
};

// (x, y) becomes (a x + c y + tx, b x + d y + ty).
struct DRAffineTransform {
  DRFloat a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
  friend bool operator==(const DRAffineTransform&, const DRAffineTransform&) = default;
};

constexpr DRAffineTransform DRAffineTransformIdentity{};

extern "C" {
// "No rectangle": a value of its own, unlike the empty rectangle at the origin.
extern PL_EXPORT const DRRect DRRectNull;

PL_EXPORT DRAffineTransform DRAffineTransformConcat(DRAffineTransform first, DRAffineTransform then);
// A transform that has no inverse comes back unchanged.
PL_EXPORT DRAffineTransform DRAffineTransformInvert(DRAffineTransform transform);
// The scale or the move comes first, then the transform.
PL_EXPORT DRAffineTransform DRAffineTransformScale(DRAffineTransform transform, DRFloat sx, DRFloat sy);
PL_EXPORT DRAffineTransform DRAffineTransformTranslate(DRAffineTransform transform, DRFloat tx, DRFloat ty);

PL_EXPORT DRPoint DRPointApplyAffineTransform(DRPoint point, DRAffineTransform transform);
PL_EXPORT DRSize DRSizeApplyAffineTransform(DRSize size, DRAffineTransform transform);
// The smallest rectangle around the mapped corners.
PL_EXPORT DRRect DRRectApplyAffineTransform(DRRect rect, DRAffineTransform transform);

PL_EXPORT bool DRRectIsNull(DRRect rect);
PL_EXPORT bool DRRectIsEmpty(DRRect rect);                          // null, or a side of 0 or less
PL_EXPORT DRRect DRRectUnion(DRRect a, DRRect b);                   // a null rectangle adds nothing
PL_EXPORT DRRect DRRectIntersection(DRRect a, DRRect b);            // null when they do not meet
PL_EXPORT DRRect DRRectInset(DRRect rect, DRFloat dx, DRFloat dy);  // null when nothing is left
PL_EXPORT DRRect DRRectOffset(DRRect rect, DRFloat dx, DRFloat dy);
PL_EXPORT bool DRRectIntersectsRect(DRRect a, DRRect b);         // they share an area, not only an edge
PL_EXPORT bool DRRectContainsPoint(DRRect rect, DRPoint point);  // the left and the lower edge belong to it

// A rectangle as it stands in arrays: numbers under "X", "Y", "Width" and "Height". Without all four there
// is none to read.
PL_EXPORT PLDictionaryRef DRRectCreateDictionary(DRRect rect);
PL_EXPORT bool DRRectMakeWithDictionary(PLDictionaryRef dictionary, DRRect* rect);
}
