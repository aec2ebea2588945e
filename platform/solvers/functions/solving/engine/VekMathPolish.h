#pragma once

#include <algorithm>
#include <cmath>

// Finds a zero of g between a and b, where it has the signs of fa and fb (opposite ones; only the signs count). g(x, v,
// d) gives the value and the slope, or a slope that is not a number: then chords are used. `slope`: the slope assumed
// for the first step. Newton's steps inside a bracket that halves at least every second step; a multiple zero is
// recognised by its slow convergence and stepped over. Ends when a step is below `accuracy`, or when only noise is
// left; for a smooth g, also when the next step would surely be below it. A value that is not a number ends the search,
// and the answer is not a number.
template <class G>
double VekPolishZero(const G& g, double a, double fa, double b, double fb, double x, double slope, double accuracy,
                     double noise, bool isSmooth = false) {
  constexpr double kSquare = 0.01;
  const bool rises = fb > fa;
  if (!(x > a && x < b)) x = 0.5 * (a + b);
  const double low = a, high = b;
  double before = b - a, lastX = 0.0, lastValue = 0.0, best = x, bestValue = HUGE_VAL, ratio = 0.0;
  for (int i = 0; i < 150; ++i) {
    double v, d;
    g(x, v, d);
    if (v != v) return v;
    if (std::fabs(v) < bestValue) best = x, bestValue = std::fabs(v);
    if (v == 0.0) return x;
    ((v > 0.0) == rises ? b : a) = x;
    const bool exact = d == d;
    if (!exact) d = i > 0 && x != lastX ? (v - lastValue) / (x - lastX) : slope;
    const double step = v / d;
    // A chord gives the slope only when it is short compared with the way to the ends, where the slope may vanish.
    const bool isTangent = exact || (i > 0 && std::fabs(x - lastX) <= 0.5 * std::min(x - low, high - x));
    if (std::fabs(step) <= accuracy && isTangent) return std::clamp(x - step, a, b);
    // The next step would be about this one times the part by which the slope changes on the way, or on the way that
    // the chord spans: when that is small enough, no further evaluation is needed.
    const double way = exact ? std::fabs(step) : std::max(std::fabs(step), std::fabs(x - lastX));
    const bool isSure = exact || (i > 0 && std::fabs(step) * noise <= accuracy * std::fabs(v - lastValue));
    if (isSmooth && isSure && std::fabs(step) * way <= kSquare * accuracy * std::min(x - low, high - x))
      return std::clamp(x - step, a, b);
    if (b - a <= accuracy) return std::clamp(best, a, b);  // at a jump the least value may lie anywhere
    if (std::fabs(v) <= noise && std::fabs(step) > 0.5 * before) return best;
    // A zero of order m takes steps that shrink by 1 - 1/m only.
    const double shrink = std::fabs(step) / before;
    const double order =
        exact && shrink > 0.45 && std::fabs(shrink - ratio) < 0.1 ? std::round(1.0 / (1.0 - shrink)) : 1.0;
    ratio = shrink;
    double next = x - step * (order > 1.0 && order < 20.0 ? order : 1.0);
    if (!(next > a && next < b)) next = x - step;
    // The first step used a guessed slope, so it does not limit the second one.
    const bool shrinks = std::fabs(step) < 0.9 * before || (!exact && i == 1);
    const bool inside = next > a && next < b && shrinks;
    lastX = x, lastValue = v;
    before = inside ? std::fabs(step) : b - a;
    x = inside ? next : 0.5 * (a + b);
  }
  return best;
}
