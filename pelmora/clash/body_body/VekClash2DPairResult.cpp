/*
 * Sums up the regions and loose contact points of a pair as one classification, where failure
 * outranks everything and a traced region outranks containment.
 */
#include "VekClash2DPairResult.h"

#include <algorithm>

#include "VekClash2DClashRegionImp.h"

VekClash2D::VekClash2DClassification VekClash2DPairResult::GetClassification() const {
  using Region = VekClash2DClashRegionImp;
  const auto count = [this](int kind) { return std::count(regionKinds.begin(), regionKinds.end(), kind); };
  if (hasFailed) return VekClash2D::Error;
  if (regionKinds.empty()) return clashPoints.empty() ? VekClash2D::Unknown : VekClash2D::ClashAbutting;
  const bool hasTouches = !clashPoints.empty() || count(Region::Coincidence) > 0;
  if (count(Region::Traced) > 0) return VekClash2D::Clash;
  // Without containment only touching is left; with it, any additional touch turns the result into
  // a clash.
  if (count(Region::Containment) == 0) return VekClash2D::ClashAbutting;
  return hasTouches ? VekClash2D::Clash : VekClash2D::ContainedAbutting;
}
