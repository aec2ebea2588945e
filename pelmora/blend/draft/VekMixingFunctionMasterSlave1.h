/*
 * Evaluates the difference between the first variable and a fixed angle, which is zero exactly
 * where that variable has the angle. It is linear, so its gradient is constant and its second
 * derivatives vanish.
 */
#pragma once

#include <algorithm>

#include "VekMathFunctionRN.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Pins the first of eight variables, an angle.
class VekMixingFunctionMasterSlave1 : public VekMathFunctionRN {
 public:
  VekMixingFunctionMasterSlave1(VekSoftwareConfiguration* configuration, double angle)
      : VekMathFunctionRN(8, configuration), configuration_(configuration), angle_(angle) {}
  const char* IsA() const override { return "VekMixingFunctionMasterSlave1"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  VekMathFunctionRN* Duplicate() const override {
    return new VekMixingFunctionMasterSlave1(configuration_.Get(), angle_);
  }
  using VekMathFunctionRN::Eval;
  double Eval(const double* x) const override { return x[0] - angle_; }
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override {
    // Each output needs both its option and a pointer; null is fine for what is not wanted.
    if (options & VekEvalValue && f) *f = Eval(x);
    if (options & VekEvalFirst && gradient) std::fill_n(gradient, 8, 0.), gradient[0] = 1;
    // The full 8 by 8 matrix is overwritten, whatever the buffer held before.
    if (options & VekEvalSecond && hessian) std::fill_n(hessian, 64, 0.);
  }

 private:
  const VekConfigurationRef configuration_;
  const double angle_;
};
