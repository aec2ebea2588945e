#pragma once

#include <algorithm>

#include "VekConnectCutter.h"

class VekFilletR1R2Tool;

// The rows of a fillet with two radii.
class VekFilletR1R2Cutter : public VekConnectCutter {
 public:
  VekFilletR1R2Cutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                      const VekConnectComputer& computer, const VekFilletR1R2Tool& tool);

 protected:
  std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override;
  // Pieces of this kind do not report twists, so there is no fillet where it would be twisted all along.
  void FinishArcs() override;
  double GetSectionSize() const override { return std::min(radii_[0], radii_[1]); }

 private:
  const double radii_[2];
};
