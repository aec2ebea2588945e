#include "VekMathAnalyticFunctionX.h"

#include "VekMathInterval.h"

namespace {

// The highest order asked by the low bits (1, 2, 4) or the bits 16, 32, 64.
int Order(int options) { return options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0; }

template <class T>
void Hand(int options, const T* jet, T* f, T* df, T* d2f) {
  if (options & VekEvalValue && f) *f = jet[0];
  if (options & VekEvalFirst && df) *df = jet[1];
  if (options & VekEvalSecond && d2f) *d2f = jet[2];
}

}  // namespace

double VekMathAnalyticFunctionX::Eval(const double& t) const {
  double jet[1];
  EvalJet(t, 0, jet);
  return jet[0];
}

void VekMathAnalyticFunctionX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  if (!(options & VekEvalUpToSecond)) return;
  double jet[4];
  EvalJet(t, Order(options), jet);
  Hand(options, jet, f, df, d2f);
}

void VekMathAnalyticFunctionX::Eval(const VekMathInterval& domain, int n, int options, double* f, double* df,
                                    double* d2f) const {
  VekMathFunctionX::Eval(domain, n, options, f, df, d2f);
}

VekMathInterval VekMathAnalyticFunctionX::Eval(const VekMathInterval& t) const {
  VekMathInterval jet[1];
  EvalJet(t, 0, jet);
  return jet[0];
}

void VekMathAnalyticFunctionX::Eval(const VekMathInterval& t, int options, VekMathInterval* f, VekMathInterval* df,
                                    VekMathInterval* d2f) const {
  options >>= 4;
  if (!(options & VekEvalUpToSecond)) return;
  VekMathInterval jet[4];
  EvalJet(t, Order(options), jet);
  Hand(options, jet, f, df, d2f);
}

double VekMathAnalyticFunctionX::EvalFirstDeriv(const double& t) const {
  double jet[4];
  EvalJet(t, 1, jet);
  return jet[1];
}

VekMathInterval VekMathAnalyticFunctionX::EvalFirstDeriv(const VekMathInterval& t) const {
  VekMathInterval jet[4];
  EvalJet(t, 1, jet);
  return jet[1];
}

double VekMathAnalyticFunctionX::EvalSecondDeriv(const double& t) const {
  double jet[4];
  EvalJet(t, 2, jet);
  return jet[2];
}

VekMathInterval VekMathAnalyticFunctionX::EvalSecondDeriv(const VekMathInterval& t) const {
  VekMathInterval jet[4];
  EvalJet(t, 2, jet);
  return jet[2];
}

double VekMathAnalyticFunctionX::EvalThirdDeriv(const double& t) const {
  double jet[4];
  EvalJet(t, 3, jet);
  return jet[3];
}

VekMathInterval VekMathAnalyticFunctionX::EvalThirdDeriv(const VekMathInterval& t) const {
  VekMathInterval jet[4];
  EvalJet(t, 3, jet);
  return jet[3];
}
