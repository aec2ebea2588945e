// Evenly spaced places of a curve on a surface and beside its borders.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "TestModel.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "pelmora/projection/VekProjectionCrvSurDisGen.h"

// Checks an operator that takes evenly spaced samples of a curve and projects them onto a surface.
// After Run, NextPoint steps through the feet, and GetPointOnSurface gives the current foot and
// the rank of its sample, counted from 0 along the curve. Curve, surface, limits and direction can
// be exchanged on one operator, followed by another Run. The last test asks for the side of a
// border as well, which comes as a signed number with each foot.
TEST(SamplesOnSurfaces, AllFeetWithTheirRanks) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const cylinder = factory->CreateCylinder(axis, 10, -50, 50, 0, 2 * std::acos(-1.0));
  VekCurve* const line = factory->CreateLine(VekMathPoint(-30, 20, 0), VekMathPoint(30, 20, 5));
  // Six steps make seven samples, as both ends belong to them.
  VekProjectionCrvSurDisGen op(factory, model.newest, line, nullptr, cylinder, nullptr, 6);
  op.Run();
  EXPECT_EQ(op.GetSampling().Size(), 7);
  int rank, count = 0;
  // No foot is current before the first NextPoint.
  EXPECT_FALSE(op.GetPointOnSurface(rank));
  while (op.NextPoint()) {  // the nearest and the farthest foot of each
    const VekMathPoint foot = op.GetPointOnSurface(rank)->GetMathPoint();
    // Feet come in the order of the samples, two for each: counts 0 and 1 belong to rank 0, 2 and
    // 3 to rank 1.
    EXPECT_EQ(rank, count++ / 2);
    const VekMathPoint p(-30 + 10 * rank, 20, 5 * rank / 6.);
    // Zero when foot and sample are in line with the axis, on whichever side of it the foot is.
    EXPECT_NEAR(std::fabs(foot[0] * p[1] - foot[1] * p[0]), 0, 1e-6);
    EXPECT_NEAR(foot[2], p[2], 1e-9);
  }
  EXPECT_EQ(count, 14);
  const VekMathDirection along(0, 1, 0);
  op.SetDirection(&along);
  op.Run();
  // Samples stand at x = -30 + 10 * rank, and along y only those with x from -10 to 10 meet the
  // radius of 10: ranks 2, 3 and 4. This call just fetches the rank.
  for (count = 0; op.NextPoint(); ++count) {
    op.GetPointOnSurface(rank);
    EXPECT_TRUE(rank >= 2 && rank <= 4) << rank;
  }
  // Rank 3 gives two feet, and the touching ranks 2 and 4 at least one each, however rounding
  // splits them.
  EXPECT_GE(count, 4);  // it touches the cylinder at two of them
}

// The second line is longer, and the second plane lies elsewhere. A part that was asked for stays.
TEST(SamplesOnSurfaces, OneOperatorForManyCurves) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  const auto makePlane = [&](double from, double to) {
    VekPlane* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
    plane->SetLimits(VekSurLimits(plane->CreateParam(from, from), plane->CreateParam(to, to)));
    return plane;
  };
  VekLine* const lines[] = {factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(10, 0, 5)),
                            factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(80, 0, 5))};
  VekProjectionCrvSurDisGen op(factory, model.newest, lines[0], nullptr, makePlane(-20, 20), nullptr, 4);
  // Runs again and returns the largest x of the feet, or -1 when there are none.
  const auto reach = [&] {
    op.Run();
    int rank;
    double farthest = -1;
    while (op.NextPoint()) farthest = std::max(farthest, op.GetPointOnSurface(rank)->GetMathPoint()[0]);
    return farthest;
  };
  EXPECT_NEAR(reach(), 10, 1e-9);
  op.SetCurve(lines[1]), op.SetSurface(makePlane(-100, 100));
  // 80 needs both changes: limits kept from the first line would end at 10, and the first plane
  // ends at 20.
  EXPECT_NEAR(reach(), 80, 1e-9);
  const VekCrvLimits part(lines[1]->CreateParam(0), lines[1]->CreateParam(4));
  // The order matters: the limits are set first and must outlast the change of curve, or the
  // answer would be 10.
  op.SetLimits(&part), op.SetCurve(lines[0]);
  EXPECT_NEAR(reach(), 4, 1e-9);
}

// A line crosses a square: each border tells on which side of it every sample lies, inside alike for all four.
TEST(SamplesOnSurfaces, SidesOfBorders) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  VekSurface* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const VekSurLimits square(plane->CreateParam(0, 0), plane->CreateParam(100, 100));
  plane->SetLimits(square);
  const VekMathPoint low = plane->EvalPoint(plane->CreateParam(-50, 50)),
                     high = plane->EvalPoint(plane->CreateParam(50, 50));
  const VekMathPoint right = plane->EvalPoint(plane->CreateParam(150, 50));
  int inside[2];
  for (const bool isHigh : {false, true}) {
    // Both lines run from outside to inside, at u = -50, 0, 50 or 150, 100, 50, so rank 1 is on
    // the border asked for and rank 2 is within the square.
    VekCurve* const line = isHigh ? factory->CreateLine(right, high) : factory->CreateLine(low, high);
    VekProjectionCrvSurDisGen op(factory, model.newest, line, nullptr, plane, &square, 2);
    op.SetDeepAdmissibleAnal(isHigh ? VekProjCrvSurDisAdmHighU : VekProjCrvSurDisAdmLowU);
    const int before = factory->GetNumberOfObjects();
    op.Run();
    // The run itself must leave no new geometry in the factory; it is checked before points are
    // fetched.
    EXPECT_EQ(factory->GetNumberOfObjects(), before);
    // Starts at 0, which fails the checks below if a sample gets no foot.
    int positions[3] = {}, rank, position;
    while (op.NextPoint()) {
      ASSERT_TRUE(op.GetPointOnSurfaceAdm(rank, position));
      positions[rank] = position;
    }
    EXPECT_EQ(std::abs(positions[0]), 2);
    EXPECT_EQ(std::abs(positions[1]), 1);  // on the border
    EXPECT_EQ(positions[2], -positions[0]);
    inside[isHigh] = positions[2];
  }
  // The sign for inside must not depend on whether the border is the low or the high one.
  EXPECT_EQ(inside[0], inside[1]);
}
