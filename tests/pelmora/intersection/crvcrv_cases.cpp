// Hard places of the intersection of two curves, with answers in closed form; what its options and levels change; wrong
// use; record and replay.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeometryChecker.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

namespace {

struct Place {
  double a, b;  // in the plane of the model, in units of its scale
};

// A plane tilted against all axes of space, in which the cases are written as flat drawings.
// Lengths and places are multiplied by the scale s, angles are not, so one list of expected places
// serves models of different size and position.
struct Model : TestModel {
  explicit Model(double scale = 1, const VekMathPoint& far = VekMathPoint()) : TestModel(scale), plane(far, x, y) {}
  // Members are initialised in the order in which they are declared: x and y must stand before
  // plane, which is built from them, and plane before ground. Both vectors have length 1 and are
  // square to each other, so At and On keep distances.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48};
  const VekMathPlane plane;
  VekPlane* const ground = factory->CreatePlane(plane);
  // Nurbs pays no heed to this and makes curves in space in either setting, so a case may pair a
  // p-curve with a space curve.
  bool onPlane = false;  // lines and circles are p-curves

  // At and On name the same place, once in space and once as a parameter of ground. The expected
  // places can therefore be compared in space even if the curves are p-curves.
  VekMathPoint At(const Place& p) const { return plane.GetOrigin() + x * (p.a * s) + y * (p.b * s); }
  VekSurParam On(const Place& p) const { return ground->CreateParam(p.a * s, p.b * s); }
  VekCurve* Line(const Place& p, const Place& q) const {
    if (onPlane) return factory->CreatePLine(On(p), On(q), ground);
    return factory->CreateLine(At(p), At(q));
  }
  // The angles from and to also set where a full circle closes. Cases that start at 1 or 2 keep
  // the closing point away from the meeting, since a meeting in a closing point can be told twice.
  VekCurve* Circle(const Place& centre, double radius, double from = 0, double to = Vek2PI) const {
    if (onPlane) return factory->CreatePCircle(radius * s, On(centre), from, to, ground);
    return factory->CreateCircle(radius * s, VekMathPlane(At(centre), x, y), from, to);
  }
  VekCurve* Nurbs(int degree, const std::vector<Place>& poles) const {
    // Knots are single and 10 * s apart, so there are as many arcs as poles beyond the degree.
    // Five poles of degree 1 give four arcs with knots at 0, 10, 20, 30 and 40. There must be more
    // poles than the degree.
    const int n = static_cast<int>(poles.size()), arcs = n - degree;
    std::vector<double> knots;
    for (int i = 0; i <= arcs; ++i) knots.push_back(10 * i * s);
    VekMathSetOfPoints set(n);
    for (int i = 0; i < n; ++i) set.Set(i, At(poles[static_cast<size_t>(i)]));
    return factory->CreateNurbsCurve(MakeKnots(degree, knots), 0, set, nullptr);
  }
};

// Compares the points of an operator that has run with the expected ones, in any order. Each found
// point strikes one expected place off the list; as the numbers were equal before, a run without
// failures has used up all of them. A place that is met twice must be listed twice. It steps
// through the points, so afterwards the operator stands behind the last one.
void ExpectPoints(const Model& m, VekIntersectionCrvCrv& op, VekCurve* const curves[2],
                  const std::vector<Place>& expected) {
  EXPECT_EQ(op.GetNumberOfCurves(), 0);
  ASSERT_EQ(op.GetNumberOfPoints(), static_cast<int>(expected.size()));
  std::vector<Place> left = expected;
  while (op.NextPoint()) {
    // The second argument of GetCurveParam says which operand is meant, counted from 1.
    const VekMathPoint p = curves[0]->EvalPoint(op.GetCurveParam(curves[0], 1)),
                       q = curves[1]->EvalPoint(op.GetCurveParam(curves[1], 2));
    // Two curves may meet with a gap up to the tolerance; the small excess allows for rounding.
    // The expected place has three tolerances of room, because on a flat contact the point may
    // slide along the curves.
    EXPECT_LE(p.DistanceTo(q), 1.00001e-3 * m.s);
    const auto near = std::find_if(left.begin(), left.end(),
                                   [&](const Place& place) { return m.At(place).DistanceTo(p) <= 3e-3 * m.s; });
    if (near == left.end())
      ADD_FAILURE() << "at " << (p - m.plane.GetOrigin()) * m.x / m.s << ", " << (p - m.plane.GetOrigin()) * m.y / m.s;
    else
      left.erase(near);
  }
}

constexpr double kDegree = VekPI / 180;

}  // namespace

TEST(CurveCases, EveryMeetingOnceAndNoOther) {
  struct Setting {
    double scale;
    VekMathPoint origin;
  };
  // The settings are a normal model, a tiny one, a huge one and one more than 500,000 units from
  // the origin, where coordinates have fewer digits left for small distances.
  for (const Setting& setting : {Setting{1, {1, 2, 3}}, {1e-3, {}}, {1e3, {}}, {1, {4e5, -3e5, 2e5}}})
    for (const bool onPlane : {false, true}) {
      Model m(setting.scale, setting.origin);
      m.onPlane = onPlane;
      const double near = 10 + 0.9e-3, off = 10 + 1.1e-3;  // against the tolerance of 1e-3
      // The corner has a real kink in its middle pole. The smooth curve of degree 2 has two arcs
      // that join halfway between its middle poles, in (0, 6), without a kink.
      const std::vector<Place> corner = {{-10, -10}, {0, 0}, {10, -10}}, smooth = {{-10, 0}, {-5, 6}, {5, 6}, {10, 0}};
      // Several cases stay within the tolerance over a long way and must still give one point.
      // Lines that part by 2.5e-3 over 50 are closer than 1e-3 for 20 units on either side of the
      // crossing. The parabola through (0, 10) has the circle's curvature and leaves it only by
      // about x^4 / 8000, which reaches 1e-3 near x = 1.7. The circles at one degree have centres
      // 2000 cos(0.5 degrees) apart, so their radii to a meeting lean by half a degree each.
      const struct {
        const char* name;
        VekCurve *first, *second;
        // One entry for each meeting, not for each place: the curve that comes back over its
        // touching place passes the origin at two parameters and lists it twice.
        std::vector<Place> expected;
      } cases[] = {
          {"lines at one degree",
           m.Line({-10, 0}, {10, 0}),
           m.Line({0, 0}, {10 * std::cos(kDegree), 10 * std::sin(kDegree)}),
           {{0, 0}}},
          {"circles at one degree",
           m.Circle({0, 0}, 1000, 1, 1 + Vek2PI),
           m.Circle({2000 * std::cos(kDegree / 2), 0}, 1000),
           {{1000 * std::cos(kDegree / 2), 1000 * std::sin(kDegree / 2)},
            {1000 * std::cos(kDegree / 2), -1000 * std::sin(kDegree / 2)}}},
          {"a tangent", m.Line({-20, 10}, {20, 10}), m.Circle({0, 0}, 10), {{0, 10}}},
          {"a line within the tolerance", m.Line({-20, near}, {20, near}), m.Circle({0, 0}, 10), {{0, near}}},
          {"a line beyond the tolerance", m.Line({-20, off}, {20, off}), m.Circle({0, 0}, 10), {}},
          {"circles touching outside", m.Circle({0, 0}, 10, 2, 2 + Vek2PI), m.Circle({14, 0}, 4), {{10, 0}}},
          {"circles touching inside",
           m.Circle({0, 0}, 10, 2, 2 + Vek2PI),
           m.Circle({6, 0}, 4, 1, 1 + Vek2PI),
           {{10, 0}}},
          {"lines at next to no angle", m.Line({-50, 0}, {50, 0}), m.Line({-50, -2.5e-3}, {50, 2.5e-3}), {{0, 0}}},
          {"such lines, one of which ends soon",
           m.Line({-50, 0}, {50, 0}),
           m.Line({-9, -4.5e-4}, {50, 2.5e-3}),
           {{0, 0}}},
          {"such lines that cross near an end, not in it",
           m.Line({0, 0}, {100, 0}),
           m.Line({-19.5, -1e-3}, {80.5, 4e-3}),
           {{0.5, 0}}},
          {"arcs that touch near an end, not in it",
           m.Circle({0, 0}, 50, 0.5, 2.5),
           m.Circle({0, 0.02}, 49.98, VekPIBY2 - 0.1, 3),
           {{0, 50}}},
          {"an end on a line", m.Line({0, 0}, {20, 0}), m.Line({7, 0}, {7, 9}), {{7, 0}}},
          {"a crossing beside an end", m.Line({-9, 0}, {9, 0}), m.Line({0, 0.9e-3}, {10, -4.5}), {{0, 0}}},
          {"ends meeting", m.Line({0, 0}, {20, 0}), m.Line({0, 0}, {-3, 9}), {{0, 0}}},
          {"through a corner", m.Line({0, -9}, {0, 9}), m.Nurbs(1, corner), {{0, 0}}},
          {"on a corner", m.Line({-9, 0}, {9, 0}), m.Nurbs(1, corner), {{0, 0}}},
          {"through a smooth joint", m.Line({0, -9}, {0, 9}), m.Nurbs(2, smooth), {{0, 6}}},
          {"curves of many arcs",
           m.Nurbs(1, {{0, 1}, {1, -1}, {2, 1}, {3, -1}, {4, 1}}),
           m.Nurbs(1, {{0, 0.5}, {4, 0.5}}),
           {{0.25, 0.5}, {1.75, 0.5}, {2.25, 0.5}, {3.75, 0.5}}},
          // Parabolas that touch in the third derivative at the origin; and one that comes back over a touching place.
          {"circles of curvature",
           m.Circle({0, 0}, 10, 1, 1 + Vek2PI),
           m.Nurbs(2, {{-5, 10 - 0.5 * 2.5}, {0, 10 + 0.5 * 2.5}, {5, 10 - 0.5 * 2.5}}),
           {{0, 10}}},
          {"a circle of curvature at an end",
           m.Circle({0, 0}, 10, 1, 1 + Vek2PI),
           m.Nurbs(2, {{0, 10}, {2.5, 10}, {5, 8.75}}),
           {{0, 10}}},
          {"back over a touching place",
           m.Line({-50, 0}, {50, 0}),
           m.Nurbs(1, {{-20, 20}, {0, 0}, {20, 20}, {0, 20}, {0, -20}}),
           {{0, 0}, {0, 0}}},
          {"boxes apart", m.Line({-9, 20}, {9, 20}), m.Circle({0, 0}, 10), {}},
      };
      for (const auto& c : cases)
        for (const bool swaps : {false, true}) {
          SCOPED_TRACE(std::string(c.name) + (onPlane ? ", on a plane" : "") + " at scale " +
                       std::to_string(setting.scale) + (swaps ? ", exchanged" : ""));
          // The places must not depend on which curve comes first, though the operator may treat
          // the operands differently.
          VekCurve* const curves[2] = {swaps ? c.second : c.first, swaps ? c.first : c.second};
          VekIntersectionCrvCrvCx2 op(m.factory, m.newest, curves[0], curves[1]);
          op.Run();
          ExpectPoints(m, op, curves, c.expected);
          if (!onPlane) continue;
          // Curves on one surface can be searched in its parameter plane or in space. The same
          // operator runs again in space, which also shows that a second run replaces the points
          // of the first.
          op.Force3DCompute(1);
          op.Run();
          ExpectPoints(m, op, curves, c.expected);
        }
    }
}

// The way from one to the other turns with them.
TEST(CurveCases, HelicesAtNextToNoAngleMeetWhereTheyCross) {
  const TestModel m;
  VekSurface* const surface = m.factory->CreateCylinder(VekMathAxis(), 100, -100, 100, -1, 1);
  // Turns coordinates along and across the first helix into parameters of the cylinder. (0.6, 0.8)
  // and (-0.8, 0.6) are square to each other and of length 1, and the parameters are lengths, so
  // distances on the surface are kept.
  const auto at = [&](double along, double across) {
    return surface->CreateParam(0.6 * along - 0.8 * across, 0.8 * along + 0.6 * across);
  };
  // The second line climbs 4.2e-3 over 60 and passes zero at 0 along the first. The two are closer
  // than 1e-3 for about 14 units on both sides, yet the point has to lie within 0.01 of the
  // crossing.
  VekPCurve *const first = m.factory->CreatePLine(at(-10, 0), at(40, 0), surface), *const second =
                                                                                       m.factory->CreatePLine(
                                                                                           at(-20, -1.4e-3),
                                                                                           at(40, 2.8e-3), surface);
  VekIntersectionCrvCrvCx2 op(m.factory, m.newest, first, second);
  for (const bool inSpace : {false, true}) {
    op.Force3DCompute(inSpace);
    op.Run();
    ASSERT_TRUE(op.NextPoint());
    EXPECT_LT(
        static_cast<VekCurve*>(first)->EvalPoint(op.GetCurveParam(first)).DistanceTo(surface->EvalPoint(at(0, 0))),
        0.01);
    EXPECT_FALSE(op.NextPoint());
  }
}

// They are searched in the parameter plane, which knows less than space does.
TEST(CurveCases, CurvesOfOneSurfaceMeetAsInSpace) {
  const TestModel m;
  VekPlane* const ground = m.factory->CreatePlane(VekMathPlane());
  const auto point = [&](double a, double b) { return ground->CreateParam(a, b); };
  VekSurface* const half = m.factory->CreateSphere(VekMathAxis(), 10, 0, VekPI, -VekPIBY2, VekPIBY2);
  // The parameters of the sphere are angles times its radius of 10. The meridians of angles 1 and
  // 2 thus end 10 apart in the parameter plane, although both end in the pole, which is one place
  // in space.
  const auto meridian = [&](double angle) {
    return m.factory->CreatePLine(half->CreateParam(10 * angle, 0), half->CreateParam(10 * angle, 10 * VekPIBY2), half);
  };
  // A circle that closes in (100, 0), with knots from 0 to 1.
  double around[18] = {100, 0, 100, 100, 0, 100, -100, 100, -100, 0, -100, -100, 0, -100, 100, -100, 100, 0};
  double weights[9];
  // Ones and square roots of one half in turn make the nine poles an exact circle. The small
  // circle around its closing point meets it shortly after the start and shortly before the end.
  for (int i = 0; i < 9; ++i) weights[i] = i % 2 ? std::sqrt(0.5) : 1;
  // 8 (t^2 - 1), 2 (t^3 - t) from -1.5 to 1.5 crosses itself in the origin.
  double loop[8] = {10, -3.75, -14, 7.75, -14, -7.75, 10, 3.75};
  // Drawings of three sides, which stand still at their corners. All start in the origin.
  double small[20] = {0, 0, 0, 0, 10, 0, 10, 0, 10, 0, 0, 10, 0, 10, 0, 10, 0, 0, 0, 0};
  // With each corner repeated as a pole, a side has the poles P, P, Q, Q: it is straight, and its
  // derivative is zero at both ends. The sides of this triangle leave the common corner through
  // the inside of the small one and cross x + y = 10 in (8, 2) and (2, 8), which makes three
  // points with the corner.
  double large[20] = {0, 0, 0, 0, 20, 5, 20, 5, 20, 5, 5, 20, 5, 20, 5, 20, 0, 0, 0, 0};
  double open[20] = {0, 0, 0, 0, 10, 0, 10, 0, 10, 0, 10, 10, 10, 10, 10, 10, 0, 10, 0, 10};
  // Shares the side from (0, 0) to (10, 0) with the open drawing and ends in the same (0, 10). Its
  // last side falls by 1 in 4 towards x = 10 and crosses the other there at a height of 7.5, hence
  // one stretch and two points.
  double wide[20] = {0, 0, 0, 0, 10, 0, 10, 0, 10, 0, 20, 5, 20, 5, 20, 5, 0, 10, 0, 10};
  // Oblique ones that share the corner (2.4, 6.8), in which one of them closes, and both sides beside it.
  double outer[20] = {2.4,   6.8,  2.4,   6.8,  8.4,   34.8, 8.4, 34.8, 8.4, 34.8,
                      -25.6, 12.8, -25.6, 12.8, -25.6, 12.8, 2.4, 6.8,  2.4, 6.8};
  // From the common corner its sides run along (3, 14) and (-14, 3), half as far as those of the
  // outer drawing along (6, 28) and (-28, 6). Both lie wholly in the longer ones. The corner
  // belongs to the stretches and must not be told as a point as well.
  double inner[20] = {-11.6, 9.8,  -11.6, 9.8,  2.4, 6.8,  2.4,   6.8, 2.4,   6.8,
                      5.4,   20.8, 5.4,   20.8, 5.4, 20.8, -11.6, 9.8, -11.6, 9.8};
  const auto draw = [&](double* poles) {
    return m.factory->CreatePNurbs(MakeKnots(3, {0, 1, 2, 3}, {3, 3}), 0, poles, nullptr, ground);
  };
  const struct {
    const char* name;
    const VekCurve *first, *second;
    int points, stretches = 0;
    bool inSpace = false;
  } cases[] = {
      {"meridians that end in the pole", meridian(1), meridian(2), 1},
      {"both sides of a closing point",
       m.factory->CreatePNurbs(MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}), 1, around, weights, ground),
       m.factory->CreatePCircle(0.5, point(100, 0), 1, 1 + Vek2PI, ground), 2},
      {"a line beside the node of a loop", m.factory->CreatePLine(point(-2.5001, -20), point(2.4999, 20), ground),
       m.factory->CreatePNurbs(MakeKnots(3, {0, 1}), 0, loop, nullptr, ground), 2},
      {"a part from the closing point on", m.factory->CreatePCircle(9, point(0, 0), 0, Vek2PI, ground),
       m.factory->CreatePCircle(9, point(0, 0), 0, 1, ground), 0, 1},
      {"drawings with a common corner", draw(small), draw(large), 3},
      {"drawings with a common side and end", draw(open), draw(wide), 2, 1, true},
      {"drawings with two common sides", draw(outer), draw(inner), 0, 2, true},
  };
  for (const auto& c : cases) {
    // Created without running, because the choice between parameter plane and space has to be made
    // before Run.
    const std::unique_ptr<VekIntersectionCrvCrv> op(
        VekCreateIntersection(m.factory, m.newest, c.first, c.second, VekSkillUnrun));
    op->Force3DCompute(c.inSpace);
    op->Run();
    EXPECT_EQ(op->GetNumberOfPoints(), c.points) << c.name;
    EXPECT_EQ(op->GetNumberOfCurves(), c.stretches) << c.name;
  }
}

TEST(CurveCases, LimitsDecideAlsoOverTheClosingPointAndBeyondTheEnds) {
  Model m;
  // A closed square that the line crosses in (10, 5) at parameter 15 and in (0, 5) at 35. Limits
  // whose start is greater than their end lead through the closing point: 30 to 15 covers 30 to 40
  // and 0 to 15. Crossings that lie exactly on a limit count.
  VekCurve* const curves[2] = {m.Nurbs(1, {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}), m.Line({-5, 5}, {15, 5})};
  const struct {
    double from, to;  // corners stand at 0, 10 ... 40
    std::vector<Place> expected;
  } cases[] = {
      {0, 40, {{10, 5}, {0, 5}}}, {12, 20, {{10, 5}}}, {16, 34, {}}, {35, 10, {{0, 5}}}, {30, 15, {{0, 5}, {10, 5}}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.from) + " to " + std::to_string(c.to));
    const VekCrvLimits limits(curves[0]->CreateParam(c.from), curves[0]->CreateParam(c.to));
    VekIntersectionCrvCrvCx2 op(m.factory, m.newest, curves[0], curves[1]);
    op.UseLimits(&limits, nullptr);
    op.Run();
    ExpectPoints(m, op, curves, c.expected);
  }
  // A curve goes on beyond its ends.
  VekCurve* const others[] = {m.Circle({0, 0}, 10), m.Nurbs(1, {{8, -5}, {8, 9}, {20, 9}})};
  // The first curve moves 0.2 per unit of its parameter, so limits from 0 to 100 carry it from x =
  // -9 to 11, far past its last pole at -5. The circle is met at 9.54, but not at -9.54, which
  // lies before the start.
  const std::vector<Place> expected[] = {{{std::sqrt(91), 3}}, {{8, 3}}};
  for (int i = 0; i < 2; ++i) {
    VekCurve* const pair[2] = {m.Nurbs(1, {{-9, 3}, {-7, 3}, {-5, 3}}), others[i]};
    const VekCrvLimits limits(pair[0]->CreateParam(0), pair[0]->CreateParam(100));
    VekIntersectionCrvCrvCx2 op(m.factory, m.newest, pair[0], pair[1]);
    op.UseLimits(&limits, nullptr);
    op.Run();
    ExpectPoints(m, op, pair, expected[i]);
  }
}

// Round an ellipse all places are named by one turn, and a spline ends with the model.
TEST(CurveCases, LimitsThatMeanEndlessNameEachPlaceOnce) {
  Model m;
  // The arc runs from 0.5 to 4 only. The line at height 1 meets the ellipse at angles of about 0.2
  // and 2.94, so the first of the two points exists only because the wide limits lead on around
  // the ellipse. Further turns must not add to them.
  VekCurve* const ellipse = m.factory->CreateEllipse(10, 5, m.plane, 0.5, 4);
  VekCurve* const wave = m.Nurbs(3, {{-20, 3}, {-7, -30}, {5, 40}, {20, 3}});
  VekCurve* const line = m.Line({-50, 1}, {50, 1});
  const struct {
    VekCurve *first, *second;
    int points;
  } cases[] = {{line, ellipse, 2}, {line, wave, 3}, {ellipse, wave, 2}};
  for (const double far : {1e3, 1e6, 1e12})
    for (const auto& c : cases) {
      const VekCrvLimits limits[] = {VekCrvLimits(-far, far, c.first->GetParamReference()),
                                     VekCrvLimits(-far, far, c.second->GetParamReference())};
      VekIntersectionCrvCrvCx2 op(m.factory, m.newest, c.first, c.second);
      op.UseLimits(&limits[0], &limits[1]);
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), c.points) << c.second->IsA() << " " << far;
    }
}

// In the model: 50,000 turns for a height of 2e6.
TEST(CurveCases, EndlessScrewsMeetOnEachTurn) {
  Model m;
  // All screws have a radius of 20 about the same axis, and angle sets where they start, so that
  // screws of one pitch but different angle stay apart.
  const auto screw = [&](double pitch, double angle) {
    return m.factory->CreateHelix(VekMathAxis(), VekMathPoint(20 * std::cos(angle), 20 * std::sin(angle), 0), pitch, 0,
                                  12);
  };
  VekCurve* const thread = screw(40, 0);
  // The count is the height of 2e6 times the difference in turns per unit of height. Against the
  // thread, 1/40, the line has 0 and gives 50,000; the left-handed screw -1/40, which doubles
  // this; the steeper one 1/80, which halves it. Equal pitches have no difference and no meeting.
  const struct {
    const char* name;
    VekCurve* other;
    int points;
  } cases[] = {{"along the axis", m.factory->CreateLine(VekMathPoint(0, 20, 0), VekMathPoint(0, 20, 5)), 50000},
               {"left-handed", screw(-40, 1), 100000},
               {"steeper", screw(80, 1), 25000},
               {"of the same thread", screw(40, 1), 0}};
  for (const auto& c : cases)
    for (const bool swaps : {false, true}) {
      VekCurve* const pair[] = {swaps ? c.other : thread, swaps ? thread : c.other};
      // The limits belong to the operands by position, so they are made from the exchanged pair.
      const VekCrvLimits limits[] = {VekCrvLimits(-1e12, 1e12, pair[0]->GetParamReference()),
                                     VekCrvLimits(-1e12, 1e12, pair[1]->GetParamReference())};
      VekIntersectionCrvCrvCx2 op(m.factory, m.newest, pair[0], pair[1]);
      op.UseLimits(&limits[0], &limits[1]);
      op.Run();
      // Whether a meeting at the very end of the model still counts is left open by one. Places
      // are held more strictly: the largest gap of all points must stay below 1e-6.
      EXPECT_NEAR(op.GetNumberOfPoints(), c.points, 1) << c.name;
      double gap = 0;
      while (op.NextPoint())
        gap = std::max(gap, pair[0]
                                ->EvalPoint(op.GetCurveParam(pair[0], 1))
                                .DistanceTo(pair[1]->EvalPoint(op.GetCurveParam(pair[1], 2))));
      EXPECT_LE(gap, 1e-6) << c.name;
    }
}

// A rope on a drum: ten even samples of ten turns all lie on the line along the drum.
TEST(CurveCases, WindingsMeetALineOnEachTurn) {
  const TestModel m;
  VekSurface* const drum = m.factory->CreateCylinder(VekMathAxis(), 50, -10, 210, 0, Vek2PI);
  VekCurve* const along = m.factory->CreateLine(VekMathPoint(50, 0, -5), VekMathPoint(50, 0, 205));
  for (const int turns : {7, 10, 20}) {
    // The rope climbs 8 with each turn and begins on the line itself. Its meetings stand at
    // heights 0, 8, 16 and so on up to 8 * turns, therefore one more than there are turns. After
    // the first turn its parameters lie beyond the limits of the drum.
    VekCurve* const rope =
        m.factory->CreatePLine(drum->CreateParam(0, 0), drum->CreateParam(turns * 50 * Vek2PI, turns * 8), drum);
    VekIntersectionCrvCrvCx2 op(m.factory, m.newest, along, rope);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), turns + 1);
    EXPECT_EQ(op.GetNumberOfCurves(), 0) << turns;
  }
}

// A wire is wound over the pins of a wheel, or drawn from the axle to each pin and back, so that it stands still there.
// It comes back to the axle at even steps.
TEST(CurveCases, AnAxleMeetsEachSpoke) {
  const TestModel m;
  constexpr int kSpokes = 30;
  // The first wire needs two pins for each spoke. The second has 60 arcs of degree 3 between
  // triple knots, thus 6 * 30 + 1 = 181 poles.
  VekMathSetOfPoints pins(2 * kSpokes), drawn(6 * kSpokes + 1);
  std::vector<double> knots, corners = {0};
  for (int i = 0; i < 2 * kSpokes; ++i) {
    // Pins 2k and 2k + 1 share an angle and lie on opposite sides, so the wire crosses the axle
    // between them. The sign changes after each crossing, which keeps the step to the next spoke
    // short, along the rim.
    const double angle = (i / 2 + 0.5) * VekPI / kSpokes, radius = (i + 1) / 2 % 2 ? -90 : 90;
    pins.Set(i, VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0));
    // A spoke of length 180 gets 180 units of the parameter and the step along the rim gets 10.
    // The axle is therefore passed at 90, 280, 470 and so on.
    knots.push_back(i % 2 ? knots.back() + 180 : 190 * (i / 2));
    // Only odd pins are drawn to, each with three equal poles. The poles between them are left as
    // constructed and have to be the origin, which is where the axle stands.
    for (int k = -1; k <= 1 && i % 2; ++k) drawn.Set(3 * i + k, pins[i]);
    corners.push_back(90 * (i + 1));
  }
  const VekCurve* const wires[] = {
      m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, pins, nullptr),
      m.factory->CreateNurbsCurve(MakeKnots(3, corners, std::vector<int>(2 * kSpokes - 1, 3)), 0, drawn, nullptr)};
  const VekCurve* const axle = m.factory->CreateLine(VekMathPoint(0, 0, -5), VekMathPoint(0, 0, 5));
  for (const int wire : {0, 1}) {
    const std::unique_ptr<VekIntersectionCrvCrv> spokes(
        VekCreateIntersection(m.factory, m.newest, wires[wire], axle, VekSkillRunNow));
    // The wound wire passes the axle once for each spoke. The drawn one also starts and ends
    // there, so it has one meeting more than spokes.
    EXPECT_EQ(spokes->GetNumberOfPoints(), kSpokes + wire);
  }
}

// The weights only change how fast the parameter runs: the shape stays.
TEST(CurveCases, ALineMeetsARationalArcHoweverItsWeightsGrow) {
  constexpr double heights[] = {-10, 20, -30, 30, -10, 20};
  const TestModel m;
  const VekCurve* const line = m.factory->CreateLine(VekMathPoint(-5, 0, 0), VekMathPoint(55, 0, 0));
  for (const double growth : {1, 4, 10}) {
    VekMathSetOfPoints poles(6);
    double weights[6];
    // Weights that grow by a constant factor leave the shape alone but crowd the parameter: with a
    // factor of 10, the place that belonged to 1/2 moves to 1/11. The three meetings must be found
    // at this uneven pace too.
    for (int i = 0; i < 6; ++i) poles.Set(i, VekMathPoint(10 * i, heights[i], 0)), weights[i] = std::pow(growth, i);
    const VekCurve* const arc = m.factory->CreateNurbsCurve(MakeKnots(5, {0, 1}), 1, poles, weights);
    const std::unique_ptr<VekIntersectionCrvCrv> op(
        VekCreateIntersection(m.factory, m.newest, arc, line, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 3) << growth;
  }
}

// The ridge of a curved roof is a slight crease, which short splines on the roof cross inside one of their arcs.
TEST(CurveCases, ShortCurvesMeetTheCreaseThatTheyCross) {
  const TestModel m;
  VekMathGridOfPoints poles(3, 3);
  // The second row stands at y = 0 and is 5 higher than its neighbours at y = -100 and 100, a
  // slope of 0.05 on each side. The first direction bends smoothly upwards in the middle, so the
  // ridge is a curve and not a straight line.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      poles(i, j) = VekMathPoint(50 * i, 100 * (j - 1), (j == 1 ? 0 : -5) + (i == 1 ? 12 : 0));
  VekNurbsSurface* const roof =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 100}), MakeKnots(1, {-100, 0, 100}), 0, poles, nullptr);
  VekCurve* const ridge = roof->CreateIsoParametricCurve(2, roof->CreateParam(50, 0), m.factory);
  for (const double length : {0.1, 0.5, 2., 50.}) {
    VekMathSetOfPointsND places(2);
    // The places scale with the length, from -0.3 to 0.7 of it across the ridge. The crossing
    // falls between the first two, not on a given place, and there is only one.
    for (const auto& [u, v] : {std::pair(50., -0.3), {50 + 0.1 * length, 0.2}, {50 - 0.1 * length, 0.7}}) {
      const double uv[] = {u, v * length};
      places.AddPoint(uv);
    }
    VekCurve* const across = m.factory->CreatePSpline(places, 0, 1, roof);
    for (const auto& [first, second] : {std::pair(across, ridge), {ridge, across}}) {
      const std::unique_ptr<VekIntersectionCrvCrv> op(
          VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfPoints(), 1) << length;
      op->NextPoint();
      EXPECT_NEAR(across->EvalPoint(op->GetCurveParam(across)).GetY(), 0, 1e-6) << length;
    }
  }
}

TEST(CurveCases, AContactAtAClosingPointIsExact) {
  Model m;
  // The ellipse starts and ends in (10, 0), exactly where the coin touches it from outside. The
  // coin begins on its far side, in (20, 0), so the two points come from the ellipse alone. Their
  // distance from the contact is held to 1e-9, far below the tolerance.
  VekCurve *const oval = m.factory->CreateEllipse(10, 20, m.plane, 0, Vek2PI), *const coin = m.Circle({15, 0}, 5);
  for (const bool swaps : {false, true}) {
    VekIntersectionCrvCrvCx2 op(m.factory, m.newest, swaps ? coin : oval, swaps ? oval : coin);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 2);  // at both ends of the ellipse
    while (op.NextPoint()) EXPECT_LT(oval->EvalPoint(op.GetCurveParam(oval)).DistanceTo(m.At({10, 0})), 1e-9);
  }
}

// Though the curves cross on both sides of it.
TEST(CurveCases, AContactOverAClosingPointIsOnePlace) {
  Model m;
  for (const bool onPlane : {false, true}) {
    m.onPlane = onPlane;
    // The line cuts 3e-4 into the ring and crosses it at heights of about 0.077 and -0.077, on
    // either side of the closing point. What is wanted is the place between them, (10, 0), so the
    // crossings themselves would fail the last check. The number of points is open, as the closing
    // point may be told at both ends.
    VekCurve *const ring = m.Circle({0, 0}, 10), *const line = m.Line({10 - 3e-4, -20}, {10 - 3e-4, 20});
    for (const bool swaps : {false, true}) {
      VekIntersectionCrvCrvCx2 op(m.factory, m.newest, swaps ? line : ring, swaps ? ring : line);
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), 0);
      EXPECT_GE(op.GetNumberOfPoints(), 1);
      while (op.NextPoint()) EXPECT_LT(ring->EvalPoint(op.GetCurveParam(ring)).DistanceTo(m.At({10, 0})), 1e-3);
    }
  }
}

// Circles as other programs write them. Rounding leaves a slight kink where their arcs join, and lets curves sway
// where they touch.
TEST(CurveCases, TypedCirclesMeetWhereTheirArcsJoin) {
  constexpr double kUnit = 1e-4;
  for (int turn = 0; turn < 200; ++turn) {
    const TestModel m;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    // Puts a place of the drawing into space and rounds each coordinate to kUnit. Poles and ends
    // of lines pass through here, so errors up to half a unit in each coordinate turn exact
    // contacts into near ones.
    const auto type = [&](double x, double y) {
      VekMathPoint at = place * VekMathPoint(x, y, 0);
      for (int k = 0; k < 3; ++k) at[k] = std::round(at[k] / kUnit) * kUnit;
      return at;
    };
    // Four arcs of degree 2 that join at double knots. The weights are 1 for the even poles and
    // the square root of one half for the odd ones.
    const auto circle = [&](double x, double radius) {
      VekMathSetOfPoints poles(9);
      double weights[9];
      for (int i = 0; i < 9; ++i) {
        const auto& [cosine, sine] = kImportedCorners[i];
        poles.Set(i, type(x + radius * cosine, radius * sine)), weights[i] = std::pow(0.5, 0.5 * (i % 2));
      }
      return m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}), 1, poles, weights);
    };
    const double r = 10 + turn % 31;
    VekCurve* const ring = circle(0, r);
    // The small circle has radius 5 and its centre at 5 - r, so it touches the ring from inside in
    // (-r, 0). The last line touches in (0, r), and the first crosses there and in (0, -r).
    const struct {
      const char* name;
      VekCurve* curve;
      int points;
    } cases[] = {{"line through the centre", m.factory->CreateLine(type(0, -60), type(0, 60)), 2},
                 {"circle that touches inside", circle(5 - r, 5), 1},
                 {"line that touches", m.factory->CreateLine(type(-60, r), type(60, r)), 1}};
    for (const auto& [name, curve, points] : cases) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      VekIntersectionCrvCrvCx2 op(m.factory, m.newest, ring, curve);
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), 0);
      std::vector<VekMathPoint> places;  // the closing point can be told at both ends
      while (op.NextPoint()) {
        const VekMathPoint at = ring->EvalPoint(op.GetCurveParam(ring, 1));
        // Reports of one contact can differ by rounding, so those nearer than 2e-3 count as one
        // place. Comparing the raw number of points would fail at the closing point.
        if (std::ranges::none_of(places, [&](const VekMathPoint& known) { return known.DistanceTo(at) < 2e-3; }))
          places.push_back(at);
      }
      EXPECT_EQ(places.size(), static_cast<size_t>(points));
    }
  }
}

// All of the ring is equally far from where the line starts, but for rounding.
TEST(CurveCases, ALineFromTheCentreLeavesARingOnce) {
  TestModel m;
  const VekMathPoint centre(20000, 10, 0);
  VekCurve* const ring =
      m.factory->CreateEllipse(2, 2, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
  for (const double x : {0., 1., 3.}) {
    // The lines are at least 20 long and start inside a ring of radius 2, so they leave it once.
    // The case x = 0 runs along one of the ring's own axes.
    VekCurve* const line = m.factory->CreateLine(centre, centre + VekMathVector(x, 20, 0));
    VekIntersectionCrvCrvCx2 op(m.factory, m.newest, line, ring);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 1) << x;
  }
}

// The closing point of a curve was one solution, and stands at both of its ends since then; but an end of the first
// curve is one solution wherever it lies on the second. Where two curves stay within the tolerance between two
// crossings they share a stretch, which newer levels know to be one point.
TEST(CurveCases, LevelsAndOptions) {
  Model m;
  // The ring closes in (10, 0). The ray starts there, while the other line passes through it at a
  // place inside its limits; only the latter has two points at the newest level when it is the
  // first curve.
  VekCurve *const ring = m.Circle({0, 0}, 10), *const ray = m.Line({10, 0}, {20, 1}),
                  *const across = m.Line({5, 0}, {20, 0});
  // The curve is y = x^2 / 20 and the line lies 4e-4 above its lowest place. They cross near x =
  // -0.09 and 0.09, and between these the gap stays below 1e-3.
  VekCurve* const graze[2] = {m.Nurbs(2, {{-10, 5}, {0, -5}, {10, 5}}), m.Line({-20, 4e-4}, {20, 4e-4})};
  for (const bool isNew : {false, true}) {
    // Without a configuration the operators take the old rules, so both sets of answers are pinned
    // down here.
    VekSoftwareConfiguration* const level = isNew ? m.newest : nullptr;
    VekIntersectionCrvCrvCx2 closing(m.factory, level, ring, ray), closingSecond(m.factory, level, ray, ring);
    VekIntersectionCrvCrvCx2 crossedSecond(m.factory, level, across, ring);
    closing.Run(), closingSecond.Run(), crossedSecond.Run();
    EXPECT_EQ(closing.GetNumberOfPoints(), isNew ? 2 : 1);
    EXPECT_EQ(closingSecond.GetNumberOfPoints(), 1);
    EXPECT_EQ(crossedSecond.GetNumberOfPoints(), isNew ? 2 : 1);

    VekIntersectionCrvCrvCx2 grazing(m.factory, level, graze[0], graze[1]);
    grazing.Run();
    EXPECT_EQ(grazing.GetNumberOfPoints(), isNew ? 1 : 0);
    EXPECT_EQ(grazing.GetNumberOfCurves(), isNew ? 0 : 1);
    // With these two settings the stretch comes back at the newest level as well, so the questions
    // about stretches below hold for both.
    grazing.SetStabilizeConfusions(0);
    grazing.SetReconvergence(1);
    grazing.Run();
    ASSERT_TRUE(grazing.NextCurve());
    EXPECT_FALSE(grazing.GetTangentialWarningDiagnostic());
    VekCrvParam best[2];
    // The best place must lie within the limits of the stretch on both curves, and the gap there
    // may not exceed the smaller of the gaps at its two ends.
    grazing.GetBestConfusionParam(best[0], best[1]);
    double apart[2];
    for (int i = 0; i < 2; ++i) {
      EXPECT_TRUE(grazing.GetCurveLimits(graze[i]).IsContaining(best[i], 1e-6));
      VekCrvParam end[2];
      i ? grazing.GetSecondConfusionParam(end[0], end[1]) : grazing.GetFirstConfusionParam(end[0], end[1]);
      apart[i] = graze[0]->EvalPoint(end[0]).DistanceTo(graze[1]->EvalPoint(end[1]));
    }
    EXPECT_LE(graze[0]->EvalPoint(best[0]).DistanceTo(graze[1]->EvalPoint(best[1])),
              std::min(apart[0], apart[1]) + 1e-9);
  }
}

// Where a ring closes on the first curve there are two points, whose order rounding does not decide.
TEST(CurveCases, PointsFollowTheFirstCurveAndThenTheSecond) {
  for (int i = 0; i < 20; ++i) {
    const Model m;
    // The line and the ring turn together in steps of 0.1, so that rounding falls differently each
    // time while the answer remains the same.
    const VekMathVector x = m.x * std::cos(0.1 * i) + m.y * std::sin(0.1 * i),
                        y = m.y * std::cos(0.1 * i) - m.x * std::sin(0.1 * i);
    VekCurve *const line = m.factory->CreateLine(VekMathPoint() - x * 50, VekMathPoint() + x * 50),
                    *const ring = m.factory->CreateCircle(20, VekMathPlane(VekMathPoint(), x, y));
    const std::unique_ptr<VekIntersectionCrvCrv> op(
        VekCreateIntersection(m.factory, m.newest, line, ring, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfPoints(), 3);
    // The line first meets the ring opposite its closing point, at half a turn. Then it reaches
    // the closing point, where both points have the same parameter on the line, and the parameter
    // on the ring puts 0 before a full turn.
    for (const double angle : {VekPI, 0., Vek2PI}) {
      ASSERT_TRUE(op->NextPoint());
      EXPECT_NEAR(op->GetCurveParam(ring, 2).GetParam(), 20 * angle, 1e-6) << i;
    }
  }
}

// However large the model is, and wherever the curves lie in it.
TEST(CurveCases, PointsOfFreeCurvesFollowTheFirstOneEverywhere) {
  for (const double scale : {1e-3, 1., 1e3})
    for (const double far : {0., 4e5}) {
      const Model m(scale, VekMathPoint(far * scale, 0, 0));
      // The second ellipse is the first one turned by a right angle, so they cross four times,
      // once in each quarter.
      VekCurve* const ellipses[] = {
          m.factory->CreateEllipse(5 * scale, 3 * scale, VekMathPlane(m.At({0, 0}), m.x, m.y), 0, Vek2PI),
          m.factory->CreateEllipse(5 * scale, 3 * scale, VekMathPlane(m.At({0, 0}), m.y, -m.x), 0, Vek2PI)};
      const std::unique_ptr<VekIntersectionCrvCrv> op(
          VekCreateIntersection(m.factory, m.newest, ellipses[0], ellipses[1], VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfPoints(), 4);
      // Starting from 0, the parameters on the first ellipse must grow strictly; a repeated or
      // exchanged point would fail.
      for (double former = 0; op->NextPoint(); former = op->GetCurveParam(ellipses[0]).GetParam())
        EXPECT_GT(op->GetCurveParam(ellipses[0]).GetParam(), former) << scale << ", " << far;
    }
}

TEST(CurveCases, AnOperatorThatIsUsedAgainForgetsTheOldCurve) {
  Model m;
  VekCurve* const ring = m.Circle({0, 0}, 10);
  // The order matters: a shared stretch comes first, then crossings, then nothing at all, then
  // crossings again, so that leftovers of a former result would show.
  VekCurve* const others[] = {m.Circle({0, 0}, 10, 1, 3), m.Line({-20, 0.5}, {20, 0.5}), m.Line({-20, 30}, {20, 30}),
                              m.Circle({12, 0}, 7)};
  VekIntersectionCrvCrvCx2 reused(m.factory, m.newest, ring, others[0]);
  const VekCrvLimits half(ring->GetStartLimit(), ring->CreateParam(30));
  reused.UseLimits(&half, &half);
  for (VekCurve* other : others) {
    // The new curve drops the old results at once, before Run, and the limits of the second
    // operand. The limits of the ring stay, which is why the fresh operator is given those and
    // none for the other curve.
    reused.SetCurve(other);  // and its limits go
    EXPECT_EQ(reused.GetNumberOfPoints() + reused.GetNumberOfCurves(), 0);
    reused.Run();
    VekIntersectionCrvCrvCx2 fresh(m.factory, m.newest, ring, other);
    fresh.UseLimits(&half, nullptr);
    fresh.Run();
    ASSERT_EQ(reused.GetNumberOfPoints(), fresh.GetNumberOfPoints());
    EXPECT_EQ(reused.GetNumberOfCurves(), fresh.GetNumberOfCurves());
    while (reused.NextPoint() && fresh.NextPoint())
      EXPECT_EQ(reused.GetCurveParam(other, 2), fresh.GetCurveParam(other, 2));
  }
}

TEST(CurveCases, WrongUse) {
  Model m;
  VekCurve *ring = m.Circle({0, 0}, 10), *line = m.Line({-20, 0}, {0, 0.5}), *foreign = m.Line({0, 0}, {1, 1});
  using Call = std::function<void(VekIntersectionCrvCrv&)>;
  // Turns a call into text made of the number of the error and its first two parameters, or "none"
  // if nothing was thrown. Errors of other types pass through and fail the test.
  const auto errorOf = [](const std::function<void()>& call) {
    try {
      call();
    } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
      return std::to_string(error->GetId() - 0x20000) + " " + error->GetParameter(1) + " " + error->GetParameter(2);
    }
    return std::string("none");
  };
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(m.factory, m.newest, ring, line, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfPoints(), 1);
  // All these calls are made before the first NextPoint. A curve that is not an operand is
  // reported with 3 even so, which means that it is noticed before the missing step to a point.
  const struct {
    Call call;
    const char* expected;
  } calls[] = {
      {[](auto& o) { o.GetCartesianPoint(); }, "5 NextPoint GetCartesianPoint"},
      {[&](auto& o) { o.GetPointOnCurve(ring); }, "5 NextPoint GetPointOnCurve"},
      {[&](auto& o) { o.GetCurveParam(line, 2); }, "5 NextPoint GetCurveParam"},
      {[&](auto& o) { o.GetCurveLimits(ring); }, "5 NextCurve GetCurveLimits"},
      {[](auto& o) { o.GetTangentialWarningDiagnostic(); }, "5 NextCurve GetTangentialWarningDiagnostic"},
      {[&](auto& o) { o.GetPointOnCurve(foreign); }, "3 VekCurve GetPointOnCurve"},
      {[&](auto& o) { o.GetCurveParam(foreign); }, "3 VekCurve GetCurveParam"},
      {[&](auto& o) { o.GetCurveLimits(foreign); }, "3 VekCurve GetCurveLimits"},
  };
  for (const auto& c : calls) EXPECT_EQ(errorOf([&] { c.call(*op); }), c.expected);
  ASSERT_TRUE(op->NextPoint());
  VekMathPoint point;
  op->GetCartesianPoint()->GetCoord(point);
  EXPECT_LT(point.DistanceTo(ring->EvalPoint(op->GetCurveParam(ring))), 1e-9);
  EXPECT_FALSE(op->NextPoint());
  // Once NextPoint has answered false there is no current point again, and the question fails as
  // it did before the first step.
  EXPECT_EQ(errorOf([&] { op->GetCartesianPoint(); }), "5 NextPoint GetCartesianPoint");
  VekPointOnEdgeCurve *start, *end;
  EXPECT_EQ(op->GetEdgeCurve(start, end), nullptr);

  VekCurve* const none = nullptr;
  EXPECT_EQ(errorOf([&] { VekCreateIntersection(m.factory, m.newest, ring, none, VekSkillRunNow); }),
            "11 VekIntersection VekCurve");
  // Built directly, operators without a curve or a factory do not throw: Run answers 0 and there
  // is nothing to step through.
  VekIntersectionCrvCrvCx2 empty(m.factory, m.newest, ring, nullptr), homeless(nullptr, m.newest, ring, line);
  for (VekIntersectionCrvCrvCx2* broken : {&empty, &homeless}) {
    EXPECT_EQ(broken->Run(), 0);
    EXPECT_FALSE(broken->NextPoint() || broken->NextCurve());
  }
}

// Whether a curve is sound another family tells, which this test plays.
TEST(CurveCases, ChecksAnswerTheWorstThatWasFound) {
  using Findings = VekGeometryChecker::Findings;
  // These must be static, because the lambda is turned into a plain function pointer and so cannot
  // capture anything. They are filled anew for each case.
  static const VekCurve* operands[2];
  static Findings found[3];  // on both operands and on edge curves
  const VekGeometryChecker checker(
      +[](VekGeoFactory*, VekSoftwareConfiguration*, VekCurve* curve, VekOzmOutput&, bool) {
        // Any curve that is neither operand is taken for an edge curve made by the operator.
        return found[curve == operands[0] ? 0 : curve == operands[1] ? 1 : 2];
      });
  Model m;
  VekCurve *const first = m.Line({0, 0}, {9, 0}), *const second = m.Line({5, 0}, {20, 0});
  operands[0] = first, operands[1] = second;
  const VekCrvLimits empty;
  // Findings hold errors first and then warnings. A check answers 0 for none, 1 if there are only
  // warnings and 2 as soon as there is an error, whichever curve has it. The lines share the
  // stretch from 5 to 9, which gives CheckOutput a curve to look at. Empty limits count as an
  // error of the input and leave no result, so the output has nothing to complain of.
  const struct {
    Findings first, second, edge;
    bool hasNoLimits;
    int input, output;
    const char* text;
  } cases[] = {
      {{}, {}, {}, false, 0, 0, "***** End of checkoutput : 0 warnings and 0 errors. \n"},
      {{}, {0, 2}, {0, 3}, false, 1, 1, "2 warning(s) found on _Curve2\n"},
      {{4, 0}, {0, 2}, {1, 3}, false, 2, 2, " _Curve1 not valid : 4 error(s) found\n2 warning(s) found on _Curve2\n"},
      {{}, {}, {}, true, 2, 0, " _LimitsOnCurve[1] is empty.\n"},
  };
  for (const auto& c : cases) {
    found[0] = c.first, found[1] = c.second, found[2] = c.edge;
    VekIntersectionCrvCrvCx2 op(m.factory, m.newest, first, second);
    if (c.hasNoLimits) op.UseLimits(nullptr, &empty);
    VekOzmOutput out(VekOzmOutput::Memory);
    EXPECT_EQ(op.CheckInput(out), c.input);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), c.hasNoLimits ? 0 : 1);
    EXPECT_EQ(op.CheckOutput(out), c.output);
    std::string text;
    out.Get(text);
    // Both checks write into the same output, so the expected text may come from either.
    EXPECT_NE(text.find(c.text), std::string::npos) << text;
  }
}

TEST(CurveReplay, PointsAndSharedStretchesAreRecordedAndCompared) {
  for (const bool isShared : {false, true})
    CheckReplay("VekIntersectionCrvCrv", [&](bool first) {
      Model m;
      // The flag moves an end slightly, so that the two kinds of run have different results. With
      // the circle both find two points. With the lines, an end in (0, 0.5) keeps the slope of 1
      // in 40 and gives a stretch, whereas an end in (1, 0.5) leaves only the common start, one
      // point.
      VekCurve* const line = m.Line({-20, 0}, {20, first || isShared ? 1. : 1.1});
      VekCurve* const other = isShared ? m.Line({-20, 0}, {first ? 0. : 1., 0.5}) : m.Circle({0, 0}, 10);
      VekIntersectionCrvCrvCx2 op(m.factory, m.newest, line, other);
      const VekCrvLimits limits = line->GetLimits();
      op.UseLimits(&limits, nullptr);
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), isShared && first ? 0 : isShared ? 1 : 2);
    });
}
