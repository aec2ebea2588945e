/*
 * Evaluates a curve in the parameter plane of a surface, taken from a parameter curve or from
 * another function that yields u and v, and measures distances there or in space. Once a gap is
 * set, evaluations also record how far the input itself runs outside the surface limits, and
 * SecondaryErrorRatio judges values against both the gap and that record. SetSupportGap therefore
 * has to come before the evaluations that are to count.
 */
#include "VekFrFApprox2DCurveOnSupportFunc.h"

#include <algorithm>

#include "VekFrFApproxPure3DCurveFunc.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekSeamLeap.h"
#include "VekSurface.h"

VekFrFApprox2DCurveOnSupportFunc::VekFrFApprox2DCurveOnSupportFunc(const VekPCurve& curve, bool toleranceIn3D)
    : curve_(&curve), support_(*curve.GetSurface()), in3D_(toleranceIn3D) {}

void VekFrFApprox2DCurveOnSupportFunc::SetSupportGap(double gap) {
  gap_ = gap;
  if (gap > 0) support_.GetLimits(limits_);
}

void VekFrFApprox2DCurveOnSupportFunc::Eval(double t, Side side, double* value, double* first, double* second) {
  if (plane_) {
    plane_->Eval(t, side, value, first, second);
  } else {
    VekSurParam place;
    VekMathVector2D d1, d2;
    // Bits 1, 2 and 4 ask for the value, the first and the second derivative: first without second
    // gives 1 | 2 = 3.
    const int orders = 1 | (first ? 2 : 0) | (second ? 4 : 0);
    curve_->EvalUV(VekFindKnotAtParameter(*curve_, t, side), VekCrvEvalCommand(orders), &place, first ? &d1 : nullptr,
                   second ? &d2 : nullptr);
    value[0] = place.GetParamU(), value[1] = place.GetParamV();
    for (int k = 0; k < 2; ++k) {
      if (first) first[k] = d1[k];
      if (second) second[k] = d2[k];
    }
  }
  if (gap_ > 0) inputGap_ = std::max(inputGap_, GetGap(value));
}

double VekFrFApprox2DCurveOnSupportFunc::DistanceInSpace(const double* a, const double* b) const {
  return support_.EvalPoint(support_.CreateParam(a[0], a[1]))
      .DistanceTo(support_.EvalPoint(support_.CreateParam(b[0], b[1])));
}

double VekFrFApprox2DCurveOnSupportFunc::Distance(int component, const double* a, const double* b) const {
  return in3D_ ? DistanceInSpace(a, b) : VekFrFApproxFunctionX::Distance(component, a, b);
}

// Gives -1 for a place inside the limits, also if it gets there by being carried over a seam; else
// the distance in space to the nearest u and v within the limits.
double VekFrFApprox2DCurveOnSupportFunc::GetGap(const double* uv) const {
  const VekSurParam &low = limits_.GetLow(), &high = limits_.GetHigh();
  const auto clamp = [&](const double* from, double* inside) {
    inside[0] = std::clamp(from[0], low.GetParamU(), high.GetParamU());
    inside[1] = std::clamp(from[1], low.GetParamV(), high.GetParamV());
    return inside[0] != from[0] || inside[1] != from[1];
  };
  double inside[2], turned[2];
  if (!clamp(uv, inside)) return -1;
  // Over a seam, a curve goes on along the surface.
  VekBringInside(support_, limits_, support_.CreateParam(uv[0], uv[1])).GetParams(turned[0], turned[1]);
  return clamp(turned, inside) ? DistanceInSpace(turned, inside) : -1;
}

// -1 means no objection. With gap_ 0.001 and inputGap_ 0.004, a gap of 0.003 passes because the
// input strays further, while 0.005 gives 5.
double VekFrFApprox2DCurveOnSupportFunc::SecondaryErrorRatio(const double* value) const {
  if (gap_ <= 0) return -1;
  const double gap = GetGap(value);
  return gap > gap_ && gap > inputGap_ ? gap / gap_ : -1;
}
