#pragma once

#include <string>
#include <vector>

#include "VekMathPoint.h"
#include "VekSurLimits.h"

class VekIntersectionSurSur;
class VekSurface;

// A place where two surfaces meet.
struct DenseMeet {
  double x[4];  // global parameters on both
  VekMathPoint point;
  double sine;  // between the normals
};

// Places along the whole intersection of two surfaces, found by evaluating both on fine grids and refining wherever
// these come near each other: slow, and independent of all solvers. Curves much shorter than a cell may be missing.
std::vector<DenseMeet> FindIntersectionDensely(const VekSurface* const surfaces[2], const VekSurLimits limits[2],
                                               int samples = 60);

// What is wrong with an answer.
struct IntersectionFaults {
  int missed = 0;     // places that no curve and no point of the answer comes near
  int places = 0;     // ... of so many
  int broken = 0;     // curves without an edge curve
  int doubled = 0;    // curves and points that lie on another curve
  double gap = 0;     // largest distance between the surfaces along an edge curve, between its nodes too
  std::string first;  // one place that was missed
};
IntersectionFaults CheckIntersection(VekIntersectionSurSur& op, VekSurface* const surfaces[2],
                                     const VekSurLimits limits[2], double resolution, int samples = 60);
