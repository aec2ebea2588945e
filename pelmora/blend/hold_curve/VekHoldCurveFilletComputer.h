#pragma once

#include "VekHoldCurveComputer.h"

// Balls that touch a surface, and a face at a given curve there.
class VekHoldCurveFilletComputer : public VekHoldCurveComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekHoldCurveFilletComputer(const VekBlendInput& input) : VekHoldCurveComputer(kLayout, input) {}

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::unique_ptr<VekConnectEquation> CreateSearchEquation() const override;
  VekBoundConditions BoundSearchConditions() const override;
  VekBoundConditions BoundSections() const override;
  // Also beside half turns. The blend is the shorter arc of each section: there it would leap to the other side.
  void CutAtTurns() override;
};
