// How long curves are, and how far they stray from a line.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPointOnCurve.h"
#include "pelmora/comparison/VekDeviationLnCrvCx2.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/mass/VekCrvLength.h"

namespace {

// Two straight legs of 30 and 40 that meet in a corner; the speed jumps there.
VekCurve* CreateCorner(TestModel& m) {
  // With the middle knot at 0.2 the legs run at 30 / 0.2 = 150 and 40 / 0.8 = 50 units per
  // parameter.
  const VekMathPoint poles[] = {{}, {30 * m.s, 0, 0}, {30 * m.s, 40 * m.s, 0}};
  return m.factory->CreateNurbsCurve(MakeKnots(1, {0, 0.2, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr);
}

}  // namespace

TEST(CurveLength, IsMeasuredBetweenParameters) {
  for (const double scale : {1., 100.}) {
    TestModel m(scale);
    VekCurve *const circle = m.factory->CreateCircle(10 * scale, VekMathPlane()), *const corner = CreateCorner(m);
    // The circle's parameter is its length, so the girth is also its high parameter.
    const double turn = 20 * VekPI * scale;
    // A line over a step, of 20, that has hardly any parameters: one arc, on three patches.
    VekMathGridOfPoints poles(4, 2);
    // Treads of 30 and 20 and the riser of 20 add up to the 70 expected below. Samples at even
    // parameters would easily step over the riser.
    const double x[] = {0, 30, 30, 50}, z[] = {0, 0, 20, 20};
    for (int i = 0; i < 4; ++i)
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint(x[i] * scale, j * scale, z[i] * scale);
    VekSurface* const step =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 0.6, 0.6001, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
    VekCurve* const overStep = m.factory->CreatePLine(step->CreateParam(0, 0), step->CreateParam(1, 0), step);
    const struct {
      const VekCurve* curve;
      // The length has a sign: from turn / 2 back to turn / 4 it is -turn / 4. Equal parameters
      // give 0 and make Run return 1. On the corner, 0.1 to 0.6 takes half of the first leg, 15,
      // and 0.4 / 0.8 of the second, 20.
      double from, to, length;
      int code;
    } cases[] = {{circle, 0, turn, turn, 0},         {circle, turn / 2, turn / 4, -turn / 4, 0},
                 {circle, turn / 4, turn / 4, 0, 1}, {corner, 0, 1, 70 * scale, 0},
                 {corner, 0.1, 0.6, 35 * scale, 0},  {overStep, 1, 0, -70 * scale, 0}};
    for (const auto& c : cases) {
      VekCrvLength length(m.newest, c.curve, c.curve->CreateParam(c.from), c.curve->CreateParam(c.to), 1e-6 * scale);
      EXPECT_EQ(length.Run(), c.code);
      EXPECT_NEAR(length.GetLength(), c.length, 1e-6 * scale) << c.from << " " << c.to;
    }
    const VekPointOnCurve* const start = m.factory->CreatePointOnCurve(corner->CreateParam(0.), corner);
    const VekPointOnCurve* const end = m.factory->CreatePointOnCurve(corner->CreateParam(0.2), corner);
    // This maker takes no run mode, so Run has to come before GetLength.
    const std::unique_ptr<VekCrvLength> leg(VekCreateCrvLength(m.newest, start, end, 1e-6 * scale));
    leg->Run();
    EXPECT_NEAR(leg->GetLength(), 30 * scale, 1e-6 * scale);
  }
  // Without a configuration and a curve the maker returns null and doesn't throw.
  EXPECT_EQ(VekCreateCrvLength(nullptr, nullptr, VekCrvParam(), VekCrvParam(), 1e-3), nullptr);
}

TEST(LineCurveDeviation, IsTheLargestDistance) {
  for (const double scale : {1., 100.}) {
    TestModel m(scale);
    VekCurve *const circle = m.factory->CreateCircle(10 * scale, VekMathPlane()), *const corner = CreateCorner(m);
    const double turn = 20 * VekPI * scale;
    // The direction has length 2 on purpose of the check: distances must not depend on it. The
    // line passes 3 below the centre, so the circle's top is 10 + 3 = 13 away and its bottom 10 -
    // 3 = 7.
    const VekMathLine axis(VekMathPoint(0, -3 * scale, 0), VekMathVector(2, 0, 0));
    const struct {
      VekCurve* curve;
      // The distance is multiplied by the scale in the check, but `at` is a finished parameter:
      // turn already holds the scale, and the corner's knots don't grow. In the last case the leg
      // is parallel to the line, 3 away throughout, and the start is expected.
      double from, to, distance, at;
    } cases[] = {{circle, 0, turn, 13, turn / 4},
                 {circle, turn / 2, turn, 7, turn * 3 / 4},
                 {circle, 0, turn / 12, 8, turn / 12},
                 {corner, 0, 1, 43, 1},
                 {corner, 0, 0.1, 3, 0}};
    for (const auto& c : cases) {
      VekDeviationLnCrvCx2 deviation(m.factory, m.newest, axis, c.curve);
      deviation.SetLimits(VekCrvLimits(c.from, c.to, c.curve->GetParamReference()));
      deviation.Run();
      VekCrvParam at;
      deviation.GetParam(at);
      EXPECT_NEAR(deviation.GetDistance(), c.distance * scale, 1e-6 * scale);
      // The parameter gets a wider margin than the distance, because the distance is flat at its
      // maximum: 1e-4 along a circle of radius 10 changes it by about 5e-10.
      EXPECT_NEAR(at.GetParam(), c.at, 1e-4 * scale) << c.distance;
      EXPECT_TRUE(deviation.CheckDeviation());
    }
  }
}

// The flag makes two different runs of each operation: lengths of 70 and 65, then largest
// distances of 39 and 38.
TEST(CurveMeasures, AreReplayed) {
  CheckReplay("VekCrvLength", [](bool isFirst) {
    TestModel m;
    const VekCurve* const corner = CreateCorner(m);
    VekCrvLength(m.newest, corner, corner->CreateParam(0.), corner->CreateParam(isFirst ? 1. : 0.9), 1e-6).Run();
  });
  CheckReplay("VekDeviationLnCrv", [](bool isFirst) {
    TestModel m;
    const VekMathLine line(VekMathPoint(0, isFirst ? 1 : 2, 0), VekMathVector(1, 0, 0));
    VekDeviationLnCrvCx2(m.factory, m.newest, line, CreateCorner(m)).Run();
  });
}
