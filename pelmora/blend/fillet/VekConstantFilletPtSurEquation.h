#pragma once

#include "VekConnectEquation.h"

// The contacts (u, v) of a ball that rolls on a surface and touches a point P: with the centre C, its equation is
// (|C - P|^2 - r^2) / 2 r, which is a length.
class VekConstantFilletPtSurEquation : public VekConnectEquation {
 public:
  VekConstantFilletPtSurEquation(VekSoftwareConfiguration* configuration, const VekBlendSide& point,
                                 const VekBlendSide& surface, double radius, const VekTolerance& tolerance);

  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  bool EvalBend(const double* x, const double* t, double* bend) const override;
  int IsSingularPoint(const double* x) override;  // where the section is closed or a half turn
  int GetTangentOrientation(int sense, const double* x, const double* t) const override;

 private:
  const VekMathVector point_;
  const VekBlendSide surface_;
  const double radius_, distance_;  // the latter: of the centre from the surface, along its normal
};
