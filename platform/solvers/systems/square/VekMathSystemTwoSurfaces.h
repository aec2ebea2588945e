#pragma once

#include "VekMathSystem.h"

class VekMathFunctionXY;

// Base of systems about two surfaces, in the unknowns (u1, v1, u2, v2). They compute values and Jacobian in one go.
// Borrows the two triples of coordinate functions.
class PELMORA_EXPORT VekMathSystemTwoSurfaces : public VekMathSystem {
 public:
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override = 0;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;

 protected:
  VekMathSystemTwoSurfaces(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionXY* const* fun1,
                           const VekMathFunctionXY* const* fun2, const VekMathAttrList*);

  const VekMathFunctionXY* first_[3];
  const VekMathFunctionXY* second_[3];
};
