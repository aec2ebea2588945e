/*
 * Maps parameters by one straight formula fixed at construction from the ends of both limits.
 * Inverting leaves scale_ and shift_ alone; GetCoef converts them when asked.
 */
#include "VekLinearMapX.h"

#include "VekGeometricObjectsInputError.h"

VekLinearMapX::VekLinearMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve,
                             double gap, int reversed)
    : VekMapX(ref, onRef, curve, onCurve, gap, reversed ? -1 : 1) {
  const double low = GetMadeLimits(0).GetLowParam(), length = GetMadeLimits(0).GetHighParam() - low;
  // The base has already put both limits in increasing order, so the reversal is applied here: [0,
  // 2] onto [10, 20] reversed starts at 20, giving scale -5 and shift 20.
  const double start = reversed ? GetMadeLimits(1).GetHighParam() : GetMadeLimits(1).GetLowParam();
  const double end = reversed ? GetMadeLimits(1).GetLowParam() : GetMadeLimits(1).GetHighParam();
  if (!(length > 0)) VekGeometricObjectsInputError::Raise("A mapping starts from limits without length");
  scale_ = (end - start) / length;
  shift_ = start - scale_ * low;
  if (scale_ == 0) orientation_ = 0;
}

void VekLinearMapX::GetCoef(double& scale, double& shift) const {
  scale = scale_, shift = shift_;
  if (IsInverted() && scale_ != 0) scale = 1 / scale_, shift = -shift_ / scale_;
}

VekMapX* VekLinearMapX::Duplicate() const { return new VekLinearMapX(*this); }
VekMapX::Value VekLinearMapX::Map(double t, int) const { return {scale_ * t + shift_, scale_, 0}; }
double VekLinearMapX::MapBack(double w) const {
  // A constant mapping has no inverse, so the low end stands for all.
  return scale_ != 0 ? (w - shift_) / scale_ : GetMadeLimits(0).GetLowParam();
}
