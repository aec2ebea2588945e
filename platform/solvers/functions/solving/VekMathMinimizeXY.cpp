/*
 * Runs descents of a two-variable function inside a closed box, and passes whole-box searches on
 * to the function itself. The three descents share one pattern: check that the box is finite, copy
 * the start into a local point, let VekFunctionDescentXY move that copy, then judge the diagnostic
 * before writing x and y. They differ in which ends they accept and in whether they try a second
 * start.
 */
#include "VekMathMinimizeXY.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionXY.h"
#include "VekMathDescentXY.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathUnits.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"

// The tolerance is kept by reference like the function, so both must outlive the object; the
// configuration is ignored.
VekMathMinimizeXY::VekMathMinimizeXY(const VekMathFunctionXY& f, const VekTolerance& tolerance,
                                     VekSoftwareConfiguration*)
    : f_(f), tolerance_(tolerance) {}

VekMathDiagnostic VekMathMinimizeXY::LocalMinimization(double xLow, double xHigh, double yLow, double yHigh, double& x,
                                                       double& y) {
  const double low[2] = {xLow, yLow}, high[2] = {xHigh, yHigh};
  // Testing the width catches NaN and infinite bounds, and also finite ones whose difference
  // overflows, such as -1e308 and 1e308.
  if (!std::isfinite(xHigh - xLow) || !std::isfinite(yHigh - yLow)) return VekMathInvalidDomain;
  double point[2] = {x, y};
  const VekMathDiagnostic diagnostic =
      VekFunctionDescentXY(f_, low, high, VekMathUnits::Of(f_, tolerance_, nullptr).value).Run(point);
  // A long way to a flat minimum still led lower: the point is of use.
  if (diagnostic == VekMathOK || diagnostic == VekMathMaxIteration) x = point[0], y = point[1];
  return diagnostic;
}

VekMathDiagnostic VekMathMinimizeXY::AdvancedLocalMinimization(double& xLow, double& xHigh, double& yLow, double& yHigh,
                                                               double& x, double& y) {
  // Reversed bounds are sorted into local arrays; the caller's four references are only read.
  const double low[2] = {std::min(xLow, xHigh), std::min(yLow, yHigh)};
  const double high[2] = {std::max(xLow, xHigh), std::max(yLow, yHigh)};
  if (!std::isfinite(xHigh - xLow) || !std::isfinite(yHigh - yLow)) return VekMathInvalidDomain;
  const double start[2] = {x, y}, unit = VekMathUnits::Of(f_, tolerance_, nullptr).value;
  double point[2] = {x, y};
  VekFunctionDescentXY descent(f_, low, high, unit);
  const VekMathDiagnostic diagnostic = descent.Run(point);
  if (diagnostic != VekMathOK && diagnostic != VekMathMaxIteration) return diagnostic;
  x = point[0], y = point[1];

  // A saddle, or a border on which the slope vanishes: the way down may begin on the other side.
  const double *g = descent.GetGradient(), *h = descent.GetHessian();
  // The Hessian is held as xx, xy, yy, and the limits scale with its larger diagonal entry. With
  // {2, 3, 2} both diagonal entries are positive, yet 2 * 2 - 3 * 3 = -5 lies below -4e-8: a
  // saddle.
  const double size = std::max(std::fabs(h[0]), std::fabs(h[2])), small = 1e-8 * size;
  const bool isSaddle = h[0] < -small || h[2] < -small || h[0] * h[2] - h[1] * h[1] < -small * size;
  bool touches = false;
  for (int i = 0; i < 2; ++i)
    touches = touches || ((point[i] == low[i] || point[i] == high[i]) && std::fabs(g[i]) <= small);
  if (isSaddle || touches) {
    double other[2];
    // The second start goes on past the end point as far as the first descent came: from 2 to 5
    // gives 8. In a box up to 7 that lies outside, so it turns back to 2. A coordinate that hardly
    // moved is shifted by a thousandth of the box width, or the second descent could begin where
    // the first one ended.
    for (int i = 0; i < 2; ++i) {
      const double away = point[i] - start[i], least = 1e-3 * (high[i] - low[i]);
      const double move = std::max(std::fabs(away), least) * (away < 0.0 ? -1.0 : 1.0);
      other[i] = point[i] + move;
      if (other[i] < low[i] || other[i] > high[i]) other[i] = std::clamp(point[i] - move, low[i], high[i]);
    }
    VekFunctionDescentXY second(f_, low, high, unit);
    const VekMathDiagnostic again = second.Run(other);
    // The gain must exceed the rounding of the value; a tie keeps the first point.
    if (again == VekMathOK && second.GetValue() < descent.GetValue() - 0x1p-48 * std::fabs(descent.GetValue()))
      x = other[0], y = other[1];
  }
  return VekMathOK;
}

// Accepts only a converged point where the slope vanishes too; on false, x and y keep the caller's
// values.
bool MinimizeNewtonFunctionXY(const VekMathFunctionXY& f, double& x, double& y, double xLow, double xHigh, double yLow,
                              double yHigh, const VekTolerance& tolerance, const VekMathAttrScaleOption* scale,
                              VekSoftwareConfiguration*) {
  const double low[2] = {std::min(xLow, xHigh), std::min(yLow, yHigh)};
  const double high[2] = {std::max(xLow, xHigh), std::max(yLow, yHigh)};
  if (!std::isfinite(xHigh - xLow) || !std::isfinite(yHigh - yLow)) return false;
  double point[2] = {x, y};
  VekFunctionDescentXY descent(f, low, high, VekMathUnits::Of(f, tolerance, scale).value);
  if (descent.Run(point) != VekMathOK) return false;
  // On a border the slope has to vanish too, up to one more step of Newton's method.
  const double *g = descent.GetGradient(), *h = descent.GetHessian();
  // For f = x on 0..1 the descent ends at x = 0 with slope 1, while second derivative and value
  // are 0, so 1 > 0 rejects the point. A direction of zero width is exempt.
  for (int i = 0; i < 2; ++i) {
    const bool isBorder = high[i] > low[i] && (point[i] == low[i] || point[i] == high[i]);
    if (isBorder && std::fabs(g[i]) > 1e-8 * std::max(std::fabs(h[i == 0 ? 0 : 2]), std::fabs(descent.GetValue())))
      return false;
  }
  x = point[0], y = point[1];
  return true;
}

VekMathDiagnostic MinimizeFunctionXY(const VekMathFunctionXY& f, const VekMathInterval2D& box,
                                     VekMathSetOfPointsND& minima, const VekMathAttrList* attributes,
                                     VekSoftwareConfiguration* config) {
  return f.Minimize(box, minima, attributes, config);
}

// On null the set is emptied first, so that points from an earlier call cannot pass for results of
// this one.
VekMathDiagnostic MinimizeFunctionXY(const VekMathFunctionXY* f, const VekMathInterval2D& box,
                                     VekMathSetOfPointsND& minima, const VekMathAttrList* attributes,
                                     VekSoftwareConfiguration* config) {
  if (f) return f->Minimize(box, minima, attributes, config);
  minima.Reset();
  VekOzmnull();
  return VekMathNullFunction;
}

VekMathDiagnostic MaximizeFunctionXY(const VekMathFunctionXY& f, const VekMathInterval2D& box,
                                     VekMathSetOfPointsND& maxima, const VekMathAttrList* attributes,
                                     VekSoftwareConfiguration* config) {
  return f.Maximize(box, maxima, attributes, config);
}

VekMathDiagnostic MaximizeFunctionXY(const VekMathFunctionXY* f, const VekMathInterval2D& box,
                                     VekMathSetOfPointsND& maxima, const VekMathAttrList* attributes,
                                     VekSoftwareConfiguration* config) {
  if (f) return f->Maximize(box, maxima, attributes, config);
  maxima.Reset();
  VekOzmnull();
  return VekMathNullFunction;
}
