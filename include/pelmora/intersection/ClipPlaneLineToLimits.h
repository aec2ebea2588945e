#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMathLine2D;
class VekMathPlane;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekTolerance;

// Returns 1 where the lines cross, at `t1` and `t2`; 2 where they coincide within `distance`; 0 where they are parallel
// and apart.
PELMORA_EXPORT int IntersectLines2D(VekSoftwareConfiguration* configuration, const VekMathLine2D& first,
                                    const VekMathLine2D& second, double& t1, double& t2, const VekTolerance& tolerance,
                                    double distance);

enum VekLineClipping {
  VekLineIsBeside = 0,  // the line misses the rectangle; the range stays
  VekLineIsClipped = 1,
  VekLineIsOnBorder = 2,  // clipped, and the line runs along a border
  VekRangeIsInside = 3,   // the range stays
  VekRangeIsOutside = 5   // the line meets the rectangle, but not in the range, which stays
};
// Clips the range of a line, which is given in the plane's own coordinates, to the rectangle that the limits of a
// planar surface make there. Returns a VekLineClipping.
PELMORA_EXPORT int ClipPlaneLineToLimits(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekMathLine2D& line, const VekMathPlane& plane,
                                         const VekSurface* surface, const VekSurLimits* limits, double& low,
                                         double& high, const VekTolerance& tolerance);
