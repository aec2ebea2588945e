#pragma once

#include <algorithm>
#include <cmath>

#include "VekFormulaEquation.h"

// The equation of a blend that a curve on a face holds: the first of the formula's `sides`. A march ends before the
// normals of both supports are parallel. Chamfers and circles across a spine also keep to one side of the curve: a
// march ends before a section would pass over it. Where a formula is met by more than the blend, it also reports what
// belongs to it:
//
//   double GetRoom(const double* x) const;  // below 0 on all else
template <class Formula>
class VekHeldEquation : public VekFormulaEquation<Formula> {
 public:
  using VekFormulaEquation<Formula>::VekFormulaEquation;

  int IsSingularPoint(const double* x) override { return std::fabs(EvalOpening(x)) <= kClosedSine; }
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    g = (side_ * EvalOpening(x) - kLeastSine) * this->tolerance_->Scale();
    if constexpr (requires { this->formula_.GetRoom(x); }) g = std::min(g, this->formula_.GetRoom(x));
  }
  void KeepSides(const double* x) override { side_ = EvalOpening(x) < 0 ? -1 : 1; }
  bool IsOnKeptSides(const double* x) const override { return side_ * EvalOpening(x) >= kLeastSine; }

 private:
  // Smaller sines count as none; and that of half a degree, at which a blend ends.
  static constexpr double kClosedSine = 1e-3, kLeastSine = 0.008726535498374;

  // The sine of the angle between the face and what is at the section's other end. Of balls that is all: their sections
  // tell on which side they are. Of others it is seen along the curve: negative on the other side of it. Circles across
  // a spine may lean against the face: then between their own arms, so that it is also none where the curve turns
  // across the spine.
  double EvalOpening(const double* x) const {
    const VekBlendSide &curve = this->formula_.sides[0], &other = this->formula_.sides[1];
    VekMathVector c[2], held = curve.EvalNormal(x), arm;
    curve.EvalCurve(*x, c, 1);
    if constexpr (requires { this->formula_.spine; }) {
      const VekMathVector centre(this->formula_.LocateCentre(x).x);
      arm = centre - other.EvalPoint(x + 1);
      held = (centre - c[0]) / (centre - c[0]).Norm();
    } else if constexpr (requires { this->formula_.LocateCentre(x); }) {
      return (held ^ other.EvalNormal(x + 1)).Norm();
    } else {
      arm = other.EvalNormalToBlend(x + 1);
    }
    return (held ^ arm) * c[1] / (arm.Norm() * c[1].Norm());
  }

  int side_ = 1;
};
