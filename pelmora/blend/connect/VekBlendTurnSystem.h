#pragma once

#include <vector>

#include "VekMathSystem.h"

class VekConnectEquation;
class VekMathIntervalND;

// Places of a blend where one of its unknowns turns back: every blend that is closed has two of them at least. Borrows
// the equation.
class VekBlendTurnSystem : public VekMathSystem {
 public:
  VekBlendTurnSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, int turning,
                     const VekTolerance& tolerance);
  // Appends all in the domain. `samples`: how many the search takes in each unknown.
  void FindTurns(const VekMathIntervalND& domain, const std::vector<int>& samples, VekMathSetOfPointsND& places);

  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  double EvalTurn(const VekMathNxNFullMatrix& J) const;  // from the equation's Jacobian
  VekConnectEquation& equation_;
  const int turning_;
};
