#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathPoint.h"

class VekMathFunctionXY;

// Equations along a curve (u(t), v(t)) on a surface (x, y, z) that vanish where the surface's normal is at a right
// angle to a direction. They borrow their functions.

// Uses the same direction everywhere.
class PELMORA_EXPORT VekPCurveNormalEquation : public VekMathBasisFunctionX {
 public:
  VekPCurveNormalEquation(VekSoftwareConfiguration* configuration, const VekMathFunctionX* u, const VekMathFunctionX* v,
                          const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                          const VekMathVector& direction, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekPCurveNormalEquation"; }
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekPCurveNormalEquation(*this); }

 private:
  const VekMathFunctionX* uv_[2];
  const VekMathFunctionXY* xyz_[3];
  VekMathVector direction_;
};

// Uses the direction in which each point moves when it turns about an axis.
class PELMORA_EXPORT VekPCurveNormalEquationAcrossRevol : public VekMathBasisFunctionX {
 public:
  VekPCurveNormalEquationAcrossRevol(VekSoftwareConfiguration* configuration, const VekMathFunctionX* u,
                                     const VekMathFunctionX* v, const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                     const VekMathFunctionXY* z, const VekMathPoint& origin, const VekMathVector& axis,
                                     const VekTolerance& tolerance);
  const char* IsA() const override { return "VekPCurveNormalEquationAcrossRevol"; }
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  VekMathFunctionX* Duplicate() const override { return new VekPCurveNormalEquationAcrossRevol(*this); }

 private:
  const VekMathFunctionX* uv_[2];
  const VekMathFunctionXY* xyz_[3];
  VekMathPoint origin_;
  VekMathVector axis_;
};
