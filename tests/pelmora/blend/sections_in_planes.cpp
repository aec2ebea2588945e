// One section of a blend, beside an edge or in the plane through a place.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectStartInPlaneBase.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekTriTangentFilletInit.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

using Start = VekConnectStartInPlaneBase;

// A floor between two walls, the left one in two parts with a gap from 40 to 60.
struct Room : BlendModel {
  using BlendModel::BlendModel;
  VekMathPoint At(double x, double y, double z) const { return {x * s, y * s, z * s}; }
  // u runs along x and v upwards, so a point of a wall has the parameters x and z, times s.
  VekSurface* Wall(double y, double from, double to) {
    return Plane(At(0, y, 0), At(1, y, 0), At(0, y, 1), from * s, 0, to * s, 50 * s);
  }
  // These members are built in the order in which they stand and after BlendModel, whose factory
  // and s their initialisers use.
  VekSurface* const floor = Plane(At(0, 0, 0), At(1, 0, 0), At(0, 1, 0), 0, 0, 100 * s, 20 * s);
  VekSurface* const left = Wall(0, 0, 100);
  VekSurface* const right = Wall(20, 0, 100);
  // The normals of both walls point to -y. `spine`: beside that of a variable fillet.
  std::unique_ptr<Start> BesideEdge(double x, const VekConnectTool& tool, VekCurve* spine = nullptr) {
    // Both edges are the same line in space, the x axis, once as a curve on the floor and once on
    // the left wall. Side 1 keeps the floor's normal +z and side -1 turns the wall's -y into +y,
    // so the section lies inside the room.
    VekPCurve* edges[2];
    VekCrvParam places[2];
    for (int i = 0; i < 2; ++i) {
      VekSurface* const surface = i == 0 ? floor : left;
      edges[i] = factory->CreatePLine(surface->CreateParam(0, 0), surface->CreateParam(100 * s, 0), surface);
      places[i] = edges[i]->CreateParam(edges[i]->GetLimits().GetLowParam() + x * s);
    }
    // Pass a spine only together with a VekVariableFilletTool, for the cast below is not checked.
    // Without a spine a variable tool takes the general way, like the other tools.
    if (spine)
      return std::unique_ptr<Start>(CreateVariableConnectStartInPlane(
          factory, newest, edges[0], places[0], 1, 1, floor->GetLimits(), edges[1], places[1], -1, 1, left->GetLimits(),
          static_cast<const VekVariableFilletTool*>(&tool), spine));
    return std::unique_ptr<Start>(CreateConnectStartInPlane(factory, newest, edges[0], places[0], 1, 1,
                                                            floor->GetLimits(), edges[1], places[1], -1, 1,
                                                            left->GetLimits(), &tool));
  }
  std::unique_ptr<Start> Through(const VekMathPoint& place, const VekConstantFilletTool& tool) {
    return std::unique_ptr<Start>(
        CreateConstantConnectStartInPlane3D(factory, newest, floor, 1, left, -1, place, &tool));
  }
};

// Run must have been called on start. An ASSERT that fails in here ends this function, but not the
// test that called it.
void ExpectSection(const Start& start, const VekMathPoint& centre, double radius, double tolerance) {
  ASSERT_EQ(start.GetDiagnostic(), Start::kFound);
  EXPECT_NEAR(start.GetRadius(), radius, tolerance);
  VekMathPoint found, contacts[2];
  ASSERT_EQ(start.GetCurveCenter(found), 1);
  EXPECT_LE(found.DistanceTo(centre), tolerance);
  VekCurve* const section = start.GetCurve();
  ASSERT_NE(section, nullptr);
  ASSERT_TRUE(start.GetPoints(contacts[0], contacts[1]));
  // This fixes the direction of the section too: it has to begin at the first contact, not at the
  // second.
  EXPECT_LE(section->EvalPoint(section->GetLimits().GetLow()).DistanceTo(contacts[0]), tolerance);
  VekCrvParam middle;
  middle.SetParam(0.5, section->GetLimits());
  // The middle tells an arc from a straight line: with radius 5 in a right angle, the middle of
  // the chord would be 3.54 from the centre instead of 5.
  EXPECT_NEAR(section->EvalPoint(middle).DistanceTo(centre), radius, tolerance);
  const std::unique_ptr<VekMathPlane> plane(start.GetMathPlane());
  // The cross product is the normal of the plane, so this is how far the middle of the section
  // lies from the parallel plane through the centre.
  EXPECT_NEAR((section->EvalPoint(middle) - centre) * (plane->GetFirstDirection() ^ plane->GetSecondDirection()), 0,
              tolerance);
}

}  // namespace

TEST(SectionsInPlanes, BelongToTheBlend) {
  for (const double scale : {1., 0.01, 1000.}) {
    Room room(scale);
    const VekConstantFilletTool tool(room.newest, 5 * scale);
    const double tolerance = 1e-6 * scale;
    for (const double x : {0., 30., 100.}) {  // also at the corners
      // Two ways lead to the same section. The place (x, 3, 9) is 4.47 from the centre (x, 5, 5)
      // and so not on the arc; what counts is the plane it chooses.
      for (const auto& start : {room.BesideEdge(x, tool), room.Through(room.At(x, 3, 9), tool)}) {
        start->Run();
        ExpectSection(*start, room.At(x, 5, 5), 5 * scale, tolerance);
      }
    }
    const VekTritangentFilletTool between(room.newest);
    // The tool is given no radius. The walls are 20 apart, so the ball that touches both of them
    // and the floor has the radius 10 and, at x = 70, the centre (70, 10, 10).
    const std::unique_ptr<Start> start(CreateTritangentConnectStartInPlane3D(
        room.factory, room.newest, room.left, -1, room.floor, 1, room.right, 1, room.At(70, 1, 1), &between));
    start->Run();
    ExpectSection(*start, room.At(70, 10, 10), 10 * scale, tolerance);
    VekMathPoint contacts[3];
    ASSERT_TRUE(start->GetPoints(contacts[0], contacts[1], contacts[2]));
    EXPECT_LE(contacts[2].DistanceTo(room.At(70, 20, 10)), tolerance);
  }
}

// Between faces from another program, whose right angle is one but for rounding.
TEST(SectionsInPlanes, StandAtEveryPlaceOfACorner) {
  BlendModel model;
  // The cosine of the rounded constant is about 6e-17 and not 0, which leans the wall off the
  // right angle by a rounding error.
  const double up = std::cos(VekPIBY2);
  // Both surfaces begin at the z axis: u leads 60 away from it along (x, y) and v rises by 100. A
  // ball of radius 5 between them therefore has its centre at (5, 5, z).
  const auto make = [&](double x, double y) {
    return MakeSplineSurface(
        model.factory, [=](double u, double v) { return VekMathPoint(60 * u * x, 60 * u * y, 100 * v); }, 1, 1, 6, 6);
  };
  VekSurface *const floor = make(1, 0), *const wall = make(up, 1);
  const VekConstantFilletTool tool(model.newest, 5);
  for (int z = 10; z <= 90; ++z) {
    const std::unique_ptr<Start> start(CreateConstantConnectStartInPlane3D(model.factory, model.newest, floor, -1, wall,
                                                                           1, VekMathPoint(1, 1, z), &tool));
    start->Run();
    ExpectSection(*start, VekMathPoint(5, 5, z), 5, 1e-6);
  }
}

// The chord of a ball in a right angle, and a radius that grows from 4 to 8 along the room.
TEST(SectionsInPlanes, KnowTheSizesOfTheirTools) {
  Room room;
  VekCurve* const spine = room.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  // The ball of radius 5 touches floor and wall at (30, 5, 0) and (30, 0, 5), which are 5 *
  // sqrt(2) = 7.07 apart. This chord must lead back to the radius 5.
  const VekChordalFilletTool chordal(room.newest, 5 * std::sqrt(2.));
  // The mapping turns the place on the spine into a ratio and the size law turns that into a
  // radius: x = 50 gives 0.5 and then 4 + 0.5 * 4 = 6, the radius expected below.
  const VekVariableFilletTool variable(room.newest, spine, room.factory->CreateLinearLaw(0, 4, 1, 8),
                                       room.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  const std::unique_ptr<Start> onChord(CreateChordalConnectStartInPlane3D(room.factory, room.newest, room.floor, 1,
                                                                          room.left, -1, {30, 3, 9}, &chordal)),
      varying(CreateVariableConnectStartInPlane3D(room.factory, room.newest, room.floor, 1, room.left, -1, {50, 0, 0},
                                                  &variable, spine)),
      beside = room.BesideEdge(30, chordal), varyingBeside = room.BesideEdge(50, variable);
  for (Start* const start : {onChord.get(), varying.get(), beside.get(), varyingBeside.get()}) start->Run();
  ExpectSection(*onChord, {30, 5, 5}, 5, 1e-6);
  ExpectSection(*beside, {30, 5, 5}, 5, 1e-6);
  for (const Start* const start : {varying.get(), varyingBeside.get()}) {
    ASSERT_EQ(start->GetDiagnostic(), Start::kFound);
    EXPECT_NEAR(start->GetRadius(), 6, 0.01);
  }
}

// Along an edge that winds, between surfaces that lean, the section still lies in a plane through the place of the
// edge, and is one of the blend's own.
TEST(SectionsInPlanes, HoldTheirPlaceOnCurvedEdges) {
  Room room;
  // For v = 0 the point is (100 u, 6 sin(6 u), 0) whatever across and up are. With (1, 0) the
  // surface stays at z = 0; with (0.2, 1) it rises by 40 and leans over by 8 to 16 in y.
  const auto make = [&](double across, double up) {  // both begin at the edge
    return MakeSplineSurface(
        room.factory,
        [=](double u, double v) {
          return VekMathPoint(100 * u + 8 * up * v, 6 * std::sin(6 * u) + 40 * across * v * (1 + u), 40 * up * v);
        },
        100, 40);
  };
  VekSurface* const surfaces[2] = {make(1, 0), make(0.2, 1)};
  VekPCurve* edges[2];
  for (int i = 0; i < 2; ++i)
    edges[i] = room.factory->CreatePLine(surfaces[i]->CreateParam(0, 0), surfaces[i]->CreateParam(100, 0), surfaces[i]);
  int sides[2];
  for (int i = 0; i < 2; ++i) {
    VekMathVector normal;
    surfaces[i]->EvalNormal(surfaces[i]->CreateParam(50, 20), normal);
    // Which way a normal points is measured in the middle of the surface instead of being assumed.
    // The side is then chosen so that the first surface faces up and the second faces +y, where
    // the ball is to lie.
    sides[i] = normal * (i == 0 ? VekMathVector(0, 0, 1) : VekMathVector(0, 1, 0)) > 0 ? 1 : -1;
  }
  VekConstantFilletTool tool(room.newest, 5);
  const std::vector<BlendPiece> blends = room.Blend({surfaces[0], sides[0]}, {surfaces[1], sides[1]}, tool);
  ASSERT_EQ(blends.size(), 1u);
  for (const double ratio : {0.2, 0.5, 0.7}) {
    VekCrvParam places[2];
    // The edges coincide in space, so equal ratios put both places at the same point.
    for (int i = 0; i < 2; ++i) places[i].SetParam(ratio, edges[i]->GetLimits());
    const std::unique_ptr<Start> start(
        CreateConnectStartInPlane(room.factory, room.newest, edges[0], places[0], sides[0], 1, surfaces[0]->GetLimits(),
                                  edges[1], places[1], sides[1], 1, surfaces[1]->GetLimits(), &tool));
    start->Run();
    ASSERT_EQ(start->GetDiagnostic(), Start::kFound);
    VekMathPoint contacts[2], centre;
    start->GetPoints(contacts[0], contacts[1]), start->GetCurveCenter(centre);
    const VekMathVector normal = (contacts[0] - centre) ^ (contacts[1] - centre);
    // Divided by its length, the normal gives the distance of the edge's place from the plane
    // through the centre and both contacts. The length is not zero unless these three points are
    // in line.
    EXPECT_NEAR((edges[0]->EvalPoint(places[0]) - centre) * normal / normal.Norm(), 0, 1e-5) << ratio;
    VekSurParam there;
    // A contact that can be inverted on the blend's surface lies on it, which ties the single
    // section to the blend computed as a whole.
    for (const VekMathPoint& contact : contacts) EXPECT_TRUE(blends[0].surface->InvertPoint(contact, there)) << ratio;
  }
}

// A log lies on the floor, or a hair in it: the ball fits into the crevice only far from the edge.
TEST(SectionsInPlanes, LieInCrevices) {
  constexpr double kLog = 10, kBall = 2.5;
  for (const double height : {kLog, 0.99 * kLog}) {
    SCOPED_TRACE(height);
    Room room;
    VekSurface* const log = room.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(0, 0, height), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)),
        kLog, 0, 100, -VekPIBY2, VekPIBY2);
    // Here the log meets the floor, with the angle counted from +y. At height 10 it touches at -90
    // degrees and y = 0; at 9.9 it sinks in by 0.1 and y is 10 * sqrt(1 - 0.99^2) = 1.41.
    const double angle = -std::asin(height / kLog), y = kLog * std::cos(angle);
    // On the cylinder u is an arc length, hence the angle times the radius, and v runs along the
    // log. Both lines are thus the same line in space.
    VekPCurve* const edges[2] = {
        room.factory->CreatePLine(room.floor->CreateParam(0, y), room.floor->CreateParam(100, y), room.floor),
        room.factory->CreatePLine(log->CreateParam(kLog * angle, 0), log->CreateParam(kLog * angle, 100), log)};
    VekCrvParam places[2];
    for (int i = 0; i < 2; ++i) places[i].SetParam(0.3, edges[i]->GetLimits());
    const VekConstantFilletTool tool(room.newest, kBall);
    const std::unique_ptr<Start> start(CreateConnectStartInPlane(room.factory, room.newest, edges[0], places[0], 1, 1,
                                                                 room.floor->GetLimits(), edges[1], places[1], 1, 1,
                                                                 log->GetLimits(), &tool));
    start->Run();
    // The centre is 12.5 from the axis of the log and 2.5 above the floor. At height 10 that puts
    // it at y = sqrt(156.25 - 56.25) = 10, four ball radii from the edge.
    const double across = std::sqrt((kLog + kBall) * (kLog + kBall) - (height - kBall) * (height - kBall));
    ExpectSection(*start, {30, across, kBall}, kBall, 1e-5);
  }
}

// The blend that a caller begins there is the one that holds the section.
TEST(SectionsInPlanes, AreStartsOfBlends) {
  Room room;
  VekSurface* const hills = MakeSplineSurface(
      room.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 40 * v, 3 * std::sin(6 * u) * std::cos(5 * v)); }, 100, 40);
  VekConstantFilletTool tool(room.newest, 6);
  for (const VekMathPoint& place : {VekMathPoint(35, 3, 8), VekMathPoint(60, 1, 1), VekMathPoint(80, 9, 2)}) {
    const std::unique_ptr<Start> start(
        CreateConstantConnectStartInPlane3D(room.factory, room.newest, hills, 1, room.left, -1, place, &tool));
    start->Run();
    ASSERT_EQ(start->GetDiagnostic(), Start::kFound);
    VekMathPoint centre;
    start->GetCurveCenter(centre);
    const std::unique_ptr<VekMathPlane> plane(start->GetMathPlane());
    EXPECT_NEAR((place - centre) * (plane->GetFirstDirection() ^ plane->GetSecondDirection()), 0, 1e-6);
    VekSurParam on[2];
    ASSERT_TRUE(start->GetPoints(on[0], on[1]));
    // The order has to be that of the supports given to Create below: u and v on the hills, then u
    // and v on the wall.
    const double x[4] = {on[0].GetParamU(), on[0].GetParamV(), on[1].GetParamU(), on[1].GetParamV()};
    VekMathSetOfPointsND starts(4);
    starts.AddPoint(x);
    const std::unique_ptr<VekConnect> blend = room.Create({hills, 1}, {room.left, -1}, tool);
    // The start must be set before Run. It is a single one, and a single result is expected from
    // it.
    blend->SetStartingPoints(&starts, VekIntersectionSignUnset, false);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  }
}

// Of three surfaces that wind: the ball touches all, and the contacts lie in one plane with the place.
TEST(SectionsInPlanes, TouchThreeSurfaces) {
  Room room;
  const auto make = [&](double side) {
    return MakeSplineSurface(
        room.factory,
        [=](double u, double v) {
          // The ground waves by 3 in z, and the walls stand near y = -8 and y = 8 and part by 4 on
          // each side towards the top. Since side also shifts the sine they are no mirror images:
          // at u = v = 0 they are at -6.3 and 9.7.
          return side == 0 ? VekMathPoint(100 * u, 60 * v - 30, 3 * std::sin(5 * u))
                           : VekMathPoint(100 * u, side * (8 + 4 * v + 2 * std::sin(4 * u + side)), 30 * v - 5);
        },
        100, 60);
  };
  VekSurface* const surfaces[3] = {make(-1), make(0), make(1)};
  int sides[3];
  for (int i = 0; i < 3; ++i) {
    VekMathVector normal;
    surfaces[i]->EvalNormal(surfaces[i]->CreateParam(50, 30), normal);
    // For i = 0, 1 and 2 the wanted direction is +y, +z and -y, which is into the channel from the
    // first wall, the ground and the second wall.
    sides[i] = normal * VekMathVector(0, 1 - i, i == 1) > 0 ? 1 : -1;
  }
  VekTritangentFilletTool arc(room.newest), ball(room.newest);
  ball.SetDoubleCircleProfile();
  for (const VekTritangentFilletTool* const tool : {&arc, &ball})
    for (const VekMathPoint& place : {VekMathPoint(20, 0, 2), VekMathPoint(63, 3, 12)}) {
      const std::unique_ptr<Start> start(CreateTritangentConnectStartInPlane3D(
          room.factory, room.newest, surfaces[0], sides[0], surfaces[1], sides[1], surfaces[2], sides[2], place, tool));
      start->Run();
      ASSERT_EQ(start->GetDiagnostic(), Start::kFound);
      VekMathPoint contacts[3], centre;
      ASSERT_TRUE(start->GetPoints(contacts[0], contacts[1], contacts[2]) && start->GetCurveCenter(centre));
      for (const VekMathPoint& contact : contacts) EXPECT_NEAR(contact.DistanceTo(centre), start->GetRadius(), 1e-5);
      const VekMathVector normal = (contacts[1] - contacts[0]) ^ (contacts[2] - contacts[0]);
      // Three different points of a ball are never in line, so the normal has a length to divide
      // by, and the result is the distance of the place from the plane of the contacts.
      EXPECT_NEAR((place - contacts[0]) * normal / normal.Norm(), 0, 1e-4);
    }
}

TEST(SectionsInPlanes, LieBesideTwoEdges) {
  Room room;
  const VekPCurve* edges[4];
  VekCrvParam places[4];
  // The edges go in pairs, left wall with floor and floor with right wall. The floor therefore
  // stands here twice, with v = 20 for its far edge, but once in the limits and sides below.
  VekSurface* const surfaces[4] = {room.left, room.floor, room.floor, room.right};
  for (int i = 0; i < 4; ++i) {
    const double v = i == 2 ? 20 : 0;
    edges[i] = room.factory->CreatePLine(surfaces[i]->CreateParam(0, v), surfaces[i]->CreateParam(100, v), surfaces[i]);
    places[i].SetParam(0.4, edges[i]->GetLimits());
  }
  const VekSurLimits limits[3] = {room.left->GetLimits(), room.floor->GetLimits(), room.right->GetLimits()};
  const int sides[3] = {-1, 1, 1};
  // VekSkillRunNow computes the section on creation, so no Run follows.
  const std::unique_ptr<VekTriTangentFilletInit> start(
      CreateConnectTriTangent(room.factory, edges, places, limits, sides, VekSkillRunNow));
  ASSERT_EQ(start->GetDiagnostic(), 1);
  double found[7];
  start->GetStartPoint(found);
  // Three pairs of surface parameters, then the radius. The 40 is the place at 0.4 of the edges;
  // the 10 is the height on a wall or the way across the floor, half of its 20.
  const double expected[7] = {40, 10, 40, 10, 40, 10, 10};
  for (int k = 0; k < 7; ++k) EXPECT_NEAR(found[k], expected[k], 1e-6) << k;
}

TEST(SectionsInPlanes, DontFillCorners) {
  Room room;
  VekSurface* const end = room.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 0, 0, 20, 50);
  VekSurface* const surfaces[4] = {room.left, room.floor, room.floor, end};
  const VekPCurve* edges[4];
  VekCrvParam places[4];
  for (int i = 0; i < 4; ++i) {
    // The four edges begin at the corner (0, 0, 0). The first pair runs along x and the second
    // along y, for which the floor needs the end (0, 20) where the others take (20, 0).
    const VekSurParam to = surfaces[i]->CreateParam(i == 2 ? 0 : 20, i == 2 ? 20 : 0);
    edges[i] = room.factory->CreatePLine(surfaces[i]->CreateParam(0, 0), to, surfaces[i]);
    places[i] = edges[i]->GetLimits().GetLow();
  }
  const VekSurLimits limits[3] = {room.left->GetLimits(), room.floor->GetLimits(), end->GetLimits()};
  const int sides[3] = {-1, 1, 1};
  const std::unique_ptr<VekTriTangentFilletInit> start(
      CreateConnectTriTangent(room.factory, edges, places, limits, sides, VekSkillRunNow));
  // Where three faces meet at right angles, a ball of any radius r fits with its centre at (r, r,
  // r), so no section is singled out. The diagnostic is 0 here and 1 for the section found between
  // two edges.
  EXPECT_EQ(start->GetDiagnostic(), 0);
}

// The floor is too narrow: beside the edge there is an estimate, as if it went on.
TEST(SectionsInPlanes, MayBeMissing) {
  Room room;
  VekCurve* const spine = room.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits along = spine->GetLimits();
  const VekConstantFilletTool wide(room.newest, 25);
  const VekChordalFilletTool chordal(room.newest, 25 * std::sqrt(2.));
  // At x = 30 this radius is 22 + 0.3 * 10 = 25, so the two fillets and the chord of 25 * sqrt(2)
  // have the same contacts.
  const VekVariableFilletTool variable(room.newest, spine, room.factory->CreateLinearLaw(0, 22, 1, 32),
                                       room.factory->CreateLinearLaw(along.GetLowParam(), 0, along.GetHighParam(), 1));
  // Both lengths are too great for the room: the floor ends at 20 and the wall at 50.
  const VekChamferTool chamfer(room.newest, 25, 60, VekChamferD1D2ToolType);
  for (const VekConnectTool* const tool :
       std::initializer_list<const VekConnectTool*>{&wide, &chordal, &variable, &chamfer}) {
    SCOPED_TRACE(tool->GetType());
    const std::unique_ptr<Start> estimate = room.BesideEdge(30, *tool);
    estimate->Run();
    EXPECT_EQ(estimate->GetDiagnostic(), Start::kOnlyNear);
    VekMathPoint place, contacts[2], centre;
    double distance;
    ASSERT_TRUE(estimate->GetPoints(place, contacts[0], contacts[1], centre, distance));
    EXPECT_LE(contacts[0].DistanceTo({30, 25, 0}), 1e-6);
    EXPECT_LE(contacts[1].DistanceTo({30, 0, tool == &chamfer ? 60. : 25.}), 1e-6);
    // For the chamfer the first half already holds, so no centre is expected of it.
    EXPECT_TRUE(tool == &chamfer || centre.DistanceTo({30, 25, 25}) < 1e-6);
    VekSurParam onEdge[2];
    // The contacts lie beyond the floor, at y = 25. The surface parameters therefore give the
    // place on the edge, (30, 0, 0), and not the contact.
    ASSERT_TRUE(estimate->GetPoints(onEdge[0], onEdge[1]));
    EXPECT_LE(room.floor->EvalPoint(onEdge[0]).DistanceTo({30, 0, 0}), 1e-6);
  }
  // Without edges there is no estimate to fall back on: the result is kNothing, with no curve, no
  // plane and no points.
  const std::unique_ptr<Start> none = room.Through({30, 1, 1}, wide);
  none->Run();
  EXPECT_EQ(none->GetDiagnostic(), Start::kNothing);
  EXPECT_EQ(none->GetCurve(), nullptr);
  EXPECT_EQ(none->GetMathPlane(), nullptr);
  VekSurParam on[2];
  EXPECT_FALSE(none->GetPoints(on[0], on[1]));
}

TEST(SectionsInPlanes, CanBeReplayed) {
  for (const bool besideEdge : {false, true})
    CheckReplay("VekConnectStartInPlane", [=](bool isFirst) {
      Room room;
      const VekConstantFilletTool tool(room.newest, isFirst ? 5 : 6);
      (besideEdge ? room.BesideEdge(30, tool) : room.Through({30, 1, 1}, tool))->Run();
    });
  // Sizes that end before the place have no section there.
  CheckReplay("VekConnectStartInPlane", [=](bool isFirst) {
    Room room;
    // The laws of the tool cover the whole spine, but the start is given just a part of it. The
    // place at x = 50 lies on the part that ends at 60 and beyond the one that ends at 40.
    VekCurve *const spine = room.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0)),
                    *const part =
                        room.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(isFirst ? 60 : 40, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    const VekVariableFilletTool tool(room.newest, spine, room.factory->CreateLinearLaw(0, 4, 1, 8),
                                     room.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    const std::unique_ptr<Start> start(CreateVariableConnectStartInPlane3D(room.factory, room.newest, room.floor, 1,
                                                                           room.left, -1, {50, 0, 0}, &tool, part));
    start->Run();
    EXPECT_EQ(start->GetDiagnostic(), isFirst ? Start::kFound : Start::kNothing);
    if (isFirst) return;
    // With the short part, the start beside the edge has to give kNothing too, and no estimate.
    const std::unique_ptr<Start> beside = room.BesideEdge(50, tool, part);
    beside->Run();
    EXPECT_EQ(beside->GetDiagnostic(), Start::kNothing);
  });
}
