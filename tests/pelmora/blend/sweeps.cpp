// Sections in the planes across a curve, which touch a surface and end on another support.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekSweepCircleTool.h"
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
  std::unique_ptr<VekConnect> Sweep(VekSurface* surface, int side, VekCurve* guide, VekCurve* spine,
                                    VekConnectTool& tool) {
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, surface, side, guide, spine, itf, VekSkillUnrun));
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
  VekCurve* const level = model.Line({-50, 0, 20}, {50, 0, 20});
  EXPECT_TRUE(model.Blend(model.Sweep(floor, 1, level, level, tool)).empty());
}

TEST(CircleSweep, RunsOnFreeFormSurfacesAndFromGivenStarts) {
  Model model;
  VekSurface* const hills = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 4 * std::sin(6 * u) * std::cos(5 * v)); }, 100,
      100);
  VekSurface* const wave = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(5 + 90 * u, 50 + 6 * std::sin(5 * u), 9 + 20 * v); },
      90, 20);
  VekCurve* const guide = model.factory->CreatePLine(wave->CreateParam(0, 0), wave->CreateParam(90, 3), wave);
  VekCurve* const spine = model.factory->CreatePLine(wave->CreateParam(0, 15), wave->CreateParam(90, 20), wave);
  VekSweepCircleTool tool(12);
  const std::vector<BlendPiece> blends = model.Blend(model.Sweep(hills, 1, guide, spine, tool));
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends)
    ExpectSwept(blend, hills, 1, guide, spine, [](const VekMathPoint&) { return 12; });

  // A rough start is brought onto one of them, across a place of the spine, and the blend through it is made.
  const std::unique_ptr<VekConnect> other = model.Sweep(hills, 1, guide, spine, tool);
  double start[4] = {50, 62, 45, 45}, param = 0;
  uchar isUnmoved = 1;
  ASSERT_TRUE(other->ReportInit(nullptr, 2, start, param, isUnmoved, nullptr));
  EXPECT_EQ(isUnmoved, 0);
  EXPECT_EQ(start[3], 45);
  other->Run();
  ASSERT_EQ(other->GetNumberOfResults(), 1);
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
  for (VekCurve* const spine : {model.Line({-60, 20, 5}, {60, 20, 5}), guide, sizes}) {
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
    }
  }
}

TEST(CircleSweep, CanBeReplayed) {
  CheckReplay("VekConnectCrvCrvSur", [](bool isFirst) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSweepCircleTool tool(isFirst ? 10 : 11);
    model.Sweep(floor, 1, model.Line({-50, 0, 8}, {50, 0, 8}), model.Ring(300, 40, 1), tool)->Run();
  });
}
