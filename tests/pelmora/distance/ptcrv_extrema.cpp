// Nearest, farthest and all locally extreme places of a curve as seen from a point.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "MakeRing.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinMaxPtCrv.h"

namespace {

using Extrema = VekDistanceMinMaxPtCrv;
constexpr double kPi = std::numbers::pi;

// Natures are 1 for the global minimum, 2 for a local minimum, 3 for a local maximum and 4 for the
// global maximum. The place is a curve parameter.
struct Expected {
  int nature;
  double distance, place;
};

// Runs the operator, which returns 0 when it has solutions, and compares its three parallel lists
// with the expected rows in the order given: by nature first, so that minima precede maxima.
void Check(Extrema& op, const std::vector<Expected>& expected, const std::string& what) {
  EXPECT_EQ(op.Run(), 0) << what;
  VekRawColldouble distances, places;
  VekRawCollint natures;
  op.GetDistances(distances), op.GetParamValues(places), op.GetExtremumTypes(natures);
  // The lists must be equally long before the loop indexes them. A failure here leaves only this
  // helper, and the calling test goes on with its next case.
  ASSERT_EQ(distances.Size(), static_cast<int>(expected.size())) << what;
  for (int i = 1; i <= distances.Size(); ++i) {
    // The lists of the operator count from 1, the vector from 0.
    const Expected& one = expected[static_cast<size_t>(i - 1)];
    EXPECT_EQ(natures[i], one.nature) << what << " " << i;
    EXPECT_NEAR(distances[i], one.distance, 1e-9) << what << " " << i;
    // Places are compared more loosely than distances because a distance hardly changes near a
    // smooth extremum. At distance 4 from a line, a shift of 1e-5 along it changes the distance by
    // about 1e-11.
    EXPECT_NEAR(places[i], one.place, 1e-5) << what << " " << i;
  }
}

// From (0, 0) over (10, 0) and (10, 10) to (0, 10), a corner each.
struct Corners {
  // Degree 1 with four poles takes 4 + 1 + 1 = 6 knots, which the multiplicities 2, 1, 1, 2 add up
  // to. Knots are 10 apart and so are the poles, so a parameter is the length along the path: 14
  // is the point (10, 4).
  Corners() : knots(1), poles(4) {
    const double values[] = {0, 10, 20, 30};
    const int multiplicities[] = {2, 1, 1, 2};
    knots.SetNonUniformKnotVector(1, 4, values, multiplicities);
    const double x[] = {0, 10, 10, 0}, y[] = {0, 0, 10, 10};
    for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(x[i], y[i], 0);
  }
  VekKnotVector knots;
  VekMathSetOfPoints poles;
};

}  // namespace

TEST(PointCurveExtrema, LinesCirclesAndCorners) {
  TestModel model;
  const VekCurve* line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0));
  const VekCurve* round = model.factory->CreateCircle(10, VekMathPlane(), 0, 2 * kPi);
  const VekCurve* quarter = model.factory->CreateCircle(10, VekMathPlane(), 0, kPi / 2);
  const Corners corners;
  const VekCurve* path = model.factory->CreateNurbsCurve(corners.knots, 0, corners.poles, nullptr);
  // An end is listed only where it is a global extremum. From (7, 4) the start of the path is the
  // root of 65 away, farther than both corners, yet missing, because the other end is farther
  // still with the root of 85. When a global maximum is asked for, one place is told even if
  // several are equally far, while equally near ends are both listed. Parameters of the circle are
  // lengths, so a quarter turn at radius 10 is at 5 * kPi.
  const struct {
    const char* what;
    const VekCurve* curve;
    VekMathPoint point;
    unsigned mode;
    std::vector<Expected> expected;
  } cases[] = {
      {"line", line, {3, 4, 0}, Extrema::LocalExtrema, {{1, 4, 3}, {4, std::hypot(7, 4), 10}}},
      {"line, both ends as far", line, {5, 4, 0}, Extrema::GlobalMaximum, {{4, std::hypot(5, 4), 10}}},
      {"circle", round, {0, 3, 0}, Extrema::LocalExtrema, {{1, 7, 5 * kPi}, {4, 13, 15 * kPi}}},
      {"circle, nearest at the seam", round, {3, 0, 0}, Extrema::LocalMinima, {{1, 7, 0}, {1, 7, 20 * kPi}}},
      {"circle, from its axis", round, {0, 0, 10}, Extrema::GlobalMaximum, {{4, std::sqrt(200), 0}}},
      {"arc, farthest at an end", quarter, {2, 1, 0}, Extrema::GlobalMaximum, {{4, std::hypot(2, 9), 5 * kPi}}},
      {"arc, farthest inside", quarter, {-3, -3, 0}, Extrema::GlobalMaximum, {{4, 10 + std::sqrt(18), 2.5 * kPi}}},
      {"path, nearest to a corner", path, {12, -1, 0}, Extrema::LocalMinima, {{1, std::sqrt(5), 10}}},
      {"path, from inside",
       path,
       {7, 4, 0},
       Extrema::LocalExtrema,
       {{1, 3, 14}, {2, 4, 7}, {2, 6, 23}, {3, 5, 10}, {3, std::sqrt(45), 20}, {4, std::sqrt(85), 30}}},
      {"path, nearest at both ends",
       path,
       {-1, 5, 0},
       Extrema::LocalMinima,
       {{1, std::sqrt(26), 30}, {1, std::sqrt(26), 0}, {2, 11, 15}}},
  };
  for (const auto& one : cases) {
    Extrema op(model.factory, model.newest, one.point, one.curve, one.curve->GetLimits(), one.mode);
    Check(op, one.expected, one.what);
    // Only the path is a NURBS curve that the multi-form is built from here. It has to give the
    // same extrema in the same order as the curve itself.
    if (one.curve != path) continue;
    const VekFrFNurbsMultiForm form(path, nullptr, VekGetDefaultTolerance());
    Extrema onForm(model.factory, model.newest, one.point, &form, one.mode);
    Check(onForm, one.expected, std::string(one.what) + ", as multi-form");
  }
  Extrema near(model.factory, model.newest, VekMathPoint(3, 4, 0), line, line->GetLimits(), Extrema::LocalExtrema);
  // The limit drops extrema beyond it: the minimum at 4 stays, the far end at about 8.06 goes. The
  // operator is then run again with another limit, and the new run must replace the old results.
  near.SetMaxDistance(5);
  Check(near, {{1, 4, 3}}, "with a maximum distance");
  near.SetMaxDistance(3);
  // With limit 3 even the nearest place, 4 away, is too far. Run then returns 1 instead of 0 and
  // there is no solution.
  EXPECT_EQ(near.Run(), 1);
  EXPECT_FALSE(near.IsSolution());
}

// A bow and an ellipse, from a point between two equal ends. Wherever the drawing lies, the same end is the farthest.
TEST(PointCurveExtrema, TellTheSameOneOfTwoEquallyFarPlaces) {
  const TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  for (int radius = 10; radius < 20; ++radius) {
    // Holds the places found with the drawing at the origin. The shift 0 has to come first in the
    // loop below, since the other shifts are compared with it.
    double first[2] = {};
    for (const int by : {0, 10, 1000}) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      const VekMathPlane plane(at, x, y);
      const VekCurve* const curves[] = {model.factory->CreateCircle(radius, plane, 0, kPi),
                                        model.factory->CreateEllipse(2 * radius, radius, plane, 1, 1 + 2 * kPi)};
      for (const int i : {0, 1}) {
        // The bow is seen from 3 above the middle between its ends, so both ends are equally far,
        // the root of radius * radius + 9, and its top only radius - 3. The ellipse is seen from
        // its centre, with both ends of its long axis 2 * radius away. Its limits start at 1, so
        // neither of these lies at the seam.
        Extrema op(model.factory, model.newest, at + y * (i ? 0 : 3), curves[i], curves[i]->GetLimits(),
                   Extrema::GlobalMaximum);
        op.Run();
        VekRawColldouble places;
        op.GetParamValues(places);
        ASSERT_EQ(places.Size(), 1);
        if (by == 0) first[i] = places[1];
        EXPECT_NEAR(places[1], first[i], 1e-5) << i << " " << radius << " " << by;
      }
    }
  }
}

// The farthest place of a ring lies where two arcs meet. Rounding may let the distance fall again before it.
TEST(PointCurveExtrema, AFarthestPlaceIsNoNearestOne) {
  const TestModel model;
  for (int turn = 1; turn <= 200; ++turn) {
    // Both directions have length 1 and are perpendicular, because 0.36 + 0.64 = 1. Each turn
    // tilts the ring anew, and the moving centre changes the rounding as well.
    const VekMathVector x(std::cos(turn), std::sin(turn) * 0.6, std::sin(turn) * 0.8),
        y(-std::sin(turn), std::cos(turn) * 0.6, std::cos(turn) * 0.8);
    const VekMathPoint centre(500, -300, 20 * turn);
    const VekCurve* const ring = MakeRing(model.factory, centre, x, y, 12);
    // Seen from a point in its plane but not at its centre, a ring has one nearest place. A second
    // minimum would be a dip caused by rounding beside the farthest place.
    Extrema op(model.factory, model.newest, centre + 20 * y, ring, ring->GetLimits(), Extrema::LocalMinima);
    op.Run();
    VekRawColldouble distances;
    op.GetDistances(distances);
    EXPECT_EQ(distances.Size(), 1) << turn;
  }
}

// Every extremum of a dense row of distances has a solution beside it, every solution is better than its neighbours.
// Far up and down a screw the distance only grows.
TEST(PointCurveExtrema, StayTheSameHoweverLongAScrewIs) {
  TestModel m;
  const VekCurve* const screw = m.factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 5, 0, 12);
  for (const unsigned mode : {Extrema::GlobalMinimum, Extrema::LocalMinima, Extrema::LocalMaxima}) {
    VekRawColldouble distances[2];
    for (const int i : {0, 1}) {
      // Both ranges reach equally far to either side of parameter 0 and contain the stretch near
      // the point. The longer one is 5e8 times as long, so a search that visited every turn would
      // not end in useful time.
      const double end = i == 0 ? 2e3 : 1e12;
      Extrema op(m.factory, m.newest, VekMathPoint(1, 2, 13), screw, {-end, end, screw->GetParamReference()}, mode);
      op.Run();
      op.GetDistances(distances[i]);
    }
    // Equal counts also keep the loop below from reading past the shorter list.
    ASSERT_EQ(distances[0].Size(), distances[1].Size()) << mode;
    // Among local maxima, a far end is the global one.
    for (int i = 1; i < distances[0].Size(); ++i) EXPECT_NEAR(distances[0][i], distances[1][i], 1e-6) << mode;
  }
}

TEST(PointCurveExtrema, AgreeWithDenseSampling) {
  const int n = RunLength(3);
  TestModel model;
  // The run length is the seed too, so another length tries other curves, while the same length
  // repeats the same ones.
  RandomCurves random(model.factory, static_cast<unsigned>(n));
  int tried = 0, lost = 0, wrong = 0;
  for (const std::string& kind : RandomCurves::Kinds())
    for (int i = 0; i < n && IsWanted(kind); ++i) {
      const VekCurve* curve = random.Make(kind);
      const VekMathPoint point = random.Point(1.5);
      const VekCrvLimits limits = curve->GetLimits();
      Extrema op(model.factory, model.newest, point, curve, limits, Extrema::LocalExtrema);
      EXPECT_EQ(op.Run(), 0) << kind;
      VekRawColldouble distances, places;
      VekRawCollint natures;
      op.GetDistances(distances), op.GetParamValues(places), op.GetExtremumTypes(natures);
      const double low = limits.GetLowParam(), high = limits.GetHighParam();
      constexpr int kSteps = 5000;
      const double step = (high - low) / kSteps;
      const auto measure = [&](double t) { return curve->EvalPoint(curve->CreateParam(t)).DistanceTo(point); };
      std::vector<double> row;
      for (int k = 0; k <= kSteps; ++k) row.push_back(measure(low + k * step));
      const int before = lost + wrong;
      // Distances are multiplied by the sign, so a maximum becomes a minimum and one set of
      // comparisons serves both. With -1, the distances 3 and 8 become -3 and -8, and the farthest
      // place has the smallest value.
      for (const int sign : {1, -1}) {  // minima, maxima
        const auto isOfKind = [&](int rank) { return (natures[rank] <= Extrema::IsLocalMinimum) == (sign == 1); };
        // If no global solution turns up, found stays infinite and the comparison with best counts
        // as lost.
        double best = HUGE_VAL, found = HUGE_VAL;
        for (const double value : row) best = std::min(best, sign * value);
        for (int rank = 1; rank <= places.Size(); ++rank) {
          if (!isOfKind(rank)) continue;
          const double value = sign * distances[rank], t = places[rank];
          if (natures[rank] == Extrema::IsGlobalMinimum || natures[rank] == Extrema::IsGlobalMaximum) found = value;
          // A solution is right if its place gives its distance and the curve a thousandth of a
          // step to either side is not better by more than 1e-7. The sides are clamped to the
          // limits, so a solution at an end is compared with itself there.
          bool isRight = std::fabs(measure(t) - distances[rank]) < 1e-7;
          for (const double beside : {std::max(low, t - 1e-3 * step), std::min(high, t + 1e-3 * step)})
            isRight = isRight && sign * measure(beside) > value - 1e-7;
          wrong += !isRight;
        }
        // Written as a negation so that a distance that is not a number counts as a miss too.
        lost += !(found <= best + 1e-7);
        Extrema alone(model.factory, model.newest, point, curve, limits,
                      sign == 1 ? Extrema::GlobalMinimum : Extrema::GlobalMaximum);
        EXPECT_EQ(alone.Run(), 0);
        // Asked for the global extremum alone, the operator must give the distance it gave among
        // all extrema, and its parameter must lead to that distance.
        wrong += !(std::fabs(sign * alone.GetDistance() - found) < 1e-7) ||
                 !(std::fabs(measure(alone.GetParam().GetParam()) - alone.GetDistance()) < 1e-7);
        for (size_t k = 1; k < kSteps; ++k) {
          // The smaller of the two rises to the neighbouring samples. It is positive only where
          // the sample is better than both, and anything below 1e-7 is taken for rounding on a
          // flat stretch. Both end samples are left out, as an end need not be listed unless it is
          // a global extremum.
          const double rise = std::min(sign * (row[k - 1] - row[k]), sign * (row[k + 1] - row[k]));
          if (rise < 1e-7) continue;
          bool isFound = false;
          for (int rank = 1; rank <= places.Size(); ++rank)
            isFound = isFound || (isOfKind(rank) && std::fabs(places[rank] - low - double(k) * step) < 1.01 * step);
          // The true extremum lies between the two neighbours of the sample, so within one step of
          // it. The extra hundredth allows for rounding.
          lost += !isFound;
        }
      }
      ++tried;
      // The counters run on over all curves, so comparing with the value before tells which curve
      // added a miss.
      EXPECT_EQ(lost + wrong, before) << kind << " " << i;
    }
  if (n > 10) std::printf("tried %d, lost %d, wrong %d\n", tried, lost, wrong);
}

TEST(PointCurveExtrema, AreRecordedAndCompared) {
  for (const bool isForm : {false, true})
    CheckReplay("VekDistanceMinMaxPtCrv", [&](bool first) {
      TestModel model;
      const Corners corners;
      const VekCurve* path = model.factory->CreateNurbsCurve(corners.knots, 0, corners.poles, nullptr);
      const VekFrFNurbsMultiForm form(path, nullptr, VekGetDefaultTolerance());
      // The two values of first move the point from x = 7 to x = 6, so the inputs differ in just
      // one coordinate. The model and the curve are built anew in each call.
      const VekMathPoint point(first ? 7 : 6, 4, 1);
      if (isForm) {
        // Both constructors are covered, the one for a multi-form and the one for a curve with
        // limits, on the same path and point.
        Extrema op(model.factory, model.newest, point, &form, Extrema::LocalExtrema);
        EXPECT_EQ(op.Run(), 0);
      } else {
        Extrema op(model.factory, model.newest, point, path, path->GetLimits(), Extrema::LocalExtrema);
        EXPECT_EQ(op.Run(), 0);
      }
    });
}
