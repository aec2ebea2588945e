// Result curves that fold or cross themselves, and the border curves that a surface keeps.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmAttribute.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurAttribute.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

struct Node {
  double t, x, y, angle;  // where the curve is in both planes, and where it goes
};

// Puts each node at the same parameters of both planes, with a unit tangent and a zero second
// derivative. As the tangent has length one, t has to run like length along the curve: the half
// turn of "a bow" from (10, 0) to (10, 10) gets 16 of t, close to 5 pi = 15.7. The four sets must
// keep one entry per node, in the same order.
void SetArcs(VekSurSurResultCurve& curve, const std::vector<Node>& nodes) {
  auto *params = new VekMathSetOfPointsND(1), *points = new VekMathSetOfPointsND(4);
  auto *first = new VekMathSetOfPointsND(4), *second = new VekMathSetOfPointsND(4);
  for (const Node& n : nodes) {
    const double c = std::cos(n.angle), s = std::sin(n.angle);
    const double place[4] = {n.x, n.y, n.x, n.y}, tangent[4] = {c, s, c, s}, zero[4] = {};
    params->AddPoint(&n.t), points->AddPoint(place), first->AddPoint(tangent), second->AddPoint(zero);
  }
  // The sets are handed over as raw pointers; neither this function nor its callers delete them.
  curve.SetConstructionData(params, points, first, second);
}

}  // namespace

TEST(SurfaceSurfaceCurveValidity, FoldsAndCrossings) {
  const TestModel m;
  const VekMathPlane ground(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  // Both planes are built from one VekMathPlane, so equal parameters name the same place on each
  // and one track serves for both sides.
  VekPlane *const a = m.factory->CreatePlane(ground), *const b = m.factory->CreatePlane(ground);
  const double pi = std::acos(-1.);
  // "over its own end" returns to its start (0, 0) at t = 42 and runs on to (0, -10), which gives
  // its one pair. "a corner" turns by 2 radians within 0.000005 of t while it stays at (10, 0):
  // the newest level refuses that, the first one accepts it. "there and back" retraces its own
  // track, which counts as a crossing but yields no pair and leaves the curve valid.
  const struct {
    const char* what;
    std::vector<Node> nodes;
    bool isValid, wasValid, crosses;  // at the newest and at the first level
    size_t pairs;
  } cases[] = {
      {"a bow", {{0, 0, 0, 0}, {10, 10, 0, 0}, {26, 10, 10, pi}, {36, 0, 10, pi}}, true, true, false, 0},
      {"over its own end",
       {{0, 0, 0, 0}, {10, 10, 0, 0}, {26, 10, 10, pi}, {42, 0, 0, -pi / 2}, {52, 0, -10, -pi / 2}},
       false,
       false,
       true,
       1},
      {"a corner",
       {{0, 0, 0, 0}, {10, 10, 0, 0}, {10.000005, 10, 0, 2}, {20, 10 + 10 * std::cos(2.), 9, 2}},
       false,
       true,
       false,
       0},
      {"there and back", {{0, 0, 0, 0}, {10, 10, 0, 0}, {20, 0, 0, pi}}, true, true, true, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    VekSurSurResultCurve curve(m.factory, m.newest, a, b, 1);
    SetArcs(curve, c.nodes);
    EXPECT_EQ(curve.IsValidAdvanced(), c.isValid);
    // The level is given at construction, so the same nodes need a second curve; null in place of
    // m.newest stands for the first level.
    VekSurSurResultCurve old(m.factory, nullptr, a, b, 1);
    SetArcs(old, c.nodes);
    EXPECT_EQ(old.IsValidAdvanced(), c.wasValid);
    for (const short side : {0, 1}) {
      // A new set for each side keeps the pairs of one side out of the count of the other.
      VekMathSetOfPointsND pairs(2);
      EXPECT_EQ(curve.HasSelfIntersection_PSpline(side, pairs), c.crosses);
      EXPECT_EQ(pairs.GetNumberOfPoints(), static_cast<int>(c.pairs));
    }
  }
}

TEST(SurfaceSurfaceCurveValidity, StraightTracks) {
  const TestModel m;
  const VekMathPlane ground(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  VekPlane *const a = m.factory->CreatePlane(ground), *const b = m.factory->CreatePlane(ground);
  // Each deviation is tried alone: first a middle point beside the line with straight end
  // tangents, then points on the line with a last tangent that leaves it. Looking at the points
  // only would take the third case for straight.
  const struct {
    double middle, slope;  // how far the middle lies beside the line, and where the end points to
    bool isLinear;
  } cases[] = {{0, 0, true}, {0.01, 0, false}, {0, 0.01, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    auto* const track = new VekMathSetOfPointsNDWithVectors(4);
    const double places[3][4] = {{0, 0, 0, 0}, {5, c.middle, 5, c.middle}, {10, 0, 10, 0}};
    const double along[4] = {1, 0, 1, 0}, last[4] = {1, c.slope, 1, c.slope};
    for (const auto& place : places) track->AddPointWithVector(place, along);
    // The slope enters through the last tangent alone; the vector stored with the third point
    // still runs along the line.
    track->SetFirstTangent(along), track->SetLastTangent(last);
    VekSurSurResultCurve curve(m.factory, m.newest, a, b, track, 1, nullptr, nullptr);
    EXPECT_EQ(curve.IsLinearInParameterSpace(), c.isLinear);
    if (!c.isLinear) continue;
    VekSurParam at[2];
    // The order of the calls matters here. Ratio 0.2 of a track from 0 to 10 is u = 2, but before
    // the parameter curves exist the answer is a marched point, and 0 is nearer to 2 than 5 is.
    // Once GetPCurve has been called for both sides, the same question gives 2.
    curve.GetParamsAtRatio(0.2, at);
    EXPECT_EQ(at[0].GetParamU(), 0) << "the nearest marched point";
    ASSERT_TRUE(curve.GetPCurve(0, 1) && curve.GetPCurve(1, 1));
    curve.GetParamsAtRatio(0.2, at);
    EXPECT_NEAR(at[0].GetParamU(), 2, 1e-9);
    EXPECT_NEAR(at[1].GetParamU(), 2, 1e-9);
  }
}

TEST(SurfaceSurfaceAttribute, TheLastHolderRemovesTheCurves) {
  const TestModel m;
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const int before = m.factory->GetNumberOfObjects(), faults = VekOzmGetFaultCount();
  const auto createLine = [&](double y) {
    return m.factory->CreateLine(VekMathPoint(0, y, 0), VekMathPoint(10, y, 0));
  };
  VekCurve* const seam = createLine(0);
  // The seam stands twice in one set and again in the other, and both sets have null entries, as
  // the two missing ones of the second are null too. Taking and releasing must cope with both; the
  // fault count is compared at the end for that.
  VekCurve *const four[4] = {seam, seam, createLine(1), nullptr}, *const others[4] = {createLine(2), seam};
  auto* const attribute = new VekSurSurAttribute(m.factory, plane, plane->GetLimits());
  attribute->SetIsopars(four);
  {
    VekSurSurAttribute copy(*attribute);
    attribute->SetIsopars(others);
    // The copy holds the seam and the line at y = 1, the attribute now holds the line at y = 2 and
    // the seam: three different lines.
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 3) << "the copy holds what it had";
    VekCurve* held[4];
    copy.GetIsopars(held);
    EXPECT_EQ(std::vector<VekCurve*>(held, held + 4), std::vector<VekCurve*>(four, four + 4));
  }
  // With the copy went the line at y = 1, which nothing else held. The seam stays, because the
  // attribute holds it as well.
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 2);
  plane->SetAttribute(attribute, VekGiveUniqueAttributeKey());
  EXPECT_EQ(VekOzmAttribute::Find("VekSurSurAttribute"), attribute->GetAttributeDef());
  // The attribute goes with its plane and releases the last two lines. The count taken at the
  // start included the plane, so before + 2 - 3 leaves before - 1.
  m.factory->Remove(plane);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before - 1);
  EXPECT_EQ(VekOzmGetFaultCount(), faults);
}

// A march may make most of its points close to one end. The middle still tells the curve from others with these ends.
TEST(SurfaceSurfaceCurve, ItsMiddleIsFarFromBothEnds) {
  const TestModel m;
  const VekMathPlane ground(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  VekPlane *const a = m.factory->CreatePlane(ground), *const b = m.factory->CreatePlane(ground);
  // In the second list five of six points lie within 0.001 of 50, so a middle chosen by index
  // would be near 50. Both lists must give about 25, the middle by length.
  for (const std::vector<double>& places : {std::vector<double>{0, 50}, {0, 50, 50.0001, 50.0002, 50.0004, 50.0008}}) {
    VekSurSurResultCurve curve(m.factory, m.newest, a, b, 1);
    auto* const track = new VekMathSetOfPointsNDWithVectors(4);
    constexpr double kAlong[] = {1, 0, 1, 0};
    for (const double place : places) {
      const double x[] = {place, 0, place, 0};
      track->AddPointWithVector(x, kAlong);
    }
    curve.SetDefinitionPoints(track);
    double middle[4];
    curve.GetMiddlePoint(middle);
    EXPECT_NEAR(middle[0], 25, 1);
  }
}

// Knots from 0 to 1000 are another unit than lengths. Between its points the track bends as the curve does in space.
TEST(SurfaceSurfaceCurve, HoldsItsPlacesWhateverTheKnotsAre) {
  const TestModel m;
  VekMathSetOfPoints poles(3);
  poles[0] = VekMathPoint(5, 0, 0), poles[1] = VekMathPoint(4, 0, 2), poles[2] = VekMathPoint(4, 0, 4);
  // The profile is about 4.2 long while its parameter runs over 1000, so one unit of length is
  // some 240 units of the parameter. A tolerance for lengths cannot be used on such a parameter as
  // it is.
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1000}), 0, poles, nullptr);
  VekIntersectionSurSurGen op(
      m.factory, m.newest, m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, VekPI),
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(-1, 1, 2), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 3, -3, 6, 0,
                                Vek2PI));
  op.Run();
  int places = 0;
  while (op.NextCurve()) {
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    const VekPCurve* const on[2] = {op.GetPCurve(0), op.GetPCurve(1)};
    constexpr int kSteps = 100;
    // Both ends are left out. The two sides are read at the same ratio, so x is one place of the
    // curve only if both parameter curves run in step.
    for (int i = 1; i < kSteps; ++i) {
      double x[4];
      for (int side = 0; side < 2; ++side) {
        VekCrvParam at;
        at.SetParam(static_cast<double>(i) / kSteps, on[side]->GetLimits());
        VekSurParam place;
        on[side]->GetSurParam(at, place);
        place.GetParams(x[2 * side], x[2 * side + 1]);
      }
      EXPECT_EQ(curve->IsContaining(x), 2) << i;
      ++places;
    }
  }
  // Without this the test would also pass if no curve were found.
  EXPECT_GT(places, 0);
}

// Where two branches pass each other at a saddle that is lower than the resolution, a march may go on from one to the
// other. The surfaces are one there, so the curve has its geometry.
TEST(SurfaceSurfaceCurve, GoesOnOverALowSaddle) {
  const TestModel m;
  // The sheets differ by 0.001 * x * y + 0.0008, which is zero where x * y = -0.8. One branch of
  // that hyperbola has x > 0 and y < 0, the other the reverse. The two ends take a point from
  // each: y = -7 gives x = 0.114, and y = 15 gives x = -0.053.
  constexpr double kSize = 40, kBend = 1e-3, kHeight = 8e-4, kEnds[] = {-7, 15};
  const auto makeSheet = [&](double bend, double height) {
    const auto getPlace = [=](double u, double v) {
      const double x = kSize * (u - 0.5), y = kSize * (v - 0.5);
      return VekMathPoint(x, y, bend * x * y + height);
    };
    return MakeSplineSurface(m.factory, getPlace, kSize, kSize, 4, 4);
  };
  auto* const track = new VekMathSetOfPointsNDWithVectors(4);
  constexpr double kAlong[] = {0, 1, 0, 1};
  for (const double y : kEnds) {
    // Places are counted from the middle of the sheet, parameters from its corner, hence the added
    // half size: the first point is at u = 20.114, v = 13.
    const double u = 0.5 * kSize - kHeight / (kBend * y), v = 0.5 * kSize + y, place[] = {u, v, u, v};
    track->AddPointWithVector(place, kAlong);
  }
  track->SetFirstTangent(kAlong), track->SetLastTangent(kAlong);
  VekSurSurResultCurve curve(m.factory, m.newest, makeSheet(0, 0), makeSheet(kBend, kHeight), track, 1, nullptr,
                             nullptr);
  const VekEdgeCurve* const edge = curve.GetEdgeCurve(1);
  ASSERT_TRUE(edge);
  constexpr int kSteps = 50;
  for (int i = 0; i <= kSteps; ++i) {
    VekCrvParam at;
    at.SetParam(static_cast<double>(i) / kSteps, edge->GetLimits());
    const VekMathPoint place = edge->EvalPoint(at);
    // At y = 0 the sheets are 0.0008 apart whatever x is, so no way from one branch to the other
    // avoids that gap. It has to stay within the resolution.
    EXPECT_LE(std::fabs(kBend * place[0] * place[1] + kHeight), m.factory->GetResolution()) << i;
  }
}

// A rim, cut at one of the points that were marched: both parts keep the direction there.
TEST(SurfaceSurfaceCurves, RunOnInTheirDirectionWhereTheyAreCut) {
  const TestModel m;
  constexpr double kRadius = 10, kStep = 0.2;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const surfaces[2] = {
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), kRadius, -20, 20, 0, Vek2PI),
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y))};
  const VekSurLimits limits[2] = {surfaces[0]->GetLimits(),
                                  VekSurLimits(-20, -20, 20, 20, surfaces[1]->GetParamReference())};
  const auto pair = std::make_shared<VekSurSurPair>(m.factory, m.newest, surfaces, limits);
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  for (int i = 0; i < 7; ++i) {
    const double c = std::cos(i * kStep), s = std::sin(i * kStep), half = std::sqrt(0.5);
    // On the cylinder u is radius times angle; on the plane the parameters are x and y. The
    // direction has length one on each surface, and the factor sqrt(0.5) gives the four numbers
    // together length one.
    track->AddPointWithVector(std::array{kRadius * i * kStep, 0., kRadius * c, kRadius * s}.data(),
                              std::array{half, 0., -half * s, half * c}.data());
  }
  double at[4], wanted[4], found[4];
  // This has to come before std::move, which leaves track empty. Point 3 is at angle 0.6, so u is
  // 6 on the cylinder.
  track->GetPointWithVector(3, at, wanted);
  VekSurSurResultCurve before(pair, std::move(track), VekIntersectionSurSurGen::CurveMarched);
  // The front part stays in the curve that is cut and the rest is returned. So the end of the
  // first and the start of the second are compared with the marched direction.
  const std::unique_ptr<VekSurSurResultCurve> after = before.CutAt(at, 3);
  for (const bool isStart : {false, true}) {
    (isStart ? *after : before).GetTangentAtExtremity(isStart, found, true);
    for (int k = 0; k < 4; ++k) EXPECT_NEAR(found[k], wanted[k], 1e-9) << isStart << k;
  }
}

// Two pipes of one size meet in two ellipses. Where one is cut at their crossing, it does not turn into the other.
TEST(SurfaceSurfaceCurves, KeepTheirDirectionWhereTheyAreCutAtACrossing) {
  const TestModel m;
  // Angle pi / 2 is the point (0, 10, 0), where the ellipses x = z and x = -z meet.
  constexpr double kRadius = 10, kStep = 0.4, kCrossing = VekPIBY2;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const surfaces[2] = {
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), kRadius, -20, 20, 0, Vek2PI),
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), z, -1 * y, x), kRadius, -20, 20, 0, Vek2PI)};
  const VekSurLimits limits[2] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  const auto pair = std::make_shared<VekSurSurPair>(m.factory, m.newest, surfaces, limits);
  // Follows the ellipse x = z. The second pipe is turned through in the opposite sense, so its u
  // falls while that of the first rises. The derivative (1, -s, -1, -s) is divided by its length;
  // at the crossing each component has the size 0.5.
  const auto evaluate = [&](double angle, double* place, double* direction) {
    const double c = std::cos(angle), s = std::sin(angle), size = std::sqrt(2 + 2 * s * s);
    const double at[] = {kRadius * angle, kRadius * c, kRadius * (Vek2PI - angle), kRadius * c};
    const double along[] = {1 / size, -s / size, -1 / size, -s / size};
    std::copy_n(at, 4, place), std::copy_n(along, 4, direction);
  };
  for (const double part : {0.25, 0.4}) {
    auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
    double at[4], wanted[4], found[4];
    for (int i = 0; i < 4; ++i) {
      // No marched point falls on the crossing: for part = 0.25 the points lie at -0.5, -0.1, 0.3
      // and 0.7 from it, in angle. Hence it has the index 1.25, which CutAt gets as 1 + part.
      evaluate(kCrossing + (i - 1 - part) * kStep, at, wanted);
      track->AddPointWithVector(at, wanted);
    }
    // Overwrites what the loop left in both arrays: from here on they hold the place and the
    // direction at the crossing.
    evaluate(kCrossing, at, wanted);
    VekSurSurResultCurve before(pair, std::move(track), VekIntersectionSurSurGen::CurveMarched);
    const std::unique_ptr<VekSurSurResultCurve> after = before.CutAt(at, 1 + part);
    for (const bool isStart : {false, true}) {
      (isStart ? *after : before).GetTangentAtExtremity(isStart, found, true);
      // The direction at the cut is not stored in the track, so the tolerance is wider than for a
      // cut at a marched point.
      for (int k = 0; k < 4; ++k) EXPECT_NEAR(found[k], wanted[k], 1e-3) << part << isStart << k;
    }
  }
}
