#pragma once

#include "VekMathInterval.h"

// Reads every form of evaluation of a function of two variables from its jet. `Base` is a VekMathFunctionXY; `Self`,
// the class derived from this one, computes the jet, whose numbers VekMathAnalyticFunctionXY tells, up to an order:
//   void EvalJet(double x, double y, int order, double* jet) const;
//   void EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&, int order,
//                VekMathInterval* jet) const;
template <class Self, class Base>
class VekMathJetFunctionXY : public Base {
  using Range = VekMathInterval;

 public:
  using Base::Base;
  double Eval(const double& x, const double& y) const override { return Pick(0, x, y); }
  void Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override {
    if (!(options & VekEvalUpToSecond)) return;
    double jet[10];
    static_cast<const Self*>(this)->EvalJet(x, y, options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, jet);
    double* const out[6] = {f, fx, fy, fxx, fxy, fyy};
    constexpr int kBits[6] = {VekEvalValue, VekEvalFirst, VekEvalFirst, VekEvalSecond, VekEvalSecond, VekEvalSecond};
    for (int i = 0; i < 6; ++i)
      if (options & kBits[i] && out[i]) *out[i] = jet[i];
  }
  double EvalFirstDerivX(const double& x, const double& y) const override { return Pick(1, x, y); }
  double EvalFirstDerivY(const double& x, const double& y) const override { return Pick(2, x, y); }
  double EvalSecondDerivX2(const double& x, const double& y) const override { return Pick(3, x, y); }
  double EvalSecondDerivXY(const double& x, const double& y) const override { return Pick(4, x, y); }
  double EvalSecondDerivY2(const double& x, const double& y) const override { return Pick(5, x, y); }

  Range Eval(const Range& x, const Range& y, const VekTolerance& tol) const override { return Pick(0, x, y, tol); }
  Range EvalFirstDerivX(const Range& x, const Range& y, const VekTolerance& tol) const override {
    return Pick(1, x, y, tol);
  }
  Range EvalFirstDerivY(const Range& x, const Range& y, const VekTolerance& tol) const override {
    return Pick(2, x, y, tol);
  }
  Range EvalSecondDerivX2(const Range& x, const Range& y, const VekTolerance& tol) const override {
    return Pick(3, x, y, tol);
  }
  Range EvalSecondDerivXY(const Range& x, const Range& y, const VekTolerance& tol) const override {
    return Pick(4, x, y, tol);
  }
  Range EvalSecondDerivY2(const Range& x, const Range& y, const VekTolerance& tol) const override {
    return Pick(5, x, y, tol);
  }

 protected:
  // One number of the jet. Images take a tolerance.
  template <class T, class... Tolerance>
  T Pick(int index, const T& x, const T& y, const Tolerance&... tolerance) const {
    T jet[10];
    const int order = index == 0 ? 0 : index < 3 ? 1 : index < 6 ? 2 : 3;
    static_cast<const Self*>(this)->EvalJet(x, y, tolerance..., order, jet);
    return jet[index];
  }
};
