#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet with two radii.
class VekFilletR1R2Cutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override;
  // Pieces of this kind do not report twists, so there is no fillet where it would be twisted all along.
  void FinishArcs() override;
  double GetSectionSize() const override;  // the smaller radius
};
