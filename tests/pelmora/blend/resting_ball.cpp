// Sections of a ball that rests in a trough of its own radius while its contact there moves.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "SplineSurface.h"
#include "VekCompositeLaw.h"
#include "VekConnectSingularityInterpol.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekLaw.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

TEST(RestingBall, OpensByTheAngleBetweenItsContacts) {
  BlendModel model;
  constexpr double kRadius = 2, kHeight = 1, kStep = 0.25;
  VekSurface* const trough = model.factory->CreateCylinder(VekMathAxis(), kRadius, 0, 5, 0, 2 * VekPI);
  VekSurface* const wall = model.Plane(VekMathPoint(-kRadius, 0, 0), VekMathPoint(-kRadius, 1, 0),
                                       VekMathPoint(-kRadius, 0, 1), -5, 0, 5, 5);
  const struct { int unknowns, contact, centre, angle; } cases[] = {{4, 4, 10, 13}, {5, 5, 11, 14}, {8, 11, 8, 17}};
  for (const auto& c : cases) {
    VekMathSetOfPointsNDWithVectors track(c.unknowns);
    for (int i = 0; i <= 4; ++i) {
      const double x[8] = {0, kHeight, kRadius * kStep * i, kHeight}, along[8] = {0, 0, 1, 0};
      track.AddPointWithVector(x, along);
    }
    VekMathSetOfPointsND params(1), rows(c.angle + 1), tangents(c.angle + 1), seconds(c.angle + 1);
    VekConnectSingularityInterpol(model.newest, VekBlendSide(wall, 1), VekBlendSide(trough, -1), kRadius,
                                  VekGetDefaultTolerance())
        .Run(track, params, rows, tangents, seconds);
    ASSERT_EQ(rows.GetNumberOfPoints(), 5);
    for (int i = 0; i <= 4; ++i) {
      EXPECT_NEAR(rows[i][c.angle], VekPI - kStep * i, 1e-12);
      EXPECT_NEAR(tangents[i][c.angle], i == 0 ? 0 : -1 / kRadius, 1e-12);  // none at a half turn
      EXPECT_NEAR(rows[i][c.contact], -kRadius, 1e-12);
      EXPECT_NEAR(rows[i][c.centre + 2], kHeight, 1e-12);
      EXPECT_NEAR(params[i][0], i * kRadius * kStep * (c.unknowns == 4 ? 1 : 0.8), 1e-12);
    }
  }
}

// A ball as wide as its pipe lies on the floor and closes the pipe by half a sphere. Free-form pipes are never quite
// round: the place on the floor wavers, by less than anybody notices.
TEST(RestingBall, ClosesAnUnevenPipe) {
  for (const double s : {0.01, 1., 100., 1000.})
    for (const bool hasUnitKnots : {true, false}) {
      SCOPED_TRACE(testing::Message() << "scale " << s << (hasUnitKnots ? ", knots from 0 to 1" : ""));
      BlendModel model(s);
      const double radius = 20 * s;
      const auto pipe = [=](double u, double v) {
        return VekMathPoint(radius * std::cos(Vek2PI * u), radius * std::sin(Vek2PI * u), 4 * radius * (2 * v - 1));
      };
      VekSurface* const around = MakeSplineSurface(model.factory, pipe, hasUnitKnots ? 1 : Vek2PI * radius,
                                                   hasUnitKnots ? 1 : 8 * radius, 60, 6);
      VekSurface* const floor = model.Plane({0, 0, -radius}, {1, 0, -radius}, {0, 1, -radius}, -2 * radius, -2 * radius,
                                            2 * radius, 2 * radius);
      VekConstantFilletTool tool(model.newest, radius);
      VekChordalFilletTool chord(model.newest, std::sqrt(2) * radius);
      // A cone that stands on the same place.
      VekChamferTool chamfer(model.newest, radius, radius, VekChamferD1D2ToolType);
      const std::vector<BlendPiece> cone = model.Blend({floor, 1}, {around, -1}, chamfer);
      ASSERT_EQ(cone.size(), 1u);
      EXPECT_LT(cone[0].piece->GetNumberOfPoints(), 100);
      for (const double along : {0.05, 0.35, 0.75, 0.95}) {
        VekSurParam middle;
        middle.SetParam(along, 0.5, cone[0].surface->GetLimits());
        const VekMathPoint point = cone[0].surface->EvalPoint(middle);
        EXPECT_NEAR(std::hypot(point[0], point[1]), radius / 2, 2e-4 * s);
        EXPECT_NEAR(point[2], -radius / 2, 2e-4 * s);
      }
      for (VekConnectTool* const fillet : std::initializer_list<VekConnectTool*>{&tool, &chord}) {
        SCOPED_TRACE(fillet->GetType());
        const std::vector<BlendPiece> blend = model.Blend({floor, 1}, {around, -1}, *fillet);
        ASSERT_EQ(blend.size(), 1u);
        EXPECT_LT(blend[0].piece->GetNumberOfPoints(), 100);
        double low[2], high[2], area = 0;
        const VekSurface& surface = *blend[0].surface;
        surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
        constexpr int kSamples = 20;
        for (int i = 0; i < kSamples * kSamples; ++i) {
          const VekSurParam at = surface.CreateParam(std::lerp(low[0], high[0], (i / kSamples + 0.5) / kSamples),
                                                     std::lerp(low[1], high[1], (i % kSamples + 0.5) / kSamples));
          VekMathVector du, dv;
          surface.EvalFirstDeriv(at, du, dv);
          area += (du ^ dv).Norm() * (high[0] - low[0]) * (high[1] - low[1]) / (kSamples * kSamples);
          EXPECT_NEAR(surface.EvalPoint(at).DistanceTo({}), radius, 1e-4 * s);
        }
        EXPECT_NEAR(area / (Vek2PI * radius * radius), 1, 1e-3);
      }

      // Beside a wall in which it runs on, the pipe is the fillet already.
      VekSurface* const wall = model.Plane({-radius, 0, 0}, {-radius, 1, 0}, {-radius, 0, 1}, -2 * radius, -2 * radius,
                                           2 * radius, 2 * radius);
      EXPECT_TRUE(model.Blend({wall, 1}, {around, -1}, tool).empty());
    }
}

// The border of a pipe has a narrow notch, or is above the ball's contact only at a narrow tab. The contact ends there,
// and doesn't leave its wall, though it hardly bends in space.
TEST(RestingBall, EndsAtNotchesInItsWall) {
  constexpr double kRadius = 20, kWidth = 0.01;  // of the notch: of the whole way
  constexpr int kArcs = 160, kSamples = 100000;
  for (const bool isTab : {false, true}) {
    BlendModel model;
    VekSurface* const pipe = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double notch = std::exp(-std::pow((u - 0.4) / kWidth, 2)), usual = isTab ? 0.5 : 1.4;
          return VekMathPoint(kRadius * std::cos(Vek2PI * u), kRadius * std::sin(Vek2PI * u),
                              kRadius * v * std::lerp(usual, 1.9 - usual, notch));
        },
        Vek2PI * kRadius, kRadius, kArcs, 4);
    double whole = 0;
    for (int i = 0; i < kSamples; ++i)
      if (pipe->EvalPoint(pipe->CreateParam(Vek2PI * kRadius * (i + 0.5) / kSamples, kRadius))[2] >= kRadius)
        whole += Vek2PI * kRadius / kSamples;
    VekSurface* const floor =
        model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -2 * kRadius, -2 * kRadius, 2 * kRadius, 2 * kRadius);
    VekConstantFilletTool ball(model.newest, kRadius);
    VekChamferTool chamfer(model.newest, kRadius, kRadius, VekChamferD1D2ToolType);
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&ball, &chamfer}) {
      const std::vector<double> found = RunAndMeasure(*model.Create({floor, 1}, {pipe, -1}, *tool), 2);
      EXPECT_EQ(found[0], isTab ? 1 : 2) << tool->GetType();
      EXPECT_NEAR(found[2], whole, 0.05) << tool->GetType();
    }
  }
}

// A ball may be a little larger or smaller than the hole in which it lies. It closes that all the same, between the
// floor and the hole, and where two such holes cross.
TEST(RestingBall, MayBeALittleLargerThanItsHole) {
  constexpr double kHole = 4;
  for (const double more : {1e-5, -3e-5, 1e-4, -1e-4, 3e-4, -3e-4, 1e-3}) {
    SCOPED_TRACE(more);
    BlendModel model;
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -20, 20, 20), 1},
        holes[2] = {{MakePipe(model.factory, VekMathAxis({0, 0, -20}, x, y, z), kHole, 40), -1},
                    {MakePipe(model.factory, VekMathAxis({-20, 0, 0}, y, z, x), kHole, 40), -1}};
    VekConstantFilletTool tool(model.newest, kHole + more);
    for (const bool isCrossed : {false, true}) {
      if (isCrossed && std::fabs(more) >= 1e-3) continue;  // there it rolls
      const std::vector<BlendPiece> blend = model.Blend(isCrossed ? holes[1] : floor, holes[0], tool);
      ASSERT_EQ(blend.size(), 1u) << isCrossed;
      EXPECT_LT(blend[0].piece->GetNumberOfPoints(), 100) << isCrossed;
      EXPECT_NEAR(RunAndMeasure(*model.Create(isCrossed ? holes[1] : floor, holes[0], tool), 2)[2],
                  (isCrossed ? 1 : 2) * VekPI * kHole, 2e-2);
    }
  }
}

// A ball on the axis of a ring touches all of it, and the floor in one place; another one rolls round the ring outside.
TEST(RestingBall, TouchesAllOfARing) {
  BlendModel model;
  const BlendSupport ring{model.factory->CreateTorus(VekMathAxis(), 15, 0, Vek2PI, 5, 0, Vek2PI), 1};
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekConstantFilletTool tool(model.newest, 20);
  for (const int side : {1, -1})
    for (const bool isRingFirst : {false, true}) {
      const BlendSupport on{floor, side};
      const std::vector<double> found =
          RunAndMeasure(*(isRingFirst ? model.Create(ring, on, tool) : model.Create(on, ring, tool)), 2);
      EXPECT_EQ(found[0], 2);
      EXPECT_NEAR(found[isRingFirst ? 1 : 2], Vek2PI * (12 + 18), 0.1) << side << isRingFirst;
    }
}

// In the tip of a cone a ball touches it all round. Where it rolls round a post and comes by there, it goes straight
// on: it never turns aside to follow the circle, which is a blend of its own.
TEST(RestingBall, FitsIntoATipOnItsWay) {
  constexpr double kBall = 2, kPost = 2, kSlope = 0.4;
  const double circle = kBall * std::sin(std::atan(kSlope)), behindTip = 2 * std::asin(circle / 2 / (kBall + kPost));
  const auto locate = [&](double turn, VekMathPoint* contacts) {  // as the ball has turned round the post since the tip
    const double way = 2 * (kBall + kPost) * std::sin(turn / 2);
    contacts[0] = VekMathPoint() + VekMathVector(std::sin(turn / 2), std::cos(turn / 2), kSlope) * (way + circle);
    contacts[1] = VekMathPoint(kPost * std::cos(turn), kPost * std::sin(turn), kSlope * way);
  };
  double expected[] = {Vek2PI * circle, 0};
  constexpr int kSteps = 1000;
  for (int k = 0; k < kSteps; ++k) {
    VekMathPoint places[2][2];
    for (const int i : {0, 1}) locate(std::lerp(-behindTip, VekPI, double(k + i) / kSteps), places[i]);
    for (const int i : {0, 1}) expected[i] += 2 * places[0][i].DistanceTo(places[1][i]);  // to both sides
  }
  for (const double turn : {0., 0.5, 1., 2., 3.})
    for (const bool isPostFirst : {false, true}) {
      BlendModel model;
      VekMathSetOfPoints ends(2);
      ends.Set(0, {0, 0, 0}), ends.Set(1, {20, 0, 20 * kSlope});
      VekCurve* const line = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 20}), 0, ends, nullptr);
      const VekMathAxis upright(VekMathPoint((kBall + kPost) * std::cos(turn), (kBall + kPost) * std::sin(turn), 0),
                                {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
      const BlendSupport cone{model.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI),
                              1},
          post{model.factory->CreateCylinder(upright, kPost, -50, 50, 0, Vek2PI), 1};
      VekConstantFilletTool tool(model.newest, kBall);
      const std::vector<double> found =
          RunAndMeasure(*(isPostFirst ? model.Create(post, cone, tool) : model.Create(cone, post, tool)), 2);
      EXPECT_NEAR(found[isPostFirst ? 2 : 1], expected[0], 0.02) << turn << isPostFirst;
      EXPECT_NEAR(found[isPostFirst ? 1 : 2], expected[1], 0.02) << turn << isPostFirst;
    }
}

// In a bore with a domed bottom a ball as wide as the bore lies on the top of the dome, which may be a pole of it.
TEST(RestingBall, LiesOnThePolesOfADome) {
  constexpr double kDome = 20, kBore = 5;
  for (const int side : {1, -1})
    for (const bool isDomeFirst : {false, true}) {
      SCOPED_TRACE(testing::Message() << "side " << side << (isDomeFirst ? ", dome first" : ""));
      BlendModel model;
      const BlendSupport dome{model.factory->CreateSphere(VekMathAxis(), kDome), side},
          bore{model.factory->CreateCylinder(VekMathAxis(), kBore, -40, 40, 0, Vek2PI), -1};
      VekConstantFilletTool tool(model.newest, kBore);
      const std::vector<BlendPiece> blends = model.Blend(isDomeFirst ? dome : bore, isDomeFirst ? bore : dome, tool);
      ASSERT_EQ(blends.size(), 2u);
      double heights = 0;
      for (const BlendPiece& blend : blends)
        for (const double along : {0.1, 0.9}) {
          VekSurParam at;
          at.SetParam(along, 0.5, blend.surface->GetLimits());
          const VekMathPoint middle = blend.surface->EvalPoint(at);
          EXPECT_NEAR(std::hypot(middle[0], middle[1]), kBore * std::sqrt(0.5), 1e-5);
          EXPECT_NEAR(std::fabs(middle[2]), kDome + side * kBore * (1 - std::sqrt(0.5)), 1e-5);
          heights += middle[2];
        }
      EXPECT_NEAR(heights, 0, 1e-4);  // one on each pole
      EXPECT_NEAR(RunAndMeasure(*model.Create(dome, bore, tool), 2)[2], 2 * Vek2PI * kBore, 4e-2);
    }
}

// Where two tunnels of its own radius cross, a ball stands still and touches both along a circle. The blend lies where
// both have a wall at the same height, however little that is, and whichever tunnel comes first.
TEST(RestingBall, ClosesTheCornerBetweenCrossingTunnels) {
  BlendModel model;
  constexpr double kRadius = 10;
  constexpr struct {
    double first[2], second[2], common;  // angles from the top
  } kWalls[] = {{{-2.4, -0.4}, {-2.8, -2.2}, 0.2}, {{-1.5, -0.7}, {-2.1, -1}, 0.5}, {{0.2, 1.5}, {1.4, 2.9}, 0.1}};
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekConstantFilletTool tool(model.newest, kRadius);
  for (const auto& [first, second, common] : kWalls) {
    const BlendSupport walls[2] = {
        {model.factory->CreateCylinder(VekMathAxis({}, z, -y, x), kRadius, -50, 50, first[0], first[1]), -1},
        {model.factory->CreateCylinder(VekMathAxis({}, z, x, y), kRadius, -50, 50, second[0], second[1]), -1}};
    for (const int i : {0, 1}) {
      const std::vector<double> found = RunAndMeasure(*model.Create(walls[i], walls[1 - i], tool), 2);
      ASSERT_EQ(found[0], 1) << common << " " << i;
      for (const size_t on : {1, 2}) EXPECT_NEAR(found[on], common * kRadius, 1e-3) << common << " " << i;
    }
  }
}

// Four edges lie between two such tunnels, one in each corner: a caller who names one means the blend beside it.
TEST(RestingBall, ClosesTheCornerOfTheCommonEdge) {
  BlendModel model;
  constexpr double kRadius = 10;
  const VekMathVector up(0, 0, 1), ways[2] = {{1, 0, 0}, {std::cos(1.), std::sin(1.), 0}};
  VekConstantFilletTool tool(model.newest, kRadius);
  BlendSupport tunnels[2];
  for (const int i : {0, 1})
    tunnels[i] = {
        model.factory->CreateCylinder(VekMathAxis({}, up, ways[i] ^ up, ways[i]), kRadius, -40, 40, 0, Vek2PI), -1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, tunnels[0].surface, tunnels[1].surface, VekSkillRunNow));
  int edges = 0;
  for (; meeting->NextCurve(); ++edges) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    VekCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    for (const int i : {0, 1}) {
      std::unique_ptr<VekConnect> blend = model.Create(tunnels[i], tunnels[1 - i], tool);
      blend->SetCommonCurve(edge, nullptr, nullptr);
      EXPECT_NEAR(RunAndMeasure(*blend, 2)[1], VekPI * kRadius, 1e-2) << edges;
      for (blend->Beginning(); blend->Next();) {
        const VekCurve* const contact = blend->GetPiece()->GetGuide(0);
        VekCrvParam at;
        at.SetParam(0.5, contact->GetLimits());
        EXPECT_GT((contact->EvalPoint(at) - VekMathPoint()) * (edge->EvalPoint(middle) - VekMathPoint()), 0) << edges;
      }
    }
  }
  EXPECT_EQ(edges, 4);
}

// At the round end of a slot of its own radius a ball turns on the spot: between two blends that roll along the
// straight walls lies a part of a sphere. From the middle on the last ball shrinks, and rolls again.
TEST(RestingBall, TurnsAtTheEndOfASlot) {
  BlendModel model;
  constexpr double kRadius = 10, kLength = 30, kQuarter = kRadius * VekPIBY2;
  const VekKnotVector along =
      MakeKnots(2, {0, kLength, kLength + kQuarter, kLength + 2 * kQuarter, 2 * (kLength + kQuarter)}, {2, 2, 2});
  const double places[][2] = {{-3, 1}, {-2, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-2, -1}, {-3, -1}};
  constexpr int kPoles = 9;
  VekMathGridOfPoints poles(kPoles, 2);
  VekMathSetOfPoints edge(kPoles);
  std::vector<double> weights(2 * kPoles, 1);
  for (int i = 0; i < kPoles; ++i) {
    edge.Set(i, VekMathPoint(kRadius * places[i][0], kRadius * places[i][1], 0));
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(kRadius * places[i][0], kRadius * places[i][1], 40 * j);
  }
  for (const int corner : {3, 5}) weights[size_t(corner)] = weights[size_t(corner + kPoles)] = std::sqrt(0.5);
  const BlendSupport wall{model.factory->CreateNurbsSurface(along, MakeKnots(1, {0, 40}), 1, poles, weights.data()), 1},
      floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50), 1};
  VekCurve* const spine = model.factory->CreateNurbsCurve(along, 1, edge, weights.data());
  const VekCrvLimits on = spine->GetLimits();
  VekConstantFilletTool constant(model.newest, kRadius);
  VekLaw* const mapping = model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
  const double halves[3] = {0, 0.5, 1}, still[1] = {kRadius}, shrinking[3] = {kRadius, 0, -16};
  VekMathPolynomX first(0, still), second(2, shrinking);
  VekMathFunctionX* const parts[2] = {&first, &second};
  VekLaw* const almostAsRound = model.factory->CreateConstantLaw(0, 1, kRadius + 1e-6);
  VekVariableFilletTool variable(model.newest, spine, almostAsRound, mapping),
      shrunk(model.newest, spine, model.factory->CreateCompositeLaw(2, halves, parts), mapping);
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&constant, &variable, &shrunk}) {
    SCOPED_TRACE(testing::Message() << "type " << tool->GetType() << (tool == &shrunk ? ", shrinking" : ""));
    std::vector<BlendPiece> blends = model.Blend(floor, wall, *tool);
    ASSERT_EQ(blends.size(), tool == &shrunk ? 4u : 3u);
    std::erase_if(blends, [](const BlendPiece& blend) { return blend.piece->GetConfiguration() == 1; });
    ASSERT_EQ(blends.size(), 1u);
    EXPECT_EQ(blends[0].piece->GetConfiguration(), 2);
    VekSurParam middle;  // there the surface looks at the ball's centre
    VekMathVector normal;
    middle.SetParam(0.5, 0.5, blends[0].surface->GetLimits());
    blends[0].surface->EvalNormal(middle, normal);
    const VekMathPoint centre(0, 0, kRadius);
    EXPECT_GT(normal * (centre - blends[0].surface->EvalPoint(middle)) * blends[0].orientation, 0);
    const auto* const border = dynamic_cast<const VekPCurve*>(blends[0].borders[1]);
    ASSERT_NE(border, nullptr);
    for (const double part : {0., 0.3, 0.5, 1.}) {
      VekCrvParam at;
      at.SetParam(part, border->GetLimits());
      const VekMathPoint contact = border->EvalPoint(at);
      EXPECT_NEAR(std::hypot(contact[0], contact[1]), kRadius, 1e-5);
      EXPECT_NEAR(contact[2], kRadius, 1e-5);
    }
  }
}

// A ball twice as large as a bowl touches its pole and a lid at one place each. On a lid without end nothing may run on
// from there.
TEST(RestingBall, StandsStillUnderALidWithoutEnd) {
  BlendModel model;
  VekSurface* const bowl = model.factory->CreateSphere(VekMathAxis(), 1, 0, 2 * VekPI);
  VekSurface* const lid = model.Plane({0, 0, 3}, {1, 0, 3}, {0, 1, 3}, -4, -4, 4, 4);
  VekConstantFilletTool tool(model.newest, 2);
  const std::unique_ptr<VekConnect> blend = model.Create({bowl, -1}, {lid, -1}, tool, true);
  blend->MarkSupport(1);
  EXPECT_LT(TimeOf([&] { blend->Run(); }), 5);
  EXPECT_EQ(blend->GetNumberOfResults(), 0);
}
