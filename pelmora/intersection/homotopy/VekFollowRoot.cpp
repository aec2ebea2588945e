/*
 * Follows a root by prediction and correction with a stride that adapts itself. A trial sets the
 * ratio ahead, solves from the last root and accepts the solution if it seems to lie on the same
 * branch. The system may be left at a ratio that failed, so callers set the ratio again before
 * they evaluate it.
 */
#include "VekFollowRoot.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathInterruption.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSystem.h"
#include "VekTolerance.h"

static constexpr int kMostTrials = 50;
static constexpr double kFirstOfSingular = 0.01;

double VekFollowRoot(VekMathSystem& system, const std::function<void(double ratio)>& setRatio,
                     const VekMathIntervalND& box, double smallestStep, double* x, double from) {
  const size_t n = static_cast<size_t>(system.GetDimension());
  const double epsilon = system.GetTolerance().Epsg();
  VekMathNxNFullMatrix slopes(system.GetDimension());
  std::vector<double> f(n), step(n), next(n);
  int isSingular = 0;
  setRatio(from);
  if (!system.SolveSafeNewton(box, x, nullptr, nullptr, nullptr, &isSingular)) return -1;
  system.Eval(x, f.data(), &slopes);
  // The sign of the determinant marks the branch. 0 stands for unknown, after a singular start:
  // the first solution found is then accepted untested.
  double sense = isSingular ? 0 : slopes.Determinant();

  double ratio = from, stride = isSingular ? kFirstOfSingular : 1;
  for (int trial = 0; trial < kMostTrials && ratio < 1 && stride >= smallestStep; ++trial) {
    VekMathInterruption::Check();
    const double ahead = std::min(1., ratio + stride);
    setRatio(ahead);
    next.assign(x, x + n);
    // The first step of Newton is the prediction along the path.
    system.Eval(x, f.data(), &slopes);
    const bool isPredicted = slopes.Solve(f.data(), step.data()) == VekMathOK;
    bool isReached = system.SolveSafeNewton(box, next.data());
    if (isReached) {
      double predicted = 0, corrected = 0;
      for (size_t i = 0; i < n; ++i) {
        predicted = std::hypot(predicted, step[i]);
        // Newton's step is subtracted, so x - step is the predicted place. For a predicted way of
        // 0.1, the solution may lie about 0.05 from it.
        corrected = std::hypot(corrected, next[i] - (x[i] - step[i]));
      }
      system.Eval(next.data(), f.data(), &slopes);
      const double now = slopes.Determinant();
      // A solution on another branch is farther away, or is passed in the other sense.
      isReached = sense == 0 || (isPredicted && corrected <= 0.5 * predicted + epsilon && sense * now > 0);
      if (isReached) {
        std::copy(next.begin(), next.end(), x);
        ratio = ahead, sense = now;
      }
    }
    stride *= isReached ? 2 : 0.5;
  }
  return ratio;
}
