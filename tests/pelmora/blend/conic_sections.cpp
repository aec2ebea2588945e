// Fillets whose sections are no arcs: conics, those with a radius of their own at each support, and those that shall
// continue the curvature of the supports.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCompositeLaw.h"
#include "VekConnectSupport.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPolynomX.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekSphere.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectG2Piece.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// Supports shared by the tests below. The members are set up in the order written, after the base,
// because their initialisers use its factory and s. Bounds and coordinates are multiplied by s, so
// the supports keep their shape when it changes.
struct SectionModel : BlendModel {
  using BlendModel::BlendModel;
  VekSurface* const floor =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -50 * s, -100 * s, 150 * s, 100 * s);
  // x cross z is -y, so side 1 of the wall looks towards negative y; a test that wants the corner
  // with y and z positive passes -1.
  VekSurface* const wall =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1), 0, -50 * s, 100 * s, 50 * s);
  VekSurface* const hill = MakeSplineSurface(
      factory,
      [this](double u, double v) {
        const double x = 100 * u, y = 120 * v - 60;
        return VekMathPoint(x * s, y * s, (0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y) + 0.004 * y * y) * s);
      },
      100 * s, 120 * s);
  // Steep enough for radii that differ.
  VekSurface* const curtain = MakeSplineSurface(
      factory,
      [this](double u, double v) {
        const double x = 100 * u, z = 120 * v - 60;
        return VekMathPoint(x * s, (0.1 * z + 8 * std::sin(0.05 * x + 0.02 * z)) * s, z * s);
      },
      100 * s, 120 * s);
  VekSurface* const post = factory->CreateCylinder(
      VekMathAxis(VekMathPoint(50 * s, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
      20 * s, -30 * s, 30 * s, 0, 2 * VekPI);
};

// Densely, between the rows too: both borders lie on their supports, the blend is tangent to these there, each contact
// stands at its radius below one centre, and the middle of the section where the ratio tells between chord and pole.
// Without a ratio: where the weight of an arc of that opening puts it.
void ExpectConics(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second, double radius1,
                  double radius2, double ratio = 0) {
  // 211 is prime, so no inner place k / 211 coincides with a fraction of a smaller denominator,
  // such as the places of evenly spaced rows.
  constexpr int kSections = 211;
  const double resolution = blend.surface->GetToleranceObject().Resolution(), slope = 0.01 * VekPI / 180;
  const BlendSupport supports[2] = {first, second};
  const double radii[2] = {radius1, radius2};
  double worst = 0, worstAngle = 0;
  for (int k = 0; k <= kSections; ++k) {
    VekSurParam onBlend[2];
    VekMathPoint contacts[2], centres[2];
    VekMathVector normals[2];
    for (int i = 0; i < 2; ++i) {
      const auto* const border = dynamic_cast<const VekPCurve*>(blend.borders[size_t(i)]);
      ASSERT_NE(border, nullptr);
      VekCrvParam at;
      // The same fraction on both borders is taken as the same section; the checks on centre and
      // pole rely on the borders being parametrised alike.
      at.SetParam(double(k) / kSections, border->GetLimits());
      border->GetSurParam(at, onBlend[i]);
      contacts[i] = blend.surface->EvalPoint(onBlend[i]);
      VekSurParam onSupport;
      ASSERT_NE(supports[i].surface->InvertPoint(contacts[i], onSupport), 0) << "off support " << i << " at " << k;
      VekMathVector own;
      ASSERT_TRUE(supports[i].surface->EvalNormal(onSupport, normals[i]) && blend.surface->EvalNormal(onBlend[i], own));
      normals[i] *= supports[i].side;
      // Normals point to the side of the ball, so each contact plus its normal times its own
      // radius must land on one common centre, also when the radii differ.
      centres[i] = contacts[i] + normals[i] * radii[i];
      worst = std::max(worst, contacts[i].DistanceTo(supports[i].surface->EvalPoint(onSupport)));
      // Rounding can bring the length of the cross product just above 1, where asin has no value,
      // hence the min. The sine is the same for opposite normals, so their sign is tested apart.
      worstAngle = std::max(worstAngle, std::asin(std::min(1., (normals[i] ^ own).Norm())));
      EXPECT_GT(normals[i] * own * blend.orientation, 0) << "folded at support " << i;
    }
    worst = std::max(worst, centres[0].DistanceTo(centres[1]));
    // The pole lies on both tangent planes and in the section's plane.
    const VekMathVector across = normals[0] ^ normals[1], a = contacts[0] - centres[0], b = contacts[1] - centres[0];
    // Relative to the centre the pole p solves p * n0 = a * n0, p * n1 = b * n1 and p * across =
    // 0, written out by cross products. With normals z and y and both radii 6 this gives p = (0,
    // -6, -6), the corner itself.
    const VekMathPoint pole =
        centres[0] +
        ((normals[1] ^ across) * (normals[0] * a) + (across ^ normals[0]) * (normals[1] * b)) / across.SquareNorm();
    // For a quarter turn the weight is 0.7071 and the part 0.7071 / 1.7071 = 0.4142. An arc of
    // radius 1 agrees: its chord is 0.7071 from the centre, its pole 1.4142, and (1 - 0.7071) /
    // 0.7071 = 0.4142.
    const double weight = std::cos(0.5 * a.GetAngleTo(b)), part = ratio > 0 ? ratio : weight / (1 + weight);
    const VekMathPoint chord = contacts[0] + (contacts[1] - contacts[0]) * 0.5;
    VekSurParam middle;
    // Halfway between the two border parameters lies the middle of the section, provided that
    // sections run straight between them in the surface's parameters.
    middle.SetParam(0.5, 0.5, onBlend[0], onBlend[1]);
    worst = std::max(worst, blend.surface->EvalPoint(middle).DistanceTo(chord + (pole - chord) * part));
  }
  EXPECT_LE(worst, resolution);
  EXPECT_LE(worstAngle, slope);
}

}  // namespace

TEST(ConicFillet, LeavesItsSupportsTowardsThePole) {
  for (const double scale : {1., 1e-3, 1e3}) {
    SectionModel model(scale);
    VekConstantFilletTool tool(model.newest, 6 * scale);
    for (VekSurface* const other : {model.wall, model.hill, model.post})
      for (const double ratio : {0.3, 0.7}) {
        SCOPED_TRACE(std::string(other->IsA()) + " " + std::to_string(ratio) + " " + std::to_string(scale));
        tool.SetConicalSection(ratio);
        const BlendSupport floor{model.floor, 1}, side{other, 1};
        const std::vector<BlendPiece> blend = model.Blend(floor, side, tool);
        ASSERT_EQ(blend.size(), 1u);
        ExpectConics(blend[0], floor, side, 6 * scale, 6 * scale, ratio);

        VekCrvParam start, end;
        VekCurve* section = nullptr;
        VekCrvLimits limits;
        int sense;
        blend[0].piece->GetSupportCurveLimits(start, end, sense, 0);
        // The piece can also give a single section as a curve, here the one at the start. Both its
        // ends and a place between them must lie on the surface made before.
        blend[0].piece->CreateCurve(section, limits, start, 0);
        ASSERT_NE(section, nullptr);
        VekSurParam there;
        for (const double part : {0., 0.4, 1.}) {
          VekCrvParam at;
          at.SetParam(part, limits);
          EXPECT_TRUE(blend[0].surface->InvertPoint(section->EvalPoint(at), there));
        }
      }
  }
}

// The blend of two crossing pipes of one width has no width where they touch.
TEST(ConicFillet, TakesTheRadiusOfItsSectionsOnAChord) {
  SectionModel model;
  VekChordalFilletTool tool(model.newest, 6);
  tool.SetConicalSection(0.3);
  const BlendSupport floor{model.floor, 1}, wall{model.wall, 1};
  const std::vector<BlendPiece> blend = model.Blend(floor, wall, tool);
  ASSERT_EQ(blend.size(), 1u);
  // Normals at a right angle differ by sqrt(2), so contacts 6 apart belong to a radius of 6 /
  // sqrt(2) = 4.243 at either support.
  ExpectConics(blend[0], floor, wall, 6 / std::sqrt(2.), 6 / std::sqrt(2.), 0.3);
}

TEST(ConicFillet, ClosesWhereTheSupportsTouch) {
  SectionModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Pipes of radius 20 along x and z cross in two ellipses that meet at (0, 20, 0) and (0, -20,
  // 0), where the pipes touch. That leaves four arcs. Starting the angle at 0.3 keeps the first
  // pipe's seam off (0, 20, 0), where its angle is 0.
  const BlendSupport pipes[2] = {
      {model.factory->CreateCylinder(VekMathAxis({}, y, z, x), 20, -80, 80, 0.3, 0.3 + 2 * VekPI), 1},
      {model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 20, -80, 80, 0.3, 0.3 + 2 * VekPI), 1}};
  VekConstantFilletTool tool(model.newest, 5);
  tool.SetConicalSection(0.6);
  const std::vector<BlendPiece> blend = model.Blend(pipes[0], pipes[1], tool);
  EXPECT_GE(blend.size(), 4u);
  for (const BlendPiece& piece : blend) ExpectConics(piece, pipes[0], pipes[1], 5, 5, 0.6);
}

// At a right angle contacts stand as far from the edge as the radius is large, and the pole lies on the edge.
TEST(ConicFillet, ClosesWhereItsSizeVanishes) {
  SectionModel model;
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  VekLaw* const mapping = model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
  // Coefficients from the constant term up: 8 - 8t and 8t reach zero with a slope, 8 - 24t^2 +
  // 16t^3 and 8t^2 with none. The first and third vanish at the far end, the others at the start.
  const double ends[2] = {0, 1}, laws[4][4] = {{8, -8}, {0, 8}, {8, 0, -24, 16}, {0, 0, 8}};
  for (const auto& law : laws) {
    VekMathPolynomX polynom(3, law);
    VekMathFunctionX* const part = &polynom;
    VekLaw* const size = model.factory->CreateCompositeLaw(1, ends, &part);
    VekVariableFilletTool radius(model.newest, spine, size, mapping);
    VekVariableChordalFilletTool chord(model.newest, spine, size, mapping);
    for (VekSectionTool* const tool : std::initializer_list<VekSectionTool*>{&radius, &chord}) {
      SCOPED_TRACE(testing::Message() << law[0] << ", " << law[1] << ", " << tool->GetType());
      tool->SetConicalSection(0.3);
      const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {model.wall, -1}, *tool);
      ASSERT_EQ(blend.size(), 1u);
      for (const double place : {0.01, 0.2, 0.5, 0.8, 0.99}) {
        // The chord's middle is at half the reach on y and z, and going 0.3 of the way to the pole
        // on the edge leaves 0.35 of it. For 8 - 8t at 0.5 a radius of 4 puts it at 1.4; as a
        // chord, 4 gives a reach of 2.83 and a middle at 0.99.
        const double reach = polynom.Eval(place) * (tool == &radius ? 1 : std::sqrt(0.5)), middle = 0.5 * (1 - 0.3);
        VekSurParam there;
        EXPECT_TRUE(blend[0].surface->InvertPoint(VekMathPoint(100 * place, middle * reach, middle * reach), there))
            << place;
      }
    }
  }
}

TEST(FilletR1R2, TouchesEachSupportAtItsRadius) {
  for (const double scale : {1., 1e-3, 1e3}) {
    SectionModel model(scale);
    const double small = 4 * scale, large = 7 * scale;
    // Exchanging supports and radii together describes the same blend, so the second tool must
    // give a surface that covers the first.
    VekFilletR1R2Tool tool(model.newest, small, large), swappedTool(model.newest, large, small);
    for (VekSurface* const other : {model.wall, model.curtain, model.post}) {
      SCOPED_TRACE(std::string(other->IsA()) + " " + std::to_string(scale));
      const BlendSupport floor{model.floor, 1}, side{other, 1};
      const std::vector<BlendPiece> blend = model.Blend(floor, side, tool),
                                    swapped = model.Blend(side, floor, swappedTool);
      ASSERT_EQ(blend.size(), 1u);
      ASSERT_EQ(swapped.size(), 1u);
      // No ratio is passed, so the middle is checked against the weight of an arc of that opening,
      // though a section with two radii is no arc.
      ExpectConics(blend[0], floor, side, small, large);
      ExpectConics(swapped[0], side, floor, large, small);
      ExpectCovered(blend[0], swapped);
    }
  }
}

// Round a bump, away from all borders, on both sides of the floor and of the bump.
TEST(FilletR1R2, GoesRoundInsideItsSupports) {
  SectionModel model;
  VekSurface* const bump = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u - 50, y = 100 * v - 50;
        // The bump peaks at 65 and cuts the floor where the exponential is 0.35: an oval of half
        // axes 20.5 and 18.7 about (50, 0), well inside both surfaces.
        return VekMathPoint(x + 50, y, 100 * std::exp(-(x * x + 1.2 * y * y) / 400) - 35);
      },
      100, 100);
  VekFilletR1R2Tool tool(model.newest, 3, 4);
  for (const int side1 : {1, -1})
    for (const int side2 : {1, -1}) {
      SCOPED_TRACE(std::to_string(side1) + " " + std::to_string(side2));
      const BlendSupport floor{model.floor, side1}, hill{bump, side2};
      const std::vector<BlendPiece> blend = model.Blend(floor, hill, tool);
      ASSERT_EQ(blend.size(), 1u);
      ExpectConics(blend[0], floor, hill, 3, 4);
      double ends[2][16];
      blend[0].piece->GetEndPoints(ends[0], ends[1]);
      // The blend closes, so both end rows must agree from entry 4 on, contacts and centre among
      // them. The first four entries are left out of the comparison.
      for (int k = 4; k < 16; ++k) EXPECT_NEAR(ends[0][k], ends[1][k], 1e-6);
    }
}

// With one radius twice it is the rolling ball's.
TEST(FilletR1R2, IsAnOrdinaryFilletWithEqualRadii) {
  SectionModel model;
  const BlendSupport floor{model.floor, 1}, hill{model.hill, 1};
  VekFilletR1R2Tool twice(model.newest, 6, 6);
  VekConstantFilletTool once(model.newest, 6);
  const std::vector<BlendPiece> blend = model.Blend(floor, hill, twice);
  ASSERT_EQ(blend.size(), 1u);
  ExpectRollingBall(blend[0], floor, hill, 6);
  ExpectCovered(blend[0], model.Blend(floor, hill, once));
}

// Supports that open to less than the radii allow have no section that is tangent to both.
TEST(FilletR1R2, EndsWhereTheTangentPlanesMeetBesideTheContacts) {
  SectionModel model;
  // The angle between the normals grows with x, from 0.2 to 1.5.
  VekSurface* const ramp = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double slope = 0.2 + 1.3 * u;
        return VekMathPoint(100 * u, 60 * v * std::cos(slope), 60 * v * std::sin(slope));
      },
      100, 60);
  const BlendSupport floor{model.floor, 1}, side{ramp, 1};
  // The contact at radius 7 comes down to the floor when 4 = 7 cos(angle), that is at about 0.96
  // radians, inside the ramp's range. Below that angle there is no section, so the blend must stop
  // part way.
  VekFilletR1R2Tool tool(model.newest, 4, 7);
  const std::vector<BlendPiece> blend = model.Blend(floor, side, tool);
  ASSERT_EQ(blend.size(), 1u);
  double ends[2][16];
  blend[0].piece->GetEndPoints(ends[0], ends[1]);
  // One contact has come down to the other one's plane.
  double least = std::numeric_limits<double>::infinity();
  for (const double* const row : {ends[0], ends[1]}) {
    const VekMathVector chord = VekMathVector(row + 7) - VekMathVector(row + 4);
    for (const int contact : {4, 7})
      least = std::min(least, std::fabs(chord * (VekMathVector(row + 10) - VekMathVector(row + contact))));
  }
  EXPECT_LE(least, 1e-3);
}

// A floor cuts a bowl just as high as both radii bring the other contact down to it.
TEST(FilletR1R2, IsNoneWhereAllSectionsLieInASupport) {
  SectionModel model;
  const VekMathAxis centre(VekMathPoint(10, 0, 10), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                           VekMathVector(0, 0, 1));
  // The ball's centre is 5 above the floor and 15 - 7.5 = 7.5 from the bowl's, thus 5 below it.
  // The bowl's contact lies twice as far along the same line, 10 below a centre at height 10: on
  // the floor.
  VekFilletR1R2Tool tool(model.newest, 5, 7.5);
  EXPECT_TRUE(model.Blend({model.floor, 1}, {model.factory->CreateSphere(centre, 15), -1}, tool).empty());
}

// A wider one would fold back over itself, all the way round.
TEST(FilletR1R2, IsNoneInAHoleNarrowerThanItself) {
  SectionModel model;
  const VekMathAxis upright(VekMathPoint(10, 0, -20), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                            VekMathVector(0, 0, 1));
  const BlendSupport hole{model.factory->CreateCylinder(upright, 8, 0, 40, 0, Vek2PI), -1};
  // The centre stands 8 minus the second radius from the hole's axis: 1 for 7, but -1 for 9 and
  // -12 for 20, past the axis, where the ring of floor contacts turns over.
  for (const auto& [radius, pieces] : {std::pair(7., 1u), {9., 0u}, {20., 0u}}) {
    VekFilletR1R2Tool tool(model.newest, 6, radius);
    EXPECT_EQ(model.Blend({model.floor, 1}, hole, tool).size(), pieces) << radius;
  }
}

TEST(FilletR1R2, RefusesRadiiThatAreNone) {
  SectionModel model;
  for (const auto& [first, second] : {std::pair(0., 5.), std::pair(5., 0.), std::pair(-1., 5.),
                                      std::pair(5., std::numeric_limits<double>::infinity())}) {
    // Making the tool stays outside the EXPECT_THROW: bad radii are refused when the connect
    // operator is made or run, not by the tool's constructor.
    VekFilletR1R2Tool tool(model.newest, first, second);
    EXPECT_THROW(model.Create({model.floor, 1}, {model.wall, 1}, tool)->Run(), VekError::ThrowSmartPtr);
  }
}

TEST(FilletR1R2, EstimatesNoGap) {
  SectionModel model;
  VekFilletR1R2Tool tool(model.newest, 4, 7);
  const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {model.wall, 1}, tool);
  ASSERT_EQ(blend.size(), 1u);
  const double up[3] = {0, 0, 0.01}, none[3] = {}, along[3] = {1, 0, 0};
  VekCrvParam start, end;
  int orientation;
  blend[0].piece->GetSupportCurveLimits(start, end, orientation, 0);
  // Starting from -1 shows that the call writes a zero, besides returning false.
  double gap = -1;
  EXPECT_FALSE(blend[0].piece->ComputeMaxGap(0, start, up, none, along, gap));
  EXPECT_EQ(gap, 0);
}

// The job of another process tells one radius only.
TEST(FilletR1R2, IsMarchedHere) {
  SectionModel model;
  VekFilletR1R2Tool tool(model.newest, 4, 7);
  EXPECT_THROW(RunWithWorker(*model.Create({model.floor, 1}, {model.wall, 1}, tool)), VekError::ThrowSmartPtr);
}

TEST(FilletR1R2, IsReplayed) {
  SectionModel model;
  CheckReplay("VekConnectSurSur", [&](bool isFirst) {
    VekFilletR1R2Tool tool(model.newest, 4, isFirst ? 7 : 6);
    model.Blend({model.floor, 1}, {model.curtain, 1}, tool);
  });
}

// First the piece makes a surface that is tangent; once the final one is there, it answers that one with its borders.
TEST(G2Fillet, AnswersTheSurfaceThatWasDerived) {
  SectionModel model;
  VekConstantFilletTool tool(model.newest, 6), conic(model.newest, 6);
  tool.SetG2Section();
  conic.SetConicalSection(0.6);
  const BlendSupport floor{model.floor, 1}, hill{model.hill, 1};
  // Driven by hand because the same piece is asked for its surface twice; Run and Beginning come
  // before Next, and Next before GetPiece.
  const std::unique_ptr<VekConnect> driver = model.Create(floor, hill, tool);
  driver->Run();
  driver->Beginning();
  ASSERT_TRUE(driver->Next());
  VekConnectPieceCx2& piece = *driver->GetPiece();
  ASSERT_NE(piece.GetG2Piece(), nullptr);
  BlendPiece blend{&piece, nullptr, VekConnectPieceCx2::kMakeOnly, {}};
  VekCrvParam start, end;
  int sense;
  piece.GetSupportCurveLimits(start, end, sense, 0);
  piece.CreateSurface(blend.surface, blend.orientation, start, end, 0, 15, blend.borders.data());
  ExpectRollingBall(blend, floor, hill, 6);
  EXPECT_EQ(piece.GetG2Piece()->GetInitialSurface(nullptr), blend.surface);

  // Any surface between the same contacts will do.
  const std::vector<BlendPiece> other = model.Blend(floor, hill, conic);
  ASSERT_EQ(other.size(), 1u);
  piece.GetG2Piece()->SetG2BlendSurface(other[0].surface, 1);
  // Cleared so that the second call must set it: with 0 left here, the fold test in ExpectConics
  // would fail.
  blend.orientation = 0;
  piece.CreateSurface(blend.surface, blend.orientation, start, end, 0, 15, blend.borders.data());
  EXPECT_EQ(blend.surface, other[0].surface);
  // The surface handed over came from the conic tool, so the ratio is its 0.6. Passing also shows
  // that the borders now belong to that surface.
  ExpectConics(blend, floor, hill, 6, 6, 0.6);
}
