#pragma once

#include "VekExplicitComputer.h"

class VekParallelComputer;
class VekParallelConnectTool;

// What marches the parallel of the tool: where its distance tool puts it, else straight across the guide.
std::unique_ptr<VekConnectComputer> CreateParallelComputer(const VekBlendInput& input);

// Marches the parallel that a host's distance tool computes.
class VekHostParallelComputer : public VekExplicitComputer {
 public:
  VekHostParallelComputer(const VekBlendInput& input, std::shared_ptr<VekParallelComputer> host);
  double GetReach() const override;

 protected:
  void CutAtTurns() override;

 private:
  const VekParallelConnectTool& tool_;
};
