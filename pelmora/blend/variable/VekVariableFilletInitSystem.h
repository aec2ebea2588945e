#pragma once

#include "VekBlendSide.h"
#include "VekMathSystem.h"

// Where a ball touches two surfaces in the section through one place of a spine. Unknowns (u1, v1, u2, v2).
class VekVariableFilletInitSystem : public VekMathSystem {
 public:
  VekVariableFilletInitSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                              const VekBlendSide& second, const VekMathVector& place, double radius,
                              const VekTolerance& tolerance)
      : VekMathSystem(configuration, tolerance, 4), sides_{first, second}, place_(place), radius_(radius) {}

  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const VekBlendSide sides_[2];
  const VekMathVector place_;
  const double radius_;
};
