#include "frames/TPathProcessor.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

namespace {

constexpr TPathProcessor::Span kNothing{std::numeric_limits<double>::max(),
                                        std::numeric_limits<double>::lowest()};

DRPoint operator+(DRPoint a, DRPoint b) { return {a.x + b.x, a.y + b.y}; }
DRPoint operator-(DRPoint a, DRPoint b) { return {a.x - b.x, a.y - b.y}; }
DRPoint operator*(DRPoint a, double factor) { return {a.x * factor, a.y * factor}; }
double SquareOf(DRPoint a) { return a.x * a.x + a.y * a.y; }

void Include(double x, TPathProcessor::Span& extent) {
  extent.start = std::min(extent.start, x);
  extent.end = std::max(extent.end, x);
}

// Where a line that ends beyond a height crosses it.
double CrossingAt(double y, DRPoint end, DRPoint other) {
  if (std::isinf(end.x)) return end.x;
  if (std::isinf(end.y)) return std::isinf(other.y) ? (end.x + other.x) / 2 : other.x;
  return end.x + (y - end.y) * (other.x - end.x) / (other.y - end.y);
}

// How often a curve is subdivided to flatten it.
int HalvingsOf(DRPoint from, DRPoint control1, DRPoint control2, DRPoint to) {
  constexpr double kFlat = 0.25;
  constexpr int kMost = 17;
  const double bend =
      std::max(SquareOf(control2 - control1 * 2 + from), SquareOf(to - control2 * 2 + control1));
  if (!std::isfinite(bend)) return 0;
  int halvings = 0;
  for (double distance = bend * 9 / 16; distance > kFlat && halvings < kMost; distance /= 16) ++halvings;
  return halvings;
}

DRPoint Middle(DRPoint a, DRPoint b) { return (a + b) * 0.5; }

}  // namespace

std::span<const TPathProcessor::Span> TPathProcessor::SlicePathH(double y0, double y1) {
  fRanges.clear();
  fWork += kWorkOfBand;
  if (!fPath) return {};
  std::tie(fBottom, fTop) = std::minmax(y0, y1);
  fPenWidth = fEdge.width;
  ExcludePath(*fPath);
  for (const TClippingPathInfo::Entry& entry : fClipping) {
    if (!entry.Meets(fBottom, fTop)) continue;
    fPenWidth = entry.edge.width;
    ExcludePath(*entry.path);
  }
  MergeRanges();
  return {fRanges.data(), fRanges.size()};
}

// Leaves the gaps between the ranges, where they are free.
void TPathProcessor::MergeRanges() {
  if (fRanges.empty()) return;
  std::sort(fRanges.begin(), fRanges.end(), [](const Span& a, const Span& b) { return a.start < b.start; });
  size_t count = 0;
  double end = fRanges[0].end;
  for (size_t i = 1; i < fRanges.size(); ++i) {
    const Span range = fRanges[i], gap{end, range.start};
    if (gap.start < gap.end && IsFree(gap)) fRanges[count++] = gap;
    end = std::max(end, range.end);
  }
  fRanges.resize(count);
}

bool TPathProcessor::IsFree(const Span& span) {
  if (IsExhausted()) return false;
  const DRPoint middle{(span.start + span.end) / 2, (fBottom + fTop) / 2};
  const auto isInside = [&](const DRPath& path, PathEdge edge) {
    fWork += std::ssize(path.elements());
    return path.contains(middle, edge.evenOdd);
  };
  return isInside(*fPath, fEdge) &&
         std::none_of(fClipping.begin(), fClipping.end(), [&](const TClippingPathInfo::Entry& entry) {
           return entry.Meets(fBottom, fTop) && isInside(*entry.path, entry.edge);
         });
}

// --- What the outlines take up of the band

void TPathProcessor::ExcludePath(const DRPath& path) {
  DRPoint start, current;
  const auto close = [&] {  // as filling does where the path leaves it out
    if (current != start) ExcludeStroke(current, start);
    current = start;
  };
  for (const auto& [kind, points] : path.elements()) {
    switch (kind) {
      case DRPathElementKind::Move:
        close();
        start = current = points[0];
        break;
      case DRPathElementKind::Line:
        ExcludeStroke(current, points[0]);
        current = points[0];
        break;
      case DRPathElementKind::Quad: {
        const auto [control, end, unused] = points;
        const DRPoint control1 = (current + control * 2) * (1.0 / 3),
                      control2 = (control * 2 + end) * (1.0 / 3);
        ExcludeCurve(current, control1, control2, end, HalvingsOf(current, control1, control2, end));
        current = end;
        break;
      }
      case DRPathElementKind::Cubic: {
        const auto [control1, control2, end] = points;
        ExcludeCurve(current, control1, control2, end, HalvingsOf(current, control1, control2, end));
        current = end;
        break;
      }
      case DRPathElementKind::Close:
        close();
        break;
    }
    ExcludeRoundPen(current);
  }
  close();
}

// Only what comes near the band is halved.
void TPathProcessor::ExcludeCurve(DRPoint from, DRPoint control1, DRPoint control2, DRPoint to,
                                  int halvings) {
  const auto [low, high] = std::minmax({from.y, control1.y, control2.y, to.y});
  if (low - fPenWidth / 2 > fTop || high + fPenWidth / 2 < fBottom) return;
  if (halvings == 0) {
    ExcludeStroke(from, to);
    ExcludeRoundPen(to);
    return;
  }
  const DRPoint a = Middle(from, control1), b = Middle(control1, control2), c = Middle(control2, to);
  const DRPoint ab = Middle(a, b), bc = Middle(b, c), middle = Middle(ab, bc);
  ExcludeCurve(from, a, ab, middle, halvings - 1);
  ExcludeCurve(middle, bc, c, to, halvings - 1);
}

// Not an empty one, nor one whose ends are no numbers.
void TPathProcessor::Exclude(const Span& span) {
  if (span.start <= span.end) fRanges.push_back(span);
}

// A line with its width is a rectangle, which crosses the band if one of its edges does.
void TPathProcessor::ExcludeStroke(DRPoint from, DRPoint to) {
  ++fWork;
  Span extent = kNothing;
  if (fPenWidth > 0) {
    const double radius = fPenWidth / 2, length = std::hypot(to.x - from.x, to.y - from.y);
    const DRPoint side =
        length == 0 ? DRPoint{radius, radius} : DRPoint{to.y - from.y, from.x - to.x} * (radius / length);
    IncludeEdge(from + side, to + side, extent);
    IncludeEdge(from - side, to - side, extent);
    IncludeEdge(from - side, from + side, extent);
    IncludeEdge(to - side, to + side, extent);
  } else {
    IncludeEdge(from, to, extent);
  }
  Exclude(extent);
}

void TPathProcessor::IncludeEdge(DRPoint a, DRPoint b, Span& extent) const {
  const auto& [lower, upper] = a.y <= b.y ? std::tie(a, b) : std::tie(b, a);
  if (upper.y <= fBottom || lower.y >= fTop) return;
  Include(lower.y < fBottom ? CrossingAt(fBottom, lower, upper) : lower.x, extent);
  Include(upper.y > fTop ? CrossingAt(fTop, upper, lower) : upper.x, extent);
}

void TPathProcessor::ExcludeRoundPen(DRPoint point) {
  const double radius = fPenWidth / 2;
  const double distance = std::max({0.0, fBottom - point.y, point.y - fTop});
  if (!(distance < radius)) return;
  const double half = std::sqrt(radius * radius - distance * distance);
  Exclude({point.x - half, point.x + half});
}
