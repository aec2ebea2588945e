// Marks at the limits of curves and surfaces.
#include <gtest/gtest.h>

#include <cmath>

#include "TestModel.h"
#include "VekCone.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/curve_tools/VekCreateBounding.h"

// The line is bounded at parameters 2 and 5. Each end must yield a cone with its apex on the curve
// point, reaching from 0.025 to 0.5 in its second parameter.
TEST(Bounding, ConesOpenAwayFromTheCurve) {
  const TestModel m;
  for (const VekMathDirection& direction : {VekMathDirection(1, 0, 0), VekMathDirection(1, 2, -2)}) {
    VekLine* const line = m.factory->CreateLine({1, 1, 1}, direction);
    VekGeometry* ends[2];
    CreateBoundingOnCurve(m.factory, line, VekCrvLimits(line->CreateParam(2), line->CreateParam(5)), ends[0], ends[1]);
    for (const int i : {0, 1}) {
      ASSERT_TRUE(ends[i]);
      const auto* const cone = static_cast<const VekCone*>(ends[i]);
      VekMathPoint apex;
      cone->GetApex(apex);
      const VekMathPoint at = line->EvalPoint(line->CreateParam(i ? 5 : 2));
      EXPECT_NEAR(apex.DistanceTo(at), 0, 1e-9);
      double u0, v0, u1, v1;
      cone->GetLimits().GetExtremities(u0, v0, u1, v1);
      EXPECT_NEAR(v0, 0.025, 1e-9);
      EXPECT_NEAR(v1, 0.5, 1e-9);
      // Two rim points half the angular range apart are tried, because a single one could also lie
      // on the right side of a tilted cone. The sign turns the axis round at the start, so that
      // the cone there must open towards parameters below 2, and the one at the end beyond 5.
      for (const double u : {u0, (u0 + u1) / 2})
        EXPECT_GT((cone->EvalPoint(cone->CreateParam(u, v1)) - at) * direction * (i ? 1 : -1), 0.4);
    }
  }
}

TEST(Bounding, SidesOfASurface) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane({0, 0, 0}, VekMathVector(1, 0, 0), {0, 1, 0}));
  const VekSurLimits limits(plane->CreateParam(0, 0), plane->CreateParam(1, 2));
  VekGeometry* sides[4];
  CreateBoundingOnSurf(m.factory, plane, limits, sides[0], sides[1], sides[2], sides[3]);
  // Rows follow the order of the output arguments: low u, high u, low v, high v. Each holds the
  // start and then the end, running towards the growing parameter.
  const double expected[4][4] = {{0, 0, 0, 2}, {1, 0, 1, 2}, {0, 0, 1, 0}, {0, 2, 1, 2}};
  for (int i = 0; i < 4; ++i) {
    ASSERT_TRUE(sides[i]);
    VekSurParam start, end;
    static_cast<const VekPLine*>(sides[i])->GetStartPoint(start);
    static_cast<const VekPLine*>(sides[i])->GetEndPoint(end);
    const double found[] = {start.GetParamU(), start.GetParamV(), end.GetParamU(), end.GetParamV()};
    for (int k = 0; k < 4; ++k) EXPECT_EQ(found[k], expected[i][k]) << "side " << i;
  }
}
