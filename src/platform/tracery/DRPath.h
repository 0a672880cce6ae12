// What a path is inside: its elements, and what is asked of its shape.
#pragma once

#include <tracery/DRPath.h>

#include <vector>

#include "platform/plinth/PLObject.h"

// DRPointApplyAffineTransform for loops over many points.
inline DRPoint DRTransformed(DRPoint point, const DRAffineTransform& t) {
  return {t.a * point.x + t.c * point.y + t.tx, t.b * point.x + t.d * point.y + t.ty};
}

// A line, or a curve with its two control points: how every question about a shape sees a path.
struct DRPathSegment {
  DRPoint from, control1, control2, to;
  bool curved;
};

struct DRPath final : PLTyped<DRPath> {
  static constexpr PLType kType{"DRPath"};

  const std::vector<DRPathElement>& elements() const { return fElements; }

  // A line or curve after a close begins with a move of its own, so that whoever walks the elements
  // needs no memory of where the subpath began.
  void move(DRPoint to);
  void line(DRPoint to);
  void quad(DRPoint control, DRPoint to);
  void cubic(DRPoint control1, DRPoint control2, DRPoint to);
  void close();
  void clear() { fElements.clear(); }
  void addRect(DRRect rect);
  void addEllipse(DRRect rect);
  void addRoundedRect(DRRect rect, DRFloat radius);
  void add(const DRPath& path, const DRAffineTransform& transform = {});

  bool isRect(DRRect* rect) const;
  DRRect bounds() const;
  bool contains(DRPoint point, bool evenOdd) const;

  bool equal(const PLObject& other) const override;  // the same elements
  uint64_t hash() const override;

  // Calls visit(segment) for each line and curve, and finish(closed) after each subpath.
  // Open subpaths get the line that closes them when asked.
  template <class Visit, class Finish>
  void forEachSegment(bool closeOpenSubpaths, Visit visit, Finish finish) const;
  template <class Visit>
  void forEachSegment(bool closeOpenSubpaths, Visit visit) const {
    forEachSegment(closeOpenSubpaths, visit, [](bool) {});
  }

 private:
  void begin(DRPoint point);

  std::vector<DRPathElement> fElements;
  DRPoint fStart;  // of the last subpath
};

constexpr int DRPathPointCount(DRPathElementKind kind) {
  switch (kind) {
    case DRPathElementKind::Move:
    case DRPathElementKind::Line:
      return 1;
    case DRPathElementKind::Quad:
      return 2;
    case DRPathElementKind::Cubic:
      return 3;
    case DRPathElementKind::Close:
      break;
  }
  return 0;
}

template <class Visit, class Finish>
void DRPath::forEachSegment(bool closeOpenSubpaths, Visit visit, Finish finish) const {
  const auto third = [](DRPoint end, DRPoint control) {
    return DRPoint{end.x + (control.x - end.x) * 2 / 3, end.y + (control.y - end.y) * 2 / 3};
  };
  DRPoint start, current;
  bool open = false;
  const auto line = [&](DRPoint to) { visit(DRPathSegment{current, current, to, to, false}); };
  const auto endOpenSubpath = [&] {
    if (!open) return;
    if (closeOpenSubpaths && current != start) line(start);
    finish(closeOpenSubpaths);
  };
  for (const auto& [kind, p] : fElements) {
    switch (kind) {
      case DRPathElementKind::Move:
        endOpenSubpath();
        start = current = p[0];
        open = true;
        break;
      case DRPathElementKind::Line:
        line(p[0]);
        current = p[0];
        break;
      case DRPathElementKind::Quad:
        visit(DRPathSegment{current, third(current, p[0]), third(p[1], p[0]), p[1], true});
        current = p[1];
        break;
      case DRPathElementKind::Cubic:
        visit(DRPathSegment{current, p[0], p[1], p[2], true});
        current = p[2];
        break;
      case DRPathElementKind::Close:
        if (current != start) line(start);
        finish(true);
        current = start;
        open = false;
        break;
    }
  }
  endOpenSubpath();
}
