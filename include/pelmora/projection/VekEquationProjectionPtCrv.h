/*
 * Turns the search for the foot of a perpendicular on a curve into a root search in one variable,
 * the curve parameter. The function and its derivatives can be evaluated at a single parameter or
 * over a whole interval.
 */
#pragma once

#include "pelmora/distance/VekEquationPtCrv.h"

class VekMathPoint;

// (P - C(t)) * C'(t): zero where the perpendicular from the point P meets the curve C.
class PELMORA_EXPORT VekEquationProjectionPtCrv : public VekEquationPtCrv {
 public:
  VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration, const double point[3], const VekMathFunctionX* x,
                             const VekMathFunctionX* y, const VekMathFunctionX* z, const VekTolerance& tolerance);
  VekEquationProjectionPtCrv(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                             const VekMathFunctionX* x, const VekMathFunctionX* y, const VekMathFunctionX* z,
                             const VekTolerance& tolerance);

  const char* IsA() const override { return "VekEquationProjectionPtCrv"; }
  // True only when all six bits of 0x77 are set; further bits do not matter. So 0x7F passes, but
  // 0x07 does not.
  bool IsOption(int options) const override { return (options & 0x77) == 0x77; }
  static VekMathFunctionX* Read(VekMathStream& stream, const VekTolerance& tolerance);  // the reader of type 15

  using VekEquationPtCrv::Eval;
  using VekEquationPtCrv::EvalFirstDeriv;
  using VekEquationPtCrv::EvalSecondDeriv;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  // By the product rule this is (P - C) * C''' - 3 C' * C'', so it involves the third derivative
  // of the curve.
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override;

 protected:
  VekEquationPtCrv* Renew(const VekTolerance& tolerance) const override;
};
