#pragma once

#include "VekMathImplicitSystem.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// The equations of a curve projected on a surface, for a march in (w, u, v): (C(w) - S(u, v)) . Su = 0 and (C(w) - S(u,
// v)) . Sv = 0. Borrows the coordinate functions.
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
