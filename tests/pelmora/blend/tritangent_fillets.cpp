// Fillets that touch three surfaces.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "SolveFromRandomPlaces.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

using Supports = std::array<BlendSupport, 3>;
constexpr double kTangent = 1 - 1.5e-8;  // the cosine of a hundredth of a degree

struct Groove : BlendModel {
  using BlendModel::BlendModel;
  // On the side that the direction points to.
  BlendSupport Towards(VekSurface* surface, const VekMathVector& direction) const {
    VekSurParam middle;
    middle.SetParam(0.5, 0.5, surface->GetLimits());
    VekMathVector normal;
    surface->EvalNormal(middle, normal);
    return {surface, normal * direction > 0 ? 1 : -1};
  }
  VekSurface* Floor() { return Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50 * s, 100 * s, 50 * s); }
  // A wall beside the x axis, which parts from it and leans away.
  VekSurface* Wall(double side, double parts, double leans) {
    const VekMathPoint at(0, side * 5 * s, 0);
    return Plane(at, at + VekMathVector(1, side * parts, 0), at + VekMathVector(0, side * leans, 1), 0, 0, 100 * s,
                 50 * s);
  }
  VekEdgeCurve* Edge(VekPCurve* first, VekPCurve* second) {
    VekMergedCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(first);
    edge->MergeCurve(first, first->GetLimits(), second, second->GetLimits(), nullptr, 1e-3);
    return edge;
  }
  std::unique_ptr<VekConnect> Fill(const Supports& on) {
    return std::unique_ptr<VekConnect>(CreateConnect(factory, newest, on[0].surface, on[0].side, on[1].surface,
                                                     on[1].side, on[2].surface, on[2].side, VekSkillUnrun));
  }
  std::unique_ptr<VekConnect> FillByBall(const Supports& on) {
    auto* const tool = new VekTritangentFilletTool(newest);
    tool->SetDoubleCircleProfile();
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tool, IID_VekIPGMConnectTool, VekOzmItfDelete));
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, on[0].surface, on[0].side, on[1].surface,
                                                    on[1].side, on[2].surface, on[2].side, itf, VekSkillUnrun));
    itf->Release();
    return blend;
  }
};

// Each section is an arc that touches all three supports, and its ends are the borders. `leftOut`: how many of the 50
// sections at both ends do not count.
void ExpectTouching(const BlendPiece& blend, const Supports& on, int leftOut = 0) {
  constexpr int kSections = 50;
  const double resolution = blend.surface->GetToleranceObject().Resolution();
  VekCrvParam ends[2];
  int orientation;
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  for (int k = leftOut; k <= kSections - leftOut; ++k) {
    VekCrvParam at;
    at.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSections),
                blend.piece->GetGuide(0)->GetParamReference());
    VekCurve* section;
    VekCrvLimits limits;
    blend.piece->CreateCurve(section, limits, at, 0);
    if (!section && (k == 0 || k == kSections)) continue;  // the supports touch there
    ASSERT_NE(section, nullptr) << k;
    VekMathPoint centre;
    static_cast<VekCircle*>(section)->GetCenter(centre);
    double radius;
    blend.piece->GetFilletRadius(0, at, radius);
    for (int i = 0; i < 3; ++i) {
      VekCrvParam there;
      blend.piece->Report(0, at, i, there);
      VekSurParam uv, onBlend;
      static_cast<const VekPCurve*>(blend.piece->GetGuide(i))->GetSurParam(there, uv);
      const VekMathPoint contact = on[size_t(i)].surface->EvalPoint(uv);
      EXPECT_NEAR(centre.DistanceTo(contact), radius, resolution) << i << " at " << k;
      ASSERT_TRUE(blend.surface->InvertPoint(contact, onBlend)) << i << " at " << k;
      EXPECT_LE(blend.surface->EvalPoint(onBlend).DistanceTo(contact), resolution) << i << " at " << k;
      VekMathVector normal, own;
      ASSERT_TRUE(on[size_t(i)].surface->EvalNormal(uv, normal) && blend.surface->EvalNormal(onBlend, own));
      EXPECT_GT(own * normal * on[size_t(i)].side * blend.orientation, kTangent) << i << " at " << k;
    }
    section->GetFactory()->Remove(section);
  }
}

}  // namespace

TEST(TriTangentFillets, FillGroovesBetweenPlanes) {
  for (const double scale : {1., 0.01, 1000.}) {
    Groove model(scale);
    const struct {
      double parts, leans, radius, growth;
    } grooves[] = {{0, 0, 5, 0}, {0.05, 0, 5, 0.05}, {0, 0.75, 10, 0}};
    for (const auto& [parts, leans, radius, growth] : grooves) {
      const Supports on = {model.Towards(model.Wall(-1, parts, leans), {0, 1, 0}),
                           model.Towards(model.Floor(), {0, 0, 1}),
                           model.Towards(model.Wall(1, parts, leans), {0, -1, 0})};
      const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
      ASSERT_EQ(blends.size(), 1u);
      ExpectTouching(blends[0], on);
      for (const VekGeometry* const border : blends[0].borders) EXPECT_NE(border, nullptr);
      for (const double x : {0., 30., 99.}) {
        VekSurParam at;
        ASSERT_TRUE(blends[0].surface->InvertPoint(VekMathPoint(x * scale, 0, 0), at)) << x;
        double found;
        VekCrvParam on0;
        blends[0].piece->ReportFromConnectSurface(at, 0, on0);
        blends[0].piece->GetFilletRadius(0, on0, found);
        EXPECT_NEAR(found, (radius + growth * x) * scale, 1e-3 * scale);
      }
    }
  }
}

TEST(TriTangentFillets, FillGroovesOfAnyShape) {
  for (int shape = 0; shape < 8; ++shape) {
    Groove model;
    const double unit = shape % 2 == 0 ? 1 : 0.01;  // parameters need not be lengths
    const auto wall = [&](double side) {
      return MakeSplineSurface(
          model.factory,
          [=](double u, double v) {
            return VekMathPoint(100 * u, side * (8 + 6 * v + 3 * std::sin(5 * u + shape * side + 2 * v)), 40 * v - 5);
          },
          100 * unit, 40 * unit);
    };
    VekSurface* const floor = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(100 * u, 80 * v - 40, 3 * std::sin(4 * u + shape) + std::cos(3 * v + shape));
        },
        100 * unit, 80 * unit);
    const Supports on = {model.Towards(wall(-1), {0, 1, 0}), model.Towards(floor, {0, 0, 1}),
                         model.Towards(wall(1), {0, -1, 0})};
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
    ASSERT_EQ(blends.size(), 1u) << shape;
    ExpectTouching(blends[0], on);
  }
}

// Also where the outer supports are parallel, wherever they stand.
TEST(TriTangentFillets, TellOnWhichSideOfTheirContactsTheyLie) {
  const AlignedModels frames;
  Groove model;
  for (const AlignedPart* const part : {&frames.drawn, &frames.turned}) {
    const VekMathVector along = part->Along(1, 0, 0), across = part->Along(0, 1, 0), up = part->Along(0, 0, 1);
    const auto face = [&](double y, const VekMathVector& v) {
      VekPlane* const plane = model.factory->CreatePlane(VekMathPlane(part->At(0, y, 0), along, v));
      plane->SetLimits(VekSurLimits(0, -20, 100, 20, plane->GetParamReference()));
      return plane;
    };
    const Supports on = {model.Towards(face(-5, up), across), model.Towards(face(0, across), up),
                         model.Towards(face(5, up), -across)};
    for (const bool byBall : {false, true})
      for (const BlendPiece& blend : model.Blend(byBall ? model.FillByBall(on) : model.Fill(on))) {
        const VekCurve& guide = *blend.piece->GetGuide(0);
        const bool isAlong = guide.EvalFirstDeriv(guide.GetLimits().GetLow()) * along > 0;
        EXPECT_EQ(blend.piece->GetContactOrientation(0), isAlong ? 1 : -1);
        EXPECT_EQ(blend.piece->GetContactOrientation(2), isAlong ? -1 : 1);
      }
  }
}

// The middle support is touched along a line inside the surface, where callers may cut it in two.
TEST(TriTangentFillets, HaveABorderOnEachSupport) {
  Groove model;
  VekSurface* const valley = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 80 * v - 40, 3 * std::sin(4 * u) + 0.1 * v * v); }, 100,
      80);
  const Supports on = {model.Towards(model.Wall(-1, 0.05, 0), {0, 1, 0}), model.Towards(valley, {0, 0, 1}),
                       model.Towards(model.Wall(1, 0, 0.3), {0, -1, 0})};
  for (const bool byBall : {false, true}) {
    const std::vector<BlendPiece> blends = model.Blend(byBall ? model.FillByBall(on) : model.Fill(on));
    ASSERT_EQ(blends.size(), 1u);
    VekConnectPieceCx2& piece = *blends[0].piece;
    VekCrvParam start, end;
    int orientation, status = 0;
    piece.GetSupportCurveLimits(start, end, orientation, 1);
    VekSurface* other = nullptr;
    std::array<VekGeometry*, 4> borders;
    VekCrvLimits limits[4];
    piece.CreateSurfaceWithLimits(other, status, start, end, 1, 15, borders.data(), limits, 1, 2);
    // The sections at both ends count from the second support to the third.
    for (const size_t i : {2, 3}) {
      const auto& section = dynamic_cast<const VekCurve&>(*borders[i]);
      const VekMathPoint ends[2] = {section.EvalPoint(limits[i].GetLow()), section.EvalPoint(limits[i].GetHigh())};
      VekSurParam at;
      for (const int support : {1, 2})
        EXPECT_NE(on[size_t(support)].surface->InvertPoint(ends[0], at) != 0,
                  on[size_t(support)].surface->InvertPoint(ends[1], at) != 0)
            << i;
    }
    EXPECT_EQ(other == blends[0].surface, !byBall);
    const VekGeometry* const onSupports[] = {blends[0].borders[0], blends[0].borders[1], borders[0], borders[1]};
    EXPECT_EQ(onSupports[1] == onSupports[2], !byBall);
    for (int i = 0; i < 4; ++i) {
      const auto* const border = dynamic_cast<const VekPCurve*>(onSupports[i]);
      ASSERT_NE(border, nullptr) << i;
      EXPECT_EQ(border->GetSurface(), i < 2 ? blends[0].surface : other);
      const BlendSupport& support = on[size_t((i + 1) / 2)];
      for (int k = 0; k <= 50; ++k) {
        VekCrvParam at;
        at.SetParam(k / 50., border->GetLimits());
        VekSurParam onBlend, onSupport;
        border->GetSurParam(at, onBlend);
        const VekMathPoint point = border->GetSurface()->EvalPoint(onBlend);
        ASSERT_TRUE(support.surface->InvertPoint(point, onSupport)) << i;
        EXPECT_LE(support.surface->EvalPoint(onSupport).DistanceTo(point), 1e-3) << i;
        VekMathVector normal, own;
        ASSERT_TRUE(support.surface->EvalNormal(onSupport, normal) && border->GetSurface()->EvalNormal(onBlend, own));
        EXPECT_GT(normal * own * support.side * (i < 2 ? blends[0].orientation : status), kTangent) << i;
      }
    }
    EXPECT_EQ(piece.GetContactOrientation(1), 0);
    EXPECT_EQ(piece.GetContactOrientation(0), -piece.GetContactOrientation(2));
  }
}

// A rough start is brought onto the blend, where it touches a line of one support, and the blend through it is made.
TEST(TriTangentFillets, BeginAtGivenStarts) {
  Groove model;
  const Supports on = {model.Towards(model.Wall(-1, 0, 0), {0, 1, 0}), model.Towards(model.Floor(), {0, 0, 1}),
                       model.Towards(model.Wall(1, 0, 0), {0, -1, 0})};
  VekPLine* const line =
      model.factory->CreatePLine(on[0].surface->CreateParam(40, 0), on[0].surface->CreateParam(40, 50), on[0].surface);
  for (const bool byBall : {false, true}) {
    const std::unique_ptr<VekConnect> blend = byBall ? model.FillByBall(on) : model.Fill(on);
    double start[6] = {44, 7, 43, 1, 42, 6}, param = 7;
    uchar isUnmoved = 1;
    ASSERT_TRUE(blend->ReportInit(line, 0, start, param, isUnmoved, nullptr));
    EXPECT_EQ(isUnmoved, 0);
    const double there[6] = {40, 5, 40, 0, 40, 5};
    for (int k = 0; k < 6; ++k) EXPECT_NEAR(start[k], there[k], 1e-3) << k;
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
    EXPECT_EQ(blend->GetNumberOfInits(0), 0);
  }
}

// Two posts on a floor touch: there is a blend on either side, and the edges around the posts say which one is meant.
TEST(TriTangentFillets, LieBesideGivenEdges) {
  Groove model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  const auto post = [&](double x) {
    return model.factory->CreateCylinder(
        VekMathAxis({x, 0, 0}, VekMathVector(-x, 0, 0), VekMathVector(0, -x, 0), VekMathVector(0, 0, 1)), 10, 0, 50, -3,
        3);
  };
  VekSurface* const posts[2] = {post(-10), post(10)};
  const Supports on = {model.Towards(posts[0], {1, 0, 0}), {floor, 1}, model.Towards(posts[1], {-1, 0, 0})};
  EXPECT_EQ(model.Blend(model.Fill(on)).size(), 2u);

  VekEdgeCurve* edges[2];
  for (const int i : {0, 1}) {
    VekPLine* const onPost =
        model.factory->CreatePLine(posts[i]->CreateParam(-30, 0), posts[i]->CreateParam(30, 0), posts[i]);
    const double turn = i * VekPI;  // each begins opposite to the other post
    VekPCircle* const onFloor =
        model.factory->CreatePCircle(10, floor->CreateParam(20 * i - 10, 0), turn - 3, turn + 3, floor);
    edges[i] = model.Edge(onPost, onFloor);
  }
  for (const int side : {1, -1}) {
    std::unique_ptr<VekConnect> blend = model.Fill(on);
    const double middle = edges[0]->GetLimits().GetLowParam() + 30;
    const VekCrvLimits half(std::min(middle, middle + 20 * side), std::max(middle, middle + 20 * side),
                            edges[0]->GetParamReference());
    const VekCrvLimits whole = edges[1]->GetLimits();
    blend->SetCommonCurves(1, 1, &edges[0], &edges[1], &half, &whole);
    const std::vector<BlendPiece> blends = model.Blend(std::move(blend));
    ASSERT_EQ(blends.size(), 1u);
    ExpectTouching(blends[0], on);
    VekSurParam inside;
    inside.SetParam(0.5, 0.5, blends[0].surface->GetLimits());
    EXPECT_GT(blends[0].surface->EvalPoint(inside).GetY() * side, 0);
  }
}

// Both walls of a trough: as two parts of its surface, and as the whole of it twice. The second may be a copy.
TEST(TriTangentFillets, NeedPartsOfASurfaceThatDoNotOverlap) {
  Groove model;
  const auto makeTrough = [&] {
    return MakeSplineSurface(
        model.factory,
        [](double u, double v) { return VekMathPoint(80 * u - 40, 100 * v - 50, std::pow(80 * u - 40, 2) / 40); }, 80,
        100);
  };
  VekSurface *const trough = makeTrough(), *const copy = makeTrough();
  VekSurface* const lid = model.Plane({0, 0, 5}, {1, 0, 5}, {0, 1, 5}, -50, -40, 50, 40);
  for (VekSurface* const other : {trough, copy})
    for (const bool areParts : {true, false}) {
      SCOPED_TRACE(testing::Message() << (other == copy ? "copy " : "") << areParts);
      std::unique_ptr<VekConnect> blend = model.Fill({{{trough, 1}, {lid, 1}, {other, 1}}});
      if (areParts) {
        blend->SetSupportLimits(0, VekSurLimits(0, 0, 39, 100, trough->GetParamReference()));
        blend->SetSupportLimits(2, VekSurLimits(41, 0, 80, 100, other->GetParamReference()));
      }
      EXPECT_EQ(model.Blend(std::move(blend)).size(), areParts ? 1u : 0u);
    }
  // Faces that meet at the bottom, or overlap there.
  for (const double shared : {0., 4.}) {
    VekSurface* const halves[] = {makeTrough(), makeTrough()};
    halves[0]->SetLimits(VekSurLimits(0, 0, 40 + shared, 100, halves[0]->GetParamReference()));
    halves[1]->SetLimits(VekSurLimits(40 - shared, 0, 80, 100, halves[1]->GetParamReference()));
    EXPECT_EQ(model.Blend(model.Fill({{{halves[0], 1}, {lid, 1}, {halves[1], 1}}})).size(), 1u) << shared;
  }
}

// A floor that ends before the walls grows, when it is marked.
TEST(TriTangentFillets, RunOnBeyondMarkedSupports) {
  Groove model;
  VekSurface* const floor = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(20 + 50 * u, 60 * v - 30, 0); }, 50, 60);
  const Supports on = {model.Towards(model.Wall(-1, 0, 0), {0, 1, 0}), model.Towards(floor, {0, 0, 1}),
                       model.Towards(model.Wall(1, 0, 0), {0, -1, 0})};
  for (const bool isMarked : {false, true}) {
    std::unique_ptr<VekConnect> blend = model.Fill(on);
    if (isMarked) blend->MarkSupport(1);
    const std::vector<BlendPiece> blends = model.Blend(std::move(blend));
    ASSERT_EQ(blends.size(), 1u);
    ExpectTouching(blends[0], on);
    for (const double x : {0.1, 45., 99.9}) {
      VekSurParam at;
      EXPECT_EQ(blends[0].surface->InvertPoint(VekMathPoint(x, 0, 0), at) != 0, isMarked || x == 45) << x;
    }
  }
}

// How far the contacts of a ball between two upright walls move when the floor rises or a wall gives way.
TEST(TriTangentFillets, EstimateGaps) {
  Groove model;
  const Supports on = {model.Towards(model.Wall(-1, 0, 0), {0, 1, 0}), model.Towards(model.Floor(), {0, 0, 1}),
                       model.Towards(model.Wall(1, 0, 0), {0, -1, 0})};
  const auto enlarge = [](double gap) { return gap * (1 + std::log10(gap / 0.01)); };
  const struct {
    int support;
    std::array<double, 3> deviation, change;
    double gap;
  } cases[] = {{1, {0, 0, 0.01}, {}, 0.01},
               {1, {0.01, 0, 0}, {}, 0.005},  // along the floor, where the contact runs twice as fast
               {0, {0, -0.01, 0}, {}, enlarge(0.01 * std::sqrt(1.25))},
               {1, {}, {0, 0.01, 0}, enlarge(0.025)}};  // a slope of the floor, as seen from the centre
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
  ASSERT_EQ(blends.size(), 1u);
  const double along[3] = {2, 0, 0};
  for (const auto& c : cases) {
    VekCrvParam start, end;
    int orientation;
    blends[0].piece->GetSupportCurveLimits(start, end, orientation, c.support);
    double gap = -1;
    EXPECT_TRUE(blends[0].piece->ComputeMaxGap(c.support, start, c.deviation.data(), c.change.data(), along, gap));
    EXPECT_NEAR(gap, c.gap, 1e-4) << c.support;
  }
}

// Whatever balls a search from random places finds, clear of all supports, lie in the fillets.
TEST(TriTangentFillets, AreAllFound) {
  std::mt19937 random(7);
  int found = 0;
  for (int trial = 0; trial < RunLength(5); ++trial) {
    Groove model;
    std::uniform_real_distribution<double> phase(0, 6), height(1, 9);
    // Two walls that come and go, and a floor between them that does, too, or has no end.
    const auto make = [&](bool isFloor, double side) {
      const double a = phase(random), b = phase(random), size = height(random);
      return MakeSplineSurface(
          model.factory,
          [=](double u, double v) {
            const double wave = size * std::sin(5 * u + a) * std::cos(6 * v + b);
            return isFloor ? VekMathPoint(100 * u, 80 * v - 40, wave)
                           : VekMathPoint(100 * u, side * (10 + 5 * v) + wave, 50 * v - 10);
          },
          100, isFloor ? 80 : 50);
    };
    VekSurface* const floor =
        trial % 2 == 0 ? make(true, 0) : model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -1e6, -1e6, 1e6, 1e6);
    const Supports on = {model.Towards(make(false, -1), {0, 1, 0}), model.Towards(floor, {0, 0, 1}),
                         model.Towards(make(false, 1), {0, -1, 0})};
    const std::vector<BlendPiece> blends = model.Blend(model.FillByBall(on));
    const auto eval = [&](const double* x, int i, VekMathPoint& contact, VekMathVector& normal) {
      const BlendSupport& support = on[size_t(i)];
      const VekSurParam at = support.surface->CreateParam(x[2 * i], x[2 * i + 1]);
      contact = support.surface->EvalPoint(at);
      const bool isRegular = support.surface->EvalNormal(at, normal);
      normal *= support.side;
      return isRegular;
    };
    std::vector<std::array<double, 2>> box;
    for (const BlendSupport& support : on) {
      double u0, v0, u1, v1;
      support.surface->GetLimits().GetExtremities(u0, v0, u1, v1);
      box.push_back({std::max(u0, -100.), std::min(u1, 200.)});
      box.push_back({std::max(v0, -100.), std::min(v1, 100.)});
    }
    box.push_back({1, 60});
    const auto balls = SolveFromRandomPlaces(box, 500, [&](const double* x, double* f) {
      VekMathPoint contacts[3];
      VekMathVector normals[3];
      for (int i = 0; i < 3; ++i)
        if (!eval(x, i, contacts[i], normals[i])) return false;
      for (const int i : {0, 2})
        for (int k = 0; k < 3; ++k)
          f[3 * i / 2 + k] = contacts[i][k] + normals[i][k] * x[6] - contacts[1][k] - normals[1][k] * x[6];
      return true;
    });
    for (const std::vector<double>& x : balls) {
      VekMathPoint contact;
      VekMathVector normal;
      eval(x.data(), 1, contact, normal);
      const VekMathPoint centre = contact + normal * x[6];
      bool isClear = true;
      for (const BlendSupport& support : on)
        for (int k = 0; k <= 60 * 61 && isClear; ++k) {
          VekSurParam at;
          at.SetParam(k / 61 / 60., k % 61 / 60., support.surface->GetLimits());
          isClear = support.surface->EvalPoint(at).DistanceTo(centre) > x[6] - 1e-3;
        }
      if (!isClear) continue;
      ++found;
      VekSurParam there;
      EXPECT_TRUE(std::any_of(blends.begin(), blends.end(),
                              [&](const BlendPiece& blend) { return blend.surface->InvertPoint(contact, there) != 0; }))
          << trial << ": " << x[2] << ", " << x[3] << ", " << x[6];
    }
  }
  EXPECT_GT(found, 50);
}

// Between faces of a part they are as in a turned copy, and with the outer supports exchanged.
TEST(TriTangentFillets, DoNotDependOnTheirPosition) {
  const AlignedModels model;
  struct Case {
    std::string names[3];
    int sides;
  };
  // Coaxial, tangent and equally round ones.
  std::vector<Case> cases = {{{"boss", "wall", "ball"}, 4},
                             {{"cross bore", "boss", "ring"}, 7},
                             {{"side of the rib", "boss", "cross bore"}, 3},
                             {{"back of the rib", "small ball", "rounding"}, 6},
                             {{"cross bore", "offset of the dimple", "ring"}, 3}};
  const char* const faces[] = {"plate", "wall", "side of the rib", "other side of the rib", "boss"};
  for (const std::string middle : faces)
    for (const std::string a : faces)
      for (const std::string b : faces)
        for (const int sides : {0, 3, 5, 6})
          if (a < b && a != middle && b != middle) cases.push_back({{a, middle, b}, sides});
  int found = 0;
  for (const auto& [names, sides] : cases) {
    std::vector<double> expected;
    for (const AlignedPart* const part : {&model.drawn, &model.turned})
      for (const bool isSwapped : {false, true}) {
        VekSurface* on[3] = {};
        for (const auto& [name, surface] : part->surfaces)
          for (int i = 0; i < 3; ++i)
            if (name == names[i]) on[i] = surface;
        const int first = isSwapped ? 2 : 0, last = 2 - first;
        const auto side = [sides = sides](int i) { return (sides >> i) & 1 ? 1 : -1; };
        const std::unique_ptr<VekConnect> fillet(CreateConnect(model.factory, model.newest, on[first], side(first),
                                                               on[1], side(1), on[last], side(last), VekSkillUnrun));
        std::vector<double> answer = RunAndMeasure(*fillet, 3);
        if (isSwapped) std::swap(answer[1], answer[3]);
        if (expected.empty()) expected = answer, found += answer[0] > 0;
        for (size_t k = 0; k < answer.size(); ++k)
          EXPECT_NEAR(answer[k], expected[k], 0.01)
              << names[0] << ", " << names[1] << ", " << names[2] << ", sides " << sides << ", swapped " << isSwapped;
      }
  }
  EXPECT_GT(found, 10);
}

// Crossing pipes of one radius touch each other at two places. There no section is left, however far from the origin.
TEST(TriTangentFillets, EndWhereTheOuterSupportsTouch) {
  Groove model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const VekMathPoint& o : {VekMathPoint(0, 0, 0), VekMathPoint(40000, -30000, 20000)}) {
    VekSurface* const post = model.factory->CreateCylinder(VekMathAxis(o, x, y, z), 10, 0, 30, 0, Vek2PI);
    VekSurface* const pipe =
        model.factory->CreateCylinder(VekMathAxis(o + z * 15 - x * 30, z, -y, x), 10, 0, 60, 0, Vek2PI);
    VekPlane* const slope = model.factory->CreatePlane(VekMathPlane(o, x, y + z));
    slope->SetLimits(VekSurLimits(-50, 0, 50, 40, slope->GetParamReference()));
    const std::unique_ptr<VekConnect> fillet(
        CreateConnect(model.factory, model.newest, post, 1, slope, 1, pipe, 1, VekSkillUnrun));
    const std::vector<double> answer = RunAndMeasure(*fillet, 3);
    const double expected[] = {5, 81.4, 67, 81.4};
    for (size_t k = 0; k < 4; ++k) EXPECT_NEAR(answer[k], expected[k], 0.3) << o[0] << ", " << k;
  }
}

// A post leans on a wall. One of the two fillets beside the line of contact may soon reach the seam of the post.
TEST(TriTangentFillets, BeginOnBothSidesOfATouch) {
  Groove model;
  VekPlane* const wall = model.factory->CreatePlane({30, 0, 0}, {30, 0, 1}, {30, 1, 0});
  wall->SetLimits(VekSurLimits(-50, -50, 50, 50, wall->GetParamReference()));
  for (const double seam : {0., 0.05, 0.3, 1.}) {
    const VekMathVector x(std::cos(seam), std::sin(seam), 0), z(0, 0, 1);
    VekSurface* const post = model.factory->CreateCylinder(VekMathAxis({}, x, z ^ x, z), 30, 0, 40, 0, Vek2PI);
    const std::unique_ptr<VekConnect> fillet(
        CreateConnect(model.factory, model.newest, post, 1, model.Floor(), 1, wall, 1, VekSkillUnrun));
    EXPECT_NEAR(RunAndMeasure(*fillet, 3)[1], 89.678, 0.01) << seam;
  }
}

// Where a section is much shorter than its circle, the second support touches this far from the arc.
TEST(TriTangentFillets, TellWhereTheSecondSupportTouchesShortSections) {
  Groove model;
  const AlignedPart part(model.factory, VekMathAxis());
  Supports on;
  const char* const names[] = {"wall", "cross bore", "boss, upside down"};
  for (size_t i = 0; i < 3; ++i)
    for (const auto& [name, surface] : part.surfaces)
      if (name == names[i]) on[i] = {surface, -1};
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
  EXPECT_EQ(blends.size(), 4u);
  for (const BlendPiece& blend : blends) {
    const auto& border = dynamic_cast<const VekPCurve&>(*blend.borders[1]);
    for (int k = 0; k <= 100; ++k) {
      VekCrvParam at, onSupport;
      VekSurParam onBlend;
      at.SetParam(k / 100., border.GetLimits());
      border.GetSurParam(at, onBlend);
      blend.piece->ReportOnTrack(onBlend.GetParamU(), 1, onSupport);
      EXPECT_LE(border.EvalPoint(at).DistanceTo(blend.piece->GetGuide(1)->EvalPoint(onSupport)), 1e-3) << k;
    }
  }
}

// Two pipes that cross under a ring touch it in one point. There the fillet shrinks to nothing, whichever comes first.
TEST(TriTangentFillets, ReachThePlaceWhereAllSupportsTouch) {
  Groove model;
  const AlignedPart part(model.factory, VekMathAxis());
  const auto find = [&](const std::string& name) {
    const auto& all = part.surfaces;
    return BlendSupport{std::find_if(all.begin(), all.end(), [&](const auto& some) { return some.name == name; })->is,
                        1};
  };
  const BlendSupport first = find("cross bore"), middle = find("turned arc"), last = find("drawn arc");
  for (const Supports& on : {Supports{first, middle, last}, Supports{last, middle, first}}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
    ASSERT_EQ(blends.size(), 1u);
    VekCrvParam ends[2];
    int orientation;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    double radii[2];
    for (const int i : {0, 1}) blends[0].piece->GetFilletRadius(1, ends[i], radii[i]);
    EXPECT_LT(std::min(radii[0], radii[1]), 0.02);
  }
}

// Between a pipe, a hole through it and its bore they run to where that hole meets the bore. There no section is left.
TEST(TriTangentFillets, HaveSurfacesUpToWhereTheOuterSupportsTouch) {
  Groove model;
  const AlignedPart part(model.factory, VekMathAxis());
  Supports on;
  const char* const names[] = {"bore", "boss", "cross bore"};
  for (size_t i = 0; i < 3; ++i)
    for (const auto& [name, surface] : part.surfaces)
      if (name == names[i]) on[i] = {surface, i == 1 ? -1 : 1};
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
  EXPECT_EQ(blends.size(), 7u);
  for (const BlendPiece& blend : blends) EXPECT_NE(blend.surface, nullptr);
}

// Between two walls a ball that is as thick as a ring fits into it, and touches it all around. So does one where pipes
// of its thickness cross, in both of them. It stands still.
TEST(TriTangentFillets, AreNotMadeByBallsThatStandStill) {
  const AlignedModels model;
  const struct {
    const char* names[3];
    int sides[3];
  } cases[] = {{{"other side of the rib", "side of the rib", "ring"}, {1, 1, -1}},
               {{"bore", "back of the rib", "cross bore"}, {1, -1, -1}}};
  for (const auto& [names, sides] : cases)
    for (const AlignedPart* const part : {&model.drawn, &model.turned}) {
      VekSurface* on[3] = {};
      for (const auto& [name, surface] : part->surfaces)
        for (int i = 0; i < 3; ++i)
          if (name == names[i]) on[i] = surface;
      for (const int first : {0, 2}) {
        const int last = 2 - first;
        const std::unique_ptr<VekConnect> fillet(CreateConnect(model.factory, model.newest, on[first], sides[first],
                                                               on[1], sides[1], on[last], sides[last], VekSkillRunNow));
        EXPECT_EQ(fillet->GetNumberOfResults(), 0) << names[0] << ", " << first;
      }
    }
}

// The walls part, and half way the ball is as thick as the bottom is round: it touches that all around.
TEST(TriTangentFillets, ReachAMiddleAsRoundAsTheBall) {
  Groove model;
  constexpr double kRadius = 6;
  const VekMathAxis axis({0, 0, kRadius}, {0, 0, 1}, {0, -1, 0}, {1, 0, 0});
  VekSurface* const bottom = model.factory->CreateCylinder(axis, kRadius, 0, 100, VekPIBY2, 3 * VekPIBY2);
  const Supports on = {model.Towards(model.Wall(-1, 0.02, 0), {0, 1, 0}), model.Towards(bottom, {0, 0, 1}),
                       model.Towards(model.Wall(1, 0.02, 0), {0, -1, 0})};
  double narrowest = kRadius, widest = 0;
  for (const BlendPiece& blend : model.Blend(model.Fill(on))) {
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    double radii[2];
    for (const int i : {0, 1}) blend.piece->GetFilletRadius(0, ends[i], radii[i]);
    if (std::min(radii[0], radii[1]) > kRadius - 0.1) continue;  // where the ball cuts into the bottom
    narrowest = std::min({narrowest, radii[0], radii[1]}), widest = std::max({widest, radii[0], radii[1]});
  }
  EXPECT_NEAR(narrowest, 5, 0.01);
  EXPECT_NEAR(widest, kRadius, 0.01);
}

// A floor cuts a ring in halves, beside a post. Where ring and post become parallel there no section is known.
TEST(TriTangentFillets, EndWhereTheOuterSupportsBecomeParallel) {
  Groove model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const Supports on = {
      {{model.factory->CreateTorus(VekMathAxis({10, 0, 0}, x, y, z), 20, 0, Vek2PI, 10, 0, Vek2PI), 1},
       {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50), 1},
       {model.factory->CreateCylinder(VekMathAxis({45, 0, -30}, x, y, z), 20, 0, 70, 0, 0.7 * VekPI), 1}}};
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
  ASSERT_EQ(blends.size(), 1u);
  ExpectTouching(blends[0], on, 5);
}

// Inside a ring, on a floor through it, where the ball is about to reach around half of itself: there its surface folds
// for a hair, and many sections are needed.
TEST(TriTangentFillets, AreTurnedAsMostOfThemIs) {
  Groove model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const Supports on = {
      {{model.factory->CreateTorus(VekMathAxis({0, 0, 0}, y, -x, z), 30, 0, Vek2PI, 10, 0, Vek2PI), -1},
       {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50), 1},
       {model.Plane({0, 25, 0}, {0, 25, 1}, {1, 30, 0}, -50, -50, 50, 50), -1}}};
  const std::vector<BlendPiece> blends = model.Blend(model.FillByBall(on));
  EXPECT_GT(blends.size(), 0u);
  for (const BlendPiece& blend : blends) {
    constexpr int kPlaces = 20;
    const auto* const border = static_cast<const VekPCurve*>(blend.borders[0]);
    int turned = 0;
    for (int k = 1; k < kPlaces; ++k) {
      VekCrvParam at;
      at.SetParam(double(k) / kPlaces, border->GetLimits());
      VekSurParam onBlend, onRing;
      VekMathVector own, normal;
      border->GetSurParam(at, onBlend);
      ASSERT_TRUE(on[0].surface->InvertPoint(blend.surface->EvalPoint(onBlend), onRing));
      ASSERT_TRUE(blend.surface->EvalNormal(onBlend, own) && on[0].surface->EvalNormal(onRing, normal));
      turned += own * normal * on[0].side * blend.orientation > 0;
    }
    EXPECT_GT(turned, kPlaces / 2) << &blend - blends.data();
  }
}

// A pipe lies against a wall, along a line. Sections on both sides of it belong to different fillets: in between one
// would be a whole turn.
TEST(TriTangentFillets, DoNotPassWhereTheOuterSupportsTouch) {
  Groove model;
  const AlignedPart part(model.factory, VekMathAxis());
  Supports on;
  const char* const names[] = {"cross bore", "boss", "side of the rib"};
  for (size_t i = 0; i < 3; ++i)
    for (const auto& [name, surface] : part.surfaces)
      if (name == names[i]) on[i] = {surface, i == 0 ? -1 : 1};
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(on));
  EXPECT_EQ(blends.size(), 2u);  // one on each side of that place
  for (const BlendPiece& blend : blends) {
    VekCrvParam ends[2], at, other;
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    VekMathVector last;
    for (int k = 0; k <= 50; ++k) {
      at.SetParam(k / 50., VekCrvLimits(ends[0], ends[1]));
      blend.piece->Report(0, at, 2, other);
      const VekMathVector chord = blend.piece->GetGuide(2)->EvalPoint(other) - blend.piece->GetGuide(0)->EvalPoint(at);
      EXPECT_GE(chord * last, 0) << k;
      last = chord;
    }
  }
}

// Also where their sections are half turns, where a single step would lead round all of them, and where they end far
// from the borders of their supports.
TEST(TriTangentFillets, AreWholeOnPipes) {
  const AlignedModels frames;
  Groove model;
  for (const AlignedPart* const part : {&frames.drawn, &frames.turned}) {
    const VekMathVector x = part->Along(1, 0, 0), y = part->Along(0, 1, 0), z = part->Along(0, 0, 1);
    const auto post = [&](double radius, double height) {
      return model.factory->CreateCylinder(part->frame, radius, 0, height, 0, Vek2PI);
    };
    const auto floor = [&](double height) {
      VekPlane* const plane = model.factory->CreatePlane(VekMathPlane(part->At(0, 0, height), x, y));
      plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
      return plane;
    };
    VekSurface* const funnel =
        model.factory->CreateCone(VekMathAxis(part->At(0, 0, 0), x, -y, -z), 20, VekPI / 3, 0, Vek2PI, -30, 0);
    VekSurface* const pipe =
        model.factory->CreateCylinder(VekMathAxis(part->At(-20, 0, 20), y, z, x), 5, 0, 40, 0, Vek2PI);
    VekPlane* const wall = model.factory->CreatePlane(VekMathPlane(part->At(10, 0, 20), y, z));
    wall->SetLimits(VekSurLimits(-30, -20, 30, 20, wall->GetParamReference()));
    VekSurface* const stone = model.factory->CreateSphere(VekMathAxis(part->At(0, 0, 20), y, z, x), 5);
    VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(part->At(0, 0, 30), x, y, z), 10);
    VekSurface* const ring =
        model.factory->CreateTorus(VekMathAxis(part->At(0, 0, 10), x, y, z), 10, 0, Vek2PI, 5, 0, Vek2PI);
    const struct {
      Supports on;
      bool isBall;
      int count;
      double length;  // on the first support
    } cases[] = {
        {{{{floor(30), -1}, {floor(0), 1}, {post(10, 60), 1}}}, true, 1, 157.02},
        {{{{post(5, 60), 1}, {post(10, 60), -1}, {funnel, 1}}}, false, 1, 31.4},
        {{{{wall, -1}, {pipe, 1}, {post(5, 30), -1}}}, false, 0, 0},      // the balls are thicker than the post
        {{{{stone, 1}, {pipe, -1}, {ring, 1}}}, true, 0, 0},              // and here than the pipe
        {{{{stone, 1}, {ball, 1}, {post(10, 60), -1}}}, true, 2, 31.41},  // along the stone's seam
    };
    for (const auto& [on, isBall, count, length] : cases) {
      const std::vector<double> found = RunAndMeasure(*(isBall ? model.FillByBall(on) : model.Fill(on)), 3);
      EXPECT_EQ(found[0], count) << length;
      EXPECT_NEAR(found[1], length, 0.01);
    }
  }
}

// The patches of an imported sheet meet at an angle of 0.002, and so do those of its other skin. The hem is cut there
// once: the ball leaps over both creases together.
TEST(TriTangentFillets, LeapOverCreasesOfBothSkinsOfASheet) {
  Groove model;
  const double arch[] = {0, 6, 9, 9, 9, 6, 0}, bow[] = {0, 5, 0};
  VekMathGridOfPoints poles(7, 3);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 3; ++j)
      poles(i, j) = VekMathPoint(50 * i, 50 * j - 50, arch[i] + bow[j] + 0.1 * std::max(0, i - 3));
  VekNurbsSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 0.5, 1}, {3}), MakeKnots(2, {0, 1}), 0, poles, nullptr);
  VekSurface* const other = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                ->CreateOffsetSurface(-2, sheet, sheet->GetLimits());
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0.1, 1}, -50, -50, 350, 50);
  EXPECT_EQ(RunAndMeasure(*model.Fill({{{sheet, -1}, {wall, 1}, {other, 1}}}), 3)[0], 2);
}

// Most of their sections are wanted for the sake of a few others, behind the seams of post and ring.
TEST(TriTangentFillets, GoOnBehindSeams) {
  for (const double turn : {0., 1.1}) {
    Groove m;
    const VekMathAxis axis({10, 0, 0}, {std::cos(turn), std::sin(turn), 0}, {-std::sin(turn), std::cos(turn), 0},
                           {0, 0, 1});
    VekSurface* const post = m.factory->CreateCylinder(axis, 10, 0, 40, 0, Vek2PI);
    VekSurface* const ring = m.factory->CreateTorus(axis, 20, 0, Vek2PI, 10, 0.3 * turn, 0.3 * turn + Vek2PI);
    VekSurface* const wall = m.Plane({30, 0, 0}, {30, 0, 1}, {30, 1, 0}, -50, -50, 50, 50);
    EXPECT_NEAR(RunAndMeasure(*m.Fill({{{ring, -1}, {post, 1}, {wall, 1}}}), 3)[3], 92.902, 0.01) << turn;
  }
}

// The rounded top of a bent rail. Behind the seam of its inner side there is less than a hundredth of it.
TEST(TriTangentFillets, KeepShortRestsBehindSeams) {
  Groove m;
  VekSurface* const inside = m.factory->CreateCylinder(VekMathAxis(), 290, 0, 80, 0, Vek2PI);
  VekSurface* const outside = m.factory->CreateCylinder(VekMathAxis(), 310, 0, 80, VekPI / 2, Vek2PI + 0.01);
  VekSurface* const top = m.Plane({0, 0, 40}, {1, 0, 40}, {0, 1, 40}, -1000, -1000, 1000, 1000);
  EXPECT_EQ(RunAndMeasure(*m.Fill({{{inside, 1}, {top, -1}, {outside, -1}}}), 3)[0], 2);
}

// The walls of an oval tube begin a degree apart. Both ends of the short part between their seams lie on the long one.
TEST(TriTangentFillets, CloseTheRimBetweenTwoSeams) {
  const auto measure = [](double apart) {
    Groove m;
    const auto wall = [&](double width, double start) {
      return MakeSplineSurface(
          m.factory,
          [=](double u, double v) {
            const double angle = start + Vek2PI * u;
            return VekMathPoint(1.1 * width * std::cos(angle), width * std::sin(angle), 100 * v);
          },
          1, 1, 27, 8);
    };
    VekSurface* const top = m.Plane({0, 0, 60}, {1, 0, 60}, {0, 1, 60}, -100, -100, 100, 100);
    return RunAndMeasure(*m.Fill({{{wall(40, 0.1), -1}, {top, -1}, {wall(35, 0.1 + apart), 1}}}), 3)[1];
  };
  EXPECT_NEAR(measure(0.017), measure(1), 0.1);
}

// From a flat dish with a hole to a wall, the arcs that belong to the floor below would soon miss it. They end before.
TEST(TriTangentFillets, TouchTheSecondSupportAllAlong) {
  Groove model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const Supports on = {{{model.factory->CreateCone(VekMathAxis({50, 20, 0}, x, y, z), 15, 0.3, 0, Vek2PI, 0, 30), -1},
                        model.Towards(model.Floor(), z),
                        model.Towards(model.Wall(-1, 0, 0), y)}};
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(on), 0, 2);
  EXPECT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends)
    for (int k = 1; k < 10; ++k) {
      VekCrvParam ends[2], at;
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
      at.SetParam(k / 10., VekCrvLimits(ends[0], ends[1]));
      VekSurParam there;
      EXPECT_TRUE(blend.surface->InvertPoint(blend.piece->GetGuide(1)->EvalPoint(at), there)) << k;
    }
}

// A road falls a little to both sides of its flat middle: one arc can round all of it.
TEST(TriTangentFillets, CrownARoad) {
  Groove model;
  const VekMathVector along(0, 1, 0);
  const auto strip = [&](const VekMathPoint& middle, const VekMathVector& across, double width) {
    VekPlane* const plane = model.factory->CreatePlane(VekMathPlane(middle, across, along));
    plane->SetLimits(VekSurLimits(-width, -50, width, 50, plane->GetParamReference()));
    return plane;
  };
  for (const double slope : {0.02, 0.04, 0.2}) {
    const Supports on = {{{strip({-30, 0, -20 * slope}, {1, 0, slope}, 20), -1},
                          {strip({0, 0, 0}, {1, 0, 0}, 10), -1},
                          {strip({30, 0, -20 * slope}, {1, 0, -slope}, 20), -1}}};
    const std::vector<double> found = RunAndMeasure(*model.Fill(on), 3);
    EXPECT_EQ(found[0], 1) << slope;
    EXPECT_NEAR(found[2], 100, 0.01) << slope;
  }
}

// The ball that rolls round a stone on the floor, beside a wall, touches both along circles, which run opposite ways.
TEST(TriTangentFillets, TouchPlanesAlongCircles) {
  Groove model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const Supports on = {{{model.factory->CreateSphere(VekMathAxis({50, -15, 8}, x, y, z), 8), 1},
                        model.Towards(model.Floor(), z),
                        model.Towards(model.Wall(1, 0, 0), -y)}};
  const std::vector<BlendPiece> blends = model.Blend(model.FillByBall(on));
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends)
    for (int k = 0; k <= 10; ++k) {
      const VekConnectPieceCx2& piece = *blend.piece;
      VekCrvParam ends[2], at, onFloor, onWall;
      int orientation;
      piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      at.SetParam(k / 10., VekCrvLimits(ends[0], ends[1]));
      piece.Report(0, at, 1, onFloor), piece.Report(0, at, 2, onWall);
      double radius;
      piece.GetFilletRadius(0, at, radius);
      const VekMathPoint centre = piece.GetGuide(1)->EvalPoint(onFloor) + z * radius;
      EXPECT_NEAR(centre.DistanceTo(piece.GetGuide(0)->EvalPoint(at)), radius, 1e-3) << k;
      EXPECT_LE(centre.DistanceTo(piece.GetGuide(2)->EvalPoint(onWall) - y * radius), 1e-3) << k;
    }
}

// A pipe lies across a funnel, and a wall cuts both. The parameters of a cone are lines along which it is exact, and
// cells that became ever thinner there were of no use: both blends were lost in a search without an end.
TEST(TriTangentFillets, LieBetweenAFunnelAndAPipe) {
  Groove model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const Supports on = {{{model.factory->CreateCone(VekMathAxis({}, x, y, z), 20, VekPI / 4, 0, Vek2PI, -15, 25), 1},
                        model.Towards(model.Plane({0, 5, 0}, {0, 5, 1}, {1, 5, 0}, -50, -50, 50, 50), y),
                        {model.factory->CreateCylinder(VekMathAxis({0, 0, 5}, z, x, y), 20, -30, 30, 0, Vek2PI), 1}}};
  const std::vector<double> answer = RunAndMeasure(*model.FillByBall(on), 3);
  EXPECT_EQ(answer[0], 2);
}

// Between walls that begin above the hollows of a wavy floor. At even samples all waves may look like a plane.
TEST(TriTangentFillets, FillAGrooveOverEachOfManyWaves) {
  Groove model;
  constexpr int kWaves = 320;
  Supports on;
  for (const int i : {0, 2}) {
    const double y = i == 0 ? -4 : 4;
    on[size_t(i)] =
        model.Towards(model.Plane({0, y, 0}, {1, y, 0}, {0, y, 1}, 0, 4.5, 10 * kWaves, 30), VekMathVector(0, -y, 0));
  }
  on[1] = model.Towards(model.Corrugation(kWaves), VekMathVector(0, 0, 1));
  const std::unique_ptr<VekConnect> blend = model.Fill(on);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), kWaves);
}

// Walls of many patches, as scans have them, are not compared place by place with each other: not even round ones,
// where each place has another one that is as far away as any.
TEST(TriTangentFillets, TakeTimeAsTheNumberOfPatchesGrows) {
  const auto measure = [](int arcs) {
    Groove model;
    const auto wall = [&](double radius) {
      return MakeSplineSurface(
          model.factory,
          [=](double u, double v) {
            return VekMathPoint(-radius * std::cos(6 * u - 3), radius * std::sin(6 * u - 3), 30 * v);
          },
          60, 30, arcs, arcs);
    };
    const Supports on = {model.Towards(wall(10), {-1, 0, 0}),
                         model.Towards(model.Plane({}, {1, 0, 0}, {0, 1, 0}, -20, -20, 20, 20), {0, 0, 1}),
                         model.Towards(wall(16), {1, 0, 0})};
    const std::unique_ptr<VekConnect> blend = model.Fill(on);
    const double time = TimeOf([&] { blend->Run(); });
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(20, measure, 15, 60));  // sixteen times as many patches
}

// Balls between a floor and a ceiling touch both sides of each hollow of a wavy sheet. Equal waves have starts in one
// line, and even samples may see them as a plane.
TEST(TriTangentFillets, LieOnBothSidesOfEachOfManyHollows) {
  const struct {
    int waves, arcs;  // of each wave
    double phase;
    int count;
  } cases[] = {{60, 8, 0, 119}, {128, 2, VekPIBY2, 256}};
  for (const auto& [waves, arcs, phase, count] : cases) {
    Groove model;
    VekMathSetOfPointsND places(3);
    for (int i = 0; i <= arcs * waves; ++i) {
      const double place[] = {10. * i / arcs, -10, 2 * std::sin(i * Vek2PI / arcs + phase)};
      places.AddPoint(place);
    }
    VekCurve* const profile = model.factory->CreateSpline(places);
    VekSurface* const sheet =
        model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 20);
    const auto level = [&](double z) { return model.Plane({0, 0, z}, {1, 0, z}, {0, 1, z}, 0, -10, 10. * waves, 10); };
    const std::unique_ptr<VekConnect> blend = model.FillByBall(
        {model.Towards(sheet, {0, 0, 1}), model.Towards(level(0), {0, 0, 1}), model.Towards(level(2), {0, 0, -1})});
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), count);
  }
}

// Hills that rise through a floor, below a ceiling: the longer their row, the longer the search.
TEST(TriTangentFillets, GoRoundEachOfManyHills) {
  Groove model;
  constexpr int kHills = 110, kPatches[2] = {4 * kHills - 2, 6};
  std::vector<double> knots[2];
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i <= kPatches[k]; ++i) knots[k].push_back(10 * i);
  VekMathGridOfPoints poles(kPatches[0] + 3, kPatches[1] + 3);
  for (int i = 0; i < kPatches[0] + 3; ++i)
    for (int j = 0; j < kPatches[1] + 3; ++j) {
      const bool isHill = j > 2 && j < 6;  // four poles along the row for each
      poles(i, j) = {10. * i, 10. * j,
                     isHill ? 18 * std::pow(std::sin(i * VekPI / 4) * std::sin((j - 2) * VekPI / 4), 2) - 8 : -8};
    }
  VekSurface* const hills =
      model.factory->CreateNurbsSurface(MakeKnots(3, knots[0]), MakeKnots(3, knots[1]), 0, poles, nullptr);
  const auto level = [&](double z) {
    return model.Plane({0, 0, z}, {1, 0, z}, {0, 1, z}, 0, 0, 10. * kPatches[0] + 20, 80);
  };
  const std::unique_ptr<VekConnect> blend = model.Fill(
      {model.Towards(hills, {0, 0, 1}), model.Towards(level(0), {0, 0, 1}), model.Towards(level(10), {0, 0, -1})});
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), kHills);
}

// A ball as round as its support touches it everywhere: on copies that is a region of places, and not one fillet.
// Counted are the steps of the search, each for 256.
TEST(TriTangentFillets, AreSoonGivenUpBetweenCopiesOfABall) {
  static int steps;
  Groove model;
  const auto ball = [&] { return model.factory->CreateSphere(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10); };
  const std::unique_ptr<VekConnect> blend = model.Fill({{{ball(), 1}, {ball(), -1}, {ball(), 1}}});
  steps = 0;
  const VekMathInterruption count([](int, int) -> unsigned char { return ++steps, 0; });
  EXPECT_EQ(RunAndMeasure(*blend, 3)[0], 0);
  EXPECT_LT(steps, 2000);
}

// The offset of a dish that bends more sharply than that folds back along a curve around its middle, and its normal
// turns over there. Cells across such a curve stay unclear however small they are. The balls touch it along x = 0, on
// three stretches; the lengths are integrals. Counted are the steps, as above.
TEST(TriTangentFillets, AreFoundOnBothSidesOfAFold) {
  static int steps;
  Groove model;
  const auto dish = [](double u, double v) {
    const double x = 60 * u - 30, y = 60 * v - 30;
    return VekMathPoint(x, y, (x * x + 2 * y * y) / 60);
  };
  VekSurface* const base = MakeSplineSurface(model.factory, dish, 60, 60, 6, 6);
  VekSurface* const folded = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateOffsetSurface(25, base, base->GetLimits());
  const auto wall = [&](double x) {
    return model.Towards(model.Plane({x, 0, 0}, {x, 1, 0}, {x, 0, 1}, -50, -50, 50, 100), {-x, 0, 0});
  };
  const std::unique_ptr<VekConnect> blend = model.Fill({wall(-8), {folded, 1}, wall(8)});
  steps = 0;
  const VekMathInterruption count([](int, int) -> unsigned char { return ++steps > 1000; });
  const std::vector<double> answer = RunAndMeasure(*blend, 3);
  EXPECT_EQ(answer[0], 3);
  EXPECT_NEAR(answer[1], 37.57, 0.02);
  EXPECT_NEAR(answer[2], 49.43, 0.01);
}

// The offset of a funnel runs on behind its apex, and that of a ring crosses its axis: their normals turn over there.
// The balls touch the funnel along two whole lines, and the ring along two circles, outside and within.
TEST(TriTangentFillets, AreFoundOnBothSidesOfAnApex) {
  static int steps;
  Groove model;
  const VekMathAxis axis({0, 0, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  const auto offset = [&](double distance, VekSurface* base) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
        ->CreateOffsetSurface(distance, base, base->GetLimits());
  };
  // A pair of faces that look at each other.
  const auto face = [&](const VekMathVector& at, const VekMathVector& along) {
    const VekMathPoint origin = VekMathPoint(0, 0, 0) + at;
    return model.Towards(model.Plane(origin, origin + along, origin + (at ^ along), -150, -150, 150, 150), -at);
  };
  const VekMathVector x(1, 0, 0), y(0, 8, 0), z(0, 0, 5);
  const struct {
    Supports on;
    int count;
    double length;
  } cases[] = {
      {{{face(-y, x),
         {offset(-10, model.factory->CreateCone(axis, 20, VekPI / 3, 0, Vek2PI, -30, 30)), 1},
         face(y, x)}},
       4,
       120},
      {{{face(-z, x), {offset(20, model.factory->CreateTorus(axis, 20, 0, Vek2PI, 8, 0, Vek2PI)), 1}, face(z, x)}},
       2,
       Vek2PI * (48 + 8)},
  };
  for (const auto& [on, count, length] : cases) {
    steps = 0;
    const VekMathInterruption interruption([](int, int) -> unsigned char { return ++steps > 1000; });
    const std::vector<double> answer = RunAndMeasure(*model.Fill(on), 3);
    EXPECT_EQ(answer[0], count);
    EXPECT_NEAR(answer[2], length, 0.2);
  }
}

TEST(TriTangentFillets, CanBeReplayed) {
  CheckReplay("VekConnectTriTangent", [](bool isFirst) {
    Groove model;
    VekSurface* const floor = model.Floor();
    const Supports on = {model.Towards(model.Wall(-1, 0, 0), {0, 1, 0}),
                         {floor, 1},
                         model.Towards(model.Wall(1, isFirst ? 0 : 0.1, 0), {0, -1, 0})};
    VekEdgeCurve* edges[2];
    for (const int i : {0, 1}) {
      VekSurface* const wall = on[size_t(2 * i)].surface;
      const double y = 10 * i - 5;
      edges[i] = model.Edge(model.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(100, 0), wall),
                            model.factory->CreatePLine(floor->CreateParam(0, y), floor->CreateParam(100, y), floor));
    }
    const std::unique_ptr<VekConnect> blend = model.Fill(on);
    if (isFirst) blend->SetCommonCurves(1, 1, &edges[0], &edges[1], nullptr, nullptr);
    blend->Run();
  });
}
