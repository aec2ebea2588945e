#include "VekConstantFilletCutter.h"

#include "G1DeformationBlendData.h"
#include "G1DeformationConstantFilletHooks.h"
#include "VekArcInterpol.h"
#include "VekBlendInput.h"
#include "VekConnectEquation.h"
#include "VekGeoFactory.h"

std::unique_ptr<VekConnectInterpol> VekConstantFilletCutter::CreateInterpolator() const {
  // A ball that stands still in an uneven support does not touch it exactly, so it has an equation of its own.
  const std::optional<double> radius = computer_.GetResult().equation ? std::nullopt : std::optional(radius_);
  return std::make_unique<VekArcInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(), radius,
                                          computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                          kAngle, factory_->GetToleranceObject());
}

void VekConstantFilletCutter::DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) {
  const VekBlendSides& sides = computer_.GetSides();
  if (!isCircular_ || !sides[0].GetSurface() || !sides[1].GetSurface() || computer_.GetRest() != VekBlendRegular)
    return;
  const G1DeformationConstantFilletHooks hooks(configuration_, radius_, factory_->GetToleranceObject());
  G1DeformationBlendData(factory_, configuration_, hooks, computer_.GetLayout(), sides.begin(),
                         computer_.GetExactDomain(), boundaries, callBacks)
      .Run(arcs_, computer_.GetResult().crossings);
}
