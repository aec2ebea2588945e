#pragma once

#include "VekExplicitComputer.h"

class VekConnectTool;
class VekParallelConnectTool;

// Marches the parallel that a host's distance tool computes.
class VekHostParallelComputer : public VekExplicitComputer {
 public:
  static bool IsMeant(const VekConnectTool& tool);  // a parallel tool whose distances are not straight
  explicit VekHostParallelComputer(const VekBlendInput& input);
  double GetReach() const override;

 protected:
  void CutAtTurns() override;

 private:
  const VekParallelConnectTool& tool_;
};
