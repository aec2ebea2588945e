// Thousands of places, and curves over thousands of patches.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <functional>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLinearX.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTrigonometricX.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurveEquation.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// A shaft with ribs is cut along its axis: its outline appears twice, from end to end.
TEST(ManySolutions, LongCurvesAreWhole) {
  TestModel model;
  constexpr int kRibs = 3000;
  VekMathSetOfPointsND outline(3);
  for (int i = 0; i <= kRibs; ++i) {
    const double place[] = {i % 2 ? 10.3 : 9.7, 0, double(i)};
    outline.AddPoint(place);
  }
  VekCurve* const profile = model.factory->CreateSpline(outline);
  const VekSurface *const shaft = model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(),
                                                                         0, 6.283185307179586),
                          *const cut = model.factory->CreatePlane(
                              VekMathPlane(VekMathPoint(0, 1, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> sections(
      VekCreateIntersection(model.factory, model.newest, shaft, cut, VekSkillRunNow));
  int count = 0;
  for (; sections->NextCurve(); ++count) {
    const VekEdgeCurve* const curve = sections->GetEdgeCurve();
    const VekMathPoint ends[] = {curve->EvalPoint(curve->GetStartLimit()), curve->EvalPoint(curve->GetEndLimit())};
    EXPECT_NEAR(std::fabs(ends[0][2] - ends[1][2]), kRibs, 1e-3);
  }
  EXPECT_EQ(count, 2);
}

// Each wave of a corrugated sheet comes within the resolution of a plate, but for the first and the last one, which
// swing out and cross it.
TEST(ManySolutions, EachWaveTouches) {
  TestModel model;
  constexpr int kWaves = 100;
  VekMathSetOfPointsND waves(3);
  for (int i = 0; i <= 2 * kWaves; ++i) {
    const double place[] = {double(i), 0, i % 2 ? -2e-4 : -1};
    waves.AddPoint(place);
  }
  VekCurve* const profile = model.factory->CreateSpline(waves);
  const VekSurface* const sheet =
      model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 10);
  VekPlane* const plate = model.factory->CreatePlane(VekMathPlane());
  plate->SetLimits(VekSurLimits(-5, -5, 2 * kWaves + 5, 15, plate->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> contacts(
      VekCreateIntersection(model.factory, model.newest, sheet, plate, VekSkillRunNow));
  std::set<long> touched;
  while (contacts->NextCurve()) {
    const VekEdgeCurve* const line = contacts->GetEdgeCurve();
    touched.insert(std::lround(line->EvalPoint(line->GetStartLimit())[0]));
  }
  for (int i = 3; i < 2 * kWaves - 2; i += 2) EXPECT_EQ(touched.count(i), 1u) << i;
}

// Hills and hollows like the squares of a chessboard meet the plain along all lines of the board. Each line passes
// dozens of crossings.
TEST(ManySolutions, LinesGoOnThroughAllCrossings) {
  TestModel model;
  constexpr int kPatches = 48, kSquares = 40, kPoles = kPatches + 3;
  std::vector<double> knots, places;
  for (int i = 0; i <= kPatches; ++i) knots.push_back(i);
  for (int i = 0; i < kPoles; ++i) {
    double sum = 0;
    for (int k = i - 2; k <= i; ++k) sum += std::clamp(k, 0, kPatches);
    places.push_back(sum / 3);
  }
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int k = 0; k < kPoles; ++k) poles(i, k) = VekMathPoint(places[i], places[k], (i + k) % 2 ? 1 : -1);
  VekNurbsSurface* const board =
      model.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, knots), 0, poles, nullptr);
  constexpr double kFirst = 3.75;  // the squares at the borders are uneven
  board->SetLimits(VekSurLimits(kFirst, kFirst, kFirst + kSquares, kFirst + kSquares, board->GetParamReference()));
  VekPlane* const plain = model.factory->CreatePlane(VekMathPlane());
  plain->SetLimits(VekSurLimits(0, 0, kPatches, kPatches, plain->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> lines(
      VekCreateIntersection(model.factory, model.newest, board, plain, VekSkillRunNow));
  double length = 0;
  while (lines->NextCurve()) {
    const VekEdgeCurve* const line = lines->GetEdgeCurve();
    length += line->EvalPoint(line->GetStartLimit()).DistanceTo(line->EvalPoint(line->GetEndLimit()));
  }
  EXPECT_NEAR(length, 2 * kSquares * kSquares, 0.1);
}

// A wire winds in and out of a pipe.
TEST(ManySolutions, AreAllTold) {
  TestModel model;
  constexpr int kCrossings = 45000;
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= kCrossings; ++i) {
    const double place[] = {i % 2 ? 11. : 9., 0, 0.1 * i};
    places.AddPoint(place);
  }
  const std::unique_ptr<VekIntersectionCrvSur> crossings(VekCreateIntersection(
      model.factory, model.newest, model.factory->CreateSpline(places),
      model.factory->CreateCylinder(VekMathAxis(), 10, 0, 0.1 * kCrossings, -3, 3), VekSkillRunNow));
  EXPECT_EQ(crossings->GetNumberOfPoints(), kCrossings);
}

// Searches that compare each place with all others take minutes.
TEST(ManySolutions, TakeTimeInProportionToTheirNumber) {
  TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  constexpr int kLines = 30000, kTurn = 9;
  const auto draw = [&](const std::function<VekMathPoint2D(int)>& corner) {
    std::vector<double> knots, corners;
    for (int i = 0; i <= kLines; ++i) {
      const VekMathPoint2D at = corner(i);
      knots.push_back(i), corners.push_back(at.GetX()), corners.push_back(at.GetY());
    }
    return model.factory->CreatePNurbs(MakeKnots(1, knots), 0, corners.data(), nullptr, plane);
  };
  const auto start = std::chrono::steady_clock::now();

  const VekPCurve* const saws[] = {draw([](int i) { return VekMathPoint2D(i, i % 2 ? 1 : -1); }),
                                   draw([](int i) { return VekMathPoint2D(i, i % 2 ? -1 : 1); })};
  const std::unique_ptr<VekIntersectionPCrvPCrv> crossings(
      VekCreateIntersection(model.factory, model.newest, saws[0], saws[1], VekSkillRunNow));
  EXPECT_EQ(crossings->GetNumberOfPoints(), kLines);

  const VekPCurve* const curls = draw([](int i) {
    const double angle = i * 6.283185307179586 / kTurn;
    return VekMathPoint2D(0.2 * i + 1.5 * std::cos(angle), 1.5 * std::sin(angle));
  });
  VekAutoIntersectionPCrv loops(model.factory, model.newest, curls, curls->GetLimits());
  loops.Run();
  EXPECT_GE(loops.GetNumberOfSelfIntersection(), kLines / kTurn - 1);

  // A battlement on a line: they share the stretches between the merlons.
  VekMathSetOfPoints corners(4 * kLines);
  std::vector<double> knots;
  for (int i = 0; i < 4 * kLines; ++i) corners.Set(i, VekMathPoint(i, i % 4 < 2 ? 0 : 1, 0)), knots.push_back(2 * i);
  const std::unique_ptr<VekIntersectionCrvCrv> stretches(VekCreateIntersection(
      model.factory, model.newest, model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr),
      model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(4 * kLines, 0, 0)), VekSkillRunNow));
  EXPECT_EQ(stretches->GetNumberOfCurves(), kLines);

  // Each of these curves is a single arc, however many waves it has.
  constexpr int kWaves = 10000;
  const VekMathLinearX along(1, 0);
  const auto makeWaves = [&](double a, double b) {
    const VekMathTrigonometricX across(a, b, 0, 3.141592653589793, VekGetDefaultTolerance());
    return model.factory->CreatePCurveEquation(&along, &across, 0, kWaves, 0, kWaves, plane);
  };
  const std::unique_ptr<VekIntersectionPCrvPCrv> waves(
      VekCreateIntersection(model.factory, model.newest, makeWaves(1, 0), makeWaves(0, 1), VekSkillRunNow));
  EXPECT_EQ(waves->GetNumberOfPoints(), kWaves);

  constexpr double kMostSeconds = 30;  // 6 are enough
  EXPECT_LT(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(), kMostSeconds);
}

// A folded roof stands on the floor between its folds. When each region or stretch is compared with all others, they
// take more than a minute.
TEST(ManySolutions, RegionsAndStretchesAreNotComparedWithAllOthers) {
  const TestModel model;
  const auto makeOutline = [&](int folds) {
    std::vector<double> knots;
    std::vector<VekMathPoint> corners;
    for (int i = 0; i < folds; ++i)
      for (const auto& [x, z] : {std::pair{0, 0}, {8, 0}, {10, 6}, {18, 6}})
        corners.emplace_back(20 * i + x, 0, z), knots.push_back(20 * i + x);
    return model.factory->CreateNurbsCurve(
        MakeKnots(1, knots), 0, VekMathSetOfPoints(corners.data(), static_cast<int>(corners.size())), nullptr);
  };
  constexpr int kRegions = 6000, kStretches = 20000;
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-5, -5, 20 * kStretches + 5, 15, floor->GetParamReference()));
  VekCurve* const outline = makeOutline(kRegions);
  const VekSurface* const roof =
      model.factory->CreateTabulatedCylinder(outline, outline->GetLimits(), VekMathDirection(0, 1, 0), 0, 10);

  const std::clock_t start = std::clock();
  const std::unique_ptr<VekIntersectionSurSur> regions(
      VekCreateIntersection(model.factory, model.newest, roof, floor, VekSkillRunNow));
  EXPECT_EQ(regions->GetNumberOfSurfaces(), kRegions);
  const std::unique_ptr<VekIntersectionCrvSur> stretches(
      VekCreateIntersection(model.factory, model.newest, makeOutline(kStretches), floor, VekSkillRunNow));
  EXPECT_EQ(stretches->GetNumberOfCurves(), kStretches);
  constexpr int kMostSeconds = 30;  // 2 are enough
  EXPECT_LT(std::clock() - start, kMostSeconds * CLOCKS_PER_SEC);
}
