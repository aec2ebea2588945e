#pragma once

#include <algorithm>
#include <cmath>

#include "VekBlendSides.h"
#include "VekFormulaEquation.h"
#include "VekTolerance.h"

// The place on a curve, one of the sides, lies in the plane across the third side, the spine. Curves that stand for
// several sides have one place.
template <class Real>
Real VekLiesAcross(const VekBlendSides& sides, int side, const Real* x, const VekPlace<Real>& spine,
                   const VekTriple<Real>& place) {
  for (const int other : {1, 2})
    if (other != side && sides[side].GetCurve() == sides[other].GetCurve())
      return x[sides.GetParam(side)] - x[sides.GetParam(other)];
  return VekLiesAcross(spine, place);
}

// The equation of sections in the planes across a curve, the third of the formula's `sides`, which leave the first one,
// a surface, tangentially and end on the second. A march ends where they turn over: where they have shrunk to nothing,
// or their arcs have become half a turn.
template <class Formula>
class VekSweepEquation : public VekFormulaEquation<Formula> {
 public:
  using VekFormulaEquation<Formula>::VekFormulaEquation;

  // Where the spine's plane touches a surface, which has no section there, at poles, and where a section is half a
  // turn.
  int IsSingularPoint(const double* x) override {
    const VekBlendSides& sides = this->formula_.sides;
    if (EvalSine(x) <= kVekParallelSine) return 1;
    const double chord = (sides.EvalPoint(1, x) - sides.EvalPoint(0, x)).Norm();
    if (chord > this->nullLength_ && std::fabs(EvalReach(x)) <= kVekParallelSine * chord) return 1;
    return VekFormulaEquation<Formula>::IsSingularPoint(x);
  }

  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    // Where the plane touches a surface, sections on both sides of the place come together. In resolutions: a half turn
    // itself has no angle to go on with.
    constexpr double kLeastSine = 1e-4, kHair = 0.1;
    g = (EvalSine(x) - kLeastSine) * this->tolerance_->Scale();
    if (g >= 0 && kept_ != 0) g = std::min(g, kept_ * EvalReach(x) - kHair * this->nullLength_);
  }
  void KeepSides(const double* x) override {
    const double reach = EvalReach(x);
    kept_ = reach > this->nullLength_ ? 1 : reach < -this->nullLength_ ? -1 : 0;
  }
  bool IsOnKeptSides(const double* x) const override { return kept_ * EvalReach(x) >= 0; }

 private:
  // The sine of the least angle between the plane and a surface; 0 at poles.
  double EvalSine(const double* x) const {
    const VekBlendSides& sides = this->formula_.sides;
    VekMathVector spine[2];
    sides[2].EvalCurve(x[sides.GetParam(2)], spine, 1);
    double sine = 1;
    for (int i = 0; i < 2; ++i) {
      if (!sides[i].GetSurface()) continue;
      const VekBlendContact contact = sides[i].Eval(x + sides.GetParam(i), false);
      sine = std::min(sine, contact.isRegular ? (contact.N ^ spine[1]).Norm() / spine[1].Norm() : 0);
    }
    return sine;
  }
  // How far a section gets along the surface, on one side of its start or on the other.
  double EvalReach(const double* x) const {
    const VekBlendSides& sides = this->formula_.sides;
    VekMathVector spine[2];
    sides[2].EvalCurve(x[sides.GetParam(2)], spine, 1);
    const VekMathVector along = sides[0].EvalNormal(x) ^ spine[1];
    return (sides.EvalPoint(1, x) - sides.EvalPoint(0, x)) * along / along.Norm();
  }
  int kept_ = 0;
};
