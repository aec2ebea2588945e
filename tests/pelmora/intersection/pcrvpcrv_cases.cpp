// Where two p-curves of one surface meet, and how they pass there.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "Notched.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

namespace {

// A flat sheet on which one unit of the parameters is `unit` long. All numbers given to it are lengths.
struct Model : TestModel {
  explicit Model(double length = 1) : unit(length) {}
  // Must stand before the plane: members are initialized in the order of their declaration, and
  // MakeSheet reads the unit.
  const double unit;
  VekSurface* const plane = MakeSheet();

  // The sheet is a square of 50 by 50 around (1, 2, 3). Its two directions are perpendicular and
  // of length 1, so distances in the parameters times the unit are distances in space. With unit
  // 10 the knots are -2.5 and 2.5.
  VekSurface* MakeSheet() const {
    constexpr double kSize = 25;
    const double knots[] = {-kSize / unit, kSize / unit};
    // Degree 1 with both knots doubled makes the sheet reach its four corner poles.
    const int multiplicities[] = {2, 2};
    VekKnotVector vector(1);
    vector.SetNonUniformKnotVector(1, 2, knots, multiplicities);
    VekMathGridOfPoints poles(2, 2);
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 2; ++j)
        poles(i, j) = VekMathPoint(1, 2, 3) + VekMathVector(0.6, 0.8, 0) * (i ? kSize : -kSize) +
                      VekMathVector(0, 0, 1) * (j ? kSize : -kSize);
    return factory->CreateNurbsSurface(vector, vector, 0, poles, nullptr);
  }
  // Turns lengths into parameters: with unit 10, On(10, 0) is the parameter point (1, 0).
  VekSurParam On(double a, double b) const { return plane->CreateParam(a / unit, b / unit); }
  VekPCurve* Line(double a, double b, double c, double d) const {
    return factory->CreatePLine(On(a, b), On(c, d), plane);
  }
  // (way * t, c0 + c1 t + c2 t^2 + c3 t^3)
  VekPCurve* Graph(std::vector<double> c, double from = -10, double to = 10, double way = 1) const {
    // Only the results are scaled and not t, so from and to mean the same at each unit. The
    // coefficients are a copy and can be changed in place. Height is a function of t and not of u:
    // with way = -1 and c = {0, 1} the curve climbs towards the left.
    for (double& value : c) value /= unit;
    const double along[] = {0, way / unit};
    const VekMathPolynomX u(1, along), v(static_cast<int>(c.size()) - 1, c.data());
    return factory->CreatePCurveEquation(&u, &v, from, to, from, to, plane);
  }
};

}  // namespace

TEST(PCurveCases, TellHowTheOtherCurvePasses) {
  constexpr auto kTrue = VekIntersectionPCrvPCrvCrossingTrue, kLeft = VekIntersectionPCrvPCrvCrossingFalsePositive,
                 kRight = VekIntersectionPCrvPCrvCrossingFalseNegative,
                 kUnknown = VekIntersectionPCrvPCrvCrossingUnknown;
  constexpr auto kPositive = VekIntersectionPCrvPCrvSignPositive, kNegative = VekIntersectionPCrvPCrvSignNegative,
                 kSame = VekIntersectionPCrvPCrvSignSameDirection,
                 kAgainst = VekIntersectionPCrvPCrvSignOppositeDirection;
  // The same lengths at three scales of the parameters must give the same answers, which holds
  // only if tolerances are applied to lengths in space.
  for (const double unit : {1., 10., 0.1}) {
    const Model m(unit);
    const VekPCurve* const line = m.Line(-10, 0, 10, 0);
    // The line runs along +u, so its left side is where v is positive. The sign tells how the
    // other curve is headed at the point, the crossing whether it changes sides or on which side
    // it stays. At an end of the other curve there is no far side to judge by, hence the unknown
    // crossing.
    const struct {
      const char* name;
      const VekPCurve* other;
      int points;
      VekIntersectionPCrvPCrvSign sign;
      VekIntersectionPCrvPCrvCrossing crossing;
      VekPointPositionOnCurve position;  // on the other curve
    } cases[] = {
        {"crosses to the left", m.Graph({0, 1}), 1, kPositive, kTrue, VekPointPositionOnCurveInterior},
        {"crosses to the right", m.Graph({0, -1}), 1, kNegative, kTrue, VekPointPositionOnCurveInterior},
        {"crosses on its way back", m.Graph({0, 1}, -10, 10, -1), 1, kPositive, kTrue, VekPointPositionOnCurveInterior},
        {"touches from the left", m.Graph({0, 0, 0.05}), 1, kSame, kLeft, VekPointPositionOnCurveInterior},
        {"touches from the right", m.Graph({0, 0, -0.05}), 1, kSame, kRight, VekPointPositionOnCurveInterior},
        {"touches against it", m.Graph({0, 0, 0.05}, -10, 10, -1), 1, kAgainst, kLeft, VekPointPositionOnCurveInterior},
        {"crosses with its tangent", m.Graph({0, 0, 0, 0.05}), 1, kSame, kTrue, VekPointPositionOnCurveInterior},
        {"starts on it", m.Graph({0, 1}, 0, 10), 1, kPositive, kUnknown, VekPointPositionOnCurveBegin},
        {"ends on it", m.Graph({0, 1}, -10, 0), 1, kPositive, kUnknown, VekPointPositionOnCurveEnd},
        {"passes within the tolerance", m.Graph({0.9e-3, 0, 0.05}), 1, kSame, kLeft, VekPointPositionOnCurveInterior},
        {"passes beyond the tolerance", m.Graph({1.1e-3, 0, 0.05}), 0, kSame, kLeft, VekPointPositionOnCurveInterior},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(c.name) + ", unit " + std::to_string(unit));
      VekIntersectionPCrvPCrv op(m.factory, m.newest, line, c.other);
      EXPECT_EQ(op.Run(), 0);
      ASSERT_EQ(op.GetNumberOfPoints(), c.points);
      // A row that expects no point has nothing more to compare, so its last three entries are not
      // read.
      if (!op.NextPoint()) continue;
      VekCrvParam w[2];
      // Parameters are asked for by curve and not by position, so the order of the operands does
      // not matter here.
      op.GetCurveParam(line, w[0]), op.GetCurveParam(c.other, w[1]);
      // The parabola stays within 1e-3 of the line up to t = 0.14, as 0.05 * 0.14^2 is about 1e-3.
      // Being near the line therefore says little about the place, and this asks for the touching
      // point itself.
      EXPECT_LT(line->EvalPoint(w[0]).DistanceTo(m.plane->EvalPoint(m.On(0, 0))), 0.03);
      EXPECT_LT(line->EvalPoint(w[0]).DistanceTo(c.other->EvalPoint(w[1])), 1e-3);
      EXPECT_EQ(op.GetPointSignature(line), c.sign);
      EXPECT_EQ(op.GetPointCrossing(line), c.crossing);
      EXPECT_EQ(op.GetPointPositionOnCurve(c.other), c.position);
    }
  }
}

TEST(PCurveCases, AClosingPointStandsAtBothEnds) {
  const Model m;
  // The line passes (10, 0), where the ring starts and ends. The points are at angles 0, pi and 2
  // pi: three solutions at two places.
  const VekPCurve *ring = m.factory->CreatePCircle(10, m.On(0, 0), m.plane), *line = m.Line(-20, 0, 20, 0);
  const std::unique_ptr<VekIntersectionPCrvPCrv> op(
      VekCreateIntersection(m.factory, m.newest, ring, line, VekSkillRunNow));
  std::vector<double> found;
  // The parameter of a circle is the length along it, so dividing by the radius 10 gives the
  // angle. No Run is needed here, as the operator was created with the skill that runs at once.
  for (VekCrvParam w; op->NextPoint();) op->GetCurveParam(ring, w), found.push_back(w.GetParam() / 10);
  ASSERT_EQ(found.size(), 3u);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(found[static_cast<size_t>(i)], i * VekPI, 1e-9);
}

// Both ends of a closed curve meet the other one at one place of it, give or take a rounding.
TEST(PCurveCases, EndlessLimitsNameEachPlaceOnce) {
  const Model m;
  // At u this line has the height 2 + 0.05 u. The wave meets it where 0.95 t = 0.1 t^3, at t = 0
  // and t = 3.08 to either side: three points.
  VekPCurve* const line = m.Line(-20, 1, 20, 3);
  VekPCurve* const circle = m.factory->CreatePCircle(8, m.On(2, 1), m.plane);
  VekPCurve* const wave = m.Graph({2, 1, 0, -0.1});
  for (const double far : {1e3, 1e9}) {
    // The limits go far beyond the curves. For the circle, -1000 to 1000 is about 40 times its
    // length of 2 pi * 8 = 50.3, and still each place must be named once.
    const auto count = [&](VekPCurve* other) {
      VekIntersectionPCrvPCrv op(m.factory, m.newest, line, VekCrvLimits(-far, far, line->GetParamReference()), other,
                                 VekCrvLimits(-far, far, other->GetParamReference()), 1);
      op.Run();
      return op.GetNumberOfPoints();
    };
    EXPECT_EQ(count(circle), 2) << far;
    EXPECT_EQ(count(wave), 3) << far;
  }
}

TEST(PCurveCases, PointsOfOnePlaceFollowTheSecondCurve) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  for (int i = 1; i <= 20; ++i) {
    // The centres are radius / 2 apart, which is the difference of the two radii, so the inner
    // circle touches the outer one from inside, in the direction of the angle.
    const double radius = 3 + 0.37 * i, angle = 0.3 * i;
    VekPCurve* const inner = m.factory->CreatePCircle(radius / 2, plane->CreateParam(0, 0), 0, Vek2PI, plane);
    const VekSurParam centre = plane->CreateParam(-radius / 2 * std::cos(angle), -radius / 2 * std::sin(angle));
    // The outer circle starts and ends at that angle, so the touching place is both its first and
    // its last point. That gives two solutions with the same place on the inner circle.
    VekPCurve* const outer = m.factory->CreatePCircle(radius, centre, angle, angle + Vek2PI, plane);
    VekIntersectionPCrvPCrv op(m.factory, m.newest, inner, outer);
    op.Run();
    ASSERT_EQ(op.GetNumberOfPoints(), 2) << i;
    VekCrvParam first, second;
    op.NextPoint(), op.GetCurveParam(outer, first);
    op.NextPoint(), op.GetCurveParam(outer, second);
    // Since the inner circle cannot tell the two solutions apart, the parameter on the outer one
    // has to order them.
    EXPECT_LT(first.GetParam(), second.GetParam()) << i;
  }
}

TEST(PCurveCases, ASharedStretchFollowsTheFirstCurve) {
  const Model m;
  const VekPCurve* const first = m.Graph({0, 0, 0.05});
  // The first two shifts lie within the resolution of 1e-3, the last one just beyond it.
  for (const double shift : {0., 0.9e-3, 1.1e-3}) {
    SCOPED_TRACE(shift);
    // The same parabola, from 6 down to -2.
    const double back[] = {6, -1}, height[] = {0.05 * 36 + shift, -0.05 * 12, 0.05};
    // With u = 6 - t, the height 0.05 u^2 becomes 0.05 * 36 - 0.6 t + 0.05 t^2, which are the
    // coefficients above. So t = 0 is at u = 6 and t = 8 at u = -2.
    const VekMathPolynomX u(1, back), v(2, height);
    const VekPCurve* const other = m.factory->CreatePCurveEquation(&u, &v, 0, 8, 0, 8, m.plane);
    VekIntersectionPCrvPCrv op(m.factory, m.newest, first, other);
    op.Run();
    if (shift > 1e-3) {
      EXPECT_EQ(op.GetNumberOfConfusions(), 0);
      continue;
    }
    EXPECT_EQ(op.GetNumberOfPoints(), 0);
    ASSERT_EQ(op.GetNumberOfConfusions(), 1);
    ASSERT_TRUE(op.NextConfusion());
    VekCrvParam start[2], end[2];
    // Start and end follow the first curve, which runs from -2 to 6. The other curve runs against
    // it, so its parameter is 8 at the start and 0 at the end.
    op.GetStartConfusionParam(first, start[0]), op.GetStartConfusionParam(other, start[1]);
    op.GetEndConfusionParam(first, end[0]), op.GetEndConfusionParam(other, end[1]);
    EXPECT_NEAR(start[0].GetParam(), -2, 2e-3);
    EXPECT_NEAR(start[1].GetParam(), 8, 2e-3);
    EXPECT_NEAR(end[0].GetParam(), 6, 2e-3);
    EXPECT_NEAR(end[1].GetParam(), 0, 2e-3);
    VekCrvLimits limits;
    op.GetConfusionLimits(other, limits);
    // Limits are in rising order even for the curve that runs backwards, unlike its start and end
    // parameters.
    EXPECT_LT(limits.GetLowParam(), limits.GetHighParam());
    const VekEdgeCurve* edge = op.GetEdgeCurve();
    ASSERT_NE(edge, nullptr);
    // Asking again for the same stretch gives the same curve and does not make a second one.
    EXPECT_EQ(op.GetEdgeCurve(), edge);
    EXPECT_LE(edge->GetMaxGap(), 1e-3);
    // Each row pairs a parameter of the first curve with the one of the other curve at the same
    // place. The bound below leaves a little room above 1e-3 for rounding.
    VekMathSetOfPointsND* pairs = nullptr;
    op.GetParamMapping(pairs);
    ASSERT_NE(pairs, nullptr);
    for (int i = 0; i < pairs->GetNumberOfPoints(); ++i)
      EXPECT_LE(first->EvalPoint(first->CreateParam((*pairs)[i][0]))
                    .DistanceTo(other->EvalPoint(other->CreateParam((*pairs)[i][1]))),
                1.001e-3);
    // The set belongs to the caller once it is handed out.
    delete pairs;
  }
}

// Two descriptions of one long wavy curve, which run through it at different speeds.
TEST(PCurveCases, TheMappingFollowsEveryWave) {
  const Model m;
  // 24 points for each wave give 481 points. A wave is 40 / 20 = 2 long and 0.8 high to either
  // side.
  constexpr int kWaves = 20, kPoints = 24 * kWaves;
  VekMathSetOfPointsND places(2);
  std::vector<double> even, uneven;
  for (int i = 0; i <= kPoints; ++i) {
    const double share = double(i) / kPoints, uv[2] = {40 * share - 20, 0.8 * std::sin(2 * VekPI * kWaves * share)};
    places.AddPoint(uv);
    // The second list rises at 50 * (1 + 0.5 cos(2 pi share)), between 25 and 75, so it never
    // turns back, as the parameters of a spline must not. A quarter of the way along, the curves
    // are at 12.5 and 16.48, yet at the same place.
    even.push_back(50 * share), uneven.push_back(50 * (share + 0.5 * std::sin(2 * VekPI * share) / (2 * VekPI)));
  }
  VekPCurve *const first = m.factory->CreatePSpline(places, 0, 1, m.plane, even.data()), *const other =
                                                                                             m.factory->CreatePSpline(
                                                                                                 places, 0, 1, m.plane,
                                                                                                 uneven.data());
  VekIntersectionPCrvPCrv op(m.factory, m.newest, first, other);
  op.Run();
  ASSERT_TRUE(op.NextConfusion());
  VekMathSetOfPointsND* given = nullptr;
  op.GetParamMapping(given);
  // Takes over the set, so that it is also freed when a check ends the test early.
  const std::unique_ptr<VekMathSetOfPointsND> pairs(given);
  for (int i = 1; i < pairs->GetNumberOfPoints(); ++i) {
    // Halfway between two neighbouring pairs, the parameters must still lead to nearly the same
    // place. This demands enough pairs along each wave, which checking the pairs themselves would
    // not.
    const double *const a = (*pairs)[i - 1], *const b = (*pairs)[i];
    EXPECT_LE(first->EvalPoint(first->CreateParam(0.5 * (a[0] + b[0])))
                  .DistanceTo(other->EvalPoint(other->CreateParam(0.5 * (a[1] + b[1])))),
              0.01);
  }
}

// Equal arcs with centres a little apart are nearest at one place, which is no reason to tell only that. Those that
// part on both sides of it cross there, at however small an angle.
TEST(PCurveCases, ArcsBesideEachOtherShareTheirStretch) {
  for (const double unit : {1., 100.})
    for (const double shift : {1e-5, 3e-4, 0.9e-3, 1.5e-3, 5e-3, 0.05}) {
      SCOPED_TRACE(testing::Message() << unit << ", " << shift);
      const Model m(unit);
      // The arcs have the angles from 0.5 to 2 in common. Their gap is about shift * cos(angle):
      // nothing near pi / 2, where they cross, and largest at 0.5. For the shift 0.9e-3 that is
      // 0.79e-3, so the whole range is shared. For 1.5e-3 it is 1.32e-3, and the crossing is told
      // as a point.
      const VekPCurve* const arcs[] = {m.factory->CreatePCircle(10 / unit, m.On(0, 0), 0.2, 2, m.plane),
                                       m.factory->CreatePCircle(10 / unit, m.On(shift, 0), 0.5, 2.5, m.plane)};
      VekIntersectionPCrvPCrv op(m.factory, m.newest, arcs[0], arcs[1]);
      op.Run();
      const bool isShared = shift < 1e-3;
      // One or the other is expected, never both: the truth value serves as the count, 0 or 1.
      EXPECT_EQ(op.GetNumberOfPoints(), !isShared);
      ASSERT_EQ(op.GetNumberOfConfusions(), isShared);
      if (!op.NextConfusion()) continue;
      VekCrvParam ends[2];
      op.GetStartConfusionParam(arcs[0], ends[0]), op.GetEndConfusionParam(arcs[0], ends[1]);
      const VekPCurve* const later = arcs[1];
      // The stretch begins where the later arc starts, at 0.5, and ends with the first arc, at 2.
      EXPECT_LE(arcs[0]->EvalPoint(ends[0]).DistanceTo(later->EvalPoint(later->GetStartLimit())), 1.001e-3);
      EXPECT_LE(arcs[0]->EvalPoint(ends[1]).DistanceTo(arcs[0]->EvalPoint(arcs[0]->GetEndLimit())), 1e-9);
    }
}

// Control points coincide at each corner of a drawing: its sides stand still there, those of degree 2 only at their
// start.
TEST(PCurveCases, SidesOfDrawingsShareTheirStretches) {
  const TestModel m;
  VekSurface* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  using Corners = std::vector<std::array<double, 2>>;
  // Makes one curve of all sides, each side one unit of the parameter. Inner knots are repeated as
  // often as the degree, so each side is a separate arc with its own poles.
  const auto draw = [&](const Corners& corners, double aside, int degree) {
    std::vector<double> poles, knots = {0};
    for (size_t k = 1; k < corners.size(); ++k) {
      for (int i = 0; i < degree; ++i) {
        // A side from A to B of degree 3 has the poles A, A, B and then B from the next side or
        // the closing pole: A + (B - A)(3 t^2 - 2 t^3), with no speed at either end. For degree 2
        // they are A, A, B, which gives A + (B - A) t^2, with no speed at the start only.
        const auto& [x, y] = corners[i < 2 ? k - 1 : k];
        poles.insert(poles.end(), {x + aside, y});
      }
      knots.push_back(static_cast<double>(k));
    }
    // The loop leaves out the last corner, since each side relies on the next one for its final
    // pole.
    poles.insert(poles.end(), {corners.back()[0] + aside, corners.back()[1]});
    return m.factory->CreatePNurbs(MakeKnots(degree, knots, std::vector<int>(corners.size() - 2, degree)), 0,
                                   poles.data(), nullptr, plane);
  };
  // In the first case the ranges 20 to 40 and 22 to 45 share one stretch. In the second, a
  // rectangle and its copy moved by 5 share part of the lower and of the upper side. In the third,
  // the path is run backwards, and its corner must not split the stretch.
  const struct {
    Corners first, second;
    double aside;
    int stretches, points = 0, degree = 3;
  } cases[] = {{{{20, 0}, {40, 0}}, {{20, 0}, {43, 0}}, 2, 1},
               {{{0, 0}, {30, 0}, {30, 44}, {0, 44}, {0, 0}}, {{0, 0}, {30, 0}, {30, 44}, {0, 44}, {0, 0}}, 5, 2},
               {{{0, 10}, {10, 10}, {30, 40}}, {{30, 40}, {10, 10}, {0, 10}}, 0, 1, 0, 2},
               // The second one passes the end of the first at a corner, and ends there.
               {{{0, 20}, {10, 10}}, {{10, 20}, {10, 10}, {20, 10}, {10, 0}, {10, 10}}, 0, 0, 2}};
  for (const auto& c : cases) {
    const std::unique_ptr<VekIntersectionPCrvPCrv> op(VekCreateIntersection(
        m.factory, m.newest, draw(c.first, 0, c.degree), draw(c.second, c.aside, c.degree), VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfConfusions(), c.stretches);
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
  }
}

// Curves that part at a corner and cross again soon, on a surface whose parameters are much shorter than its lengths.
TEST(PCurveCases, ACrossingBesideASharedStretchIsAPoint) {
  const Model m(100);
  const double corners[][2] = {{-10, 0}, {0, 0}, {0.05, 0.05}, {0.1, -0.05}, {10, -5}};
  std::vector<double> poles;
  for (const auto& corner : corners)
    for (const double length : corner) poles.push_back(length / m.unit);
  const VekPCurve* const bent =
      m.factory->CreatePNurbs(MakeKnots(1, {0, 0.5, 0.5003, 0.5006, 1}), 0, poles.data(), nullptr, m.plane);
  VekIntersectionPCrvPCrv op(m.factory, m.newest, bent, m.Line(-20, 0, 20, 0));
  op.Run();
  EXPECT_EQ(op.GetNumberOfConfusions(), 1);
  ASSERT_EQ(op.GetNumberOfPoints(), 1);
  ASSERT_TRUE(op.NextPoint());
  VekCrvParam w;
  op.GetCurveParam(bent, w);
  // The crossing is halfway between the heights 0.05 and -0.05, so halfway between the knots
  // 0.5003 and 0.5006.
  EXPECT_NEAR(w.GetParam(), 0.50045, 1e-6);
}

// The curves of an edge agree only within a gap: what meets its end point meets the edge.
TEST(PCurveCases, EdgesMeetAtTheirEndPointsAcrossAGap) {
  const Model m;
  constexpr double kGap = 0.01;
  const auto at = [&](double a, double b) { return m.plane->EvalPoint(m.On(a, b)); };
  // The space curve of the edge ends where the other curve begins, while the curve on the sheet
  // ends 0.01 away, ten times the resolution.
  VekCurve* const inSpace = m.factory->CreateLine(at(0, kGap), at(10, kGap));
  VekPCurve *const onSheet = m.Line(0, 0, 10, 0), *const other = m.Line(10, kGap, 10, 5);
  auto* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory);
  const double ends[2][2] = {{0, 0}, {10, 10}};
  // Each row pairs a parameter of the curve in space with one of the curve on the sheet: 0 with 0
  // and 10 with 10.
  VekMathSetOfPointsND mapping(2);
  for (const auto& end : ends) mapping.AddPoint(end);
  VekEdgeCurve* const edges[2] = {
      maker->CreateMergedCurve(inSpace, inSpace->GetLimits(), onSheet, onSheet->GetLimits(), mapping, kGap),
      maker->CreateMergedCurve(other)};
  ASSERT_TRUE(edges[0] && edges[1]);
  const VekPointOnEdgeCurve* points[2][2];
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k)
      points[i][k] = m.factory->CreatePointOnEdgeCurve(
          edges[i], k ? edges[i]->GetEndLimit() : edges[i]->GetStartLimit(), edges[i]);
  // Each operand is given as start point, end point and curve. The points tie the curve to its
  // edge, and the positions below are asked of the edges.
  const std::unique_ptr<VekIntersectionPCrvPCrv> op(VekCreateIntersection(
      m.factory, m.newest, points[0][0], points[0][1], onSheet, points[1][0], points[1][1], other, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_EQ(op->GetPointPositionOnCurve(edges[0]), VekPointPositionOnCurveEnd);
  EXPECT_EQ(op->GetPointPositionOnCurve(edges[1]), VekPointPositionOnCurveBegin);
  EXPECT_FALSE(op->NextPoint());
  // New limits replace those of the same curve, here its first half, and take effect with the next
  // Run.
  op->SetPCurve(onSheet, VekCrvLimits(onSheet->CreateParam(0), onSheet->CreateParam(5)));
  op->Run();
  EXPECT_EQ(op->GetNumberOfPoints(), 0);  // the edge ends elsewhere now
  // Given without their end points, the same two curves are just curves 0.01 apart, and do not
  // meet.
  VekIntersectionPCrvPCrv bare(m.factory, m.newest, onSheet, other);
  bare.Run();
  EXPECT_EQ(bare.GetNumberOfPoints(), 0);
}

TEST(PCurveCases, MeridiansMeetAtTheirPole) {
  const Model m;
  VekSphere* const ball = m.factory->CreateSphere(VekMathAxis(), 10);
  double u0, v0, u1, v1;
  ball->GetLimits().GetExtremities(u0, v0, u1, v1);
  // Runs from v = 0 up to the pole. There the two curves have different parameter points, u0 + 5
  // and u0 + 25 at v1, which are one point of the sphere.
  const auto meridian = [&](double u) {
    return m.factory->CreatePLine(ball->CreateParam(u, 0), ball->CreateParam(u, v1), ball);
  };
  const VekPCurve *first = meridian(u0 + 5), *second = meridian(u0 + 25);
  VekIntersectionPCrvPCrv op(m.factory, m.newest, first, second);
  op.Run();
  // As the curves meet in space but not in the parameters, the solution is listed among the mixed
  // points and not among the common ones.
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
  ASSERT_EQ(op.GetNumberOfMixedPoints(), 1);
  ASSERT_TRUE(op.NextMixedPoint());
  for (const VekPCurve* curve : {first, second}) {
    VekCrvParam w;
    op.GetStartMixedSolution(curve, w);
    // The solution must be exactly the end of each curve, not a value close to it.
    EXPECT_EQ(w, curve->GetEndLimit());
  }
}

TEST(PCurveCases, OperandsChangeAndErrorsNameTheirCause) {
  const Model m;
  const VekPCurve *first = m.Line(-10, 0, 10, 0), *second = m.Line(0, -5, 0, 5), *aside = m.Line(-10, 7, 10, 7);
  VekPlane* const other =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const VekPCurve* const foreign = m.factory->CreatePLine(other->CreateParam(0, 0), other->CreateParam(1, 0), other);
  // Turns an error into text: its number counted from 0x20000, then its first two parameters. A
  // call that throws nothing gives "none", and errors of other types pass through.
  const auto errorOf = [](const auto& call) {
    try {
      call();
    } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
      return std::to_string(error->GetId() - 0x20000) + " " + error->GetParameter(1) + " " + error->GetParameter(2);
    }
    return std::string("none");
  };
  VekIntersectionPCrvPCrv op(m.factory, m.newest, first, second);
  op.Run();
  EXPECT_EQ(op.GetNumberOfPoints(), 1);
  VekCrvParam w;
  // Run finds the point but does not step onto it. The error names the call that has to come
  // first, then the call that was made.
  EXPECT_EQ(errorOf([&] { op.GetCurveParam(first, w); }), "5 NextPoint GetCurveParam");
  // A curve that is no operand is reported as such even though no point has been stepped onto
  // either, so this check comes before the one above.
  EXPECT_EQ(errorOf([&] { op.GetCurveParam(aside, w); }), "3 VekPCurve GetCurveParam");
  EXPECT_EQ(errorOf([&] { op.GetEdgeCurve(); }), "5 NextConfusion GetEdgeCurve");
  // No point is left whichever operand is replaced: the line at height 7 is parallel to the first
  // one, and the second one ends at 5.
  op.SetPCurve(aside, aside->GetLimits());
  op.Run();
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
  // This way of creating the operator answers missing points with null and does not throw.
  EXPECT_EQ(VekCreateIntersectionNoCheck(m.factory, m.newest, nullptr, nullptr, first, nullptr, nullptr, second,
                                         VekSkillRunNow),
            nullptr);
  // Both curves must lie on one surface. The plane of the foreign curve is another object, which
  // is an error and not an empty result.
  EXPECT_EQ(errorOf([&] { VekCreateIntersection(m.factory, m.newest, first, foreign, VekSkillRunNow); }),
            "2 VekPCurve VekSurface");
}

// Two outlines share their first and their last side. One has a corner more, and lies beside the other one by less than
// the resolution.
TEST(PCurveCases, OutlinesThatPartAtACornerShareWholeSides) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  // The first outline skips the corner at 45 and goes straight from 33 to 81. The sides 0 to 33
  // and 81 to 113 are the same in both.
  const std::array<double, 2> profile[] = {{0, 0}, {33, 9}, {45, -40}, {81, 5}, {113, 0}};
  for (int i = 0; i < 60; ++i) {
    SCOPED_TRACE(i);
    // Each run turns the outlines by another 0.1 and moves the second one by 1e-5 in a new
    // direction, so the corners are rounded differently each time.
    const double c = std::cos(0.1 * i), s = std::sin(0.1 * i), away = 1e-5;
    std::vector<double> first, second;
    for (const auto& [a, b] : profile) {
      const double u = c * a - s * b, v = s * a + c * b;
      if (a != 45) first.insert(first.end(), {u, v});
      second.insert(second.end(), {u + away * std::cos(i), v + away * std::sin(i)});
    }
    // The knots are the first coordinates of the profile, so a parameter tells the place along it.
    // The shared sides are then 33 + (113 - 81) = 65 long in the parameters of this curve.
    const VekPCurve *const one =
                               m.factory->CreatePNurbs(MakeKnots(1, {0, 33, 81, 113}), 0, first.data(), nullptr, plane),
                           *const other = m.factory->CreatePNurbs(MakeKnots(1, {0, 33, 45, 81, 113}), 0, second.data(),
                                                                  nullptr, plane);
    const std::unique_ptr<VekIntersectionPCrvPCrv> op(
        VekCreateIntersection(m.factory, m.newest, one, other, VekSkillRunNow));
    // The corners where the outlines part are ends of stretches and must not be listed as points
    // as well.
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    double shared = 0;
    // Adds up the stretches, so the total is right however many pieces a side is told in.
    for (op->BeginningConfusion(); op->NextConfusion();) {
      VekCrvLimits stretch;
      op->GetConfusionLimits(one, stretch);
      shared += stretch.GetHighParam() - stretch.GetLowParam();
    }
    EXPECT_NEAR(shared, 65, 0.002);
  }
}

// Where curves go to and fro on one line, each pass is a stretch of its own.
TEST(PCurveCases, CurvesThatTurnBackShareEachStretch) {
  using Corners = std::vector<std::array<double, 2>>;
  // In the first case the walk covers the line from 20 to 10, from 10 to 50 and from 50 to 0. In
  // the second, each walk passes between (30, 20) and (30, 30) twice, which makes 2 * 2 stretches
  // of 10. In the third, all four sides form one stretch: 100 + 100.5 + 100.5 + 102 = 403.
  const struct {
    Corners corners[2];
    std::vector<double> lengths;
  } cases[] = {
      {{{{10, 0}, {15, 10}, {20, 0}, {10, 0}, {50, 0}, {0, 0}, {5, 10}}, {{-20, 0}, {120, 0}}}, {10, 40, 50}},
      {{{{30, 20}, {30, 30}, {30, 0}, {20, 0}, {20, 10}}, {{0, 10}, {0, 30}, {30, 30}, {30, 20}, {30, 30}, {20, 30}}},
       {10, 10, 10, 10}},
      // Beside a sharp corner, each side is also near the next one.
      {{{{0, 0}, {100, 0}, {0, 10}, {100, 20}, {0, 0}},
        {{0, 3e-4}, {100, 3e-4}, {0, 10 + 3e-4}, {100, 20 + 3e-4}, {0, 3e-4}}},
       {403}}};
  // Each case is run with either walk as the first operand, and the lengths must not depend on
  // that.
  for (const auto& [corners, lengths] : cases)
    for (const int first : {0, 1}) {
      const TestModel m;
      VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
      const VekPCurve* walks[2];
      for (const int k : {0, 1}) {
        std::vector<double> knots, places;
        for (const auto& [u, v] : corners[k]) {
          // Knots grow by the distance from the last corner, so parameters are lengths along the
          // walk. The last corner is read back from the end of the places, so the knot has to be
          // added before the new corner is.
          knots.push_back(knots.empty() ? 0 : knots.back() + std::hypot(u - places.end()[-2], v - places.back()));
          places.insert(places.end(), {u, v});
        }
        walks[k] = m.factory->CreatePNurbs(MakeKnots(1, knots), 0, places.data(), nullptr, plane);
      }
      const std::unique_ptr<VekIntersectionPCrvPCrv> op(
          VekCreateIntersection(m.factory, m.newest, walks[first], walks[1 - first], VekSkillRunNow));
      std::vector<double> shared;
      for (op->BeginningConfusion(); op->NextConfusion();) {
        VekCrvLimits stretch;
        op->GetConfusionLimits(walks[0], stretch);
        // Rounding to whole lengths allows an exact comparison and takes up small shifts at the
        // ends of stretches.
        shared.push_back(std::round(stretch.GetHighParam() - stretch.GetLowParam()));
      }
      // The order of the stretches depends on which walk comes first, so they are sorted as the
      // expected lengths are.
      std::sort(shared.begin(), shared.end());
      EXPECT_EQ(shared, lengths);
    }
}

// A smooth curve on a line turns inside its arcs: each stretch goes on to there.
TEST(PCurveCases, SwingsAlongALineAreWhole) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  std::vector<double> poles;
  // Along the diagonal the curve goes from 0 up to 6.667, down to -10, up to -2.5 and back to -10.
  // The poles 10 and 0 are not reached, and the turns at 6.667 and -2.5 lie between knots.
  for (const double at : {0, 10, 0, -10, -10, 0, -10, -10}) poles.insert(poles.end(), {at, at});
  const VekPCurve* const swing =
      m.factory->CreatePNurbs(MakeKnots(2, {0, 10, 20, 30, 40, 50, 60}), 0, poles.data(), nullptr, plane);
  const VekPLine* const line =
      m.factory->CreatePLine(plane->CreateParam(-50, -50), plane->CreateParam(2000, 2000), plane);
  // The result must be the same with the line as first or as second operand.
  for (const bool swaps : {false, true}) {
    const std::unique_ptr<VekIntersectionPCrvPCrv> op(
        VekCreateIntersection(m.factory, m.newest, swaps ? line : swing, swaps ? swing : line, VekSkillRunNow));
    double shared = 0;
    for (op->BeginningConfusion(); op->NextConfusion();) {
      VekCrvLimits stretch;
      op->GetConfusionLimits(line, stretch);
      shared += stretch.GetHighParam() - stretch.GetLowParam();
    }
    // The ways add up to 6.667 + 16.667 + 7.5 + 7.5 = 38.333 in each coordinate, times sqrt(2) is
    // 54.212. Parts of the line that are passed several times count each time.
    EXPECT_NEAR(shared, 54.212, 0.01);
  }
}

TEST(PCurveReplay, SolutionsAreRecordedAndCompared) {
  CheckReplay("VekIntersectionPCrvPCrv", [](bool first) {
    const Model m;
    // With the line at height 1, the parabola is met where 0.05 u^2 = 1, at u = 4.47 to either
    // side. Raising one end to 1.1 keeps the number of points and moves the places, so the two
    // variants differ in values and not in count.
    VekIntersectionPCrvPCrv op(m.factory, m.newest, m.Graph({0, 0, 0.05}), m.Line(-10, first ? 1 : 1.1, 10, 1));
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 2);
  });
}

TEST(PCurveCases, SharedStretchesEndAtANotchInAShortArc) {
  const TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekPLine* const line = model.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(100, 0), plane);
  // Without a notch the curve shares the whole line. A notch 0.05 deep is far beyond the
  // resolution of 1e-3, so it splits the stretch in two although it is only 0.15 wide.
  for (const double depth : {0., 0.05}) {
    const Notched notched{.width = 0.15, .depth = depth};
    const VekPNurbs* const curve = notched.MakePCurve(model.factory, plane);
    VekIntersectionPCrvPCrv op(model.factory, model.newest, line, curve);
    op.Run();
    ASSERT_EQ(op.GetNumberOfConfusions(), depth == 0 ? 1 : 2);
    VekCrvLimits first;
    op.NextConfusion(), op.GetConfusionLimits(line, first);
    // The first stretch must stop at the notch, whose place is read from the object that made the
    // curve, and not run on to 100.
    EXPECT_NEAR(first.GetHighParam(), depth == 0 ? 100 : notched.place, 0.01);
  }
}
