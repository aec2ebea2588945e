#pragma once

#include <cmath>

#include "VekMathTools.h"

// Polynomials up to degree 4 as they come from curves and surfaces with a closed form. Coefficients by rising degree.

struct VekQuadratic {
  double c[3];
};

struct VekQuartic {
  double c[5] = {0, 0, 0, 0, 0};

  double Eval(double x) const { return (((c[4] * x + c[3]) * x + c[2]) * x + c[1]) * x + c[0]; }
  double EvalSlope(double x) const { return ((4 * c[4] * x + 3 * c[3]) * x + 2 * c[2]) * x + c[1]; }
  void Add(double factor, const VekQuadratic& square) {
    for (int i = 0; i < 3; ++i) c[i] += factor * square.c[i];
  }
  void AddProduct(double factor, const VekQuadratic& a, const VekQuadratic& b) {
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) c[i + j] += factor * a.c[i] * b.c[j];
  }
  // Between two places where the signs differ, and nothing turns.
  double FindRoot(double from, double to, double atFrom) const {
    constexpr int kMostSteps = 100;
    double x = 0.5 * (from + to);
    for (int i = 0; i < kMostSteps; ++i) {
      const double value = Eval(x);
      if (value == 0) break;
      ((value > 0) == (atFrom > 0) ? from : to) = x;
      double next = x - value / EvalSlope(x);
      if (!(next >= from && next <= to)) next = 0.5 * (from + to);
      const double step = std::fabs(next - x);
      x = next;
      if (step <= 1e-10 * std::fabs(x)) break;
    }
    return x;
  }
  // Writes `low`, the places between where the value turns, and `high`; returns the index of the last one.
  int FindTurns(double low, double high, double knots[5]) const {
    double turns[3];
    int last = 0, n = 0;
    if (c[4] == 0 && c[3] == 0) {
      if (c[2] != 0) turns[n++] = -0.5 * c[1] / c[2];
    } else {
      Solver(4 * c[4], 3 * c[3], 2 * c[2], c[1], n, turns);
    }
    knots[0] = low;
    for (int i = 0; i < n; ++i)
      if (turns[i] > low && turns[i] < high) knots[++last] = turns[i];
    knots[++last] = high;
    return last;
  }
};
