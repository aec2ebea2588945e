#pragma once

#include <algorithm>
#include <limits>

#include "VekBlendConditions.h"
#include "VekConnectEquation.h"
#include "VekEvalFormula.h"

// The equation of a kind of blend from its formula, which is written once: values, Jacobian and the bend of a solution
// follow. A formula is a value with
//
//   static constexpr int kUnknowns;
//   template <class Real> void operator()(const Real* x, Real* f) const;
//
// It writes one condition fewer than it has unknowns, all of them lengths. Kinds whose sections are arcs also have
//
//   template <class Real> VekTriple<Real> LocateCentre(const Real* x) const;
template <class Formula>
class VekFormulaEquation : public VekConnectEquation {
 public:
  static constexpr int kUnknowns = Formula::kUnknowns;
  VekFormulaEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Formula& formula)
      : VekConnectEquation(configuration, tolerance, kUnknowns), formula_(formula) {}

  void Eval(const double* x, double* f) override { formula_(x, f); }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    if (!J) return formula_(x, f);
    if (std::equal(x, x + kUnknowns, last_.x)) {
      std::copy_n(last_.J, kUnknowns * (kUnknowns - 1), J->GetData());
    } else {
      VekEvalFormula<kUnknowns - 1>(formula_, x, last_.f, J);
      std::copy_n(x, kUnknowns, last_.x), std::copy_n(J->GetData(), kUnknowns * (kUnknowns - 1), last_.J);
    }
    if (f) std::copy_n(last_.f, kUnknowns - 1, f);
  }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }
  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override {
    if constexpr (requires(const VekBlendSeries* u) { formula_.LocateCentre(u); }) {
      VekBlendSeries unknowns[kUnknowns];
      for (int k = 0; k < kUnknowns; ++k) unknowns[k] = {x[k], d1[k], d2[k]};
      const VekTriple<VekBlendSeries> at = formula_.LocateCentre(unknowns);
      for (int i = 0; i < 3; ++i)
        centre.value[i] = at.x[i].value, centre.first[i] = at.x[i].first, centre.second[i] = at.x[i].second;
    }
  }
  VekMathVector LocateCentre(const double* x) const override {
    if constexpr (requires { formula_.LocateCentre(x); })
      return VekMathVector(formula_.LocateCentre(x).x);
    else
      return {};
  }

 protected:
  bool EvalBend(const double* x, const double* t, double* bend) const override {
    VekBlendSeries unknowns[kUnknowns], values[kUnknowns - 1];
    for (int k = 0; k < kUnknowns; ++k) unknowns[k] = {x[k], t[k]};
    formula_(unknowns, values);
    for (int i = 0; i + 1 < kUnknowns; ++i) bend[i] = values[i].second;
    return true;
  }

  const Formula formula_;

 private:
  // The last Jacobian, which is mostly needed again: for the tangent there, and for its derivative.
  struct Last {
    double x[kUnknowns] = {std::numeric_limits<double>::quiet_NaN()}, f[kUnknowns - 1], J[kUnknowns * (kUnknowns - 1)];
  };
  Last last_;
};
