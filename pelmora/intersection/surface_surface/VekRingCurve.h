#pragma once

#include <array>
#include <memory>
#include <vector>

class VekRingOnSurface;
class VekSurSurPair;
class VekSurSurResultCurve;
struct VekRing;

// What both surfaces hold of a ring.
struct VekRingParts {
  struct Arc {
    double start, end;  // angles
  };
  std::vector<Arc> arcs;
  std::vector<std::array<double, 4>> places;  // at which only borders meet
};
VekRingParts VekFindRingParts(const VekSurSurPair& pair, const VekRing& ring, const VekRingOnSurface sides[2]);

// The part of a ring between two angles as a curve on both surfaces; neither a seam nor a pole may lie inside.
std::unique_ptr<VekSurSurResultCurve> VekMakeRingCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                       const VekRingOnSurface sides[2], double start, double end);
