// Fillets that are known in closed form, against those that are searched and marched.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekOffsetSurface.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// Compares fillets known in closed form with those a search finds, between a floor and walls,
// pipes or offsets of them. CanonicalModel builds these supports with all lengths multiplied by s
// and angles left alone; its Both makes the same blend twice, first searched, then by the default
// road. The tests then check the shape, how far a blend reaches, its contacts and its borders.
// Others take a single VekConnect through Run, Beginning and Next, in this order, before they read
// a piece, ask for a part of a surface, bring a start onto a curve, or replay a run.
struct CanonicalModel : BlendModel {
  using BlendModel::BlendModel;
  VekMathPoint At(double x, double y, double z) const { return VekMathPoint(x * s, y * s, z * s); }
  // A member initializer is enough here, because the base with its factory is constructed before
  // this member. The limits count from (5, 7), so for s = 1 the floor reaches from x = -45 to 85
  // and from y = -53 to 77. Expected lengths below rest on these numbers.
  VekSurface* const floor = Plane(At(5, 7, 1), At(6, 7, 1), At(5, 8, 1), -50 * s, -60 * s, 80 * s, 70 * s);
  // Leans by the angle from the upright, along the line y = 0 of the floor's plane.
  VekSurface* Wall(double angle, double from, double to) {
    // The third point gives the way up: angle 0 leads to (0, 0, 2), straight up, and a positive
    // angle leans towards +y. The wall goes 50 to either side of the line on the floor, so a
    // contact higher than 50 finds no wall.
    return Plane(At(0, 0, 1), At(1, 0, 1), At(0, std::sin(angle), 1 + std::cos(angle)), from * s, -50 * s, to * s,
                 50 * s);
  }
  VekSurface* Pipe(double radius, double start, double end, double slope = 0, bool isLeftHanded = false) {
    // Slope tilts the axis from the upright towards +x. With y flipped the three directions form a
    // left-handed frame, so that the angles run the other way round and normals that follow from
    // the parameters are put to the test.
    const VekMathVector x(std::cos(slope), 0, -std::sin(slope)), y(0, isLeftHanded ? -1 : 1, 0),
        z(std::sin(slope), 0, std::cos(slope));
    // The axis starts at the floor's height and the pipe reaches 30 above and below it. Start and
    // end are angles, hence without the factor s.
    return factory->CreateCylinder(VekMathAxis(At(10, 12, 1), x, y, z), radius * s, -30 * s, 30 * s, start, end);
  }
  VekSurface* Offset(VekSurface* surface, double distance) {
    // The limits are those of the surface that is offset, so the offset has the same extent in
    // parameters.
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(distance * s, surface,
                                                                                              surface->GetLimits());
  }
  // Both roads, each with its pieces.
  std::vector<BlendPiece> Both(const BlendSupport& a, const BlendSupport& b, VekConnectTool& tool,
                               std::vector<BlendPiece>& searched) {
    // The last argument of Create forces the search. What was in searched before is replaced, and
    // the result of the other road is returned.
    searched = Blend(Create(a, b, tool, true));
    return Blend(Create(a, b, tool));
  }
};

}  // namespace

// On all sides, the known blend is a whole one that covers what a search finds within the limits.
TEST(CanonicalFillet, AgreesWithTheSearch) {
  // At a hundredth of the size lengths come nearer to the resolution, while angles stay. This
  // shows tolerances that were wrongly taken as relative, or the reverse.
  for (const double scale : {1., 0.01}) {
    CanonicalModel model(scale);
    // A blend between planes goes as far as both planes together: the leaning wall covers x = -20
    // to 40, yet the floor reaches from -45 to 85, which makes 130. The longer wall from -60 to 90
    // contains the floor's range and makes 150. Around a pipe a full turn is expected even if the
    // pipe has just the angles 5 to 7.
    const struct {
      const char* name;
      VekSurface* surface;
      unsigned type;
      double length;  // of the middle of the blend; of a torus: the turn
    } cases[] = {
        {"upright wall", model.Wall(0, -20, 40), VekCylinder::kType, 130},
        {"leaning wall", model.Wall(0.7, -20, 40), VekCylinder::kType, 130},
        {"longer wall", model.Wall(-0.4, -60, 90), VekCylinder::kType, 150},
        {"pipe", model.Pipe(20, 0, Vek2PI), VekTorus::kType, Vek2PI},
        {"part of a pipe", model.Pipe(20, 5, 7), VekTorus::kType, Vek2PI},
        {"narrow pipe", model.Pipe(6, 0, Vek2PI), VekTorus::kType, Vek2PI},  // inside, the ring's tube is wider
        {"left-handed pipe", model.Pipe(20, 1, 1 + Vek2PI, 0, true), VekTorus::kType, Vek2PI},
        {"offset wall", model.Offset(model.Wall(0.7, -20, 40), 5), VekCylinder::kType, 130},
        {"offset pipe", model.Offset(model.Pipe(20, 0, Vek2PI), -3), VekTorus::kType, Vek2PI}};
    VekConstantFilletTool tool(model.newest, 4 * scale);
    for (const auto& c : cases)
      for (const int side1 : {1, -1})
        for (const int side2 : {1, -1})
          for (const bool swapped : {false, true}) {
            SCOPED_TRACE(std::string(c.name) + " " + std::to_string(side1) + " " + std::to_string(side2) +
                         (swapped ? " swapped" : ""));
            const BlendSupport floor{model.floor, side1}, other{c.surface, side2};
            // The order of the supports must not change the shape, so the same checks run with
            // first and second exchanged.
            const BlendSupport &first = swapped ? other : floor, &second = swapped ? floor : other;
            std::vector<BlendPiece> searched;
            const std::vector<BlendPiece> known = model.Both(first, second, tool, searched);
            // The closed form has to give one whole piece. A search may stop at limits and give
            // several, so there it is enough that one exists and that each is covered by the known
            // one.
            ASSERT_EQ(known.size(), 1u);
            ASSERT_FALSE(searched.empty());
            ExpectRollingBall(known[0], first, second, 4 * scale);
            for (const BlendPiece& piece : searched) ExpectCovered(piece, known);
            const VekSurface* const basic = known[0].surface->GetBasicSurface();
            ASSERT_TRUE(basic->IsATypeOf(c.type));
            // The turn of a torus is an angle and is compared without the scale; the heights of a
            // cylinder are lengths and carry it.
            if (c.type == VekTorus::kType) {
              double from, to;
              static_cast<const VekTorus*>(basic)->GetAngles(from, to);
              EXPECT_NEAR(to - from, c.length, 1e-9);
            } else {
              double from, to;
              static_cast<const VekCylinder*>(basic)->GetHeights(from, to);
              EXPECT_NEAR(to - from, c.length * scale, 1e-3 * scale);
            }
          }
  }
}

// A plane without limits leaves it to the other one how far the blend goes.
TEST(CanonicalFillet, EndsWithThePlaneThatEnds) {
  CanonicalModel model;
  VekConstantFilletTool tool(model.newest, 4);
  // The directions (1, 2, 0) and (-2, 1, 0) are turned against the wall's, so the plane's own
  // parameters don't run along the blend.
  const BlendSupport endless{model.factory->CreatePlane(model.At(0, 0, 1), model.At(1, 2, 1), model.At(-2, 1, 1)), 1};
  for (const bool swapped : {false, true}) {
    const BlendSupport wall{model.Wall(0.3, -20, 40), 1};
    const std::vector<BlendPiece> blend =
        model.Blend(model.Create(swapped ? wall : endless, swapped ? endless : wall, tool));
    ASSERT_EQ(blend.size(), 1u);
    double from, to;
    dynamic_cast<const VekCylinder&>(*blend[0].surface->GetBasicSurface()).GetHeights(from, to);
    // From -20 to 40 the wall allows 60. The cast to a reference above throws if the blend isn't a
    // cylinder.
    EXPECT_NEAR(to - from, 60, 1e-6);
  }
}

// Where a ball has no place on a support there is no blend on either road. One that is too wide for a hole would roll
// on its far side.
TEST(CanonicalFillet, NeedsItsSupports) {
  CanonicalModel model;
  // Upright walls have their contact as high as the radius: 49.9 still lies on the wall that ends
  // at 50, and 50.1 doesn't. The wall from 90 to 99 shares no x with the floor, which ends at 85.
  // For the wall that is 1e-5 short of lying flat, the contacts would be only about 4 * 1e-5
  // apart, and no blend is expected.
  const struct {
    const char* name;
    BlendSupport other;
    double radius;
    size_t pieces;
  } cases[] = {{"on the wall", {model.Wall(0, -20, 40), 1}, 49.9, 1},
               {"above the wall", {model.Wall(0, -20, 40), 1}, 50.1, 0},
               {"beside the wall", {model.Wall(0, 90, 99), 1}, 4, 0},
               {"in the hole", {model.Pipe(20, 0, Vek2PI), -1}, 19.9, 1},
               {"too wide", {model.Pipe(20, 0, Vek2PI), -1}, 20.1, 1},
               {"above the pipe", {model.Pipe(20, 0, Vek2PI), 1}, 31, 0},
               {"goes on", {model.Wall(VekPI / 2 - 1e-5, -20, 40), 1}, 4, 0},
               {"fills a hole", {model.Pipe(20, 0, Vek2PI, 0.3), -1}, 20, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekConstantFilletTool tool(model.newest, c.radius);
    std::vector<BlendPiece> searched;
    const std::vector<BlendPiece> known = model.Both({model.floor, 1}, c.other, tool, searched);
    EXPECT_EQ(known.size(), c.pieces);
    // The number of searched pieces is left open; the two roads have to agree on whether there is
    // a blend at all.
    EXPECT_EQ(searched.empty(), c.pieces == 0);
  }
}

// In a leaning hole as wide as itself a ball rests on the bottom, and touches the hole all the way round.
TEST(CanonicalFillet, FillsALeaningHole) {
  CanonicalModel model;
  constexpr double kSlope = 0.3, kRadius = 20;
  VekConstantFilletTool tool(model.newest, kRadius);
  const std::vector<BlendPiece> blend =
      model.Blend(model.Create({model.Pipe(kRadius, 0, Vek2PI, kSlope), -1}, {model.floor, 1}, tool));
  ASSERT_EQ(blend.size(), 1u);
  const VekMathVector axis(std::sin(kSlope), 0, std::cos(kSlope));
  // The ball's centre lies on the pipe's axis, at the height of one radius above the floor. Going
  // kRadius / axis[2] along the axis rises by exactly kRadius.
  const VekMathPoint centre = VekMathPoint(10, 12, 1) + axis * (kRadius / axis[2]);
  double lowest = 0, highest = 0;
  for (int i = 0; i <= 40; ++i)
    for (int j = 0; j <= 10; ++j) {
      VekSurParam at;
      at.SetParam(i / 40., j / 10., blend[0].surface->GetLimits());
      const VekMathVector arm = blend[0].surface->EvalPoint(at) - centre;
      EXPECT_NEAR(arm.Norm(), kRadius, 1e-3);
      // Lowest is measured upright and highest along the axis. A lowest of -20 means that the
      // surface reaches the floor, and a highest of 0 that it ends at the great circle across the
      // axis, where the ball touches the pipe.
      lowest = std::min(lowest, arm[2]), highest = std::max(highest, arm * axis);
    }
  EXPECT_NEAR(lowest, -kRadius, 1e-3);
  EXPECT_NEAR(highest, 0, 1e-3);
}

// On the bottom there is no place to tell, and conics can't turn about the point there.
TEST(CanonicalFillet, MayRestOnAPoint) {
  CanonicalModel model;
  constexpr double kRadius = 20;
  for (const bool isConic : {false, true}) {
    VekConstantFilletTool tool(model.newest, kRadius);
    if (isConic) tool.SetConicalSection(0.4);
    const std::unique_ptr<VekConnect> blend =
        model.Create({model.Pipe(kRadius, 0, Vek2PI), -1}, {model.floor, 1}, tool);
    blend->Run(), blend->Beginning();
    ASSERT_TRUE(blend->Next());
    const VekConnectPieceCx2& piece = *blend->GetPiece();
    VekCrvParam start, end, unchanged;
    int sense = 0;
    // The 77 is a mark: support 1 is the floor, where the contact is one point, and neither Report
    // nor GetSupportCurveLimits may write a parameter for it.
    unchanged.SetParam(77, nullptr);
    piece.GetSupportCurveLimits(start, end, sense, 0);
    EXPECT_EQ(sense, 1);
    piece.Report(0, start, 1, unchanged);
    piece.GetSupportCurveLimits(unchanged, unchanged, sense, 1);
    EXPECT_EQ(unchanged.GetParam(), 77);
    EXPECT_EQ(sense, 1);
    VekMathSetOfLongs kinds;
    VekMathSetOfPointsND zones(2);
    // Only the conic section counts as twisted here, and then the zone must span the contact on
    // the pipe from start to end.
    ASSERT_EQ(piece.TwistedSurface(start, end, 0, kinds, zones), isConic);
    if (!isConic) continue;
    EXPECT_EQ(kinds.GetFirst(), 5);
    EXPECT_EQ(zones[0][0], start.GetParam());
    EXPECT_EQ(zones[0][1], end.GetParam());
  }
}

// A surface between two places reaches just from one to the other, and tells how it runs.
TEST(CanonicalFillet, CanBeMadeInPart) {
  CanonicalModel model;
  VekConstantFilletTool tool(model.newest, 4);
  const BlendSupport floor{model.floor, 1};
  for (const BlendSupport& other :
       {BlendSupport{model.Wall(0.3, -50, 80), 1}, BlendSupport{model.Pipe(20, 0, Vek2PI), 1}})
    for (const int support : {0, 1}) {
      const std::unique_ptr<VekConnect> blend = model.Create(floor, other, tool);
      blend->Run(), blend->Beginning(), blend->Next();
      BlendPiece part{blend->GetPiece(), nullptr, 0, {}};
      VekCrvParam start, end;
      int side, across, sense;
      part.piece->GetSupportCurveLimits(start, end, side, support);
      const double low = start.GetParam(), length = end.GetParam() - low;
      // The part covers a quarter of the contact, from 30 to 55 percent. For a contact parameter
      // from 0 to 1 this is 0.3 to 0.55, so neither end falls together with an end of the whole
      // blend.
      start.SetParam(low + 0.3 * length, nullptr), end.SetParam(low + 0.55 * length, nullptr);
      part.piece->CreateSurface(part.surface, part.orientation, start, end, support, 15, part.borders.data());
      ASSERT_NE(part.surface, nullptr);
      ExpectRollingBall(part, floor, other, 4);
      part.piece->GetConnectSurfaceDirection(across, sense);
      double u0, v0, u1, v1;
      part.surface->GetLimits().GetExtremities(u0, v0, u1, v1);
      // The first vector goes along the surface in the parameter that does not run across the
      // sections, the second from start to end on the first contact. With sense as the factor they
      // must agree.
      const VekMathVector along[2] = {
          part.surface->EvalPoint(part.surface->CreateParam(across == 1 ? u0 : u1, across == 1 ? v1 : v0)) -
              part.surface->EvalPoint(part.surface->CreateParam(u0, v0)),
          part.piece->GetGuide(0)->EvalPoint(end) - part.piece->GetGuide(0)->EvalPoint(start)};
      // For support 1 the limits are parameters of the other contact, so evaluating guide 0 with
      // them need not give the same places.
      if (support == 0) {  // both run from the same place to the same place
        EXPECT_LT((along[0] - along[1] * sense).Norm(), 1e-3);
      }
    }
}

// A start is brought onto a curve that lies on a support.
TEST(CanonicalFillet, ReportsStartsOnCurves) {
  CanonicalModel model;
  VekSurface* const wall = model.Wall(0, -20, 40);
  VekConstantFilletTool tool(model.newest, 6);
  for (const int support : {0, 1}) {
    const BlendSupport floor{model.floor, 1}, other{wall, -1};  // the wall's normal points to -y
    const std::unique_ptr<VekConnect> blend = model.Create(floor, other, tool);
    VekSurface* const surface = support == 0 ? model.floor : wall;
    VekSurParam ends[2];
    // For the floor the ends are (4, 3, 1) and (16, 9, 1), which pass y = 6 at x = 10; on the wall
    // they are (4, 0, 4) and (16, 0, 10), which pass z = 7 there. A ball of radius 6 touches both
    // supports at just these places.
    for (int k = 0; k < 2; ++k)  // x = 10 at the contact, slanting away from there
      ASSERT_TRUE(surface->InvertPoint(
          support == 0 ? VekMathPoint(4 + 12 * k, 6 - 3 + 6 * k, 1) : VekMathPoint(4 + 12 * k, 0, 7 - 3 + 6 * k),
          ends[k]));
    VekPLine* const line = model.factory->CreatePLine(ends[0], ends[1], surface);
    // The first two numbers are parameters on the floor, the last two on the wall. They are a
    // guess that ReportInit replaces by the contacts it finds, together with param on the line.
    double start[4] = {9, 0, 9, 7}, param = line->GetLimits().GetLowParam();
    unsigned char unmoved = 1;
    ASSERT_TRUE(blend->ReportInit(line, support, start, param, unmoved, nullptr));
    EXPECT_EQ(unmoved, 0);
    const VekMathPoint contacts[2] = {model.floor->EvalPoint(model.floor->CreateParam(start[0], start[1])),
                                      wall->EvalPoint(wall->CreateParam(start[2], start[3]))};
    EXPECT_LT(contacts[0].DistanceTo(VekMathPoint(10, 6, 1)), 1e-6);
    EXPECT_LT(contacts[1].DistanceTo(VekMathPoint(10, 0, 7)), 1e-6);
    EXPECT_LT(line->EvalPoint(line->CreateParam(param)).DistanceTo(contacts[support]), 1e-6);
    blend->Run();
    // The second call starts from the answer of the first, so nothing has to move, and unmoved
    // becomes 1. It also must leave the results of Run alone.
    EXPECT_TRUE(blend->ReportInit(line, support, start, param, unmoved, nullptr));
    EXPECT_EQ(unmoved, 1);
    EXPECT_EQ(blend->GetNumberOfResults(), 1) << "what was made stays";
  }
}

// A curve may end before its place by less than the resolution, whatever that is in parameters.
TEST(CanonicalFillet, ReportsStartsBesideTheEndOfACurve) {
  CanonicalModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.Wall(0, -20, 40), -1}, tool);
  // The gap is a length. A line about 6 long with range 1000 misses 5e-4 by about 0.08 in
  // parameters, while with range 1 it misses 0.1 by only 0.017. Whoever compares parameters would
  // accept the wrong one.
  for (const double range : {1., 6., 1000.})
    for (const double missing : {5e-4, 0.1}) {
      double poles[4];
      for (const int k : {0, 1}) {
        VekSurParam place;
        ASSERT_TRUE(model.floor->InvertPoint(VekMathPoint(10, k ? 6 - missing : 0, 1), place));
        place.GetParams(poles[2 * k], poles[2 * k + 1]);
      }
      // Degree 1 with two poles makes a straight line that stops short of the contact at y = 6 by
      // the missing length.
      VekPNurbs* const line = model.factory->CreatePNurbs(MakeKnots(1, {0, range}), 0, poles, nullptr, model.floor);
      double start[4] = {9, 0, 9, 7}, param = range / 2;
      unsigned char unmoved = 1;
      EXPECT_EQ(blend->ReportInit(line, 0, start, param, unmoved, nullptr), missing < 1e-3) << range;
    }
}

// A replay takes the road of the recorded run, whose results reach differently far.
TEST(CanonicalFillet, IsReplayed) {
  CanonicalModel model;
  VekSurface* const wall = model.Wall(0.2, -20, 40);
  for (const bool genericOnly : {false, true})
    CheckReplay("VekConnectSurSur", [&](bool isFirst) {
      // The radius changes from 6 to 7 between the recorded run and the replay, on either road, so
      // that results can't simply be the same.
      VekConstantFilletTool tool(model.newest, isFirst ? 6 : 7);
      model.Create({model.floor, 1}, {wall, 1}, tool, genericOnly)->Run();
    });
}
