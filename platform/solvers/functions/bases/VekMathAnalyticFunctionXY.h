#pragma once

#include "VekMathFunctionXY.h"

// Base of the platform's own functions of two variables; see VekMathAnalyticFunctionX. A jet holds f; fx, fy; fxx, fxy,
// fyy; fxxx, fxxy, fxyy, fyyy: 1, 3, 6 or 10 numbers. Interval jets end with the second order.
class PELMORA_EXPORT VekMathAnalyticFunctionXY : public VekMathFunctionXY {
 public:
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  // The platform reads and writes its own classes by their names.
  short GetStreamDomainType(char* domain) const override;
  bool _IsStreamable(int version, bool& answer) const override;
  // Deep copies are made by DeepDuplicateWithTol alone, which a class with parts or a tolerance overrides.
  VekMathFunctionXY* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override { return Duplicate(); }

  double Eval(const double& x, const double& y) const override;
  void Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override;
  double EvalFirstDerivX(const double& x, const double& y) const override;
  double EvalFirstDerivY(const double& x, const double& y) const override;
  double EvalSecondDerivX2(const double& x, const double& y) const override;
  double EvalSecondDerivXY(const double& x, const double& y) const override;
  double EvalSecondDerivY2(const double& x, const double& y) const override;
  double EvalThirdDerivX3(const double& x, const double& y) const override;
  double EvalThirdDerivX2Y(const double& x, const double& y) const override;
  double EvalThirdDerivXY2(const double& x, const double& y) const override;
  double EvalThirdDerivY3(const double& x, const double& y) const override;
  void EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                          double& yyy) const override;
  void EvalUpToThirdDeriv(const double& x, const double& y, double* f, double* fx, double* fy, double* fxx, double* fxy,
                          double* fyy, double* fxxx, double* fxxy, double* fxyy, double* fyyy) const override;

  VekMathInterval Eval(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&) const override;
  VekMathInterval EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                  const VekTolerance&) const override;
  VekMathInterval EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                  const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                    const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                    const VekTolerance&) const override;
  VekMathInterval EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                    const VekTolerance&) const override;

  virtual void EvalJet(double x, double y, int order, double* jet) const = 0;
  virtual void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const = 0;

 protected:
  explicit VekMathAnalyticFunctionXY(int native = 0x7F) : native_(native) {}
  int native_;
};
