#pragma once

#include "VekBlendSide.h"
#include "VekMathSystem.h"

// The balls of one radius that touch two surfaces, with a given place in the plane of the section. Unknowns (u1, v1,
// u2, v2). Where the supports are parallel every place is in the plane.
class VekConstantFilletInitInPlaneSystem : public VekMathSystem {
 public:
  VekConstantFilletInitInPlaneSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                     const VekBlendSide& second, const VekMathVector& place, double radius,
                                     const VekTolerance& tolerance);

  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const VekBlendSide sides_[2];
  const VekMathVector place_;
  const double distances_[2];  // of the centre from each support, along its normal
};
