#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathBox.h"

class VekCrvLimits;
class VekCurve;
class VekMathVector;
class VekPCurve;

// The part of one arc of a curve that lies inside a search, by local values, with a box around it.
struct VekArcStretch {
  int arc;
  double low, high;
  VekMathBox box;
};

// The stretches of two curves within their limits, which may go beyond the curves, that may come within a distance of
// each other, in pairs. Ends of arcs too short to matter are left out.
struct VekStretchPair {
  VekArcStretch on[2];
};
std::vector<VekStretchPair> VekFindNearStretches(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                                 double distance);

// The arcs of a p-curve within limits, in their order, with boxes of the parameter plane, flat in z.
std::vector<VekArcStretch> VekGetArcStretchesUV(const VekPCurve* curve, const VekCrvLimits& limits);

// For a place where an arc comes nearest to something: whether its neighbour, over the end on which the place stands,
// comes nearer still. `between` runs from there to the curve. The ends of the limits have no neighbour.
bool VekGetsNearerNextDoor(const VekCurve* curve, const VekCrvParam& place, const VekMathVector& between,
                           const VekCrvLimits& limits);

// Boxes around runs of neighbouring stretches, halved down to single ones. Two such trees find the stretches that come
// near each other without comparing all with all.
class VekStretchTree {
 public:
  explicit VekStretchTree(const std::vector<VekArcStretch>& stretches);

  struct Pair {
    int first, second;
  };
  // Pairs of stretches whose boxes meet within the tolerance, by the first and then the second.
  static std::vector<Pair> FindNear(const VekStretchTree& a, const VekStretchTree& b, double tolerance);

 private:
  struct Node {
    VekMathBox box;
    int first, last;  // of the stretches below it
    int children;     // the first of two, 0 for none
  };
  void Build(int node, const std::vector<VekArcStretch>& stretches);
  std::vector<Node> nodes_;  // the root first; empty without stretches
};
