// What two smooth cells have in common, on plane quadrangles.
#include <gtest/gtest.h>

#include <array>
#include <memory>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCommonPart.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"

TEST(CommonPart, SidesOfQuadrangles) {
  const TestModel m;
  using Corners = std::array<VekMathPoint, 4>;  // around it
  const auto makeSurface = [&](const Corners& corners) -> VekSurface* {
    // The corners go around the quadrangle, but the grid counts in rows, so the third corner
    // belongs to pole (1, 1) and the fourth to (0, 1). Exchanging them would twist the surface.
    // Both parameters run from 0 to 100 whatever the size.
    VekMathGridOfPoints poles(2, 2);
    poles(0, 0) = corners[0], poles(1, 0) = corners[1], poles(1, 1) = corners[2], poles(0, 1) = corners[3];
    return m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  };
  const Corners square = {{{0, 0, 0}, {100, 0, 0}, {100, 100, 0}, {0, 100, 0}}};
  // The number of sides does not settle areOne: the last case has a side and is still not one. In
  // the third case a side of the other lies on x + y = 199 and cuts a triangle with legs of 1 off
  // the corner (100, 100). In the fourth the overlap is only 0.0015 wide. The last one leans by
  // 0.1 over 100, so the gap is 1e-3 already at x = 1.
  const struct {
    const char* name;
    Corners other;
    size_t sides;
    bool areOne;
  } cases[] = {{"the same", square, 4, true},
               {"half beside it", {{{50, 0, 0}, {150, 0, 0}, {150, 100, 0}, {50, 100, 0}}}, 4, true},
               {"a corner of a millimetre", {{{150, 49, 0}, {250, 149, 0}, {150, 249, 0}, {50, 149, 0}}}, 3, true},
               {"typed, over its side", {{{99.9985, 0, 0}, {200, 0, 0}, {200, 100, 0}, {99.9985, 100, 0}}}, 0, false},
               {"sides that part slowly", {{{0, 0, 0}, {100, 0.05, 0}, {100, 100, 0}, {0, 100, 0}}}, 4, true},
               {"leaning within the resolution", {{{0, 0, 0}, {100, 0, 9e-4}, {100, 100, 9e-4}, {0, 100, 0}}}, 4, true},
               {"leaning farther: one side", {{{0, 0, 0}, {100, 0, 0.1}, {100, 100, 0.1}, {0, 100, 0}}}, 1, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekSurface* const surfaces[] = {makeSurface(square), makeSurface(c.other)};
    const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
    const VekSurSurPair pair(m.factory, m.newest, surfaces, limits);
    // The places hold four parameters, two of the first surface and then two of the second.
    const VekCommonPart part = VekCommonPart::Find(pair, {0, 0, 0, 0}, {100, 100, 100, 100}, {50, 50, 50, 50});
    EXPECT_EQ(part.sides.size(), c.sides);
    EXPECT_EQ(part.areOne, c.areOne);
  }
}

// A surface of degree 5 that crosses a plane five times, at even distances, and is 20 resolutions away between them.
TEST(CommonPart, CellsThatCrossAtEvenDistancesAreNotOne) {
  const TestModel m;
  // These are the Bernstein coefficients of t (t - 1/4) (t - 1/2) (t - 3/4) (t - 1), whose largest
  // value, 0.00355, becomes 0.02 when multiplied by 5.64. A look at the quarters, x = 0, 25, 50,
  // 75 and 100, would find no gap at all, and the middle that is handed to Find is one of them.
  constexpr double kHeights[2][6] = {{}, {0, 0.01875, -0.040625, 0.040625, -0.01875, 0}};
  VekSurface* surfaces[2];
  for (const int side : {0, 1}) {
    VekMathGridOfPoints poles(6, 2);
    for (int i = 0; i < 6; ++i)
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint(20 * i, 100 * j, 5.64 * kHeights[side][i]);
    surfaces[side] = m.factory->CreateNurbsSurface(MakeKnots(5, {0, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  }
  const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  const VekSurSurPair pair(m.factory, m.newest, surfaces, limits);
  EXPECT_FALSE(VekCommonPart::Find(pair, {0, 0, 0, 0}, {100, 100, 100, 100}, {50, 50, 50, 50}).areOne);
}

// From a pole no way leads aside, and far from the origin rounding gives it a direction.
TEST(CommonPart, CellsWithABluntPoleHaveThreeSides) {
  const TestModel m;
  const auto makeTriangle = [&]() -> VekSurface* {
    VekMathGridOfPoints poles(2, 2);
    // Two poles in one place shrink a whole side to a point, which leaves three. The angle there
    // is about 117 degrees.
    poles(0, 0) = poles(1, 0) = VekMathPoint(0, 0, 0);
    poles(1, 1) = VekMathPoint(-50, 100, 0), poles(0, 1) = VekMathPoint(100, 0, 0);
    return m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  };
  const auto makeDome = [&]() -> VekSurface* {
    const VekMathVector x(0.6, 0.48, 0.64), y(0, 0.8, -0.6);
    return m.factory->CreateSphere(VekMathAxis({1234.567, 370.3701, -1234.567}, x, y, x ^ y), 100, 0, 3, -0.3);
  };
  const struct {
    const char* name;
    VekSurface* surfaces[2];
  } cases[] = {{"triangle", {makeTriangle(), makeTriangle()}}, {"dome", {makeDome(), makeDome()}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekSurLimits limits[] = {c.surfaces[0]->GetLimits(), c.surfaces[1]->GetLimits()};
    const VekSurSurPair pair(m.factory, m.newest, c.surfaces, limits);
    VekCommonPart::Place low, high, middle;
    for (int k = 0; k < 4; ++k) {
      const size_t i = static_cast<size_t>(k);
      // A dome has other ranges than 0 to 100, so the bounds are read from the pair.
      low[i] = pair.domain.GetMin(k), high[i] = pair.domain.GetMax(k), middle[i] = pair.domain.GetInterval(k).Middle();
    }
    const VekCommonPart part = VekCommonPart::Find(pair, low, high, middle);
    EXPECT_EQ(part.sides.size(), 3u);
    EXPECT_TRUE(part.areOne);
  }
}
