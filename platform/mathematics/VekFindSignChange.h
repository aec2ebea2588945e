#pragma once

#include <cmath>

struct VekSignSample {
  double at, value;
};

// Between two places, `a` below `b`, at which a function has different signs, by false position: the weight of an end
// that stays is halved. `eval(at, value)` returns false where the function has no value: the search ends there.
template <class Function>
double VekFindSignChange(VekSignSample a, VekSignSample b, Function&& eval, double close = 1e-12) {
  constexpr int kSteps = 50;
  VekSignSample nearest = std::fabs(a.value) < std::fabs(b.value) ? a : b;
  for (int step = 0, last = 0; step < kSteps && b.at - a.at > close; ++step) {
    VekSignSample middle = {std::lerp(a.at, b.at, a.value / (a.value - b.value)), 0};
    if (!eval(middle.at, middle.value)) return b.at;
    if (middle.value == 0) return middle.at;
    if (std::fabs(middle.value) < std::fabs(nearest.value)) nearest = middle;
    const int moving = middle.value * a.value > 0 ? 1 : -1;
    (moving > 0 ? a : b) = middle;
    if (last == moving) (moving > 0 ? b : a).value /= 2;
    last = moving;
  }
  // Where one end is the place but for rounding, the other one hardly moves.
  return b.at - a.at > close ? nearest.at : b.at;
}
