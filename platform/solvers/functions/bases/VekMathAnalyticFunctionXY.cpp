#include "VekMathAnalyticFunctionXY.h"

#include "VekMathInterval.h"

namespace {

template <class T>
T Pick(const VekMathAnalyticFunctionXY& f, const T& x, const T& y, int order, int index) {
  T jet[10];
  f.EvalJet(x, y, order, jet);
  return jet[index];
}

}  // namespace

double VekMathAnalyticFunctionXY::Eval(const double& x, const double& y) const {
  double jet[1];
  EvalJet(x, y, 0, jet);
  return jet[0];
}

void VekMathAnalyticFunctionXY::Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy,
                                     double* fxx, double* fxy, double* fyy) const {
  if (!(options & VekEvalUpToSecond)) return;
  double jet[10];
  EvalJet(x, y, options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, jet);
  if (options & VekEvalValue && f) *f = jet[0];
  if (options & VekEvalFirst) {
    if (fx) *fx = jet[1];
    if (fy) *fy = jet[2];
  }
  if (options & VekEvalSecond) {
    if (fxx) *fxx = jet[3];
    if (fxy) *fxy = jet[4];
    if (fyy) *fyy = jet[5];
  }
}

double VekMathAnalyticFunctionXY::EvalFirstDerivX(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 1, 1);
}

double VekMathAnalyticFunctionXY::EvalFirstDerivY(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 1, 2);
}

double VekMathAnalyticFunctionXY::EvalSecondDerivX2(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 2, 3);
}

double VekMathAnalyticFunctionXY::EvalSecondDerivXY(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 2, 4);
}

double VekMathAnalyticFunctionXY::EvalSecondDerivY2(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 2, 5);
}

double VekMathAnalyticFunctionXY::EvalThirdDerivX3(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 3, 6);
}

double VekMathAnalyticFunctionXY::EvalThirdDerivX2Y(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 3, 7);
}

double VekMathAnalyticFunctionXY::EvalThirdDerivXY2(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 3, 8);
}

double VekMathAnalyticFunctionXY::EvalThirdDerivY3(const double& x, const double& y) const {
  return Pick<double>(*this, x, y, 3, 9);
}

VekMathInterval VekMathAnalyticFunctionXY::Eval(const VekMathInterval& x, const VekMathInterval& y,
                                                const VekTolerance&) const {
  return Pick<VekMathInterval>(*this, x, y, 0, 0);
}

VekMathInterval VekMathAnalyticFunctionXY::EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                                           const VekTolerance&) const {
  return Pick<VekMathInterval>(*this, x, y, 1, 1);
}

VekMathInterval VekMathAnalyticFunctionXY::EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                                           const VekTolerance&) const {
  return Pick<VekMathInterval>(*this, x, y, 1, 2);
}

VekMathInterval VekMathAnalyticFunctionXY::EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                                             const VekTolerance&) const {
  return Pick<VekMathInterval>(*this, x, y, 2, 3);
}

VekMathInterval VekMathAnalyticFunctionXY::EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                                             const VekTolerance&) const {
  return Pick<VekMathInterval>(*this, x, y, 2, 4);
}

VekMathInterval VekMathAnalyticFunctionXY::EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                                             const VekTolerance&) const {
  return Pick<VekMathInterval>(*this, x, y, 2, 5);
}

void VekMathAnalyticFunctionXY::EvalAllThirdDerivs(const double& x, const double& y, double& xxx, double& xxy,
                                                   double& xyy, double& yyy) const {
  double jet[10];
  EvalJet(x, y, 3, jet);
  xxx = jet[6], xxy = jet[7], xyy = jet[8], yyy = jet[9];
}

void VekMathAnalyticFunctionXY::EvalUpToThirdDeriv(const double& x, const double& y, double* f, double* fx, double* fy,
                                                   double* fxx, double* fxy, double* fyy, double* fxxx, double* fxxy,
                                                   double* fxyy, double* fyyy) const {
  double jet[10];
  EvalJet(x, y, 3, jet);
  double* const out[10] = {f, fx, fy, fxx, fxy, fyy, fxxx, fxxy, fxyy, fyyy};
  for (int i = 0; i < 10; ++i)
    if (out[i]) *out[i] = jet[i];
}
