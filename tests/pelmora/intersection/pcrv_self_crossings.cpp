// Where a curve on a surface crosses or touches itself.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTrigonometricX.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"

namespace {

using Pairs = std::vector<std::array<double, 2>>;

// The plane is created in its member initializer. That works because the base class, which holds
// the factory, is built before the members.
struct Model : TestModel {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  // The curve is u = size * (t^2 - 1), v = size * (t^3 - t), so t = -1 and t = 1 both give (0, 0)
  // and the loop lies between them. It reaches u = -size at t = 0, so size also sets how big the
  // loop is.
  const VekPCurve* Folium(double size = 10, VekSurface* on = nullptr) {  // through one point at -1 and 1
    const double x[] = {-size, 0, size}, y[] = {0, -size, 0, size};
    const VekMathPolynomX fx(2, x), fy(3, y);
    return factory->CreatePCurveEquation(&fx, &fy, -1.5, 1.5, -1.5, 1.5, on ? on : plane);
  }
};

// Runs the operator and reads out its whole list. Each solution is reached by a Next call before
// it is read, and is written straight into the new last element. The old content is dropped, so a
// vector can be used again.
void Find(VekAutoIntersectionPCrv& op, Pairs& pairs) {
  op.Run();
  pairs.clear();
  for (op.BeginningSelfIntersection(); op.NextSelfIntersection();)
    pairs.emplace_back(), op.GetSelfIntersection(pairs.back().data());
}

// Searches the curve between its own limits, for tests that need the pairs alone and not the
// operator.
Pairs Find(Model& m, const VekPCurve* curve) {
  VekCrvLimits limits;
  curve->GetLimits(limits);
  VekAutoIntersectionPCrv op(m.factory, m.newest, curve, limits);
  Pairs pairs;
  Find(op, pairs);
  return pairs;
}

// Crossings of a chain of chords with itself.
size_t CountByChords(const VekPCurve* curve, int n) {
  // Works in the parameters of the surface, apart from the operator under test: n + 1 evenly
  // spaced points give n chords, and each pair of chords that are not neighbours is tested.
  std::vector<std::array<double, 2>> p;
  const double from = curve->GetStartLimit().GetParam(), to = curve->GetEndLimit().GetParam();
  for (int i = 0; i <= n; ++i) {
    VekSurParam at;
    curve->EvalUV(curve->CreateParam(from + (to - from) * i / n), VekCrvEvalCommand::EvalPoint, &at);
    p.push_back({at.GetParamU(), at.GetParamV()});
  }
  // The sign of the cross product tells on which side of the line from a to b the point c lies.
  // Zero counts as the right side, so a path that crosses a chord exactly at one of its own points
  // is counted once and not twice.
  const auto side = [&](size_t a, size_t b, size_t c) {
    return (p[b][0] - p[a][0]) * (p[c][1] - p[a][1]) - (p[b][1] - p[a][1]) * (p[c][0] - p[a][0]) > 0;
  };
  // Two chords cross when the ends of each lie on different sides of the other. The inner loop
  // starts at i + 2 because neighbours share a point. The work grows with the square of n.
  size_t count = 0;
  for (size_t i = 0; i + 1 < p.size(); ++i)
    for (size_t j = i + 2; j + 1 < p.size(); ++j)
      count += side(i, i + 1, j) != side(i, i + 1, j + 1) && side(j, j + 1, i) != side(j, j + 1, i + 1);
  return count;
}

}  // namespace

TEST(SelfCrossings, CutsOutTheLoop) {
  Model m;
  const VekPCurve* const curve = m.Folium();
  VekCrvLimits limits;
  curve->GetLimits(limits);
  VekAutoIntersectionPCrv op(m.factory, m.newest, curve, limits);
  Pairs pairs;
  Find(op, pairs);
  ASSERT_EQ(pairs.size(), 1u);
  EXPECT_NEAR(pairs[0][0], -1, 1e-6);
  EXPECT_NEAR(pairs[0][1], 1, 1e-6);
  // Two pieces remain once the loop is cut out: -1.5 to -1 and 1 to 1.5. Piece i has its ends at 2
  // * i and 2 * i + 1 of the expected values.
  ASSERT_EQ(op.GetNumberOfCuttingLimits(), 2);
  const double expected[] = {-1.5, -1, 1, 1.5};
  op.BeginningCutout();
  for (int i = 0; op.NextCuttingLimits(); ++i) {
    VekCrvLimits rest;
    op.GetCuttingLimits(rest);
    VekCrvParam ends[2];
    rest.GetExtremities(ends[0], ends[1]);
    for (int k = 0; k < 2; ++k) EXPECT_NEAR(ends[k].GetParam(), expected[2 * i + k], 1e-6);
  }
}

// What counts is the size on the surface: here a thousandth of a parameter is a whole length.
TEST(SelfCrossings, SmallLoopsOfLongSurfaces) {
  Model m;
  // Corners 1000 apart over knots from -0.5 to 0.5 make one unit of the parameters 1000 long. The
  // first loop below is 2e-4 * 1000 = 0.2 long and must be found, the second is 2e-4 long and must
  // not.
  VekMathGridOfPoints poles(2, 2);
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) poles(i, k) = VekMathPoint(1000 * i, 1000 * k, 0);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {-0.5, 0.5}), MakeKnots(1, {-0.5, 0.5}), 0, poles, nullptr);
  EXPECT_EQ(Find(m, m.Folium(2e-4, sheet)).size(), 1u);
  EXPECT_EQ(Find(m, m.Folium(2e-7, sheet)).size(), 0u);
}

// A closing point is no crossing; a circle run through twice touches itself everywhere.
TEST(SelfCrossings, ClosedCurvesClose) {
  Model m;
  EXPECT_TRUE(Find(m, m.factory->CreatePCircle(10, m.plane->CreateParam(0, 0), 0, Vek2PI, m.plane)).empty());
  const VekMathTrigonometricX x(10, 0, 0, 1, VekGetDefaultTolerance()), y(0, 10, 0, 1, VekGetDefaultTolerance());
  // From 0 to 3 pi is one and a half turns, so what is run from 0 to pi is run again from 2 pi to
  // 3 pi. Such a stretch is told by its two ends, the pairs (0, 2 pi) and (pi, 3 pi).
  const Pairs twice = Find(m, m.factory->CreatePCurveEquation(&x, &y, 0, 3 * VekPI, 0, 3 * VekPI, m.plane));
  ASSERT_EQ(twice.size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_NEAR(twice[i][0], i ? VekPI : 0, 1e-4);
    EXPECT_NEAR(twice[i][1] - twice[i][0], Vek2PI, 1e-4);
  }
}

TEST(SelfCrossings, AgreeWithChords) {
  Model m;
  // A fixed seed gives the same curves each time, so the run number printed with a failure leads
  // back to its curve. A longer run begins with the same curves as a short one.
  std::mt19937 random(11);
  std::uniform_real_distribution<double> number(-50, 50);
  const int runs = std::getenv("PELMORA_LONG_RUN") ? std::atoi(std::getenv("PELMORA_LONG_RUN")) : 40;
  for (int run = 0; run < runs; ++run) {
    VekMathSetOfPointsND points(2);
    for (int i = 0, n = 3 + run % 12; i < n; ++i) {
      const double row[] = {number(random), number(random)};
      points.AddPoint(row);
    }
    const VekPCurve* const curve = m.factory->CreatePSpline(points, 0, 1, m.plane);
    const Pairs pairs = Find(m, curve);
    // Coarse chords can miss a small loop or a narrow crossing. Only when the counts differ are
    // ten times as many chords taken, at about a hundred times the work, and their count then
    // decides.
    size_t expected = CountByChords(curve, 700);
    if (pairs.size() != expected) expected = CountByChords(curve, 7000);
    EXPECT_EQ(pairs.size(), expected) << run;
    // A right count could still come with wrong places, so both parameters of each pair must also
    // give one point in space.
    for (const auto& pair : pairs) {
      VekMathPoint p[2];
      for (size_t k = 0; k < 2; ++k) p[k] = curve->EvalPoint(curve->CreateParam(pair[k]));
      EXPECT_LT(p[0].DistanceTo(p[1]), 1e-6) << run;
    }
  }
}

// A rose passes its middle with every petal, at even distances.
TEST(SelfCrossings, APlaceMayBePassedOften) {
  Model m;
  // With an odd number of petals the rose is complete after half a turn. Its radius is zero at i =
  // 24, 72, 120 and so on, 17 times in all, so the middle lies on given points. Each two passes
  // make a pair: 17 * 16 / 2 = 136. The closing point at i = 0 and i = 816 adds none.
  constexpr int kPetals = 17, kPoints = 48 * kPetals;
  VekMathSetOfPointsND places(2);
  std::vector<double> params;
  for (int i = 0; i <= kPoints; ++i) {
    const double angle = VekPI * i / kPoints, radius = 20 * std::cos(kPetals * angle),
                 uv[2] = {radius * std::cos(angle), radius * std::sin(angle)};
    places.AddPoint(uv), params.push_back(i);
  }
  EXPECT_EQ(Find(m, m.factory->CreatePSpline(places, 0, 1, m.plane, params.data())).size(),
            kPetals * (kPetals - 1) / 2);
}

TEST(SelfCrossings, AreReplayed) {
  CheckReplay("VekAutoIntersectionPCrv", [](bool isFirst) {
    Model m;
    // The two variants differ in their results: the folium has one crossing, the circle has none.
    Find(m, isFirst ? m.Folium() : m.factory->CreatePCircle(10, m.plane->CreateParam(0, 0), 0, Vek2PI, m.plane));
  });
}
