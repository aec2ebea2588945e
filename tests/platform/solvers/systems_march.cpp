#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <functional>
#include <memory>
#include <vector>

#include "VekMathAttrDecomposition.h"
#include "VekMathAttrList.h"
#include "VekMathAttrMultipleDomain.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathMarchingMultipleConstraints.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"
#include "systems_curves.h"

namespace {

// What holds for every track: solutions everywhere, unit tangents along the march, no repeated point, and the chord
// error, measured densely.
void CheckTrack(Curve& system, const Track& track, double sag) {
  const int n = track.GetDimension(), count = track.GetNumberOfPoints();
  ASSERT_GE(count, 2);
  const VekMathIntervalND everywhere = Box(n, -1e7, 1e7);
  double worst = 0;
  for (int i = 0; i < count; ++i) {
    double norm = 0, t[10];
    EXPECT_TRUE(system.IsNull(track[i], norm)) << i;
    track.GetVector(i, t);
    EXPECT_NEAR(Distance(n, t, Point(n, 0.0).data()), 1, 1e-12) << i;
    if (i + 1 == count) break;
    Point chord(n);
    double along = 0;
    for (int k = 0; k < n; ++k) {
      chord[k] = track[i + 1][k] - track[i][k];
      along += chord[k] * t[k];
    }
    EXPECT_GT(along, 0) << i;
    for (const double part : {0.2, 0.4, 0.5, 0.6, 0.8}) {
      Point x(n);
      double offset = 0;
      for (int k = 0; k < n; ++k) {
        x[k] = track[i][k] + part * chord[k];
        offset -= x[k] * chord[k];
      }
      const Point on = x;
      if (system.SolveOnHyperPlane(everywhere, chord.data(), offset, x.data()) == VekMathOK)
        worst = std::max(worst, Distance(n, on.data(), x.data()));
    }
  }
  EXPECT_LE(worst, sag * 1.001);
}

// Chords that a dense polyline needs at least when none may leave it by more than the sag: each as long as it can be.
int FewestChords(const VekMathSetOfPointsND& dense, double sag) {
  const int n = dense.GetDimension(), count = dense.GetNumberOfPoints();
  const auto fits = [&](int from, int to) {
    const double *a = dense[from], *b = dense[to], length = Distance(n, a, b);
    for (int i = from + 1; i < to; ++i) {
      double along = 0;
      for (int k = 0; k < n; ++k) along += (dense[i][k] - a[k]) * (b[k] - a[k]) / length;
      const double off = std::pow(Distance(n, dense[i], a), 2) - along * along;
      if (off > sag * sag) return false;
    }
    return true;
  };
  int chords = 0;
  for (int from = 0; from + 1 < count; ++chords) {
    int to = from + 1;
    while (to + 1 < count && fits(from, to + 1)) ++to;
    from = to;
  }
  return chords;
}

// --- Closed curves with a known form

struct ClosedCase {
  const char* name;
  int n;
  Curve::Function function;
  Point start, direction;
  double length;  // of the whole curve
};

const ClosedCase closedCases[] = {
    {"circle", 2, circle, {0.6, 0.8}, {1, 0}, 2 * kPi},
    {"ellipse", 2, ellipse, {3, 0}, {0, 1}, 13.364893220555258},
    {"lemniscate", 2, lemniscate, {1, 0}, {0, 1}, 5.244115108584239},
    {"torus cut by a plane", 3, torusByPlane, {2.7, 0, 0}, {0, 1, 0}, 0},
};

class SystemsMarchClosed : public testing::TestWithParam<std::tuple<int, Change>> {};

TEST_P(SystemsMarchClosed, KeepsTheChordErrorAndCloses) {
  const ClosedCase& c = closedCases[std::get<0>(GetParam())];
  const Change change = std::get<1>(GetParam());
  SCOPED_TRACE(c.name);
  Curve system(c.n, c.function, change);
  Point start = c.start;
  if (c.n == 3) {  // onto the curve
    const double normal[] = {0, 1, 0};
    Curve own(3, c.function);
    ASSERT_EQ(own.SolveOnHyperPlane(Box(3, -5, 5), normal, 0, start.data()), VekMathOK);
  }
  for (double& x : start) x = change.shift + change.scale * x;
  const VekMathIntervalND domain = Box(c.n, change.shift - 5 * change.scale, change.shift + 5 * change.scale);
  for (const double part : {1e-3, 1e-5}) {
    const double sag = part * change.scale;
    VekMathAttrRepartition steps(sag, 1e-6 * change.scale, 2 * change.scale);
    VekMathAttrList list(&steps);
    system.evaluations = 0;
    const March march = Go(system, domain, start, c.direction, list);
    const int evaluations = system.evaluations;
    ASSERT_EQ(march.answer, VekMathOK);
    EXPECT_EQ(march.code, VekMathStopByStartingPoint);
    EXPECT_TRUE(std::equal(start.begin(), start.end(), (*march.track)[0]));
    EXPECT_TRUE(std::equal(start.begin(), start.end(), (*march.track)[march.Count() - 1]));
    EXPECT_GE(march.Count(), 9);
    CheckTrack(system, *march.track, sag);
    EXPECT_LE(evaluations, 4 * march.Count());
    if (part == 1e-3) {
      VekMathAttrRepartition fine(1e-3 * sag, 1e-6 * change.scale, change.scale);
      VekMathAttrList dense(&fine);
      EXPECT_LE(march.Count() - 1, 1.5 * FewestChords(*Go(system, domain, start, c.direction, dense).track, sag));
    }
    if (c.length > 0) {
      EXPECT_NEAR(march.track->Length(), c.length * change.scale, 8 * part * c.length * change.scale);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Curves, SystemsMarchClosed,
                         testing::Combine(testing::Range(0, 4),
                                          testing::Values(Change{}, Change{1e-3, 0, 1}, Change{1e3, 0, 1},
                                                          Change{1, 1e5, 1}, Change{1, 0, 1e6})));

// --- Surfaces by angles

// A sphere of radius 1 against the plane a x + b y + c z = d, in (longitude, latitude).
Curve::Function SphereByPlane(double a, double b, double c, double d) {
  return Plane([=](double u, double v, double* f, double* J) {
    *f = std::cos(v) * (a * std::cos(u) + b * std::sin(u)) + c * std::sin(v) - d;
    J[0] = std::cos(v) * (b * std::cos(u) - a * std::sin(u));
    J[1] = -std::sin(v) * (a * std::cos(u) + b * std::sin(u)) + c * std::cos(v);
  });
}

// Cylinders around z (radius 1, angle u1, height v1) and around x (radius r, angle u2, height v2).
Curve::Function TwoCylinders(double r) {
  return [r](const double* x, double* f, double* J) {
    const double c1 = std::cos(x[0]), s1 = std::sin(x[0]), c2 = std::cos(x[2]), s2 = std::sin(x[2]);
    f[0] = c1 - x[3];
    f[1] = s1 - r * c2;
    f[2] = x[1] - r * s2;
    const double rows[12] = {-s1, 0, 0, -1, c1, 0, r * s2, 0, 0, 1, -r * c2, 0};
    std::copy_n(rows, 12, J);
  };
}

VekMathIntervalND Domain(Point bounds) { return VekMathIntervalND(static_cast<int>(bounds.size() / 2), bounds.data()); }

TEST(SystemsMarch, SphereByPlanes) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  const VekMathIntervalND angles = Domain({-kPi, kPi, -kPi / 2, kPi / 2});
  {
    Curve system(2, SphereByPlane(1, 0, 0, 0.8));
    const March march = Go(system, angles, {std::acos(0.8), 0}, {0, 1}, list);
    EXPECT_EQ(march.code, VekMathStopByStartingPoint);
    double length = 0;
    for (int i = 0; i + 1 < march.Count(); ++i) {
      const double *p = (*march.track)[i], *q = (*march.track)[i + 1];
      length += std::hypot(std::cos(p[1]) * std::sin(p[0]) - std::cos(q[1]) * std::sin(q[0]),
                           std::sin(p[1]) - std::sin(q[1]));
    }
    EXPECT_NEAR(length, 1.2 * kPi, 5e-3);
    CheckTrack(system, *march.track, 1e-3);
  }
  {  // along a parallel: both ends on the seam, bit by bit
    Curve system(2, SphereByPlane(0, 0, 1, 0.3));
    for (const double sense : {1.0, -1.0}) {
      const March march = Go(system, angles, {1, std::asin(0.3)}, {sense, 0}, list);
      EXPECT_EQ(march.code, VekMathStopByDomain);
      EXPECT_EQ(march(-1, 0), sense * kPi);
      EXPECT_LE(march.Count(), 12);
    }
  }
  {  // a meridian runs into the pole and keeps its longitude
    Curve system(2, SphereByPlane(std::sin(0.7), -std::cos(0.7), 0, 0));
    const March march = Go(system, angles, {0.7, 0.2}, {0, 1}, list);
    EXPECT_EQ(march.code, VekMathStopByDomain);
    EXPECT_EQ(march(-1, 1), kPi / 2);
    EXPECT_NEAR(march(-1, 0), 0.7, 1e-9);
  }
}

// Coordinates far from the origin round more than the unknowns do.
TEST(SystemsMarch, EquationsMayRound) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  for (const double away : {1e5, 1e6}) {
    Curve round(2, Plane([away](double x, double y, double* f, double* J) {
                  *f = (away + x * x + y * y) - (away + 1), J[0] = 2 * x, J[1] = 2 * y;
                }));
    for (int i = 0; i < 40; ++i) {
      const March march = Go(round, Box(2, -2, 2), {std::cos(0.7 * i), std::sin(0.7 * i)}, {1, 0.3}, list);
      ASSERT_EQ(march.code, VekMathStopByStartingPoint) << away << " " << i;
    }
  }
}

// --- Crossing branches

TEST(SystemsMarch, EqualCylindersGiveAChainThroughTheirCrossings) {
  Curve system(4, TwoCylinders(1));
  const int sizes[] = {2, 2};
  VekMathAttrDecomposition groups(2, sizes);
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrString singularity("VekMathSingularity"), vectors("WithVectors");
  VekMathAttrList list(&groups);
  list.AddAttribute(steps);
  list.AddAttribute(vectors);
  // The seams lie between the crossings at (0, +-1, 0).
  const VekMathIntervalND domain = Domain({-2.5, -2.5 + 2 * kPi, -3, 3, -2.2, -2.2 + 2 * kPi, -3, 3});
  const double u = 0.3;  // on the ellipse z = x
  const Point start = {u, std::cos(u), std::atan2(std::cos(u), std::sin(u)), std::cos(u)};

  // Without the attribute the march steps across both.
  const March across = Go(system, domain, start, {1, 0, 0, 0}, list);
  EXPECT_EQ(across.code, VekMathStopByDomain);
  CheckTrack(system, *across.track, 1e-3 * std::sqrt(2));
  for (int i = 0; i < across.Count(); ++i) EXPECT_NEAR(across(i, 1), std::cos(across(i, 0)), 1e-9);

  list.AddAttribute(singularity);
  const March half = Go(system, domain, start, {1, 0, 0, 0}, list);
  ASSERT_EQ(half.code, VekMathStopBySingularPoint);
  EXPECT_NEAR(half(-1, 0), kPi / 2, 1e-9);
  EXPECT_NEAR(half(-1, 1), 0, 1e-9);
  // ... and resumes from where it ended.
  double point[4], arrival[4];
  half.track->GetPointWithVector(half.Count() - 1, point, arrival);
  const March rest = Go(system, domain, Point(point, point + 4), Point(arrival, arrival + 4), list);
  EXPECT_EQ(rest.code, VekMathStopByDomain);
  for (int i = 0; i < rest.Count(); ++i) EXPECT_NEAR(rest(i, 1), std::cos(rest(i, 0)), 1e-9);

  int count = 1, capacity = 1;
  auto** branches = new VekMathSetOfPointsND* [1] {};
  ASSERT_EQ(system.CleverSolve(domain, count, capacity, start.data(), nullptr, branches, &list), VekMathOK);
  ASSERT_EQ(count, 3);
  for (int i = 0; i < count; ++i) {
    int first = 0, last = 0;
    system.GetStartEndDiagnosticsOfSol(i, first, last);
    EXPECT_EQ(first, i == 0 ? VekMathStopByDomain : VekMathStopBySingularPoint);
    EXPECT_EQ(last, i == 2 ? VekMathStopByDomain : VekMathStopBySingularPoint);
    const int n = branches[i]->GetNumberOfPoints();
    if (i > 0) {
      EXPECT_TRUE(std::equal((*branches[i])[0], (*branches[i])[0] + 4, point)) << i;
    }
    std::copy_n((*branches[i])[n - 1], 4, point);
    if (i < 2) {
      EXPECT_NEAR(std::fabs(std::sin(point[0])), 1, 1e-9);
    }
    for (int k = 0; k < n; ++k) EXPECT_NEAR((*branches[i])[k][1], std::cos((*branches[i])[k][0]), 1e-9);
  }
  for (int i = 0; i < capacity; ++i) delete branches[i];
  delete[] branches;

  // From one start, the first track must not hold the start inside.
  VekMathSetOfPointsND starts(4);
  const Point nearSeam = {-2.2, std::cos(-2.2), std::atan2(std::cos(-2.2), std::sin(-2.2)) + 2 * kPi, std::cos(-2.2)};
  starts.AddPoint(nearSeam.data());
  count = 1;
  auto** tracks = new Track* [1] {};
  ASSERT_EQ(system.SolveMultipleSolutions(domain, count, 1, starts, tracks, &list), VekMathOK);
  ASSERT_EQ(count, 3);
  EXPECT_FALSE(system.IsContaining(domain, *tracks[0], nearSeam.data()));
  for (int i = 0; i < count; ++i) delete tracks[i];
  delete[] tracks;
}

TEST(SystemsMarch, BranchesThatPassEachOtherAreKeptApart) {
  const int sizes[] = {2, 2};
  VekMathAttrDecomposition groups(2, sizes);
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&groups);
  list.AddAttribute(singularity);
  list.AddAttribute(steps);
  // Around the thinner cylinder the loop with z > 0 never comes down.
  Curve cylinders(4, TwoCylinders(1.0001));
  const Point start = {0, 1.0001, kPi / 2, 1};
  const March loop = Go(cylinders, Domain({-1, 7, -3, 3, -1, 4, -3, 3}), start, {1, 0, 0, 0}, list);
  EXPECT_EQ(loop.code, VekMathStopByDomain);
  for (int i = 0; i < loop.Count(); ++i) EXPECT_GT(loop(i, 1), 0);
  // Two circles a hundredth apart, with steps of fifty times that.
  Curve circles(2, Plane([](double x, double y, double* f, double* J) {
                  const double r = x * x + y * y, a = r - 1, b = r - 1.02;
                  *f = a * b, J[0] = 2 * x * (a + b), J[1] = 2 * y * (a + b);
                }));
  VekMathAttrRepartition coarse(0.1, 1e-6, 0.5);
  VekMathAttrList wide(&coarse);
  const March inner = Go(circles, Box(2, -2, 2), {0, 1}, {1, 0}, wide);
  EXPECT_EQ(inner.code, VekMathStopByStartingPoint);
  for (int i = 0; i < inner.Count(); ++i) EXPECT_NEAR(std::hypot(inner(i, 0), inner(i, 1)), 1, 1e-9);
}

TEST(SystemsMarch, DoublePointsEndTheMarchWhenAsked) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrList list(&steps);
  list.AddAttribute(singularity);
  for (const double scale : {1.0, 1e-3, 1e3}) {
    VekMathAttrRepartition own(1e-3 * scale, 1e-6 * scale, 0.5 * scale);
    list.AddAttribute(own);
    Curve eight(2, lemniscate, {scale, 0, 1}), cubic(2, nodalCubic, {scale, 0, 1});
    for (Curve* system : {&eight, &cubic}) {
      const double x = system == &eight ? scale : -scale;
      const March march = Go(*system, Box(2, -2 * scale, 2 * scale), {x, 0}, {0, 1}, list);
      EXPECT_EQ(march.code, VekMathStopBySingularPoint) << scale;
      EXPECT_NEAR(march(-1, 0), 0, 1e-9 * scale);
      EXPECT_NEAR(march(-1, 1), 0, 1e-9 * scale);
      double tangents[4];
      int count = 0;
      ASSERT_EQ(system->EvalSingularTangents((*march.track)[march.Count() - 1], tangents, count), VekMathOK);
      ASSERT_EQ(count, 2);  // both have branches at 45 degrees
      for (const double t : tangents) EXPECT_NEAR(std::fabs(t), std::sqrt(0.5), 1e-5);
    }
  }
}

// Where the equations bend, as surfaces do at creases, so does the curve: by any angle, without crowding the points.
TEST(SystemsMarch, GoesRoundBends) {
  constexpr double kCorner = 0.3217;
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  for (const double slope : {0.1, 0.3, 1.0, 5.0}) {
    Curve wedge(2, Plane([slope](double x, double y, double* f, double* J) {
                  const double s = x < kCorner ? -slope : slope;
                  *f = y - s * (x - kCorner), J[0] = -s, J[1] = 1;
                }));
    const March march = Go(wedge, Domain({-1, 1, -1, 10}), {-1, slope * (1 + kCorner)}, {1, 0}, list);
    EXPECT_EQ(march.code, VekMathStopByDomain) << slope;
    EXPECT_EQ(march(-1, 0), 1) << slope;
    EXPECT_LT(march.Count(), 40) << slope;
    double nearest = 1;
    for (int i = 0; i < march.Count(); ++i) nearest = std::min(nearest, std::hypot(march(i, 0) - kCorner, march(i, 1)));
    EXPECT_LT(nearest, 1e-8) << slope;
    // From the corner itself either side can be reached.
    const March left = Go(wedge, Domain({-1, 1, -1, 10}), {kCorner, 0}, {-1, 0}, list);
    EXPECT_EQ(left.code, VekMathStopByDomain) << slope;
    EXPECT_EQ(left(-1, 0), -1) << slope;
  }
  // Two roofs whose ridges cross meet in a loop with four corners.
  Curve roofs(4, [](const double* x, double* f, double* J) {
    f[0] = x[0] - x[2];
    f[1] = x[1] - x[3];
    f[2] = 1 - 2 * std::fabs(x[0] - 0.1) - 2 * std::fabs(x[3] - 0.2);
    const double rows[] = {1, 0, -1, 0, 0, 1, 0, -1, x[0] < 0.1 ? 2.0 : -2.0, 0, 0, x[3] < 0.2 ? 2.0 : -2.0};
    std::copy_n(rows, 12, J);
  });
  const March loop = Go(roofs, Box(4, -3, 3), {0.4, 0.4, 0.4, 0.4}, {-1, 1, -1, 1}, list);
  EXPECT_EQ(loop.code, VekMathStopByStartingPoint);
  EXPECT_NEAR(loop.track->Length(), 4, 1e-5);
}

// A line leads into a circle, and the march never comes back to its start.
TEST(SystemsMarch, GoesRoundOnceWhenItsStartLiesOutside) {
  Curve loop(2, Plane([](double x, double y, double* f, double* J) {
               const double away = std::hypot(x, y - 1), fromCircle = away - 1;
               const bool isOnLine = x < 0 && std::fabs(y) < std::fabs(fromCircle);
               *f = isOnLine ? -y : fromCircle;
               J[0] = isOnLine ? 0 : x / away, J[1] = isOnLine ? -1 : (y - 1) / away;
             }));
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  const March march = Go(loop, Box(2, -3, 3), {-2, 0}, {1, 0}, VekMathAttrList(&steps));
  EXPECT_EQ(march.code, VekMathTooMuchPoints);
  EXPECT_NEAR(march.track->Length(), 2 + 2 * kPi, 0.3);
}

// However close to the corner the last step before it happens to end.
TEST(SystemsMarch, GoesRoundEachBend) {
  VekMathAttrRepartition steps(0.03, 1e-4, 5);
  for (const double slope : {0.8, 1.0, 1.2})
    for (int i = 0; i < 50; ++i) {
      const double corner = 0.3 + 0.02 * i, bend = 10;
      Curve wedge(2, Plane([=](double x, double y, double* f, double* J) {
                    const double a = x - corner;
                    *f = y - (a < 0 ? bend * a * a : slope * a), J[0] = a < 0 ? -2 * bend * a : -slope, J[1] = 1;
                  }));
      const March march = Go(wedge, Domain({-1, 3, -1, 100}), {-1, bend * (1 + corner) * (1 + corner)}, {1, 0},
                             VekMathAttrList(&steps));
      EXPECT_EQ(march.code, VekMathStopByDomain) << slope << " " << corner;
    }
}

// The bottom of a narrow dip may be far sharper than the shortest step.
TEST(SystemsMarch, GoesRoundTheBottomOfEachDip) {
  constexpr double kDepth = 3;
  VekMathAttrRepartition steps(0.03, 1e-4, 5);
  for (int i = 0; i < 400; ++i) {
    const double middle = 0.3 + 0.001 * i, width = 0.01 + 1e-4 * i;
    Curve dip(2, Plane([=](double x, double y, double* f, double* J) {
                const double angle = std::fabs(x - middle) < 0.5 * width ? 2 * kPi * (x - middle) / width : kPi;
                *f = y + 0.5 * kDepth * (1 + std::cos(angle)), J[0] = -kDepth * kPi / width * std::sin(angle), J[1] = 1;
              }));
    const March march =
        Go(dip, Domain({-1, 3, -20, 20}), {middle - 0.25 * width, -0.5 * kDepth}, {1, 0}, VekMathAttrList(&steps));
    EXPECT_EQ(march.code, VekMathStopByDomain) << width;
    EXPECT_NEAR(march.track->Length(), kDepth * 1.5 + 3 - middle, 0.1) << width;
  }
}

// The second derivatives jump at x = 0: two branches come to a tip there from one side, and nothing lies on the other.
// The tip is no bend, so none of them goes on in the other one.
TEST(SystemsMarch, ATipIsNoBend) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrList list(&steps);
  list.AddAttribute(singularity);
  for (int i = 1; i < 20; ++i) {
    const double slope = 0.1 * i, tip = 0.01 * i;
    Curve wedge(2, Plane([=](double x, double y, double* f, double* J) {
                  const double a = x - tip, side = a < 0 ? -1 : 1;
                  *f = y * y + side * slope * slope * a * a, J[0] = 2 * side * slope * slope * a, J[1] = 2 * y;
                }));
    for (const double sense : {1, -1}) {
      const March march = Go(wedge, Box(2, -3, 3), {tip - 1, -sense * slope}, {1, sense * slope}, list);
      for (int k = 0; k < march.Count(); ++k) EXPECT_LE(march(k, 1) * sense, 0.001) << slope;
    }
  }
}

// --- Borders

// The upper bound consists of solutions, but for rounding. The curve ends where it meets them, wherever that is.
TEST(SystemsMarch, ABorderOfSolutionsIsAnEnd) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  constexpr double kBound = 1.3, kFactor = 0.7, kProduct = 0.91;
  for (int i = 0; i < 40; ++i) {
    const double low = -0.5 + 0.02 * i, bend = 0.1 * (i % 4);
    Curve cross(2, Plane([=](double x, double y, double* f, double* J) {
                  const double a = x - low - bend * y * y, b = kFactor * y - kProduct;
                  *f = a * b, J[0] = b, J[1] = kFactor * a - 2 * bend * y * b;
                }));
    const March march = Go(cross, Domain({-1, 1, 0, kBound}), {low, 0}, {0, 1}, list);
    EXPECT_EQ(march.code, VekMathStopByDomain) << i;
    EXPECT_EQ(march(-1, 1), kBound) << i;
    EXPECT_NEAR(march(-1, 0), low + bend * kBound * kBound, 1e-5) << i;
  }
}

// A march along a border, as exactly as that is known, ends at a crossing as anywhere else.
TEST(SystemsMarch, EndsAtACrossingOnABorder) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrList list(&steps);
  list.AddAttribute(singularity);
  for (int i = 0; i < 40; ++i) {
    const double crossing = 0.02 * i, kRounding = 1e-7;
    Curve cross(2, Plane([=](double x, double y, double* f, double* J) {
                  const double a = y - kRounding * std::sin(100 * x), b = x - crossing + 0.3 * y;
                  *f = a * b, J[0] = a - 100 * kRounding * std::cos(100 * x) * b, J[1] = b + 0.3 * a;
                }));
    const March march = Go(cross, Domain({-1, 2, 0, 1}), {-0.9, 0}, {1, 0}, list);
    EXPECT_EQ(march.code, VekMathStopBySingularPoint) << i;
    EXPECT_NEAR(march(-1, 0), crossing, 1e-4) << i;
  }
}

// The march begins just before such a border. A solution that rounding finds far away on it says nothing of the
// direction here.
TEST(SystemsMarch, KeepsItsDirectionJustBeforeABorderOfSolutions) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 4);
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrList list(&steps);
  list.AddAttribute(singularity);
  constexpr double kBound = 1.3, kRounding = 2e-15;
  Curve cross(3, [](const double* x, double* f, double* J) {
    const double a = std::sin(x[0]), b = x[2] - kBound;
    f[0] = a * b + kRounding, f[1] = x[1] - 2;
    const double rows[] = {std::cos(x[0]) * b + kRounding, kRounding, a + kRounding, kRounding, 1, 0};
    std::copy_n(rows, 6, J);
  });
  for (const double way : {2e-6, 5e-6, 9e-6}) {
    const March march = Go(cross, Domain({-3, 0, 0, 4, 0, kBound}), {0, 2, kBound - way}, {0, 1e-7, 1}, list);
    ASSERT_GE(march.Count(), 2) << way;
    double along[3];
    march.track->GetVector(march.Count() - 1, along);
    EXPECT_NEAR(along[2], 1, 1e-6) << way;
  }
}

// It leaves the border so late and gently that a long arc from there seems to swing out first.
TEST(SystemsMarch, ACurveLeavesItsBorderInwards) {
  VekMathAttrRepartition steps(0.03, 1e-6, 5);
  VekMathAttrList list(&steps);
  for (int i = 0; i < 20; ++i) {
    const double leaves = 10 + 0.3 * i;
    Curve late(2, Plane([=](double x, double y, double* f, double* J) {
                 const double beyond = std::max(x - leaves, 0.);
                 *f = y - 1 + 1e-3 * beyond * beyond * beyond, J[0] = 3e-3 * beyond * beyond, J[1] = 1;
               }));
    const March march = Go(late, Domain({0, 20, -10, 1}), {0, 1}, {1, 0}, list);
    EXPECT_EQ(march.code, VekMathStopByDomain) << i;
    EXPECT_EQ(march(-1, 0), 20) << i;
  }
}

TEST(SystemsMarch, LeavesOutWhatPassesOutside) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 50);
  VekMathAttrList list(&steps);
  Curve below(2,
              Plane([](double x, double y, double* f, double* J) { *f = y + 0.3 - 0.1 * x, J[0] = -0.1, J[1] = 1; }));
  const March march = Go(below, Domain({0, 500, 0, 100}), {2, 0}, {1, 0}, list);
  for (int i = 0; i < march.Count(); ++i) EXPECT_GE(march(i, 1), 0);
}

// The node of the eight lies on the border: what the equations answer as tangent there is noise.
TEST(SystemsMarch, SingularPointsOnABorder) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrString singularity("VekMathSingularity");
  for (const bool asked : {false, true}) {
    VekMathAttrList list(&steps);
    if (asked) list.AddAttribute(singularity);
    Curve eight(2, lemniscate);
    const March march = Go(eight, Domain({0, 2, -1, 1}), {1, 0}, {0, 1}, list);
    EXPECT_EQ(march.code, asked ? VekMathStopBySingularPoint : VekMathStopByDomain);
    EXPECT_EQ(march(-1, 0), 0);
    EXPECT_NEAR(march(-1, 1), 0, 1e-7);
    double arrival[2];
    march.track->GetVector(march.Count() - 1, arrival);
    for (const double t : arrival) EXPECT_NEAR(t, -std::sqrt(0.5), 1e-5);
  }
}

TEST(SystemsMarch, TouchingABorderIsNoEnd) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  Curve round(2, circle);
  const March touching = Go(round, Domain({-1, 1, -1, 2}), {std::cos(0.2), std::sin(0.2)}, {0, 1}, list);
  EXPECT_EQ(touching.code, VekMathStopByStartingPoint);
  for (int i = 0; i < touching.Count(); ++i) EXPECT_LE(std::fabs(touching(i, 0)), 1);
  const March cut = Go(round, Domain({-0.999, 2, -2, 2}), {std::cos(0.2), std::sin(0.2)}, {0, 1}, list);
  EXPECT_EQ(cut.code, VekMathStopByDomain);
  EXPECT_EQ(cut(-1, 0), -0.999);
  EXPECT_NEAR(cut(-1, 1), std::sqrt(1 - 0.999 * 0.999), 1e-12);

  // Nearly beyond the tolerance, one march may stop there, and the one in the other direction pass.
  for (int i = 0; i < 60; ++i) {
    VekMathSetOfPointsND start(2);
    const double place[] = {std::cos(0.6), std::sin(0.6)};
    start.AddPoint(place);
    int count = 0, first, last;
    VekMathSetOfPointsNDWithVectors** tracks = nullptr;
    round.SolveMultipleSolutions(Domain({-2, 1 - 1e-6 - i * 1e-9, -2, 2}), count, 1, start, tracks, &list);
    ASSERT_EQ(count, 1);
    round.GetStartEndDiagnosticsOfSol(0, first, last);
    EXPECT_TRUE(first == last && (first == VekMathStopByStartingPoint || first == VekMathStopByDomain)) << first;
    delete tracks[0];
    delete[] tracks;
  }

  Curve straight(
      2, Plane([](double, double y, double* f, double* J) { *f = std::sin(y - 1), J[0] = 0, J[1] = std::cos(y - 1); }));
  const March along = Go(straight, Domain({0, 3, 0, 1}), {0, 1}, {1, 0}, list);
  EXPECT_EQ(along.code, VekMathStopByDomain);
  EXPECT_EQ(along(-1, 0), 3);
  for (int i = 0; i < along.Count(); ++i) EXPECT_EQ(along(i, 1), 1);
  // Outwards from a border there is nothing.
  EXPECT_EQ(Go(straight, Domain({0, 3, 0, 1}), {3, 1}, {1, 0}, list).code, VekMathStopOnFirstPoint);
}

// A curve that dips below a border, and comes back only in a corner, ends where it first leaves.
TEST(SystemsMarch, ADipBeforeACornerIsAnExit) {
  VekMathAttrRepartition steps(0.03, 1e-6, 5);
  VekMathAttrList list(&steps);
  constexpr double kLate = 1e-8;  // borders of several unknowns don't meet exactly
  Curve dip(3, [](const double* x, double* f, double* J) {
    f[0] = x[1] - 1e-3 * x[0] * (x[0] - 2), f[1] = x[2] - 0.7 * x[0];
    J[0] = -1e-3 * (2 * x[0] - 2), J[1] = 1, J[2] = 0, J[3] = -0.7, J[4] = 0, J[5] = 1;
  });
  for (int from = 5; from < 20; ++from) {
    const March march = Go(dip, Domain({0, 50, 0, 50, kLate, 50}), {1. * from, 1e-3 * from * (from - 2), 0.7 * from},
                           {-1, 0, -0.7}, list);
    EXPECT_EQ(march.code, VekMathStopByDomain);
    EXPECT_NEAR(march(-1, 0), 2, 1e-6) << from;
  }
}

// A steep spiral through a small window is followed to where it really leaves, whatever bound that is.
TEST(SystemsMarch, EndsLieExactlyOnTheBorder) {
  for (const double size : {1.0, 1e-3}) {  // in the small one steps come near the tolerance
    VekMathAttrRepartition steps(size * size * 1e-3, 1e-6 * size, 0.5 * size);
    VekMathAttrList list(&steps);
    Curve round(2, circle, {size, 0, 1});
    for (int i = 0; i < 300; ++i) {
      const double low = -0.99 * std::fabs(std::sin(1.7 * i)) * size, high = 0.99 * std::fabs(std::cos(2.3 * i)) * size;
      const double bottom = high * 0.2 - size;
      if (size + bottom < 1e-6) continue;  // a touch
      const March march = Go(round, Domain({low, 5 * size, bottom, high}), {size, 0}, {0, i % 2 ? 1.0 : -1.0}, list);
      ASSERT_EQ(march.code, VekMathStopByDomain) << i;
      const double x = march(-1, 0), y = march(-1, 1), bound = i % 2 ? high : bottom;
      const bool first = std::asin(std::fabs(bound / size)) < std::acos(low / size);  // the angles of both bounds
      EXPECT_EQ(first ? y : x, first ? bound : low) << i;
      EXPECT_NEAR(x * x + y * y, size * size, 1e-13 * size * size) << i;
    }
  }
}

// --- Constraints

// x >= 0.5 on the circle; the gradient is wrong on purpose.
class Constrained : public Curve {
 public:
  using Curve::Curve;
  void EvalOneConstraintJacobian(int, const double*, double* gradient) override { gradient[0] = -1, gradient[1] = 7; }
  // Some equations call the marching of the implicit system by name.
  VekMathDiagnostic Run(const VekMathIntervalND& domain, const double* start, const double* direction,
                        VekMathSetOfPointsND& track) override {
    return VekMathImplicitSystem::Run(domain, start, direction, track);
  }
};

TEST(SystemsMarch, ConstraintsStopWhereTheyVanish) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  const std::vector<Curve::Constraint> both = {[](const double* x) { return x[1] + 0.8; },
                                               [](const double* x) { return x[0] - 0.5; },
                                               [](const double* x) { return 10 * (x[0] - 0.5) * (x[0] + 3); }};
  Constrained system(2, circle, {}, both);
  const March up = Go(system, Box(2, -2, 2), {1, 0}, {0, 1}, list);
  ASSERT_EQ(up.code, VekMathStopByUserConstraint);
  EXPECT_NEAR(up(-1, 0), 0.5, 1e-14);
  EXPECT_GE(up(-1, 0), 0.5);
  VekMathSetOfLongs indices;
  system.GetStopConstraintIndices(indices);
  ASSERT_EQ(indices.GetNumberOfElements(), 2);
  EXPECT_EQ(indices.GetElement(0) + indices.GetElement(1), 3);

  // Both ways, and back from the end found: the constraint that starts on its zero does not stop the march.
  VekMathSetOfPointsND starts(2);
  starts.AddPoint((*up.track)[up.Count() - 1]);
  int count = 1;
  auto** tracks = new Track* [1] {};
  ASSERT_EQ(system.SolveMultipleSolutions(Box(2, -2, 2), count, 1, starts, tracks, &list), VekMathOK);
  ASSERT_EQ(count, 1);
  int first = 0, last = 0;
  system.GetStartEndDiagnosticsOfSol(0, first, last);
  EXPECT_EQ(first, VekMathStopByUserConstraint);
  EXPECT_EQ(last, VekMathStopByUserConstraint);
  system.GetStartListOfCstrns(0, indices);
  const bool startsAbove = (*tracks[0])[0][1] > 0;
  EXPECT_EQ(indices.Find(0) >= 0, !startsAbove);
  CheckTrack(system, *tracks[0], 1e-3);
  delete tracks[0];
  delete[] tracks;
}

// Beside a crossing of branches rounding hides where a curve runs, and so where a constraint vanishes on it.
TEST(SystemsMarch, ConstraintsThatVanishOnACrossingStopExactlyThere) {
  constexpr double kAway = 1e4;
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  Curve eight(2, Plane([](double x, double y, double* f, double* J) {
                lemniscate(std::vector{x, y}.data(), f, J);
                *f = (kAway + *f) - kAway;
              }),
              {}, {[](const double* x) { return x[0]; }});
  for (int i = 0; i < 50; ++i) {
    const double angle = 0.07 + 0.014 * i, r = std::sqrt(std::cos(2 * angle));
    const March march =
        Go(eight, Box(2, -2, 2), {r * std::cos(angle), r * std::sin(angle)}, {-1, 0}, VekMathAttrList(&steps));
    EXPECT_EQ(march.code, VekMathStopByUserConstraint) << angle;
    EXPECT_NEAR(march(-1, 0), 0, 1e-9) << angle;
  }
}

// --- Two supports

TEST(SystemsMarch, GoesOnWhileASupportHoldsIt) {
  // A helix-like line through the parameters of two supports: the first leaves its domain at s = 1, the second at s
  // = 2.
  Curve system(4, [](const double* x, double* f, double* J) {
    f[0] = x[1] - 0.1 * std::sin(x[0]);
    f[1] = x[2] - x[0] / 2;
    f[2] = x[3] - 0.1 * x[0];
    const double rows[12] = {-0.1 * std::cos(x[0]), 1, 0, 0, -0.5, 0, 1, 0, -0.1, 0, 0, 1};
    std::copy_n(rows, 12, J);
  });
  const int sizes[] = {2, 2}, onlyFirst[] = {1, 0};
  const VekMathIntervalND base = Domain({-1, 1, -1, 1, -1, 1, -1, 1}), wide = Box(4, -3, 3);
  const VekMathIntervalND firstClosed = Domain({-1, 1, -3, 3, -3, 3, -3, 3});
  struct Case {
    VekMathAttrMultipleDomain domain;
    int code;
    double end;
  };
  const Case cases[] = {{{2, sizes, 2, wide}, VekMathStopByDomain, 2},
                        {{2, sizes, 2, wide, onlyFirst}, VekMathStopByDomain, 1},
                        {{2, sizes, 99, firstClosed}, VekMathStopByDomain, 1},
                        {{1, sizes, 1, wide}, VekMathStopByMaxDomain, 3}};
  for (const Case& c : cases) {
    VekMathAttrMultipleDomain domain = c.domain;
    VekMathAttrList list(&domain);
    const March march = Go(system, base, {0, 0, 0, 0}, {1, 0, 0, 0}, list);
    EXPECT_EQ(march.code, c.code);
    EXPECT_NEAR(march(-1, 0), c.end, 1e-12);
    const int k = c.end == 2 ? 2 : 0;  // the unknown that reached its bound has it bit by bit
    EXPECT_EQ(march(-1, k), c.end == 3 ? 3 : 1);
  }
}

// A start that meets flat equations well enough may stand beside the curve: the march comes round all the same, once.
TEST(SystemsMarch, ClosesAtAStartBesideTheCurve) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  Curve flat(2, Plane([](double x, double y, double* f, double* J) {
               *f = 1e-3 * (x * x + y * y - 1), J[0] = 2e-3 * x, J[1] = 2e-3 * y;
             }));
  const March march = Go(flat, Box(2, -2, 2), {1 + 1e-4, 0}, {0, 1}, list);
  EXPECT_EQ(march.code, VekMathStopByStartingPoint);
  EXPECT_NEAR(march.track->Length(), 2 * kPi, 0.02);
}

// Where two surfaces nearly touch, a start beside their curve meets the equations to the last digit.
TEST(SystemsMarch, ClosesAtAStartThatSeemsSingular) {
  constexpr double kSlope = 5e-6;
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  Curve ring(3, [](const double* x, double* f, double* J) {
    const double slope = 1 + kSlope - x[0];
    f[0] = x[0] * x[0] + x[1] * x[1] - 1, f[1] = f[0] + slope * x[2];
    J[0] = J[3] = 2 * x[0], J[1] = J[4] = 2 * x[1], J[2] = 0;
    J[3] -= x[2], J[5] = slope;
  });
  const March march = Go(ring, Box(3, -2, 2), {1, 0, 3e-6}, {0, 1, 0}, list);
  EXPECT_EQ(march.code, VekMathStopByStartingPoint);
}

// --- End points

TEST(SystemsMarch, EndPointsAreMetBitByBit) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
  VekMathAttrList list(&steps);
  Curve round(2, circle);
  VekMathSetOfPointsND ends(2);
  const double off[] = {0.3, 0.3}, end[] = {std::cos(2.5) * (1 + 3e-7), std::sin(2.5)}, start[] = {1, 0};
  ends.AddPoint(off);
  ends.AddPoint(end);
  round.SetEndPoints(ends, 0);
  const March march = Go(round, Box(2, -2, 2), {1, 0}, {0, 1}, list);
  EXPECT_EQ(march.code, VekMathStopByEndPoints);
  EXPECT_EQ(round.GetIndexEndPoint(), 1);
  EXPECT_EQ(march(-1, 0), end[0]);
  EXPECT_EQ(march(-1, 1), end[1]);
  // The start among the end points: after one full turn.
  ends.Reset();
  ends.AddPoint(off);
  ends.AddPoint(off);
  ends.AddPoint(start);
  round.SetEndPoints(ends, 3);
  const March turn = Go(round, Box(2, -2, 2), {1, 0}, {0, 1}, list);
  EXPECT_EQ(turn.code, VekMathStopByEndPoints);
  EXPECT_EQ(round.GetIndexEndPoint(), 2);
  EXPECT_NEAR(turn.track->Length(), 2 * kPi, 0.02);
}

// --- Local solves

TEST(SystemsLocalSolves, LandOnPlanesAndConstraints) {
  Curve round(2, circle, {}, {[](const double* x) { return 2 * (x[1] - 0.6); }});
  const VekMathIntervalND box = Box(2, -2, 2), half = Domain({-2, 2, -2, 0.5});
  const double normal[] = {3, 0};
  double x[] = {0.7, 0.9};
  EXPECT_EQ(round.SolveOnHyperPlane(box, normal, -2.4, x), VekMathOK);  // 3 x = 2.4
  EXPECT_DOUBLE_EQ(x[0], 0.8);
  EXPECT_NEAR(x[1], 0.6, 1e-15);
  // Beyond the circle there is nothing: the best place met is no worse than the start.
  double far[] = {1.1, 0.1}, before = 0, after = 0;
  round.IsNull(far, before);
  EXPECT_NE(round.SolveOnHyperPlane(box, normal, -4.5, far), VekMathOK);
  round.IsNull(far, after);
  EXPECT_LE(after, before);
  EXPECT_TRUE(box.ContainsPoint(far));

  // Carried along a wave that Newton's method alone would leave.
  Curve wave(2, Plane([](double a, double b, double* f, double* J) {
               *f = b - std::sin(3 * a) * std::exp(a), J[0] = -(3 * std::cos(3 * a) + std::sin(3 * a)) * std::exp(a),
               J[1] = 1;
             }));
  double on[] = {-2, std::sin(-6.0) * std::exp(-2)};
  EXPECT_EQ(wave.SolveSafeOnHyperPlane(Box(2, -30, 30), normal, -9, on), VekMathOK);
  EXPECT_NEAR(on[1], std::sin(9.0) * std::exp(3), 1e-12);

  int border = 0;
  for (const double start : {0.1, 1.2, 2.9}) {  // to the nearer of both zeros
    double at[] = {std::cos(start), std::sin(start)};
    EXPECT_EQ(round.SolveOnConstraint_Public(box, at, border), VekMathOK);
    EXPECT_EQ(border, -1);
    EXPECT_NEAR(at[1], 0.6, 1e-12);
    EXPECT_NEAR(std::fabs(at[0]), 0.8, 1e-12);
  }
  double below[] = {std::cos(0.1), std::sin(0.1)};
  EXPECT_EQ(round.SolveOnConstraint_Public(half, below, border), VekMathOutOfDomain);
  EXPECT_EQ(border, 3);  // through the upper bound of the second unknown

  const double p[] = {1, 0}, q[] = {0, 1};
  double middle[2], work[2];
  EXPECT_EQ(round.ComputeMiddlePoint(p, q, middle, work, box, 0.5), 0);
  EXPECT_NEAR(middle[0], std::sqrt(0.5), 1e-15);
}

// An arc that bends both ways leaves its chord although its end tangents agree.
TEST(SystemsLocalSolves, FindPointsOnDoubleBends) {
  Curve wave(
      2, Plane([](double x, double y, double* f, double* J) { *f = y - std::sin(x), J[0] = -std::cos(x), J[1] = 1; }));
  Track track(2);
  for (const double x : {-0.5, 0.5}) {
    const double size = std::hypot(1, std::cos(x)), point[] = {x, std::sin(x)}, way[] = {1 / size, std::cos(x) / size};
    track.AddPointWithVector(point, way);
  }
  const double on[] = {0.25, std::sin(0.25)}, off[] = {0.25, std::sin(0.25) + 0.01};
  EXPECT_TRUE(wave.IsContaining(Box(2, -1, 1), track, on));
  EXPECT_FALSE(wave.IsContaining(Box(2, -1, 1), track, off));
}

// Between two points of a track the curve may bend at one place alone.
TEST(SystemsLocalSolves, FindPointsBesideSharpBends) {
  constexpr double kSlope = 0.3, kRound = 0.02;
  const auto height = [](double x) { return kSlope * std::hypot(x - 0.2, kRound); };
  const auto slope = [](double x) { return kSlope * (x - 0.2) / std::hypot(x - 0.2, kRound); };
  Curve bend(2,
             Plane([&](double x, double y, double* f, double* J) { *f = y - height(x), J[0] = -slope(x), J[1] = 1; }));
  Track track(2);
  for (const double x : {-0.5, 0.5}) {
    const double size = std::hypot(1, slope(x)), point[] = {x, height(x)}, way[] = {1 / size, slope(x) / size};
    track.AddPointWithVector(point, way);
  }
  for (const double x : {-0.2, 0.1, 0.3}) {
    const double on[] = {x, height(x)}, off[] = {x, height(x) - 0.05};
    EXPECT_TRUE(bend.IsContaining(Box(2, -1, 1), track, on)) << x;
    EXPECT_FALSE(bend.IsContaining(Box(2, -1, 1), track, off)) << x;
  }
}

// Where the equations leap a curve turns by any angle. A track has one tangent there, of the side from which it came.
TEST(SystemsLocalSolves, FindPointsOnBothSidesOfACorner) {
  constexpr double kSlope = 2;
  Curve roof(2, Plane([](double x, double y, double* f, double* J) {
               *f = y + kSlope * std::fabs(x), J[0] = x < 0 ? -kSlope : kSlope, J[1] = 1;
             }));
  const double size = std::hypot(1, kSlope), up[] = {1 / size, kSlope / size}, down[] = {1 / size, -kSlope / size};
  for (const double* const atCorner : {up, down}) {
    Track track(2);
    const double points[][2] = {{-1, -kSlope}, {0, 0}, {1, -kSlope}};
    track.AddPointWithVector(points[0], up);
    track.AddPointWithVector(points[1], atCorner);
    track.AddPointWithVector(points[2], down);
    for (const double x : {-0.9, -0.5, -0.1, 0.1, 0.5, 0.9}) {
      const double on[] = {x, -kSlope * std::fabs(x)}, off[] = {x, on[1] - 0.3};
      EXPECT_TRUE(roof.IsContaining(Box(2, -2, 2), track, on)) << x;
      EXPECT_FALSE(roof.IsContaining(Box(2, -2, 2), track, off)) << x;
    }
  }
}

// --- The same curve from everywhere

TEST(SystemsMarch, StartsAndDirectionsGiveTheSameCurve) {
  VekMathAttrRepartition steps(1e-4, 1e-7, 0.5);
  VekMathAttrList list(&steps);
  Curve system(2, nodalCubic);
  VekMathAttrString singularity("VekMathSingularity");
  // Starts on the loop and on both arms, marched one by one and together.
  VekMathSetOfPointsND starts(2);
  for (const double t : {-1.3, -0.6, 0.2, 0.7, 1.4, -1.1, 0.5}) {
    const double x[] = {t * t - 1, t * (t * t - 1)};
    starts.AddPoint(x);
  }
  int count = 7;
  auto** tracks = new Track* [7] {};
  ASSERT_EQ(system.SolveMultipleSolutions(Box(2, -2, 1.5), count, 7, starts, tracks, &list), VekMathOK);
  ASSERT_EQ(count, 1);  // the march crosses the node twice: one curve through all starts
  for (int i = 0; i < 7; ++i) {
    const March march = Go(system, Box(2, -2, 1.5), Point(starts[i], starts[i] + 2), {i % 2 ? 1.0 : -1.0, 0.1}, list);
    EXPECT_EQ(march.code, VekMathStopByDomain);
    for (int k = 0; k < march.Count(); ++k)
      EXPECT_TRUE(system.IsContaining(Box(2, -2, 1.5), *tracks[0], (*march.track)[k])) << i << " " << k;
  }
  delete tracks[0];
  delete[] tracks;
}

// A tangent is a direction: what counts as nothing in it is no length of the model.
TEST(SystemsMarch, SlightSlopesAreKeptAtEveryScale) {
  const auto slight =
      Plane([](double x, double y, double* f, double* J) { *f = y - 1e-7 * x, J[0] = -1e-7, J[1] = 1; });
  for (const double scale : {1e-4, 1., 1e4}) {
    const VekTolerance tolerance(scale);
    Curve line(2, slight, {}, {}, tolerance);
    const double x[] = {0, 0};
    double t[2];
    ASSERT_EQ(line.EvalTangent(x, t), VekMathOK);
    EXPECT_NEAR(t[1] / t[0], 1e-7, 1e-12) << scale;
  }
}

// A wave of hundreds of thousands of steps; and a circle that is another one before the march is round.
TEST(SystemsMarch, LongCurvesAreWholeAndRoundsEnd) {
  VekMathAttrRepartition steps(1e-2, 1e-6, 0.05);
  VekMathAttrList list(&steps);
  constexpr double kEnd = 10000;
  Curve wave(
      2, Plane([](double x, double y, double* f, double* J) { *f = y - std::sin(x), J[0] = -std::cos(x), J[1] = 1; }));
  const March march = Go(wave, Domain({0, kEnd, -2, 2}), {0, 0}, {1, 1}, list);
  EXPECT_EQ(march.code, VekMathStopByDomain);
  EXPECT_NEAR(march(-1, 0), kEnd, 1e-6);

  int asked = 0;
  Curve moved(2, Plane([&asked](double x, double y, double* f, double* J) {
                const double radius = ++asked < 200 ? 1 : 1.005;
                *f = x * x + y * y - radius * radius, J[0] = 2 * x, J[1] = 2 * y;
              }));
  EXPECT_EQ(Go(moved, Box(2, -2, 2), {1, 0}, {0, 1}, list).code, VekMathTooMuchPoints);
}

// Each start is compared with what is known: near it, not all along.
TEST(SystemsMarch, ManyStartsOnALongCurveGiveItOnce) {
  VekMathAttrRepartition steps(1e-2, 1e-6, 0.05);
  VekMathAttrList list(&steps);
  constexpr int kEnd = 10000;
  Curve wave(
      2, Plane([](double x, double y, double* f, double* J) { *f = y - std::sin(x), J[0] = -std::cos(x), J[1] = 1; }));
  VekMathSetOfPointsND starts(2);
  for (int i = 1; i < 2 * kEnd; ++i) {
    const double start[] = {0.5 * i, std::sin(0.5 * i)};
    starts.AddPoint(start);
  }
  int count = 0;
  Track** tracks = nullptr;
  const std::clock_t start = std::clock();
  wave.SolveMultipleSolutions(Domain({0, kEnd, -2, 2}), count, starts.GetNumberOfPoints(), starts, tracks, &list);
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
  double covered = 0;
  for (int i = 0; i < count; ++i) {
    covered += std::fabs((*tracks[i])[tracks[i]->GetNumberOfPoints() - 1][0] - (*tracks[i])[0][0]);
    delete tracks[i];
  }
  delete[] tracks;
  EXPECT_NEAR(covered, kEnd, 1e-6);
}

TEST(SystemsMarch, BadInputIsNamed) {
  Curve system(2, circle);
  VekMathAttrList list;
  const Point good = {1, 0}, noNumber = {std::nan(""), 0};
  EXPECT_EQ(Go(system, Domain({1, 0, 0, 1}), good, {}, list).answer, VekMathInvalidDomain);
  EXPECT_EQ(Go(system, Domain({0, 0, 0, 0}), {0, 0}, {}, list).answer, VekMathNoConvergence);
  EXPECT_EQ(Go(system, Box(2, -2, 2), noNumber, {}, list).code, VekMathStopOnFirstPoint);
  EXPECT_EQ(Go(system, Box(3, -2, 2), good, {}, list).answer, VekMathInvalidDomain);
  Track track(2);
  EXPECT_EQ(system.Solve(Box(2, -2, 2), nullptr, nullptr, track), VekMathNoConvergence);
  // Equations without numbers, and equations that hold everywhere.
  Curve broken(2, Plane([](double x, double, double* f, double* J) { *f = std::sqrt(x - 5), J[0] = J[1] = *f; }));
  EXPECT_EQ(Go(broken, Box(2, -2, 2), good, {1, 0}, list).code, VekMathStopOnFirstPoint);
  Curve nothing(2, Plane([](double, double, double* f, double* J) { *f = J[0] = J[1] = 0; }));
  EXPECT_EQ(Go(nothing, Box(2, -2, 2), good, {1, 0}, list).answer, VekMathIllConditionnedSystem);
}

}  // namespace
