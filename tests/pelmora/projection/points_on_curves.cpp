// All feet of a point on a curve, against a dense search on random curves of all kinds.
// PELMORA_LONG_RUN=1000 tries that many of each kind.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <utility>
#include <vector>

#include "DenseSearch.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "MakeRing.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekError.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

// Checks the search for all places on a curve where the line to a point stands square on it. An
// operator takes a curve and a point, Run does the search, and NextPoint then steps through the
// feet, whose parameter and distance are read one at a time. A stretch that is equally far
// everywhere comes out as a curve instead of points. The first test compares with a dense search;
// the others use shapes whose feet can be counted by hand, such as screws, circles, polygons and
// rings. A new point or new limits take another Run.
TEST(PointsOnCurves, AllFeetAreFound) {
  int tried = 0;
  for (unsigned seed = 0; seed < static_cast<unsigned>(RunLength(3)); ++seed)
    for (const std::string& kind : RandomCurves::Kinds()) {
      TestModel model;
      RandomCurves random(model.factory, seed);
      const VekCurve* const curve = random.Make(kind);
      const VekCrvLimits limits = curve->GetLimits();
      const double width = limits.GetHighParam() - limits.GetLowParam();
      // One operator serves four points in turn, so anything a run leaves behind would show in the
      // next.
      VekProjectionPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), curve, nullptr);
      for (int i = 0; i < 4; ++i) {
        const VekMathPoint point = random.Point(1.5);
        op.SetPoint(point);
        op.Run();
        while (op.NextPoint()) {
          const VekMathVector along = curve->EvalFirstDeriv(op.GetParam());
          const VekMathVector gap = point - curve->EvalPoint(op.GetParam());
          // Divided by the length of the tangent, the product is how far the foot is off along the
          // curve: at most 1e-3 in length, whatever the speed of the parameter.
          EXPECT_LE(std::fabs(gap * along), 1e-3 * along.Norm()) << kind << seed;
          EXPECT_NEAR(op.GetDistance(), gap.Norm(), 1e-9);
        }
        // With a whole stretch equally far, the dense search may name places that are not listed
        // as points.
        if (op.GetNumberOfCurves() > 0) continue;
        for (const DenseFoot& foot : FindFeetDensely(curve, limits, point)) {
          const VekCrvParam at = curve->CreateParam(foot.t);
          const VekMathVector along = curve->EvalFirstDeriv(at), gap = point - curve->EvalPoint(at);
          const double end = std::min(foot.t - limits.GetLowParam(), limits.GetHighParam() - foot.t);
          // Leaves out dense feet within a millionth of the width from an end, where rounding
          // decides whether they are on the curve, and those whose gap is not square to the
          // tangent. With a gap of zero both sides are 0, so a point on the curve is still
          // compared.
          if (end < 1e-6 * width || std::fabs(gap * along) > 1e-6 * gap.Norm() * along.Norm()) continue;
          bool isFound = false;
          // The loop above has used up the feet, so BeginningPoint must go back before the first.
          // Comparing places in space, not parameters, lets either end of a closed curve stand for
          // the other.
          for (op.BeginningPoint(); op.NextPoint();)
            isFound = isFound || curve->EvalPoint(op.GetParam()).DistanceTo(curve->EvalPoint(at)) < 2e-3;
          EXPECT_TRUE(isFound) << kind << " " << seed << " at " << foot.t;
          ++tried;
        }
      }
    }
  // Without this the test would pass even if every dense foot had been skipped.
  EXPECT_GT(tried, 100);
}

// All feet lie on the turns beside the point: farther away the height counts more than the way round.
TEST(PointsOnCurves, StandWhereTheyDoHoweverLongAScrewIs) {
  TestModel m;
  // The point is sqrt(5) from the axis, so a foot needs a height within 20 * sqrt(5) * 2 pi / 5,
  // about 56, of 13. That is some 22.5 turns of rise 5 with two feet a turn, hence 45.
  const VekCurve* const screw = m.factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 5, 0, 12);
  VekProjectionPtCrvCx2 op(m.factory, m.newest, VekMathPoint(1, 2, 13), screw, nullptr);
  std::vector<double> feet[2];
  for (const int i : {0, 1}) {
    // The short range already holds all the feet; the long one, 5e8 times as wide, must neither
    // add any nor move them.
    const double end = i == 0 ? 2e3 : 1e12;
    op.SetLimits(VekCrvLimits(-end, end, screw->GetParamReference()));
    op.Run();
    while (op.NextPoint()) feet[i].push_back(op.GetParam().GetParam());
  }
  // Asserted, since the loop below reads 45 entries of both lists.
  ASSERT_EQ(feet[0].size(), 45u);
  ASSERT_EQ(feet[1].size(), 45u);
  for (size_t i = 0; i < 45; ++i) EXPECT_NEAR(feet[0][i], feet[1][i], 1e-6);
}

TEST(PointsOnCurves, CirclesAndDirections) {
  TestModel model;
  const VekMathPlane plane(VekMathPoint(), VekMathVector(0, 0, 1));
  const VekCurve* const circle = model.factory->CreateCircle(10, plane);
  VekProjectionPtCrvCx2 op(model.factory, model.newest, VekMathPoint(3, 0, 4), circle, nullptr);
  // A distance belongs to the current foot, and before the first NextPoint there is none.
  EXPECT_THROW(op.GetDistance(), VekGeoOpeInputError::ThrowSmartPtr);
  op.Run();
  double sum = 0;
  while (op.NextPoint()) sum += op.GetDistance();
  EXPECT_THROW(op.GetDistance(), VekGeoOpeInputError::ThrowSmartPtr) << "after the last one";
  EXPECT_EQ(op.GetNumberOfPoints(), 2);  // the nearest and the farthest one
  // The foot at x = 10 is 7 away in the plane and the one at x = -10 is 13 away, both 4 below the
  // point.
  EXPECT_NEAR(sum, std::hypot(7, 4) + std::hypot(13, 4), 1e-9);
  op.SetPoint(VekMathPoint(0, 0, 4));
  // A new point drops the old feet at once, before the next run.
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
  op.Run();
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
  ASSERT_TRUE(op.NextCurve());  // all of it, seen from the axis
  VekCrvLimits all;
  EXPECT_EQ(op.GetCurveBoundary(all), circle->GetLimits());

  const VekMathDirection x(1, 0, 0);
  // Adds up the distances along x from (50, y, 0). The operator is created with VekSkillRunNow, so
  // its feet can be read without a call of Run.
  const auto run = [&](double y) {
    const std::unique_ptr<VekProjectionPtCrv> along(VekCreateProjection(
        model.factory, model.newest, VekMathPoint(50, y, 0), circle, circle->GetLimits(), &x, VekSkillRunNow));
    double distances = 0;
    while (along->NextPoint()) distances += along->GetDistance();
    return distances;
  };
  // At y = 6 the circle is met at x = 8 and x = -8, which are 42 and 58 away from x = 50.
  EXPECT_NEAR(run(6), 42 + 58, 1e-6);
  // At y = 11 the line passes outside the radius of 10 and meets nothing, so nothing is added.
  EXPECT_EQ(run(11), 0);
  CheckReplay("VekProjectionPtCrvCx2", [&](bool first) { run(first ? 6 : 8); });
}

// An end is the foot of what lies beyond it by no more than the resolution.
TEST(PointsOnCurves, EndWhereTheyDoOnPlanesWhoseParametersAreNoLengths) {
  TestModel m;
  for (const double unit : {1., 1e-3, 1e3}) {
    // The map gives the plane so many parameters per unit of length. At 1e-3, a point 0.5 beyond
    // the end is only 5e-4 beyond it in parameters, so comparing parameters with the resolution
    // would wrongly accept it.
    VekPlane* const plane =
        VekMakeGeometry<VekPlane>(m.factory, VekMathPlane(), VekSurNaturalMap{unit, 0}, VekSurNaturalMap{unit, 0});
    const VekSurParam origin = plane->CreateParam(0, 0);
    const VekPCurve *const line = m.factory->CreatePLine(origin, plane->CreateParam(100 * unit, 0), plane),
                           *const bow = m.factory->CreatePCircle(100 * unit, origin, 0, 1, plane);
    // 0.5 and 2e-3 are too far beyond the end, 5e-4 is near enough.
    for (const auto& [beyond, feet] : {std::pair{0.5, 0}, {2e-3, 0}, {5e-4, 1}}) {
      // The bow has radius 100, so this angle overshoots its end at 1 by an arc of the length
      // beyond. The point itself stands halfway out, at 50.
      const double angle = 1 + beyond / 100;
      VekProjectionPtCrvCx2 onLine(m.factory, m.newest, VekMathPoint(100 + beyond, 5, 0), line, nullptr),
          onBow(m.factory, m.newest, VekMathPoint(50 * std::cos(angle), 50 * std::sin(angle), 0), bow, nullptr);
      onLine.Run(), onBow.Run();
      EXPECT_EQ(onLine.GetNumberOfPoints(), feet) << unit << " " << beyond;
      EXPECT_EQ(onBow.GetNumberOfPoints(), feet) << unit << " " << beyond;
    }
  }
}

// About a centre of curvature the distance hardly varies, and far from the origin rounding makes it rise and fall.
// The equation is mere rounding there, with thousands of roots.
TEST(PointsOnCurves, AllOfAFreeCircleIsFootOfItsCentre) {
  const TestModel m;
  constexpr double kRadius = 500;
  VekMathSetOfPoints poles(9);
  double weights[9];
  for (int i = 0; i < 9; ++i) {
    const double angle = i * std::numbers::pi / 4;
    // Poles at odd places are corners of the square round the circle: divided by sqrt(0.5), their
    // radius is 707.1. With these weights the four arcs of degree 2 are exactly round.
    weights[i] = i % 2 ? std::sqrt(0.5) : 1;
    poles[i] = VekMathPoint(kRadius / weights[i] * std::cos(angle), kRadius / weights[i] * std::sin(angle), 0);
  }
  const VekCurve* const circle =
      m.factory->CreateNurbsCurve(MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}), 1, poles, weights);
  VekProjectionPtCrvCx2 op(m.factory, m.newest, VekMathPoint(0, 0, 7), circle, nullptr);
  op.Run();
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
  ASSERT_EQ(op.GetNumberOfCurves(), 1);
  op.SetPoint(VekMathPoint(1, 0, 7));
  op.Run();
  // A step of 1 off the axis leaves the nearest and the farthest place. The nearest, (500, 0, 0),
  // is both start and end of the curve and counts once.
  EXPECT_EQ(op.GetNumberOfPoints(), 2);
}

TEST(PointsOnCurves, CentresOfCurvatureHaveOneFoot) {
  TestModel model;
  for (int turn = 0; turn < 20; ++turn) {
    const VekMathVector x(std::cos(0.7 * turn), std::sin(0.7 * turn), 0), y(-x[1], x[0], 0);
    // Far from the origin, coordinates lose digits, which blurs the merged root most.
    const VekMathPoint centre(1e4, -2e4, 5e3), vertex = centre + 10 * x;
    const VekCurve* const ellipse =
        model.factory->CreateEllipse(10, 5, VekMathPlane(centre, x, y), 0, 2 * std::acos(-1.0));
    // The radius of curvature at the vertex is 5 * 5 / 10 = 2.5, so the point is its centre of
    // curvature. Three of the four feet an inner point can have fall together there, and the
    // fourth is the opposite vertex.
    VekProjectionPtCrvCx2 op(model.factory, model.newest, vertex - 2.5 * x, ellipse, nullptr);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 2) << turn;
  }
}

TEST(PointsOnCurves, CentresOfPolygonsHaveAFootOnEachSide) {
  TestModel model;
  for (const int sides : {3, 6, 12}) {
    std::vector<double> values;
    // One corner more than sides, since the last repeats the first to close the polygon.
    VekMathSetOfPoints corners(sides + 1);
    for (int k = 0; k <= sides; ++k) {
      const double angle = k * 2 * std::numbers::pi / sides;
      values.push_back(k), corners.Set(k, VekMathPoint(30 * std::cos(angle), 30 * std::sin(angle), 0));
    }
    const VekCurve* const polygon = model.factory->CreateNurbsCurve(MakeKnots(1, values), 0, corners, nullptr);
    VekProjectionPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), polygon, nullptr);
    op.Run();
    // The feet are the middles of the sides, all equally far, 15 for the triangle, and must still
    // be counted singly. Corners are farther but not square to either side.
    EXPECT_EQ(op.GetNumberOfPoints(), sides);
  }
}

TEST(PointsOnCurves, StandWhereArcsMeet) {
  TestModel model;
  for (int turn = 1; turn <= 200; ++turn) {
    // x and y stay square to each other and of length 1 at any turn, so just the rounding changes
    // between rings.
    const VekMathVector x(std::cos(turn), std::sin(turn) * 0.6, std::sin(turn) * 0.8),
        y(-std::sin(turn), std::cos(turn) * 0.6, std::cos(turn) * 0.8);
    const VekMathPoint centre(500, -300, 20 * turn);
    VekProjectionPtCrvCx2 op(model.factory, model.newest, centre + 20 * y, MakeRing(model.factory, centre, x, y, 12),
                             nullptr);
    op.Run();
    // A foot at a joint belongs to both arcs that meet there and must not be counted twice.
    EXPECT_EQ(op.GetNumberOfPoints(), 2) << turn;
  }
}

// What was found before a run is stopped is not all there is.
TEST(PointsOnCurves, StoppedRunsHaveNoResults) {
  TestModel model;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i < 20; ++i) {
    const double row[] = {5. * i, i % 2 ? 10. : 0., 0};
    points.AddPoint(row);
  }
  VekProjectionPtCrvCx2 op(model.factory, model.newest, VekMathPoint(50, 5, 0), model.factory->CreateSpline(points),
                           nullptr);
  // Static, because a lambda without captures can still use them.
  static int asked, stopsAt;
  // The limit is out of reach, so the first run finishes and merely counts how often it is asked.
  asked = 0, stopsAt = 1 << 30;
  op.EnableInterrupt([](int, int) -> unsigned char { return ++asked >= stopsAt; });
  op.Run();
  EXPECT_GT(op.GetNumberOfPoints(), 5);
  // Stops the second run at the last question of the first, when nearly all the work is done.
  // stopsAt has to take the count before it is set to 0.
  stopsAt = asked, asked = 0;
  EXPECT_THROW(op.Run(), VekError::ThrowSmartPtr);
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
}

// A search that compares each foot with all others takes minutes.
TEST(PointsOnCurves, FeetOnAllTurnsOfALongSpiral) {
  const auto measure = [](int turns) {
    const TestModel m;
    constexpr int kSides = 12;
    const int points = turns * kSides + 1;
    VekMathSetOfPoints corners(points);
    std::vector<double> knots;
    for (int i = 0; i < points; ++i) {
      // The radius grows by 0.01 a turn, so neighbouring turns are hardly apart. Around the middle
      // of each side there is one foot.
      const double angle = (i + 0.5) * VekPI / 6, radius = 100 + 0.01 * i / kSides;
      corners.Set(i, VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0));
      knots.push_back(i);
    }
    const VekCurve* const spiral = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr);
    const std::unique_ptr<VekProjectionPtCrv> feet(
        VekCreateProjection(m.factory, m.newest, VekMathPoint(), spiral, spiral->GetLimits(), nullptr, VekSkillUnrun));
    // Only the search is timed: VekSkillUnrun leaves it undone at creation.
    const double time = TimeOf([&] { feet->Run(); });
    EXPECT_EQ(feet->GetNumberOfPoints(), points - 1);
    return time;
  };
  // Four times the turns take about 4 times as long when the work grows with the number of feet,
  // which leaves room below 10.
  EXPECT_TRUE(GrowsWithin(10, measure, 5000, 20000));  // 16, when each foot is compared with all others
}
