#pragma once

#include "VekMathImplicitSystem.h"
#include "VekMathNormal.h"

class VekMathFunctionXY;

// The equation N(u, v) * D = cos(angle) for a march: the normal N of a surface makes an angle with a direction D.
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
  // Returns on which side of the vector `along` the value N * D grows: 1 right, -1 left, 0 without a slope.
  int GetSideSign(const double* x, const double* along);

 private:
  VekMathNormal normal_;
  double direction_[3];
  const double cosine_;
};
