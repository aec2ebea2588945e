/*
 * Small numeric helpers around feet of points: how fast a foot moves on a surface, the tangent of
 * a curve, a Newton search for a foot on a piece of curve, and a filter that compares the signs of
 * two lists. They share no state. The Newton search solves the equation of
 * VekEquationProjectionPtCrv and accepts the root by its distance.
 */
#include "pelmora/projection/VekFootFunctions.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "SolveFunctionX.h"
#include "VekCurve.h"
#include "VekLocked.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "pelmora/projection/VekEquationProjectionPtCrv.h"

void VekComputeFootTangent(const VekMathFunctionXY* const surface[3], const double uv[2], const double P[3],
                           const double T[3], double out[3]) {
  std::fill_n(out, 3, 0.);
  if (!surface || !surface[0] || !surface[1] || !surface[2]) return VekOzmnull();
  double uu = 0, uv2 = 0, vv = 0, along[2] = {0, 0};
  for (int i = 0; i < 3; ++i) {
    double s, su, sv, suu, suv, svv;
    surface[i]->Eval(uv[0], uv[1], VekEvalUpToSecond, &s, &su, &sv, &suu, &suv, &svv);
    const double w = s - P[i];
    uu += su * su + w * suu, uv2 += su * sv + w * suv, vv += sv * sv + w * svv;
    along[0] += T[i] * su, along[1] += T[i] * sv;
  }
  // Cramer's rule for the speed of the foot when P moves with T, left undivided: the speeds are
  // out[0] / out[2] and out[1] / out[2], and the caller must look for a null out[2]. For S = (2u,
  // v, 0), P in that plane and T = (4, 3, 0), out is (8, 12, 4), so the foot moves by (2, 3).
  out[0] = vv * along[0] - uv2 * along[1], out[1] = uu * along[1] - uv2 * along[0], out[2] = uu * vv - uv2 * uv2;
}

void VekGetCurveTangent(const VekCurve* curve, double t, double tangent[3]) {
  if (!curve) return VekOzmnull();
  curve->EvalFirstDeriv(curve->CreateParam(t)).GetCoord(tangent);
}

bool VekProjectPointOnCurveNewton(VekSoftwareConfiguration* configuration, const VekCurve* curve, double low,
                                  double high, const double point[3], double distance, double& t,
                                  const VekTolerance& tolerance) {
  // On every refusal t stays at low.
  t = low;
  if (VekReportIf(!curve)) return false;
  const VekMathPoint from = point ? VekMathPoint(point[0], point[1], point[2]) : VekMathPoint();
  const VekMathFunctionX *x, *y, *z;
  const VekLocked<const VekCurve> locked(curve);
  curve->GetEquation(x, y, z);
  const VekEquationProjectionPtCrv equation(configuration, from, x, y, z, tolerance);
  const VekMathInterval ends(equation.Eval(low), equation.Eval(high));
  double root = std::midpoint(low, high);
  SolveNewtonFunctionX(equation, VekMathInterval(low, high), ends, 0, root, tolerance, nullptr, configuration);
  const double away = from.DistanceTo(curve->EvalPoint(curve->CreateParam(root)));
  // Written with a negation so that a distance that is not a number is refused, too. An equal
  // distance does not count as an improvement.
  if (!(away < distance)) return false;
  t = root;
  return true;
}

bool VekKeepSameSignEntries(int n, const double* a, double* b, double null) {
  if (VekReportIf(!a || !b)) return false;
  const auto agree = [&](int k) {
    return std::fabs(a[k]) > null && std::fabs(b[k]) > null && (a[k] > 0) == (b[k] > 0);
  };
  // The first pass only looks, because b must stay as it is when no entry agrees. With null = 0.1,
  // a = (1, -2, 0) and b = (3, 4, 5), b becomes (3, 0, 0); with a = (-1, -2, 0) it is unchanged
  // and the answer is false.
  bool isAny = false;
  for (int k = 0; k < n && !isAny; ++k) isAny = agree(k);
  for (int k = 0; k < n && isAny; ++k)
    if (!agree(k)) b[k] = 0;
  return isAny;
}
