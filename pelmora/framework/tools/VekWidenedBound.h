#pragma once

#include "VekGetReach.h"
#include "VekRestore.h"

// During a run, lets a bound reach what is exactly that far away (VekGetReach). Afterwards the bound is what the caller
// gave, as records need it.
class VekWidenedBound {
 public:
  VekWidenedBound(double& bound, const VekTolerance& model) : given_(bound) { bound = VekGetReach(bound, model); }

 private:
  const VekRestore<double> given_;
};
