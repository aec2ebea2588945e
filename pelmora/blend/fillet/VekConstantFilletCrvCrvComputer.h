#pragma once

#include <array>

#include "VekConnectComputer.h"

class VekConstantFilletCrvCrvEquation;

// Marches the fillet of constant radius between two curves: balls that touch both. Its starts touch one curve at an end
// or in the middle, and elsewhere when the caller wants it searched. Where a contact turns back on its curve a track is
// cut.
class VekConstantFilletCrvCrvComputer : public VekConnectComputer {
 public:
  explicit VekConstantFilletCrvCrvComputer(const VekBlendInput& input);

  int Run() override;
  // 8 where a track was cut; else which faces the ball rolled onto, as the equation tells.
  void GetResultEndCodes(int& start, int& end) const override;
  int GetInitIndex() const override;  // the caller's one start, when it lies on the track, else the middle

 private:
  void SetupDomain();
  VekMathSetOfPointsND ComputeInitPoints(const VekConstantFilletCrvCrvEquation& equation);
  void FindStartsAt(const VekConstantFilletCrvCrvEquation& equation, int fixed, double ratio, InitKind kind,
                    VekMathSetOfPointsND& starts);
  void MarchFromAll(VekConstantFilletCrvCrvEquation& equation, const VekMathSetOfPointsND& starts);
  void CutResults();
  double FindReversal(const double* from, const double* to, int contact);
  bool EvalBetween(const double* from, const double* to, double part, double* x, double* tangent);

  const VekConnectEdge* const edges_;
  const double radius_;
  std::vector<std::array<int, 2>> endCodes_;  // of each track
};
