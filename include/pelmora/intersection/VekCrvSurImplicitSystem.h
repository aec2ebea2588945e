#pragma once

#include "VekMathImplicitSystem.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// The feet of a curve on a surface as a system to be marched: (C(w) - S(u, v)) . Su = (C(w) - S(u, v)) . Sv = 0 in the
// unknowns (w, u, v). Borrows the coordinate functions.
class VekCrvSurImplicitSystem : public VekMathImplicitSystem {
 public:
  VekCrvSurImplicitSystem(VekSoftwareConfiguration*, const VekMathFunctionX* x, const VekMathFunctionX* y,
                          const VekMathFunctionX* z, const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                          const VekMathFunctionXY* Z, const VekTolerance&, const VekMathAttrList*);
  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;

 protected:
  struct Place;  // the curve and the surface there
  void Evaluate(const double* x, bool withSecond, Place& place) const;

  const VekMathFunctionX* curve_[3];
  const VekMathFunctionXY* surface_[3];
};
