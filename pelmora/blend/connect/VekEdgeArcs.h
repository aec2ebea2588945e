#pragma once

#include <cmath>
#include <vector>

#include "VekMathMarch.h"
#include "VekMathVector.h"

class VekBlendSides;
class VekMathSetOfPointsND;

// A curve in which two surfaces meet, as arcs through points of it. Distances from its chords would depend on where
// these points happen to lie: by as much as a march may leave its chords.
class VekEdgeArcs {
 public:
  // `edge`: the points in the parameters of both surfaces.
  VekEdgeArcs(const VekBlendSides& sides, const VekMathSetOfPointsND& edge);
  const std::vector<VekMathVector>& GetPlaces() const { return places_; }  // the same points in space
  // Of the least distance. What lies behind an end of the curve is farther by this length times the way behind it: so
  // of edges that end in one point the one on whose side a place lies is nearer.
  double MeasureSquare(const VekMathVector& place, double behind = 0) const;
  double Measure(const VekMathVector& place) const { return std::sqrt(MeasureSquare(place)); }

 private:
  std::vector<VekMathVector> places_;
  std::vector<VekMathArc> arcs_;
};
