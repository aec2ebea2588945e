#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

constexpr double kRidgeExactness = 1e-4;  // resolutions

struct VekRidgePlace {
  double at;    // on the line
  double step;  // at which the errors on both sides are no rounding
};

// Where a ridge of the angle crosses a short line. The equation has no slope there, whatever its power across the ridge
// is, and may change its sign or not. But the angle is missed by as much on either side.
//
// `error(d)`: by how much, at a place of the line, which reaches from -reach to reach. `step`: how far beside the ridge
// that is compared, at least. `isLevel`: the wanted angle is that of the light along the normal, which no line crosses.
// Nothing where another line crosses the ridge: beside it, the errors lean to one side.
template <class Error>
std::optional<VekRidgePlace> VekSettleOnRidge(const Error& error, bool isLevel, double reach, double step,
                                              double exactness) {
  constexpr double kClear = 1e-11;  // radians
  constexpr double kGrowth = 3;  // over twice the step: it is 2 on a line that crosses the angle, and 4 and more here
  constexpr double kLean = 0.1;  // of the errors
  constexpr int kRounds = 80;    // more than it takes: every fourth one halves what is left
  for (; step <= reach; step *= 2) {
    const auto lean = [&](double d) { return error(d + step) - error(d - step); };
    double low = -reach, high = reach, atLow = lean(low), atHigh = lean(high), d = 0, former = 0;
    if (!(atLow < 0 && atHigh > 0)) return {};
    for (int round = 0; round < kRounds && high - low > exactness; ++round) {
      d = round % 4 == 3 ? 0.5 * (low + high) : low - atLow * (high - low) / (atHigh - atLow);
      const double at = lean(d);
      if (at == 0) break;
      (at < 0 ? low : high) = d, (at < 0 ? atLow : atHigh) = at;
      if (at * former > 0) (at < 0 ? atHigh : atLow) *= 0.5;
      former = at;
    }
    const double near[2] = {error(d - step), error(d + step)};
    if (!(std::min(near[0], near[1]) > kClear)) continue;
    const double before = error(d - 2 * step), behind = error(d + 2 * step);
    if (std::fabs(behind - before) > kLean * (before + behind)) return {};
    if (!isLevel && before + behind < kGrowth * (near[0] + near[1])) return {};
    return VekRidgePlace{d, step};
  }
  return {};
}
