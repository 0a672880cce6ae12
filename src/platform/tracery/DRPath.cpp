/*
 * Keeps a path as a flat list of moves, lines, curves and closes, and works out its bounds, its
 * winding round a point and whether it is a rectangle. Lines and curves go in through begin(), so
 * a list that is not empty starts with a move, and fStart tells where a line after a close has to
 * start. Curves are measured through forEachSegment(), which turns quads into cubics, so the
 * helpers at the top know only lines and cubics. The free functions at the end add null checks and
 * an optional transform.
 */
#include "platform/tracery/DRPath.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {
using Kind = DRPathElementKind;

// Where the control points of a quarter of a circle lie, as a part of the radius.
constexpr DRFloat kQuarterCircle = 0.5522847498307936;

// Halving a curve this often leaves pieces that differ from a line by less than 1e-8 of its size.
constexpr int kHalvings = 14;

DRPoint Middle(DRPoint a, DRPoint b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

// A ray runs from the point to the right. A line that crosses it upwards counts 1, downwards -1.
int CrossingsOfLine(DRPoint from, DRPoint to, DRPoint point) {
  // The lower end belongs to the line and the upper one does not, so a corner between two rising
  // lines counts once and a level line never counts.
  const bool up = from.y <= point.y && point.y < to.y;
  if (!up && !(to.y <= point.y && point.y < from.y)) return 0;
  // The cross product tells the side. For a line from (2, 0) up to (2, 4) and the point (1, 1) it
  // is 4, so the line lies to the right and counts 1. A point on the line gives 0 and does not
  // cross it.
  const DRFloat side = (to.x - from.x) * (point.y - from.y) - (point.x - from.x) * (to.y - from.y);
  if (up) return side > 0 ? 1 : 0;
  return side < 0 ? -1 : 0;
}

// Only the pieces of a curve that come near the point are halved, at any scale.
int CrossingsOfCurve(DRPoint p0, DRPoint p1, DRPoint p2, DRPoint p3, DRPoint point, int halvings) {
  const auto [low, high] = std::minmax({p0.y, p1.y, p2.y, p3.y});
  const auto [left, right] = std::minmax({p0.x, p1.x, p2.x, p3.x});
  if (!(point.y >= low && point.y < high && point.x < right)) return 0;  // also for what is no number
  // The whole curve lies to the right, so however it bends, only the heights of its ends matter.
  // The comparisons treat the ends as CrossingsOfLine() does.
  if (point.x < left) return (p3.y > point.y) - (p0.y > point.y);
  if (halvings == 0) return CrossingsOfLine(p0, p3, point);
  // De Casteljau's halving: both halves share exactly the point in the middle, so a crossing there
  // is neither lost nor counted twice.
  const DRPoint a = Middle(p0, p1), b = Middle(p1, p2), c = Middle(p2, p3);
  const DRPoint ab = Middle(a, b), bc = Middle(b, c), middle = Middle(ab, bc);
  return CrossingsOfCurve(p0, a, ab, middle, point, halvings - 1) +
         CrossingsOfCurve(middle, bc, c, p3, point, halvings - 1);
}

// Widens [low, high] by the places where one coordinate of a curve turns round.
void AddExtrema(DRFloat p0, DRFloat p1, DRFloat p2, DRFloat p3, DRFloat& low, DRFloat& high) {
  // A curve stays within the hull of its control points, so there is nothing to widen here. This
  // needs both ends to be inside [low, high] already.
  if (std::min(p1, p2) >= low && std::max(p1, p2) <= high) return;
  // The derivative is a t^2 + 2 b t + c, but for a factor of 3.
  const DRFloat a = p3 - 3 * p2 + 3 * p1 - p0, b = p2 - 2 * p1 + p0, c = p1 - p0;
  // Taking the root with the sign of b avoids the difference of two nearly equal numbers; the two
  // solutions are then q / a and c / q. A negative discriminant becomes 0, which does no harm, as
  // any t between 0 and 1 gives a point of the curve.
  const DRFloat q = -(b + std::copysign(std::sqrt(std::max(b * b - a * c, 0.0)), b));
  for (const DRFloat t : {q / a, c / q}) {
    // Written so that infinity and NaN from a division by zero are skipped too. For 0, 1, 1, 0, a
    // is 0 and q is 2: q / a is infinite, c / q is 0.5, and high becomes 0.75.
    if (!(t > 0 && t < 1)) continue;
    const DRFloat s = 1 - t;
    const DRFloat value = s * s * s * p0 + 3 * s * t * (s * p1 + t * p2) + t * t * t * p3;
    low = std::min(low, value);
    high = std::max(high, value);
  }
}
}  // namespace

// A path that starts with a line or curve gets a move to the first point it was given, which for a
// curve is its first control point. After a close, drawing goes on from where the closed subpath
// began.
void DRPath::begin(DRPoint point) {
  if (fElements.empty()) {
    move(point);
  } else if (fElements.back().kind == Kind::Close) {
    move(fStart);
  }
}

void DRPath::move(DRPoint to) {
  fElements.push_back({Kind::Move, {to}});
  fStart = to;
}

void DRPath::line(DRPoint to) {
  begin(to);
  fElements.push_back({Kind::Line, {to}});
}

void DRPath::quad(DRPoint control, DRPoint to) {
  begin(control);
  fElements.push_back({Kind::Quad, {control, to}});
}

void DRPath::cubic(DRPoint control1, DRPoint control2, DRPoint to) {
  begin(control1);
  fElements.push_back({Kind::Cubic, {control1, control2, to}});
}

void DRPath::close() {
  // An empty path stays empty and a second close in a row is dropped, so a close never comes
  // first.
  if (!fElements.empty() && fElements.back().kind != Kind::Close) fElements.push_back({Kind::Close, {}});
}

void DRPath::addRect(DRRect rect) {
  const auto [origin, size] = rect;
  move(origin);
  line({origin.x + size.width, origin.y});
  line({origin.x + size.width, origin.y + size.height});
  line({origin.x, origin.y + size.height});
  close();
}

void DRPath::addEllipse(DRRect rect) {
  const DRFloat rx = rect.size.width / 2, ry = rect.size.height / 2;
  const DRFloat x = rect.origin.x + rx, y = rect.origin.y + ry;
  const DRFloat cx = rx * kQuarterCircle, cy = ry * kQuarterCircle;
  move({x + rx, y});
  cubic({x + rx, y + cy}, {x + cx, y + ry}, {x, y + ry});
  cubic({x - cx, y + ry}, {x - rx, y + cy}, {x - rx, y});
  cubic({x - rx, y - cy}, {x - cx, y - ry}, {x, y - ry});
  cubic({x + cx, y - ry}, {x + rx, y - cy}, {x + rx, y});
  close();
}

void DRPath::addRoundedRect(DRRect rect, DRFloat radius) {
  // Two corners must fit on each side: a radius of 5 in a rectangle of 10 by 4 becomes 2. A radius
  // that is zero, negative or NaN fails the next test and gives plain corners.
  const DRFloat r = std::min({radius, std::abs(rect.size.width) / 2, std::abs(rect.size.height) / 2});
  if (!(r > 0)) return addRect(rect);
  const auto [x, y] = rect.origin;
  const DRFloat right = x + rect.size.width, top = y + rect.size.height;
  // With a negative width or height the sides run backwards from the origin, and the corners have
  // to turn the same way.
  const DRFloat rx = std::copysign(r, rect.size.width), ry = std::copysign(r, rect.size.height);
  // Measured from the corner, not from the centre of the arc, hence 1 - kQuarterCircle.
  const DRFloat cx = rx * (1 - kQuarterCircle), cy = ry * (1 - kQuarterCircle);
  move({x + rx, y});
  line({right - rx, y});
  cubic({right - cx, y}, {right, y + cy}, {right, y + ry});
  line({right, top - ry});
  cubic({right, top - cy}, {right - cx, top}, {right - rx, top});
  line({x + rx, top});
  cubic({x + cx, top}, {x, top - cy}, {x, top - ry});
  line({x, y + ry});
  cubic({x, y + cy}, {x + cx, y}, {x + rx, y});
  close();
}

void DRPath::add(const DRPath& path, const DRAffineTransform& transform) {
  const size_t count = path.fElements.size();  // the path may be this one
  for (size_t i = 0; i < count; ++i) {
    // A copy, not a reference: when a path is added to itself, push_back may move the elements.
    // Only the points in use are transformed, as hash() reads the others too.
    DRPathElement element = path.fElements[i];
    for (int p = 0; p < DRPathPointCount(element.kind); ++p) {
      element.points[p] = DRTransformed(element.points[p], transform);
    }
    fElements.push_back(element);
  }
  // Lets a line that follows an added path ending in a close start at the right place.
  if (count) fStart = DRTransformed(path.fStart, transform);
}

bool DRPath::isRect(DRRect* rect) const {
  // Three or four sides and a close, or four sides that end where they began.
  size_t count = fElements.size();
  const bool closed = count && fElements.back().kind == Kind::Close;
  if (closed) --count;
  if (count != 5 && !(count == 4 && closed)) return false;
  if (fElements[0].kind != Kind::Move) return false;
  DRPoint corners[5];
  for (size_t i = 0; i < count; ++i) {
    if (i && fElements[i].kind != Kind::Line) return false;
    corners[i] = fElements[i].points[0];
  }
  // Comparisons are exact, so a rectangle whose corners are off by a rounding error after a
  // rotation is not recognised.
  if (count == 5 && corners[4] != corners[0]) return false;

  const auto [a, b, c, d, end] = corners;
  // The first side may be level or upright, and may run either way. Corners (1, 2), (-2, 2), (-2,
  // 6), (1, 6) pass, and the result has its origin at (-2, 2) and a size of 3 by 4, never
  // negative.
  const bool levelFirst = a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x;
  const bool uprightFirst = a.x == b.x && b.y == c.y && c.x == d.x && d.y == a.y;
  if (!levelFirst && !uprightFirst) return false;
  if (rect) {
    *rect = {{std::min(a.x, c.x), std::min(a.y, c.y)}, {std::abs(c.x - a.x), std::abs(c.y - a.y)}};
  }
  return true;
}

DRRect DRPath::bounds() const {
  if (fElements.empty()) return DRRectNull;
  DRPoint low = fElements[0].points[0], high = low;
  for (const auto& [kind, points] : fElements) {
    // A close has no points, so the index below would be -1.
    if (kind == Kind::Close) continue;
    const DRPoint end = points[DRPathPointCount(kind) - 1];
    low = {std::min(low.x, end.x), std::min(low.y, end.y)};
    high = {std::max(high.x, end.x), std::max(high.y, end.y)};
  }
  // Has to come after the loop over the end points, because AddExtrema() relies on them being
  // inside the box.
  forEachSegment(false, [&](const DRPathSegment& s) {
    if (!s.curved) return;
    AddExtrema(s.from.x, s.control1.x, s.control2.x, s.to.x, low.x, high.x);
    AddExtrema(s.from.y, s.control1.y, s.control2.y, s.to.y, low.y, high.y);
  });
  return {low, {high.x - low.x, high.y - low.y}};
}

// Open subpaths count as closed. Of a rectangle, the edges with the smaller x and y are inside and
// the others outside, so a point on the border between two neighbours belongs to just one.
bool DRPath::contains(DRPoint point, bool evenOdd) const {
  int winding = 0;
  forEachSegment(true, [&](const DRPathSegment& s) {
    winding += s.curved ? CrossingsOfCurve(s.from, s.control1, s.control2, s.to, point, kHalvings)
                        : CrossingsOfLine(s.from, s.to, point);
  });
  // Two nested rectangles drawn the same way round give 2 in the inner one: inside by nonzero,
  // outside by even-odd. The lowest bit is right for negative sums too.
  return evenOdd ? winding & 1 : winding != 0;
}

bool DRPath::equal(const PLObject& other) const {
  // The cast takes for granted that the other object is a path. Equal means the same elements in
  // the same order, not the same area.
  return fElements == static_cast<const DRPath&>(other).fElements;
}

uint64_t DRPath::hash() const {
  uint64_t hash = fElements.size();
  for (const auto& [kind, points] : fElements) {
    hash = hash * 31 + uint64_t(kind);
    for (const auto& [x, y] : points) {  // adding zero makes -0 into 0
      hash = (hash ^ std::bit_cast<uint64_t>(x + 0.0)) * 0x9e3779b97f4a7c15;
      // Multiplying carries bits only upwards; the shift brings the high ones down again.
      hash = (hash ^ std::bit_cast<uint64_t>(y + 0.0) ^ hash >> 32) * 0x9e3779b97f4a7c15;
    }
  }
  return hash ^ hash >> 32;
}

PLTypeID DRPathGetTypeID() { return DRPath::kType.identifier(); }

DRMutablePathRef DRPathCreateMutable() { return new DRPath; }

namespace {
// The result shares nothing with the shape, so later changes to a mutable original do not reach
// it. The caller gets the reference.
DRPathRef CreateTransformed(const DRPath& shape, const DRAffineTransform* transform) {
  auto path = PLMake<DRPath>();
  path->add(shape, transform ? *transform : DRAffineTransformIdentity);
  return path.detach();
}
}  // namespace

DRPathRef DRPathCreateWithRect(DRRect rect, const DRAffineTransform* transform) {
  DRPath shape;
  shape.addRect(rect);
  return CreateTransformed(shape, transform);
}

DRPathRef DRPathCreateWithEllipseInRect(DRRect rect, const DRAffineTransform* transform) {
  DRPath shape;
  shape.addEllipse(rect);
  return CreateTransformed(shape, transform);
}

DRPathRef DRPathCreateWithRoundedRect(DRRect rect, DRFloat radius, const DRAffineTransform* transform) {
  DRPath shape;
  shape.addRoundedRect(rect, radius);
  return CreateTransformed(shape, transform);
}

DRPathRef DRPathCreateCopyByTransformingPath(DRPathRef path, const DRAffineTransform* transform) {
  return path ? CreateTransformed(*path, transform) : nullptr;
}

void DRPathMoveToPoint(DRMutablePathRef path, DRFloat x, DRFloat y) {
  if (path) path->move({x, y});
}

void DRPathAddLineToPoint(DRMutablePathRef path, DRFloat x, DRFloat y) {
  if (path) path->line({x, y});
}

void DRPathAddQuadCurveToPoint(DRMutablePathRef path, DRFloat cx, DRFloat cy, DRFloat x, DRFloat y) {
  if (path) path->quad({cx, cy}, {x, y});
}

void DRPathAddCurveToPoint(DRMutablePathRef path, DRFloat c1x, DRFloat c1y, DRFloat c2x, DRFloat c2y,
                           DRFloat x, DRFloat y) {
  if (path) path->cubic({c1x, c1y}, {c2x, c2y}, {x, y});
}

void DRPathCloseSubpath(DRMutablePathRef path) {
  if (path) path->close();
}

void DRPathAddRect(DRMutablePathRef path, DRRect rect) {
  if (path) path->addRect(rect);
}

void DRPathAddPath(DRMutablePathRef path, const DRAffineTransform* transform, DRPathRef added) {
  if (path && added) path->add(*added, transform ? *transform : DRAffineTransformIdentity);
}

bool DRPathIsEmpty(DRPathRef path) { return !path || path->elements().empty(); }

bool DRPathIsRect(DRPathRef path, DRRect* rect) { return path && path->isRect(rect); }

DRRect DRPathGetBoundingBox(DRPathRef path) { return path ? path->bounds() : DRRectNull; }

bool DRPathContainsPoint(DRPathRef path, DRPoint point, bool evenOdd) {
  return path && path->contains(point, evenOdd);
}

void DRPathApply(DRPathRef path, const std::function<void(const DRPathElement&)>& visit) {
  if (!path || !visit) return;
  // The visitor must not add to this path, as that could move the elements under the loop.
  for (const DRPathElement& element : path->elements()) visit(element);
}
