#pragma once

#include "VekConnectCutter.h"

// Parallels that cross themselves end within each loop, so that it takes two pieces to find the crossing.
class VekParallelCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  void FinishArcs() override;

 private:
  void CutLoops();
  void BendToPoint();
  std::vector<double> FindLoops(const VekBlendArc& arc) const;  // the middle of each, in its parameter
};
