// Distances of polylines, lines in parameter planes, steps at borders, and how surfaces bend where they touch.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "CanalBank.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekFollowLine.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathIntervalND.h"
#include "VekMathLine2D.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSurSurResultPoint.h"
#include "VekSurSurState.h"
#include "VekSurfaceCells.h"
#include "VekTolerance.h"
#include "pelmora/intersection/ClipPlaneLineToLimits.h"
#include "pelmora/intersection/CreateIntCurveFromMap.h"
#include "pelmora/intersection/FastIntersectionCrvCrv.h"
#include "pelmora/intersection/IsPointOnBorder.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekPolylineDistances.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"
#include "pelmora/intersection/VekUtilSurSurGen.h"

namespace {
// The order in which these go into a VekMathPlane matters: the first direction carries u, the
// second v. Planes built with (kY, kX) therefore have u = y and v = x, and their normal kY x kX
// points down. Parameter rows further on, such as {0, 0, 0, 10} for the place (10, 0, 0), depend
// on that.
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
}  // namespace

// The function returns the square of the distance, so the first row expects 9 for segments 3
// apart. s runs from 0 to 1 along AB and t from 0 to 1 along CD: there x = 4 of 10 gives s = 0.4,
// and y = 0 lies a quarter of the way from -1 to 3.
TEST(SurfaceSurfaceTools, DistancesOfSegments) {
  const VekMathPoint A(0, 0, 0), B(10, 0, 0);
  const struct {
    VekMathPoint C, D;
    double square, s, t;
    int status;
  } cases[] = {
      {{4, -1, 3}, {4, 3, 3}, 9, 0.4, 0.25, 0},                  // over each other
      {{12, 1, 0}, {12, 5, 0}, 5, 1, 0, 0},                      // end to end
      {{4, 2, 0}, {4, 6, 0}, 4, 0.4, 0, 0},                      // an end before the middle
      {{5, 2, 0}, {-15, 2, 0}, 4, 0, 0.25, 1},                   // side by side
      {{0.001, -0.001, 0}, {0.001, 0.001, 0}, 0, 1e-4, 0.5, 0},  // short
  };
  // Side by side, a whole stretch is equally near. The fourth row pins which pair is reported: CD
  // runs backwards from x = 5 to -15, so t = 0.25 is x = 0, which is s = 0, and status 1 marks the
  // parallel case.
  for (const auto& c : cases) {
    // The rows have no names; the pointer difference gives the index of the row that failed.
    SCOPED_TRACE(testing::Message() << &c - cases);
    // Outside the range 0 to 1, so that a result that was not written cannot pass for a right one.
    double s = -1, t = -1;
    int status = -1;
    EXPECT_NEAR(VekSegmentSegmentDistance(nullptr, A, B, c.C, c.D, VekTolerance(), &s, &t, status), c.square, 1e-12);
    EXPECT_NEAR(s, c.s, 1e-12);
    EXPECT_NEAR(t, c.t, 1e-12);
    EXPECT_EQ(status, c.status);
  }
  int status = 0;
  // A segment without length has no direction to solve for: the answer is a huge distance with
  // status 2. The call also shows that s and t may be null.
  EXPECT_GT(VekSegmentSegmentDistance(nullptr, A, A, A, B, VekTolerance(), nullptr, nullptr, status), 1e30);
  EXPECT_EQ(status, 2);
}

TEST(SurfaceSurfaceTools, DistancesOfPolylines) {
  const TestModel m;
  // The polyline is 20 long in two equal parts, and u1 counts along the whole of it from 0 to 1,
  // not within one segment: passing at x = 14 gives 14 / 20 = 0.7.
  const double first[3][3] = {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}};
  const struct {
    VekSoftwareConfiguration* configuration;
    double x;  // where the other one passes
    int withMidpoints, found;
    double distance, u1;
  } cases[] = {{m.newest, 14, 0, 1, 1, 0.7},
               {m.newest, 14, 1, 1, 1, 0.7},
               {m.newest, 23, 0, 1, std::sqrt(10), 1},  // the end counts for what lies beyond
               {nullptr, 23, 0, 0, 1e20, -1}};          // at first it did not
  // At x = 23 the nearest place is the end (20, 0, 0), which is 3 away in x and 1 in z, hence the
  // square root of 10 and u1 = 1. Without a configuration the older behaviour applies: nothing is
  // found, the distance is 1e20, and u1 and u2 hold the -1 that they start with.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    // The middle vertex lies at y = 0, straight above the first polyline or its extension, so the
    // nearest place on this one is u2 = 0.5 in each row that finds something.
    const double second[3][3] = {{c.x, -5, 1}, {c.x, 0, 1}, {c.x, 5, 1}};
    double u1 = -1, u2 = -1;
    int found = -1;
    EXPECT_NEAR(VekUtilSurSurGen::Distance(c.configuration, 3, first, 3, second, VekTolerance(), u1, u2, found,
                                           c.withMidpoints),
                c.distance, 1e-12);
    EXPECT_EQ(found, c.found);
    EXPECT_NEAR(u1, c.u1, 1e-12);
    EXPECT_NEAR(u2, c.found ? 0.5 : -1, 1e-12);
  }
}

TEST(SurfaceSurfaceTools, APolylineInACircleIsItsSagittaAway) {
  VekMathSetOfPointsND polyline(3);
  // The steps are uneven on purpose of the result: 0.2, 1.0 and 0.3. The widest chord spans 1.0,
  // so half of it, 0.5, decides the greatest distance.
  for (const double angle : {0., 0.2, 1.2, 1.5}) {
    const double point[3] = {5 + 10 * std::cos(angle), 10 * std::sin(angle), 0};
    polyline.AddPoint(point);
  }
  const double sagitta = 10 * (1 - std::cos(0.5));
  // All four vertices lie on the circle, so a comparison of vertices alone would give 0. The
  // middle of the widest chord is 10 * (1 - cos 0.5), about 1.224, away from the arc.
  EXPECT_NEAR(VekMaxDistancePolylineToCircle(nullptr, polyline, 10, {5, 0, 0}, kX, kY, kZ), sagitta, 1e-12);
  // The circle is now 2 higher. The deviation within the plane and the height are perpendicular,
  // so they add up as hypot(1.224, 2), about 2.345.
  EXPECT_NEAR(VekMaxDistancePolylineToCircle(nullptr, polyline, 10, {5, 0, 2}, kX, kY, kZ), std::hypot(sagitta, 2),
              1e-12);
}

TEST(SurfaceSurfaceTools, CurvesAreNearestToEachOther) {
  // The same figure at a hundredfold size shows whether the search depends on absolute lengths;
  // limits and expected values grow with the scale.
  for (const double scale : {1., 100.}) {
    const TestModel m(scale);
    // Seen from above, the line y = 6 crosses the circle of radius 10 at x = 8 and x = -8, since
    // 64 + 36 = 100. It passes 0.5 higher, which is the smallest distance there.
    const VekCurve* const circle = m.factory->CreateCircle(10 * scale, VekMathPlane(VekMathPoint(), kX, kY), 0, Vek2PI);
    const VekCurve* const line = m.factory->CreateLine(VekMathPoint(-20 * scale, 6 * scale, 0.5 * scale),
                                                       VekMathPoint(20 * scale, 6 * scale, 0.5 * scale));
    const auto range = [](const VekCurve* curve) {
      return VekMathInterval(curve->GetLimits().GetLowParam(), curve->GetLimits().GetHighParam());
    };
    // The circle's parameter is an arc length, so the guess is 0.5 rad times the radius; the
    // solution lies at atan(6 / 8), about 0.644 rad. The line's guess is 14 before its end, at x =
    // 6 instead of 8. Both are near the crossing at positive x, which the last check expects.
    double t = 0.5 * 10 * scale, s = range(line).GetMax() - 14 * scale;
    const double t0 = t, s0 = s;
    const auto minimize = [&](double distance) {
      return VekMinimizeCurveCurveDistance(m.newest, circle, line, range(circle), range(line), distance * scale,
                                           m.factory->GetToleranceObject(), t, s);
    };
    // The curves come no nearer than 0.5, so a limit of 0.4 must fail. The exact comparisons below
    // require that t and s keep the guesses then, which also gives the second call the same start.
    EXPECT_FALSE(minimize(0.4));
    EXPECT_EQ(t, t0);
    EXPECT_EQ(s, s0);
    ASSERT_TRUE(minimize(0.6));
    const VekMathPoint a = circle->EvalPoint(circle->CreateParam(t)), b = line->EvalPoint(line->CreateParam(s));
    EXPECT_NEAR(a.DistanceTo(b), 0.5 * scale, 1e-6 * scale);
    EXPECT_NEAR(a.GetX(), 8 * scale, 1e-4 * scale);
  }
}

TEST(SurfaceSurfaceTools, StepsAtBorders) {
  VekMathIntervalND domain(4);
  for (int i = 0; i < 4; ++i) domain.SetInterval(i, VekMathInterval(0, 10));
  const VekTolerance tolerance;
  // tiny is half of Epsg(). The four places are a lower border twice, an upper border, and the
  // middle of the interval.
  const double tiny = 0.5 * tolerance.Epsg(), x[4] = {0, 0, 10, 5};
  double step[4] = {-tiny, -4 * tiny, tiny, tiny};
  EXPECT_EQ(ClampStepAtBorders(domain, x, tolerance, step), 4);
  // Steps that leave the domain by half of Epsg() become exactly zero, at the lower and the upper
  // border alike. The second leaves by two Epsg() and is kept, so a real crossing is not hidden;
  // the fourth is just as tiny but starts inside and is kept too.
  EXPECT_EQ(std::vector<double>(step, step + 4), (std::vector<double>{0, -4 * tiny, 0, tiny}));
}

TEST(SurfaceSurfaceTools, BordersAtOlderLevels) {
  const TestModel m;
  VekMathIntervalND domain(4);
  for (int i = 0; i < 4; ++i) domain.SetInterval(i, VekMathInterval(0, 100));
  // The margin grew with the value once.
  const double x[4] = {99.99, 50, 50, 0.002};
  int sides[4];
  // The first value is 0.01 from its upper border and the last 0.002 from its lower one. Both are
  // more than the tolerance of 1e-3, so the newest level sees no border.
  EXPECT_FALSE(IsPointOnBorder(m.newest, domain, x, sides, 1e-3, 1, nullptr));
  EXPECT_TRUE(IsPointOnBorder(nullptr, domain, x, sides, 1e-3, 1, nullptr));
  // The wider margin of the old level takes in the 0.01 at the value 99.99 but not the 0.002 near
  // zero, although that is less. A margin that was merely wider would have set the fourth side as
  // well.
  EXPECT_EQ(std::vector<int>(sides, sides + 4), (std::vector<int>{1, 0, 0, 0}));
  // An angle counts more the nearer it is to a pole.
  VekSurface* const sphere = m.factory->CreateSphere(VekMathAxis(), 10);
  VekSurface* const surfaces[2] = {sphere, sphere};
  // Angles on the sphere are given as arc lengths, hence the factor 10. At the latitude acos(0.1)
  // the parallel has a tenth of the equator's radius; the second pair, with v = 0, lies on the
  // equator.
  const double nearPole[4] = {5, 10 * std::acos(0.1), 5, 0};
  // The last argument is an index into the four parameters. For 0, the u near the pole, 1e-3 in
  // space is 1e-3 / 0.1 = 1e-2 in the parameter; for 2, the u on the equator, it stays 1e-3.
  EXPECT_NEAR(VekBorderTolerance(m.newest, domain, nearPole, 1e-3, 1, surfaces, 0), 1e-2, 1e-12);
  EXPECT_NEAR(VekBorderTolerance(m.newest, domain, nearPole, 1e-3, 1, surfaces, 2), 1e-3, 1e-12);
}

TEST(SurfaceSurfaceTools, LinesInAPlane) {
  const TestModel m;
  const VekTolerance& tolerance = m.factory->GetToleranceObject();
  const VekMathLine2D line(VekMathPoint2D(0, 0), VekMathVector2D(2, 0));
  double t1 = 0, t2 = 0;
  // The lines cross at (6, 0). t1 and t2 count in multiples of each line's own vector, not in
  // lengths: 6 / 2 = 3 on the first, and 4 steps of 1 from y = -4 on the second.
  EXPECT_EQ(IntersectLines2D(m.newest, line, {VekMathPoint2D(6, -4), VekMathVector2D(0, 1)}, t1, t2, tolerance, 1e-3),
            1);
  EXPECT_NEAR(t1, 3, 1e-12);
  EXPECT_NEAR(t2, 4, 1e-12);
  // Parallel lines give 2 if they lie within the tolerance of 1e-3, as at 0.5e-3, and 0 if they
  // are farther apart, as at 2e-3. The second vector is opposite and longer, which must not
  // matter.
  for (const double away : {0.5e-3, 2e-3})
    EXPECT_EQ(
        IntersectLines2D(m.newest, line, {VekMathPoint2D(6, away), VekMathVector2D(-3, 0)}, t1, t2, tolerance, 1e-3),
        away < 1e-3 ? 2 : 0);

  const VekMathPlane frame(VekMathPoint(), kX, kY);
  VekPlane* const plane = m.factory->CreatePlane(frame);
  // The numbers are low u, low v, high u, high v: a field 10 wide and 20 high. The parameters of
  // the plane are lengths along kX and kY, as the frame of the lines is the plane's own.
  const VekSurLimits limits(0, 0, 10, 20, plane->GetParamReference());
  const struct {
    VekMathPoint2D origin;
    VekMathVector2D vector;
    double low, high;
    int state;
    double clippedLow, clippedHigh;
  } cases[] = {
      {{-5, 5}, {1, 0}, -100, 100, 1, 5, 15},       // across
      {{-5, 5}, {1, 0}, 8, 100, 1, 8, 15},          // from the inside
      {{-5, 5}, {1, 0}, 8, 9, 3, 8, 9},             // all inside
      {{-5, 5}, {1, 0}, 20, 30, 5, 20, 30},         // beyond
      {{-5, 25}, {1, 0}, -100, 100, 0, -100, 100},  // past it
      {{10, 0}, {0, 2}, -100, 100, 2, 0, 10},       // along a border
      {{0, 10}, {1, 2}, -100, 100, 1, -5 + 5, 5},   // slanted
  };
  // In the slanted row, u >= 0 asks for t >= 0 and v = 10 + 2t <= 20 for t <= 5, which is stricter
  // than u <= 10. The border row has v = 2t, so its 20 units of height are t = 0 to 10.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    // Both are input and output: they bring the stretch to be clipped and return what is left. A
    // stretch beyond the field (state 5) or a line past it (state 0) leaves them as they were, so
    // the state has to be read before they are used.
    double low = c.low, high = c.high;
    EXPECT_EQ(
        ClipPlaneLineToLimits(m.factory, m.newest, {c.origin, c.vector}, frame, plane, &limits, low, high, tolerance),
        c.state);
    EXPECT_NEAR(low, c.clippedLow, 1e-12);
    EXPECT_NEAR(high, c.clippedHigh, 1e-12);
  }
}

// z = (y - x^2 / 20) (x + 2 y) / 50 touches the ground in the origin, where a parabola and a straight line cross.
TEST(SurfaceSurfaceTools, BranchesAtASaddle) {
  const TestModel m;
  const auto makeGround = [&](auto&& height) {
    return MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          // u and v come from 0 to 1 and are spread over -10 to 10, while the finished surface has
          // parameters from 0 to 20. The origin is therefore at the parameters (10, 10).
          const double x = 20 * u - 10, y = 20 * v - 10;
          return VekMathPoint(x, y, height(x, y));
        },
        20, 20, 4, 4);
  };
  VekSurface* const saddle = makeGround([](double x, double y) { return (y - x * x / 20) * (x + 2 * y) / 50; });
  VekSurface* const bowl = makeGround([](double x, double y) { return (x * x + 2 * y * y) / 50; });
  // The normal of this plane is opposite to that of the surfaces above it at the origin. A touch
  // must be recognized whichever way the normals point.
  VekSurface* const ground = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kY, kX));
  const auto makeSystem = [&](VekSurface* surface) {
    const VekMathFunctionXY *f[3], *g[3];
    // f and g receive the x, y and z of a place as functions of the two parameters of each
    // surface; the system solves f = g in four unknowns, u and v of the first surface and then of
    // the second.
    surface->GetEquation(f[0], f[1], f[2]), ground->GetEquation(g[0], g[1], g[2]);
    return VekFunctionIntersectionSurSur(m.newest, f, g, 1e-3, 0, m.factory->GetToleranceObject());
  };
  // The ground has u = y and v = x, so a step along x is (1, 0) on the saddle but (0, 1) on the
  // ground.
  const double x[4] = {10, 10, 0, 0}, alongX[4] = {1, 0, 0, 1};
  double second[4];
  ASSERT_TRUE(makeSystem(saddle).IsASaddlePoint(x, alongX, second));
  // The branch along x is the parabola y = x^2 / 20, whose second derivative is 0.1. It belongs to
  // y, which is v on the first surface and u on the second, hence the places in the middle.
  const double expected[4] = {0, 0.1, 0.1, 0};
  for (int k = 0; k < 4; ++k) EXPECT_NEAR(second[k], expected[k], 1e-6) << k;
  // The bowl touches the ground as well, but x^2 + 2 y^2 has one sign all around, so no curve
  // passes through the origin.
  EXPECT_FALSE(makeSystem(bowl).IsASaddlePoint(x));

  // Both halves point along y: (0, 3) on the bowl and (1, 0) on the ground. Along y the bowl is
  // y^2 / 25, which bends by 2 / 25 = 0.08. The length 3 must cancel out, as a curvature belongs
  // to the direction alone.
  const double directions[4] = {0, 3, 1, 0};
  double curvatures[2];
  makeSystem(bowl).ComputeCurvaturesAlongDirection(x, directions, curvatures);
  EXPECT_NEAR(curvatures[0], 0.08, 1e-6);
  EXPECT_NEAR(curvatures[1], 0, 1e-12);
}

// The floor cuts a cylinder; its angles count by the radius, its frame is turned.
TEST(SurfaceSurfaceTools, TangentsInSpaceAndInParameters) {
  const TestModel m;
  VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -5, 5, 0, Vek2PI);
  VekSurface* const floor = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kY, kX));
  const VekMathFunctionXY *f[3], *g[3];
  cylinder->GetEquation(f[0], f[1], f[2]), floor->GetEquation(g[0], g[1], g[2]);
  VekFunctionIntersectionSurSur system(m.newest, f, g, 1e-3, 0, m.factory->GetToleranceObject());

  const double x[4] = {0, 0, 0, 10};  // (10, 0, 0), where the curve runs along y
  VekMathVector n1, n2, along, su1, sv1, su2, sv2, back;
  system.ComputeNormalsAnd3DTangent(x, n1, n2, along, su1, sv1, su2, sv2);
  // The sense of the tangent is left open, so the check takes the absolute value: all of its
  // length must lie along y.
  EXPECT_NEAR(std::fabs(along * kY), along.Norm(), 1e-9);
  EXPECT_GT(along.Norm(), 0.5);
  EXPECT_FALSE(system.IsSingularPoint(n1, n2));
  // Normals that are opposite and of different lengths still mean that the surfaces touch, so the
  // test has to look at the line they lie on and not at their difference.
  EXPECT_TRUE(system.IsSingularPoint(n1, n1 * -3));
  double tangent[4], duv[2];
  ASSERT_TRUE(system.Compute4DTangentFrom3DTangent(kY * 7, x, tangent));
  ASSERT_TRUE(system.Compute3DTangentFrom4DTangent(x, tangent, back));
  // On the way through four parameters the length 7 is lost and the tangent comes back with length
  // 1. Through the two parameters of one surface, below, it is kept. Callers cannot swap the two
  // ways without minding the length.
  EXPECT_LT((back - kY).Norm(), 1e-9);
  for (const short side : {0, 1}) {
    // x + 2 * side selects the pair of parameters that belongs to this surface: the first two for
    // side 0, the last two for side 1.
    ASSERT_TRUE(system.Compute2DTangentFrom3DTangent(side, kY * 7, x + 2 * side, duv));
    ASSERT_TRUE(system.Compute3DTangentFrom2DTangent(side, x + 2 * side, duv, back, false));
    EXPECT_LT((back - kY * 7).Norm(), 1e-9);
  }
  const double still[2] = {0, 0};
  // A direction of zero has no tangent in space, and the call has to say so by its return value.
  EXPECT_FALSE(system.Compute3DTangentFrom2DTangent(0, x, still, back, true));

  // The twelve numbers are three directions of four. Their products with the reference are 0.3,
  // -0.3 and 0.8.
  const double reference[4] = {1, 0, 0, 0}, branches[12] = {0.3, 0, 0, 0.9, -0.3, 0.9, 0, 0, 0.8, 0.6, 0, 0};
  bool hasSameDirection = true;
  // The first two are equally well aligned but for the sign. The second is chosen, and its
  // negative product is reported as the opposite sense.
  EXPECT_EQ(system.FindBestTangentIndex(reference, branches, 2, hasSameDirection, false), 1);
  EXPECT_FALSE(hasSameDirection);
  // With the last argument set, an alignment of 0.3 is not enough and the index is -1, so the
  // result must be checked before it is used. Once the third direction is offered, its 0.8 is
  // accepted.
  EXPECT_EQ(system.FindBestTangentIndex(reference, branches, 2, hasSameDirection, true), -1);
  EXPECT_EQ(system.FindBestTangentIndex(reference, branches, 3, hasSameDirection, true), 2);
  EXPECT_TRUE(hasSameDirection);
}

TEST(SurfaceSurfaceTools, LimitsOfAnotherSurfaceAreRefused) {
  const TestModel m;
  VekPlane* const floor = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  VekPlane* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kZ));
  VekSurface* const sphere = m.factory->CreateSphere(VekMathAxis(), 5);
  // Limits carry the parameter reference of the surface they are made for. The numbers are the
  // same for floor and wall, so that reference is the only thing by which the engine can tell them
  // apart.
  const auto makeLimits = [](const VekSurface* of) { return VekSurLimits(-10, -10, 10, 10, of->GetParamReference()); };
  const struct {
    VekSoftwareConfiguration* configuration;
    VekSurface* owner;
    int count;
  } cases[] = {{m.newest, floor, 1}, {m.newest, wall, 0}, {nullptr, wall, 1}};
  // The floor cuts the sphere in one circle of radius 5, well inside the limits of 10. A count of
  // 0 therefore comes from the refusal and not from clipping. Without a configuration, foreign
  // limits are still accepted.
  for (const auto& c : cases) {
    VekIntersectionSurSurGen op(m.factory, c.configuration, floor, sphere);
    VekSurLimits limits = makeLimits(c.owner);
    op.SetLimits(&limits, nullptr);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), c.count) << &c - cases;
  }
}

// What a plane cuts out of a cylinder or a sphere, told from the marched points alone.
TEST(SurfaceSurfaceTools, ShapesOfTracks) {
  const TestModel m;
  const VekMathAxis axis;
  VekSurface* const cylinder = m.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI);
  VekSurface* const sphere = m.factory->CreateSphere(axis, 10);
  // The origin lies off the common axis, so the centre of the circles has the plane parameters
  // (-1, -2) and not zero. A centre that is confused with a point in space would show.
  VekPlane* const across = m.factory->CreatePlane(VekMathPlane(VekMathPoint(1, 2, 3), kX, kY));
  VekPlane* const along = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kZ));
  const struct {
    VekSurface *plane, *other;
    bool allowsRevolution, isCircle, isGreatCircle, isStraight;
    double radius;
  } cases[] = {{across, cylinder, false, true, false, false, 10},
               {across, sphere, true, true, false, false, std::sqrt(91)},
               {across, sphere, false, false, false, false, 0},
               {along, sphere, true, true, true, false, 10},
               {along, cylinder, true, false, false, true, 0}};
  // At height 3 the sphere has the radius sqrt(100 - 9) = sqrt(91). The plane through its centre
  // gives a great circle of radius 10, and on the cylinder the same plane cuts straight lines. The
  // third row repeats the second without allowing surfaces of revolution, and then no circle may
  // be reported.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    VekIntersectionSurSurGen op(m.factory, m.newest, c.plane, c.other);
    op.Run();
    ASSERT_TRUE(op.NextCurve());
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    const VekMathSetOfPointsND& track = *curve->GetDefinitionPoints();
    bool found, isOnSecond, isTorusMeridian, isGreatCircle;
    VekSurParam line[2], ends[2], centre;
    double radius = 0, start = 0, end = 0;
    const VekTolerance& tolerance = m.factory->GetToleranceObject();
    // The return value is true for each row, whether or not there is a circle; the answer is in
    // found. radius stays 0 where none is found.
    EXPECT_TRUE(VekUtilSurSurGen::Test4dDataForPLinePCircle(
        m.newest, 1e-3, tolerance, &track, c.plane, c.other, c.allowsRevolution, found, isOnSecond, line[0], line[1],
        ends[0], ends[1], centre, radius, start, end, isTorusMeridian, isGreatCircle, -1, nullptr));
    EXPECT_EQ(found, c.isCircle);
    EXPECT_EQ(isGreatCircle, c.isGreatCircle);
    EXPECT_NEAR(radius, c.radius, 1e-6);
    if (found) {
      // The centre comes in parameters of the plane, so it is evaluated there before it is
      // compared with the point on the axis.
      EXPECT_LT(c.plane->EvalPoint(centre).DistanceTo(VekMathPoint(0, 0, c.plane == across ? 3 : 0)), 1e-6);
      EXPECT_GE(start, 0);
      EXPECT_LT(start, end);
    }
    const int n = track.GetNumberOfPoints();
    VekMathSetOfPointsND params(1), derivatives(4);
    const double zero[4] = {};
    // The track has real points, but parameters and derivatives are all zero, with one row for
    // each point. Whether the track is straight must thus be found from its places alone.
    for (int i = 0; i < n; ++i) params.AddPoint(zero), derivatives.AddPoint(zero);
    EXPECT_TRUE(VekUtilSurSurGen::Test4dDataForTwoPLines(m.newest, tolerance, &params, &track, &derivatives,
                                                         &derivatives, c.plane, c.other, nullptr, found, line[0],
                                                         line[1], ends[0], ends[1]));
    EXPECT_EQ(found, c.isStraight);
  }
}

// A line on a cylinder and a circle in a plane that are the same arc, in either sense.
TEST(SurfaceSurfaceTools, TwoPCurvesBecomeOneEdge) {
  const TestModel m;
  VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  const struct {
    double from, to;  // on the cylinder
    bool noReversal;
    int reversed;  // -1: no edge
  } cases[] = {{5, 20, false, 0}, {20, 5, false, 1}, {20, 5, true, 0}, {6, 20, false, -1}};
  // The circle's arc goes from 0.5 to 2 rad. With the radius 10 that is 5 to 20 on the cylinder,
  // whose u is an arc length. The last row begins at 6, a distance of about 1 from the start of
  // the circle, so the two are not the same arc.
  for (const auto& c : cases) {
    VekPCurve* const line =
        m.factory->CreatePLine(cylinder->CreateParam(c.from, 0), cylinder->CreateParam(c.to, 0), cylinder);
    VekPCurve* const circle = m.factory->CreatePCircle(10, plane->CreateParam(0, 0), 0.5, 2, plane);
    VekIntCurve* edge = nullptr;
    double deviation = -1;
    int reversed = -1;
    const bool isMade = CreateIntCurveFromMap(true, false, true, true, m.factory->GetToleranceObject(), 0, line, circle,
                                              m.newest, m.factory, deviation, edge, &reversed, c.noReversal);
    ASSERT_EQ(isMade, c.reversed >= 0) << c.from;
    // Read after the call because the line itself may be turned round. In the second row it then
    // starts at 5 instead of 20; with noReversal it keeps its sense, and the edge is made
    // nevertheless.
    VekSurParam start;
    line->GetSurParam(line->GetLimits().GetLow(), start);
    EXPECT_NEAR(start.GetParamU(), c.reversed == 1 ? c.to : c.from, 1e-12);  // untouched where nothing was made
    if (!isMade) continue;
    EXPECT_EQ(reversed, c.reversed);
    EXPECT_LE(edge->ComputeMaxGap(), m.factory->GetResolution());
    // The chord of an arc of 1.5 rad is 2 * 10 * sin(1.5 / 2), about 13.63. It is the same in
    // either sense, so one check serves the rows with and without reversal.
    EXPECT_NEAR(edge->EvalPoint(edge->GetStartLimit()).DistanceTo(edge->EvalPoint(edge->GetEndLimit())),
                20 * std::sin(0.75), 1e-6);
  }
}

TEST(SurfaceSurfaceTools, CurvesThatPartInAShortArcAreNoEdge) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  VekPCurve* const line = m.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(100, 0), plane);
  // Depth 0 is the counterpart: the edge must be made there, which shows that the refusal at 0.3
  // comes from the notch and not from the way the curve is built.
  for (const double depth : {0., 0.3}) {
    VekIntCurve* edge = nullptr;
    double deviation = -1;
    EXPECT_EQ(CreateIntCurveFromMap(true, false, true, true, m.factory->GetToleranceObject(), 0, line,
                                    Notched{.depth = depth}.MakePCurve(m.factory, plane), m.newest, m.factory,
                                    deviation, edge, nullptr, false),
              depth == 0);
  }
}

// The end of a curve on a start that is to be marched both ways: one way is known.
TEST(SurfaceSurfaceTools, ACurveLeavesAStartTheOtherWay) {
  const TestModel m;
  VekPlane* const planes[2] = {m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY)),
                               m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kZ))};
  // The planes meet along the x axis, and both have u = x there. The curve thus runs through (t,
  // 0, t, 0) for t from 0 to 30.
  for (VekPlane* const plane : planes) plane->SetLimits(VekSurLimits(0, -5, 30, 5, plane->GetParamReference()));
  VekIntersectionSurSurGen op(m.factory, m.newest, planes[0], planes[1]);
  op.Run();
  ASSERT_TRUE(op.NextCurve());
  VekSurSurResultCurve* curve;
  op.GetCurveData(curve);
  double ends[2][4];
  curve->GetExtremities(ends[0], ends[1]);
  // The marching may have gone either way, so the sense is read from the ends. Both u change
  // alike, and sqrt(0.5) in each gives the tangent in four parameters the length 1.
  const double way = ends[1][0] > ends[0][0] ? std::sqrt(0.5) : -std::sqrt(0.5);
  using Gen = VekIntersectionSurSurGen;
  for (const bool isStart : {true, false}) {
    // ends[!isStart] is the first end when isStart is true, and the last one otherwise.
    VekSurSurResultPoint start(m.factory, m.newest, planes[0], planes[1], ends[!isStart], Gen::PtBothWays);
    const double along[4] = {way, 0, way, 0};
    start.SetTangent(along);
    EXPECT_EQ(curve->EliminateInit(&start, true, true), 1);
    double tangent[4];
    start.GetTangent(tangent);
    // At its first end the curve already covers the way forward, so the start is turned to face
    // backwards. At its last end the curve covers the way back, and the tangent stays. In both
    // cases a single way is left, so the type changes from both ways to plain.
    EXPECT_NEAR(tangent[0], isStart ? -way : way, 1e-15);  // away from the curve
    EXPECT_EQ(start._Type, Gen::PtPlain);
  }
}

// An edge takes its p-curves along when it goes, but for those that somebody has asked for.
TEST(SurfaceSurfaceTools, AnEdgeLeavesNothingBehind) {
  const TestModel m;
  VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekSurface* const sphere = m.factory->CreateSphere(VekMathAxis(VekMathPoint(8, 0, 0), kX, kY, kZ), 9);
  for (const bool asksForPCurve : {false, true}) {
    VekIntersectionSurSurGen op(m.factory, m.newest, cylinder, sphere);
    op.Run();
    // Counted after the run but before the edge is asked for, so that the edge and all that is
    // made for it come on top of this number.
    const int before = m.factory->GetNumberOfObjects();
    ASSERT_TRUE(op.NextCurve());
    VekEdgeCurve* const edge = op.GetEdgeCurve();
    if (asksForPCurve) {
      // Asking for the p-curve makes it an explicit object of the model. Somebody may hold it from
      // then on, so removing the edge must leave it, and the count ends one higher.
      EXPECT_EQ(op.GetPCurve(0)->GetMode(), VekOzmExplicit);
    }
    m.factory->Remove(edge, 1);
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before + asksForPCurve);
  }
}

TEST(SurfaceSurfaceTools, GivenArcsThatAreStraightBecomeLines) {
  const TestModel m;
  VekPlane* const planes[2] = {m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY)),
                               m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kZ))};
  for (const bool isTested : {false, true}) {
    VekSurSurResultCurve curve(m.factory, m.newest, planes[0], planes[1], VekIntersectionSurSurGen::CurveOnBorder);
    VekMathSetOfPointsND* sets[4];
    for (int i = 0; i < 4; ++i) sets[i] = new VekMathSetOfPointsND(i == 0 ? 1 : 4);
    for (const double t : {0., 3., 10.}) {
      // One row for each set: parameter, place, first and second derivative; numbers left out are
      // zero. The places are unevenly spaced, but they fit the derivative (1, 0, 1, 0) exactly, so
      // the arcs are straight in both planes.
      const double rows[4][4] = {{t}, {t, 0, t, 0}, {1, 0, 1, 0}, {}};
      for (int i = 0; i < 4; ++i) sets[i]->AddPoint(rows[i]);
    }
    curve.SetConstructionDataAndTest(sets[0], sets[1], sets[2], sets[3], isTested);
    // The data are the same in both passes. The curve becomes a line only if the test is asked
    // for; otherwise the given form is kept.
    EXPECT_EQ(curve.GetPCurve(1, 0)->IsATypeOf(VekPLine::kType) != 0, isTested);
  }
}

// A floor and one with a ridge across it, that is narrow but no narrower than a twentieth of the floor.
TEST(SurfaceSurfaceTools, AWayAlongTwoSurfacesEndsWhereTheyPart) {
  const TestModel m;
  const auto makeFloor = [&](double height) {
    // These are both the places of the poles in x and the knots, and the degree is 1, so the
    // parameter u equals x. The ridge reaches from 50.3 to 55.9 with its top at 53.1: 5.6 wide,
    // just over a twentieth of 100.
    constexpr double kPlaces[] = {0, 50.3, 53.1, 55.9, 100};
    VekMathGridOfPoints poles(5, 2);
    for (int i = 0; i < 5; ++i)
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint(kPlaces[i], 100 * j, i == 2 ? height : 0);
    return m.factory->CreateNurbsSurface(MakeKnots(1, {kPlaces, kPlaces + 5}), MakeKnots(1, {0, 100}), 0, poles,
                                         nullptr);
  };
  VekSurface* const floors[] = {makeFloor(0), makeFloor(1)};
  const VekSurLimits limits[] = {floors[0]->GetLimits(), floors[1]->GetLimits()};
  const auto pair = std::make_shared<VekSurSurPair>(m.factory, m.newest, floors, limits);
  double x[] = {0, 50, 0, 50}, ends[2][4];
  constexpr double kGoal[] = {100, 50};
  const auto line = VekFollowLine(pair, 1, x, {0, 100}, VekIntersectionSurSurGen::CurveMarched);
  ASSERT_TRUE(line);
  line->GetExtremities(ends[0], ends[1]);
  // The ridge rises by 1 over 2.8, so 0.01 beyond its foot the surfaces are already about 0.0036
  // apart. The line has to stop within that stretch.
  EXPECT_NEAR(ends[1][0], 50.3, 0.01);
  // At the goal (100, 50) the two floors agree again. The move must fail because of what lies
  // between, so a look at the goal alone is not enough.
  EXPECT_FALSE(pair->Move(0, kGoal, x));
}

// Beside the axis of a pipe all of its places are nearly as far: each step to the nearest one is hardly shorter than
// the last.
TEST(SurfaceSurfaceTools, PlacesBesideAnAxisAreGivenUpSoon) {
  const TestModel m;
  VekSurface* const surfaces[] = {
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1))),
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10, -50, 50, 0, Vek2PI)};
  surfaces[0]->SetLimits(VekSurLimits(-100, -100, 100, 100, surfaces[0]->GetParamReference()));
  const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  const VekSurSurPair pair(m.factory, m.newest, surfaces, limits);
  VekSurParam start;
  start.SetParam(0.1, 0.1, limits[1]);
  // The place on the plane is a millionth beside the pipe's axis, so its distances to the pipe
  // range only from 10 - 1e-6 to 10 + 1e-6. The start on the pipe is somewhere else, which forces
  // the search to travel.
  double x[] = {1e-6, 3, start.GetParamU(), start.GetParamV()};
  // The pipe is 10 away from this place, so there is no common point to project to. The time is
  // measured as well, since a search that creeps along would give the same answer, only late.
  EXPECT_LT(TimeOf([&] { EXPECT_FALSE(pair.Project(0, x)); }), 1);
}

// A wire that stands askew has wide boxes all along, which hold its axis, too.
TEST(SurfaceSurfaceTools, AWireCrossesItsAxisNowhere) {
  const TestModel m;
  // across is perpendicular to way, so (across ^ way, across, way) is a right-handed frame whose
  // third direction runs along the wire.
  const VekMathVector way(std::cos(0.3), 0, std::sin(0.3)), across(0, 1, 0);
  VekSurface* const surfaces[] = {
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), across ^ way, across, way), 0.05, 0, 50, 0, Vek2PI),
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10, -50, 50, 0, Vek2PI)};
  const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  // A box along the model's axes around a slanted piece of the wire is far wider than its radius
  // of 0.05. That such a box holds the axis proves nothing, so the list must come out empty, and
  // soon.
  EXPECT_LT(TimeOf([&] { EXPECT_TRUE(VekSurSurPair(m.factory, m.newest, surfaces, limits).creases.empty()); }), 1);
}

// Two knots that should be one leave a patch without width. Halved across again and again, it would keep searches busy
// for minutes.
TEST(SurfaceCells, SliversAreHalvedAlongTheirLength) {
  const TestModel m;
  // Poles and weights form a half circle of radius 4 out of two quadratic quarters. The weights w
  // = cos 45° belong to the corners, and the row of five is repeated for the other end of the
  // pipe.
  const double w = std::sqrt(0.5), x[] = {4, 4, 0, -4, -4}, y[] = {0, 4, 4, 4, 0},
               weights[] = {1, w, 1, w, 1, 1, w, 1, w, 1};
  VekMathGridOfPoints poles(5, 2);
  for (int i = 0; i < 5; ++i)
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(x[i], y[i], 30 * j);
  const VekSurface* const halfPipe =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 0.5, 0.5 + 1e-7, 1}), MakeKnots(1, {0, 1}), 1, poles, weights);
  // The three spans between the knots become the cells 0, 1 and 2; the middle one is 1e-7 wide in
  // the parameter.
  VekSurfaceCells cells(halfPipe, halfPipe->GetLimits());
  cells.HalveBends();
  for (int patch = 0; patch < 3; ++patch) {
    const bool isSliver = cells[patch].size[0] < m.factory->GetResolution();
    // A broad patch is halved across first, so its children keep the full length. Only the
    // sliver's children may be shorter; 0.6 leaves room for a half that is not exactly 0.5.
    const double length = cells[patch].size[1];
    EXPECT_EQ(cells[cells.GetChildren(patch)].size[1] < 0.6 * length, isSliver) << patch;
  }
}

// A wall speeds up where a line goes over into an arc: nothing bounds its offset there. If it were halved one way only
// until that is as short, a plane would take seconds to cut it.
TEST(SurfaceCells, PatchesWithoutBoundsAreHalvedBothWays) {
  const TestModel m;
  constexpr double kWidth = 0.002, kHeight = 24, kSpeeds[] = {0.9, 1};
  VekMathSetOfPointsND params(1), borders(6), first(6), second(6);
  for (const int end : {0, 1}) {
    const double t = end * kWidth, x = kSpeeds[0] * t;
    // Each row holds two points or vectors, at the foot and at the top of the wall. The speed goes
    // from 0.9 to 1 within a width of 0.002, while the second derivatives given at both ends are
    // zero.
    const double both[] = {x, 0, 0, x, 0, kHeight}, speeds[] = {kSpeeds[end], 0, 0, kSpeeds[end], 0, 0}, none[6] = {};
    params.AddPoint(&t), borders.AddPoint(both), first.AddPoint(speeds), second.AddPoint(none);
  }
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory);
  VekSurface* const wall = maker->CreateGenericRuledSurface(params, borders, first, second, 0, 3);
  const VekSurface* const skin = maker->CreateOffsetSurface(2, wall, wall->GetLimits());
  VekSurfaceCells cells(skin, skin->GetLimits());
  cells.HalveBends();
  // The first child of the first child, two halvings down. If both had gone the same way, one h
  // would be a quarter and the other still whole. The wall is 24 / 0.002 = 12000 times as high as
  // wide, so halving the height alone would go on for about 14 levels.
  const int quarter = cells.GetChildren(cells.GetChildren(0));
  for (const int d : {0, 1}) EXPECT_EQ(cells[quarter].h[d], 0.5 * cells[0].h[d]) << d;
}

// A search of thousands of places gives up the parts that it has dropped, or they would fill the memory. Those that it
// keeps stay as they are, and others are the same when they are made again.
TEST(SurfaceCells, DroppedPartsAreGivenUp) {
  const TestModel m;
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), 10);
  VekSurfaceCells cells(ball, ball->GetLimits());
  std::vector<int> parts{0};
  // The list grows as a queue: parts[i] has its halves at 2i + 1 and 2i + 2, so cells are made
  // level by level. The bends are computed to fill the store until HasMany() reports it.
  for (size_t i = 0; !cells.HasMany(); ++i) {
    const int half = cells.GetChildren(parts[i]);
    parts.push_back(half), parts.push_back(half + 1);
    cells.GetBend(half);
  }
  const int kept = parts[50], dropped = parts[51];
  // Copies, not references, since KeepOnly() and the calls after it may reuse the places of these
  // cells.
  const VekSurfaceCell before[] = {cells[kept], cells[dropped]};
  const double bend = cells.GetBend(dropped).second[0][0];
  cells.KeepOnly({kept});
  EXPECT_FALSE(cells.HasMany());
  // New bends are computed before the check, so that a kept cell whose place was wrongly given
  // away would be overwritten and noticed.
  for (const int i : {90, 91, 92}) cells.GetBend(parts[i]);  // they take the places of others
  for (const int i : {0, 1}) {
    const VekSurfaceCell& after = cells[i == 0 ? kept : dropped];
    for (const int k : {0, 1, 2}) EXPECT_EQ(after.low[k], before[i].low[k]) << i;
  }
  // Exact equality is meant: the dropped part is made again by the same calculation, so a search
  // gets the same result whether or not a part was given up in between.
  EXPECT_EQ(cells.GetBend(dropped).second[0][0], bend);
}

// However a surface with a cusp (t^3, t^2) lies in the model, its two sides are seen to part behind the tip. Else a
// search for places where it meets itself takes a hundred times as long.
TEST(SurfaceCells, SidesOfACuspAreApart) {
  // These are the Bézier coefficients of t^3 and t^2 over -1 to 1. For t^2 the inner ones are (1 -
  // 1 - 1) / 3 = -1/3.
  constexpr double kCube[] = {-1, 1, -1, 1}, kSquare[] = {1, -1. / 3, -1. / 3, 1};
  const TestModel m;
  for (const double turn : {0., 0.3, 0.77}) {
    // x, y and z are perpendicular unit vectors, and turn rotates the cusp about z. At 0 its sides
    // part along an axis of the model; at the other angles boxes along the model's axes would
    // overlap.
    const VekMathVector x(std::cos(turn), 0.6 * std::sin(turn), 0.8 * std::sin(turn)), z(0, 0.8, -0.6), y = z ^ x;
    VekMathGridOfPoints poles(4, 2);
    for (int i = 0; i < 4; ++i)
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint() + 20 * (kCube[i] * x + kSquare[i] * y + j * z);
    const VekSurface* const cusp =
        m.factory->CreateNurbsSurface(MakeKnots(3, {-1, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
    const auto getSide = [&](double t) {
      constexpr double kHalf = 0.02;
      // Around t = 0.1 this takes 0.08 to 0.12. Scaled by 20, the side then lies between 0.010 and
      // 0.035 along x but reaches from 0.128 to 0.288 along y. The two sides are about 0.02 apart
      // at the nearest, much less than they are long.
      return VekSurfaceCells(cusp, VekSurLimits(t - kHalf, 0, t + kHalf, 1, cusp->GetParamReference()));
    };
    VekSurfaceCells before = getSide(-0.1), behind = getSide(0.1);
    EXPECT_TRUE(AreApart(before[0], behind[0], m.factory->GetResolution())) << turn;
  }
}

// The bank of a canal has a waterline of many short curves. Each is compared with its neighbours, not with all.
TEST(SurfaceSurfaceTools, CurvesAreComparedWithTheirNeighbours) {
  // Static because a local class cannot use the automatic variables of the function around it.
  static int questions = 0;
  struct Curve : VekSurSurResultCurve {
    using VekSurSurResultCurve::VekSurSurResultCurve;
    int IsContaining(const double* uvrs, double tolerance) override {
      ++questions;
      return VekSurSurResultCurve::IsContaining(uvrs, tolerance);
    }
  };
  struct Engine : VekIntersectionSurSurGen {
    using VekIntersectionSurSurGen::VekIntersectionSurSurGen;
    // The curves are exchanged for counting ones before the base class cleans up, so its
    // comparisons go through the override. Each new curve gets its own copy of the points, made
    // before the assignment lets go of the old curve that track refers to.
    int CleanSolutions() override {
      for (VekSurSurCurveRef& curve : state_->curves) {
        const auto& track = dynamic_cast<const VekMathSetOfPointsNDWithVectors&>(*curve->GetDefinitionPoints());
        curve = VekSurSurCurveRef(
            new Curve(state_->pair, std::make_unique<VekMathSetOfPointsNDWithVectors>(track), curve->GetCreatorFlag()));
      }
      return VekIntersectionSurSurGen::CleanSolutions();
    }
  };
  constexpr int kPatches = 300;
  TestModel model;
  VekSurface* const bank = MakeCanalBank(model.factory, kPatches);
  VekSurface* const level = model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 5), kX, kY));
  level->SetLimits(VekSurLimits(-10, -10, 20, 10 * kPatches + 10, level->GetParamReference()));
  Engine engine(model.factory, model.newest, level, bank);
  engine.Run();
  EXPECT_EQ(engine.GetNumberOfCurves(), kPatches);
  // Comparing each of 300 curves with all the others would take about 45000 questions even if each
  // pair were asked once. The bound is 15000, 50 for each curve, which allows for several points
  // and neighbours.
  EXPECT_LT(questions, 50 * kPatches);
}

TEST(SurfaceSurfaceTools, NoWayLeadsOverAScratch) {
  const TestModel m;  // the surfaces part over 5 of 260 patches
  VekSurface* sheets[2];
  for (const bool isScratched : {false, true})
    sheets[isScratched] = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          // Among whole numbers for x, just 154 satisfies the condition, so the dent of 0.02 is as
          // narrow as the grid permits.
          return VekMathPoint(300 * u, 10 * v, isScratched && std::fabs(300 * u - 154) < 0.5 ? -0.02 : 0);
        },
        300, 10, 301, 4);
  const VekSurLimits limits[2] = {sheets[0]->GetLimits(), sheets[1]->GetLimits()};
  const VekSurSurPair pair(m.factory, m.newest, sheets, limits);
  double x[4] = {20, 5, 20, 5};
  const double beyond[2] = {280, 5};
  // The way from 20 to 280 passes the scratch at 154, while the sheets agree at both ends. Steps
  // long enough to jump over the scratch would wrongly arrive.
  EXPECT_FALSE(pair.Move(0, beyond, x));
}
