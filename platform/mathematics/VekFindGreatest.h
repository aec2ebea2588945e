#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

// The greatest value of a function that is known at some places in order, to `least`, and where it is. Parts where the
// function bends too little to rise above the greatest known value, or above `enough`, are skipped.
struct VekKnownValue {
  double at, value;
};
template <class Function>
VekKnownValue VekFindGreatest(const Function& f, const std::vector<VekKnownValue>& known, double least,
                              double enough = -HUGE_VAL) {
  VekKnownValue best = *std::max_element(
      known.begin(), known.end(), [](const VekKnownValue& a, const VekKnownValue& b) { return a.value < b.value; });
  const auto eval = [&](const VekKnownValue& a, const VekKnownValue& b) {
    const double at = 0.5 * (a.at + b.at);
    const VekKnownValue found = {at, f(at)};
    if (found.value > best.value) best = found;
    return found;
  };
  const auto refine = [&](const auto& self, const VekKnownValue& low, const VekKnownValue& middle,
                          const VekKnownValue& high, int depth) -> void {
    const double bend = std::fabs(low.value - 2 * middle.value + high.value);
    if (depth == 0 || std::max({low.value, middle.value, high.value}) + bend <= std::max(best.value, enough) + least)
      return;
    self(self, low, eval(low, middle), middle, depth - 1);
    self(self, middle, eval(middle, high), high, depth - 1);
  };
  constexpr int kHalvings = 16;
  if (known.size() == 2) refine(refine, known[0], eval(known[0], known[1]), known[1], kHalvings);
  for (size_t i = 2; i < known.size(); i += i + 2 == known.size() ? 1 : 2)
    refine(refine, known[i - 2], known[i - 1], known[i], kHalvings);
  return best;
}
