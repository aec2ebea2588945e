/*
 * Sets up the interpolation of the rows of a constant fillet and the deformation of their tracks.
 * CreateInterpolator lets the allowed errors grow with the gap that MeasureBlockedBall finds, and
 * DeformTracks passes the arcs and crossings of the computed result on to the deformation.
 */
#include "VekConstantFilletCutter.h"

#include <algorithm>
#include <cmath>

#include "G1DeformationBlendData.h"
#include "G1DeformationConstantFilletHooks.h"
#include "VekArcInterpol.h"
#include "VekBlendInput.h"
#include "VekConnectEquation.h"
#include "VekGeoFactory.h"
#include "pelmora/blend/VekConstantFilletTool.h"

// By how much the contacts of a blocked ball stand beside it, at most.
double VekConstantFilletCutter::MeasureBlockedBall() const {
  const double radius = GetTool<VekConstantFilletTool>().GetRadius();
  double most = 0;
  const VekMathSetOfPointsND& points = *computer_.GetResult().points;
  // The test of the rest stands in the loop condition, so for a ball that does not rest no point
  // is visited and the result is 0.
  for (int k = 0; k < points.GetNumberOfPoints() && computer_.GetRest() == VekBlendBallRests; ++k) {
    const VekMathPoint centre = VekMathPoint() + computer_.GetImplicitSystem()->LocateCentre(points[k]);
    const VekConnectComputer::Contacts contacts = computer_.GetContacts(points[k]);
    for (const int i : {0, 1}) most = std::max(most, std::fabs(contacts[size_t(i)].DistanceTo(centre) - radius));
  }
  return most;
}

std::unique_ptr<VekConnectInterpol> VekConstantFilletCutter::CreateInterpolator() const {
  constexpr double kSlack = 3;  // between the points of the track, and for both contacts together
  // The gap counts as a length, and divided by the radius as an angle: 0.01 with radius 5 gives
  // 0.03 and 0.03 / 5 = 0.006. These can widen the usual limits below but not narrow them.
  const double beside = kSlack * MeasureBlockedBall(), radius = GetTool<VekConstantFilletTool>().GetRadius();
  // A ball that stands still in an uneven support does not touch it exactly, so it has an equation of its own.
  const std::optional<double> ofAll = computer_.GetResult().equation ? std::nullopt : std::optional(radius);
  return std::make_unique<VekArcInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(), ofAll,
                                          computer_.GetImplicitSystem(), computer_.GetDomain(),
                                          std::max(GetAllowedLength(), beside),
                                          std::max(GetAllowedAngle(), beside / radius), factory_->GetToleranceObject());
}

void VekConstantFilletCutter::DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) {
  const VekBlendSides& sides = computer_.GetSides();
  const auto& tool = GetTool<VekConstantFilletTool>();
  // Tracks stay as they are for other section types, where a support has no surface, and where the
  // rest is not VekBlendRegular.
  if (tool.GetSectionType() != 0 || !sides[0].GetSurface() || !sides[1].GetSurface() ||
      computer_.GetRest() != VekBlendRegular)
    return;
  const G1DeformationConstantFilletHooks hooks(configuration_, tool.GetRadius(), factory_->GetToleranceObject());
  G1DeformationBlendData(factory_, configuration_, hooks, computer_.GetLayout(), sides.begin(),
                         computer_.GetExactDomain(), boundaries, callBacks)
      .Run(arcs_, computer_.GetResult().crossings);
}
