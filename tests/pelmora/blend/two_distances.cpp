// Fillets whose contacts stand across a spine, each at a distance of its own from it.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCompositeLaw.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"

namespace {

// The spine is a line along x, from -10 to 110; sizes are told at its ends.
struct DistanceModel : BlendModel {
  using BlendModel::BlendModel;
  // The polynomial counts from the low end of its interval, so it holds the start value and the
  // change divided by the length. MakeLaw(0, 1, 4, 10) gets {4, 6} and gives 7 at 0.5. The two
  // limits must differ.
  VekCompositeLaw* MakeLaw(double from, double to, double start, double end) {
    const double params[2] = {from, to}, line[2] = {start, (end - start) / (to - from)};
    VekMathPolynomX law(1, line);
    VekMathFunctionX* const part = &law;
    return factory->CreateCompositeLaw(1, params, &part);
  }
  // Distances are told over a ratio from 0 to 1, and the mapping leads from the spine's own
  // parameters to that ratio. Without scaling, a contact at x therefore belongs to the ratio (x +
  // 10) / 120.
  std::unique_ptr<VekVariableFilletD1D2Tool> MakeTool(double start1, double end1, double start2, double end2) {
    VekCurve* const spine = factory->CreateLine(VekMathPoint(-10 * s, 0, 0), VekMathPoint(110 * s, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    VekCompositeLaw* const mapping = MakeLaw(on.GetLowParam(), on.GetHighParam(), 0, 1);
    return std::make_unique<VekVariableFilletD1D2Tool>(newest, spine, MakeLaw(0, 1, start1 * s, end1 * s),
                                                       MakeLaw(0, 1, start2 * s, end2 * s), mapping, mapping, nullptr);
  }
};

}  // namespace

TEST(TwoDistances, AreKeptOnBothSupports) {
  DistanceModel model;
  // Every term holds a factor y, so the height is 0 along y = 0. Both hills thus meet exactly in
  // the spine, and distances from the edge are distances from the x axis.
  const auto makeHills = [&](double slope, double height) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x, y, slope * y + height * std::sin(0.05 * x) * y / 60 + 0.002 * y * y);
        },
        100, 120);
  };
  // The wall's normal points to -y, as it is spanned by x and z. Side -1 turns it round, so the
  // fillet lies where y and z are positive.
  const BlendSupport pairs[][2] = {{{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
                                    {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50), -1}},
                                   {{makeHills(0.6, 8), 1}, {makeHills(-0.5, 5), 1}}};
  const auto tool = model.MakeTool(4, 10, 8, 5);
  for (const auto& [first, second] : pairs) {
    const std::vector<BlendPiece> blends = model.Blend(first, second, *tool);
    ASSERT_EQ(blends.size(), 1u);
    const BlendSupport supports[2] = {first, second};
    for (double part = 0; part <= 1; part += 0.02) {
      double x[2];
      for (int i = 0; i < 2; ++i) {
        const auto* const border = dynamic_cast<const VekPCurve*>(blends[0].borders[size_t(i)]);
        ASSERT_NE(border, nullptr);
        VekCrvParam at;
        // With limits, the first argument is a ratio: 0 is the low end of the border and 1 the
        // high one.
        at.SetParam(part, border->GetLimits());
        VekSurParam onBlend, foot;
        border->GetSurParam(at, onBlend);
        const VekMathPoint contact = blends[0].surface->EvalPoint(onBlend);
        ASSERT_TRUE(supports[i].surface->InvertPoint(contact, foot)) << i << " at " << part;
        VekMathVector normal, own;
        ASSERT_TRUE(supports[i].surface->EvalNormal(foot, normal) && blends[0].surface->EvalNormal(onBlend, own));
        // Sides and orientation turn both normals the same way. A product above 1 - 1e-8 allows an
        // angle of about 1.4e-4 between them, so the blend is tangent to the support.
        EXPECT_GT(own * normal * supports[i].side * blends[0].orientation, 1 - 1e-8) << i << " at " << part;
        x[i] = contact.GetX();
        // At x = 50 the place is 0.5, which asks for 7 on the first support and 6.5 on the second
        // one.
        const double place = (x[i] + 10) / 120;
        EXPECT_NEAR(std::hypot(contact.GetY(), contact.GetZ()), i == 0 ? 4 + 6 * place : 8 - 3 * place, 1e-3);
      }
      // One parameter of both borders belongs to one section, and that stands across the spine.
      EXPECT_NEAR(x[0], x[1], 1e-3);
    }
  }
}

// However the place is rounded where a blend ends in a point, or in an edge: with a size that shrinks evenly all
// contacts are straight.
TEST(TwoDistances, ShrinkToNothingAlikeAtEveryScale) {
  // Start and end on the first support, then on the second one. The first row ends in a point, the
  // next two end in edges, and the last one keeps a width everywhere.
  const double sizes[][4] = {{4, 0, 3, 0}, {4, 0, 3, 3}, {4, 0, 0, 3}, {4, 1, 3, 1}};
  for (const auto& [start1, end1, start2, end2] : sizes)
    for (const double scale : {0.01, 1., 3., 7., 100.}) {
      SCOPED_TRACE(testing::Message() << start1 << " to " << end1 << ", " << start2 << " to " << end2 << " at "
                                      << scale);
      DistanceModel model(scale);
      const auto tool = model.MakeTool(start1, end1, start2, end2);
      // The faces reach exactly as far as the spine, from -10 to 110, so that they do not cut off
      // the end where a size vanishes.
      const std::vector<BlendPiece> blends = model.Blend(
          {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10 * scale, -50 * scale, 110 * scale, 50 * scale), 1},
          {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -10 * scale, -50 * scale, 110 * scale, 50 * scale), -1}, *tool);
      ASSERT_EQ(blends.size(), 1u);
      EXPECT_EQ(blends[0].piece->GetNumberOfPoints(), 3);
    }
}

// Chords are 5 long; nobody searches for twists.
TEST(TwoDistances, GiveVALengthAndNoTwists) {
  DistanceModel model;
  const auto tool = model.MakeTool(4, 4, 3, 3);
  const std::vector<BlendPiece> blends =
      model.Blend({model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
                  {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50), -1}, *tool);
  ASSERT_EQ(blends.size(), 1u);
  double low[2], high[2];
  blends[0].surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // Distances of 4 and 3 at a right angle give a chord of 5, and the surface is 1.1 times as long
  // in v: 5.5.
  EXPECT_NEAR(high[1] - low[1], 1.1 * 5, 1e-6);
  VekCrvParam ends[2];
  int sense, kind;
  blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], sense, 0);
  EXPECT_TRUE(blends[0].piece->IsTwistDetectionPertinent());
  // The kind has no value before this call, so the 0 below has to come from it.
  EXPECT_FALSE(blends[0].piece->TwistedSurface(ends[0], ends[1], 0, kind));
  EXPECT_EQ(kind, 0);
}

// A pipe that dips into a floor. Outside it, the floor is as far from the edge, and still above the pipe's bottom.
TEST(TwoDistances, StayOnTheirSideOfTheEdge) {
  DistanceModel model;
  // The circle of the pipe has its centre at y = -8, z = 6. At the floor its half width is 8, so
  // it passes y = 0, where the spine runs, and its bottom lies at z = -4.
  VekSurface* const pipe =
      model.factory->CreateCylinder(VekMathAxis({-10, -8, 6}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 10, 0, 120, 0, Vek2PI);
  // At the start the floor has places 5 away from the edge at y = -5, in the pipe, and at y = 5,
  // outside. Only the first kind is wanted.
  const auto tool = model.MakeTool(5, 2, 2, 6);
  const std::vector<BlendPiece> blends =
      model.Blend({model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -50, 110, 50), -1}, {pipe, -1}, *tool);
  EXPECT_EQ(blends.size(), 1u);
}

// The line crosses the edge, and begins on its other side.
TEST(TwoDistances, MoveTheirStartOntoACurve) {
  DistanceModel model;
  const auto tool = model.MakeTool(4, 4, 3, 3);
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50);
  const std::unique_ptr<VekConnect> blend =
      model.Create({floor, 1}, {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50), -1}, *tool);
  // The line stands at x = 60 and runs from y = -5 to 5. The points 4 away from the edge are y =
  // -4 and y = 4, and the line passes both.
  VekPLine* const line = model.factory->CreatePLine(floor->CreateParam(60, -5), floor->CreateParam(60, 5), floor);
  // A start holds the parameters on the first support, on the second one and on the spine. The
  // spine begins at x = -10, so 60 behind its low end is x = 50.
  double x[5] = {50, 4, 50, 3, tool->GetSpine()->GetLimits().GetLowParam() + 60},
         param = line->GetLimits().GetLowParam();
  unsigned char isUnmoved = 1;
  ASSERT_TRUE(blend->ReportInit(line, 0, x, param, isUnmoved, nullptr));
  EXPECT_NEAR(x[0], 60, 1e-6);
  EXPECT_NEAR(x[1], 4, 1e-6);
}

// The place of a line next to the start lies on the other side of the bent edge.
TEST(TwoDistances, MoveTheirStartRoundABoss) {
  DistanceModel model;
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -70, -70, 70, 70);
  VekCurve* const spine =
      model.factory->CreateCircle(30, VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
  VekCompositeLaw *const mapping = model.MakeLaw(0, spine->GetLimits().GetHighParam(), 0, 1), *const size =
                                                                                                  model.MakeLaw(0, 1, 4,
                                                                                                                4);
  VekVariableFilletD1D2Tool tool(model.newest, spine, size, size, mapping, mapping, nullptr);
  const std::unique_ptr<VekConnect> blend =
      model.Create({plate, 1}, {model.factory->CreateCylinder(VekMathAxis(), 30, -20, 20, 0, Vek2PI), 1}, tool);
  const double c = std::cos(0.4), s = std::sin(0.4);
  // The line runs outwards at an angle of 0.4, from 1 to 69 away from the centre, and so it begins
  // inside the boss.
  VekPLine* const line =
      model.factory->CreatePLine(plate->CreateParam(c, s), plate->CreateParam(69 * c, 69 * s), plate);
  // The guess lies at angle 0: 30 + 4 on the plate, and 4 up the boss.
  double x[5] = {34, 0, 0, 4, 0}, param = line->GetLimits().GetLowParam();
  unsigned char isUnmoved = 1;
  ASSERT_TRUE(blend->ReportInit(line, 0, x, param, isUnmoved, nullptr));
  // The contact turns by 0.4 on its circle of radius 34, to about (31.3, 13.2).
  EXPECT_NEAR(x[0], 34 * c, 1e-3);
  EXPECT_NEAR(x[1], 34 * s, 1e-3);
}

// The spine is the circle in which a cylinder of radius 10 stands on a plate, wherever it begins.
TEST(TwoDistances, GoRoundBossesAndPockets) {
  const struct {
    int side;  // of the cylinder: 1 outside
    double distances[2];
  } cases[] = {{1, {3, 3}}, {1, {25, 1}}, {-1, {2, 6}}, {-1, {9, 9}}};
  // The second frame is turned in space but still has a right angle between each two axes, so that
  // the same lengths are expected.
  const VekMathVector frames[2][3] = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                                      {{0.36, 0.48, -0.8}, {-0.8, 0.6, 0}, {0.48, 0.64, 0.6}}};
  for (const auto& [side, distances] : cases)
    for (const auto& axes : frames)
      for (const double start : {0., 1., VekPI})
        for (const bool isSwapped : {false, true}) {
          DistanceModel model;
          const VekMathPoint origin(3, 4, 5);
          const BlendSupport plate{model.Plane(origin, origin + axes[0], origin + axes[1], -50, -50, 50, 50), 1},
              wall{
                  model.factory->CreateCylinder(VekMathAxis(origin, axes[0], axes[1], axes[2]), 10, -20, 20, 0, Vek2PI),
                  side};
          VekCurve* const spine =
              model.factory->CreateCircle(10, VekMathPlane(origin, axes[0], axes[1]), start, start + Vek2PI);
          const VekCrvLimits on = spine->GetLimits();
          VekCompositeLaw* const mapping = model.MakeLaw(on.GetLowParam(), on.GetHighParam(), 0, 1);
          VekCompositeLaw* sizes[2];
          for (int i = 0; i < 2; ++i) sizes[i] = model.MakeLaw(0, 1, distances[i], distances[i]);
          // Sizes belong to supports by their order, so they change places together with them.
          VekVariableFilletD1D2Tool tool(model.newest, spine, sizes[isSwapped], sizes[!isSwapped], mapping, mapping,
                                         nullptr);
          const auto blend = isSwapped ? model.Create(wall, plate, tool) : model.Create(plate, wall, tool);
          const std::vector<double> found = RunAndMeasure(*blend, 2);
          SCOPED_TRACE(testing::Message() << side << " " << distances[0] << " " << distances[1] << " from " << start
                                          << (isSwapped ? " swapped" : "") << (&axes == frames ? "" : " turned"));
          EXPECT_EQ(found[0], 1);
          // The contact on the plate is a circle of radius 10 + 3 outside or 10 - 2 inside, for
          // instance. On the wall it keeps the radius 10 at any height.
          EXPECT_NEAR(found[isSwapped ? 2 : 1], Vek2PI * (10 + side * distances[0]), 0.1);
          EXPECT_NEAR(found[isSwapped ? 1 : 2], Vek2PI * 10, 0.1);
        }
}

// As far as the radius of a pocket, the contact on the plate is its centre.
TEST(TwoDistances, MayReachTheCentreOfAPocket) {
  DistanceModel model;
  const BlendSupport plate{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50), 1},
      wall{model.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI), -1};
  VekCurve* const spine =
      model.factory->CreateCircle(10, VekMathPlane({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
  const VekCrvLimits on = spine->GetLimits();
  VekCompositeLaw *const mapping = model.MakeLaw(on.GetLowParam(), on.GetHighParam(), 0, 1),
                         *const radius = model.MakeLaw(0, 1, 10, 10), *const height = model.MakeLaw(0, 1, 4, 4);
  VekVariableFilletD1D2Tool tool(model.newest, spine, radius, height, mapping, mapping, nullptr);
  const std::vector<BlendPiece> blend = model.Blend(plate, wall, tool);
  ASSERT_EQ(blend.size(), 1u);
  EXPECT_EQ(blend[0].piece->GetConfiguration(), 2);
  VekSurParam place;
  // The centre of the plate, and two places at height 4 on the wall: 6 and 8 make 10, the radius
  // of the pocket.
  for (const VekMathPoint& contact : {VekMathPoint(0, 0, 0), VekMathPoint(6, 8, 4), VekMathPoint(-8, 6, 4)}) {
    ASSERT_TRUE(blend[0].surface->InvertPoint(contact, place));
    EXPECT_LE(blend[0].surface->EvalPoint(place).DistanceTo(contact), 1e-3);
  }
}

TEST(TwoDistances, CanBeReplayed) {
  DistanceModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50);
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50);
  CheckReplay("VekConnectSurSur", [&](bool isFirst) {
    // The runs differ in the first distance at the start only, 4 or 5.
    const auto tool = model.MakeTool(isFirst ? 4 : 5, 10, 8, 5);
    model.Create({floor, 1}, {wall, -1}, *tool)->Run();
  });
}
