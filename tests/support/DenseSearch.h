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

// Places where two curves come within `reach` of each other and nearest among their neighbours, one for each passage:
// the curves part by more than `reach` between two of them. Nothing is used but evaluation at many places.
struct DenseMeeting {
  double w[2];  // global values
  double distance;
};
std::vector<DenseMeeting> FindMeetingsDensely(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                              double reach, int samplesPerArc = 64);
// Whether two curves stay within `reach` of each other all the way between two places.
bool StayTogether(const VekCurve* const curves[2], const double from[2], const double to[2], double reach);
