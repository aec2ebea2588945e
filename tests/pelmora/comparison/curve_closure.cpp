// Whether curves close on themselves, and how smoothly.
#include <gtest/gtest.h>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "pelmora/comparison/VekCurveClosure.h"

// Asks one closure object how smoothly a curve closes, first for a full circle, then after
// SetLimits has pulled the end back, then for two loops whose first and last poles coincide. No
// run call stands between SetLimits and the next question, so the answers must follow the new
// limits. Ends cut by 0.0011 and 0.0009 times the scale leave gaps on either side of 0.001 times
// the scale.
TEST(CurveClosure, IsToldByItsContinuity) {
  for (const double scale : {1., 100.}) {
    TestModel m(scale);
    VekCurve* const circle = m.factory->CreateCircle(10 * scale, VekMathPlane());
    const VekCrvLimits whole = circle->GetLimits();
    VekCurveClosure closure(m.factory, m.newest, circle, whole);
    EXPECT_EQ(closure.IsClosedG2(), 1);
    EXPECT_EQ(closure.IsClosedG1(), 1);
    VekCrvLimits part = whole;
    part.SetExtremities(whole.GetLowParam(), whole.GetHighParam() - 0.0011 * scale, whole.GetReference());
    closure.SetLimits(part);
    EXPECT_EQ(closure.IsClosedG0(), 0);
    EXPECT_EQ(closure.IsClosedG2(), 0);
    part.SetExtremities(whole.GetLowParam(), whole.GetHighParam() - 0.0009 * scale, whole.GetReference());
    closure.SetLimits(part);
    EXPECT_EQ(closure.IsClosedG0(), 1);

    // The kinked loop leaves along (1, 1) and returns along (1, -1), a right angle; the smooth one
    // leaves and returns along +x. These poles don't grow with the scale.
    const VekMathPoint kinked[] = {{}, {10, 10, 0}, {-10, 10, 0}, {}};
    const VekMathPoint smooth[] = {{}, {10, 0, 0}, {3, 20, 0}, {-10, 0, 0}, {}};
    for (const bool isSmooth : {false, true}) {
      const VekMathSetOfPoints poles(isSmooth ? smooth : kinked, isSmooth ? 5 : 4);
      VekCurve* const loop = m.factory->CreateNurbsCurve(MakeKnots(isSmooth ? 4 : 3, {0, 10}), 0, poles, nullptr);
      VekCurveClosure ofLoop(m.factory, loop, loop->GetLimits());
      EXPECT_EQ(ofLoop.IsClosedG2(), 0);
      EXPECT_EQ(ofLoop.IsClosedG1(), isSmooth);
      EXPECT_EQ(ofLoop.IsClosedG0(), 1);
    }
  }
}
