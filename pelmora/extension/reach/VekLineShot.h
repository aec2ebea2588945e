#pragma once

#include <vector>

#include "VekSurParam.h"

class VekGeoFactory;
class VekMathBox;
class VekMathPoint;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;

struct VekLineHit {
  double distance;  // from the start, negative behind it
  VekSurParam place;
};

// Where the straight line through a point meets the current limits of a surface, within a length before and behind the
// point and within a box, when there is one. A null direction meets nothing.
std::vector<VekLineHit> VekShootLine(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& start, const VekMathVector& direction, VekSurface* surface,
                                     double length, const VekMathBox* box = nullptr);
