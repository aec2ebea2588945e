#include "VekPositionInLoops.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekPCurve.h"
#include "VekSurLimits.h"

// The v of an end. An end at the height of the place counts as above it, so that curves that follow each other agree.
double VekPositionInLoops::GetEnd(const VekPCurve& curve, double t) const {
  const VekSurParam place = curve.GetSurParam(curve.CreateParam(t));
  return std::fabs(place.GetParamV() - v_) <= gap_ ? HUGE_VAL : place.GetParamV();
}

void VekPositionInLoops::Add(const VekPCurve& curve, const VekCrvParam& start, const VekCrvParam& end) {
  const double low = std::min(start.GetParam(), end.GetParam()), high = std::max(start.GetParam(), end.GetParam());
  AddPiece(curve, low, high, GetEnd(curve, low), GetEnd(curve, high), 0);
}

void VekPositionInLoops::AddPiece(const VekPCurve& curve, double low, double high, double vLow, double vHigh,
                                  int depth) {
  const VekSurLimits box = curve.GetBoxUV(VekCrvLimits(curve.CreateParam(low), curve.CreateParam(high)));
  double u0, v0, u1, v1;
  box.GetExtremities(u0, v0, u1, v1);
  if (u1 < u_ - tolerance_ || v1 < v_ - std::max(tolerance_, gap_) || v0 > v_ + tolerance_) return;
  if (u0 > u_ + tolerance_) {  // all of it to the right: only its ends count
    if ((vLow > v_) != (vHigh > v_)) isInside_ = !isInside_;
    return;
  }
  const double middle = 0.5 * (low + high);
  if (std::max(u1 - u0, v1 - v0) <= tolerance_ || depth > 50 || middle <= low || middle >= high) {
    isOnBorder_ = true;
    return;
  }
  const VekSurParam place = curve.GetSurParam(curve.CreateParam(middle));
  AddPiece(curve, low, middle, vLow, place.GetParamV(), depth + 1);
  AddPiece(curve, middle, high, place.GetParamV(), vHigh, depth + 1);
}
