#include "layout/decoration/PathObserver.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "layout/decoration/BezierIntercepts.h"

static constexpr double kAboveEdge = 1e-10;

void PathObserver::Observe(const DRPathElement& element) {
  if (element.kind == DRPathElementKind::Move) return ObserveMove(element.points[0]);
  if (element.kind == DRPathElementKind::Close) return ObserveClose();
  const int degree = DRPathPointCount(element.kind);
  DRPoint points[4] = {fCurrent};
  std::copy_n(element.points, degree, points + 1);
  ObserveSegment(degree, points);
}

void PathObserver::ObserveMove(DRPoint to) {
  CleanUpAfterUnclosedSubpath();
  fSubpath = fIntersections.size();
  fStart = fCurrent = to;
  if (fLow + kAboveEdge > to.y) fOpenPair = fFirstPair = ++fLastPair;
  if (fLow < to.y && to.y < fHigh) HandleIntersectionAt(to.x, Kind::Point, 0);
}

void PathObserver::ObserveSegment(int degree, const DRPoint* points) {
  const auto [lowest, highest] =
      std::minmax_element(points, points + degree + 1, [](DRPoint a, DRPoint b) { return a.y < b.y; });
  double xs[3], slopes[3];
  const auto crossings = [&](double edge) {
    const double y = edge + kAboveEdge;
    return lowest->y <= y && y <= highest->y ? GetInterceptsAtY(degree, points, y, xs, slopes) : 0;
  };
  const auto kindOf = [&](int i) { return slopes[i] < 0 ? Kind::Down : Kind::Up; };

  fCurrent = points[degree];
  if (fLow < fCurrent.y && fCurrent.y < fHigh) HandleIntersectionAt(fCurrent.x, Kind::Point, 0);
  const int low = crossings(fLow);
  for (int i = 0; i < low; ++i) HandleIntersectionAt(xs[i], kindOf(i), PairAtLowEdge());
  const int high = crossings(fHigh);
  for (int i = 0; i < high; ++i) HandleIntersectionAt(xs[i], kindOf(i), 0);
}

// Every other crossing ends what the one before it began.
uint32_t PathObserver::PairAtLowEdge() {
  if (fOpenPair) return std::exchange(fOpenPair, 0);
  return fOpenPair = ++fLastPair;
}

void PathObserver::ObserveClose() {
  const DRPoint closing[] = {fCurrent, fStart};
  ObserveSegment(1, closing);
  fStart = fCurrent = {};
  CoverSubpathInBand();
  if (!fFirstPair) return;
  // The subpath began below the band, so its last crossing belongs to its first one.
  if (fOpenPair && fOpenPair != fFirstPair) {
    const auto last = std::find_if(fIntersections.rbegin(), fIntersections.rend(),
                                   [this](const Intersection& i) { return i.pair == fOpenPair; });
    if (last != fIntersections.rend()) last->pair = fFirstPair;
  }
  fOpenPair = fFirstPair = 0;
}

// Underscores and dots may cross neither edge.
void PathObserver::CoverSubpathInBand() {
  const auto begin = fIntersections.begin() + ptrdiff_t(fSubpath), end = fIntersections.end();
  if (!std::all_of(begin, end, [](const Intersection& i) { return i.kind == Kind::Point; })) return;
  const auto [left, right] = std::minmax_element(begin, end);
  if (begin == end || left->x == right->x) return;
  left->kind = Kind::Down;
  right->kind = Kind::Up;
}

void PathObserver::CleanUpAfterUnclosedSubpath() {
  if (fOpenPair || fFirstPair) {
    for (Intersection& i : fIntersections)
      if (i.pair == fOpenPair || i.pair == fFirstPair) i.pair = 0;
    fOpenPair = fFirstPair = 0;
  }
  fStart = fCurrent = {};
}

void PathObserver::ForEachSpan(const std::function<void(double start, double end)>& visit) {
  if (fIntersections.empty()) return;
  CleanUpAfterUnclosedSubpath();
  std::sort(fIntersections.begin(), fIntersections.end());

  int depth = 0;
  uint64_t openPairs = 0;
  std::optional<double> start, end;
  const auto report = [&] {
    if (start && end) visit(*start, *end);
  };
  for (const auto& [x, kind, pair] : fIntersections) {
    const int before = depth;
    depth += kind == Kind::Down ? 1 : kind == Kind::Up ? -1 : 0;
    if (before != 0 && depth == 0) {
      end = x;
    } else if (before == 0) {
      if (!openPairs) {
        report();
        start = x;
      } else if (!start) {
        start = x;
      }
      end = depth != 0 ? std::nullopt : std::optional(x);
    }
    if (pair >= 1 && pair <= 64) openPairs ^= uint64_t(1) << (pair - 1);
  }
  report();
}
