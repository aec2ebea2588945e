#pragma once

#include "VekBlendSide.h"
#include "VekMathImplicitSystem.h"

// Balls of every radius that touch a surface and pass through a place P, with the centre in the plane through P across
// a tangent T. Unknowns (u, v, radius); for chordal fillets the third one is the distance between contact and place.
class VekNonAdjacentInitFaceEdgeSystem : public VekMathImplicitSystem {
 public:
  VekNonAdjacentInitFaceEdgeSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& side,
                                   const VekMathVector& place, const VekMathVector& tangent, bool isChordal,
                                   const VekTolerance& tolerance);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override;

 private:
  const VekBlendSide side_;
  const VekMathVector place_, tangent_;
  const bool isChordal_;
};
