/*
 * Refines a curve into a polyline by halving its range until a bound on how far the quintic of
 * each piece leaves its chord is small enough, or the depth runs out. Only middle points are
 * added, so the caller has to supply both ends of the range.
 */
#include "pelmora/intersection/VekSolveOnHermiteQuintic.h"

#include <algorithm>
#include <cmath>

#include "VekMathFunctionX.h"
#include "VekMathHermite.h"
#include "VekMathSetOfPointsND.h"

double VekSolveOnHermiteQuintic(VekSoftwareConfiguration* configuration, double t0, double t1,
                                VekMathSetOfPointsND& polyline, const VekMathFunctionX* const xyz[3],
                                const double start[3][3], const double end[3][3], double& error, int depth,
                                double tolerance, int maxDepth) {
  const double h = t1 - t0;
  double squares[6] = {};
  for (int i = 0; i < 3; ++i) {
    double c[6];
    VekMathHermiteShiftedQuintic(start[0][i], start[1][i], start[2][i], end[0][i], end[1][i], end[2][i], h, c);
    for (int k = 0; k < 6; ++k) squares[k] += c[k] * c[k];
  }
  // How far t^k departs from its chord between 0 and 1 at most, for k from 2.
  constexpr double kBulges[] = {0.25, 0.3849002, 0.4724704, 0.5349923};
  error = 0;
  double power = h;
  // Each term is the length of a coefficient vector times h^k and its bulge; for k = 2 that is t -
  // t^2, at most 0.25 at t = 0.5.
  for (int k = 2; k < 6; ++k) power *= h, error += kBulges[k - 2] * std::sqrt(squares[k]) * std::fabs(power);
  const double chord = std::hypot(end[0][0] - start[0][0], end[0][1] - start[0][1], end[0][2] - start[0][2]);
  // A negative tolerance means one relative to the chord: a chord of 4 allows 0.5.
  if (depth >= maxDepth || error <= (tolerance < 0 ? chord / 8 : tolerance)) return error;
  double middle[3][3], errors[2];
  const double t = 0.5 * (t0 + t1);
  for (int i = 0; i < 3; ++i) xyz[i]->Eval(t, 1 | 2 | 4, &middle[0][i], &middle[1][i], &middle[2][i]);
  VekSolveOnHermiteQuintic(configuration, t0, t, polyline, xyz, start, middle, errors[0], depth + 1, tolerance,
                           maxDepth);
  // Added between the two calls, which keeps the points in the order of t.
  polyline.AddPoint(middle[0]);
  VekSolveOnHermiteQuintic(configuration, t, t1, polyline, xyz, middle, end, errors[1], depth + 1, tolerance, maxDepth);
  return error = std::max(errors[0], errors[1]);
}
