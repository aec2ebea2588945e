// Least and greatest distances between planes, cylinders, spheres, lines, circles and points.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekExtOzmReplay.h"
#include "VekLine.h"
#include "VekLocalDistanceType.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/distance/VekExtraDistance.h"
#include "pelmora/distance/VekExtraDistanceComputation.h"

namespace {

// None is what the operator leaves for a plane or a line in the table below, and what the tests
// pass for the side of a point.
constexpr VekLocalDistanceType Min = LocalDistanceMin, Max = LocalDistanceMax, None = LocalDistanceNone;
constexpr int kDone = 0, kNotImplemented = static_cast<int>(0x80004001);

struct Answer {
  int code;
  // Handed to the operator by reference, so after a call these hold what it left there: plane
  // beside sphere goes in as Min, Min and comes back as None, Min.
  VekLocalDistanceType types[2];
  // Entry i here belongs to entry i of both lists in places.
  std::vector<double> distances;
  std::vector<VekMathPoint> places[2];  // one on each element
};

// Makes elements in the factory of the test model and puts questions about them to one operator. A
// test calls Get, whose overloads pick the parameter list that fits each element, a surface or a
// curve; Ask or AskPoint then runs the operator and turns its raw lists into an Answer with plain
// vectors and points.
struct Model : TestModel {
  VekExtraDistance op{factory, newest};

  VekSurface* Plane(double height) { return factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, height), {0, 0, 1})); }
  VekSurface* Sphere(double radius, double x) {
    return factory->CreateSphere(VekMathAxis(VekMathPoint(x, 0, 0), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), radius);
  }
  // The vector along must have unit length, as it goes into the axis unchanged beside x and y. The
  // wall is a full turn but ends 50 either side of origin, so what it is measured against must lie
  // within that height.
  VekSurface* Cylinder(double radius, const VekMathPoint& origin, const VekMathVector& along) {
    VekMathVector x, y;
    VekMathFrameOf(along, x, y);
    return factory->CreateCylinder(VekMathAxis(origin, x, y, along), radius, -50, 50, 0, Vek2PI);
  }
  VekCurve* Circle(double radius, const VekMathPoint& centre, const VekMathVector& normal) {
    return factory->CreateCircle(radius, VekMathPlane(centre, normal));
  }
  // The plane is given by its two directions, not by a normal, so that angles are known: 0 points
  // along +X from the centre. With radius 3 and centre (4, 0, 0), the angles from minus to plus a
  // quarter turn pass through (7, 0, 0).
  VekCurve* Arc(double radius, const VekMathPoint& centre, double from, double to) {
    return factory->CreateCircle(radius, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), from,
                                 to);
  }
  // With a unit vector the line reaches 200 to either side of through, far enough to act as
  // endless for the shapes in these tests.
  VekCurve* Line(const VekMathPoint& through, const VekMathVector& along) {
    return factory->CreateLine(through - along * 200, through + along * 200);
  }
  VekPoint* Point(double x, double y, double z) { return factory->CreateCartesianPoint(x, y, z); }

  static VekMathPoint Eval(const VekCurve* curve, const VekCrvParam& param) { return curve->EvalPoint(param); }
  static VekMathPoint Eval(const VekSurface* surface, const VekSurParam& param) { return surface->EvalPoint(param); }
  template <class E, class List>
  static void Take(const E* element, List& params, std::vector<VekMathPoint>& places) {
    // These lists count from 1. The caller owns the parameters, so each one is evaluated on its
    // element first and deleted straight after; the list is left with dangling pointers and must
    // not be read again.
    for (int i = 1; i <= params.Size(); ++i) places.push_back(Eval(element, *params[i])), delete params[i];
  }
  template <class List1, class List2, class E1, class E2>
  Answer Ask(E1* a, E2* b, VekLocalDistanceType type1, VekLocalDistanceType type2) {
    // The requested types are copied in first because the call below both reads and overwrites
    // them.
    Answer answer{0, {type1, type2}, {}, {}};
    VekRawColldouble distances;
    List1 params1;
    List2 params2;
    answer.code =
        op.ComputeExtraDistance(a, nullptr, b, nullptr, answer.types[0], answer.types[1], distances, params1, params2);
    for (int i = 1; i <= distances.Size(); ++i) answer.distances.push_back(distances[i]);
    // This comes after the distances are copied, and once for each element, since each list can be
    // evaluated only on the element it belongs to.
    Take(a, params1, answer.places[0]), Take(b, params2, answer.places[1]);
    return answer;
  }
  Answer Get(VekSurface* a, VekSurface* b, VekLocalDistanceType type1, VekLocalDistanceType type2) {
    return Ask<VekListPtrVekSurParam, VekListPtrVekSurParam>(a, b, type1, type2);
  }
  Answer Get(VekSurface* a, VekCurve* b, VekLocalDistanceType type1, VekLocalDistanceType type2) {
    return Ask<VekListPtrVekSurParam, VekListPtrVekCrvParam>(a, b, type1, type2);
  }
  Answer Get(VekCurve* a, VekCurve* b, VekLocalDistanceType type1, VekLocalDistanceType type2) {
    return Ask<VekListPtrVekCrvParam, VekListPtrVekCrvParam>(a, b, type1, type2);
  }
  // Same as Ask for an element and a point. The operator gives parameters on the element alone, so
  // the second place is the point itself, repeated for each distance to keep the lists in step.
  template <class List, class E>
  Answer AskPoint(E* a, VekPoint* point, VekLocalDistanceType type) {
    Answer answer{0, {type, None}, {}, {}};
    VekRawColldouble distances;
    List params;
    answer.code = op.ComputeExtraDistance(a, nullptr, point, answer.types[0], distances, params);
    for (int i = 1; i <= distances.Size(); ++i) {
      answer.distances.push_back(distances[i]);
      // One case in the table passes a null point to see the error code, so the point is not read
      // without this check.
      if (point) answer.places[1].push_back(point->GetMathPoint());
    }
    Take(a, params, answer.places[0]);
    return answer;
  }
  // The last type is ignored: a point has no near or far side. It is there so that calls with a
  // point look like the others.
  Answer Get(VekSurface* a, VekPoint* b, VekLocalDistanceType type, VekLocalDistanceType) {
    return AskPoint<VekListPtrVekSurParam>(a, b, type);
  }
  Answer Get(VekCurve* a, VekPoint* b, VekLocalDistanceType type, VekLocalDistanceType) {
    return AskPoint<VekListPtrVekCrvParam>(a, b, type);
  }
};

const VekMathVector X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
// Used as the origin throughout.
const VekMathPoint O;

}  // namespace

TEST(ExtraDistance, AnswersCanonicalPairs) {
  Model m;
  // Circles of radius 2 and 5 on one axis, in planes 5 apart. On the same side the radii differ by
  // 3, hence 25 + 9; on opposite sides they add up to 7, hence 25 + 49.
  const double far = std::sqrt(25. + 49.), near = std::sqrt(25. + 9.);
  // The answers are computed while the table is being filled, so by the time the loop starts the
  // operator has run for all the cases.
  const struct {
    const char* name;
    Answer answer;
    // Success does not imply a distance: a plane across a cylinder gives kDone and an empty list.
    int code;
    // Smallest first. Between two round shapes, Min takes a radius off the distance of centres or
    // axes and Max adds it, and the sign is dropped: spheres of radius 2 and 3 with centres 10
    // apart give 10 - 2 - 3 = 5 for Min, Min and 10 - 2 + 3 = 11 for Min, Max. About one centre, 0
    // - 2 - 3 gives 5. A plane at height 5 through a sphere of radius 7 gives two greatest
    // distances, 7 - 5 = 2 and 7 + 5 = 12.
    std::vector<double> distances;
    // The types as they stand after the call. With an empty list they may be None on both sides,
    // as for a plane through a sphere, or stay as asked, as for the oblique circle.
    VekLocalDistanceType types[2];
  } cases[] = {
      {"two planes", m.Get(m.Plane(0), m.Plane(5), Min, Min), kNotImplemented, {}, {Min, Min}},
      {"plane beside sphere", m.Get(m.Plane(5), m.Sphere(2, 0), Min, Min), kDone, {3}, {None, Min}},
      {"plane through sphere, least", m.Get(m.Sphere(7, 0), m.Plane(5), Min, Min), kDone, {}, {None, None}},
      {"plane through sphere, greatest", m.Get(m.Sphere(7, 0), m.Plane(5), Max, Min), kDone, {2, 12}, {Max, None}},
      {"plane along cylinder", m.Get(m.Cylinder(2, O, X), m.Plane(5), Max, Min), kDone, {7}, {Max, None}},
      {"plane across cylinder", m.Get(m.Cylinder(2, O, Z), m.Plane(5), Max, Min), kDone, {}, {None, None}},
      {"spheres", m.Get(m.Sphere(2, 0), m.Sphere(3, 10), Min, Min), kDone, {5}, {Min, Min}},
      {"spheres, far side of one", m.Get(m.Sphere(2, 0), m.Sphere(3, 10), Min, Max), kDone, {11}, {Min, Max}},
      {"spheres about one centre", m.Get(m.Sphere(2, 0), m.Sphere(3, 0), Min, Min), kDone, {5}, {Min, Min}},
      {"sphere and cylinder", m.Get(m.Sphere(2, 10), m.Cylinder(3, O, Z), Min, Min), kDone, {5}, {Min, Min}},
      {"parallel cylinders",
       m.Get(m.Cylinder(2, O, Z), m.Cylinder(3, {10, 0, 9}, Z), Max, Max),
       kDone,
       {15},
       {Max, Max}},
      {"cylinders at right angles",
       m.Get(m.Cylinder(2, O, Z), m.Cylinder(3, {9, 0, 5}, Y), Min, Min),
       kDone,
       {4},
       {Min, Min}},
      {"crossing cylinders", m.Get(m.Cylinder(2, O, Z), m.Cylinder(3, {0, 0, 5}, Y), Min, Max), kDone, {1}, {Min, Max}},
      {"cylinder and point on its axis",
       m.Get(m.Cylinder(2, O, Z), m.Point(0, 0, 5), Min, None),
       kDone,
       {2},
       {Min, None}},
      {"point inside sphere", m.Get(m.Sphere(7, 0), m.Point(5, 0, 0), Min, None), kDone, {2}, {Min, None}},
      {"line beside cylinder", m.Get(m.Cylinder(2, O, Z), m.Line({5, 0, 0}, Z), Min, Min), kDone, {3}, {Min, None}},
      {"line through cylinder",
       m.Get(m.Cylinder(7, O, Z), m.Line({5, 0, 0}, Y), Max, Min),
       kDone,
       {2, 12},
       {Max, None}},
      {"line through cylinder, least",
       m.Get(m.Cylinder(7, O, Z), m.Line({5, 0, 0}, Y), Min, Min),
       kDone,
       {},
       {None, None}},
      {"line through axis", m.Get(m.Cylinder(7, O, Z), m.Line(O, Y), Max, Min), kDone, {7, 7}, {Max, None}},
      {"line beside sphere", m.Get(m.Sphere(2, 0), m.Line({0, 0, 5}, Y), Max, Min), kDone, {7}, {Max, None}},
      {"line through centre", m.Get(m.Sphere(2, 0), m.Line(O, Y), Min, Min), kDone, {2}, {Min, None}},
      {"circle over plane", m.Get(m.Plane(5), m.Circle(3, O, Z), Min, Min), kDone, {5}, {None, Min}},
      {"circle through plane", m.Get(m.Plane(1), m.Circle(3, O, Y), Min, Max), kDone, {2, 4}, {None, Max}},
      {"circle round cylinder",
       m.Get(m.Cylinder(2, O, Z), m.Circle(5, {1, 0, 0}, Z), Min, Min),
       kDone,
       {2},
       {Min, Min}},
      {"oblique circle",
       m.Get(m.Cylinder(2, O, Z), m.Circle(5, {9, 0, 0}, {0, 0.6, 0.8}), Max, Min),
       kDone,
       {},
       {Max, Min}},
      {"circle round sphere", m.Get(m.Sphere(2, 0), m.Circle(5, O, Z), Min, Min), kDone, {3}, {Min, Min}},
      {"arc on the far side of its circle, least",
       m.Get(m.Sphere(2, 0), m.Arc(3, {4, 0, 0}, -VekPIBY2, VekPIBY2), Min, Min),
       kDone,
       {3},
       {Min, Min}},
      {"arc on the near side of its circle, greatest",
       m.Get(m.Sphere(2, 0), m.Arc(3, {4, 0, 0}, VekPIBY2, 3 * VekPIBY2), Max, Max),
       kDone,
       {7},
       {Max, Max}},
      {"two lines", m.Get(m.Line(O, X), m.Line({0, 0, 5}, Y), Min, Min), kNotImplemented, {}, {Min, Min}},
      {"circles about one axis",
       m.Get(m.Circle(2, O, Z), m.Circle(5, {0, 0, 5}, Z), Min, Min),
       kDone,
       {near},
       {Min, Min}},
      {"the same, opposite sides",
       m.Get(m.Circle(2, O, Z), m.Circle(5, {0, 0, 5}, Z), Min, Max),
       kDone,
       {far},
       {Min, Max}},
      {"circles at right angles", m.Get(m.Circle(2, O, Z), m.Circle(5, O, X), Min, Min), kDone, {3, 3}, {Min, Min}},
      {"line across circle", m.Get(m.Line({5, 0, 0}, Z), m.Circle(2, O, Z), Min, Max), kDone, {7}, {None, Max}},
      {"circle and no point",
       m.Get(m.Circle(2, O, Z), static_cast<VekPoint*>(nullptr), Min, None),
       int(0x80004005),
       {},
       {Min, None}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(c.answer.code, c.code);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(c.answer.types[i], c.types[i]);
    // The loop below indexes both lists by the expected size, so a different count has to end the
    // test here.
    ASSERT_EQ(c.answer.distances.size(), c.distances.size());
    for (size_t i = 0; i < c.distances.size(); ++i) {
      EXPECT_NEAR(c.answer.distances[i], c.distances[i], 1e-9);
      // A distance could be right with wrong parameters, so the two places must also be that far
      // apart.
      EXPECT_NEAR(c.answer.places[0][i].DistanceTo(c.answer.places[1][i]), c.distances[i], 1e-9);
    }
  }
}

// A whole circle anywhere, against what a walk round it finds.
TEST(ExtraDistance, AgreesWithAWalkRoundTheCircle) {
  Model m;
  // A fixed seed gives the same 300 set-ups on each run with the same library.
  std::mt19937 random(7);
  std::uniform_real_distribution<double> number(-1, 1);
  const auto vector = [&] {
    const VekMathVector v(number(random), number(random), number(random));
    return v * (1 / v.Norm());
  };
  for (int run = 0; run < 300; ++run) {
    // The point is 20 from the origin, while the circle, with its centre 5 away and radius 10,
    // stays within 15. The point is thus at least 5 from the circle, but the line and the plane
    // may well cut it.
    const VekMathPoint through = O + vector() * 20;
    const VekMathVector along = vector();
    VekCurve* const circle = m.Circle(10, O + vector() * 5, vector());
    VekCurve* const line = m.Line(through, along);
    VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(through, along));
    // Distance to the line, to the plane and to the point, in the order of k. The cross and dot
    // products need along to be a unit vector. The first treats the line as endless, which holds
    // because no foot on it is more than 35 from through and the line reaches 200.
    const std::function<double(const VekMathPoint&)> measures[] = {
        [&](const VekMathPoint& p) { return ((p - through) ^ along).Norm(); },
        [&](const VekMathPoint& p) { return std::fabs((p - through) * along); },
        [&](const VekMathPoint& p) { return p.DistanceTo(through); }};
    for (int k = 0; k < 3; ++k) {
      double least = HUGE_VAL, greatest = 0;
      const VekCrvLimits limits = circle->GetLimits();
      for (int i = 0; i < 2000; ++i) {
        // The high limit itself is left out, since on a whole circle it is the same point as the
        // low one.
        const double t = limits.GetLowParam() + (limits.GetHighParam() - limits.GetLowParam()) * i / 2000;
        const double distance = measures[k](circle->EvalPoint(circle->CreateParam(t)));
        least = std::min(least, distance), greatest = std::max(greatest, distance);
      }
      // The type goes to the side where the circle stands: second for the plane, first for the
      // line and the point.
      const auto ask = [&](VekLocalDistanceType type) {
        return k == 0   ? m.Get(circle, line, type, None)
               : k == 1 ? m.Get(plane, circle, None, type)
                        : m.Get(circle, m.Point(through[0], through[1], through[2]), type, None);
      };
      const Answer min = ask(Min), max = ask(Max);
      // Also guards front and back below, which need at least one entry.
      ASSERT_FALSE(min.distances.empty() || max.distances.empty()) << run << " " << k;
      // Samples are 2 pi * 10 / 2000, about 0.031, apart, so one lies within 0.016 of the nearest
      // place and its distance is off by no more than that. The full amount can occur where the
      // circle cuts the plane, as the distance has a corner there. Around a greatest distance it
      // is flat, so a much tighter tolerance will do.
      EXPECT_NEAR(min.distances.front(), least, 0.02) << run << " " << k;
      // No sample can be nearer than the true least distance, so beyond rounding the answer may
      // not exceed the best sample.
      EXPECT_LE(min.distances.front(), least + 1e-9) << run << " " << k;
      EXPECT_NEAR(max.distances.back(), greatest, 1e-3) << run << " " << k;
    }
  }
}

// Two crossings are equally near: they come in the order of the circle, wherever it stands.
TEST(ExtraDistance, CrossingsComeInTheOrderOfTheCircle) {
  Model m;
  for (int turn = 0; turn < 20; ++turn) {
    // Two unit directions at right angles, turned by 0.7 radians from one round to the next.
    const VekMathVector u(std::cos(0.7 * turn), std::sin(0.7 * turn), 0), v(-u[1], u[0], 0);
    const VekMathPoint centre = O + u * (3.7 * turn);
    VekCurve* const circle = m.factory->CreateCircle(10, VekMathPlane(centre, u, v));
    // The plane lies 5 along v from the centre of a circle of radius 10, so it cuts it at 30 and
    // 150 degrees from u, about 8.66 to either side of the centre.
    VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(centre + v * 5, v));
    const Answer answer = m.Get(plane, circle, None, Min);
    ASSERT_EQ(answer.places[1].size(), 2U) << turn;
    // The crossing at 30 degrees has to come first, and that is the one on the positive side of u.
    EXPECT_GT((answer.places[1][0] - centre) * u, 0) << turn;
  }
}

// Near a touch the distance hardly changes, and rounding decides how it bends.
TEST(ExtraDistance, CirclesTouchWhereverTheyStand) {
  Model m;
  for (int turn = 0; turn < 40; ++turn) {
    SCOPED_TRACE(turn);
    const VekMathVector u(std::cos(0.7 * turn), std::sin(0.7 * turn), 0), v(-u[1], u[0], 0);
    // The point of the circle of radius 5 that lies farthest against u. Both the plane, with
    // normal u, and the line, along v, go through it, so they touch the circle there without
    // cutting it.
    const VekMathPoint centre = O + u * (3.7 * turn) + v * turn, touch = centre - u * 5;
    VekCurve *const circle = m.factory->CreateCircle(5, VekMathPlane(centre, v, u)), *const line = m.Line(touch, v);
    VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(touch, u));
    for (const VekLocalDistanceType type : {Min, Max})
      for (const Answer& answer : {m.Get(plane, circle, None, type), m.Get(line, circle, None, type)}) {
        // Rounding could split the touch into two crossings or lose it. One answer is due for each
        // type: 0 at the touch and 10, the diameter, on the opposite side.
        ASSERT_EQ(answer.distances.size(), 1U);
        EXPECT_NEAR(answer.distances[0], type == Min ? 0 : 10, 1e-9);
      }
  }
}

// The distance is the same all around or all along them, but they are parts that face each other in a corner only.
TEST(ExtraDistance, PartsAreMeasuredWhereTheyFaceEachOther) {
  Model m;
  const VekMathAxis axis(O, X, Y, Z);
  // Angles come before heights here, while CreateCylinder takes the heights first.
  const auto part = [&](double radius, double from, double to, double low, double high) {
    return m.factory->CreateCylinder(axis, radius, low, high, from, to);
  };
  // The strip covers heights 8 to 30 and the whole cylinder ends at 9, so they share just 8 to 9,
  // and there only the angles 0.3 to 0.9 of the strip.
  VekSurface *const whole = part(2, 0, Vek2PI, -9, 9), *const strip = part(5, 0.3, 0.9, 8, 30);
  VekSurface *const ball = m.Sphere(2, 0), *const slice = m.factory->CreateSphere(axis, 5, 0.3, 0.9);
  VekCurve *const ring = m.Circle(3, O, Z), *const arc = m.Arc(5, O, 0.3, 0.9);
  for (const VekLocalDistanceType type : {Min, Max}) {
    const Answer answers[] = {m.Get(whole, strip, type, type),
                              m.Get(strip, whole, type, type),
                              m.Get(ball, slice, type, type),
                              m.Get(slice, ball, type, type),
                              m.Get(ring, arc, type, type),
                              m.Get(arc, ring, type, type),
                              m.Get(slice, ring, type, type),
                              m.Get(part(5, 0.3, 0.9, -9, 9), ring, Min, type),
                              m.Get(whole, m.factory->CreateLine({5, 0, 8}, {5, 0, 40}), type, None)};
    // The coaxial walls and the concentric spheres give 2 + 5 = 7 for either type, measured across
    // the middle; the ring of radius 3 gives 5 - 3 = 2. The last line stands 5 from the axis of a
    // wall of radius 2, so it is 3 from the near side and 7 from the far one.
    const double expected[] = {7, 7, 7, 7, 2, 2, 2, 2, type == Min ? 3. : 7.};
    for (size_t i = 0; i < std::size(answers); ++i) {
      ASSERT_EQ(answers[i].distances.size(), 1U) << i;
      EXPECT_NEAR(answers[i].distances[0], expected[i], 1e-9) << i;
    }
  }
}

// What was computed is recognised.
TEST(ExtraDistance, IsRecognised) {
  Model m;
  VekSurface *const upright = m.Cylinder(2, O, Z), *const beside = m.Cylinder(3, {10, 0, 9}, Z),
                    *const across = m.Cylinder(3, {9, 0, 5}, Y), *const around = m.Cylinder(5, O, Z),
                    *const plane = m.Plane(5), *const lying = m.Cylinder(2, O, X);
  for (const VekLocalDistanceType type : {Min, Max}) {
    const struct {
      VekSurface *a, *b;
      VekLocalDistanceType types[2];
      bool isConstant;
    } cases[] = {{upright, beside, {type, Min}, false},
                 {upright, beside, {Max, type}, false},
                 {upright, across, {type, Min}, false},
                 {lying, plane, {type, None}, false}};
    for (const auto& c : cases) {
      // The distance and the two places found here go back into WhichExtraDistance, which has to
      // name the types they were asked for with.
      const Answer found = m.Get(c.a, c.b, c.types[0], c.types[1]);
      ASSERT_EQ(found.distances.size(), 1u);
      VekLocalDistanceType types[2];
      // Neither 0 nor 1, so a flag that the call leaves unset fails the comparison below.
      uchar isConstant = 2;
      EXPECT_EQ(m.op.WhichExtraDistance(found.distances[0], found.places[0][0], found.places[1][0], c.a, nullptr, c.b,
                                        nullptr, types[0], types[1], isConstant),
                kDone);
      EXPECT_EQ(types[0], c.types[0]);
      EXPECT_EQ(types[1], c.types[1]);
      EXPECT_EQ(isConstant, c.isConstant);
    }
  }
  // Walls of radius 2 and 5 on one axis, with points made by hand: (2, 0, 0) on the inner one and
  // (x, 0, 0) on the outer. They are 3 apart for x = 5 and 7 apart for x = -5. The last row claims
  // 4 for points that are 3 apart and must not be recognised.
  const struct {
    double x, distance;
    VekLocalDistanceType types[2];
  } coaxial[] = {{5, 3, {Min, Max}}, {-5, 7, {Max, Max}}, {5, 4, {None, None}}};
  for (const auto& c : coaxial) {
    VekLocalDistanceType types[2];
    uchar isConstant;
    m.op.WhichExtraDistance(c.distance, VekMathPoint(2, 0, 0), VekMathPoint(c.x, 0, 0), upright, nullptr, around,
                            nullptr, types[0], types[1], isConstant);
    EXPECT_EQ(types[0], c.types[0]) << c.distance;
    EXPECT_EQ(types[1], c.types[1]) << c.distance;
    // On a common axis the distance is the same all round, so the flag is expected wherever the
    // types are recognised.
    EXPECT_EQ(isConstant != 0, c.types[0] != None);
  }
}

TEST(ExtraDistance, RecordsOfUnknownTypesAreRefused) {
  Model m;
  for (const int type : {0, 3}) {
    VekOzmStream out;
    // The operator is not run; it is made to write its input with the given number as type, which
    // the cast lets through even if the enumeration has no such value.
    VekExtraDistanceComputation(m.factory, m.newest, {m.Sphere(10, 0), nullptr}, VekMathPoint(20, 0, 0),
                                static_cast<VekLocalDistanceType>(type))
        .WriteInput(out);
    std::vector<char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream in(bytes.data(), bytes.size());
    std::unique_ptr<VekOzmOperator> op(VekFindReplayLoader("VekPelmora", "VekExtraDistanceImp")(in, 1, 1));
    // The record with 0 loads and the one with 3 gives null.
    EXPECT_EQ(op != nullptr, type == 0);
    // The operator has to go before the container it was loaded into is closed; left to the end of
    // the scope, it would be deleted after it.
    op.reset();
    VekCloseOzmContainer(in.GetFactory());
  }
}

TEST(ExtraDistance, IsReplayed) {
  // The flag selects between two inputs that differ by one number in each call, here a radius and
  // the place of a point. Both forms of the question are covered, with two elements and with an
  // element and a point.
  CheckReplay("VekExtraDistanceImp", [](bool isFirst) {
    Model m;
    m.Get(m.Sphere(isFirst ? 2 : 3, 0), m.Circle(1, {10, 1, 2}, X), Min, Min);
    m.Get(m.Sphere(2, 0), m.Point(isFirst ? 9 : 8, 0, 0), Min, None);
  });
  CheckReplay("VekExtraDistanceImp", [](bool isFirst) {
    Model m;
    VekLocalDistanceType type;
    uchar isConstant;
    // The near or the far side of the wall of radius 2, seen from (5, 0, 0): 3 or 7 away.
    const VekMathPoint wall(isFirst ? 2 : -2, 0, 0), other(5, 0, 0);
    m.op.WhichExtraDistance(wall.DistanceTo(other), wall, other, m.Cylinder(2, O, Z), nullptr, type, isConstant);
  });
}
