#pragma once

#include "VekFormulaEquation.h"
#include "VekTolerance.h"

// The equation of a blend that runs along two surfaces. Its unknowns begin with the places on these, the first two of
// the formula's `sides`. Where a formula is met by more than the blend, it also reports what belongs to it:
//
//   double GetRoom(const double* x) const;  // below 0 on all else
template <class Formula>
class VekSurSurEquation : public VekFormulaEquation<Formula> {
 public:
  using VekFormulaEquation<Formula>::VekFormulaEquation;
  int IsSingularPoint(const double* x) override { return VekAreParallel(this->formula_.sides, x); }
  double GetCrossingResidual() const override { return this->tolerance_->Epsg(); }
  int GetTangentOrientation(int sense, const double* x, const double* t) const override {
    return VekOrientAlong(this->formula_.sides, sense, x, t);
  }
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    if constexpr (requires { this->formula_.GetRoom(x); })
      g = this->formula_.GetRoom(x);
    else
      VekConnectEquation::EvalConstraint(x, g);
  }
};
