#pragma once

#include "VekMathImplicitSystem.h"
#include "VekMathNormal.h"

class VekMathFunctionXY;

// N(u, v) * D = cos(angle), to be marched: where the unit normal of a surface makes an angle with a unit direction.
//
// Borrows the coordinate functions.
class PELMORA_EXPORT VekFunctionReflectCurve : public VekMathImplicitSystem {
 public:
  // The domain is uMin, uMax, vMin, vMax.
  VekFunctionReflectCurve(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const xyz[3],
                          const double direction[3], double angle, const double domain[4],
                          const VekTolerance& tolerance, const VekMathAttrList* attributes = nullptr);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  // 1 when the equation grows to the right of a vector of the parameter plane, -1 to the left, 0 where it has no slope.
  int GetSideSign(const double* x, const double* along);

 private:
  VekMathNormal normal_;
  double direction_[3];
  const double cosine_;
};
