// What other families use of the curve-surface intersection: the view of a curve by its arcs, and the feet of a curve
// on a surface as a system to be marched.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekError.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekCrvSurMarchingSystem.h"
#include "pelmora/intersection/VekTrySetLimits.h"
#include "pelmora/intersection/VekVirtualCurve.h"

namespace {
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
}

TEST(VirtualCurve, LeavesOutWhatIsExcluded) {
  TestModel model;
  VekLine* line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0));
  VekVirtualCurve curve(model.factory, model.newest, line);
  std::vector<VekMathInterval> free;
  // -1 says that nothing is excluded at all, so the list need not be read. It differs from 0,
  // which means that nothing is left.
  EXPECT_EQ(curve.SplitByExcludedRanges(1, 0, 10, free), -1);
  curve.AddExcludedRange({1, 2}, {1, 4}), curve.AddExcludedRange({1, 3}, {1, 5}),
      curve.AddExcludedRange({1, 8}, {1, 20});
  // The first two ranges overlap and count as one from 2 to 5, and the third reaches past the
  // asked end at 10. So 0 to 2 and 5 to 8 remain.
  ASSERT_EQ(curve.SplitByExcludedRanges(1, 0, 10, free), 2);
  EXPECT_DOUBLE_EQ(free[0].GetMax(), 2);
  EXPECT_DOUBLE_EQ(free[1].GetMin(), 5);
  EXPECT_DOUBLE_EQ(free[1].GetMax(), 8);
  // 8.5 to 9 lies wholly within the range from 8 to 20.
  EXPECT_EQ(curve.SplitByExcludedRanges(1, 8.5, 9, free), 0);
  // Even the same line drops the ranges when it is set again.
  curve.SetCurve(line);  // another search begins
  EXPECT_EQ(curve.SplitByExcludedRanges(1, 0, 10, free), -1);
}

TEST(VirtualCurve, FindsPointsAndBoxes) {
  TestModel model;
  VekCircle* circle = model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(1, 2, 3), kX, kY));
  VekVirtualCurve curve(model.factory, model.newest, circle);
  EXPECT_TRUE(curve.IsCircle());
  VekVirtualCurveParam at;
  ASSERT_NE(curve.ProjectPoint(VekMathPoint(1, 7, 3), at, false), 0);
  // The point lies a quarter turn from the start, and the parameter is arc length: 5 * pi / 2.
  EXPECT_NEAR(curve.GetGlobalParam(at), 2.5 * VekPI, 1e-9);
  // The centre is equally far from the whole circle, so no single foot exists.
  EXPECT_EQ(curve.ProjectPoint(VekMathPoint(1, 2, 3), at, false), 0);
  VekMathBox box;
  EXPECT_TRUE(curve.GetBoundingBox(box));
  // The circle starts at 0, so a low limit of -1 lies before it, and no box is given.
  VekCrvLimits beyond(-1, 5, circle->GetParamReference());
  curve.SetLimits(beyond);
  EXPECT_FALSE(curve.GetBoundingBox(box));
  VekError* error = nullptr;
  VekTrySetLimits(circle, VekCrvLimits(-1e9, 5, circle->GetParamReference()), error);
  EXPECT_EQ(circle->GetLimits().GetLowParam(), 0);
  Flush(error);
}

TEST(CurveSurfaceMarch, FollowsTheCurveWhileItIsNear) {
  TestModel model;
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), kX, kY));
  // Touches the plane at a quarter turn below its centre.
  VekCircle* circle = model.factory->CreateCircle(100, VekMathPlane(VekMathPoint(0, 0, 100), kX, kZ));
  const VekMathFunctionX* x[3];
  const VekMathFunctionXY* X[3];
  circle->GetEquation(x[0], x[1], x[2]), plane->GetEquation(X[0], X[1], X[2]);
  const double steps[3] = {1, 1, 1}, reach = 0.5;
  VekCrvSurMarchingSystem system(model.newest, x[0], x[1], x[2], X[0], X[1], X[2], reach, steps, 1e-3,
                                 model.factory->GetToleranceObject(), nullptr);
  // At 150 pi, three quarters of a turn at radius 100, the circle is at its lowest point, the
  // origin of the plane. There it runs along x, so its parameter and the first one of the plane
  // grow together, while the second stays.
  const double touch = 150 * VekPI, start[3] = {touch, 0, 0}, way[3] = {1, 1, 0};
  double f[2], g;
  system.Eval(start, f), system.EvalConstraint(start, g);
  EXPECT_NEAR(std::hypot(f[0], f[1]), 0, 1e-9);
  // On the plane the distance is 0, which leaves the full square of the reach.
  EXPECT_NEAR(g, reach * reach, 1e-9);
  VekMathIntervalND domain(3);
  // One full turn of the circle, 2 pi * 100.
  domain.SetInterval(0, VekMathInterval(0, 200 * VekPI));
  domain.SetInterval(1, VekMathInterval(-200, 200)), domain.SetInterval(2, VekMathInterval(-200, 200));
  VekMathSetOfPointsND track(3);
  ASSERT_EQ(system.Solve(domain, start, way, track), 0);
  EXPECT_EQ(system.GetDiagnostic(), 8);
  const double* const last = track[track.GetNumberOfPoints() - 1];
  // The circle rises by 100 * (1 - cos a), which comes to 0.5 at a = 0.10004, about 10.004 along
  // the arc.
  EXPECT_NEAR(last[0] - touch, 100 * std::acos(1 - reach / 100), 1e-3);  // there it is that high
  // The foot lies straight below the point on the circle, here at x = 9.987.
  EXPECT_NEAR(last[1], 100 * std::sin((last[0] - touch) / 100), 1e-6);
}
