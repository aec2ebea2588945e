#pragma once

#include "VekBlendSide.h"
#include "VekMathSystemXY.h"

// The balls between two curves whose contact on the first one turns back: (t1, t2). There the first arm lies in the
// plane of the first tangent and the chord between the contacts.
//
// The contact also turns where the second curve bends as the ball does. Such balls are not found: the curve runs inside
// them right beside the contact.
class VekConstantFilletCrvCrvTurnSystem : public VekMathSystemXY {
 public:
  VekConstantFilletCrvCrvTurnSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                    const VekBlendSide& second, double radius, const VekTolerance& tolerance)
      : VekMathSystemXY(configuration, tolerance), first_(first), second_(second), radius_(radius) {}

  const char* IsA() const override { return "VekConstantFilletCrvCrvTurnSystem"; }
  bool IsOption(int mask) const override { return (mask & ~0x33) == 0; }  // values and first derivatives
  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  double EvalF(double t1, double t2) const override { return Eval(t1, t2).f[0]; }  // the arm is normal to the curve
  double EvalG(double t1, double t2) const override { return Eval(t1, t2).g[0]; }  // and as long as the radius
  double EvalFirstDerivFX(double t1, double t2) const override { return Eval(t1, t2).f[1]; }
  double EvalFirstDerivFY(double t1, double t2) const override { return Eval(t1, t2).f[2]; }
  double EvalFirstDerivGX(double t1, double t2) const override { return Eval(t1, t2).g[1]; }
  double EvalFirstDerivGY(double t1, double t2) const override { return Eval(t1, t2).g[2]; }

  VekMathVector EvalCentre(double t1, double t2) const { return Eval(t1, t2).centre; }

 private:
  struct Values {
    VekMathVector centre;
    double f[3], g[3];  // the value, its derivatives by t1 and t2
  };
  Values Eval(double t1, double t2) const;
  const VekBlendSide first_, second_;
  const double radius_;
};
