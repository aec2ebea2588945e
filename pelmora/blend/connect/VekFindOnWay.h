#pragma once

#include <cstddef>
#include <vector>

// A place between two others that follow each other.
struct VekPlaceOnWay {
  size_t behind;  // the rank of the second one, from 1 on
  double part;    // of the step to it
};

// Finds where a share of a way lies. `lengths`: of the way up to each place, from 0 on, and at least two.
inline VekPlaceOnWay VekFindOnWay(const std::vector<double>& lengths, double share) {
  const double wanted = share * lengths.back();
  size_t k = 1;
  while (k + 1 < lengths.size() && lengths[k] < wanted) ++k;
  const double step = lengths[k] - lengths[k - 1];
  return {k, step > 0 ? (wanted - lengths[k - 1]) / step : 0};
}
