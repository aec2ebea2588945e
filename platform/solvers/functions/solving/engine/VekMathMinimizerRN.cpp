/*
 * Runs damped quadratic descents inside a box, from given starts or from the centre. Minimize
 * copies the starts out of the point set, sends them one at a time through Descend, and puts the
 * accepted results back into the same set. Descend works with derivatives scaled to the sides of
 * the box: it finds the free variables, gets a step from SolveDamped, tries it, and then either
 * moves or raises the damping. After a move the Hessian is replaced by the one at the new place,
 * or corrected by LearnHessian where none is used.
 */
#include "VekMathMinimizerRN.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "VekMathAttrList.h"
#include "VekMathFunctionRN.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathMinimizeRN.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallArray.h"
#include "VekMathUnits.h"

namespace {

// Descents are short: up to four variables take no memory.
using Numbers = VekMathSmallArray<double, 16>;
using Flags = VekMathSmallArray<char, 16>;

constexpr int kMaxSteps = 300;
constexpr double kSame = 1e-7;
constexpr double kLongBlindStep = 1e-3;  // in parts of the box: noise leads so far along a line of equal values

// Solves (H + damping) p = -g by Cholesky's method over the free variables, with as much damping as makes it possible.
// The others stay at 0.
void SolveDamped(int n, const Numbers& h, const Numbers& g, const Flags& free, double damping, Numbers& p) {
  // Maps the rows of the small system to the variables: held ones have no row, so their
  // derivatives cannot disturb the solution.
  VekMathSmallArray<int, 16> index;
  double size = 0.0;
  for (int i = 0; i < n; ++i)
    if (free[i]) index.Add(i), size = std::max(size, std::fabs(h[i * n + i]));
  std::fill(p.begin(), p.end(), 0.0);
  const int m = index.Size();
  if (m == 0) return;
  if (size == 0.0) size = 1.0;
  Numbers l(m * m), y(m);
  // A pivot that is too small relative to the largest diagonal entry means that the matrix is not
  // surely positive, and the factorization starts again with more damping. For a single h = -2 the
  // damping goes 0, 2e-10, 8e-10 and so on, until about 3.4 leaves a pivot of 1.4. The raised
  // damping stays local: the caller keeps its own.
  for (int attempt = 0; attempt < 60; ++attempt) {
    bool isPositive = true;
    for (int i = 0; i < m && isPositive; ++i)
      for (int j = 0; j <= i; ++j) {
        double sum = h[index[i] * n + index[j]] + (i == j ? damping : 0.0);
        for (int k = 0; k < j; ++k) sum -= l[i * m + k] * l[j * m + k];
        if (i != j) {
          l[i * m + j] = sum / l[j * m + j];
        } else if (sum > 1e-14 * size) {
          l[i * m + i] = std::sqrt(sum);
        } else {
          isPositive = false;
          break;
        }
      }
    if (isPositive) break;
    damping = std::max(4.0 * damping, 1e-10 * size);
  }
  // Forward substitution, L y = -g; the loop after it goes backwards through the transpose of L to
  // get p.
  for (int i = 0; i < m; ++i) {
    double sum = -g[index[i]];
    for (int k = 0; k < i; ++k) sum -= l[i * m + k] * y[k];
    y[i] = sum / l[i * m + i];
  }
  for (int i = m - 1; i >= 0; --i) {
    double sum = y[i];
    for (int k = i + 1; k < m; ++k) sum -= l[k * m + i] * p[index[k]];
    p[index[i]] = sum / l[i * m + i];
  }
}

// The gradient by differences, central where the bounds leave room. `value`: that of the function at the place.
void EstimateGradient(const VekMathFunctionRN& f, const double* at, double value, const Numbers& unit,
                      const Numbers& low, const Numbers& high, Numbers& gradient) {
  const int n = unit.Size();
  Numbers moved(at, n);
  for (int i = 0; i < n; ++i) {
    // At a bound one of the two places falls on `at` itself. Its known value is used again, and
    // the quotient becomes a one-sided difference over the distance that is left.
    const double step = 1e-6 * unit[i], up = std::min(at[i] + step, high[i]), down = std::max(at[i] - step, low[i]);
    moved[i] = up;
    const double above = up == at[i] ? value : f.Eval(moved.Data());
    moved[i] = down;
    const double below = down == at[i] ? value : f.Eval(moved.Data());
    // Put back before the next variable, so that the differences are taken along one axis at a
    // time.
    moved[i] = at[i];
    // A side of no width leaves up == down, and the slope counts as 0 instead of 0 / 0.
    gradient[i] = up > down ? (above - below) / (up - down) : 0.0;
  }
}

// Learns the Hessian from a step `p`: it must reproduce the change of the gradient along it, and stay positive.
void LearnHessian(const Numbers& p, const Numbers& g, const Numbers& nextG, Numbers& h) {
  const int n = p.Size();
  double sy = 0.0, shs = 0.0;
  Numbers hs(n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) hs[i] += h[i * n + j] * p[j];
    sy += p[i] * (nextG[i] - g[i]), shs += p[i] * hs[i];
  }
  // The BFGS update. A step along which the slope did not grow would spoil the positive matrix, so
  // it teaches nothing. In one variable, with h = 10, p = 1 and a gradient change of 4, the result
  // is 10 + 16 / 4 - 100 / 10 = 4, just the curvature that was seen.
  if (sy > 1e-10 * shs && shs > 0.0)
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) h[i * n + j] += (nextG[i] - g[i]) * (nextG[j] - g[j]) / sy - hs[i] * hs[j] / shs;
}

}  // namespace

VekMathDiagnostic VekMinimizerRN::Descend(const VekMathFunctionRN& f, const VekMathIntervalND& box, double* x,
                                          double& value, double valueUnit, bool withoutHessian) {
  const int n = f.GetNumberOfVariables(), native = VekMathNativeOptions(f);
  const bool newton = native & VekEvalSecond && !withoutHessian;
  Numbers low(n), high(n), unit(n), g(n), h(n * n), p(n), next(n), nextG(n), nextH(newton ? n * n : 0);
  Flags free(n);
  for (int i = 0; i < n; ++i) {
    low[i] = std::min(box.GetMin(i), box.GetMax(i)), high[i] = std::max(box.GetMin(i), box.GetMax(i));
    // Steps are divided by the unit, so it must not be 0: a fixed or unbounded variable gets 1,
    // and very wide sides are capped.
    unit[i] = high[i] > low[i] && std::isfinite(high[i] - low[i]) ? std::min(high[i] - low[i], 1e6) : 1.0;
    x[i] = std::clamp(x[i], low[i], high[i]);
  }
  // All in units of the box.
  const auto evaluate = [&](const double* at, double& v, Numbers& gradient, Numbers& hessian) {
    // Values and derivatives at one place. The chain rule then brings the derivatives to box
    // units: over a side of 10, a slope of 0.5 becomes 5. False means an undefined value or a
    // gradient that is not finite.
    if (native & VekEvalFirst) {
      f.Eval(at, newton ? VekEvalUpToSecond : VekEvalUpToFirst, &v, gradient.Data(), newton ? hessian.Data() : nullptr);
    } else {
      v = f.Eval(at);
      EstimateGradient(f, at, v, unit, low, high, gradient);
    }
    bool isDefined = VekMathUnits::IsDefined(v, valueUnit);
    for (int i = 0; i < n; ++i) {
      gradient[i] *= unit[i];
      isDefined = isDefined && std::isfinite(gradient[i]);
      if (newton)
        for (int j = 0; j < n; ++j) hessian[i * n + j] *= unit[i] * unit[j];
    }
    return isDefined;
  };

  if (!evaluate(x, value, g, newton ? h : nextH)) return VekMathNoConvergence;
  double damping = 0.0, length = 1.0;
  if (!newton) {
    // The starting diagonal is the length of the gradient over 0.1, so the first step has length
    // 0.1 however steep the function is. For g = (3, 4) the diagonal is 50 and p = (-0.06, -0.08).
    // The tiny floor keeps it positive when the gradient is 0.
    double size = 0.0;
    for (const double d : g) size += d * d;
    for (int i = 0; i < n; ++i) h[i * n + i] = std::max(std::sqrt(size), 1e-300) / 0.1;  // a first step of a tenth
  }
  int blind = 0;
  for (int step = 0; step < kMaxSteps; ++step) {
    // A variable at a bound is held while going downhill would push it outwards, and is released
    // once its slope turns. One with low == high is held by either sign.
    for (int i = 0; i < n; ++i) free[i] = !((x[i] == low[i] && g[i] >= 0.0) || (x[i] == high[i] && g[i] <= 0.0));
    SolveDamped(n, h, g, free, damping, p);
    double slope = 0.0;
    length = 0.0;
    for (int i = 0; i < n; ++i) {
      // After the cut at the bounds, p is computed again from the place really reached: the slope
      // test and LearnHessian must see the step that was made.
      const double end = std::clamp(x[i] + p[i] * unit[i], low[i], high[i]);
      next[i] = end, p[i] = (end - x[i]) / unit[i];
      slope += g[i] * p[i], length = std::max(length, std::fabs(p[i]));
    }
    // Also the way out when no variable is free, as p is then 0.
    if (length <= kVekMathSmallStep) return VekMathOK;
    double nextValue;
    const bool isDefined = evaluate(next.Data(), nextValue, nextG, nextH);
    // The value must fall by a small share of what the slope promises: with a slope of -2, by more
    // than 0.0002.
    const double gain = value - nextValue, noise = 0x1p-50 * std::fabs(value);
    bool accepted = isDefined && gain > std::max(-1e-4 * slope, 0.0);
    // Near the minimum the promised gain drowns in rounding while the gradient still points the
    // way. Up to three short steps per descent are therefore taken without a proven gain, if the
    // value rises by no more than the noise.
    if (!accepted && isDefined && std::fabs(slope) <= 16.0 * noise && gain >= -noise) {
      if (++blind > 3 || length > kLongBlindStep) return VekMathOK;  // the values no longer differ
      accepted = true;
    }
    // The place and its derivatives stay, so the next round solves the same model with more
    // damping, which gives a shorter step closer to the downhill direction. With a largest
    // diagonal of 1, the damping goes 0.01, 0.04, 0.16. When even huge damping brings no gain, the
    // descent is over.
    if (!accepted) {
      double size = 0.0;
      for (int i = 0; i < n; ++i) size = std::max(size, std::fabs(h[i * n + i]));
      damping = std::max(4.0 * damping, 1e-2 * size);
      if (damping > 1e16 * std::max(size, 1e-300)) return VekMathOK;
      continue;
    }
    // Success relaxes the damping fivefold, and small remainders drop to 0 so that full steps
    // return near the minimum.
    damping = damping > 1e-12 ? 0.2 * damping : 0.0;
    if (newton)
      h = nextH;
    else
      LearnHessian(p, g, nextG, h);
    std::copy(next.begin(), next.end(), x);
    // Only now: LearnHessian needs the old gradient beside the new one.
    g = nextG, value = nextValue;
  }
  // With the steps used up, a last tried step this short still counts as converged.
  return length <= 1e-6 ? VekMathOK : VekMathMaxIteration;
}

VekMathDiagnostic VekMinimizerRN::Minimize(const VekMathFunctionRN& f, const VekMathIntervalND& box,
                                           VekMathSetOfPointsND& points, const VekMathAttrList* attributes) {
  const int n = f.GetNumberOfVariables();
  if (box.GetDimension() != n || points.GetDimension() != n || n < 1) return VekMathInvalidDomain;
  // Copied first, because the set that brings the starts is emptied below to take the results.
  std::vector<double> starts(points.GetData(), points.GetData() + points.GetNumberOfPoints() * n);
  if (starts.empty()) {
    starts.resize(n);
    box.Center(starts.data());
  }
  points.Reset();
  for (const double start : starts)
    if (!std::isfinite(start)) return VekMathInvalidDomain;
  const bool best = attributes && attributes->IsOn("KeepBestSol"), learns = attributes && attributes->IsOn("BFGS");
  // Comparisons with NaN are false, so without a limit the test `value > limit` drops nothing.
  const double none = std::numeric_limits<double>::quiet_NaN();
  const double limit = attributes ? attributes->GetDouble("LimitValue", none) : none;
  VekMathDiagnostic worst = VekMathOK;
  const double unit = VekMathUnits::Of(f, attributes).value;
  int reached = 0;
  double least = HUGE_VAL, width = 0.0;
  for (int i = 0; i < n; ++i) width = std::max(width, std::fabs(box.GetMax(i) - box.GetMin(i)));
  for (size_t k = 0; k < starts.size(); k += n) {
    VekMathInterruption::Check();
    double value;
    const VekMathDiagnostic diagnostic = Descend(f, box, &starts[k], value, unit, learns);
    // A start without a value is passed over; it shows in the result only if no other start
    // reached anything.
    if (diagnostic == VekMathNoConvergence) continue;
    ++reached;
    if (diagnostic != VekMathOK) worst = diagnostic;
    // When only the best is kept, a later equal value does not replace the earlier one.
    if (value > limit || (best && !(value < least))) continue;
    least = std::min(least, value);
    if (best) points.Reset();
    points.AddNewPoint(&starts[k], std::isfinite(width) ? kSame * width : 0.0);
  }
  return reached == 0 ? VekMathNoConvergence : worst;
}

VekMathMinimizeRN::VekMathMinimizeRN(const VekMathFunctionRN& f, const VekTolerance& tolerance,
                                     VekSoftwareConfiguration*)
    : f_(f), tolerance_(tolerance) {}

// x is both start and result. It is moved into the box even when the start turns out to have no
// value. Without second derivatives from the function, Descend learns the Hessian here too.
VekMathDiagnostic VekMathMinimizeRN::MinimizeNewton(double* x, const VekMathIntervalND& box) {
  if (box.GetDimension() != f_.GetNumberOfVariables()) return VekMathInvalidDomain;
  double value;
  return VekMinimizerRN::Descend(f_, box, x, value, VekMathUnits::Of(f_, tolerance_, nullptr).value, false);
}
