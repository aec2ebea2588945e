#pragma once

#include <memory>

#include "VekConnectEquation.h"

class VekBlendSides;
class VekMathIntervalND;
class VekMathSetOfPointsND;

// A blend between two surfaces that rests on a place of one of them, as a ball does in a pipe of its own radius: only
// its other contact moves. The blend's own equation holds all along, but supports are never exact, and what it follows
// wavers. Here the resting contact stands, and the other one is where a step aside would break the equation.
//
// Its unknowns are those of the blend: (u1, v1, u2, v2), and the places on spines. The blend's first three conditions
// tie the contacts, all others the spines.
class VekRestingEquation : public VekConnectEquation {
 public:
  // `resting`: the support with the place, from 0; `x`: both contacts somewhere on the way; `way`: as far as it is
  // known.
  VekRestingEquation(std::unique_ptr<VekConnectEquation> blend, const VekBlendSides& sides, int resting,
                     const double* x, const VekMathSetOfPointsND& way);
  ~VekRestingEquation() override;

  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override;
  void EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const override;
  int IsSingularPoint(const double*) override { return 0; }

  // Brings a place and its tangent, which are near, onto the way. False when there is none within the domain.
  bool Correct(const VekMathIntervalND& domain, double* x, double* tangent);
  double MeasureMove(const double* x);  // how far the blend is from resting there

 private:
  double FindStepAside(const double* x, const double* speeds, const VekMathSetOfPointsND& way);
  void FindAside(const VekMathNxNFullMatrix& J, double* aside) const;  // which of the blend's conditions a step breaks

  const std::unique_ptr<VekConnectEquation> blend_;
  const int rest_, move_;         // first unknown of each contact
  int along_ = 0;                 // the unknown that reports how far the moving one has got
  double place_[2], lengths_[2];  // of the resting contact; and what its parameters are worth
  double step_[2];                // aside, of the moving one: in its parameters, the same all along
};
