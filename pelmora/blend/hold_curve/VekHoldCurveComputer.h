#pragma once

#include "VekConnectComputer.h"
#include "VekUnknownRadius.h"

// Marches a blend of arcs that a curve on a face holds. Its radius follows: it is the last unknown.
class VekHoldCurveComputer : public VekConnectComputer {
 public:
  VekHoldCurveComputer(const VekBlendLayout& layout, const VekBlendInput& input);
  double GetReach() const override { return radius_.size; }

 protected:
  void SetupDomain() override;
  // At places of the curve: a blend that neither begins on a border nor passes one of these is too short.
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;

  const VekUnknownRadius radius_;
};
