// Contacts of neighbouring fillets that run on in each other across a smooth boundary.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "G1DeformationErrorFunc.h"
#include "ReplayChecks.h"
#include "VekArcInterpol.h"
#include "VekBlendArc.h"
#include "VekConnectInput.h"
#include "VekCylinder.h"
#include "VekExtOzmReplay.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathSetOfLongs.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekTopologyCallBacks.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// A flat wall, y = 0, that goes on in a round one smoothly behind x = 0, and a floor that climbs along both.
struct BendingWall : BlendModel {
  static constexpr double kRadius = 5;

  explicit BendingWall(double scale = 1, double bend = 30, double climb = 0.5) : BlendModel(scale) {
    // Reaches from x = -40 to 10, past the boundary at x = 0, as the round wall reaches back
    // before it, so that neither surface ends at the line they share.
    flat = Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1), -40 * s, -40 * s, 10 * s, 60 * s);
    const double away = bend < 0 ? -1 : 1;
    // The axis stands at y = bend, one radius from the origin, so the cylinder touches y = 0 along
    // x = 0. Its first direction points from there to the wall, which puts the boundary at the
    // angle 0; `away` turns the second one along with it, and the frame stays right-handed with z
    // upwards.
    const VekMathAxis axis(VekMathPoint(0, bend * s, 0), VekMathVector(0, -away, 0), VekMathVector(away, 0, 0),
                           VekMathVector(0, 0, 1));
    // In both cases the range goes from before the boundary to far behind it: with a radius of 30,
    // from x = -8.9 (30 * sin 0.3) to 28 (30 * sin 1.2). For a wall that bends towards the blend
    // the angle runs against x, hence the mirrored limits.
    round = factory->CreateCylinder(axis, std::fabs(bend) * s, -40 * s, 60 * s, away > 0 ? -0.3 : -1.2,
                                    away > 0 ? 1.2 : 0.3);
    floor = Plane(VekMathPoint(0, 0, 0), VekMathPoint(std::cos(climb), 0, std::sin(climb)), VekMathPoint(0, 1, 0),
                  -50 * s, -50 * s, 50 * s, 50 * s);
    along = VekMathVector(std::cos(climb), 0, std::sin(climb));
    // The blend lies before the walls, where y is negative, and above the floor.
    walls[0] = {flat, GetSide(flat, VekMathVector(0, -1, 0)), Line(flat, 0)};
    walls[1] = {round, GetSide(round, VekMathVector(0, -1, 0)), Line(round, 0)};
  }
  // `boundary` is the common line in this wall's own parameters; the neighbour has its own curve
  // for it, and a smooth boundary needs both.
  struct Wall {
    VekSurface* surface;
    int side;
    VekPCurve* boundary;
  };
  // Upright through the walls.
  VekPCurve* Line(VekSurface* wall, double x) {
    // `x` is given without the scale. The line runs upwards from z = -30 to 50, and GetMatter
    // counts on that direction.
    VekSurParam ends[2];
    for (int k = 0; k < 2; ++k) EXPECT_TRUE(wall->InvertPoint(VekMathPoint(x * s, 0, (k ? 50 : -30) * s), ends[k]));
    return factory->CreatePLine(ends[0], ends[1], wall);
  }
  // Judged by the normal in the middle of the parameters alone, which is enough for planes and for
  // cylinders that turn as little as these.
  static int GetSide(const VekSurface* surface, const VekMathVector& outside) {
    VekSurParam middle;
    VekMathVector normal;
    middle.SetParam(0.5, 0.5, surface->GetLimits());
    surface->EvalNormal(middle, normal);
    return normal * outside > 0 ? 1 : -1;
  }
  // The contact's parameters may run either way around.
  short GetMatter(int wall) const {
    const VekSurface* const surface = walls[wall].surface;
    VekMathVector normal;
    VekSurParam place;
    walls[wall].boundary->GetSurParam(walls[wall].boundary->GetStartLimit(), place);
    surface->EvalNormal(place, normal);
    // Both boundaries run upwards, so the sign depends on the normal and on the side of x = 0 at
    // which the wall lies. With normals towards -y the flat wall gives -1 and the round one 1; a
    // reversed normal swaps them.
    return (normal[1] < 0) == (wall == 0) ? -1 : 1;
  }

  // Usually the floor is support 0 and the wall support 1; `isSwapped` exchanges them, and whoever
  // reads a guide of the result has to use the matching index. The radius varies if Vary has been
  // called before.
  std::unique_ptr<VekConnect> MakeBlend(int wall, bool deform, bool isSwapped = false) {
    const BlendSupport on{walls[wall].surface, walls[wall].side}, below{floor, GetSide(floor, VekMathVector(0, 0, 1))};
    VekConnectTool& fillet = varying ? static_cast<VekConnectTool&>(*varying) : tool;
    std::unique_ptr<VekConnect> blend = isSwapped ? Create(on, below, fillet, true) : Create(below, on, fillet, true);
    // `!isSwapped` is the wall's index among the supports. The own boundary comes first, then the
    // same line on the other wall.
    blend->AddSmoothBoundary(!isSwapped, walls[wall].boundary, nullptr, GetMatter(wall), walls[1 - wall].boundary);
    blend->SetTopologyCallBacks(callBacks.get());
    blend->SetG1TrackDeformation(deform);
    return blend;
  }

  // From now on the radius varies along the edge, through that of the constant fillet.
  void Vary() {
    VekCurve* const spine = factory->CreateLine(VekMathPoint() - along * (60 * s), VekMathPoint() + along * (60 * s));
    const VekCrvLimits on = spine->GetLimits();
    // The second law takes the spine's parameters to 0..1, over which the first one raises the
    // radius from 0.8 to 1.2 times kRadius. At a scale of 1 that is from 4 to 6, with 5 in the
    // middle of the spine, at the origin.
    varying = std::make_unique<VekVariableFilletTool>(
        newest, spine, factory->CreateLinearLaw(0, 0.8 * kRadius * s, 1, 1.2 * kRadius * s),
        factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  }

  // Where the contact on the flat wall crosses x = 0.
  double GetHeight() {
    const BlendPiece blend = Blend(MakeBlend(0, false)).at(0);
    const VekCurve* const contact = blend.piece->GetGuide(1);
    const VekMathPoint a = contact->EvalPoint(contact->GetStartLimit()), b = contact->EvalPoint(contact->GetEndLimit());
    // Between two planes the contact is straight, so its ends suffice. From (-10, 0, 1) to (10, 0,
    // 11) the height at x = 0 is 1 + 10 * 10 / 20 = 6.
    return a[2] - a[0] * (b[2] - a[2]) / (b[0] - a[0]);
  }

  VekSurface *flat, *round, *floor;
  Wall walls[2];
  // Has to stay before `callBacks`, whose initialiser reads it: members are initialised in the
  // order of their declaration.
  VekTopologyCallBacks* none = nullptr;
  std::unique_ptr<VekTopologyCallBacks> callBacks{CreateOrRemoveDebugAutomaticVekTopologyCallBacks(none, 1)};
  VekConstantFilletTool tool{newest, kRadius* s};
  std::unique_ptr<VekVariableFilletTool> varying;
  VekMathVector along;  // the edge at the flat wall
};

// Where a contact is at x, and its direction.
void FindPlace(const VekCurve* contact, double x, VekMathPoint& place, VekMathVector& way) {
  // Halves the parameter range, which needs an x that only rises or only falls along the contact.
  // If the contact doesn't reach x, the search closes in on one of its ends.
  double low = contact->GetLimits().GetLowParam(), high = contact->GetLimits().GetHighParam();
  const bool isRising =
      contact->EvalPoint(contact->CreateParam(low))[0] < contact->EvalPoint(contact->CreateParam(high))[0];
  for (int k = 0; k < 100; ++k) {
    const double middle = 0.5 * (low + high);
    ((contact->EvalPoint(contact->CreateParam(middle))[0] < x) == isRising ? low : high) = middle;
  }
  place = contact->EvalPoint(contact->CreateParam(low));
  way = contact->EvalFirstDeriv(contact->CreateParam(low));
  // Of length one and towards growing x, whichever way the contact runs, so that directions on two
  // blends can be compared.
  way /= way.Norm() * (way[0] < 0 ? -1 : 1);
}

}  // namespace

// Blends the floor with each wall in turn, first plain and then with deformation, and compares
// place and direction of the two wall contacts at x = 0.
TEST(BlendsThatRunOn, MeetWithoutCorner) {
  const struct {
    const char* name;
    double scale, bend, climb;
    bool varies = false;
  } cases[] = {{"away", 1, 30, 0.5},
               {"towards", 1, -30, 0.5},
               {"downwards", 1, 30, -0.4},
               {"strongly", 1, -12, 0.6},
               {"small", 1e-2, 30, 0.5},
               {"large", 1e2, 30, 0.5},
               {"nearly smooth", 1, 30, 0.02},
               {"varying", 1, 30, 0.5, true},
               {"varying, towards", 1, -30, 0.4, true},
               {"varying, large", 1e2, 30, 0.5, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    BendingWall model(c.scale, c.bend, c.climb);
    if (c.varies) model.Vary();
    const double resolution = model.factory->GetResolution();
    // Indexed by `deform`: 0 for the plain blends, 1 for the bent ones.
    double corner[2], gap[2];
    for (const bool deform : {false, true}) {
      VekMathPoint places[2];
      VekMathVector ways[2];
      for (int wall = 0; wall < 2; ++wall) {
        const bool isSwapped = wall == 1;  // whatever way it is asked for
        const std::vector<BlendPiece> blend = model.Blend(model.MakeBlend(wall, deform, isSwapped));
        ASSERT_EQ(blend.size(), 1u);
        // The wall's index among the supports of this blend, which follows from the swap.
        const int on = isSwapped ? 0 : 1;
        FindPlace(blend[0].piece->GetGuide(on), 0, places[wall], ways[wall]);
        if (!deform) continue;

        // Both contacts stay on their supports, and what is farther away is as it was.
        const BlendPiece plain = model.Blend(model.MakeBlend(wall, false, isSwapped)).at(0);
        for (int i = 0; i < 2; ++i) {
          const auto* const border = dynamic_cast<const VekPCurve*>(blend[0].borders[size_t(i)]);
          ASSERT_NE(border, nullptr);
          const VekSurface* const support = i == on ? model.walls[wall].surface : model.floor;
          double worst = 0;
          for (int k = 0; k <= 2000; ++k) {
            VekCrvParam at;
            VekSurParam foot;
            at.SetParam(k / 2000., border->GetLimits());
            const VekMathPoint contact = border->EvalPoint(at);
            ASSERT_NE(support->InvertPoint(contact, foot), 0);
            worst = std::max(worst, contact.DistanceTo(support->EvalPoint(foot)));
          }
          EXPECT_LE(worst, resolution);
        }
        for (int i = 0; i <= 40; ++i) {
          VekSurParam at, there;
          at.SetParam(i / 40., 0.5, plain.surface->GetLimits());
          const VekMathPoint point = plain.surface->EvalPoint(at);
          // Only what lies within one scaled unit of the boundary in x may have moved. The other
          // points of the plain surface's middle line have to be found on the bent one.
          if (std::fabs(point[0]) > c.scale) {
            EXPECT_NE(blend[0].surface->InvertPoint(point, there), 0) << i;
          }
        }
        VekCrvParam start, end;
        int side;
        VekMathSetOfLongs kinds;
        VekMathSetOfPointsND zones(2);
        // The whole contact on the wall is searched, for bending it must not twist the surface
        // anywhere along it.
        blend[0].piece->GetSupportCurveLimits(start, end, side, on);
        EXPECT_FALSE(blend[0].piece->TwistedSurface(start, end, on, kinds, zones));
      }
      // From sine and cosine together, since the arc cosine alone loses its digits at angles as
      // small as those expected here.
      corner[deform] = std::atan2((ways[0] ^ ways[1]).Norm(), ways[0] * ways[1]);
      gap[deform] = places[0].DistanceTo(places[1]);
    }
    // Shows that there is a corner to remove; otherwise the next check would prove nothing.
    EXPECT_GT(corner[0], 1e-3);
    EXPECT_LT(corner[1], 1e-6);
    EXPECT_LT(gap[1], 1e-2 * resolution);
  }
}

// Both contacts of one section stand on boundaries: both are bent, in one place.
TEST(BlendsThatRunOn, MayTurnOnBothSupportsAtOnce) {
  BendingWall model;
  const BlendPiece plain = model.Blend(model.MakeBlend(0, false)).at(0);
  VekCrvParam onWall, onFloor;
  VekGeometry* contacts[2];
  int side;
  for (int i = 0; i < 2; ++i) plain.piece->GetSupportContact(i, contacts[i], side);
  // Starts from the wall's contact at x = 0 and asks for the floor's contact in the same section.
  // A line through that place makes one section meet both boundaries.
  ASSERT_NE(plain.piece->GetGuide(1)->InvertPoint(VekMathPoint(0, 0, model.GetHeight()), onWall), 0);
  plain.piece->Report(1, onWall, 0, onFloor);
  const VekMathPoint foot = plain.piece->GetGuide(0)->EvalPoint(onFloor);
  // The floor goes on in a round one along the line through this place.
  const VekMathVector oblique = VekMathVector(std::cos(0.5), 0, std::sin(0.5)) * 0.6 + VekMathVector(0, 0.8, 0);
  VekSurParam ends[2], place;
  VekMathVector up;
  ASSERT_TRUE(model.floor->InvertPoint(foot, place));
  model.floor->EvalNormal(place, up);
  // The axis lies 20 above the floor, which is the radius, so the cylinder touches the floor along
  // `oblique` through `foot`. Its height from -30 to 30 has room for the lines, which end 25 on
  // either side.
  VekSurface* const next =
      model.factory->CreateCylinder(VekMathAxis(foot + up * 20, -up, oblique ^ -up, oblique), 20, -30, 30, -1, 1);
  VekPCurve* lines[2];
  for (int i = 0; i < 2; ++i) {
    VekSurface* const surface = i == 0 ? model.floor : next;
    for (int k = 0; k < 2; ++k) ASSERT_TRUE(surface->InvertPoint(foot + oblique * (k ? 25 : -25), ends[k]));
    lines[i] = model.factory->CreatePLine(ends[0], ends[1], surface);
  }
  // MakeBlend has added the wall's boundary on support 1; the floor's goes to support 0.
  std::unique_ptr<VekConnect> blend = model.MakeBlend(0, true);
  blend->AddSmoothBoundary(0, lines[0], nullptr, -1, lines[1]);
  const BlendPiece bent = model.Blend(std::move(blend)).at(0);
  EXPECT_EQ(bent.piece->GetNumberOfPoints(), 6);  // the ends, the start, the place, and one on each side of it
  for (int i = 0; i < 2; ++i) {
    VekMathPoint before, after;
    VekMathVector from, to;
    const double x = i == 0 ? foot[0] : 0;
    FindPlace(plain.piece->GetGuide(i), x, before, from), FindPlace(bent.piece->GetGuide(i), x, after, to);
    // Both contacts have to turn noticeably while they hardly leave their place, which shows that
    // each was bent, and not just one of them.
    EXPECT_GT((from ^ to).Norm(), 0.01) << i;
    EXPECT_LT(before.DistanceTo(after), 0.01) << i;
  }
}

// Faces in the middle of the wall have their own blend, be it one that folds: this one is cut there. What it meets
// outside the floor's limits does not count.
TEST(BlendsThatRunOn, AreCutBetweenFaces) {
  BendingWall model;
  VekSurface* const patch =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1), -20, -40, 0, 60);
  // In the floor's u, -12 is x = -12 * cos(0.5), about -10.5. The part behind the second line lies
  // beyond that, so just one of the two pieces is left.
  const VekSurLimits limits(-50, -50, -12, 50, model.floor->GetParamReference());
  for (const auto& [isNarrow, isLimited] : {std::pair(false, false), {true, false}, {false, true}}) {
    SCOPED_TRACE(testing::Message() << isNarrow << isLimited);
    std::unique_ptr<VekConnect> blend =
        model.Create({model.floor, BendingWall::GetSide(model.floor, VekMathVector(0, 0, 1))},
                     {model.flat, model.walls[0].side}, model.tool, true);
    // The matter lies before the first line and behind the second one.
    for (const double x : {-20., 0.}) {
      const VekMathAxis upright(VekMathPoint(x, -4, 0), VekMathVector(0, 1, 0), VekMathVector(-1, 0, 0),
                                VekMathVector(0, 0, 1));
      // A ball of radius 5 doesn't fit into a cylinder of radius 4, so a blend along it would
      // fold. The patch is the harmless case, as it continues the wall in its own plane.
      VekSurface* const next = isNarrow ? model.factory->CreateCylinder(upright, 4, -40, 60, -1, 1) : patch;
      blend->AddSmoothBoundary(1, model.Line(model.flat, x), nullptr, x < 0 ? -1 : 1, model.Line(next, x));
    }
    blend->SetTopologyCallBacks(model.callBacks.get());
    if (isLimited) blend->SetSupportMaxLimits(0, limits);
    const std::vector<BlendPiece> pieces = model.Blend(std::move(blend));
    ASSERT_EQ(pieces.size(), isLimited ? 1u : 2u);
    if (isLimited) continue;
    for (const BlendPiece& piece : pieces) {
      const VekCurve* const contact = piece.piece->GetGuide(1);
      const double from = contact->EvalPoint(contact->GetStartLimit())[0],
                   to = contact->EvalPoint(contact->GetEndLimit())[0];
      // The cut is halfway between the lines at x = -20 and x = 0. A contact may run either way,
      // so either end may be the one there.
      EXPECT_LT(std::min(std::fabs(from + 10), std::fabs(to + 10)), 0.01);
      // No deformation has been asked for, so each piece is still an exact fillet up to its cut.
      ExpectRollingBall(piece, {model.floor, BendingWall::GetSide(model.floor, VekMathVector(0, 0, 1))},
                        {model.flat, model.walls[0].side}, BendingWall::kRadius);
    }
  }
}

// Whoever also names a point to reach gets both.
TEST(BlendsThatRunOn, MayEndInAPoint) {
  BendingWall model;
  VekMathPoint places[2];
  VekMathVector ways[2];
  for (const bool isPointed : {false, true}) {
    std::unique_ptr<VekConnect> blend = model.MakeBlend(0, true);
    const double point[4] = {40, 0, 5, 40};
    if (isPointed) blend->SetPointingPoint(point);
    FindPlace(model.Blend(std::move(blend)).at(0).piece->GetGuide(1), 0, places[isPointed], ways[isPointed]);
  }
  // Naming the point must change neither where the contact crosses the boundary nor its direction
  // there.
  EXPECT_LT(places[0].DistanceTo(places[1]), 1e-9);
  EXPECT_LT((ways[0] - ways[1]).Norm(), 1e-9);
}

// Another process that marches the track tells where it crosses the boundaries.
TEST(BlendsThatRunOn, MayBeMarchedElsewhere) {
  BendingWall model;
  // Two equal blends, as each can be run in one way only: one marches here, the other through the
  // worker.
  const std::unique_ptr<VekConnect> here = model.MakeBlend(0, true), apart = model.MakeBlend(0, true);
  here->Run();
  RunWithWorker(*apart);
  for (VekConnect* const blend : {here.get(), apart.get()}) {
    blend->Beginning();
    ASSERT_TRUE(blend->Next());
    // More than one arc is taken as the sign that the crossing was noticed.
    EXPECT_GT(blend->GetPiece()->GetGuide(1)->GetNumberOfArcs(), 1);
  }
}

TEST(BlendsThatRunOn, AreReplayed) {
  BendingWall model;
  // `isFirst` serves as the wall's index: true blends with the round wall, false with the flat
  // one.
  CheckReplay("VekConnectSurSur", [&](bool isFirst) { model.MakeBlend(isFirst, true)->Run(); });
  // Pieces come back from the records of what works on them.
  const std::unique_ptr<VekConnect> blend = model.MakeBlend(0, true);
  // A piece can be asked for only after the blend has run and Next has stepped onto it.
  blend->Run(), blend->Beginning(), blend->Next();
  VekOzmStream out;
  blend->GetPiece()->Write(out);
  std::vector<char> bytes(out.GetLength());
  size_t length = bytes.size();
  out.GetMemoryCopy(bytes.data(), length);
  // Has to be set on the stream before the piece is read. Being declared before the piece, it also
  // outlives it.
  VekExtOzmReplay context;  // closes what the record brings
  VekOzmStream in(bytes.data(), bytes.size());
  in.SetReplayContext(&context);
  VekConnectInput input;
  const std::unique_ptr<VekConnectPieceCx2> piece = VekConnectPieceCx2::Read(in, input);
  ASSERT_NE(piece, nullptr);
  // The same number of arcs shows that the bend in the contact has come through the record.
  EXPECT_EQ(piece->GetGuide(1)->GetNumberOfArcs(), blend->GetPiece()->GetGuide(1)->GetNumberOfArcs());
}

// Sections with known faults over a plane: 2 above it, sunk by 0.1, with an arm that leans.
TEST(BlendsThatRunOn, KnowHowWrongASectionIs) {
  BendingWall model;
  VekSurface* const ground =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -10, -10, 10, 10);
  const VekBlendSide sides[2] = {{ground, 1}, {ground, 1}};
  const VekBlendLayout& layout = VekArcInterpol::kSurSur;
  VekBlendArc arc(layout.size);
  // Two rows, at the parameters 0 and 1. The first derivatives equal the differences between the
  // rows and the second ones are zero, so everything in between is linear and the expected values
  // can be written down exactly.
  for (int k = 0; k < 2; ++k) {
    double row[14] = {double(k), 0, double(k), 0, double(k), 0, -0.1, double(k), 0, 0, double(k), 0.5 * k, 2, 1};
    double d1[14] = {1, 0, 1, 0, 1, 0, 0, 1, 0, 0, 1, 0.5, 0, 0}, d2[14] = {};
    arc.AddRow(k, row, d1, d2);
  }
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  const G1DeformationErrorGapFunc gap(arc, 0, layout, sides, 0, tolerance);
  const G1DeformationErrorAngleFunc cosine(arc, 0, layout, sides, 0, tolerance);
  // Takes the wanted radius, 2, as an argument of its own and answers by how much the arm is
  // longer.
  const G1DeformationErrorRadiusFunc reach(arc, 0, layout, sides, 0, 2, tolerance);
  for (const double t : {0.1, 0.5, 0.9}) {
    // The square of the distance: sunk by 0.1 gives 0.01, the same at every t.
    EXPECT_NEAR(gap.Eval(t), 0.01, 1e-12);
    // At t the arm is (0, 0.5 * t, 2) over a plane whose normal is z. For t = 0.5 its length is
    // 2.0156, so the cosine is 0.9923 and the excess below 0.0156.
    EXPECT_NEAR(cosine.Eval(t), 2 / std::hypot(2, 0.5 * t), 1e-12);
    EXPECT_NEAR(reach.Eval(t), std::hypot(2, 0.5 * t) - 2, 1e-12);
    // The casts give the list one common type. Each derivative is compared with a central
    // difference, whose own error at a step of 1e-5 stays well below the 1e-8 allowed.
    for (const VekMathFunctionX* f :
         {static_cast<const VekMathFunctionX*>(&gap), static_cast<const VekMathFunctionX*>(&cosine),
          static_cast<const VekMathFunctionX*>(&reach)})
      EXPECT_NEAR(f->EvalFirstDeriv(t), (f->Eval(t + 1e-5) - f->Eval(t - 1e-5)) / 2e-5, 1e-8) << f->IsA();
  }
}
