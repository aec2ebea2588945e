#pragma once

#include "PelmoraExport.h"
#include "VekTolerance.h"

class VekMathPoint;
class VekMathVector;
class VekMathVector2D;

inline double VekSquareDistanceND(int dim, const double* a, const double* b) {
  double sum = 0;
  for (int i = 0; i < dim; ++i) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return sum;
}
// Projects p on the line through a and b, at a + t (b - a). Returns 1 when the foot lies on the segment, ends included.
// The foot on a null segment is a, and lies on it.
PELMORA_EXPORT int VekProjectPointOnSegmentND(int dim, const double* p, const double* a, const double* b, double* foot,
                                              double& t, const VekTolerance& = VekGetDefaultTolerance());
// Returns 1 with the centre, unit normal and radius, or 0 with the outputs unchanged when the points lie on a line
// within `tol` (0: Epsg). The points follow each other in this order when one turns about the normal.
PELMORA_EXPORT int CircleThroughThreePoints(const VekMathPoint&, const VekMathPoint&, const VekMathPoint&, double tol,
                                            const VekTolerance&, VekMathPoint& centre, VekMathVector& normal,
                                            double& radius);
// Computes the angles of a and b. `sense` is +1 when m lies on the counter-clockwise way from a to b, else -1. `start`
// lies in [0, 2 pi); `end` is above it for +1 and below it for -1.
PELMORA_EXPORT void VekMathVectorsToAngles(const VekMathVector2D& a, const VekMathVector2D& m, const VekMathVector2D& b,
                                           double& start, double& end, int& sense);
// Computes the n real roots of a3 x^3 + a2 x^2 + a1 x + a0, ascending, a multiple one once. A leading coefficient that
// is negligible beside the largest, and whose root would lie 1e12 times as far as the others (alone: beyond 1e12),
// counts as 0: the roots are then those of the lower degree. n = 0 for a constant.
PELMORA_EXPORT void Solver(double a3, double a2, double a1, double a0, int& n, double* roots);
