/*
 * Expresses the squared distance as a function of the curve parameter, with derivatives, interval
 * bounds and a Bernstein form. Squaring avoids a root, so derivatives stay defined where the curve
 * meets the point. The coordinate functions are borrowed through the base class and must outlive
 * this object.
 */
#pragma once

#include "pelmora/distance/VekEquationPtCrv.h"

class VekMathPoint;

// The squared distance from a point to the point C(t) of a curve. SetPoint changes the point.
class PELMORA_EXPORT VekEquationDistancePtCrv : public VekEquationPtCrv {
 public:
  VekEquationDistancePtCrv(VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                           const VekMathFunctionX* x, const VekMathFunctionX* y, const VekMathFunctionX* z,
                           const VekTolerance& tolerance);
  void SetPoint(const VekMathPoint& point);

  const char* IsA() const override { return "VekEquationDistancePtCrv"; }
  bool IsOption(int options) const override;
  static VekMathFunctionX* Read(VekMathStream& stream, const VekTolerance& tolerance);  // the reader of type 17

  using VekEquationPtCrv::Eval;
  using VekEquationPtCrv::EvalFirstDeriv;
  using VekEquationPtCrv::EvalSecondDeriv;
  using VekEquationPtCrv::EvalThirdDeriv;
  // With P = (1, 2, 0) and C(t) = (t, 0, 0), t = 3 gives f = 8, df = 2 (C - P) * C' = 4 and d2f =
  // 2.
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  // By the product rule this is 6 C' * C'' + 2 (C - P) * C'''.
  double EvalThirdDeriv(const double& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override;

 protected:
  VekEquationPtCrv* Renew(const VekTolerance& tolerance) const override;
};
