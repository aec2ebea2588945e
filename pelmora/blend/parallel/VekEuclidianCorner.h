#pragma once

#include "VekConnectComputer.h"

class VekEuclidianCornerTool;

// Marches the places of a surface at one distance from a point.
class VekEuclidianCorner : public VekConnectComputer {
 public:
  static constexpr VekBlendLayout kLayout = {
      .size = 8, .unknowns = 2, .contacts = {{-1, 2}, {0, 5}, {}}, .faces = {{}, {}}};
  explicit VekEuclidianCorner(const VekBlendInput& input);
  double GetReach() const override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;

 private:
  const VekEuclidianCornerTool& tool_;
};
