#pragma once

#include "VekConnectComputer.h"

class VekParallelConnectTool;

// Marches the places of a surface that lie across a curve at the tool's straight distance.
class VekEuclidianParallelComputer : public VekConnectComputer {
 public:
  explicit VekEuclidianParallelComputer(const VekBlendInput& input);
  double GetReach() const override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::vector<double> FindKinks(int side) const override;
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  void CutAtTurns() override;

 private:
  VekBlendSide FindGuide() const;
  std::array<double, 2> GetDistances() const;  // the least and the greatest
  bool PassesZero() const;
  int GetSide() const;
  int AskSide(const double* x) const;
  void LeaveWantedSide();
  const VekParallelConnectTool& tool_;
};
