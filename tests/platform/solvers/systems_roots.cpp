/*
 * Tests the search for all roots of a system of two or three equations in a box, and the Newton
 * iteration from a single start. Random systems are built from chosen roots, so that the answer is
 * known exactly; the others are small formulas whose roots can be worked out by hand. The solver
 * calls back Eval and, where a class overrides it, EvalJacobian. Roots are compared index by
 * index, so their order, by the first unknown and then by the next, is part of what is tested. The
 * random generators have fixed seeds, so a failing round can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "RunLength.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSystem.h"
#include "VekMathSystem3x3s.h"
#include "VekTolerance.h"

namespace {

using Point = std::vector<double>;

// A system made from its answer: products of linear factors in warped coordinates, mixed by a matrix. The warp is a
// chain of shears, so that it can be undone exactly.
class Warped : public VekMathSystem {
 public:
  // The generator is shared with the caller and moves on, so each system of a run differs from the
  // one before. A positive most limits the number of levels per coordinate; otherwise it is 4 for
  // two unknowns and 3 for three.
  Warped(int n, std::mt19937& random, double scale, double shift, double factor, int most = 0)
      : VekMathSystem(nullptr, VekGetDefaultTolerance(), n), n(n), scale(scale), shift(shift), factor(factor) {
    std::uniform_real_distribution<double> unit(0, 1);
    // Each shear holds an amplitude below 0.12, a frequency from 1 to 4 and a phase. Braced values
    // are evaluated from left to right, so the draws keep a fixed order.
    for (int s = 0; s < 2 * n; ++s) shears.push_back({0.12 * unit(random), 1 + 3 * unit(random), 6 * unit(random)});
    levels.resize(n);
    for (int i = 0; i < n; ++i) {
      const int count = 1 + static_cast<int>(random() % (most > 0 ? most : n == 2 ? 4 : 3));
      while (static_cast<int>(levels[i].size()) < count) {
        // Levels keep 0.03 apart, so that no factor comes close to a double root. Six levels are
        // the most asked for, and five earlier ones block at most 0.3 of the range of 0.9, so the
        // loop finds a place.
        const double c = 0.05 + 0.9 * unit(random);
        if (std::all_of(levels[i].begin(), levels[i].end(), [&](double d) { return std::fabs(c - d) > 0.03; }))
          levels[i].push_back(c);
      }
      // The identity with up to 0.15 added or taken away. For three unknowns the diagonal is at
      // least 0.85 and the rest of a row at most 0.3 together, so the matrix is invertible, and
      // the mixed equations vanish only where all products do.
      for (int k = 0; k < n; ++k) mix.push_back((i == k) + 0.3 * (unit(random) - 0.5));
    }
  }
  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    Point f(n);
    Eval(x, f.data(), J);
  }
  // Computes values and derivatives in one pass; either output may be null. The chain is: undo
  // shift and scale, apply the shears, multiply the factors, mix. Roots walks the same chain
  // backwards, so a change to one needs the same change to the other.
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    Point y(n), derivs(n * n, 0.0), values(n), slopes(n);
    for (int k = 0; k < n; ++k) {
      y[k] = (x[k] - shift) / scale;
      derivs[k * n + k] = 1 / scale;
    }
    for (int s = 0; s < 2 * n; ++s) {
      // A shear changes one coordinate by a function of the next one only. With at least two
      // unknowns these are different, so subtracting the same term undoes it.
      const int k = s % n, from = (s + 1) % n;
      const auto [a, b, c] = shears[s];
      for (int j = 0; j < n; ++j) derivs[k * n + j] += a * b * std::cos(b * y[from] + c) * derivs[from * n + j];
      y[k] += a * std::sin(b * y[from] + c);
    }
    for (int i = 0; i < n; ++i) {
      values[i] = 1;
      slopes[i] = 0;
      for (const double c : levels[i]) {
        // The product rule needs the product so far, so the slope comes before the value. For
        // levels 0.2 and 0.6 at y = 0.5 the slope goes 1, then 1 * -0.1 + 0.3 = 0.2, while the
        // value goes 0.3, then -0.03.
        slopes[i] = slopes[i] * (y[i] - c) + values[i];
        values[i] *= y[i] - c;
      }
    }
    for (int i = 0; i < n; ++i) {
      // Only the first equation is stretched, which moves no root but makes the residuals of the
      // equations very unequal.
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

  // In the box [shift, shift + scale]. On its border the tolerance decides.
  std::vector<Point> Roots(bool& onBorder) const {
    onBorder = false;
    std::vector<Point> roots;
    std::vector<size_t> index(n, 0);
    for (;;) {
      Point x(n);
      for (int i = 0; i < n; ++i) x[i] = levels[i][index[i]];
      // Last shear first, since each one was applied to the result of those before it.
      for (int s = 2 * n - 1; s >= 0; --s) {
        const auto [a, b, c] = shears[s];
        x[s % n] -= a * std::sin(b * x[(s + 1) % n] + c);
      }
      if (std::all_of(x.begin(), x.end(), [](double c) { return c >= 0 && c <= 1; })) roots.push_back(x);
      // The distance is measured in the caller's units: at scale 1e-3 the margin 2e-6 is 0.002 of
      // the box. Points outside count too, as the solver may still accept them.
      for (const double c : x) onBorder = onBorder || std::min(std::fabs(c), std::fabs(c - 1)) * scale < 2e-6;
      // Counts like an odometer: a coordinate that has used its last level goes back to 0 and the
      // next one moves on. When all have gone back, every combination has been visited. This needs
      // at least one level per coordinate, which the constructor provides.
      int k = 0;
      while (k < n && ++index[k] == levels[k].size()) index[k++] = 0;
      if (k == n) break;
    }
    for (Point& x : roots)
      for (double& c : x) c = shift + scale * c;
    // The same order in which the solver is expected to return its roots.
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
  const int rounds = RunLength(1500);
  for (int round = 0; round < rounds; ++round) {
    // Two and three unknowns take turns.
    const int n = 2 + round % 2;
    Warped system(n, random, scale, shift, factor);
    bool onBorder = false;
    const std::vector<Point> expected = system.Roots(onBorder);
    // The draws for this system are already done, so skipping it does not change the systems that
    // follow.
    if (onBorder) continue;
    Point bounds;
    for (int k = 0; k < n; ++k) bounds.insert(bounds.end(), {shift, shift + scale});
    VekMathSetOfPointsND roots(n);
    ASSERT_EQ(system.Solve(VekMathIntervalND(n, bounds.data()), roots), VekMathOK);
    EXPECT_FALSE(system.IsEasySolverOn());
    ASSERT_EQ(roots.GetNumberOfPoints(), static_cast<int>(expected.size())) << "system " << round;
    // The accuracy grows with the size of the box and with its distance from zero, because large
    // coordinates leave fewer digits for the position within the box.
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
      for (int k = 0; k < n; ++k)
        ASSERT_NEAR(roots[i][k], expected[i][k], 1e-9 * scale + 1e-10 * std::fabs(shift)) << "system " << round;
  }
}

// In turn: the plain case, a tiny box, a huge box, a box far from the origin, and a first equation
// a million times larger than the others.
INSTANTIATE_TEST_SUITE_P(Units, SystemsRoots,
                         testing::Values(Setting{1, 0, 1}, Setting{1e-3, 0, 1}, Setting{1e3, 0, 1}, Setting{1, 1e5, 1},
                                         Setting{1, 0, 1e6}));

// More roots take more work, and are granted it.
TEST(SystemsRootsSpecial, HundredsOfRootsAreFound) {
  std::mt19937 random(7);
  size_t most = 0;
  for (int round = 0; round < 100; ++round) {
    // Up to six levels in each of three coordinates make at most 216 roots, less those that the
    // warp moves out of the box.
    Warped system(3, random, 1, 0, 1, 6);
    bool onBorder = false;
    const std::vector<Point> expected = system.Roots(onBorder);
    if (onBorder) continue;
    most = std::max(most, expected.size());
    const double bounds[] = {0, 1, 0, 1, 0, 1};
    VekMathSetOfPointsND roots(3);
    ASSERT_EQ(system.Solve(VekMathIntervalND(3, bounds), roots), VekMathOK);
    EXPECT_EQ(roots.GetNumberOfPoints(), static_cast<int>(expected.size())) << "system " << round;
    EXPECT_FALSE(system.IsEasySolverOn());
  }
  // Makes sure that the seed has really produced a system with many roots; otherwise the test
  // would show little.
  EXPECT_GT(most, 150u);
}

// Values only: the Jacobian comes from differences.
class Given : public VekMathSystem {
 public:
  using Function = std::function<void(const double*, double*)>;
  Given(int n, Function function) : VekMathSystem(nullptr, VekGetDefaultTolerance(), n), function_(function) {}
  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override { function_(x, f); }

 private:
  Function function_;
};

// A line P + w D against a torus with radii 2 and 1 around the z axis, or a cylinder of radius 1.
class LineOnSurface : public VekMathSystem3x3s {
 public:
  LineOnSurface(bool torus, Point P, Point D)
      : VekMathSystem3x3s(nullptr, VekGetDefaultTolerance()), torus_(torus), P_(P), D_(D) {}
  using VekMathSystem3x3s::EvalEquationF;
  using VekMathSystem3x3s::EvalEquationG;
  // The surface point for the angles u and v. The ring radius swings between 1 and 3 on the torus;
  // on the cylinder it is 1 and v is the height.
  double EvalEquationF(int i, double u, double v) const override {
    const double r = torus_ ? 2 + std::cos(v) : 1;
    return i == 0 ? r * std::cos(u) : i == 1 ? r * std::sin(u) : torus_ ? std::sin(v) : v;
  }
  // A root is a triple (u, v, w) where the surface and the line give the same point.
  double EvalEquationG(int i, double w) const override { return P_[i] + w * D_[i]; }

 private:
  bool torus_;
  Point P_, D_;
};

// Slopes along x are 4 at every place where the search samples first, and -2 between them.
TEST(SystemsRootsSpecial, SwingsBetweenTheSamplesAreNoticed) {
  const double wave = 16 * std::acos(-1.0), middle = 0.5625, beside = 2.278862660075828 / wave;  // z = 3 sin z
  Given system(2, [&](const double* x, double* f) {
    // wave * middle is 9 pi, so at a distance d from the middle the sine turns into -sin(wave *
    // d). The equation becomes z = 3 sin z with z = wave * d, which has the roots 0 and about
    // 2.279 on either side, here some 0.045 apart.
    f[0] = x[0] - middle + 3 / wave * std::sin(wave * x[0]);
    f[1] = x[1] - 0.4;
  });
  const double box[] = {0, 1, 0, 1};
  VekMathSetOfPointsND roots(2);
  ASSERT_EQ(system.Solve(VekMathIntervalND(2, box), roots), VekMathOK);
  ASSERT_EQ(roots.GetNumberOfPoints(), 3);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(roots[i][0], middle + (i - 1) * beside, 1e-9);
}

// As where a direction turns round. Halving the cells there leads to nothing, however long it goes on.
TEST(SystemsRootsSpecial, JumpsAreSoonLeft) {
  int evaluations = 0;
  Given system(2, [&](const double* x, double* f) {
    // Across this line both equations change sign without passing zero: there x[0] lies between
    // 0.3 and 0.5, so the first one stays at least 0.3 away from it. The only root is (0.8, 0.4).
    const double sign = x[0] > 0.3 + 0.2 * x[1] ? 1 : -1;
    f[0] = sign * (x[0] - 0.8), f[1] = sign * (x[1] - 0.4);
    ++evaluations;
  });
  const double box[] = {0, 1, 0, 1};
  VekMathSetOfPointsND roots(2);
  ASSERT_EQ(system.Solve(VekMathIntervalND(2, box), roots), VekMathOK);
  ASSERT_EQ(roots.GetNumberOfPoints(), 1);
  EXPECT_NEAR(roots[0][0], 0.8, 1e-9);
  EXPECT_LT(evaluations, 60000);
}

// Two equations that rise from -1 to 1 within a short way, the first one along a bend, or the first of them alone.
class Rises : public VekMathSystem {
 public:
  Rises(double steepness, bool areBoth, double at)
      : VekMathSystem(nullptr, VekGetDefaultTolerance(), 2), steepness_(steepness), areBoth_(areBoth), at_(at) {}
  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    // Only a place to write to, since the Eval below fills f without asking whether it is null.
    double f[2];
    Eval(x, f, J);
  }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    const double beside = x[0] - at_, above = x[1] - 0.4;
    // Both are zero at (at, 0.4). The bend would allow a second meeting only at above = -25.5, far
    // outside the unit box, so one root is expected.
    const double ways[] = {beside - 0.2 * above - 0.4 * above * above, above + 0.1 * beside};
    const double slopes[2][2] = {{1, -0.2 - 0.8 * above}, {0.1, 1}};
    for (const int i : {0, 1}) {
      const bool isSteep = i == 0 || areBoth_;
      // t / sqrt(1 + t * t) with t = steepness * way rises smoothly from -1 to 1, and its slope
      // along the way is steepness / length cubed. At steepness 1e12 nearly all of the rise
      // happens within some 1e-12, yet the function has no jump.
      const double length = std::hypot(1, steepness_ * ways[i]);
      f[i] = isSteep ? steepness_ * ways[i] / length : ways[i];
      for (int k = 0; k < 2 && J; ++k)
        J->SetCoef(i, k, slopes[i][k] * (isSteep ? steepness_ / (length * length * length) : 1));
    }
  }

 private:
  const double steepness_;
  const bool areBoth_;
  const double at_;
};

// As where two faces that are nearly parallel pass each other closely.
TEST(SystemsRootsSpecial, TurnsWithinAShortWayAreNoJumps) {
  for (const double steepness : {1e5, 1e8, 1e12})
    for (const bool areBoth : {false, true})
      for (int i = 0; i < 10; ++i) {
        const double at = 0.2037 + 0.0517 * i, box[] = {0, 1, 0, 1};
        Rises system(steepness, areBoth, at);
        VekMathSetOfPointsND roots(2);
        ASSERT_EQ(system.Solve(VekMathIntervalND(2, box), roots), VekMathOK);
        ASSERT_EQ(roots.GetNumberOfPoints(), 1) << steepness << areBoth << at;
        EXPECT_NEAR(roots[0][0], at, 1e-9);
      }
}

struct SpecialCase {
  const char* name;
  // Returns a new system that the caller has to delete.
  std::function<VekMathSystem*()> make;
  Point bounds;
  int diagnostic;
  std::vector<Point> roots;  // checked when the diagnostic is 0
  double accuracy;
};

TEST(SystemsRootsSpecial, DegenerateMeetings) {
  // Both lambdas take the height by value, because the inner ones are called long after this one
  // has returned.
  const auto circleAndLine = [](double height) {
    return [height] {
      return new Given(2, [height](const double* x, double* f) {
        f[0] = x[0] * x[0] + x[1] * x[1] - 1;
        f[1] = x[1] - height;
      });
    };
  };
  const double near = 1 - 5e-9, half = std::sqrt(1 - near * near);  // 2e-4 between the two
  const Point square = {-2, 2.1, -2, 2.1};
  const double pi = 3.14159265358979323846;
  // Each angle covers exactly one turn, beginning at 0.1, so the angle 0 shows up as 2 pi, well
  // inside the box and only once.
  const Point torus = {0.1, 0.1 + 2 * pi, 0.1, 0.1 + 2 * pi, -5, 5};
  // Touching and multiple roots get wider accuracies, because the residual is flat around them. In
  // the case a little beyond, the root x = -1 lies 8e-7 outside the box and is expected on its
  // bound. The line at height 1.001 misses the circle, so an empty list with diagnostic 0 is the
  // right answer.
  const SpecialCase cases[] = {
      {"line touches circle", circleAndLine(1), square, 0, {{0, 1}}, 1e-7},
      {"two roots close together", circleAndLine(near), square, 0, {{-half, near}, {half, near}}, 1e-9},
      {"two roots closer still, on a tilted line",
       [] {
         // The line passes the origin at a distance of sqrt(1 - 1e-10), so half the chord is 1e-5.
         // Along the direction (0.8, -0.6) that gives the offsets 8e-6 and 6e-6 from (0.6, 0.8).
         return new Given(2, [](const double* x, double* f) {
           f[0] = x[0] * x[0] + x[1] * x[1] - 1;
           f[1] = 0.6 * x[0] + 0.8 * x[1] - std::sqrt(1 - 1e-10);
         });
       },
       square,
       0,
       {{0.6 - 8e-6, 0.8 + 6e-6}, {0.6 + 8e-6, 0.8 - 6e-6}},
       1e-9},
      {"line beside circle", circleAndLine(1.001), square, 0, {}, 0},
      {"root on the border", circleAndLine(0), {-1, 1, -1, 1}, 0, {{-1, 0}, {1, 0}}, 1e-12},
      {"root a little beyond", circleAndLine(0), {-1 + 8e-7, 0.5, -1, 1}, 0, {{-1 + 8e-7, 0}}, 1e-12},
      {"the same circle twice",
       [] {
         return new Given(2, [](const double* x, double* f) {
           f[0] = x[0] * x[0] + x[1] * x[1] - 1;
           f[1] = 3 * f[0];
         });
       },
       square,
       10,
       {},
       0},
      {"triple root",
       [] {
         // At x = 1e-4 the cube is only 1e-12, so the place of this root cannot be pinned down
         // better than roughly that.
         return new Given(2, [](const double* x, double* f) {
           f[0] = x[1] - x[0] * x[0] * x[0];
           f[1] = x[1];
         });
       },
       square,
       0,
       {{0, 0}},
       1e-4},
      {"line through torus",
       [] {
         // The x axis cuts the torus at -3, -1, 1 and 3. For example, u = pi and v = pi give the
         // ring radius 1 and hence x = -1, so w = -1.
         return new LineOnSurface(true, {0, 0, 0}, {1, 0, 0});
       },
       torus,
       0,
       {{pi, pi, -1}, {pi, 2 * pi, -3}, {2 * pi, pi, 1}, {2 * pi, 2 * pi, 3}},
       1e-9},
      {"line touches torus",
       [] {
         // The line x = 3 in the plane z = 0 touches the outer equator at (3, 0, 0), where both
         // angles are 2 pi in this box.
         return new LineOnSurface(true, {3, 0, 0}, {0, 1, 0});
       },
       torus,
       0,
       {{2 * pi, 2 * pi, 0}},
       1e-6},
      {"line lies on cylinder",
       [] {
         // Each w from -4 to 4 gives a solution with u = 0 and v = w, so there is no finite list
         // to compare with.
         return new LineOnSurface(false, {1, 0, 0}, {0, 0, 1});
       },
       {-3, 3, -5, 5, -4, 4},
       10,
       {},
       0},
  };
  for (const SpecialCase& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekMathSystem> system(c.make());
    const int n = system->GetDimension();
    VekMathSetOfPointsND roots(n);
    EXPECT_EQ(system->Solve(VekMathIntervalND(n, c.bounds.data()), roots), c.diagnostic);
    // Where the solutions form a curve, only a few sample points are expected: at least one, and
    // at most 4 for two unknowns or 6 for three.
    if (c.diagnostic != 0) {
      EXPECT_GE(roots.GetNumberOfPoints(), 1);
      EXPECT_LE(roots.GetNumberOfPoints(), 2 * n);
      continue;
    }
    ASSERT_EQ(roots.GetNumberOfPoints(), static_cast<int>(c.roots.size()));
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
      for (int k = 0; k < n; ++k) EXPECT_NEAR(roots[i][k], c.roots[i][k], c.accuracy);
  }
}

TEST(SystemsRootsSpecial, NewtonFromAnywhereStaysInTheBox) {
  // The root (1, 1) lies outside the second box; the residual there has a lowest place on the border.
  Given system(2, [](const double* x, double* f) {
    f[0] = std::atan(3 * (x[0] - 1)) + 0.1 * (x[1] - 1);
    f[1] = std::sinh(x[1] - 1) + 0.2 * std::tanh(x[0] - 1);
  });
  const double inside[] = {-10, 10, -10, 5}, beside[] = {-10, 0.5, -10, 5};
  for (double x0 = -9; x0 < 10; x0 += 1.7)
    for (double y0 = -9; y0 < 5; y0 += 1.3) {
      // The second start is moved to x = 0.5 where needed, so that it lies in the smaller box. It
      // is kept apart because the solver overwrites x.
      double x[2] = {x0, y0}, f[2], start[2] = {std::min(x0, 0.5), y0}, fStart[2];
      EXPECT_TRUE(system.SolveSafeNewton(VekMathIntervalND(2, inside), x));
      EXPECT_NEAR(x[0], 1, 1e-12);
      EXPECT_NEAR(x[1], 1, 1e-12);
      x[0] = start[0], x[1] = start[1];
      EXPECT_FALSE(system.SolveSafeNewton(VekMathIntervalND(2, beside), x, nullptr, f));
      EXPECT_TRUE(VekMathIntervalND(2, beside).ContainsPoint(x));
      system.Eval(start, fStart);
      // A failed search must still not leave a larger residual than it began with. The factor only
      // allows for rounding.
      EXPECT_LE(std::hypot(f[0], f[1]), std::hypot(fStart[0], fStart[1]) * (1 + 1e-12));
    }
}

// A line meets a torus, seen along other axes. On a part of the torus some unknowns stay on its border on the way.
TEST(SystemsRootsSpecial, NewtonsWayDoesNotDependOnTheAxes) {
  // Rotates the first and third equations among themselves. This changes neither the roots nor the
  // length of the residual, so a method that goes by that length should take the same way. The
  // drawn system is held by reference and has to outlive this one.
  struct Turned : VekMathSystem {
    Turned(LineOnSurface& drawn, double angle)
        : VekMathSystem(nullptr, VekGetDefaultTolerance(), 3), drawn(drawn), c(std::cos(angle)), s(std::sin(angle)) {
      // Takes over the setting of the drawn system, so that both are treated alike.
      areOfOneKind_ = drawn.AreOfOneKind();
    }
    using VekMathSystem::Eval;
    void Eval(const double* x, double* f) override { drawn.Eval(x, f), Turn(f[0], f[2]); }
    void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
      drawn.EvalJacobian(x, J);
      // The matrix is stored row by row, so k and 6 + k are the entries of the first and third
      // rows in the same column.
      for (int k = 0; k < 3; ++k) Turn(J->GetData()[k], J->GetData()[6 + k]);
    }
    void Turn(double& a, double& b) const {
      // Keeps the old value, since a is overwritten before b needs it.
      const double first = a;
      a = c * first - s * b, b = s * first + c * b;
    }
    LineOnSurface& drawn;
    const double c, s;
  };
  std::mt19937 random(5);
  std::uniform_real_distribution<double> unit(0, 1);
  // Angles from 0 to 3 cover less than half a turn each, so many lines meet the torus outside this
  // box or not at all.
  const double bounds[] = {0, 3, 0, 3, -2, 2};
  const VekMathIntervalND box(3, bounds);
  for (int i = 0; i < 100; ++i) {
    const auto pick = [&] { return Point{4 * unit(random) - 2, 4 * unit(random) - 2, 2 * unit(random) - 1}; };
    LineOnSurface drawn(true, pick(), pick());
    const Point start = {3 * unit(random), 3 * unit(random), 4 * unit(random) - 2};
    // The run at angle 0 is the reference. The turned ones must agree on success and, if there was
    // any, on the root.
    Point first = start;
    const bool isFound = Turned(drawn, 0).SolveSafeNewton(box, first.data());
    for (const double angle : {0.4, 1., 2.}) {
      Point x = start;
      EXPECT_EQ(Turned(drawn, angle).SolveSafeNewton(box, x.data()), isFound) << i << ", " << angle;
      for (size_t k = 0; k < 3 && isFound; ++k) EXPECT_NEAR(x[k], first[k], 1e-6) << i << ", " << angle;
    }
  }
}

TEST(SystemsRootsSpecial, BadInputIsNamed) {
  Given system(2, [](const double* x, double* f) { f[0] = std::sqrt(x[0]), f[1] = x[1]; });  // no numbers below 0
  VekMathSetOfPointsND roots(2), wrong(3);
  // The first interval runs backwards in inverted, and one bound is not a number in nothing. The
  // six numbers of box serve for three unknowns, and their first four for two.
  const double inverted[] = {1, 0, 0, 1}, nothing[] = {0, std::nan(""), 0, 1}, box[] = {0, 1, 0, 1, 0, 1},
               partly[] = {-1, 1, -1, 1};
  EXPECT_EQ(system.Solve(VekMathIntervalND(2, inverted), roots), VekMathInvalidDomain);
  EXPECT_EQ(system.Solve(VekMathIntervalND(2, nothing), roots), VekMathInvalidDomain);
  // Here the box, and below it the set of roots, has another dimension than the system.
  EXPECT_EQ(system.Solve(VekMathIntervalND(3, box), roots), VekMathInvalidDomain);
  EXPECT_EQ(system.Solve(VekMathIntervalND(2, box), wrong), VekMathInvalidDomain);
  // For x below 0 the first equation gives no number. Half of the box is like that, and the search
  // must still end normally.
  EXPECT_EQ(system.Solve(VekMathIntervalND(2, partly), roots), VekMathOK);
  double x[2] = {std::nan(""), 0};
  EXPECT_FALSE(system.SolveSafeNewton(VekMathIntervalND(2, box), x));
}

}  // namespace
