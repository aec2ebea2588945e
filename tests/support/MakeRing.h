#pragma once

#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekSplineCurve.h"

// The places of a circle, with both derivatives, where the 16 arcs of a spline meet. It begins at x, and its parameters
// are lengths.
struct RingNodes {
  RingNodes(const VekMathPoint& centre, const VekMathVector& x, const VekMathVector& y, double radius) {
    constexpr int kArcs = 16;
    for (int i = 0; i <= kArcs; ++i) {
      const double angle = i * Vek2PI / kArcs, at = radius * angle;
      const VekMathVector out = std::cos(angle) * x + std::sin(angle) * y,
                          along = -std::sin(angle) * x + std::cos(angle) * y, bend = out * (-1 / radius);
      const VekMathPoint place = centre + radius * out;
      const double rows[3][3] = {
          {place[0], place[1], place[2]}, {along[0], along[1], along[2]}, {bend[0], bend[1], bend[2]}};
      params.AddPoint(&at), points.AddPoint(rows[0]), first.AddPoint(rows[1]), second.AddPoint(rows[2]);
    }
  }
  VekMathSetOfPointsND params{1}, points{3}, first{3}, second{3};
};

// Far from the origin and turned, rounding puts what lies where two arcs meet just beyond the end of either.
inline VekSplineCurve* MakeRing(VekGeoFactory* factory, const VekMathPoint& centre, const VekMathVector& x,
                                const VekMathVector& y, double radius) {
  const RingNodes nodes(centre, x, y, radius);
  return factory->CreateSpline(nodes.params, nodes.points, nodes.first, nodes.second);
}
