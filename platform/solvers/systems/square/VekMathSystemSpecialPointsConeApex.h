#pragma once

#include "VekMathSystemTwoSurfaces.h"

// The apex A of a cone (the first surface, axis W) on another surface, with the generatrix that is tangent to it there:
// (P2 - A) . S2u = (P2 - A) . S2v = (P1 - A) . W = S1v . N2 = 0 in the unknowns (u1, v1, u2, v2), u1 the cone's angle
// and v1 the length along its generatrices. Tangents and normal are of unit length. Borrows the coordinate functions.
class PELMORA_EXPORT VekMathSystemSpecialPointsConeApex : public VekMathSystemTwoSurfaces {
 public:
  // k: parameter units per radian of the cone's angle. W: three values, copied.
  VekMathSystemSpecialPointsConeApex(VekSoftwareConfiguration*, const VekTolerance&,
                                     const VekMathFunctionXY* const* fun1, const VekMathFunctionXY* const* fun2,
                                     double k, const double* W, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  using VekMathSystemTwoSurfaces::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  const double* GetApex() const { return apex_; }

 private:
  double unitsPerRadian_;
  double axis_[3];
  double apex_[3];
};
