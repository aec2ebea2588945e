#pragma once

#include "VekConnectEquation.h"

// The contacts (u, v) of a ball that rolls on a surface and touches a point P: with the centre C, its equation is
// (|C - P|^2 - r^2) / 2 r, which is a length.
//
// Where the surface folds back the ball leaps to its other side, and the blend ends.
class VekConstantFilletPtSurEquation : public VekConnectEquation {
 public:
  VekConstantFilletPtSurEquation(VekSoftwareConfiguration* configuration, const VekBlendSide& point,
                                 const VekBlendSide& surface, double radius, const VekTolerance& tolerance);

  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  bool EvalBend(const double* x, const double* t, double* bend) const override;
  int IsSingularPoint(const double* x) override;  // where the section is closed or a half turn
  void EvalConstraint(const double* x, double& g) override;
  using VekConnectEquation::EvalConstraint;
  // Which stretches count from now on: 1 those that run with the surface of which this one is the offset, -1 those that
  // run back, 0 all. The ball stays on the side that it has there, also beyond the fold: no march leaps.
  void KeepFold(int sense) { keptFold_ = sense; }
  void PassFolds(bool on) { passesFolds_ = on; }  // instead of ending there
  int GetTangentOrientation(int sense, const double* x, const double* t) const override;

 private:
  void EvalContact(const double* x, bool withNormalDerivs, VekBlendContact& contact) const;
  const VekMathVector point_;
  const VekBlendSide surface_;
  const double radius_, distance_;  // the latter: of the centre from the surface, along its normal
  int keptFold_ = 0;
  bool passesFolds_ = false;
};
