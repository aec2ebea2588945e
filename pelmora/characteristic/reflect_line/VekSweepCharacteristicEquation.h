#pragma once

#include "VekMathImplicitSystem.h"
#include "VekMathNormal.h"
#include "VekMathVector.h"

class VekMathFunctionXY;

// N(u, v) * W = 0, to be marched: where the velocity W = V1 + V2 x S of a surface in motion is tangent to it. In parts
// of one speed for the whole surface: so it has slopes on the axis of a turn, too.
//
// Borrows the coordinate functions.
class VekSweepCharacteristicEquation : public VekMathImplicitSystem {
 public:
  // The domain is uMin, uMax, vMin, vMax.
  VekSweepCharacteristicEquation(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const xyz[3],
                                 const VekMathVector& velocity, const VekMathVector& turn, const double domain[4],
                                 const VekTolerance& tolerance, const VekMathAttrList* attributes = nullptr);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const VekMathFunctionXY* const xyz_[3];
  VekMathNormal normal_;
  const VekMathVector velocity_, turn_;
  double speed_ = 0;
};
