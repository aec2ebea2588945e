// Arcs of a given radius between two curves of a parameter plane, or a curve and a point.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/construction/VekCornerPtPCrv.h"
#include "pelmora/construction/VekCornerResult.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// Helpers take unscaled numbers and multiply them by s. A radius handed straight to an operator is
// not scaled for the caller, so tests with a scale multiply it by m.s themselves.
struct Model : TestModel {
  explicit Model(double scale = 1) : TestModel(scale) {}
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  VekSurParam At(double u, double v) const { return plane->CreateParam(u * s, v * s); }
  VekPCurve* Line(double u0, double v0, double u1, double v1) {
    return factory->CreatePLine(At(u0, v0), At(u1, v1), plane);
  }
  VekPCurve* Circle(double u, double v, double r) { return factory->CreatePCircle(r * s, At(u, v), 0, Vek2PI, plane); }
  // A spline through seven points of v = u² / 100, from (-30, 9) over (0, 0) to (30, 9). It runs
  // towards growing u, so its side 1 is the hollow one, above it.
  VekPCurve* Bow() {
    VekMathSetOfPointsND points(2);
    for (int i = -3; i < 4; ++i) {
      const double uv[2] = {10. * i * s, 1. * i * i * s};
      points.AddPoint(uv);
    }
    return factory->CreatePSpline(points, 0, 1, plane);
  }
  VekPointOnSurface* Point(double u, double v) { return factory->CreatePointOnSurface(At(u, v), plane); }
};

// The current arc has the radius, ends at both places and is the shorter way between them.
template <class Op>
void ExpectArc(Op& op, const Model& m, double radius, const VekMathPoint& a, const VekMathPoint& b) {
  auto* const circle = static_cast<VekPCircle*>(op.GetCircle());
  ASSERT_TRUE(circle);
  EXPECT_NEAR(circle->GetRadius(), radius * m.s, 1e-9 * m.s);
  const VekCrvLimits limits = circle->GetLimits();
  const VekMathPoint low = circle->EvalPoint(limits.GetLow()), high = circle->EvalPoint(limits.GetHigh());
  // The arc may run either way, so both pairings of its ends with a and b are tried and the better
  // one counts.
  EXPECT_LT(std::min(low.DistanceTo(a) + high.DistanceTo(b), low.DistanceTo(b) + high.DistanceTo(a)), 1e-5 * m.s);
  // The limit is half the circumference, as the circle's parameters are measured in length here.
  // The small addition lets an exact half circle pass.
  EXPECT_LE(limits.GetHighParam() - limits.GetLowParam(), (VekPI * radius + 1e-5) * m.s);
}

VekMathPoint PointOf(const VekPointOnCurve* point) {
  VekMathPoint at;
  point->GetCoord(at);
  return at;
}

}  // namespace

TEST(CornerResult, StandsInTheOrderOfFirstParameters) {
  const auto at = [](double x) { return VekCrvParam(x, 1, nullptr); };
  VekCornerResult* head = new VekCornerResult(at(3), at(0));
  const double pairs[][2] = {{1, 1}, {2, 2}, {1, 3}};
  // InsertSorted returns the head, which changes when the new pair goes first, as (1, 1) does
  // before (3, 0). Of the two pairs that begin with 1, the one inserted earlier stays ahead, so
  // the second parameters read 1, 3, 2, 0.
  for (const auto& pair : pairs) head = VekCornerResult::InsertSorted(head, at(pair[0]), at(pair[1]));
  std::vector<double> found;  // the second ones
  while (head) {
    VekCrvParam param;
    head->GetParam(param, 2);
    found.push_back(param.GetParam());
    // Each result is deleted on its own at the end of the turn. The next one has to be read before
    // that, while this one still exists.
    std::unique_ptr<VekCornerResult> gone(head);
    head = head->GetNext();
  }
  EXPECT_EQ(found, (std::vector<double>{1, 3, 2, 0}));
}

TEST(Corner, TouchesBothCurvesOnTheSidesOfTheIndication) {
  for (const double scale : {1., 100.}) {
    Model m(scale);
    // The indication selects the side of each curve: (5, 5) puts the centre at (3, 3), (-5, 5) at
    // (-3, 3). Inside the circle of radius 10 the centre is 2 above the line and 8 from the
    // origin, so at u = ±7.75, which makes two corners. A radius of 60 would touch the last two
    // lines at 60, beyond their ends at 50.
    const struct {
      VekPCurve *first, *second;
      double u, v, radius;
      size_t corners;
    } cases[] = {{m.Line(-50, 0, 50, 0), m.Line(0, -50, 0, 50), 5, 5, 3, 1},
                 {m.Line(-50, 0, 50, 0), m.Line(0, -50, 0, 50), -5, 5, 3, 1},
                 {m.Line(-50, 0, 50, 0), m.Circle(0, 0, 10), 0, 5, 2, 2},
                 {m.Line(3, 0, 50, 0), m.Line(0, 3, 0, 50), 5, 5, 3, 1},  // at the ends
                 {m.Line(-50, 5, 50, 5), m.Bow(), 0, 3, 1, 2},
                 {m.Line(0, 0, 50, 0), m.Line(0, 0, 0, 50), 5, 5, 60, 0}};
    for (const auto& it : cases) {
      const std::unique_ptr<VekCornerPCrvPCrv> op(VekCreateCornerPCrvPCrv(
          m.factory, m.newest, it.first, it.second, m.Point(it.u, it.v), it.radius * m.s, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfCorners(), static_cast<int>(it.corners));
      EXPECT_FALSE(op->HasConfusion());
      double last = -1e9;
      // NextCorner steps to the first corner as well, so it comes before the getters, which all
      // speak of the current corner.
      while (op->NextCorner()) {
        VekPointOnCurve *const a = op->GetPointOnPCurve(it.first), *const b = op->GetPointOnPCurve(it.second);
        ExpectArc(*op, m, it.radius, PointOf(a), PointOf(b));
        VekCrvParam param;
        a->GetParam(param);
        // Corners come in rising order of their parameter on the first curve; last starts below
        // any parameter used here.
        EXPECT_GT(param.GetParam(), last);
        last = param.GetParam();
        ASSERT_TRUE(op->GetCircleCurve());
      }
    }
  }
}

// Imported lines may have knots from 0 to 1, and end a hair before the corner that takes all of them.
TEST(Corner, TakesAllOfTypedLines) {
  Model m;
  // A line of degree 1 whose parameter runs from 0 to 1 whatever its length, so a parameter step
  // is not a distance.
  const auto makeLine = [&](double u, double v) {
    const double ends[] = {0, 0, u, v};
    return m.factory->CreatePNurbs(MakeKnots(1, {0, 1}), 0, ends, nullptr, m.plane);
  };
  // A radius of 10 touches both lines at 10 from their common start. The shortest line misses that
  // by 4e-4 and must still get its corner.
  for (const double length : {9.9996, 10., 10.0004}) {
    const std::unique_ptr<VekCornerPCrvPCrv> op(VekCreateCornerPCrvPCrv(m.factory, m.newest, makeLine(length, 0), 1,
                                                                        makeLine(0, length), -1, 10, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCorners(), 1) << length;
  }
}

TEST(Corner, TellsWhatHasNoSingleArc) {
  Model m;
  // Side 1 is to the left of a curve's direction and -1 to the right. Between these lines, 4
  // apart, an arc of radius 2 can have its centre anywhere on v = 2, so there is no single answer.
  // The second call reverses the upper line and its sign, which describes the same strip.
  VekPCurve *const low = m.Line(0, 0, 50, 0), *const high = m.Line(0, 4, 50, 4), *const circle = m.Circle(0, 0, 5);
  std::unique_ptr<VekCornerPCrvPCrv> op(
      VekCreateCornerPCrvPCrv(m.factory, m.newest, low, 1, high, -1, 2, VekSkillRunNow));
  EXPECT_TRUE(op->HasConfusion());
  op.reset(VekCreateCornerPCrvPCrv(m.factory, m.newest, low, 1, m.Line(50, 4, 0, 4), 1, 2, VekSkillRunNow));
  EXPECT_TRUE(op->HasConfusion());
  // The second line now begins where the first one ends, and they run beside each other only over
  // the shared length. An overlap of 0.005 counts as one place and gives one corner, while 0.02 is
  // already a family of arcs and gives none.
  for (const double shared : {0.005, 0.02}) {
    op.reset(
        VekCreateCornerPCrvPCrv(m.factory, m.newest, low, 1, m.Line(50 - shared, 4, 90, 4), -1, 2, VekSkillRunNow));
    EXPECT_EQ(op->HasConfusion(), shared > 0.01);
    EXPECT_EQ(op->GetNumberOfCorners(), shared < 0.01);
  }
  // Inside a circle of radius 5, an arc of radius 5 can only have its centre at the circle's own,
  // (0, 0), but touching the line on its left needs a centre at v = 5.
  op.reset(VekCreateCornerPCrvPCrv(m.factory, m.newest, circle, 1, low, 1, 5, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCorners(), 0);

  // Opposite contacts: the half towards the indicated place.
  for (const double u : {-3., 3.}) {
    // The circle's lowest point is (0, 4), so the arc's centre is (0, 2) and it touches at (0, 0)
    // and (0, 4). Both halves are equally long, and only the indication can choose: its middle
    // must be at u = 2 or u = -2.
    op.reset(VekCreateCornerPCrvPCrv(m.factory, m.newest, m.Line(-9, 0, 9, 0), m.Circle(0, 9, 5), m.Point(u, 2), 2,
                                     VekSkillRunNow));
    ASSERT_TRUE(op->NextCorner());
    VekPCurve* const half = op->GetCircle();
    VekCrvParam middle;
    middle.SetParam(0.5, half->GetLimits());
    EXPECT_NEAR(half->EvalPoint(middle).GetX(), u > 0 ? 2 : -2, 1e-3);
  }
}

TEST(Corner, NeedsAnIndicationOnItsSurface) {
  Model m, other;
  VekPCurve *const first = m.Line(0, 0, 50, 0), *const second = m.Line(0, 0, 0, 50);
  const auto make = [&](const VekPointOnSurface* indication) {
    // The operator is created without being run, so what throws is the check of the inputs on
    // creation. A plane of another model does not count as the same surface, though it lies in the
    // same place.
    delete VekCreateCornerPCrvPCrv(m.factory, m.newest, first, second, indication, 5, VekSkillUnrun);
  };
  EXPECT_NO_THROW(make(m.Point(5, 5)));
  EXPECT_THROW(make(nullptr), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(make(other.Point(5, 5)), VekGeoOpeInputError::ThrowSmartPtr);
}

// The centre of an arc that is as round as the curve stands still there, at a tip of the centres' path. What passes
// that tip by less than the resolution touches once, or on both sides of it.
TEST(Corner, MayBeAsRoundAsTheCurve) {
  Model m;
  // The curve is v = 0.05 u². Its radius of curvature is 10 * (1 + u² / 100)^1.5, about 13.975 at
  // u = 5, and the arc gets exactly this radius.
  const double u[] = {0, 1}, v[] = {0, 0, 0.05}, x = 5, radius = 10 * std::pow(1 + x * x / 100, 1.5);
  const VekMathPolynomX along(1, u), up(2, v);
  VekPCurve* const bowl = m.factory->CreatePCurveEquation(&along, &up, 0, 30, 0, 30, m.plane);
  // The centre of curvature at x, (-x³ / 100, 10 + 0.15 x²), which is (-1.25, 13.75) for x = 5.
  const VekMathPoint2D tip(-x * x * x / 100, 10 + 0.15 * x * x);
  const struct {
    double beyond;
    std::vector<double> contacts;
  } cases[] = {{0, {x}}, {-3e-4, {x}}, {-3e-3, {}}, {3e-4, {4.9293, 5.0707}}, {3e-3, {4.7764, 5.2236}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.beyond);
    // An upright wall with the arc on its left has the centre one radius before it, so the centre
    // is at tip[0] + beyond.
    const double wall = tip[0] + radius + it.beyond;
    const std::unique_ptr<VekCornerPCrvPCrv> op(
        VekCreateCornerPCrvPCrv(m.factory, m.newest, bowl, 1, m.Line(wall, -30, wall, 50), 1, radius, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCorners(), static_cast<int>(it.contacts.size()));
    for (const double contact : it.contacts) {
      op->NextCorner();
      EXPECT_NEAR(PointOf(op->GetPointOnPCurve(bowl)).GetX(), contact, 1e-3);
    }
  }
}

// Centres beside the curves run next to each other over a long way.
TEST(Corner, BetweenCurvesThatHardlyPart) {
  Model m;
  // The poles lie on one line but at uneven distances, so this cubic is straight while its
  // parameter does not grow evenly with length. A comparison by parameters would not show that it
  // runs along the plain line.
  const double turn = 0.7373, poles[4] = {0, 3, 7, 10};
  double straight[8];
  for (int i = 0; i < 4; ++i)
    straight[2 * i] = poles[i] * std::cos(turn), straight[2 * i + 1] = poles[i] * std::sin(turn);
  VekPCurve* const oval = m.factory->CreatePEllipse(20, 10, 0, m.At(0, 0), 0, Vek2PI, m.plane);
  VekPCurve* const slope = m.factory->CreatePNurbs(MakeKnots(3, {0, 20}), 0, straight, nullptr, m.plane);
  // At its tip (20, 0) the oval has the radius of curvature 10² / 20 = 5 with the centre (15, 0),
  // which is the first circle. The two circles of radius 30 and 5 leave 60 - 30 - 5 = 25 between
  // them, exactly twice 12.5. Moving one by 1e-4 makes the gap too small by that much, and one
  // corner is still expected.
  const struct {
    VekPCurve *first, *second;
    int side;
    double radius;
    int corners;                                                       // 0: a whole family
  } cases[] = {{oval, m.Circle(15, 0, 5), -1, 2, 1},                   // the ellipse's circle of curvature
               {oval, m.Circle(0, 0, 10), 1, 5, 2},                    // touched at its tips, where the arc is as round
               {m.Circle(0, 0, 30), m.Circle(60, 0, 5), -1, 12.5, 1},  // the arc only just fits
               // ... also where rounding leaves it too little room.
               {m.Circle(0, 0, 30), m.Circle(60 - 1e-4, 0, 5), -1, 12.5, 1},
               {oval, m.Circle(31 - 1e-4, 0, 5), -1, 3, 1},
               {slope, m.Line(0, 0, 9 * std::cos(turn), 9 * std::sin(turn)), 1, 5, 0}};
  for (const auto& it : cases) {
    // The case with two corners lies between the oval and a circle within it, so the arc is inside
    // the one and outside the other and needs opposite signs.
    const int other = it.corners == 2 ? -it.side : it.side;
    const std::unique_ptr<VekCornerPCrvPCrv> op(
        VekCreateCornerPCrvPCrv(m.factory, m.newest, it.first, it.side, it.second, other, it.radius, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCorners(), it.corners);
    EXPECT_EQ(op->HasConfusion(), it.corners == 0);
  }
}

// A line that ends before the corner by less than what counts as one place.
TEST(Corner, JoinsCurvesThatEndBesideIt) {
  for (const double scale : {1., 100.}) {
    Model m(scale);
    for (const bool isRound : {false, true})
      for (const double gap : {0., 1e-5, 9e-4, 5e-3}) {
        SCOPED_TRACE(testing::Message() << scale << " " << isRound << " " << gap);
        // Both partners are touched at (10, 2) by an arc around (8, 2): the upright line directly,
        // the circle because its centre (18, 2) is 8 + 2 away. The first line should be touched at
        // (8, 0) but ends gap before it.
        const std::unique_ptr<VekCornerPCrvPCrv> op(VekCreateCornerPCrvPCrv(
            m.factory, m.newest, m.Line(0, 0, 8 - gap, 0), 1, isRound ? m.Circle(18, 2, 8) : m.Line(10, -3, 10, 10),
            isRound ? -1 : 1, 2. * m.s, VekSkillRunNow));
        ASSERT_EQ(op->GetNumberOfCorners(), gap < 1e-3);
        if (!op->NextCorner()) continue;
        // The arc must start at the line's real end. ExpectArc allows only 1e-5, so for a gap of
        // 9e-4 an arc from (8, 0) would fail.
        ExpectArc(*op, m, 2, VekMathPoint((8 - gap) * m.s, 0, 0), VekMathPoint(10 * m.s, 2 * m.s, 0));
      }
  }
}

// The same on a sheet of 100 x 100, and corners from a point.
TEST(Corner, TellsPlacesApartWhateverTheirParametersAre) {
  Model m;
  for (const double width : {100., 1., 1000.}) {
    VekSurface* const sheet = MakeSplineSurface(
        m.factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 0); }, width, width, 4, 4);
    // Takes places on the sheet in its space units and turns them into parameters: with width 1,
    // (30, 17) becomes (0.3, 0.17). The radius is in parameters too, so 0.02 * width is always 2
    // in space.
    const auto at = [&](double u, double v) { return sheet->CreateParam(0.01 * width * u, 0.01 * width * v); };
    const VekPCurve* const across = m.factory->CreatePLine(at(30, 17), at(30, 30), sheet);
    // The gaps are distances in space. One of 9e-4 is 9e-6 in parameters for width 1 and 9e-3 for
    // width 1000, yet the answer must be the same.
    for (const double gap : {0., 9e-4, 5e-3}) {
      const VekPCurve* const along = m.factory->CreatePLine(at(20, 20), at(28 - gap, 20), sheet);
      const std::unique_ptr<VekCornerPCrvPCrv> op(
          VekCreateCornerPCrvPCrv(m.factory, m.newest, along, 1, across, 1, 0.02 * width, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCorners(), gap < 1e-3) << width << " " << gap;
    }
    // At 0.02 beside the curve the centre is 2 from the curve and 2 from the point, so it lies
    // about 0.28 to either side along the curve: two corners. At 5e-4 the point counts as the
    // contact itself and only one is left.
    for (const double miss : {5e-4, 0.02}) {  // a point on the curve, or beside it
      const std::unique_ptr<VekCornerPtPCrv> op(
          VekCreateCornerPtPCrv(m.factory, m.newest, m.factory->CreatePointOnSurface(at(30 + miss, 25), sheet), across,
                                -1, 0.02 * width, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCorners(), miss < 1e-3 ? 1 : 2) << width << " " << miss;
    }
  }
}

TEST(CornerFromAPoint, TouchesTheCurveAndEndsAtThePoint) {
  for (const double scale : {1., 100.}) {
    Model m(scale);
    // On a straight line the centre is one radius above it. The point (0, 2) is then reached from
    // (-2, 2) and (2, 2), (0, 4) only from (0, 2), and (0, 5) not at all. The slanted line has the
    // normal (-0.6, 0.8), so (-2.4, 3.2) is 4 away, again exactly twice the radius.
    const struct {
      VekPCurve* curve;
      double u, v, radius;
      int side, corners;
    } cases[] = {{m.Line(-50, 0, 50, 0), 0, 2, 2, 1, 2},
                 {m.Line(-50, 0, 50, 0), 0, 2, 2, -1, 0},
                 {m.Line(-50, 0, 50, 0), 0, 4, 2, 1, 1},
                 {m.Line(-50, 0, 50, 0), 0, 5, 2, 1, 0},
                 {m.Circle(0, 0, 30), 50, 0, 10, -1, 1},
                 {m.Line(-40, -30, 40, 30), -2.4, 3.2, 2, 1, 1},
                 {m.Bow(), 0, 3, 2, 1, 2}};
    for (const auto& it : cases) {
      const std::unique_ptr<VekCornerPtPCrv> op(VekCreateCornerPtPCrv(
          m.factory, m.newest, m.Point(it.u, it.v), it.curve, it.side, it.radius * m.s, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfCorners(), it.corners);
      while (op->NextCorner())
        ExpectArc(*op, m, it.radius, PointOf(op->GetPointOnPCurve(it.curve)), VekMathPoint(it.u * m.s, it.v * m.s, 0));
    }
  }
}

// Limits from the middle to the middle one turn later.
TEST(CornerFromAPoint, TouchesAClosedCurveOverItsStart) {
  Model m;
  for (VekPCurve* const curve : {m.Circle(0, 0, 10), static_cast<VekPCurve*>(m.factory->CreatePEllipse(
                                                         10, 9, 0, m.At(0, 0), 0, Vek2PI, m.plane))}) {
    VekCrvParam middle;
    middle.SetParam(0.5, curve->GetLimits());
    const double half = middle.GetParam() - curve->GetLimits().GetLowParam();
    const std::unique_ptr<VekCornerPtPCrv> op(
        VekCreateCornerPtPCrv(m.factory, m.newest, m.Point(8, 0), curve, 1, 2, VekSkillUnrun));
    // The contacts lie on either side of the curve's start at (10, 0), for the circle about 0.25
    // radians away. Limits that begin half a turn later hold both in one piece, but reach past the
    // curve's own end. They have to be set before Run, which is why the operator is created unrun.
    op->SetLimits(curve, VekCrvLimits(middle, curve->CreateParam(middle.GetParam() + 2 * half)));
    op->Run();
    EXPECT_EQ(op->GetNumberOfCorners(), 2);
  }
}

TEST(CornerFromAPoint, HasNoArcWhereThePointIsTheContact) {
  Model m;
  // The last point is 5e-4 below the bow while the indication is above it. Within the resolution
  // it still counts as lying on the curve.
  const struct {
    VekPCurve* curve;
    double v;  // of the point, which may be a little beside the curve
  } cases[] = {{m.Line(-50, 0, 50, 0), 0}, {m.Bow(), 0}, {m.Bow(), 1e-7}, {m.Bow(), -5e-4}};
  for (const auto& [curve, v] : cases) {
    const std::unique_ptr<VekCornerPtPCrv> op(
        VekCreateCornerPtPCrv(m.factory, m.newest, m.Point(0, v), curve, m.Point(0, 1), 2, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCorners(), 1);
    ASSERT_TRUE(op->NextCorner());
    EXPECT_LT(PointOf(op->GetPointOnPCurve(curve)).DistanceTo(VekMathPoint(0, 0, 0)), 1e-3);
    // The corner is counted and its contact is known, but the arc between contact and point would
    // have no length, so there is no circle until the caller asks to keep such ones.
    EXPECT_FALSE(op->GetCircle());
    op->SetKeepTooShortCircle();
    EXPECT_TRUE(op->GetCircle());
    // With nullptr in place of m.newest the circle is given without asking, and IsCircleTooShort
    // tells the caller about it.
    const std::unique_ptr<VekCornerPtPCrv> old(
        VekCreateCornerPtPCrv(m.factory, nullptr, m.Point(0, v), curve, 1, 2, VekSkillRunNow));
    ASSERT_TRUE(old->NextCorner());
    EXPECT_TRUE(old->GetCircle());
    EXPECT_TRUE(old->IsCircleTooShort());
  }
}

TEST(Corner, RefusesWrongInputs) {
  Model m;
  VekPCurve *const line = m.Line(0, 0, 9, 0), *const other = m.Line(0, 0, 0, 9);
  VekPlane* const elsewhere = m.factory->CreatePlane(VekMathPlane());
  VekPCurve* const far = m.factory->CreatePLine(elsewhere->CreateParam(0, 0), elsewhere->CreateParam(1, 0), elsewhere);
  const auto run = VekSkillRunNow;
  using Error = VekGeoOpeInputError;
  // In turn: a missing curve, curves on different planes, a radius of 0, and a point on another
  // plane than the curve. The plane elsewhere coincides with m.plane, so it is the surface object
  // that counts, not its position.
  EXPECT_THROW(VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, nullptr, 1, 1, run), Error::ThrowSmartPtr);
  EXPECT_THROW(VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, far, 1, 1, run), Error::ThrowSmartPtr);
  EXPECT_THROW(VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, other, 1, 0, run), Error::ThrowSmartPtr);
  EXPECT_THROW(VekCreateCornerPtPCrv(m.factory, m.newest, m.Point(0, 0), far, 1, 1, run), Error::ThrowSmartPtr);
  const std::unique_ptr<VekCornerPCrvPCrv> op(VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, other, -1, 1, run));
  // The operator has run, but no corner is current before the first NextCorner, so there is no
  // circle to give.
  EXPECT_THROW(op->GetCircle(), Error::ThrowSmartPtr);
}

TEST(Corner, IsRecordedAndCompared) {
  for (const bool hasIndication : {false, true})
    CheckReplay("VekCornerPCrvPCrvCx2", [&](bool first) {
      Model m;
      VekPCurve *const line = m.Line(-50, 0, 50, 0), *const circle = m.Circle(0, 0, 10);
      const double radius = first ? 2 : 5;
      const std::unique_ptr<VekCornerPCrvPCrv> op(
          hasIndication
              ? VekCreateCornerPCrvPCrv(m.factory, m.newest, line, circle, m.Point(0, 4), radius, VekSkillRunNow)
              : VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, circle, 1, radius, VekSkillRunNow));
      // The signs and the indication (0, 4) describe the same place, inside the circle and above
      // the line. Radius 2 fits there twice; radius 5 only around (0, 5), where it touches the
      // line at the origin and the circle at (0, 10).
      EXPECT_EQ(op->GetNumberOfCorners(), first ? 2 : 1);
    });
  for (const bool hasIndication : {false, true})
    CheckReplay("VekCornerPtPCrvCx2", [&](bool first) {
      Model m;
      VekPCurve* const line = m.Line(-50, 0, 50, 0);
      VekPointOnSurface* const point = m.Point(first ? 0 : 1, 2);
      const std::unique_ptr<VekCornerPtPCrv> op(
          hasIndication ? VekCreateCornerPtPCrv(m.factory, m.newest, point, line, m.Point(0, 4), 2, VekSkillRunNow)
                        : VekCreateCornerPtPCrv(m.factory, m.newest, point, line, 1, 2, VekSkillRunNow));
      // Centres are 2 to the left and right of the point, so both variants have two corners and
      // differ only in where the point is.
      EXPECT_EQ(op->GetNumberOfCorners(), 2);
    });
}

TEST(Corner, TellsItsInputsAndCorners) {
  Model m;
  VekPCurve* const line = m.Line(-50, 0, 50, 0);
  const std::unique_ptr<VekCornerPCrvPCrv> both(
      VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, m.Circle(0, 0, 10), -1, 2, VekSkillRunNow));
  const std::unique_ptr<VekCornerPtPCrv> one(
      VekCreateCornerPtPCrv(m.factory, m.newest, m.Point(0, 2), line, 1, 2, VekSkillRunNow));
  testing::internal::CaptureStdout();
  VekOzmOutput out(VekOzmOutput::Standard);
  // The output is flushed before the captured text is read, or the end of it could be missing.
  both->Dump(out), both->DumpOutput(out), one->Dump(out), one->DumpOutput(out), out.Flush();
  const std::string text = testing::internal::GetCapturedStdout();
  // Spaces and line ends are part of the expected text. Sign1 is the sign of the second curve, the
  // circle, as the line was given 1 and the circle -1.
  for (const char* part : {" Sign1 = -1\n", " Radius= 2\n", "le nombre des corners possibles 2\n",
                           " sign 1\n radius 2\n", "NCorners= 2\n ** PCircle 1 : VekPCircle, "})
    EXPECT_NE(text.find(part), std::string::npos) << part << text;
}
