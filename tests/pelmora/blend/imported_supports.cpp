// Blends on shapes as other programs write them: rational, with few decimals, so that there are slight kinks between
// their patches.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "BlendModel.h"
#include "ImportedShapes.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathTransformation.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// The centres of ball, or ring, and fillet are equally high: so the contact runs along a line between patches, or along
// the seam.
TEST(ImportedSupports, AreTouchedAlongLinesBetweenPatches) {
  constexpr double kHeight = 3;
  const struct {
    const char* name;
    ImportedProfile profile;
    double lengths[2];  // of the contacts with the floor and the shape; on the ring, of the inner and the outer one
  } shapes[] = {{"ball", MakeBall(0, 12, kHeight), {Vek2PI * (12 + kHeight), Vek2PI * 12}},
                {"ring", MakeRing(30, 9, kHeight), {Vek2PI * 60, Vek2PI * 60}}};
  for (const auto& [name, profile, wanted] : shapes)
    for (int turn = 0; turn < 8; ++turn) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      BlendModel model;
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekSurface* const shape = Import(model.factory, place, profile);
      VekSurface* const floor = model.Plane(place * VekMathPoint(0, 0, 0), place * VekMathPoint(1, 0, 0),
                                            place * VekMathPoint(0, 1, 0), -90, -90, 90, 90);
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(model.factory, model.newest, floor, shape, VekSkillRunNow));
      std::array<double, 2> lengths{};
      while (meeting->NextCurve()) {
        VekConstantFilletTool tool(model.newest, kHeight);
        const std::unique_ptr<VekConnect> fillet = model.Create({floor, 1}, {shape, 1}, tool, true);
        fillet->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
        const std::vector<double> answer = RunAndMeasure(*fillet, 2);
        for (const size_t i : {0, 1}) lengths[i] += answer[i + 1];
      }
      for (const size_t i : {0, 1}) EXPECT_NEAR(lengths[i], wanted[i], 0.2);
    }
}

// The contact runs through both poles and along the seam, where rounding leads it from side to side. No part is told on
// both of them.
TEST(ImportedSupports, AreTouchedOnceAlongTheirSeam) {
  constexpr double kSize = 5;
  struct Case {
    double radius;
    int turn;
  };
  for (const auto& [radius, turn] : {Case{15, 3}, {15, 13}, {40, 2}, {40, 7}, {40, 9}, {40, 12}}) {
    SCOPED_TRACE(testing::Message() << "radius " << radius << ", turn " << turn);
    BlendModel model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const ball = Import(model.factory, place, MakeBall(0, radius));
    VekSurface* const wall = model.Plane(place * VekMathPoint(0, -kSize, 0), place * VekMathPoint(0, -kSize, 1),
                                         place * VekMathPoint(1, -kSize, 0), -90, -90, 90, 90);
    VekConstantFilletTool tool(model.newest, kSize);
    EXPECT_NEAR(RunAndMeasure(*model.Create({ball, 1}, {wall, 1}, tool), 2)[1], Vek2PI * radius, 0.1);
  }
}

// Three decimals leave kinks between the patches of a flat floor and of a pipe. No blend could be tangent to both sides
// of one: contacts would sway there, in ever shorter arcs.
TEST(ImportedSupports, AreTouchedWithoutTheirKinks) {
  constexpr double kRadius = 12, kSize = 2, kUnit = 1e-3;
  for (int turn = 0; turn < 8; ++turn) {
    SCOPED_TRACE(testing::Message() << "turn " << turn);
    BlendModel model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints corners(5, 5);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 5; ++j) {
        corners(i, j) = place * VekMathPoint(20 * i - 43, 20 * j - 37, 0);
        for (int k = 0; k < 3; ++k) corners(i, j)[k] = std::round(corners(i, j)[k] / kUnit) * kUnit;
      }
    const VekKnotVector knots = MakeKnots(1, {0, 20, 40, 60, 80});
    VekSurface* const floor = model.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr);
    VekSurface* const pipe = Import(model.factory, place, MakePipe(kRadius, -5, 30), kUnit);
    VekConstantFilletTool tool(model.newest, kSize);
    double bends[2] = {};
    for (const BlendPiece& blend : model.Blend({floor, 1}, {pipe, 1}, tool))
      for (const int i : {0, 1}) {
        const VekCurve* const contact = blend.piece->GetGuide(i);
        const std::unique_ptr<VekMaxCurveCurvature> bend(
            VekCreateMaxCurveCurvature(model.factory, model.newest, contact, contact->GetLimits()));
        bend->Run();
        bends[i] = std::max(bends[i], bend->GetMaxCurvature());
      }
    EXPECT_NEAR(bends[0] * (kRadius + kSize), 1, 0.1);
    EXPECT_NEAR(bends[1] * kRadius, 1, 0.1);
  }
}

// The ends of a wall are rounded off, in one surface with it. The fillet touches the floor along a line between patches
// of that: rounding leads the contact now to one side of it, now to the other.
TEST(ImportedSupports, AreTouchedAlongALineInAFlatFace) {
  constexpr double kSize = 1, kHalf = 30, kRound = 2, kUnit = 1e-5;
  const double w = std::sqrt(0.5),
               ends[][3] = {
                   {-kHalf - kRound, -kRound, 1}, {-kHalf - kRound, 0, w},     {-kHalf, 0, 1}, {0, 0, 1}, {kHalf, 0, 1},
                   {kHalf + kRound, 0, w},        {kHalf + kRound, -kRound, 1}};
  for (int turn = 0; turn < 16; ++turn) {
    SCOPED_TRACE(testing::Message() << "turn " << turn);
    BlendModel model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const auto type = [&](double x, double y, double z) {
      VekMathPoint at = place * VekMathPoint(x, y, z);
      for (int k = 0; k < 3; ++k) at[k] = std::round(at[k] / kUnit) * kUnit;
      return at;
    };
    VekMathGridOfPoints onFloor(2, 3), onWall(7, 2);
    std::vector<double> weights;
    for (int i = 0; i < 6; ++i)
      onFloor(i / 3, i % 3) = type(i < 3 ? -40 : 40, i % 3 == 0 ? -5 : i % 3 == 1 ? kSize : 5, 0);
    for (int i = 0; i < 14; ++i)
      onWall(i % 7, i / 7) = type(ends[i % 7][0], ends[i % 7][1], i < 7 ? 0 : 20), weights.push_back(ends[i % 7][2]);
    VekSurface* const floor =
        model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 0.6, 1}), 0, onFloor, nullptr);
    VekSurface* const wall = model.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3}, {2, 2}), MakeKnots(1, {0, 1}),
                                                               1, onWall, weights.data());
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, floor, wall, VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    VekConstantFilletTool tool(model.newest, kSize);
    const std::unique_ptr<VekConnect> fillet = model.Create({floor, 1}, {wall, -1}, tool, true);
    fillet->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
    EXPECT_NEAR(RunAndMeasure(*fillet, 2)[2], 2 * kHalf + VekPI * kRound, 0.01);
  }
}

// The inner skin of a drafted corner is the offset of an imported cone, and so a cone, too.
TEST(ImportedSupports, MayBeOffsets) {
  constexpr double kFoot = 6, kHead = 8, kHigh = 30, kThick = 1;
  for (int turn = 0; turn < 8; ++turn) {
    BlendModel model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const cone = Import(model.factory, place, MakeCone(kFoot, kHead, -5, kHigh));
    VekMathVector normal;
    const VekSurParam start = cone->GetLimits().GetLow();
    cone->EvalNormal(start, normal);
    const VekMathPoint axis = place * VekMathPoint(0, 0, -5);
    const double inwards = normal * (axis - cone->EvalPoint(start)) > 0 ? 1 : -1;
    VekSurface* const skin = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateOffsetSurface(inwards * kThick, cone, cone->GetLimits());
    VekSurface* const floor = model.Plane(place * VekMathPoint(0, 0, 0), place * VekMathPoint(1, 0, 0),
                                          place * VekMathPoint(0, 1, 0), -90, -90, 90, 90);
    VekConstantFilletTool tool(model.newest, 1);
    const std::vector<BlendPiece> fillets = model.Blend({skin, static_cast<int>(inwards)}, {floor, 1}, tool);
    EXPECT_FALSE(fillets.empty()) << turn;
    for (const BlendPiece& fillet : fillets)
      for (const int i : {0, 1}) EXPECT_LT(fillet.piece->GetGuide(i)->GetNumberOfArcs(), 60) << turn;
  }
}
