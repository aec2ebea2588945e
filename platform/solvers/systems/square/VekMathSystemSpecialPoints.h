#pragma once

#include "VekMathSystemTwoSurfaces.h"

// Common normals of two surfaces, tangential contacts included, in the unknowns (u1, v1, u2, v2):
// (P1 - P2) . S1u = (P1 - P2) . S1v = N1 . S2u = N1 . S2v = 0, the tangents and the normal of unit length.
// Borrows the two triples of coordinate functions.
class PELMORA_EXPORT VekMathSystemSpecialPoints : public VekMathSystemTwoSurfaces {
 public:
  VekMathSystemSpecialPoints(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionXY* const* fun1,
                             const VekMathFunctionXY* const* fun2, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  using VekMathSystemTwoSurfaces::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
};
