#pragma once

#include "VekConnectComputer.h"
#include "VekSurLimits.h"

// Marches the fillet of constant radius between a point and a surface: the ball rolls on the surface and always touches
// the point. Its starts lie on the borders of the surface; without any, beside the foot of the point.
class VekConstantFilletPtSurComputer : public VekConnectComputer {
 public:
  explicit VekConstantFilletPtSurComputer(const VekBlendInput& input);

  int Run() override;
  int GetInitIndex() const override;  // the middle

 private:
  void FindStartsOnLine(const VekSurParam& from, const VekSurParam& to, InitKind kind, VekMathSetOfPointsND& starts);
  void FindStarts(const VekSurLimits& limits, VekMathSetOfPointsND& starts);

  const double radius_;
};
