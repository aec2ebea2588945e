#pragma once

#include "VekBlendSide.h"
#include "VekMathSystemXY.h"

// The balls that touch one curve at a given place, and another curve anywhere: (s, w), the way of the centre around the
// place, a length, and the parameter on the other curve.
class VekConstantFilletCrvCrvInitSystem : public VekMathSystemXY {
 public:
  VekConstantFilletCrvCrvInitSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& fixed, double t,
                                    const VekBlendSide& searched, double radius, const VekTolerance& tolerance);

  const char* IsA() const override { return "VekConstantFilletCrvCrvInitSystem"; }
  bool IsOption(int mask) const override;
  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  double EvalF(double s, double w) const override;  // the arm is normal to the curve
  double EvalG(double s, double w) const override;  // and as long as the radius
  double EvalFirstDerivFX(double s, double w) const override;
  double EvalFirstDerivFY(double s, double w) const override;
  double EvalFirstDerivGX(double s, double w) const override;
  double EvalFirstDerivGY(double s, double w) const override;

  VekMathVector EvalCentre(double s) const;

 private:
  VekMathVector EvalTurn(double s) const;  // the derivative of the centre
  const VekBlendSide searched_;
  const double radius_;
  VekMathVector place_, first_, second_;  // the latter two span the normal plane
};
