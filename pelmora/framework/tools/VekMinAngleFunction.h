#pragma once

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekMathFunctionX.h"
#include "VekMathVector.h"

class VekPCurve;
class VekSurface;
class VekTolerance;

// The product of the unit normals of two surfaces along the curve where they meet, which two p-curves trace. It is 1
// where the surfaces are tangent.
//
// The variable is the parameter of the first p-curve divided by the model scale. A parameter outside the first limits,
// or a point that the second p-curve does not pass through, raises ImpossibleParameter.
class VekMinAngleFunction : public VekMathFunctionX {
 public:
  VekMinAngleFunction(const VekPCurve* pcurve1, const VekCrvLimits& limits1, const VekPCurve* pcurve2,
                      const VekCrvLimits& limits2);

  void ComputeParams(double t, VekCrvParam& param1, VekCrvParam& param2) const;

  const char* IsA() const override { return "MinAngleFunc"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToFirst) == 0; }
  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override;
  using VekMathFunctionX::EvalFirstDeriv;
  double EvalFirstDeriv(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekMinAngleFunction(*this); }
  const VekTolerance& GetTolerance() const override;

 private:
  const VekPCurve* pcurves_[2];
  VekLocked<const VekSurface> surfaces_[2];  // of the p-curves
  VekCrvLimits limits_[2];
  double scale_;
};
