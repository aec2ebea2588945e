#pragma once

#include "VekEquationDistPtTabCyl.h"

// The derivative of VekEquationDistPtTabCyl: its roots are the directrix points whose rulings hold the feet of the
// perpendiculars from a point.
class VekEquationProjPtTabCyl : public VekProfileEquation {
 public:
  VekEquationProjPtTabCyl(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                          const VekMathVector& direction, const VekMathFunctionX& x, const VekMathFunctionX& y,
                          const VekMathFunctionX& z, const VekTolerance& tolerance)
      : VekProfileEquation(configuration, tolerance, 1),
        distance_(configuration, point, direction, x, y, z, tolerance) {}
  const char* IsA() const override { return "VekEquationProjPtTabCyl"; }
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationProjPtTabCyl(*this); }

 private:
  void EvalJet(double t, int order, double* jet) const override;

  VekEquationDistPtTabCyl distance_;
};
