#pragma once

#include "VekMathImplicitSystem.h"

class VekMathFunctionXY;
class VekPlane;

// The intersection of a surface S(u, v) with a plane as a system to be marched: one equation G(u, v) = 0, the distance
// of S from the plane.
//
// The plane's limits can be a constraint; then they end a march. Borrows the functions and the plane.
class PELMORA_EXPORT VekFunctionIntersectionSurImpSur : public VekMathImplicitSystem {
 public:
  // `composed` is G, `xyz` are the coordinates of S and `normal` the unit normal. Chords stay within about `step` of
  // the curve. `planeLimits` are the lowest and highest first parameter of the plane, then those of the second.
  VekFunctionIntersectionSurImpSur(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* composed,
                                   const VekMathFunctionXY* const xyz[3], double step, const double normal[3],
                                   int limited, const double planeLimits[4], VekPlane* plane,
                                   const VekTolerance& tolerance);

  using VekMathImplicitSystem::Eval;
  using VekMathImplicitSystem::EvalConstraint;
  using VekMathImplicitSystem::IsNull;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  void EvalHessian(const double* x, double* H) override;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  void EvalConstraint(const double* x, double& g) override;  // way to the nearest limit in the plane's parameters
  int IsSingularPoint(const double* x) override;             // where the plane touches

 protected:
  double EvalStep(double minStep, double maxStep, const double* x, const double* tangent) override;

 private:
  const VekMathFunctionXY* composed_;
  const VekMathFunctionXY* equations_[3];
  double deflection_;
  double normal_[3];
  bool isLimited_;
  double planeLimits_[4] = {};
  const VekPlane* plane_;
};
