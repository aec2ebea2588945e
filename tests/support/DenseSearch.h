#pragma once

#include <vector>

class VekCrvLimits;
class VekCurve;
class VekMathPoint;

// Places of a curve where the distance to a point is least among its neighbours, the ends of the limits included, found
// by nothing but evaluating the curve at very many places: slow, and independent of all solvers.
struct DenseFoot {
  double t;  // global
  double distance;
};
std::vector<DenseFoot> FindFeetDensely(const VekCurve* curve, const VekCrvLimits& limits, const VekMathPoint& point,
                                       int samplesPerArc = 400);
DenseFoot GetNearest(const std::vector<DenseFoot>& feet);
