#pragma once

#include "VekConnectEquation.h"

class VekMathIntervalND;

// A ball that rests on a place of one support, while the other one bends as it does: its contact there goes along a
// circle. The fillet's own equation holds all along, but supports are never exact, and what it follows wavers. Here the
// resting contact stands, and the other one is where a step aside would move the ball.
//
// Its unknowns are those of the fillet (u1, v1, u2, v2).
class VekRestingBallEquation : public VekConnectEquation {
 public:
  // `resting`: the support with the place, from 0; `x`: both contacts somewhere on the way. A fillet may have a radius
  // for each support.
  VekRestingBallEquation(VekSoftwareConfiguration* configuration, const VekBlendSide& first, const VekBlendSide& second,
                         const double radii[2], int resting, const double* x, const VekTolerance& tolerance);

  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  int IsSingularPoint(const double*) override { return 0; }

  // Brings a place and its tangent, which are near, onto the way. False when there is none within the domain.
  bool Correct(const VekMathIntervalND& domain, double* x, double* tangent);
  double MeasureMove(const double* x) const;  // how far the ball has left its place

 private:
  const VekBlendSide moving_;
  const double above_;            // from the moving contact to the ball's centre, along the normal
  const int rest_, move_;         // first unknown of each contact
  int along_ = 0;                 // the unknown that tells how far the moving one has got
  double place_[2], lengths_[2];  // of the resting contact; and what its parameters are worth
  VekMathVector centre_, aside_;
};
