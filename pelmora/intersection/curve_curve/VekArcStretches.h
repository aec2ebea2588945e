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

// The arcs of a curve between two parameters, in their order. When the end lies on an arc before the start's, the walk
// goes over the closing point: to the last arc, then from the first one. Ends of arcs too short to matter are left out.
std::vector<VekArcStretch> VekGetArcStretches(const VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end);
// The same with boxes of the parameter plane, flat in z.
std::vector<VekArcStretch> VekGetArcStretchesUV(const VekPCurve* curve, const VekCrvParam& start,
                                                const VekCrvParam& end);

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
