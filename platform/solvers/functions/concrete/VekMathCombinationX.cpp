/*
 * Evaluates a weighted sum of functions of one variable by asking the parts on each call and
 * adding up their jets. The constant enters the value alone, since its derivatives vanish. The
 * Bernstein form is built the same way, but needs every part to have one.
 */
#include "VekMathCombinationX.h"

#include "VekMathAttrScaleOption.h"
#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekMathCombinationX::VekMathCombinationX(const VekMathFunctionX* f, double c, double constant)
    : VekMathCombinationX(1, &f, &c, constant) {}

VekMathCombinationX::VekMathCombinationX(int n, const VekMathFunctionX* const* f, const double* c, double constant)
    : VekMathCompositeFunction(n, f), c_(c, n), constant_(constant) {
  // An order counts as native only if all parts compute it: masks 7 and 3 leave 3.
  native_ = parts_.NativeOptions();
}

void VekMathCombinationX::EvalJet(double t, int order, double* jet) const {
  jet[0] = constant_;
  for (int k = 1; k <= order; ++k) jet[k] = 0.0;
  for (int i = 0; i < parts_.Size(); ++i) {
    // Room for the value and three derivatives, so order must not exceed 3.
    double part[4];
    VekMathJet::Of(parts_[i], t, order, part);
    for (int k = 0; k <= order; ++k) jet[k] += c_[i] * part[k];
  }
}

void VekMathCombinationX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  jet[0] = VekMathInterval(constant_, constant_);
  for (int k = 1; k <= order; ++k) jet[k] = VekMathInterval();
  for (int i = 0; i < parts_.Size(); ++i) {
    VekMathInterval part[4];
    VekMathJet::Of(parts_[i], t, order, part);
    for (int k = 0; k <= order; ++k) jet[k] = jet[k] + c_[i] * part[k];
  }
}

bool VekMathCombinationX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (parts_.Size() == 0) {
    out.SetConstant(constant_);
    return true;
  }
  // The first part is written straight into out, which saves a temporary. After a failure out may
  // hold an unfinished sum.
  if (!parts_[0].GetBernstein(interval, out)) return false;
  out.Scale(c_[0]);
  for (int i = 1; i < parts_.Size(); ++i) {
    VekMathBernstein part;
    if (!parts_[i].GetBernstein(interval, part) || !out.Add(part, c_[i])) return false;
  }
  // Added after Scale, which would otherwise multiply the constant by c_[0].
  out.AddConstant(constant_);
  return true;
}

void VekMathCombinationX::GetScaleOption(VekMathAttrScaleOption& out) const {
  // The first part speaks for the whole sum; the others are not asked.
  parts_.Size() ? parts_[0].GetScaleOption(out) : VekMathFunctionX::GetScaleOption(out);
}
