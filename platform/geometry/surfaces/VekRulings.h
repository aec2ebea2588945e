#pragma once

#include <functional>
#include <vector>

#include "VekSectionTable.h"
#include "VekSurfaceJet.h"

class VekCrvParam;
class VekMathSetOfPointsND;
class VekPCurve;

// Straight lines along a track, each with a point and a direction, expanded in the track parameter t: coefficients in u
// of the jets stand for t.
struct VekRuling {
  VekJet3<double, 2> point, direction;
};

// How close sampled rulings must come to their definition between two rows.
struct VekRulingAccuracy {
  double position;  // at the ends of the stretch of each ruling that counts
  double height;    // length of that stretch, on both sides
  double angle;     // of the directions
  int level;        // 0: rows at the given parameters only, 1: one more between two where needed, 2: until all agrees
};

// Computes rows (point, direction) at the given increasing parameters and between them. The function is not called for
// values beyond the last row.
VekSectionTable VekSampleRulings(const std::function<VekRuling(double t)>& definition, std::vector<double> params,
                                 const VekRulingAccuracy& accuracy);

// The unit normal of the support along a curve on it, and the curve's point in space, as expansions in its parameter.
VekJet3<double, 2> VekExpandNormalAlong(const VekPCurve& curve, const VekCrvParam& at);
VekJet3<double, 2> VekExpandPointOf(const VekPCurve& curve, const VekCrvParam& at);
// The ends of the range, and the curve's knots and those of its support inside it.
std::vector<double> VekGetKnotsInside(const VekPCurve& curve, double low, double high);
