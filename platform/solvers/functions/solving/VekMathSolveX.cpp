/*
 * Finds roots of a function of one variable, by Newton's method from a start or over a whole
 * range. Slopes supplies value and derivative, Newton runs the iteration in its constructor and
 * holds the outcome, and the solving functions turn that into a diagnostic. SolveNewtonWithInit
 * reports just what the iteration reached, while SolveNewtonFunctionX falls back on a search of
 * the whole interval. SolveBetween skips Newton and hands the range to SolveFunctionX.
 */
#include "VekMathSolveX.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekMathConstants.h"
#include "VekMathEngineX.h"
#include "VekMathFunctionX.h"
#include "VekMathPolish.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathUnits.h"
#include "VekTolerance.h"

namespace {

// The function with its slope, which is not a number where the class does not offer it.
class Slopes {
 public:
  Slopes(const VekMathFunctionX& f, double valueUnit)
      : f_(f), valueUnit_(valueUnit), native_(f.IsOption(2) || VekMathNativeOptions(f) & 2) {}
  // NaN is a signal in both outputs: a NaN slope makes Newton take chords, and a NaN value marks a
  // place where the function is undefined.
  void operator()(double x, double& value, double& slope) const {
    slope = NAN;
    if (native_)
      f_.Eval(x, VekEvalUpToFirst, &value, &slope, nullptr);
    else
      value = f_.Eval(x);
    if (!VekMathUnits::IsDefined(value, valueUnit_)) value = NAN;
  }
  double Value(double x) const { return f_.Eval(x); }

 private:
  const VekMathFunctionX& f_;
  const double valueUnit_;
  const bool native_;
};

// Newton's method from `start`, and what it came to.
struct Newton {
  VekMathDiagnostic diagnostic = VekMathNoConvergence;
  double x = 0.0;                           // the root, or the last point inside
  double best = 0.0, bestValue = HUGE_VAL;  // where |f| was least

  Newton(const Slopes& f, double low, double high, double start, double accuracy, int iterations) {
    Run(f, low, high, start, accuracy, iterations);
  }

 private:
  void Run(const Slopes& f, double low, double high, double start, double accuracy, int iterations) {
    x = best = std::clamp(start, low, high);
    // The nudge follows the size of x, but near 0 that of the box: 1e-3 at x = 1000, 1e-7 at x = 0
    // in a box 0.1 wide.
    double lastX = x, lastValue = 0.0, nudge = 1e-6 * std::max(std::fabs(x), std::min(1.0, high - low));
    double before = HUGE_VAL;
    bool atEnd = false;
    for (int i = 0; i < iterations; ++i) {
      double v, d;
      f(x, v, d);
      // lastX stays at the last defined point, so repeated halving closes in on it; an undefined
      // start has no such point and ends the run.
      if (v != v) {  // undefined: half way back
        if (i == 0) return;
        x = 0.5 * (x + lastX);
        continue;
      }
      if (std::fabs(v) < bestValue) best = x, bestValue = std::fabs(v);
      if (v == 0.0) return Found(x);
      // A change of sign brackets a root, so polishing between the two points takes over, and the
      // loop ends whether or not that succeeds. An undefined start has returned already, so
      // lastValue is real from i = 1 on.
      if (i > 0 && (v > 0.0) != (lastValue > 0.0)) {
        const double slope = d == d ? d : (v - lastValue) / (x - lastX), a = std::min(x, lastX), b = std::max(x, lastX);
        const double root =
            VekPolishZero(f, a, x == b ? lastValue : v, b, x == b ? v : lastValue, x - v / slope, slope, accuracy, 0.0);
        if (root == root) Found(root);
        return;
      }
      if (d != d) {  // a chord; at first to a point beside
        if (i == 0 || x == lastX) {
          const double side = x + nudge <= high ? nudge : -nudge;
          d = (f.Value(x + side) - v) / side;
        } else {
          d = (v - lastValue) / (x - lastX);
        }
      }
      // Rejects steps of 1e12 box widths or more: with width 1 and v = 1, d = 1e-13 fails. The
      // negated form also catches a NaN slope.
      if (!(std::fabs(d) * (high - low) > 1e-12 * std::fabs(v))) {
        diagnostic = VekMathSingularSystem;
        return;
      }
      double next = x - v / d;
      // The first ratio is 0 because before starts at HUGE_VAL; i > 1 keeps it from ending the
      // search. After steps of 1e-3 and 1e-6 the ratio is 1e-3, and the next step is put at 10 *
      // 1e-6 * 1e-6 = 1e-11, with a margin of 10 included.
      const double step = std::fabs(next - x), ratio = step / before;
      // Steps of Newton's method shrink by squares: the next one follows from the last two.
      if (step <= accuracy || (ratio < 0.1 && 10.0 * ratio * ratio * step <= accuracy && i > 1))
        return Found(std::clamp(next, low, high));
      before = step;
      const bool leaves = next < low || next > high;
      if (leaves) {
        // Only a change of sign on the way to the end keeps the search inside, or a way back from there.
        const double end = next < low ? low : high;
        // In a bracket 0..10 a step to 15 is cut to 10. If the step from there leads out again,
        // the iteration gives up instead of staying at the end.
        if (atEnd || x == end || std::fabs(end) >= VekMathInfinite) {
          diagnostic = VekMathOutOfDomain;
          return;
        }
        next = end;
      }
      atEnd = leaves;
      lastX = x, lastValue = v;
      x = next;
    }
  }
  void Found(double root) { x = best = root, bestValue = 0.0, diagnostic = VekMathOK; }
};

}  // namespace

VekMathSolveX::VekMathSolveX(const VekMathFunctionX& f, const VekTolerance& tolerance, VekSoftwareConfiguration* config)
    : f_(f), tolerance_(tolerance), config_(config) {}

void VekMathSolveX::SetEpsRoot(double epsilon, int) { epsRoot_ = epsilon; }

// On an invalid domain `root` is left as it was; otherwise it is written even when no root was
// found.
VekMathDiagnostic VekMathSolveX::SolveNewtonWithInit(const VekMathInterval& domain, double start, double& root) {
  const double low = std::min(domain.GetMin(), domain.GetMax()), high = std::max(domain.GetMin(), domain.GetMax());
  if (!(low <= high) || !std::isfinite(start)) return VekMathInvalidDomain;
  const VekMathUnits units = VekMathUnits::Of(f_, tolerance_, nullptr);
  const VekEngineX::Accuracy accuracy(start, start, 1.0, units.variable);
  const double epsilon = epsRoot_ > 0.0 ? std::min(epsRoot_, accuracy.Root()) : accuracy.Root();
  const Newton newton(Slopes(f_, units.value), std::max(low, -VekMathInfinite), std::min(high, VekMathInfinite), start,
                      epsilon, 80);
  root = newton.x;
  return newton.diagnostic;
}

VekMathDiagnostic VekMathSolveX::SolveBetween(double t0, double t1, double f0, double f1, VekMathSetOfPointsND& roots) {
  double low = std::min(t0, t1), high = std::max(t0, t1);
  if (domain_.Length() != 0.0) {
    low = std::max(low, std::min(domain_.GetMin(), domain_.GetMax()));
    high = std::min(high, std::max(domain_.GetMin(), domain_.GetMax()));
  }
  roots.Reset();
  // Finite points that miss the domain are a valid question without roots, not an error.
  if (!(low <= high)) return std::isfinite(t0 + t1) ? VekMathOK : VekMathInvalidDomain;
  VekMathAttrList attributes;
  VekMathAttrTolObject tolerance(tolerance_);
  VekMathAttrDoubleValue epsilon("EpsilonRoot", epsRoot_);
  if (tolerance_.IsScaleNeeded()) attributes.AddAttribute(tolerance);
  if (epsRoot_ > 0.0) attributes.AddAttribute(epsilon);
  const VekMathDiagnostic diagnostic = SolveFunctionX(f_, VekMathInterval(low, high), roots, &attributes, 1, config_);
  // f0 and f1 serve this check alone. Their signs promise a root only while the domain cuts
  // nothing off: between 0 and 4 with a domain of 0..2, it may lie at 3.
  if (diagnostic == VekMathOK && roots.GetNumberOfPoints() == 0 && f0 * f1 < 0.0 && low == std::min(t0, t1) &&
      high == std::max(t0, t1))
    return VekMathNoConvergence;  // the values given belong to another function, or it jumps
  return diagnostic;
}

VekMathDiagnostic SolveNewtonFunctionX(const VekMathFunctionX& f, const VekMathInterval& domain, const VekMathInterval&,
                                       int, double& t, const VekTolerance& tolerance,
                                       const VekMathAttrScaleOption* scale, VekSoftwareConfiguration*) {
  double low = std::min(domain.GetMin(), domain.GetMax()), high = std::max(domain.GetMin(), domain.GetMax());
  if (!(low <= high)) {
    if (!std::isfinite(t)) t = 0.0;
    return VekMathInvalidDomain;
  }
  low = std::clamp(low, -VekMathInfinite, VekMathInfinite), high = std::clamp(high, -VekMathInfinite, VekMathInfinite);
  const double start = std::isfinite(t) ? std::clamp(t, low, high) : 0.5 * (low + high);
  t = start;
  const VekMathUnits units = VekMathUnits::Of(f, tolerance, scale);
  const VekEngineX::Accuracy accuracy(start, start, units.value, units.variable);
  const Slopes slopes(f, units.value);
  // Twelve iterations do here because the full search below takes over; SolveNewtonWithInit has no
  // such fallback and allows 80.
  const Newton newton(slopes, low, high, start, accuracy.Root(), 12);
  t = newton.best;
  if (newton.diagnostic == VekMathOK) return VekMathOK;

  // Newton ran away or stalled: the nearest of all roots.
  VekMathSetOfPointsND roots(1);
  const VekMathDiagnostic diagnostic = VekEngineX::Solve(f, VekMathInterval(low, high), roots, nullptr);
  // With start 2 and roots 1 and 5, t becomes 1; of two equally near roots the first in the set
  // stays.
  double nearest = HUGE_VAL;
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
    if (std::fabs(roots[i][0] - start) < nearest) t = roots[i][0], nearest = std::fabs(t - start);
  if (nearest < HUGE_VAL) return VekMathOK;
  // Without a root, t stays where Newton saw the least |f|, unless an end is lower. The comparison
  // with f at the current t lets the second end replace the first only when it is lower still.
  for (const double end : {low, high}) {
    double value, slope;
    slopes(end, value, slope);
    if (std::fabs(value) < newton.bestValue && std::fabs(value) < std::fabs(f.Eval(t))) t = end;
  }
  return diagnostic == VekMathNullFunction ? VekMathOK : VekMathNoConvergence;
}
