#pragma once

#include <vector>

#include "VekConnectInit.h"
#include "VekMathSystem.h"

class VekConnectEquation;
class VekMathIntervalND;

// The equation of a blend with a condition more: as many equations as unknowns. Its roots are the places where a blend
// meets a border of a support or another line on it. Borrows the equation.
class VekBlendStartSystem : public VekMathSystem {
 public:
  // One unknown has a value.
  VekBlendStartSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, int given, double value,
                      const VekTolerance& tolerance);
  // Two unknowns from `given` on follow a line; its parameter stands in their place.
  VekBlendStartSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, int given,
                      const VekSupportLine& line, const VekTolerance& tolerance);

  // Appends all places in the domain of the equation's unknowns. `samples`: how many the search takes in each of them.
  void FindStarts(const VekMathIntervalND& domain, const std::vector<int>& samples, VekMathSetOfPointsND& starts);
  // Moves x, which is near, onto such a place, and the parameter on the line with it. False: nothing is changed.
  bool Reconverge(const VekMathIntervalND& domain, double* x, double* onLine = nullptr);

  using VekMathSystem::Eval;
  void Eval(const double* y, double* f) override;
  void Eval(const double* y, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* y, VekMathNxNFullMatrix* J) override { Eval(y, nullptr, J); }

 private:
  bool IsMetEverywhere(const VekMathIntervalND& domain);
  VekMathIntervalND GetBox(const VekMathIntervalND& domain) const;
  void Complete(const double* y, double* x) const;                // from the roots to the equation's unknowns
  int GetUnknown(int k) const { return k < given_ ? k : k + 1; }  // of root k, unless it is the line's parameter

  VekConnectEquation& equation_;
  const int given_;
  const double value_;
  const VekSupportLine line_;
};
