// Sections in the planes across a curve, which touch a surface and end on another support.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "SolveFromRandomPlaces.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCompositeLaw.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekSweepSegmentTool.h"
#include "pelmora/blend/VekVariableSweepCircleTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

struct Model : BlendModel {
  using BlendModel::BlendModel;
  VekCurve* Line(const VekMathPoint& from, const VekMathPoint& to) { return factory->CreateLine(from, to); }
  VekCurve* Ring(double radius, double height, double end = Vek2PI) {
    return factory->CreateCircle(
        radius, VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, end);
  }
  VekSurface* Bar(const VekMathPoint& from, const VekMathPoint& to, double radius) {
    const VekMathVector axis = to - from;
    return factory->CreateCylinder(
        VekMathAxis(from, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), radius, 0,
        axis.Norm(), 0, Vek2PI);
  }
  std::unique_ptr<VekConnect> Sweep(VekSurface* surface, int side, VekCurve* guide, VekCurve* spine,
                                    VekConnectTool& tool) {
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, surface, side, guide, spine, itf, VekSkillUnrun));
    itf->Release();
    return blend;
  }
  std::unique_ptr<VekConnect> SweepBetween(VekSurface* first, VekSurface* second, VekCurve* spine,
                                           VekSweepSegmentTool& tool) {
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, first, 1, second, 1, spine, itf, VekSkillUnrun));
    itf->Release();
    return blend;
  }
};

// In every section the circle that touches the surface passes through the guide, and the blend is a part of it.
void ExpectSwept(const BlendPiece& blend, VekSurface* surface, int side, VekCurve* guide, VekCurve* spine,
                 const std::function<double(const VekMathPoint&)>& radius) {
  constexpr int kSections = 50;
  const double resolution = surface->GetToleranceObject().Resolution();
  VekCrvParam ends[2];
  int orientation;
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  const auto* const contact = static_cast<const VekPCurve*>(blend.piece->GetGuide(0));
  for (int k = 0; k <= kSections; ++k) {
    VekCrvParam at, onGuide, onSpine;
    at.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSections), contact->GetParamReference());
    blend.piece->Report(0, at, 1, onGuide), blend.piece->Report(0, at, 2, onSpine);
    VekSurParam uv;
    contact->GetSurParam(at, uv);
    VekMathVector normal, own;
    ASSERT_TRUE(surface->EvalNormal(uv, normal));
    VekMathVector along = spine->EvalFirstDeriv(onSpine);
    along /= along.Norm();
    const VekMathPoint P = surface->EvalPoint(uv), A = guide->EvalPoint(onGuide), B = spine->EvalPoint(onSpine);
    EXPECT_NEAR((P - B) * along, 0, resolution) << k;
    EXPECT_NEAR((A - B) * along, 0, resolution) << k;
    VekMathVector up = (normal - along * (along * normal)) * side;
    const double size = radius(B);
    const VekMathPoint centre = P + up * (size / up.Norm());
    EXPECT_NEAR(centre.DistanceTo(A), size, resolution) << k;
    const VekMathVector middle = (P - centre) + (A - centre);  // null for half a circle
    const double part = middle.Norm() > resolution ? size / middle.Norm() : 0;
    for (const VekMathPoint& point : {P, A, part > 0 ? centre + middle * part : A}) {
      VekSurParam onBlend;
      ASSERT_TRUE(blend.surface->InvertPoint(point, onBlend)) << k;
      EXPECT_LE(blend.surface->EvalPoint(onBlend).DistanceTo(point), resolution) << k;
    }
    VekSurParam onBlend;
    if (k == 0 || k == kSections || !blend.surface->InvertPoint(P, onBlend)) continue;
    ASSERT_TRUE(blend.surface->EvalNormal(onBlend, own));
    EXPECT_GT(own * normal * side * blend.orientation, 1 - 1e-6) << k;
  }
}

}  // namespace

// The tangents from each place of a line to a round bar below it.
TEST(SegmentSweep, TouchesASurfaceAndEndsOnACurve) {
  for (const double scale : {1., 0.01, 1000.}) {
    Model model(scale);
    const auto at = [=](double x, double y, double z) { return VekMathPoint(x * scale, y * scale, z * scale); };
    VekSurface* const bar = model.Bar(at(0, 0, 0), at(80, 0, 0), 5 * scale);
    VekCurve* const guide = model.Line(at(10, 0, 13), at(70, 0, 13));
    VekSweepSegmentTool tool;
    for (const int side : {1, -1}) {
      const std::vector<BlendPiece> blends = model.Blend(model.Sweep(bar, side, guide, guide, tool));
      ASSERT_EQ(blends.size(), 2u);
      for (const BlendPiece& blend : blends) {
        // 5, 12, 13: the contact stands 25/13 above the axis.
        for (const double x : {10., 33., 70.}) {
          VekSurParam onBlend;
          const double y = 5 * 12 / 13., z = 25 / 13.;
          const bool isHere = blend.surface->InvertPoint(at(x, y, z), onBlend) != 0;
          EXPECT_NE(isHere, blend.surface->InvertPoint(at(x, -y, z), onBlend) != 0) << x;
          EXPECT_TRUE(blend.surface->InvertPoint(at(x, 0, 13), onBlend)) << x;
          VekMathVector normal, own;
          VekSurParam onBar;
          ASSERT_TRUE(bar->InvertPoint(at(x, isHere ? y : -y, z), onBar) &&
                      blend.surface->InvertPoint(at(x, isHere ? y : -y, z), onBlend));
          ASSERT_TRUE(bar->EvalNormal(onBar, normal) && blend.surface->EvalNormal(onBlend, own));
          EXPECT_GT(normal * own * side * blend.orientation, 1 - 1e-7);
        }
        for (const VekGeometry* const border : blend.borders) EXPECT_NE(border, nullptr);
        VekCurve* section;
        VekCrvLimits limits;
        blend.piece->CreateCurve(section, limits, guide->CreateParam(guide->GetLimits().GetLowParam()), 1);
        EXPECT_NEAR(section->EvalPoint(limits.GetLow()).DistanceTo(section->EvalPoint(limits.GetHigh())), 12 * scale,
                    1e-3 * scale);
      }
    }
  }
}

// A belt around two bars, outside and crossed.
TEST(SegmentSweep, TouchesTwoSurfaces) {
  Model model;
  VekSurface* const bars[2] = {model.Bar({0, 0, 0}, {80, 0, 0}, 5), model.Bar({0, 30, 0}, {80, 30, 0}, 3)};
  VekSweepSegmentTool tool;
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::vector<BlendPiece> blends = model.Blend(std::unique_ptr<VekConnect>(CreateConnect(
      model.factory, model.newest, bars[0], 1, bars[1], 1, model.Line({10, 0, 9}, {70, 0, 9}), itf, VekSkillUnrun)));
  ASSERT_EQ(blends.size(), 4u);
  double lengths = 0;
  int crossings = 0;
  for (const BlendPiece& blend : blends) {
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 2);
    VekCurve* section;
    VekCrvLimits limits;
    blend.piece->CreateCurve(section, limits, ends[0], 2);
    int areOnOneSide;
    blend.piece->GetCaracteristicInformation(19, &areOnOneSide);
    crossings += areOnOneSide == -1;
    lengths += section->EvalPoint(limits.GetLow()).DistanceTo(section->EvalPoint(limits.GetHigh()));
    VekMathVector along = section->EvalFirstDeriv(limits.GetLow());
    const double up[3] = {0, 0, 0.01}, turn[3] = {0, 1e-4, 0}, none[3] = {}, speed[3] = {1, 0, 0};
    const VekMathPoint foot = section->EvalPoint(limits.GetLow()), head = section->EvalPoint(limits.GetHigh());
    double gap = -1;
    EXPECT_TRUE(blend.piece->ComputeMaxGap(2, ends[0], none, turn, speed, gap));
    EXPECT_NEAR(gap, 1e-4 * std::fabs(head.GetZ() - foot.GetZ()), 1e-6);
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    EXPECT_TRUE(blend.piece->ComputeMaxGap(0, ends[0], up, none, speed, gap));
    EXPECT_LE(gap, 0.02);
    double radius;
    blend.piece->GetFilletRadius(0, ends[0], radius);
    EXPECT_EQ(radius, -1);
    for (const VekMathPoint& end : {section->EvalPoint(limits.GetLow()), section->EvalPoint(limits.GetHigh())}) {
      const VekMathVector arm = end - VekMathPoint(end.GetX(), end.GetY() < 15 ? 0 : 30, 0);
      EXPECT_NEAR(arm * along, 0, 1e-3);
      VekSurParam onBlend;
      EXPECT_TRUE(blend.surface->InvertPoint(end, onBlend));
    }
  }
  EXPECT_EQ(crossings, 2);
  EXPECT_NEAR(lengths, 2 * (std::sqrt(900 - 4) + std::sqrt(900 - 64)), 1e-2);
  const std::unique_ptr<VekConnect> none(CreateConnect(model.factory, model.newest, bars[0], 1,
                                                       model.Plane({0, 20, 0}, {1, 20, 0}, {0, 20, 1}, 0, -50, 80, 50),
                                                       1, model.Line({10, 0, 9}, {70, 0, 9}), itf, VekSkillRunNow));
  EXPECT_EQ(none->GetNumberOfResults(), 0);
  itf->Release();
}

// A gutter lies just above the lowest places of a wavy ridge, and cuts through the rest of it. Only there, along a
// millimetre, segments lean on both.
TEST(SegmentSweep, FindsPiecesBetweenPlanes) {
  for (const int waves : {8, 10}) {
    SCOPED_TRACE(waves);
    Model model;
    constexpr double kShift = 1. / 96, kWidth = 20, kHeight = 0.006;
    const auto bend = [](double v) { return std::pow(kWidth * (v - 0.5), 2) / 40; };
    VekSurface* const ridge = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(100 * u, kWidth * v, -std::cos(waves * Vek2PI * (u - kShift)) - bend(v));
        },
        100, kWidth, 48, 12);
    std::vector<double> lowest;  // the ridge is a spline: those near its ends are not as low
    for (int k = 1; k < waves; ++k)
      lowest.push_back(ridge->EvalPoint(ridge->CreateParam(100 * (double(k) / waves + kShift), kWidth / 2)).GetZ());
    const double height = lowest[size_t(waves) / 2] + kHeight;
    VekSurface* const gutter = MakeSplineSurface(
        model.factory, [=](double u, double v) { return VekMathPoint(100 * u, kWidth * v, height + bend(v)); }, 100,
        kWidth, 12, 12);
    VekSweepSegmentTool tool;
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    const std::unique_ptr<VekConnect> blend(CreateConnect(model.factory, model.newest, ridge, 1, gutter, 1,
                                                          model.Line({5, 0, 0}, {95, 0, 0}), itf, VekSkillRunNow));
    itf->Release();
    EXPECT_EQ(blend->GetNumberOfResults(), 2 * std::ranges::count_if(lowest, [=](double z) { return z < height; }));
  }
}

// Between wavy sheets some blends are closed and shorter than a wave; others begin where the sheets meet, and leave
// them by less than the resolution at first.
TEST(SegmentSweep, DoesNotDependOnTheOrderOfItsSurfaces) {
  const struct {
    double height, along, across;  // of the floor, and its waves
    double above, ownHeight, ownAlong, shift, ownAcross, end;
    int blends;
  } cases[] = {{2, 3, 1, 8, 2, 1, 3, 2, -20, 4},
               {3, 2, 1, 8, 1, 3, 2, 2, -20, 4},
               {3, 3, 0, 4, 1, 3, 2, 0, -10, 3},
               {2, 3, 0, 4, 1, 3, 3, 2, -20, 18}};
  for (const auto& one : cases)
    for (const bool isExchanged : {false, true}) {
      SCOPED_TRACE(testing::Message() << one.height << " high, " << (isExchanged ? "exchanged" : "as drawn"));
      Model model;
      const auto make = [&](double above, double height, double along, double shift, double across) {
        return MakeSplineSurface(
            model.factory,
            [=](double u, double v) {
              return VekMathPoint(
                  100 * u, 60 * v - 30,
                  above + height * std::sin(along * Vek2PI * u + shift) * std::cos(across * Vek2PI * v));
            },
            100, 60, 16, 16);
      };
      VekSurface* sheets[2] = {make(0, one.height, one.along, 0, one.across),
                               make(one.above, one.ownHeight, one.ownAlong, one.shift, one.ownAcross)};
      if (isExchanged) std::swap(sheets[0], sheets[1]);
      VekSweepSegmentTool tool;
      auto* const itf = static_cast<VekIPGMConnectTool*>(
          VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
      const std::unique_ptr<VekConnect> sweep(CreateConnect(model.factory, model.newest, sheets[0], 1, sheets[1], 1,
                                                            model.Line({5, 0, 0}, {95, one.end, 0}), itf,
                                                            VekSkillRunNow));
      itf->Release();
      EXPECT_EQ(sweep->GetNumberOfResults(), one.blends);
    }
}

// A blend reaches the seam of the ring and that of the post at once, and goes on behind both: in any unit.
TEST(SegmentSweep, GoesOnBehindTwoSeams) {
  for (const double scale : {1., 1e-3}) {
    Model model(scale);
    const auto at = [=](double x, double y, double z) { return VekMathPoint(x * scale, y * scale, z * scale); };
    VekSurface* const ring = model.factory->CreateTorus(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 29 * scale, 0,
                                                        Vek2PI, 12 * scale, 0, Vek2PI);
    VekSurface* const post = model.factory->CreateCylinder(
        VekMathAxis(at(-14, -50, 8), {-1, 0, 0}, {0, 0, 1}, {0, 1, 0}), 15 * scale, 0, 100 * scale, 0, Vek2PI);
    VekSweepSegmentTool tool;
    const auto sweep = model.SweepBetween(ring, post, model.Line(at(-40, -40, 0), at(40, 29, 0)), tool);
    EXPECT_NEAR(RunAndMeasure(*sweep, 2)[2] / scale, 550.51, 0.1);
  }
}

// Each plane across a ring holds two of its places. Segments that pass its centre are told at one of them, however
// the march came there and the ring is described. Half a ring has each plane once.
TEST(SegmentSweep, IsToldOnceAcrossARing) {
  // Of equal arcs, as rational curve.
  const auto makeRing = [](Model& model, int arcs) -> VekCurve* {
    constexpr double kRadius = 33;
    const double turn = Vek2PI / arcs, rise = std::cos(turn / 2);
    std::vector<VekMathPoint> poles;
    std::vector<double> weights, knots = {0};
    for (int k = 0; k <= 2 * arcs; ++k) {
      const double angle = turn * k / 2, size = k % 2 == 1 ? kRadius / rise : kRadius;
      poles.emplace_back(size * std::cos(angle), size * std::sin(angle), 0);
      weights.push_back(k % 2 == 1 ? rise : 1);
      if (k % 2 == 1) knots.push_back(knots.back() + turn * kRadius);
    }
    return model.factory->CreateNurbsCurve(MakeKnots(2, knots, std::vector<int>(size_t(arcs) - 1, 2)), 1,
                                           VekMathSetOfPoints(poles.data(), 2 * arcs + 1), weights.data());
  };
  std::vector<double> lengths;
  for (const int arcs : {-1, 0, 3, 4}) {  // half a circle; a whole one; others
    Model model;
    VekSurface* const ring =
        model.factory->CreateTorus(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 29, 0, Vek2PI, 7, 0, Vek2PI);
    VekSurface* const post = model.factory->CreateCylinder(VekMathAxis({17, -50, -1}, {-1, 0, 0}, {0, 0, 1}, {0, 1, 0}),
                                                           11, 0, 100, 0, Vek2PI);
    VekCurve* const spine = arcs > 0 ? makeRing(model, arcs) : model.Ring(33, 0, arcs == 0 ? Vek2PI : VekPI);
    VekSweepSegmentTool tool;
    lengths.push_back(RunAndMeasure(*model.SweepBetween(ring, post, spine, tool), 2)[2]);
    EXPECT_NEAR(lengths.back(), lengths[0], 0.5) << arcs;
  }
}

// Segments may come nearer to the opposite place of a ring on their way: that is no reason to end there.
TEST(SegmentSweep, StaysInOnePieceAcrossARing) {
  Model model;
  VekSurface* const bar = model.Bar({-60, 0, 0}, {60, 0, 0}, 15);
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis({0, 0, -20}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 50, 0,
                                                      Vek2PI, 2, 0, Vek2PI);
  VekSweepSegmentTool tool;
  const auto sweep = model.SweepBetween(bar, ring, model.Ring(40, -10), tool);
  sweep->Run();
  EXPECT_EQ(sweep->GetNumberOfResults(), 14);
}

// In the plane of symmetry the segments touch the ring along one line, which may be its seam.
TEST(SegmentSweep, IsToldOnceAlongASeam) {
  std::vector<double> lengths;
  for (const double seam : {0., 0.7}) {
    Model model;
    const VekMathVector x(std::cos(seam), std::sin(seam), 0), y(-std::sin(seam), std::cos(seam), 0), z(0, 0, 1);
    VekSurface* const ring = model.factory->CreateTorus(VekMathAxis({}, x, y, z), 30, 0, Vek2PI, 10, 0, Vek2PI);
    VekSurface* const post =
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, -20, 0), x, y, z), 20, -30, 30, 0, Vek2PI);
    VekCurve* const spine = model.factory->CreateCircle(
        25, VekMathPlane(VekMathPoint(-4, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 0, VekPI);
    VekSweepSegmentTool tool;
    const auto sweep = model.SweepBetween(ring, post, spine, tool);
    lengths.push_back(RunAndMeasure(*sweep, 2)[2]);
  }
  EXPECT_NEAR(lengths[0], lengths[1], 0.1);
}

// No surfaces meet that have no width: that is no reason to end the sweep.
TEST(SegmentSweep, LeavesASurfaceWithoutWidthAlone) {
  Model model;
  VekSurface* const sheet = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(100 * u, 10 * v, v * v); }, 100, 20, 5, 5);
  VekSurface* const line = MakeSplineSurface(
      model.factory, [](double u, double) { return VekMathPoint(100 * u, 5 * u, u * u); }, 100, 20, 5, 5);
  VekSweepSegmentTool tool;
  const auto sweep = model.SweepBetween(sheet, line, model.Line({5, 0, 0}, {95, 0, 0}), tool);
  EXPECT_NO_THROW(sweep->Run());
  EXPECT_EQ(sweep->GetNumberOfResults(), 0);
}

// While the spine hardly moves on, the segments run along a whole bar: at two places where it is as high as the ball.
TEST(SegmentSweep, MayRunAcrossItsSpine) {
  Model model;
  VekSurface* const bar = model.Bar({0, 0, 0}, {100, 0, 0}, 5);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis({130, 0, 2}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 4);
  VekSweepSegmentTool tool;
  const auto sweep = model.SweepBetween(bar, ball, model.Line({50, -50, 0}, {50.5, 50, 0}), tool);
  const std::vector<double> answer = RunAndMeasure(*sweep, 1);
  EXPECT_EQ(answer[0], 2);
  EXPECT_NEAR(answer[1], 200, 0.1);
}

// Where a plane across the spine touches the ring its sections cross, and a blend ends just before.
TEST(SegmentSweep, TouchesBothSurfacesWhereItEndsBesideACrossing) {
  const struct { double ring, tube, bar, x, z; } cases[] = {{16, 7, 8, 9, 9}, {19, 11, 9, -16, -9}};
  for (const auto& c : cases) {
    Model model;
    VekSurface* const surfaces[2] = {
        model.factory->CreateTorus(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), c.ring, 0, Vek2PI, c.tube, 0,
                                   Vek2PI),
        model.factory->CreateCylinder(VekMathAxis({c.x, -50, c.z}, {-1, 0, 0}, {0, 0, 1}, {0, 1, 0}), c.bar, 0, 100, 0,
                                      Vek2PI)};
    VekSweepSegmentTool tool;
    const std::vector<BlendPiece> blends =
        model.Blend(model.SweepBetween(surfaces[0], surfaces[1], model.Line({-40, -40, 0}, {40, 21, 0}), tool));
    EXPECT_GE(blends.size(), 20u);
    for (const BlendPiece& blend : blends) {
      VekCrvParam ends[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      for (const VekCrvParam& end : ends) {
        VekCurve* section = nullptr;
        VekCrvLimits limits;
        blend.piece->CreateCurve(section, limits, end, 0);
        if (!section) continue;  // without width
        const VekMathPoint contacts[2] = {section->EvalPoint(limits.GetLow()), section->EvalPoint(limits.GetHigh())};
        for (const int i : {0, 1}) {
          VekSurParam uv;
          VekMathVector normal;
          ASSERT_TRUE(surfaces[i]->InvertPoint(contacts[i], uv) && surfaces[i]->EvalNormal(uv, normal));
          EXPECT_NEAR((contacts[1] - contacts[0]) * normal, 0, model.factory->GetResolution()) << i;
        }
      }
    }
  }
}

// A plane has a segment everywhere on a line that lies in it, and none elsewhere.
TEST(SegmentSweep, LeavesPlanesAlone) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSweepSegmentTool tool;
  for (const double height : {0., 5.}) {
    VekCurve* const guide = model.Line({-50, 0, height}, {50, 0, height});
    EXPECT_TRUE(model.Blend(model.Sweep(floor, 1, guide, guide, tool)).empty());
  }
}

// The guide pierces a roof that is almost flat: its tangents are at the eaves as soon as it is 0.2 higher.
TEST(SegmentSweep, MayEndSoonAfterItsGuideLeavesTheSurface) {
  constexpr double kRadius = 1000, kHalfWidth = 0.02;
  Model model;
  VekSurface* const roof = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, -kRadius), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)),
      kRadius, 0, 100, VekPI / 2 - kHalfWidth, VekPI / 2 + kHalfWidth);
  VekCurve* const spine = model.Line({0, 0, 10}, {100, 0, 10});
  VekSweepSegmentTool tool;
  const std::vector<BlendPiece> blends =
      model.Blend(model.Sweep(roof, 1, model.Line({0, 0, -47}, {100, 0, 53}), spine, tool));
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends) {
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 2);
    EXPECT_NEAR(std::fabs(ends[1].GetParam() - ends[0].GetParam()), kRadius / std::cos(kHalfWidth) - kRadius, 1e-3);
  }
}

// The guide rises steeply from its start, so its tangents soon leave the roof. Rounding puts that start behind the
// spine's.
TEST(SegmentSweep, MayEndSoonAfterItsCurvesBegin) {
  constexpr double kRadius = 10, kHalfWidth = 0.5, kSlope = 0.8;
  Model model;
  VekSurface* const roof = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, -kRadius), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)),
      kRadius, 0, 100, VekPI / 2 - kHalfWidth, VekPI / 2 + kHalfWidth);
  const double start = 0.3, behind = std::nextafter(start, 1);
  VekCurve* const spine = model.Line({start, 0, 10}, {start + 100, 0, 10});
  VekCurve* const guide = model.Line({behind, 0, 1}, {behind + 100, 0, 1 + 100 * kSlope});
  VekSweepSegmentTool tool;
  const std::vector<BlendPiece> blends = model.Blend(model.Sweep(roof, 1, guide, spine, tool));
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends) {
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 2);
    EXPECT_NEAR(std::fabs(ends[1].GetParam() - ends[0].GetParam()),
                (kRadius / std::cos(kHalfWidth) - kRadius - 1) / kSlope, 1e-3);
  }
}

// A ring above a ball: the tangents that reach the ball beyond its axis run back there while the ring goes on. From a
// ring beyond the axis the others cross it.
TEST(SegmentSweep, TwistsAcrossTheCentreOfItsSpine) {
  Model model;
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 5);
  VekCurve *const ring = model.Ring(3, 20, 2), *const beyond = model.factory->CreateCircle(
                                                   3,
                                                   VekMathPlane(VekMathPoint(0, 0, 20), VekMathVector(-1, 0, 0),
                                                                VekMathVector(0, -1, 0)),
                                                   0, 2);
  VekSweepSegmentTool tool;
  for (VekCurve* const guide : {ring, beyond}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Sweep(ball, 1, guide, ring, tool));
    ASSERT_EQ(blends.size(), 2u);
    int twisted = 0;
    for (const BlendPiece& blend : blends) {
      VekCrvParam ends[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
      VekMathSetOfLongs kinds;
      VekMathSetOfPointsND zones(2);
      int kind;
      const bool isTwisted = blend.piece->TwistedSurface(ends[0], ends[1], 1, kinds, zones);
      EXPECT_EQ(blend.piece->TwistedSurface(ends[0], ends[1], 1, kind), isTwisted);
      EXPECT_EQ(kind, isTwisted ? 5 : 0);
      if (!isTwisted) continue;
      ++twisted;
      ASSERT_EQ(kinds.GetNumberOfElements(), 1);
      EXPECT_EQ(kinds.GetFirst(), guide == ring ? 1 : 2);
      for (const int i : {0, 1}) EXPECT_NEAR(zones[0][i], ends[i].GetParam(), 1e-3);
    }
    EXPECT_EQ(twisted, 1);
  }
}

// In a bore, arcs of a larger radius than its own have their centres beyond its axis. Only those that lead from one
// side of it to the other cross.
TEST(CircleSweep, TwistsWhereItsSectionsCross) {
  Model model;
  VekSurface* const bore = model.factory->CreateCylinder(VekMathAxis(), 30, -50, 50, 0, Vek2PI);
  VekCurve* const ring = model.Ring(25, 0);
  int twisted = 0;
  for (const double radius : {20., 40., 60.}) {
    VekSweepCircleTool tool(radius);
    for (const BlendPiece& blend : model.Blend(model.Sweep(bore, -1, ring, ring, tool))) {
      VekCrvParam start, end, onRing;
      int orientation, kind;
      blend.piece->GetSupportCurveLimits(start, end, orientation, 0);
      blend.piece->Report(0, start, 1, onRing);
      const VekMathVector contact = blend.piece->GetGuide(0)->EvalPoint(start) - VekMathPoint(),
                          place = ring->EvalPoint(onRing) - VekMathPoint();
      EXPECT_EQ(blend.piece->TwistedSurface(start, end, 0, kind), contact * place < 0) << radius;
      twisted += kind != 0;
    }
  }
  EXPECT_GT(twisted, 0);
}

TEST(CircleSweep, TellsHowItsSectionsLie) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.Line({-50, 0, 8}, {50, 0, 8});
  VekCurve* const spine = model.Line({-50, 0, 0}, {50, 0, 0});
  VekSweepCircleTool tool(10);
  int sides = 0;
  for (const BlendPiece& blend : model.Blend(model.Sweep(floor, 1, guide, spine, tool))) {
    int summary, side;
    double length, toSpine;
    const int* signs;
    VekMathSetOfPointsND places(1);
    blend.piece->GetCaracteristicInformation(1, &summary), blend.piece->GetCaracteristicInformation(2, &side);
    blend.piece->GetCaracteristicInformation(3, &length), blend.piece->GetCaracteristicInformation(6, &toSpine);
    blend.piece->GetCaracteristicInformation(4, &places), blend.piece->GetCaracteristicInformation(5, &signs);
    EXPECT_EQ(summary, 1);  // the floor does not bend
    ASSERT_EQ(places.GetNumberOfPoints(), 2);
    EXPECT_EQ(signs[0], 1);
    EXPECT_EQ(std::abs(side), 1);
    sides += side;
    EXPECT_NEAR(length, std::sqrt(2 * 10 * 8), 1e-3);
    EXPECT_NEAR(toSpine, std::sqrt(8 * 12), 1e-3);
    EXPECT_THROW(blend.piece->GetCaracteristicInformation(11, &summary), VekError::ThrowSmartPtr);
    VekSurParam middle;
    VekCrvParam onSpine;
    middle.SetParam(0.5, 0.5, blend.surface->GetLimits());
    blend.piece->ReportFromConnectSurface(middle, 2, onSpine);
    EXPECT_NEAR(spine->EvalPoint(onSpine)[0], blend.surface->EvalPoint(middle)[0], 1e-3);
    // Where the floor rises below the guide, or this does, contacts run to the guide or away from it.
    for (const int i : {0, 1}) {
      const double up[3] = {0, 0, 0.01}, none[3] = {}, along[3] = {1, 0, 0};
      VekCrvParam start, end;
      int orientation;
      double gap = -1;
      blend.piece->GetSupportCurveLimits(start, end, orientation, i);
      EXPECT_TRUE(blend.piece->ComputeMaxGap(i, start, up, none, along, gap));
      EXPECT_NEAR(gap, i == 0 ? 0.01 * std::hypot(1, 2 / std::sqrt(96)) : 0.01, 1e-4);
    }
  }
  EXPECT_EQ(sides, 0);  // one blend on either side of the guide
  const std::vector<BlendPiece> below =
      model.Blend(model.Sweep(floor, -1, model.Line({-50, 0, -8}, {50, 0, -8}), spine, tool));
  ASSERT_EQ(below.size(), 2u);
  for (const BlendPiece& blend : below) {
    int summary;
    blend.piece->GetCaracteristicInformation(1, &summary);
    EXPECT_EQ(summary, -1);  // away from the normal of the floor
  }
}

// The guide runs nearly along the sections, which lean on the floor: one on either side of their contact all the same.
TEST(CircleSweep, TellsOnWhichSideOfItsContactItLies) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSweepCircleTool tool(10);
  for (const double aslant : {3., -9.}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Sweep(
        floor, 1, model.Line({-aslant, -60, 8}, {aslant, 60, 8}), model.Line({-50, 0, -86}, {50, 0, 86}), tool));
    ASSERT_EQ(blends.size(), 2u);
    for (const BlendPiece& blend : blends) {
      VekCrvParam start, end, onGuide;
      int orientation;
      blend.piece->GetSupportCurveLimits(start, end, orientation, 0);
      blend.piece->Report(0, start, 1, onGuide);
      const VekCurve& contact = *blend.piece->GetGuide(0);
      const VekMathVector way = contact.EvalFirstDeriv(start),
                          section = blend.piece->GetGuide(1)->EvalPoint(onGuide) - contact.EvalPoint(start);
      // The sections leave it along y, the guide runs that way, too, or against it.
      EXPECT_EQ(blend.piece->GetContactOrientation(0), way[0] * section[1] > 0 ? 1 : -1) << aslant;
    }
  }
}

TEST(SegmentSweep, CanBeReplayed) {
  CheckReplay("VekConnectCrvCrvSur", [](bool isFirst) {
    Model model;
    VekSweepSegmentTool tool;
    VekCurve* const guide = model.Line({10, 0, isFirst ? 13. : 14.}, {70, 0, 13});
    model.Sweep(model.Bar({0, 0, 0}, {80, 0, 0}, 5), 1, guide, guide, tool)->Run();
  });
}

TEST(CircleSweep, PassesThroughLinesAndCirclesAbovePlanes) {
  for (const double scale : {1., 0.01, 1000.}) {
    Model model(scale);
    const auto at = [=](double x, double y, double z) { return VekMathPoint(x * scale, y * scale, z * scale); };
    VekSurface* const floor =
        model.Plane(at(0, 0, 0), at(1, 0, 0), at(0, 1, 0), -100 * scale, -100 * scale, 100 * scale, 100 * scale);
    VekCurve* const spine = model.Line(at(-50, 30, 5), at(50, 30, 5));
    VekCurve* const ring = model.Ring(30 * scale, 8 * scale);
    const std::array<VekCurve*, 2> sweeps[] = {{model.Line(at(-50, 0, 8), at(50, 0, 8)), spine},
                                               {model.Line(at(-50, 0, 4), at(50, 0, 14)), spine},
                                               {model.Line(at(40, 0, 8), at(-40, 10, 8)), spine},
                                               {spine, spine},
                                               {ring, ring},
                                               {model.Ring(30 * scale, 8 * scale, 2), model.Ring(10 * scale, 0, 2)}};
    const VekSweepCircleTool tool(10 * scale);
    for (const auto& [guide, along] : sweeps) {
      const std::vector<BlendPiece> blends =
          model.Blend(model.Sweep(floor, 1, guide, along, const_cast<VekSweepCircleTool&>(tool)));
      EXPECT_EQ(blends.size(), 2u);  // on both sides of the guide
      for (const BlendPiece& blend : blends) {
        ExpectSwept(blend, floor, 1, guide, along, [=](const VekMathPoint&) { return 10 * scale; });
        for (const VekGeometry* const border : blend.borders) EXPECT_NE(border, nullptr);
      }
    }
  }
}

// Where the guide leaves the surface the sections begin, and where it is twice the radius above they are half circles.
TEST(CircleSweep, EndsWhereItsSectionsTurnOver) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.Line({-50, 0, -10}, {50, 0, 40});
  VekSweepCircleTool tool(10);
  const std::vector<BlendPiece> blends = model.Blend(model.Sweep(floor, 1, guide, guide, tool));
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends) {
    ExpectSwept(blend, floor, 1, guide, guide, [](const VekMathPoint&) { return 10; });
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    EXPECT_NEAR(guide->EvalPoint(ends[0]).GetZ(), 0, 1e-3);
    // The section lies across the guide, which leans by 1 in 2.
    EXPECT_NEAR(guide->EvalPoint(ends[1]).GetZ(), 20 * std::sqrt(0.8), 1e-3);
  }
}

// Where the sections are half circles, another sweep begins on the other side. It may run across a curved surface so
// steeply that no plane of the search meets it.
TEST(CircleSweep, LeadsBackWhereItsSectionsTurnOver) {
  constexpr double kRadius = 9;
  Model model;
  VekSurface* const surface = RandomSurfaces(model.factory, 812, 50).MakeAny();
  VekCurve *const guide = model.Line({5, -40, 8}, {5, 40, 8}), *const spine = model.Line({0, -40, 8}, {0, 40, 8});
  VekSweepCircleTool tool(kRadius);
  std::vector<double> turns;  // places of the guide
  for (const BlendPiece& blend : model.Blend(model.Sweep(surface, 1, guide, spine, tool))) {
    VekCrvParam ends[2], onSurface;
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    for (const VekCrvParam& end : ends) {
      blend.piece->Report(1, end, 0, onSurface);
      const double chord = blend.piece->GetGuide(0)->EvalPoint(onSurface).DistanceTo(guide->EvalPoint(end));
      if (chord > 2 * kRadius - 1e-3) turns.push_back(end.GetParam());
    }
  }
  EXPECT_FALSE(turns.empty());
  for (const double turn : turns)
    EXPECT_GT(std::ranges::count_if(turns, [&](double other) { return std::fabs(other - turn) < 0.01; }), 1) << turn;
}

// Half a ring above a line: the sections run out to its far side and back, on both sides of it.
TEST(CircleSweep, IsCutWhereItsGuideTurnsBack) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.factory->CreateCircle(
      30, VekMathPlane(VekMathPoint(0, 0, 8), VekMathVector(0, -1, 0), VekMathVector(1, 0, 0)), 0, VekPI);
  VekCurve* const spine = model.Line({-50, 0, 0}, {50, 0, 0});
  VekSweepCircleTool tool(10);
  const std::vector<BlendPiece> blends = model.Blend(model.Sweep(floor, 1, guide, spine, tool));
  ASSERT_EQ(blends.size(), 4u);
  for (const BlendPiece& blend : blends) {
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    std::vector<double> reached;
    for (int k = 0; k <= 20; ++k) {
      VekCrvParam onGuide, onFloor;
      onGuide.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), k / 20.), guide->GetParamReference());
      blend.piece->Report(1, onGuide, 0, onFloor);
      const VekMathPoint at = guide->EvalPoint(onGuide), contact = blend.piece->GetGuide(0)->EvalPoint(onFloor);
      EXPECT_NEAR(contact[0], at[0], 1e-3);
      EXPECT_NEAR(std::fabs(contact[1] - at[1]), std::sqrt(96), 1e-3);
      reached.push_back(at[0]);
    }
    EXPECT_NEAR(std::min(reached.front(), reached.back()), 0, 1e-3);
    EXPECT_NEAR(std::max(reached.front(), reached.back()), 30, 1e-3);
  }
}

// In its middle the guide runs back along the spine for a moment. That piece has few points, and its neighbours hold
// its ends: it is kept.
TEST(CircleSweep, IsWholeWhereItsGuideRunsBackForAMoment) {
  constexpr double kBack = 2e-3;
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekMathSetOfPoints poles(4);  // x = 100 ((t - 0.5)^3 - kBack (t - 0.5)), y = 20 t
  const double x0 = -12.5 + 50 * kBack, step = (75 - 100 * kBack) / 3;
  poles.Set(0, VekMathPoint(x0, 0, 8)), poles.Set(1, VekMathPoint(x0 + step, 20 / 3., 8));
  poles.Set(2, VekMathPoint(-x0 - step, 40 / 3., 8)), poles.Set(3, VekMathPoint(-x0, 20, 8));
  VekCurve* const guide = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 20}), 0, poles, nullptr);
  VekSweepCircleTool tool(10);
  const std::unique_ptr<VekConnect> sweep = model.Sweep(floor, 1, guide, model.Line({-50, 0, 0}, {50, 0, 0}), tool);
  const VekMathPoint at = guide->EvalPoint(guide->CreateParam(3));
  const double start[4] = {at[0], at[1] + std::sqrt(96), 3, at[0] + 50};
  VekMathSetOfPointsND starts(4);
  starts.AddPoint(start);
  sweep->SetStartingPoints(&starts, VekIntersectionSignUnknown, false);
  sweep->Run();
  double covered = 0;
  for (sweep->Beginning(); sweep->Next();) {
    VekCrvParam ends[2];
    int orientation;
    sweep->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    covered += ends[1].GetParam() - ends[0].GetParam();
  }
  EXPECT_NEAR(covered, 20, 1e-3);
}

// Just twice the radius above the floor there is none; also where all is turned, and rounding decides.
TEST(CircleSweep, NeedsMoreThanHalfItsGuidesHeight) {
  for (const VekMathVector& up : {VekMathVector(0, 0, 1), VekMathVector(0.6, 0.48, 0.64)}) {
    Model model;
    const VekMathVector u(0.8, -0.36, -0.48), v = up ^ u;
    const VekMathPoint origin(3, 5, 7), u1 = origin + (up[2] == 1 ? VekMathVector(1, 0, 0) : u),
                                        v1 = origin + (up[2] == 1 ? VekMathVector(0, 1, 0) : v);
    VekSurface* const floor = model.Plane(origin, u1, v1, -50, -50, 50, 50);
    VekCurve* const guide = model.Line(origin + up * 20 + (u1 - origin) * -40, origin + up * 20 + (u1 - origin) * 40);
    VekSweepCircleTool fits(10), wider(10.002);
    EXPECT_TRUE(model.Blend(model.Sweep(floor, 1, guide, guide, fits)).empty());
    EXPECT_EQ(model.Blend(model.Sweep(floor, 1, guide, guide, wider)).size(), 2u);
  }
}

// Wherever the seam of a post cuts it in two, also where it leaves less on one side than any step of a search.
// A guide that rises soon beyond its reach has one beside its start only, in whose plane the spine begins, too.
TEST(CircleSweep, MayBeShortAtTheEndOfItsGuide) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.Line({0, 0, 19.5}, {100, 0, 44.5});
  VekSweepCircleTool tool(10);
  for (VekCurve* const spine : {model.Line({0, 30, 0}, {100, 30, 0}), model.Line({100, 30, 0}, {0, 30, 0})})
    EXPECT_EQ(model.Blend(model.Sweep(floor, 1, guide, spine, tool)).size(), 2u);
}

TEST(CircleSweep, GoesOnBeyondSeams) {
  Model model;
  VekCurve *const guide = model.Line({-50, -30, 0}, {50, 30, 0}), *const spine = model.Line({50, -30, 0}, {50, 30, 0});
  VekSweepCircleTool tool(7);
  std::vector<double> whole;
  for (double seam = 3; seam < 6; seam += 0.19) {
    const VekMathVector x(std::cos(seam), std::sin(seam), 0), y(-std::sin(seam), std::cos(seam), 0);
    VekSurface* const post =
        model.factory->CreateCylinder(VekMathAxis({}, x, y, VekMathVector(0, 0, 1)), 10, 0, 30, 0, Vek2PI);
    const std::vector<double> answer = RunAndMeasure(*model.Sweep(post, -1, guide, spine, tool), 2);
    if (whole.empty()) whole = answer;
    EXPECT_GT(answer[1], 10);
    for (const size_t i : {1, 2}) EXPECT_NEAR(answer[i], whole[i], 0.05) << seam;
  }
}

// Two wide rings above a torus, wherever they begin: what is left behind a seam belongs to the place of the spine
// beside it.
TEST(CircleSweep, IsWholeWhereverItsRingsBegin) {
  Model model;
  const VekMathVector x(1, 0, 0), axis = VekMathVector(0, -0.2, 1) / std::hypot(0.2, 1), y = axis ^ x,
                                  up = VekMathVector(0, 0.08, 1) / std::hypot(0.08, 1), along = up ^ x;
  VekSurface* const torus =
      model.factory->CreateTorus(VekMathAxis(VekMathPoint(2, 2, 0), x, y, axis), 20, 0, Vek2PI, 5, 0, Vek2PI);
  VekSweepCircleTool tool(15);
  std::vector<double> whole;
  for (double start = 0; start < 6; start += 0.65) {
    const VekMathVector u = x * std::cos(start) + along * std::sin(start),
                        v = along * std::cos(start) - x * std::sin(start);
    VekCurve* const guide = model.factory->CreateCircle(28, VekMathPlane(VekMathPoint(-3, -2, 6), u, v), 0, Vek2PI);
    VekCurve* const spine =
        model.factory->CreateCircle(28.5, VekMathPlane(VekMathPoint(-2.7, -1.8, 5.5), u, v), 0, Vek2PI);
    const std::vector<double> answer = RunAndMeasure(*model.Sweep(torus, 1, guide, spine, tool), 2);
    if (whole.empty()) whole = answer;
    EXPECT_GT(answer[1], 10);
    EXPECT_NEAR(answer[2], whole[2], 0.1) << start;
  }
}

// Along a line that passes a corner of the floor, it is shorter than the way between two planes that are looked at.
TEST(CircleSweep, MayOnlyCutACorner) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, 0, 0, 90);
  VekSweepCircleTool tool(10);
  const double aside = std::sqrt(96) / std::sqrt(2.);  // of the contacts, along x and y
  for (const double cut : {0.5, 0.8, 3.}) {            // across the corner, in x
    VekCurve* const guide = model.Line({-cut + aside - 140, -aside - 140, 8}, {-cut + aside + 150, -aside + 150, 8});
    EXPECT_NEAR(RunAndMeasure(*model.Sweep(floor, 1, guide, guide, tool), 1)[1], cut * std::sqrt(2.), 1e-2) << cut;
  }
}

// An arch stands across a ring: where it enters the ring its sweeps part beside a singular place, and stay whole.
TEST(CircleSweep, IsWholeBesideSingularPlaces) {
  Model model;
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 15, 0, Vek2PI, 5, 0, Vek2PI);
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(10 * i - 20, 0, i == 2 ? 40 : i % 2 ? 20 : 0));
  VekCurve* const arch = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 20, 40}), 0, poles, nullptr);
  VekSweepCircleTool tool(8);
  EXPECT_EQ(model.Blend(model.Sweep(ring, -1, arch, arch, tool)).size(), 12u);
}

TEST(CircleSweep, RunsOnFreeFormSurfacesAndFromGivenStarts) {
  for (const double unit : {1., 0.01}) {  // parameters need not be lengths
    Model model;
    VekSurface* const hills = model.Hills(unit);
    VekSurface* const wave = MakeSplineSurface(
        model.factory,
        [](double u, double v) { return VekMathPoint(5 + 90 * u, 50 + 6 * std::sin(5 * u), 9 + 20 * v); }, 90 * unit,
        20 * unit);
    const auto draw = [&](double from, double to) {
      return model.factory->CreatePLine(wave->CreateParam(0, from * unit), wave->CreateParam(90 * unit, to * unit),
                                        wave);
    };
    VekCurve *const guide = draw(0, 3), *const spine = draw(15, 20);
    VekSweepCircleTool tool(12);
    const std::vector<BlendPiece> blends = model.Blend(model.Sweep(hills, 1, guide, spine, tool));
    ASSERT_EQ(blends.size(), 2u);
    for (const BlendPiece& blend : blends)
      ExpectSwept(blend, hills, 1, guide, spine, [](const VekMathPoint&) { return 12; });

    // A rough start is brought onto one of them, to a place of the guide or spine, and the blend through it is made.
    for (const int curve : {1, 2}) {
      const std::unique_ptr<VekConnect> other = model.Sweep(hills, 1, guide, spine, tool);
      double start[4] = {50 * unit, 62 * unit, 45 * unit, 45 * unit}, param = 50 * unit;
      uchar isUnmoved = 1;
      ASSERT_TRUE(other->ReportInit(nullptr, curve, start, param, isUnmoved, nullptr));
      EXPECT_EQ(isUnmoved, 0);
      EXPECT_NEAR(start[curve + 1], 50 * unit, 1e-9);
      other->Run();
      ASSERT_EQ(other->GetNumberOfResults(), 1);
    }
  }
}

// A guide that is the spine, too, has one place: what the start holds for the other does not matter.
TEST(Sweeps, NeedOnePlaceOnACurveThatIsGuideAndSpine) {
  Model model;
  VekCurve* const guide = model.Line({10, 0, 13}, {70, 0, 13});
  const double middle = 0.5 * (guide->GetLimits().GetLowParam() + guide->GetLimits().GetHighParam());
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSweepCircleTool circle(10);
  VekSweepSegmentTool segment;
  const struct {
    VekConnectTool* tool;
    VekSurface* surface;
    double start[4];
  } cases[] = {{&circle, floor, {40, std::sqrt(91), middle, 0}},
               {&segment, model.Bar({0, 0, 0}, {80, 0, 0}, 5), {5 * std::atan2(5, 12), 40, middle, 0}}};
  for (const auto& [tool, surface, start] : cases) {
    VekMathSetOfPointsND starts(4);
    starts.AddPoint(start);
    const std::unique_ptr<VekConnect> sweep = model.Sweep(surface, 1, guide, guide, *tool);
    sweep->SetStartingPoints(&starts, VekIntersectionSignUnknown, false);
    sweep->Run();
    EXPECT_EQ(sweep->GetNumberOfResults(), 1);
  }
}

// The radius grows along a line of its own, from 8 to 13.
TEST(CircleSweep, MayHaveARadiusThatVaries) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.Line({-45, 0, 7}, {45, 0, 7});
  VekCurve* const sizes = model.Line({-40, -30, 0}, {60, -30, 0});
  double ends[2];
  sizes->GetLimits().GetExtremities(ends[0], ends[1]);
  VekLaw* const radius = model.factory->CreateLinearLaw(0, 8, 1, 13);
  VekLaw* const mapping = model.factory->CreateLinearLaw(ends[0], 0, ends[1], 1);
  VekCurve* const turned = model.Line({60, 20, 5}, {-60, 20, 5});
  for (VekCurve* const spine : {model.Line({-60, 20, 5}, {60, 20, 5}), turned, guide, sizes}) {
    VekVariableSweepCircleTool tool(model.newest, sizes, radius, mapping);
    const std::vector<BlendPiece> blends = model.Blend(model.Sweep(floor, 1, guide, spine, tool));
    ASSERT_EQ(blends.size(), 2u);
    for (const BlendPiece& blend : blends) {
      const auto expected = [](const VekMathPoint& at) { return 8 + 5 * (at.GetX() + 40) / 100; };
      ExpectSwept(blend, floor, 1, guide, spine, expected);
      // From the beginning of the sizes to the end of the guide.
      VekCrvParam range[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(range[0], range[1], orientation, 1);
      EXPECT_NEAR(guide->EvalPoint(range[0]).GetX(), -40, 1e-3);
      EXPECT_NEAR(guide->EvalPoint(range[1]).GetX(), 45, 1e-3);
      double found;
      VekCrvParam onSizes;
      blend.piece->Report(1, range[1], 3, onSizes);
      EXPECT_NEAR(sizes->EvalPoint(onSizes).GetX(), 45, 1e-3);
      blend.piece->GetFilletRadius(3, onSizes, found);
      EXPECT_NEAR(found, expected(guide->EvalPoint(range[1])), 1e-3);
      const int sense = blend.piece->GetContactOrientation(3);
      EXPECT_EQ(std::abs(sense), 2);
      EXPECT_EQ(blend.piece->GetContactOrientation(2), spine == turned ? -sense : sense);
    }
  }
}

// Every plane across the spine meets a ring twice: the radius is that at the nearer place.
TEST(CircleSweep, MayHaveARadiusThatIsGivenAlongARing) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve *const guide = model.Ring(40, 5), *const spine = model.Ring(30, 0), *const sizes = model.Ring(60, 3);
  VekVariableSweepCircleTool tool(model.newest, sizes, model.factory->CreateConstantLaw(0, 60 * Vek2PI, 8),
                                  model.factory->CreateLinearLaw(0, 0, 60 * Vek2PI, 60 * Vek2PI));
  const std::vector<BlendPiece> blends = model.Blend(model.Sweep(floor, 1, guide, spine, tool));
  EXPECT_EQ(blends.size(), 2u);  // inside and outside the guide
  for (const BlendPiece& blend : blends)
    ExpectSwept(blend, floor, 1, guide, spine, [](const VekMathPoint&) { return 8; });
}

TEST(CircleSweep, KeepsToTheLimitsOfItsSupports) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.Line({0, 0, 8}, {60, 0, 8});
  const double low = guide->GetLimits().GetLowParam();
  const auto limit = [&](double from, double to) {
    return VekCrvLimits(low + from, low + to, guide->GetParamReference());
  };
  VekSweepCircleTool tool(10);
  for (const bool useMost : {false, true}) {
    const std::unique_ptr<VekConnect> sweep = model.Sweep(floor, 1, guide, guide, tool);
    sweep->SetSupportLimits(1, limit(10, 20)), sweep->SetSupportMaxLimits(1, limit(5, 45));
    sweep->SetUseMaxLimits(useMost);
    const std::vector<double> found = RunAndMeasure(*sweep, 2);
    EXPECT_EQ(found[0], 2);
    EXPECT_NEAR(found[2], useMost ? 80 : 20, 1e-3);
  }
}

// Above a floor the contact stands as far from the guide as its height and the radius say: up to where the law has a
// corner, where the circle is just as high as the guide, and where the sizes end for the caller.
TEST(CircleSweep, FollowsLawsWithCornersAndLawsThatReachZero) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const guide = model.Line({0, 0, 4}, {60, 0, 4});
  const VekCrvLimits on = guide->GetLimits();
  const double low = on.GetLowParam();
  VekLaw* const mapping = model.factory->CreateLinearLaw(low, 0, on.GetHighParam(), 60);
  const struct {
    std::vector<double> sizes;  // at equal distances
    double from, to;            // what the caller allows of the sizes
    std::vector<double> ends;   // of the blends on either side of the guide
  } cases[] = {{{5, 11, 5}, 0, 60, {0, 30, 30, 60}},
               {{6, 0}, 0, 60, {0, 40}},
               {{6, 0, 6}, 0, 60, {0, 20, 40, 60}},
               {{5, 11}, 10, 50, {10, 50}},
               {{5, 11, 5}, 30, 55, {30, 55}}};
  for (const auto& [sizes, from, to, ends] : cases) {
    std::vector<VekMathPolynomX> parts;
    std::vector<VekMathFunctionX*> functions;
    std::vector<double> places = {0};
    const double step = 60 / double(sizes.size() - 1);
    for (size_t k = 1; k < sizes.size(); ++k) {
      const double line[2] = {sizes[k - 1], (sizes[k] - sizes[k - 1]) / step};
      parts.emplace_back(1, line), places.push_back(step * double(k));
    }
    for (VekMathPolynomX& part : parts) functions.push_back(&part);
    VekVariableSweepCircleTool tool(
        model.newest, guide,
        model.factory->CreateCompositeLaw(static_cast<int>(parts.size()), places.data(), functions.data()), mapping);
    std::unique_ptr<VekConnect> sweep = model.Sweep(floor, 1, guide, guide, tool);
    if (from > 0) sweep->SetSupportLimits(3, VekCrvLimits(low + from, low + to, guide->GetParamReference()));
    std::vector<double> found;
    for (const BlendPiece& blend : model.Blend(std::move(sweep))) {
      VekCrvParam range[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(range[0], range[1], orientation, 1);
      for (int k = 0; k <= 20; ++k) {
        VekCrvParam onGuide, onFloor;
        onGuide.SetParam(std::lerp(range[0].GetParam(), range[1].GetParam(), k / 20.), guide->GetParamReference());
        blend.piece->Report(1, onGuide, 0, onFloor);
        const VekMathPoint at = guide->EvalPoint(onGuide), contact = blend.piece->GetGuide(0)->EvalPoint(onFloor);
        if (k == 0 || k == 20) found.push_back(at[0]);
        const size_t part = std::min(size_t(at[0] / step), parts.size() - 1);
        const double size = parts[part].Eval(at[0] - places[part]);
        EXPECT_NEAR(contact[1] * contact[1], 8 * size - 16, 1e-2) << at[0];
      }
    }
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found.size(), 2 * ends.size());
    for (size_t k = 0; k < found.size(); ++k) EXPECT_NEAR(found[k], ends[k / 2], 1e-3);
  }
}

// Whatever sections a search from random places finds lie in the sweeps, above hills and above planes without end.
TEST(CircleSweep, IsAllFound) {
  std::mt19937 random(3);
  int found = 0;
  for (int trial = 0; trial < RunLength(6); ++trial) {
    Model model;
    std::uniform_real_distribution<double> phase(0, 6), height(1, 8);
    const double a = phase(random), b = phase(random), size = height(random), own = height(random);
    VekSurface* const hills =
        trial % 2 == 1 ? model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -1e6, -1e6, 1e6, 1e6)
                       : MakeSplineSurface(
                             model.factory,
                             [=](double u, double v) {
                               return VekMathPoint(100 * u, 100 * v, size * std::sin(6 * u + a) * std::cos(5 * v + b));
                             },
                             100, 100);
    VekSurface* const wave = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(10 + 80 * u + v, 50 + own * std::sin(5 * u + b), 9 + 20 * v + size * std::sin(4 * u));
        },
        80, 20);
    VekCurve* curves[2];  // guide and spine
    for (VekCurve*& curve : curves)
      curve = model.factory->CreatePLine(wave->CreateParam(0, phase(random)), wave->CreateParam(80, 2 * phase(random)),
                                         wave);
    VekSweepCircleTool tool(12);
    const std::vector<BlendPiece> blends = model.Blend(model.Sweep(hills, 1, curves[0], curves[1], tool));
    std::vector<std::array<double, 2>> box = {{0, 100}, {0, 100}};
    for (const VekCurve* const curve : curves)
      box.push_back({curve->GetLimits().GetLowParam(), curve->GetLimits().GetHighParam()});
    VekMathPoint contact, at;
    double reach = 0;
    const auto eval = [&](const double* x, double* f) {
      const VekSurParam uv = hills->CreateParam(x[0], x[1]);
      const VekCrvParam onSpine = curves[1]->CreateParam(x[3]);
      VekMathVector normal, along = curves[1]->EvalFirstDeriv(onSpine);
      if (!hills->EvalNormal(uv, normal)) return false;
      contact = hills->EvalPoint(uv), at = curves[0]->EvalPoint(curves[0]->CreateParam(x[2]));
      const VekMathPoint spine = curves[1]->EvalPoint(onSpine);
      along /= along.Norm();
      const VekMathVector up = normal - along * (normal * along), side = normal ^ along;
      reach = (at - contact) * side / side.Norm();
      f[0] = (contact + up * (12 / up.Norm())).DistanceTo(at) - 12;
      f[1] = (contact - spine) * along, f[2] = (at - spine) * along;
      return true;
    };
    for (const std::vector<double>& x : SolveFromRandomPlaces(box, 500, eval)) {
      double f[3];
      eval(x.data(), f);
      if (std::fabs(reach) < 0.1) continue;  // next to an end
      ++found;
      VekSurParam there;
      EXPECT_TRUE(std::any_of(blends.begin(), blends.end(),
                              [&](const BlendPiece& blend) {
                                return blend.surface->InvertPoint(contact, there) &&
                                       blend.surface->InvertPoint(at, there);
                              }))
          << trial << ": " << x[0] << ", " << x[1] << ", " << x[2] << ", " << x[3] << ", reach " << reach;
    }
  }
  EXPECT_GT(found, 100);
}

// On whole numbers, along axes and through centres they are as in a turned copy; also above planes without end.
TEST(Sweeps, DoNotDependOnTheirPosition) {
  const AlignedModels model;
  const auto find = [](const auto& named, const std::string& name) {
    return std::find_if(named.begin(), named.end(), [&](const auto& it) { return it.name == name; })->is;
  };
  int found = 0;
  const auto measure = [&](const AlignedPart& part, const char* surface, const char* guide, const char* spine,
                           double radius) {
    VekSweepCircleTool circle(radius);
    VekSweepSegmentTool segment;
    VekConnectTool& tool = radius > 0 ? static_cast<VekConnectTool&>(circle) : segment;
    std::vector<double> answer;
    for (const int side : {1, -1}) {
      auto* const itf = static_cast<VekIPGMConnectTool*>(
          VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
      const std::unique_ptr<VekConnect> sweep(CreateConnect(model.factory, model.newest, find(part.surfaces, surface),
                                                            side, find(part.curves, guide), find(part.curves, spine),
                                                            itf, VekSkillUnrun));
      itf->Release();
      const std::vector<double> own = RunAndMeasure(*sweep, 2);
      answer.insert(answer.end(), own.begin(), own.end()), found += own[0] > 0;
    }
    return answer;
  };
  constexpr const char* kRing = "edge of the boss";
  for (const char* const surface : {"endless middle plane", "boss", "cross bore"})
    for (const char* const guide : {"edge of the plate", "quarter of it", "circle of holes", "line over the pole"})
      for (const char* const spine : {guide, kRing})
        for (const double radius : {3., 0.}) {  // 0: segments
          const std::vector<double> drawn = measure(model.drawn, surface, guide, spine, radius),
                                    turned = measure(model.turned, surface, guide, spine, radius);
          for (size_t k = 0; k < drawn.size(); ++k)
            EXPECT_NEAR(drawn[k], turned[k], 0.01)
                << radius << " on " << surface << ", " << guide << ", " << spine << ": " << k;
        }
  EXPECT_GT(found, 30);
}

// The circles reach only the lower half of each turn of a coil.
TEST(CircleSweep, PassesThroughEachTurnOfACoil) {
  Model model;
  constexpr int kTurns = 80;
  VekSurface* const floor = model.Plane({0, 0, -5}, {1, 0, -5}, {0, 1, -5}, -10, -50, 10 * kTurns + 10, 50);
  VekCurve* const coil = model.factory->CreateHelix(
      VekMathAxis(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)),
      VekMathPoint(0, 0, 4), 10, 0, kTurns * Vek2PI, 0);
  VekSweepCircleTool tool(2.5);
  const auto blend = model.Sweep(floor, 1, coil, model.Line({0, 0, 0}, {10 * kTurns, 0, 0}), tool);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2 * kTurns);  // on both sides of it
}

// The circles reach only the upper half of each wave. When each blend is compared with all others, four times as many
// take ten times as long.
TEST(CircleSweep, TouchesEachOfManyWaves) {
  const auto measure = [](int waves) {
    Model model;
    VekCurve* const line = model.Line({-5, 0, 5}, {10. * waves + 5, 0, 5});
    VekSweepCircleTool tool(2.5);
    const auto blend = model.Sweep(model.Corrugation(waves), 1, line, line, tool);
    const double time = TimeOf([&] { blend->Run(); });
    EXPECT_EQ(blend->GetNumberOfResults(), 2 * waves);  // on both sides of the line
    return time;
  };
  EXPECT_TRUE(GrowsWithin(7, measure, 200, 800));
}

// The patches of the sheet lean against the waves.
TEST(CircleSweep, TouchesEachWaveOfASlantingSheet) {
  Model model;
  constexpr int kWaves = 20;
  constexpr double kSlant = 40, kLength = 10 * kWaves + kSlant;
  VekSurface* const sheet = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = kLength * u + kSlant * (v - 1);
        return VekMathPoint(x, 20 * v - 10, 2 * std::sin(Vek2PI * x / 10));
      },
      kLength, 20, 12 * kWaves, 60);
  VekCurve* const line = model.Line({-5, 0, 5}, {10 * kWaves - 1, 0, 5});
  VekSweepCircleTool tool(2.5);
  const auto blend = model.Sweep(sheet, 1, line, line, tool);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2 * kWaves);
}

// On each wave a long piece lies on both sides of the line, and ends at half a turn. From there a short one leads back,
// a third of a millimetre along the line.
TEST(CircleSweep, TurnsBackWhereItsSectionsTurnOver) {
  Model model;
  constexpr int kWaves = 3;
  VekSurface* const sheet = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        return VekMathPoint(100 * u, 100 * v, 3 * std::sin(4 * Vek2PI * u) * std::cos(4 * Vek2PI * v));
      },
      100, 100, 48, 48);
  VekCurve* const line = model.Line({18, 50, 8}, {18 + 25 * kWaves, 50, 8});
  VekSweepCircleTool tool(5);
  const auto blend = model.Sweep(sheet, 1, line, line, tool);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 6 * kWaves);
}

// The line is just too far from the sheet but for the tops of its waves. There the circle fits in on both sides, for a
// fifth of a millimetre or less.
TEST(CircleSweep, FindsPiecesOnTopsOfWaves) {
  for (const int waves : {4, 6, 8, 12})
    for (const double height : {0.003, 0.001}) {
      SCOPED_TRACE(testing::Message() << waves << " waves, " << height);
      Model model;
      constexpr double kShift = 1. / 96;  // no top lies on a border of patches
      VekSurface* const sheet = MakeSplineSurface(
          model.factory,
          [=](double u, double v) {
            return VekMathPoint(100 * u, 100 * v, std::cos(waves * Vek2PI * (u - kShift)) * std::cos(Vek2PI * v));
          },
          100, 100, 48, 48);
      std::vector<double> tops;  // the sheet is a spline: those near its ends are not as high
      for (int k = 0; k < waves; ++k)
        tops.push_back(sheet->EvalPoint(sheet->CreateParam(100 * ((k + 0.5) / waves + kShift), 50)).GetZ());
      const double least = tops[size_t(waves) / 2] - height;
      VekCurve* const line = model.Line({0, 50, 10 + least}, {100, 50, 10 + least});
      VekSweepCircleTool tool(5);
      const auto blend = model.Sweep(sheet, 1, line, line, tool);
      blend->Run();
      EXPECT_EQ(blend->GetNumberOfResults(), 2 * std::ranges::count_if(tops, [=](double top) { return top > least; }));
    }
}

// Above the lowest places of the sheet the line is just two radii away: there the blends on both sides of it cross.
TEST(CircleSweep, EndsWhereBothSidesCross) {
  for (const int valleys : {1, 2}) {
    Model model;
    const double radius = 2 + 2 * valleys, height = 2 * radius - 2;
    VekSurface* const sheet = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(100 * u, 100 * v,
                              2 * std::sin(valleys * Vek2PI * u) * std::cos((valleys == 1 ? 3 : 1) * Vek2PI * v));
        },
        100, 100, 48, 48);
    VekCurve* const line = model.Line({10, 50, height}, {90, 50, height});
    VekSweepCircleTool tool(radius);
    const auto blend = model.Sweep(sheet, 1, line, line, tool);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 2 * (valleys + 1));
  }
}

TEST(CircleSweep, CanBeReplayed) {
  CheckReplay("VekConnectCrvCrvSur", [](bool isFirst) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSweepCircleTool tool(isFirst ? 10 : 11);
    model.Sweep(floor, 1, model.Line({-50, 0, 8}, {50, 0, 8}), model.Ring(300, 40, 1), tool)->Run();
  });
  // What a caller allows of the sizes.
  CheckReplay("VekConnectCrvCrvSur", [](bool isFirst) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekCurve* const guide = model.Line({-50, 0, 8}, {50, 0, 8});
    const VekCrvLimits on = guide->GetLimits();
    VekVariableSweepCircleTool tool(model.newest, guide, model.factory->CreateLinearLaw(0, 8, 1, 13),
                                    model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    const std::unique_ptr<VekConnect> sweep = model.Sweep(floor, 1, guide, guide, tool);
    sweep->SetSupportLimits(
        3, VekCrvLimits(on.GetLowParam() + 10, on.GetHighParam() - (isFirst ? 10 : 20), guide->GetParamReference()));
    sweep->Run();
  });
}
