#pragma once

#include <memory>

#include "VekMathMarchingMultipleConstraints.h"

class VekPCurve;
class VekSurface;

// The equations of balls that touch a surface, and touch a face at a given curve, for hosts that march them themselves.
// The unknowns are the parameter of the curve, u and v of the surface, and the radius. The equations are the distance
// vector between the centres that follow from both contacts.
//
// A march ends at a constraint: 0, where the curve meets the surface; 1, half a degree before a section has the angle
// zero or pi; and 2, which must be switched on, where the contact turns back along the curve. The geometry is borrowed.
class PELMORA_EXPORT VekHoldCurveFilletEquation : public VekMathMarchingMultipleConstraints {
 public:
  // `side`: 1 where the ball lies on the side of the normal, -1 on the other. Without the curve or the surface there is
  // no solution.
  VekHoldCurveFilletEquation(VekSoftwareConfiguration* configuration, const VekPCurve* held, int heldSide,
                             VekSurface* surface, int side, const VekMathAttrList* attributes = nullptr);
  ~VekHoldCurveFilletEquation() override;

  using VekMathMarchingMultipleConstraints::EvalOneConstraint;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }
  void EvalOneConstraint(int i, const double* x, double& g) override;  // others are 1 everywhere
  // 2 switches constraint 2 on, also for SolveOnConstraint; any other value switches it off.
  void SetConstraint(int mode);
  // Makes constraint 2 allow the side that lies one resolution from x in the direction. Marches and SolveOnConstraint
  // do this themselves.
  void InitializeSignConstraint(const double* x, const double* direction);
  VekMathDiagnostic SolveOnConstraint(const VekMathIntervalND& domain, double* x, unsigned char flag) override;
  virtual int CheckSignature(int, const double*, const double*) const { return 1; }  // tracks may run either way

 protected:
  VekMathDiagnostic Run(const VekMathIntervalND& domain, const double* start, const double* direction,
                        VekMathSetOfPointsND& track) override;

 private:
  double EvalTurn(const double* x);
  class Balls;
  const std::unique_ptr<Balls> balls_;  // null without the curve or the surface
  int mode_ = 0, turnSide_ = 1;
};
