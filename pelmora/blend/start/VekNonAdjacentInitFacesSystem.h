#pragma once

#include "VekBlendSide.h"
#include "VekMathImplicitSystem.h"

// Balls of every radius that touch two surfaces, with a given place in the plane of the section. Unknowns (u1, v1, u2,
// v2, radius); for chordal fillets the fifth one is the distance between the contacts.
class VekNonAdjacentInitFacesSystem : public VekMathImplicitSystem {
 public:
  VekNonAdjacentInitFacesSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                const VekBlendSide& second, const VekMathVector& place, int toolType,
                                const VekTolerance& tolerance);

  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  // Centres that are one within the resolution are good enough for a start.
  using VekMathImplicitSystem::IsNull;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;

 private:
  const VekBlendSide sides_[2];
  const VekMathVector place_;
  const int toolType_;
};
