#pragma once

#include "VekConnectComputer.h"
#include "VekSectionSearch.h"

// Marches the fillet between two surfaces whose contacts are a constant distance apart.
class VekChordalFilletComputer : public VekConnectComputer {
 public:
  explicit VekChordalFilletComputer(const VekBlendInput& input);
  double GetReach() const override { return chord_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  VekSectionTest TellSections() const override;
  std::unique_ptr<VekPlaceSearch> CreatePlaceSearch() const override;
  int GetPatience() const override { return VekSectionSearch::kPatienceWithChords; }

 private:
  const double chord_;
};
