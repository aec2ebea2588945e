// Roofs of hypars over one grid of squares, with whole numbers as heights: they share ridges and sides, and go on in
// each other there.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

double Round(double x) { return std::round(1e9 * x) / 1e9; }  // as files have it

// `heights` of the corners, in steps of a tenth of a side, row by row along x.
VekSurface* MakeRoof(const TestModel& m, int degree, const std::vector<int>& heights) {
  constexpr double kSide = 1000, kStep = 100;
  int n = 1;
  while ((n + 1) * (n + 1) < static_cast<int>(heights.size())) ++n;
  std::vector<double> lines;
  for (int i = 0; i <= n; ++i) lines.push_back(static_cast<double>(i) / n);
  const std::vector<int> folds(static_cast<size_t>(n - 1), degree);
  VekMathGridOfPoints poles(n * degree + 1, n * degree + 1);
  const auto getHeight = [&](int i, int j) { return heights[static_cast<size_t>(i * (n + 1) + j)]; };
  for (int i = 0; i <= n * degree; ++i)
    for (int j = 0; j <= n * degree; ++j) {
      const int a = std::min(i / degree, n - 1), b = std::min(j / degree, n - 1);
      const double u = static_cast<double>(i) / degree, v = static_cast<double>(j) / degree;
      const double height = std::lerp(std::lerp(getHeight(a, b), getHeight(a + 1, b), u - a),
                                      std::lerp(getHeight(a, b + 1), getHeight(a + 1, b + 1), u - a), v - b);
      poles(i, j) = VekMathPoint(Round(kSide * u), Round(kSide * v), Round(kStep * height));
    }
  const VekKnotVector knots = MakeKnots(degree, lines, folds);
  return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
}

double GetLength(VekIntersectionSurSur& op) {  // of all curves
  double length = 0;
  while (op.NextCurve())
    length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op.GetEdgeCurve()))->GetLength();
  return length;
}

}  // namespace

// Marches went to and fro along the shared ridge without an end.
TEST(HyparRoofs, ShareARidgeAndASquare) {
  const TestModel m;
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, MakeRoof(m, 2, {0, 2, 3, 1, 1, 1, 2, 3, 3, 2, 1, 3, 0, 2, 2, 1}),
                            MakeRoof(m, 1, {3, 0, 1, 2, 1, 3, 1, 3, 0, 2, 1, 1, 3, 2, 2, 0}), VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_NEAR(GetLength(*op), 6033.56, 1);
}

// One line leads across a square, between two corners at which shared borders end. It was taken for a part of these.
TEST(HyparRoofs, CrossBetweenSharedBorders) {
  const TestModel m;
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, MakeRoof(m, 1, {3, 3, 1, 2, 0, 1, 0, 3, 1, 1, 2, 1, 2, 2, 1, 0}),
                            MakeRoof(m, 2, {2, 3, 1, 0, 0, 2, 2, 1, 1, 0, 0, 1, 3, 0, 2, 2}), VekSkillRunNow));
  EXPECT_NEAR(GetLength(*op), 10127.85, 1);
}

// Squares of two roofs may be one hypar that is cut along their common side. A search went on there down to parts of a
// few resolutions.
TEST(HyparRoofs, GoOnInEachOtherAtNoCost) {
  const auto measure = [](int middle) {
    const TestModel m;
    const VekSurface* const first = MakeRoof(m, 2, {2, 1, 2, 1, 2, 0, 2, 2, 0});
    const VekSurface* const second = MakeRoof(m, 3, {0, 2, 0, 1, middle, 2, 2, 0, 2});
    return TimeOf([&] {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
    });
  };
  EXPECT_TRUE(GrowsWithin(100, measure, 1, 2));
}
