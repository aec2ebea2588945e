/*
 * Computes the curvature of a curve from its first two derivatives, as their cross product over
 * the cube of the speed. For a curve on a surface the result can carry a sign for the side of the
 * surface normal it turns to, or be taken in the parameter plane after UseSpaceUV. Without a curve
 * it is 0, and at zero speed infinite.
 */
#include "pelmora/mass/VekMathCurvatureFunctionX.h"

#include <cmath>

#include "VekMathConstants.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekSurface.h"

static constexpr int kCurvaturePower = -1;

VekMathCurvatureFunctionX::VekMathCurvatureFunctionX(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                     const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, kCurvaturePower, 1), curve_(curve), configuration_(configuration) {}

VekMathCurvatureFunctionX::VekMathCurvatureFunctionX(VekSoftwareConfiguration* configuration, const VekPCurve* pcurve,
                                                     const VekTolerance& tolerance, short sign)
    : VekMathCurvatureFunctionX(configuration, pcurve, tolerance) {
  pcurve_ = pcurve;
  sign_ = sign;
}

// Leaves other curve types as they were. Once switched, the result is signed by the plane's own
// orientation and sign_ plays no part.
void VekMathCurvatureFunctionX::UseSpaceUV() {
  if (!curve_ || !curve_->IsATypeOf(VekPCurve::kType)) return;
  pcurve_ = static_cast<const VekPCurve*>(curve_);
  isInPlane_ = true;
}

double VekMathCurvatureFunctionX::Eval(const double& t) const { return curve_ ? EvalAt(curve_->CreateParam(t)) : 0; }

double VekMathCurvatureFunctionX::EvalAt(const VekCrvParam& param) const {
  if (!curve_) return 0;
  if (isInPlane_) {
    VekMathVector2D d1, d2;
    pcurve_->EvalUV(param, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1, &d2);
    const double speed = d1.Norm();
    return speed > 0 ? (d1 ^ d2) / speed / speed / speed : VekMathInfinite;
  }
  VekMathVector d1, d2;
  curve_->Eval(param, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1, &d2);
  const double speed = d1.Norm();
  if (!(speed > 0)) return VekMathInfinite;
  const VekMathVector cross = d1 ^ d2;
  // A circle of radius 2 run at speed 2 gives 4 / 2 / 2 / 2 = 0.5.
  const double curvature = cross.Norm() / speed / speed / speed;
  if (!pcurve_ || sign_ == 0) return curvature;
  VekMathVector normal;
  const VekSurParam place = pcurve_->GetSurParam(param);
  if (!pcurve_->GetSurface()->EvalNormal(place, normal)) return curvature;
  const double left = normal * cross;
  constexpr double kRounding = 1e-10;  // a circle around a cylinder turns to neither side, however the cylinder stands
  // The bound scales with the cross product, so the speed of the parameter does not matter.
  if (std::fabs(left) <= kRounding * cross.Norm()) return 0;
  return left > 0 ? sign_ * curvature : -sign_ * curvature;
}
