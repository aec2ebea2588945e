#pragma once

#include <vector>

#include "VekClash2DCrossing.h"
#include "pelmora/clash/VekClash2D.h"

class VekClashBody;

// The results for two bodies whose outlines meet.
struct VekClash2DPairResult {
  const VekClashBody* bodies[2];  // in the order of addition
  int changes[2];                 // of the bodies, when the crossings were found
  std::vector<VekClash2DCrossing> crossings;
  // Of the last run:
  std::vector<int> regionKinds;
  std::vector<const VekClash2DCrossing*> clashPoints;  // crossings that belong to no region
  bool hasFailed = false;                              // a border could not be closed

  VekClash2D::VekClash2DClassification GetClassification() const;
};
