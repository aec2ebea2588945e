#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekConfigurationRef.h"

// A function that vanishes where a curve is tangent to the circle on which its point turns about an axis; it is never
// negative. It also vanishes where the curve meets the axis: CheckSolution excludes these places. Borrows the
// coordinate functions of the curve.
class PELMORA_EXPORT VekTangentAcrossRevolDirEquation : public VekMathBasisFunctionX {
 public:
  VekTangentAcrossRevolDirEquation(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x,
                                   const VekMathFunctionX* y, const VekMathFunctionX* z, const double origin[3],
                                   const double direction[3], const VekTolerance& tolerance);
  const char* IsA() const override { return "VekTangentAcrossRevolDirEquation"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & ~VekEvalUpToFirst) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return nullptr; }

  // Returns whether the tangent of the curve deviates from the circle by at most `angle`. Returns false on the axis, up
  // to a squared distance, and where the derivative of the curve vanishes.
  bool CheckSolution(double t, double squareDistance, double angle, const VekTolerance& tolerance) const;

 private:
  void EvalCurve(double t, VekMathVector& toAxis, VekMathVector& tangent, VekMathVector* second) const;

  const VekMathFunctionX* const curve_[3];
  VekMathVector origin_, axis_;
  VekConfigurationRef configuration_;
};
