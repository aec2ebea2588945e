/*
 * Answers for a scaled function by asking the one part at the scaled variable and correcting the
 * result. Point and interval jets follow the chain rule, while the Bernstein form needs just its
 * values scaled.
 */
#include "VekMathScaleFunctionX.h"

#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekMathScaleFunctionX::VekMathScaleFunctionX(const VekMathFunctionX* f, double valueFactor, double variableFactor)
    : VekMathCompositeFunction({f}), valueFactor_(valueFactor), variableFactor_(variableFactor) {
  native_ = parts_.NativeOptions();
}

void VekMathScaleFunctionX::EvalJet(double t, int order, double* jet) const {
  VekMathJet::Of(parts_[0], variableFactor_ * t, order, jet);
  double factor = valueFactor_;
  // The derivative k carries valueFactor_ * variableFactor_^k. With factors 3 and 2 and f = x^2 at
  // t = 1, the part gives 4, 4, 2 at 2, and the result is 12, 24, 24.
  for (int k = 0; k <= order; ++k, factor *= variableFactor_) jet[k] *= factor;
}

void VekMathScaleFunctionX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathJet::Of(parts_[0], variableFactor_ * t, order, jet);
  double factor = valueFactor_;
  for (int k = 0; k <= order; ++k, factor *= variableFactor_) jet[k] = factor * jet[k];
}

bool VekMathScaleFunctionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const VekMathInterval scaled(variableFactor_ * interval.GetMin(), variableFactor_ * interval.GetMax());
  // A negative factor would swap the ends of the interval and zero would collapse it; written with
  // a negation, the test also turns NaN away.
  if (!(variableFactor_ > 0.0) || !parts_[0].GetBernstein(scaled, out)) return false;
  out.Scale(valueFactor_);
  return true;
}

void VekMathScaleFunctionX::GetScaleOption(VekMathAttrScaleOption& out) const { parts_[0].GetScaleOption(out); }
