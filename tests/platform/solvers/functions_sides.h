#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "VekMathFunctionXY.h"

// The minima along the sides of the unit square from which the function clearly rises inwards, to about 1/n.
inline std::vector<std::array<double, 2>> SideMinima(const VekMathFunctionXY& f, int n) {
  std::vector<std::array<double, 2>> minima;
  for (int side = 0; side < 4; ++side) {
    const double end = side % 2;
    const auto at = [&](int k, double in) {
      const double place = end > 0.0 ? 1.0 - in : in, t = k / double(n);
      return side < 2 ? f.Eval(place, t) : f.Eval(t, place);
    };
    for (int k = 1; k < n; ++k)
      if (at(k, 0.0) < at(k - 1, 0.0) && at(k, 0.0) < at(k + 1, 0.0) && at(k, 1e-4) > at(k, 0.0) + 1e-5)
        minima.push_back(side < 2 ? std::array{end, k / double(n)} : std::array{k / double(n), end});
  }
  return minima;
}
