#pragma once

#include "VekMathGAOptimizer.h"
#include "VekReportIf.h"
#include "pelmora/projection/VekProjCrvSurSystem.h"

// Searches a place (u, v, t) at which a curve projects on a surface. The fitness is the squared residual of the system,
// which is borrowed.
class VekProjCrvSurFitness : public VekMathGAOptimizer {
 public:
  explicit VekProjCrvSurFitness(VekProjCrvSurSystem* system) : system_(system) {}

  using VekMathGAOptimizer::EvalFitness;
  double EvalFitness(int, double* x) override {
    if (VekReportIf(!system_)) return 0;
    double f[2];
    system_->Eval(x, f);
    return f[0] * f[0] + f[1] * f[1];
  }

 private:
  VekProjCrvSurSystem* const system_;
};
