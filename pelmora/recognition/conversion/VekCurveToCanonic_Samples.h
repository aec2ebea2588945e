#pragma once

#include <vector>

#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

// Points of the input in the order in which it runs, the ends of each piece included.
struct VekCurveToCanonic::Samples {
  explicit Samples(const VekCurveToCanonic& op);
  // What is on a curve in the plane within `left` of the samples there is within the tolerance of these in space.
  void Project(const VekMathPlane& plane, double tolerance);

  std::vector<VekMathPoint> points;
  std::vector<VekMathPoint> between;  // a few more: a spring of 14 turns is on one line at all the even steps
  std::vector<double> u, v;           // their coordinates in the plane
  double left = 0;
};
