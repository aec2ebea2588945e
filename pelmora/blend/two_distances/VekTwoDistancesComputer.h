#pragma once

#include "VekSpineComputer.h"

class VekVariableFilletD1D2Tool;

// Marches fillets between two surfaces whose contacts stand across a spine, each at a distance of its own from it.
class VekTwoDistancesComputer : public VekSpineComputer {
 public:
  static constexpr VekBlendLayout kLayout = {14, 5, {{0, 5}, {2, 8}, {}}, -1, -1, 4, {{0, 1}, {}}, 11};

  explicit VekTwoDistancesComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }
  int Run() override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  VekSectionTest TellSections() const override;
  bool IsGoodStart(const double* x) const override;
  bool TurnRound(double* x) const override;

 private:
  bool IsOnRightSides(const double* x) const;

  const VekVariableFilletD1D2Tool& fillet_;
  double reach_ = 0;
};
