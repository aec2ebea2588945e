// Curves that touch within the resolution are no distance apart where they intersect.
#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"

TEST(DistanceOfCurves, IsNoneWhereTheyTouch) {
  TestModel m;
  // Circles of radius 2 about points of the x axis. With y as second direction they share a plane;
  // with z the second one stands upright.
  const auto circle = [&](double x, const VekMathVector& up) {
    return m.factory->CreateCircle(2, VekMathPlane(VekMathPoint(x, 0, 0), VekMathVector(1, 0, 0), up));
  };
  const VekMathVector y(0, 1, 0), z(0, 0, 1);
  // The centres are 4 plus the gap apart, so the gap is the least distance. 0.4 of the resolution
  // counts as touching, ten times as much does not.
  const double gap = 0.4 * m.factory->GetResolution();
  // Only circles in one plane, within the resolution and with the newest objects given, are told
  // to be 0 apart. Each other row changes one of these conditions and expects the true gap.
  const struct {
    VekMathVector up;
    double gap;
    bool isNewest, isNone;
  } cases[] = {{y, gap, true, true}, {y, gap, false, false}, {z, gap, true, false}, {y, 10 * gap, true, false}};
  for (const auto& c : cases) {
    VekDistanceMinCrvCrvCx2 op(m.factory, c.isNewest ? m.newest : nullptr, circle(0, y), circle(4 + c.gap, c.up));
    op.Run();
    EXPECT_NEAR(op.GetDistance(), c.isNone ? 0 : c.gap, 1e-9) << c.gap << " " << c.up[1] << " " << c.isNewest;
  }
}
