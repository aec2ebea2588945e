#pragma once

#include "PelmoraExport.h"

class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekMathSystem;

// Carries a root of one square system over to another of the same size, along (1 - lambda) A + lambda B = 0.
// Folds of the path in lambda are allowed. Borrows both systems.
class PELMORA_EXPORT VekMathHomotopyTwoSystems {
 public:
  VekMathHomotopyTwoSystems(int n, VekMathSystem* A, VekMathSystem* B);
  // From x0, a root at lambda0, to lambda = 1. 0 when it was reached: the last point is the root of B. Both sets
  // receive the path in any case.
  int SolveHomotopy(const double* x0, const VekMathIntervalND& box, double lambda0, VekMathSetOfPointsND& lambdas,
                    VekMathSetOfPointsND& points);

 private:
  int dimension_;
  VekMathSystem* systems_[2];
};
