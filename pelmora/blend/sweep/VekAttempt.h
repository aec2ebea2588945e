#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathIntervalND.h"

// What leaves a surface and might be a section, and by how much it misses its other end, to one side or the other.
struct VekAttempt {
  std::vector<double> x;  // all unknowns
  double miss;
};
using VekAttempts = std::vector<VekAttempt>;

// The section between two attempts that miss to different sides, about.
inline std::vector<double> VekGuessBetween(const VekAttempt& a, const VekAttempt& b) {
  std::vector<double> x = a.x;
  for (size_t k = 0; k < x.size(); ++k) x[k] = std::lerp(a.x[k], b.x[k], a.miss / (a.miss - b.miss));
  return x;
}

// Tells which attempts at neighbouring places go on with each other. Borrows the domain.
struct VekAttemptLeaps {
  static constexpr double kMost = 0.1;  // of an unknown's range, between two that do
  const VekMathIntervalND& domain;
  int first, last;  // unknowns of the places themselves, which don't count: the last one is behind them

  // The largest difference of an unknown, as a part of its range.
  double Measure(const VekAttempt& a, const VekAttempt& b) const {
    double most = 0;
    for (int k = 0; k < domain.GetDimension(); ++k)
      if (k < first || k >= last)
        most = std::max(most, std::fabs(a.x[size_t(k)] - b.x[size_t(k)]) / domain.GetInterval(k).Length());
    return most;
  }
  // Null where there is none.
  const VekAttempt* FindNext(const VekAttempt& from, const VekAttempts& among) const {
    const VekAttempt* next = nullptr;
    double least = kMost;
    for (const VekAttempt& one : among)
      if (const double leap = Measure(from, one); leap <= least) least = leap, next = &one;
    return next;
  }
};
