#pragma once

#include "VekMathSystemTwoSurfaces.h"

// Points of the intersection of two surfaces where it runs across a fixed direction of the first one's parameter plane:
// P1 = P2 and N2 . (S1u + c S1v) = 0, in the unknowns (u1, v1, u2, v2). An inner loop has at least two of them.
// The last equation is made of unit vectors. Borrows the two triples of coordinate functions.
class PELMORA_EXPORT VekMathSystemReturningPoints : public VekMathSystemTwoSurfaces {
 public:
  VekMathSystemReturningPoints(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionXY* const* fun1,
                               const VekMathFunctionXY* const* fun2, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  using VekMathSystemTwoSurfaces::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
};
