/*
 * Declares a function of one variable whose zeros are the places on a surface curve where the
 * normal has a wanted angle to a direction. Value and first derivative are computed here, and
 * copies share the borrowed curve functions.
 */
#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathNormal.h"
#include "VekMathVector.h"

class VekMathFunctionXY;

// N * D - cos(angle) along a curve (u(w), v(w)) on a surface, with the unit normal. Borrows its functions.
class VekEquationReflectCurveInitX : public VekMathBasisFunctionX {
 public:
  VekEquationReflectCurveInitX(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const xyz[3],
                               const VekMathFunctionX* u, const VekMathFunctionX* v, const VekMathVector& direction,
                               double angle, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationReflectCurveInitX"; }
  // Takes a mix of value and first derivative, and refuses it as soon as another bit is set, such
  // as the second derivative.
  bool IsOption(int options) const override { return (options & ~VekEvalUpToFirst) == 0; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  // Without the using lines above, these overrides would hide the base's other overloads of the
  // same names.
  double Eval(const double& w) const override;
  void Eval(const double& w, int options, double* f, double* df, double* d2f) const override;
  double EvalFirstDeriv(const double& w) const override;
  // The copy points to the same u and v functions, which must outlive it too.
  VekMathFunctionX* Duplicate() const override { return new VekEquationReflectCurveInitX(*this); }

 private:
  // u first, then v, in the order of the normal's two derivatives.
  const VekMathFunctionX* uv_[2];
  VekMathNormal normal_;
  VekMathVector direction_;
  double cosine_;
};
