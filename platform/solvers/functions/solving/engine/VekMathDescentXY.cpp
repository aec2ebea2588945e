#include "VekMathDescentXY.h"

#include <algorithm>
#include <cmath>

#include "VekMathFunctionXY.h"
#include "VekMathUnits.h"
#include "VekMinimizeQuadratic.h"

namespace {

constexpr double kFlatStep = 1e-6;  // of the last step towards a minimum so flat that Newton's method creeps
constexpr double kRounding = 0x1p-52;
constexpr double kValueNoise = 1e-12;  // of the value: differences of large coordinates lose some digits

}  // namespace

VekDescentXY::VekDescentXY(const double low[2], const double high[2]) {
  for (int i = 0; i < 2; ++i) {
    low_[i] = std::min(low[i], high[i]), high_[i] = std::max(low[i], high[i]);
    unit_[i] = high_[i] > low_[i] ? high_[i] - low_[i] : 1.0;
  }
}

VekFunctionDescentXY::VekFunctionDescentXY(const VekMathFunctionXY& f, const double low[2], const double high[2],
                                           double valueUnit, double sign, bool valuesOnly)
    : VekDescentXY(low, high),
      f_(f),
      valueUnit_(valueUnit),
      sign_(sign),
      native_(valuesOnly ? int{VekEvalValue} : VekMathNativeOptions(f)) {}

bool VekFunctionDescentXY::Evaluate(const double x[2], double& value, double g[2], double h[3]) {
  if (native_ & VekEvalSecond) {
    f_.Eval(x[0], x[1], VekEvalUpToSecond, &value, &g[0], &g[1], &h[0], &h[1], &h[2]);
  } else if (native_ & VekEvalFirst) {
    // The Hessian from two gradients beside, on the side where there is room.
    f_.Eval(x[0], x[1], VekEvalUpToFirst, &value, &g[0], &g[1], nullptr, nullptr, nullptr);
    double beside[2][2];
    for (int i = 0; i < 2; ++i) {
      const double step = (x[i] + 1e-7 * unit_[i] <= high_[i] ? 1e-7 : -1e-7) * unit_[i];
      f_.Eval(x[0] + (i == 0 ? step : 0.0), x[1] + (i == 1 ? step : 0.0), VekEvalFirst, nullptr, &beside[i][0],
              &beside[i][1], nullptr, nullptr, nullptr);
      for (int k = 0; k < 2; ++k) beside[i][k] = (beside[i][k] - g[k]) / step;
    }
    h[0] = beside[0][0], h[1] = 0.5 * (beside[0][1] + beside[1][0]), h[2] = beside[1][1];
  } else {
    // A parabola through nine values, as far inside the box as they can lie.
    double values[3][3], step[2], centre[2];
    for (int i = 0; i < 2; ++i) {
      step[i] = std::min(1e-4 * std::max(unit_[i], std::fabs(x[i])), 0.5 * (high_[i] - low_[i]));
      centre[i] = std::clamp(x[i], low_[i] + step[i], high_[i] - step[i]);
      if (step[i] == 0.0) step[i] = 1e-4 * std::max(1.0, std::fabs(x[i]));
    }
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) values[i][j] = f_.Eval(centre[0] + (i - 1) * step[0], centre[1] + (j - 1) * step[1]);
    value = f_.Eval(x[0], x[1]);
    h[0] = (values[0][1] - 2.0 * values[1][1] + values[2][1]) / (step[0] * step[0]);
    h[1] = (values[2][2] - values[2][0] - values[0][2] + values[0][0]) / (4.0 * step[0] * step[1]);
    h[2] = (values[1][0] - 2.0 * values[1][1] + values[1][2]) / (step[1] * step[1]);
    const double d[2] = {x[0] - centre[0], x[1] - centre[1]};
    g[0] = (values[2][1] - values[0][1]) / (2.0 * step[0]) + h[0] * d[0] + h[1] * d[1];
    g[1] = (values[1][2] - values[1][0]) / (2.0 * step[1]) + h[1] * d[0] + h[2] * d[1];
  }
  value *= sign_;
  for (int i = 0; i < 2; ++i) g[i] *= sign_ * unit_[i];
  h[0] *= sign_ * unit_[0] * unit_[0], h[1] *= sign_ * unit_[0] * unit_[1], h[2] *= sign_ * unit_[1] * unit_[1];
  return VekMathUnits::IsDefined(value, valueUnit_) && std::isfinite(g[0] + g[1] + h[0] + h[1] + h[2]);
}

// The least value of the quadratic model over the rectangle around x that lies in the box and within the radius. Where
// nothing is less than here, no step. A variable that the function holds
// on its bound stays there, although the model may fall again farther in: that would be another minimum.
void VekDescentXY::MinimizeModel(const double x[2], double radius, double step[2], double& change) const {
  double a[2], b[2];
  for (int i = 0; i < 2; ++i) {
    a[i] = std::max((low_[i] - x[i]) / unit_[i], -radius), b[i] = std::min((high_[i] - x[i]) / unit_[i], radius);
    if ((x[i] == low_[i] && gradient_[i] > 0.0) || (x[i] == high_[i] && gradient_[i] < 0.0)) a[i] = b[i] = 0.0;
  }
  // Keeps a direction without curvature from running to the border because of rounding.
  const double damping = 1e-14 * std::max(std::fabs(hessian_[0]), std::fabs(hessian_[2]));
  const double damped[3] = {hessian_[0] + damping, hessian_[1], hessian_[2] + damping};
  change = VekMinimizeQuadratic(gradient_, damped, a, b, step);
  if (!(change < 0.0)) step[0] = step[1] = change = 0.0;
}

VekMathDiagnostic VekDescentXY::Run(double x[2], int maxSteps) {
  for (int i = 0; i < 2; ++i) x[i] = std::clamp(x[i], low_[i], high_[i]);
  if (!(x[0] == x[0] && x[1] == x[1]) || !Evaluate(x, value_, gradient_, hessian_)) return VekMathNoConvergence;
  double radius = 0.3;
  int blind = 0;  // steps whose gain is below rounding
  double length = 1.0;
  for (int i = 0; i < maxSteps; ++i) {
    double step[2], change;
    MinimizeModel(x, radius, step, change);
    length = std::max(std::fabs(step[0]), std::fabs(step[1]));
    if (!(change < 0.0) || length <= kVekMathSmallStep) {
      // The last step of Newton's method costs almost nothing.
      if (change < 0.0)
        for (int k = 0; k < 2; ++k) x[k] = std::clamp(x[k] + step[k] * unit_[k], low_[k], high_[k]);
      return VekMathOK;
    }
    double next[2], value, gradient[2], hessian[3];
    for (int k = 0; k < 2; ++k) {
      next[k] = std::clamp(x[k] + step[k] * unit_[k], low_[k], high_[k]);
      if (std::fabs(next[k] - low_[k]) <= kRounding * unit_[k]) next[k] = low_[k];
      if (std::fabs(next[k] - high_[k]) <= kRounding * unit_[k]) next[k] = high_[k];
    }
    if (next[0] == x[0] && next[1] == x[1]) return VekMathOK;
    const bool defined = Evaluate(next, value, gradient, hessian);
    const double gain = value_ - value, noise = kValueNoise * std::fabs(value_);
    bool accepted = defined && gain > -1e-4 * change;
    if (!accepted && defined && -change <= noise && gain >= -noise) {
      // The values no longer differ, but the gradient does.
      const double before = std::hypot(gradient_[0], gradient_[1]), after = std::hypot(gradient[0], gradient[1]);
      if (after >= 0.5 * before || ++blind > 4) return VekMathOK;
      accepted = true;
    }
    if (!accepted) {
      radius = 0.25 * length;
      if (radius <= kVekMathSmallStep) return VekMathOK;
      continue;
    }
    if (gain >= -0.75 * change && length >= 0.99 * radius) radius = std::min(1.0, 3.0 * radius);
    if (gain < -0.1 * change) radius = std::max(0.5 * length, 1e-12);
    x[0] = next[0], x[1] = next[1], value_ = value;
    std::copy_n(gradient, 2, gradient_), std::copy_n(hessian, 3, hessian_);
  }
  return length <= kFlatStep ? VekMathOK : VekMathMaxIteration;
}
