// Extreme distances in one call.
#include <gtest/gtest.h>

#include <cmath>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "pelmora/analysis/VekExtremumTools.h"

// A circle of radius 10 and a line that passes it at a distance of 15, from -5 to 32.
TEST(ExtremumTools, ALineBesideACircle) {
  TestModel model;
  VekCurve* const circle = model.factory->CreateCircle(10, VekMathPlane(), 0, Vek2PI);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-5, 25, 0), VekMathPoint(32, 25, 0));
  const VekCrvLimits on = line->GetLimits(), round = circle->GetLimits();
  const int before = model.factory->GetNumberOfObjects();
  VekRawColldouble distances, onLine, onCircle;
  VekRawCollint kinds;
  const auto expect = [&](int status, double distance, double place, double angle) {
    EXPECT_EQ(status, S_OK);
    ASSERT_TRUE(distances.Size() == 1 && onLine.Size() == 1 && onCircle.Size() == 1) << distances.Size();
    EXPECT_NEAR(distances[1], distance, 1e-6);
    EXPECT_NEAR(onLine[1], place, 1e-3);
    EXPECT_NEAR(onCircle[1], 10 * angle, 1e-2);
  };
  const auto ask = [&](auto tool, auto&... more) {
    return tool(model.factory, model.newest, line, on, circle, round, distances, onLine, onCircle, more...);
  };
  const double far = std::hypot(32, 25);
  expect(ask(&VekExtremumTools::GetMinDistance), 15, 5, VekPIBY2);
  expect(ask(&VekExtremumTools::GetMaxDistance), far + 10, 37, VekPI + std::atan2(25, 32));
  expect(ask(&VekExtremumTools::GetLocalMinDistances, kinds), 15, 5, VekPIBY2);
  EXPECT_EQ(ask(&VekExtremumTools::GetLocalMaxDistances, kinds), S_OK);
  const int maxima = distances.Size();
  EXPECT_EQ(ask(&VekExtremumTools::GetLocalExtremumDistances, kinds), S_OK);
  EXPECT_TRUE(maxima > 0 && distances.Size() == maxima + 1) << maxima << " " << distances.Size();
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  EXPECT_EQ(
      VekExtremumTools::GetMinDistance(model.factory, nullptr, line, on, circle, round, distances, onLine, onCircle),
      E_INVALIDARG);
  EXPECT_EQ(distances.Size() + onLine.Size() + onCircle.Size(), 0);
}
