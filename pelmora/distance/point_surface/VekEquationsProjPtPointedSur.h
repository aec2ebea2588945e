#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathNormal.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The squared distance from a point to the normals of a surface S(u, v) along a line of constant u or v: beside a
// border that is a single point it reports whether one of the normals there leads to the point. The coordinate
// functions are borrowed.
class VekEquationsProjPtPointedSur : public VekMathBasisFunctionX {
 public:
  // The side is that of the limits next to which the line runs: at 1 and 3 (low and high u) it has one u, else one v.
  VekEquationsProjPtPointedSur(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                               const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                               double fixedValue, short side, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationsProjPtPointedSur"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override { return (options & ~VekEvalUpToFirst) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekEquationsProjPtPointedSur(*this); }

 private:
  VekMathVector EvalGap(double u, double v) const;  // from the surface to the point
  const VekMathFunctionXY* s_[3];                   // x, y, z
  const VekMathPoint point_;
  const double fixedValue_;
  const bool hasOneU_;
  VekMathNormal normal_;
  VekConfigurationRef configuration_;
};
