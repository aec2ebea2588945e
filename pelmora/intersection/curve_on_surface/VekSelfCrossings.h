#pragma once

#include <vector>

class VekMathFunctionX;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// An arc of a plane curve, by functions of a local value; `shift` leads from there to the curve's own parameter.
struct VekPlaneArc {
  const VekMathFunctionX* xy[2];
  double low, high, shift;
};

struct VekSelfCrossing {
  double a, b;
};

// Where a curve of consecutive arcs meets itself: see VekAutoIntersection2D. `most`: the search ends there; 0: all.
std::vector<VekSelfCrossing> VekFindSelfCrossings(VekSoftwareConfiguration* configuration,
                                                  const VekTolerance& tolerance, const VekSurface* surface,
                                                  const std::vector<VekPlaneArc>& arcs, int most);
