// Balls that are wider than their supports bend: where fillets fold back over themselves, and what stands of them.
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekSoftwareConfiguration.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekFilletTwistUtil.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// Builds supports that curve tightly in known places, rolls balls between them, and checks where
// the blends report twists. Most tests let the model make a blend, read its zones with GetTwists,
// and compare them with a radius of curvature worked out by hand. ExpectTwistsAreFolds gives a
// second opinion from the normals of the finished surface, so reported zones and real folds have
// to agree both ways. Others call the twist search directly on sampled sections or single points,
// or check replay and dump. Zones are measured in the parameter of the contact curve on the
// support that was asked.
struct TwistModel : BlendModel {
  using BlendModel::BlendModel;
  // Scaled by s, which the base has set before this initializer runs. Walls, grounds and cones are
  // not scaled, so a test with another scale has to make its own bent support.
  VekSurface* const floor =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -50 * s, -100 * s, 150 * s, 100 * s);
  // Upright walls, or grounds, that bend like a catenary: with the given radius at x = 50.
  VekSurface* Wall(double bend) {
    // The radius of curvature of this catenary is y * y / bend: exactly bend at x = 50, where y =
    // bend, and larger to both sides. So a ball on the hollow side fits everywhere if its radius
    // is below bend.
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double x = 40 * u - 20;
          return VekMathPoint(50 + x, bend * std::cosh(x / bend), 60 * v - 20);
        },
        100, 60, 60, 4);
  }
  VekSurface* Ground(double bend, double aside = 0) {
    // The lowest point touches z = 0 at x = 50 + aside and has radius bend there. With aside the
    // narrowest place of the ground no longer lies opposite that of a wall.
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double x = 30 * u - 15;
          return VekMathPoint(50 + x, 60 * v - 40, bend * std::cosh((x - aside) / bend) - bend);
        },
        100, 60, 60, 4);
  }
  // Their tips point to each other across the gap, twice as wide as given.
  std::array<BlendSupport, 2> Cones(double gap) {
    std::array<BlendSupport, 2> cones;
    for (int i = 0; i < 2; ++i) {
      // y turns round together with z, which keeps both frames right-handed.
      const VekMathVector x(1, 0, 0), y(0, i == 0 ? 1 : -1, 0), z(0, 0, i == 0 ? 1 : -1);
      // The radius is 20 at the origin of the axis and shrinks at 45 degrees, so it reaches zero
      // 20 further back, at a distance of gap from the middle. Cones(3) has its tips at z = 3 and
      // z = -3.
      cones[size_t(i)] = {
          factory->CreateCone(VekMathAxis(VekMathPoint() + z * (gap + 20), x, y, z), 20, VekPI / 4, 0, Vek2PI, -28, 10),
          1};
    }
    return cones;
  }
};

// One twisted stretch of a contact curve, from start to end in that curve's parameter.
struct Zone {
  double start, end;
  int kind;
};

// Asks over the full range of the contact on the given support. The pairs hold start and end of
// each zone, and the kind with the same index belongs to it. Only the piece is read, so a
// BlendPiece without a surface will do.
std::vector<Zone> GetTwists(const BlendPiece& blend, int support) {
  VekCrvParam start, end;
  int side;
  blend.piece->GetSupportCurveLimits(start, end, side, support);
  VekMathSetOfLongs kinds;
  VekMathSetOfPointsND pairs(2);
  const bool isTwisted = blend.piece->TwistedSurface(start, end, support, kinds, pairs);
  // The returned flag and the list must tell the same story: true exactly if there is a zone.
  EXPECT_EQ(isTwisted, pairs.GetNumberOfPoints() > 0);
  std::vector<Zone> zones;
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) zones.push_back({pairs[i][0], pairs[i][1], kinds.GetElement(i)});
  return zones;
}

// The surface's own normal, looked at closely: a section is sound where it points the same way along the whole arc,
// seen from the centre, as in the first sections. Must agree with the zones, but for a hair beside their ends.
void ExpectTwistsAreFolds(const BlendPiece& blend, const std::vector<Zone>& zones, int support) {
  constexpr int kStations = 400, kAcross = 8;
  VekCrvParam start, end;
  int side;
  blend.piece->GetSupportCurveLimits(start, end, side, support);
  // A thousandth of the contact's length, so it suits blends of any scale.
  const double hair = 1e-3 * (end.GetParam() - start.GetParam());
  double soundSense = 0;
  const VekSurLimits limits = blend.surface->GetLimits();
  for (int k = 1; k < kStations; ++k) {
    bool isSound = true;
    VekSurParam at;
    for (int j = 0; j <= kAcross; ++j) {
      // Goes by fractions of the surface's own limits. Stations 0 and 400, the very ends of the
      // blend, are left out, while the sections are sampled from border to border.
      at.SetParam(double(k) / kStations, double(j) / kAcross, limits);
      VekMathVector du, dv, duu, duv, dvv;
      blend.surface->EvalFirstDeriv(at, du, dv);
      blend.surface->EvalSecondDeriv(at, duu, duv, dvv);  // the section bends towards its centre
      // The normal is perpendicular to dv, so any part of dvv that runs along the section drops
      // out and only the bend towards the centre counts. The sign flips where the section moves
      // backwards.
      const double sense = (du ^ dv) * dvv;
      // The first value that is not zero sets the sense for all the others. This needs a blend
      // that starts sound: if it began inside a twist, sound and folded would change places.
      if (soundSense == 0) soundSense = sense;
      isSound = isSound && sense * soundSense > 0;
    }
    VekCrvParam place;
    // Translates the surface parameter of this section into the contact's parameter, in which the
    // zones are given.
    blend.piece->ReportOnTrack(at.GetParamU(), support, place);
    const double x = place.GetParam();
    bool isInside = false, isNear = false;
    for (const Zone& zone : zones) {
      isInside = isInside || (x >= zone.start && x <= zone.end);
      isNear = isNear || std::fabs(x - zone.start) < hair || std::fabs(x - zone.end) < hair;
    }
    // At the end of a zone the normal passes through zero, so the sign there says nothing
    // reliable.
    if (isNear) continue;
    EXPECT_EQ(isSound, !isInside) << "at " << x;
  }
}

}  // namespace

// From tiny balls to far too wide ones. What lies beside a twist is sound, and can be made alone.
TEST(FilletTwists, AreFoldsOfTheSurface) {
  TwistModel model;
  constexpr double kBend = 8;
  VekSurface *const narrow = model.Wall(kBend), *const ground = model.Ground(10);
  // Kind 0 expects no zone, 1 blames the first support, 2 the second, 4 both. That is why swapping
  // the supports turns 2 into 1. With sense 1 the ball lies on the other side of the wall, which
  // bends away from it, and even 12 fits.
  const struct {
    const char* name;
    BlendSupport first, second;
    double radius;
    int kind;
  } cases[] = {
      {"tiny", {model.floor, 1}, {narrow, -1}, 0.05, 0},  {"fits", {model.floor, 1}, {narrow, -1}, 7.99, 0},
      {"hardly", {model.floor, 1}, {narrow, -1}, 8.1, 2}, {"wide", {model.floor, 1}, {narrow, -1}, 12, 2},
      {"swapped", {narrow, -1}, {model.floor, 1}, 12, 1}, {"outside", {model.floor, 1}, {narrow, 1}, 12, 0},
      {"one of two", {ground, 1}, {narrow, -1}, 9, 2},    {"both", {ground, 1}, {narrow, -1}, 12, 4},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekConstantFilletTool tool(model.newest, c.radius);
    const std::vector<BlendPiece> blend = model.Blend(c.first, c.second, tool);
    ASSERT_EQ(blend.size(), 1u);
    // Both contacts must show the same number of zones and the same kind, whichever support is
    // asked.
    for (const int support : {0, 1}) {
      const std::vector<Zone> zones = GetTwists(blend[0], support);
      ASSERT_EQ(zones.size(), c.kind == 0 ? 0u : 1u);
      ExpectTwistsAreFolds(blend[0], zones, support);
      if (c.kind == 0) continue;
      EXPECT_EQ(zones[0].kind, c.kind);

      VekGeometry* contact;
      int side;
      blend[0].piece->GetSupportContact(support, contact, side);
      const auto& curve = dynamic_cast<const VekCurve&>(*contact);
      // Four cuts along the contact: its start, just before the twist, just after it, and its end.
      VekCrvParam ends[4];
      blend[0].piece->GetSupportCurveLimits(ends[0], ends[3], side, support);
      for (int k = 0; k < 2; ++k) {
        const double at = k == 0 ? zones[0].start : zones[0].end;
        // Holds only on the support that causes the twist, so it is skipped for kind 4. With
        // radius 12 the ends lie where y * y / 8 = 12, so y = 9.80, about 5.3 to each side of x =
        // 50. With 8.1 it is only 0.9.
        if (c.kind == support + 1) {  // a catenary bends as much as the ball there
          const double y = curve.EvalPoint(curve.CreateParam(at))[1];
          EXPECT_NEAR(y * y / kBend, c.radius, 0.01);
        }
        constexpr double kHair = 0.01;  // the surface has no normal where it begins to fold
        ends[1 + k] = curve.CreateParam(at + (k == 0 ? -kHair : kHair));
      }
      // A second operator, which has to run and step to its first piece before GetPiece, makes the
      // parts without touching the blend measured above.
      const std::unique_ptr<VekConnect> again = model.Create(c.first, c.second, tool);
      again->Run(), again->Beginning(), again->Next();
      // Takes cuts 0 to 1 and 2 to 3, and leaves out 1 to 2, the twist itself.
      for (const int k : {0, 2}) {
        BlendPiece part{again->GetPiece(), nullptr, VekConnectPieceCx2::kMakeOnly, {}};
        part.piece->CreateSurface(part.surface, part.orientation, ends[k], ends[k + 1], support, 15,
                                  part.borders.data());
        ASSERT_NE(part.surface, nullptr);
        ExpectRollingBall(part, c.first, c.second, c.radius);
        EXPECT_EQ(part.orientation, blend[0].orientation);
      }
    }
  }
}

// Balls that grow along the wall: too wide for its narrow place, or not.
TEST(FilletTwists, AreToldForSizesThatVary) {
  constexpr double kBend = 8;
  TwistModel model;
  VekSurface* const narrow = model.Wall(kBend);
  // Points of the line in which the wall meets the floor, one per unit of x.
  VekMathSetOfPointsND places(3);
  for (double x = -20; x <= 20; ++x) {
    const double place[3] = {50 + x, kBend * std::cosh(x / kBend), 0};
    places.AddPoint(place);
  }
  VekCurve *const foot = model.factory->CreateSpline(places), *const straight = model.factory->CreateLine(
                                                                  VekMathPoint(-50, 0, 0), VekMathPoint(150, 0, 0));
  // The first law gives the size over 0 to 1, the second maps the spine's own parameters onto 0 to
  // 1. So a size grows from start to end along the whole spine, whatever its parameters are.
  const auto tell = [&](const VekCurve* spine, double start, double end) {
    const VekCrvLimits on = spine->GetLimits();
    return std::pair<VekLaw*, VekLaw*>(model.factory->CreateLinearLaw(0, start, 1, end),
                                       model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  };
  for (const bool isWide : {false, true}) {
    const auto [size, along] = isWide ? tell(foot, 10, 13) : tell(foot, 4, 6);
    // Here the size is a chord, not a radius. Between a floor and an upright wall the chord is the
    // radius times the root of 2, so 14 to 18 means balls of about 9.9 to 12.7, and 5 to 8 about
    // 3.5 to 5.7: again on either side of 8.
    const auto [chord, alongToo] = isWide ? tell(foot, 14, 18) : tell(foot, 5, 8);
    const auto [slow, alongStraight] = isWide ? tell(straight, 10, 13) : tell(straight, 4, 6);
    VekVariableFilletTool plain(model.newest, foot, size, along), smooth(model.newest, foot, size, along),
        beside(model.newest, straight, slow, alongStraight);
    smooth.SetContinuityMode(VekVariableFilletTool::G1), beside.SetContinuityMode(VekVariableFilletTool::G1);
    VekVariableChordalFilletTool chordal(model.newest, foot, chord, alongToo);
    VekVariableCircleFilletTool circles(model.newest, foot, foot, size, along);
    const std::pair<const char*, VekConnectTool*> tools[] = {{"plain", &plain},
                                                             {"smooth", &smooth},
                                                             {"smooth, by a straight spine", &beside},
                                                             {"chordal", &chordal},
                                                             {"circles", &circles}};
    for (const auto& [name, tool] : tools) {
      SCOPED_TRACE(std::string(name) + (isWide ? ", wide" : ""));
      const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {narrow, -1}, *tool);
      ASSERT_EQ(blend.size(), 1u);
      for (const int support : {0, 1}) {
        const std::vector<Zone> zones = GetTwists(blend[0], support);
        ASSERT_EQ(zones.size(), isWide ? 1u : 0u);
        ExpectTwistsAreFolds(blend[0], zones, support);
        // The floor is flat, so the wall is to blame in each form of the tool.
        for (const Zone& zone : zones) EXPECT_EQ(zone.kind, 2);
      }
    }
  }
}

// An edge may bend more than both of its supports, and than a ball that fits. Where both are too narrow, older
// configurations name the worse one.
TEST(FilletTwists, AreToldBesideAnEdgeThatBendsMore) {
  // The edge's curvature at x = 50 joins 1/8 from the wall and 1/10 from the ground: its radius
  // there is about 6.2. The sizes 3 and 4 to 6 stay below that, 12 is more than both supports
  // allow.
  const struct {
    double start, end;
    bool isOld;
    int kind;  // 0: none
  } cases[] = {{3, 3, false, 0}, {4, 6, false, 0}, {12, 12, false, 4}, {12, 12, true, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.start << " " << c.isOld);
    // A model for each case, as one of them lowers the level of its configuration.
    TwistModel model;
    // One level below the one that tells both. The wall, with 8 against the ground's 10, is the
    // worse support, hence kind 2 in place of 4.
    if (c.isOld) VekSetOzmLevel(model.newest, VekOzmVersionLevel_FilletVariableG1_TwistOpe_Folding - 1);
    VekMathSetOfPointsND places(3);
    for (double x = -15; x <= 15; ++x) {
      // Lies on Wall(8) and Ground(10) at once, so it must use the same two catenaries as they do.
      const double place[3] = {50 + x, 8 * std::cosh(x / 8), 10 * std::cosh(x / 10) - 10};
      places.AddPoint(place);
    }
    VekCurve* const edge = model.factory->CreateSpline(places);
    const VekCrvLimits on = edge->GetLimits();
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateLinearLaw(0, c.start, 1, c.end),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    tool.SetContinuityMode(VekVariableFilletTool::G1);
    const std::vector<BlendPiece> blend = model.Blend({model.Ground(10), 1}, {model.Wall(8), -1}, tool);
    ASSERT_EQ(blend.size(), 1u);
    const std::vector<Zone> zones = GetTwists(blend[0], 0);
    ASSERT_EQ(zones.size(), c.kind == 0 ? 0u : 1u);
    if (c.kind != 0) {
      EXPECT_EQ(zones[0].kind, c.kind);
    }
  }
}

// Each narrow place of a wavy wall twists the blend, and no place between. A ball that is too wide for a hole rolls on
// the far side: all of the blend is twisted.
TEST(FilletTwists, AreToldOneByOne) {
  for (const double scale : {1., 0.01}) {
    TwistModel model(scale);
    // Where the wave comes closest to the floor's x axis its radius is 1 / (2 * 0.3 * 0.3) = 5.6,
    // too narrow for a ball of 7. That happens at 0.3 * x = pi, 3 pi and 5 pi, so at x = 10.5,
    // 31.4 and 52.4: three zones before the wall ends at 60.
    VekSurface* const wavy = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double x = 60 * u;
          return VekMathPoint(x * scale, (10 + 2 * std::cos(0.3 * x)) * scale, (60 * v - 20) * scale);
        },
        60 * scale, 60 * scale, 60, 4);
    VekConstantFilletTool tool(model.newest, 7 * scale);
    const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {wavy, -1}, tool);
    ASSERT_EQ(blend.size(), 1u);
    const std::vector<Zone> zones = GetTwists(blend[0], 0);
    EXPECT_EQ(zones.size(), 3u);
    ExpectTwistsAreFolds(blend[0], zones, 0);

    const VekMathAxis upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
    // Narrower than the ball by only 0.1, so no section of the ring fits.
    VekSurface* const hole = model.factory->CreateCylinder(upright, 6.9 * scale, -30 * scale, 30 * scale, 0, Vek2PI);
    const std::vector<BlendPiece> wrong = model.Blend({model.floor, 1}, {hole, -1}, tool);
    ASSERT_EQ(wrong.size(), 1u);
    const std::vector<Zone> whole = GetTwists(wrong[0], 1);
    ASSERT_EQ(whole.size(), 1u);
    EXPECT_EQ(whole[0].kind, 2);
    // The contact's parameter runs with its length, so the zone is as long as the circumference,
    // about 43.4 at scale 1.
    EXPECT_NEAR(whole[0].end - whole[0].start, Vek2PI * 6.9 * scale, 1e-3 * scale);
  }
}

// A wide ball that comes round a hill rolls back with all of its section for a while, before it goes on.
TEST(FilletTwists, ReachAsFarAsTheBlendRunsBack) {
  TwistModel model;
  // The hill's foot is hollow and bends most some 26 from the top, with a radius of about 20,
  // which is less than the ball's 27.
  VekSurface* const hill = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u - 50, y = 100 * v - 50;
        return VekMathPoint(x, y, 29.3 * std::exp(-(x * x + y * y) / 300));
      },
      100, 100);
  const VekMathPoint origin(4.7, 2.9, 3.2);
  VekSurface* const wall = model.Plane(origin, origin + VekMathVector(0.974, 0.155, 0),
                                       origin + VekMathVector(-0.1, 0.27, 0.96), -50, -50, 50, 50);
  VekConstantFilletTool tool(model.newest, 27);
  const std::vector<BlendPiece> blend = model.Blend({hill, 1}, {wall, -1}, tool);
  ASSERT_EQ(blend.size(), 1u);
  const std::vector<Zone> zones = GetTwists(blend[0], 0);
  ASSERT_EQ(zones.size(), 2u);
  // The wall is flat, and still the kind is 4: the whole section runs back, not just one side of
  // it.
  for (const Zone& zone : zones) EXPECT_EQ(zone.kind, 4);
  ExpectTwistsAreFolds(blend[0], zones, 0);
}

// Where both supports bend more than the ball, it rolls back for a while, and the search may have begun there.
TEST(FilletTwists, DoNotDependOnTheStart) {
  TwistModel model;
  // Only the agreement with the surface is checked, not a number of zones: the narrowest places, 4
  // for the wall at x = 50 and 6 for the ground at x = 54, lie apart.
  for (const double radius : {6., 8.}) {
    SCOPED_TRACE(radius);
    const BlendSupport ground{model.Ground(6, 4), 1}, narrow{model.Wall(4), -1};
    VekConstantFilletTool tool(model.newest, radius);
    const std::vector<BlendPiece> blend = model.Blend(ground, narrow, tool);
    ASSERT_EQ(blend.size(), 1u);
    ExpectTwistsAreFolds(blend[0], GetTwists(blend[0], 0), 0);
  }
}

// Beside a twist a contact rushes along its support while the other one hardly moves. What that looks like depends on
// the parameters, the blend does not.
TEST(FilletTwists, AreTheSameInAnyParameters) {
  TwistModel model;
  const VekMathPoint origin(2.7, 4.4, 5.4);
  VekSurface* const wall = model.Plane(origin, origin + VekMathVector(0.91, 0.41, 0),
                                       origin + VekMathVector(0.02, 0, 0.98), -50, -50, 50, 50);
  VekConstantFilletTool tool(model.newest, 5.662);
  std::vector<VekMathPoint> ends[2];
  for (const double width : {100., 1.}) {
    // The shape comes from u and v between 0 and 1, so width changes the parameters and not one
    // point of the surface. Its waves bend with a radius down to about 1 / (5.6 * 0.196 * 0.196) =
    // 4.65, less than the ball's 5.662.
    VekSurface* const wavy = MakeSplineSurface(
        model.factory,
        [](double u, double v) {
          const double x = 100 * u - 50, y = 100 * v - 50;
          return VekMathPoint(x, y, 5.6 * std::sin(0.196 * x + 1.63) * std::cos(0.03 * y + 0.07) - 0.0012 * y * y);
        },
        width, width);
    const std::vector<BlendPiece> blend = model.Blend({wavy, 1}, {wall, -1}, tool);
    ASSERT_EQ(blend.size(), 1u);
    const VekCurve* const contact = blend[0].piece->GetGuide(0);
    // Stores points, since the parameters of two contacts need not match. The comparison below
    // goes by index, so it needs the zones in the same order both times.
    for (const Zone& zone : GetTwists(blend[0], 0))
      for (const double at : {zone.start, zone.end})
        ends[width == 1].push_back(contact->EvalPoint(contact->CreateParam(at)));
  }
  ASSERT_EQ(ends[0].size(), ends[1].size());
  EXPECT_GE(ends[0].size(), 2u);
  for (size_t i = 0; i < ends[0].size(); ++i) EXPECT_LT(ends[0][i].DistanceTo(ends[1][i]), 0.01);
}

// A ring that bridges the gap between the tips of two cones. Its sections may reach beyond the axis with their middle,
// though not with their contacts: that of an arc when the ball is wide, that of a conic as its parameter tells.
TEST(FilletTwists, MayLieInside) {
  TwistModel model;
  constexpr double kRadius = 10, kArc = 0;
  // The ball's centre is 14.14 - gap from the axis. An arc's middle is 10 nearer: 1.14 is left for
  // gap 3, but -1.36 for 5.5. A conic's middle lies at 7.07 - gap - 7.07 * conic + 0.0 on the way
  // from the contacts to where the tangents meet, with 11.14 - 7.07 = 4.07 for gap 3: 0.55 leaves
  // 0.18, 0.6 gives -0.17.
  const struct {
    double gap, conic;
    bool isTwisted;
  } cases[] = {{3, kArc, false}, {5.5, kArc, true}, {3, 0.55, false}, {3, 0.6, true}, {5.5, 0.2, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.gap) + " " + std::to_string(c.conic));
    VekConstantFilletTool tool(model.newest, kRadius);
    // Zero stands for the plain arc here and must not reach the tool as a conic parameter.
    if (c.conic != kArc) tool.SetConicalSection(c.conic);
    const std::array<BlendSupport, 2> cones = model.Cones(c.gap);
    const std::vector<BlendPiece> blend = model.Blend(cones[0], cones[1], tool);
    ASSERT_EQ(blend.size(), 1u);
    const std::vector<Zone> zones = GetTwists(blend[0], 0);
    ASSERT_EQ(zones.size(), c.isTwisted ? 1u : 0u);
    if (zones.empty()) continue;
    EXPECT_EQ(zones[0].kind, 3);
    VekCrvParam start, end;
    int side;
    blend[0].piece->GetSupportCurveLimits(start, end, side, 0);
    // All sections of a ring are alike, so if one reaches beyond the axis the zone must cover the
    // whole contact.
    EXPECT_NEAR(zones[0].start, start.GetParam(), 1e-6);
    EXPECT_NEAR(zones[0].end, end.GetParam(), 1e-6);
  }
}

// Sections of a ball that rolls on the ground along a parabola, which bends more than the ball near its middle.
TEST(FilletTwists, AreSeenInSections) {
  constexpr double kBend = 5, kRadius = 8;
  const TestModel model;
  // Where the parts of a row begin: the contact on the ground, the contact on the parabola's wall,
  // the centre, and the angle.
  const int columns[4] = {0, 3, 6, 9};
  // The parabola is y = x * x / 10, with radius 5 at its middle. The centre lies one ball radius
  // along the normal from the wall's contact, and the ground's contact is straight below it.
  const auto getSection = [](double x, double* row) {
    const double slope = x / kBend, length = std::hypot(1, slope), y = x * slope / 2;
    const double cx = x - kRadius * slope / length, cy = y + kRadius / length;
    const double section[10] = {cx, cy, 0, x, y, kRadius, cx, cy, kRadius, VekPI / 2};
    std::copy_n(section, 10, row);
  };
  VekMathSetOfPointsND X(10), dX(10), w(1);
  for (double x = -15; x <= 15; x += 0.25) {
    double row[10], before[10], after[10];
    constexpr double kStep = 1e-5;
    getSection(x, row), getSection(x - kStep, before), getSection(x + kStep, after);
    X.AddPoint(row), w.AddPoint(&x);
    // Central differences stand in for derivatives. The row is used again here, so its values must
    // be in X by now.
    for (int k = 0; k < 10; ++k) row[k] = (after[k] - before[k]) / (2 * kStep);
    dX.AddPoint(row);
  }
  // The search allocates its three lists and the caller deletes them. No list at all counts as no
  // places.
  const auto search = [&](VekSoftwareConfiguration* configuration, std::vector<double>& places, int& crossings) {
    VekMathSetOfPointsND* params = nullptr;
    VekMathSetOfLongs *rows = nullptr, *codes = nullptr;
    const double least = model.factory->GetToleranceObject().Resolution();
    EXPECT_TRUE(VekFilletTwistUtil::VekFilletTwist(X, dX, w, columns, params, rows, codes, crossings, least,
                                                   configuration, model.factory->GetToleranceObject()));
    for (int i = 0; params && i < params->GetNumberOfPoints(); ++i) {
      places.push_back((*params)[i][0]);
      EXPECT_EQ(codes->GetElement(i), 5);
    }
    delete params, delete rows, delete codes;
  };
  // The parabola's radius is 5 * (1 + x * x / 25) to the power 1.5. Set equal to 8 this gives x =
  // 3.03, which lies between two samples 0.25 apart, so the search has to find the place more
  // finely than the sections do.
  const double expected = kBend * std::sqrt(std::cbrt(kRadius / kBend * kRadius / kBend) - 1);
  // The places must be the same with and without a configuration; only the count of crossings
  // differs.
  for (const bool isNew : {true, false}) {
    std::vector<double> places;
    int crossings;
    search(isNew ? model.newest : nullptr, places, crossings);
    ASSERT_GT(places.size(), 2u);
    EXPECT_NEAR(places.front(), -expected, 0.01);
    EXPECT_NEAR(places.back(), expected, 0.01);
    EXPECT_EQ(crossings, isNew ? 2 : 0);
  }
}

// The support that bends more towards the ball causes a twist.
TEST(FilletTwists, HaveTheirCause) {
  const TestModel model;
  const VekMathAxis upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  const VekSurface* const floor =
      model.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  const VekSurface* const hole = model.factory->CreateCylinder(upright, 7, -30, 30, 0, Vek2PI);
  const VekCurve *const line = model.factory->CreateLine(VekMathPoint(-5, -6, 0), VekMathPoint(5, -6, 0)),
                        *const ring = model.factory->CreateCircle(
                            7, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
  const int columns[4] = {4, 7, 10, 13};
  constexpr double kRadius = 9;
  // Passes on whatever follows the derivatives, as surfaces and curves take different arguments:
  // senses with a configuration, one sense with a radius, or a radius alone.
  const auto find = [&](const auto* first, const auto* second, const double* X, const double* dX, auto... rest) {
    return VekFilletTwistUtil::VekFilletTwistFindDiagnosticAtPoint(X, dX, columns, first, second, rest...);
  };
  const double X[5] = {1, 1, 1, 1}, dX[5] = {1, 0, 1, 0}, resting[5] = {0, 0, 1, 0};
  EXPECT_EQ(find(floor, hole, X, dX, 1, -1, model.newest), 2);
  EXPECT_EQ(find(hole, floor, X, dX, -1, 1, model.newest), 1);
  EXPECT_EQ(find(floor, hole, X, resting, 1, -1, model.newest), 2);
  // The same input as the line before: without a configuration the answer stays at 5, and no
  // support is blamed.
  EXPECT_EQ(find(floor, hole, X, resting, 1, -1, static_cast<VekSoftwareConfiguration*>(nullptr)), 5);
  const double atCurves[5] = {0, 0, 1, 0, 3};  // the centre above the ring's
  EXPECT_EQ(find(line, ring, atCurves, dX, kRadius), 2);
  EXPECT_EQ(find(ring, line, atCurves, dX, kRadius), 1);
  EXPECT_EQ(find(line, hole, X, dX, -1, kRadius), 2);
  EXPECT_EQ(find(ring, floor, X, dX, 1, kRadius), 1);
}

// A ball that fits its hole goes round in it while its centre hardly moves. That follows the unevenness of the wall,
// and folds nothing.
TEST(FilletTwists, AreNoneWhereTheBallFits) {
  TwistModel model;
  VekSurface* const hole = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        // This tiny wave shifts the wall's radius of curvature by about 0.0001 * 8 * 8 = 0.006
        // either way. In places it is therefore a little below the ball's 5, and that must not
        // count as a twist.
        const double angle = 1.5 * u, radius = 5 + 1e-4 * std::sin(8 * angle);
        return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 20 * v - 4);
      },
      8, 20, 60, 4);
  VekConstantFilletTool tool(model.newest, 5);
  const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {hole, -1}, tool);
  ASSERT_EQ(blend.size(), 1u);
  EXPECT_TRUE(GetTwists(blend[0], 1).empty());
}

// Where a growing ball almost fills a bend, the sections of the smooth form lean so much that their centres run back
// for a while, though nothing folds.
TEST(FilletTwists, AreNoneWhereTheGrowingBallFits) {
  TwistModel model;
  // Its narrowest radius is 32 * 32 / 40 = 25.6, at the ends of the long axis. The ball grows from
  // 12 to 23 and so fits all the way round.
  VekCurve* const oval = model.factory->CreateEllipse(40, 32, VekMathPlane(), 0, Vek2PI);
  const VekCrvLimits on = oval->GetLimits();
  VekVariableFilletTool tool(model.newest, oval, model.factory->CreateLinearLaw(0, 12, 1, 23),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  tool.SetContinuityMode(VekVariableFilletTool::G1);
  VekSurface* const pocket = model.factory->CreateTabulatedCylinder(oval, on, VekMathDirection(0, 0, 1), -50, 50);
  const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {pocket, -1}, tool);
  ASSERT_EQ(blend.size(), 1u);
  for (const int support : {0, 1}) {
    const std::vector<Zone> zones = GetTwists(blend[0], support);
    EXPECT_TRUE(zones.empty());
    // With no zones this demands that every section tested is sound.
    ExpectTwistsAreFolds(blend[0], zones, support);
  }
}

// From a point on its axis a ball rolls in a hole: one that is too wide has its centre beyond the axis.
TEST(FilletTwists, AreToldOfBlendsFromAPoint) {
  TwistModel model;
  for (const double radius : {3., 5.}) {
    VekSurface* const hole = model.factory->CreateCylinder(
        VekMathAxis({}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 4, -20, 20, 0,
        2 * VekPI);
    VekConstantFilletTool tool(model.newest, radius);
    // The ball touches the hole and passes through the origin. With radius 3 its centre is 1 off
    // the axis and the root of 8 above or below the point, which makes two blends; with radius 5
    // it is 1 beyond the axis, again with two.
    const std::vector<BlendPiece> blends =
        model.Blend({nullptr, 0, model.factory->CreateCartesianPoint({})}, {hole, -1}, tool);
    EXPECT_EQ(blends.size(), 2u);
    for (const BlendPiece& blend : blends) {
      VekCrvParam start, end;
      // Starts at -1, so the 0 expected for a sound blend must have been written by the call.
      int sense, kind = -1;
      blend.piece->GetSupportCurveLimits(start, end, sense, 1);
      EXPECT_EQ(blend.piece->TwistedSurface(start, end, 1, kind), radius > 4);
      EXPECT_EQ(kind, radius > 4 ? 2 : 0);
    }
  }
}

// With the sections that the blend has.
TEST(FilletTwists, AreReplayed) {
  TwistModel model;
  const std::array<BlendSupport, 2> cones = model.Cones(3);
  CheckReplay("VekConnectTwistedSurface", [&](bool isFirst) {
    VekConstantFilletTool tool(model.newest, 10);
    // The same cones as above with gap 3, where 0.6 reaches just beyond the axis and 0.55 does
    // not. So the two runs must give different answers.
    tool.SetConicalSection(isFirst ? 0.6 : 0.55);
    const std::unique_ptr<VekConnect> blend = model.Create(cones[0], cones[1], tool);
    blend->Run(), blend->Beginning(), blend->Next();
    EXPECT_EQ(GetTwists({blend->GetPiece(), nullptr, 0, {}}, 1).size(), isFirst ? 1u : 0u);
  });
}

// The dump has to name a twist for a ball of 12 on a wall of radius 8, and none for 3. It also has
// to report close contact in both cases.
TEST(FilletTwists, AreDumped) {
  TwistModel model;
  const struct {
    double radius;
    bool isTwisted;
  } cases[] = {{3, false}, {12, true}};
  for (const auto& c : cases) {
    VekConstantFilletTool tool(model.newest, c.radius);
    const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.Wall(8), -1}, tool);
    blend->Run();
    // Counted after Run, so the comparison at the end shows whether the dump itself leaves objects
    // in the factory.
    const int before = model.factory->GetNumberOfObjects();
    VekOzmOutput out(VekOzmOutput::Memory);
    blend->DumpOutput(out);
    std::string text;
    out.Get(text);
    EXPECT_EQ(text.find("Twists detected (number 1)") != std::string::npos, c.isTwisted) << text;
    const std::string quality = "Check of the quality of contact and tangency :\n  Distance max\t\t";
    const size_t at = text.find(quality);
    ASSERT_NE(at, std::string::npos) << text;
    // The number follows right after the heading, and stod stops at the first character that does
    // not belong to it.
    EXPECT_LT(std::stod(text.substr(at + quality.size())), 1e-3) << text;
    EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  }
}
