#include "layout/decoration/BezierIntercepts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kVanishing = 1e-10;

int SolveCubic(double a, double b, double c, double d, double* roots) {
  if (std::abs(a) < kVanishing) return SolveQuadratic(b, c, d, roots);
  b /= a;
  c /= a;
  d /= a;
  const double q = (b * b - 3 * c) / 9, r = (2 * b * b * b - 9 * b * c + 27 * d) / 54;
  const double discriminant = r * r - q * q * q;
  if (discriminant >= 0) {
    const double root = std::sqrt(discriminant);
    roots[0] = std::cbrt(root - r) + std::cbrt(-r - root) - b / 3;
    return 1;
  }
  const double angle = std::acos(r / std::pow(q, 1.5)), turn = 2 * std::numbers::pi;
  for (int i = 0; i < 3; ++i) roots[i] = -2 * std::sqrt(q) * std::cos((angle + (i - 1) * turn) / 3) - b / 3;
  std::sort(roots, roots + 3);
  return 3;
}

// The degree times the difference of the two points that the curve's point lies between last.
double SlopeAt(double t, int degree, const DRPoint* points) {
  return degree * (EvalBezierCurve(t, degree - 1, points + 1).y - EvalBezierCurve(t, degree - 1, points).y);
}

}  // namespace

int SolveQuadratic(double a, double b, double c, double* roots) {
  if (std::abs(a) < kVanishing) {
    if (std::abs(b) < kVanishing) return 0;
    roots[0] = -c / b;
    return 1;
  }
  const double discriminant = b * b - 4 * a * c;
  if (!(discriminant >= 0)) return 0;
  roots[0] = (-b - std::sqrt(discriminant)) / (2 * a);
  roots[1] = (-b + std::sqrt(discriminant)) / (2 * a);
  return 2;
}

DRPoint EvalBezierCurve(double t, int degree, const DRPoint* points) {
  DRPoint between[4];
  std::copy_n(points, degree + 1, between);
  for (int left = degree; left > 0; --left) {
    for (int i = 0; i < left; ++i) {
      between[i].x += t * (between[i + 1].x - between[i].x);
      between[i].y += t * (between[i + 1].y - between[i].y);
    }
  }
  return between[0];
}

int GetInterceptsAtY(int degree, const DRPoint* p, double y, double* xs, double* slopes) {
  double roots[3];
  int count = 0;
  if (degree == 1) {
    if (!(y > std::min(p[0].y, p[1].y) && y < std::max(p[0].y, p[1].y))) return 0;
    roots[count++] = (y - p[0].y) / (p[1].y - p[0].y);
  } else if (degree == 2) {
    count = SolveQuadratic(p[0].y - 2 * p[1].y + p[2].y, 2 * (p[1].y - p[0].y), p[0].y - y, roots);
  } else if (degree == 3) {
    count = SolveCubic(p[3].y - p[0].y + 3 * (p[1].y - p[2].y), 3 * (p[0].y - 2 * p[1].y + p[2].y),
                       3 * (p[1].y - p[0].y), p[0].y - y, roots);
  }
  int found = 0;
  for (int i = 0; i < count; ++i) {
    if (!(roots[i] >= 0 && roots[i] <= 1)) continue;
    xs[found] = EvalBezierCurve(roots[i], degree, p).x;
    if (slopes) slopes[found] = SlopeAt(roots[i], degree, p);
    ++found;
  }
  return found;
}
