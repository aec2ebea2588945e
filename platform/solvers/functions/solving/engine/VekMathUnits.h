#pragma once

#include <cmath>

#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekMathConstants.h"
#include "VekTolerance.h"

// An extremum at an end counts as stationary when the true one lies this close outside, in units of the variable: the
// common end of two arcs is then one of both of them, whatever rounding did to either.
constexpr double kVekMathEndReach = 1e-8;
// Steps of a descent, in parts of its box, that are no more than rounding.
constexpr double kVekMathSmallStep = 1e-13;

// The units of a function's values and variable in a model: its scale to the power with which lengths enter each.
// Solvers multiply their thresholds by them. Also decides whether a result is a value at all.
struct VekMathUnits {
  double value = 1.0, variable = 1.0;

  // The powers are those given, or else the function's own. Functions without powers count as squared distances.
  template <class Function>
  static VekMathUnits Of(const Function& f, const VekTolerance& tolerance, const VekMathAttrScaleOption* given) {
    if (!tolerance.IsScaleNeeded()) return {};
    VekMathAttrScaleOption option(2, 1);
    if (given)
      option = *given;
    else if constexpr (requires { f.GetScaleOption(option); })
      f.GetScaleOption(option);
    const double s = tolerance.Scale();
    return {Power(s, option.GetCoordPowerScaleF(0)), Power(s, option.GetCoordPowerScaleX(0))};
  }
  template <class Function>
  static VekMathUnits Of(const Function& f, const VekMathAttrList* attributes) {
    const auto* tolerance = attributes ? attributes->GetAttribute<VekMathAttrTolObject>() : nullptr;
    return tolerance ? Of(f, tolerance->GetTolerance(), attributes->GetAttribute<VekMathAttrScaleOption>())
                     : VekMathUnits();
  }

  // Functions return +-VekMathInfinite, or a value that is not a number, where they are undefined; sums and squares of
  // these are even larger. In a model of a large scale, valid values such as squared distances may be as large.
  static bool IsDefined(double answer, double valueUnit = 1.0) {
    constexpr double kSign = 0.999 * VekMathInfinite;
    const double size = std::fabs(answer);
    return size < kSign || (size < kSign * valueUnit && std::fabs(size - VekMathInfinite) > 1e-9 * VekMathInfinite);
  }

 private:
  static double Power(double s, int power) { return power == 0 ? 1.0 : power == 1 ? s : std::pow(s, power); }
};
