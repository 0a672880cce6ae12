// Where lines and Bézier curves cross a horizontal line.
#pragma once

#include <tracery/DRGeometry.h>

// Solutions of a x^2 + b x + c = 0, and how many there are: up to 2.
int SolveQuadratic(double a, double b, double c, double* roots);

// The control points are one more than the degree, which is at most 3.
DRPoint EvalBezierCurve(double t, int degree, const DRPoint* points);

// Answers how many crossings there are: up to 3. The slopes tell whether the curve goes up there, and may be
// null.
int GetInterceptsAtY(int degree, const DRPoint* points, double y, double* xs, double* slopes);
