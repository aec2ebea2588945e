#pragma once

#include "VekMathFunctionXY.h"
#include "VekMathJetFunctionXY.h"

// Base of the platform's own functions of two variables; see VekMathAnalyticFunctionX. A jet holds f; fx, fy; fxx, fxy,
// fyy; fxxx, fxxy, fxyy, fyyy: 1, 3, 6 or 10 numbers. Interval jets end with the second order.
class PELMORA_EXPORT VekMathAnalyticFunctionXY
    : public VekMathJetFunctionXY<VekMathAnalyticFunctionXY, VekMathFunctionXY> {
 public:
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  // The platform reads and writes its own classes by their names.
  short GetStreamDomainType(char* domain) const override;
  bool _IsStreamable(int version, bool& answer) const override;
  // Deep copies are made by DeepDuplicateWithTol alone, which a class with parts or a tolerance overrides.
  VekMathFunctionXY* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override { return Duplicate(); }

  double EvalThirdDerivX3(const double& x, const double& y) const override { return Pick(6, x, y); }
  double EvalThirdDerivX2Y(const double& x, const double& y) const override { return Pick(7, x, y); }
  double EvalThirdDerivXY2(const double& x, const double& y) const override { return Pick(8, x, y); }
  double EvalThirdDerivY3(const double& x, const double& y) const override { return Pick(9, x, y); }
  void EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy, double& xyy,
                          double& yyy) const override;
  void EvalUpToThirdDeriv(const double& x, const double& y, double* f, double* fx, double* fy, double* fxx, double* fxy,
                          double* fyy, double* fxxx, double* fxxy, double* fxyy, double* fyyy) const override;

  virtual void EvalJet(double x, double y, int order, double* jet) const = 0;
  virtual void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const = 0;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&, int order,
               VekMathInterval* jet) const {
    EvalJet(x, y, order, jet);
  }

 protected:
  explicit VekMathAnalyticFunctionXY(int native = 0x7F) : native_(native) {}
  int native_;
};
