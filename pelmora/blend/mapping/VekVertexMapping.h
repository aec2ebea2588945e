#pragma once

#include "VekConnectComputer.h"

// The place on a surface to which mappings carry a point of another one. Its blend rests there: the last unknown runs
// on, and nothing moves.
class VekVertexMapping : public VekConnectComputer {
 public:
  static constexpr VekBlendLayout kLayout = {
      .size = 9, .unknowns = 3, .contacts = {{-1, 3}, {0, 6}, {}}, .faces = {{}, {}}};
  explicit VekVertexMapping(const VekBlendInput& input) : VekConnectComputer(kLayout, input) {}
  int Run() override;
  double GetReach() const override { return 0; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void SetupDomain() override;

 private:
  double place_[3] = {0, 0, 0};
};
