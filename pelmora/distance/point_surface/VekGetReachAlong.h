#pragma once

#include <cmath>

#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

// Between which values of t the line point + t * direction can be in a box that is not empty.
inline void VekGetReachAlong(const VekMathBox& box, const VekMathPoint& point, const VekMathVector& direction,
                             double margin, double& low, double& high) {
  double x[6], middle = 0, reach = margin;
  box.GetLimits(x);
  for (int c = 0; c < 3; ++c) {
    middle += (0.5 * (x[2 * c] + x[2 * c + 1]) - point[c]) * direction[c];
    reach += 0.5 * (x[2 * c + 1] - x[2 * c]) * std::fabs(direction[c]);
  }
  low = middle - reach, high = middle + reach;
}
