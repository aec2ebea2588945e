/*
 * Evaluates, along a curve on a surface, how far the surface normal is from being perpendicular to
 * a fixed direction or to the direction of turning about an axis. Both functions get the normal
 * from EvalNormal, which feeds u(t) and v(t) into the three coordinate functions and crosses the
 * first derivatives. They are zero where the perpendicularity holds.
 */
#include "pelmora/extension/VekPCurveNormalEquation.h"

#include "VekMathFunctionXY.h"

namespace {

// The normal Su x Sv, not of unit length, and the point.
VekMathVector EvalNormal(const VekMathFunctionX* const uv[2], const VekMathFunctionXY* const xyz[3], double t,
                         double point[3]) {
  const double u = uv[0]->Eval(t), v = uv[1]->Eval(t);
  double Su[3], Sv[3];
  for (int k = 0; k < 3; ++k)
    xyz[k]->Eval(u, v, VekEvalUpToFirst, &point[k], &Su[k], &Sv[k], nullptr, nullptr, nullptr);
  return VekMathVector(Su) ^ VekMathVector(Sv);
}

}  // namespace

VekPCurveNormalEquation::VekPCurveNormalEquation(VekSoftwareConfiguration*, const VekMathFunctionX* u,
                                                 const VekMathFunctionX* v, const VekMathFunctionXY* x,
                                                 const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                                 const VekMathVector& direction, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 1), uv_{u, v}, xyz_{x, y, z}, direction_(direction) {}

double VekPCurveNormalEquation::Eval(const double& t) const {
  double point[3];
  // The normal is not scaled to unit length, so this is no cosine: normal (0, 3, 4) and direction
  // (0, 0, 1) give 4.
  return EvalNormal(uv_, xyz_, t, point) * direction_;
}

VekPCurveNormalEquationAcrossRevol::VekPCurveNormalEquationAcrossRevol(
    VekSoftwareConfiguration*, const VekMathFunctionX* u, const VekMathFunctionX* v, const VekMathFunctionXY* x,
    const VekMathFunctionXY* y, const VekMathFunctionXY* z, const VekMathPoint& origin, const VekMathVector& axis,
    const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 1), uv_{u, v}, xyz_{x, y, z}, origin_(origin), axis_(axis) {}

double VekPCurveNormalEquationAcrossRevol::Eval(const double& t) const {
  double point[3];
  const VekMathVector normal = EvalNormal(uv_, xyz_, t, point);
  // The cross product is the direction in which the point moves when turned about the axis. It
  // vanishes on the axis, and so does the value.
  return normal * (axis_ ^ (VekMathPoint(point[0], point[1], point[2]) - origin_));
}
