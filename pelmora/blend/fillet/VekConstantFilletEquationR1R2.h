#pragma once

#include "VekConstantFilletEquation.h"

// The contacts of a ball that has another size on each support. It is allowed where each contact lies above the tangent
// plane of the other one: only there do these planes meet between the contacts, so that a section can be tangent to
// both. For a moment a contact may lie in that plane. As long as all sections lie in a support, there are none.
class VekConstantFilletEquationR1R2 : public VekConstantFilletEquation {
 public:
  using VekConstantFilletEquation::EvalConstraint;
  using VekConstantFilletEquation::VekConstantFilletEquation;
  void EvalConstraint(const double* x, double& g) override;
  int IsSingularPoint(const double* x) override;

 private:
  // How high each contact lies above the other tangent plane, and by how much it may be off.
  double FindHeights(const double* x, double* heights) const;
};
