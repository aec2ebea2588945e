/*
 * Three equations that hold where the offset point of a surface coincides with the offset point
 * over a curve on another surface. The unknowns are the curve's parameter and the two surface
 * parameters. Eval reaches the curve's surface through the functions u and v, which SetFunctions
 * must have found before.
 */
#include "pelmora/intersection/VekSystem3x3s.h"

#include "VekMathFunctionX.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"

VekSystem3x3s::VekSystem3x3s(VekSoftwareConfiguration* configuration, VekSurface* surface, const VekPCurve* curve,
                             VekSurface* curveSurface, const double& radiusCurve, const double& radiusSurface,
                             short correctsNormal, const VekTolerance& tolerance)
    : VekOffsetMeetingSystem(configuration, tolerance, 3),
      surface_(configuration, surface, radiusSurface, correctsNormal, tolerance),
      curveSurface_(configuration, curveSurface, radiusCurve, correctsNormal, tolerance) {
  SetFunctions(curve);
}

void VekSystem3x3s::SetFunctions(const VekPCurve* curve) {
  u_ = v_ = nullptr;
  if (curve) curve->GetEquationUV(u_, v_);
  if (!u_ || !v_) VekOzmnull();
}

void VekSystem3x3s::SetCurve(const VekPCurve* curve) {
  SetFunctions(curve);
  // The functions and the surface must change together, since Eval feeds u and v of the curve into
  // curveSurface_.
  curveSurface_.SetGeometry(curve ? curve->GetSurface() : nullptr);
}

void VekSystem3x3s::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!u_ || !v_) return VekOzmnull();
  const double uv[2] = {u_->Eval(x[0]), v_->Eval(x[0])};
  double onCurve[3], onSurface[3];
  VekMathNxNFullMatrix curveSlopes(3), slopes(3);
  curveSurface_.EvalNormal(uv, onCurve, J ? &curveSlopes : nullptr);
  surface_.EvalNormal(x + 1, onSurface, J ? &slopes : nullptr);
  const double du = J ? u_->EvalFirstDeriv(x[0]) : 0, dv = J ? v_->EvalFirstDeriv(x[0]) : 0;
  for (int k = 0; k < 3; ++k) {
    f[k] = onSurface[k] - onCurve[k];
    if (!J) continue;
    // Chain rule through u and v; the minus comes from the subtraction in f. Slopes of 2 and 3
    // with du = 1 and dv = 2 give -(2 + 6) = -8.
    J->SetCoef(k, 0, -(curveSlopes.GetCoef(2 * k) * du + curveSlopes.GetCoef(2 * k + 1) * dv));
    J->SetCoef(k, 1, slopes.GetCoef(2 * k));
    J->SetCoef(k, 2, slopes.GetCoef(2 * k + 1));
  }
}

bool VekSystem3x3s::IsNullWithTol(const double*, const double* f, double& norm, double distance) const {
  norm = Measure(f);
  return norm < distance * distance;
}
