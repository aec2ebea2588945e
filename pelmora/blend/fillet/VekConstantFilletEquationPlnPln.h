/*
 * Holds the ball equations of two planes as plain numbers, which the constructor fills and the
 * evaluations read without going back to the surfaces.
 */
#pragma once

#include "VekConstantFilletEquation.h"

// The contacts of a ball on two planes: linear equations, which are evaluated once.
class VekConstantFilletEquationPlnPln : public VekConstantFilletEquation {
 public:
  VekConstantFilletEquationPlnPln(VekSoftwareConfiguration* configuration, VekSurface* plane1, int side1,
                                  VekSurface* plane2, int side2, double radius1, double radius2,
                                  const VekTolerance& tolerance);

  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  // The normals of planes do not vary, so the answer found at one place holds for any x.
  int IsSingularPoint(const double*) override { return isSingular_; }

 protected:
  bool EvalBend(const double* x, const double* t, double* bend) const override;

 private:
  double origin_[4], value_[3], slopes_[3][4];
  int isSingular_;
};
