#pragma once

#include "VekMathAnalyticFunctionX.h"
#include "VekMathCompositeFunction.h"

// numerator / denominator. A pole has the value +-VekMathInfinite and is never a root.
class PELMORA_EXPORT VekMathFractionX
    : public VekMathCompositeFunction<VekMathFractionX, VekMathAnalyticFunctionX, VekMathFunctionX> {
 public:
  VekMathFractionX(const VekMathFunctionX* num, const VekMathFunctionX* den, const VekTolerance&);
  const char* IsA() const override { return "VekMathFractionX"; }
  bool IsAKindOf(const char* name) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  // The roots of the numerator at which the denominator does not vanish as well.
  VekMathDiagnostic Solve(const VekMathInterval&, VekMathSetOfPointsND& roots, const VekMathAttrList* = nullptr,
                          VekSoftwareConfiguration* = nullptr) const override;
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override;

 protected:
  VekMathFractionX(const VekMathFunctionX* num, const VekMathFunctionX* den, const VekTolerance&, bool owned);

 private:
  const VekTolerance* tolerance_;
};
