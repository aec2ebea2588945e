#pragma once

#include "VekMathSystem.h"

class VekMathFunctionXY;

// Points of the intersection of two surfaces where it runs across a fixed direction of the first one's parameter plane:
// P1 = P2 and N2 . (S1u + c S1v) = 0, in the unknowns (u1, v1, u2, v2). An inner loop has at least two of them.
// The last equation is made of unit vectors. Borrows the two triples of coordinate functions.
class PELMORA_EXPORT VekMathSystemReturningPoints : public VekMathSystem {
 public:
  VekMathSystemReturningPoints(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionXY* const* fun1,
                               const VekMathFunctionXY* const* fun2, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;

 private:
  const VekMathFunctionXY* first_[3];
  const VekMathFunctionXY* second_[3];
};
