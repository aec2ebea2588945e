#pragma once

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvParam;
class VekCurve;
class VekPCurve;

// The curvature of a curve as a function of its parameter; VekMathInfinite where the derivative of the curve vanishes.
// Computes values only, no derivatives. The curve is borrowed.
class PELMORA_EXPORT VekMathCurvatureFunctionX : public VekMathBasisFunctionX {
 public:
  VekMathCurvatureFunctionX(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                            const VekTolerance& tolerance);
  // `sign`: 1 makes the curvature positive where the curve turns left as seen against the normal of its surface, -1
  // where it turns right; with 0 it has no sign.
  VekMathCurvatureFunctionX(VekSoftwareConfiguration* configuration, const VekPCurve* pcurve,
                            const VekTolerance& tolerance, short sign);
  VekMathCurvatureFunctionX(const VekMathCurvatureFunctionX& other) = default;
  VekMathCurvatureFunctionX& operator=(const VekMathCurvatureFunctionX&) = delete;
  // Switches to the curvature in the parameter plane, positive to the left. Does nothing for a curve without surface.
  void UseSpaceUV();

  const char* IsA() const override { return "VekMathCurvatureFunctionX"; }
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  double EvalAt(const VekCrvParam& param) const;  // on the arc that the parameter names
  VekMathFunctionX* Duplicate() const override { return new VekMathCurvatureFunctionX(*this); }

 private:
  const VekCurve* curve_;
  const VekPCurve* pcurve_ = nullptr;
  short sign_ = 0;
  bool isInPlane_ = false;
  VekConfigurationRef configuration_;
};
