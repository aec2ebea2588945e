// Circles of a parameter plane that fulfil three relations.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "pelmora/construction/VekCircleTriRelations.h"
#include "pelmora/construction/VekRelationCircle.h"
#include "pelmora/factories/ConstructionFactories.h"

namespace {

// Checks circles in the parameters of a surface that pass through points, touch curves or
// directions, have a radius or fulfil a relation of the caller. Model makes the curves and an
// operator, relations are added to it, and Run solves them. Next then steps to a solution, from
// which the circle, the contacts and the sides are read. Run returns 0 even when no circle fits
// the sides asked for, and 1 with a diagnostic when the relations can not be solved.
struct Model : TestModel {
  explicit Model(double scale = 1) : TestModel(scale) {}
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // Lengths are multiples of the scale.
  VekMathPoint2D At(double u, double v) const { return {u * s, v * s}; }
  // The curves of a case, so that a test can ask for the contact on each of them. A curve passed
  // to the operator without Keep is left out of that check.
  std::vector<const VekPCurve*> curves;
  const VekPCurve* Keep(const VekPCurve* curve) { return curves.push_back(curve), curve; }
  const VekPCurve* Line(double u0, double v0, double u1, double v1) {
    return Keep(factory->CreatePLine(plane->CreateParam(u0 * s, v0 * s), plane->CreateParam(u1 * s, v1 * s), plane));
  }
  const VekPCurve* Circle(double u, double v, double radius) {
    return Keep(factory->CreatePCircle(radius * s, plane->CreateParam(u * s, v * s), 0, Vek2PI, plane));
  }
  // Six points on v = u * u / 100, from (0, 0) to (50, 25). Each call makes a new curve of the
  // same shape.
  const VekPCurve* Bow() {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i < 6; ++i) {
      const double uv[2] = {10. * i, 1. * i * i};
      points.AddPoint(uv);
    }
    return Keep(factory->CreatePSpline(points, 0, 1, plane));
  }
  std::unique_ptr<VekCircleTriRelations> Make() {
    // The parameters are limited to 100 and the radius to 1000 times the scale, so the expected
    // circles have to keep within that radius.
    const VekSurLimits limits(plane->CreateParam(-100 * s, -100 * s), plane->CreateParam(100 * s, 100 * s));
    return std::unique_ptr<VekCircleTriRelations>(
        VekCreateCircleTriRelations(factory, newest, plane, limits, VekMathInterval(0, 1000 * s)));
  }
};

using Op = VekCircleTriRelations;

// Uses the whole curve. Side 0 admits circles on both sides; 1 asks for the left of the curve's
// direction and -1 for the right, so on a circle drawn counterclockwise -1 means outside.
void Touch(Op& op, const VekPCurve* curve, int side = 0) {
  op.AddRelationTangentCurve(curve, curve->GetLimits(), side);
}

}  // namespace

// Two of them touch the first curve at one place, from both sides. Wherever the drawing lies, they come in one order.
TEST(CircleTriRelations, OnesWithTheSameContactComeInASureOrder) {
  Model m;
  for (int a = 20; a < 26; ++a) {
    std::vector<double> sides;
    // Circle and ellipse are moved together, and the unmoved drawing comes first because it sets
    // the order for the others.
    for (const double by : {0., 10., 500.}) {
      const VekPCurve* const ellipse =
          m.Keep(m.factory->CreatePEllipse(a, 10, 0, m.plane->CreateParam(by, -by), 0, Vek2PI, m.plane));
      const std::unique_ptr<Op> op = m.Make();
      // The circle has to be the first relation, as GetSide(0) below reads the side on it.
      Touch(*op, m.Circle(by, -by, 10)), Touch(*op, ellipse);
      op->AddRelationRadius(20);
      op->Run();
      std::vector<double> found;
      while (op->Next()) found.push_back(op->GetSide(0));
      if (by == 0) sides = found;
      EXPECT_EQ(found, sides) << a << " " << by;
    }
  }
}

// Such a circle lies within 0.02 of the small one, but crosses it.
TEST(CircleTriRelations, DoNotCrossACircleOfNearlyTheirSize) {
  Model m;
  const std::unique_ptr<Op> op = m.Make();
  Touch(*op, m.Circle(0, 0, 20)), Touch(*op, m.Circle(30.42, 0, 10));
  // On the axis, a circle of this radius beside the large one reaches from 20 to 40.4, and the
  // small one from 20.42 to 40.42. To touch the large one and hold the small one inside it would
  // need a radius of 10.21.
  op->AddRelationRadius(10.2);
  op->Run();
  EXPECT_EQ(op->GetNumberOfSolutions(), 2);  // beside both
}

// Curves that touch each other, typed with few decimals: they miss each other a little, or cross. Circles through a
// point touch both where they meet, once, or elsewhere.
TEST(CircleTriRelations, TouchCurvesThatTouchEachOtherButForRounding) {
  Model m;
  for (const double digits : {1e3, 1e4, 1e6})
    for (int k = 2; k < 24; k += 4) {
      // Turns a place by k radians and rounds it to the decimals given by digits: with 1e3, to
      // three. Centres and line ends are rounded one by one, so curves that touched exactly now
      // miss or cross by a little.
      const auto at = [&](double u, double v) {
        const double c = std::cos(k), s = std::sin(k);
        return VekMathPoint2D(std::round(digits * (c * u - s * v)) / digits,
                              std::round(digits * (s * u + c * v)) / digits);
      };
      const auto circle = [&](double u, double radius) { return m.Circle(at(u, 0)[0], at(u, 0)[1], radius); };
      // The line at u = 3 is the tangent of the ring of radius 3, and the common point lies
      // outside all the closed curves.
      const VekMathPoint2D low = at(3, -50), high = at(3, 50), through = at(1, 17);
      const VekPCurve *const ring = m.Circle(0, 0, 3), *const oval = m.Keep(m.factory->CreatePEllipse(
                                                           10, 6, k, m.plane->CreateParam(0, 0), 0, Vek2PI, m.plane));
      const struct {
        const VekPCurve *first, *second;
        // In the first case the smaller circle lies inside the ring and meets it at (3, 0), so the
        // only answer touches both there. In the others more circles touch the two curves at
        // separate places.
        int circles;
      } cases[] = {{ring, circle(1, 2), 1},
                   {ring, circle(5, 2), 3},
                   {ring, m.Line(low[0], low[1], high[0], high[1]), 3},
                   {oval, circle(8, 2), 3},
                   {oval, circle(12, 2), 5}};
      for (const auto& c : cases) {
        const auto op = m.Make();
        op->AddRelationByPoint(through);
        Touch(*op, c.first), Touch(*op, c.second);
        op->Run();
        EXPECT_EQ(op->GetNumberOfSolutions(), c.circles) << "case " << &c - cases << " turned by " << k;
        while (op->Next()) {
          // The contacts are not wanted here, so null is passed for their parameters.
          const VekPCircle* const found = op->CreatePCircleSolution(nullptr);
          ASSERT_NE(found, nullptr);
          VekSurParam centre;
          found->GetCenter(centre);
          const VekMathPoint2D middle(centre.GetParamU(), centre.GetParamV());
          EXPECT_NEAR(middle.DistanceTo(through), found->GetRadius(), 1e-3);
        }
      }
    }
}

// An ellipse in a circle: the search is completed beside the places where they touch.
TEST(CircleTriRelations, TouchCurvesThatTouchEachOtherTwice) {
  Model m;
  // Turned by 90 degrees, the ellipse reaches 30 up and down from (50, 0), so it touches the
  // circle of radius 30 from inside at (50, 30) and (50, -30).
  const VekPCurve* const ellipse =
      m.Keep(m.factory->CreatePEllipse(30, 10, VekPIBY2, m.plane->CreateParam(50, 0), 0, Vek2PI, m.plane));
  for (const bool isPoint : {true, false}) {
    const auto op = m.Make();
    Touch(*op, m.Circle(50, 0, 30)), Touch(*op, ellipse);
    // Touch returns nothing, so the other branch has to drop its value as well.
    isPoint ? static_cast<void>(op->AddRelationByPoint({10, 20})) : Touch(*op, m.Circle(-10, 0, 10));
    EXPECT_EQ(op->Run(), 0);
    // The circles sought touch both curves at one of the two shared places. At each of these one
    // circle passes through the point, and two touch the other circle.
    EXPECT_EQ(op->GetNumberOfSolutions(), isPoint ? 2 : 4);
  }
}

// An ellipse and another shape lie on the ground, which touches both.
TEST(CircleTriRelations, OneOfTheCurvesTouchesTheOthers) {
  Model m;
  const auto ellipse = [&](double u) {
    // The centre is 10 high and so is the half axis, so the ellipse stands on v = 0. The small
    // circle stands there likewise, with centre and radius 2.5.
    return m.Keep(m.factory->CreatePEllipse(20, 10, 0, m.plane->CreateParam(u, 10), 0, Vek2PI, m.plane));
  };
  const struct {
    const VekPCurve* other;
    int circles;
  } cases[] = {{ellipse(50), 3}, {m.Circle(20, 2.5, 2.5), 6}};  // the last also touches a circle of curvature
  for (const auto& c : cases) {
    const auto op = m.Make();
    Touch(*op, ellipse(0)), Touch(*op, c.other), Touch(*op, m.Line(-50, 0, 100, 0));
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetNumberOfSolutions(), c.circles);
  }
}

// Two ellipses stand on a line from both sides, and a segment lies farther along it.
TEST(CircleTriRelations, ASegmentOnTheTangentOfCurvesThatTouch) {
  Model m;
  const auto op = m.Make();
  for (const double v : {10., -10.})
    Touch(*op, m.Keep(m.factory->CreatePEllipse(20, 10, 0, m.plane->CreateParam(20, v), 0, Vek2PI, m.plane)));
  // The line that carries this segment touches both ellipses at (20, 0), but the segment begins at
  // 40. Contacts beyond its ends do not count, so Run succeeds with no circle.
  Touch(*op, m.Line(40, 0, 60, 0));
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetNumberOfSolutions(), 0);
}

TEST(CircleTriRelations, FindsTheCirclesOfEveryKindOfRelations) {
  const double root2 = std::sqrt(2), root3 = std::sqrt(3);
  const struct {
    const char* name;
    std::function<void(Model&, Op&)> add;
    std::vector<std::array<double, 3>> circles;  // centre and radius, by centre
  } cases[] = {
      {"three points",
       [](Model& m, Op& op) {
         op.AddRelationByPoint(m.At(5, 0)), op.AddRelationByPoint(m.At(0, 5)), op.AddRelationByPoint(m.At(-3, -4));
       },
       {{0, 0, 5}}},
      {"two points and a radius",
       [](Model& m, Op& op) {
         // Half the distance is 3, so the centres lie 4 off the middle. The radius stands between
         // the points, as the order of the relations does not matter.
         op.AddRelationByPoint(m.At(-3, 0)), op.AddRelationRadius(5 * m.s), op.AddRelationByPoint(m.At(3, 0));
       },
       {{0, -4, 5}, {0, 4, 5}}},
      {"two points a diameter apart",
       [](Model& m, Op& op) {
         op.AddRelationByPoint(m.At(-5, 0)), op.AddRelationByPoint(m.At(5, 0)), op.AddRelationRadius(5 * m.s);
       },
       {{0, 0, 5}}},
      {"two points and half their distance, rounded",
       [](Model& m, Op& op) {
         // The points are 10 apart, so strictly no circle of this radius reaches both. It misses
         // each by only 0.0003 and is accepted, centred in the middle.
         op.AddRelationByPoint(m.At(-5, 0)), op.AddRelationByPoint(m.At(5, 0)), op.AddRelationRadius(4.9997 * m.s);
       },
       {{0, 0, 4.9997}}},
      {"two points and half their distance, rounded up",
       [](Model& m, Op& op) {
         // Strictly there are two circles, with centres about 0.055 to either side of the middle.
         // They are so nearly one that a single solution is expected.
         op.AddRelationByPoint(m.At(-5, 0)), op.AddRelationByPoint(m.At(5, 0)), op.AddRelationRadius(5.0003 * m.s);
       },
       {{0, 0, 5.0003}}},
      {"a direction and a point",
       [](Model& m, Op& op) {
         // This relation fixes both the contact and the tangent there, and the vector need not
         // have length 1. Side 1 is the left of (2, 0), so the centre is above: (0, 4).
         op.AddRelationByPoint(m.At(4, 4)), op.AddRelationByTangent(m.At(0, 0), {2, 0}, 1);
       },
       {{0, 4, 4}}},
      {"a direction and a radius",
       [](Model& m, Op& op) {
         op.AddRelationByTangent(m.At(1, 0), {0, 3}, 0), op.AddRelationRadius(2 * m.s);
       },
       {{-1, 0, 2}, {3, 0, 2}}},
      {"a direction and a radius on one side",
       [](Model& m, Op& op) {
         op.AddRelationByTangent(m.At(1, 0), {0, 3}, -1), op.AddRelationRadius(2 * m.s);
       },
       {{3, 0, 2}}},
      {"a direction and a line",
       [](Model& m, Op& op) {
         op.AddRelationByTangent(m.At(0, 0), {1, 0}, 0), Touch(op, m.Line(-50, 6, 50, 6));
       },
       {{0, 3, 3}}},
      {"a line and two points",
       [](Model& m, Op& op) {
         op.AddRelationByPoint(m.At(-1, 1)), Touch(op, m.Line(-50, 0, 50, 0)), op.AddRelationByPoint(m.At(1, 1));
       },
       {{0, 1, 1}}},
      {"two lines and a point",
       [](Model& m, Op& op) {
         // The centre is (r, r), and the point (1, 2) gives r * r - 6 * r + 5 = 0, so r is 1 or 5.
         Touch(op, m.Line(0, 0, 90, 0)), Touch(op, m.Line(0, 0, 0, 90)), op.AddRelationByPoint(m.At(1, 2));
       },
       {{1, 1, 1}, {5, 5, 5}}},
      {"the same on the other side of one",
       [](Model& m, Op& op) {
         // Side -1 asks for a centre below the first line, but the point lies above it. That is an
         // empty answer, not a failure.
         Touch(op, m.Line(0, 0, 90, 0), -1), Touch(op, m.Line(0, 0, 0, 90)), op.AddRelationByPoint(m.At(1, 2));
       },
       {}},
      {"two lines and a radius",
       [](Model& m, Op& op) {
         Touch(op, m.Line(-50, 0, 50, 0), 1), Touch(op, m.Line(0, -50, 0, 50)), op.AddRelationRadius(3 * m.s);
       },
       {{-3, 3, 3}, {3, 3, 3}}},
      {"a line, a point and a radius",
       [](Model& m, Op& op) {
         Touch(op, m.Line(-50, 0, 50, 0)), op.AddRelationByPoint(m.At(0, 2)), op.AddRelationRadius(2 * m.s);
       },
       {{-2, 2, 2}, {2, 2, 2}}},
      {"the sides of a triangle, inside",
       [](Model& m, Op& op) {
         // The sides run counterclockwise, so side 1 is inside on all three. The circle in this
         // triangle has radius (3 + 4 - 5) / 2 = 1.
         Touch(op, m.Line(0, 0, 4, 0), 1), Touch(op, m.Line(4, 0, 0, 3), 1), Touch(op, m.Line(0, 3, 0, 0), 1);
       },
       {{1, 1, 1}}},
      {"three equal circles around one",
       [=](Model& m, Op& op) {
         for (const double v : {0., 1., 2.})
           Touch(op, m.Circle(2 * std::cos(v * Vek2PI / 3), 2 * std::sin(v * Vek2PI / 3), 1), -1);
       },
       {{0, 0, 1}}},
      {"two circles and a radius",
       [](Model& m, Op& op) {
         // The centre (0, 2) is 2 * sqrt(2) from either circle's centre; less their radius 1, that
         // leaves the radius asked for.
         Touch(op, m.Circle(-2, 0, 1), -1), Touch(op, m.Circle(2, 0, 1), -1),
             op.AddRelationRadius((2 * std::sqrt(2) - 1) * m.s);
       },
       {{0, -2, 2 * root2 - 1}, {0, 2, 2 * root2 - 1}}},
      {"a circle that touches the two others",  // it is no solution itself
       [](Model& m, Op& op) {
         // The third circle touches the line at the origin and the first circle too, as the
         // centres are 50 = 40 + 10 apart. It would be an answer but for being one of the given
         // curves.
         Touch(op, m.Circle(40, 20, 40)), Touch(op, m.Line(-60, 0, 60, 0)), Touch(op, m.Circle(0, -10, 10));
       },
       {{0, 10. / 3, 10. / 3}, {5, -0.625, 0.625}, {10, -2.5, 2.5}}},
      {"a circle and two points",
       [=](Model& m, Op& op) {
         Touch(op, m.Circle(4, 0, 2), -1);
         // Both points are 2 from the origin, and the circle round (4, 0) leaves just that radius
         // free between them.
         op.AddRelationByPoint(m.At(-1, root3)), op.AddRelationByPoint(m.At(-1, -root3));
       },
       {{0, 0, 2}}},
  };
  for (const double scale : {1., 100.})
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(c.name) + " at scale " + std::to_string(scale));
      // A new model for each case, as the list of kept curves has to hold those of this case
      // alone.
      Model m(scale);
      const auto op = m.Make();
      c.add(m, *op);
      // Before Run there is nothing to step to.
      EXPECT_FALSE(op->Next());
      EXPECT_EQ(op->Run(), 0);
      std::vector<std::array<double, 3>> found;
      while (op->Next()) {
        VekCrvParam on[3];
        VekPCircle* const circle = op->CreatePCircleSolution(on);
        ASSERT_NE(circle, nullptr);
        VekSurParam centre;
        circle->GetCenter(centre);
        // Divided by the scale, so one table and one tolerance serve both sizes.
        found.push_back({centre.GetParamU() / scale, centre.GetParamV() / scale, circle->GetRadius() / scale});
        for (const VekPCurve* curve : m.curves) {  // both parameters of a contact are one place
          VekCrvParam param;
          ASSERT_TRUE(op->GetCrvParam(curve, &param));
          const VekMathPoint contact = curve->EvalPoint(param);
          double distance = 1e9;
          for (const VekCrvParam& place : on)
            distance = std::min(distance, circle->EvalPoint(place).DistanceTo(contact));
          EXPECT_LT(distance, 1e-6 * scale);
          // Even if either side was allowed, a solution tells the one it is on.
          EXPECT_NE(op->GetSide(curve), 0);
        }
      }
      // Sorted by centre, first by u and then by v, as the table is.
      std::sort(found.begin(), found.end());
      ASSERT_EQ(found.size(), c.circles.size());
      for (size_t i = 0; i < found.size(); ++i)
        for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(found[i][k], c.circles[i][k], 1e-6) << i << ' ' << k;
    }
}

// A place of a curve that was typed with three decimals lies beside it, but by less than the resolution.
TEST(CircleTriRelations, TouchACurveInATypedPoint) {
  const double angle = 37 * VekPI / 180, narrow = 4.5 * VekPI / 180;
  const VekMathVector2D out(std::cos(angle), std::sin(angle)), along(-out[1], out[0]);
  // The exact place is about (3.99318, 3.00908), some 0.0002 from the typed one. The other point
  // lies 8 outside it and 4 along the tangent, so a centre c outside has (8 - c) * (8 - c) + 16 =
  // c * c, which gives 5.
  const VekMathPoint2D typed(3.993, 3.009), place = VekMathPoint2D(0, 0) + out * 5, other = place + out * 8 + along * 4;
  Model m;
  const auto line = [&](const VekMathPoint2D& from, const VekMathVector2D& way) {
    return m.Line(from[0], from[1], from[0] + way[0], from[1] + way[1]);
  };
  const VekPCurve* const circle = m.Circle(0, 0, 5);
  const VekPCurve* const tangent = line(place - along * 20, along * 60);
  // The long half axis is 5 and points at the place, so the ellipse has its vertex there and the
  // same tangent as the circle.
  const VekPCurve* const ellipse =
      m.Keep(m.factory->CreatePEllipse(5, 4, angle, m.plane->CreateParam(0, 0), 0, Vek2PI, m.plane));
  // It starts 40 before the place and comes down to the tangent after 70, hence at 30, under an
  // angle of 4.5 degrees.
  const VekPCurve* const slanted =  // crosses the tangent 30 beside the place
      line(place - along * 40 + out * (70 * std::tan(narrow)), along * 110 - out * (110 * std::tan(narrow)));
  const auto byRadius = [](Op& op) { op.AddRelationRadius(2); };
  const auto byPoint = [&](Op& op) { op.AddRelationByPoint(other); };
  const struct {
    const VekPCurve* curve;
    std::function<void(Op&)> add;
    std::vector<double> centres;  // how far outside the place
  } cases[] = {{circle, byRadius, {-2, 2}},
               {tangent, byRadius, {-2, 2}},
               {ellipse, byRadius, {-2, 2}},
               {circle, byPoint, {5}},
               {tangent, byPoint, {5}},
               {tangent, [&](Op& op) { Touch(op, slanted); }, {-30 / std::tan(narrow / 2), 30 * std::tan(narrow / 2)}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto op = m.Make();
    Touch(*op, c.curve), op->AddRelationByPoint(typed), c.add(*op);
    EXPECT_EQ(op->Run(), 0);
    std::vector<double> found;
    while (op->Next()) {
      VekSurParam centre;
      op->CreatePCircleSolution(nullptr)->GetCenter(centre);
      // The product with the unit vector gives the signed distance of the centre outside the
      // place.
      found.push_back((VekMathPoint2D(centre.GetParamU(), centre.GetParamV()) - place) * out);
    }
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found.size(), c.centres.size());
    // The tolerance is relative, as the centres reach from about 1 to about 764 away.
    for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.centres[i], 1e-4 * std::fabs(c.centres[i]));
  }
}

// The search has no chord to go by where the point lies on a touched curve.
TEST(CircleTriRelations, FindsAllCirclesThroughAPlaceOfATouchedCurve) {
  Model m;
  VekMathSetOfPointsND points(2);
  // The spline passes through these points, so the point (10, 20) used below lies on it.
  for (const auto& uv : {std::array{0., 20.}, {10., 20.}, {30., 30.}, {50., 20.}}) points.AddPoint(uv.data());
  const auto op = m.Make();
  Touch(*op, m.factory->CreatePSpline(points, 0, 1, m.plane)), Touch(*op, m.Circle(-10, 40, 10));
  op->AddRelationByPoint(m.At(10, 20));
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetNumberOfSolutions(), 3);
}

// Two of them touch the curve elsewhere, one on each branch.
TEST(CircleTriRelations, FindsAllCirclesThroughACusp) {
  Model m;
  // Halfway the curve is at (30, 30), and its derivative vanishes there, as the sum of the last
  // two poles equals that of the first two. This is the cusp, and the first point below is set on
  // it.
  const double poles[] = {0, 0, 60, 40, 0, 40, 60, 0};
  const auto op = m.Make();
  Touch(*op, m.factory->CreatePNurbs(MakeKnots(3, {0, 0.3}), 0, poles, nullptr, m.plane));
  op->AddRelationByPoint(m.At(30, 30)), op->AddRelationByPoint(m.At(40, 60));
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetNumberOfSolutions(), 3);
}

// What determines no circle, or more than can be listed, is told as a failure.
TEST(CircleTriRelations, TellsWhyThereIsNone) {
  const struct {
    const char* name;
    std::function<void(Model&, Op&)> add;
    // Holds for each case that names no other diagnostic.
    VekMathDiagnostic diagnostic = VekMathIllConditionnedSystem;
  } cases[] = {
      {"too few relations", [](Model& m, Op& op) { op.AddRelationByPoint(m.At(0, 0)); }},
      {"points on a line",
       [](Model& m, Op& op) {
         for (const double u : {0., 1., 5.}) op.AddRelationByPoint(m.At(u, u));
       }},
      {"points too far apart",
       [](Model& m, Op& op) {
         // No circle of radius 1 spans a distance of 3.
         op.AddRelationByPoint(m.At(0, 0)), op.AddRelationByPoint(m.At(3, 0)), op.AddRelationRadius(1);
       }},
      {"a point on the other side of a direction",
       [](Model& m, Op& op) {
         // The centre would be below the direction, but the point is above it. Here this counts as
         // a failure, unlike the side of a touched line.
         op.AddRelationByTangent(m.At(0, 0), {1, 0}, -1), op.AddRelationByPoint(m.At(1, 1));
       }},
      {"a radius that is none",
       [](Model& m, Op& op) {
         op.AddRelationByTangent(m.At(0, 0), {1, 0}, 0), op.AddRelationRadius(0);
       }},
      {"the direction of a line on that line",
       [](Model& m, Op& op) {
         // Each circle that touches the line at the origin fits, so there is no end of them.
         op.AddRelationByTangent(m.At(0, 0), {1, 0}, 0), Touch(op, m.Line(-9, 0, 9, 0));
       }},
      {"one line twice and a radius",
       [](Model& m, Op& op) {
         Touch(op, m.Line(0, 0, 50, 0)), Touch(op, m.Line(0, 0, 50, 0)), op.AddRelationRadius(5);
       }},
      {"a search that gives up: one curve twice and a point",
       [](Model& m, Op& op) {
         // Two curve objects of one shape, so that the common contacts are not single places and
         // the search runs out of steps.
         for (int i = 0; i < 2; ++i) Touch(op, m.Bow());
         op.AddRelationByPoint(m.At(10, 20));
       },
       VekMathMaxIteration},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Model m;
    const auto op = m.Make();
    c.add(m, *op);
    EXPECT_EQ(op->Run(), 1);
    EXPECT_EQ(op->GetDiagnostic(), c.diagnostic);
    EXPECT_FALSE(op->Next());
    EXPECT_EQ(op->CreatePCircleSolution(nullptr), nullptr);
  }
}

// Two points on a sheet of 100 x 100, and a radius that is half their distance, or a little less.
TEST(CircleTriRelations, ReachTwoPointsWhateverTheParametersOfTheirSurfaceAre) {
  Model m;
  for (const double width : {100., 1., 1000.}) {
    VekSurface* const sheet = MakeSplineSurface(
        m.factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 0); }, width, width, 4, 4);
    for (const double miss : {5e-4, 0.02}) {
      const std::unique_ptr<Op> op(
          VekCreateCircleTriRelations(m.factory, m.newest, sheet, sheet->GetLimits(), VekMathInterval(0, width)));
      // In space the points are 20 and miss apart, at any width. The factor 0.01 * width turns a
      // place on the sheet into a parameter.
      for (const double u : {40., 60. + miss}) op->AddRelationByPoint({0.01 * width * u, 0.5 * width});
      op->AddRelationRadius(0.1 * width);
      op->Run();
      // Whether the miss is small has to be judged in space. At width 1000 the accepted one is
      // 0.005 in parameters, while at width 1 the refused one is only 0.0002.
      EXPECT_EQ(op->GetDiagnostic(), miss < 1e-3 ? VekMathOK : VekMathIllConditionnedSystem) << width << " " << miss;
    }
  }
}

TEST(CircleTriRelations, TakesThreeRelationsAndChangesThemBetweenRuns) {
  Model m;
  const auto op = m.Make();
  const VekPCurve *const below = m.Line(-50, 0, 50, 0), *const above = m.Line(-50, 4, 50, 4);
  // A direction of length 0 gives no tangent, so it is refused and takes no place among the
  // relations.
  EXPECT_EQ(op->AddRelationByTangent(m.At(0, 0), {0, 0}, 1), -1);
  op->AddRelationRadius(2);
  op->AddRelationTangentCurve(below, below->GetLimits(), 1);
  // A contact with its tangent counts for two relations, and with the radius and the line already
  // there only one is left.
  EXPECT_EQ(op->AddRelationByTangent(m.At(0, 0), {1, 0}, 1), -1);
  op->AddRelationByPoint(m.At(0, 2));
  // The point before was the third relation, so a fourth is refused.
  EXPECT_EQ(op->AddRelationByPoint(m.At(0, 2)), -1);
  op->Run();
  EXPECT_EQ(op->GetNumberOfSolutions(), 2);
  EXPECT_FALSE(op->SetSide(0, -1));  // a radius has none
  // A change of side needs a new Run. Below the line no circle of radius 2 reaches the point 2
  // above it.
  EXPECT_TRUE(op->SetSide(below, -1));
  op->Run();
  EXPECT_EQ(op->GetNumberOfSolutions(), 0);
  // The new line lies 4 above the old one, and side -1 of it looks down, so the centres are again
  // (-2, 2) and (2, 2).
  EXPECT_TRUE(op->ReplacePCrv(below, above, above->GetLimits(), -1));
  op->Run();
  EXPECT_EQ(op->GetNumberOfSolutions(), 2);
  // The replaced curve is no longer among the relations, so its side can not be set.
  EXPECT_FALSE(op->SetSide(below, 1));
}

// Contacts at 0, 90 and 180 degrees end on a diameter.
TEST(CircleTriRelations, MarksHalfCircles) {
  for (const double last : {-5., -3.}) {
    Model m;
    const auto op = m.Make();
    op->AddRelationByPoint(m.At(5, 0)), op->AddRelationByPoint(m.At(0, 5));
    // For -5 the third point is (-5, 0), opposite the first; for -3 it is (-3, -4), past half a
    // turn.
    op->AddRelationByPoint(m.At(last, -std::sqrt(25 - last * last)));
    op->Run();
    ASSERT_TRUE(op->Next());
    VekCrvParam on[3];
    // Without the parameters of the contacts the circle is not marked. The call below asks for
    // them, and only then is the half circle told.
    op->CreatePCircleSolution(nullptr);
    EXPECT_FALSE(op->IsHalfCircle());
    op->CreatePCircleSolution(on);
    EXPECT_EQ(op->IsHalfCircle(), last == -5);
  }
}

// A relation of the caller's own, that the centre lies on a line, goes with all others and their sides.
TEST(CircleTriRelations, SolvesRelationsOfTheCaller) {
  struct OnLine : VekRelationCircle {
    using VekRelationCircle::Eval;
    // The residual is zero where the two coordinates of the centre are equal, so the centre lies
    // on v = u.
    void Eval(const double* x, const double*, double* residuals) const override { residuals[0] = x[1] - x[0]; }
  };
  const struct {
    const char* name;
    std::function<void(Model&, Op&)> add;
    std::vector<double> radii;
  } cases[] = {
      {"two points",
       [](Model& m, Op& op) { op.AddRelationByPoint(m.At(5, 0)), op.AddRelationByPoint(m.At(-3, 4)); },
       {5}},
      {"a direction",
       [](Model& m, Op& op) {
         // Side 1 of the upward direction is the left, so the centre is (4 - r, 0), which lies on
         // v = u only for r = 4.
         op.AddRelationByTangent(m.At(4, 0), {0, 1}, 1);
       },
       {4}},
      {"a direction, other side",
       [](Model& m, Op& op) {
         // To the right the centre is (4 + r, 0), which does not reach v = u for any radius. Run
         // still succeeds.
         op.AddRelationByTangent(m.At(4, 0), {0, 1}, -1);
       },
       {}},
      {"a curve and a point",
       [](Model& m, Op& op) { Touch(op, m.Line(0, 0, 90, 0), 1), op.AddRelationByPoint(m.At(1, 2)); },
       {1, 5}},
      {"a curve and a point, other side",
       [](Model& m, Op& op) { Touch(op, m.Line(0, 0, 90, 0), -1), op.AddRelationByPoint(m.At(1, 2)); },
       {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Model m;
    // The operator is handed the address of this relation, so it is declared first and outlives
    // the operator.
    OnLine onLine;
    const auto op = m.Make();
    c.add(m, *op), op->AddRelation(&onLine, nullptr);
    EXPECT_EQ(op->Run(), 0);
    std::vector<double> radii;
    while (op->Next()) radii.push_back(op->CreatePCircleSolution(nullptr)->GetRadius());
    std::sort(radii.begin(), radii.end());
    ASSERT_EQ(radii.size(), c.radii.size());
    for (size_t i = 0; i < radii.size(); ++i) EXPECT_NEAR(radii[i], c.radii[i], 1e-6);
  }
}

TEST(CircleTriRelations, AreRecordedAndCompared) {
  // Each lambda has a type of its own; std::function lets them share one array.
  const std::function<void(Model&, Op&, double)> cases[] = {
      [](Model& m, Op& op, double x) {
        op.AddRelationByTangent(m.At(x, 0), {1, 0}, 1), Touch(op, m.Circle(0, 9, 2));
      },
      [](Model& m, Op& op, double x) {
        Touch(op, m.Line(0, 0, 90, 0), 1), op.AddRelationByPoint(m.At(x, 2)), op.AddRelationByPoint(m.At(9, 5));
      },
      [](Model& m, Op& op, double x) {
        op.AddRelationRadius(x), Touch(op, m.Line(0, 0, 90, 0)), Touch(op, m.Line(0, 0, 0, 90));
      }};
  for (const auto& add : cases)
    CheckReplay("VekCircleTriRelations", [&](bool first) {
      Model m;
      const auto op = m.Make();
      // The number 3 or 4 goes into a contact, a point or a radius, so the two recordings differ
      // in their input while both have a solution.
      add(m, *op, first ? 3 : 4);
      EXPECT_EQ(op->Run(), 0);
      EXPECT_TRUE(op->Next());
    });
}

TEST(CircleTriRelations, TellsItsRelationsAndCircles) {
  Model m;
  const auto op = m.Make();
  // The centre is (1, v) with 1 + (2 - v) * (2 - v) = v * v, so v = 1.25 and there is one circle.
  // The order of the relations shows in the text: the line has index 0 and (2, 2) is third.
  Touch(*op, m.Line(0, 0, 90, 0), 1), op->AddRelationByPoint(m.At(0, 2)), op->AddRelationByPoint(m.At(2, 2));
  op->Run();
  testing::internal::CaptureStdout();
  VekOzmOutput out(VekOzmOutput::Standard);
  // Flushed before the captured text is fetched, as what is still buffered would be missing from
  // it.
  op->Dump(out), op->DumpOutput(out), out.Flush();
  const std::string told = testing::internal::GetCapturedStdout();
  for (const char* text :
       {"Circle tangential with one curve and passing by two points.\n", " _Side[0] = 1\n",
        "Number of solution found : 1\nRun Diagnostic = VekMathOK\n", "    Third SurParam  : (U = 2 ; V = 2)\n"})
    EXPECT_NE(told.find(text), std::string::npos) << text << "in\n" << told;
}
