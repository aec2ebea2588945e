#pragma once

#include "VekConnectCutter.h"

// The rows of a chamfer between two surfaces. One stands wherever a contact passes through the other support: there the
// chamfer may have to end.
class VekChamferCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  void FinishArcs() override;

 private:
  std::vector<double> FindCrossings(const VekBlendArc& arc, int contact) const;
};
