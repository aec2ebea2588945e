// Boundaries of supports across which a blend may go on.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// A hilly floor and a wall, whose fillet runs along y.
struct HillyRoom : BlendModel {
  // u and v run from 0 to 1 over 10 in x and 20 in y, and the hills are at most 0.3 high. A ball
  // of radius 2 therefore touches the floor near u = 0.2.
  VekSurface* const floor = MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(10 * u, 20 * v, 0.3 * std::sin(5 * v) * std::cos(3 * u)); },
      1, 1);
  // Here u is y and v is z. The wall reaches down to z = -5, so that the floor meets it in its
  // hollows too.
  VekSurface* const wall = Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1), 0, -5, 20, 10);
  VekConstantFilletTool tool{newest, 2};
};

}  // namespace

TEST(SmoothBoundaries, AreMetExactlyByASection) {
  HillyRoom room;
  const auto on = [](VekSurface* surface, double u, double v) { return surface->CreateParam(u, v); };
  VekSurface *const floor = room.floor, *const wall = room.wall;
  // The contact on the floor runs along v near u = 0.2, so it crosses the first two boundaries
  // once each and never comes to the one at u = 0.6. On the wall it runs about 2 high, past the
  // middle of a circle of radius 5, which it crosses twice, near y = 5 and y = 15.
  const struct {
    const char* name;
    int support;
    VekPCurve* boundary;
    int crossings;
  } cases[] = {
      {"straight", 0, room.factory->CreatePLine(on(floor, 0, 0.37), on(floor, 1, 0.37), floor), 1},
      {"oblique", 0, room.factory->CreatePLine(on(floor, 0, 0.2), on(floor, 1, 0.9), floor), 1},
      {"bent", 1, room.factory->CreatePCircle(5, on(wall, 10, 2), wall), 2},
      {"elsewhere", 0, room.factory->CreatePLine(on(floor, 0.6, 0), on(floor, 0.6, 1), floor), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekConnect> blend = room.Create({floor, 1}, {wall, 1}, room.tool);
    // Has to come before the computer is created and run, since the run looks for the crossings.
    blend->AddSmoothBoundary(c.support, c.boundary, nullptr, 1);
    VekConnectComputer* const computer = blend->CreateComputer();
    computer->Run();
    ASSERT_EQ(computer->GetNumberOfResults(), 1);
    computer->Beginning(), computer->Next();
    const VekBlendTrack& track = computer->GetResult();
    ASSERT_EQ(track.crossings.size(), size_t(c.crossings));
    ASSERT_EQ(track.pointsToKeep.size(), size_t(c.crossings));
    ASSERT_EQ(blend->BuildPieces(), 0);
    blend->Beginning(), blend->Next();
    const VekCurve* const guide = blend->GetPiece()->GetGuide(c.support);
    // The numbers are indices into the points of the track, each of which has u and v on the
    // floor, then on the wall.
    for (const int k : track.pointsToKeep) {
      const double* const x = (*track.points)[k];
      double f[4];
      // A point merely interpolated between two sections would lie on the boundary but miss the
      // equations, which it must meet to 1e-9.
      computer->GetImplicitSystem()->Eval(x, f);
      EXPECT_LT(std::hypot(f[0], f[1], f[2]), 1e-9);
      VekCrvParam onBoundary;
      VekSurParam exact;
      const VekSurParam place = on(c.support == 0 ? floor : wall, x[2 * c.support], x[2 * c.support + 1]);
      // The boundary's place nearest to the point is evaluated again; the distance between the two
      // is measured in parameters of the surface.
      ASSERT_NE(c.boundary->InvertSurParam(place, onBoundary), 0);
      c.boundary->GetSurParam(onBoundary, exact);
      EXPECT_LT(exact.DistanceTo(place), 1e-9);
      // Sections are the knots of the contact.
      const VekMathPoint contact = (c.support == 0 ? floor : wall)->EvalPoint(place);
      // Starting at 1 makes the test fail if no arc begins near the contact. Only the beginnings
      // of arcs are looked at, which is enough for a crossing inside the track.
      double nearest = 1;
      for (int arc = 1; arc <= guide->GetNumberOfArcs(); ++arc)
        nearest = std::min(nearest, guide->EvalPoint(guide->CreateParam(0, arc)).DistanceTo(contact));
      EXPECT_LT(nearest, 1e-9);
    }
  }
}

// Fillets that are known without a search get the section, too, and stay what they are.
TEST(SmoothBoundaries, AreMetByKnownFillets) {
  HillyRoom room;
  VekSurface* const ground =
      room.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, -5, 10, 20);
  std::unique_ptr<VekConnect> blend = room.Create({ground, 1}, {room.wall, 1}, room.tool);
  blend->AddSmoothBoundary(0, room.factory->CreatePLine(ground->CreateParam(0, 3), ground->CreateParam(10, 7), ground),
                           nullptr, 1);
  const std::vector<BlendPiece> pieces = room.Blend(std::move(blend));
  ASSERT_EQ(pieces.size(), 1u);
  // The contact on the ground is at x = 2, where the boundary has y = 3 + 0.4 · 2 = 3.8. The
  // section there joins those at the two ends, which makes three.
  EXPECT_EQ(pieces[0].piece->GetNumberOfPoints(), 3);
  ExpectRollingBall(pieces[0], {ground, 1}, {room.wall, 1}, 2);
}

// The fillet crosses two lines of constant v on the floor, whose matter lies between them.
TEST(SmoothBoundaries, TracksGoOnWhereTheMatterDoes) {
  HillyRoom room;
  VekSurface* const floor = room.floor;
  const std::unique_ptr<VekConnect> blend = room.Create({floor, 1}, {room.wall, 1}, room.tool);
  for (const double v : {0.2, 0.5, 0.8})
    blend->AddSmoothBoundary(0, room.factory->CreatePLine(floor->CreateParam(0, v), floor->CreateParam(1, v), floor),
                             nullptr, v < 0.5 ? -1 : 1);
  VekConnectComputer* const computer = blend->CreateComputer();
  computer->Run();
  ASSERT_EQ(computer->GetNumberOfResults(), 1);
  // The places at 0.1 and 0.9 lie outside the band from 0.2 to 0.8. Those at 0.3 and 0.6 lie in
  // it, on either side of the line at 0.5, which does not end it.
  for (const auto& [v, isAllowed] : {std::pair(0.1, false), {0.3, true}, {0.6, true}, {0.9, false}}) {
    // Support 0 is asked about, so only the first two values matter here; u = 0.2 is where the
    // ball touches the floor.
    const double x[4] = {0.2, v, 0, 0};
    EXPECT_EQ(computer->IsExtrapolationAllowed(0, x), isAllowed) << v;
  }
}

TEST(SmoothBoundaries, AreReplayed) {
  HillyRoom room;
  VekSurface *const floor = room.floor, *const wall = room.wall;
  VekSurface* const ground =
      room.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, -5, 10, 20);
  // Both curves follow the y axis from 0 to 9. The flat ground stands in for the floor, whose
  // hilly border is not straight along the wall.
  VekIntCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(room.factory)
          ->CreateIntCurve(room.factory->CreatePLine(ground->CreateParam(0, 0), ground->CreateParam(0, 9), ground),
                           room.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(9, 0), wall));
  VekPointOnEdgeCurve* const end = room.factory->CreatePointOnEdgeCurve(edge, edge->GetLimits().GetLow(), edge);
  // The blend is built anew on each call, while the supports and the end point are made once
  // outside and stay the same.
  CheckReplay("VekConnectSurSur", [&](bool isFirst) {
    // The radius differs between the calls, so a replay has to cope with a changed tool and not
    // just repeat the first result.
    VekConstantFilletTool tool(room.newest, isFirst ? 2 : 2.5);
    const std::unique_ptr<VekConnect> blend = room.Create({floor, 1}, {room.wall, 1}, tool);
    VekPCurve* const next =
        room.factory->CreatePLine(room.wall->CreateParam(3, 0), room.wall->CreateParam(3, 5), room.wall);
    // Passed by address below, so it has to live as long as the blend may read it; here it lasts
    // until after the run.
    const VekCrvLimits limits = next->GetLimits();
    blend->AddSmoothBoundary(0,
                             room.factory->CreatePLine(floor->CreateParam(0, 0.3), floor->CreateParam(1, 0.3), floor),
                             nullptr, 1, next, &limits);
    // The point is the low end of the edge, at the origin. Like the boundary it has to be added
    // before the run.
    blend->AddSmoothLimitingPoint(0, end, 1);
    blend->Run();
  });
}
