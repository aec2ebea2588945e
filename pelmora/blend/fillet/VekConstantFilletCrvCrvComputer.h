#pragma once

#include <array>

#include "VekConnectComputer.h"

class VekConstantFilletCrvCrvEquation;

// Marches the fillet of constant radius between two curves: balls that touch both. Its starts touch one curve at an end
// or in the middle, lie beside a kink, or where a contact turns back on its curve. There a track is cut.
class VekConstantFilletCrvCrvComputer : public VekConnectComputer {
 public:
  explicit VekConstantFilletCrvCrvComputer(const VekBlendInput& input);

  int Run() override;
  // 8 where a track was cut; else which faces the ball rolled onto, as the equation tells.
  void GetResultEndCodes(int& start, int& end) const override;
  // The ball keeps its contact on the other curve; with another support than 0 and 1 the nearer one of both such balls
  // is taken. What the start is brought onto doesn't matter.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;
  int GetInitIndex() const override;  // the caller's one start, when it lies on the track, else the middle

 private:
  VekConstantFilletCrvCrvEquation& SetupSystem();
  void SetupDomain();
  VekMathSetOfPointsND ComputeInitPoints(const VekConstantFilletCrvCrvEquation& equation);
  VekMathSetOfPointsND FindStartsInside(const VekConstantFilletCrvCrvEquation& equation);
  void MarchPart(VekConstantFilletCrvCrvEquation& equation);  // the current domain, which has no kinks inside
  std::vector<double> CutAtKinks(int support) const;
  // The balls that touch one curve at a given place, and the other one anywhere.
  VekMathSetOfPointsND FindBallsAt(const VekConstantFilletCrvCrvEquation& equation, int fixed, double t,
                                   bool isReported = false) const;
  void FindStartsAt(const VekConstantFilletCrvCrvEquation& equation, int fixed, double ratio,
                    VekMathSetOfPointsND& starts);
  void MarchFromAll(VekConstantFilletCrvCrvEquation& equation, const VekMathSetOfPointsND& starts);
  void CutResults();
  double FindReversal(const double* from, const double* to, int contact);
  bool EvalBetween(const double* from, const double* to, double part, double* x, double* tangent);

  const VekConnectEdge* const edges_;
  const double radius_;
  VekMathSetOfPointsND starts_;               // the caller's, in the parameters of the sides
  std::vector<std::array<int, 2>> endCodes_;  // of each track
};
