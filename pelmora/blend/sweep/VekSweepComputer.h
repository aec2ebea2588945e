#pragma once

#include "VekConnectComputer.h"

// Marches sections in the planes across a curve, the last support, from a surface to another support.
class VekSweepComputer : public VekConnectComputer {
 public:
  using VekConnectComputer::VekConnectComputer;

 protected:
  // In many planes across the spine, so that each blend has one: also those that are closed inside, or end where their
  // sections turn over.
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
};
