#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathVector.h"

class VekConstantFilletInitSystem;

// How far the centre of a ball that touches a curve on one surface lies above the plane on which centres of balls on
// the other support lie, which is a plane itself. Borrows the system that has the curve.
class VekConstantFilletInitFunctionX : public VekMathBasisFunctionX {
 public:
  VekConstantFilletInitFunctionX(const VekConstantFilletInitSystem& system, const VekMathVector& unitNormal,
                                 double offset, const VekTolerance& tolerance)
      : VekMathBasisFunctionX(tolerance), system_(system), normal_(unitNormal), offset_(offset) {}
  const char* IsA() const override { return "VekConstantFilletInitFunctionX"; }

  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  double Eval(const double& w) const override;
  void Eval(const double& w, int options, double* f, double* df, double* d2f) const override;
  double EvalFirstDeriv(const double& w) const override;
  VekMathFunctionX* Duplicate() const override { return new VekConstantFilletInitFunctionX(*this); }

 private:
  const VekConstantFilletInitSystem& system_;
  const VekMathVector normal_;
  const double offset_;  // of the plane of centres from the origin
};
