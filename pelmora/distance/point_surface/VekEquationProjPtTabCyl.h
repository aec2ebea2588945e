#pragma once

#include "VekEquationDistPtTabCyl.h"

// The derivative of VekEquationDistPtTabCyl: its roots are the directrix points whose rulings hold the feet of the
// perpendiculars from a point.
class VekEquationProjPtTabCyl : public VekProfileSlope<VekEquationDistPtTabCyl> {
 public:
  VekEquationProjPtTabCyl(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                          const VekMathVector& direction, const VekMathFunctionX& x, const VekMathFunctionX& y,
                          const VekMathFunctionX& z, const VekTolerance& tolerance)
      : VekProfileSlope(configuration, tolerance,
                        VekEquationDistPtTabCyl(configuration, point, direction, x, y, z, tolerance), 1) {}
  const char* IsA() const override { return "VekEquationProjPtTabCyl"; }
  VekMathFunctionX* Duplicate() const override { return new VekEquationProjPtTabCyl(*this); }
};
