#pragma once

#include "VekEquationDistPtRevol.h"

// Half the derivative of VekEquationDistPtRevol. Its roots lie on the parallels that hold the feet of the
// perpendiculars from a point: on the point's side of the axis, or on the opposite side, where the point's distance
// from the axis counts as negative.
class VekEquationProjPtRevol : public VekProfileSlope<VekEquationDistPtRevol> {
 public:
  // `side`: 1 the point's own, -1 the opposite one.
  VekEquationProjPtRevol(VekSoftwareConfiguration* configuration, double r, double h, int side,
                         const VekMathFunctionX& radius, const VekMathFunctionX& height, const VekTolerance& tolerance)
      : VekProfileSlope(configuration, tolerance,
                        VekEquationDistPtRevol(configuration, side * r, h, radius, height, tolerance), 0.5) {}
  const char* IsA() const override { return "VekEquationProjPtRevol"; }
  VekMathFunctionX* Duplicate() const override { return new VekEquationProjPtRevol(*this); }
};
