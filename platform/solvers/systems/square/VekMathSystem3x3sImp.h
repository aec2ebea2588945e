/*
 * Declares the 3x3 system whose equations come from six scalar functions, with index i picking the
 * same coordinate in both arrays. It overrides the interval, grid, single and all-at-once forms of
 * F and G, so the base's difference and point-by-point defaults are replaced by what the functions
 * compute themselves.
 */
#pragma once

#include "VekMathSystem3x3s.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// The meeting of a surface and a curve, S(u, v) = C(w), given by their coordinate functions, which it borrows.
class PELMORA_EXPORT VekMathSystem3x3sImp : public VekMathSystem3x3s {
 public:
  // The surface coordinates come first, then those of the curve; i = 1 pairs Y with y.
  VekMathSystem3x3sImp(VekSoftwareConfiguration*, const VekTolerance&, const VekMathFunctionXY* X,
                       const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekMathFunctionX* x,
                       const VekMathFunctionX* y, const VekMathFunctionX* z);
  const char* IsA() const override;
  bool IsOption(int option) const override;

  using VekMathSystem3x3s::EvalEquationF;
  using VekMathSystem3x3s::EvalEquationG;
  VekMathInterval EvalEquationF(int i, const VekMathInterval& u, const VekMathInterval& v) const override;
  // Either derivative array may be null, as may values.
  void EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values, double* derivU,
                     double* derivV) const override;
  void EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values) const override;
  double EvalEquationF(int i, double u, double v) const override;
  double EvalFirstDerivUEquationF(int i, double u, double v) const override;
  double EvalFirstDerivVEquationF(int i, double u, double v) const override;
  VekMathInterval EvalEquationG(int i, const VekMathInterval& w) const override;
  void EvalEquationG(int i, const VekMathInterval& w, int n, double* values, double* derivs) const override;
  void EvalEquationG(int i, const VekMathInterval& w, int n, double* values) const override;
  double EvalEquationG(int i, double w) const override;
  double EvalFirstDerivEquationG(int i, double w) const override;
  double EvalSecondDerivEquationG(int i, double w) const override;
  // Default arguments are taken from the static type at the call, so these must stay equal to the
  // base's.
  void EvalF(double u, double v, int option, double* F, double* Fu, double* Fv, double* Fuu = nullptr,
             double* Fuv = nullptr, double* Fvv = nullptr) const override;
  void EvalG(double w, int option, double* G, double* dG, double* d2G) const override;

 private:
  // Not owned: the functions must outlive this object.
  const VekMathFunctionXY* surface_[3];
  const VekMathFunctionX* curve_[3];
  int native_ = 0;  // option bits that all six functions offer
};
