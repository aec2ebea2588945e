// How two faces meet along their common edge.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "MakeSine.h"
#include "Notched.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekRevolutionSurface.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/analysis/VekEdgeCurveSharpnessCut.h"
#include "pelmora/analysis/VekOzmSharpnessEvaluator.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// Two surfaces along the x axis, from x = 0 to 40: the plane z = 0, and one that leaves it at an angle.
struct Edge {
  VekIntCurve* curve = nullptr;
  // pcurves[i] lies on surfaces[i], and both run along the same segment, so replacing a surface
  // also calls for a new pcurve, curve and ends.
  VekPCurve* pcurves[2];
  VekSurface* surfaces[2];
  VekPointOnEdgeCurve *start, *end;
  // Takes the limits from curve, so curve has to be set first. Until then start and end are
  // uninitialised.
  void SetEnds(VekGeoFactory* factory) {
    start = factory->CreatePointOnEdgeCurve(curve, curve->GetStartLimit(), curve);
    end = factory->CreatePointOnEdgeCurve(curve, curve->GetEndLimit(), curve);
  }
};

struct Model : TestModel {
  using TestModel::TestModel;
  VekGeoFactoryProtected* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};  // turn these to turn the edges

  // Both planes share the origin and the first direction x, and the second direction of plane 1 is
  // turned from y towards z. The line v = 0 is therefore the same segment in both.
  Edge PlaneWithPlane(double angle) {
    const double s = this->s;
    Edge edge;
    for (const int i : {0, 1}) {
      const double a = i * angle;
      VekPlane* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), x, std::cos(a) * y + std::sin(a) * z));
      edge.surfaces[i] = plane;
      edge.pcurves[i] = factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(40 * s, 0), plane);
    }
    edge.curve = inner->CreateIntCurve(edge.pcurves[0], edge.pcurves[1]);
    edge.SetEnds(factory);
    return edge;
  }
  // The other surface is ruled along straight lines that turn from the angle a0 at x = 0 to a1 at x = 40, evenly, or
  // ever faster after a part of the way without a turn.
  Edge PlaneWithTwist(double a0, double a1, double still = 0) {
    // One entry for each ruling: its two end points as six numbers, and in d1 and d2 the
    // derivatives of these by the length along x.
    VekMathSetOfPointsND rows(6), d1(6), d2(6), params(1);
    constexpr int n = 80;
    const double length = 40 * s, w = 10 * s;
    for (int i = 0; i <= n; ++i) {
      // way is the share of the turning part already passed. With still = 0.4 and t = 0.7 it is
      // 0.3 / 0.6 = 0.5, and up to t = 0.4 the max keeps it at 0.
      const double t = 1. * i / n, way = std::max(t - still, 0.) / (1 - still), rate = (a1 - a0) / (1 - still) / length;
      // After a still part the angle grows with the square of way, so it sets off without a kink:
      // between 0 and 0.7 it is 0.7 * 0.25 = 0.175 at way = 0.5. da and dda are its derivatives by
      // length and must follow any change of a.
      const double a = a0 + (a1 - a0) * (still > 0 ? way * way : way), da = rate * (still > 0 ? 2 * way : 1),
                   dda = still > 0 && way > 0 ? 2 * rate / (1 - still) / length : 0;
      // up is the derivative of out by the angle, and that of up is -out, hence the term with da *
      // da in the second derivatives.
      const VekMathVector out = w * (std::cos(a) * y + std::sin(a) * z), up = w * (std::cos(a) * z - std::sin(a) * y);
      const auto add = [](VekMathSetOfPointsND& set, const VekMathVector& p, const VekMathVector& q) {
        const double row[] = {p[0], p[1], p[2], q[0], q[1], q[2]};
        set.AddPoint(row);
      };
      const double param = length * t;
      params.AddPoint(&param);
      add(rows, param * x, param * x + out), add(d1, x, x + da * up), add(d2, 0 * x, dda * up - da * da * out);
    }
    // Only the floor and its pcurve survive from this edge. The angle 0.5 has no effect, as all
    // the rest is replaced below.
    Edge edge = PlaneWithPlane(0.5);
    edge.surfaces[1] = inner->CreateGenericRuledSurface(params, rows, d1, d2, 0, 3);
    // The pcurve follows the border at the low v, where the rulings have their feet on the x axis,
    // because it has to coincide with pcurves[0].
    const VekSurLimits limits = edge.surfaces[1]->GetLimits();
    edge.pcurves[1] = factory->CreatePLine(
        limits.GetLow(), edge.surfaces[1]->CreateParam(limits.GetHigh().GetParamU(), limits.GetLow().GetParamV()),
        edge.surfaces[1]);
    edge.curve = inner->CreateIntCurve(edge.pcurves[0], edge.pcurves[1]);
    edge.SetEnds(factory);
    return edge;
  }
  // The operator is not run yet, so that callers can set options before they call Run and walk
  // through the zones.
  std::unique_ptr<VekEdgeCurveSharpnessCut> Cut(const Edge& edge, short side = 1) {
    return std::unique_ptr<VekEdgeCurveSharpnessCut>(
        VekCreateEdgeSharpnessCut(factory, newest, edge.curve, edge.start, edge.end, side, edge.pcurves[0],
                                  edge.surfaces[0], 1, edge.pcurves[1], edge.surfaces[1], 1));
  }
};

double Normalised(double a) { return std::min(a, VekPI - a); }

}  // namespace

TEST(EdgeSharpness, OneAngleAllAlong) {
  for (const double s : {1.0, 100.0}) {
    Model model(s);
    // Sharpness 2 is smooth and 1 is sharp. At pi the second plane is folded back onto the first,
    // which counts as smooth too.
    const struct {
      double angle;
      short sharpness;
    } cases[] = {{0, 2}, {0.001, 2}, {0.1, 1}, {VekPIBY2, 1}, {VekPI, 2}};
    for (const auto& c : cases) {
      const auto cut = model.Cut(model.PlaneWithPlane(c.angle));
      cut->SetMinMaxAngleComputation(false);
      cut->Run();
      double low = -1, high = -1;
      cut->GetMinMaxAngle(low, high, nullptr, nullptr);
      EXPECT_NEAR(low, c.angle, 1e-7);
      EXPECT_NEAR(high, c.angle, 1e-7);
      // The walk starts before the first zone, so NextZone comes before GetSharpness. Once it has
      // returned false there is no current zone, and GetSharpness throws.
      cut->BeginningZone();
      ASSERT_TRUE(cut->NextZone()) << c.angle;
      EXPECT_EQ(cut->GetSharpness(), c.sharpness) << c.angle;
      EXPECT_FALSE(cut->NextZone());
      EXPECT_THROW(cut->GetSharpness(), VekGeoOpeInputError::ThrowSmartPtr);
    }
    const auto cut = model.Cut(model.PlaneWithPlane(0.1 + 1e-9));  // the tolerance, but for rounding
    // Under the default tolerance 0.1 was sharp above, so a result of 2 shows that the new
    // tolerance is in use.
    cut->SetAngularTol(0.1);
    cut->Run();
    ASSERT_TRUE(cut->NextZone());
    EXPECT_EQ(cut->GetSharpness(), 2);
  }
}

TEST(EdgeSharpness, ZonesWhereTheAngleChanges) {
  Model model;
  // From -0.004 to 0.004 the angle stays within the tolerance, which gives one smooth zone. From
  // -0.5 to 0.4 it passes zero too quickly for a smooth zone between the two sharp ones.
  const struct {
    double from, to;
    std::vector<short> zones;
  } cases[] = {{0.3, 0.8, {1}}, {-0.004, 0.004, {2}}, {-0.5, 0.4, {1, 1}}};  // the last turns from concave to convex
  for (const auto& c : cases) {
    const Edge edge = model.PlaneWithTwist(c.from, c.to);
    ASSERT_NE(edge.curve, nullptr);
    const auto cut = model.Cut(edge);
    cut->SetMinMaxAngleComputation(false);
    cut->Run();
    std::vector<short> zones;
    // The zones must cover the edge without gaps: each begins at the very point object where the
    // one before ended, from edge.start to edge.end.
    VekPointOnEdgeCurve *start, *end, *before = edge.start;
    for (cut->BeginningZone(); cut->NextZone();) {
      zones.push_back(cut->GetSharpness());
      cut->GetExtremities(start, end);
      EXPECT_EQ(start, before);
      before = end;
    }
    EXPECT_EQ(before, edge.end);
    EXPECT_EQ(zones, c.zones) << c.from;
    double low, high;
    VekCrvParam atLow, atHigh;
    cut->GetMinMaxAngle(low, high, &atLow, &atHigh);
    // Where the sign changes, the smallest size of the angle is 0 and not that of an end: -0.5 to
    // 0.4 gives 0 and 0.5, while 0.3 to 0.8 gives 0.3 and 0.8.
    const bool crosses = c.from * c.to < 0;
    const double a = std::fabs(c.from), b = std::fabs(c.to);
    EXPECT_NEAR(Normalised(high), std::max(a, b), 1e-5) << c.from;
    EXPECT_NEAR(Normalised(low), crosses ? 0 : std::min(a, b), 1e-4) << c.from;
    if (zones.size() == 2) {
      VekMathPoint place;
      // The loop has used up the walk, so it starts again. The angle -0.5 + 0.9 t is zero at t =
      // 5/9, which puts the cut at x = 22.22.
      cut->BeginningZone(), cut->NextZone();
      cut->GetExtremities(start, end);
      end->GetCoord(place);
      EXPECT_NEAR(place[0], 40 * 5. / 9, 1e-3);
    }
  }
  CheckReplay("VekEdgeCurveSharpnessCut", [&](bool first) {
    const auto cut = model.Cut(model.PlaneWithTwist(-0.5, first ? 0.4 : 0.7));
    cut->Run();
  });
}

// Whatever rounding makes of an angle of 0, and whichever way it opens.
TEST(EdgeSharpness, TangentUpToSomewhere) {
  for (const bool isTurned : {false, true})
    for (const short side : {1, -1}) {
      Model model;
      // The new x and y are orthonormal, and z is computed from them, so it has to be assigned
      // last.
      if (isTurned) model.x = {0.36, 0.48, 0.8}, model.y = {0.8, -0.6, 0}, model.z = model.x ^ model.y;
      // The angle stays 0 up to x = 16 and then grows to 0.7.
      const auto cut = model.Cut(model.PlaneWithTwist(0, 0.7, 0.4), side);
      cut->Run();
      std::vector<short> zones;
      for (cut->BeginningZone(); cut->NextZone();) zones.push_back(cut->GetSharpness());
      EXPECT_EQ(zones, (std::vector<short>{2, 1})) << isTurned << " " << side;
    }
}

// The sharpness of the zones of an edge that runs along the start of a plane and of a sheet beside it.
static std::vector<short> GetZonesBeside(Model& model, VekSurface* sheet, double length) {
  // The flat partner gives way to the sheet, whose border v = 0 must lie on the x axis from u = 0
  // to length. The curve and the ends are then made anew, as the old ones belong to the old
  // pcurves.
  Edge edge = model.PlaneWithPlane(0);
  edge.surfaces[1] = sheet;
  for (const int i : {0, 1}) {
    VekSurface* const side = edge.surfaces[i];
    edge.pcurves[i] = model.factory->CreatePLine(side->CreateParam(0, 0), side->CreateParam(length, 0), side);
  }
  edge.curve = model.inner->CreateIntCurve(edge.pcurves[0], edge.pcurves[1]);
  edge.SetEnds(model.factory);
  const auto cut = model.Cut(edge);
  cut->Run();
  std::vector<short> zones;
  for (cut->BeginningZone(); cut->NextZone();) zones.push_back(cut->GetSharpness());
  return zones;
}

TEST(EdgeSharpness, ANotchOfAShortPatchIsAZone) {
  Model model;
  const Notched notched;
  // Row 0 stays on the x axis and row 1, at y = 1, is lifted by the notch, so the angle is
  // atan(notch).
  VekSurface* const sheet = notched.MakeSurface(
      model.factory, 2, [](double x, double notch, int row) { return VekMathPoint(x, row, row * notch); });
  EXPECT_EQ(GetZonesBeside(model, sheet, 100), (std::vector<short>{2, 1, 2}));
}

// The sharpness of the zones of a long edge between a plane and a sheet, which rises by heights[i] beside each bend.
static std::vector<short> GetZones(const std::vector<double>& heights) {
  // A cubic spline with simple inner knots has three poles more than arcs, so at least four
  // heights are needed.
  const int bends = static_cast<int>(heights.size()) - 3;
  Model model;
  std::vector<double> knots;
  for (int i = 0; i <= bends; ++i) knots.push_back(10 * i);
  VekMathGridOfPoints poles(bends + 3, 2);
  for (int i = 0; i < bends + 3; ++i) {
    // The mean of the three knots that belong to pole i, which makes x equal to u. For i = 2 and
    // two or more arcs it is 10 / 3 * (0 + 1 + 2) = 10.
    const double x = 10. / 3 * (std::clamp(i - 2, 0, bends) + std::clamp(i - 1, 0, bends) + std::min(i, bends));
    // The height is reached at a distance of 10 from the edge, so a height of 1 is an angle of
    // about 0.0997.
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(x, 10 * j, j * heights[static_cast<size_t>(i)]);
  }
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  return GetZonesBeside(model, sheet, 10 * bends);
}

// However few the arcs are. Where the angle only passes zero, or comes near it, the edge is cut.
TEST(EdgeSharpness, ALevelStretchIsAZone) {
  // Four equal poles in a row make an arc level, so the five zeros level two arcs, from x = 20 to
  // 40.
  EXPECT_EQ(GetZones({1, 1, 0, 0, 0, 0, 0, 1, 1}), (std::vector<short>{1, 2, 1}));
  EXPECT_EQ(GetZones({1, 1, 0, 0, 0, 0, 0, -1, -1}), (std::vector<short>{1, 2, 1}));
  EXPECT_EQ(GetZones({1, 1, 1, -1, -1, -1}), (std::vector<short>{1, 1}));
  // At the middle knot the low pole has the weight 2/3, which leaves a height of 1 - 1.45 * 2/3 =
  // 0.033: the angle comes near zero without passing it.
  EXPECT_EQ(GetZones({1, 1, 1, -0.45, 1, 1, 1}), (std::vector<short>{1, 1}));
}

TEST(EdgeSharpness, ALongEdgeHasAllItsZones) {
  constexpr size_t kBends = 3000;
  std::vector<double> heights(kBends + 3, 0.05);  // nearly flat, but for one bump
  // The rest has an angle of 0.005, within the tolerance. The bump reaches a height of 0.05 + 4.95
  // * 2/3 = 3.35, an angle of about 0.32.
  heights[kBends / 3] = 5;
  EXPECT_EQ(GetZones(heights), (std::vector<short>{2, 1, 2}));
  // The angle changes sign between each two neighbouring poles, so 3003 poles give 3002 cuts and
  // 3003 zones.
  for (size_t i = 0; i < heights.size(); ++i) heights[i] = i % 2 ? 1 : -1;
  EXPECT_EQ(GetZones(heights).size(), kBends + 3);
  for (size_t i = 0; i < heights.size(); ++i) heights[i] = i % 2 ? 0.2 : 0;  // the angle swings about the tolerance
  // At knots away from the ends the height alternates between 0.133 and 0.067, so the angle does
  // between 0.0133, which is sharp, and 0.0067, which is smooth.
  EXPECT_EQ(GetZones(heights).size(), kBends + 3);
}

TEST(EdgeQuality, AnglesOfTheSurfaces) {
  Model model;
  for (const double angle : {0.0, 0.7, 2 * VekPI / 3, -0.4}) {
    const Edge edge = model.PlaneWithPlane(angle);
    VekEdgeCurveQuality quality(model.factory, model.newest, edge.curve, edge.start, edge.end, edge.pcurves[0],
                                edge.pcurves[1]);
    // Without orientations the angle is folded into the range from -pi/2 to pi/2, so 2 pi / 3
    // becomes pi / 3, while -0.4 keeps its sign.
    EXPECT_NEAR(quality.ComputeMinMaxAngle().GetMin(), std::asin(std::sin(angle)), 1e-9);
    EXPECT_NEAR(quality.ComputeMinMaxAngle().GetMax(), std::asin(std::sin(angle)), 1e-9);
    EXPECT_NEAR(quality.ComputeOrientedMinMaxAngle(1, 1, 1).GetMax(), angle, 1e-9);
    // A reversed first argument adds half a turn. The remainder ignores full turns, so for 0.7
    // both 3.84 and -2.44 will do.
    EXPECT_NEAR(std::remainder(quality.ComputeOrientedMinMaxAngle(-1, 1, 1).GetMax() - angle - VekPI, Vek2PI), 0, 1e-9);
    EXPECT_NEAR(quality.ComputeOrientedMinMaxAngle(1, 1, -1).GetMax(), -angle, 1e-9);
  }
  const Edge twisted = model.PlaneWithTwist(0.1, 0.6);
  VekEdgeCurveQuality quality(model.factory, model.newest, twisted.curve, twisted.start, twisted.end,
                              twisted.pcurves[0], twisted.pcurves[1]);
  const VekMathInterval angles = quality.ComputeMinMaxAngle();
  // Compares sizes, so the test does not depend on the sign that the twist gets.
  EXPECT_NEAR(std::max(std::fabs(angles.GetMin()), std::fabs(angles.GetMax())), 0.6, 1e-6);
  EXPECT_NEAR(std::min(std::fabs(angles.GetMin()), std::fabs(angles.GetMax())), 0.1, 1e-6);

  VekEdgeCurveQuality noPoints(model.factory, model.newest, twisted.curve, nullptr, nullptr, twisted.pcurves[0],
                               twisted.pcurves[1]);
  EXPECT_GT(noPoints.ComputeMinMaxAngle().GetMin(), noPoints.ComputeMinMaxAngle().GetMax());  // no angle

  VekCurve* line = model.factory->CreateLine(VekMathPoint(), VekMathPoint(40, 0, 0));
  VekEdgeCurveQuality noSurfaces(model.factory, model.newest, twisted.curve, twisted.start, twisted.end, line, line);
  EXPECT_THROW(noSurfaces.ComputeMinMaxAngle(), VekGeoOpeInputError::ThrowSmartPtr);
  // Here the constructor itself throws, whereas above it accepts the lines and the computation
  // throws.
  EXPECT_THROW(VekEdgeCurveQuality(model.factory, twisted.curve, nullptr, nullptr, 1, &line),
               VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(EdgeQuality, TheLargestGap) {
  // A line, and curves that leave it by up to a height in the middle, at other speeds.
  for (const double s : {1.0, 100.0}) {
    Model model(s);
    // The factor of the height is 1 at t = 0.5, so the largest gap is height * s. The parameter is
    // 17.5 s there while x is 20 s, so comparing points of equal parameter would report a gap
    // along the line that is not there.
    const auto bow = [&](double height) {
      VekMathSetOfPointsND points(3);
      std::vector<double> params;
      for (int i = 0; i <= 60; ++i) {
        const double t = i / 60.;
        const double row[] = {40 * s * t, height * s * 16 * t * t * (1 - t) * (1 - t), 0};
        points.AddPoint(row);
        params.push_back(s * (30 * t + 10 * t * t));
      }
      return model.factory->CreateSpline(points, 0, 1, 2, params.data());
    };
    VekCurve* line = model.factory->CreateLine(VekMathPoint(), VekMathPoint(40 * s, 0, 0));
    for (const double height : {0.0, 0.0005, 0.05}) {
      VekCurve* other = bow(height);
      VekEdgeCurve* edge = model.inner->CreateMergedCurve(line, line->GetLimits(), other, other->GetLimits());
      ASSERT_NE(edge, nullptr);
      for (const double tolerance : {0.0, 0.1 * s}) {
        VekEdgeCurveQuality quality(model.factory, model.newest, edge, nullptr, nullptr, line, other);
        quality.SetReconvergeMaxGap();
        VekCrvParam onLine, onOther;
        EXPECT_NEAR(quality.ComputeMaxGap(&onLine, &onOther, tolerance), height * s, 2e-2 * height * s + 2e-6 * s);
        // At height 0 no place is the farthest, so the place is checked for real gaps alone.
        EXPECT_TRUE(height == 0 || std::fabs(onLine.GetParam() - 20 * s) < 2.1 * s);
      }
      VekEdgeCurveQuality global(model.factory, model.newest, edge, nullptr, nullptr, 0, nullptr);
      EXPECT_NEAR(global.ComputeGlobalMaxGap(nullptr, nullptr, 0), height * s, 2e-2 * height * s + 2e-6 * s);
      VekPointOnEdgeCurve* ends[2] = {model.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                      model.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge)};
      VekEdgeCurveQuality sampled(model.factory, model.newest, edge, ends[0], ends[1], 0, nullptr);
      sampled.SetSymmetrizedMapping();
      EXPECT_NEAR(sampled.ComputeGlobalMaxGap(nullptr, nullptr, 0), height * s, 2e-2 * height * s + 2e-6 * s);
      VekListPtrVekCurve worst;
      sampled.GetListOfCurvesOfGlobalMaxGap(worst);
      EXPECT_GE(worst.Size(), 3);
    }
  }
}

TEST(EdgeQuality, GapsReachIntoANotchOfAShortArc) {
  const TestModel model;
  const Notched notched;
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  VekPlane* const wall = model.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1));
  // Floor and wall meet in the x axis. The line follows it on the wall, and the curve leaves it on
  // the floor by the notch, whose depth is thus the largest gap.
  VekPCurve* const curve = notched.MakePCurve(model.factory, floor);
  VekPCurve* const line = model.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(100, 0), wall);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(curve, line);
  VekEdgeCurveQuality quality(model.factory, model.newest, edge, nullptr, nullptr, curve, line);
  EXPECT_NEAR(quality.ComputeMaxGap(nullptr, nullptr, 0), notched.depth, 1e-6);
}

TEST(EdgeQuality, GapsReachIntoWavesOfOneFormula) {
  const TestModel model;
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  VekPlane* const wall = model.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1));
  VekPCurve* const line = model.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(100, 0), wall);
  VekPCurve* const wave = MakeSine(model.factory, floor, 40, 0.5);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(wave, line);
  VekEdgeCurveQuality quality(model.factory, model.newest, edge, nullptr, nullptr, wave, line);
  EXPECT_NEAR(quality.ComputeMaxGap(nullptr, nullptr, 0), 0.5, 0.05);
}

namespace {

// The edge from x = 0 to 100 between a floor and a wall.
struct FloorAndWall {
  // Each step needs the one before: curves on the surfaces, the edge from the curves, its limits,
  // and points at these. The wall must have its border v = 0 on the x axis, from u = 0 to 100.
  FloorAndWall(const TestModel& model, VekSurface* wall) : surfaces{model.factory->CreatePlane(VekMathPlane()), wall} {
    for (const int i : {0, 1})
      curves[i] =
          model.factory->CreatePLine(surfaces[i]->CreateParam(0, 0), surfaces[i]->CreateParam(100, 0), surfaces[i]);
    edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(curves[0], curves[1]);
    ends[0] = edge->GetStartLimit(), ends[1] = edge->GetEndLimit();
    for (const int i : {0, 1}) points[i] = model.factory->CreatePointOnEdgeCurve(edge, ends[i], edge);
  }
  short GetSharpness(const TestModel& model, VekOzmSharpnessEvaluation kind) const {
    // Declared before op and so destroyed after it, which keeps the array alive as long as the
    // evaluator that is given it.
    const short orientations[] = {1, 1};
    const std::unique_ptr<VekOzmSharpnessEvaluator> op(VekOzmSharpnessEvaluator::CreateSharpnessEvaluator(
        kind, model.newest, 0.01, points, ends, 1, edge, curves, 1, orientations, orientations, surfaces, 0, 0));
    op->Evaluate();
    VekTopSharpness found;
    EXPECT_TRUE(op->GetSharpness(found));
    return found.sharpness;
  }

  VekSurface* const surfaces[2];
  VekPCurve* curves[2];
  VekEdgeCurve* edge;
  VekCrvParam ends[2];
  VekPointOnEdgeCurve* points[2];
};

}  // namespace

// A wall that goes on from the floor smoothly, but for a short patch where it rises.
TEST(EdgeQuality, AnEdgeMayBeSharpInAShortPatchOnly) {
  const TestModel model;
  const Notched notched;
  const FloorAndWall pair(model, notched.MakeSurface(model.factory, 2, [](double x, double notch, int row) {
    return VekMathPoint(x, row, notch * row);
  }));
  VekEdgeCurveQuality quality(model.factory, model.newest, pair.edge, pair.points[0], pair.points[1], pair.curves[0],
                              pair.curves[1]);
  // In the notch the wall rises by the depth over a width of 1, hence the angle atan(depth).
  // Elsewhere it is level with the floor.
  for (const VekMathInterval& angles : {quality.ComputeMinMaxAngle(), quality.ComputeOrientedMinMaxAngle(1, 1, 1)}) {
    EXPECT_NEAR(angles.GetMin(), 0, 1e-9);
    EXPECT_NEAR(angles.GetMax(), std::atan(notched.depth), 1e-9);
  }
  for (const auto kind : {VekSharpnessSampling, VekSharpnessQuickSampling, VekSharpnessConnectChecker})
    EXPECT_EQ(pair.GetSharpness(model, kind), 1) << kind;
}

// A wall that waves up and down, and is smooth at the ends of the edge and at its quarters.
TEST(EdgeQuality, AnEdgeMayBeSharpBetweenItsQuarters) {
  const TestModel model;
  constexpr double kHeights[] = {0,   0.6,  -1.3,
                                 1.3, -0.6, 0};  // of t (t - 1/4) (t - 1/2) (t - 3/4) (t - 1), as a Bezier curve
  VekMathGridOfPoints poles(6, 2);
  // Evenly spaced poles make x = 100 t. The heights are 32 times the polynomial above, so at t =
  // 1/8 the wall rises by about 0.103 over a width of 1.
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(20 * i, j, j * kHeights[i]);
  const FloorAndWall pair(
      model, model.factory->CreateNurbsSurface(MakeKnots(5, {0, 100}), MakeKnots(1, {0, 1}), 0, poles, nullptr));
  // An evaluator that looked at the ends and the quarters alone would find angles of 0 and take
  // the edge for smooth.
  for (const auto kind : {VekSharpnessSampling, VekSharpnessQuickSampling})
    EXPECT_EQ(pair.GetSharpness(model, kind), 1) << kind;
}
