/*
 * Evaluates, solves and converts the quotient of two functions of one variable. Each evaluation
 * takes the jets of both parts, value first and then derivatives, and combines them by the
 * quotient rule. Roots come from the numerator alone and are then filtered with the denominator.
 * Part 0 is the numerator and part 1 the denominator throughout.
 */
#include "VekMathFractionX.h"

#include <cmath>
#include <memory>

#include "VekMathBernstein.h"
#include "VekMathConstants.h"
#include "VekMathJets.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

VekMathFractionX::VekMathFractionX(const VekMathFunctionX* num, const VekMathFunctionX* den,
                                   const VekTolerance& tolerance)
    : VekMathFractionX(num, den, tolerance, false) {}

// Keeps the address of the tolerance, not a copy, so the tolerance has to outlive the fraction.
VekMathFractionX::VekMathFractionX(const VekMathFunctionX* num, const VekMathFunctionX* den,
                                   const VekTolerance& tolerance, bool owned)
    : VekMathCompositeFunction({num, den}, owned), tolerance_(&tolerance) {
  native_ = parts_.NativeOptions();
}

bool VekMathFractionX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathFractionX") || VekMathFunctionX::IsAKindOf(name);
}

void VekMathFractionX::EvalJet(double t, int order, double* jet) const {
  double n[4], d[4];
  VekMathJet::Of(parts_[0], t, order, n);
  VekMathJet::Of(parts_[1], t, order, d);
  VekMathJet::Quotient(n, d, 1.0 / d[0], order, jet);
  // Written as a negated comparison so that NaN is caught too. The sign bits choose the side: 1 /
  // 0.0 gives +VekMathInfinite and 1 / -0.0 gives -VekMathInfinite.
  if (!(std::fabs(jet[0]) < VekMathInfinite)) {  // a pole, or 0 / 0
    jet[0] = std::signbit(n[0]) != std::signbit(d[0]) ? -VekMathInfinite : VekMathInfinite;
    for (int k = 1; k <= order; ++k)
      if (!std::isfinite(jet[k])) jet[k] = 0.0;
  }
}

void VekMathFractionX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  VekMathInterval n[4], d[4];
  VekMathJet::Of(parts_[0], t, order, n);
  VekMathJet::Of(parts_[1], t, order, d);
  VekMathJet::Quotient(n, d, reciprocal(d[0]), order, jet);
}

VekMathDiagnostic VekMathFractionX::Solve(const VekMathInterval& domain, VekMathSetOfPointsND& roots,
                                          const VekMathAttrList* attributes, VekSoftwareConfiguration* config) const {
  const VekMathDiagnostic diagnostic = parts_[0].Solve(domain, roots, attributes, config);
  // Runs backwards so that removing a point does not shift those still to be checked. For (t * t -
  // 1) / (t - 1) the root 1 goes, as the denominator is 0 there, while -1 stays, as 2 exceeds
  // margin * 2 for a margin below 1.
  for (int i = roots.GetNumberOfPoints() - 1; i >= 0; --i) {
    const double t = roots[i][0], margin = tolerance_->RelativeEpsilon();
    double den, slope;
    parts_[1].Eval(t, VekEvalUpToFirst, &den, &slope, nullptr);
    // Both vanish together when the denominator does within the accuracy of the root.
    if (std::fabs(den) <= margin * (std::fabs(slope) * (1.0 + std::fabs(t)))) roots.RemovePoint(i);
  }
  return diagnostic;
}

VekMathFunctionX* VekMathFractionX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathFractionX>(*this);
  if (tolerance) copy->tolerance_ = tolerance;
  // Must follow the copy construction, which starts from the parts of this fraction. A null
  // tolerance leaves tolerance_ as it is.
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathFractionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  VekMathBernstein den;
  // The numerator is written to `out` first, so `out` may be changed even when the result is
  // false.
  return parts_[0].GetBernstein(interval, out) && parts_[1].GetBernstein(interval, den) && out.Divide(den);
}

const VekTolerance& VekMathFractionX::GetTolerance() const { return *tolerance_; }
