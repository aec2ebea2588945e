/*
 * Evaluates a function of a function by taking the jet of the inner one, then that of the outer
 * one at the inner value, and joining the two by the chain rule. The same steps serve numbers and
 * ranges. A Bernstein form is found by mapping the interval when the inner function is linear, or
 * by inserting the inner form into an outer polynomial.
 */
#include "VekMathCompositionX.h"

#include <algorithm>

#include "VekMathBernstein.h"
#include "VekMathJets.h"
#include "VekMathPolynomX.h"

VekMathCompositionX::VekMathCompositionX(const VekMathFunctionX* outer, const VekMathFunctionX* inner, bool owned)
    : VekMathCompositeFunction({outer, inner}, owned) {
  native_ = parts_.NativeOptions();
}

void VekMathCompositionX::EvalJet(double t, int order, double* jet) const {
  double inner[4], outer[4];
  VekMathJet::Of(parts_[1], t, order, inner);
  VekMathJet::Of(parts_[0], inner[0], order, outer);
  VekMathJet::Chain(outer, inner, order, jet);
}

void VekMathCompositionX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval inner[4], outer[4];
  VekMathJet::Of(parts_[1], t, order, inner);
  // The outer derivatives are bounded over the whole range of the inner function, so this needs
  // inner[0] first.
  VekMathJet::Of(parts_[0], inner[0], order, outer);
  VekMathJet::Chain(outer, inner, order, jet);
}

bool VekMathCompositionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const VekMathFunctionX &outer = parts_[0], &inner = parts_[1];
  if (inner.IsATypeOf(VekMathKindLinear)) {
    const double low = inner.Eval(interval.GetMin()), high = inner.Eval(interval.GetMax());
    if (!outer.GetBernstein(VekMathInterval(std::min(low, high), std::max(low, high)), out)) return false;
    // A falling inner function runs through the outer interval backwards. For 1 - t over [0, 1]
    // the ends are 1 and 0, so numerator and denominator coefficients are both reversed.
    if (low > high) {
      std::reverse(out.num, out.num + out.degree + 1);
      std::reverse(out.den, out.den + out.denDegree + 1);
    }
    return true;
  }
  const auto* polynomial = dynamic_cast<const VekMathPolynomX*>(&outer);
  VekMathBernstein form;
  double low, high;
  // Degrees multiply: a cubic of a cubic needs degree 9.
  if (!polynomial || !inner.GetBernstein(interval, form) || polynomial->GetDegree() * form.degree > form.kMaxDegree ||
      !form.Hull(low, high))
    return false;
  // About the middle of what the inner function takes, where the powers stay small.
  VekMathPolynomX centred(*polynomial);
  const double middle = 0.5 * (low + high);
  centred.ApplyFormalShiftOnVariable(middle - centred.GetOrigin());
  form.AddConstant(-middle);
  const double* c = centred.GetCoefficients();
  int k = centred.GetDegree();
  // Horner's scheme on forms. At degree 2 it builds c[2], then c[2] u + c[1], then (c[2] u + c[1])
  // u + c[0], with u the shifted inner form.
  out.SetConstant(c[k]);
  while (--k >= 0) {
    if (!out.Multiply(form)) return false;
    out.AddConstant(c[k]);
  }
  return true;
}
