// Point sets: tracks with tangents and vectors, searches, and the shapes that points lie on.
#include <gtest/gtest.h>

#include <random>

#include "VekMathConstants.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsNDWithVectors.h"

namespace {

// Points on a helix, each with the derivative there.
VekMathSetOfPointsNDWithVectors Helix(int n) {
  VekMathSetOfPointsNDWithVectors track(3);
  for (int i = 0; i < n; ++i) {
    // The derivative can be told from the point, as v[0] == -x[1] and v[1] == x[0]. Later checks
    // use this to see that a vector still belongs to its point.
    const double t = 0.2 * i, x[3] = {std::cos(t), std::sin(t), t}, v[3] = {-std::sin(t), std::cos(t), 1};
    track.AddPointWithVector(x, v);
  }
  return track;
}

// Compares with exact equality, since splitting, joining and inverting twice only move numbers or
// change signs. A different count ends this helper before an index can run past the shorter set,
// but not the calling test.
void ExpectSame(const VekMathSetOfPointsNDWithVectors& a, const VekMathSetOfPointsNDWithVectors& b) {
  ASSERT_EQ(a.GetNumberOfPoints(), b.GetNumberOfPoints());
  double x[3], v[3], y[3], w[3];
  for (int i = 0; i < a.GetNumberOfPoints(); ++i) {
    a.GetPointWithVector(i, x, v);
    b.GetPointWithVector(i, y, w);
    for (int k = 0; k < 3; ++k) EXPECT_TRUE(x[k] == y[k] && v[k] == w[k]);
  }
  // The end tangents are compared apart from the points, so a track whose vectors are right but
  // whose ends are outdated still fails.
  for (const auto get :
       {&VekMathSetOfPointsNDWithVectors::GetFirstTangent, &VekMathSetOfPointsNDWithVectors::GetLastTangent}) {
    (a.*get)(v), (b.*get)(w);
    for (int k = 0; k < 3; ++k) EXPECT_EQ(v[k], w[k]);
  }
}

TEST(MathTrack, SplitPartsJoinAgain) {
  const VekMathSetOfPointsNDWithVectors whole = Helix(30);
  // The first point, one inside and the last point, so that one part may shrink to a single point.
  for (const int index : {0, 12, 29}) {
    // The tail starts with dimension 2 and has to take over dimension 3 from the split track.
    VekMathSetOfPointsNDWithVectors head(whole), tail(2);
    head.Split(index, tail);
    // The point at the cut goes to both parts: index 12 gives 13 and 18 points, 31 in all for a
    // track of 30.
    EXPECT_EQ(head.GetNumberOfPoints(), index + 1);
    EXPECT_EQ(tail.GetNumberOfPoints(), 30 - index);
    double end[3], start[3], vector[3];
    whole.GetVector(index, vector);
    head.GetLastTangent(end), tail.GetFirstTangent(start);
    for (int k = 0; k < 3; ++k) EXPECT_TRUE(end[k] == vector[k] && start[k] == vector[k]);
    // Joins with one point in common, so 13 + 18 - 1 is 30 again. The head is then whole and can
    // be split anew below.
    head.AddSet(tail, 1);
    ExpectSame(head, whole);

    // With 0 the parts share no point, so their counts add up to 30 and joining must not drop one.
    head.Split(index, tail, 0);
    EXPECT_EQ(head.GetNumberOfPoints() + tail.GetNumberOfPoints(), 30);
    head.AddSet(tail, 0);
    ExpectSame(head, whole);
  }
}

TEST(MathTrack, InvertedTracksStillRunAlongTheirTangents) {
  const VekMathSetOfPointsNDWithVectors whole = Helix(10);
  VekMathSetOfPointsNDWithVectors track(whole), other(3);
  track.AutoInvert();
  double tangent[3], chord = 0;
  track.GetFirstTangent(tangent);
  // Projects the first step of the inverted track on its first tangent. If the points changed
  // order but the vectors kept their sense, the result would be negative.
  for (int k = 0; k < 3; ++k) chord += tangent[k] * (track[1][k] - track[0][k]);
  EXPECT_GT(chord, 0);
  track.Invert(other);
  ExpectSame(other, whole);

  VekMathSetOfPointsNDTwoTangents plain(3);
  plain = whole;  // keeps the points and both end tangents
  EXPECT_EQ(plain.GetStatus(), 0);
  plain.AutoInvert();
  plain.GetLastTangent(tangent);
  // The last point is now the helix start, where the derivative is (0, 1, 1); inverted, its second
  // component is -1.
  EXPECT_EQ(tangent[1], -1);
  // A derived set answers to the name of its base class, but a base object does not answer to the
  // derived name, even after an assignment from one.
  EXPECT_TRUE(whole.IsAKindOf("VekMathSetOfPointsNDTwoTangents") &&
              !plain.IsAKindOf("VekMathSetOfPointsNDWithVectors"));
}

TEST(MathTrack, EditingKeepsVectorsAndCursorWithTheirPoints) {
  VekMathSetOfPointsNDWithVectors track = Helix(20);
  int visited = 0;
  // Visits the 20 points and the 3 appended ones, 23 in all. The 11 even visits each remove a
  // point, which leaves 12.
  while (track.Next()) {  // removes every other point, and appends some meanwhile
    double x[3];
    track.GetPoint(x);
    // Removing the current point moves its successor to the same index. The cursor has to allow
    // for that, or the next call would skip a point and the count of 23 would fail.
    if (++visited % 2 == 0) track.RemovePoint(track.GetCurrentIndex());
    // The argument points into the storage that the call may have to enlarge, so its coordinates
    // must survive the growth.
    if (visited <= 3) track.AddPoint(track[0]);  // a point of the set itself
  }
  EXPECT_EQ(visited, 23);
  EXPECT_EQ(track.GetNumberOfPoints(), 12);
  // The copies of point 0 were added without a vector. They have to go before the loop below
  // compares vectors with points.
  track.RemoveMultiplePoints(1e-6);
  track.Sort(1);
  double x[3], v[3];
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    track.GetPointWithVector(i, x, v);
    // Sorting by the second coordinate must carry the vectors along; the helix relation shows a
    // vector left behind.
    EXPECT_TRUE(v[0] == -x[1] && v[1] == x[0] && (i == 0 || track[i - 1][1] <= x[1]));
  }
  VekMathSetOfLongs some;
  // Index 4 is given twice, yet only two points may go.
  for (const int i : {4, 0, 4}) some.AddElement(i);
  const int before = track.GetNumberOfPoints();
  track.RemovePoints(some);
  EXPECT_EQ(track.GetNumberOfPoints(), before - 2);
  // A point that is already in the set is not added again, and -1 says so.
  EXPECT_EQ(track.AddNewPoint(track[3], 1e-9), -1);
}

TEST(MathTrack, SearchesThePolylineAndThePoints) {
  VekMathSetOfPointsND path(2);
  // Three sides of a 4 by 3 rectangle, open on the left, so the length is 4 + 3 + 4 = 11.
  for (const auto& [x, y] : {std::pair(0.0, 0.0), {4.0, 0.0}, {4.0, 3.0}, {0.0, 3.0}}) {
    const double p[2] = {x, y};
    path.AddPoint(p);
  }
  const double between[2] = {2, 1e-4}, corner[2] = {4, 0}, away[2] = {2, 1.5};
  int index = -1, before, after;
  EXPECT_TRUE(path.IsContaining(between, 1e-3, &index) && index == 0);
  // The corner lies on segments 0 and 1; the first one found is reported.
  EXPECT_TRUE(path.IsContaining(corner, 1e-3, &index) && index == 0);
  EXPECT_FALSE(path.IsContaining(away, 1e-3));
  // Measures to the points and not to the segments, so the result is about 2 although the polyline
  // passes within 1e-4. Points 0 and 1 are equally far, and the lower index wins.
  EXPECT_NEAR(path.DistanceMin(between, index), 2, 1e-8);
  EXPECT_EQ(index, 0);
  // All four points are 2.5 away, the root of 4 + 2.25, so this too depends on how ties are
  // settled.
  EXPECT_TRUE(path.GetClosestPoints(away, before, after) && before == 0 && after == 1);
  EXPECT_EQ(path.Length(), 11);
  EXPECT_EQ(path.IsMonotonousAlong(1), 0);
  EXPECT_EQ(path.IsMonotonousAlong(1, 2), 1);
  VekMathSetOfPointsND along(1);  // the start lies on a border, but for rounding
  // The step back from 1e-17 to 0 is mere rounding and must not count as a turn.
  for (const double x : {0.0, 1e-17, 0.0, 1.0, 2.0}) along.AddPoint(&x);
  EXPECT_EQ(along.IsMonotonousAlong(1), 1);
  // Entry 2 * 3 is the first coordinate of point 3, so the last segment now reaches to x = -50.
  // Bounds remembered from the searches above would no longer cover it.
  path.GetData()[2 * 3] = -50;  // written behind the set's back
  const double far[2] = {-50, 3};
  EXPECT_TRUE(path.IsContaining(far, 1e-3));
  VekMathSetOfPointsND empty(2);
  EXPECT_EQ(empty.DistanceMin(far, index), VekMathInfinite);
  // An empty set has no closest point, so the index left from the search above must be
  // overwritten.
  EXPECT_EQ(index, -1);
}

// Runs each shape test at five scales. The lengths and the bounds on them are multiplied by s, so
// a verdict has to be the same whatever the unit.
class MathShapes : public testing::TestWithParam<double> {
 protected:
  const double s = GetParam();
  // Built from s, so it must stay declared after it: members are initialised in the order of their
  // declaration.
  const VekTolerance tolerance{s};
};
INSTANTIATE_TEST_SUITE_P(Scales, MathShapes, testing::Values(1e-4, 1e-3, 1, 1e3, 1e4));

TEST_P(MathShapes, LinesAndTheirSimplification) {
  VekMathSetOfPointsND line(4), closed(3);
  const int all[4] = {0, 1, 2, 3}, some[2] = {0, 3};
  for (int i = 0; i <= 50; ++i) {
    // Coordinates 0, 1 and 3 are linear in t. Only point 20 leaves the line, by 1e-3 s in
    // coordinate 2, so the answer depends on which coordinates are asked for and on the tolerance.
    const double t = ((i * 17) % 51) * s, x[4] = {t, 2 * t + 7 * s, i == 20 ? 1e-3 * s : 0, -t};
    line.AddPoint(x);
  }
  EXPECT_TRUE(line.IsLinear(2, some, tolerance));
  EXPECT_FALSE(line.IsLinear(4, all, tolerance));
  EXPECT_TRUE(line.IsLinear(4, all, 2e-3 * s, tolerance));
  // Simplifying follows the order of the points, so they are first made to run one way along the
  // line. The bump of 1e-3 s is below the limit, and only the two ends remain.
  line.Sort(0);
  line.Simplify(2e-3 * s);
  EXPECT_EQ(line.GetNumberOfPoints(), 2);
  const double x[3] = {s, s, s};
  for (int i = 0; i < 3; ++i) closed.AddPoint(x);
  // Three equal points have no direction, so they do not count as a line.
  EXPECT_FALSE(closed.IsLinear(3, all, tolerance));
}

TEST_P(MathShapes, CirclesFromShortArcsToFullTurns) {
  const int coords[3] = {0, 1, 2};
  // Two orthonormal directions, so the circle lies in a plane oblique to all axes.
  const VekMathVector d1(1.0 / 3, 2.0 / 3, 2.0 / 3), d2(2.0 / 3, 1.0 / 3, -2.0 / 3);
  struct Case {
    double radius, turn, noise;  // the noise in units of the tolerance, 1e-5 s
    int found;
  };
  // The bulge of an arc is about radius * turn * turn / 8. For radius 500 that is 6e-5 for a turn
  // of 1e-3, above the tolerance of 1e-5, but 6e-7 for 1e-4, which cannot be told from a line.
  // Noise of 3 tolerances is refused as well, and so is radius 2e6, although its arc bulges by
  // 2500.
  for (const auto& [radius, turn, noise, found] : {Case{20, Vek2PI, 0, 1},
                                                   {20, 0.05, 0, 1},
                                                   {20, 2, 0.3, 1},
                                                   {20, 2, 3, 0},
                                                   {500, 1e-3, 0, 1},
                                                   {500, 1e-4, 0, 0},
                                                   {2e6, 0.1, 0, 0}}) {
    const VekMathPoint centre(300 * s, -40 * s, 5 * s);
    VekMathSetOfPointsND arc(3);
    for (int i = 0; i <= 40; ++i) {
      // Odd points lie outside and even ones inside by the noise, so the errors do not simply
      // change the radius. After a full turn the last point meets the first again.
      const double angle = 1 + turn * i / 40, r = (radius + (i % 2 ? 1e-5 : -1e-5) * noise) * s;
      double x[3];
      (centre + d1 * (r * std::cos(angle)) + d2 * (r * std::sin(angle))).GetCoord(x);
      arc.AddPoint(x);
    }
    double size = -1, middle[3];
    VekMathVector first, second;
    ASSERT_EQ(arc.FindCircle(coords, size, middle, first, second, 1e-5 * s, 0, tolerance), found)
        << radius << " " << turn;
    if (!found) {
      // On failure the output keeps the value it had before the call.
      EXPECT_EQ(size, -1);
      continue;
    }
    // The shorter the arc, the less it fixes the centre, with the square of the turn: 4e-7 s is
    // allowed for a turn of 0.05 and 1e-3 s for one of 1e-3.
    const double allowed = (noise ? 1e-5 : 1e-9 / (turn * turn)) * s;
    EXPECT_NEAR(size, radius * s, allowed);
    EXPECT_LT(VekMathPoint(middle).DistanceTo(centre), allowed);
    EXPECT_NEAR((first ^ second) * (d1 ^ d2), 1, 1e-9);  // the track runs counter-clockwise
    // The first direction points from the centre to the first point, which lies at angle 1.
    EXPECT_NEAR(first * (d1 * std::cos(1) + d2 * std::sin(1)), 1, 1e-9);
  }
  VekMathSetOfPointsND flat(2);  // a coordinate that the set does not have counts as 0
  for (const auto& [x, y] : {std::pair(1.0, 0.0), {0.0, 1.0}, {-1.0, 0.0}, {0.0, -1.0}}) {
    const double p[2] = {x * s, y * s};
    flat.AddPoint(p);
  }
  double size, middle[3];
  VekMathVector first, second;
  ASSERT_TRUE(flat.FindCircle(coords, size, middle, first, second, 0, 0, tolerance));
  EXPECT_NEAR(size, s, 1e-14 * s);
  EXPECT_EQ((first ^ second).GetZ(), 1);
}

TEST_P(MathShapes, ConicsOfEveryKind) {
  struct Case {
    int kind;
    double a, b, angle, from, to;
  };
  // Ellipses, one of them a circle, then hyperbolas, a parabola and a straight line, which must be
  // refused. For the circle any angle would describe the same curve; 0 is expected.
  const Case cases[] = {{0, 5, 2, 0.4, 0, 6},   {0, 5, 5, 0, 0, 2},    {0, 40, 3, -1.2, 1, 2.5}, {1, 3, 4, 0.4, -1, 2},
                        {1, 3, 1, 1.3, 0.2, 1}, {2, 2, 0, 2.5, -3, 4}, {-1, 0, 0, 0.3, 0, 5}};
  for (const Case& test : cases) {
    VekMathSetOfPointsND points(3);
    const VekMathVector2D along(std::cos(test.angle), std::sin(test.angle)), across(-along[1], along[0]);
    for (int i = 0; i <= 30; ++i) {
      const double t = test.from + (test.to - test.from) * i / 30;
      VekMathVector2D v;
      if (test.kind == 0) v = along * (test.a * std::cos(t)) + across * (test.b * std::sin(t));
      if (test.kind == 1) v = along * (test.a * std::cosh(t)) + across * (test.b * std::sinh(t));
      // Here a is the focal length: with a = 2, the point at t = 2 lies 0.5 along the axis. The
      // vertex at t = 0 is what FindConic returns as the centre.
      if (test.kind == 2) v = along * (t * t / (4 * test.a)) + across * t;
      if (test.kind == -1) v = along * t;
      // The curve lies in coordinates 0 and 2, moved to (100, -30) s, and the call below names
      // these two.
      const double x[3] = {(100 + v[0]) * s, 0, (v[1] - 30) * s};
      points.AddPoint(x);
    }
    // A value that no case expects, so kind has to be written on failure too, as -1.
    int kind = 7;
    double centre[2], deviation, a, b, angle;
    EXPECT_EQ(points.FindConic(0, 2, 1e-6 * s, tolerance, kind, centre, deviation, a, b, angle), test.kind >= 0);
    ASSERT_EQ(kind, test.kind) << test.a << " " << test.b;
    if (kind < 0) continue;
    EXPECT_LT(deviation, 1e-6 * s);
    EXPECT_NEAR(a, test.a * s, 1e-4 * s);
    EXPECT_NEAR(b, test.b * s, 1e-4 * s);
    EXPECT_NEAR(angle, test.angle, 1e-5);
    EXPECT_NEAR(centre[0], 100 * s, 1e-4 * s);
    EXPECT_NEAR(centre[1], -30 * s, 1e-4 * s);
  }
}

TEST_P(MathShapes, AffineSupportOfThinCloudsFarAway) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> unit(-1, 1);
  // An oblique orthonormal frame, so no direction coincides with a coordinate axis.
  const VekMathVector axes[3] = {{0.6, 0.8, 0}, {0.64, -0.48, 0.6}, {0.48, -0.36, -0.8}};
  const double extents[3] = {10, 3, 1};
  for (int kind = 0; kind <= 3; ++kind) {
    VekMathSetOfPoints cloud(200);
    for (int i = 0; i < 200; ++i) {
      cloud[i] = VekMathPoint(6e5 * s, -8e5 * s, 1e5 * s);
      // The first kind axes get their full extent and the others a thickness of 5e-8 s, below the
      // 1e-6 s allowed. The cloud lies about 1e6 s from the origin, where the digits of a sum of
      // squares would run out unless the points are first taken relative to a point nearby.
      for (int k = 0; k < 3; ++k) cloud[i] += axes[k] * ((k < kind ? extents[k] : 5e-8) * s * unit(random));
    }
    VekMathPoint o;
    VekMathVector d[3];
    int found;
    double distance;
    ASSERT_EQ(cloud.ComputeAffineSpace(tolerance, 1e-6 * s, nullptr, o, d[0], d[1], d[2], found, distance), 0);
    EXPECT_EQ(found, kind);
    EXPECT_LT(distance, 1e-7 * s);
    // A line fixes only its direction and a plane only its normal, each up to the sign, which the
    // norm of the cross product ignores. The other kinds fix no axis.
    EXPECT_LT(kind == 1 ? (d[0] ^ axes[0]).Norm() : kind == 2 ? (d[2] ^ axes[2]).Norm() : 0, 1e-7);
    EXPECT_NEAR((d[0] ^ d[1]) * d[2], 1, 1e-15);
  }
  // The points of a slab: least squares tilts towards the many, the narrowest strip still fits.
  VekMathSetOfPoints slab;
  slab.SetSize(42);
  // The plane at height 0 passes within 0.9e-6 s of all 42 points: 40 of them crowd together above
  // it, and two lie below it at x = -9 s and 9 s.
  for (int i = 0; i < 40; ++i) slab[i].SetCoord((1 + 1e-3 * i) * s, (i % 7) * s, 0.9e-6 * s);
  slab[40].SetCoord(-9 * s, 0, -0.9e-6 * s);
  slab[41].SetCoord(9 * s, 3 * s, -0.9e-6 * s);
  VekMathPoint o;
  VekMathVector d1, d2, d3;
  int kind;
  ASSERT_EQ(slab.GetAffineSpace(tolerance, o, d1, d2, d3, kind), 0);
  EXPECT_EQ(kind, 2);
}

}  // namespace
