#pragma once

#include "VekFilletComputer.h"

// Marches the fillet with a radius of its own at each surface.
class VekFilletR1R2Computer : public VekFilletComputer {
 public:
  explicit VekFilletR1R2Computer(const VekBlendInput& input);
  double GetReach() const override { return 0.5 * (radii_[0] + radii_[1]); }
  // An internal error: the other process would not get both radii.
  void PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const override {
    VekConnectComputer::PrepareStreamInput(objects, stream);
  }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::unique_ptr<VekConnectInit> CreateBorderInit(int free, const VekSurLimits& limits) const override;
  bool ComputeDirectInit(const VekSurLimits* limits, VekMathSetOfPointsND& starts) const override;
};
