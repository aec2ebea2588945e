#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"

class VekCrvLimits;
class VekCurve;
class VekSurface;

// Places where a curve and a surface come within a distance of each other, found by evaluating both at very many places
// and refining the promising ones: slow, and independent of all solvers.
class DenseMeetings {
 public:
  struct Place {
    double w, u, v;  // global
    double distance;
  };
  DenseMeetings(const VekCurve* curve, const VekCrvLimits& limits, const VekSurface* surface, const VekSurLimits& area,
                int samplesPerArc = 48, int samplesPerPatch = 14);

  // One for each passage: the curve leaves the surface by more than `reach` between two of them.
  std::vector<Place> Find(double reach) const;
  Place GetNearest() const;
  // Whether the curve stays within the distance of the surface all the way between two places of one sheet.
  bool StaysOn(const Place& a, const Place& b, double reach) const;

 private:
  struct Ball {  // around a piece of the curve or the surface
    VekMathPoint centre;
    double radius, w, u, v;
  };
  Place Descend(Place place, bool movesOnCurve) const;
  void Sample(std::vector<Ball>& onCurve, std::vector<Ball>& onSurface) const;
  const VekCurve* curve_;
  const VekSurface* surface_;
  double from_[3], to_[3];  // w, u, v
  int samplesPerArc_, samplesPerPatch_;
};
