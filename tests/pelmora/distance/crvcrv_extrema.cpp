// Places where the distance between two curves is least or greatest among their neighbours.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathLinearX.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation2D.h"
#include "VekMathTrigonometricX.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/distance/VekDistanceMinMaxCrvCrv.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

struct Model : TestModel {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // The limits begin at 1 radian, so the seam of the circle does not fall on the x axis, where the
  // extrema of these tests stand.
  VekCurve* Circle(double radius, const VekMathPoint& centre) {
    return factory->CreateCircle(radius, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 1,
                                 1 + Vek2PI);
  }
  VekPCurve* CircleOnPlane(double radius, double u, double v) {
    return factory->CreatePCircle(radius, plane->CreateParam(u, v), 1, 1 + Vek2PI, plane);
  }
};

// The numbers GetExtremum writes for each of the two curves. A pair may have different ones:
// nearest along one curve and farthest along the other.
enum { kLeast, kGreatest, kConstant };

// Inner places of two curves where samples are nearer (sign 1) or farther (-1) than all eight around them, climbed to
// the top by evaluations alone. What is level there, at a corner or at an end is
// left out.
std::vector<std::array<double, 3>> FindExtremaDensely(const VekCurve* const curves[2], double sign, int n) {
  double low[2], high[2];
  std::vector<VekMathPoint> points[2];
  const auto at = [&](int i, double t) { return curves[i]->EvalPoint(curves[i]->CreateParam(t)); };
  for (int i = 0; i < 2; ++i) {
    // Each curve is evaluated at n + 1 evenly spaced parameters, once, before all pairs of samples
    // are compared.
    curves[i]->GetLimits().GetExtremities(low[i], high[i]);
    for (int k = 0; k <= n; ++k) points[i].push_back(at(i, low[i] + (high[i] - low[i]) * k / n));
  }
  // With the sign turned, a greatest distance becomes a least one, so everything below looks for
  // minima only.
  const auto sample = [&](int i, int k) { return sign * points[0][size_t(i)].DistanceTo(points[1][size_t(k)]); };
  std::vector<std::array<double, 3>> found;
  // The indices stay two away from either end, so all eight neighbours exist and none of them is
  // an end.
  for (int i = 2; i < n - 1; ++i)
    for (int k = 2; k < n - 1; ++k) {
      bool isBest = true;
      // The numbers 0 to 8 run through a field of three by three: way / 3 - 1 is the step on the
      // first curve, way % 3 - 1 that on the second. 4 is the place itself and is passed over. The
      // comparison is strict, so equal neighbours rule a place out.
      for (int way = 0; way < 9 && isBest; ++way)
        isBest = way == 4 || sample(i, k) < sample(i + way / 3 - 1, k + way % 3 - 1);
      if (!isBest) continue;
      const double step[2] = {(high[0] - low[0]) / n, (high[1] - low[1]) / n};
      double t[2] = {low[0] + step[0] * i, low[1] + step[1] * k}, best = sample(i, k);
      const auto measure = [&](double a, double b) { return sign * at(0, a).DistanceTo(at(1, b)); };
      // Starts with half the distance between samples, moves to whatever is better and halves the
      // step only when nothing around is. It ends once the step is below a billionth of that
      // distance.
      for (double share = 0.5; share > 1e-9;) {
        bool isBetter = false;
        for (int way = 0; way < 9; ++way) {
          const double a = t[0] + (way / 3 - 1) * share * step[0], b = t[1] + (way % 3 - 1) * share * step[1];
          if (const double value = measure(a, b); value < best) best = value, t[0] = a, t[1] = b, isBetter = true;
        }
        if (!isBetter) share *= 0.5;
      }
      bool isLevel = false, isInside = true;
      // Sixteen places round the result, 0.3 of a sample away, must all be worse by at least 1e-6.
      // Along parallel curves some of them are not, and the place is dropped.
      for (int way = 0; way < 16; ++way)
        isLevel = isLevel || measure(t[0] + 0.3 * step[0] * std::cos(way * VekPI / 8),
                                     t[1] + 0.3 * step[1] * std::sin(way * VekPI / 8)) < best + 1e-6;
      // The climb may have drifted towards an end. What comes within one sample of it is no inner
      // place.
      for (int c = 0; c < 2; ++c) isInside = isInside && t[c] > low[c] + step[c] && t[c] < high[c] - step[c];
      // At a corner the distance rises at once, not as a square.
      bool isCorner = false;
      for (int way = 0; way < 4; ++way) {
        // The four values are one step back and forth on the first curve, then on the second.
        const double a = way < 2 ? step[0] * (2 * way - 1) : 0, b = way < 2 ? 0 : step[1] * (2 * way - 5);
        // The rise is taken at a thousandth and at a hundredth of a sample. A square grows a
        // hundredfold between them, a ratio of 0.01, and a corner tenfold, a ratio of 0.1. The
        // limit of 0.05 lies between, and 1e-9 allows for rounding.
        const double near = measure(t[0] + 1e-3 * a, t[1] + 1e-3 * b) - best;
        isCorner = isCorner || near > 0.05 * (measure(t[0] + 1e-2 * a, t[1] + 1e-2 * b) - best) + 1e-9;
      }
      // Multiplying by the sign once more gives back the plain distance.
      if (isInside && !isLevel && !isCorner) found.push_back({t[0], t[1], sign * best});
    }
  return found;
}

}  // namespace

TEST(DistanceExtrema, AreThoseThatADenseSearchFinds) {
  const int n = RunLength(1);
  int missed = 0, tried = 0;
  const std::vector<std::string>& kinds = RandomCurves::Kinds();
  // The seed is made from the two kinds, so a pair gets the same curves whichever other pairs are
  // tried.
  const auto compare = [&](size_t i, size_t k, int runs) {
    TestModel m;
    RandomCurves random(m.factory, static_cast<unsigned>(1000 * i + k));
    for (int run = 0; run < runs; ++run) {
      const VekCurve* const curves[2] = {random.Make(kinds[i]), random.Make(kinds[k])};
      const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
          CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, curves[0], curves[1]));
      op->Run();
      // Only one direction is checked: what the dense search finds must be among the extrema. The
      // operation may well tell more, since level places, corners and ends were left out.
      for (const double sign : {1., -1.})
        for (const auto& [s, t, distance] : FindExtremaDensely(curves, sign, 60)) {
          ++tried;
          bool isFound = false;
          VekCrvParam first, second;
          double own;
          // Distance and place must both fit, the distance to 1e-4 and the place on the first
          // curve to 0.1. Places are compared in space, so it does not matter which parameter a
          // closed curve uses at its seam.
          for (op->BeginningExtremum(); op->NextExtremum() && !isFound;)
            isFound = op->GetExtremum(first, second, own) && std::fabs(own - distance) < 1e-4 &&
                      curves[0]->EvalPoint(first).DistanceTo(curves[0]->EvalPoint(curves[0]->CreateParam(s))) < 0.1;
          if (isFound) continue;
          ++missed;
          // The failure is recorded and the loop goes on, so that one run lists all misses.
          ADD_FAILURE() << kinds[i] << ", " << kinds[k] << " " << run << " sign " << sign << " at " << s << ", " << t
                        << ": " << distance << " of " << op->GetNumberOfExtrema();
        }
    }
  };
  const auto find = [&](const char* kind) {
    return static_cast<size_t>(std::find(kinds.begin(), kinds.end(), kind) - kinds.begin());
  };
  compare(find("circle"), find("p-circle on offset"), std::max(n, 30));  // these bend inside their arcs
  // A longer run tries each pair of kinds once. The short one takes each seventh partner,
  // beginning with the kind itself: i, i + 7, i + 14 and so on. The partner starts at i, as the
  // pair was already met the other way round.
  for (size_t i = 0; i < kinds.size(); ++i)
    for (size_t k = i; k<kinds.size(); k += n> 1 ? 1 : 7) compare(i, k, n);
  if (n > 1) std::printf("%d of %d missed\n", missed, tried);
}

// Two circles in one plane, 30 apart, radii 10 and 4: the line of centres meets them in four pairs.
TEST(DistanceExtrema, OfCirclesStandOnTheLineOfCentres) {
  Model m;
  VekMathTransformation2D shift;
  // No turning, only a shift by 30 in the first parameter. It moves the second circle, which is
  // created about the origin, to where the other version has it.
  const double coefficients[6] = {1, 0, 0, 1, 30, 0};
  shift.SetCoef(coefficients);
  // The same arrangement twice, as curves in space and as curves on a plane with a shift. Both
  // must give the same four pairs.
  const std::unique_ptr<VekDistanceExtremaCrvCrv> ops[] = {
      std::unique_ptr<VekDistanceExtremaCrvCrv>(CreateVekDistanceExtremaCrvCrv(
          m.factory, m.newest, m.Circle(10, VekMathPoint()), m.Circle(4, VekMathPoint(30, 0, 0)))),
      std::unique_ptr<VekDistanceExtremaCrvCrv>(CreateVekDistanceExtremaPCrvPCrv(
          m.factory, m.newest, m.CircleOnPlane(10, 0, 0), m.CircleOnPlane(4, 0, 0), &shift))};
  for (const auto& op : ops) {
    op->Run();
    ASSERT_EQ(op->GetNumberOfExtrema(), 4);
    // The pairs are 30 apart, less or more the radii: 30 - 10 - 4, 30 - 10 + 4, 30 + 10 - 4 and 30
    // + 10 + 4.
    std::vector<double> left = {16, 24, 36, 44};
    op->BeginningExtremum();
    VekCrvParam first, second;
    double distance;
    // BeginningExtremum stands before the first one, so there is nothing to get until NextExtremum
    // has been called.
    EXPECT_FALSE(op->GetExtremum(first, second, distance));
    while (op->NextExtremum()) {
      int types[2];
      ASSERT_TRUE(op->GetExtremum(first, second, distance, &types[0], &types[1]));
      const auto found =
          std::find_if(left.begin(), left.end(), [&](double d) { return std::fabs(d - distance) < 1e-7; });
      ASSERT_NE(found, left.end()) << distance;
      // Only 16 is a least distance along both circles, and only 44 a greatest along both. 24 and
      // 36 are neither, so no such pair of types may appear there.
      const bool isLeast = *found == 16, isGreatest = *found == 44;
      EXPECT_EQ(types[0] == kLeast && types[1] == kLeast, isLeast) << distance;
      EXPECT_EQ(types[0] == kGreatest && types[1] == kGreatest, isGreatest) << distance;
      // A distance that was found is taken out, so telling it a second time fails the search
      // above.
      left.erase(found);
    }
    // The result 0 stands for success here.
    EXPECT_EQ(op->GetMaxDistance(first, second, distance), 0);
    EXPECT_NEAR(distance, 44, 1e-7);
  }
}

// They come in the order of the first curve, not as the search finds them.
TEST(DistanceExtrema, ComeAlongTheFirstCurve) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  // All lengths grow with s, so the order is checked in two sizes, and for eight ellipses of
  // different width.
  for (const double s : {1., 10.})
    for (int a = 12; a < 20; ++a) {
      const TestModel model(s);
      const VekCurve* const ellipse =
          model.factory->CreateEllipse(a * s, 8 * s, VekMathPlane(VekMathPoint(), x, y), 0, Vek2PI);
      const VekCurve* const line =
          model.factory->CreateLine(VekMathPoint(-40 * s, 3 * s, 5 * s), VekMathPoint(40 * s, 3 * s, 5 * s));
      const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
          CreateVekDistanceExtremaCrvCrv(model.factory, model.newest, ellipse, line));
      op->Run();
      // With fewer extrema there would be hardly any order to check.
      EXPECT_GT(op->GetNumberOfExtrema(), 2);
      VekCrvParam on[2];
      double distance, last = 0;
      for (op->BeginningExtremum(); op->NextExtremum(); last = on[0].GetParam()) {
        op->GetExtremum(on[0], on[1], distance);
        // Each one is compared with the parameter of the one before. The small allowance lets two
        // stand at the same place of the ellipse.
        EXPECT_GE(on[0].GetParam(), last - 1e-6) << s << " " << a;
      }
    }
}

TEST(DistanceExtrema, StandWhereTheyDoHoweverFarLimitsReach) {
  Model m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 3, 7), VekMathPoint(100, 3, 7));
  VekCurve* const circle = m.Circle(10, VekMathPoint());
  const VekMathPlane plane(VekMathPoint(60, 3, -33), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  VekCurve* const ellipse = m.factory->CreateEllipse(50, 10, plane, 0, Vek2PI);
  VekCurve* const beside = m.factory->CreateLine(VekMathPoint(0, 13, 7), VekMathPoint(100, 13, 7));
  // Across the circle the squared distance is (10 sin t - 3)^2 + 49. It is extreme where cos t = 0
  // and where sin t = 0.3, two places each, which makes four. For the ellipse it is 100 (sin t -
  // 1)^2 + 1600, and both conditions meet at the top, so only two are left.
  const std::tuple<VekCurve*, VekCurve*, int> pairs[] = {{line, circle, 4}, {beside, ellipse, 2}};
  for (const auto& [first, second, count] : pairs)
    for (const double far : {1e3, 1e12}) {
      const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
          CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, first, second));
      // These limits go far beyond the line from 0 to 100, and on the closed curves they are
      // longer than a whole turn. Neither may add places, and at 1e12 rounding must not lose one.
      op->SetLimits(VekCrvLimits(-far, far, first->GetParamReference()),
                    VekCrvLimits(-far, far, second->GetParamReference()));
      op->Run();
      EXPECT_EQ(op->GetNumberOfExtrema(), count) << far;
    }
}

TEST(DistanceExtrema, StandInLimitsGivenFromTheirHighEnd) {
  Model m;
  // The lines cross at right angles, 3 apart, so there is a single extremum, inside both of them.
  const VekCurve* const lines[2] = {m.factory->CreateLine(VekMathPoint(-5, 0, 0), VekMathPoint(5, 0, 0)),
                                    m.factory->CreateLine(VekMathPoint(0, -5, 3), VekMathPoint(0, 5, 3))};
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
      CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, lines[0], lines[1]));
  // The high end is given first. The operation has to cope with limits in this order.
  op->SetLimits(VekCrvLimits(lines[0]->GetEndLimit(), lines[0]->GetStartLimit()),
                VekCrvLimits(lines[1]->GetEndLimit(), lines[1]->GetStartLimit()));
  op->Run();
  EXPECT_EQ(op->GetNumberOfExtrema(), 1);
}

// A screw passes a line that crosses its axis twice a turn, until it is so far away that the distance only grows.
TEST(DistanceExtrema, AreCompleteOnLongScrews) {
  Model m;
  constexpr double kRadius = 20, kPitch = 15, kAside = 3, kStep = 1e-3;
  VekCurve* const screw = m.factory->CreateHelix(VekMathAxis(), VekMathPoint(kRadius, 0, 0), kPitch, 0, 12);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, kAside, 0), VekMathPoint(100, kAside, 0));
  for (const double end : {1e3, 1e12}) {
    int expected = 0;
    double before = 0;
    // Counts the expected places independently of the operation. The angle is the parameter
    // divided by the radius, cut off at 200: from about 81 radians on the rise along the axis
    // outweighs all else, and no further extremum follows.
    for (double angle = -std::min(end / kRadius, 200.); angle < std::min(end / kRadius, 200.); angle += kStep) {
      // Half the derivative of the squared distance, (20 sin a - 3)^2 plus the square of the
      // height, where the nearest point on the endless line has already been taken.
      const double slope = (kRadius * std::sin(angle) - kAside) * kRadius * std::cos(angle) +
                           kPitch * kPitch / (Vek2PI * Vek2PI) * angle;
      // A change of sign between two steps is an extremum. The first step has 0 before it and
      // counts nothing.
      expected += slope * before < 0, before = slope;
    }
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
        CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, screw, line));
    op->SetLimits(VekCrvLimits(-end, end, screw->GetParamReference()),
                  VekCrvLimits(-end, end, line->GetParamReference()));
    op->Run();
    EXPECT_EQ(op->GetNumberOfExtrema(), expected) << end;
  }
  // A line along a spring is nearest and farthest on each turn.
  constexpr int kTurns = 2000;
  // The spring starts and ends a quarter turn away from the side of the line, so no extremum falls
  // on an end. The line reaches 10 beyond the spring both ways. Each turn then gives one nearest
  // and one farthest place, 4000 in all.
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(
      m.factory, m.newest,
      m.factory->CreateHelix(VekMathAxis(), VekMathPoint(kRadius, 0, 0), 1, VekPI / 2, Vek2PI * kTurns + VekPI / 2),
      m.factory->CreateLine(VekMathPoint(30, 0, -10), VekMathPoint(30, 0, kTurns + 10))));
  op->Run();
  EXPECT_EQ(op->GetNumberOfExtrema(), 2 * kTurns);
}

// Two springs beside each other are farthest apart once for each pair of turns.
TEST(DistanceExtrema, AreCompleteBetweenSpringsBesideEachOther) {
  Model m;
  constexpr int kTurns = 6;
  // Two equal springs of six turns, whose axes are parallel. The second one is moved by 0.5 in x
  // and in y.
  const auto create = [&](double aside) {
    const VekMathAxis axis(VekMathPoint(aside, aside, 0), {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    return m.factory->CreateHelix(axis, VekMathPoint(20 + aside, aside, 0), 5, 0, Vek2PI * kTurns);
  };
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
      CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, create(0), create(0.5)));
  op->Run();
  VekCrvParam first, second;
  double distance;
  int types[2], greatest = 0;
  // Only pairs that are farthest along both springs count. Six turns against six turns make 36 of
  // them.
  for (op->BeginningExtremum(); op->NextExtremum();)
    greatest += op->GetExtremum(first, second, distance, &types[0], &types[1]) && types[0] == kGreatest &&
                types[1] == kGreatest;
  EXPECT_EQ(greatest, kTurns * kTurns);
}

// A formula with thousands of waves is a single arc, and their crests are equally near at even steps. To compare each
// of them with all others takes minutes.
TEST(DistanceExtrema, AreCompleteOnLongWaves) {
  const auto measure = [](int waves) {
    const TestModel m;
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
    const VekMathLinearX along(1, 0);
    const VekMathTrigonometricX across(0, 4, 0, VekPI / 10, VekGetDefaultTolerance());
    // The formula has a period of 20, so a length of 10 holds half of one, with a single crest or
    // trough. The number of extrema therefore equals waves.
    const double length = 10 * waves;
    VekCurve *const wave = m.factory->CreatePCurveEquation(&along, &across, 0, length, 0, length, plane),
                    *const line = m.factory->CreateLine(VekMathPoint(-5, 7, 0), VekMathPoint(length + 5, 7, 0));
    const std::unique_ptr<VekDistanceExtremaCrvCrv> extrema(
        CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, wave, line));
    const double time = TimeOf([&] { extrema->Run(); });
    EXPECT_EQ(extrema->GetNumberOfExtrema(), waves);
    // The second operation is asked for local minima only. Those are the crests, which rise to 4
    // towards the line at 7, and there is one for every two half periods.
    VekDistanceMinMaxCrvCrv crests(m.factory, m.newest, wave, wave->GetLimits(), line, line->GetLimits(),
                                   VekDistanceMinMaxCrvCrv::LocalMinima);
    const double timeOfCrests = TimeOf([&] { crests.Run(); });
    VekRawColldouble distances;
    crests.GetDistances(distances);
    EXPECT_EQ(distances.Size(), waves / 2);
    return time + timeOfCrests;
  };
  // The size grows fourfold. Time in proportion to it grows by 4, and comparing all pairs by 16,
  // so the limit of 10 tells them apart.
  EXPECT_TRUE(GrowsWithin(10, measure, 7500, 30000));  // 16, when each place is compared with all others
}

// Parameters from 0 to 1 of a long wire are no lengths, but those of the spring beside it are.
TEST(DistanceExtrema, DoNotDependOnThePaceOfParameters) {
  Model m;
  VekCurve* const spring = m.factory->CreateHelix(VekMathAxis(), VekMathPoint(10, 0, 0), 5, 0, 3 * Vek2PI);
  VekMathSetOfPoints poles(5);
  const VekMathPoint bends[] = {{20, 20, 10}, {-15, 15, 0}, {20, 0, 10}, {10, 10, -10}, {-5, 5, 15}};
  for (int i = 0; i < 5; ++i) poles.Set(i, bends[i]);
  std::vector<int> counts;
  // The knots are scaled and the poles are kept. Both curves have the same shape, but one runs
  // through its parameters a hundred times as fast. Only the two counts are compared, not a known
  // number.
  for (const double end : {100., 1.}) {
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(
        m.factory, m.newest, m.factory->CreateNurbsCurve(MakeKnots(2, {0, end / 3, end / 1.5, end}), 0, poles, nullptr),
        spring));
    op->Run();
    counts.push_back(op->GetNumberOfExtrema());
  }
  EXPECT_EQ(counts[0], counts[1]);
}

// Close to the touch the curves run nearly side by side. The other places must not be lost over it.
TEST(DistanceExtrema, StandBesideATouchOfAnyOrder) {
  Model m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(-5, 0, 0), VekMathPoint(105, 0, 0));
  for (const int degree : {3, 4, 5}) {
    VekMathSetOfPoints points(degree + 1);
    // Only the last pole but one is raised. With evenly spaced poles x is 100 t, and the height is
    // 60 * degree * t^(degree - 1) * (1 - t). This touches the line at t = 0, more closely the
    // higher the degree, and crosses it at t = 1.
    for (int i = 0; i <= degree; ++i) points.Set(i, VekMathPoint(100. * i / degree, i == degree - 1 ? 60 : 0, 0));
    // The derivative of that height vanishes at 1 - 1 / degree. For degree 3 this is 2/3, with a
    // height of about 26.67.
    const double top = 1 - 1. / degree;
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(
        m.factory, m.newest, line, m.factory->CreateNurbsCurve(MakeKnots(degree, {0, 100}), 0, points, nullptr)));
    op->Run();
    std::vector<double> found;
    VekCrvParam first, second;
    double distance;
    for (op->BeginningExtremum(); op->NextExtremum();)
      if (op->GetExtremum(first, second, distance)) found.push_back(distance);
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found.size(), 3u) << degree;  // the touch, the crossing and the top
    EXPECT_NEAR(found[1], 0, 1e-6) << degree;
    EXPECT_NEAR(found[2], 60 * degree * std::pow(top, degree - 1) * (1 - top), 1e-6) << degree;
  }
}

// Both touches stand at a quarter of the parameters, where the search halves its boxes.
TEST(DistanceExtrema, StandAtBothTouchesOfACircleInAnEllipse) {
  Model m;
  for (int turn = 0; turn < 20; ++turn) {
    // A unit vector for any turn. The second direction is made square to it by a cross product, so
    // the same figure is met with different rounding each time.
    const VekMathVector x(std::cos(turn), std::sin(turn) * std::cos(2 * turn), std::sin(turn) * std::sin(2 * turn));
    const VekMathPlane plane(VekMathPoint(turn, 3 * turn, 0), x, VekMathDirection(x ^ VekMathVector(1, 2, 3)));
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
        CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, m.factory->CreateCircle(7, plane),
                                       m.factory->CreateEllipse(20 + turn, 7, plane, 0, Vek2PI)));
    op->Run();
    int touches = 0;
    VekCrvParam first, second;
    double distance;
    for (op->BeginningExtremum(); op->NextExtremum();)
      touches += op->GetExtremum(first, second, distance) && distance < 1e-3;
    EXPECT_EQ(touches, 2) << turn;
  }
}

// The distance hardly varies about a circle round a centre of curvature: rounding must not hide the places there.
TEST(DistanceExtrema, StandAboutCentresOfCurvature) {
  Model m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  // At the lower end of the small axis the radius of curvature is 10^2 / 5 = 20. From y = -10 this
  // leads to y = 10, where the circle below has its centre. The two planes are 5 apart.
  VekCurve* const ellipse = m.factory->CreateEllipse(10, 5, VekMathPlane(VekMathPoint(5, -5, -10), x, y), 0, Vek2PI);
  VekCurve* const circle = m.factory->CreateCircle(5, VekMathPlane(VekMathPoint(5, 10, -5), x, y), 0, 1.5 * VekPI);
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
      CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, ellipse, circle));
  op->Run();
  EXPECT_EQ(op->GetNumberOfExtrema(), 4);
}

// A line through a circle, square to its plane: seen from the line, the place across the circle is as much a least
// distance along the line as it is a greatest one round the circle.
TEST(DistanceExtrema, AreOfTheSameKindWhereverTheyStand) {
  Model m;
  for (int turn = 0; turn < 20; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    // The directions are of unit length and square to each other for any two angles, so each turn
    // has the same figure in another position.
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint centre(3.7 * turn, -8.3 * turn, 5.9 * turn);
    VekCurve* const circle = m.factory->CreateCircle(10, VekMathPlane(centre, x, y));
    // The line meets the circle at the end of its first direction and runs square to its plane, 20
    // to either side.
    VekCurve* const line = m.factory->CreateLine(centre + 10 * x - 20 * z, centre + 10 * x + 20 * z);
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
        CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, circle, line));
    op->Run();
    VekCrvParam first, second;
    double distance;
    int types[2], across = 0;
    for (op->BeginningExtremum(); op->NextExtremum();) {
      // Leaves out what stands where line and circle meet. The place across lies a whole diameter
      // away, 20, and is the only one expected above 19.
      if (!op->GetExtremum(first, second, distance, &types[0], &types[1]) || distance < 19) continue;
      EXPECT_EQ(types[0], kLeast) << turn;
      EXPECT_EQ(types[1], kGreatest) << turn;
      ++across;
    }
    EXPECT_EQ(across, 1) << turn;
  }
}

// Each of two equal circles passes the centre of the other one: there both second derivatives are 0, but not the mixed
// one. One of the circles has a knot at that place.
TEST(DistanceExtrema, StandOnCirclesThroughTheCentreOfEachOther) {
  Model m;
  constexpr double kRadius = 250;
  std::vector<double> poles, weights;
  for (int i = 0; i <= 8; ++i) {
    // Nine poles of a full circle of degree 2: the even ones lie on it, the odd ones at the
    // corners of the square around it, sqrt(2) times as far out and with the inverse of that as
    // weight.
    const double angle = i * VekPI / 4, out = i % 2 ? std::sqrt(2.0) : 1;
    poles.push_back(kRadius * out * std::cos(angle)), poles.push_back(kRadius * out * std::sin(angle));
    weights.push_back(1 / out);
  }
  // The inner knots are double. The one at 12.5 belongs to the third pole, at a quarter turn,
  // which is where this circle passes the centre of the other.
  VekPCurve* const free = m.factory->CreatePNurbs(MakeKnots(2, {0, 12.5, 25, 37.5, 50}, {2, 2, 2}), 1, poles.data(),
                                                  weights.data(), m.plane);
  VekPCurve* const circle = m.factory->CreatePCircle(kRadius, m.plane->CreateParam(0, kRadius), m.plane);
  // Finds the limits from angles by way of points. The parameters of the free curve are not
  // angles, so they cannot be written down directly.
  const auto limit = [](const VekPCurve* curve, double y, double from, double to) {
    VekCrvParam ends[2];
    curve->InvertPoint(VekMathPoint(kRadius * std::cos(from), y + kRadius * std::sin(from), 0), ends[0]);
    curve->InvertPoint(VekMathPoint(kRadius * std::cos(to), y + kRadius * std::sin(to), 0), ends[1]);
    return VekCrvLimits(ends[0], ends[1]);
  };
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
      CreateVekDistanceExtremaPCrvPCrv(m.factory, m.newest, circle, free));
  // Both stretches end where the circles cross, and the middle of each is the centre of the other
  // circle. These two middles are one radius apart, the largest distance expected.
  op->SetLimits(limit(circle, kRadius, 7 * VekPI / 6, 11 * VekPI / 6), limit(free, 0, VekPI / 6, 5 * VekPI / 6));
  op->Run();
  VekCrvParam first, second;
  double distance, largest = 0;
  for (op->BeginningExtremum(); op->NextExtremum();)
    if (op->GetExtremum(first, second, distance)) largest = std::max(largest, distance);
  EXPECT_NEAR(largest, kRadius, 1e-6);
}

// A spline that waves by a ten-thousandth about a circle: each place where its radius is extreme is one on the near and
// one on the far side of a coaxial circle.
// Each place of a coaxial circle has a nearest and a farthest one on the other: two lines of pairs, side by side.
TEST(DistanceExtrema, OfCoaxialCirclesAreTheLeastAndTheGreatestDistance) {
  Model m;
  VekCurve* const above = m.Circle(9, VekMathPoint(0, 0, 4));
  // Half a circle and a whole one: the number of lines of pairs must not depend on whether the
  // curve is closed.
  for (const double end : {VekPI, Vek2PI}) {
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
        CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, m.factory->CreateCircle(9, VekMathPlane(), 0, end), above));
    op->Run();
    std::vector<double> distances;
    VekCrvParam first, second;
    double distance;
    for (op->BeginningExtremum(); op->NextExtremum(); distances.push_back(distance))
      ASSERT_TRUE(op->GetExtremum(first, second, distance));
    std::sort(distances.begin(), distances.end());
    // The height of 4 is the least distance, and straight across it is hypot(18, 4), about 18.44.
    // Each line of such pairs is told once.
    ASSERT_EQ(distances.size(), 2u) << end;
    EXPECT_NEAR(distances[0], 4, 1e-7);
    EXPECT_NEAR(distances[1], std::hypot(18, 4), 1e-7);
  }
}

TEST(DistanceExtrema, StandInPairsAboutACurveThatIsNearlyACoaxialCircle) {
  Model m;
  constexpr int kArcs = 40;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= kArcs; ++i) {
    // The radius has five crests and five troughs in a turn. The shift of 0.3 moves them away from
    // the points where the spline begins and ends.
    const double a = Vek2PI * i / kArcs, radius = 20 + 1e-4 * std::cos(5 * a - 0.3),
                 row[3] = {radius * std::cos(a), radius * std::sin(a), 0};
    points.AddPoint(row);
  }
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(
      m.factory, m.newest, m.Circle(25, VekMathPoint()), m.factory->CreateSpline(points)));
  op->Run();
  VekCrvParam first, second;
  double distance;
  int near = 0, far = 0;
  // Seen from the circle of radius 25, the near side of the spline is about 5 away and the far
  // side about 45, so 20 separates them.
  for (op->BeginningExtremum(); op->NextExtremum();)
    if (op->GetExtremum(first, second, distance)) ++(distance < 20 ? near : far);
  // Ten extreme radii give at least ten places on the near side. The spline may have more of its
  // own, but each needs its counterpart on the far side.
  EXPECT_GE(near, 10);
  EXPECT_EQ(near, far);
}

// The circle stands around the middle node of the spline: the arcs on both sides find the same two pairs there. Far
// from the origin they round differently.
TEST(DistanceExtrema, AreToldOnceWhereArcsMeet) {
  Model model;
  const VekMathPoint centre(500000, -300000, 200000);
  for (int k = 0; k < 40; ++k) {
    SCOPED_TRACE(k);
    VekMathSetOfPointsND places(3);
    for (int i = -2; i <= 2; ++i) {
      // The middle point is the same for all k, 10 below the centre and in the plane of the
      // circle. The slopes differ: k % 5 sets the swing in y and k / 5, a whole number, the rise
      // in z, so forty different splines pass it.
      const double place[] = {centre[0] + 10 * i, centre[1] + (k % 5 + 1) * (std::abs(i) == 2 ? i : -i),
                              centre[2] - 10 + k / 5 * i};
      places.AddPoint(place);
    }
    // The circle stands square to the x axis, and its radius grows from 20 to 59. The limits keep
    // its seam away from the node.
    const VekCurve* const circle = model.factory->CreateCircle(
        20 + k, VekMathPlane(centre, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 1, 1 + Vek2PI);
    const std::unique_ptr<VekDistanceExtremaCrvCrv> extremes(
        CreateVekDistanceExtremaCrvCrv(model.factory, model.newest, circle, model.factory->CreateSpline(places)));
    extremes->Run();
    std::vector<std::array<double, 2>> found;
    VekCrvParam on[2];
    double distance;
    for (extremes->BeginningExtremum(); extremes->NextExtremum();) {
      extremes->GetExtremum(on[0], on[1], distance);
      // A pair told twice, once by each arc, would have nearly equal parameters on both curves.
      for (const auto& [first, second] : found)
        EXPECT_GT(std::hypot(first - on[0].GetParam(), second - on[1].GetParam()), 1e-3);
      found.push_back({on[0].GetParam(), on[1].GetParam()});
    }
    EXPECT_GE(found.size(), 2u);
  }
}

// Its diameter changes by a millionth between joints and middles of arcs, and is extreme at both.
TEST(DistanceExtrema, StandAtEachJointAcrossARoundCurve) {
  constexpr int kPoles = 201;
  std::vector<double> knots, poles;
  // 199 simple knots make 198 arcs, and of degree 3 these need 201 poles.
  for (int i = 0; i + 2 < kPoles; ++i) knots.push_back(i);
  for (int i = 0; i < kPoles; ++i) {
    // The last pole falls on the first, so a step of one knot is a two-hundredth of a turn.
    const double angle = Vek2PI * i / (kPoles - 1);
    poles.insert(poles.end(), {100 * std::cos(angle), 100 * std::sin(angle)});
  }
  const Model m;
  VekPCurve* const ring = m.factory->CreatePNurbs(MakeKnots(3, knots), 0, poles.data(), nullptr, m.plane);
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
      CreateVekDistanceExtremaPCrvPCrv(m.factory, m.newest, ring, ring, nullptr));
  // The curve is measured against itself. A hundred knots are half a turn, so the two stretches
  // face each other across the ring.
  op->SetLimits(VekCrvLimits(45, 55, ring->GetParamReference()), VekCrvLimits(145, 155, ring->GetParamReference()));
  op->Run();
  std::vector<double> found;
  VekCrvParam first, second;
  double distance;
  for (op->BeginningExtremum(); op->NextExtremum();)
    if (op->GetExtremum(first, second, distance)) found.push_back(first.GetParam());
  std::sort(found.begin(), found.end());
  // From 45 to 55 there are eleven joints and ten middles between them, half a knot apart.
  ASSERT_EQ(found.size(), 21u);
  for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], 45 + 0.5 * static_cast<double>(i), 1e-6);
}

TEST(DistanceExtrema, ABoundCanEndTheSearch) {
  Model m;
  for (const bool stops : {false, true}) {
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(
        m.factory, m.newest, m.Circle(10, VekMathPoint()), m.Circle(4, VekMathPoint(30, 0, 0))));
    // A bound of 0 is refused, one of 20 is accepted.
    EXPECT_FALSE(op->SetMaxDistance(0, 1));
    EXPECT_TRUE(op->SetMaxDistance(20, stops));
    op->Run();
    // The circles are up to 44 apart, so the bound is passed in either case. Only the flag decides
    // whether the search breaks off there or goes on to all four extrema.
    EXPECT_TRUE(op->IsMaxDistanceReached());
    EXPECT_EQ(op->IsStoppedAboveMaxDistance(), stops);
    EXPECT_EQ(op->GetNumberOfExtrema() == 4, !stops);
  }
}

// So callers can gather those of several stretches.
TEST(DistanceExtrema, ASecondRunAddsItsOwn) {
  Model m;
  VekCurve *const wheel = m.Circle(10, VekMathPoint()), *const other = m.Circle(4, VekMathPoint(30, 0, 0));
  const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, wheel, other));
  const VekCrvLimits onOther(6, 18, other->GetParamReference());  // the side towards the wheel
  int expected = 0;
  // On a radius of 10, parameters from 20 to 35 are angles from 2 to 3.5, with pi among them, and
  // 55 to 70 are 5.5 to 7, with a full turn among them. Each stretch holds one end of the line of
  // centres.
  for (const double from : {20., 55.}) {  // the far side of the wheel, and the near one
    op->SetLimits(VekCrvLimits(from, from + 15, wheel->GetParamReference()), onOther);
    op->Run();
    // The count grows by one with each run, since Run keeps what earlier runs have found.
    EXPECT_EQ(op->GetNumberOfExtrema(), ++expected);
  }
}

// Curves side by side have no farthest pair, yet callers ask how far they are apart.
TEST(DistanceExtrema, TellHowFarParallelCurvesAreApart) {
  Model m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(20, 0, 0));
  VekCurve* const beside = m.factory->CreateLine(VekMathPoint(-5, 3, 4), VekMathPoint(25, 3, 4));
  // The line is compared with itself, 0 apart, and with one that is hypot(3, 4) = 5 away.
  for (VekCurve* other : {line, beside}) {
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
        CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, line, other));
    // The second line begins at x = -5, so its parameters from 5 to 25 cover the same stretch as 0
    // to 20 on the first. The distance asked for is that between the lines, not the one from
    // corner to corner.
    op->SetLimits(line->GetLimits(),
                  VekCrvLimits(other->CreateParam(other == line ? 0 : 5), other->CreateParam(other == line ? 20 : 25)));
    op->Run();
    VekCrvParam first, second;
    // Starts at a value that no distance has, so an answer that was not written would show.
    double distance = -1;
    EXPECT_EQ(op->GetMaxDistance(first, second, distance), 0);
    EXPECT_NEAR(distance, other == line ? 0 : 5, 1e-9);
  }
}

TEST(DistanceExtrema, AreRecordedAndCompared) {
  for (const bool isOnPlane : {false, true})
    CheckReplay(isOnPlane ? "VekDistanceExtremaPCrvPCrvImp" : "VekDistanceExtremaCrvCrvImp", [&](bool first) {
      Model m;
      // The second circle stands at (30, 2) or at (31, 9), depending on the argument. Both are
      // farther from the origin than the radii together, 14, so there are four extrema either way.
      const double apart = first ? 30 : 31;
      const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
          isOnPlane ? CreateVekDistanceExtremaPCrvPCrv(m.factory, m.newest, m.CircleOnPlane(10, 0, 0),
                                                       m.CircleOnPlane(4, apart, first ? 2 : 9), nullptr)
                    : CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, m.Circle(10, VekMathPoint()),
                                                     m.Circle(4, VekMathPoint(apart, first ? 2 : 9, 0))));
      // The bound lies above the greatest distance, about 46, so it is part of the input without
      // cutting the search short.
      op->SetMaxDistance(100, 0);
      op->Run();
      EXPECT_EQ(op->GetNumberOfExtrema(), 4);
    });
}
