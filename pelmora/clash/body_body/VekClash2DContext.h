#pragma once

#include "VekTolerance.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekPlane;

// The data that all steps of one operator share: the tolerances, and the container with the copies of its inputs.
struct VekClash2DContext {
  const VekTolerance* tolerance;
  VekConfigurationRef configuration;
  double clashTolerance;
  VekGeoFactory* copies = nullptr;
  // Its parameters are the common coordinates: curves that have to be compared as such are placed on it.
  VekPlane* commonPlane = nullptr;
  // Common coordinates are those of the model. Older configurations compare the parameters of the bodies' own planes as
  // they are, and return points in them.
  bool isInModel = true;

  // Outlines closer than this meet; what is shorter is a point.
  double GetReach() const { return tolerance->Resolution(); }
  // Events on an outline this close are one: each of two that belong together may be a resolution off.
  double GetMergeDistance() const { return 2 * tolerance->Resolution(); }
};
