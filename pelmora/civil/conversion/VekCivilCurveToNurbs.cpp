/*
 * Builds curves on a plane from a 2D curve evaluator. One way writes the poles of a single
 * polynomial arc straight from the end points and the derivatives at the start; the other hands
 * both coordinates to an approximation operator. Both give up with null when an end can not be
 * evaluated.
 */
#include "VekCivilCurveToNurbs.h"

#include <cmath>
#include <memory>

#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathInterval.h"
#include "VekPNurbs.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"
#include "pelmora/civil/VekCivilCoordinate.h"
#include "pelmora/factories/ApproximationFactories.h"

VekCurve* VekCreatePolynomialPNurbs(VekGeoFactory* factory, const VekBasis2DCurveEvaluator& curve,
                                    const VekMathInterval& interval, int degree, VekSurface* plane) {
  const double a = interval.GetMin(), b = interval.GetMax(), h = b - a;
  double start[2], end[2], d1[2], d2[2];
  if (curve.Eval(a, start) != S_OK || curve.Eval(b, end) != S_OK || curve.EvalFirstDerivInt(a, d1) != S_OK ||
      curve.EvalSecondDerivInt(a, d2) != S_OK)
    return nullptr;
  // Room for four poles of two coordinates, hence a degree of at most 3.
  double poles[8];
  for (int i = 0; i < 2; ++i) {
    poles[i] = start[i];
    poles[2 + i] = start[i] + h * d1[i] / degree;
    // The start point and two derivatives there fix the third pole. For t^2 on [0, 3] with degree
    // 3 the poles are 0, 0, 9 * 2 / 6 = 3 and 9.
    if (degree == 3) poles[4 + i] = start[i] + 2 * h * d1[i] / 3 + h * h * d2[i] / 6;
    // Comes last, since with degree 1 it replaces the pole just written from the derivative.
    poles[2 * degree + i] = end[i];
  }
  const double knots[2] = {a, b};
  const int multiplicities[2] = {degree + 1, degree + 1};
  VekKnotVector vector(degree);
  vector.SetNonUniformKnotVector(degree, 2, knots, multiplicities);
  return factory->CreatePNurbs(vector, 0, poles, nullptr, plane);
}

VekCurve* VekCreateApproximatePNurbs(VekGeoFactory* factory, const VekBasis2DCurveEvaluator& curve,
                                     const VekMathInterval& interval, VekSurface* plane, double tolerance,
                                     int minDegree) {
  for (const double end : {interval.GetMin(), interval.GetMax()}) {
    double at[2];
    const double size = factory->GetModelSize();
    // The negated test refuses NaN as well as points beyond the model size.
    if (curve.Eval(end, at) != S_OK || !(std::fabs(at[0]) <= size && std::fabs(at[1]) <= size)) return nullptr;
  }
  const VekCivilCoordinate u(curve, 0), v(curve, 1);
  // Without a configuration, since newer ones refuse curves that leave the limits of the plane.
  const std::unique_ptr<VekFrFApproxCurve> op(
      VekCreateFrFApproxCurve(factory, nullptr, &u, &v, interval, plane, tolerance, VekSkillUnrun));
  if (!op) return nullptr;
  // These options have to be in place before Run, so the operator is created unrun.
  op->SetSideContinuity(2);
  op->SetMinDegree(minDegree);
  op->SetMaximumNumberOfSegments(0);  // older configurations have too few for spirals of several turns
  return op->Run() == 0 ? op->GetCurve() : nullptr;
}
