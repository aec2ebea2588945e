#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathMarch.h"
#include "VekTolerance.h"

namespace {

constexpr double kNoise = 16 * DBL_EPSILON;  // relative error of an unknown after a correction
// Contraction that a Jacobian made of differences can spoil Newton's method to.
constexpr double kLinear = 1e-9;
// Singular values below this part of the largest one are noise of a point located to half the digits.
constexpr double kRankCut = 1e-7;

double Size(int n, const double* x) {
  double largest = 0;
  for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(x[k]));
  return largest;
}

}  // namespace

bool VekMathCorrector::Run(double* x, const double* normal, int fixed, int maxIterations) {
  const int n = system_.GetNumberOfUnknowns();
  // Far from the origin the equations round more than the unknowns: corrections that small need not shrink any more.
  const double small = 1e-2 * system_.GetTolerance().Epsg();
  constexpr int kMore = 4;  // iterations, where the last ones began to converge
  double before = DBL_MAX, rateBefore = 1;
  bool isClose = false;  // nothing but rounding may be left
  total = 0;
  for (int i = 0; i < (isClose ? maxIterations + kMore : maxIterations); ++i) {
    system_.Eval(x, f, &J);
    const bool null = system_.IsNull(x, f, norm, &J);
    double* last = J.GetData() + (n - 1) * n;
    if (fixed < 0)
      std::copy_n(normal, n, last);
    else
      for (int k = 0; k < n; ++k) last[k] = k == fixed;
    if (!lu_.Factor(n, J.GetData())) return false;
    double step[kVekRoom];
    for (int k = 0; k < n - 1; ++k) step[k] = -f[k];
    step[n - 1] = 0;
    lu_.Solve(step, step);
    if (fixed >= 0) step[fixed] = 0;
    const double length = VekMathNorm(n, step);
    if (!(length <= DBL_MAX)) return false;
    const double noise = kNoise * std::max(Size(n, x), total);
    // Where the equations have lost a rank, the equations nearly vanish at all places around, so a small residual
    // proves nothing.
    constexpr double kFullRank = 1e-4;
    const double rounding = system_.GetRounding();
    const bool isRounding = isClose || length <= 100 * noise || (null && length <= small) ||
                            (null && VekMathDot(n - 1, f, f) <= rounding * rounding && lu_.PivotRatio() > kFullRank);
    if (i > 0 && length > 0.5 * before && !isRounding) return false;
    for (int k = 0; k < n; ++k) x[k] += step[k];
    total += length;
    if (null) {
      // The size of the next correction: Newton's method squares the error.
      const double rate = i > 0 ? length / before : 1;
      if (length <= noise || (i > 0 && length * std::max(rate * rate, kLinear) <= noise)) {
        sign = lu_.DeterminantSign();
        pivots = lu_.PivotRatio();
        left = 0;
        return true;
      }
      // Rounding in the equations, or a jump of their derivatives: the corrections stopped shrinking. Long ones shrink
      // slowly, too, where the equations have nearly lost a rank: these go on. So do those that shrink faster each
      // time, as where the curve bends sharply.
      constexpr double kRegular = 1e-2, kAsSlowly = 0.99;
      if (i > 1 && length > 0.25 * before) {
        isClose = length <= system_.GetTolerance().Epsg();
        if (length <= small || (length > kAsSlowly * rateBefore * before && (isClose || lu_.PivotRatio() > kRegular))) {
          sign = lu_.DeterminantSign();
          pivots = lu_.PivotRatio();
          left = length;
          return true;
        }
      }
    } else if (length <= noise) {
      return false;  // stands still where the equations do not vanish
    }
    rateBefore = i > 0 ? length / before : 1;
    before = length;
  }
  return false;
}

bool VekMathCorrector::RunLeastNorm(double* x, int fixed, const double* from, int maxIterations) {
  const int n = system_.GetNumberOfUnknowns();
  double best[kVekRoom], bestNorm = DBL_MAX, before = DBL_MAX;
  total = 0;
  bool found = false;
  // Solutions that touch the plane of the fixed unknown, or pass it at a small angle: corrections are no way to them.
  const auto findTouch = [&](const double* near, double farther) {
    double touch[kVekRoom], way[kVekRoom];
    std::copy_n(near, n, touch);
    if (fixed < 0 || !VekMathFindTouch(system_, fixed, from ? from : near, touch, farther) ||
        !system_.IsNull(touch, norm))
      return false;
    for (int k = 0; k < n; ++k) way[k] = touch[k] - near[k];
    total += VekMathNorm(n, way);
    std::copy_n(touch, n, best);
    return found = true;
  };
  for (int i = 0; i < maxIterations; ++i) {
    system_.Eval(x, f, &J);
    const bool null = system_.IsNull(x, f, norm, &J);
    const double square = VekMathDot(n - 1, f, f);
    if (!(square <= DBL_MAX)) break;
    if (square < bestNorm || (null && !found)) {
      std::copy_n(x, n, best);
      bestNorm = square;
      found = found || null;
    } else if (found) {
      break;  // rounding reached
    }
    if (i == 0 && null && findTouch(x, 0)) break;
    double step[kVekRoom], rhs[kVekRoom], a[kVekRoom * kVekRoom];
    std::copy_n(J.GetData(), (n - 1) * n, a);
    for (int k = 0; k < n - 1; ++k) {
      rhs[k] = -f[k];
      if (fixed >= 0) a[k * n + fixed] = 0;
    }
    VekMathLeastNorm(n - 1, n, a, rhs, step, kRankCut);
    const double length = VekMathNorm(n, step);
    if (!(length <= DBL_MAX) || (i > 3 && length > 2 * before)) break;
    // A touching contact: each correction is half the one before, so that twice the step lands on it.
    const double factor = i > 1 && length > 0.4 * before && length < 0.6 * before ? 2 : 1;
    if (factor == 2 && findTouch(x, 4 * length)) break;
    for (int k = 0; k < n; ++k) x[k] += factor * step[k];
    total += length;
    if (length <= kNoise * std::max(Size(n, x), total)) {
      if (!null) break;
      std::copy_n(x, n, best);
      break;
    }
    before = factor == 1 ? length : DBL_MAX;
  }
  if (!found) return false;
  std::copy_n(best, n, x);
  system_.Eval(x, f, &J);
  sign = 0;
  pivots = 0;
  return true;
}

void VekMathCorrector::Tangent(double* t) const {
  const int n = system_.GetNumberOfUnknowns();
  std::fill_n(t, n, 0.0);
  t[n - 1] = 1;
  lu_.Solve(t, t);
  const double length = VekMathNorm(n, t);
  for (int k = 0; k < n; ++k) t[k] /= length;
}
