/*
 * Checks points, rectangles and transforms by themselves, then paths, then the operations that
 * make new paths out of given ones. Shapes come from two small helpers that return owned
 * references, or are drawn step by step on a local path. Plain arithmetic is compared exactly,
 * while curves and roots get a tolerance. Where outlines are joined, cut or stroked, a signed area
 * can stand in for a comparison point by point.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"
#include "platform/tracery/DRPathOperations.h"

namespace {
constexpr DRFloat kInfinity = std::numeric_limits<DRFloat>::infinity();

TPLRef<DRPath> Ellipse(DRRect rect) { return PLAdopt(DRPathCreateWithEllipseInRect(rect, nullptr)); }
TPLRef<DRPath> Rect(DRRect rect) { return PLAdopt(DRPathCreateWithRect(rect, nullptr)); }

// Halves the sum of the cross products of the segments' ends. A square of side 10 at the origin
// gives (0 + 100 + 100 + 0) / 2 = 100. The sign follows the direction, so a hole must run against
// its outer contour to be taken off.
DRFloat Area(const DRPath* path) {
  DRFloat twice = 0;
  path->forEachSegment(true, [&](const DRPathSegment& s) { twice += s.from.x * s.to.y - s.to.x * s.from.y; });
  return twice / 2;
}

TEST(Geometry, TheFirstTransformAppliesFirst) {
  // The turn takes (x, y) to (-y, x). Turned first, (2, 3) becomes (-3, 2) and then moves to (7,
  // 2). DRAffineTransformTranslate puts its move in front instead, so (12, 3) is turned to (-3,
  // 12).
  const DRAffineTransform turn{0, 1, -1, 0, 0, 0}, move{1, 0, 0, 1, 10, 0};
  EXPECT_EQ(DRPointApplyAffineTransform({2, 3}, DRAffineTransformConcat(turn, move)), (DRPoint{7, 2}));
  EXPECT_EQ(DRPointApplyAffineTransform({2, 3}, DRAffineTransformTranslate(turn, 10, 0)), (DRPoint{-3, 12}));
  // The scale goes in front of the move too, so the 10 is not doubled.
  EXPECT_EQ(DRAffineTransformScale(move, 2, 3), (DRAffineTransform{2, 0, 0, 3, 10, 0}));

  const DRAffineTransform skewed{2, 1, -3, 4, 5, 6};
  const DRPoint back = DRPointApplyAffineTransform(DRPointApplyAffineTransform({7, 8}, skewed),
                                                   DRAffineTransformInvert(skewed));
  EXPECT_NEAR(back.x, 7, 1e-12);
  EXPECT_NEAR(back.y, 8, 1e-12);
  // The determinant 1 * 4 - 2 * 2 is 0, so there is no inverse and the transform comes back as it
  // was.
  const DRAffineTransform flat{1, 2, 2, 4, 5, 6};
  EXPECT_EQ(DRAffineTransformInvert(flat), flat);
  // The corners (1, 2) and (4, 6) land on (-2, 1) and (-6, 4), so the origin has to be found anew.
  EXPECT_EQ(DRRectApplyAffineTransform({{1, 2}, {3, 4}}, turn), (DRRect{{-6, 1}, {4, 3}}));
}

TEST(Geometry, TheNullRectangleAddsNothingAndMeetsNothing) {
  const DRRect rect{{1, 2}, {3, 4}}, zero{};
  EXPECT_TRUE(DRRectIsNull(DRRectNull));
  EXPECT_FALSE(DRRectIsNull(zero));
  EXPECT_TRUE(DRRectIsEmpty(zero));
  EXPECT_EQ(DRRectUnion(rect, DRRectNull), rect);
  EXPECT_EQ(DRRectUnion(DRRectNull, rect), rect);
  // An empty rectangle that is not null still has a place, and the union reaches out to it.
  EXPECT_EQ(DRRectUnion(rect, zero), (DRRect{{0, 0}, {4, 6}}));
  // The rectangle at x = 5 starts beyond the edge at 4, and an inset of 2 on both sides leaves a
  // width of 3 - 4 = -1.
  for (const DRRect& null : {DRRectIntersection(rect, DRRectNull), DRRectIntersection(rect, {{5, 2}, {1, 1}}),
                             DRRectInset(rect, 2, 0), DRRectOffset(DRRectNull, 1, 1),
                             DRRectApplyAffineTransform(DRRectNull, {0, 1, -1, 0, 0, 0})}) {
    EXPECT_TRUE(DRRectIsNull(null));
  }
  EXPECT_FALSE(DRRectIntersectsRect(rect, {{4, 2}, {1, 1}}));  // an edge in common
}

TEST(Geometry, RectanglesGoThroughDictionaries) {
  const DRRect rect{{1.5, -2}, {3, 4}};
  const auto dictionary = PLAdopt(DRRectCreateDictionary(rect));
  DRRect read;
  EXPECT_TRUE(DRRectMakeWithDictionary(dictionary, &read));
  EXPECT_EQ(read, rect);
  PLMutableDictionary partial(dictionary);
  partial.remove(PLSTR("Width"));
  EXPECT_FALSE(DRRectMakeWithDictionary(&partial, &read));
}

TEST(Path, AMoveComesBeforeWhatFollowsAClose) {
  DRPath path;
  path.addRect({{1, 2}, {3, 4}});
  path.line({9, 9});
  // A move, three lines and a close, then the move that the path adds by itself, then the line.
  ASSERT_EQ(path.elements().size(), 7u);
  EXPECT_EQ(path.elements()[5], (DRPathElement{DRPathElementKind::Move, {{1, 2}}}));
}

TEST(Path, KnowsRectanglesHoweverTheyWereDrawn) {
  // Neither the starting corner nor the direction matters. A fifth corner does, even at (1, 3),
  // which lies on the left side.
  const struct {
    std::vector<DRPoint> corners;
    bool closed, isRect;
  } cases[] = {
      {{{1, 2}, {4, 2}, {4, 6}, {1, 6}}, true, true},
      {{{4, 6}, {4, 2}, {1, 2}, {1, 6}, {4, 6}}, false, true},
      {{{4, 6}, {4, 2}, {1, 2}, {1, 6}, {4, 6}}, true, true},
      {{{1, 2}, {4, 2}, {4, 6}, {1, 6}}, false, false},  // three sides
      {{{1, 2}, {4, 2}, {4, 6}, {1, 5}}, true, false},   // a corner is off
      {{{1, 2}, {4, 2}, {4, 6}, {1, 6}, {1, 3}}, true, false},
      {{{2, 0}, {4, 2}, {2, 4}, {0, 2}}, true, false},  // stands on its corner
  };
  for (const auto& [corners, closed, isRect] : cases) {
    DRPath path;
    path.move(corners[0]);
    for (size_t i = 1; i < corners.size(); ++i) path.line(corners[i]);
    if (closed) path.close();
    DRRect rect;
    ASSERT_EQ(path.isRect(&rect), isRect);
    ASSERT_EQ(rect, (isRect ? DRRect{{1, 2}, {3, 4}} : DRRect{}));
  }
}

TEST(Path, BoundsFollowTheCurveAndNotItsControls) {
  DRPath path;
  path.move({0, 0});
  path.quad({5, 10}, {10, 0});
  path.cubic({15, -8}, {-5, -8}, {0, 0});
  const DRRect bounds = path.bounds();
  // The cubic is lowest halfway, at 2 * 3/8 * -8 = -6, and the quad highest halfway, at 1/2 * 10 =
  // 5.
  EXPECT_NEAR(bounds.origin.y, -6, 1e-9);
  EXPECT_NEAR(bounds.origin.y + bounds.size.height, 5, 1e-9);
  // x(t) of the cubic is 10 + 15 t - 75 t^2 + 50 t^3, which turns at t = (5 - sqrt 15) / 10.
  const DRFloat t = (5 - std::sqrt(15)) / 10;
  EXPECT_NEAR(bounds.origin.x + bounds.size.width, 10 + 15 * t - 75 * t * t + 50 * t * t * t, 1e-9);
  EXPECT_TRUE(DRRectIsNull(DRPath().bounds()));
}

TEST(Path, ContainsPointsAtEveryScale) {
  // The points lie 4e-13 from the smallest circle and 4000 from the largest, so no fixed tolerance
  // would suit both.
  for (const DRFloat radius : {1e-9, 1.0, 50.0, 1e7}) {
    const auto circle = Ellipse({{-radius, -radius}, {2 * radius, 2 * radius}});
    for (int degrees = 0; degrees < 360; degrees += 5) {
      const DRPoint direction{std::cos(degrees * M_PI / 180), std::sin(degrees * M_PI / 180)};
      // The curves stray from the circle by 3 parts in 10,000 at most.
      for (const DRFloat distance : {0.9996, 1.0004}) {
        const DRPoint point{direction.x * radius * distance, direction.y * radius * distance};
        EXPECT_EQ(circle->contains(point, false), distance < 1) << radius << " " << degrees;
      }
    }
  }
  DRPath twice;
  twice.addRect({{0, 0}, {10, 10}});
  twice.addRect({{2, 2}, {4, 4}});
  // Both rectangles run the same way, so (3, 3) is wound around twice: inside by the nonzero rule,
  // outside by the even-odd rule that true selects.
  EXPECT_TRUE(twice.contains({3, 3}, false));
  EXPECT_FALSE(twice.contains({3, 3}, true));
  // The edges at the lower coordinates belong to the shape and those at the higher ones do not.
  EXPECT_TRUE(twice.contains({0, 0}, false));
  EXPECT_FALSE(twice.contains({10, 5}, false));
}

TEST(PathOperations, AreasAddUp) {
  // The squares share 5 * 5 = 25, which leaves 200 - 25 and 100 - 25.
  const auto square = Rect({{0, 0}, {10, 10}}), other = Rect({{5, 5}, {10, 10}});
  EXPECT_NEAR(Area(DRPathUnited(square, other)), 175, 1e-3);
  EXPECT_NEAR(Area(DRPathSubtracted(square, other)), 75, 1e-3);
  // A width of 2 reaches 1 to either side: 12 * 12 outside, 8 * 8 inside. Round joins replace the
  // four corner squares by quarter circles that make up one of radius 1.
  EXPECT_NEAR(Area(DRPathStroked(square, 2, DRLineJoin::Miter, 10)), 144 - 64, 1e-3);
  EXPECT_NEAR(Area(DRPathStroked(square, 2, DRLineJoin::Round, 0)), 140 + M_PI - 64, 0.05);
  EXPECT_NEAR(Area(DRPathStroked(Ellipse({{0, 0}, {20, 20}}), 2, DRLineJoin::Miter, 10)), M_PI * (121 - 81),
              0.5);

  DRPath line;
  line.move({0, 0});
  line.line({10, 0});
  EXPECT_EQ(DRPathStroked(&line, 2, DRLineJoin::Miter, 10)->bounds(), (DRRect{{0, -1}, {10, 2}}));
}

TEST(PathOperations, AComponentHasItsOuterContourFirst) {
  DRPath path;  // a ring with an island in it, the hole drawn first and the island by itself
  // Mirroring at x = 5 leaves the square in its place but reverses its direction, which makes it a
  // hole.
  path.add(*Rect({{2, 2}, {6, 6}}), {-1, 0, 0, 1, 10, 0});
  path.addRect({{0, 0}, {10, 10}});
  path.addRect({{4, 4}, {2, 2}});
  path.addRect({{20, 0}, {1, 1}});
  const auto components = DRPathComponents(&path);
  ASSERT_EQ(components.size(), 3u);
  for (const auto& component : components) {
    // Gathers the first contour alone. Its bounds can equal those of the component only if it is
    // the outer one.
    DRPath first;
    for (const DRPathElement& element : component->elements()) {
      if (element.kind == DRPathElementKind::Move) first.move(element.points[0]);
      if (element.kind == DRPathElementKind::Line) first.line(element.points[0]);
      if (element.kind == DRPathElementKind::Close) break;
    }
    EXPECT_EQ(first.bounds(), component->bounds());
  }
}

TEST(PathOperations, OddNumbersDoNoHarm) {
  const auto square = Rect({{0, 0}, {1, 1}});
  for (const DRFloat odd : {DRFloat(NAN), kInfinity, 1e300}) {
    DRPath path;
    path.move({0, 0});
    path.cubic({odd, 0}, {0, odd}, {1, 1});
    path.line({odd, odd});
    path.close();
    EXPECT_FALSE(path.contains({-1, -1}, false));
    // A comparison with NaN is false, so this also demands that the area is a number.
    EXPECT_GE(Area(DRPathUnited(&path, square)), 1);
    EXPECT_LE(DRPathComponents(&path).size(), 2u);
    EXPECT_TRUE(DRPathStroked(square, odd, DRLineJoin::Miter, 10));
  }
}
}  // namespace
