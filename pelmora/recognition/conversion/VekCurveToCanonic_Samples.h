#pragma once

#include <vector>

#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

// Points of the input in the order in which it runs, the ends of each piece included.
struct VekCurveToCanonic::Samples {
  explicit Samples(const VekCurveToCanonic& op);
  void Project(const VekMathPlane& plane);

  std::vector<VekMathPoint> points;
  std::vector<VekMathPoint> between;  // a few more: a spring of 14 turns is on one line at all the even steps
  std::vector<double> u, v;           // their coordinates in the plane
};
