#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMathLine2D;
class VekMathPlane;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekTolerance;

// Returns 1 when the lines cross, at `t1` and `t2`; 2 when they coincide within `distance`; 0 when they are parallel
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
// Clips the range of a line to the limits of a planar surface. The line is given in the coordinates of the plane.
// Returns a VekLineClipping.
PELMORA_EXPORT int ClipPlaneLineToLimits(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekMathLine2D& line, const VekMathPlane& plane,
                                         const VekSurface* surface, const VekSurLimits* limits, double& low,
                                         double& high, const VekTolerance& tolerance);
