// Loops much smaller than a patch, interruption, errors, and recorded runs of surface intersections.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekNurbsSurface.h"
#include "VekOzmInputError.h"
#include "VekSphere.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// 100 wide and high, with bumps as large as its patches.
VekNurbsSurface* MakeBumps(const TestModel& m, double width) {
  return MakeSplineSurface(
      m.factory,
      [&](double u, double v) {
        return VekMathPoint(100 * u * m.s, 100 * v * m.s, 6 * std::sin(19 * u) * std::cos(17 * v) * m.s);
      },
      width, width, 13, 13);
}

VekSphere* MakeSphere(const TestModel& m, const VekMathPoint& centre, double radius) {
  const VekMathAxis axis(centre, {0.36, 0.48, 0.8}, {0.8, -0.6, 0}, {0.48, 0.64, -0.6});
  return m.factory->CreateSphere(axis, radius);
}

TEST(SurfaceSurface, SmallLoopsAreFound) {
  for (const double width : {1., 100.}) {  // knots from 0 to 1 on geometry of model size, too
    const TestModel m;
    VekNurbsSurface* const bumps = MakeBumps(m, width);
    // Inside a patch, on the corner of four, and in the corner of the surface, where a quarter is left.
    const struct { double u, v, share; } cases[] = {{0.4321, 0.7654, 1}, {0.313, 0.87, 1}, {0.5, 0.3, 1}, {0, 0, 0.25}};
    for (const auto& [u, v, share] : cases) {
      SCOPED_TRACE(testing::Message() << "knots to " << width << ", at " << u << " " << v);
      constexpr double kRadius = 0.05;  // a patch is 10 wide
      VekSphere* const sphere = MakeSphere(m, bumps->EvalPoint(bumps->CreateParam(u * width, v * width)), kRadius);
      VekIntersectionSurSurGen op(m.factory, m.newest, bumps, sphere);
      op.Run();
      double length = 0;
      while (op.NextCurve()) {
        VekSurSurResultCurve* curve = nullptr;
        op.GetCurveData(curve);
        length += curve->GetApproximateLength();
      }
      EXPECT_NEAR(length, Vek2PI * kRadius * share, 0.02 * kRadius);
      EXPECT_EQ(op.GetNumberOfPoints(), 0);
    }
  }
}

TEST(SurfaceSurface, InterruptionLeavesNothing) {
  const TestModel m;
  VekNurbsSurface* const bumps = MakeBumps(m, 100);
  VekIntersectionSurSurGen op(m.factory, m.newest, bumps, MakeSphere(m, VekMathPoint(50, 50, 0), 30));
  for (const int calls : {0, 20}) {  // at once, and in the middle of the work
    static int left;
    left = calls;
    op.EnableInterrupt([](int, int) -> unsigned char { return left-- <= 0; });
    EXPECT_THROW(op.Run(), VekOzmInputError::ThrowSmartPtr);
    EXPECT_EQ(op.GetNumberOfCurves(), 0);
  }
  op.EnableInterrupt(nullptr);
  op.Run();
  EXPECT_GT(op.GetNumberOfCurves(), 0);
}

TEST(SurfaceSurface, IsRecordedAndCompared) {
  CheckReplay("VekIntersectionSurSur", [](bool first) {
    const TestModel m;
    VekCylinder* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
    VekIntersectionSurSurGen op(m.factory, m.newest, cylinder, MakeSphere(m, VekMathPoint(8, 1, first ? 0 : 1), 5));
    op.Run();
    EXPECT_GT(op.GetNumberOfCurves(), 0);
  });
}

}  // namespace
