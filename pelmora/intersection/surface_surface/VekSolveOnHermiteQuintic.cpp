#include "pelmora/intersection/VekSolveOnHermiteQuintic.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathHermite.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"

namespace {

void EvalRows(const VekMathFunctionX* const xyz[3], double t, double rows[3][3]) {
  constexpr int kAll = 1 | 2 | 4;
  for (int i = 0; i < 3; ++i) xyz[i]->Eval(t, kAll, &rows[0][i], &rows[1][i], &rows[2][i]);
}

}  // namespace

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
  const auto norm = [&](int k) { return std::sqrt(squares[k]); };
  error = h * h / 8 * (2 * norm(2) + h * (3 * norm(3) + h * (3 * norm(4) + h * 2.5 * norm(5))));
  const double chord = std::hypot(end[0][0] - start[0][0], end[0][1] - start[0][1], end[0][2] - start[0][2]);
  if (depth >= maxDepth || error <= (tolerance < 0 ? chord / 8 : tolerance)) return error;
  double middle[3][3], errors[2];
  const double t = 0.5 * (t0 + t1);
  EvalRows(xyz, t, middle);
  VekSolveOnHermiteQuintic(configuration, t0, t, polyline, xyz, start, middle, errors[0], depth + 1, tolerance,
                           maxDepth);
  polyline.AddPoint(middle[0]);
  VekSolveOnHermiteQuintic(configuration, t, t1, polyline, xyz, middle, end, errors[1], depth + 1, tolerance, maxDepth);
  return error = std::max(errors[0], errors[1]);
}

void VekPolylineFromCurve(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvLimits& limits,
                          VekMathSetOfPointsND& polyline, double& error) {
  error = 0;
  if (!curve) {
    VekOzmnull();
    return;
  }
  const int first = limits.GetLow().GetArc(), last = limits.GetHigh().GetArc();
  const VekTolerance& tolerance = curve->GetToleranceObject();
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits own;
    curve->GetArcLimits(arc, own);
    const double t0 = (arc == first ? limits : own).GetLow().GetLocalParam();
    const double t1 = (arc == last ? limits : own).GetHigh().GetLocalParam();
    const VekMathFunctionX* xyz[3];
    curve->GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
    double rows[2][3][3], ownError;
    EvalRows(xyz, t0, rows[0]), EvalRows(xyz, t1, rows[1]);
    if (arc == first) polyline.AddPoint(rows[0][0]);
    if (std::fabs(t1 - t0) <= (std::fabs(t0) + tolerance.Scale()) * tolerance.RelativeEpsilon()) continue;
    constexpr int kDepth = 4;
    VekSolveOnHermiteQuintic(configuration, t0, t1, polyline, xyz, rows[0], rows[1], ownError, 0, -1, kDepth);
    polyline.AddPoint(rows[1][0]);
    error = std::max(error, ownError);
  }
}
