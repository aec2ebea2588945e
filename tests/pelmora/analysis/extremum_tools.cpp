// Extreme distances in one call.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekNurbsCurve.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekExtremumTools.h"

// All forms of a tool in one callable.
#define TOOL(name) [](auto&&... arguments) { return VekExtremumTools::name(arguments...); }

// A circle of radius 10 and a line that passes it at a distance of 15, from -5 to 32.
TEST(ExtremumTools, ALineBesideACircle) {
  TestModel model;
  VekCurve* const circle = model.factory->CreateCircle(10, VekMathPlane(), 0, Vek2PI);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-5, 25, 0), VekMathPoint(32, 25, 0));
  const VekCrvLimits on = line->GetLimits(), round = circle->GetLimits();
  // Counted before the calls, to show below that the tools leave no new objects in the factory.
  const int before = model.factory->GetNumberOfObjects();
  VekRawColldouble distances, onLine, onCircle;
  VekRawCollint kinds;
  // The lists count from 1. A place on the line is the length from its start, so 5 is x = 0, and a
  // place on the circle is an arc length, hence 10 * angle. The sizes are asserted first because
  // the entries are read next.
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
  expect(ask(TOOL(GetMinDistance)), 15, 5, VekPIBY2);
  // The farthest pair is the line's end at (32, 25), 37 from its start, and the point of the
  // circle opposite to it as seen from the centre: 40.61 + 10 = 50.61.
  expect(ask(TOOL(GetMaxDistance)), far + 10, 37, VekPI + std::atan2(25, 32));
  expect(ask(TOOL(GetLocalMinDistances), kinds), 15, 5, VekPIBY2);
  EXPECT_EQ(ask(TOOL(GetLocalMaxDistances), kinds), S_OK);
  const int maxima = distances.Size();
  EXPECT_EQ(ask(TOOL(GetLocalExtremumDistances), kinds), S_OK);
  // The number of local maxima is left open, but the list of all extrema must have just the one
  // minimum more.
  EXPECT_TRUE(maxima > 0 && distances.Size() == maxima + 1) << maxima << " " << distances.Size();
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  EXPECT_EQ(
      VekExtremumTools::GetMinDistance(model.factory, nullptr, line, on, circle, round, distances, onLine, onCircle),
      E_INVALIDARG);
  // The lists still held results from the calls before, so a refused call has to empty them.
  EXPECT_EQ(distances.Size() + onLine.Size() + onCircle.Size(), 0);
}

// Part of an ellipse with semi-axes 20 and 10, seen from below: the distance has one minimum, at the apex, and one
// maximum, where y is 4.
TEST(ExtremumTools, APointBelowAnArch) {
  using Tools = VekExtremumTools;
  TestModel model;
  // The squared distance is 544 + 240 q - 300 q q with q the sine of the angle. It is largest at q
  // = 0.4, where y is 4 and the square is 592. The second such place, at an angle of 2.73, lies
  // beyond the end at 0.75 pi = 2.36.
  VekCurve* const arch = model.factory->CreateEllipse(20, 10, VekMathPlane(), 0, 0.75 * VekPI);
  const VekCrvLimits limits = arch->GetLimits();
  VekFrFNurbsMultiForm form(arch, &limits, VekGetDefaultTolerance());
  // Parameters found on the form are checked on this curve, since they need not be those of the
  // ellipse.
  const VekCurve* const spline = form.ConvertToNurbsCurve(model.factory);
  const VekMathPoint point(0, -12, 0);
  const int before = model.factory->GetNumberOfObjects();
  VekRawColldouble distances, params;
  VekRawCollint kinds;
  // In natures 1 is a minimum and 4 a maximum. hasKinds is false for the tools that do not fill
  // kinds, which may then hold entries of another call.
  const auto expect = [&](int status, const VekCurve* curve, const std::vector<int>& natures, bool hasKinds) {
    EXPECT_EQ(status, S_OK);
    const int n = static_cast<int>(natures.size());
    ASSERT_TRUE(distances.Size() == n && params.Size() == n && (!hasKinds || kinds.Size() == n)) << distances.Size();
    for (int i = 1; i <= n; ++i) {
      const bool isMinimum = natures[static_cast<size_t>(i - 1)] == 1;
      EXPECT_NEAR(distances[i], isMinimum ? 22 : std::sqrt(592), 1e-9);
      EXPECT_NEAR(curve->EvalPoint(curve->CreateParam(params[i])).GetY(), isMinimum ? 10 : 4, 1e-4);
      EXPECT_TRUE(!hasKinds || kinds[i] == natures[static_cast<size_t>(i - 1)]);
    }
  };
  const auto ask = [&](auto tool, const std::vector<int>& natures, auto&... more) {
    expect(tool(model.factory, model.newest, point, arch, limits, distances, params, more...), arch, natures,
           sizeof...(more) > 0);
    expect(tool(model.factory, model.newest, point, &form, distances, params, more...), spline, natures,
           sizeof...(more) > 0);
  };
  ask(TOOL(GetMinDistance), {1});
  ask(TOOL(GetMaxDistance), {4});
  ask(TOOL(GetLocalMinDistances), {1}, kinds);
  ask(TOOL(GetLocalMaxDistances), {4}, kinds);
  // The minimum is expected first, although the maximum comes earlier along the arch.
  ask(TOOL(GetLocalExtremumDistances), {1, 4}, kinds);
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  VekFrFNurbsMultiForm* const none = nullptr;
  EXPECT_EQ(Tools::GetLocalMinDistances(model.factory, model.newest, point, none, distances, params, kinds),
            E_INVALIDARG);
  EXPECT_EQ(distances.Size() + params.Size() + kinds.Size(), 0);
}
