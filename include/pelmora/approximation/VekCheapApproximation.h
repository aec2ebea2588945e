#pragma once

#include <memory>
#include <vector>

#include "VekOzmVirtual.h"

class VekMathFunctionX;
class VekSoftwareConfiguration;

// Approximates several functions over one interval by polynomials of degree 8 on common arcs. Functions and array are
// borrowed. Created by VekCreateCheapApproximation (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekCheapApproximation : public VekOzmVirtual {
 public:
  VekCheapApproximation(VekSoftwareConfiguration* configuration, int n, double a, double b,
                        VekMathFunctionX** functions, double tolerance);
  ~VekCheapApproximation() override;

  void SetMaxDepth(int depth) { maxDepth_ = depth; }         // allows up to 2^depth arcs; 10 by default
  void SetInternalContinuity(int order) { inner_ = order; }  // between arcs; 1 by default
  int Run();  // 0 when all functions are approximated within the tolerance
  // `i`: from 0. The caller deletes the result. It may exceed the tolerance when the depth did not suffice. Null when
  // there is none.
  VekMathFunctionX* GetResult(int i) const;

  // Write the value (or first derivative) of function i, or of all functions when i is negative.
  void Eval(double t, double* out, int i) const;
  void EvalFirstDeriv(double t, double* out, int i) const;

 private:
  std::vector<const VekMathFunctionX*> functions_;
  double a_, b_, tolerance_;
  int maxDepth_ = 10, inner_ = 1;
  std::vector<std::unique_ptr<VekMathFunctionX>> results_;
};
