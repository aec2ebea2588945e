// Thousands of places, and curves over thousands of patches.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "MakeSine.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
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
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSetOfSurParams.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// A ring on a long thin rod may be marched in one step, all around. Where half a rod ends, it keeps near the bore for a
// while: that is no further point.
TEST(ManySolutions, LongRodsKeepTheirRings) {
  const VekMathVector x(2. / 3, -1. / 3, 2. / 3), y(2. / 3, 2. / 3, -1. / 3);
  const struct {
    VekMathAxis axis;
    double outline[3][2], radius, turn;
  } cases[] = {{VekMathAxis(), {{1, 0}, {2.5, 1500}, {3, 2000}}, 2, 6.283185307179586},
               {VekMathAxis(VekMathPoint(), x, y, x ^ y), {{4.5, 0}, {2, 2000}, {1, 3500}}, 2.25, 3.141592653589793}};
  for (const auto& [axis, outline, radius, turn] : cases) {
    TestModel model;
    VekMathSetOfPointsND places(3);
    for (const auto& [aside, up] : outline) {
      const VekMathPoint at = axis.GetOrigin() + aside * axis.GetFirstDirection() + up * axis.GetThirdDirection();
      const double place[] = {at[0], at[1], at[2]};
      places.AddPoint(place);
    }
    VekCurve* const profile = model.factory->CreateSpline(places);
    const VekSurface* const rod = model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, turn);
    const VekSurface* const bore = model.factory->CreateCylinder(axis, radius, -1, 4500, 0, 6.283185307179586);
    const std::unique_ptr<VekIntersectionSurSur> rings(
        VekCreateIntersection(model.factory, model.newest, rod, bore, VekSkillRunNow));
    EXPECT_EQ(rings->GetNumberOfCurves(), 1) << turn;
    EXPECT_EQ(rings->GetNumberOfPoints(), 0) << turn;
  }
}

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

// Each of these questions has n answers or places, or looks at n arcs.
namespace {

VekPCurve* Draw(const TestModel& model, VekPlane* plane, int n, const std::function<VekMathPoint2D(int)>& corner) {
  std::vector<double> knots, corners;
  for (int i = 0; i <= n; ++i) {
    const VekMathPoint2D at = corner(i);
    knots.push_back(i), corners.push_back(at.GetX()), corners.push_back(at.GetY());
  }
  return model.factory->CreatePNurbs(MakeKnots(1, knots), 0, corners.data(), nullptr, plane);
}

void CrossSaws(const TestModel& model, int n) {
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekPCurve* const saws[] = {Draw(model, plane, n, [](int i) { return VekMathPoint2D(i, i % 2 ? 1 : -1); }),
                                   Draw(model, plane, n, [](int i) { return VekMathPoint2D(i, i % 2 ? -1 : 1); })};
  const std::unique_ptr<VekIntersectionPCrvPCrv> crossings(
      VekCreateIntersection(model.factory, model.newest, saws[0], saws[1], VekSkillRunNow));
  EXPECT_EQ(crossings->GetNumberOfPoints(), n);
}

void FindLoops(const TestModel& model, int n) {
  constexpr int kTurn = 9;
  const VekPCurve* const curls = Draw(model, model.factory->CreatePlane(VekMathPlane()), n, [](int i) {
    const double angle = i * 6.283185307179586 / kTurn;
    return VekMathPoint2D(0.2 * i + 1.5 * std::cos(angle), 1.5 * std::sin(angle));
  });
  VekAutoIntersectionPCrv loops(model.factory, model.newest, curls, curls->GetLimits());
  loops.Run();
  EXPECT_GE(loops.GetNumberOfSelfIntersection(), n / kTurn - 1);
}

// A battlement on a line: they share the stretches between the merlons.
void ShareStretches(const TestModel& model, int n) {
  VekMathSetOfPoints corners(4 * n);
  std::vector<double> knots;
  for (int i = 0; i < 4 * n; ++i) corners.Set(i, VekMathPoint(i, i % 4 < 2 ? 0 : 1, 0)), knots.push_back(2 * i);
  const std::unique_ptr<VekIntersectionCrvCrv> stretches(VekCreateIntersection(
      model.factory, model.newest, model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr),
      model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(4 * n, 0, 0)), VekSkillRunNow));
  EXPECT_EQ(stretches->GetNumberOfCurves(), n);
}

// The spokes of a wheel meet its axle in one place, where the curve arrives again and again.
void PassOnePlace(const TestModel& model, int n) {
  VekMathSetOfPoints ends(2 * n);
  std::vector<double> rim;
  for (int i = 0; i < 2 * n; ++i) {
    const double angle = (i / 2 + 0.5) * 3.141592653589793 / n, radius = (i + i / 2) % 2 ? -n : n;
    ends.Set(i, VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0)), rim.push_back(1. * n * i);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> passes(VekCreateIntersection(
      model.factory, model.newest, model.factory->CreateNurbsCurve(MakeKnots(1, rim), 0, ends, nullptr),
      model.factory->CreateLine(VekMathPoint(0, 0, -5), VekMathPoint(0, 0, 5)), VekSkillRunNow));
  EXPECT_EQ(passes->GetNumberOfPoints(), n);
}

// Two flat coils wind into each other: the boxes of their arcs overlap by the million, but they never meet. Splines
// leave the way at their ends.
void WindCoils(const TestModel& model, int n) {
  constexpr int kArcs = 12;  // a turn
  VekCurve* coils[2];
  VekCrvLimits inner[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPointsND places(3);
    for (int i = 0; i <= n; ++i) {
      const double angle = i * 6.283185307179586 / kArcs + k * 3.141592653589793, radius = 200 + 5. * i / kArcs;
      const double place[] = {radius * std::cos(angle), radius * std::sin(angle), 0};
      places.AddPoint(place);
    }
    coils[k] = model.factory->CreateSpline(places);
    inner[k] = VekCrvLimits(coils[k]->CreateParam(0., kArcs), coils[k]->CreateParam(0., n - kArcs));
  }
  const std::unique_ptr<VekIntersectionCrvCrv> meetings(
      VekCreateIntersection(model.factory, model.newest, coils[0], coils[1], VekSkillUnrun));
  meetings->UseLimits(&inner[0], &inner[1]);
  meetings->Run();
  EXPECT_EQ(meetings->GetNumberOfPoints(), 0);
}

// A corrugated sheet, and a start on each of its lines on the floor.
void FollowStarts(const TestModel& model, int n) {
  VekMathSetOfPointsND waves(3);
  for (int i = 0; i <= n; ++i) {
    const double place[] = {double(i), 0, i % 2 ? 1. : -1.};
    waves.AddPoint(place);
  }
  VekCurve* const profile = model.factory->CreateSpline(waves);
  VekSurface* const sheet =
      model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 2);
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-5, -5, n + 5, 5, floor->GetParamReference()));
  VekSetOfSurParams starts[2];
  const std::unique_ptr<VekIntersectionCrvSur> crossings(
      VekCreateIntersection(model.factory, model.newest, profile, floor, VekSkillRunNow));
  while (crossings->NextPoint()) {
    VekSurParam onSheet;
    const VekMathPoint start = profile->EvalPoint(crossings->GetCurveParam()) + VekMathVector(0, 1, 0);
    sheet->InvertPoint(start, sheet->GetLimits(), onSheet);
    starts[0].Add(onSheet), starts[1].Add(floor->CreateParam(start[0], start[1]));
  }
  const std::unique_ptr<VekIntersectionSurSur> lines(
      VekCreateIntersectionWithInits(model.factory, model.newest, sheet, floor, VekSkillUnrun));
  lines->SetStartingPoints(starts[0], starts[1], nullptr, nullptr, 0);
  lines->Run();
  EXPECT_EQ(lines->GetNumberOfCurves(), n);
}

// A slope is cut into flat pieces, and its line on the floor passes all of them.
void PassPieces(const TestModel& model, int n) {
  std::vector<double> cuts;
  VekMathGridOfPoints corners(n + 1, 2);
  for (int i = 0; i <= n; ++i) {
    cuts.push_back(i);
    for (const int k : {0, 1}) corners(i, k) = VekMathPoint(i, k, k - 0.3);
  }
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-5, -5, n + 5, 5, floor->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> line(VekCreateIntersection(
      model.factory, model.newest,
      model.factory->CreateNurbsSurface(MakeKnots(1, cuts), MakeKnots(1, {0, 1}), 0, corners, nullptr), floor,
      VekSkillRunNow));
  EXPECT_EQ(line->GetNumberOfCurves(), 1);
}

// A curve of loops and its copy that part at their ends share all between. They cross in each loop, too.
void CompareLoops(const TestModel& model, int n) {
  VekCurve* curls[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPointsND places(3);
    for (int i = 0; i <= n; ++i) {
      const double angle = i * 0.5235987755982988, away = i == 0 || i == n ? 3 * k : 0,
                   place[] = {1.6 * angle - 3 * std::sin(angle), 3 * std::cos(angle) + away, 0};
      places.AddPoint(place);
    }
    curls[k] = model.factory->CreateSpline(places);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> meetings(
      VekCreateIntersection(model.factory, model.newest, curls[0], curls[1], VekSkillRunNow));
  EXPECT_EQ(meetings->GetNumberOfCurves(), 1);
}

// Square coils, whose slanted sides have boxes that hold those of all inner turns. In space and on the plane.
void WindSquares(const TestModel& model, int n) {
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekCurve* coils[2];
  for (const int k : {0, 1})
    coils[k] = Draw(model, plane, n, [k](int i) {
      const double angle = i * 1.5707963267948966 + k * 3.141592653589793, radius = 20 + 1.25 * i;
      return VekMathPoint2D(radius * std::cos(angle), radius * std::sin(angle));
    });
  for (const bool inSpace : {true, false}) {
    const std::unique_ptr<VekIntersectionCrvCrv> meetings(
        VekCreateIntersection(model.factory, model.newest, coils[0], coils[1], VekSkillUnrun));
    meetings->Force3DCompute(inSpace);
    meetings->Run();
    EXPECT_EQ(meetings->GetNumberOfPoints(), 0);
  }
}

// A polyline that runs to and fro over a line shares each of its sides with it, also when all of them lie at one place.
void RunToAndFro(const TestModel& model, int n) {
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  for (const int step : {0, 1}) {
    const VekCurve* const curves[] = {
        Draw(model, plane, n, [step](int i) { return VekMathPoint2D(step * i + (i % 2 ? 3 : 0), 0); }),
        model.factory->CreatePLine(plane->CreateParam(-5, 0), plane->CreateParam(n + 5, 0), plane)};
    for (const bool inSpace : {true, false}) {
      const std::unique_ptr<VekIntersectionCrvCrv> sides(
          VekCreateIntersection(model.factory, model.newest, curves[0], curves[1], VekSkillUnrun));
      sides->Force3DCompute(inSpace);
      sides->Run();
      EXPECT_EQ(sides->GetNumberOfCurves(), n);
    }
  }
}

// A polygon and its copy, which begins at the next corner, both go round three times.
void WindThreeTimes(const TestModel& model, int n) {
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekCurve* rings[2];
  for (const int k : {0, 1})
    rings[k] = Draw(model, plane, n, [n, k](int i) {
      const double angle = (i + k) % (n / 3) * 6.283185307179586 / (n / 3);
      return VekMathPoint2D(n * std::cos(angle), n * std::sin(angle));
    });
  const std::unique_ptr<VekIntersectionCrvCrv> turns(
      VekCreateIntersection(model.factory, model.newest, rings[0], rings[1], VekSkillRunNow));
  EXPECT_EQ(turns->GetNumberOfCurves(), 6);
}

// A copy runs fast and slow by turns over its sides.
void ShareAtOtherSpeeds(const TestModel& model, int n) {
  VekMathSetOfPoints corners(n + 1);
  VekCurve* copies[2];
  for (const int k : {0, 1}) {
    std::vector<double> knots = {0};
    for (int i = 0; i <= n; ++i) {
      corners.Set(i, VekMathPoint(i, i % 2, 0));
      if (i > 0) knots.push_back(knots.back() + (k == 0 ? 2 : 1 + 2 * (i % 2)));
    }
    copies[k] = model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr);
  }
  const std::unique_ptr<VekIntersectionCrvCrv> whole(
      VekCreateIntersection(model.factory, model.newest, copies[0], copies[1], VekSkillRunNow));
  EXPECT_EQ(whole->GetNumberOfCurves(), 1);
}

// A smooth sheet lies flat on the floor between its bumps.
void LieFlat(const TestModel& model, int n) {
  constexpr int kPatches = 4;  // one of them is flat
  std::vector<double> cuts;
  VekMathGridOfPoints poles(kPatches * n + 2, 2);
  for (int i = 0; i <= kPatches * n; ++i) cuts.push_back(i);
  for (int i = 0; i < kPatches * n + 2; ++i)
    for (const int k : {0, 1}) poles(i, k) = VekMathPoint(i, 5 * k, i % kPatches == 3 ? 1 : 0);
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-5, -5, kPatches * n + 5, 10, floor->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> areas(VekCreateIntersection(
      model.factory, model.newest,
      model.factory->CreateNurbsSurface(MakeKnots(2, cuts), MakeKnots(1, {0, 5}), 0, poles, nullptr), floor,
      VekSkillRunNow));
  EXPECT_EQ(areas->GetNumberOfSurfaces(), n);
}

// A wave lies on the corrugated sheet that was made from it.
void RunAlong(const TestModel& model, int n) {
  VekMathSetOfPointsND waves(3);
  for (int i = 0; i <= n; ++i) {
    const double place[] = {double(i), 0, i % 2 ? 1. : -1.};
    waves.AddPoint(place);
  }
  VekCurve* const profile = model.factory->CreateSpline(waves);
  const std::unique_ptr<VekIntersectionCrvSur> stretch(VekCreateIntersection(
      model.factory, model.newest, profile,
      model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), -1, 2),
      VekSkillRunNow));
  EXPECT_EQ(stretch->GetNumberOfCurves(), 1);
}

// Each of these curves is a single arc, however many waves it has.
void CrossFormulas(const TestModel& model, int n) {
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekMathLinearX along(1, 0);
  const auto makeWaves = [&](double a, double b) {
    const VekMathTrigonometricX across(a, b, 0, 3.141592653589793, VekGetDefaultTolerance());
    return model.factory->CreatePCurveEquation(&along, &across, 0, n, 0, n, plane);
  };
  const std::unique_ptr<VekIntersectionPCrvPCrv> waves(
      VekCreateIntersection(model.factory, model.newest, makeWaves(1, 0), makeWaves(0, 1), VekSkillRunNow));
  EXPECT_EQ(waves->GetNumberOfPoints(), n);
}

// A sheet that lies on the floor in the shape of a comb.
void LieAsComb(const TestModel& model, int n) {
  VekMathGridOfPoints poles(n + 1, 3);
  std::vector<double> cuts;
  for (int i = 0; i <= n; ++i) {
    cuts.push_back(10 * i);
    for (int k = 0; k < 3; ++k) poles(i, k) = VekMathPoint(10 * i, 10 * k, k == 2 && i % 4 > 1 ? 3 : 0);
  }
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, cuts), MakeKnots(1, {0, 10, 20}), 0, poles, nullptr);
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-20, -20, 10 * n + 20, 30, floor->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> comb(
      VekCreateIntersection(model.factory, model.newest, sheet, floor, VekSkillRunNow));
  ASSERT_TRUE(comb->NextSurface());
  short *senses, senseOnSheet, senseOnFloor;
  EXPECT_EQ(comb->GetSurfaceBoundaries(&senses, &senseOnSheet, &senseOnFloor).Size(), n + 2);
}

// A pipe lies in a folded sheet, and crosses each of its walls twice.
void CrossWalls(const TestModel& model, int n) {
  VekMathGridOfPoints corners(n + 1, 2);
  std::vector<double> knots;
  for (int i = 0; i <= n; ++i) {
    knots.push_back(i);
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint(10 * i, 100 * j - 50, i % 2);
  }
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 100}), 0, corners, nullptr);
  const VekMathAxis along(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0));
  VekSurface* const pipe = model.factory->CreateCylinder(along, 10, 5, 10 * n - 5, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, sheet, pipe, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 2 * n);
}

}  // namespace

// Searches that compare each place with all others take sixteen times as long for four times as many.
TEST(ManySolutions, TakeTimeInProportionToTheirNumber) {
  const struct {
    const char* what;
    void (*ask)(const TestModel& model, int n);
    int most;
  } questions[] = {
      {"walks", RunAlong, 12000},      {"loops", FindLoops, 30000},        {"stretches", ShareStretches, 10000},
      {"passes", PassOnePlace, 10000}, {"coils", WindCoils, 12000},        {"squares", WindSquares, 12000},
      {"copies", CompareLoops, 28000}, {"formulas", CrossFormulas, 10000}, {"starts", FollowStarts, 8000},
      {"pieces", PassPieces, 16000},   {"areas", LieFlat, 3000},           {"saws", CrossSaws, 30000},
      {"returns", RunToAndFro, 2000},  {"combs", LieAsComb, 2000},         {"speeds", ShareAtOtherSpeeds, 40000},
      {"turns", WindThreeTimes, 3000}, {"walls", CrossWalls, 2000}};
  for (const auto& [what, ask, most] : questions) {
    SCOPED_TRACE(what);
    const auto measure = [ask](int n) {
      const TestModel model;
      return TimeOf([&] { ask(model, n); });
    };
    EXPECT_TRUE(GrowsWithin(10, measure, most / 4, most));
  }
}

// None of these areas reaches a border of the sheet, so that only places inside lead to them.
TEST(ManySolutions, AllFlatAreasInsideASheetAreTold) {
  constexpr int kAreas = 6, kPoles = 8 * kAreas + 1;  // along each side
  const TestModel model;
  std::vector<double> cuts;
  for (int i = 0; i < kPoles - 2; ++i) cuts.push_back(i);
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int k = 0; k < kPoles; ++k) poles(i, k) = VekMathPoint(i, k, i % 8 % 7 && k % 8 % 7 ? 0 : 2);
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(3, cuts), MakeKnots(3, cuts), 0, poles, nullptr);
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-5, -5, kPoles + 5, kPoles + 5, floor->GetParamReference()));
  for (const bool isSheetFirst : {true, false}) {
    const std::unique_ptr<VekIntersectionSurSur> areas(
        isSheetFirst ? VekCreateIntersection(model.factory, model.newest, sheet, floor, VekSkillRunNow)
                     : VekCreateIntersection(model.factory, model.newest, floor, sheet, VekSkillRunNow));
    EXPECT_EQ(areas->GetNumberOfSurfaces(), kAreas * kAreas);
    EXPECT_EQ(areas->GetNumberOfCurves() + areas->GetNumberOfPoints(), 0);
  }
}

// Two borders of the sheet lie on the floor only where its flat areas end, and two come down to it beyond them.
TEST(ManySolutions, BordersTouchInOnePieceForEachFlatArea) {
  constexpr int kAreas = 5, kPoles = 8 * kAreas + 3;  // along each side
  const TestModel model;
  std::vector<double> cuts;
  for (int i = 0; i < kPoles - 2; ++i) cuts.push_back(i);
  const auto isRaised = [](int i) { return i > 0 && i < kPoles - 1 && (i - 1) % 8 > 5; };
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int k = 0; k < kPoles; ++k) poles(i, k) = VekMathPoint(i, k, isRaised(i) || isRaised(k) ? 2 : 0);
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(3, cuts), MakeKnots(3, cuts), 0, poles, nullptr);
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-5, -5, kPoles + 5, kPoles + 5, floor->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, sheet, floor, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), kAreas * kAreas);
  EXPECT_EQ(op->GetNumberOfCurves(), 2 * kAreas);
  EXPECT_EQ(op->GetNumberOfPoints(), 1);  // the last corner
}

// A drawing stands still at its corners, but does not come back there. Else each side is compared with its neighbours,
// which takes a hundred times as long.
TEST(ManySolutions, CopiesOfDrawingsAreSharedAtOnce) {
  const TestModel model;
  constexpr int kCorners = 3000;
  VekMathSetOfPoints outline(3 * kCorners + 1);
  std::vector<double> sides;
  for (int i = 0; i <= 3 * kCorners; ++i) {
    const int corner = (i + 1) / 3 % kCorners;
    const double angle = corner * 6.283185307179586 / kCorners, radius = kCorners * (corner % 2 ? 1 : 1.001);
    outline.Set(i, VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0));
    if (i % 3 == 0) sides.push_back(i);
  }
  VekCurve* drawings[2];
  for (VekCurve*& drawing : drawings)
    drawing =
        model.factory->CreateNurbsCurve(MakeKnots(3, sides, std::vector<int>(kCorners - 1, 3)), 0, outline, nullptr);
  const std::unique_ptr<VekIntersectionCrvCrv> whole(
      VekCreateIntersection(model.factory, model.newest, drawings[0], drawings[1], VekSkillUnrun));
  EXPECT_LT(TimeOf([&] { whole->Run(); }), 5);  // 0.2 are enough
  EXPECT_EQ(whole->GetNumberOfCurves(), 1);
}

// A folded roof stands on the floor between its folds. When each region or stretch is compared with all others, four
// times as many take sixteen times as long.
TEST(ManySolutions, RegionsAndStretchesAreNotComparedWithAllOthers) {
  const auto measure = [](int regionCount) {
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
    const int stretchCount = 10 * regionCount / 3;
    VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
    floor->SetLimits(VekSurLimits(-5, -5, 20 * stretchCount + 5, 15, floor->GetParamReference()));
    VekCurve* const outline = makeOutline(regionCount);
    const VekSurface* const roof =
        model.factory->CreateTabulatedCylinder(outline, outline->GetLimits(), VekMathDirection(0, 1, 0), 0, 10);
    return TimeOf([&] {
      const std::unique_ptr<VekIntersectionSurSur> regions(
          VekCreateIntersection(model.factory, model.newest, roof, floor, VekSkillRunNow));
      EXPECT_EQ(regions->GetNumberOfSurfaces(), regionCount);
      const std::unique_ptr<VekIntersectionCrvSur> stretches(
          VekCreateIntersection(model.factory, model.newest, makeOutline(stretchCount), floor, VekSkillRunNow));
      EXPECT_EQ(stretches->GetNumberOfCurves(), stretchCount);
    });
  };
  EXPECT_TRUE(GrowsWithin(10, measure, 1500, 6000));
}

// A plane over a long corrugated sheet touches each ridge. When each is compared with all others, four times as many
// take nine times as long.
TEST(ManySolutions, RidgesBelowAPlaneAreNotComparedWithAllOthers) {
  constexpr int kPatches = 12, kOfRidge = 6;  // along a ridge, and from one to the next
  const auto measure = [](int ridges) {
    const TestModel model;
    const int n = kOfRidge * ridges;
    std::vector<double> across, along;
    for (int i = 0; i <= n; ++i) across.push_back(10 * i);
    for (int i = 0; i <= kPatches; ++i) along.push_back(30 * i);
    VekMathGridOfPoints poles(n + 3, kPatches + 3);
    for (int i = 0; i < n + 3; ++i)
      for (int k = 0; k < kPatches + 3; ++k)
        poles(i, k) = VekMathPoint(10 * i - 10, 30 * k - 30, 3 * std::cos(i * VekPI / 3));
    VekSurface* const sheet =
        model.factory->CreateNurbsSurface(MakeKnots(3, across), MakeKnots(3, along), 0, poles, nullptr);
    VekPlane* const plane = model.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, 2.5003), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-100, -100, 10 * n + 100, 1000, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(model.factory, model.newest, sheet, plane, VekSkillUnrun));
    const double time = TimeOf([&] { op->Run(); });
    EXPECT_EQ(op->GetNumberOfCurves(), ridges);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(6, measure, 200, 800));
}

// Its profile is one arc, and places at equal distances may all lie on the wall.
TEST(ManySolutions, ASheetInWavesIsNoWall) {
  const TestModel model;
  constexpr int kHalfWaves = 16;
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  const auto raise = [&](VekCurve* profile) {
    return model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 30);
  };
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, raise(MakeSine(model.factory, floor, kHalfWaves, 0.5)),
                            raise(model.factory->CreateLine(VekMathPoint(), VekMathPoint(100, 0, 0))), VekSkillRunNow));
  EXPECT_EQ(meeting->GetNumberOfSurfaces(), 0);
  EXPECT_EQ(meeting->GetNumberOfCurves(), kHalfWaves + 1);
}
