#pragma once

#include <cmath>
#include <vector>

#include "VekBoxTree.h"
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
  VekMathBox GetBox() const;
  // Of the least distance. What lies behind an end of the curve is farther by this length times the way behind it: so
  // of edges that end in one point the one on whose side a place lies is nearer.
  double MeasureSquare(const VekMathVector& place, double behind = 0) const;
  double Measure(const VekMathVector& place) const { return std::sqrt(MeasureSquare(place)); }
  // The number of the place where the chord begins that is nearest to another place.
  size_t FindNearestChord(const VekMathVector& place) const;

 private:
  std::vector<VekMathVector> places_;
  std::vector<VekMathArc> arcs_;
  VekBoxTree chords_;
};

// Finds the nearest one of many edges without measuring to all of them. Borrows the edges, which must stay as they are.
class VekNearestEdge {
 public:
  explicit VekNearestEdge(const std::vector<VekEdgeArcs>& edges);
  // The first one of those that are as good as equally near.
  size_t Find(const VekMathVector& place, double slack) const;

 private:
  const std::vector<VekEdgeArcs>& edges_;
  VekBoxTree boxes_;
};
