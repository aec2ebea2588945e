// Stretches that two curves share, as their intersection tells them: once, over their whole length, without points
// inside.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

namespace {

// Makes curves with known common stretches in a tilted frame. The members are initialized in the
// order they stand in, and each may use those above it: the plane needs the origin and the axes,
// the ground the plane.
struct Model : TestModel {
  using TestModel::TestModel;
  // Three unit vectors at right angles, with x ^ y = z. They are oblique to the axes of space, so
  // curves that are simple in this frame still have rounded coordinates.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z{0, -0.8, 0.6};
  const VekMathPoint origin = VekMathPoint(s, 2 * s, 3 * s);
  const VekMathPlane plane{origin, x, y};
  VekPlane* const ground = factory->CreatePlane(plane);
  // It has the radius of the arcs below and its axis goes through their centre, so at height 0 it
  // passes through the same circle as an arc on the plane.
  VekCylinder* const cylinder =
      factory->CreateCylinder(VekMathAxis(origin, x, y, z), 10 * s, -20 * s, 20 * s, 0, Vek2PI);

  VekMathPoint At(double a, double b, double c = 0) const { return origin + x * (a * s) + y * (b * s) + z * (c * s); }
  VekCurve* Line(double a, double b) { return factory->CreateLine(At(a, 0), At(b, 0)); }
  VekCurve* Arc(double from, double to) {
    return factory->CreateCircle(10 * s, plane, from * VekPI / 180, to * VekPI / 180);
  }
  VekCurve* ArcOnPlane(double from, double to) {
    return factory->CreatePCircle(10 * s, ground->CreateParam(0, 0), from * VekPI / 180, to * VekPI / 180, ground);
  }
  VekCurve* ArcOnCylinder(double from, double to) {
    // The first parameter of the cylinder is a length along its circumference, not an angle: 150
    // degrees are 26.18 at radius 10.
    const double unit = 10 * s * VekPI / 180;
    return factory->CreatePLine(cylinder->CreateParam(from * unit, 0), cylinder->CreateParam(to * unit, 0), cylinder);
  }
  // A cubic with a corner, between two of its places; its knots times `speed`.
  VekCurve* Nurbs(double from, double to, double speed) {
    // The triple knot at 30 leaves the cubic only continuous there, which makes the corner at the
    // pole (30, 0, 0). The multiplicities add up to 12, for 8 poles of degree 3.
    const double knots[] = {0, 30 * s * speed, 50 * s * speed, 100 * s * speed};
    const int multiplicities[] = {4, 3, 1, 4};
    VekKnotVector vector(3);
    vector.SetNonUniformKnotVector(3, 4, knots, multiplicities);
    const double places[][3] = {{0, 0, 0},   {10, 9, 2},  {20, 9, 4}, {30, 0, 0},
                                {40, 20, 9}, {55, 20, 0}, {70, 5, 3}, {90, 0, 0}};
    VekMathSetOfPoints poles(8);
    for (int i = 0; i < 8; ++i) poles.Set(i, At(places[i][0], places[i][1], places[i][2]));
    VekCurve* curve = factory->CreateNurbsCurve(vector, 0, poles, nullptr);
    // The limits are multiplied by the speed like the knots. From 20 to 60 at speed 3 is therefore
    // the same piece of curve as at speed 1, with parameters from 60 to 180.
    curve->SetLimits(VekCrvLimits(from * s * speed, to * s * speed, curve->GetParamReference()));
    return curve;
  }
  VekCurve* Border(VekCurve* profile, const VekMathVector& direction, bool isReversed) {
    // Sweeps the profile to both sides, then draws the line at height 0 on that surface. It runs
    // over the profile again with the profile's own parameters, but as a p-curve.
    VekSurface* surface =
        factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(direction), -s, s);
    double low, high;
    profile->GetLimits().GetExtremities(low, high);
    if (isReversed) std::swap(low, high);
    return factory->CreatePLine(surface->CreateParam(low, 0), surface->CreateParam(high, 0), surface);
  }
  // A line, a quarter of the circle of radius 10, and a line, without a corner.
  VekCurve* Bend() {
    // The middle arc has the weight cos 45 degrees at the pole (10, 10), which makes it an exact
    // quarter of a circle. It therefore lies on the arcs of radius 10 and not just near them.
    const double knots[] = {0, 10 * s, 20 * s, 30 * s}, weights[] = {1, 1, 1, std::sqrt(0.5), 1, 1, 1};
    const int multiplicities[] = {3, 2, 2, 3};
    VekKnotVector vector(2);
    vector.SetNonUniformKnotVector(2, 4, knots, multiplicities);
    const double places[7][2] = {{10, -10}, {10, -5}, {10, 0}, {10, 10}, {0, 10}, {-5, 10}, {-10, 10}};
    VekMathSetOfPoints poles(7);
    for (int i = 0; i < 7; ++i) poles.Set(i, At(places[i][0], places[i][1]));
    return factory->CreateNurbsCurve(vector, 1, poles, weights);
  }
  // Straight along the first axis from 10 to 30, then back over it at 20, or up to there.
  VekCurve* Hook(bool ends = false) {
    // The last side runs from (30, 20) to (10, -20) and passes the first axis at 20, halfway
    // between the parameters 40 and 80. Limits that end at 60 stop the curve right on the axis.
    const double knots[] = {0, 20 * s, 40 * s, 80 * s};
    const int multiplicities[] = {2, 1, 1, 2};
    VekKnotVector vector(1);
    vector.SetNonUniformKnotVector(1, 4, knots, multiplicities);
    VekMathSetOfPoints poles(4);
    poles.Set(0, At(10, 0)), poles.Set(1, At(30, 0)), poles.Set(2, At(30, 20)), poles.Set(3, At(10, -20));
    VekCurve* const curve = factory->CreateNurbsCurve(vector, 0, poles, nullptr);
    if (ends) curve->SetLimits(VekCrvLimits(0, 60 * s, curve->GetParamReference()));
    return curve;
  }
  // Through corners of a grid, each told by two digits.
  VekCurve* Walk(const std::string& corners, double right = 0, double up = 0, bool isOnGround = false) {
    // "1101" means from (10, 10) to (0, 10). Digits count tens, and the string must have an even
    // number of them.
    const int n = static_cast<int>(corners.size()) / 2;
    VekMathSetOfPoints poles(n);
    std::vector<double> knots, places;
    for (int i = 0; i < n; ++i) {
      const double x = 10 * (corners[2 * i] - '0') + right, y = 10 * (corners[2 * i + 1] - '0') + up;
      poles.Set(i, At(x, y));
      // The ground has the same origin and axes as this frame, so these two coordinates give the
      // p-curve the places that At gives the poles.
      places.insert(places.end(), {x * s, y * s});
      // Each side takes 10 of parameter, also a diagonal one. Parameters are lengths only on walks
      // that go from a corner of the grid to the next one beside it.
      knots.push_back(10 * i * s);
    }
    if (isOnGround) return factory->CreatePNurbs(MakeKnots(1, knots), 0, places.data(), nullptr, ground);
    return factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  }
  // A polygon whose control points coincide at its corners, as in drawings: it stands still there.
  VekCurve* Drawing(const std::vector<std::array<double, 2>>& corners) {
    const int sides = static_cast<int>(corners.size()) - 1;
    VekMathSetOfPoints poles(3 * sides + 1);
    std::vector<double> knots;
    for (int i = 0; i <= 3 * sides; ++i) {
      // The corners go to the poles as 0, 0, 1, 1, 1, 2, 2, 2 and so on, with two for the last
      // one. Each side thus has the poles a, a, b, b: it is straight, and its speed is zero at
      // both ends.
      const auto& [a, b] = corners[static_cast<size_t>(i + 1) / 3];
      poles.Set(i, At(a, b));
      if (i % 3 == 0) knots.push_back(10 * (i / 3) * s);
    }
    // Triple knots at the inner corners make each side an arc of its own. A drawing of one side
    // has no inner knots, and the list of multiplicities is empty.
    return factory->CreateNurbsCurve(MakeKnots(3, knots, std::vector<int>(sides - 1, 3)), 0, poles, nullptr);
  }
  // Runs to and fro on the first axis, and turns back without a corner.
  VekCurve* ToAndFro(const std::vector<double>& on, bool isOnGround = false) {
    const int n = static_cast<int>(on.size());
    // One arc of the highest degree the poles allow. The given numbers are poles, not places it
    // reaches: 0, 60, 0 turns back at 30.
    const VekKnotVector knots = MakeKnots(n - 1, {0, 10 * s});
    VekMathSetOfPoints poles(n);
    std::vector<double> places;
    for (int i = 0; i < n; ++i) {
      const double x = on[static_cast<size_t>(i)];
      poles.Set(i, At(x, 0));
      places.insert(places.end(), {x * s, 0});
    }
    if (isOnGround) return factory->CreatePNurbs(knots, 0, places.data(), nullptr, ground);
    return factory->CreateNurbsCurve(knots, 0, poles, nullptr);
  }
  // Comes to the first axis from a side, follows it around 50 for twice the reach, and leaves it, all without a corner.
  // On the way it may sag.
  VekCurve* Swing(double reach, double side, double sag) {
    // The middle arc starts and ends halfway between its poles. With reach 10 these are at 30, 50
    // and 70, so it follows the axis from 40 to 60. With a sag, it is half the sag away at both
    // joints.
    const double knots[] = {0, 20 * s, 40 * s, 60 * s};
    const int multiplicities[] = {3, 1, 1, 3};
    VekKnotVector vector(2);
    vector.SetNonUniformKnotVector(2, 4, knots, multiplicities);
    const double places[5][2] = {
        {40 - 2 * reach, side}, {50 - 2 * reach, sag}, {50, 0}, {50 + 2 * reach, sag}, {60 + 2 * reach, side}};
    VekMathSetOfPoints poles(5);
    for (int i = 0; i < 5; ++i) poles.Set(i, At(places[i][0], places[i][1]));
    return factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  }
  // A cubic wave; one that parts leaves it before 30 and after 50.
  VekCurve* Wave(const VekMathVector& move, bool parts, bool isReversed) {
    constexpr int kArcs = 8, kPoles = kArcs + 3;
    double knots[kArcs + 1];
    int multiplicities[kArcs + 1];
    // The end knots count four times, the seven inner ones once, which makes 15 for 11 cubic
    // poles.
    for (int i = 0; i <= kArcs; ++i) knots[i] = 10 * i * s, multiplicities[i] = i % kArcs ? 1 : 4;
    VekKnotVector vector(3);
    vector.SetNonUniformKnotVector(3, kArcs + 1, knots, multiplicities);
    VekMathSetOfPoints poles(kPoles);
    for (int i = 0; i < kPoles; ++i)
      poles.Set(isReversed ? kPoles - 1 - i : i,
                At(10 * i, 6 * std::sin(i), parts && (i < 3 || i > 7) ? 8 : 0) + move * s);
    return factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  }
  // Adds up chords between places at equal steps of parameter. A corner between two of these
  // places would be cut off, so the number of steps must be divisible by the number of sides.
  double Length(const VekCurve* curve, const VekCrvLimits& limits) const {
    double length = 0;
    VekCrvParam param;
    VekMathPoint before = curve->EvalPoint(limits.GetLow());
    for (int i = 1; i <= 3000; ++i) {  // also at the corners of walks of up to six sides
      param.SetParam(i / 3000., limits);
      const VekMathPoint next = curve->EvalPoint(param);
      length += before.DistanceTo(next), before = next;
    }
    return length / s;
  }
};

}  // namespace

TEST(CurveCrossings, TellSharedStretchesOnce) {
  // The length of one degree on a circle of radius 10.
  const double degree = 10 * VekPI / 180;
  for (const double scale : {1e-3, 1., 1e3}) {
    Model m(scale);
    VekCurve *const nurbs = m.Nurbs(0, 100, 1), *const loop = m.Walk("13312203"),
                    *const drawing = m.Drawing({{0, 0}, {60, 0}, {60, 30}, {0, 30}});
    // The length of a piece of the cubic has no simple formula, so it is measured in the same way
    // as the results.
    const auto part = [&](double from, double to) {
      return m.Length(nurbs, VekCrvLimits(from * scale, to * scale, nurbs->GetParamReference()));
    };
    // Each stretch is listed once, with its length before scaling, and the lengths of a case must
    // ascend, as only the results are sorted. The circles from 0 and from 100 degrees share
    // everything, but as 100 and 260 degrees, divided where either of them begins.
    const struct {
      const char* name;
      VekCurve *first, *second;
      std::vector<double> lengths;
      int points;
    } cases[] = {
        {"lines", m.Line(0, 50), m.Line(70, 20), {30}, 0},
        {"lines end to end", m.Line(0, 50), m.Line(50, 70), {}, 1},
        {"arcs", m.Arc(0, 270), m.Arc(180, 450), {90 * degree, 90 * degree}, 0},
        {"circles", m.Arc(0, 360), m.Arc(100, 460), {100 * degree, 260 * degree}, 0},
        {"copies", nurbs, m.Nurbs(20, 60, 3), {part(20, 60)}, 0},
        {"borders of two surfaces", m.ArcOnPlane(0, 200), m.ArcOnCylinder(300, 150), {50 * degree}, 0},
        {"curves of one surface", m.ArcOnPlane(0, 200), m.ArcOnPlane(150, 300), {50 * degree}, 0},
        {"borders with a corner",
         m.Border(nurbs, m.z, false),
         m.Border(m.Nurbs(10, 70, 2), m.y + m.z, true),
         {part(10, 70)},
         0},
        {"a line and a hook", m.Line(0, 100), m.Hook(), {20}, 1},
        {"a line from where the hook ends", m.Line(20, 30), m.Hook(true), {10}, 1},
        {"walks that part where their common loop began",
         m.Walk("1101021211100001"),
         m.Walk("1101021211212212"),
         {40},
         2},
        {"a walk past its own start", m.Walk("110102121121"), m.Walk("0100101101020313"), {20}, 2},
        {"a walk along a line and back to its start", m.Walk("10403010"), m.Line(0, 60), {30, 30}, 0},
        {"walks that turn back at one corner", m.Walk("03333031"), m.Walk("12020131303101"), {20, 20}, 0},
        {"a walk to and fro on both sides of another one", m.Walk("000302003033"), m.Walk("10000300"), {60, 70}, 0},
        {"a walk that crosses itself, twice", loop, loop, {10 * (std::sqrt(8.) + std::sqrt(2.) + std::sqrt(5.))}, 0},
        {"a drawing, twice", drawing, drawing, {150}, 0},
        {"a closed walk", m.Walk("01001020211101"), m.Walk("00011112"), {10, 10}, 0},
        {"walks that meet at a start told with rounding",
         m.Walk("21113133303212102021"),
         m.Walk("3212111333033332"),
         {10, 10, 10, 30},
         2},
        {"a drawing and its copy with a notch",
         drawing,
         m.Drawing({{0, 0}, {20, 0}, {20, 10}, {30, 10}, {30, 0}, {60, 0}, {60, 30}, {0, 30}}),
         {20, 120},
         0},
        {"a drawing and its copy with a slot",
         m.Drawing({{0, 0}, {100, 0}, {100, 20}, {0, 20}}),
         m.Drawing({{0, 0}, {50, 0}, {50, 1}, {51, 1}, {51, 0}, {100, 0}, {100, 20}, {0, 20}}),
         {50, 169},
         0},
        {"a drawing that passes the end of another one, and ends there",
         m.Drawing({{0, 20}, {10, 10}}),
         m.Drawing({{10, 20}, {10, 10}, {20, 10}, {10, 0}, {10, 10}}),
         {},
         2},
        {"a drawing that turns back beyond a line", m.Drawing({{0, 0}, {60, 0}, {20, 0}}), m.Line(30, 50), {20, 20}, 0},
        {"a drawing that turns back on a line", m.Drawing({{90, 0}, {60, 0}, {80, 0}}), m.Line(25, 75), {15, 15}, 0},
        {"a drawing that comes back to the end of a line",
         m.Drawing({{10, 0}, {60, 0}, {40, 0}, {50, 0}}),
         m.Line(50, 90),
         {10, 10},
         1},
        {"a spline that turns back on a line", m.ToAndFro({0, 60, 0}), m.Line(10, 50), {20, 20}, 0},
        {"a spline that turns back on a line of a plane",
         m.ToAndFro({10, 64, 39, 21}, true),
         m.Walk("0090", 0, 0, true),
         {21.7461, 32.7461},
         0},
        {"splines that turn back on each other",
         m.ToAndFro({49, 73, 65}),
         m.ToAndFro({71, 37, 68, 13, 73, 81}),
         {2, 2, 18, 18},
         0},
        {"swings that part inside an arc", m.Swing(20, -15, 0), m.Swing(10, 15, 0), {20}, 0},
        {"a line and a swing that hardly sags", m.Line(0, 100), m.Swing(10, 15, 1e-8), {20}, 0},
        {"an arc that goes on where a bend ends", m.Arc(20, 200), m.Bend(), {70 * degree}, 0},
    };
    // Exchanging the curves must change neither the stretches nor the number of points.
    for (const auto& c : cases)
      for (const bool swaps : {false, true}) {
        SCOPED_TRACE(std::string(c.name) + " at scale " + std::to_string(scale) + (swaps ? ", exchanged" : ""));
        VekCurve* curves[2] = {swaps ? c.second : c.first, swaps ? c.first : c.second};
        const std::unique_ptr<VekIntersectionCrvCrv> op(
            VekCreateIntersection(m.factory, m.newest, curves[0], curves[1], VekSkillRunNow));
        std::vector<double> lengths;
        while (op->NextCurve()) {
          // Measured on both curves, so each stretch gives two lengths. A stretch with wrong
          // limits on just one of the curves is noticed, too.
          for (const VekCurve* curve : curves) lengths.push_back(m.Length(curve, op->GetCurveLimits(curve)));
          VekPointOnEdgeCurve *start, *end;
          const VekEdgeCurve* edge = op->GetEdgeCurve(start, end);
          // The checks below go through this pointer, so the test stops here if it is null.
          ASSERT_NE(edge, nullptr);
          EXPECT_EQ(edge->Check(), 0);
          EXPECT_EQ(edge->CheckReportAndMapping(start, end, 1e-3 * scale), 1);
        }
        std::vector<double> expected;
        // Twice, once for each curve.
        for (const double length : c.lengths) expected.insert(expected.end(), 2, length);
        // The order in which stretches are told is not part of what is tested.
        std::sort(lengths.begin(), lengths.end());
        EXPECT_EQ(lengths.size(), expected.size());
        // When the numbers differ, the line above has reported it, and only the common part is
        // compared.
        for (size_t i = 0; i < std::min(lengths.size(), expected.size()); ++i)
          EXPECT_NEAR(lengths[i], expected[i], 5e-3);
        EXPECT_EQ(op->GetNumberOfPoints(), c.points);
      }
  }
}

// Of more than a hundred places, those on a long stretch are not tried again with each other: two curves that turn back
// run through the same corners on other stretches, too.
TEST(CurveCrossings, TellEachStretchOfWalksThatOftenTurnBack) {
  Model m;
  VekCurve *const first = m.Walk("11010001000111010001110111010001000111"),
                  *const second = m.Walk("0100011110000111010001001011010010000111");
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
  // Both walks stay on a few corners of the grid and turn back often, so one side of the first is
  // covered by several of the second.
  EXPECT_EQ(op->GetNumberOfCurves(), 60);
  // All sides lead to the next corner of the grid, so the parameters are lengths here. Together
  // with the number above, a stretch is two sides long on average.
  double length = 0;
  while (op->NextCurve()) length += op->GetCurveLimits(first).GetHighParam() - op->GetCurveLimits(first).GetLowParam();
  EXPECT_NEAR(length, 1200, 1e-3);
}

// Drawings that are farther apart at their corners than on their sides.
TEST(CurveCrossings, TellEachSideSharedWithACopyJustBeyondTheTolerance) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  const VekCurve* spirals[2];
  for (const int k : {0, 1}) {
    std::vector<double> places;
    // The copy moves along one axis while the sides run at about 45 degrees. Corners are 0.0011
    // apart, but the first side lies only 0.0011 * 21 / 29 = 0.0008 from its copy.
    const double move = k * 1.1e-3;
    for (const auto& [x, y] : {std::pair(20, 0), {0, 21}, {-22, 0}, {0, -23}, {24, 0}, {0, 25}, {-26, 0}})
      places.insert(places.end(), {x + move, double(y)});
    spirals[k] =
        m.factory->CreatePNurbs(MakeKnots(1, {0, 30, 60, 90, 120, 150, 180}), 0, places.data(), nullptr, plane);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, spirals[0], spirals[1], VekSkillRunNow));
  double shared = 0;
  while (op->NextCurve())
    shared += op->GetCurveLimits(spirals[0]).GetHighParam() - op->GetCurveLimits(spirals[0]).GetLowParam();
  // Six sides with 30 of parameter each, so none may be left out.
  EXPECT_NEAR(shared, 180, 0.01);
}

// A copy that slid along one of the sides lies on that one, and beside its neighbours.
TEST(CurveCrossings, TellSidesSharedAtDifferentDistances) {
  const Model m(1);
  const VekCurve* zigzags[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPoints poles(4);
    int i = 0;
    // The move goes along the second axis, as does the side from (20, 20) to (20, 10), which
    // slides on itself at distance 0. The other two run at 45 degrees and end up about 0.0008 from
    // their copies.
    for (const auto& [a, b] : {std::pair(10, 10), {20, 20}, {20, 10}, {10, 0}}) poles.Set(i++, m.At(a, b + k * 1.1e-3));
    zigzags[k] = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20, 30}), 0, poles, nullptr);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, zigzags[0], zigzags[1], VekSkillRunNow));
  double shared = 0;
  while (op->NextCurve())
    shared += op->GetCurveLimits(zigzags[0]).GetHighParam() - op->GetCurveLimits(zigzags[0]).GetLowParam();
  // Three sides of 10 each, the sliding one and both oblique ones.
  EXPECT_NEAR(shared, 30, 0.01);
}

TEST(CurveCrossings, TellStretchesSharedWithAMovedCopy) {
  Model m(1);
  // Along the curve's main direction, across it, out of its plane, and obliquely by 0.00028.
  const VekMathVector moves[] = {m.x * 1e-4, m.y * 1e-4, m.z * 1e-4, (m.x - m.y) * 2e-4};
  VekCurve* wave = m.Wave(VekMathVector(0, 0, 0), false, false);
  for (const VekMathVector& move : moves)
    for (const bool isReversed : {false, true})
      for (VekSoftwareConfiguration* rules : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
        SCOPED_TRACE(testing::Message() << "move " << &move - moves << (isReversed ? ", reversed" : "")
                                        << (rules ? ", newest rules" : ", oldest rules"));
        const std::unique_ptr<VekIntersectionCrvCrv> op(
            VekCreateIntersection(m.factory, rules, wave, m.Wave(move, true, isReversed), VekSkillRunNow));
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
        ASSERT_TRUE(op->NextCurve());
        const VekCrvLimits shared = op->GetCurveLimits(wave);
        // Beyond 30 the lifted pole raises the copy by 8 * w^3 / 6, with w in tens of parameter.
        // That makes 0.001 at w = 0.09, or 0.9 of parameter, and the limit of 1.5 leaves room for
        // the move.
        EXPECT_NEAR(shared.GetLowParam(), 30, 1.5);  // they part by the tolerance within one
        EXPECT_NEAR(shared.GetHighParam(), 50, 1.5);
        EXPECT_FALSE(op->NextCurve());
      }
}

// Two outlines share their first and their last side. One has a corner more, and lies beside the other one by less than
// the resolution.
TEST(CurveCrossings, TellStretchesBetweenCornersWhole) {
  const Model m;
  // The first coordinates also serve as knots, so the shared sides are those from 0 to 33 and from
  // 81 to 113 on either curve. Between them, one outline goes straight and the other one by way of
  // (45, -40).
  const std::array<double, 2> profile[] = {{0, 0}, {33, 9}, {45, -40}, {81, 5}, {113, 0}};
  for (const double away : {0., 1e-5, 3e-4})
    for (int i = 0; i < 60; ++i) {
      SCOPED_TRACE(testing::Message() << away << ", " << i);
      std::vector<VekMathPoint> first, second;
      for (const auto& [a, b] : profile) {
        if (a != 45) first.push_back(m.At(a, b));
        second.push_back(m.At(a + away * std::cos(i), b + away * std::sin(i)));
      }
      VekCurve* const curves[] = {
          m.factory->CreateNurbsCurve(MakeKnots(1, {0, 33, 81, 113}), 0, VekMathSetOfPoints(first.data(), 4), nullptr),
          m.factory->CreateNurbsCurve(MakeKnots(1, {0, 33, 45, 81, 113}), 0, VekMathSetOfPoints(second.data(), 5),
                                      nullptr)};
      const std::unique_ptr<VekIntersectionCrvCrv> op(VekCreateIntersection(
          m.factory, m.newest, static_cast<const VekCurve*>(curves[0]), curves[1], VekSkillRunNow));
      // The places where the outlines part are ends of stretches and must not be told as points
      // besides.
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 2);
      // The stretches are expected in the order of the first curve. NextCurve has to come before
      // its limits are read.
      for (const auto& [from, to] : {std::array{0., 33.}, {81., 113.}}) {
        op->NextCurve();
        EXPECT_NEAR(op->GetCurveLimits(curves[0]).GetLowParam(), from, 0.002);
        EXPECT_NEAR(op->GetCurveLimits(curves[0]).GetHighParam(), to, 0.002);
      }
    }
}

// A battlement and a copy that lies half the tolerance higher share each top and each foot, although the copy
// crosses the first one a little before its corners.
TEST(CurveCrossings, TellStretchesThatBeginBesideCorners) {
  // A short wall and a long one of 300 sides must be told alike.
  for (const int corners : {5, 301}) {
    const Model m(1);
    VekCurve* walls[2];
    for (const int k : {0, 1}) {
      VekMathSetOfPoints poles(corners);
      std::vector<double> knots;
      for (int i = 0; i < corners; ++i) {
        // Corners go up, across, down and across: (0, 0), (0, 20), (5, 20), (5, 0), (10, 0). The
        // copy is 1 further along, so uprights lie apart while tops and feet overlap by 4. It also
        // rises by 1e-6 per corner, to 0.0008 at the end of the long wall.
        poles.Set(i, m.At(5 * (i / 2) + k, ((i + 1) / 2 % 2 ? 20 : 0) + k * (5e-4 + 1e-6 * i)));
        knots.push_back(i);
      }
      walls[k] = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
    }
    const std::unique_ptr<VekIntersectionCrvCrv> op(
        VekCreateIntersection(m.factory, m.newest, walls[0], walls[1], VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    // Every other side is a top or a foot: 2 of the 4 sides for 5 corners, 150 of the 300 for 301.
    EXPECT_EQ(op->GetNumberOfCurves(), corners / 2);
  }
}

// Each side of a large star crosses those of its copy, which runs against it and is turned by a hair.
TEST(CurveCrossings, TellWhereLongLinesCrossAtTinyAngles) {
  const Model m(1);
  constexpr int kSides = 149;
  VekCurve* stars[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPoints poles(kSides + 1);
    std::vector<double> knots;
    for (int i = 0; i <= kSides; ++i) {
      // Each step is nearly half a turn, so the sides are almost diameters, about 2e5 long. The
      // copy takes the corners in reverse order, turned by 1e-6, which moves them by 0.1.
      const double angle = (k ? kSides - i : i) * VekPI * (kSides - 1) / kSides + k * 1e-6;
      poles.Set(i, m.At(1e5 * std::cos(angle), 1e5 * std::sin(angle)));
      knots.push_back(i);
    }
    stars[k] = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, stars[0], stars[1], VekSkillRunNow));
  // A side crosses the copies of the 146 sides that have no corner in common with it, its own
  // copy, and the copy of one of its two neighbours: 148 for each of 149 sides. It stays within
  // 0.001 of its own copy for about 1000 to both sides, and still that is one point.
  EXPECT_EQ(op->GetNumberOfPoints(), kSides * (kSides - 1));
}

// On a plane, two turns and a half around a square, which begins anew at its closing point.
TEST(CurveCrossings, TellEachTurnAroundALoop) {
  Model m(1);
  const VekCurve* walks[2];
  for (const int k : {0, 1}) {
    std::vector<double> places, knots;
    // Five corners close the square once; eleven go around it twice and then along two more sides.
    for (int i = 0; i <= (k ? 4 : 10); ++i) {
      places.insert(places.end(), {i % 4 == 1 || i % 4 == 2 ? 10. : 0., i % 4 > 1 ? 10. : 0.});
      knots.push_back(10 * i);
    }
    walks[k] = m.factory->CreatePNurbs(MakeKnots(1, knots), 0, places.data(), nullptr, m.ground);
  }
  for (const int first : {0, 1}) {
    const std::unique_ptr<VekIntersectionCrvCrv> op(
        VekCreateIntersection(m.factory, m.newest, walks[first], walks[1 - first], VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += m.Length(walks[0], op->GetCurveLimits(walks[0]));
    // Always measured on the long walk, which lies on the square over its whole length of 100,
    // whichever curve comes first.
    EXPECT_NEAR(length, 100, 0.01);
    // Two whole turns of 40 and a half one of 20, divided where the single loop closes.
    EXPECT_EQ(op->GetNumberOfCurves(), 3);
  }
}

// The place where two corners lie side by side may be known from the other side of one of them. From there, the curve
// would have to turn back first.
TEST(CurveCrossings, TellStretchesThatBeginBehindACornerBesideTheOtherCurve) {
  // The second walk is shifted by the two offsets, about as much as the tolerance, and the length
  // is what all shared stretches have in common. In the third case the second walk runs twice over
  // the diagonal of the first, which makes twice the root of 200.
  const struct {
    const char *first, *second;
    double right, up, length;
  } cases[] = {{"22201022", "2022", 0, -0.0013, 20},
               {"0222", "000212000102", 0, 0.0009, 10},
               {"010011", "110110001100", 0.0011, 0, 2 * std::sqrt(200)},
               {"00011011", "11101110", 0.00078, 0.00078, 30},
               {"100001", "1110000110", -0.00085, -0.00085, 20},
               {"01212022", "22202101", 0.0007, 0, 70}};
  for (const auto& c : cases)
    for (const int way : {0, 1, 2, 3}) {
      // Ways 1 and 3 exchange the curves, 2 and 3 draw both on the plane.
      const bool swaps = way % 2 != 0, isOnGround = way > 1;
      SCOPED_TRACE(std::string(c.first) + " and " + c.second + (swaps ? ", exchanged" : "") +
                   (isOnGround ? ", on a plane" : ""));
      Model m(1);
      VekCurve* const curves[] = {m.Walk(c.first, 0, 0, isOnGround), m.Walk(c.second, c.right, c.up, isOnGround)};
      const std::unique_ptr<VekIntersectionCrvCrv> op(
          VekCreateIntersection(m.factory, m.newest, curves[swaps], curves[!swaps], VekSkillRunNow));
      // Taken on the unmoved walk also when the curves are exchanged.
      double length = 0;
      while (op->NextCurve()) length += m.Length(curves[0], op->GetCurveLimits(curves[0]));
      EXPECT_NEAR(length, c.length, 0.02);
    }
}

// A copy moved aside leaves the tolerance halfway along both bends. What it shares is told once, not from the bends and
// from the straight side apart.
TEST(CurveCrossings, TellStretchesOnceThatEndInsideBends) {
  const Model m(1);
  VekCurve* sides[2];
  for (const int i : {0, 1}) {
    // The straight sides lie 0.0009 apart and the outer ends of the bends 0.0012. The distance
    // passes 0.001 within each bend, at about 101 and 185 degrees.
    const double right = i * 0.0009, up = i * 0.0012, split = 18;
    std::vector<double> places = {right, 3 + up}, weights = {1}, knots = {0};
    // Appends one quadratic arc, from where the last one ended: its middle pole with a weight, and
    // its end. The calls must therefore follow the curve.
    const auto add = [&](double x, double y, double weight, double endX, double endY) {
      places.insert(places.end(), {x + right, y + up, endX + right, endY + up});
      weights.insert(weights.end(), {weight, 1});
      knots.push_back(static_cast<double>(knots.size()));
    };
    const auto bend = [&](double from, double to, double y) {  // degrees, around a centre on the second axis
      // The middle pole lies at the radius divided by the cosine of half the angle, and that
      // cosine is its weight, which makes the arc exact. For a quarter of radius 3 it is 4.243
      // from the centre.
      const double a = from * VekPI / 180, b = to * VekPI / 180, weight = std::cos((b - a) / 2), r = 3 / weight;
      add(r * std::cos((a + b) / 2), y + r * std::sin((a + b) / 2), weight, 3 * std::cos(b), y + 3 * std::sin(b));
    };
    // The copy has a joint at 108 degrees that the first curve lacks. It leaves the shape alone,
    // but divides the bend into two arcs.
    if (i == 1) bend(90, 90 + split, 0);
    bend(i == 1 ? 90 + split : 90, 180, 0);
    add(-3, -12.5, 1, -3, -25);
    bend(180, 270, -25);
    // A double knot at each joint, as each arc has its own middle pole.
    const std::vector<int> inner(knots.size() - 2, 2);
    sides[i] = m.factory->CreatePNurbs(MakeKnots(2, knots, inner), 1, places.data(), weights.data(), m.ground);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, sides[0], sides[1], VekSkillRunNow));
  // The straight side and the parts of both bends beside it are one stretch, across all joints.
  EXPECT_EQ(op->GetNumberOfCurves(), 1);
}

// Each side of a walk to and fro lies on its neighbours, also behind a long way.
TEST(CurveCrossings, TellShortStretchesBehindALongWay) {
  const Model m(1);
  const std::vector<double> corners = {-10000, 0, 4, 1, 5, 2, 6, 3};
  VekMathSetOfPoints poles(static_cast<int>(corners.size()));
  std::vector<double> ways = {0};
  for (size_t i = 0; i < corners.size(); ++i) {
    poles.Set(static_cast<int>(i), m.At(corners[i], 0));
    // The knots are distances walked, so differences of parameters are lengths, even after the
    // first side of 10000.
    if (i > 0) ways.push_back(ways.back() + std::fabs(corners[i] - corners[i - 1]));
  }
  double expected = 0, length = 0;
  for (size_t i = 1; i < corners.size(); ++i)
    for (size_t k = 1; k < corners.size(); ++k) {
      // Every side of one walk is laid over every side of the other, itself included. The sides 0
      // to 4 and 4 to 1 share 3; sides that do not overlap add nothing.
      const auto [a, b] = std::minmax(corners[i - 1], corners[i]);
      const auto [c, d] = std::minmax(corners[k - 1], corners[k]);
      expected += std::max(0., std::min(b, d) - std::max(a, c));
    }
  VekCurve* walks[2];
  // Two curves from the same poles, not one curve given twice.
  for (VekCurve*& walk : walks) walk = m.factory->CreateNurbsCurve(MakeKnots(1, ways), 0, poles, nullptr);
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, walks[0], walks[1], VekSkillRunNow));
  while (op->NextCurve()) {
    const VekCrvLimits shared = op->GetCurveLimits(walks[0]);
    length += shared.GetHighParam() - shared.GetLowParam();
  }
  EXPECT_NEAR(length, expected, 0.01);
}

// So many arcs that the search leaves out what lies inside.
TEST(CurveCrossings, TellLongSharedStretchesWhole) {
  const Model m(1);
  constexpr int kPoles = 123, kFirst = 30, kLast = 90;
  std::vector<VekMathPoint> wave, other;
  for (int i = 0; i < kPoles; ++i) wave.push_back(m.At(10 * i, 6 * std::sin(i)));
  // Three poles that come down from the side, from 40 over 30 to 20, before the wave's own poles
  // follow.
  for (const double x : {260, 270, 280}) other.push_back(m.At(x, 0.1 * (300 - x) * 10));
  other.insert(other.end(), wave.begin() + kFirst, wave.begin() + kLast + 1);
  // It leaves to one side, and crosses the wave on the way to the other.
  for (const double x : {920, 940, 960, 980}) other.push_back(m.At(x, x < 950 ? 30 : -60));
  const auto make = [&](const std::vector<VekMathPoint>& places) {
    VekMathSetOfPoints poles(static_cast<int>(places.size()));
    std::vector<double> knots;
    for (size_t i = 0; i < places.size(); ++i) poles.Set(static_cast<int>(i), places[i]);
    // A cubic through n poles with single inner knots has n - 2 different knots. The wave's 123
    // poles give parameters from 0 to 1200.
    for (size_t i = 0; i + 2 < places.size(); ++i) knots.push_back(10. * static_cast<double>(i));
    return m.factory->CreateNurbsCurve(MakeKnots(3, knots), 0, poles, nullptr);
  };
  VekCurve* const curves[2] = {make(wave), make(other)};
  for (const int first : {0, 1}) {
    const std::unique_ptr<VekIntersectionCrvCrv> op(
        VekCreateIntersection(m.factory, m.newest, curves[first], curves[1 - first], VekSkillRunNow));
    // Only the crossing on the way to the other side, where the poles go from 30 to -60. The ends
    // of the stretch are no points.
    EXPECT_EQ(op->GetNumberOfPoints(), 1);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const VekCrvLimits shared = op->GetCurveLimits(curves[0]);
    EXPECT_NEAR(shared.GetLowParam(), 10 * kFirst, 2);  // they part by the tolerance within one
    // An arc of the wave needs four poles, and the last four in common are 87 to 90. They belong
    // to the arc from 870 to 880, so the stretch ends two poles before the last one.
    EXPECT_NEAR(shared.GetHighParam(), 10 * (kLast - 2), 2);
  }
}
