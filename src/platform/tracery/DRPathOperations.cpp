#include "platform/tracery/DRPathOperations.h"

#include <algorithm>
#include <clipper.hpp>
#include <cmath>
#include <numbers>

namespace {
// The clipper works in whole numbers.
constexpr DRFloat kClipperUnits = 65536;
constexpr DRFloat kLargest = 1e12;

// How far a polygon may be from the curve that it stands for, in points.
constexpr DRFloat kFlatness = 0.01;
constexpr int kMostPieces = 300;  // of a curve

ClipperLib::IntPoint InUnits(DRPoint point) {
  const auto units = [](DRFloat value) {
    return std::llround(std::clamp(value, -kLargest, kLargest) * kClipperUnits);
  };
  return {units(point.x), units(point.y)};
}

int PiecesOf(const DRPathSegment& s) {
  if (!s.curved) return 1;
  const auto bend = [](DRPoint a, DRPoint b, DRPoint c) {
    return std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y);
  };
  const DRFloat most = std::max(bend(s.from, s.control1, s.control2), bend(s.control1, s.control2, s.to));
  return int(std::clamp(std::ceil(std::sqrt(0.75 * most / kFlatness)), 1.0, DRFloat(kMostPieces)));
}

DRPoint PointOf(const DRPathSegment& s, DRFloat t) {
  const DRFloat u = 1 - t;
  const DRFloat a = u * u * u, b = 3 * u * u * t, c = 3 * u * t * t, d = t * t * t;
  return {a * s.from.x + b * s.control1.x + c * s.control2.x + d * s.to.x,
          a * s.from.y + b * s.control1.y + c * s.control2.y + d * s.to.y};
}

struct Polygons {
  ClipperLib::Paths closed, open;
};

// A path with a coordinate that is no number has no area.
Polygons Flattened(const DRPath& path, bool closeOpenSubpaths) {
  Polygons polygons;
  ClipperLib::Path points;
  bool valid = true;
  const auto add = [&](DRPoint point) {
    if (std::isnan(point.x) || std::isnan(point.y)) {
      valid = false;
    } else {
      points.push_back(InUnits(point));
    }
  };
  path.forEachSegment(
      closeOpenSubpaths,
      [&](const DRPathSegment& s) {
        if (points.empty()) add(s.from);
        const int pieces = PiecesOf(s);
        for (int i = 1; i < pieces; ++i) add(PointOf(s, DRFloat(i) / pieces));
        add(s.to);
      },
      [&](bool closed) {
        if (points.size() > 1) (closed ? polygons.closed : polygons.open).push_back(points);
        points.clear();
      });
  return valid ? polygons : Polygons{};
}

void Add(DRPath& path, const ClipperLib::Path& polygon) {
  bool first = true;
  for (const auto& [x, y] : polygon) {
    const DRPoint point{DRFloat(x) / kClipperUnits, DRFloat(y) / kClipperUnits};
    first ? path.move(point) : path.line(point);
    first = false;
  }
  path.close();
}

TPLRef<DRPath> PathOf(const ClipperLib::Paths& polygons) {
  auto path = PLMake<DRPath>();
  for (const ClipperLib::Path& polygon : polygons) Add(*path, polygon);
  return path;
}

void ExchangeAxes(ClipperLib::Path& polygon) {
  for (auto& [x, y] : polygon) std::swap(x, y);
}
void ExchangeAxes(ClipperLib::Paths& polygons) {
  for (ClipperLib::Path& polygon : polygons) ExchangeAxes(polygon);
}
void ExchangeAxes(ClipperLib::PolyTree& tree) {
  for (ClipperLib::PolyNode* node = tree.GetFirst(); node; node = node->GetNext())
    ExchangeAxes(node->Contour);
}

// The clipper sweeps over y and takes time by the square of what lies side by side. So it gets wide paths,
// such as the letters of a line, turned over.
template <class Result>  // polygons, or a tree of them
void Clip(ClipperLib::ClipType operation, const DRPath* a, const DRPath* b, Result& result) {
  const DRSize size = DRRectUnion(a ? a->bounds() : DRRectNull, b ? b->bounds() : DRRectNull).size;
  const bool isWide = size.width > size.height;
  ClipperLib::Clipper clipper(isWide ? ClipperLib::ioReverseSolution : 0);
  const auto add = [&](const DRPath* path, ClipperLib::PolyType type) {
    if (!path) return;
    ClipperLib::Paths polygons = Flattened(*path, true).closed;
    if (isWide) ExchangeAxes(polygons);
    clipper.AddPaths(polygons, type, true);
  };
  add(a, ClipperLib::ptSubject);
  add(b, ClipperLib::ptClip);
  clipper.Execute(operation, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
  if (isWide) ExchangeAxes(result);
}

TPLRef<DRPath> Clipped(ClipperLib::ClipType operation, const DRPath* a, const DRPath* b) {
  ClipperLib::Paths polygons;
  Clip(operation, a, b, polygons);
  return PathOf(polygons);
}
}  // namespace

TPLRef<DRPath> DRPathStroked(const DRPath* path, DRFloat width, DRLineJoin join, DRFloat miterLimit) {
  if (!path || !(width > 0)) return PLMake<DRPath>();
  const auto joinType = join == DRLineJoin::Round ? ClipperLib::jtRound : ClipperLib::jtMiter;
  const Polygons lines = Flattened(*path, false);
  const DRFloat radius = std::min(width, kLargest) / 2;
  // A wide pen is no rounder than any other curve.
  const DRFloat flatness = std::max(kFlatness, radius * (1 - std::cos(std::numbers::pi / kMostPieces)));
  ClipperLib::ClipperOffset pen(miterLimit, flatness * kClipperUnits);
  // One subpath at a time: the pen leaves a loop at each inner corner, and the sweep that removes them takes
  // time by the square of what lies side by side.
  ClipperLib::Paths outline, stroke;
  const auto strokeEach = [&](const ClipperLib::Paths& subpaths, ClipperLib::EndType ends) {
    for (const ClipperLib::Path& subpath : subpaths) {
      pen.Clear();
      pen.AddPath(subpath, joinType, ends);
      pen.Execute(stroke, radius * kClipperUnits);
      outline.insert(outline.end(), stroke.begin(), stroke.end());
    }
  };
  strokeEach(lines.closed, ClipperLib::etClosedLine);
  strokeEach(lines.open, ClipperLib::etOpenButt);
  if (lines.closed.size() + lines.open.size() > 1) return DRPathUnited(PathOf(outline), nullptr);
  return PathOf(outline);
}

TPLRef<DRPath> DRPathUnited(const DRPath* a, const DRPath* b) { return Clipped(ClipperLib::ctUnion, a, b); }

TPLRef<DRPath> DRPathSubtracted(const DRPath* from, const DRPath* path) {
  return Clipped(ClipperLib::ctDifference, from, path);
}

std::vector<TPLRef<DRPath>> DRPathComponents(const DRPath* path) {
  ClipperLib::PolyTree tree;
  Clip(ClipperLib::ctUnion, path, nullptr, tree);
  std::vector<TPLRef<DRPath>> components;
  for (const ClipperLib::PolyNode* node = tree.GetFirst(); node; node = node->GetNext()) {
    if (node->IsHole()) continue;
    auto component = PLMake<DRPath>();
    Add(*component, node->Contour);
    for (const ClipperLib::PolyNode* hole : node->Childs) Add(*component, hole->Contour);
    components.push_back(std::move(component));
  }
  return components;
}
