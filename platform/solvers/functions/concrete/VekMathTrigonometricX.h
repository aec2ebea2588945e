#pragma once

#include "VekMathAnalyticFunctionX.h"

// a cos(omega t) + b sin(omega t) + c. Solved in closed form.
class PELMORA_EXPORT VekMathTrigonometricX : public VekMathAnalyticFunctionX {
 public:
  VekMathTrigonometricX(double a, double b, double c, double omega, const VekTolerance&);
  const char* IsA() const override { return "VekMathTrigonometricX"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  // Over exactly one period, a root at both ends is given once, at the low end.
  VekMathDiagnostic Solve(const VekMathInterval&, VekMathSetOfPointsND& roots, const VekMathAttrList* = nullptr,
                          VekSoftwareConfiguration* = nullptr) const override;
  VekMathFunctionX* Duplicate() const override;
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override;
  const VekTolerance& GetTolerance() const override { return *tolerance_; }

 private:
  double a_, b_, c_, omega_;
  const VekTolerance* tolerance_;
};
