// Where outlines cover a band, for underlines that step around letters.
#include <gmock/gmock.h>

#include <random>
#include <span>

#include "layout/decoration/BezierIntercepts.h"
#include "layout/decoration/PathObserver.h"

namespace {

using Spans = std::vector<std::pair<double, double>>;

// In the band from 0 to 10. Spans that touch are one.
Spans SpansOf(const DRPath& path) {
  PathObserver observer(0, 10);
  for (const DRPathElement& element : path.elements()) observer.Observe(element);
  Spans spans;
  observer.ForEachSpan([&](double start, double end) {
    // Merging compares with the last span only, so it counts on spans that arrive in order of
    // their starts. As the test is strict, 0 to 2 followed by 2 to 8 becomes 0 to 8.
    if (spans.empty() || start > spans.back().second) spans.emplace_back(start, end);
    // A later span may lie wholly inside the last one, so the greater end is kept.
    spans.back().second = std::max(spans.back().second, end);
  });
  return spans;
}

// Needs at least one point, since the first is read without a check. Closing draws the edge from
// the last point back to the first, so callers leave it out.
DRPath Polygon(std::initializer_list<DRPoint> points) {
  DRPath path;
  path.move(*points.begin());
  for (const DRPoint& point : std::span(points.begin() + 1, points.end())) path.line(point);
  path.close();
  return path;
}

TEST(GlyphIntersectionsTest, FindsWhatCoversABand) {
  constexpr double kBarely = 5e-11;  // a rounding error above the band's lower edge
  // In the bowl case the legs cover 0 to 2 and 8 to 10, and the outline between them runs from -3
  // down to -6, below the band, yet one span is expected. The two legs are joined at 15, above the
  // band, so their gap stays open.
  const struct {
    DRPath path;
    Spans spans;
    const char* why;
  } kCases[] = {
      {Polygon({{1, -5}, {1, 20}, {4, 20}, {4, -5}}), {{1, 4}}, "a stem through it"},
      {Polygon({{1, 5}, {1, 20}, {4, 20}, {4, 5}}), {{1, 4}}, "a stem that ends in it"},
      {Polygon({{1, 4}, {1, 6}, {4, 6}, {4, 4}}), {{1, 4}}, "a bar that lies in it"},
      {Polygon({{1, -9}, {1, 0}, {4, 0}, {4, -9}}), {}, "what only touches it from below"},
      {Polygon({{0, 20}, {2, 20}, {2, -3}, {8, -3}, {8, 20}, {10, 20}, {10, -6}, {0, -6}}),
       {{0, 10}},
       "a descender that comes back up has its bowl in the gap"},
      {Polygon({{0, 20}, {10, 20}, {10, -5}, {8, -5}, {8, 15}, {2, 15}, {2, -5}, {0, -5}}),
       {{0, 2}, {8, 10}},
       "two legs are two"},
      {Polygon({{0, -6}, {0, 20}, {2, 20}, {2, -3}, {8, -3}, {8, 20}, {10, 20}, {10, -6}}),
       {{0, 10}},
       "wherever the outline begins"},
      {Polygon({{0, 20},
                {2, 20},
                {2, kBarely},
                {2, -3},
                {8, -3},
                {8, kBarely},
                {8, 20},
                {10, 20},
                {10, -6},
                {0, -6}}),
       {{0, 10}},
       "or has a point at the band's very edge"},
  };
  for (const auto& [path, spans, why] : kCases) EXPECT_EQ(SpansOf(path), spans) << why;

  DRPath circle;
  // The circle has its centre at the origin and a radius of 10, so it is widest right on the
  // band's lower edge.
  circle.addEllipse({{-10, -10}, {20, 20}});
  const Spans half = SpansOf(circle);
  ASSERT_EQ(half.size(), 1);
  EXPECT_NEAR(half[0].first, -10, 1e-6);
  EXPECT_NEAR(half[0].second, 10, 1e-6);
}

TEST(GlyphIntersectionsTest, SolvesCurves) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> coordinate(-100, 100);
  for (int round = 0; round < 300; ++round) {
    // Rounds take lines, quadratics and cubics in turn, 100 of each.
    const int degree = 1 + round % 3;
    DRPoint points[4];
    for (DRPoint& point : points) point = {coordinate(random), coordinate(random)};
    const double y = coordinate(random);
    double xs[3], slopes[3];
    const int count = GetInterceptsAtY(degree, points, y, xs, slopes);

    // Followed in small steps, the curve crosses the height at the same places and in the same directions.
    constexpr int kSteps = 2000;
    std::vector<std::pair<double, bool>> crossings, expected;
    for (int i = 0; i < count; ++i) crossings.emplace_back(xs[i], slopes[i] > 0);
    DRPoint before = points[0];
    for (int i = 1; i <= kSteps; ++i) {
      const DRPoint at = EvalBezierCurve(double(i) / kSteps, degree, points);
      // A sample exactly at the height counts as not below it, so no crossing is counted twice. A
      // cubic here moves at most 600 / 2000 = 0.3 sideways in a step, so the midpoint is off by
      // 0.15 at most, well within the 0.5 allowed.
      if ((before.y < y) != (at.y < y)) expected.emplace_back((before.x + at.x) / 2, at.y > before.y);
      before = at;
    }
    // Both lists are sorted by x, because solutions need not come in the order in which the curve
    // is walked.
    std::sort(crossings.begin(), crossings.end());
    std::sort(expected.begin(), expected.end());
    ASSERT_EQ(crossings.size(), expected.size()) << round;
    for (size_t i = 0; i < expected.size(); ++i) {
      EXPECT_NEAR(crossings[i].first, expected[i].first, 0.5) << round;
      EXPECT_EQ(crossings[i].second, expected[i].second) << round;
    }
  }
}

}  // namespace
