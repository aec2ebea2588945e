// Fillets along edges on which the supports go on in each other for a while.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "VekConnectComputer.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// A floor and a slope on it that rises, along the x axis from 0 to 100, only up to 20 to both sides of one place.
struct Dent : BlendModel {
  static constexpr double kRadius = 5, kHalf = 20;
  static constexpr int kSpans = 10;

  // The place is a multiple of ten.
  Dent(double scale, double steepness, int centre) : BlendModel(scale) {
    floor = Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(1, 0, 0), -kHalf * s, -50 * s, kHalf * s,
                  150 * s);
    std::vector<double> along;
    for (int k = 0; k <= kSpans; ++k) along.push_back(0.1 * k);
    VekMathGridOfPoints poles(2, kSpans + 3);
    for (int k = 0; k < kSpans + 3; ++k)
      for (const int i : {0, 1}) {
        // Poles stand where a straight line has them.
        const double x = k < 2 ? 10. / 3 * k : k > kSpans ? 100 - 10. / 3 * (kSpans + 2 - k) : 10 * (k - 1);
        const double y = (2 * i - 1) * kHalf;
        poles(i, k) = VekMathPoint(x * s, y * s, 10 * (k - 1) == centre ? y * s * steepness : 0);
      }
    slope = factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(3, along), 0, poles, nullptr);
    VekPCurve* const curves[2] = {factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(0, 100 * s), floor),
                                  factory->CreatePLine(slope->CreateParam(0.5, 0), slope->CreateParam(0.5, 1), slope)};
    VekMathSetOfPointsND ends(2);
    for (const bool end : {false, true}) {
      double params[2];
      for (int i = 0; i < 2; ++i) params[i] = (end ? curves[i]->GetEndLimit() : curves[i]->GetStartLimit()).GetParam();
      ends.AddPoint(params);
    }
    edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), ends, 0.01 * s);
  }
  std::unique_ptr<VekConnect> MakeBlend(double along = 0.5) {
    std::unique_ptr<VekConnect> blend = Create({floor, 1}, {slope, 1}, tool);
    VekCrvParam place;
    place.SetParam(along, edge->GetLimits());
    blend->SetCommonCurve(edge, &place, nullptr);
    return blend;
  }

  VekSurface *floor, *slope;
  VekMergedCurve* edge;
  VekConstantFilletTool tool{newest, kRadius* s};
};

}  // namespace

// Wherever that is: the blend goes as far as its contacts are apart by a resolution, with few sections.
TEST(SmoothEdges, AreBlendedWhereTheyAreSharp) {
  const struct {
    double scale, steepness;
    int centre;
  } cases[] = {{1, 0.3, 50},   {1, 0.3, 70},    {1, 0.05, 20}, {1, 0.01, 60}, {1, 0.003, 80},
               {1e2, 0.3, 80}, {1e-2, 0.3, 30}, {1, 0.02, 20}, {7, 0.05, 80}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.scale << " " << c.steepness << " " << c.centre);
    Dent dent(c.scale, c.steepness, c.centre);
    const std::vector<BlendPiece> blend = dent.Blend(dent.MakeBlend());
    ASSERT_EQ(blend.size(), 1u);
    double ends[2][14];
    blend[0].piece->GetEndPoints(ends[0], ends[1]);
    if (ends[0][1] > ends[1][1]) std::swap(ends[0], ends[1]);
    const double least = dent.factory->GetResolution() / (Dent::kRadius * dent.s * c.steepness);
    const double reach = 20 - 10 * std::cbrt(6 * least);
    EXPECT_NEAR(ends[0][1] / dent.s, c.centre - reach, 0.05);
    EXPECT_NEAR(ends[1][1] / dent.s, c.centre + reach, 0.05);
    EXPECT_LE(blend[0].piece->GetNumberOfPoints(), 30);
  }
}

// The limits leave out what lies beside the edge.
TEST(SmoothEdges, MayBeginOutsideTheLimits) {
  Dent dent(1, 0.3, 50);
  const VekSurLimits far(10, 0, 20, 100, dent.floor->GetParamReference());
  for (const bool isRelaxed : {false, true}) {
    const std::unique_ptr<VekConnect> blend = dent.MakeBlend(0.4);
    blend->SetSupportLimits(0, far);
    blend->SetRelaxDomainForInits(isRelaxed);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), isRelaxed);
    EXPECT_EQ(blend->GetNumberOfInits(VekConnectComputer::kByContinuation), isRelaxed);
  }
}

// A blend is judged by its start, unless that lies beside what the caller needs.
TEST(SmoothEdges, AreJudgedWhereTheyAreNeeded) {
  Dent dent(1, 0.3, 50);
  for (const double from : {40., 58.}) {
    SCOPED_TRACE(from);
    const std::unique_ptr<VekConnect> blend = dent.MakeBlend();
    blend->SetSupportMaxLimits(0, VekSurLimits(-20, from, 20, from + 12, dent.floor->GetParamReference()));
    VekConnectComputer* const computer = blend->CreateComputer();
    computer->Run();
    ASSERT_EQ(computer->GetNumberOfResults(), 1);
    computer->Beginning(), computer->Next();
    const double along = (*computer->GetResult().points)[computer->GetInitIndex()][1];
    EXPECT_GE(along, from);
    EXPECT_LE(along, from + 12);
    EXPECT_EQ(std::fabs(along - 50) < 1e-3, from < 50);
  }
}
