// Where a curve and a surface are nearest, against a dense search and closed forms. PELMORA_LONG_RUN=100 tries that
// many of each pair of kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "DenseMeeting.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvSurNearest.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

using Operator = std::unique_ptr<VekDistanceCrvSur>;
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

}  // namespace

TEST(CurveSurfaceDistance, IsThatOfADenseSearch) {
  const int n = RunLength(1);
  int tried = 0, missed = 0, rank = 0;
  double excess = 0;
  for (const std::string& kind1 : RandomCurves::Kinds()) {
    if (kind1.find(" on ") != std::string::npos) continue;
    for (const std::string& kind2 : RandomSurfaces::Kinds()) {
      ++rank;
      if (!IsWanted(kind1 + ", " + kind2) || (RunLength(0) == 0 && rank % 9 != 0)) continue;
      TestModel model;
      RandomSurfaces surfaces(model.factory, 7 + 13 * static_cast<unsigned>(rank));
      RandomCurves curves(model.factory, 8 + 13 * static_cast<unsigned>(rank));
      for (int i = 0; i < n; ++i) {
        VekSurface* surface = surfaces.Make(kind2);
        VekCurve* curve = curves.Make(kind1);
        const Operator op(
            VekCreateDistance(model.factory, model.newest, curve, surface, VekAbsoluteMinDist, VekSkillRunNow));
        ++tried;
        ASSERT_TRUE(op->NextPoint()) << kind1 << ", " << kind2;
        const double own = op->GetDistance();
        EXPECT_NEAR(curve->EvalPoint(op->GetCrvParam()).DistanceTo(surface->EvalPoint(op->GetSurParam())), own, 1e-9);
        const DenseMeetings dense(curve, curve->GetLimits(), surface, surface->GetLimits(), 24, 8);
        const double least = dense.GetNearest().distance;
        excess = std::max(excess, own - least);
        if (own <= least + 1e-5) continue;
        ++missed;
        ADD_FAILURE() << kind1 << ", " << kind2 << " " << i << ": " << own << " instead of " << least;
      }
    }
  }
  if (RunLength(0) > 0) std::printf("%d tried, %d missed, largest excess %g\n", tried, missed, excess);
}

TEST(CurveSurfaceDistance, FindsAllPlacesNearerThanTheirNeighbours) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
  VekSphere* sphere = model.factory->CreateSphere(axis, 5);
  VekTorus* torus = model.factory->CreateTorus(axis, 50, 0, Vek2PI, 10, 0, Vek2PI);
  // Circles round the origin that are not round to the eye of the surface.
  VekCircle* tilted = model.factory->CreateCircle(30, VekMathPlane(VekMathPoint(), kX, VekMathVector(0, 0.6, 0.8)));
  VekCircle* shifted = model.factory->CreateCircle(30, VekMathPlane(VekMathPoint(10, 0, 0), kX, kY));
  const auto run = [&](VekCurve* curve, VekSurface* surface, VekDistanceType type) {
    return Operator(VekCreateDistance(model.factory, model.newest, curve, surface, type, VekSkillRunNow));
  };
  Operator op = run(tilted, torus, VekLocalMinDist);  // where it comes level with the ring
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(op->NextPoint());
    EXPECT_NEAR(op->GetDistance(), 10, 1e-6);
  }
  EXPECT_FALSE(op->NextPoint());
  op = run(shifted, sphere, VekLocalMinDist);
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 15, 1e-6);
  EXPECT_FALSE(op->NextPoint());
  op = run(shifted, sphere, VekAbsoluteMaxDist);
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 45, 1e-6);
  // A whole rim is as far away from a place on the axis. One place of it counts.
  VekCylinder* const cup = model.factory->CreateCylinder(axis, 20, 0, 10, 0, Vek2PI);
  op = run(model.factory->CreateLine(VekMathPoint(0, 0, 21), VekMathPoint(0, 0, 40)), cup, VekLocalMaxDist);
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), std::hypot(20, 40), 1e-6);
  EXPECT_FALSE(op->NextPoint());
}

TEST(CurveSurfaceDistance, TheFarthestPlaceMayLieInAShortArc) {
  TestModel model;
  const Notched thorn{43.1, 0.3, 8};
  VekSphere* ball = model.factory->CreateSphere(VekMathAxis(VekMathPoint(43, -1000, 0), kX, kY, kZ), 5);
  VekCurve* stem = thorn.MakeLine(model.factory);
  VekCurve* straight = model.factory->CreateLine(VekMathPoint(43, 1000, 20), VekMathPoint(43, 1010, 20));
  for (const auto& [curve, surface, distance] :
       {std::tuple(stem, static_cast<VekSurface*>(ball), 1013.),
        std::tuple(straight, static_cast<VekSurface*>(Notched{43.1, 0.3, -8}.MakeSheet(model.factory)), 1018.)}) {
    const Operator op(
        VekCreateDistance(model.factory, model.newest, curve, surface, VekAbsoluteMaxDist, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint());
    EXPECT_NEAR(op->GetDistance(), distance, 0.3);
  }
}

// Around a corner, slopes say nothing of the other side.
TEST(CurveSurfaceDistance, TheFarthestPlaceIsExactlyACorner) {
  TestModel m;
  const VekMathPoint corners[] = {{-30, 0, 0}, {60, 20, 0}, {-20, -40, 0}};
  const VekCurve* const bent =
      m.factory->CreateNurbsCurve(MakeKnots(1, {0, 90, 190}), 0, VekMathSetOfPoints(corners, 3), nullptr);
  const VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(), 40, 0, 20, 0, Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, bent, pipe, VekAbsoluteMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), std::hypot(std::hypot(60, 20) + 40, 20), 1e-6);
}

// One of the teeth of a large wheel is longer.
TEST(CurveSurfaceDistance, TheFarthestPlaceMayBeOneOfHundredsOfTops) {
  TestModel model;
  constexpr int kTeeth = 150, kLonger = 137;
  VekMathSetOfPointsND outline(3);
  for (int i = 0; i <= 2 * kTeeth; ++i) {
    const double angle = Vek2PI * i / (2 * kTeeth + 1), radius = i == kLonger ? 33 : i % 2 ? 30 : 20;
    const double place[] = {radius * std::cos(angle), radius * std::sin(angle), 0};
    outline.AddPoint(place);
  }
  const Operator op(VekCreateDistance(model.factory, model.newest, model.factory->CreateSpline(outline),
                                      model.factory->CreateSphere(VekMathAxis(), 1), VekAbsoluteMaxDist,
                                      VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 34, 1e-3);
}

// One corner of a ramp is farther from a ring than what lies around it, but hardly.
TEST(CurveSurfaceDistance, AFarthestPlaceMayRiseLittle) {
  TestModel m;
  const VekCurve* const ring = m.factory->CreateCircle(40, VekMathPlane(VekMathPoint(), -kY, kZ));
  VekLine* const slope = m.factory->CreateLine(VekMathPoint(1, 0, 2), VekMathPoint(41, 0, -18));
  const VekSurface* const ramp =
      m.factory->CreateTabulatedCylinder(slope, slope->GetLimits(), VekMathDirection(-kY), 0, 20);
  const Operator op(VekCreateDistance(m.factory, m.newest, ring, ramp, VekLocalMaxDist, VekSkillRunNow));
  std::vector<double> found;
  while (op->NextPoint()) found.push_back(op->GetDistance());
  std::sort(found.begin(), found.end());
  ASSERT_EQ(found.size(), 2u);
  EXPECT_NEAR(found[0], std::hypot(1, 40 + std::hypot(20, 2)), 1e-6);
  EXPECT_NEAR(found[1], std::hypot(41, 40 + std::hypot(20, 18)), 1e-6);
}

// Each groove of a corrugated sheet is farther from a pole above it than the ridges beside it.
TEST(CurveSurfaceDistance, EachOfManyGroovesIsAFarthestPlace) {
  TestModel m;
  constexpr int kGrooves = 100;
  VekMathSetOfPointsND outline(3);
  for (int i = 0; i <= 2 * kGrooves; ++i) {
    const double place[] = {1. * i, 0, i % 2 ? -3. : 0.};
    outline.AddPoint(place);
  }
  VekCurve* const profile = m.factory->CreateSpline(outline);
  const VekSurface* const sheet =
      m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(kY), 0, 5);
  const VekCurve* const pole = m.factory->CreateLine(VekMathPoint(kGrooves, -9, 900), VekMathPoint(kGrooves, -9, 901));
  const Operator op(VekCreateDistance(m.factory, m.newest, pole, sheet, VekLocalMaxDist, VekSkillRunNow));
  int grooves = 0;
  while (op->NextPoint()) grooves += sheet->EvalPoint(op->GetSurParam()).GetZ() < -2.9;
  EXPECT_EQ(grooves, kGrooves);
}

// A curve of one formula whose height is Chebyshev's polynomial: its waves are equally high, and narrow at the ends.
TEST(CurveSurfaceDistance, NarrowWavesOfOneFormulaAreAllFarthestPlaces) {
  TestModel m;
  constexpr int kDegree = 15;
  VekMathSetOfPoints poles(kDegree + 1);
  double ratio = 2;  // of binomial coefficients: of (2 n, 2 i) to (n, i)
  for (int i = 0; i <= kDegree; ++i) {
    poles.Set(i, VekMathPoint(100. * i / kDegree, 0, (kDegree - i) % 2 ? -ratio : ratio));
    ratio *= (2 * (kDegree - i) - 1) / (2 * i + 1.);
  }
  const VekCurve* const wave = m.factory->CreateNurbsCurve(MakeKnots(kDegree, {0, 100}), 0, poles, nullptr);
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(50, 0, 10000), kX, kY, kZ), 1);
  const Operator op(VekCreateDistance(m.factory, m.newest, wave, ball, VekLocalMaxDist, VekSkillRunNow));
  int found = 0;
  while (op->NextPoint()) ++found;
  EXPECT_EQ(found, 8);
  EXPECT_EQ(op->GetDiagnostic(), VekMathOK);
}

// A wire below a ball: each bend has a place that is farthest, however long the straight end behind them is.
TEST(CurveSurfaceDistance, ALongEndHidesNoFarthestPlace) {
  TestModel m;
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(20, 0, 200), kX, kY, kZ), 5);
  constexpr int kBends = 40;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 2 * kBends; ++i) {
    const double place[] = {0.5 * i, 0, i % 2 ? 0. : -1.};
    points.AddPoint(place);
  }
  const double end[] = {1000, 0, -1};
  points.AddPoint(end);
  const VekCurve* const wire = m.factory->CreateSpline(points);
  const Operator op(VekCreateDistance(m.factory, m.newest, wire, ball, VekLocalMaxDist, VekSkillRunNow));
  int found = 0;
  while (op->NextPoint()) ++found;
  EXPECT_EQ(found, kBends + 1);
}

// Each turn of a spring has a place that is farthest from a ball beside it. Its start is one more, though the distance
// falls only a little before it rises to the first of them.
TEST(CurveSurfaceDistance, EachTurnOfASpringHasAFarthestPlace) {
  TestModel m;
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(60, 20, 30), kX, kY, kZ), 3);
  for (const int turns : {3, 20}) {
    const VekCurve* const spring = m.factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 4, 0, Vek2PI * turns);
    const Operator op(VekCreateDistance(m.factory, m.newest, spring, ball, VekLocalMaxDist, VekSkillRunNow));
    int found = 0;
    while (op->NextPoint()) ++found;
    EXPECT_EQ(found, turns + 1);
  }
}

TEST(CurveSurfaceDistance, SurfaceLimitsMayRunBackwards) {
  TestModel model;
  VekSurface* const sheet = Notched{43.1, 0.3, 8}.MakeSheet(model.factory);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(20, 3, 30), VekMathPoint(50, 9, 28));
  const Operator op(VekCreateDistance(model.factory, model.newest, line, sheet, VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  const double distance = op->GetDistance();
  double u0, v0, u1, v1;
  sheet->GetLimits().GetExtremities(u0, v0, u1, v1);
  op->SetLimits(VekSurLimits(u1, v1, u0, v0, sheet->GetParamReference()));
  op->Run();
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), distance, 1e-9);
}

// As seen along the curve: creases, seams and ends of a formula are no places of their own.
TEST(CurveSurfaceDistance, LocalMinimaAreThoseAlongTheCurve) {
  constexpr int kSamples = 120;
  for (const auto& [kind1, kind2, first] :
       {std::tuple("circle", "creased NURBS", 6u), std::tuple("closed NURBS", "creased NURBS", 6u),
        std::tuple("ellipse", "closed NURBS", 6u), std::tuple("NURBS", "torus", 6u),
        std::tuple("helix", "sphere", 114u)})
    for (unsigned seed = first; seed < first + static_cast<unsigned>(RunLength(2)); ++seed) {
      SCOPED_TRACE(std::string(kind1) + ", " + kind2 + " " + std::to_string(seed));
      TestModel model;
      VekSurface* surface = RandomSurfaces(model.factory, seed).Make(kind2);
      VekCurve* curve = RandomCurves(model.factory, seed + 100).Make(kind1);
      const Operator op(
          VekCreateDistance(model.factory, model.newest, curve, surface, VekLocalMinDist, VekSkillRunNow));
      const std::unique_ptr<VekDistanceMinPtSur> foot(
          VekCreateDistanceMin(model.factory, model.newest, VekMathPoint(), surface, 1, VekSkillUnrun));
      double low, high;
      curve->GetLimits().GetExtremities(low, high);
      const auto at = [&](double w) { return curve->EvalPoint(curve->CreateParam(w)); };
      const bool isClosed = at(low).DistanceTo(at(high)) < 1e-3;
      const auto getDistance = [&](double w) {
        if (isClosed) w = w < low ? w + high - low : w > high ? w - high + low : w;
        foot->SetPoint(at(std::clamp(w, low, high)));
        foot->Run();
        return foot->GetDistance();
      };
      std::vector<double> found;
      while (op->NextPoint()) {
        found.push_back(op->GetDistance());
        for (const double aside : {-1e-3, 1e-3})
          EXPECT_GE(getDistance(op->GetCrvParam().GetParam() + aside), found.back() - 1e-5);
      }
      const double step = (high - low) / kSamples;
      for (int i = 0; i <= kSamples; ++i) {
        const double w = low + i * step, own = getDistance(w);
        if (getDistance(w - step) < own || getDistance(w + step) < own) continue;
        // Near by the distance falls by no more than the curve goes on.
        const double most =
            at(w).DistanceTo(at(std::min(w + step, high))) + at(w).DistanceTo(at(std::max(w - step, low)));
        EXPECT_TRUE(
            std::any_of(found.begin(), found.end(), [&](double d) { return d <= own + 1e-6 && d >= own - most; }))
            << own << " at " << w;
      }
    }
}

// Far from the origin, too: a place as near to both ends of a shell has two partners, and the top of an arc that stands
// on a sheet round the middle of its foot has none.
TEST(CurveSurfaceDistance, LocalMinimaWhereRoundingMightDecide) {
  TestModel model;
  for (int turn = 0; turn < 20; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint o(1e4, -2e4, 5e3);
    VekMathGridOfPoints poles(4, 4);
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 4; ++j) poles(i, j) = o + (10. * i - 15) * x + (10. * j - 15) * y;
    const VekKnotVector knots = MakeKnots(3, {0, 1});
    const struct {
      const VekCurve* curve;
      const VekSurface* surface;
      std::vector<double> distances;
    } cases[] = {{model.factory->CreateLine(o - 10 * x + 5 * z, o - 5 * x + 5 * z),
                  model.factory->CreateCylinder(VekMathAxis(o, x, y, z), 5, 0, 10, -VekPIBY2, VekPIBY2),
                  {std::hypot(5, 5), std::hypot(5, 5)}},
                 {model.factory->CreateCircle(10, VekMathPlane(o, x, z), 0, VekPIBY2),
                  model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr),
                  {0}},
                 // The poles are as near to a part of the arc, with a way on to where its start faces the border.
                 {model.factory->CreateCircle(10, VekMathPlane(o, x, y), 0, 2),
                  model.factory->CreateSphere(VekMathAxis(o, x, y, z), 8, 4, Vek2PI - 1, -VekPIBY2, VekPIBY2),
                  {std::sqrt(100 + 64 - 160 * std::cos(1.))}}};
    for (const auto& c : cases) {
      const std::unique_ptr<VekDistanceCrvSur> op(
          VekCreateDistance(model.factory, model.newest, c.curve, c.surface, VekLocalMinDist, VekSkillRunNow));
      std::vector<double> found;
      for (op->BeginningPoint(); op->NextPoint();) found.push_back(op->GetDistance());
      ASSERT_EQ(found.size(), c.distances.size()) << turn << " " << c.surface->IsA();
      for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.distances[i], 1e-6) << turn;
    }
  }
}

// Rounding says where an arc around a ball is nearest: everywhere.
TEST(CurveSurfaceDistance, ConcentricArcsHaveALocalMinimum) {
  TestModel model;
  VekSphere* ball = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), kX, kY, kZ), 30);
  for (int start = 0; start < 8; ++start) {
    SCOPED_TRACE(start);
    const double from = start * VekPI / 4;
    VekCircle* arc = model.factory->CreateCircle(20, VekMathPlane(VekMathPoint(), kY, kZ), from, from + VekPIBY2);
    const Operator op(VekCreateDistance(model.factory, model.newest, arc, ball, VekLocalMinDist, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint());
    EXPECT_NEAR(op->GetDistance(), 10, 1e-6);
  }
}

// All places of a small circle are as near to the pipe around it.
TEST(CurveSurfaceDistance, SmallCirclesHaveALocalMinimum) {
  for (const double radius : {0.02, 0.1, 3.}) {
    const TestModel m;
    const VekCurve* const circle = m.factory->CreateCircle(
        radius, VekMathPlane(VekMathPoint(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    const VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(), 12, -5, 10, 0, Vek2PI);
    const Operator op(VekCreateDistance(m.factory, m.newest, circle, pipe, VekLocalMinDist, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint()) << radius;
    EXPECT_NEAR(op->GetDistance(), 12 - radius, 1e-6);
    EXPECT_FALSE(op->NextPoint()) << radius;
  }
}

// By the oldest rules a plane has no limits: a long line is nearest to it far beside them.
TEST(CurveSurfaceDistance, WithoutAConfigurationPlanesAreEndless) {
  TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(-5, -5, 5, 5, plane->GetParamReference()));
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 0, 100), VekMathPoint(50000, 0, 1));
  const Operator op(VekCreateDistance(m.factory, nullptr, line, plane, VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 1, 1e-6);
}

// Lines that pass a tube at its rims. A descent from the middle of the wall ends at one rim and leaves out the other.
TEST(CurveSurfaceDistance, LocalMinimaAtBothRims) {
  TestModel m;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -3, 5, 0, Vek2PI);
  const struct {
    VekMathPoint from, to;
    double distances[2];
  } cases[] = {{{17, -10, -17}, {-5, 19, 12}, {0, 2.44062}},
               {{10, 12, 18}, {-7, 5, -2}, {1.39767, 2.39604}},
               {{-6, -8, 16}, {9, -1, -19}, {3.88716, 5.28396}},
               {{-2, -13, -8}, {6, -5, 3}, {0.42413, 2.18975}}};
  for (const auto& c : cases) {
    const Operator op(VekCreateDistance(m.factory, m.newest, m.factory->CreateLine(c.from, c.to), tube, VekLocalMinDist,
                                        VekSkillRunNow));
    std::vector<double> found;
    while (op->NextPoint()) found.push_back(op->GetDistance());
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found.size(), 2u) << &c - cases;
    for (size_t i = 0; i < 2; ++i) EXPECT_NEAR(found[i], c.distances[i], 1e-5) << &c - cases;
  }
}

// A line may lead farther away from a ring at first, though it comes nearer or crosses it later: its end is a minimum.
TEST(CurveSurfaceDistance, LocalMinimaAtBothEndsOfALine) {
  TestModel m;
  const struct {
    double ring, tube;
    VekMathPoint ends[2];
  } cases[] = {{20, 5, {{1, 16, -10}, {7, 4, -9}}},
               {20, 5, {{14, -19, -3}, {-18, -6, 4}}},
               {12, 9, {{-16, -4, -1}, {5, 8, -8}}}};
  for (const auto& c : cases) {
    VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(), c.ring, 0, Vek2PI, c.tube, 0, Vek2PI);
    const Operator op(VekCreateDistance(m.factory, m.newest, m.factory->CreateLine(c.ends[0], c.ends[1]), ring,
                                        VekLocalMinDist, VekSkillRunNow));
    std::vector<double> found;
    while (op->NextPoint()) found.push_back(op->GetDistance());
    for (const VekMathPoint& end : c.ends) {
      const double wanted = std::fabs(std::hypot(std::hypot(end[0], end[1]) - c.ring, end[2]) - c.tube);
      EXPECT_TRUE(std::any_of(found.begin(), found.end(), [&](double d) { return std::fabs(d - wanted) < 1e-6; }))
          << &c - cases << ": " << wanted;
    }
  }
}

// Places where all slopes vanish, and from which the distance falls all the same: with the cube of the way where a
// circle touches the axis of a quarter of a pipe, with its square beside the border of a funnel.
TEST(CurveSurfaceDistance, LocalMinimaAreNoSaddles) {
  TestModel m;
  VekCurve* const slope = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(20, 0, -20));
  const struct {
    const VekCurve* curve;
    const VekSurface* surface;
    std::vector<double> distances;
  } cases[] = {{m.factory->CreateCircle(10, VekMathPlane(VekMathPoint(), kX, kY)),
                m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, -10, 0), kY, -kZ, kX), 30, 0, 50, 0, VekPIBY2),
                {10}},
               {m.factory->CreateCircle(40, VekMathPlane(VekMathPoint(10, 0, 20), kY, kZ)),
                m.factory->CreateRevolutionSurface(slope, slope->GetLimits(), VekMathAxis(VekMathPoint(), kX, -kY, -kZ),
                                                   0, 1.5 * VekPI),
                {0, 10}}};
  for (const auto& c : cases) {
    const Operator op(VekCreateDistance(m.factory, m.newest, c.curve, c.surface, VekLocalMinDist, VekSkillRunNow));
    std::vector<double> found;
    while (op->NextPoint()) found.push_back(op->GetDistance());
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found.size(), c.distances.size()) << &c - cases;
    for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.distances[i], 1e-6) << &c - cases;
  }
}

// A spring ends on the axis of a ring, as near to a half of its rim. That must not depend on how rounding bends the
// rim.
TEST(CurveSurfaceDistance, LocalMinimaToAWholeRimStayWhenTurned) {
  TestModel m;
  for (const double angle : {0., 1., 2., 3.}) {
    const VekMathTransformation turn(angle, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3)));
    const VekMathVector x = turn * kX, y = turn * kY, z = turn * kZ;
    const VekCurve* const spring = m.factory->CreateHelix(VekMathAxis(turn * VekMathPoint(0, 30, -10), y, z, x),
                                                          turn * VekMathPoint(-20, 50, -10), 10, 0, 3 * VekPI);
    const VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(turn * VekMathPoint(-10, 10, -10), y, z, x), 30,
                                                          0, 1.5 * VekPI, 10, -VekPIBY2, VekPIBY2);
    const Operator op(VekCreateDistance(m.factory, m.newest, spring, ring, VekLocalMinDist, VekSkillRunNow));
    int rims = 0;
    while (op->NextPoint()) rims += std::fabs(op->GetDistance() - std::hypot(5, 30)) < 1e-6;
    EXPECT_EQ(rims, 1) << angle;
  }
}

// Each turn of a long spring along a bench has a place of its own, though all are equally near.
TEST(CurveSurfaceDistance, LocalMinimaUnderEachTurnOfASpring) {
  constexpr int kTurns = 60;
  TestModel m;
  VekPlane* const bench = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  bench->SetLimits(VekSurLimits(-500, -500, 500, 500, bench->GetParamReference()));
  VekCurve* const spring = m.factory->CreateHelix(VekMathAxis(VekMathPoint(0, 0, 20), kY, kZ, kX),
                                                  VekMathPoint(0, 0, 30), 5, 0, kTurns * Vek2PI);
  const Operator op(VekCreateDistance(m.factory, m.newest, spring, bench, VekLocalMinDist, VekSkillRunNow));
  int count = 0;
  for (; op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), 10, 1e-6);
  EXPECT_EQ(count, kTurns);
}

// A wire along a strip of as many patches is farthest from it at its ends. When each arc is compared with each patch,
// four times as many take sixteen times as long.
TEST(CurveSurfaceDistance, GreatestOnesOfLongWiresAreFoundAtTheirEnds) {
  const auto measure = [](int size) {
    TestModel m;
    VekMathSetOfPointsND points(3);
    std::vector<double> knots;
    for (int i = 0; i <= size; ++i) {
      const double at[3] = {10. * i, 0, 20};
      points.AddPoint(at), knots.push_back(10 * i);
    }
    VekMathGridOfPoints poles(size + 1, 2);
    for (int i = 0; i <= size; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
    const VekSurface* const strip =
        m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 10}), 0, poles, nullptr);
    const Operator op(
        VekCreateDistance(m.factory, m.newest, m.factory->CreateSpline(points), strip, VekLocalMaxDist, VekSkillUnrun));
    const double time = TimeOf([&] { op->Run(); });
    int count = 0;
    for (; op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), std::hypot(10 * size, 10, 20), 1e-6);
    EXPECT_EQ(count, 2);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(9, measure, 1000, 4000));
}

// One arc with a thousand turns in a pipe takes more than a million steps. The search ended there, with a few places.
TEST(CurveSurfaceDistance, LongSpringsAreSearchedToTheirEnd) {
  constexpr int kTurns = 1000;
  TestModel m;
  const VekCurve* const spring = m.factory->CreateHelix(VekMathAxis(), VekMathPoint(8, 0, 0), 10, 0, kTurns * Vek2PI);
  const VekSurface* const pipe =
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0.5, 0, 0), kX, kY, kZ), 12, -50, 10 * kTurns + 50, 0, Vek2PI);
  VekCrvSurNearest search(*spring, spring->GetLimits(), *pipe, pipe->GetLimits(), {}, [](VekCrvSurPair&, auto) {});
  std::set<int> turns;
  for (const VekCrvSurPair& pair : search.FindAll(100))
    turns.insert(int(spring->EvalPoint(spring->CreateParam(pair.wuv[0]))[2] / 10));
  EXPECT_TRUE(search.IsComplete());
  EXPECT_EQ(turns.size(), kTurns);
}

// Limits far beyond the model, where places are rounded by more than the distances differ, mean the ends of the model.
TEST(CurveSurfaceDistance, EndlessLinesAreFarthestWhereTheModelEnds) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 9, 1), VekMathPoint(10, 5, 2));
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(4, 3, 2), kX, kY, kZ), 18);
  const Operator op(VekCreateDistance(m.factory, m.newest, line, ball, VekLocalMaxDist, VekSkillUnrun));
  op->SetLimits(VekCrvLimits(-1e12, 1e12, line->GetParamReference()));
  op->Run();
  int count = 0;
  for (; op->NextPoint(); ++count) EXPECT_NEAR(op->GetDistance(), 1e6 * std::sqrt(117) / 10, 50);
  EXPECT_EQ(count, 2);
}

// What lies far beyond the curve adds no minimum and hides none.
TEST(CurveSurfaceDistance, LocalMinimaStayWhenASurfaceIsEndless) {
  TestModel m;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i < 12; ++i) {
    const double at[3] = {10. * i - 50, 20 * std::sin(i), 5 * std::cos(2 * i)};
    points.AddPoint(at);
  }
  VekCurve *const wave = m.factory->CreateSpline(points), *const profile = m.factory->CreateSpline(points);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(40, 13, -22));
  const VekMathDirection slanted(0, 0.3, 1);
  for (const char* const kind : {"plane", "cylinder", "cone", "extruded surface"})
    for (VekCurve* const curve : {wave, line}) {
      std::vector<double> distances[2];
      for (const int i : {0, 1}) {
        const double far = i == 0 ? 100 : 9e5;
        VekSurface* const surface =
            *kind == 'p'     ? m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1), kX, kY))
            : kind[1] == 'y' ? m.factory->CreateCylinder(VekMathAxis(), 20, -far, far, 0, Vek2PI)
            : *kind == 'c'
                ? m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, -30), kX, kY, kZ), 0, 0.5, 0, Vek2PI, 0, far)
                : static_cast<VekSurface*>(
                      m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), slanted, -far, far));
        const Operator op(VekCreateDistance(m.factory, m.newest, curve, surface, VekLocalMinDist, VekSkillUnrun));
        if (*kind == 'p') op->SetLimits(VekSurLimits(-far, -far, far, far, surface->GetParamReference()));
        if (curve == line) op->SetLimits(VekCrvLimits(-far, far, line->GetParamReference()));
        op->Run();
        while (op->NextPoint()) distances[i].push_back(op->GetDistance());
      }
      EXPECT_FALSE(distances[0].empty()) << kind;
      ASSERT_EQ(distances[0].size(), distances[1].size()) << kind << " " << curve->IsA();
      for (size_t i = 0; i < distances[0].size(); ++i) EXPECT_NEAR(distances[0][i], distances[1][i], 1e-6) << kind;
    }
}

// Where a line comes nearest to the axis of a long thin rod, the rod has ended: its rim is nearest.
TEST(CurveSurfaceDistance, OfALineFromTheEndOfALongRod) {
  TestModel m;
  VekSurface* const rod = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kY, kZ, kX), 1, 0, 600, 0, Vek2PI);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(-84, 0, -32), VekMathPoint(36, 0, 128));
  const Operator op(VekCreateDistance(m.factory, m.newest, line, rod, VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 0.8 * 60 - 0.6 * 1, 1e-6);
}

TEST(CurveSurfaceDistance, HeedsItsOptions) {
  TestModel model;
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(-10, -10, 10, 10, plane->GetParamReference()));
  VekLine* line = model.factory->CreateLine(VekMathPoint(-20, 0, 7), VekMathPoint(20, 0, 3));
  const Operator op(VekCreateDistance(model.factory, model.newest, line, plane, VekAbsoluteMinDist, VekSkillUnrun));
  const auto run = [&] {
    op->Run();
    return op->NextPoint() ? op->GetDistance() : -1;
  };
  // Beyond the border the line still comes down, and the plane stays behind.
  EXPECT_NEAR(run(), 4.0 * std::cos(std::atan(0.1)), 1e-6);
  op->SetMaxDistance(3.9);
  EXPECT_EQ(run(), -1);
  op->SetMaxDistance(100);
  op->SetLimits(VekCrvLimits(0, 10, line->GetParamReference()));
  EXPECT_GT(run(), 5.9);
  try {
    op->BeginningPoint();
    op->GetDistance();
    ADD_FAILURE();
  } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
    EXPECT_STREQ(error->GetParameter(2), "GetDistance");
  }
}

TEST(CurveSurfaceDistance, IsFoundForManyArcsThatRunAlongside) {
  constexpr int kArcs = 1000;
  TestModel model;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= kArcs; ++i) {
    const double a = Vek2PI * i / kArcs, row[3] = {20 * std::cos(a), 20 * std::sin(a), 0};
    points.AddPoint(row);
  }
  const Operator op(
      VekCreateDistance(model.factory, model.newest, model.factory->CreateSpline(points),
                        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, kY, kZ), 25, -30, 60, 0, Vek2PI),
                        VekAbsoluteMinDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), 5, 1e-4);
}

// The tops of a long wave all come as near to a flat face. Some are at any even share of the way between two others.
TEST(CurveSurfaceDistance, IsLeastAtEachTopOfAWave) {
  constexpr int kTops = 210, kPoles = 4 * kTops + 8;  // level at the ends
  constexpr double kHeights[] = {-3, 0, 3, 0};
  TestModel model;
  VekMathSetOfPoints poles(kPoles);
  std::vector<double> knots;
  for (int i = 0; i < kPoles; ++i) poles[i] = VekMathPoint(10 * i, 0, i < 4 || i >= kPoles - 4 ? -3 : kHeights[i % 4]);
  for (int i = 0; i + 3 <= kPoles; ++i) knots.push_back(10 * i);
  VekPlane* const face = model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 5), kX, kY));
  face->SetLimits(VekSurLimits(-100000, -100000, 100000, 100000, face->GetParamReference()));
  const Operator op(VekCreateDistance(model.factory, model.newest,
                                      model.factory->CreateNurbsCurve(MakeKnots(3, knots), 0, poles, nullptr), face,
                                      VekLocalMinDist, VekSkillRunNow));
  int found = 0;
  while (op->NextPoint()) found += std::fabs(op->GetDistance() - 3) < 1e-6;
  EXPECT_EQ(found, kTops);
}

// The outline of an opening, whose arcs become ever shorter towards a corner, before the flat wall of a duct that
// stands aslant. The whole outline is equally near.
TEST(CurveSurfaceDistance, IsFoundForShortArcsFarFromAFlatFace) {
  TestModel model;
  const VekMathVector x(0.36, 0.48, 0.8), y(0.8, -0.6, 0), z = x ^ y;
  std::vector<double> ways;
  for (int i = -16; i <= 16; ++i) ways.push_back(i == 0 ? 0 : std::copysign(100 * std::pow(0.5, 16 - std::abs(i)), i));
  VekMathSetOfPoints outline(static_cast<int>(ways.size()));
  for (size_t i = 0; i < ways.size(); ++i)
    outline[static_cast<int>(i)] = VekMathPoint() + 340 * z + (ways[i] < 0 ? x : y) * std::fabs(ways[i]);
  VekCurve* const opening = model.factory->CreateNurbsCurve(MakeKnots(1, ways), 0, outline, nullptr);
  VekMathGridOfPoints corners(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint() + x * (i ? 200 : -200) + y * (j ? 200 : -200);
  VekSurface* const wall =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 400}), MakeKnots(1, {0, 400}), 0, corners, nullptr);

  static int calls;  // of the interrupt function: a count of the steps
  calls = 0;
  const VekMathInterruption patience([](int, int) -> uchar { return ++calls > 1000; });
  const Operator op(VekCreateDistance(model.factory, model.newest, opening, wall, VekAbsoluteMinDist, VekSkillRunNow));
  EXPECT_NEAR(op->GetMinDistance(), 340, 1e-4);
}

TEST(CurveSurfaceDistance, OfAPlaneIsAHeight) {
  TestModel model;
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(-10, -10, 10, 10, plane->GetParamReference()));
  // Standing circles of radius 5: lowest at 1, highest at 11.
  const auto stand = [&](double x) {
    return model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(x, 0, 6), kX, kZ));
  };
  VekCircle *over = stand(0), *beside = stand(13);
  const double apart = std::hypot(3, 6) - 5;  // from the border to the circle beside it
  // Lines that come down beyond the border, and pass beside it from far above to far below.
  VekLine* const falling = model.factory->CreateLine(VekMathPoint(0, 0, 30), VekMathPoint(100, 0, 5));
  VekLine* const passing = model.factory->CreateLine(VekMathPoint(13, 0, 500), VekMathPoint(13, 0, -500));
  VekMathSetOfPoints corners(4);
  for (int i = 0; i < 4; ++i) corners.Set(i, VekMathPoint(i, i % 2, 4));
  VekCurve* const level = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2, 3}), 0, corners, nullptr);
  struct {
    VekCurve* curve;
    VekSoftwareConfiguration* configuration;
    VekDistanceType type;
    double distance;  // -1: no solution
  } const cases[] = {{over, model.newest, VekAbsoluteMinDist, 1},       {over, model.newest, VekLocalMinDist, 1},
                     {over, model.newest, VekAbsoluteMaxDist, 11},      {over, model.newest, VekLocalMaxDist, 11},
                     {beside, model.newest, VekAbsoluteMinDist, apart}, {beside, model.newest, VekLocalMinDist, -1},
                     {beside, nullptr, VekAbsoluteMinDist, 1},          {beside, nullptr, VekLocalMinDist, 1},
                     {falling, nullptr, VekAbsoluteMinDist, 5},         {passing, model.newest, VekLocalMinDist, 3},
                     {level, model.newest, VekLocalMaxDist, 4}};
  for (const auto& one : cases) {
    SCOPED_TRACE(&one - cases);
    const Operator op(VekCreateDistance(model.factory, one.configuration, one.curve, plane, one.type, VekSkillRunNow));
    ASSERT_EQ(op->NextPoint(), one.distance >= 0);
    if (one.distance < 0) continue;
    EXPECT_NEAR(op->GetDistance(), one.distance, 1e-6);
    EXPECT_NEAR(op->GetMinDistance(), one.distance, 1e-6);
    EXPECT_NEAR(one.curve->EvalPoint(op->GetCrvParam()).DistanceTo(plane->EvalPoint(op->GetSurParam())), one.distance,
                1e-6);
    EXPECT_FALSE(op->NextPoint());
  }
}

TEST(CurveSurfaceDistance, IsRecordedAndCompared) {
  CheckReplay("VekDistanceCrvSur", [](bool first) {
    TestModel model;
    VekSphere* sphere = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), kX, kY, kZ), 5);
    VekLine* line = model.factory->CreateLine(VekMathPoint(-20, first ? 9 : 8, 0), VekMathPoint(20, 12, 4));
    const Operator op(VekCreateDistance(model.factory, model.newest, line, sphere, VekAbsoluteMinDist, VekSkillUnrun));
    op->Run();
  });
}

// Out of the tip of a part of a cone, the distance grows only beside one of its borders.
TEST(CurveSurfaceDistance, GrowsOutOfATip) {
  TestModel model;
  const VekSurface* const cone =
      model.factory->CreateCone(VekMathAxis(VekMathPoint(), kX, kY, kZ), 0, VekPI / 4, 0, VekPIBY2, 0, 2);
  const VekCurve* const line = model.factory->CreateLine(VekMathPoint(5, -5, 4), VekMathPoint(4.9, -4.9, 3.9));
  const Operator op(VekCreateDistance(model.factory, model.newest, line, cone, VekLocalMaxDist, VekSkillRunNow));
  ASSERT_TRUE(op->NextPoint());
  EXPECT_NEAR(op->GetDistance(), VekMathPoint(5, -5, 4).DistanceTo(VekMathPoint(0, std::sqrt(2), std::sqrt(2))), 1e-6);
  EXPECT_FALSE(op->NextPoint());
}

// The spline passes a wall at one of its nodes, in the middle of the wall's height: where pieces of both meet, rounding
// must not give a distance to all of them.
TEST(CurveSurfaceDistance, CrossingsAtANodeAreLocalMinima) {
  TestModel model;
  for (int k = 0; k < 30; ++k) {
    const VekMathTransformation turn(0.7 * k, VekMathLine(VekMathPoint(13.37, -71.3, 29.11), VekMathVector(1, 2, 3)));
    VekMathSetOfPointsND nodes(3);
    for (int i = -2; i <= 2; ++i) {
      const VekMathPoint node = turn * VekMathPoint(10 * i, i % 2 ? 10 : -10, 20);
      const double place[] = {node.GetX(), node.GetY(), node.GetZ()};
      nodes.AddPoint(place);
    }
    VekPlane* const wall = model.factory->CreatePlane(
        VekMathPlane(turn * VekMathPoint(), turn * VekMathVector(0, 1, 0), turn * VekMathVector(0, 0, 1)));
    wall->SetLimits(VekSurLimits(-50, 0, 50, 40, wall->GetParamReference()));
    const Operator op(VekCreateDistance(model.factory, model.newest, model.factory->CreateSpline(nodes), wall,
                                        VekLocalMinDist, VekSkillRunNow));
    ASSERT_TRUE(op->NextPoint()) << k;
    EXPECT_NEAR(op->GetDistance(), 0, 1e-6);
  }
}
