#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathAttrScaleOption.h"
#include "VekTolerance.h"

// Derivatives by central differences. They take one step of extrapolation, so their error is of the fourth order: the
// steps balance it with rounding.
namespace VekMathDifferences {

constexpr double kValueStep = 1e-3, kDerivativeStep = 1e-4, kThirdStep = 1e-2;

template <class F>
double Step(const F& f, double t, double relative) {
  double unit = 1.0;
  if (const VekTolerance& tolerance = f.GetTolerance(); tolerance.IsScaleNeeded()) {
    VekMathAttrScaleOption option(1, 1);
    f.GetScaleOption(option);
    unit = std::pow(tolerance.Scale(), option.GetCoordPowerScaleX(0));
  }
  // It grows slower than t does: a crank, or a spring, turns as often far from 0.
  const double step = relative * std::sqrt(unit * std::max(unit, std::fabs(t)));
  volatile const double moved = t + step;  // the step that the variable can really take
  return moved - t;
}

// g'(t), g''(t) and g'''(t).
template <class G>
double First(const G& g, double t, double h) {
  const double wide = (g(t + h) - g(t - h)) / (2.0 * h), narrow = (g(t + 0.5 * h) - g(t - 0.5 * h)) / h;
  return narrow + (narrow - wide) / 3.0;
}
template <class G>
double Second(const G& g, double t, double h) {
  const double middle = g(t), wide = (g(t + h) - 2.0 * middle + g(t - h)) / (h * h);
  const double narrow = (g(t + 0.5 * h) - 2.0 * middle + g(t - 0.5 * h)) / (0.25 * h * h);
  return narrow + (narrow - wide) / 3.0;
}
template <class G>
double Third(const G& g, double t, double h) {
  const auto at = [&g, t](double s) {
    return (g(t + 2.0 * s) - 2.0 * g(t + s) + 2.0 * g(t - s) - g(t - 2.0 * s)) / (2.0 * s * s * s);
  };
  const double wide = at(h), narrow = at(0.5 * h);
  return narrow + (narrow - wide) / 3.0;
}

}  // namespace VekMathDifferences
