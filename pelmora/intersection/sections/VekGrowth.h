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

// The bounds of its second derivatives: by u, by v, and mixed.
struct VekBends {
  VekBends(const double* b, const int degree[2]) {
    const int p = degree[0], q = degree[1], row = q + 1, size = (p + 1) * row;
    const auto add = [&](int d, double x) { low[d] = std::min(low[d], x), high[d] = std::max(high[d], x); };
    for (int k = 2 * row; k < size; ++k) add(0, b[k] - 2 * b[k - row] + b[k - 2 * row]);
    for (int i = 0; i < size; i += row) {
      for (int k = i + 2; k < i + row; ++k) add(1, b[k] - 2 * b[k - 1] + b[k - 2]);
      for (int k = i + 1; i > 0 && k < i + row; ++k) add(2, b[k] - b[k - row] - b[k - 1] + b[k - row - 1]);
    }
    const int factors[3] = {p * (p - 1), q * (q - 1), p * q};
    for (const int d : {0, 1, 2})
      low[d] = factors[d] > 0 ? factors[d] * low[d] : 0, high[d] = factors[d] > 0 ? factors[d] * high[d] : 0;
  }
  double GetMost(int d) const { return std::max(-low[d], high[d]); }
  double GetLeast(int d) const { return std::max({low[d], -high[d], 0.}); }  // absolute value
  // To which it rises between its borders, if it bends to one side all over; else 0.
  int GetSide(int d) const { return high[d] < 0 ? 1 : low[d] > 0 ? -1 : 0; }

  double low[3] = {INFINITY, INFINITY, INFINITY}, high[3] = {-INFINITY, -INFINITY, -INFINITY};
};
