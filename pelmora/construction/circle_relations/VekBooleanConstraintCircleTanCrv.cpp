/*
 * Accepts a point x that lies strictly on the chosen side of a curve's tangent, taken at parameter
 * t. SetPCurve replaces curve, limits and side together and serves the constructor too.
 */
#include "pelmora/construction/VekBooleanConstraintCircleTanCrv.h"

#include "VekMathVector2D.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurParam.h"

VekBooleanConstraintCircleTanCrv::VekBooleanConstraintCircleTanCrv(VekSoftwareConfiguration* configuration,
                                                                   const VekPCurve* curve, const VekCrvLimits& limits,
                                                                   int side)
    : configuration_(configuration) {
  SetPCurve(curve, limits, side);
}

VekBooleanConstraintCircleTanCrv::~VekBooleanConstraintCircleTanCrv() = default;

void VekBooleanConstraintCircleTanCrv::SetPCurve(const VekPCurve* curve, const VekCrvLimits& limits, int side) {
  curve_ = curve;
  limits_ = limits;
  side_ = side;
  if (!curve) VekOzmnull();
}

const char* VekBooleanConstraintCircleTanCrv::IsA() const { return "VekBooleanConstraintCircleTanCrv"; }

// Only index 0 has a bounded domain, the one for t; IsSatisfied does not compare t with it.
VekMathInterval VekBooleanConstraintCircleTanCrv::GetExteriorDomain(int i) const {
  return i == 0 ? VekMathInterval(limits_.GetLowParam(), limits_.GetHighParam()) : VekMathInterval();
}

bool VekBooleanConstraintCircleTanCrv::IsSatisfied(const double* x, const double* t) const {
  // Side 0 accepts everything, even without a curve.
  if (side_ == 0) return true;
  if (VekReportIf(!curve_)) return false;
  VekSurParam at;
  VekMathVector2D tangent;
  curve_->EvalUV(curve_->CreateParam(*t), VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &tangent);
  // With tangent (0, 1) at the origin, x at (-3, 0) gives 3, so side 1 is the left of the tangent.
  return (tangent ^ VekMathVector2D(x[0] - at.GetParamU(), x[1] - at.GetParamV())) * side_ > 0;
}
