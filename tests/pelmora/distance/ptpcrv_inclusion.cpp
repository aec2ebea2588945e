// Places of a surface on curves that lie on it.

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSetOfSurParams.h"
#include "pelmora/distance/VekInclusionPtPCrvCx2.h"

namespace {

struct Model : TestModel {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // Parameters on this plane are lengths, so the distances in the tables can be worked out in the
  // two coordinates.
  VekPCurve* Line(double u0, double v0, double u1, double v1) {
    return factory->CreatePLine(plane->CreateParam(u0, v0), plane->CreateParam(u1, v1), plane);
  }
  VekPCurve* Circle(double radius) {
    return factory->CreatePCircle(radius, plane->CreateParam(0, 0), 0, Vek2PI, plane);
  }
};

}  // namespace

// Circles and lines have known distances: what counts is one solution for each passage, the nearest first.
TEST(InclusionOnSurface, OnePassageIsOneSolution) {
  Model m;
  // With this factor the point (9 * root, 9 * root) is 9 from the centre, hence 1 inside the
  // circle of radius 10.
  const double root = std::sqrt(0.5);
  const struct {
    const char* name;
    VekPCurve* curve;
    double u, v, tolerance;
    std::vector<double> distances;
    // The side is 1 to the left of the curve's direction and -1 to the right: above a line that
    // runs along u it is 1, and so it is inside the circle, which runs anticlockwise. Where
    // nothing is found the value is not looked at.
    int side;  // of the first
  } cases[] = {
      {"beside a line", m.Line(0, 0, 10, 0), 4, 0.5, 1, {0.5}, 1},
      {"on its other side", m.Line(0, 0, 10, 0), 4, -0.5, 1, {0.5}, -1},
      {"before its start", m.Line(0, 0, 10, 0), -3, 4, 5.5, {5}, 1},
      {"too far from a line", m.Line(0, 0, 10, 0), 4, 0.5, 0.4, {}, 0},
      {"inside a circle", m.Circle(10), 9 * root, 9 * root, 1.5, {1}, 1},
      {"at its closing point, at both ends", m.Circle(10), 10, 0, 1e-3, {0, 0}, 1},
      {"anywhere, however far", m.Circle(10), 30, 40, 1e13, {40}, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekInclusionPtPCrvCx2 op(m.factory, m.newest, m.plane->CreateParam(c.u, c.v), c.curve, &c.tolerance);
    EXPECT_EQ(op.Run(), 0);
    ASSERT_EQ(op.GetNumberOfPoints(), static_cast<int>(c.distances.size()));
    for (const double expected : c.distances) {
      ASSERT_TRUE(op.NextPoint());
      EXPECT_NEAR(op.GetDistance(), expected, 1e-9);
      // Solutions as near as the first are checked for their side as well, so at the closing point
      // of the circle both are.
      if (expected == c.distances[0]) {
        EXPECT_EQ(op.GetSide(), c.side);
      }
    }
    EXPECT_FALSE(op.NextPoint());
    // Asked twice, since a cursor that has run out has to stay there and not begin again.
    EXPECT_FALSE(op.NextPoint());
  }
}

// On a cylinder in space a seam joins what lies apart in the plane: that is no passage.
TEST(InclusionOnSurface, MeasuresInSpaceButStaysOnItsSideOfASeam) {
  Model m;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  const double seam = 10 * Vek2PI, tolerance = 1e-2;
  VekPCurve* const ruling = m.factory->CreatePLine(tube->CreateParam(seam, -5), tube->CreateParam(seam, 5), tube);
  // Both places are 5e-3 from the ruling in space, within the tolerance of 1e-2. In the parameter
  // plane the first is just as near, while the second is almost a whole turn away, so just the
  // first is a passage.
  const double places[] = {seam - 5e-3, 5e-3};
  for (int i = 0; i < 2; ++i) {
    VekInclusionPtPCrvCx2 op(m.factory, m.newest, tube->CreateParam(places[i], 1), ruling, &tolerance);
    op.SetTolerance3D();
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), i == 0 ? 1 : 0);
    if (op.NextPoint()) {
      EXPECT_NEAR(op.GetDistance(), 5e-3, 1e-8);
    }
  }
}

// The circle lacks the arcs at which limits of a spline end.
TEST(InclusionOnSurface, TakesLimitsOfAnotherCurveByTheirValues) {
  Model m;
  VekMathSetOfPointsND points(2);
  for (int i = 0; i < 12; ++i) points.AddPoint(std::vector<double>{10. * i, i % 2 * 5.}.data());
  const VekPCurve* const spline = m.factory->CreatePSpline(points, 0, 1, m.plane);
  // The points of the spline are about 11.2 apart, so 15 and 60 fall into inner arcs. A limit
  // carries the arc and the place in it besides its value, and the circle can use just the value:
  // of 7.5, 30 and 67.5, 30 alone is inside.
  const VekCrvLimits limits(spline->CreateParam(15), spline->CreateParam(60));
  const double tolerance = 1e-3;
  for (const double angle : {0.25, 1., 2.25}) {  // parameters 7.5, 30 and 67.5
    VekInclusionPtPCrvCx2 op(m.factory, m.newest, m.plane->CreateParam(30 * std::cos(angle), 30 * std::sin(angle)),
                             m.Circle(30), &tolerance, limits);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), angle == 1) << angle;
  }
  // Nor do they end where another curve has the same place of the same arc.
  VekMathSetOfPointsND apart(2);
  for (int i = 0; i < 12; ++i) apart.AddPoint(std::vector<double>{0, 30. * i}.data());
  const VekPCurve* const straight = m.factory->CreatePSpline(apart, 0, 1, m.plane);
  // The arc and local parameter of the low limit, carried over to points 30 apart: arc 2 with a
  // local 4, for instance, would give 34. As a plain value that lies between 15 and 60, so the
  // place counts.
  const double same = 30 * (limits.GetLow().GetArc() - 1) + limits.GetLow().GetLocalParam();
  VekInclusionPtPCrvCx2 op(m.factory, m.newest, m.plane->CreateParam(0, same), straight, &tolerance, limits);
  op.Run();
  EXPECT_EQ(op.GetNumberOfPoints(), 1);
}

TEST(InclusionOnSurface, IsRecordedAndCompared) {
  CheckReplay("VekInclusionPtPCrv", [](bool first) {
    Model m;
    const double tolerance = 2;
    // The two inputs are about 0.99 inside and 1.51 outside the circle, both within the tolerance
    // of 2 but with different results to record.
    VekInclusionPtPCrvCx2 op(m.factory, m.newest, m.plane->CreateParam(first ? 9 : 11.5, 0.5), m.Circle(10),
                             &tolerance);
    op.Run();
    EXPECT_GT(op.GetNumberOfPoints(), 0);
  });
}
