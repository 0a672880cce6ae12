/*
 * Calculates with affine transforms and rectangles as plain values, without shared state. A
 * transform maps x to a*x + c*y + tx and y to b*x + d*y + ty. Sides of a rectangle may be
 * negative, so the operations that compare edges first sort them through Corners. The null
 * rectangle, recognised by its infinite origin, means no area at all: a union ignores it and an
 * intersection with it stays null. Rectangles can also be stored in a dictionary and read back.
 */
#include <tracery/DRGeometry.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"
#include "platform/tracery/DRPath.h"

namespace {
constexpr DRFloat kInfinity = std::numeric_limits<DRFloat>::infinity();

// A rectangle by its corners, whatever the signs of its sides.
struct Corners {
  // An x of 10 with a width of -4 gives left 6 and right 10.
  explicit Corners(DRRect rect)
      : left(std::min(rect.origin.x, rect.origin.x + rect.size.width)),
        bottom(std::min(rect.origin.y, rect.origin.y + rect.size.height)),
        right(std::max(rect.origin.x, rect.origin.x + rect.size.width)),
        top(std::max(rect.origin.y, rect.origin.y + rect.size.height)) {}
  DRRect rect() const { return {{left, bottom}, {right - left, top - bottom}}; }

  DRFloat left, bottom, right, top;
};
}  // namespace

// Initialised at compile time, so static initialisers in other places can already use it.
constinit const DRRect DRRectNull{{kInfinity, kInfinity}, {0, 0}};

// The order matters: doubling and then moving by 10 gives a tx of 10, while moving by 10 and then
// doubling gives 20.
DRAffineTransform DRAffineTransformConcat(DRAffineTransform first, DRAffineTransform then) {
  return {first.a * then.a + first.b * then.c,
          first.a * then.b + first.b * then.d,
          first.c * then.a + first.d * then.c,
          first.c * then.b + first.d * then.d,
          first.tx * then.a + first.ty * then.c + then.tx,
          first.tx * then.b + first.ty * then.d + then.ty};
}

DRAffineTransform DRAffineTransformInvert(DRAffineTransform t) {
  const DRFloat determinant = t.a * t.d - t.b * t.c;
  // A matrix without an inverse, or with an overflowing or NaN determinant, comes back unchanged.
  if (determinant == 0 || !std::isfinite(determinant)) return t;
  // For x -> 2x + 10 with both scales 2, the determinant is 4, a becomes 0.5 and tx becomes -20 /
  // 4 = -5.
  return {t.d / determinant,
          -t.b / determinant,
          -t.c / determinant,
          t.a / determinant,
          (t.c * t.ty - t.d * t.tx) / determinant,
          (t.b * t.tx - t.a * t.ty) / determinant};
}

// The scaling happens before t, so the translation of t is not scaled.
DRAffineTransform DRAffineTransformScale(DRAffineTransform t, DRFloat sx, DRFloat sy) {
  return {t.a * sx, t.b * sx, t.c * sy, t.d * sy, t.tx, t.ty};
}

// The offset passes through t: with a scale of 2, moving by 3 adds 6 to tx.
DRAffineTransform DRAffineTransformTranslate(DRAffineTransform t, DRFloat tx, DRFloat ty) {
  return {t.a, t.b, t.c, t.d, t.a * tx + t.c * ty + t.tx, t.b * tx + t.d * ty + t.ty};
}

DRPoint DRPointApplyAffineTransform(DRPoint point, DRAffineTransform t) { return DRTransformed(point, t); }

// A size has no position, so tx and ty play no part. The result may have negative sides.
DRSize DRSizeApplyAffineTransform(DRSize size, DRAffineTransform t) {
  return {t.a * size.width + t.c * size.height, t.b * size.width + t.d * size.height};
}

DRRect DRRectApplyAffineTransform(DRRect rect, DRAffineTransform t) {
  // Infinity times a zero coefficient would be NaN, and the result would no longer count as null.
  if (DRRectIsNull(rect)) return rect;
  const DRPoint origin = DRPointApplyAffineTransform(rect.origin, t);
  const DRSize along = DRSizeApplyAffineTransform({rect.size.width, 0}, t);
  const DRSize up = DRSizeApplyAffineTransform({0, rect.size.height}, t);
  // The result is the upright box around the turned rectangle: negative parts of both side vectors
  // move the origin, and their lengths add up. A quarter turn (a 0, b 1, c -1, d 0) of a 4 by 2
  // rectangle at zero gives along (0, 4) and up (-2, 0), hence origin (-2, 0) and size 2 by 4.
  return {{origin.x + std::min(along.width, 0.0) + std::min(up.width, 0.0),
           origin.y + std::min(along.height, 0.0) + std::min(up.height, 0.0)},
          {std::abs(along.width) + std::abs(up.width), std::abs(along.height) + std::abs(up.height)}};
}

bool DRRectIsNull(DRRect rect) { return rect.origin.x == kInfinity && rect.origin.y == kInfinity; }

bool DRRectIsEmpty(DRRect rect) {
  // Written as negations so that NaN sides count as empty too. Negative sides are also empty here,
  // although Corners would turn them round.
  return DRRectIsNull(rect) || !(rect.size.width > 0) || !(rect.size.height > 0);
}

// Only null is ignored: a rectangle of zero size still stretches the union to its position.
DRRect DRRectUnion(DRRect a, DRRect b) {
  if (DRRectIsNull(a)) return b;
  if (DRRectIsNull(b)) return a;
  Corners box(a);
  const Corners other(b);
  box.left = std::min(box.left, other.left);
  box.bottom = std::min(box.bottom, other.bottom);
  box.right = std::max(box.right, other.right);
  box.top = std::max(box.top, other.top);
  return box.rect();
}

DRRect DRRectIntersection(DRRect a, DRRect b) {
  if (DRRectIsNull(a) || DRRectIsNull(b)) return DRRectNull;
  Corners box(a);
  const Corners other(b);
  box.left = std::max(box.left, other.left);
  box.bottom = std::max(box.bottom, other.bottom);
  box.right = std::min(box.right, other.right);
  box.top = std::min(box.top, other.top);
  // Rectangles that merely touch give a side of zero, not null: 0 to 4 and 4 to 8 meet in 4 to 4.
  // DRRectIntersectsRect still says no, because that is empty.
  return box.left <= box.right && box.bottom <= box.top ? box.rect() : DRRectNull;
}

// Each edge moves inwards, or outwards for negative amounts. A width of 10 inset by 3 leaves 4;
// inset by 6 it would be -2, so the result is null.
DRRect DRRectInset(DRRect rect, DRFloat dx, DRFloat dy) {
  if (DRRectIsNull(rect)) return rect;
  const Corners box(rect);
  const DRSize size{box.right - box.left - 2 * dx, box.top - box.bottom - 2 * dy};
  if (size.width < 0 || size.height < 0) return DRRectNull;
  return {{box.left + dx, box.bottom + dy}, size};
}

DRRect DRRectOffset(DRRect rect, DRFloat dx, DRFloat dy) {
  if (DRRectIsNull(rect)) return rect;
  return {{rect.origin.x + dx, rect.origin.y + dy}, rect.size};
}

bool DRRectIntersectsRect(DRRect a, DRRect b) { return !DRRectIsEmpty(DRRectIntersection(a, b)); }

bool DRRectContainsPoint(DRRect rect, DRPoint point) {
  if (DRRectIsNull(rect)) return false;
  const Corners box(rect);
  // The left and bottom edges belong to the rectangle, the right and top ones don't, so a point on
  // a shared edge lies in just one of two neighbours.
  return point.x >= box.left && point.x < box.right && point.y >= box.bottom && point.y < box.top;
}

PLDictionaryRef DRRectCreateDictionary(DRRect rect) {
  return PLDictionary::Make({{PLSTR("X"), PLNumber::Make(rect.origin.x)},
                             {PLSTR("Y"), PLNumber::Make(rect.origin.y)},
                             {PLSTR("Width"), PLNumber::Make(rect.size.width)},
                             {PLSTR("Height"), PLNumber::Make(rect.size.height)}})
      .detach();
}

bool DRRectMakeWithDictionary(PLDictionaryRef dictionary, DRRect* rect) {
  const auto* entries = PLCast<PLDictionary>(dictionary);
  if (!entries || !rect) return false;
  const auto x = PLDoubleOf(entries->value(PLSTR("X"))), y = PLDoubleOf(entries->value(PLSTR("Y")));
  const auto width = PLDoubleOf(entries->value(PLSTR("Width")));
  const auto height = PLDoubleOf(entries->value(PLSTR("Height")));
  // The output is written only once all four numbers are there, so a failure leaves it untouched.
  if (!x || !y || !width || !height) return false;
  *rect = {{*x, *y}, {*width, *height}};
  return true;
}
