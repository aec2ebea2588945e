// Where two surfaces are nearest, against a dense search and closed forms. PELMORA_LONG_RUN=20 tries that many of each
// pair of kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "MakeSine.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

using Operator = std::unique_ptr<VekDistanceSurSur>;
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// The least distance that many places and small steps from the best of them find: slow, and independent of all solvers.
double FindDensely(const VekSurface* const surfaces[2]) {
  double low[4], high[4];
  for (int s = 0; s < 2; ++s)
    surfaces[s]->GetLimits().GetExtremities(low[2 * s], low[2 * s + 1], high[2 * s], high[2 * s + 1]);
  const auto eval = [&](int s, double u, double v) { return surfaces[s]->EvalPoint(surfaces[s]->CreateParam(u, v)); };
  constexpr int kSteps = 40;
  const auto at = [&](int k, int i) { return low[k] + (high[k] - low[k]) * i / kSteps; };
  std::vector<VekMathPoint> grids[2];
  for (int s = 0; s < 2; ++s)
    for (int i = 0; i <= kSteps; ++i)
      for (int j = 0; j <= kSteps; ++j) grids[s].push_back(eval(s, at(2 * s, i), at(2 * s + 1, j)));
  struct Start {
    double square;
    int a, b;
  };
  std::vector<Start> starts;  // the best one for each place of the first surface
  for (int a = 0; a < int(grids[0].size()); ++a) {
    Start best{HUGE_VAL, a, 0};
    for (int b = 0; b < int(grids[1].size()); ++b) {
      const double square = grids[0][size_t(a)].SquareDistanceTo(grids[1][size_t(b)]);
      if (square < best.square) best.square = square, best.b = b;
    }
    starts.push_back(best);
  }
  std::sort(starts.begin(), starts.end(), [](const Start& p, const Start& q) { return p.square < q.square; });
  double least = HUGE_VAL;
  for (size_t n = 0; n < 12; ++n) {
    const Start& start = starts[n * n];
    constexpr int kRow = kSteps + 1;
    double x[4] = {at(0, start.a / kRow), at(1, start.a % kRow), at(2, start.b / kRow), at(3, start.b % kRow)};
    double own = std::sqrt(start.square);
    for (double step = 1.0 / kSteps; step > 1e-9; step *= 0.5)
      for (int pass = 0; pass < 4; ++pass)
        for (int move = 0; move < 81; ++move) {
          double y[4];
          for (int k = 0, code = move; k < 4; ++k, code /= 3)
            y[k] = std::clamp(x[k] + (code % 3 - 1) * step * (high[k] - low[k]), low[k], high[k]);
          const double there = eval(0, y[0], y[1]).DistanceTo(eval(1, y[2], y[3]));
          if (there < own) own = there, std::copy(y, y + 4, x);
        }
    least = std::min(least, own);
  }
  return least;
}

}  // namespace

TEST(SurfaceSurfaceDistance, IsThatOfADenseSearch) {
  const int n = RunLength(1);
  int tried = 0, missed = 0, unfaced = 0, rank = 0;
  double excess = 0;
  for (const std::string& kind1 : RandomSurfaces::Kinds())
    for (const std::string& kind2 : RandomSurfaces::Kinds()) {
      ++rank;
      const bool isUsual = rank % 13 == 0 || kind1 == "pointed NURBS";  // near a pole slopes tell little
      if (!IsWanted(kind1 + ", " + kind2) || (RunLength(0) == 0 && !isUsual)) continue;
      for (int i = 0; i < n; ++i) {
        const double scale = std::pow(10, 3 * ((rank + i) % 3 - 1));
        TestModel model(scale);
        RandomSurfaces random(model.factory, unsigned(17 * rank + i), 100 * scale);
        RandomSurfaces moved(model.factory, unsigned(17 * rank + i + 5), 100 * scale,
                             VekMathPoint() + random.Direction() * (random.Number(0, 150) * scale));
        const VekSurface* const surfaces[2] = {random.Make(kind1), moved.Make(kind2)};
        const Operator op(VekCreateDistance(model.factory, model.newest, surfaces[0], surfaces[1], VekAbsoluteMinDist,
                                            VekSkillRunNow));
        ++tried;
        if (!op->NextPoint()) {
          ++unfaced;
          EXPECT_TRUE(kind1 == "plane" || kind2 == "plane") << kind1 << ", " << kind2 << " " << i;
          continue;
        }
        const double own = op->GetDistance() / scale, least = FindDensely(surfaces) / scale;
        VekMathPoint ends[2];
        for (int s = 0; s < 2; ++s) ends[s] = op->GetCartesianPoint(surfaces[s])->GetMathPoint();
        EXPECT_NEAR(ends[0].DistanceTo(ends[1]) / scale, own, 1e-8);
        excess = std::max(excess, own - least);
        if (own <= least + 1e-5) continue;
        ++missed;
        ADD_FAILURE() << kind1 << ", " << kind2 << " " << i << ": " << own << " instead of " << least;
      }
    }
  if (RunLength(0) > 0)
    std::printf("%d tried, %d missed, %d not faced, largest excess %g\n", tried, missed, unfaced, excess);
}

TEST(SurfaceSurfaceDistance, FindsEveryPlaceOfItsType) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
  VekTorus* torus = model.factory->CreateTorus(axis, 50, 0, Vek2PI, 10, 0, Vek2PI);
  VekSphere* inside = model.factory->CreateSphere(VekMathAxis(VekMathPoint(8, 0, 0), kX, kY, kZ), 5);
  VekSphere* high = model.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, 100), kX, kY, kZ), 5);
  const VekMathPlane level(VekMathPoint(0, 0, 30), kX, kY);
  const auto run = [&](const VekSurface* surface, const auto& other, VekDistanceType type) {
    const Operator op(VekCreateDistance(model.factory, model.newest, surface, other, type, VekSkillRunNow));
    std::vector<double> distances;
    while (op->NextPoint()) distances.push_back(op->GetDistance());
    return distances;
  };
  const struct {
    std::vector<double> found;
    double expected;
  } cases[] = {
      {run(torus, inside, VekLocalMinDist), 50 - 10 - 8 - 5},
      {run(torus, inside, VekAbsoluteMaxDist), 50 + 10 + 8 + 5},
      {run(high, level, VekLocalMinDist), 65},
      {run(high, level, VekAbsoluteMaxDist), 75},
  };
  for (const auto& [found, expected] : cases) {
    ASSERT_EQ(found.size(), 1u) << expected;
    EXPECT_NEAR(found[0], expected, 1e-6);
  }
}

// The rim of an upright tube below a lying tube, and below a free-form ball whose seam runs from pole to pole; and a
// ball beside a square tube that closes at an edge. From all seams the distance falls on one side.
TEST(SurfaceSurfaceDistance, SeamsHoldNoMinima) {
  TestModel model;
  const double round[9][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  VekMathGridOfPoints poles(9, 5);
  double weights[45];
  for (int i = 0; i < 9; ++i)
    for (int j = 0; j < 5; ++j) {
      const double* const meridian = round[(j + 6) % 8];
      poles(i, j) =
          VekMathPoint(0, 5, 30) + 5 * VekMathVector(meridian[0] * round[i][0], meridian[0] * round[i][1], meridian[1]);
      weights[j * 9 + i] = (i % 2 ? std::sqrt(0.5) : 1) * (j % 2 ? std::sqrt(0.5) : 1);
    }
  const VekSurface* const upright =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, kY, kZ), 10, 0, 20, 0, Vek2PI);
  const double x[] = {0, 50, 50, 0, 0}, y[] = {0, 0, 50, 50, 0};
  VekMathGridOfPoints corners(5, 2);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 2; ++j) corners(i, j) = VekMathPoint(x[i], y[i], 30 * j);
  const struct {
    const VekSurface *first, *second;
    double distance;
  } cases[] = {
      {upright, model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 30), kX, -kZ, kY), 5, 0, 20, 0, Vek2PI),
       5},
      {upright,
       model.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}), MakeKnots(2, {0, 1, 2}, {2}), 1,
                                         poles, weights),
       std::hypot(5, 10) - 5},
      {model.factory->CreateNurbsSurface(MakeKnots(1, {0, 50, 100, 150, 200}), MakeKnots(1, {0, 30}), 0, corners,
                                         nullptr),
       model.factory->CreateSphere(VekMathAxis(VekMathPoint(-10, 60, 10), kX, kY, kZ), 5), std::hypot(10, 10) - 5}};
  for (const auto& [first, second, distance] : cases) {
    const Operator op(VekCreateDistance(model.factory, model.newest, first, second, VekLocalMinDist, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint());
    EXPECT_NEAR(op->GetDistance(), distance, 1e-6);
    EXPECT_FALSE(op->NextPoint()) << op->GetDistance() << " instead of " << distance;
  }
}

// Small steps from many places must not lead to a minimum that is missing, however flat its surroundings are.
TEST(SurfaceSurfaceDistance, FindsMinimaThatLongStepsWouldPass) {
  for (const unsigned seed : {3, 5, 14}) {
    TestModel model;
    RandomSurfaces random(model.factory, seed);
    const VekSurface* const surfaces[2] = {random.Make("closed NURBS"), random.Make("NURBS")};
    std::vector<double> known;
    const Operator op(
        VekCreateDistance(model.factory, model.newest, surfaces[0], surfaces[1], VekLocalMinDist, VekSkillRunNow));
    while (op->NextPoint()) known.push_back(op->GetDistance());
    double low[4], high[4];
    for (int s = 0; s < 2; ++s)
      surfaces[s]->GetLimits().GetExtremities(low[2 * s], low[2 * s + 1], high[2 * s], high[2 * s + 1]);
    const auto measure = [&](const double* x) {
      return surfaces[0]
          ->EvalPoint(surfaces[0]->CreateParam(x[0], x[1]))
          .DistanceTo(surfaces[1]->EvalPoint(surfaces[1]->CreateParam(x[2], x[3])));
    };
    constexpr int kStarts = 256;
    for (int start = 0; start < kStarts; ++start) {
      double x[4];
      for (int k = 0, code = start; k < 4; ++k, code /= 4) x[k] = std::lerp(low[k], high[k], (code % 4 + 0.5) / 4);
      double least = measure(x);
      for (double step = 0.01; step > 1e-7;) {
        const double before = least;
        for (int move = 0; move < 81; ++move) {
          double y[4];
          for (int k = 0, code = move; k < 4; ++k, code /= 3) {
            const double width = high[k] - low[k];
            y[k] = x[k] + (code % 3 - 1) * step * width;
            if (k == 0 && (y[k] < low[k] || y[k] > high[k])) y[k] += y[k] < low[k] ? width : -width;  // over the seam
            y[k] = std::clamp(y[k], low[k], high[k]);
          }
          if (const double there = measure(y); there < least) least = there, std::copy(y, y + 4, x);
        }
        if (!(least < before)) step *= 0.5;
      }
      EXPECT_TRUE(std::any_of(known.begin(), known.end(), [&](double d) { return std::fabs(d - least) < 1e-3; }))
          << seed << ": " << least << " from " << start;
    }
  }
}

TEST(SurfaceSurfaceDistance, OnePlaceStandsForAllWhereSurfacesRunAlongside) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), kX, kY, kZ), turned(VekMathPoint(), kY, kZ, kX);
  const auto makeSphere = [&](const VekMathAxis& on, double radius) { return model.factory->CreateSphere(on, radius); };
  const auto makeCylinder = [&](double radius, double low, double high) {
    return model.factory->CreateCylinder(axis, radius, low, high, 0, Vek2PI);
  };
  RandomSurfaces random(model.factory, 3, 100);
  VekSurface* const free = random.Make("NURBS");
  const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                       ->CreateOffsetSurface(0.5, free, free->GetLimits());
  const struct {
    const char* name;
    const VekSurface *first, *second;
    double expected;
  } cases[] = {
      {"spheres", makeSphere(axis, 10), makeSphere(axis, 13), 3},
      {"turned spheres", makeSphere(axis, 10), makeSphere(turned, 13), 3},
      {"cylinders", makeCylinder(10, -20, 20), makeCylinder(12, -5, 40), 2},
      {"offset", free, offset, 0.5},
  };
  for (const auto& [name, first, second, expected] : cases)
    for (const VekDistanceType type : {VekAbsoluteMinDist, VekLocalMinDist}) {
      const Operator op(VekCreateDistance(model.factory, model.newest, first, second, type, VekSkillRunNow));
      ASSERT_TRUE(op->NextPoint()) << name;
      EXPECT_NEAR(op->GetDistance(), expected, 1e-6) << name;
      EXPECT_FALSE(op->NextPoint()) << name << " " << op->GetDistance();
    }
  // A place that is better by itself is kept: the top of a bump on a level sheet.
  const auto makeSheet = [&](double height, double bump) {
    const VekKnotVector knots = MakeKnots(2, {0, 20, 40, 60, 80, 100});
    const int n = knots.GetNumberOfControlPoints();
    VekMathGridOfPoints poles(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) poles(i, j) = VekMathPoint(20 * i, 20 * j, i == 3 && j == 3 ? height + bump : height);
    return model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  };
  const VekSurface *const bumpy = makeSheet(0, 2), *const level = makeSheet(5, 0);
  const Operator op(VekCreateDistance(model.factory, model.newest, bumpy, level, VekLocalMinDist, VekSkillRunNow));
  std::vector<double> distances;
  while (op->NextPoint()) distances.push_back(op->GetDistance());
  std::sort(distances.begin(), distances.end());
  ASSERT_EQ(distances.size(), 2u);
  EXPECT_NEAR(distances[0], 5 - 2 * 0.75 * 0.75, 1e-6);
  EXPECT_NEAR(distances[1], 5, 1e-3);
}

// Where the distance is level at a limit, and falls behind, is no minimum, however far away from the origin it is.
TEST(SurfaceSurfaceDistance, LocalMinimaAreNoSaddlesAtLimits) {
  TestModel m;
  for (const double away : {0., 3., 4., 9.}) {
    const VekMathPoint centre(12000 * away, -5000 * away, 3000 * away);
    const VekSurface *const pipe = m.factory->CreateCylinder(VekMathAxis(centre, kZ, kX, kY), 30, -10, 30, VekPIBY2,
                                                             Vek2PI),
                            *const ring = m.factory->CreateTorus(VekMathAxis(centre, kX, kY, kZ), 40, 0, Vek2PI, 10,
                                                                 -VekPIBY2, VekPIBY2);
    const Operator op(VekCreateDistance(m.factory, m.newest, pipe, ring, VekLocalMinDist, VekSkillRunNow));
    int count = 0;
    for (; op->NextPoint(); ++count) EXPECT_GT(std::fabs(op->GetDistance() - (50 - std::hypot(30, 30))), 0.1) << away;
    EXPECT_EQ(count, 5) << away;
  }
}

// Above the vertex of a mirror, a tube is farther away than at its ends.
TEST(SurfaceSurfaceDistance, LocalMinimaAreNoSaddlesAtPoles) {
  const TestModel m;
  VekCurve* const parabola = m.factory->CreateParabola(50, VekMathPlane(VekMathPoint(), kZ, kX), 0, 50);
  VekSurface* const mirror =
      m.factory->CreateRevolutionSurface(parabola, parabola->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const tube =
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 30), kY, kZ, kX), 5, -20, 20, 0, Vek2PI);
  const std::unique_ptr<VekFrFApproxSurface> spline(
      VekCreateFrFApproxSurface(m.factory, m.newest, tube, tube->GetLimits(), 1e-4, VekSkillRunNow));
  const Operator op(
      VekCreateDistance(m.factory, m.newest, mirror, spline->GetResult(), VekLocalMinDist, VekSkillRunNow));
  int count = 0;
  for (; op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), 18.8639, 1e-3);
  EXPECT_EQ(count, 2);
}

// Along a crease the way may lead down, though it rises on both sides.
TEST(SurfaceSurfaceDistance, LocalMinimaAreNotHalfwayAlongACrease) {
  TestModel m;
  const VekSurface *const creased = RandomSurfaces(m.factory, 19).Make("creased NURBS"),
                          *const tube =
                              m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, kY, kZ), 5, 0, 10, 0, 2);
  const Operator op(VekCreateDistance(m.factory, m.newest, tube, creased, VekLocalMinDist, VekSkillRunNow));
  double low[2], high[2], u, v;
  creased->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  int count = 0;
  for (; op->NextPoint(); ++count) {
    const VekMathPoint place = op->GetPointOnSurface(tube)->GetMathPoint();
    VekSurParam nearest;
    op->GetPointOnSurface(creased)->GetSurParam(nearest);
    nearest.GetParams(u, v);
    for (const double du : {-0.03, 0., 0.03})
      for (const double dv : {-0.03, 0., 0.03}) {
        const VekSurParam beside =
            creased->CreateParam(std::clamp(u + du, low[0], high[0]), std::clamp(v + dv, low[1], high[1]));
        EXPECT_GT(creased->EvalPoint(beside).DistanceTo(place), op->GetDistance() - 1e-4) << u << " " << v;
      }
  }
  EXPECT_GT(count, 4);
}

// Half a rim ends twice on the axis of another rim, all of which is equally near to either end.
TEST(SurfaceSurfaceDistance, WhatAWholeRimIsNearToCountsOnItsOwn) {
  TestModel m;
  const VekSurface *const half = m.factory->CreateCone(VekMathAxis(VekMathPoint(), kY, kZ, kX), 10, VekPI / 4, 0, VekPI,
                                                       0, 40),
                          *const whole = m.factory->CreateCone(VekMathAxis(VekMathPoint(), kZ, kX, kY), 30, VekPI / 4,
                                                               0, Vek2PI, 0, 40);
  for (const bool isHalfFirst : {true, false}) {
    const Operator op(VekCreateDistance(m.factory, m.newest, isHalfFirst ? half : whole, isHalfFirst ? whole : half,
                                        VekLocalMinDist, VekSkillRunNow));
    int ends = 0;
    while (op->NextPoint()) ends += std::fabs(op->GetDistance() - std::hypot(10, 30)) < 1e-6;
    EXPECT_EQ(ends, 2) << isHalfFirst;
  }
}

// Two cones across each other. Two corners of the half one are farther from the other one than all places near them.
TEST(SurfaceSurfaceDistance, LocalMaximaAreAtCornersToo) {
  TestModel m;
  const VekSurface* const half = m.factory->CreateCone({{}, kY, kZ, kX}, 10, VekPI / 4, 0, VekPI, 0, 40);
  const VekSurface* const whole = m.factory->CreateCone({{}, kZ, kX, kY}, 30, VekPI / 4, 0, Vek2PI, 0, 40);
  const Operator op(VekCreateDistance(m.factory, m.newest, half, whole, VekLocalMaxDist, VekSkillRunNow));
  std::vector<double> found;
  while (op->NextPoint()) found.push_back(op->GetDistance());
  std::sort(found.begin(), found.end());
  constexpr double kFound[] = {61.08495, 69.73336, 112.38391};  // by ascents from 1,500 places
  ASSERT_EQ(found.size(), std::size(kFound));
  for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], kFound[i], 1e-4);
}

// A ring's edge passes the inside of a pipe. To both sides of where it does, it comes nearer to the pipe, but only with
// the fourth power of the way.
TEST(SurfaceSurfaceDistance, LocalMinimaAreNotWhereTheDistanceFallsSlowly) {
  TestModel m;
  const VekSurface* const shapes[] = {
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(30, 10, -30), kZ, kX, kY), 30, 0, Vek2PI, 10, -VekPIBY2,
                             VekPIBY2),
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, kY, kZ), 30, -30, 30, 0, 1.5 * VekPI)};
  for (const int first : {0, 1}) {
    const Operator op(
        VekCreateDistance(m.factory, m.newest, shapes[first], shapes[1 - first], VekLocalMinDist, VekSkillRunNow));
    int count = 0;
    for (; op->NextPoint(); ++count) EXPECT_GT(std::fabs(op->GetDistance() - 10), 0.1) << first;
    EXPECT_GT(count, 0) << first;
  }
}

// The corner of a plate is in the middle of a pipe, as far from all places of either end.
TEST(SurfaceSurfaceDistance, BothEndsOfAPipeCount) {
  TestModel m;
  VekLine* const side = m.factory->CreateLine(VekMathPoint(), VekMathPoint(0, 20, 0));
  const VekSurface* const shapes[] = {
      m.factory->CreateTabulatedCylinder(side, side->GetLimits(), VekMathDirection(kZ), 0, 20),
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kY, kZ, kX), 30, -10, 10, 0, Vek2PI)};
  for (const int first : {0, 1}) {
    const Operator op(
        VekCreateDistance(m.factory, m.newest, shapes[first], shapes[1 - first], VekLocalMaxDist, VekSkillRunNow));
    int ends = 0;
    while (op->NextPoint()) ends += std::fabs(op->GetDistance() - std::hypot(10, 30)) < 1e-6;
    EXPECT_EQ(ends, 2) << first;
  }
}

// Hills that are as high as each other, but for one, under a flat face.
TEST(SurfaceSurfaceDistance, IsLeastAtEachOfManyHills) {
  constexpr double kHeights[] = {-3, 0, 3, 0}, kHigher = 0.015;
  TestModel model;
  VekPlane* const face = model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 5), kX, kY));
  face->SetLimits(VekSurLimits(-100000, -100000, 100000, 100000, face->GetParamReference()));
  for (const int hills : {10, 400}) {
    const int n = 4 * hills + 8, highest = 4 * (2 * hills / 3) + 2;
    std::vector<double> knots;
    for (int i = 0; i + 3 <= n; ++i) knots.push_back(10 * i);
    VekMathGridOfPoints poles(n, 7);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < 7; ++j)
        poles(i, j) = VekMathPoint(
            10 * i, 10 * j,
            (i < 4 || i >= n - 4 ? -3 : kHeights[i % 4]) + (i == highest ? kHigher : 0) - 0.1 * (j - 3) * (j - 3));
    VekSurface* const land =
        model.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, {0, 10, 20, 30, 40}), 0, poles, nullptr);
    const Operator op(VekCreateDistance(model.factory, model.newest, land, face, VekAbsoluteMinDist, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint());
    EXPECT_NEAR(op->GetDistance(), 3 + 0.1 / 3 - kHigher * 2 / 3, 1e-4) << hills;
    if (hills > 10) continue;
    op->SetDistanceType(VekLocalMinDist);
    op->Run();
    int found = 0;
    for (op->BeginningPoint(); op->NextPoint();) ++found;
    EXPECT_EQ(found, hills + 2);  // and the level ends
  }
}

// The ridges of a turned post are equally near, at equal intervals: no line, though places between them seem as near.
TEST(SurfaceSurfaceDistance, IsLeastAtEachRidgeOfAPostBesideAWall) {
  const TestModel m;
  constexpr int kRidges = 15;
  VekMathSetOfPointsND nodes(3);
  for (int i = 0; i <= 2 * kRidges; ++i) {
    const double node[] = {i % 2 ? 52. : 48., 0, 10. * i};
    nodes.AddPoint(node);
  }
  VekCurve* const profile = m.factory->CreateSpline(nodes);
  const VekSurface* const post =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, post, VekMathPlane(VekMathPoint(70, 0, 0), kY, kZ),
                                      VekLocalMinDist, VekSkillRunNow));
  int count = 0;
  for (; op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), 17.5, 0.51);
  EXPECT_EQ(count, kRidges);
}

// Hills below a level ceiling of as many patches. When each patch is compared with each of the other sheet, four times
// as many take nine times as long.
TEST(SurfaceSurfaceDistance, HillsFaceOnlyTheCeilingAboveThem) {
  const auto measure = [](int hills) {
    const int patches = 4 * hills;
    TestModel model;
    std::vector<double> knots;
    for (int i = 0; i <= patches; ++i) knots.push_back(10 * i);
    const auto makeSheet = [&](double level, double height, double arch) {
      VekMathGridOfPoints poles(patches + 3, 4);
      for (int i = 0; i < patches + 3; ++i)
        for (int j = 0; j < 4; ++j)
          poles(i, j) = VekMathPoint(10 * (i - 1), 10 * j,
                                     level - height * std::cos(VekPI / 2 * (i - 1)) + arch * (j == 1 || j == 2));
      return model.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, {0, 30}), 0, poles, nullptr);
    };
    const Operator op(VekCreateDistance(model.factory, model.newest, makeSheet(0, 3, 1), makeSheet(9, 0, 0),
                                        VekLocalMinDist, VekSkillUnrun));
    const double time = TimeOf([&] { op->Run(); });
    int hilltops = 0;
    while (op->NextPoint()) hilltops += std::fabs(op->GetDistance() - (9 - 3 * 2 / 3. - 0.75)) < 1e-6;
    EXPECT_EQ(hilltops, hills);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(6, measure, 100, 400));
}

// The same sheet of 100 x 100 patches twice, 3 apart: all its pieces are about as near to the other one.
TEST(SurfaceSurfaceDistance, IsFoundBetweenManyPatchesThatRunAlongside) {
  TestModel model;
  const auto makeSheet = [&](double height) {
    return MakeSplineSurface(
        model.factory, [=](double u, double v) { return VekMathPoint(100 * u, 100 * v, height + 30 * u); }, 100, 100,
        101, 101);
  };
  const Operator op(
      VekCreateDistance(model.factory, model.newest, makeSheet(0), makeSheet(3), VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 3 / std::hypot(1, 0.3), 1e-4);
}

// The wall of a conical tube is as thick everywhere, but for 0.00001 by which its free-form side deviates.
TEST(SurfaceSurfaceDistance, AWallOfOneThicknessIsMeasuredAtOnce) {
  TestModel model;
  VekLine* side = model.factory->CreateLine(VekMathPoint(2.1, 0, 0), VekMathPoint(4.2, 0, 270));
  const VekSurface* bore = model.factory->CreateRevolutionSurface(side, side->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* outside = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double radius = 8.1 + 2.1 * v, angle = Vek2PI * u;
        return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 270 * v);
      },
      50, 270, 40, 4);
  static long steps;
  steps = 0;
  const VekMathInterruption counting([](int, int) -> unsigned char { return ++steps, 0; });
  const Operator op(VekCreateDistance(model.factory, model.newest, bore, outside, VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 6 / std::hypot(1, 2.1 / 270), 1e-4);
  EXPECT_LT(steps, 1000);
}

// A pipe runs along below a folded ceiling, so the nearest places form a line on a fold.
TEST(SurfaceSurfaceDistance, IsExactAtFolds) {
  TestModel model;
  VekMathGridOfPoints poles(5, 2);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(1000 * i, 6000 * j, i % 2 ? 3000 : 4000);
  const VekSurface* const ceiling = model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1000, 2000, 3000, 4000}),
                                                                      MakeKnots(1, {0, 6000}), 0, poles, nullptr);
  const VekSurface* const pipe =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(500, 0, 2000), kZ, kX, kY), 100, -1000, 7000, 0, Vek2PI);
  for (const bool isExchanged : {false, true}) {
    const Operator op(VekCreateDistance(model.factory, model.newest, isExchanged ? pipe : ceiling,
                                        isExchanged ? ceiling : pipe, VekAbsoluteMinDist, VekSkillRunNow));
    EXPECT_NEAR(op->GetAbsoluteMinDistance(), std::hypot(500, 1000) - 100, 1e-4);
  }
}

// Extruded surfaces are defined far beyond their limits, and their profiles need not be level.
TEST(SurfaceSurfaceDistance, IsFoundBetweenExtrudedProfilesOfManyArcs) {
  TestModel model;
  const auto makeWall = [&](int arcs, double height, bool isAcross) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= arcs; ++i) {
      const double t = double(i) / arcs, along = 100 * t - 50, aside = 25 * std::sin(9 * t);
      const double place[] = {isAcross ? aside : along, isAcross ? along : aside, height + 3 * std::sin(4 * t)};
      points.AddPoint(place);
    }
    VekCurve* const profile = model.factory->CreateSpline(points);
    return model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(kZ), -20, 20);
  };
  const auto getDistance = [&](int arcs, double height, VekDistanceType type) {
    const Operator op(VekCreateDistance(model.factory, model.newest, makeWall(arcs, 0, false),
                                        makeWall(arcs * 3 / 2, height, true), type, VekSkillRunNow));
    return op->GetAbsoluteMinDistance();
  };
  EXPECT_NEAR(getDistance(1000, 0, VekAbsoluteMinDist), 0, 1e-9);
  for (const VekDistanceType type : {VekAbsoluteMinDist, VekAbsoluteMaxDist})
    EXPECT_NEAR(getDistance(1000, 70, type), getDistance(60, 70, type), 1e-3);
}

// A wavy wall and a pipe beside it run along one direction: however high they are, each crest has one place.
TEST(SurfaceSurfaceDistance, HighWallsAreAsNearAsLowOnes) {
  const TestModel m;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 10; ++i) {
    const double row[] = {10. * i, i % 2 ? 4. : -4., 0};
    points.AddPoint(row);
  }
  VekCurve* const wave = m.factory->CreateSpline(points);
  std::vector<double> distances[2];
  for (const int i : {0, 1}) {
    const double high = i == 0 ? 10 : 1e5;
    const VekSurface* const wall =
        m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(0, 0, -1), -high, high);
    const VekSurface* const pipe =
        m.factory->CreateCylinder(VekMathAxis(VekMathPoint(50, 40, 0), kX, kY, kZ), 5, -high, high / 2, 0, Vek2PI);
    const Operator op(VekCreateDistance(m.factory, m.newest, wall, pipe, VekLocalMinDist, VekSkillRunNow));
    while (op->NextPoint()) distances[i].push_back(op->GetDistance());
    std::ranges::sort(distances[i]);
  }
  ASSERT_EQ(distances[0].size(), 5u);
  EXPECT_NEAR(distances[0][0], 40 - 4 - 5, 1e-6);
  ASSERT_EQ(distances[1].size(), 5u);
  for (size_t i = 0; i < 5; ++i) EXPECT_NEAR(distances[0][i], distances[1][i], 1e-6);
}

// Parts of turns about one axis are nearest in a common half plane and where their ends face each other, and farthest
// apart across the axis.
class PartsOfTurns : public testing::TestWithParam<VekMathVector> {};  // the second direction of their axis

TEST_P(PartsOfTurns, FindAllDistances) {
  TestModel model;
  const VekMathVector y = GetParam();
  const VekMathAxis axis(VekMathPoint(), kX, y, kZ), down(VekMathPoint(0, 0, 1), kX, -y, -kZ);
  const auto makeCylinder = [&](double radius, double from, double to) {
    return model.factory->CreateCylinder(axis, radius, -10, 20, from, to);
  };
  const auto getChord = [](double angle) { return std::sqrt(100 + 36 - 120 * std::cos(angle)); };
  const double slope = std::sqrt(0.5);
  const struct {
    const VekSurface *first, *second;
    VekDistanceType type;
    std::vector<double> distances;
  } cases[] = {
      {makeCylinder(10, 0, VekPI), makeCylinder(6, 1, 2), VekLocalMinDist, {4}},
      {makeCylinder(10, 0, VekPI), makeCylinder(6, VekPIBY2, 1.75 * VekPI), VekLocalMinDist, {4, getChord(VekPI / 4)}},
      {makeCylinder(10, 0, 1), makeCylinder(6, 2, 3), VekLocalMinDist, {getChord(1)}},
      // Ends right across the axis are nowhere near, however these angles are rounded.
      {makeCylinder(10, 3.25, 3.25 + 1.5 * VekPI),
       makeCylinder(6, 3.25, 3.25 + VekPI),
       VekLocalMinDist,
       {4, getChord(VekPIBY2)}},
      {makeCylinder(10, 0, 1), makeCylinder(6, 2, 4), VekAbsoluteMinDist, {getChord(1)}},
      {model.factory->CreateTorus(axis, 12, 0, Vek2PI, 4, 0, Vek2PI),
       model.factory->CreateSphere(down, 8, VekPIBY2, 3.5, -VekPIBY2, VekPIBY2),
       VekLocalMinDist,
       {std::hypot(12, 1) - 12}},
      {makeCylinder(6, 0, Vek2PI),
       model.factory->CreateCone(axis, 10, VekPI / 4, 0, 2, 0, 10),
       VekLocalMaxDist,
       {std::hypot(16, 20), std::hypot(16 + 10 * slope, 20 - 10 * slope),
        std::hypot(16 + 10 * slope, 10 + 10 * slope)}}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      const Operator op(VekCreateDistance(model.factory, model.newest, isSwapped ? c.second : c.first,
                                          isSwapped ? c.first : c.second, c.type, VekSkillRunNow));
      std::vector<double> found;
      while (op->NextPoint()) found.push_back(op->GetDistance());
      std::sort(found.begin(), found.end());
      ASSERT_EQ(found.size(), c.distances.size()) << &c - cases;
      for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.distances[i], 1e-6) << &c - cases;
    }
}

INSTANTIATE_TEST_SUITE_P(RightAndLeftHanded, PartsOfTurns,
                         testing::Values(VekMathVector(0, 1, 0), VekMathVector(0, -1, 0)));

// All places of the bowl's rim are as far from the end of the pipe's seam, which is on its axis. Across the seam the
// distance grows: no place there is a farthest one.
TEST(SurfaceSurfaceDistance, GrowsAcrossASeam) {
  TestModel model;
  for (const VekMathVector& away : {VekMathVector(), VekMathVector(120'000, -50'000, 0)}) {
    const VekSurface* const shapes[] = {
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(30, 20, 30) + away, kZ, -kX, -kY), 20, -20, 30, 0,
                                      Vek2PI),
        model.factory->CreateCone(VekMathAxis(VekMathPoint(30, -10, -20) + away, kX, kY, kZ), 10, VekPI / 3, 0,
                                  VekPIBY2, 0, 10)};
    for (const int first : {0, 1}) {
      const Operator op(VekCreateDistance(model.factory, model.newest, shapes[first], shapes[1 - first],
                                          VekLocalMaxDist, VekSkillRunNow));
      ASSERT_TRUE(op->NextPoint());
      EXPECT_NEAR(op->GetDistance(), std::hypot(std::hypot(10, 50) + 20, 50), 1e-6);
      EXPECT_FALSE(op->NextPoint()) << away.Norm() << " " << first;
    }
  }
}

// The profile of a shaft lies in a plane with the axis, but for a short bump beside it. There the pipe is nearest.
TEST(SurfaceSurfaceDistance, ABumpMayStandBesideTheRestOfAProfile) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), kY, kZ, kX);
  const Notched bump{41.5, 0.9, 8};
  VekCurve* const profile =
      bump.MakeCurve(model.factory, [](double x, double notch) { return VekMathPoint(x, 10, notch); });
  VekSurface* const pipe = model.factory->CreateCylinder(axis, 15, -10, 110, 0, Vek2PI);
  for (const double angle : {Vek2PI, 0.1}) {
    VekSurface* const shaft = model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, angle);
    for (const VekDistanceType type : {VekAbsoluteMinDist, VekLocalMinDist}) {
      const Operator op(VekCreateDistance(model.factory, model.newest, shaft, pipe, type, VekSkillRunNow));
      ASSERT_TRUE(op->NextPoint());
      EXPECT_NEAR(op->GetAbsoluteMinDistance(), 15 - std::hypot(10, 8), 1e-6) << angle;
    }
  }
}

TEST(SurfaceSurfaceDistance, APlaneHasOneFromWhatItFaces) {
  TestModel model;
  const auto makePlane = [&](const VekMathPoint& origin, const VekMathVector& x) {
    VekPlane* plane = model.factory->CreatePlane(VekMathPlane(origin, x, kY));
    plane->SetLimits(VekSurLimits(-10, -10, 10, 10, plane->GetParamReference()));
    return plane;
  };
  VekPlane* plane = makePlane(VekMathPoint(), kX);
  const struct {
    VekSurface* surface;
    double expected;  // -1: none
    int dimension;
  } cases[] = {
      {makePlane(VekMathPoint(5, 5, 3), kX), 3, 2},
      {makePlane(VekMathPoint(25, 0, 3), kX), -1, 0},
      {makePlane(VekMathPoint(0, 0, 20), VekMathVector(0.8, 0, 0.6)), 14, 0},
      {model.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 5, 9), kX, kY, kZ), 5), 4, 0},
      {model.factory->CreateSphere(VekMathAxis(VekMathPoint(14, 0, 9), kX, kY, kZ), 5), std::hypot(4, 9) - 5, 0},
      {model.factory->CreateSphere(VekMathAxis(VekMathPoint(16, 0, 9), kX, kY, kZ), 5), -1, 0},
      // A rod that leans over the plane: its upper end is above, but another part is nearest.
      {model.factory->CreateCylinder(
           VekMathAxis(VekMathPoint(-80, 0, 0), VekMathVector(-0.6, 0, 0.8), kY, VekMathVector(0.8, 0, 0.6)), 2, 0, 100,
           0, Vek2PI),
       40, 0},
  };
  for (const auto& [surface, expected, dimension] : cases) {
    const Operator op(
        VekCreateDistance(model.factory, model.newest, plane, surface, VekAbsoluteMinDist, VekSkillRunNow));
    ASSERT_EQ(op->NextPoint(), expected >= 0) << expected;
    if (expected < 0) continue;
    EXPECT_NEAR(op->GetDistance(), expected, 1e-6);
    EXPECT_EQ(op->GetSolutionDimension(), dimension) << expected;
    EXPECT_NEAR(op->GetCartesianPoint(plane)->GetMathPoint()[2], 0, 1e-9);
    EXPECT_FALSE(op->NextCurve());
  }
}

TEST(SurfaceSurfaceDistance, GivesTheCurvesInWhichAPlaneCuts) {
  TestModel model;
  VekCylinder* cylinder =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, kY, kZ), 10, -20, 20, 0, Vek2PI);
  Operator op(VekCreateDistance(model.factory, model.newest, cylinder, VekMathPlane(VekMathPoint(6, 0, 0), kY, kZ),
                                VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 0, 1e-9);
  EXPECT_FALSE(op->NextPoint());
  ASSERT_TRUE(op->NextCurve());
  EXPECT_EQ(op->GetCurveDistance(), 0);
  const VekPCurve* const taken = op->GetPCurve(cylinder);
  ASSERT_TRUE(op->NextCurve());
  EXPECT_FALSE(op->NextCurve());
  op->BeginningPoint();
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(std::fabs(op->GetCartesianPoint(cylinder)->GetMathPoint()[2]), 20, 1e-6) << "at the start of a curve";
  op.reset();  // leaves what was taken
  EXPECT_NEAR(taken->EvalPoint(taken->GetLimits().GetLow())[0], 6, 1e-6);

  // Two planes meet beside the middle between their origins.
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(-10, -10, 10, 10, plane->GetParamReference()));
  op.reset(VekCreateDistance(model.factory, model.newest, plane, VekMathPlane(VekMathPoint(2, 6, 4), kY, kZ),
                             VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_EQ(op->GetDistance(), 0);
  EXPECT_LT(op->GetCartesianPoint(plane)->GetMathPoint().DistanceTo(VekMathPoint(2, 3, 0)), 1e-6);
}

TEST(SurfaceSurfaceDistance, ASurfaceMayBeAPoint) {
  TestModel model;
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 16; ++i) poles[i] = VekMathPoint(2, 1, 2);
  const VekKnotVector knots = MakeKnots(3, {0, 10});
  const VekSurface* const both[] = {model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr),
                                    model.factory->CreateSphere(VekMathAxis(), 30)};
  for (const int first : {0, 1})
    for (const VekDistanceType type : {VekAbsoluteMinDist, VekAbsoluteMaxDist}) {
      const Operator op(
          VekCreateDistance(model.factory, model.newest, both[first], both[1 - first], type, VekSkillRunNow));
      ASSERT_TRUE(op->NextPoint()) << type;
      EXPECT_NEAR(op->GetDistance(), type == VekAbsoluteMinDist ? 27 : 33, 1e-6);
    }
}

// By the oldest rules least heights over a plane count wherever their feet are: here at the far end of a long tube.
TEST(SurfaceSurfaceDistance, WithoutAConfigurationHeightsCountBesideAPlane) {
  TestModel m;
  const VekMathVector y(0, 1, 0), along(0.8, 0, -0.6), up = along ^ y;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), y));
  plane->SetLimits(VekSurLimits(-5, -5, 5, 5, plane->GetParamReference()));
  VekSurface* const tube =
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 1000), y, up, along), 5, 0, 1500, 0, Vek2PI);
  const std::unique_ptr<VekDistanceSurSur> op(
      VekCreateDistance(m.factory, nullptr, tube, plane, VekLocalMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 1000 - 0.6 * 1500 - 0.8 * 5, 1e-6);
}

TEST(SurfaceSurfaceDistance, LocalMinimaStayWhenOneIsEndless) {
  TestModel m;
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(4, 3, 2), kX, kY, kZ), 18);
  VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(1, 0, 0), kX, kY, kZ), 20, 0, Vek2PI, 5, 0, Vek2PI);
  const VekMathAxis lying(VekMathPoint(0, 3, 0), kY, kZ, kX), upright(VekMathPoint(0, 0, -30), kX, kY, kZ);
  for (VekSurface* const small : {ball, ring})
    for (const bool isCone : {false, true}) {
      std::vector<double> distances[2];
      for (const int i : {0, 1}) {
        const double far = i == 0 ? 100 : 9e5;
        VekSurface* const endless =
            isCone ? static_cast<VekSurface*>(m.factory->CreateCone(upright, 0, 0.5, 0, Vek2PI, 0, far))
                   : m.factory->CreateCylinder(lying, 20, -far, far, 0, Vek2PI);
        const Operator op(VekCreateDistance(m.factory, m.newest, endless, small, VekLocalMinDist, VekSkillRunNow));
        while (op->NextPoint()) distances[i].push_back(op->GetDistance());
        std::sort(distances[i].begin(), distances[i].end());
      }
      ASSERT_EQ(distances[0].size(), distances[1].size()) << small->IsA() << isCone;
      for (size_t i = 0; i < distances[0].size(); ++i) EXPECT_NEAR(distances[0][i], distances[1][i], 1e-6);
    }
}

// Against a ball as a whole, which has no slopes, each piece of the far rim seemed to hold a minimum: that took a
// minute and gigabytes.
TEST(SurfaceSurfaceDistance, EndlessConesAreSearchedAgainstSmallBalls) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(9, 0, 2));
  const VekSurface* const cone =
      m.factory->CreateRevolutionSurface(line, line->GetMaxLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 2, 20), kX, kY, kZ), 0.1);
  const Operator op(VekCreateDistance(m.factory, m.newest, ball, cone, VekLocalMinDist, VekSkillUnrun));
  EXPECT_LT(TimeOf([&] { op->Run(); }), 5);
  int count = 0;
  for (; op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), 4 / std::sqrt(5) - 0.1, 1e-6);
  EXPECT_EQ(count, 2);  // above and below the tip
}

// Any crease of one sheet may face any of the other one. With starts for all of them, the minima of 60 facets seemed
// countless.
TEST(SurfaceSurfaceDistance, FacetedSheetsHaveALocalMinimumAtEachPairOfPeaks) {
  constexpr int kFacets = 60;
  const TestModel m;
  std::vector<double> knots;
  for (int i = 0; i <= kFacets; ++i) knots.push_back(10 * i);
  const VekSurface* sheets[2];
  for (const int upper : {0, 1}) {
    VekMathGridOfPoints poles(kFacets + 1, 2);
    for (int i = 0; i <= kFacets; ++i) {
      const double peak = i % 2 ? 2 + 0.05 * (i / 2) : 0;
      poles(i, 0) = VekMathPoint(10 * i, 0, 10 * upper);
      poles(i, 1) = VekMathPoint(10 * i, 10, upper ? 10 - peak : peak);
    }
    sheets[upper] = m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  }
  const Operator op(VekCreateDistance(m.factory, m.newest, sheets[0], sheets[1], VekLocalMinDist, VekSkillRunNow));
  std::vector<double> distances;
  while (op->NextPoint()) distances.push_back(op->GetDistance());
  std::sort(distances.begin(), distances.end());
  ASSERT_EQ(distances.size(), kFacets / 2u);
  for (size_t i = 0; i < distances.size(); ++i) EXPECT_NEAR(distances[i], 3.1 + 0.1 * static_cast<double>(i), 1e-6);
}

// Only the part of the cone beside the ring is searched: with all of it, the local extremes seemed countless.
TEST(SurfaceSurfaceDistance, EndlessConesAreSearchedAgainstFreeFormRings) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(9, 0, 2));
  const VekSurface* const cone =
      m.factory->CreateRevolutionSurface(line, line->GetMaxLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* const ring = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        const double radius = 20 + 5 * std::cos(Vek2PI * v);
        return VekMathPoint(1 + radius * std::cos(Vek2PI * u), radius * std::sin(Vek2PI * u),
                            30 + 5 * std::sin(Vek2PI * v));
      },
      100, 100);
  const Operator op(VekCreateDistance(m.factory, m.newest, cone, ring, VekLocalMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  // From the centre of its section to the nearer half of the cone, which rises from the tip at 20 by 2 for each 1.
  EXPECT_NEAR(op->GetAbsoluteMinDistance(), (2 * 19 - 10) / std::sqrt(5) - 5, 0.001);

  // The rims at the ends of the model are as far from it as from a torus in its place.
  const VekSurface* const torus =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(1, 0, 30), kX, kY, kZ), 20, 0, Vek2PI, 5, 0, Vek2PI);
  std::vector<double> greatest[2];
  for (const int i : {0, 1}) {
    const Operator far(
        VekCreateDistance(m.factory, m.newest, cone, i == 0 ? ring : torus, VekLocalMaxDist, VekSkillRunNow));
    while (far->NextPoint()) greatest[i].push_back(far->GetDistance());
    std::ranges::sort(greatest[i]);
  }
  ASSERT_EQ(greatest[0].size(), greatest[1].size());
  for (size_t i = 0; i < greatest[0].size(); ++i) EXPECT_NEAR(greatest[0][i], greatest[1][i], 0.001);
}

// The ends of both halves of an endless cone are farther from a tiny ring than what is beside them. Limits beyond the
// model mean endless, too: out there places are rounded by more than the distances differ.
TEST(SurfaceSurfaceDistance, EndlessConesAreFarthestWhereTheModelEnds) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(9, 0, 2));
  const VekSurface* const cone =
      m.factory->CreateRevolutionSurface(line, line->GetMaxLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(1, 0, 0), kX, kY, kZ), 2, 0, Vek2PI, 0.5, 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, cone, ring, VekLocalMaxDist, VekSkillUnrun));
  double low[2], high[2];
  cone->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const double end : {high[0], 1e12}) {
    op->SetLimits(cone, VekSurLimits(-end, low[1], end, high[1], cone->GetParamReference()));
    op->Run();
    int count = 0;
    for (op->BeginningPoint(); op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), high[0], 10);
    EXPECT_EQ(count, 2) << end;
  }
}

// A ring that is nearly round is nearly as far from all of a long cone's rim. The extremes seemed countless as long as
// each piece of the rim was compared with all of the ring, instead of the part across the axis.
TEST(SurfaceSurfaceDistance, LongConesAreFarthestFromNearlyRoundRingsAcrossTheAxis) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(22, 0, 0), VekMathPoint(-13978, 0, 10000));
  const VekSurface* const cone = m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* const ring = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        const double radius = 38 + 6 * std::cos(Vek2PI * v) + 0.001 * std::cos(2 * Vek2PI * u);
        return VekMathPoint(0.001 + radius * std::cos(Vek2PI * u), radius * std::sin(Vek2PI * u),
                            -26 + 6 * std::sin(Vek2PI * v));
      },
      100, 100, 21, 21);
  for (const VekDistanceType type : {VekLocalMaxDist, VekAbsoluteMaxDist}) {
    const Operator op(VekCreateDistance(m.factory, m.newest, cone, ring, type, VekSkillRunNow));
    double greatest = 0;
    while (op->NextPoint()) greatest = std::max(greatest, op->GetDistance());
    EXPECT_NEAR(greatest, std::hypot(13978 + 38, 10026) + 6, 0.005);
  }
}

// All places of balls with one centre are as far from each other. Where their axes differ, the pair that was found lay
// almost on one of them and was left out: there was no greatest distance.
TEST(SurfaceSurfaceDistance, BallsInBallsAreAsFarEverywhere) {
  const TestModel m;
  const VekMathAxis alongX(VekMathPoint(), kY, kZ, kX), alongY(VekMathPoint(), kZ, kX, kY),
      alongZ(VekMathPoint(), kX, kY, kZ), down(VekMathPoint(), kX, -kY, -kZ);
  struct {
    const VekSphere *first, *second;
    VekDistanceType type;
  } const cases[] = {
      {m.factory->CreateSphere(alongX, 10), m.factory->CreateSphere(alongZ, 15), VekAbsoluteMaxDist},
      {m.factory->CreateSphere(alongX, 40), m.factory->CreateSphere(down, 10), VekLocalMaxDist},
      {m.factory->CreateSphere(alongY, 25), m.factory->CreateSphere(alongX, 10, 0, Vek2PI, 0, VekPI / 2),
       VekLocalMaxDist},
  };
  for (const auto& [first, second, type] : cases) {
    const Operator op(VekCreateDistance(m.factory, m.newest, first, second, type, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint()) << first->GetRadius();
    EXPECT_NEAR(op->GetDistance(), first->GetRadius() + second->GetRadius(), 1e-6);
  }
}

// Near its centre, all of a huge ball is almost as far: its places seemed countless.
TEST(SurfaceSurfaceDistance, HugeBallsAreFarthestOppositeToWhatTheyHold) {
  const TestModel m;
  const VekMathAxis aside(VekMathPoint(0.7, 0, 0), kX, kY, kZ);
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), 2500);
  const VekSurface* const held[] = {m.factory->CreateSphere(aside, 16),
                                    m.factory->CreateTorus(aside, 12, 0, Vek2PI, 4, 0, Vek2PI)};
  static long steps;
  const VekMathInterruption impatience([](int, int) -> unsigned char { return ++steps > 50000; });
  for (const VekSurface* const small : held)
    for (const VekDistanceType type : {VekLocalMaxDist, VekAbsoluteMaxDist})
      for (const bool isSwapped : {false, true}) {
        steps = 0;
        const Operator op(VekCreateDistance(m.factory, m.newest, isSwapped ? small : ball, isSwapped ? ball : small,
                                            type, VekSkillRunNow));
        ASSERT_TRUE(op->NextPoint());
        EXPECT_NEAR(op->GetDistance(), 2516.7, 1e-6);
        EXPECT_NEAR(op->GetCartesianPoint(ball)->GetMathPoint().DistanceTo(VekMathPoint(-2500, 0, 0)), 0, 0.01);
        EXPECT_FALSE(op->NextPoint());
      }
  steps = 0;
  const VekSurface* const dome = m.factory->CreateSphere(VekMathAxis(), 2500, 0, Vek2PI, 0, VekPIBY2);
  const VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(0.7, 0.35, -0.23), kX, kY, kZ), 12, 0, Vek2PI, 4, 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, dome, ring, VekAbsoluteMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 2504 + std::hypot(12 + std::hypot(0.7, 0.35), 0.23), 1e-6);
  EXPECT_LT(steps, 1000);
}

// The tip of a quarter cone lies on the axis of a tube: from there an arc of the tube's rim is as far everywhere. It
// was cut into tens of thousands of pieces.
TEST(SurfaceSurfaceDistance, ARimAroundTheTipOfAConeIsAsFarAllAlong) {
  const TestModel m;
  const VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, 0, 5, 0, VekPI);
  const VekMathPoint tip(0, 0, -50);
  const VekSurface* const cone = m.factory->CreateCone(VekMathAxis(tip, kY, kZ, kX), 0, VekPI / 3, 0, VekPIBY2, 0, 20);
  static long steps;
  steps = 0;
  const VekMathInterruption counting([](int, int) -> unsigned char { return ++steps, 0; });
  const Operator op(VekCreateDistance(m.factory, m.newest, tube, cone, VekLocalMaxDist, VekSkillRunNow));
  int found = 0;
  while (op->NextPoint()) {
    if (op->GetCartesianPoint(cone)->GetMathPoint().DistanceTo(tip) > 1e-3) continue;
    EXPECT_NEAR(op->GetDistance(), std::hypot(10, 55), 1e-6);
    ++found;
  }
  EXPECT_EQ(found, 1);
  EXPECT_LT(steps, 6000);
}

TEST(SurfaceSurfaceDistance, EachCrestOfAWaveIsFoundFromTheTipOfACone) {
  const TestModel m;
  VekCurve* const sine =
      MakeSine(m.factory, m.factory->CreatePlane(VekMathPlane(VekMathPoint(-50, 0, 0), kX, kZ)), 12, 5);
  const VekSurface* const wave =
      m.factory->CreateTabulatedCylinder(sine, sine->GetLimits(), VekMathDirection(kY), 0, 10);
  const VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, 200), kX, -kY, -kZ), 0, VekPI / 3, 0, Vek2PI, 0, 20);
  const Operator op(VekCreateDistance(m.factory, m.newest, wave, cone, VekLocalMaxDist, VekSkillRunNow));
  int found = 0;
  while (op->NextPoint()) ++found;
  EXPECT_EQ(found, 7);  // six crests and an end
}

// What is best lies above the corners of the sheet, or at the border of the dome. The search cut the dome into
// countless pieces: it ended with an error, or took all memory.
TEST(SurfaceSurfaceDistance, HugeDomesAreSearchedFromTheirCentreAndTheirBorder) {
  const TestModel m;
  constexpr double kRadius = 100000, kHeight = 3;
  const VekSurface* const dome = m.factory->CreateSphere(VekMathAxis(), kRadius, 0, Vek2PI, 0, VekPIBY2);
  const VekSurface* const sheet = MakeSplineSurface(
      m.factory, [&](double u, double v) { return VekMathPoint(50 * u - 20, 50 * v - 11, kHeight); }, 50, 50, 4, 4);
  static long steps;
  const VekMathInterruption impatience([](int, int) -> unsigned char { return ++steps > 100000; });
  for (const bool wantsLeast : {true, false}) {
    steps = 0;
    std::vector<double> expected, distances;
    for (const double x : {-20., 30.})
      for (const double y : {-11., 39.})
        expected.push_back(wantsLeast ? kRadius - std::hypot(x, y, kHeight)
                                      : std::hypot(kRadius + std::hypot(x, y), kHeight));
    const Operator op(VekCreateDistance(m.factory, m.newest, dome, sheet,
                                        wantsLeast ? VekLocalMinDist : VekLocalMaxDist, VekSkillRunNow));
    while (op->NextPoint()) distances.push_back(op->GetDistance());
    std::sort(expected.begin(), expected.end()), std::sort(distances.begin(), distances.end());
    ASSERT_EQ(distances.size(), expected.size()) << wantsLeast;
    for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(distances[i], expected[i], 1e-6);
  }
}

// The end of a border was taken for a pole.
TEST(SurfaceSurfaceDistance, LargePartsOfBallsHaveNearestPlacesAtAPoleInACorner) {
  const TestModel m;
  const VekSurface* const quarter = m.factory->CreateSphere(VekMathAxis(), 50, 0, VekPIBY2, -VekPIBY2, 0);
  const VekSurface* const sheet = MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(4 * u - 5, 4 * v - 1, 90 + v); }, 4, 4, 4, 4);
  const Operator op(VekCreateDistance(m.factory, m.newest, quarter, sheet, VekLocalMinDist, VekSkillRunNow));
  std::vector<double> distances;
  while (op->NextPoint()) distances.push_back(op->GetDistance());
  std::sort(distances.begin(), distances.end());
  const double expected[] = {std::hypot(1, 47, 91), std::hypot(51, 1, 90), std::hypot(1, 1, 140)};
  ASSERT_EQ(distances.size(), std::size(expected));
  for (size_t i = 0; i < distances.size(); ++i) EXPECT_NEAR(distances[i], expected[i], 1e-6);
}

// A long step led past the nearest place, which is a corner of the part, to a better one.
TEST(SurfaceSurfaceDistance, LargePartsOfBallsKeepCornersThatAreNearerThanWhatIsBeside) {
  const TestModel m;
  constexpr double kRadius = 300, kLongitude = 5.5, kLatitude = 0.4;
  const VekSurface* const part = m.factory->CreateSphere(VekMathAxis(), kRadius, 0, kLongitude, -1, kLatitude);
  const VekSurface* const sheet = MakeSplineSurface(
      m.factory,
      [](double u, double v) { return VekMathPoint(10 * u - 2, 10 * v, v + 3 * std::sin(6 * u) * std::cos(4 * v)); }, 1,
      1, 8, 8);
  const double level = kRadius * std::cos(kLatitude);
  const VekMathPoint corner(level * std::cos(kLongitude), level * std::sin(kLongitude), kRadius * std::sin(kLatitude));
  double expected = HUGE_VAL;  // to a place inside a border of the sheet
  for (double u = 0.4; u < 0.52; u += 0.001)
    expected = std::min(expected, sheet->EvalPoint(sheet->CreateParam(u, 0)).DistanceTo(corner));
  const Operator op(VekCreateDistance(m.factory, m.newest, part, sheet, VekLocalMinDist, VekSkillRunNow));
  bool isFound = false;
  while (op->NextPoint()) isFound = isFound || std::fabs(op->GetDistance() - expected) < 1e-3;
  EXPECT_TRUE(isFound) << expected;
}

// The corner of the part faces the corner of the dome, but beside it both get nearer: slowly at first, as on a saddle.
TEST(SurfaceSurfaceDistance, LargePartsOfBallsHaveNoNearestPlaceOnASaddleInACorner) {
  const TestModel m;
  const VekSurface* const part = m.factory->CreateSphere(VekMathAxis(), 25, 0, VekPI, 0, VekPI / 3);
  const VekSurface* const dome =
      m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, -50, 0), kY, -1 * kZ, -1 * kX), 1, 0, Vek2PI, 0, VekPIBY2);
  const Operator op(VekCreateDistance(m.factory, m.newest, part, dome, VekLocalMinDist, VekSkillRunNow));
  std::vector<double> distances;
  while (op->NextPoint()) distances.push_back(op->GetDistance());
  std::sort(distances.begin(), distances.end());
  const double height = 25 * std::sin(VekPI / 3);
  const double expected[] = {std::hypot(50, 25) - 1, std::hypot(std::hypot(50, height) - 1, 12.5)};
  ASSERT_EQ(distances.size(), std::size(expected));
  for (size_t i = 0; i < distances.size(); ++i) EXPECT_NEAR(distances[i], expected[i], 1e-6);
}

// No half of a tiny circle is bounded better than all of it: the ring was cut into countless pieces in its place.
TEST(SurfaceSurfaceDistance, RingsAreQuicklyFarthestFromACircleThatIsHardlyMoreThanAPoint) {
  const TestModel m;
  const VekSurface* const dome = m.factory->CreateSphere(VekMathAxis(), 20, 0, Vek2PI, -1.5707, 0);
  const VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(3, -14, -16), kX, kY, kZ), 0.5, 0, Vek2PI, 0.2, 0, Vek2PI);
  static long steps;
  const VekMathInterruption count([](int, int) -> unsigned char { return ++steps, 0; });
  steps = 0;
  const Operator op(VekCreateDistance(m.factory, m.newest, dome, ring, VekAbsoluteMaxDist, VekSkillRunNow));
  EXPECT_TRUE(op->NextPoint());
  EXPECT_LT(steps, 500);
}

// The border of the part turns about the axis of the cone: all its places are equally far from the tip. The border was
// cut into countless pieces.
TEST(SurfaceSurfaceDistance, PartsOfBallsAreFarthestFromATipOnTheAxisOfTheirBorder) {
  const TestModel m;
  static long steps;
  steps = 0;
  const VekMathInterruption impatience([](int, int) -> unsigned char { return ++steps > 20000; });
  const VekSurface* const part = m.factory->CreateSphere(VekMathAxis(), 1000, VekPIBY2, VekPI, -VekPI / 6, VekPI / 6);
  const VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis(VekMathPoint(0, -1200, 0), kX, -1 * kZ, kY), 50, VekPI / 3, 0, Vek2PI, -100, 0);
  const Operator op(VekCreateDistance(m.factory, m.newest, part, cone, VekLocalMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 1000 + 1200 + 50 * std::sqrt(3.), 1e-6);
  EXPECT_FALSE(op->NextPoint());
}

// All of a border of the part is as far from the tip of the cone, and from each of its places a way leads on out of the
// tip, but only on one side of the cone: the search gave up after many seconds.
TEST(SurfaceSurfaceDistance, PartsOfBallsAreNotFarthestFromATipThatLeadsOn) {
  const TestModel m;
  const VekSurface* const part = m.factory->CreateSphere(VekMathAxis(), 50, 0, VekPIBY2, VekPI / 3, VekPIBY2);
  const VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 100, 0), kX, kY, kZ), 0, VekPI / 3, 0, Vek2PI, 0, 50);
  const Operator op(VekCreateDistance(m.factory, m.newest, part, cone, VekLocalMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), std::hypot(25, 100) + 25, 1e-6);  // the corner and the rim are level
  EXPECT_FALSE(op->NextPoint());
}

// From such a corner the search for the best place near by leapt to other crests, so that some were lost.
TEST(SurfaceSurfaceDistance, EachCrestOfAWaveIsFarthestFromATipOrACornerAtAPole) {
  const TestModel m;
  constexpr int kHalfWaves = 12;
  const VekMathPlane frame(VekMathPoint(10, 60, -50), kX, kY);
  VekCurve* const sine = MakeSine(m.factory, m.factory->CreatePlane(frame), kHalfWaves, 5);
  const VekSurface* const wave =
      m.factory->CreateTabulatedCylinder(sine, sine->GetLimits(), VekMathDirection(kZ), 0, 10);
  const VekSurface* const shapes[] = {
      m.factory->CreateSphere(VekMathAxis(VekMathPoint(), kX, kY, kZ), 10, 0, VekPIBY2, 0, VekPIBY2),
      m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, 10), kY, kX, -1 * kZ), 0, VekPI / 3, 0, VekPIBY2, 0, 10)};
  for (const VekSurface* const shape : shapes)
    for (const bool isFirst : {false, true}) {
      SCOPED_TRACE(testing::Message() << shape->IsA() << (isFirst ? " first" : ""));
      const Operator op(VekCreateDistance(m.factory, m.newest, isFirst ? shape : wave, isFirst ? wave : shape,
                                          VekLocalMaxDist, VekSkillRunNow));
      int count = 0;
      while (op->NextPoint()) {
        ++count;
        VekMathPoint corner;
        op->GetCartesianPoint(shape)->GetCoord(corner);
        EXPECT_NEAR(corner.DistanceTo(VekMathPoint(0, 0, 10)), 0, 1e-6);
      }
      EXPECT_EQ(count, kHalfWaves / 2 + 1);  // and the end of the wave
    }
}

// The outer turns are hardly bent and almost evenly far: they were cut into ever more pieces, though it is the place on
// the ball that is in doubt.
TEST(SurfaceSurfaceDistance, BallsBesideASpiralWallAreFarthestOnceForEachTurn) {
  const TestModel m;
  constexpr int kArcs = 1000, kOfTurn = 12;
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= kArcs; ++i) {
    const double angle = i * Vek2PI / kOfTurn, radius = 1 + angle / VekPI;
    places.AddPoint(std::array{radius * std::cos(angle), radius * std::sin(angle), 0.}.data());
  }
  VekCurve* const spiral = m.factory->CreateSpline(places);
  const VekSurface* const wall =
      m.factory->CreateTabulatedCylinder(spiral, spiral->GetLimits(), VekMathDirection(kZ), 0, 10);
  static long steps;
  const VekMathInterruption counts([](int, int) -> unsigned char { return ++steps, 0; });
  const struct {
    double longitude, low, high;
    long most;  // steps
  } cases[] = {{Vek2PI, -VekPIBY2, VekPIBY2, kArcs}, {1, 0, 1, 2 * kArcs}};
  for (const auto& [longitude, low, high, most] : cases) {
    const VekSurface* const ball =
        m.factory->CreateSphere(VekMathAxis(VekMathPoint(3, 4, 30), kX, kY, kZ), 10, 0, longitude, low, high);
    steps = 0;
    const Operator op(VekCreateDistance(m.factory, m.newest, wall, ball, VekLocalMaxDist, VekSkillRunNow));
    int count = 0;
    while (op->NextPoint()) ++count;
    EXPECT_NEAR(count, kArcs / kOfTurn, 2);
    EXPECT_LT(steps, most);
  }
}

// Only what faces the plate was searched for the greatest heights over it.
TEST(SurfaceSurfaceDistance, LargeRingsAreHighestOverASmallPlateWhereverItLies) {
  const TestModel m;
  VekPlane* const plate = m.factory->CreatePlane(VekMathPlane(VekMathPoint(150, 0, 0), kX, kZ));
  plate->SetLimits(VekSurLimits(-1, -1, 1, 1, plate->GetParamReference()));
  const VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(0, 900, 0), kX, kY, kZ), 300, 0, Vek2PI, 75, 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, ring, plate, VekLocalMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 1275, 1e-6);
}

// Heights over a plane don't change along a pipe beside it. An endless one was cut into countless pieces all the same.
TEST(SurfaceSurfaceDistance, EndlessPipesBesideAPlaneHaveOneGreatestHeight) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(plane->GetMaxLimits());
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 0, 35), VekMathPoint(1, 0, 35));
  const VekSurface* const pipe = m.factory->CreateRevolutionSurface(
      line, line->GetMaxLimits(), VekMathAxis(VekMathPoint(0, 0, 30), kY, kZ, kX), 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, plane, pipe, VekLocalMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 35, 1e-6);
  EXPECT_FALSE(op->NextPoint());
}

// Nor do they along a wavy sheet, whose local extremes seemed countless.
TEST(SurfaceSurfaceDistance, LongWavySheetsOverAPlaneAreHighestOnTheirCrests) {
  const TestModel m;
  const VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  VekMathSetOfPointsND places(3);
  for (const double height : {60, 20, 70, 50, 90, 30}) {
    const double row[] = {0, 20. * places.GetNumberOfPoints(), height};
    places.AddPoint(row);
  }
  VekCurve* const wave = m.factory->CreateSpline(places);
  const VekSurface* const sheet =
      m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(kX), 0, 100000);
  const Operator op(VekCreateDistance(m.factory, m.newest, plane, sheet, VekLocalMaxDist, VekSkillRunNow));
  int crests = 0;
  while (op->NextPoint()) ++crests;
  EXPECT_EQ(crests, 3);  // with the higher end of the wave
}

// A level line that leaves the limits of the plane is as near to it as one inside these.
TEST(SurfaceSurfaceDistance, WavySheetsThatStandOutBeyondAPlaneAreNearestInTheirValleys) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(0, 0, 100, 100, plane->GetParamReference()));
  VekMathSetOfPointsND places(3);
  for (const double height : {60, 20, 70, 50, 90, 30}) {
    const double row[] = {0, 20. * places.GetNumberOfPoints(), height};
    places.AddPoint(row);
  }
  VekCurve* const wave = m.factory->CreateSpline(places);
  for (const double start : {20, 60}) {
    const VekSurface* const sheet =
        m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(kX), start, start + 200);
    const Operator op(VekCreateDistance(m.factory, m.newest, plane, sheet, VekLocalMinDist, VekSkillRunNow));
    int valleys = 0;
    while (op->NextPoint()) ++valleys;
    EXPECT_EQ(valleys, 3) << start;  // with the lower end of the wave
  }
}

// Straight profiles that turn about one axis are farthest apart at ends of both, across the axis, also where an endless
// one runs through it. One such pair of ends may lie close beside others that are farther apart.
TEST(SurfaceSurfaceDistance, CoaxialConesAreFarthestAtTheirEnds) {
  const struct {
    VekMathPoint profiles[2][2];
    bool isEndless;
    std::vector<std::array<int, 2>> ends;
  } cases[] = {
      {{{{7, 0, 7}, {2, 0, -20}}, {{6, 0, 20}, {14, 0, -17}}}, false, {{0, 1}, {1, 0}, {1, 1}}},
      {{{{10, 0, 0}, {10, 0, 1}}, {{14, 0, 0}, {16, 0, 1}}}, true, {{0, 0}, {0, 1}, {1, 0}, {1, 1}}},
      {{{{10, 0, 0}, {9, 0, 2}}, {{20, 0, 0}, {21, 0, 3}}}, true, {{0, 0}, {0, 1}, {1, 0}, {1, 1}}},
  };
  for (const auto& [profiles, isEndless, ends] : cases) {
    const TestModel m;
    const VekSurface* cones[2];
    VekMathPoint at[2][2];
    for (const int s : {0, 1}) {
      VekCurve* const line = m.factory->CreateLine(profiles[s][0], profiles[s][1]);
      const VekCrvLimits limits = isEndless ? line->GetMaxLimits() : line->GetLimits();
      cones[s] = m.factory->CreateRevolutionSurface(line, limits, VekMathAxis(), 0, Vek2PI);
      at[s][0] = line->EvalPoint(limits.GetLow()), at[s][1] = line->EvalPoint(limits.GetHigh());
    }
    std::vector<double> expected, found;
    for (const auto& [i, j] : ends)
      expected.push_back(std::hypot(std::fabs(at[0][i][0]) + std::fabs(at[1][j][0]), at[0][i][2] - at[1][j][2]));
    const Operator op(VekCreateDistance(m.factory, m.newest, cones[0], cones[1], VekLocalMaxDist, VekSkillRunNow));
    for (op->BeginningPoint(); op->NextPoint();) found.push_back(op->GetDistance());
    std::ranges::sort(expected), std::ranges::sort(found);
    ASSERT_EQ(found.size(), expected.size());
    for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-4);
  }
}

// Slanting lines that turn about one axis are farthest apart at their ends, across the axis, on whole circles. One
// place stands for each. The circles were searched all round, which took minutes.
TEST(SurfaceSurfaceDistance, EndlessHyperboloidsAreFarthestAtTheirEnds) {
  const TestModel m;
  const VekMathPoint lines[2][2] = {{{10, 1, 0}, {11, 0, 1}}, {{14, 0, 0}, {15, 3, 5}}};
  const VekSurface* shapes[2];
  VekMathPoint ends[2][2];
  for (const int s : {0, 1}) {
    VekCurve* const line = m.factory->CreateLine(lines[s][0], lines[s][1]);
    const VekCrvLimits limits = line->GetMaxLimits();
    shapes[s] = m.factory->CreateRevolutionSurface(line, limits, VekMathAxis(), 0, Vek2PI);
    ends[s][0] = line->EvalPoint(limits.GetLow()), ends[s][1] = line->EvalPoint(limits.GetHigh());
  }
  std::vector<double> expected, found;
  for (const VekMathPoint& a : ends[0])
    for (const VekMathPoint& b : ends[1])
      expected.push_back(std::hypot(std::hypot(a[0], a[1]) + std::hypot(b[0], b[1]), a[2] - b[2]));
  const Operator op(VekCreateDistance(m.factory, m.newest, shapes[0], shapes[1], VekLocalMaxDist, VekSkillRunNow));
  while (op->NextPoint()) found.push_back(op->GetDistance());
  std::ranges::sort(expected), std::ranges::sort(found);
  ASSERT_EQ(found.size(), expected.size());
  for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-4);
}

// A short part of a ring bends away from the pipe behind it: both its ends are nearer than what is between them, as a
// dense search shows.
TEST(SurfaceSurfaceDistance, IsLeastAtBothEndsOfAShortPart) {
  const TestModel m;
  const VekSurface* const part = m.factory->CreateTorus(VekMathAxis(), 30, 0, 1, 2, 0, 3);
  const VekSurface* const pipe =
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(-16, -20, 3), kY, kZ, kX), 4, -5, 5, 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, part, pipe, VekLocalMinDist, VekSkillRunNow));
  std::vector<double> found;
  while (op->NextPoint()) found.push_back(op->GetDistance());
  std::ranges::sort(found);
  ASSERT_EQ(found.size(), 2u);
  EXPECT_NEAR(found[0], 42.24307, 1e-4);
  EXPECT_NEAR(found[1], 47.50149, 1e-4);
}

// From the middle of a part of a disc only one way seems to lead on, but what turns all round it is as far away on the
// other side.
TEST(SurfaceSurfaceDistance, TheMiddleOfADiscIsNotFarthestFromAHyperboloid) {
  const TestModel m;
  const auto turn = [&](const VekMathPoint& from, const VekMathPoint& to, double angle) {
    VekLine* const line = m.factory->CreateLine(from, to);
    return m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, angle);
  };
  const VekSurface* const hyperboloid = turn(VekMathPoint(10, 0, 0), VekMathPoint(5, 10, 6), Vek2PI);
  for (const double fall : {0., 5.}) {
    const VekSurface* const part = turn(VekMathPoint(0, 0, 20), VekMathPoint(20, 0, 20 - fall), 1.25 * VekPI);
    const Operator op(VekCreateDistance(m.factory, m.newest, hyperboloid, part, VekLocalMaxDist, VekSkillRunNow));
    std::vector<double> found;
    while (op->NextPoint()) found.push_back(op->GetDistance());
    std::ranges::sort(found);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_NEAR(found[0], std::hypot(20 + std::sqrt(125), 14 - fall), 1e-6);
    EXPECT_NEAR(found[1], std::hypot(30, 20 - fall), 1e-6);
  }
}

// All of a part of a hyperboloid's rim is as far from the middle of a part of a disc. Only where the disc turns far
// enough does it get farther away than that.
TEST(SurfaceSurfaceDistance, PartsOfAHyperboloidAndOfADiscAreFarthestApartOnce) {
  const TestModel m;
  const auto turn = [&](const VekMathPoint& from, const VekMathPoint& to, double angle) {
    VekLine* const line = m.factory->CreateLine(from, to);
    return m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, angle);
  };
  const VekSurface* const hyperboloid = turn(VekMathPoint(2, -5, 17), VekMathPoint(20, -2, -7), 1);
  for (const double angle : {1., 4.}) {
    const VekSurface* const part = turn(VekMathPoint(0, 0, 20), VekMathPoint(2, 0, 20), angle);
    for (const bool isFirst : {true, false}) {
      const Operator op(VekCreateDistance(m.factory, m.newest, isFirst ? hyperboloid : part,
                                          isFirst ? part : hyperboloid, VekLocalMaxDist, VekSkillRunNow));
      ASSERT_TRUE(op->NextPoint());
      EXPECT_NEAR(op->GetDistance(), std::hypot(std::hypot(20, 2) + (angle > VekPI ? 2 : 0), 27), 1e-6);
      EXPECT_FALSE(op->NextPoint());
    }
  }
}

// The limits of a face may end beyond a joint of patches by rounding. The sliver there seemed to be a pole, and half of
// the distances were lost.
TEST(SurfaceSurfaceDistance, LimitsMayEndRightBesideAJoint) {
  const TestModel m;
  VekSurface* const face = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        const double x = 100 * u - 50, y = 100 * v - 50;
        return VekMathPoint(x, y, 0.01 * (x * x - y * y));
      },
      100, 100, 8, 8);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(10, 20, 30), kX, kY, kZ), 5);
  std::vector<double> found[2];
  for (const int i : {0, 1}) {
    const double end = i == 0 ? 80 : std::nextafter(80., 100.);
    face->SetLimits(VekSurLimits(20, 40, 90, end, face->GetParamReference()));
    const Operator op(VekCreateDistance(m.factory, m.newest, face, ball, VekLocalMaxDist, VekSkillRunNow));
    while (op->NextPoint()) found[i].push_back(op->GetDistance());
    std::ranges::sort(found[i]);
  }
  ASSERT_EQ(found[0].size(), 4u);  // one for each corner
  ASSERT_EQ(found[1].size(), 4u);
  for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(found[1][i], found[0][i], 1e-6);
}

TEST(SurfaceSurfaceDistance, HeedsItsOptions) {
  TestModel model;
  VekSphere* sphere = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), kX, kY, kZ), 5);
  const Operator op(VekCreateDistance(model.factory, model.newest, sphere, VekMathPlane(VekMathPoint(0, 0, 9), kX, kY),
                                      VekAbsoluteMinDist, VekSkillUnrun));
  const auto run = [&] {
    op->Run();
    return op->NextPoint() ? op->GetDistance() : -1;
  };
  EXPECT_NEAR(run(), 4, 1e-6);
  op->SetMaxDistance(3.9);
  EXPECT_EQ(run(), -1);
  op->SetMaxDistance(100);
  VekSurParam low, high;
  low.SetParam(0, 0, sphere->GetLimits()), high.SetParam(1, 0.5, sphere->GetLimits());
  op->SetLimits(sphere, VekSurLimits(low, high, 1));  // the lower half
  EXPECT_NEAR(run(), 9, 1e-6);
  const Operator cut(VekCreateDistance(model.factory, model.newest, sphere, VekMathPlane(VekMathPoint(), kX, kY),
                                       VekAbsoluteMinDist, VekSkillUnrun));
  cut->SetMaxDistance(0);
  cut->Run();
  EXPECT_TRUE(cut->NextPoint()) << "the plane cuts the ball";
  // Of a ball beside a limited plane: only the older rule counts the place that nothing of the plane lies under.
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, -9), kX, kY));
  plane->SetLimits(VekSurLimits(7, -10, 20, 10, plane->GetParamReference()));
  for (const bool isNew : {true, false}) {
    const Operator beside(VekCreateDistance(model.factory, isNew ? model.newest : nullptr, sphere, plane,
                                            VekLocalMinDist, VekSkillRunNow));
    EXPECT_EQ(beside->NextPoint(), !isNew);
  }
  try {
    op->BeginningPoint();
    op->GetDistance();
    ADD_FAILURE();
  } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
    EXPECT_STREQ(error->GetParameter(2), "GetDistance");
  }
}

TEST(SurfaceSurfaceDistance, IsRecordedAndCompared) {
  CheckReplay("VekDistanceSurSur", [](bool first) {
    TestModel model;
    VekSphere* sphere = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), kX, kY, kZ), 5);
    VekSphere* other = model.factory->CreateSphere(VekMathAxis(VekMathPoint(20, first ? 9 : 8, 3), kX, kY, kZ), 4);
    const Operator op(VekCreateDistance(model.factory, model.newest, sphere, other, VekAbsoluteMinDist, VekSkillUnrun));
    op->Run();
  });
  CheckReplay("VekDistanceSurSur", [](bool first) {  // a plane stays the first surface where it was made that
    TestModel model;
    VekSphere* sphere = model.factory->CreateSphere(VekMathAxis(VekMathPoint(first ? 9 : 8, 2, 1), kX, kY, kZ), 5);
    VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kY, kZ));
    const Operator op(VekCreateDistance(model.factory, model.newest, sphere, plane, VekAbsoluteMinDist, VekSkillUnrun));
    op->SetSurfaces(plane, sphere);
    op->Run();
  });
}
