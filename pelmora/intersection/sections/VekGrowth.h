#pragma once

#include <algorithm>
#include <cmath>

// How much the coefficients of a polynomial of u and v grow from one to the next along each parameter: it does so, too.
struct VekGrowth {
  VekGrowth(const double* b, const int degree[2]) {
    const int row = degree[1] + 1, size = (degree[0] + 1) * row;
    const auto add = [&](int d, double step) { low[d] = std::min(low[d], step), high[d] = std::max(high[d], step); };
    for (int k = row; k < size; ++k) add(0, b[k] - b[k - row]);
    for (int i = 0; i < size; i += row)
      for (int k = i + 1; k < i + row; ++k) add(1, b[k] - b[k - 1]);
  }
  double GetMost(int d) const { return std::max(-low[d], high[d]); }

  double low[2] = {INFINITY, INFINITY}, high[2] = {-INFINITY, -INFINITY};
};
