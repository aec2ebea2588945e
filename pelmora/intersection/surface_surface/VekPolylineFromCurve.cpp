/*
 * Turns a stretch of a curve into a polyline, arc by arc, and gives the largest error reported for
 * an arc. Each arc is handed to VekSolveOnHermiteQuintic with the position and first two
 * derivatives at both ends.
 */
#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekSolveOnHermiteQuintic.h"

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
    // The limits cut only the first and the last arc; those between run over their own range.
    const double t0 = (arc == first ? limits : own).GetLow().GetLocalParam();
    const double t1 = (arc == last ? limits : own).GetHigh().GetLocalParam();
    const VekMathFunctionX* xyz[3];
    curve->GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
    double rows[2][3][3], ownError;
    for (int i = 0; i < 3; ++i) {
      xyz[i]->Eval(t0, 1 | 2 | 4, &rows[0][0][i], &rows[0][1][i], &rows[0][2][i]);
      xyz[i]->Eval(t1, 1 | 2 | 4, &rows[1][0][i], &rows[1][1][i], &rows[1][2][i]);
    }
    // Later arcs begin where the one before ended, so a start is added only once.
    if (arc == first) polyline.AddPoint(rows[0][0]);
    // An arc without length beyond rounding is skipped, as it would only repeat a place.
    if (std::fabs(t1 - t0) <= (std::fabs(t0) + tolerance.Scale()) * tolerance.RelativeEpsilon()) continue;
    constexpr int kDepth = 4;
    VekSolveOnHermiteQuintic(configuration, t0, t1, polyline, xyz, rows[0], rows[1], ownError, 0, -1, kDepth);
    polyline.AddPoint(rows[1][0]);
    error = std::max(error, ownError);
  }
}
