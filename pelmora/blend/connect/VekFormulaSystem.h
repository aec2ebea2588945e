#pragma once

#include "VekBlendConditions.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSystem.h"

// As many conditions as unknowns, from a formula as VekFormulaEquation has one.
template <class Formula>
class VekFormulaSystem : public VekMathSystem {
 public:
  static constexpr int kUnknowns = Formula::kUnknowns;
  VekFormulaSystem(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Formula& formula)
      : VekMathSystem(configuration, tolerance, kUnknowns), formula_(formula) {}

  void Eval(const double* x, double* f) override { formula_(x, f); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    if (!J) return formula_(x, f);
    using Real = VekGradient<kUnknowns>;
    Real unknowns[kUnknowns], values[kUnknowns];
    for (int k = 0; k < kUnknowns; ++k) unknowns[k].value = x[k], unknowns[k].d[k] = 1;
    formula_(unknowns, values);
    for (int i = 0; i < kUnknowns; ++i) {
      if (f) f[i] = values[i].value;
      for (int k = 0; k < kUnknowns; ++k) J->SetCoef(i, k, values[i].d[k]);
    }
  }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const Formula formula_;
};
