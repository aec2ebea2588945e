// Planes, lines, circles, boxes and frames, at every scale of model: a result at scale s is that of scale 1 times s.
#include <gtest/gtest.h>

#include <random>

#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathCircleArc2D.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathLine2D.h"
#include "VekMathOBB.h"
#include "VekMathPlane.h"
#include "VekMathTools.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekTolerance.h"

namespace {

// Random geometry from a fixed seed, so that a failure comes back in the next run.
class Random {
 public:
  explicit Random(int seed) : engine_(seed) {}
  double In(double low, double high) { return std::uniform_real_distribution<double>(low, high)(engine_); }
  VekMathPoint Point(double size) { return {In(-size, size), In(-size, size), In(-size, size)}; }
  VekMathVector Direction() {
    VekMathVector v;
    // Draws from the cube until the point lies in the unit ball and at least 0.1 from its centre.
    // Keeping the corners of the cube would favour diagonal directions, and a very short vector
    // has a poorly defined direction.
    do v.SetCoord(In(-1, 1), In(-1, 1), In(-1, 1));
    while (v.SquareNorm() > 1 || v.SquareNorm() < 0.01);
    v.Normalize();
    return v;
  }

 private:
  std::mt19937 engine_;
};

// Runs each test once for every scale. Lengths and most allowed errors are written as multiples of
// s, so one expectation serves a model of 1e-4 as well as one of 1e4. Angles and parameters of
// circles without a scale of their own don't grow with s.
class MathForms : public testing::TestWithParam<double> {
 protected:
  // The order of these three members matters, as each is initialized from the one before it.
  const double s = GetParam();
  const VekTolerance tolerance{s};
  const double resolution = tolerance.Resolution();
};
INSTANTIATE_TEST_SUITE_P(Scales, MathForms, testing::Values(1e-4, 1e-3, 1, 1e3, 1e4));

TEST_P(MathForms, LinesCrossAtTheEndsOfTheirRanges) {
  Random random(3);
  for (int i = 0; i < 400; ++i) {
    const VekMathPoint cross = random.Point(100 * s);
    const VekMathVector d1 = random.Direction(), d2 = random.Direction();
    const double t1 = random.In(1, 100) * s, t2 = random.In(1, 100) * s;
    // Each line starts its own t before the common point, so that the crossing lies exactly at the
    // upper end of both ranges, where rounding could push it out.
    VekMathLine one(cross - d1 * t1, d1);
    const VekMathLine two(cross - d2 * t2, d2);
    one.SetScale(2);  // tells the two results apart
    double found1, found2;
    // The range and result of the argument come first, then those of the object itself. With the
    // scale of 2, line one reaches the crossing at t1 / 2, so exchanged results would fail.
    ASSERT_TRUE(two.Intersect(one, 0, t1 / 2, 0, t2, resolution, found1, found2));
    EXPECT_NEAR(found1, t1 / 2, 1e-9 * s);
    EXPECT_NEAR(found2, t2, 1e-9 * s);
    // The cross product of two unit vectors has the sine of their angle as its norm. An end pulled
    // back by cut is therefore cut times the sine, or 3 resolutions, away from the other line.
    const double cut = 3 * resolution / (d1 ^ d2).Norm();  // leaves a gap of three tolerances
    EXPECT_FALSE(two.Intersect(one, 0, (t1 - cut) / 2, 0, t2 - cut, resolution, found1, found2));
    int diagnostic;
    EXPECT_NEAR(two.DistanceTo(one, found1, found2, diagnostic), 0, 1e-9 * s);
    EXPECT_EQ(diagnostic, 1);
    EXPECT_NEAR(found1, t1 / 2, 1e-9 * s);
  }
}

TEST_P(MathForms, LinesAtATinyAngleAreNotTheSame) {
  const VekMathLine one(VekMathO, VekMathI), two(VekMathPoint(1e4 * s, 0, 0), VekMathVector(1, 1e-7, 0)),
      above(VekMathPoint(0, 0, 2 * s), -VekMathI), same(VekMathPoint(-7 * s, 0, 0), -VekMathI);
  double a, b;
  // The expected diagnostic is 1 for lines with a single nearest pair, 0 for lines that count as
  // parallel, and 2 for lines that coincide.
  int diagnostic;
  one.DistanceTo(two, a, b, diagnostic);
  EXPECT_EQ(diagnostic, 0);
  EXPECT_TRUE(one.Intersect(two, 0, 1e5 * s, 0, 1e5 * s, resolution, a, b));  // 0.01 apart at the end of the range
  // Line two rises by 1e-7 per unit: 0.01 s over a range of 1e5 s, but only 1e-4 s over 1e3 s.
  // With the wider tolerance, the shorter range has to count as lying along the other line, which
  // gives no single crossing although the lines do cross within it.
  EXPECT_FALSE(one.Intersect(two, 0, 1e3 * s, 0, 2e4 * s, resolution * 10, a, b));
  EXPECT_FALSE(one.Intersect(two, -10 * s, 10 * s, 0, 1e5 * s, resolution, a, b));  // a short edge on a long one
  EXPECT_NEAR(one.DistanceTo(above, a, b, diagnostic), 2 * s, 1e-15 * s);
  EXPECT_EQ(diagnostic, 0);
  one.DistanceTo(same, a, b, diagnostic);
  EXPECT_EQ(diagnostic, 2);
  EXPECT_EQ(b, -7 * s);
  // Lines that coincide have no single common point, so even unlimited ranges give false.
  EXPECT_FALSE(
      one.Intersect(same, -VekMathInfinite, VekMathInfinite, -VekMathInfinite, VekMathInfinite, resolution, a, b));
}

TEST_P(MathForms, PlanesAndLinesMeet) {
  Random random(4);
  for (int i = 0; i < 200; ++i) {
    const VekMathPoint p = random.Point(1e3 * s);
    const VekMathPlane one(p, random.Direction()), two(p + random.Direction() * s, random.Direction());
    VekMathLine line;
    // The result is 1 for a line in common, 2 for the same plane, also with its normal reversed,
    // and 0 for parallel planes apart.
    ASSERT_EQ(one.Intersect(two, line), 1);
    for (const double t : {-10 * s, 0.0, 10 * s}) {
      EXPECT_NEAR(one.DistanceTo(line.EvalPoint(t)), 0, 1e-9 * s);
      EXPECT_NEAR(two.DistanceTo(line.EvalPoint(t)), 0, 1e-9 * s);
    }
    EXPECT_NEAR((line.GetOrigin() - p) * line.GetDirection(), 0, 1e-9 * s);  // the nearest point of the line
    EXPECT_GT(line.GetDirection() * (one.GetNormal() ^ two.GetNormal()), 0);
    double u, v, t;
    // Starts one s along its own direction beyond the point (3 s, 4 s) of the plane, so it has to
    // come back by s to meet it: t = -s.
    const VekMathLine through(one.EvalPoint(3 * s, 4 * s) + two.GetNormal() * s, two.GetNormal());
    ASSERT_EQ(Intersect(one, through, 1e-6, u, v, t), 1);
    EXPECT_NEAR(u, 3 * s, 1e-9 * s);
    EXPECT_NEAR(v, 4 * s, 1e-9 * s);
    EXPECT_NEAR(t, -s, 1e-9 * s);
    EXPECT_EQ(one.Intersect(VekMathPlane(one.EvalPoint(s, -s), -one.GetNormal()), line), 2);
    EXPECT_EQ(one.Intersect(VekMathPlane(p + one.GetNormal() * s, one.GetNormal()), line), 0);
  }
  // What is left of coordinates that cancelled parts no planes and no lines.
  const VekMathPoint noise(0, 0, 0.1 + 0.2 - 0.3);
  VekMathLine line;
  double a, b;
  int diagnostic;
  // In binary arithmetic 0.1 + 0.2 - 0.3 leaves about 5.6e-17 instead of 0. A plane moved by that
  // much still has to be the same plane, at each of the scales.
  EXPECT_EQ(VekMathPlane().Intersect(VekMathPlane(noise, VekMathK), line), 2);
  VekMathLine().DistanceTo(VekMathLine(noise, VekMathI), a, b, diagnostic);
  EXPECT_EQ(diagnostic, 2);
  // Angles of created circles start at the first direction: the frame rule shall never move.
  const VekMathPlane top(VekMathO, VekMathK), side(VekMathO, VekMathI);
  EXPECT_EQ(top.GetFirstDirection().GetX(), 1);
  EXPECT_EQ(side.GetFirstDirection().GetY(), 1);
}

TEST_P(MathForms, CircleParametersAndSeam) {
  const double radius = 5 * s;
  // The last argument turns a parameter into an angle. With 1 / radius the parameter is the arc
  // length, so a full turn is 2 pi times 5 s.
  const VekMathCircle circle(VekMathPoint(s, 2 * s, 0), VekMathI, VekMathJ, radius, 1 / radius);
  const double turn = circle.GetPeriod();
  EXPECT_NEAR(turn, Vek2PI * radius, 1e-14 * s);
  double t[2];
  // Start and end of the full range are the same point of the circle, so both parameters are
  // reported, 0 and turn.
  ASSERT_EQ(circle.GetParam(circle.EvalPoint(0), 0, turn, resolution, tolerance, t), 2);
  EXPECT_TRUE(t[0] == 0 && t[1] == turn);
  // The same point is looked for in the second turn, so its parameter has to be moved into that
  // range: 7 s + turn.
  ASSERT_EQ(circle.GetParam(circle.EvalPoint(7 * s), turn, 2 * turn, resolution, tolerance, t), 1);
  EXPECT_NEAR(t[0], 7 * s + turn, 1e-13 * s);
  EXPECT_EQ(circle.GetParam(circle.EvalPoint(7 * s), 0, 6 * s, resolution, tolerance, t), 0);
  // A point on the axis is equally far from the whole circle, so there is no single foot and the
  // count is 0. A point at -s has one, reported within the first turn as turn - s.
  EXPECT_EQ(circle.Project(circle.GetCenter() + VekMathK * s, t[0]), 0);
  EXPECT_EQ(circle.Project(circle.EvalPoint(-s) + VekMathK * s, t[0]), 1);
  EXPECT_NEAR(t[0], turn - s, 1e-13 * s);
  for (const double tiny : {0.0, 0.1 * resolution})  // smaller than the tolerance: a quarter turn holds a point once
    EXPECT_EQ(VekMathCircle(VekMathO, VekMathI, VekMathJ, tiny).GetParam(VekMathO, 0, 1.5, resolution, tolerance, t),
              1);
}

// Two circles and a line beside a circle, moved through the tangent position: how many points there are on each side.
TEST_P(MathForms, TangencyGivesOnePoint) {
  const double radius = 5 * s, inner = 2 * s;
  const VekMathCircle circle(VekMathO, VekMathI, VekMathJ, radius, 1 / radius);
  struct Case {
    double beyond;  // of the tangent place, in tolerances
    int count;
  };
  // Up to one resolution to either side counts as touching and gives a single point; two
  // resolutions inside give two points, two outside give none.
  for (const auto& [beyond, count] : {Case{-2, 2}, {-0.5, 1}, {0, 1}, {0.5, 1}, {2, 0}}) {
    double a[2], b[2];
    const double off = beyond * resolution;
    // Starts 20 s to the left of the centre, which puts the tangent point at parameter 20 s.
    const VekMathLine line(VekMathPoint(-20 * s, radius + off, 0), VekMathI);
    EXPECT_EQ(circle.Intersect(line, 0, 40 * s, 0, circle.GetPeriod(), resolution, tolerance, a, b), count) << beyond;
    if (count == 1) {
      EXPECT_NEAR(a[0], 20 * s, 1e-9 * s);
    }
    const VekMathCircle outside(VekMathPoint(radius + inner + off, 0, 0), VekMathJ, VekMathI, inner);
    // The sign of off is turned here: a circle inside the other parts from it by moving towards
    // the centre, so a positive off shortens the distance of 3 s between the centres.
    const VekMathCircle inside(VekMathPoint(0, radius - inner - off, 0), VekMathI, VekMathJ, inner);
    EXPECT_EQ(Intersect(circle, outside, 0, circle.GetPeriod(), 0, Vek2PI, resolution, a, b), count) << beyond;
    EXPECT_EQ(Intersect(inside, circle, 0, Vek2PI, 0, circle.GetPeriod(), resolution, a, b), count) << beyond;
  }
  double a[2], b[2];
  // A circle and itself share all points, which is reported as none.
  EXPECT_EQ(Intersect(circle, circle, 0, Vek2PI, 0, Vek2PI, resolution, a, b), 0);
}

// Curves that end where they join, almost without a kink: the unlimited ones are nearest somewhere else.
TEST_P(MathForms, JointsNearATangencyAreFound) {
  const double radius = 80 * s;
  const VekMathCircle circle(VekMathO, VekMathI, VekMathJ, radius);
  // Parameter 1 of this circle is an angle of 1 radian, because no scale was given.
  const VekMathPoint joint = circle.EvalPoint(1);
  for (const double kink : {-1e-2, -1e-3, 0.0, 1e-3, 1e-2})
    for (const double length : {1 * s, 30 * s}) {
      SCOPED_TRACE(testing::Message() << "kink " << kink << ", length " << length);
      // The tangent at angle 1 points to 1 + pi / 2; kink turns the curve away from it. At a kink
      // of 0.01, the unlimited line cuts the circle a second time 2 * 80 s * sin(0.01), about 1.6
      // s, from the joint. That second point lies outside the ranges, and only the joint may be
      // reported.
      const double angle = 1 + VekPIBY2 + kink;
      const VekMathVector along(std::cos(angle), std::sin(angle), 0), outward(along[1], -along[0], 0);
      double a[2], b[2];
      ASSERT_EQ(circle.Intersect(VekMathLine(joint, along), 0, length, 0.5, 1, resolution, tolerance, a, b), 1);
      EXPECT_LT(joint.DistanceTo(circle.EvalPoint(b[0])), resolution);
      // The centre lies outside the circle at the new radius from the joint, and the first
      // direction points back to it, so the joint is at parameter 0 and the curve leaves it in the
      // direction of along.
      const VekMathCircle next(joint + outward * (length + s), -outward, along, length + s);
      ASSERT_EQ(Intersect(circle, next, 0.5, 1, 0, 0.5, resolution, a, b), 1);
      EXPECT_LT(joint.DistanceTo(circle.EvalPoint(a[0])), resolution);
    }
  // A line that leaves the plane where it meets the circle does so once.
  Random random(8);
  for (int i = 0; i < 200; ++i) {
    // The 0.5 in z carries the line through the plane of the circle just once, at the joint, even
    // when its shadow in that plane runs nearly along the circle.
    const VekMathVector rise(random.In(-1, 1), random.In(-1, 1), 0.5);
    double a[2], b[2];
    ASSERT_EQ(circle.Intersect(VekMathLine(joint - rise * s, rise), 0, 9 * s, 0, 6, resolution, tolerance, a, b), 1);
  }
}

TEST_P(MathForms, CirclesMeetLinesAndCirclesAnywhereInSpace) {
  Random random(5);
  for (int i = 0; i < 500; ++i) {
    const VekMathPlane plane(random.Point(100 * s), random.Direction());
    VekMathVector first, second;
    plane.GetDirections(first, second);
    // Parameters from 0.1 to 6 keep clear of the seam at 0 and 2 pi, where one point would be
    // found twice.
    const double radius = random.In(1, 50) * s, t1 = random.In(0.1, 6), t2 = random.In(0.1, 6);
    const VekMathCircle circle(plane.GetOrigin(), first, second, radius);
    const VekMathPoint p = circle.EvalPoint(t1), q = circle.EvalPoint(t2);
    double a[2], b[2];
    const VekMathLine oblique(p - random.Direction() * s, p);
    int n = circle.Intersect(oblique, 0, 2 * s, 0, Vek2PI, resolution, tolerance, a, b);
    ASSERT_GE(n, 1);
    // The line may happen to meet the circle twice, so p can be the first or the last result. The
    // difference in angle times the radius makes it a length, comparable with the resolution.
    EXPECT_LT(std::min(std::fabs(b[0] - t1), std::fabs(b[n - 1] - t1)) * radius, 2 * resolution);
    // Points closer than s are left out, as they fix the direction of the chord too poorly.
    if (p.DistanceTo(q) > s) {
      const VekMathLine chord(p, q);
      // The parameter of the chord counts from p, so the results come as 0 and the distance to q.
      ASSERT_EQ(circle.Intersect(chord, 0, 200 * s, 0, Vek2PI, resolution, tolerance, a, b), 2);
      EXPECT_NEAR(a[0], 0, 1e-8 * s);
      EXPECT_NEAR(a[1], p.DistanceTo(q), 1e-8 * s);
      EXPECT_NEAR(b[1], t2, 1e-8);
      // Another circle through both points, in another plane.
      const VekMathPoint third = circle.EvalPoint(0.5 * (t1 + t2)) + plane.GetNormal() * random.In(1, 9) * s;
      VekMathPoint centre;
      VekMathVector normal;
      double otherRadius;
      // Three points nearly on one line give no usable circle, and such a draw is skipped.
      if (!CircleThroughThreePoints(p, third, q, 0, tolerance, centre, normal, otherRadius)) continue;
      const VekMathCircle other(centre, p - centre, normal ^ (p - centre), otherRadius);
      ASSERT_EQ(Intersect(circle, other, 0, Vek2PI, 0, Vek2PI, resolution, a, b), 2);
      for (const int k : {0, 1}) EXPECT_LT(circle.EvalPoint(a[k]).DistanceTo(other.EvalPoint(b[k])), 1e-7 * s);
      // The results are ordered along the first circle, so the smaller of t1 and t2 has to come
      // first.
      EXPECT_NEAR(a[0], std::min(t1, t2), 1e-6);
    }
  }
}

TEST_P(MathForms, BoxesAreNeverWronglyApart) {
  Random random(6);
  int apart = 0;
  for (int i = 0; i < 2000; ++i) {
    const VekMathBox a(random.Point(2 * s), random.Point(2 * s)), b(random.Point(3 * s), random.Point(3 * s));
    const VekMathPoint from = random.Point(4 * s), to = random.Point(4 * s);
    const VekMathVector direction = random.Direction();
    const VekMathPlane plane(from, direction);
    double limits[6];
    a.GetLimits(limits);
    const auto inA = [&] {
      return VekMathPoint(random.In(limits[0], limits[1]), random.In(limits[2], limits[3]),
                          random.In(limits[4], limits[5]));
    };
    // A form through a point of the box meets the box.
    const VekMathPoint p = inA();
    EXPECT_TRUE(a.IsIntersecting(VekMathLine(from, p)));
    EXPECT_TRUE(a.IsIntersecting(from, p));
    EXPECT_TRUE(a.IsIntersecting(VekMathPlane(p, direction)));
    // A line that only touches a corner, known by a point far away.
    const VekMathVector aside = VekMathVector(1, 2, 3) ^ direction;
    EXPECT_TRUE(
        a.IsIntersecting(VekMathLine(VekMathPoint(limits[1], limits[3], limits[5]) + aside * (1e5 * s), aside)));
    // "Apart" is borne out by samples.
    for (int k = 0; k <= 20 && !a.IsIntersecting(from, to); ++k) {
      EXPECT_FALSE(a.IsContaining(from + (to - from) * (k / 20.0)));
    }
    for (int k = 0; k < 10 && !a.IsIntersecting(plane); ++k) {
      // The product of the two signed distances is positive only if both points of the box lie on
      // the same side of the plane.
      EXPECT_GT((inA() - from) * direction * ((p - from) * direction), 0);
    }
    if (!VekMathBox::IsIntersectingAlongDir(a, b, direction, 0)) {
      ++apart;
      // If the boxes are apart along a direction, no line in that direction that starts in a can
      // reach b.
      for (int k = 0; k < 20; ++k) EXPECT_FALSE(b.IsIntersecting(VekMathLine(inA(), direction)));
    }
    EXPECT_EQ(VekMathOBB(a).IsIntersecting(VekMathOBB(b), 0), a.IsIntersecting(b));
  }
  // Makes sure that the check inside the branch was really exercised, since random boxes could all
  // have met.
  EXPECT_GT(apart, 100);
  const VekMathBox cube(VekMathO, VekMathPoint(s, s, s)),
      next(VekMathPoint(s, s, s), VekMathPoint(2 * s, 3 * s, 2 * s));
  EXPECT_TRUE(cube.IsIntersecting(next));
  EXPECT_TRUE(cube.IsIntersecting(VekMathPlane(VekMathPoint(s, s, s), VekMathVector(1, 1, 1))));
  // The segment touches the cube only at (s, s, 0), the middle of the segment and a corner of the
  // cube; touching counts as meeting.
  EXPECT_TRUE(cube.IsIntersecting(VekMathPoint(2 * s, 0, 0), VekMathPoint(0, 2 * s, 0)));
  EXPECT_EQ(VekMathBox().SquareDistanceTo(cube), VekMathInfinite);
  VekMathBox grown;
  grown.Inflate(s);
  // An empty box stays empty when it is inflated, instead of growing into a box around some point.
  EXPECT_TRUE(grown.IsEmpty() && !grown.IsIntersecting(cube));
}

TEST_P(MathForms, FramesMapOntoEachOther) {
  Random random(7);
  for (int i = 0; i < 100; ++i) {
    // Origins lie up to 1e6 s away while the results are held to about 1e-9 s, which leaves room
    // for only a few roundings of a double.
    const VekMathPlane plane(random.Point(1e6 * s), random.Direction());
    VekMathVector first, second;
    plane.GetDirections(first, second);
    const VekMathVector third = i % 2 ? plane.GetNormal() : -plane.GetNormal();  // left-handed ones too
    VekMathAxis axis;
    ASSERT_EQ(axis.Set(plane.GetOrigin(), first, second, third), 0);
    const VekMathTransformation toLocal(axis, VekMathOIJK), toSpace(VekMathOIJK, axis);
    EXPECT_LT((toLocal * plane.GetOrigin()).DistanceTo(VekMathO), 1e-9 * s);
    EXPECT_LT((toLocal * (plane.GetOrigin() + third * s)).DistanceTo(VekMathPoint(0, 0, s)), 1e-9 * s);
    VekMathTransformation inverse;
    ASSERT_TRUE(toSpace.Inverse(inverse));
    const VekMathPoint p = random.Point(1e6 * s);
    EXPECT_LT((inverse * (toSpace * p)).DistanceTo(p), 2e-9 * s);

    const VekMathLine about(random.Point(100 * s), random.Direction());
    const VekMathTransformation turn(0.3, about), back(-0.3, about);
    const VekMathPoint near = random.Point(100 * s), foot = about.Project(near);
    EXPECT_LT((back * (turn * near)).DistanceTo(near), 1e-12 * s);
    // The angle is measured from the foot on the axis and about its direction, so a turn the wrong
    // way would give -0.3.
    EXPECT_NEAR((near - foot).GetAngleTo(turn * near - foot, about.GetDirection()), 0.3, 1e-11);
  }
  VekMathAxis flat;
  // I + J lies in the plane of the other two directions, so the three make no frame. Set reports
  // this, and the third direction is still the one of the default frame.
  EXPECT_NE(flat.Set(VekMathO, VekMathI, VekMathJ, VekMathI + VekMathJ), 0);
  EXPECT_EQ(flat.GetThirdDirection().GetZ(), 1);
}

TEST(MathForms2D, CoefficientsLinesAndArcs) {
  const double coefficients[6] = {1, 2, 3, 4, 5, 6};
  VekMathTransformation2D map, inverse;
  map.SetCoef(coefficients);
  // The coefficients go column by column with the shift last: x = 1 * 1 + 5 = 6 and y = 2 * 1 + 6
  // = 8.
  const VekMathPoint2D image = map * VekMathPoint2D(1, 0);
  EXPECT_TRUE(image.GetX() == 6 && image.GetY() == 8);
  ASSERT_TRUE(map.Inverse(inverse));
  EXPECT_NEAR((inverse * image).GetX(), 1, 1e-14);

  double a, b;  // parameters count in the vectors given
  // The lines meet at (4, 0), two vectors (2, 0) from the first origin and one vector (0, -3) from
  // the second.
  EXPECT_EQ(VekMathLine2D({0, 0}, VekMathVector2D(2, 0)).Intersect({{4, 3}, VekMathVector2D(0, -3)}, a, b), 1);
  EXPECT_TRUE(a == 2 && b == 1);
  EXPECT_EQ(Intersect(VekMathLine2D({0, 0}, VekMathVector2D(2, 2)), {{5, 5}, VekMathVector2D(-1, -1)}, a, b), 2);
  VekMathCircleArc2D arc;
  EXPECT_TRUE(arc.Set({3, 1}, {1, 3}, {-1, 1}, 1e-6));
  EXPECT_NEAR(arc.GetCenter().DistanceTo({1, 1}) + std::fabs(arc.GetRadius() - 2), 0, 1e-15);
  // The middle point is only 1e-7 off the straight line between the others, less than the
  // tolerance of 1e-6, so there is no arc.
  EXPECT_FALSE(arc.Set({0, 0}, {1, 1e-7}, {2, 0}, 1e-6));
}

}  // namespace
