#pragma once

#include "VekConnectComputer.h"

class VekEuclidianCornerTool;

// Marches the places of a surface at one distance from a point.
class VekEuclidianCorner : public VekConnectComputer {
 public:
  explicit VekEuclidianCorner(const VekBlendInput& input);
  double GetReach() const override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void CorrectStart(double* x) const override;
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;
  bool IsGoodStart(const double* x) const override;
  bool MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove) override;  // from each start to the pointing point

 private:
  bool FindMiddle(const VekMathIntervalND& domain, double* uv) const;  // the place nearest to the ball's centre
  const VekEuclidianCornerTool& tool_;
};
