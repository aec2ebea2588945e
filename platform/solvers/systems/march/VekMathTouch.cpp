#include <algorithm>
#include <cmath>

#include "VekMathMarch.h"
#include "VekTolerance.h"

namespace {

// The equations without the fixed unknown are square, and have nearly lost a rank. One combination of them is left out:
// what solves the others is a smooth curve, and the combination a function along it that is a parabola near the touch.
class Touch {
 public:
  Touch(VekMathImplicitSystem& system, int fixed, const double* x)
      : system_(system), n_(system.GetNumberOfUnknowns()), fixed_(fixed), J_(n_) {
    std::copy_n(x, n_, start_);
    double a[kVekRoom * kVekRoom], transposed[kVekRoom * kVekRoom], w[kVekRoom], v[kVekRoom * kVekRoom];
    const int m = n_ - 1;
    Eval(x, a);
    for (int i = 0; i < m; ++i) {
      const double size = VekMathNorm(m, a + i * m);
      factors_[i] = size > 0 ? 1 / size : 1;
      for (int k = 0; k < m; ++k) transposed[k * m + i] = a[i * m + k] *= factors_[i];
    }
    VekMathSmallSvd(m, m, a, w, v);
    for (int k = 0; k < m; ++k) way_[k] = v[k * m + m - 1];
    VekMathSmallSvd(m, m, transposed, w, v);
    for (int k = 0; k < m; ++k) left_[k] = v[k * m + m - 1];
  }

  // Moves x to the place of the curve at a distance `s` from the start.
  bool MoveTo(double s, double* x) {
    constexpr int kMostSteps = 12;
    const int m = n_ - 1;
    double before = HUGE_VAL;
    for (int i = 0; i < kMostSteps; ++i) {
      double a[kVekRoom * kVekRoom], closed[VekMathSmallLu::kRoom * VekMathSmallLu::kRoom], step[VekMathSmallLu::kRoom];
      Eval(x, a);
      for (int r = 0; r < m; ++r) {
        for (int k = 0; k < m; ++k) closed[r * n_ + k] = a[r * m + k] * factors_[r];
        closed[r * n_ + m] = left_[r];
        step[r] = -factors_[r] * f_[r] - value * left_[r];
      }
      for (int k = 0; k < m; ++k) closed[m * n_ + k] = way_[k];
      closed[m * n_ + m] = 0;
      step[m] = s - GetWay(x);
      VekMathSmallLu lu;
      if (!lu.Factor(n_, closed)) return false;
      lu.Solve(step, step);
      for (int k = 0, free = 0; k < n_; ++k)
        if (k != fixed_) x[k] += step[free++];
      value += step[m];
      const double length = VekMathNorm(m, step);
      if (!(length < before)) {  // rounding, where it was small already
        double unit[VekMathSmallLu::kRoom] = {};
        unit[m] = 1;
        lu.Solve(unit, unit);
        slope = unit[m];
        return before <= 1e-6 * (std::fabs(s) + system_.GetTolerance().Epsg());
      }
      before = length;
    }
    return false;
  }

  // How far another place is from the start along the curve.
  double GetWay(const double* x) const {
    double way = 0;
    for (int k = 0, free = 0; k < n_; ++k)
      if (k != fixed_) way += way_[free++] * (x[k] - start_[k]);
    return way;
  }

  double value = 0, slope = 0;  // of the combination, at the place found last

 private:
  void Eval(const double* x, double* a) {
    system_.Eval(x, f_, &J_);
    for (int i = 0; i + 1 < n_; ++i)
      for (int k = 0, free = 0; k < n_; ++k)
        if (k != fixed_) a[i * (n_ - 1) + free++] = J_.GetCoef(i, k);
  }

  VekMathImplicitSystem& system_;
  const int n_, fixed_;
  VekMathNxNFullMatrix J_;
  double start_[kVekRoom], f_[kVekRoom], factors_[kVekRoom], way_[kVekRoom], left_[kVekRoom];
};

}  // namespace

bool VekMathFindTouch(VekMathImplicitSystem& system, int fixed, const double* from, double* x, double farther) {
  const double reach = 1000 * system.GetTolerance().Resolution() + farther;
  constexpr int kRounds = 8;
  constexpr double kExact = 1e-9;               // of the reach
  constexpr double kLeast = 0.01, kMost = 0.5;  // of the reach: the bend is measured over such a way
  constexpr double kFlat = 1e-9;                // slope at the end of the reach: solutions run along the plane
  double at[kVekRoom];
  std::copy_n(x, system.GetNumberOfUnknowns(), at);
  Touch touch(system, fixed, x);
  if (!touch.MoveTo(0, at)) return false;
  // The top of the parabola is well defined, unlike the places where it is null.
  const double way = touch.slope != 0 ? -2 * touch.value / touch.slope : 0;
  double s = 0, slope = touch.slope, bend = 0;
  double next = std::copysign(std::clamp(std::fabs(way), kLeast * reach, kMost * reach), way);
  for (int round = 0; round < kRounds && std::fabs(next - s) > kExact * reach; ++round) {
    if (!(std::fabs(next) <= reach) || !touch.MoveTo(next, at)) return false;
    bend = (touch.slope - slope) / (next - s);
    if (round == 0 && !(std::fabs(bend) * reach > kFlat)) return false;
    if (bend == 0) break;
    s = next, slope = touch.slope, next = s - slope / bend;
  }
  const double square = bend != 0 ? -2 * touch.value / bend : 0;
  if (square > 0) {
    next = s + std::copysign(std::sqrt(square), touch.GetWay(from) - s);
    double before = HUGE_VAL;  // the corrections shrink down to rounding
    for (double step = next - s; std::fabs(step) < 0.5 * before && std::fabs(step) > kExact * reach;) {
      s += step, before = std::fabs(step);
      if (!(std::fabs(s) <= reach) || !touch.MoveTo(s, at)) return false;
      step = touch.slope != 0 ? -touch.value / touch.slope : 0;
    }
  }
  std::copy_n(at, system.GetNumberOfUnknowns(), x);
  return true;
}
