/*
 * Takes one step of a differential system, then measures its error and interpolates inside it.
 * Take fills seven rows of derivatives, the end state and the error estimate. GetError and the
 * interpolation read these, so they have a meaning only after a Take that returned true, and until
 * the next one; they need the same Y, and the interpolation the same step length.
 */
#include "VekMathRungeKutta.h"

#include <algorithm>
#include <cmath>

#include "VekMathDifferentialSystem.h"

namespace {

constexpr double kNode[7] = {0.0, 1.0 / 5, 3.0 / 10, 4.0 / 5, 8.0 / 9, 1.0, 1.0};
constexpr double kWeight[7][6] = {{},
                                  {1.0 / 5},
                                  {3.0 / 40, 9.0 / 40},
                                  {44.0 / 45, -56.0 / 15, 32.0 / 9},
                                  {19372.0 / 6561, -25360.0 / 2187, 64448.0 / 6561, -212.0 / 729},
                                  {9017.0 / 3168, -355.0 / 33, 46732.0 / 5247, 49.0 / 176, -5103.0 / 18656},
                                  {35.0 / 384, 0.0, 500.0 / 1113, 125.0 / 192, -2187.0 / 6784, 11.0 / 84}};
// The fifth order less the fourth.
constexpr double kError[7] = {71.0 / 57600, 0.0, -71.0 / 16695, 71.0 / 1920, -17253.0 / 339200, 22.0 / 525, -1.0 / 40};

}  // namespace

// Y must not be the pointer from GetState, since y_ is overwritten while Y is still being read. dY
// may be the one from GetDerivative: it is copied to the first row before the last is rewritten.
bool VekRungeKuttaStep::Take(VekMathDifferentialSystem& system, double s, const double* Y, const double* dY,
                             double end) {
  const double h = end - s;
  std::copy_n(dY, n_, k_.Data());
  for (int stage = 1; stage < 7; ++stage) {
    for (int i = 0; i < n_; ++i) {
      double sum = 0.0;
      for (int j = 0; j < stage; ++j) sum += kWeight[stage][j] * k_[j * n_ + i];
      // The last row of weights is the fifth-order formula itself, so y_ ends as the state at
      // `end` and the seventh derivative belongs to it.
      y_[i] = Y[i] + h * sum;
    }
    // s + h may round to something other than `end`, so the last two stages pass `end` itself.
    if (system.Eval(y_.Data(), stage >= 5 ? end : s + kNode[stage] * h, k_.Data() + stage * n_) != 0) return false;
    for (int i = 0; i < n_; ++i)
      if (!std::isfinite(k_[stage * n_ + i])) return false;
  }
  for (int i = 0; i < n_; ++i) {
    work_[i] = 0.0;
    for (int j = 0; j < 7; ++j) work_[i] += h * kError[j] * k_[j * n_ + i];
  }
  return true;
}

double VekRungeKuttaStep::GetError(const double* Y, double absolute, double relative) const {
  double sum = 0.0;
  for (int i = 0; i < n_; ++i) {
    // A positive `absolute` keeps the divisor from zero where an unknown vanishes at both ends.
    // Ratios of 2 and 0 give sqrt(4 / 2) = 1.41, which is too much.
    const double ratio = work_[i] / (absolute + relative * std::max(std::fabs(Y[i]), std::fabs(y_[i])));
    sum += ratio * ratio;
  }
  return std::sqrt(sum / n_);
}

VekRungeKuttaStep::Course VekRungeKuttaStep::GetCourse(const double* Y, double h, int i) const {
  // Hermite's cubic with the correction that makes it of the fourth order.
  constexpr double d[7] = {-12715105075.0 / 11282082432.0,  0.0,
                           87487479700.0 / 32700410799.0,   -10690763975.0 / 1880347072.0,
                           701980252875.0 / 199316789632.0, -1453857185.0 / 822651844.0,
                           69997945.0 / 29380423.0};
  // These make the curve meet both end states with the end derivatives as slopes. The correction
  // carries the factor theta² (1 - theta)² in Eval and so disturbs neither.
  const double rise = y_[i] - Y[i], first = h * k_[i] - rise, last = rise - h * k_[6 * n_ + i] - first;
  double fifth = 0.0;
  for (int j = 0; j < 7; ++j) fifth += d[j] * k_[j * n_ + i];
  return {Y[i], h, rise, first, last, fifth};
}

void VekRungeKuttaStep::Interpolate(const double* Y, double h, double theta, double* out) const {
  for (int i = 0; i < n_; ++i) out[i] = GetCourse(Y, h, i).Eval(theta);
}
