#pragma once

#include <vector>

#include "VekMathMarch.h"
#include "VekMathVector.h"

class VekBlendSides;
class VekMathSetOfPointsND;

// A curve in which two surfaces meet, as arcs through points of it. Distances from its chords would depend on where
// these points happen to lie: by as much as a march may leave its chords.
class VekEdgeArcs {
 public:
  // `edge`: the points in the parameters of both surfaces; `places`: the same in space.
  VekEdgeArcs(const VekBlendSides& sides, const VekMathSetOfPointsND& edge, const std::vector<VekMathVector>& places);
  // Of the least distance. What lies behind an end of the curve is farther by this length times the way behind it: so
  // of edges that end in one point the one on whose side a place lies is nearer.
  double MeasureSquare(const VekMathVector& place, double behind) const;

 private:
  std::vector<VekMathVector> places_;
  std::vector<VekMathArc> arcs_;
};
