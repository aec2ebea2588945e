/*
 * Compares the patches that VekPassedPatches finds along a step with those found by plain
 * sampling. FindByPlaces walks the step in small intervals and notes where the patch changes; the
 * test does this for a surface and for a turned copy of it, and appends the second list to the
 * first. Find must return the same runs in that order, within a thousandth of the step's length.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekMathGridOfPoints.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsSurface.h"
#include "VekPassedPatches.h"
#include "VekProcSurface.h"

namespace {

using Patches = std::vector<VekPassedPatches::Patch>;

const std::vector<double> kKnots[2] = {{0, 1, 2.5, 3, 7}, {0, 0.4, 4, 5}};

// Runs of places in one patch, but for the first and the last one.
template <class Eval>
Patches FindByPlaces(double length, const double map[6], const Eval& eval) {
  constexpr int kPlaces = 20000;
  Patches runs;
  std::vector<double> starts;
  std::ptrdiff_t last[2] = {-1, -1};
  for (int i = 0; i <= kPlaces; ++i) {
    const double s = length * i / kPlaces, x[2] = {eval(0, s), eval(1, s)};
    std::ptrdiff_t patch[2];
    for (int k = 0; k < 2; ++k) {
      const double own = map[k] * x[0] + map[2 + k] * x[1] + map[4 + k];
      // The outer knots are left out of the search, so places beyond them count to the outer
      // patches: for 0, 1, 2.5, 3, 7 the value 2.7 gives 3, and -1 gives 1.
      patch[k] = std::upper_bound(kKnots[k].begin() + 1, kKnots[k].end() - 1, own) - kKnots[k].begin();
    }
    if (!std::equal(patch, patch + 2, last)) starts.push_back(s);
    std::copy_n(patch, 2, last);
  }
  // starts[0] is the beginning of the step, so i = 2 leaves out the run in which the step begins;
  // the run in which it ends has no later start to close it.
  for (size_t i = 2; i < starts.size(); ++i)
    runs.push_back({0.5 * (starts[i - 1] + starts[i]), starts[i] - starts[i - 1]});
  return runs;
}

TEST(PassedPatches, AreThoseThatAStepEntersAndLeaves) {
  const TestModel m;
  VekSurface* const surface = m.factory->CreateNurbsSurface(MakeKnots(1, kKnots[0]), MakeKnots(1, kKnots[1]), 0,
                                                            VekMathGridOfPoints(5, 4), nullptr);
  const double same[6] = {1, 0, 0, 1, 0, 0}, turn[6] = {0.8, 0.6, -0.6, 0.8, 1.2, -0.3};
  VekMathTransformation2D oblique;
  oblique.SetCoef(turn);
  const VekSurface* const turned = VekMakeGeometry<VekProcSurface>(m.factory, surface, oblique, surface->GetLimits());
  const VekPassedPatches patches{surface, turned};
  struct Step {
    double from[2], to[2], bend;
  };
  // The fourth step stays at u = 2.7 and crosses v = 0.4 and 4, so on the first surface one run
  // remains, 0.75 of the length.
  const Step steps[] = {{{0.2, 0.1}, {6, 4.5}, 0},
                        {{6, 4.5}, {0.2, 0.1}, 0.3},
                        {{0.1, 0.2}, {6.5, 0.2}, 0.4},
                        {{2.7, 0.1}, {2.7, 4.9}, 0},
                        {{1.1, 1}, {2.4, 3}, 0.1}};
  for (const Step& step : steps)
    for (const double length : {1., 5.}) {
      const auto eval = [&](int k, double s) {
        const double ratio = s / length, way = step.to[k % 2] - step.from[k % 2];
        // The bend vanishes at both ends and is greatest halfway, bend / 4. Taking k % 2 gives
        // both surfaces the same place.
        return step.from[k % 2] + ratio * way + (k % 2 ? 1 : -1) * step.bend * ratio * (1 - ratio);
      };
      Patches expected = FindByPlaces(length, same, eval);
      const Patches others = FindByPlaces(length, turn, eval);
      expected.insert(expected.end(), others.begin(), others.end());
      const Patches found = patches.Find(length, eval);
      ASSERT_EQ(found.size(), expected.size());
      for (size_t i = 0; i < found.size(); ++i) {
        EXPECT_NEAR(found[i].middle, expected[i].middle, 1e-3 * length);
        EXPECT_NEAR(found[i].length, expected[i].length, 1e-3 * length);
      }
    }
}

}  // namespace
