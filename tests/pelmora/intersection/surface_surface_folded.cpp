// Sheets folded from flat walls: what they share and where they cross follows from their polygons.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekCrvLengths.h"

namespace {

// Where a drawing is put, and how many decimals of its places are typed.
struct Position {
  VekMathPoint origin;
  VekMathVector x, y;
  int decimals;

  VekMathPoint Put(double u, double v, double w) const {
    VekMathPoint place = origin + u * x + v * y + w * (x ^ y);
    const double unit = std::pow(10, decimals);
    for (int i = 0; i < 3; ++i) place[i] = std::round(place[i] * unit) / unit;
    return place;
  }
};

std::vector<Position> MakePositions() {
  std::vector<Position> positions;
  std::mt19937 random(7);
  for (const int decimals : {3, 4, 6, 9})
    for (int i = 0; i < 6; ++i) {
      const double a = i ? 0.01 * static_cast<double>(random() % 628) : 0, b = 0.37 * i;
      const VekMathVector x(std::cos(a), std::sin(a), 0);
      positions.push_back({VekMathPoint(12, i == 5 ? 5e5 : 34, 56), x,
                           std::cos(b) * VekMathVector(-x[1], x[0], 0) + std::sin(b) * VekMathVector(0, 0, 1),
                           decimals});
    }
  return positions;
}

struct Found {
  double border = 0, lines = 0;  // their lengths
};

Found Measure(const TestModel& m, VekIntersectionSurSur& op) {
  const auto measure = [&](VekEdgeCurve* edge) {
    EXPECT_NE(edge, nullptr);
    return edge ? std::unique_ptr<VekCrvLengths>(VekCreateVekCrvLengths(m.newest, edge, VekSkillRunNow))
                      ->GetCurveLength()
                : 0;
  };
  Found found;
  while (op.NextSurface()) {
    short *sides, senses[2];
    const VekListPtrVekEdgeCurve borders = op.GetSurfaceBoundaries(&sides, &senses[0], &senses[1]);
    for (int i = 1; i <= borders.Size(); ++i) found.border += measure(borders[i]);
  }
  while (op.NextCurve()) found.lines += measure(op.GetEdgeCurve());
  return found;
}

}  // namespace

// Two frames of square tubes, mitred at their corners, lie across each other like a grid: they share a square on top
// and one below wherever their tubes cross, and cross in four upright lines there.
TEST(FoldedSheets, FramesShareWhereTheirTubesCross) {
  const TestModel m;
  constexpr double kTube = 20;
  for (const Position& position : MakePositions()) {
    SCOPED_TRACE(testing::Message() << position.decimals << " decimals, x " << position.x[0]);
    const auto makeFrame = [&](double u, double v) {  // half of its outer sizes
      VekMathGridOfPoints places(5, 5);
      for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 5; ++j) {
          const double in = j == 1 || j == 2 ? kTube : 0, up = j == 2 || j == 3 ? kTube : 0;
          places(i, j) =
              position.Put((i == 1 || i == 2 ? 1 : -1) * (u - in), (i == 2 || i == 3 ? 1 : -1) * (v - in), up);
        }
      return m.factory->CreateNurbsSurface(MakeKnots(1, {0, 2 * u, 2 * u + 2 * v, 4 * u + 2 * v, 4 * u + 4 * v}),
                                           MakeKnots(1, {0, kTube, 2 * kTube, 3 * kTube, 4 * kTube}), 0, places,
                                           nullptr);
    };
    VekSurface *const wide = makeFrame(300, 100), *const tall = makeFrame(130, 250);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wide, tall, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 8);
    EXPECT_EQ(op->GetNumberOfCurves(), 16);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    const Found found = Measure(m, *op);
    EXPECT_NEAR(found.border, 8 * 4 * kTube, 0.1);
    EXPECT_NEAR(found.lines, 16 * kTube, 0.1);
  }
}

// Ducts of one height, whose sides are round, cross: their floors and lids are flat and shared.
TEST(FoldedSheets, RoundedDuctsShareFloorAndLid) {
  const TestModel m;
  constexpr double kHeight = 100, kBulge = 10;
  for (const Position& position : MakePositions()) {
    SCOPED_TRACE(testing::Message() << position.decimals << " decimals, x " << position.x[0]);
    const auto makeDuct = [&](double width, bool isAcross) {
      const double half = width / 2;
      const std::array<double, 2> section[] = {
          {-half, 0},      {0, 0},       {half, 0},        {half + kBulge, kHeight / 2},
          {half, kHeight}, {0, kHeight}, {-half, kHeight}, {-half - kBulge, kHeight / 2},
          {-half, 0}};
      VekMathGridOfPoints poles(9, 2);
      for (int i = 0; i < 9; ++i)
        for (const int j : {0, 1}) {
          const double along = j ? 500 : -500, across = section[i][0];
          poles(i, j) = position.Put(isAcross ? -across : along, isAcross ? along : across, section[i][1]);
        }
      return m.factory->CreateNurbsSurface(
          MakeKnots(2, {0, width, width + kHeight, 2 * width + kHeight, 2 * width + 2 * kHeight}, {2, 2, 2}),
          MakeKnots(1, {-500, 500}), 0, poles, nullptr);
    };
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, makeDuct(200, false), makeDuct(150, true), VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
    EXPECT_EQ(op->GetNumberOfCurves(), 4);
    EXPECT_NEAR(Measure(m, *op).border, 2 * (2 * 200 + 2 * 150), 0.1);
  }
}

// Each patch of a smooth roof is as good as flat, but its cut follows the roof, not these patches.
TEST(FoldedSheets, AreNoSmoothSurfaces) {
  const TestModel m;
  constexpr int kPatches = 60;
  std::vector<double> knots;
  for (int i = 0; i <= kPatches; ++i) knots.push_back(i);
  constexpr double kRadius = 300;
  const auto makeRoof = [&] {
    VekMathGridOfPoints poles(kPatches + 2, 2);
    for (int i = 0; i < kPatches + 2; ++i)
      for (const int j : {0, 1}) {
        const double from = std::max(i - 1, 0), to = std::min(i, kPatches);  // the knots whose blossom the pole is
        poles(i, j) = VekMathPoint((from + to) / 2, 50. * j, from * to / (2 * kRadius));
      }
    return m.factory->CreateNurbsSurface(MakeKnots(2, knots), MakeKnots(1, {0, 50}), 0, poles, nullptr);
  };
  VekMathGridOfPoints corners(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint(-10 + 100 * i, 10 + 30 * i, j ? 20 : -20);
  VekSurface* const wall =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100}), MakeKnots(1, {0, 40}), 0, corners, nullptr);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, makeRoof(), wall, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  const VekEdgeCurve* const cut = op->GetEdgeCurve();
  for (int i = 0; i <= 200; ++i) {
    VekCrvParam at;
    at.SetParam(i / 200., cut->GetLimits());
    const VekMathPoint place = cut->EvalPoint(at);
    EXPECT_NEAR(place[2], place[0] * place[0] / (2 * kRadius), 1e-4);
  }
}
