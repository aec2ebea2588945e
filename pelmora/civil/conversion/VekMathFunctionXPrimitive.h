#pragma once

#include <vector>

#include "VekMathBasisFunctionX.h"
#include "VekMathInterval.h"

// The integral of a function from an origin, over a range. Borrows the function. Values at steps of the range, and
// at the places given where the function may not be smooth, are kept: an evaluation integrates over a short and smooth
// piece only.
class VekMathFunctionXPrimitive : public VekMathBasisFunctionX {
 public:
  VekMathFunctionXPrimitive(const VekTolerance& tolerance, const VekMathFunctionX& integrand, double origin,
                            const VekMathInterval& range, const std::vector<double>& breaks);
  const char* IsA() const override { return "VekMathFunctionXPrimitive"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & VekEvalUpToSecond) == options; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  double Eval(const double& x) const override;
  double EvalFirstDeriv(const double& x) const override { return integrand_.Eval(x); }
  double EvalSecondDeriv(const double& x) const override { return integrand_.EvalFirstDeriv(x); }
  VekMathFunctionXPrimitive* Duplicate() const override { return new VekMathFunctionXPrimitive(*this); }

 private:
  double IntegratePiece(double from, double to) const;

  const VekMathFunctionX& integrand_;
  std::vector<double> bounds_, values_;  // of the pieces, increasing; the integrals up to there
};
