/*
 * Builds surface parameters from local values on a patch or from ratios between two corners.
 */
#include "VekSurParam.h"

#include "VekSurLimits.h"

VekSurParam::VekSurParam(double localU, int patchU, double localV, int patchV, const VekSurParamReference* reference)
    : u_(localU), v_(localV), patchU_(patchU), patchV_(patchV), reference_(reference) {
  if (!reference) return;
  // The given patch is kept without a new search, so a value on a knot stays on the side the
  // caller chose.
  u_ += reference->GetLowU(patchU);
  v_ += reference->GetLowV(patchV);
}

namespace {
// Exact at both ends, whatever the magnitudes.
double Between(double low, double high, double ratio) {
  if (ratio == 1) return high;
  return low + ratio * (high - low);
}
}  // namespace

void VekSurParam::SetParam(double ratioU, double ratioV, const VekSurLimits& limits) {
  SetParam(ratioU, ratioV, limits.GetLow(), limits.GetHigh());
}

void VekSurParam::SetParam(double ratioU, double ratioV, const VekSurParam& a, const VekSurParam& b) {
  // The patch is located anew from the result; the reference of b is ignored.
  SetParam(Between(a.u_, b.u_, ratioU), Between(a.v_, b.v_, ratioV), a.reference_);
}
