#pragma once

// Computes the first derivatives at the nodes of the cubic spline with continuous second derivative through n points of
// `width` coordinates. Nodes marked in `fixed` (may be null) keep the slope that `slopes` holds already; the spline
// then bends there. Free ends: natural ones have no curvature, others continue the neighbouring piece.
enum class VekCubicSplineEnds { kNatural, kContinued, kPeriodic };
void VekCubicSplineSlopes(int n, const double* params, const double* values, int width, VekCubicSplineEnds ends,
                          const bool* fixed, double* slopes);

// Computes the second derivatives that belong to the slopes: means of both sides where the spline bends.
void VekCubicSplineSecondDerivs(int n, const double* params, const double* values, int width, bool periodic,
                                const double* slopes, double* secondDerivs);
