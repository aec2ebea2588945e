#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSystem.h"
#include "VekTolerance.h"

namespace {

using Point = std::vector<double>;

// A system made from its answer: products of linear factors in warped coordinates, mixed by a matrix. The warp is a
// chain of shears, so that it can be undone exactly.
class Warped : public VekMathSystem {
 public:
  Warped(int n, std::mt19937& random, double scale, double shift, double factor)
      : VekMathSystem(nullptr, VekGetDefaultTolerance(), n), n(n), scale(scale), shift(shift), factor(factor) {
    std::uniform_real_distribution<double> unit(0, 1);
    for (int s = 0; s < 2 * n; ++s) shears.push_back({0.12 * unit(random), 1 + 3 * unit(random), 6 * unit(random)});
    levels.resize(n);
    for (int i = 0; i < n; ++i) {
      const int count = 1 + static_cast<int>(random() % (n == 2 ? 4 : 3));
      while (static_cast<int>(levels[i].size()) < count) {
        const double c = 0.05 + 0.9 * unit(random);
        if (std::all_of(levels[i].begin(), levels[i].end(), [&](double d) { return std::fabs(c - d) > 0.03; }))
          levels[i].push_back(c);
      }
      for (int k = 0; k < n; ++k) mix.push_back((i == k) + 0.3 * (unit(random) - 0.5));
    }
  }
  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    Point f(n);
    Eval(x, f.data(), J);
  }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    Point y(n), derivs(n * n, 0.0), values(n), slopes(n);
    for (int k = 0; k < n; ++k) {
      y[k] = (x[k] - shift) / scale;
      derivs[k * n + k] = 1 / scale;
    }
    for (int s = 0; s < 2 * n; ++s) {
      const int k = s % n, from = (s + 1) % n;
      const auto [a, b, c] = shears[s];
      for (int j = 0; j < n; ++j) derivs[k * n + j] += a * b * std::cos(b * y[from] + c) * derivs[from * n + j];
      y[k] += a * std::sin(b * y[from] + c);
    }
    for (int i = 0; i < n; ++i) {
      values[i] = 1;
      slopes[i] = 0;
      for (const double c : levels[i]) {
        slopes[i] = slopes[i] * (y[i] - c) + values[i];
        values[i] *= y[i] - c;
      }
    }
    for (int i = 0; i < n; ++i) {
      const double weight = i == 0 ? factor : 1;
      if (f) f[i] = 0;
      for (int k = 0; k < n && f; ++k) f[i] += weight * mix[i * n + k] * values[k];
      for (int j = 0; j < n && J; ++j) {
        double sum = 0;
        for (int k = 0; k < n; ++k) sum += weight * mix[i * n + k] * slopes[k] * derivs[k * n + j];
        J->SetCoef(i, j, sum);
      }
    }
  }

  std::vector<Point> Roots() const {  // in the box [shift, shift + scale]
    std::vector<Point> roots;
    std::vector<size_t> index(n, 0);
    for (;;) {
      Point x(n);
      for (int i = 0; i < n; ++i) x[i] = levels[i][index[i]];
      for (int s = 2 * n - 1; s >= 0; --s) {
        const auto [a, b, c] = shears[s];
        x[s % n] -= a * std::sin(b * x[(s + 1) % n] + c);
      }
      if (std::all_of(x.begin(), x.end(), [](double c) { return c >= 0 && c <= 1; })) roots.push_back(x);
      int k = 0;
      while (k < n && ++index[k] == levels[k].size()) index[k++] = 0;
      if (k == n) break;
    }
    for (Point& x : roots)
      for (double& c : x) c = shift + scale * c;
    std::sort(roots.begin(), roots.end());
    return roots;
  }

  const int n;
  const double scale, shift, factor;
  std::vector<std::array<double, 3>> shears;
  std::vector<Point> levels;
  Point mix;
};

struct Setting {
  double scale, shift, factor;
};

class SystemsRoots : public testing::TestWithParam<Setting> {};

TEST_P(SystemsRoots, KnownSetsOfRandomSystemsAreFound) {
  const auto [scale, shift, factor] = GetParam();
  std::mt19937 random(7);
  for (int round = 0; round < 1500; ++round) {
    const int n = 2 + round % 2;
    Warped system(n, random, scale, shift, factor);
    const std::vector<Point> expected = system.Roots();
    Point bounds;
    for (int k = 0; k < n; ++k) bounds.insert(bounds.end(), {shift, shift + scale});
    VekMathSetOfPointsND roots(n);
    ASSERT_EQ(system.Solve(VekMathIntervalND(n, bounds.data()), roots), VekMathOK);
    EXPECT_FALSE(system.IsEasySolverOn());
    ASSERT_EQ(roots.GetNumberOfPoints(), static_cast<int>(expected.size())) << "system " << round;
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
      for (int k = 0; k < n; ++k)
        ASSERT_NEAR(roots[i][k], expected[i][k], 1e-9 * scale + 1e-10 * std::fabs(shift)) << "system " << round;
  }
}

INSTANTIATE_TEST_SUITE_P(Units, SystemsRoots,
                         testing::Values(Setting{1, 0, 1}, Setting{1e-3, 0, 1}, Setting{1e3, 0, 1}, Setting{1, 1e5, 1},
                                         Setting{1, 0, 1e6}));

}  // namespace
