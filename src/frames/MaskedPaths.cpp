#include "frames/MaskedPaths.h"

#include <quillet/QLFrame.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/plinth/PLArray.h"
#include "platform/tracery/DRPathOperations.h"
#include "text/TLine.h"

namespace {

// Stroking takes time by the square of the points that the pen covers. Under a pen that is many times as wide
// as a shape, that can't be told from its box.
bool AddBoxIfSmall(const DRPath& shape, const DRAffineTransform& transform, double penWidth,
                   DRPath& contours) {
  constexpr double kTimes = 16;
  if (shape.elements().empty()) return false;
  const DRRect box = DRRectApplyAffineTransform(shape.bounds(), transform);
  const bool isSmall = kTimes * std::max(box.size.width, box.size.height) < penWidth;
  if (isSmall) contours.addRect(box);
  return isSmall;
}

double DistanceFromSegment(DRPoint point, DRPoint from, DRPoint to) {
  const double x = point.x - from.x, y = point.y - from.y, dx = to.x - from.x, dy = to.y - from.y;
  const double square = dx * dx + dy * dy;
  const double along = square > 0 ? std::clamp((x * dx + y * dy) / square, 0.0, 1.0) : 0;
  return std::hypot(x - along * dx, y - along * dy);
}

// For the same reason a contour loses the points that hardly change it (Ramer, Douglas and Peucker).
void AddSimplified(const std::vector<DRPoint>& points, double tolerance, DRPath& contours) {
  if (points.empty()) return;
  contours.move(points[0]);
  std::vector<size_t> ends{points.size() - 1};
  for (size_t start = 0; !ends.empty();) {
    size_t farthest = start;
    double most = tolerance;
    for (size_t i = start + 1; i < ends.back(); ++i) {
      const double distance = DistanceFromSegment(points[i], points[start], points[ends.back()]);
      if (distance > most) most = distance, farthest = i;
    }
    if (farthest != start) {
      ends.push_back(farthest);
    } else {
      start = ends.back();
      ends.pop_back();
      contours.line(points[start]);
    }
  }
  contours.close();
}

// Glyphs without their counters: nothing of a border shows through an O.
TPLRef<DRPath> OuterContours(const DRPath* glyphs, const DRAffineTransform& transform, double penWidth) {
  auto contours = PLMake<DRPath>();
  if (glyphs && AddBoxIfSmall(*glyphs, transform, penWidth, *contours)) return contours;
  for (const TPLRef<DRPath>& component : DRPathComponents(glyphs)) {
    if (AddBoxIfSmall(*component, transform, penWidth, *contours)) continue;
    std::vector<DRPoint> contour;
    for (const auto& [kind, points] : component->elements()) {
      if (kind == DRPathElementKind::Close) break;
      contour.push_back(DRPointApplyAffineTransform(points[0], transform));
    }
    AddSimplified(contour, penWidth > 0 ? penWidth / 200 : 0, *contours);
  }
  return contours;
}

TPLRef<DRPath> SideStrips(DRRect box, double width) {
  auto strips = PLMake<DRPath>();
  const double right = box.origin.x + box.size.width;
  strips->addRect({box.origin, {width, box.size.height}});
  strips->addRect({{right - width, box.origin.y}, {width, box.size.height}});
  return strips;
}

}  // namespace

TPLRef<DRPath> CreateMaskedPath(const DRPath* area, const DRPath* glyphs, double width,
                                const DRAffineTransform* transform, bool trimsSides) {
  const TPLRef<DRPath> contours =
      OuterContours(glyphs, transform ? *transform : DRAffineTransformIdentity, width);
  TPLRef<DRPath> mask = DRPathStroked(contours, width, DRLineJoin::Round, 0);
  if (trimsSides) mask = DRPathSubtracted(mask, SideStrips(area->bounds(), width));
  mask = DRPathUnited(mask, contours);

  auto kept = PLMake<DRPath>();
  for (const TPLRef<DRPath>& piece : DRPathComponents(DRPathSubtracted(area, mask))) {
    const DRSize size = piece->bounds().size;
    if (size.width >= width || size.height >= width) kept->add(*piece);
  }
  return kept;
}

DRPathRef QLCreatePathMaskedByLines(DRPathRef path, PLArrayRef lines, const DRPoint* origins, DRFloat width) {
  if (!path || !lines || !origins) return nullptr;
  constexpr double kMiterLimit = 10;
  const TPLRef<DRPath> border = DRPathStroked(path, width, DRLineJoin::Miter, kMiterLimit);
  const auto glyphs = PLMake<DRPath>();
  for (PLIndex i = 0; i < lines->count(); ++i) {
    const auto* const line = lines->at<QLLine>(i);
    if (line) glyphs->add(*line->object.CopyPath(), {1, 0, 0, 1, origins[i].x, origins[i].y});
  }
  return CreateMaskedPath(border, glyphs, width, nullptr, false).detach();
}
