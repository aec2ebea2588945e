// Fillets whose radius, or the chord between their contacts, varies along a spine.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "GrowsWithin.h"
#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCompositeLaw.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekError.h"
#include "VekFilletSurface.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekSphere.h"
#include "VekSplineLaw.h"
#include "VekSurParam.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "VekUnicodeString.h"
#include "VekVariableFilletComputer.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// The spine is a line along x, with sizes at its ends.
struct VariableModel : BlendModel {
  // Floor and wall meet in the x axis between 0 and 100. A spine from -10 to 110 sticks out at
  // both ends, so a blend along it is ended by the faces, and its sizes there are not those at the
  // ends of the law.
  VekSurface* const floor = Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50);
  // Spanned by x and z, the wall has its normal towards -y. Tests therefore pass side -1 with it
  // and side 1 with the floor to get a ball where y and z are positive.
  VekSurface* const wall = Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50);
  // At y = 0 the height is still a wave, so unlike floor and wall two hills do not meet in the
  // spine. A positive slope on one and a negative one on the other make a valley, in which a ball
  // lies above both.
  VekSurface* Hills(double slope, double height) {
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x, y, slope * y + height * std::sin(0.05 * x + 0.02 * y) + 0.002 * y * y);
        },
        100, 120);
  }
  // Fits tools whose constructor takes a spine, a size law and a mapping. The law is told over a
  // ratio from 0 to 1, and the mapping leads there from the parameters of the spine. With (-10,
  // 110, 4, 10) the size at x is 4 + 6 * (x + 10) / 120, which is 7 at x = 50.
  template <class Tool>
  std::unique_ptr<Tool> MakeTool(double from, double to, double start, double end) {
    VekCurve* const spine = factory->CreateLine(VekMathPoint(from, 0, 0), VekMathPoint(to, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    return std::make_unique<Tool>(newest, spine, factory->CreateLinearLaw(0, start, 1, end),
                                  factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  }
};

// Two pipes of radius 10 that cross at a right angle, turned about the upright one, and a spine along a stretch of the
// ellipse in which they meet.
struct CrossingPipes : VariableModel {
  // Without a turn the ellipse holds the points (10 cos t, 10 sin t, 10 cos t). Both x and z make
  // 10 together with y, so they lie on both pipes. At a quarter and at three quarters of a turn, y
  // is 10 or -10: there the pipes touch, and a second ellipse crosses this one.
  CrossingPipes(double turn, double from, double to) {
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0), z(0, 0, 1);
    upright = factory->CreateCylinder(VekMathAxis(VekMathPoint() - 40 * z, x, y, z), 10, 0, 80, 0, Vek2PI);
    lying = factory->CreateCylinder(VekMathAxis(VekMathPoint() - 40 * x, z, -y, x), 10, 0, 80, 0, Vek2PI);
    spine = factory->CreateEllipse(10 * std::sqrt(2), 10, VekMathPlane(VekMathPoint(), x + z, y), from, to);
    const VekCrvLimits on = spine->GetLimits();
    // Whatever stretch of the ellipse is taken, its ends are mapped to 0 and 1, so the laws of the
    // tests are told over that stretch and not over the whole ellipse.
    mapping = factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
  }
  VekSurface *upright, *lying;
  VekCurve* spine;
  VekLaw* mapping;
};

// Where the plane of a section meets the line along x.
double FindPlace(const VekMathPoint* contacts, const VekMathVector* normals) {
  // The plane of a section holds both normals and the point midway between the contacts. So (x, 0,
  // 0) lies in it if across[0] * x equals across * middle. Contacts around (50, 2, 2) with normals
  // along z and y give across = (-1, 0, 0) and the place 50. The division needs a plane that is
  // not parallel to the line.
  const VekMathVector across = normals[0] ^ normals[1],
                      middle = (contacts[0] - VekMathPoint() + (contacts[1] - VekMathPoint())) * 0.5;
  return across * middle / across[0];
}

}  // namespace

TEST(VariableFillet, FollowsItsLaws) {
  VariableModel model;
  const BlendSupport pairs[][2] = {{{model.floor, 1}, {model.wall, -1}},
                                   {{model.Hills(0.6, 8), 1}, {model.Hills(-0.5, 5), 1}}};
  // Both tools get the same numbers, once as radii and once as chords, so that one formula for the
  // size serves both checks.
  const auto radiusTool = model.MakeTool<VekVariableFilletTool>(-10, 110, 4, 10);
  const auto chordTool = model.MakeTool<VekVariableChordalFilletTool>(-10, 110, 4, 10);
  for (const auto& [first, second] : pairs)
    for (const bool isChord : {false, true}) {
      VekConnectTool& tool = isChord ? static_cast<VekConnectTool&>(*chordTool) : *radiusTool;
      const std::vector<BlendPiece> blends = model.Blend(first, second, tool);
      ASSERT_EQ(blends.size(), 1u);
      // A ball of radius r touches at two points that are r * |n0 - n1| apart, so a chord is
      // divided by that length to get the radius. At a right angle the normals differ by the root
      // of 2, and a chord of 7 belongs to a radius of about 4.95.
      const auto getRadius = [=](const VekMathPoint* contacts, const VekMathVector* normals) {
        const double size = 4 + 6 * (FindPlace(contacts, normals) + 10) / 120;
        return isChord ? size / (normals[0] - normals[1]).Norm() : size;
      };
      ExpectRollingBall(blends[0], first, second, getRadius);
      // The function tells a search for balls which pairs of contacts are right: it fills in how
      // far the two centres are apart, which is 0 for a real ball. It returns false for pairs that
      // do not count.
      ExpectComplete(blends, first, second, 200,
                     [&](const VekMathPoint* contacts, const VekMathVector* normals, double* f) {
                       // Planes almost parallel to the spine have no sure place on it, since the
                       // place is found by a division by this number. Written with a negation, the
                       // condition refuses a result that is not a number, too.
                       if (!(std::fabs((normals[0] ^ normals[1])[0]) > 0.01)) return false;
                       const double radius = getRadius(contacts, normals);
                       (contacts[0] + normals[0] * radius - contacts[1] - normals[1] * radius).GetCoord(f);
                       // Beyond its spine the blend need not exist, so balls whose section meets
                       // the line there are none that it could miss.
                       const double place = FindPlace(contacts, normals);
                       return place > -10 && place < 110;
                     });
    }
}

// Balls that grow steadily between two planes sweep a cone.
TEST(VariableFillet, LiesInItsSmoothFormOnWhatTheBallsSweep) {
  VariableModel model;
  const auto tool = model.MakeTool<VekVariableFilletTool>(-10, 110, 4, 10);
  tool->SetContinuityMode(VekVariableFilletTool::G1);
  const std::vector<BlendPiece> blends = model.Blend({model.floor, 1}, {model.wall, -1}, *tool);
  ASSERT_EQ(blends.size(), 1u);
  const VekSurface& fillet = *blends[0].surface;
  VekCrvParam ends[2];
  int orientation;
  // The last argument names the curve whose range is wanted: 0 is the contact on the first
  // support.
  blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  for (const VekCrvParam& end : ends) {  // the radius is the ball's, the section reaches from contact to contact
    VekCrvParam onSpine;
    VekCurve* section;
    VekCrvLimits limits;
    VekMathPoint centre;
    double radius;
    // Leads from a place of the first contact to the one of the spine. The radius function below
    // takes the spine's parameter itself, not the ratio that the law is told over.
    blends[0].piece->Report(0, end, 2, onSpine);
    blends[0].piece->GetFilletRadius(0, end, radius);
    EXPECT_NEAR(radius, tool->GetRadiusFunction()->Eval(onSpine.GetParam()), 1e-6);
    blends[0].piece->CreateCurve(section, limits, end, 0);
    // The cast relies on the section being a circle. Its own centre is the measure for the next
    // check: the contact and the start of the arc must be equally far from it, whatever the radius
    // of the ball is.
    static_cast<VekCircle*>(section)->GetCenter(centre);
    EXPECT_NEAR(centre.DistanceTo(blends[0].piece->GetGuide(0)->EvalPoint(end)),
                centre.DistanceTo(section->EvalPoint(limits.GetLow())), 1e-6);
  }
  // The radius is 4 at x = -10 and grows by 6 on 120, or 0.05 for each unit. Going back by 80 from
  // there it reaches 0, so the tip of the cone is at x = -90.
  const VekMathPoint tip(-90, 0, 0);
  // Balls between the two planes have their centres at (x, r, r). While x grows by 1, both other
  // coordinates grow by 0.05.
  const VekMathVector axis(1, 0.05, 0.05);
  // Seen from the tip, a ball whose centre is t * axis away has the radius 0.05 * t. The line that
  // touches it leaves the axis by the angle whose sine is the quotient of these two, and t cancels
  // out.
  const double opening = std::asin(0.05 / axis.Norm());
  for (const double u : {0.0, 0.3, 0.5, 0.9, 1.0})
    for (const double v : {0.0, 0.2, 0.5, 0.7, 1.0}) {
      VekSurParam place;
      place.SetParam(u, v, fillet.GetLimits());
      const VekMathVector from = fillet.EvalPoint(place) - tip;
      const double angle = std::acos(from * axis / (from.Norm() * axis.Norm()));
      // The error in the angle times the distance from the tip is about the distance from the
      // cone, so the bound means a length both near the tip and far from it.
      EXPECT_NEAR(from.Norm() * (angle - opening), 0, 1e-4) << u << " " << v;
    }
}

// A long fillet that is wider for a short while.
TEST(VariableFillet, IsNotConstantWhereItsLawRisesBriefly) {
  BlendModel model;
  // The swelling counts from its own start and is 1 + t * t * (12 - t) * (12 - t) / 432. In the
  // middle, at t = 6, that is 1 + 36 * 36 / 432 = 4. At 12 it is 1 again, with slope 0, so it
  // joins the even parts smoothly.
  const double length = 1000, bounds[] = {0, 445, 457, length}, size[] = {1},
               swelling[] = {1, 0, 1. / 3, -1. / 18, 1. / 432};  // to 4 and back
  VekMathPolynomX even(0, size), bump(4, swelling);
  VekMathFunctionX* const parts[] = {&even, &bump, &even};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(), VekMathPoint(length, 0, 0));
  // Here the mapping changes nothing: the law is told directly over the 1000 units of the spine,
  // of which the swelling takes only 12.
  VekVariableFilletTool tool(model.newest, spine, model.factory->CreateCompositeLaw(3, bounds, parts),
                             model.factory->CreateLinearLaw(0, 0, length, length));
  const std::vector<BlendPiece> blends =
      model.Blend({model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, length, 50), 1},
                  {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, length, 50), -1}, tool);
  ASSERT_EQ(blends.size(), 1u);
  // The radius is 1 at both ends and in most places between, so a look at a few sections could
  // take the fillet for a constant one.
  EXPECT_FALSE(dynamic_cast<VekFilletSurface&>(*blends[0].surface).IsRadiusConstant());
}

// With a radius of 5 the ball touches the pipe on its seam: along the first quarter, or only in the middle.
TEST(VariableFillet, MayRunAlongASeamOrTouchIt) {
  VariableModel model;
  // The centre of the pipe lies 5 below the floor. With 12 and 5 for a radius of 13, the spine at
  // y = 12 is one of the two edges.
  VekSurface* const pipe =
      model.factory->CreateCylinder(VekMathAxis({0, 0, -5}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 13, 0, 100, 0, Vek2PI);
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 12, 0), VekMathPoint(100, 12, 0));
  // The edges at y = 12 and y = -12 both come from this intersection. The loop below keeps the one
  // on the side of the spine.
  const std::unique_ptr<VekIntersectionSurSur> edges(
      VekCreateIntersection(model.factory, model.newest, model.floor, pipe, VekSkillRunNow));
  VekCurve* edge = nullptr;
  while (edges->NextCurve())
    if (edges->GetEdgeCurve()->EvalPoint(edges->GetEdgeCurve()->GetStartLimit()).GetY() > 0)
      edge = edges->GetEdgeCurve();
  // A ball of radius 5 under the floor has its centre as deep as the pipe has, so it touches the
  // pipe at (13, -5) in y and z, where the parameter around it begins and ends. The first law
  // stays at 5 up to x = 25 and grows then. The other one rises from 4 and reaches 5 at x = 50
  // only: 4 + 2 - 1.
  const double bounds[] = {0, 25, 100}, ends[] = {0, 100}, even[] = {5}, growing[] = {5, 0, 0, 1e-5},
               bump[] = {4, 0.04, -0.0004};
  VekMathPolynomX first(0, even), second(3, growing), whole(2, bump);
  VekMathFunctionX *const parts[] = {&first, &second}, *const part = &whole;
  VekLaw* const mapping = model.factory->CreateLinearLaw(0, 0, 100, 100);
  for (VekLaw* const radius :
       {model.factory->CreateCompositeLaw(2, bounds, parts), model.factory->CreateCompositeLaw(1, ends, &part)})
    for (VekCurve* const named : {static_cast<VekCurve*>(nullptr), edge}) {
      // Each law is tried without a named edge and with one, as both ways have to get across the
      // seam in a single piece.
      VekVariableFilletTool tool(model.newest, spine, radius, mapping);
      EXPECT_EQ(model.Blend({model.floor, -1}, {pipe, 1}, tool, named).size(), 1u);
    }
}

// A neighbour that ends at a place of the common spine tells where to start.
TEST(VariableFillet, StartsAtAPlaceOfItsSpine) {
  const auto report = [](bool moves, bool isSmooth) {
    VariableModel model;
    const auto tool = model.MakeTool<VekVariableFilletTool>(-10, 110, 4, 10);
    if (isSmooth) tool->SetContinuityMode(VekVariableFilletTool::G1);
    const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.wall, -1}, *tool);
    // The spine begins at x = -10, so 60 behind its low end is x = 50, and 30 behind it is x = 20.
    const double place = tool->GetSpine()->GetLimits().GetLowParam() + (moves ? 60 : 30);
    // Parameters on floor and wall, then the place on the spine. At x = 20 the size is 4 + 6 * 30
    // / 120 = 5.5, so the guess is already right for the place that does not move.
    double x[5] = {20, 5.5, 20, 5.5, place}, unused = 0;
    uchar unmoved = 1;
    EXPECT_TRUE(blend->ReportInit(nullptr, 2, x, unused, unmoved, nullptr));
    // The flag stays 1 only if the given contacts were those of the wanted place already.
    EXPECT_EQ(unmoved, !moves && !isSmooth);
    // The spine's place is what the caller fixes. The contacts have to follow it, never the other
    // way round.
    EXPECT_EQ(x[4], place);
    const double across = moves ? 7 : 5.5, along = moves ? 50 : 20;
    // Even numbers are places along x and odd ones distances from the edge. At x = 50 these are 50
    // and 7 on both supports.
    for (int k = 0; k < 4 && !isSmooth; ++k) EXPECT_NEAR(x[k], k % 2 ? across : along, 1e-6) << k;
    // After a start was reported, the whole blend must still come out as one piece.
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  };
  report(true, true);
  CheckReplay("VekConnectReportInitSurSur", [=](bool isFirst) { report(isFirst, false); });
}

// A start moves to where the fillet crosses a line on a support: at a right angle, as far from the edge as it is large.
TEST(VariableFillet, MovesItsStartOntoACurve) {
  VariableModel model;
  const auto tool = model.MakeTool<VekVariableFilletTool>(0, 100, 4, 10);
  const double low = tool->GetSpine()->GetLimits().GetLowParam();
  for (const int support : {0, 1}) {
    VekSurface* const surface = support == 0 ? model.floor : model.wall;
    // Both planes have x as their first parameter and the distance from the edge as their second,
    // so the same two corners give the same line on either support.
    VekPLine* const line =
        model.factory->CreatePLine(surface->CreateParam(60, 0), surface->CreateParam(80, 40), surface);
    double x[5] = {50, 7, 50, 7, low + 50}, param = line->GetLimits().GetLowParam();
    unsigned char isUnmoved = 1;
    // The second argument tells on which support the line lies. The start and the line's parameter
    // are passed by reference and are changed by the call.
    ASSERT_TRUE(model.Create({model.floor, 1}, {model.wall, -1}, *tool, true)
                    ->ReportInit(line, support, x, param, isUnmoved, nullptr));
    EXPECT_FALSE(isUnmoved);
    // On the line, x is 60 plus half the distance from the edge, and that distance is the size 4 +
    // 0.06 * x. So x = 62 + 0.03 * x, which gives a place of about 63.92 and a size of about 7.84.
    const double place = 62 / 0.97, size = 4 + 0.06 * place;  // 60 + size / 2
    const double expected[5] = {place, size, place, size, low + place};
    for (int k = 0; k < 5; ++k) EXPECT_NEAR(x[k], expected[k], 1e-6) << support << ", " << k;
  }
}

TEST(VariableFillet, TellsWhatIsMissing) {
  VariableModel model;
  VekLaw* const law = model.factory->CreateLinearLaw(0, 1, 1, 2);
  VekLine* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 100, 0));
  // In each case one of the three inputs is null, and the last column is the name that the message
  // must hold.
  const struct {
    VekCurve* spine;
    VekLaw *radius, *mapping;
    const char* missing;
  } cases[] = {{nullptr, law, law, "VekCurve"}, {spine, nullptr, law, "VekLaw"}, {spine, law, nullptr, "VekLaw"}};
  for (const auto& c : cases) {
    // The tool is built before the try block: a missing input is reported when the blend is made,
    // not when it is handed over.
    VekVariableFilletTool tool(model.newest, c.spine, c.radius, c.mapping);
    try {
      model.Blend({model.floor, 1}, {model.wall, -1}, tool);
      // Reached only if nothing was thrown, which would otherwise pass unseen.
      ADD_FAILURE();
    } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
      EXPECT_NE(std::string(error->GetMessageText().ConvertToChar()).find(c.missing), std::string::npos);
    }
  }
}

TEST(VariableFillet, IsTheConstantOneForAConstantLaw) {
  VariableModel model;
  // Hills are used because their edge does not follow the spine. Then the fillet has to find
  // contacts that the straight spine does not give away.
  const BlendSupport first{model.Hills(0.6, 8), 1}, second{model.Hills(-0.5, 5), 1};
  const std::vector<BlendPiece> blends =
      model.Blend(first, second, *model.MakeTool<VekVariableFilletTool>(-10, 110, 6, 6));
  VekConstantFilletTool tool(model.newest, 6);
  const std::vector<BlendPiece> constant = model.Blend(first, second, tool);
  ASSERT_EQ(blends.size(), constant.size());
  // Checked both ways, as a fillet that is only a part of the other one would still be covered by
  // it.
  for (const BlendPiece& blend : blends) ExpectCovered(blend, constant);
  for (const BlendPiece& blend : constant) ExpectCovered(blend, blends);
}

// Every section passes the ring twice: the place beside the blend counts.
TEST(VariableFillet, GoesRoundABoss) {
  VariableModel model;
  VekSurface* const ground = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const boss = model.factory->CreateCylinder(VekMathAxis(), 20, 0, 60, 0, Vek2PI);
  VekCurve* const ring = model.factory->CreateCircle(20, VekMathPlane(), 0, Vek2PI);
  const VekCrvLimits on = ring->GetLimits();
  // The radius is 10 where the ring starts and 14 where it closes, so two different balls stand at
  // the same place of the boss.
  VekVariableFilletTool tool(model.newest, ring, model.factory->CreateLinearLaw(0, 10, 1, 14),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  const BlendSupport first{ground, 1}, second{boss, 1};
  const std::vector<BlendPiece> blends = model.Blend(first, second, tool);
  ASSERT_EQ(blends.size(), 1u);
  ExpectRollingBall(blends[0], first, second, [](const VekMathPoint* contacts, const VekMathVector*) {
    // The angle comes as a turn from -0.5 to 0.5. Negative ones belong to the second half of the
    // ring and get 1 added: -0.25 becomes 0.75, which asks for a radius of 13.
    const double turn = std::atan2(contacts[1].GetY(), contacts[1].GetX()) / Vek2PI;
    // At angle 0 only the distance on the ground tells the two ends apart. It is 20 + 10 = 30 at
    // the start and 20 + 14 = 34 at the end, with 32 in the middle.
    const bool isAtEnd = std::fabs(turn) < 1e-6 && contacts[0].GetX() > 32;  // not at the start, which is there, too
    return 10 + 4 * (isAtEnd ? 1 : turn < -1e-6 ? turn + 1 : turn);
  });
}

// A pipe that a plane cuts at a slant. The edge bends sharply at the ends of its long axis: with the ball inside the
// bend the normal planes of the edge come back, with a large one outside the planes of the sections do.
struct SlantingCut : VariableModel {
  explicit SlantingCut(double slant)
      : across(VekMathPoint(), VekMathVector(std::cos(slant), 0, -std::sin(slant)), VekMathVector(0, 1, 0)),
        length(10 / std::cos(slant)) {
    // The pipe stands along z and is 80 long on either side of the origin, enough for the cut at
    // the slants that are used. At 80 degrees the edge rises to about 57.
    pipe = factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, -80), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10, 0, 160, 0,
                                   Vek2PI);
    // Spanned by the same directions as the ellipse's plane. So the edge is exact, and the normal
    // points upwards for slants below a right angle.
    cut = Plane({0, 0, 0}, {std::cos(slant), 0, -std::sin(slant)}, {0, 1, 0}, -90, -60, 90, 60);
  }
  std::unique_ptr<VekVariableFilletTool> MakeTool(double from, double to, VekLaw* size, bool isSmooth) {
    // The half axes are 10 and 10 / cos(slant). At the ends of the long one the edge bends with a
    // radius of only 10 * cos(slant): 5 at 60 degrees, 3.4 at 70 and 1.7 at 80. Balls larger than
    // that are the hard cases.
    VekCurve* const edge = factory->CreateEllipse(length, 10, across, from, to);
    const VekCrvLimits on = edge->GetLimits();
    auto tool = std::make_unique<VekVariableFilletTool>(
        newest, edge, size, factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    if (isSmooth) tool->SetContinuityMode(VekVariableFilletTool::G1);
    return tool;
  }
  const VekMathPlane across;
  const double length;  // of the long half axis
  VekSurface *pipe, *cut;
};

// Whole, or in parts along several edges, or along parts of one spine.
TEST(VariableFillet, GoesRoundASlantingCut) {
  // Radii of 2 and 4 stay below the 5 with which the edge bends at 60 degrees. At 70 degrees the
  // edge bends with 3.4, so there the 4 is too large for the bend and the 2 is not.
  const struct {
    double degrees, radius;
    // Consecutive numbers bound one part each, so three of them give two parts. The last one is
    // always a whole turn behind the first one.
    std::vector<double> ends;  // of the parts
    bool isOneSpine;
  } cases[] = {{60, 2, {0, Vek2PI}, true},
               {60, 4, {0, Vek2PI}, true},
               {70, 4, {0, Vek2PI}, true},
               {70, 2, {0.7, 2.9, 0.7 + Vek2PI}, false},
               {70, 2, {0.7, 2.9, 0.7 + Vek2PI}, true}};
  for (const auto& c : cases)
    for (const int outside : {1, -1})
      for (const int above : {1, -1}) {
        SlantingCut model(c.degrees * VekPI / 180);
        VekLaw* const size = model.factory->CreateConstantLaw(0, 1, c.radius);
        VekConstantFilletTool constant(model.newest, c.radius);
        // The same supports and sides for each tool, so that the constant fillet can be the
        // measure for the others.
        const auto create = [&](VekConnectTool& tool) {
          return model.Create({model.pipe, outside}, {model.cut, above}, tool, true);
        };
        // A constant fillet needs no spine. The numbers that come back are the count of pieces and
        // then the lengths of the contacts on the first and the second support.
        const std::vector<double> expected = RunAndMeasure(*create(constant), 2);
        for (const bool isSmooth : {false, true}) {
          double lengths[2] = {0, 0};
          for (size_t k = 1; k < c.ends.size(); ++k) {
            const double ends[2] = {c.ends[k - 1], c.ends[k]};
            // Either one spine holds the whole turn and every part is a stretch of it, or each
            // part has an ellipse arc of its own. The law is even, so its ratio may start anew
            // with each arc.
            const auto tool = c.isOneSpine ? model.MakeTool(c.ends.front(), c.ends.back(), size, isSmooth)
                                           : model.MakeTool(ends[0], ends[1], size, isSmooth);
            const std::unique_ptr<VekConnect> blend = create(*tool);
            for (const int i : {0, 1}) {
              VekCrvParam end;
              // On a shared spine the limits are ratios of the whole turn: for the part from 0.7
              // to 2.9 they are 0 and 2.2 / 6.28, about 0.35. On a spine of its own a part goes
              // from 0 to 1.
              end.SetParam(c.isOneSpine ? (ends[i] - c.ends.front()) / Vek2PI : i, tool->GetSpine()->GetLimits());
              // The second argument says which end is set: 1 for the start and 2 for the end.
              blend->SetSpineLimits(end, i + 1);
            }
            const std::vector<double> part = RunAndMeasure(*blend, 2);
            // Pieces are not compared one by one. Only the sums over the parts must match, so a
            // stretch that is lost or made twice at a joint shows in the length.
            lengths[0] += part[1], lengths[1] += part[2];
          }
          for (const size_t i : {0, 1})
            EXPECT_NEAR(lengths[i], expected[i + 1], 0.2)  // sums of chords
                << c.degrees << ", " << c.radius << ": " << outside << above << isSmooth << c.isOneSpine;
        }
      }
}

// The edge bends sharply at its ends, and a march leaps from one to the other: all of it belongs to the blend, wherever
// the edge begins.
TEST(VariableFillet, GoesRoundAStrutThatLeansOnAPipe) {
  // The start is an angle about the strut's axis. It turns the seam of the strut and so the place
  // where the edge begins, without any change to the shapes.
  const struct {
    double pipe, strut, degrees, start, radius;
  } cases[] = {
      {15, 8, 15, 1.3, 3}, {20, 6, 20, 1.2, 3}, {20, 5, 12, -1.4, 2}, {13, 6, 48, 2.938, 4}, {8, 4, 9, 3, 3.5}};
  for (const auto& c : cases) {
    VariableModel model;
    const double lean = c.degrees * VekDegreeToRadian;
    // The strut leans towards x by the given angle. Its first direction is made from two vectors
    // across its axis, so it stands square to it at any start.
    const VekMathVector y(0, 1, 0), z(std::sin(lean), 0, std::cos(lean)),
        x = (y ^ z) * std::cos(c.start) + y * std::sin(c.start);
    // The first direction of the pipe is -x, so its seam is on the side from which the strut leans
    // away. It does not cut the edge, and exactly one curve is expected below.
    const BlendSupport pipe{
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, -300), {-1, 0, 0}, {0, -1, 0}, {0, 0, 1}), c.pipe,
                                      0, 600, 0, Vek2PI),
        1},
        strut{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, z ^ x, z), c.strut, 0, 250, 0, Vek2PI), 1};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, strut.surface, pipe.surface, VekSkillRunNow));
    ASSERT_EQ(meeting->GetNumberOfCurves(), 1);
    meeting->NextCurve();
    VekCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    // The law is constant over the ratio. Any difference from the constant fillet then comes from
    // the spine alone.
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, c.radius),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    VekConstantFilletTool constant(model.newest, c.radius);
    // The strut is the first support here, so the entry 1 is the length on it. With the supports
    // exchanged below, the same length is the entry 2.
    const double whole = RunAndMeasure(*model.Create(strut, pipe, constant), 2)[1];
    EXPECT_NEAR(RunAndMeasure(*model.Create(strut, pipe, tool), 2)[1], whole, 1) << c.degrees;  // sums of chords
    EXPECT_NEAR(RunAndMeasure(*model.Create(pipe, strut, tool), 2)[2], whole, 1) << c.degrees;
  }
}

// The plane of each section holds two places of the edge. The one on the other side has its ball on another face.
TEST(VariableFillet, GoesOnceRoundAPipeOfSeveralFaces) {
  SlantingCut model(VekPI / 4);
  const auto tool = model.MakeTool(0, Vek2PI, model.factory->CreateConstantLaw(0, 1, 2), false);
  // Only the face changes between the calls. The spine goes round the whole pipe each time, so a
  // third of the pipe must pick out its own third of the blend.
  const auto measure = [&](VekSurface* face) {
    return RunAndMeasure(*model.Create({face, 1}, {model.cut, 1}, *tool, true), 2)[1];
  };
  double length = 0;
  // The three faces begin at an angle of 1.5 and cover 120 degrees each. Together they are the
  // whole pipe, cut at other places than its own seam.
  for (const double from : {1.5, 1.5 + Vek2PI / 3, 1.5 + 2 * Vek2PI / 3}) {
    const VekMathVector x(std::cos(from), std::sin(from), 0), z(0, 0, 1);
    length += measure(
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, -80), x, z ^ x, z), 10, 0, 160, 0, Vek2PI / 3));
  }
  // If a face also got the blend that belongs to the opposite place of a section, the sum would be
  // longer than the blend on the whole pipe.
  EXPECT_NEAR(length, measure(model.pipe), 0.2);  // sums of chords
}

// The same round a box: seen from a corner, the other side of the edge belongs to faces of other shapes.
TEST(VariableFillet, GoesOnceRoundEachCornerOfABox) {
  VariableModel model;
  constexpr double kHalves[] = {60, 40}, kRound = 10;
  const VekMathVector z(0, 0, 1);
  VekSurface* corners[4];
  std::vector<VekMathPoint> poles;
  std::vector<double> weights, knots = {0};
  // The four corners come one after the other, each with axes turned by a right angle. In the
  // first round x is (1, 0) and the tip is (60, 40). In the next one x is (0, 1) and the tip is
  // (-60, 40).
  for (int i = 0; i < 4; ++i) {
    const VekMathVector x = VekMathVector((i == 0) - (i == 2), (i == 1) - (i == 3), 0), y = z ^ x;
    const VekMathPoint tip = VekMathPoint() + x * kHalves[i % 2] + y * kHalves[1 - i % 2];
    // The axis of a corner lies 10 inside both sides, and the cylinder is a quarter. For the first
    // corner it stands at (50, 30) and reaches from (60, 30) to (50, 40).
    corners[i] =
        model.factory->CreateCylinder(VekMathAxis(tip - (x + y) * kRound, x, y, z), kRound, 0, 36, 0, VekPIBY2);
    // For the first corner this is 2 * (60 - 10) = 100, the stretch from (50, 40) to (-50, 40).
    const double side = 2 * (kHalves[i % 2] - kRound);  // the straight one behind the corner
    // Four poles for each corner: start of the arc, tip, end of the arc, middle of the straight
    // side. The tip is the second of them and gets the weight that makes a quarter circle, while
    // the start of the next side comes with the next round.
    for (const VekMathPoint& pole : {tip - y * kRound, tip, tip - x * kRound, tip - x * (kRound + side / 2)})
      poles.push_back(pole), weights.push_back(poles.size() % 4 == 2 ? std::sqrt(0.5) : 1);
    // Knots are lengths along the outline: a quarter circle of about 15.7 and then the side. So
    // the parameter of the edge is its length, and the law can be told over it directly.
    for (const double length : {kRound * VekPIBY2, side}) knots.push_back(knots.back() + length);
  }
  // The first pole is repeated to close the outline. Eight quadratic arcs that share their ends
  // need 2 * 8 + 1 = 17 poles.
  poles.push_back(poles[0]), weights.push_back(1);
  VekCurve* const edge =
      model.factory->CreateNurbsCurve(MakeKnots(2, knots, std::vector<int>(knots.size() - 2, 2)), 1,
                                      VekMathSetOfPoints(poles.data(), static_cast<int>(poles.size())), weights.data());
  // The radius grows from 2 to 4 over the whole outline. Each corner thus gets a blend of another
  // size, though they all have one spine.
  VekVariableFilletTool tool(model.newest, edge, model.factory->CreateLinearLaw(0, 2, knots.back(), 4),
                             model.factory->CreateLinearLaw(0, 0, knots.back(), knots.back()));
  const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -40, 60, 40), 1};
  // Each corner alone against the ground must give one piece. Places on the opposite side of the
  // outline, which the planes of its sections also pass, must add none.
  for (VekSurface* const corner : corners) EXPECT_EQ(RunAndMeasure(*model.Create({corner, -1}, ground, tool), 0)[0], 1);
}

// A plane that ends inside the pipe has an edge on each side. The planes across one of them pass the other one, too.
TEST(VariableFillet, StaysBesideItsOwnEdge) {
  SlantingCut model(4 * VekPI / 9);
  // At 80 degrees the long half axis is about 57.6, and this plane ends 30 from the middle. So the
  // ellipse is cut off at both ends, and two arcs are left on it, one with y above 0 and one
  // below.
  VekSurface* const narrow =
      model.Plane({0, 0, 0}, {std::cos(4 * VekPI / 9), 0, -std::sin(4 * VekPI / 9)}, {0, 1, 0}, -30, -60, 30, 60);
  // The angle at which the ellipse passes the border of the plane, about 1.02. The first arc goes
  // from there to a half turn less that angle, and the other one begins a half turn later.
  const double end = std::acos(30 / model.length);
  for (const double from : {end, VekPI + end}) {
    const auto tool = model.MakeTool(from, from + VekPI - 2 * end, model.factory->CreateConstantLaw(0, 1, 1), true);
    const std::vector<BlendPiece> blends = model.Blend(model.Create({model.pipe, 1}, {narrow, 1}, *tool, true));
    ASSERT_EQ(blends.size(), 1u) << from;
    // One point of the surface is enough to tell the side, as the two arcs lie at opposite y.
    const double y = blends[0].surface->EvalPoint(blends[0].surface->GetLimits().GetLow()).GetY();
    // The first arc starts below a half turn and has positive y. The other starts above it and has
    // negative y. So the product is positive for both when the blend is at its own edge.
    EXPECT_GT(y * (VekPI - from), 0);
  }
}

// There, too, the ball passes the places of its law in their order.
TEST(VariableFillet, KeepsTheOrderOfItsLawRoundASlantingCut) {
  SlantingCut model(VekPI / 3);
  // The law is 2 + 32 * t * t * (1 - t) * (1 - t), which is 4 at t = 0.5 and has slope 0 at both
  // ends. The ring closes without a corner in its size.
  const double places[2] = {0, 1}, swelling[5] = {2, 0, 32, -64, 32};  // from 2 to 4 and back
  VekMathPolynomX law(4, swelling);
  VekMathFunctionX* const part = &law;
  const auto tool = model.MakeTool(0, Vek2PI, model.factory->CreateCompositeLaw(1, places, &part), false);
  const BlendSupport pipe{model.pipe, 1}, cut{model.cut, 1};
  const std::vector<BlendPiece> blends = model.Blend(model.Create(pipe, cut, *tool, true));
  ASSERT_EQ(blends.size(), 1u);
  const VekConnectPieceCx2& piece = *blends[0].piece;
  VekCrvParam ends[2], last;
  int sense;
  piece.GetSupportCurveLimits(ends[0], ends[1], sense, 0);
  for (int k = 0; k <= 100; ++k) {
    VekCrvParam at, onSpine;
    // Without limits the number is the parameter itself, not a ratio.
    at.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), k / 100.), nullptr);
    piece.Report(0, at, 2, onSpine);
    if (k > 0) {
      // The contact may run against the spine. Multiplied with the orientation of the spine's
      // track, the step must be forward in either case, and a step of 0 fails, too.
      EXPECT_GT((onSpine.GetParam() - last.GetParam()) * piece.GetContactOrientation(2), 0) << k;
    }
    last = onSpine;
  }
  const VekCrvLimits on = tool->GetSpine()->GetLimits();
  piece.GetSupportCurveLimits(ends[0], ends[1], sense, 2);
  // Order alone would also hold for a part of the ring. This asks that the piece covers the spine
  // from end to end.
  EXPECT_NEAR(std::fabs(ends[1].GetParam() - ends[0].GetParam()), on.GetHighParam() - on.GetLowParam(), 1e-3);
}

// Where pipes of one radius cross, several edges meet in a point that the blend passes at a distance. All of them
// together get it once. Where one pipe ends there, no edge goes on, and the blend reaches that end in its smooth form.
TEST(VariableFillet, IsSharedOutWherePipesTouch) {
  const struct {
    double start;  // of the leaning pipe, along its axis
    int sides[2];
    bool isPlainWhole;
  } cases[] = {{-40, {1, -1}, true}, {0, {1, -1}, true}, {0, {-1, 1}, false}};
  for (const auto& [start, sides, isPlainWhole] : cases) {
    BlendModel model;
    const double slant = VekPI / 3;
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), way(std::sin(slant), 0, std::cos(slant));
    const BlendSupport upright{
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint() - 40 * z, x, y, z), 10, 0, 80, 0, Vek2PI), sides[0]},
        leaning{model.factory->CreateCylinder(VekMathAxis(VekMathPoint() + start * way, y, way ^ y, way), 10, 0,
                                              40 - start, 0, Vek2PI),
                sides[1]};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, upright.surface, leaning.surface, VekSkillRunNow));
    // In the order of the tools: constant, smooth, plain.
    double lengths[3] = {0, 0, 0};
    while (meeting->NextCurve()) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      // Each edge has its own law over its own range, always with the even radius 2. So the sums
      // over all edges can be compared with those of the constant fillet.
      VekLaw *const size = model.factory->CreateConstantLaw(0, 1, 2), *const mapping = model.factory->CreateLinearLaw(
                                                                          on.GetLowParam(), 0, on.GetHighParam(), 1);
      VekVariableFilletTool plain(model.newest, edge, size, mapping), smooth(model.newest, edge, size, mapping);
      smooth.SetContinuityMode(VekVariableFilletTool::G1);
      VekConstantFilletTool constant(model.newest, 2);
      VekConnectTool* const tools[3] = {&constant, &smooth, &plain};
      for (const size_t i : {0, 1, 2}) {
        const std::unique_ptr<VekConnect> blend = model.Create(upright, leaning, *tools[i], true);
        // The named edge tells each blend which share it should make. Without it, a constant
        // fillet would cover what belongs to the other edges as well, and the sums would count it
        // several times.
        blend->SetCommonCurve(edge, nullptr, nullptr);
        lengths[i] += RunAndMeasure(*blend, 2)[1];
      }
    }
    // Two sums of 0 would agree, too.
    EXPECT_GT(lengths[0], 0);
    EXPECT_NEAR(lengths[1], lengths[0], 0.05) << start;
    // Where the leaning pipe begins at the crossing, with the sides exchanged, only the smooth
    // form has to reach the end. The plain one is not compared there.
    if (isPlainWhole) {
      EXPECT_NEAR(lengths[2], lengths[0], 0.05) << start;
    }
  }
}

// The ball turns from one edge into the next one far from where they meet. Each edge gets its own part, not more, also
// a short one between a seam and the place where the pipes touch.
TEST(VariableFillet, IsTheConstantOneAlongAllEdgesOfEqualPipes) {
  // The angle is counted from the y axis, where the pipes touch. On a radius of 10, 0.01 is a
  // stretch of 0.1 between the touch and the seam, and it is an edge of its own.
  for (const double seam : {VekPI / 4, 0.01}) {  // from there
    BlendModel model;
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), aside = y * std::cos(seam) + x * std::sin(seam);
    const BlendSupport lying{
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), y, z, x), 10, -40, 40, 0, Vek2PI), 1},
        upright{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), aside, z ^ aside, z), 10, -40, 40, 0, Vek2PI),
                -1};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, lying.surface, upright.surface, VekSkillRunNow));
    double length = 0;
    // Every edge makes its blend without being named. Parts that two edges both claim, or that
    // neither does, change the sum.
    while (meeting->NextCurve()) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, 4),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      length += RunAndMeasure(*model.Create(lying, upright, tool, true), 2)[1];
    }
    // One constant fillet for the whole crossing. It knows nothing of edges, so its length is the
    // sum that the parts must reach.
    VekConstantFilletTool constant(model.newest, 4);
    EXPECT_NEAR(length, RunAndMeasure(*model.Create(lying, upright, constant, true), 2)[1], 0.1)  // sums of chords
        << seam;
  }
}

// Where a pipe almost fills the one that it pierces, a ball is too large to pass between them: it rolls from one end of
// the hole to the other hole. Each edge gets both of its parts, up to halfway.
TEST(VariableFillet, LeavesTheWayBetweenTwoHolesToBoth) {
  // The inner pipe has a radius of 9 or 8 in one of 10, which leaves room for 1 or 2 on each side
  // when they lie along each other. The slant is taken from the upright axis, so 80 degrees is
  // almost lying.
  constexpr struct { double inner, slant, radius; } cases[] = {{9, 80, 1}, {8, 50, 1.6}};
  for (const auto& [inner, slant, radius] : cases) {
    BlendModel model;
    const double angle = slant * VekPI / 180;
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), way = x * std::sin(angle) + z * std::cos(angle);
    const BlendSupport outside{
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), 10, -60, 60, 0, Vek2PI), -1},
        inside{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), y ^ way, y, way), inner, -60, 60, 0, Vek2PI),
               1};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, outside.surface, inside.surface, VekSkillRunNow));
    int edges = 0;
    for (; meeting->NextCurve(); ++edges) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      VekVariableFilletTool varying(model.newest, edge, model.factory->CreateConstantLaw(0, 1, radius),
                                    model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      VekConstantFilletTool constant(model.newest, radius);
      std::vector<double> found[2];
      // First the constant fillet, then the varying one, both with the edge named, so that they
      // are asked for the same share.
      for (const int i : {0, 1}) {
        const std::unique_ptr<VekConnect> blend =
            model.Create(outside, inside, i ? static_cast<VekConnectTool&>(varying) : constant, true);
        blend->SetCommonCurve(edge, nullptr, nullptr);
        found[i] = RunAndMeasure(*blend, 2);
      }
      // Not only the lengths but also the number of pieces must agree for each edge.
      EXPECT_EQ(found[1][0], found[0][0]) << inner << " " << edges;
      EXPECT_NEAR(found[1][1], found[0][1], 0.05) << inner << " " << edges;
    }
    // The seam of the outer pipe runs at x = 10, through one of the two holes. That one is cut, so
    // there are more edges than holes.
    EXPECT_EQ(edges, 3);
  }
}

// Where a branch begins in a pipe. Round a thin one the planes of some sections miss the edge, though it hardly bends
// more there than elsewhere; in a wide one the edge lies far from where the tangent planes of the contacts meet. Places
// on the edge run back while a ball rolls on that is too large for a part of it.
TEST(VariableFillet, GoesRoundTheMouthOfABranch) {
  // Members with a value may be left out in a row: then the radius is even, the seam is opposite
  // the mouth, the form is the plain one and the branch ends inside the pipe.
  const struct {
    double pipe, branch, aside, slant, radius;
    int sides[2];
    double growth = 0, begin = 0;              // of the radius, up to halfway; where the pipe's seam is
    bool isSmooth = false, isThrough = false;  // the branch: through both walls
  } cases[] = {{25, 5, 0, 0, 8, {-1, 1}},
               {20, 5, -1, VekPI / 6, 5.5, {-1, 1}},
               {20, 2, -2, VekPI / 6, 6, {-1, 1}},
               {32, 28, 0, -0.2, 22, {1, -1}},
               {40, 25, 8, 0, 19, {1, -1}},
               // The ball goes all round the pipe, except in the first of these.
               {10, 5, 0, 0, 5, {-1, 1}},
               {10, 5, 0, VekPI / 4, 5, {-1, 1}},
               {10, 5, 0, 0.95, 4.5, {-1, 1}},
               {10, 5, 0, 0.6, 5, {-1, 1}, 0.002},
               {10, 3, 0, 0.2, 6, {-1, 1}, 0, VekPI / 2},
               {10, 3, 0, 0.4, 6, {-1, 1}, 0.002, VekPI / 2},
               {10, 7, 0, 0, 3, {-1, 1}, 0, VekPI + 0.57},
               {10, 5, 0, VekPI / 6, 8, {-1, 1}},
               {10, 5, 0, VekPI / 6, 8, {-1, 1}, 0, 0, true},
               {25, 9, 0, 0.9, 23, {-1, 1}, 0, VekPIBY2, true, true},
               // The pipe's seam cuts the edge.
               {10, 5, 0, VekPI / 6, 8, {-1, 1}, 0, VekPI},
               {20, 8, 0, VekPI / 6, 12, {-1, 1}, 0, VekPI},
               {20, 6, 0, VekPI / 3, 12, {-1, 1}, 0, VekPI}};
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const auto& c : cases)
    for (const bool isNamed : {false, true}) {
      BlendModel model;
      // A slant of 0 lets the branch run along x. The pipe's seam is turned from -x by the angle
      // begin: with 0 it lies opposite the mouth, and with a half turn it runs through it.
      const VekMathVector way(std::cos(c.slant), 0, std::sin(c.slant)),
          seam = x * -std::cos(c.begin) - y * std::sin(c.begin);
      const BlendSupport pipe{model.factory->CreateCylinder(VekMathAxis(VekMathPoint() - 200 * z, seam, z ^ seam, z),
                                                            c.pipe, 0, 400, 0, Vek2PI),
                              c.sides[0]},
          branch{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, c.aside, 0), y ^ way, y, way), c.branch,
                                               c.isThrough ? -150 : 0, 150, 0, Vek2PI),
                 c.sides[1]};
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(model.factory, model.newest, pipe.surface, branch.surface, VekSkillRunNow));
      // Counts and lengths are summed over the edges. Only the two lengths are compared, since a
      // seam may cut the blends into different numbers of pieces.
      std::vector<double> found(3), all(3);
      while (meeting->NextCurve()) {  // the pipe's seam may cut the edge
        VekEdgeCurve* const edge = meeting->GetEdgeCurve();
        const VekCrvLimits on = edge->GetLimits();
        // With a growth of 0.002 a radius of 5 becomes 5.01 halfway and returns to 5. That is too
        // little to change the lengths beyond the bound, but the law is no longer constant.
        const double places[] = {0, 0.5, 1}, sizes[] = {c.radius, c.radius * (1 + c.growth), c.radius};
        VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
        if (c.isSmooth) tool.SetContinuityMode(VekVariableFilletTool::G1);
        VekConstantFilletTool constant(model.newest, c.radius);
        // The spine of the varying tool is the edge in any case. What hasEdge adds is the common
        // curve, which tells the blend whose share is wanted.
        const auto measure = [&](VekConnectTool& with, bool hasEdge, std::vector<double>& sums) {
          const std::unique_ptr<VekConnect> blend = model.Create(pipe, branch, with);
          if (hasEdge) blend->SetCommonCurve(edge, nullptr, nullptr);
          const std::vector<double> lengths = RunAndMeasure(*blend, 2);
          for (size_t i = 0; i < sums.size(); ++i) sums[i] += lengths[i];
        };
        // Naming is tried on closed edges only. An open one is blended without a name in both
        // rounds.
        measure(tool, isNamed && edge->IsClosed(), found);  // on an open one, a place names one piece
        // The constant fillet always gets the edge, as it has no spine that could lead it to one.
        measure(constant, true, all);
      }
      // Without this, a configuration for which neither fillet finds anything would pass.
      ASSERT_GT(all[1], 0);
      for (const size_t i : {1, 2})
        EXPECT_NEAR(found[i], all[i], 0.003 * all[i])  // sums of chords
            << c.pipe << ", " << c.branch << (isNamed ? ", named" : "");
    }
}

// A post passes through both walls of a pipe. A ball that is too large to go round between them rolls from one edge to
// the other one: each of them gets its part, as of a constant fillet.
TEST(VariableFillet, LeavesItsPartToTheOtherEndOfAPost) {
  // The pipe has a radius of 20 and the post one of 10. The ball is 16 wide, in a gap that is 10
  // wide at the sides.
  const double radius = 8;
  for (const double growth : {0., 0.002}) {
    BlendModel model;
    // The pipe lies along x, and the post passes through it from below to above. The two edges
    // mirror each other in the plane z = 0.
    const BlendSupport pipe{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}),
                                                          20, -40, 40, 0, Vek2PI),
                            -1},
        post{model.factory->CreateCylinder(VekMathAxis(), 10, -30, 30, 0, Vek2PI), 1};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, pipe.surface, post.surface, VekSkillRunNow));
    // One of the two edges is enough, since the other one is its mirror image.
    ASSERT_TRUE(meeting->NextCurve());
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    const double places[] = {0, 0.5, 1}, sizes[] = {radius, radius * (1 + growth), radius};
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    VekConstantFilletTool constant(model.newest, radius);
    // The constant fillet is made without an edge and covers both of them. The varying one must
    // give half of that, so it may not go on to the other edge, nor stop before the middle.
    const double both = RunAndMeasure(*model.Create(pipe, post, constant), 2)[1];
    EXPECT_NEAR(RunAndMeasure(*model.Create(pipe, post, tool), 2)[1], both / 2, 0.002 * both) << growth;
  }
}

// A leaning post passes through both walls of a pipe. Where its balls stand at two places of the edge, the nearer one
// has them.
TEST(VariableFillet, TellsBallsAtTwoPlacesOfAnEdgeOnce) {
  const double radius = 5, slant = VekPI / 6;
  BlendModel model;
  // The post leans by 30 degrees from z towards x, and the second vector is square to its axis.
  const VekMathVector way(std::sin(slant), 0, std::cos(slant)), across(std::cos(slant), 0, -std::sin(slant));
  // The first direction of the pipe points up, so its seam lies on top. The post leans along the
  // pipe, and so it meets this seam above and not below.
  const BlendSupport pipe{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {0, 0, 1}, {0, -1, 0}, {1, 0, 0}),
                                                        15, -50, 50, 0, Vek2PI),
                          -1},
      post{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), across, way ^ across, way), 5, -60, 60, 0, Vek2PI),
           1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, pipe.surface, post.surface, VekSkillRunNow));
  int closed = 0;
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    // Edges that the seam has cut are open and are left out. What remains is the whole edge below.
    if (!edge->IsClosed()) continue;
    const VekCrvLimits on = edge->GetLimits();
    // From 5 to 5.005 and back: the law is almost even, but each place of the edge still has its
    // own size.
    const double places[] = {0, 0.5, 1}, sizes[] = {radius, 1.001 * radius, radius};
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    // The count is the point here: a ball that belongs to two places of the edge, told twice,
    // would give further pieces.
    EXPECT_EQ(RunAndMeasure(*model.Create(pipe, post, tool), 2)[0], 3);
    ++closed;
  }
  EXPECT_EQ(closed, 1);  // the pipe's seam cuts the other one
}

// A post passes through the wall of a pipe. Far below the edge, near the rim of the post inside, the planes of sections
// turn away from the edge; outside they come back on a short stretch, or where the size leaps. Still the blend only
// ends on the rim, or where its sizes begin.
TEST(VariableFillet, RunsToTheRimOfAPostInAPipe) {
  // Sizes are given at 0, 0.3, 0.7 and 1 of the edge. Where the first and the last differ, as in
  // 2, 2, 5, 5, the size leaps at the place where the closed edge begins.
  const struct {
    int side;  // of the pipe
    double post, slant, begin, sizes[4];
  } cases[] = {{-1, 5, 0, 0, {2, 2, 5, 5}},
               {-1, 8, 0, VekPI / 2, {1, 2, 3, 4}},
               {-1, 8, 0, VekPI / 2, {5, 2, 2, 5}},
               {1, 2, 0, 0, {5, 2, 2, 5}},
               {1, 6, 0.57, 0, {1, 3, 1, 3}}};
  for (const auto& c : cases) {
    BlendModel model;
    // The post stands along z, or leans from it by the slant. Its first two directions are turned
    // about the axis by the angle begin, which moves its seam and, with it, the start of the edge.
    const VekMathVector across(std::cos(c.slant), 0, -std::sin(c.slant)), aside(0, 1, 0),
        x = across * std::cos(c.begin) + aside * std::sin(c.begin),
        y = aside * std::cos(c.begin) - across * std::sin(c.begin);
    const BlendSupport pipe{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}),
                                                          10, -30, 30, 0, Vek2PI),
                            c.side},
        post{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, x ^ y), c.post, 0, 40, 0, Vek2PI), 1};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, pipe.surface, post.surface, VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    const double places[] = {0, 0.3, 0.7, 1};
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(4, places, c.sizes),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    const std::vector<BlendPiece> blends = model.Blend(pipe, post, tool);
    // Inside the pipe the rim of the post parts the blend in two. Outside there is no rim within
    // reach, and it stays whole.
    EXPECT_EQ(blends.size(), c.side < 0 ? 2u : 1u);
    for (const BlendPiece& blend : blends) {
      VekCrvParam ends[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
      for (const VekCrvParam& end : ends) {
        // The contact on the post, as seen from the origin, where the post begins.
        const VekMathVector contact = blend.piece->GetGuide(1)->EvalPoint(end) - VekMathPoint();
        // This contact lies in the half plane through the axis of the post and its seam: nothing
        // along y and something positive along x. There the sizes begin.
        const bool isAtBegin = std::fabs(contact * y) < 1e-3 && contact * x > 0;
        // An upright post ends at z = 0, so a contact at height 0 lies on its rim. Any other end
        // would be a place where the blend broke off.
        EXPECT_TRUE(isAtBegin || std::fabs(contact[2]) < 1e-3) << c.post << ", " << c.sizes[0] << ": " << contact[2];
      }
    }
  }
}

namespace {
// A wall turns a round corner between two long arms, on level or tilted ground. The edge between them is the spine.
struct TurningWall : BlendModel {
  // The arms meet at the origin in a sharp corner, which is then rounded. The arc leaves each arm
  // at corner * tan(turn / 2) from there: for 0.5 and a turn of 1.5 that is about 0.47.
  TurningWall(double arm, double corner, double turn, double tilt) {
    const double t = corner * std::tan(turn / 2), slope = std::tan(tilt), high = 3 * arm * slope + 100;
    // Directions from the sharp corner along the two arms. The first one points back, so the
    // outline comes along x and goes on turned by the given angle.
    const VekMathVector ways[] = {{-1, 0, 0}, {std::cos(turn), std::sin(turn), 0}};
    VekMathSetOfPoints flat(7), onGround(7);
    // The middle pole is the sharp corner itself, with the weight of an arc that turns by this
    // angle. The other list holds distances from that corner: far end, middle of the arm, start of
    // the arc, corner.
    const double weights[] = {1, 1, 1, std::cos(turn / 2), 1, 1, 1}, away[] = {arm + t, arm / 2 + t, t, 0};
    for (int i = 0; i < 7; ++i) {
      // The second arm uses the same distances in reverse order: for 4, 5 and 6 the index is 2, 1
      // and 0.
      flat[i] = VekMathPoint() + ways[i > 3] * away[i > 3 ? 6 - i : i];
      // Lifts each pole onto the ground. As 0.8 and 0.6 make a unit vector, the steepest slope of
      // the ground is just the tangent of the tilt.
      onGround[i] = flat[i] + VekMathVector(0, 0, slope * (0.8 * flat[i][0] + 0.6 * flat[i][1]));
    }
    // Parameters are lengths on the flat outline: arm, arc, arm. The inner knots are double, so
    // that three quadratic pieces join there.
    const VekKnotVector knots = MakeKnots(2, {0, arm, arm + corner * turn, 2 * arm + corner * turn}, {2, 2});
    VekCurve* const profile = factory->CreateNurbsCurve(knots, 1, flat, weights);
    // Lifting onto a plane keeps weights and knots valid, so this curve lies exactly above the
    // outline: it is where wall and ground meet.
    edge = factory->CreateNurbsCurve(knots, 1, onGround, weights);
    // High enough to pass the ground everywhere: along an arm it rises or falls by about arm *
    // slope at most, and the wall reaches three times as far and 100 more.
    wall = factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), -high, high);
    ground = Plane({0, 0, 0}, {1, 0, 0.8 * slope}, {0, 1, 0.6 * slope}, -high - 3 * arm, -high - 3 * arm,
                   high + 3 * arm, high + 3 * arm);
  }
  VekCurve* edge;
  VekSurface *wall, *ground;
};
}  // namespace

// However long its arms are, the fillet misses no more of what a constant one covers than at its ends.
TEST(VariableFillet, GoesRoundATinyCornerOfALongWall) {
  const struct {
    double corner, turn, tilt, radius;
    int sides[2];
  } cases[] = {{0.5, 1.5, 0, 1.5, {-1, 1}}, {0.5, 1.5, 0, 5, {1, 1}}, {2, 1.5, 1.1, 5, {-1, -1}}};
  for (const auto& c : cases)
    for (const bool isSmooth : {false, true}) {
      // What the varying fillet lacks in length on the wall, compared with the constant one. Both
      // have the same radius and the same sides.
      const auto measureMissing = [&](double arm) {
        TurningWall model(arm, c.corner, c.turn, c.tilt);
        const VekCrvLimits on = model.edge->GetLimits();
        VekVariableFilletTool tool(model.newest, model.edge, model.factory->CreateConstantLaw(0, 1, c.radius),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
        if (isSmooth) tool.SetContinuityMode(VekVariableFilletTool::G1);
        VekConstantFilletTool constant(model.newest, c.radius);
        const BlendSupport wall{model.wall, c.sides[0]}, ground{model.ground, c.sides[1]};
        return RunAndMeasure(*model.Create(wall, ground, constant), 1)[1] -
               RunAndMeasure(*model.Create(wall, ground, tool), 1)[1];
      };
      // Arms of 3000 and of 20 must lack the same. So what is missing belongs to the ends, and
      // does not grow with the wall as it would if the corner cost a share of the arms.
      EXPECT_NEAR(measureMissing(3000), measureMissing(20), 0.01) << c.radius << ", " << c.tilt << ", " << isSmooth;
    }
}

// Beyond a bend of the edge the sections no longer belong to it. Whether they do must not change from one to the next,
// or crumbs remain there.
TEST(VariableFillet, EndsOnceBeyondABend) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The centre of the ball is about 11.2 from the circle in the middle of the ring's tube, less
  // than the 15 of both radii together, so they cut each other. The blend lies in the ball and
  // outside the ring.
  const BlendSupport ball{model.factory->CreateSphere(VekMathAxis(VekMathPoint(5, 0, 5), y, z, x), 5), -1},
      ring{model.factory->CreateTorus(VekMathAxis(), 15, 0, Vek2PI, 10, 0, Vek2PI), 1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, ball.surface, ring.surface, VekSkillRunNow));
  // Without curves the loop below would check nothing.
  EXPECT_GT(meeting->GetNumberOfCurves(), 0);
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, 3),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    // Each edge must give one piece. Sections that fall to it now and then beyond its bend would
    // add crumbs to the count.
    EXPECT_EQ(RunAndMeasure(*model.Create(ball, ring, tool), 0)[0], 1) << on.GetHighParam();
  }
}

// The start of a ring tells nothing about the blend beside it.
TEST(VariableFillet, GoesRoundInOnePieceWhereverItsSpineBegins) {
  // The ring starts at another angle each time, while the boss keeps its seam. So start and seam
  // coincide only in the first round.
  for (const double turn : {0., 1., 4.}) {
    VariableModel model;
    const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100), 1},
        boss{model.factory->CreateCylinder(VekMathAxis(), 20, 0, 60, 0, Vek2PI), 1};
    VekCurve* const ring =
        model.factory->CreateCircle(20,
                                    VekMathPlane(VekMathPoint(), VekMathVector(std::cos(turn), std::sin(turn), 0),
                                                 VekMathVector(-std::sin(turn), std::cos(turn), 0)),
                                    0, Vek2PI);
    const VekCrvLimits on = ring->GetLimits();
    VekVariableFilletTool tool(model.newest, ring, model.factory->CreateConstantLaw(0, 1, 7),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    const std::vector<BlendPiece> blends = model.Blend(ground, boss, tool);
    ASSERT_EQ(blends.size(), 1u) << turn;
    // The radius is the same everywhere, so a number does instead of a function.
    ExpectRollingBall(blends[0], ground, boss, 7);
    // Each place of the blend has its own on the ring.
    const VekCurve* const contact = blends[0].piece->GetGuide(0);
    // The contact on the ground is a circle of radius 27 around the ring of radius 20. The nearest
    // place of the ring is therefore 7 away, and any other place is farther.
    for (int k = 0; k <= 20; ++k) {
      VekCrvParam at, onRing;
      at.SetParam(k / 20., contact->GetLimits());
      blends[0].piece->Report(0, at, 2, onRing);
      const VekMathPoint a = contact->EvalPoint(at), b = ring->EvalPoint(onRing);
      // The spine closes, so the same point has parameters a whole turn apart. The one that is
      // reported must be within the range of the ring.
      EXPECT_GE(onRing.GetParam(), on.GetLowParam() - 1e-6);
      EXPECT_LE(onRing.GetParam(), on.GetHighParam() + 1e-6);
      EXPECT_NEAR(a.DistanceTo(b), 7, 1e-3) << k;
    }
  }
}

// Where equal pipes cross, a fillet ends in a point. There may also be a line between patches, with nothing beyond.
TEST(VariableFillet, EndsOnALineBetweenPatches) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Both pipes have a radius of 5 and cross in the middle of the first one, at a height of 60.
  const BlendSupport first{MakePipe(model.factory, VekMathAxis(VekMathPoint(-25, 0, 60), z, -y, x), 5, 50), -1},
      second{MakePipe(model.factory, VekMathAxis(), 5, 110), -1};  // their patches are quarters
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, first.surface, second.surface, VekSkillRunNow));
  int blends = 0;
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    // Here the law is told over the parameters of the edge itself, so the mapping below leads from
    // low to low and from high to high.
    const double low = on.GetLowParam(), high = on.GetHighParam(), places[] = {low, (low + high) / 2, high},
                 sizes[] = {1, 1.2, 1};
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                               model.factory->CreateLinearLaw(low, low, high, high));
    // A blend may come in several pieces, but no edge may be left without one.
    EXPECT_FALSE(model.Blend(first, second, tool, edge).empty());
    ++blends;
  }
  EXPECT_EQ(blends, 7);
}

// Where the law has a corner at the start of a ring, so has the fillet. It is seen at any scale, also between surfaces
// whose parameters run from 0 to 1.
TEST(VariableFillet, IsCutAtACornerOfItsLawWhereItsSpineCloses) {
  for (const double s : {1., 100.}) {
    BlendModel model(s);
    // Shapes are given at scale 1 and are multiplied by s here. Both parameters run from 0 to 1 at
    // any scale, so at 100 one unit of a parameter is up to 10000 long.
    const auto make = [&](const std::function<VekMathVector(double, double)>& place) {
      return MakeSplineSurface(
          model.factory, [=](double u, double v) { return VekMathPoint() + place(u, v) * s; }, 1, 1);
    };
    const BlendSupport ground{make([](double u, double v) { return VekMathVector(100 * u - 50, 100 * v - 50, 0); }), 1},
        boss{make([](double u, double v) {
               return VekMathVector(20 * std::cos(Vek2PI * u), 20 * std::sin(Vek2PI * u), 40 * v);
             }),
             1};
    // The ring begins at (12, 16), while the boss has its seam at (20, 0), both times s. So the
    // corner of the law and the seam are two different places, and the two cuts leave two pieces.
    VekCurve* const ring = model.factory->CreateCircle(
        20 * s, VekMathPlane(VekMathPoint(), VekMathVector(0.6, 0.8, 0), VekMathVector(-0.8, 0.6, 0)), 0, Vek2PI);
    // The size rises from the start and falls towards the end. The ring is closed, so these slopes
    // meet in a corner at its start.
    const double places[] = {0, 0.5, 1}, sizes[] = {6 * s, 8 * s, 6 * s};
    const VekCrvLimits on = ring->GetLimits();
    VekVariableFilletTool tool(model.newest, ring, model.factory->CreateSplineLaw(3, places, sizes),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    EXPECT_EQ(model.Blend(ground, boss, tool).size(), 2u) << s;  // the seam of the boss cuts it, too
  }
}

// Neither the march nor the sections take notice of the parameters of the supports, while the spine counts in lengths.
TEST(VariableFillet, IsTheSameWhateverTheParametersOfItsSupportsAre) {
  constexpr double kSize = 1000;
  const struct {
    // Numbers of waves on a unit square, which are multiplied by 1000 later: a height of 0.1033 is
    // 103.3 in space. The level and the length of the spine are on the same scale, but the sizes
    // are true lengths.
    double first[4], second[4], level, sizes[2];  // waves: height, both slopes, place
    int sides[2], pieces;
    double length;
  } cases[] = {
      {{0.1033, 5.306, -3.546, 5.084}, {0.1074, -1.819, 4.785, 3.741}, -0.00357, {42.5, 61}, {-1, -1}, 2, 1155.2},
      {{-0.139, 6.86, 3.393, 4.706}, {0.033, 3.866, 3.22, 5.437}, 0.0002, {26, 22.6}, {-1, 1}, 3, 1186.9},
      {{0.02, 7.022, 1.603, 4.359}, {-0.133, 2.428, 8.869, 1.658}, 0.076, {35.7, 25.3}, {1, -1}, 1, 943.7}};
  // The width is the range of the parameters of both supports: once as long as the surfaces are,
  // once only 1. The points are the same.
  for (const auto& c : cases)
    for (const double width : {kSize, 1.}) {
      SCOPED_TRACE(testing::Message() << c.level << " " << width);
      BlendModel model;
      const auto make = [&](const std::function<double(double, double)>& height) {
        return MakeSplineSurface(
            model.factory,
            [=](double u, double v) {
              // The surface is centred on the origin, and the spine passes over its middle from x
              // = -500 to 500.
              return VekMathPoint((u - 0.5) * kSize, (v - 0.5) * kSize, kSize * height(u, v));
            },
            width, width, 12, 12);
      };
      const BlendSupport hills{make([&](double u, double v) {
                                 const double *const a = c.first, *const b = c.second;
                                 // Two waves are added. In each list the first number is the
                                 // height, the next two are the slopes along u and v, and the last
                                 // one shifts the wave.
                                 return a[0] * std::sin(a[1] * u + a[2] * v + a[3]) +
                                        b[0] * std::cos(b[1] * u + b[2] * v + b[3]);
                               }),
                               c.sides[0]},
          lake{make([&](double, double) { return c.level; }), c.sides[1]};
      // A straight line, not the edge of hills and lake. Sizes are thus told by where the section
      // of a ball meets this line.
      VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-500, 0, 0), VekMathPoint(500, 0, 0));
      const VekCrvLimits on = spine->GetLimits();
      VekVariableFilletTool tool(model.newest, spine, model.factory->CreateLinearLaw(0, c.sizes[0], 1, c.sizes[1]),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      const std::vector<double> answer = RunAndMeasure(*model.Create(hills, lake, tool), 2);
      // Count and length are fixed numbers in the table. Both widths are measured against the same
      // ones, so they must agree with each other as well.
      EXPECT_EQ(answer[0], c.pieces);
      EXPECT_NEAR(answer[1], c.length, 0.5);
    }
}

// Half a ring is asked for, from a quarter before its start to a quarter behind.
TEST(VariableFillet, GoesOnOverTheStartOfItsSpine) {
  VariableModel model;
  const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100), 1},
      boss{model.factory->CreateCylinder(VekMathAxis(), 20, 0, 60, 0, Vek2PI), 1};
  VekCurve* const ring = model.factory->CreateCircle(20, VekMathPlane(), 0, Vek2PI);
  // Places are told as parts of the whole length, so that they do not depend on how the circle
  // counts.
  const double low = ring->GetLimits().GetLowParam(), length = ring->GetLimits().GetHighParam() - low;
  VekLaw *const size = model.factory->CreateConstantLaw(0, 1, 7), *const mapping = model.factory->CreateLinearLaw(
                                                                      low, 0, low + length, 1);
  // The same law serves as a radius, as a chord and as a radius across the spine. All three tools
  // must accept a range that passes the start.
  VekVariableFilletTool radius(model.newest, ring, size, mapping);
  VekVariableChordalFilletTool chord(model.newest, ring, size, mapping);
  VekVariableCircleFilletTool circle(model.newest, ring, ring, size, mapping);
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&radius, &chord, &circle})
    for (const double start : {-0.25, 0.75}) {
      const std::unique_ptr<VekConnect> blend = model.Create(ground, boss, *tool);
      blend->SetSpineLimits(ring->CreateParam(low + start * length), 1);
      blend->SetSpineLimits(ring->CreateParam(low + (start + 0.5) * length), 2);
      // The contact on the boss is half a circle of radius 20, which is 20 times pi. It does not
      // depend on the size, so one number is right for the three tools.
      EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], 20 * VekPI, 0.1) << tool->GetType() << " from " << start;
    }
}

// The outline of a leaning boss, which may come as two halves, is almost smooth where the spine begins. Sections and
// faces end at different places there.
TEST(VariableFillet, GoesOnOverASlightCornerAtTheStartOfItsSpine) {
  for (const double corner : {1e-4, 3e-4, 3e-3}) {
    VariableModel model;
    const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100), 1};
    const auto makeBoss = [&](double from, double to) {
      const auto eval = [=](double u, double v) {
        // The radius is 20 at both ends of the turn, so the outline closes. It leaves with a slope
        // of 10 * corner and returns with the opposite one, a change of 20 * corner on a radius of
        // 20. The angle between the ends is therefore about the number corner itself.
        const double angle = std::lerp(from, to, u), height = 40 * v - 10,
                     radius = 20 + 10 * corner * angle * (1 - angle / Vek2PI);
        // The boss leans by a third of the height, and its outline begins at an angle of 1, away
        // from the axes of the ground.
        return VekMathPoint(radius * std::cos(angle + 1) + height / 3, radius * std::sin(angle + 1), height);
      };
      return MakeSplineSurface(model.factory, eval, 20 * (to - from), 40, 40, 4);
    };
    // The halves share the formula of the whole. One of their joints is the slight corner at angle
    // 0, and the other one, at half a turn, is smooth.
    VekSurface *const whole = makeBoss(0, Vek2PI), *const halves[] = {makeBoss(0, VekPI), makeBoss(VekPI, Vek2PI)};
    const auto findEdge = [&](VekSurface* boss) {
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(model.factory, model.newest, ground.surface, boss, VekSkillRunNow));
      return meeting->NextCurve() ? meeting->GetEdgeCurve() : nullptr;
    };
    // The spine is always the edge of the whole boss, also when a half is blended.
    VekCurve* const spine = findEdge(whole);
    const VekCrvLimits on = spine->GetLimits();
    VekLaw *const size = model.factory->CreateConstantLaw(0, 1, 2), *const mapping = model.factory->CreateLinearLaw(
                                                                        on.GetLowParam(), 0, on.GetHighParam(), 1);
    // The constant fillet is the measure, as it does not know where the spine begins.
    VekConstantFilletTool ball(model.newest, 2);
    VekVariableFilletTool smooth(model.newest, spine, size, mapping);
    smooth.SetContinuityMode(VekVariableFilletTool::G1);
    VekVariableCircleFilletTool circle(model.newest, spine, spine, size, mapping);
    const auto measure = [&](VekSurface* boss, VekConnectTool& tool) {
      const std::unique_ptr<VekConnect> blend = model.Create({boss, 1}, ground, tool);
      // The common curve is the edge of the face at hand. For a half it is only a part of the
      // spine, and the blend must end where that half does.
      blend->SetCommonCurve(findEdge(boss), nullptr, nullptr);
      return RunAndMeasure(*blend, 2)[1];
    };
    const double length = measure(whole, ball);
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&smooth, &circle}) {
      EXPECT_NEAR(measure(whole, *tool), length, 0.1) << corner << " " << tool->GetType();
      // Each half may end its sections a little before or behind the corner, but together they
      // must give the full length, without a gap or a part made twice.
      EXPECT_NEAR(measure(halves[0], *tool) + measure(halves[1], *tool), length, 0.1)
          << corner << " " << tool->GetType();
    }
  }
}

// Two faces of a leaning wall meet in a corner that can hardly be seen. At one place of the spine, the section behind
// it still stands on the first face.
TEST(VariableFillet, ReachesTheEndOfItsFaceBehindSlightCorners) {
  for (const double corner : {3e-4, 1e-2, -1e-2})
    for (const double bend : {0.015, -0.015}) {
      VariableModel model;
      const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 160, 100), 1};
      // A parabola with its vertex at x = 15. From x = 30 on a straight rise is added, which makes
      // a corner there and changes nothing before it.
      const auto outline = [=](double x) { return bend * (x - 15) * (x - 15) + corner * std::max(0., x - 30); };
      VekMathSetOfPoints poles(5);
      // The poles stand at even steps of 15 in x, and the knots are 0, 30 and 60. So the parameter
      // of the spine is x itself. The ends of the arcs lie on the outline already.
      for (int k = 0; k < 5; ++k) poles.Set(k, VekMathPoint(15 * k, outline(15 * k), 0));
      // The tangents at the corner.
      poles.Set(1, VekMathPoint(15, outline(30) - 15 * 30 * bend, 0));
      // The pole in the middle of a parabola's arc lies where the tangents at its ends meet. At x
      // = 30 the slope is 30 * bend before the corner and 30 * bend + corner behind it. Going 15
      // along each of them gives the two poles.
      poles.Set(3, VekMathPoint(45, outline(30) + 15 * (30 * bend + corner), 0));
      VekCurve* const spine = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 30, 60}, {2}), 0, poles, nullptr);
      VekLaw *const size = model.factory->CreateConstantLaw(0, 1, 6), *const mapping =
                                                                          model.factory->CreateLinearLaw(0, 0, 60, 1);
      VekVariableFilletTool plain(model.newest, spine, size, mapping), smooth(model.newest, spine, size, mapping);
      smooth.SetContinuityMode(VekVariableFilletTool::G1);
      VekVariableCircleFilletTool circle(model.newest, spine, spine, size, mapping);
      for (const int face : {0, 1}) {
        const auto eval = [=](double u, double v) {
          // The first face covers x from 0 to 30 and the second one from 30 to 60. At height 0 the
          // wall passes the outline itself, so the spine lies in both faces and on the ground.
          const double x = 30 * (face + u), height = 30 * v - 5;
          return VekMathPoint(x, outline(x) - height / 3, height);
        };
        VekSurface* const wall = MakeSplineSurface(model.factory, eval, 30, 30, 12, 4);
        const std::unique_ptr<VekIntersectionSurSur> meeting(
            VekCreateIntersection(model.factory, model.newest, ground.surface, wall, VekSkillRunNow));
        ASSERT_TRUE(meeting->NextCurve());
        for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&plain, &smooth, &circle}) {
          const std::unique_ptr<VekConnect> blend = model.Create({wall, -1}, ground, *tool);
          // Each face names its own part of the edge, while the spine goes along both of them.
          blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
          blend->Run();
          double least = 30;  // distance from the corner
          for (blend->Beginning(); blend->Next();) {
            // An end point has one number for each variable of the piece, so its dimension gives
            // the room that is needed.
            std::vector<double> first(size_t(blend->GetPiece()->GetDimension())), last(first);
            blend->GetPiece()->GetEndPoints(first.data(), last.data());
            // The first number is the wall's own u, which runs from 0 to 30 along x. The corner is
            // at u = 30 on the first face and at u = 0 on the second, and either end of a piece
            // may be the one that is near.
            for (const double end : {first[0], last[0]}) least = std::min(least, face == 0 ? 30 - end : end);
          }
          // The contact has to get to the border of the face itself. The section which ends the
          // blend on the spine need not pass through the corner.
          EXPECT_NEAR(least, 0, 1e-3) << corner << " " << bend << ", face " << face << ", " << tool->GetType();
        }
      }
    }
}

// A wall, upright or leaning, has creases that can hardly be seen. The fillet jumps there, and goes on.
TEST(VariableFillet, GoesOnBehindSlightCreasesOfItsSupport) {
  for (const double corner : {1e-3, -1e-3})
    for (const double lean : {0., 0.35}) {
      VariableModel model;
      const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 150, 50), 1};
      VekMathGridOfPoints poles(7, 2);
      for (int i = 0; i < 7; ++i)
        for (const int j : {0, 1}) {
          const double x = 15 * i, height = 30 * j - 5;
          // From pole to pole y grows by straight steps, with a slope of 0 up to x = 30, then
          // corner, then twice that. So the wall is made of three flat strips, which meet at
          // angles of about a thousandth.
          poles(i, j) = VekMathPoint(x, corner * (std::max(0., x - 30) + std::max(0., x - 60)) - lean * height, height);
        }
      // Double knots at 30 and 60 let the quadratic surface have its creases there, though it
      // remains one single face.
      const BlendSupport wall{model.factory->CreateNurbsSurface(MakeKnots(2, {0, 30, 60, 90}, {2, 2}),
                                                                MakeKnots(1, {0, 30}), 0, poles, nullptr),
                              -1};
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(model.factory, model.newest, wall.surface, ground.surface, VekSkillRunNow));
      ASSERT_TRUE(meeting->NextCurve());
      VekCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, 6),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      const std::unique_ptr<VekConnect> blend = model.Create(wall, ground, tool);
      blend->SetCommonCurve(edge, nullptr, nullptr);
      // The wall is 90 long, so a blend that stopped at one of the creases would lack 30 or more.
      EXPECT_NEAR(RunAndMeasure(*blend, 2)[1], 90, 0.1) << corner << " " << lean;
    }
}

// A square around a pipe has room in its corners only.
TEST(VariableFillet, GoesOnBehindGapsBesideAClosedEdge) {
  VariableModel model;
  // The sides of the square lie 18 from the centre, as far as the pipe reaches, so in their
  // middles nothing is left of the ground. In the corners there is room up to about 25.5.
  const BlendSupport ground{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -18, -18, 18, 18), 1},
      pipe{model.factory->CreateCylinder(VekMathAxis(), 18, 0, 40, 0, Vek2PI), 1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, ground.surface, pipe.surface, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekCurve* const edge = meeting->GetEdgeCurve();
  const VekCrvLimits on = edge->GetLimits();
  // A ball of radius r touches the ground 18 + r from the centre. It fits where that circle lies
  // in the square: for r = 2 only from about 26 degrees beside the middle of a side.
  VekVariableFilletTool tool(model.newest, edge, model.factory->CreateLinearLaw(0, 1, 1, 3),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  const std::unique_ptr<VekConnect> blend = model.Create(ground, pipe, tool);
  blend->SetCommonCurve(edge, nullptr, nullptr);
  // The second blend is given the closed edge by name, and the first one is not.
  const std::vector<double> whole = RunAndMeasure(*model.Create(ground, pipe, tool), 2),
                            named = RunAndMeasure(*blend, 2);
  // One piece for each corner of the square: having come to a gap, the blend along the named edge
  // must go on behind it.
  EXPECT_EQ(named[0], 4);
  EXPECT_NEAR(named[1], whole[1], 1e-2);
}

// The slope of such a law is 0 on both sides of a jump.
TEST(VariableFillet, LosesNoStepOfItsLaw) {
  VariableModel model;
  // Five sizes for the five stretches between six places. Each stretch is a constant, so at a jump
  // the slopes on both sides are the same and only the value tells that something happens.
  constexpr double kPlaces[] = {0, 0.2125, 0.3698, 0.6331, 0.788, 1}, kSizes[] = {6, 11, 7, 6, 3};
  std::vector<VekMathPolynomX> parts;
  for (const double& size : kSizes) parts.emplace_back(0, &size);
  // The addresses are taken after the last part has been added, since a vector that grows may move
  // its parts.
  VekMathFunctionX* functions[] = {&parts[0], &parts[1], &parts[2], &parts[3], &parts[4]};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(20, 0, 0), VekMathPoint(80, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  VekVariableFilletTool tool(model.newest, spine, model.factory->CreateCompositeLaw(5, kPlaces, functions),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  // At a jump the contacts leap, so no piece can go across it: five stretches make five pieces.
  EXPECT_EQ(model.Blend({model.floor, 1}, {model.wall, -1}, tool).size(), 5u);
}

// Between planes at a right angle contacts stand as far from the edge as the law says, up to where that has a corner,
// or where no blend is left.
TEST(VariableFillet, FollowsLawsWithCornersAndLawsThatReachZero) {
  VariableModel model;
  // Between two places the size is a straight line. A corner or a touch of 0 lies at a place of
  // the list, so each stretch must become one piece.
  const struct {
    const char* name;
    std::vector<double> places, sizes;
  } laws[] = {{"corner", {0, 0.5, 1}, {4, 9, 4}},
              {"steep", {0, 0.45, 0.55, 1}, {4, 4, 9, 9}},
              {"to nothing", {0, 1}, {6, 0}},
              {"from nothing", {0, 1}, {0, 6}},
              {"nothing at both ends", {0, 0.5, 1}, {0, 6, 0}},
              {"nothing inside", {0, 0.5, 1}, {6, 0, 6}},
              {"as wide as both faces in the middle", {0, 0.5, 1}, {20, 50, 20}}};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(20, 0, 0), VekMathPoint(80, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  // Builds one straight part for each stretch. Its polynomial counts from the start of the
  // stretch: first the size there, then the slope. For "corner" these are {4, 10} and {9, -10}.
  const auto makeLaw = [&](const std::vector<double>& places, const std::vector<double>& sizes) {
    std::vector<VekMathPolynomX> parts;
    std::vector<VekMathFunctionX*> functions;
    for (size_t k = 0; k + 1 < places.size(); ++k) {
      const double line[2] = {sizes[k], (sizes[k + 1] - sizes[k]) / (places[k + 1] - places[k])};
      parts.emplace_back(1, line);
    }
    // Done in a loop of its own: while parts are still added, the vector may move them, and
    // addresses that were taken earlier would be wrong.
    for (VekMathPolynomX& part : parts) functions.push_back(&part);
    return model.factory->CreateCompositeLaw(static_cast<int>(parts.size()), places.data(), functions.data());
  };
  // The mapping is such a law, too, with a single stretch from the spine's parameters to the
  // ratio.
  VekCompositeLaw* const mapping = makeLaw({on.GetLowParam(), on.GetHighParam()}, {0, 1});
  for (const auto& law : laws) {
    VekCompositeLaw* const size = makeLaw(law.places, law.sizes);
    VekVariableFilletTool radius(model.newest, spine, size, mapping), smooth(model.newest, spine, size, mapping);
    smooth.SetContinuityMode(VekVariableFilletTool::G1);
    VekVariableChordalFilletTool chord(model.newest, spine, size, mapping);
    VekVariableCircleFilletTool circle(model.newest, spine, spine, size, mapping);
    // Both distances follow the same law. At a right angle a ball touches each plane as far from
    // the edge as it is large, so this tool can be checked by the same numbers as the radii.
    VekVariableFilletD1D2Tool distances(model.newest, spine, size, size, mapping, mapping, nullptr);
    for (VekConnectTool* const tool :
         std::initializer_list<VekConnectTool*>{&radius, &smooth, &chord, &circle, &distances}) {
      SCOPED_TRACE(testing::Message() << law.name << ", " << tool->GetType());
      const std::vector<BlendPiece> blends = model.Blend({model.floor, 1}, {model.wall, -1}, *tool);
      // Two places give one piece and four give three, for each of the tools.
      ASSERT_EQ(blends.size(), law.places.size() - 1);
      // A chord across a right angle is the root of 2 times as long as the distance of its ends
      // from the edge. So the contact of a chord of 9 is only about 6.36 away.
      const double part = tool == &chord ? std::sqrt(0.5) : 1;
      std::vector<double> ends;
      for (const BlendPiece& blend : blends) {
        const auto& border = *static_cast<const VekPCurve*>(blend.borders[0]);
        // The very ends are included: there a size may be 0, and the contact must then lie on the
        // edge itself.
        for (const double at : {0., 0.1, 0.3, 0.5, 0.7, 0.9, 1.}) {
          VekCrvParam place;
          place.SetParam(at, border.GetLimits());
          const VekMathPoint contact = border.EvalPoint(place);
          // The spine runs from x = 20 to 80, so this is the ratio over which the law is told.
          const double x = (contact[0] - 20) / 60;
          if (at == 0 || at == 1) ends.push_back(x);
          // Finds the stretch that holds x. For "corner" and x = 0.7 this is the second one, and
          // 0.4 of the way from 9 to 4 the size should be 7.
          size_t k = 1;
          while (k + 1 < law.places.size() && x > law.places[k]) ++k;
          const double wanted =
              std::lerp(law.sizes[k - 1], law.sizes[k], (x - law.places[k - 1]) / (law.places[k] - law.places[k - 1]));
          EXPECT_NEAR(contact[1], part * wanted, 1e-5) << x;
        }
      }
      // Pieces may come in any order and run either way, so their ends are sorted before they are
      // compared.
      std::sort(ends.begin(), ends.end());
      // Inner places occur twice, as the end of one piece and the start of the next. For the
      // places 0, 0.5, 1 the index runs 0, 1, 1, 2. A gap or an overlap at a corner would show
      // here.
      for (size_t k = 0; k < ends.size(); ++k) EXPECT_NEAR(ends[k], law.places[(k + 1) / 2], 1e-6);
    }
  }
}

// Both laws know the middle of the spine only: they go on as they are there, also round a corner beyond the mapping.
TEST(VariableFillet, GoesOnBeyondItsLaws) {
  VariableModel model;
  // The law is known from 0.2 to 0.4. It rises from 5 to 7 and then falls by 5 for each unit of
  // the ratio.
  const double places[3] = {0.2, 0.3, 0.4}, rising[2] = {5, 20}, falling[2] = {7, -5};
  VekMathPolynomX first(1, rising), second(1, falling);
  VekMathFunctionX* const parts[2] = {&first, &second};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const double start = spine->GetLimits().GetLowParam();
  // The mapping is known between 45 and 55 behind the start only. Continued as a line it gives x /
  // 100 everywhere, so the corner of the law, at 0.3, lies at x = 30, where the mapping is a
  // continuation already.
  VekVariableFilletTool tool(model.newest, spine, model.factory->CreateCompositeLaw(2, places, parts),
                             model.factory->CreateLinearLaw(start + 45, 0.45, start + 55, 0.55));
  const std::vector<BlendPiece> blends = model.Blend({model.floor, 1}, {model.wall, -1}, tool);
  // The corner parts the fillet, and both pieces reach far beyond what the two laws know.
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends)
    for (const double part : {0., 0.5, 1.}) {
      const auto& border = *static_cast<const VekPCurve*>(blend.borders[0]);
      VekCrvParam at;
      at.SetParam(part, border.GetLimits());
      const VekMathPoint contact = border.EvalPoint(at);
      const double x = contact[0];
      // Told over x, the first line is 5 + 0.2 * (x - 20) = 1 + 0.2 * x, and the second one starts
      // with 7 at x = 30. At the ends of the floor the sizes are thus 1 and 3.5.
      EXPECT_NEAR(contact[1], x < 30 ? 1 + 0.2 * x : 7 - 0.05 * (x - 30), 1e-5) << x;
    }
}

// Between long stretches on which the radius stays the same no step may miss a short one on which it does not.
TEST(VariableFillet, SeesAShortBumpOfItsLaw) {
  VariableModel model;
  // On a spine of 100 the bump lies between x = 23.7 and 24.7.
  constexpr double kFrom = 0.237, kLong = 0.01;
  const double places[4] = {0, kFrom, kFrom + kLong, 1}, still[1] = {5},
               bump[5] = {5, 0, 16 / std::pow(kLong, 2), -32 / std::pow(kLong, 3), 16 / std::pow(kLong, 4)};
  VekMathPolynomX before(0, still), middle(4, bump), behind(0, still);
  VekMathFunctionX* const parts[3] = {&before, &middle, &behind};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  VekCompositeLaw* const size = model.factory->CreateCompositeLaw(3, places, parts);
  VekVariableFilletTool tool(model.newest, spine, size,
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  const std::vector<BlendPiece> blends = model.Blend({model.floor, 1}, {model.wall, -1}, tool);
  double widest = 0;
  for (const BlendPiece& blend : blends)
    for (int k = 0; k <= 1000; ++k) {
      const auto& border = *static_cast<const VekPCurve*>(blend.borders[0]);
      VekCrvParam at;
      at.SetParam(k / 1000., border.GetLimits());
      const VekMathPoint contact = border.EvalPoint(at);
      // Wherever the blend has a contact, it must stand as far from the edge as the law says, on
      // the bump as well as beside it.
      EXPECT_NEAR(contact[1], size->GetFunctionX()->Eval(contact[0] / 100), 1e-3) << contact[0];
      widest = std::max(widest, contact[1]);
    }
  // The check above says nothing about places that the blend left out. The bump rises from 5 to 6,
  // so a contact beyond 5.9 proves that it is there.
  EXPECT_GT(widest, 5.9);
}

// The ball fits onto the floor only in narrow dips of its radius. Between them nothing leads from one to the next. On a
// long spine, too, each of them is one piece. Between many of them the radius swings far beyond the supports.
TEST(VariableFillet, RollsThroughEachNarrowDipOfItsLaw) {
  const std::vector<double> few = {13.7, 31.2, 34.1, 77.3};
  std::vector<double> many;
  // Each dip lies between 1 and 9 in its own ten. Neighbours are thus at least 2 apart, while a
  // dip is 1 wide, so they keep their order and do not overlap.
  for (int k = 0; k < 20; ++k) many.push_back(10 * k + 1 + 8 * std::fmod(0.37 * k * k, 1));
  // The same dips on a spine of 100 and on one of 4000, where each takes a far smaller share of
  // the length, and then many of them.
  for (const auto& [end, dips] : {std::pair(100., few), {4000., few}, {200., many}}) {
    VariableModel model;
    // The strip reaches 10 to either side of the edge, so a ball fits while its radius is below
    // 10. The wall has room for 20 and does not matter at the dips.
    VekSurface* const strip = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -10, end, 10);
    VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -20, end, 20);
    std::vector<double> places = {0}, radii = {12};
    // The radius falls from 12 to 5 and returns within half a unit on each side. It passes 10
    // somewhere between 0.5 and 0.25 from the middle of the dip.
    for (const double dip : dips)
      for (const auto& [aside, radius] : {std::pair(-0.5, 12), {-0.25, 8}, {0., 5}, {0.25, 8}, {0.5, 12}})
        places.push_back(dip + aside), radii.push_back(radius);
    places.push_back(end), radii.push_back(12);
    VekLaw* const size = model.factory->CreateSplineLaw(static_cast<int>(places.size()), places.data(), radii.data());
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(end, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    // The mapping leads to lengths from 0 to end instead of a ratio, as the law's places are told
    // in lengths.
    VekVariableFilletTool tool(model.newest, spine, size,
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), end));
    double expected = 0, length = 0;
    constexpr int kSteps = 200000;
    const double step = (dips.back() + 1) / kSteps;
    // Adds up the steps at which the ball fits. The curve of the law between its given points is
    // not known in a formula, so it is sampled.
    for (int k = 0; k < kSteps; ++k) expected += size->Eval(k * step) < 10 ? step : 0;
    const std::vector<BlendPiece> blends = model.Blend({strip, 1}, {wall, -1}, tool);
    // A march along one dip meets nothing that would lead it to the next, so each piece stands for
    // a place that was found by itself.
    EXPECT_EQ(blends.size(), dips.size()) << end;
    for (const BlendPiece& blend : blends) {
      const auto& border = *static_cast<const VekPCurve*>(blend.borders[0]);
      const VekCrvLimits limits = border.GetLimits();
      // Taken without its sign, since a piece may run against x.
      length += std::fabs(border.EvalPoint(limits.GetHigh())[0] - border.EvalPoint(limits.GetLow())[0]);
    }
    EXPECT_NEAR(length, expected, 0.01) << end;
  }
}

// The same where the radius jumps to a smaller one, which shrinks a little, and back.
TEST(VariableFillet, RollsOnEachShortStretchOfASmallerRadius) {
  constexpr int kParts = 9;
  constexpr double kEnd = 139.69;
  // The odd parts, where the ball is small, are between 0.47 and 2.21 long on a spine of about
  // 140.
  const double places[kParts + 1] = {0, 6.15, 6.62, 54.99, 55.69, 77.03, 78.72, 115.7, 117.91, kEnd};
  // A radius of 32.2 is larger than both strips, which are 10.56 and 8.64 wide. The small one
  // starts with 3 in each stretch and loses 0.3 for each unit: on the longest it ends at about
  // 2.34.
  const double large = 32.2, small[2] = {3, -0.3};
  VariableModel model;
  VekSurface* const strip = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, kEnd, 10.56);
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, 0, kEnd, 8.64);
  VekMathPolynomX usual(0, &large), less(1, small);
  VekMathFunctionX* const parts[kParts] = {&usual, &less, &usual, &less, &usual, &less, &usual, &less, &usual};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(kEnd, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  VekVariableFilletTool tool(model.newest, spine, model.factory->CreateCompositeLaw(kParts, places, parts),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), kEnd));
  // Four of the nine parts have a radius that fits, and none of them may be passed over.
  EXPECT_EQ(model.Blend({strip, 1}, {wall, -1}, tool).size(), 4u);
}

// Each time the spine comes back, the ball has grown. Both strips are short, so that each pass is a blend of its own.
TEST(VariableFillet, RollsOnEachPassOfASpineThatRunsToAndFro) {
  const auto measure = [](int passes) {
    VariableModel model;
    // The spine goes to and fro between x = 0 and 100, while y creeps from 0 to 5. One pass takes
    // 100 units of its parameter.
    VekMathSetOfPoints corners(passes + 1);
    std::vector<double> knots;
    for (int k = 0; k <= passes; ++k)
      corners.Set(k, VekMathPoint(k % 2 ? 100 : 0, 5. * k / passes, 0)), knots.push_back(100. * k);
    VekCurve* const spine = model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr);
    const VekCrvLimits on = spine->GetLimits();
    // The law is told over the whole way, so each pass has balls a little larger than the one
    // before.
    VekVariableFilletTool tool(model.newest, spine, model.factory->CreateLinearLaw(0, 2, 1, 9),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    // Both faces cover x from 45 to 55 only. Every pass crosses this range once and has left it
    // again before the spine turns back, so passes cannot grow together.
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 45, 0.5, 55, 20);
    VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 45, 0.5, 55, 20);
    const auto blend = model.Create({floor, 1}, {wall, -1}, tool);
    const double time = TimeOf([&] { blend->Run(); });
    // The time is worth something only if the work was done: one result for each pass.
    EXPECT_EQ(blend->GetNumberOfResults(), passes);
    return time;
  };
  // Eight times as many passes mean eight times as many blends. Work that grew with their square
  // would take 64 times as long, and the 40 lies between the two.
  EXPECT_TRUE(GrowsWithin(40, measure, 200, 1600));
}

TEST(VariableFillet, EndsWithItsSpine) {
  VariableModel model;
  const BlendSupport floor{model.floor, 1}, wall{model.wall, -1};
  const auto tool = model.MakeTool<VekVariableFilletTool>(20, 80, 4, 10);
  // The borders 2 and 3 are the sections at the ends of a piece. With even planes such a section
  // stands across x, so one point tells its place. Which of them comes first is left open.
  const auto expectRange = [&](const std::vector<BlendPiece>& blends, double from, double to) {
    ASSERT_EQ(blends.size(), 1u);
    double ends[2];
    for (const int i : {0, 1}) {
      const auto& section = *static_cast<const VekCurve*>(blends[0].borders[size_t(2 + i)]);
      ends[i] = section.EvalPoint(section.GetLimits().GetLow()).GetX();
    }
    EXPECT_NEAR(std::min(ends[0], ends[1]), from, 1e-6);
    EXPECT_NEAR(std::max(ends[0], ends[1]), to, 1e-6);
  };
  expectRange(model.Blend(floor, wall, *tool), 20, 80);
  const auto blendShorter = [&] {
    std::unique_ptr<VekConnect> shorter = model.Create(floor, wall, *tool);
    const double low = tool->GetSpine()->GetLimits().GetLowParam();
    // The spine begins at x = 20, so the limits 20 and 40 behind its low end are x = 40 and 60.
    for (const int side : {1, 2}) shorter->SetSpineLimits(tool->GetSpine()->CreateParam(low + 20 * side), side);
    return shorter;
  };
  expectRange(model.Blend(blendShorter()), 40, 60);
  // Limits of the spine are newer than the smooth form.
  tool->SetContinuityMode(VekVariableFilletTool::G1);
  expectRange(model.Blend(blendShorter()), 40, 60);
  std::unique_ptr<VekConnect> older = blendShorter();
  // Without a configuration the smooth form takes no notice of the limits, and the blend runs
  // along the whole spine again, from 20 to 80.
  older->SetSoftwareConfiguration(nullptr);
  expectRange(model.Blend(std::move(older)), 20, 80);
}

// Both contacts are nearly circles, on which the parameter runs one way round only: here one bends to the left and one
// to the right.
TEST(VariableFillet, TellsPlacesAcrossContactsThatBendApart) {
  VariableModel model;
  // The size is 4 at both ends and 3.5 in the middle, so that each contact is slightly bent.
  const double places[2] = {0, 1}, hollow[3] = {4, -2, 2};
  VekMathPolynomX law(2, hollow);
  VekMathFunctionX* const part = &law;
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  VekVariableFilletTool tool(model.newest, spine, model.factory->CreateCompositeLaw(1, places, &part),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  // Equal sides put the ball in front of the wall's other face than in most tests: above the floor
  // with y below 0, or below it with y above 0.
  for (const int side : {1, -1}) {
    const std::vector<BlendPiece> blends = model.Blend({model.floor, side}, {model.wall, side}, tool);
    ASSERT_EQ(blends.size(), 1u);
    const VekCurve *const first = blends[0].piece->GetGuide(0), *const second = blends[0].piece->GetGuide(1);
    for (int k = 0; k <= 10; ++k) {
      VekCrvParam at, across;
      at.SetParam(k / 10., first->GetLimits());
      // Leads from the first contact to the second one. Both belong to one ball between planes
      // that hold the x axis, so they must have the same x.
      blends[0].piece->Report(0, at, 1, across);
      EXPECT_NEAR(first->EvalPoint(at)[0], second->EvalPoint(second->CreateParam(across.GetParam()))[0], 1e-3) << k;
    }
  }
}

// All that is found with the supports in one order is found in the other one, too. Such surfaces were found by chance.
TEST(VariableFillet, LosesNothingBetweenCreases) {
  const struct {
    unsigned seed;
    int side;
    bool isSmooth;
  } cases[] = {{6, 1, true}, {32, -1, false}};
  for (const auto& c : cases) {
    std::vector<double> lengths[2];
    for (const int order : {0, 1}) {
      BlendModel model;
      // Made anew with the same seed for each order, so that both rounds get the same two
      // surfaces. The numbers come one after the other, so the surfaces have to be drawn before
      // the radius in both.
      RandomSurfaces random(model.factory, c.seed, 100);
      BlendSupport supports[2];
      for (BlendSupport& support : supports) support = {random.MakeAny(), c.side};
      const double radius = random.Number(1, 12);
      VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -150, 0), VekMathPoint(0, 150, 0));
      const VekCrvLimits on = spine->GetLimits();
      // The radius grows by half along the spine, which is a straight line across the surfaces and
      // not their edge.
      VekVariableFilletTool tool(model.newest, spine, model.factory->CreateLinearLaw(0, radius, 1, 1.5 * radius),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      if (c.isSmooth) tool.SetContinuityMode(VekVariableFilletTool::G1);
      lengths[order] = RunAndMeasure(*model.Create(supports[order], supports[1 - order], tool), 2);
      // In the second round the first length belongs to the second surface, so the two are
      // exchanged back before they are compared.
      if (order) std::swap(lengths[1][1], lengths[1][2]);
    }
    for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(lengths[0][k], lengths[1][k], 0.01) << c.seed;
  }
}

// In the other order of the supports their edge runs the other way, and is found with other digits. Such surfaces were
// found by chance.
TEST(VariableFillet, IsTheSameInEitherOrderOfItsSupports) {
  const struct {
    unsigned seed;
    bool isChord;
  } cases[] = {{155, true}, {305, true}, {370, false}};
  for (const auto& c : cases) {
    std::vector<double> lengths[2];
    for (const int order : {0, 1}) {
      BlendModel model;
      RandomSurfaces random(model.factory, c.seed, 100);
      BlendSupport supports[2];
      for (BlendSupport& support : supports) support = {random.MakeAny(), 1};
      // Exchanged before the intersection, so the edge itself is computed in the other order and
      // may run the other way.
      if (order) std::swap(supports[0], supports[1]);
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(model.factory, model.newest, supports[0].surface, supports[1].surface, VekSkillRunNow));
      VekCurve* edge = nullptr;
      // Takes the range of the parameter for the size of an edge. The one with the longest range
      // is used, so that both orders choose the same of several edges.
      const auto measure = [](const VekCurve& curve) {
        return curve.GetLimits().GetHighParam() - curve.GetLimits().GetLowParam();
      };
      while (meeting->NextCurve())
        if (VekCurve* const some = meeting->GetEdgeCurve(); !edge || measure(*some) > measure(*edge)) edge = some;
      ASSERT_TRUE(edge);
      const VekCrvLimits on = edge->GetLimits();
      // The law reads the same from both ends. An edge that runs the other way therefore asks for
      // the same balls at the same places.
      const double places[] = {0, 0.5, 1}, sizes[] = {3, 5, 3};
      VekLaw *const size = model.factory->CreateSplineLaw(3, places, sizes), *const mapping =
                                                                                 model.factory->CreateLinearLaw(
                                                                                     on.GetLowParam(), 0,
                                                                                     on.GetHighParam(), 1);
      VekVariableFilletTool radius(model.newest, edge, size, mapping);
      VekVariableChordalFilletTool chord(model.newest, edge, size, mapping);
      VekConnectTool& tool = c.isChord ? static_cast<VekConnectTool&>(chord) : radius;
      lengths[order] = RunAndMeasure(*model.Create(supports[0], supports[1], tool), 2);
      if (order) std::swap(lengths[1][1], lengths[1][2]);
    }
    for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(lengths[0][k], lengths[1][k], 0.01) << c.seed;
  }
}

// Balls that are too large for the skirting in the middle of a wavy edge leave a blend at each end. A start at the very
// end names one of them, though the section there lies a hair outside the supports.
TEST(VariableFillet, BeginsAtTheVeryEndOfAnEdge) {
  BlendModel model;
  // The edge is a wave along y from -50 to 50, which leaves the axis by up to 3.
  const auto evalEdge = [](double u) { return VekMathPoint(3 * std::sin((100 * u - 50) / 15), 100 * u - 50, 0); };
  const BlendSupport strip{MakeSplineSurface(
                               model.factory,
                               [=](double u, double v) {
                                 // The edge leans by 0.2 * cos(y / 15) in x for each unit of y, so
                                 // this vector stands square to it.
                                 const VekMathVector across(1, -0.2 * std::cos((100 * u - 50) / 15), 0);
                                 // At v = 1 the strip is at the edge and at v = 0 it is 10 away,
                                 // so its outer border follows the wave.
                                 return evalEdge(u) + across * ((1 - v) * 10 / across.Norm());
                               },
                               100, 10, 40, 4),
                           1},
      skirting{MakeSplineSurface(
                   model.factory, [=](double u, double v) { return evalEdge(u) + VekMathVector(0, 0, 5 * v); }, 100, 5,
                   40, 4),
               1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, strip.surface, skirting.surface, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekEdgeCurve* const edge = meeting->GetEdgeCurve();
  const VekCrvLimits on = edge->GetLimits();
  // The skirting is 5 high. A radius of 4 fits below its top and one of 7 in the middle does not,
  // so there is room for a blend near each end only.
  const double places[] = {0, 0.5, 1}, sizes[] = {4, 7, 4};
  VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  for (const VekCrvParam& end : {on.GetLow(), on.GetHigh()}) {
    const std::unique_ptr<VekConnect> blend = model.Create(strip, skirting, tool);
    // The second argument names the place to begin with. Out of the two blends, exactly the one at
    // that end must be made.
    blend->SetCommonCurve(edge, &end, nullptr);
    EXPECT_EQ(RunAndMeasure(*blend, 0)[0], 1) << end.GetParam();
  }
}

// Across the pipes there are other places for the ball, which the planes across the edge pass, too. They are none of
// its blend, though the one beside it lies on parts of the pipes that are not wanted, and ends where pipes cross.
TEST(VariableFillet, StaysBesideItsEdgeOnPartsOfPipes) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The lying pipe has its axis at z = -10, and both have a radius of 30. Its range of angles
  // begins at half a turn, which puts its parameters beyond the first turn.
  const BlendSupport upright{
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), -y, x, z), 30, -30, 40, 0, Vek2PI), 1},
      lying{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(-40, 0, -10), y, z, x), 30, 0, 80, VekPI, 3 * VekPI),
            1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, upright.surface, lying.surface, VekSkillRunNow));
  VekCurve* edge = nullptr;
  while (!edge && meeting->NextCurve()) {
    // The wanted edge is known by its middle: x = -30 on the upright pipe and z = 20, the top of
    // the lying one. The loop stops as soon as it is found.
    VekCrvParam middle;
    middle.SetParam(0.5, meeting->GetEdgeCurve()->GetLimits());
    if (meeting->GetEdgeCurve()->EvalPoint(middle).DistanceTo(VekMathPoint(-30, 0, 20)) < 1)
      edge = meeting->GetEdgeCurve();
  }
  ASSERT_TRUE(edge);
  const VekCrvLimits on = edge->GetLimits();
  const double places[] = {0, 0.5, 1}, sizes[] = {4, 7, 4};
  VekVariableChordalFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                                    model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  const std::unique_ptr<VekConnect> blend = model.Create(upright, lying, tool);
  // On these pipes the first parameter is a length around them: the angle times 30. For the
  // upright one the wanted part goes from 0.2 to 2 half turns and up to z = 33. The lying one is
  // cut off 8 behind its start, at x = -32.
  const VekSurLimits parts[] = {{0.2 * VekPI * 30, -30, 2 * VekPI * 30, 33, upright.surface->GetParamReference()},
                                {VekPI * 30, 8, 2.6 * VekPI * 30, 80, lying.surface->GetParamReference()}};
  blend->SetSurfaceLimits(&parts[0], &parts[1]);
  // The wanted parts leave other stretches between the pipes on which a ball of this chord fits.
  // One piece means that none of these was added.
  EXPECT_EQ(RunAndMeasure(*blend, 0)[0], 1);
}

// The planes of some sections miss the edge: its formula meets them far beyond its ends, if at all. Such surfaces were
// found by chance.
TEST(VariableFillet, FollowsAnEdgeThatBendsAway) {
  BlendModel model;
  // The surfaces depend on the seed and on the order of the calls, so the two must be drawn first,
  // one after the other.
  RandomSurfaces random(model.factory, 73, 100);
  BlendSupport supports[2];
  for (BlendSupport& support : supports) support = {random.MakeAny(), 1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, supports[0].surface, supports[1].surface, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekCurve* const edge = meeting->GetEdgeCurve();
  const VekCrvLimits on = edge->GetLimits();
  VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, 3),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  // Neither number nor length is known for such surfaces. It is enough that the march along the
  // edge finds something.
  EXPECT_GT(model.Blend(supports[0], supports[1], tool).size(), 0u);
}

// One edge of a chain has one size, the next one another: their blends share the section between them.
TEST(VariableFillet, MeetsTheNextOneOnItsSpine) {
  VariableModel model;
  const BlendSupport first{model.Hills(0.6, 8), 1}, second{model.Hills(-0.5, 5), 1};
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(90, 0, 0));
  // Three places of the spine, at x = 10, 50 and 90. The law stays at 6 on the first half and then
  // grows as 6 + 0.003 * t * t, up to 10.8. Its slope at the joint is 0, so the size is smooth
  // there.
  const double low = spine->GetLimits().GetLowParam(), places[3] = {low, low + 40, low + 80}, still[1] = {6},
               grows[3] = {6, 0, 0.003};
  VekMathPolynomX parts[2] = {VekMathPolynomX(0, still), VekMathPolynomX(2, grows)};
  VekMathFunctionX* const functions[2] = {&parts[0], &parts[1]};
  VekVariableFilletTool tool(model.newest, spine, model.factory->CreateCompositeLaw(2, places, functions),
                             model.factory->CreateLinearLaw(low, low, low + 80, low + 80));
  tool.SetContinuityMode(VekVariableFilletTool::G1);
  std::vector<VekMathPoint> ends;
  for (const int half : {0, 1}) {
    std::unique_ptr<VekConnect> blend = model.Create(first, second, tool);
    // The first half gets the places 0 and 1 as its limits and the second one the places 1 and 2,
    // so the middle one belongs to both.
    for (const int side : {1, 2}) blend->SetSpineLimits(spine->CreateParam(places[half + side - 1]), side);
    const std::vector<BlendPiece> blends = model.Blend(std::move(blend));
    ASSERT_EQ(blends.size(), 1u);
    const auto& border = *static_cast<const VekCurve*>(blends[0].borders[0]);
    const VekCrvLimits limits = border.GetLimits();
    for (const VekCrvParam& end : {limits.GetLow(), limits.GetHigh()}) ends.push_back(border.EvalPoint(end));
  }
  // Each half adds two ends. In the order of x the inner two are those at the common place.
  std::sort(ends.begin(), ends.end(), [](const VekMathPoint& a, const VekMathPoint& b) { return a[0] < b[0]; });
  // Both blends were made without knowledge of each other, yet their contacts must meet there.
  EXPECT_LT(ends[1].DistanceTo(ends[2]), 1e-4);
}

// Across a floor lies a log, at an angle: the blends on both sides of it end at different places of the spine.
TEST(VariableFillet, StaysOnItsSideOfALeaningLog) {
  for (const double turn : {0., 0.1, 0.3})
    for (const int side : {1, -1}) {
      BlendModel model;
      const VekMathVector along(std::cos(turn), std::sin(turn), 0), across(-std::sin(turn), std::cos(turn), 0),
          up(0, 0, 1);
      // The axis of the log is 6 above the floor, and its radius is 10, so it cuts the floor 8 to
      // either side of its middle. Its angles from -1 to 4.2 include both edges and leave out most
      // of what lies below.
      const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50), 1},
          log{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 6) - 80 * along, across, up, along), 10, 0,
                                            160, -1, 4.2),
              1};
      const VekMathPoint edge = VekMathPoint() + across * (8 * side);
      // Goes along the edge to the given x. The spine thus ends on the borders of the floor at -50
      // and 50, and its ends shift along the log as it turns.
      const auto locate = [&](double x) { return edge + along * ((x - edge.GetX()) / along.GetX()); };
      VekCurve* const spine = model.factory->CreateLine(locate(-50), locate(50));
      const VekCrvLimits on = spine->GetLimits();
      VekLaw* const size = model.factory->CreateLinearLaw(0, 4, 1, 7);
      VekLaw* const mapping = model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
      VekVariableFilletTool rolling(model.newest, spine, size, mapping);
      VekVariableCircleFilletTool acrossSpine(model.newest, spine, spine, size, mapping);
      // The first tool takes the planes of its sections from the contacts, and the second one
      // takes them across the spine. Neither may reach the blend on the far side of the log.
      for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&rolling, &acrossSpine})
        EXPECT_EQ(model.Blend(floor, log, *tool).size(), 1u) << turn << ", " << side << ", " << tool->GetType();
    }
}

// Each section holds two places of a ring that leads to and fro over the edge: there is a ball for both.
TEST(VariableFillet, GoesToAndFroWithItsSpine) {
  VariableModel model;
  // A circle of radius 30 around (50, 0), which is left open between the angles 6 and 0.2. It
  // passes over the edge and back, so most sections between x = 20 and 80 meet it twice.
  VekCurve* const ring = model.factory->CreateCircle(
      30, VekMathPlane(VekMathPoint(50, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0.2, 6);
  const VekCrvLimits on = ring->GetLimits();
  // At x = 50 the circle is met at a quarter and at three quarters of a turn. There the law gives
  // about 4.9 and 7.1, so two different balls belong to one place of the edge.
  VekVariableFilletTool tool(model.newest, ring, model.factory->CreateLinearLaw(0, 4, 1, 8),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  EXPECT_EQ(model.Blend({model.floor, 1}, {model.wall, -1}, tool).size(), 2u);
}

// Two pieces begin where the spine's place first falls and then rises: they hold places before their own start, too.
TEST(VariableFillet, TellsPlacesOnASpineThatTurnsBack) {
  // Parameters of the spine. The pieces that are looked for have their lower limit at about the
  // second one, and the first one lies 0.05 before it.
  constexpr double kBefore = 41.85, kStart = 41.9;
  CrossingPipes model(0, 0.1, 3);
  VekVariableCircleFilletTool tool(model.newest, model.spine, model.spine, model.factory->CreateLinearLaw(0, 2, 1, 9),
                                   model.mapping);
  int count = 0;
  for (const BlendPiece& blend : model.Blend({model.upright, 1}, {model.lying, -1}, tool)) {
    VekCrvParam start, end, contact, place;
    blend.piece->GetSpineLimits(start, end);
    // Takes the smaller limit, as a piece may run against the spine, and passes over pieces that
    // begin elsewhere.
    if (std::fabs(std::min(start.GetParam(), end.GetParam()) - kStart) > 0.01) continue;
    ++count;
    // Goes from the spine to the first contact and back. The place must return unchanged although
    // it lies before the limits that the piece reports.
    blend.piece->Report(2, model.spine->CreateParam(kBefore), 0, contact);
    blend.piece->Report(0, contact, 2, place);
    EXPECT_NEAR(place.GetParam(), kBefore, 1e-6);
  }
  // Without the count, the test would pass if no piece began there.
  EXPECT_EQ(count, 2);
}

// Sections on the other side of the pillar hold places of the spine, too.
TEST(VariableFillet, GoesOnceRoundAPillar) {
  VariableModel model;
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const pillar =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 0), x, y, z), 20, -30, 30, 0, Vek2PI);
  VekCurve* const spine = model.factory->CreateCircle(20, VekMathPlane(VekMathPoint(0, 0, 0), x, y), 0, Vek2PI);
  const VekCrvLimits on = spine->GetLimits();
  // The law has equal ends, so the size does not leap where the circle closes.
  VekLaw *const size = model.factory->CreateLinearLaw(0, 4, 1, 4), *const mapping = model.factory->CreateLinearLaw(
                                                                       on.GetLowParam(), 0, on.GetHighParam(), 1);
  VekVariableFilletTool radius(model.newest, spine, size, mapping);
  VekVariableChordalFilletTool chord(model.newest, spine, size, mapping);
  VekVariableCircleFilletTool circle(model.newest, spine, spine, size, mapping);
  for (VekConnectTool* const tool : {static_cast<VekConnectTool*>(&radius), static_cast<VekConnectTool*>(&chord),
                                     static_cast<VekConnectTool*>(&circle)}) {
    const std::vector<BlendPiece> blends = model.Blend({plate, 1}, {pillar, 1}, *tool);
    // A plane through the axis of the pillar cuts the circle on both sides. If the far place
    // counted, too, there would be more than one piece.
    ASSERT_EQ(blends.size(), 1u);
    // After a whole turn the blend comes back to where it began.
    EXPECT_TRUE(blends[0].piece->HasCoincidentPoints());
  }
}

// The edge comes from an imported ball, with three decimals. Marches from both of its ends go all the way round.
TEST(VariableFillet, GoesOnceRoundAPinInAnImportedBall) {
  VariableModel model;
  constexpr double kRadius = 100;
  for (const int turn : {117, 136, 174, 221}) {
    SCOPED_TRACE(turn);
    // The whole numbers serve as angles in radians, which gives four positions of the part without
    // any order between them.
    const double a = turn, b = 0.3 + 0.7 * turn;
    // The second vector is built square to the first one for any two angles, and the third one
    // completes the frame that ball and pin share.
    const VekMathVector x(std::cos(a), std::sin(a), 0),
        y(-std::sin(a) * std::cos(b), std::cos(a) * std::cos(b), std::sin(b)), z = x ^ y;
    // The imported ball is only as exact as its decimals, and so is the edge computed from it. The
    // cylinder is made exactly in the same frame.
    VekSurface* const ball =
        Import(model.factory, {VekMath3x3Matrix(x, y, z), {}}, MakeBall(0, kRadius, -kRadius), 1e-3);
    VekSurface* const pin = model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 15, -30, 30, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, ball, pin, VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    // Balls from 0.5 to 0.75 are small beside a pin of radius 15, and yet far larger than the
    // rounding.
    const double places[] = {0, 0.5, 1}, sizes[] = {0.5, 0.75, 0.5};
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    const std::unique_ptr<VekConnect> blend = model.Create({ball, -1}, {pin, -1}, tool);
    blend->SetCommonCurve(edge, nullptr, nullptr);
    blend->Run();
    // Marches from the two ends of the closed edge both cover the whole ring. It must be kept only
    // once.
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  }
}

// Where the pipes touch, their blends have no width, and any place of the spine would do: rounding must not tell how
// the marches arrive there. Sections of the larger ball pass the start of the spine three times. A constant ball makes
// these blends, too, and as many along the other ellipse.
TEST(VariableFillet, EndsWhereCrossingPipesTouch) {
  // One ball is smaller than the pipes, which have a radius of 10, and one is larger.
  for (const double radius : {3., 12.})
    for (const double turn : {0., 1.}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << ", turned by " << turn);
      CrossingPipes model(turn, 0, Vek2PI);
      VekVariableFilletTool tool(model.newest, model.spine, model.factory->CreateConstantLaw(0, 1, radius),
                                 model.mapping);
      VekConstantFilletTool constant(model.newest, radius);
      const auto measure = [&](VekConnectTool& with) {
        return RunAndMeasure(*model.Create({model.upright, 1}, {model.lying, 1}, with), 2);
      };
      const std::vector<double> found = measure(tool), all = measure(constant);
      // The whole ellipse passes two touches, which part the blend in two. One of these is cut
      // again by the seam.
      EXPECT_EQ(found[0], 3);  // the seam of the upright pipe cuts one
      // Both ellipses are alike, so the constant fillet covers twice what belongs to this spine.
      EXPECT_NEAR(found[1], all[1] / 2, 0.02);
    }
}

// The edges of a pipe that begins there end at such a touch, too. Rounding must not tell which rule finds their places.
TEST(VariableFillet, EndsAlikeWhereAPipeBeginsAtATouch) {
  const auto measure = [](double turn) {
    BlendModel model;
    const VekMathPoint origin;
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0), z(0, 0, 1);
    // The upright pipe begins at z = 0, just where the two axes cross, so its lower rim passes
    // through both touches. The lying one goes on to both sides.
    VekSurface *const upright = MakePipe(model.factory, VekMathAxis(origin, x, y, z), 10, 40),
                      *const lying =
                          model.factory->CreateCylinder(VekMathAxis(origin - 40 * x, z, -y, x), 10, 0, 80, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, upright, lying, VekSkillRunNow));
    std::vector<double> lengths;
    while (meeting->NextCurve()) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      // The sizes are the same from both ends, so edges that mirror each other ask for the same
      // blend whichever way they run.
      const double params[] = {0, 0.5, 1}, sizes[] = {5, 7, 5};
      VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, params, sizes),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      tool.SetContinuityMode(VekVariableFilletTool::G1);
      lengths.push_back(RunAndMeasure(*model.Create({upright, 1}, {lying, -1}, tool), 2)[1]);
    }
    return lengths;
  };
  for (const double turn : {0.1, 0.5}) {
    // Only the turn changes the digits with which the places are found, not the shapes.
    const std::vector<double> lengths = measure(turn);  // of edges that mirror each other
    ASSERT_EQ(lengths.size(), 4);
    // All four lengths must agree. A blend that stopped early at one of the touches would be
    // shorter than its mirror image.
    for (const double length : lengths) EXPECT_NEAR(length, lengths[0], 0.001) << turn;
  }
}

// Inside pipes that touch each other where they cross, fillets on a chord get flat there: no ball of any size is left.
TEST(VariableFillet, EndsOnAChordWhereItsSupportsBecomeParallel) {
  CrossingPipes model(0, 0, Vek2PI);
  // A chord of even length 1. The radius is that length divided by the difference of the normals,
  // so it grows without bound where the pipes become parallel.
  VekVariableChordalFilletTool tool(model.newest, model.spine, model.factory->CreateLinearLaw(0, 1, 1, 1),
                                    model.mapping);
  int ends = 0;
  for (const BlendPiece& blend : model.Blend({model.upright, -1}, {model.lying, -1}, tool)) {
    VekCrvParam places[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(places[0], places[1], orientation, 0);
    for (const VekCrvParam& place : places) {
      double radius;
      blend.piece->GetFilletRadius(0, place, radius);
      // The blend must end before the ball gets larger than about 1000. With a chord of 1, the
      // normals differ by only 0.001 there.
      EXPECT_LT(radius, 1001);
      // Counts the ends that were caused by this limit. The seams end pieces as well, with smaller
      // radii.
      ends += radius > 999;
    }
  }
  EXPECT_GT(ends, 0);
}

// In one pipe a ball of its radius comes to rest on the other one, here on the seam, which has two parameters.
TEST(VariableFillet, RestsOnASeamOnce) {
  // A quarter of the ellipse, from its far end at (10, 0, 10) to the touch at (0, 10, 0).
  CrossingPipes model(0, 0, VekPIBY2);
  // A ball of radius 10 fills the lying pipe, so its centre is on the axis. To touch the upright
  // one from outside, the centre must be 20 from its axis. So the contact is (10, 0, 0), on the
  // seam, for the whole spine.
  VekVariableFilletTool tool(model.newest, model.spine, model.factory->CreateConstantLaw(0, 1, 10), model.mapping);
  const std::vector<double> found = RunAndMeasure(*model.Create({model.upright, 1}, {model.lying, -1}, tool), 2);
  EXPECT_EQ(found[0], 1);
  // On the upright pipe the contact stands still. On the lying one it moves along a quarter of a
  // circle of radius 10, about 15.7 long.
  EXPECT_NEAR(found[2], 10 * VekPIBY2, 0.01);
}

// A ball that fills both pipes cannot roll: the blend lies on it, as long as the law stays the same.
TEST(VariableFillet, StandsStillWhereItFillsBothPipes) {
  for (const double turn : {0., 1.})
    for (const bool isStillAllAlong : {true, false}) {
      SCOPED_TRACE(testing::Message() << turn << (isStillAllAlong ? ", all along" : ""));
      CrossingPipes model(turn, 0.2, 1.4);
      // The second half either stays at 10 or falls by 8 for each unit of the ratio, down to 6 at
      // the end. As soon as it falls, the ball can roll.
      const double places[3] = {0, 0.5, 1}, still[1] = {10}, falling[2] = {10, -8};
      VekMathPolynomX first(0, still), second(isStillAllAlong ? 0 : 1, isStillAllAlong ? still : falling);
      VekMathFunctionX* const parts[2] = {&first, &second};
      VekVariableFilletTool tool(model.newest, model.spine, model.factory->CreateCompositeLaw(2, places, parts),
                                 model.mapping);
      const std::vector<BlendPiece> blends = model.Blend({model.upright, -1}, {model.lying, -1}, tool);
      // The piece on the resting ball ends where the law begins to fall, and an ordinary one goes
      // on from there.
      ASSERT_EQ(blends.size(), isStillAllAlong ? 1u : 2u);
      double ends[2][2];  // of the spine, for each piece
      for (size_t k = 0; k < blends.size(); ++k) {
        VekCrvParam range[2];
        int sense;
        blends[k].piece->GetSupportCurveLimits(range[0], range[1], sense, 2);
        for (const int i : {0, 1}) ends[k][i] = range[i].GetParam();
        // Sorted, as a piece may run against the spine.
        std::sort(ends[k], ends[k] + 2);
        // The checks below are for the piece on the resting ball only.
        if (blends[k].piece->GetConfiguration() != 32) continue;
        int codes[2];
        blends[k].piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
        for (const int code : codes) EXPECT_EQ(code, 10);
        for (const double along : {0.1, 0.5, 0.9})
          for (const double across : {0., 0.3, 1.}) {
            VekSurParam at;
            at.SetParam(along, across, blends[k].surface->GetLimits());
            // The ball has its centre where the axes cross, at the origin, so each point of this
            // piece is 10 away from there.
            EXPECT_NEAR(blends[k].surface->EvalPoint(at).DistanceTo({}), 10, 1e-5);
          }
      }
      const VekCrvLimits on = model.spine->GetLimits();
      EXPECT_EQ(blends[0].piece->GetConfiguration(), 32);
      // The pieces together must cover the spine from its low end to its high one. With two of
      // them they must also share the place at which the law changes.
      EXPECT_NEAR(ends[0][0], on.GetLowParam(), 1e-3);
      EXPECT_NEAR(ends[blends.size() - 1][1], on.GetHighParam(), 1e-3);
      if (!isStillAllAlong) {
        EXPECT_NEAR(ends[0][1], ends[1][0], 1e-3);
      }
    }
}

// Also where that is a short range of parameters.
TEST(VariableFillet, StandsStillWhateverTheParametersOfItsSpine) {
  constexpr double kRange = 1e-3;
  CrossingPipes model(0, 0.2, 1.4);
  const VekCrvLimits on = model.spine->GetLimits();
  // The same arc of the ellipse, told over parameters from 0 to 0.001. Its length in space stays
  // as it was, so a step that looks tiny on the spine can still be long.
  VekFrFNurbsMultiForm form(model.spine, &on, model.spine->GetToleranceObject());
  form.ChangeParametricSpace(0, kRange);
  const double places[3] = {0, 0.5, 1}, still[1] = {10}, falling[2] = {10, -8};
  VekMathPolynomX first(0, still), second(1, falling);
  VekMathFunctionX* const parts[2] = {&first, &second};
  VekVariableFilletTool tool(model.newest, form.ConvertToNurbsCurve(model.factory),
                             model.factory->CreateCompositeLaw(2, places, parts),
                             model.factory->CreateLinearLaw(0, 0, kRange, 1));
  const std::vector<BlendPiece> blends = model.Blend({model.upright, -1}, {model.lying, -1}, tool);
  ASSERT_EQ(blends.size(), 2u);
  // The first half must again lie on the resting ball, not vanish as too short.
  EXPECT_EQ(blends[0].piece->GetConfiguration(), 32);
}

// A ball as wide as its hole rests on the floor; places all around hold it, as far as spines are concerned.
TEST(VariableFillet, ClosesAHoleOfItsOwnRadius) {
  VariableModel model;
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  // The hole has a radius of 20, and so has the ball. It touches the plate at the origin and the
  // hole all round at a height of 20, with its centre at (0, 0, 20).
  VekSurface* const hole = model.factory->CreateCylinder(VekMathAxis(), 20, -30, 30, 0, Vek2PI);
  VekCurve* const ring = model.factory->CreateCircle(20, VekMathPlane(), 0, Vek2PI);
  const VekCrvLimits on = ring->GetLimits();
  VekLaw* const mapping = model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
  // The chord from the origin to a contact on the hole goes 20 out and 20 up, which makes 20 times
  // the root of 2. So both laws describe the same ball.
  VekLaw *const size = model.factory->CreateLinearLaw(0, 20, 1, 20), *const width = model.factory->CreateLinearLaw(
                                                                         0, 20 * std::sqrt(2), 1, 20 * std::sqrt(2));
  VekVariableFilletTool radius(model.newest, ring, size, mapping), smooth(model.newest, ring, size, mapping);
  smooth.SetContinuityMode(VekVariableFilletTool::G1);
  VekVariableChordalFilletTool chord(model.newest, ring, width, mapping);
  VekVariableCircleFilletTool circle(model.newest, ring, ring, size, mapping);
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&radius, &smooth, &chord, &circle}) {
    const std::vector<BlendPiece> blends = model.Blend({plate, 1}, {hole, -1}, *tool);
    ASSERT_EQ(blends.size(), 1u) << tool->GetType();
    EXPECT_EQ(blends[0].piece->GetConfiguration(), 2);
    for (const double along : {0.1, 0.4, 0.8})
      for (const double across : {0.2, 0.6}) {
        VekSurParam place;
        place.SetParam(along, across, blends[0].surface->GetLimits());
        // One contact is only a point, so the surface is a cap of the ball around the point at
        // which it rests. All of its points are 20 from the centre.
        EXPECT_NEAR(blends[0].surface->EvalPoint(place).DistanceTo(VekMathPoint(0, 0, 20)), 20, 1e-4)
            << tool->GetType();
      }
  }
}

// On a domed bottom such a ball rests on the top of the dome, which may be a pole of it.
TEST(VariableFillet, LiesOnThePoleOfADomedBottom) {
  for (const int side : {1, -1})
    for (const bool isNamed : {false, true})
      for (const bool isSmooth : {false, true}) {
        BlendModel model;
        constexpr double kDome = 20, kBore = 5;
        // The centre of the dome is 20 below or above the origin, so the origin is a pole in both
        // cases. With side 1 the ball rests on top of the dome, and with side -1 in a hollow of
        // the same size.
        const BlendSupport dome{
            model.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, -side * kDome), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                        kDome, 0, Vek2PI, side > 0 ? 0 : -VekPIBY2, side > 0 ? VekPIBY2 : 0),
            side},
            bore{model.factory->CreateCylinder(VekMathAxis(), kBore, -10, 20, 0, Vek2PI), -1};
        const std::unique_ptr<VekIntersectionSurSur> meeting(
            VekCreateIntersection(model.factory, model.newest, dome.surface, bore.surface, VekSkillRunNow));
        ASSERT_TRUE(meeting->NextCurve());
        VekEdgeCurve* const edge = meeting->GetEdgeCurve();
        const VekCrvLimits on = edge->GetLimits();
        // The ball has the radius of the bore. It can only rest at the pole, where the parameters
        // of the dome are not unique.
        VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, kBore),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
        if (isSmooth) tool.SetContinuityMode(VekVariableFilletTool::G1);
        const std::vector<BlendPiece> blends = model.Blend(dome, bore, tool, isNamed ? edge : nullptr);
        ASSERT_EQ(blends.size(), 1u) << side << isNamed << isSmooth;
        for (const double along : {0.1, 0.4, 0.8}) {
          VekSurParam place;
          place.SetParam(along, 0.6, blends[0].surface->GetLimits());
          EXPECT_NEAR(blends[0].surface->EvalPoint(place).DistanceTo(VekMathPoint(0, 0, kBore)), kBore, 1e-4);
        }
        // The other contact goes round the whole bore, 10 times pi long, so the fillet closes all
        // of it.
        EXPECT_NEAR(RunAndMeasure(*model.Create(dome, bore, tool), 2)[2], Vek2PI * kBore, 0.02);
      }
}

// Where a post stands in a ring they meet above and below: two edges that mirror each other. The blend of one of them
// is the same wherever it is named.
TEST(VariableFillet, StaysBesideItsEdgeBetweenTwoOfThem) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The axis of the post is 10 beside that of the ring, both with a radius of 30. The edges above
  // and below the plane z = 0 mirror each other.
  const BlendSupport post{model.factory->CreateCylinder(VekMathAxis({10, 0, 0}, -y, x, z), 30, -30, 40, 0, Vek2PI), 1},
      ring{model.factory->CreateTorus(VekMathAxis({0, 0, 0}, y, -x, z), 30, 0, Vek2PI, 10, 0, Vek2PI), -1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, post.surface, ring.surface, VekSkillRunNow));
  int count = 0;
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    const double ratios[] = {0, 0.5, 1}, sizes[] = {4, 7, 4};
    VekVariableChordalFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, ratios, sizes),
                                      model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    // Filled by the first place of an edge, and then the measure for the other three.
    std::vector<double> expected;
    for (const double named : {0.2, 0.3, 0.4, 0.5}) {
      VekCrvParam place;
      place.SetParam(named, on);
      const std::unique_ptr<VekConnect> blend = model.Create(post, ring, tool);
      // Each place lies on the same edge, so it may change where the march begins, but not the
      // number or the length of what it finds.
      blend->SetCommonCurve(edge, &place, nullptr);
      const std::vector<double> answer = RunAndMeasure(*blend, 2);
      if (expected.empty()) expected = answer;
      for (size_t k = 0; k < expected.size(); ++k) EXPECT_NEAR(answer[k], expected[k], 0.01) << named;
    }
    // Edges without a blend are allowed, provided that each place says the same. The total below
    // makes sure that not all of them are empty.
    count += expected[0] > 0;
  }
  EXPECT_EQ(count, 8);
}

// A search finds thousands of such places. Only a few lead to another march: each of these needs an equation.
TEST(VariableFillet, TriesEachPlaceOnAPoleOnce) {
  struct Counted : VekVariableFilletComputer {
    using VekVariableFilletComputer::VekVariableFilletComputer;
    // Each new march asks for an equation here, so counting these calls counts the marches. The
    // work itself is left to the base class.
    std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override {
      ++equations;
      return VekVariableFilletComputer::CreateEquation(part);
    }
    // Changed in a const method, hence mutable.
    mutable int equations = 0;
  };
  // The lower half of a ball of radius 40 whose lowest point is the origin, with a bore of radius
  // 10 around it. The ball of the fillet rests on this pole.
  constexpr double kDome = 40, kBore = 10;
  // The middle size is 10 or 9.5. In the second case the radius equals that of the bore only at
  // the ends of the law, and these are one place on the closed edge.
  for (const double middle : {1., 0.95}) {  // the ball fits everywhere, or at one place
    BlendModel model;
    VekConnectSupport supports[2];
    supports[0].SetSurface(model.factory->CreateSphere(VekMathAxis({0, 0, kDome}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                                       kDome, 0, Vek2PI, -VekPIBY2, 0),
                           -1);
    supports[1].SetSurface(model.factory->CreateCylinder(VekMathAxis(), kBore, -10, 30, 0, Vek2PI), -1);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, supports[0].surface, supports[1].surface, VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    const double ratios[] = {0, 0.5, 1}, sizes[] = {kBore, middle * kBore, kBore};
    const VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, ratios, sizes),
                                     model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    Counted computer({model.factory, model.newest, supports, &tool});
    computer.Run();
    EXPECT_EQ(computer.GetNumberOfResults(), 1);
    // The bound is far below the thousands of places that the search finds, and far above the few
    // marches that are needed.
    EXPECT_LT(computer.equations, 100) << middle;
  }
}

// The part lies askew, and the edge begins beside the seam of the hole, or across from it.
TEST(VariableFillet, ClosesAllOfAHoleFromAnyPlaceOfItsEdge) {
  VariableModel model;
  const VekMathPoint centre(3, -3, 6);
  // Three vectors of length 1 that stand square to each other, so the part is turned without being
  // stretched.
  const VekMathVector x = VekMathVector(2, 1, 2) / 3, y = VekMathVector(-2, 2, 1) / 3, z = x ^ y;
  VekSurface* const plate = model.Plane(centre, centre + x, centre + y, -60, -60, 60, 60);
  VekSurface* const hole = model.factory->CreateCylinder(VekMathAxis(centre, x, y, z), 10, -30, 30, 0, Vek2PI);
  for (const double start : {0., 1., VekPI}) {
    // Begins the ring at the seam of the hole, a bit beside it, or on the opposite side.
    const VekMathVector first = x * std::cos(start) + y * std::sin(start);
    VekCurve* const ring = model.factory->CreateCircle(10, VekMathPlane(centre, first, z ^ first), 0, Vek2PI);
    const VekCrvLimits on = ring->GetLimits();
    VekLaw* const mapping = model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
    VekLaw* const size = model.factory->CreateLinearLaw(0, 10, 1, 10);
    VekVariableFilletTool radius(model.newest, ring, size, mapping);
    VekVariableCircleFilletTool circle(model.newest, ring, ring, size, mapping);
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&radius, &circle})
      EXPECT_NEAR(RunAndMeasure(*model.Create({plate, 1}, {hole, -1}, *tool), 2)[2], 10 * Vek2PI, 0.1)
          << tool->GetType() << " from " << start;
  }
}

// The seams of a ball and of a hole that leans into it cut the edge between them. Each part is the spine of a fillet of
// its own, and together these go all round, also beside a part that is much shorter than the ball.
TEST(VariableFillet, ClosesALeaningHoleBesideAllPartsOfItsEdge) {
  VariableModel model;
  constexpr double kHole = 5;
  // The hole leans by 30 degrees and passes through the origin, the top of the ball below it.
  const VekMathVector way(0, -std::sin(VekPI / 6), std::cos(VekPI / 6)), x(1, 0, 0), y = way ^ x;
  const BlendSupport ball{model.factory->CreateSphere(VekMathAxis({0, 0, -60}, x, {0, 1, 0}, {0, 0, 1}), 60), 1};
  for (const double seam : {1., 2., 2.4, 3., 4.5}) {
    // Turns the seam of the hole about its axis, and so moves the places at which the edge is cut.
    const VekMathVector first = x * std::cos(seam) + y * std::sin(seam);
    const BlendSupport hole{
        model.factory->CreateCylinder(VekMathAxis({}, first, way ^ first, way), kHole, -35, 100, 0, Vek2PI), -1};
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, hole.surface, ball.surface, VekSkillRunNow));
    double sum = 0;
    while (meeting->NextCurve()) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      VekVariableFilletTool tool(model.newest, edge, model.factory->CreateConstantLaw(0, 1, kHole),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      const std::unique_ptr<VekConnect> blend = model.Create(hole, ball, tool);
      // Each part of the edge is named, so it should close only the share of the hole beside it.
      blend->SetCommonCurve(edge, nullptr, nullptr);
      sum += RunAndMeasure(*blend, 2)[1];
    }
    // The shares add up to the circle of the hole, about 31.4. A share that was made twice or lost
    // would change the sum, however the seam divides the edge.
    EXPECT_NEAR(sum, Vek2PI * kHole, 0.1) << seam;
  }
}

// Half a pipe in which the ball grows until it fills the room between wall and pipe. The last section stands across the
// way that the ball came.
TEST(VariableFillet, EndsInAHalfTurn) {
  VariableModel model;
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -50, -50, 50, 50);
  // Only a part of the pipe, from just below the x axis to a little beyond the y axis. The wall is
  // the plane x = 0, and they meet at y = 10, where the spine runs.
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, -0.5, 2);
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 10, 0), VekMathPoint(0, 10, 30));
  const VekCrvLimits on = spine->GetLimits();
  // The largest ball between wall and pipe has a radius of 5 and its centre on the x axis, at x =
  // 5. Its contacts are then opposite each other. The middle of the last section is 5 from that
  // centre along z, at z = 15 for both laws.
  const auto expectTop = [](const VekCurve& section, const VekCrvLimits& limits) {
    const double middle = std::midpoint(limits.GetLowParam(), limits.GetHighParam());
    EXPECT_LT(section.EvalPoint(section.CreateParam(middle)).DistanceTo(VekMathPoint(5, 0, 15)), 5e-3);
  };
  for (const bool grows : {true, false}) {
    // Growing from 4 to 7 over 30, the radius is 5 at z = 10, and shrinking from 7 it is 5 at z =
    // 20. The point of the last section is 5 above the first and 5 below the second, which makes
    // it the same.
    VekVariableFilletTool tool(model.newest, spine, model.factory->CreateLinearLaw(0, grows ? 4 : 7, 1, grows ? 7 : 4),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    tool.SetContinuityMode(VekVariableFilletTool::G1);
    const std::vector<BlendPiece> blends = model.Blend({wall, 1}, {pipe, -1}, tool);
    ASSERT_EQ(blends.size(), 1u);
    VekConnectPieceCx2& piece = *blends[0].piece;
    VekCrvParam place;
    VekCurve* section = nullptr;
    VekCrvLimits limits;
    // The full ball is at the low end of the track for the growing law and at its high end for the
    // other one. The border taken below follows the same choice.
    piece.ReportOnTrack(grows ? 0 : piece.GetLength(), 0, place);
    piece.CreateCurve(section, limits, place, 0);
    ASSERT_TRUE(section);
    expectTop(*section, limits);
    const auto& border = *static_cast<const VekCurve*>(blends[0].borders[grows ? 2 : 3]);
    // The section is asked for in two ways, as a curve of the piece and as a border of the
    // finished surface. Both must be this half circle.
    expectTop(border, border.GetLimits());
  }
}

// Between a post and the outer wall of a ring the balls grow until they fill the gap. There the contacts are opposite
// each other, and any section of the gap would do: copies of the surfaces that are hardly off must not lead on into it.
TEST(VariableFillet, EndsWhereItFillsTheGapOfARing) {
  std::vector<double> lengths[2];
  for (const bool isCopy : {false, true}) {
    BlendModel model;
    // The ring's tube is left open below and inside: these angles keep its outer wall and its top.
    constexpr double kHigh = 20, kFrom = -0.5, kTo = 2;
    // Builds a spline surface from the formula of the exact one. It is off by a tiny amount, which
    // decides whether contacts that face each other seem to allow a further step.
    const auto copy = [&](const std::function<VekMathPoint(double, double)>& place, double width,
                          double height) -> VekSurface* {
      return MakeSplineSurface(model.factory, place, width, height, 32, 32);
    };
    const BlendSupport post{
        isCopy
            ? copy([](double u,
                      double v) { return VekMathPoint(30 * std::cos(VekPI * u), 30 * std::sin(VekPI * u), kHigh * v); },
                   30 * VekPI, kHigh)
            : model.factory->CreateCylinder(VekMathAxis(), 30, 0, kHigh, 0, VekPI),
        1},
        ring{isCopy ? copy(
                          [](double u, double v) {
                            const double angle = std::lerp(kFrom, kTo, v), away = 30 + 10 * std::cos(angle);
                            return VekMathPoint(away * std::cos(VekPI * u), away * std::sin(VekPI * u),
                                                5 + 10 * std::sin(angle));
                          },
                          30 * VekPI, 10 * (kTo - kFrom))
                    : model.factory->CreateTorus(VekMathAxis(VekMathPoint(0, 0, 5), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                                 30, 0, VekPI, 10, kFrom, kTo),
             -1};
    // The tube has its middle at height 5 and a radius of 10, so its top is at 15, just above the
    // circle of radius 30 on which the post stands. There the two surfaces meet.
    VekCurve* const edge = model.factory->CreateCircle(
        30, VekMathPlane(VekMathPoint(0, 0, 15), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, VekPI);
    const VekCrvLimits on = edge->GetLimits();
    // The gap is 10 wide at a height of 5, so a ball of radius 5 fills it. The law from 4 to 7
    // reaches that after a third of the half circle.
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateLinearLaw(0, 4, 1, 7),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    lengths[isCopy] = RunAndMeasure(*model.Create(post, ring, tool), 2);
  }
  // Exact surfaces and copies are compared in their number of pieces and in both lengths.
  for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(lengths[0][k], lengths[1][k], 0.3);  // it led on by more than 1
}

// In a ring on a floor the balls grow until they reach its top. From there they could roll back along the other edge,
// on the other side of the ring: that is none of the blend.
TEST(VariableFillet, EndsAtTheTopOfARing) {
  VariableModel model;
  // The floor passes through the middle of the tube, so the edges are circles of radius 40 and 20.
  // The blend is inside the tube. Its seam is at the bottom, below the floor.
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), 1},
      ring{model.factory->CreateTorus(VekMathAxis(), 30, 0, Vek2PI, 10, -VekPIBY2, 3 * VekPIBY2), -1};
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, floor.surface, ring.surface, VekSkillRunNow));
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekCrvLimits on = edge->GetLimits();
    // Between floor and top there is room for a radius of 5. The law passes that on its way to 7
    // and again on the way back, so each edge has a blend at either end.
    const double places[] = {0, 0.5, 1}, sizes[] = {4, 7, 4};
    VekVariableFilletTool tool(model.newest, edge, model.factory->CreateSplineLaw(3, places, sizes),
                               model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    // The outer edge is 40 from the centre and the inner one 20, which gives the side on which the
    // balls must stay.
    const int side = edge->EvalPoint(on.GetLow()).DistanceTo(VekMathPoint()) > 30 ? 1 : -1;
    const std::vector<BlendPiece> blends = model.Blend(floor, ring, tool);
    EXPECT_EQ(blends.size(), 2u);
    for (const BlendPiece& blend : blends)
      for (const bool atEnd : {false, true}) {
        double away[2];  // from the axis
        for (const int i : {0, 1}) {
          VekCrvParam ends[2];
          int orientation;
          blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, i);
          const VekMathPoint contact = blend.piece->GetGuide(i)->EvalPoint(ends[atEnd]);
          away[i] = std::hypot(contact.GetX(), contact.GetY());
        }
        // On the outer edge the ring is touched farther out than the floor: for a radius of 4 at
        // about 37.5 and 34.5. On the inner edge it is the other way round. At the top both are
        // the same, and beyond it the sign would change.
        EXPECT_GT(side * (away[1] - away[0]), 0);
      }
  }
}

// Standard output belongs to the caller.
TEST(VariableFillet, WritesNothing) {
  VariableModel model;
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  // The law is told over the parameters of the spine and is constant. It can therefore stand for
  // sizes and for mappings alike: whatever it is asked, it answers 5.
  const double ends[] = {on.GetLowParam(), on.GetHighParam()}, size = 5;
  VekMathPolynomX constant(0, &size);
  VekMathFunctionX* const part = &constant;
  VekCompositeLaw* const law = model.factory->CreateCompositeLaw(1, ends, &part);
  VekVariableChordalFilletTool chord(model.newest, spine, law, law);
  VekVariableFilletD1D2Tool distances(model.newest, spine, law, law, law, law, nullptr);
  // Capturing begins after the model is built, so only what the two blends write is looked at.
  testing::internal::CaptureStdout();
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&chord, &distances})
    EXPECT_EQ(model.Blend({model.floor, 1}, {model.wall, -1}, *tool).size(), 1u);
  // Text that still waits in this stream would come out only later, so it is sent on before the
  // captured output is read.
  VekOzmOutput::GetOut().Flush();
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
}

TEST(VariableFillet, CanBeReplayed) {
  VariableModel model;
  for (const bool isChord : {false, true})
    CheckReplay("VekConnectSurSur", [&](bool isFirst) {
      // The runs differ in the size at the start only.
      const double start = isFirst ? 4 : 5;
      // Takes the tool over, so it lives until the blend that refers to it is gone.
      const auto run = [&](std::unique_ptr<VekConnectTool> tool) {
        const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.wall, -1}, *tool);
        for (const int side : {1, 2}) {
          VekCrvParam end;
          // Without limits, 20 and 40 are parameters of the spine, not ratios.
          end.SetParam(20 * side, nullptr);
          blend->SetSpineLimits(end, side);
        }
        blend->Run();
      };
      if (isChord)
        run(model.MakeTool<VekVariableChordalFilletTool>(0, 100, start, 10));
      else
        run(model.MakeTool<VekVariableFilletTool>(0, 100, start, 10));
    });
}

// Sections stand across the line along x; the radius is told along a line that leans.
TEST(VariableFillet, MayHaveItsSectionsAcrossASpine) {
  VariableModel model;
  // The first line gives the planes of the sections, x = const. The second one only tells the
  // radius. It reaches from x = -20 to 120, beyond the faces, and its y and z do not count.
  VekCurve *const across = model.factory->CreateLine(VekMathPoint(-10, 0, 0), VekMathPoint(110, 0, 0)),
                  *const leaning = model.factory->CreateLine(VekMathPoint(-20, 5, 0), VekMathPoint(120, 40, 9));
  const VekCrvLimits on = leaning->GetLimits();
  // A section at x meets the leaning line at the ratio (x + 20) / 140, so the radius is 7 at x =
  // 50. The mapping belongs to that line and not to the one across.
  VekVariableCircleFilletTool tool(model.newest, across, leaning, model.factory->CreateLinearLaw(0, 4, 1, 10),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  const BlendSupport pairs[][2] = {{{model.floor, 1}, {model.wall, -1}},
                                   {{model.Hills(0.6, 8), 1}, {model.Hills(-0.5, 5), 1}}};
  for (const auto& [first, second] : pairs) {
    const std::vector<BlendPiece> blends = model.Blend(first, second, tool);
    ASSERT_EQ(blends.size(), 1u);
    VekCrvParam ends[2];
    int orientation;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    const BlendSupport supports[2] = {first, second};
    const VekCurve& track = *blends[0].piece->GetGuide(0);
    // Both faces are 100 long, and both lines reach beyond them, so the track must run from border
    // to border.
    EXPECT_NEAR(std::fabs(track.EvalPoint(ends[1]).GetX() - track.EvalPoint(ends[0]).GetX()), 100, 1e-3);
    for (double part = 0; part <= 1; part += 0.02) {
      VekCrvParam at;
      at.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), part), nullptr);
      VekMathPoint centres[2];
      double x[2];
      for (int i = 0; i < 2; ++i) {
        const auto& guide = *static_cast<const VekPCurve*>(blends[0].piece->GetGuide(i));
        VekCrvParam there = at;
        // The two contacts of one section may have different parameters. So the place on the first
        // track is turned into the one of track i before it is used.
        blends[0].piece->Report(0, at, i, there);
        VekSurParam uv, onBlend;
        guide.GetSurParam(guide.CreateParam(there.GetParam()), uv);
        const VekMathPoint contact = supports[i].surface->EvalPoint(uv);
        VekMathVector normal, own;
        ASSERT_TRUE(supports[i].surface->EvalNormal(uv, normal));
        // In this form the circle lies in a plane across x. So its centre is reached along the
        // part of the normal that lies in this plane, not along the normal itself.
        VekMathVector inPlane = VekMathVector(0, normal[1], normal[2]) * supports[i].side;
        x[i] = contact.GetX();
        // Starting from the contact, the radius at its x is laid off along that direction, which
        // has to be brought to length 1 first.
        centres[i] = contact + inPlane * ((4 + 6 * (x[i] + 20) / 140) / inPlane.Norm());
        ASSERT_TRUE(blends[0].surface->InvertPoint(contact, onBlend)) << i << " at " << part;
        ASSERT_TRUE(blends[0].surface->EvalNormal(onBlend, own));
        EXPECT_GT(own * normal * supports[i].side * blends[0].orientation, 1 - 1e-8) << i << " at " << part;
      }
      // Both contacts lie in one plane across the line, and the centres found from either side
      // must be the same point. Together this means that one circle touches both supports.
      EXPECT_NEAR(x[0], x[1], 1e-3);
      EXPECT_LE(centres[0].DistanceTo(centres[1]), 1e-3);
    }
  }
}

// The radius may be told by a curve of any kind: here by a shorter one that winds and runs the other way.
TEST(VariableFillet, EndsWithTheSpineOfItsRadius) {
  VariableModel model;
  VekCurve* const across = model.factory->CreateLine(VekMathPoint(-10, 0, 0), VekMathPoint(110, 0, 0));
  const VekKnotVector knots = MakeKnots(3, {0, 30, 60});
  constexpr int kPoles = 5;
  VekMathSetOfPoints poles(kPoles);
  // With poles at these parameters the x of the curve is exactly 80 minus its parameter, whatever
  // y and z do. So it runs from x = 80 back to 20, against the other spine.
  for (int i = 0; i < kPoles; ++i)
    poles.Set(i, VekMathPoint(80 - knots.ParameterAssociatedToVertexRank(i + 1), i % 2 ? 10 : -3, 4 * i));
  VekCurve* const winding = model.factory->CreateNurbsCurve(knots, 0, poles, nullptr);
  // The radius is 4 at x = 80 and 10 at x = 20.
  VekVariableCircleFilletTool tool(model.newest, across, winding, model.factory->CreateLinearLaw(0, 4, 1, 10),
                                   model.factory->CreateLinearLaw(0, 0, 60, 1));
  for (const bool isLimited : {false, true}) {
    std::unique_ptr<VekConnect> made = model.Create({model.floor, 1}, {model.wall, -1}, tool);
    // Limits the spine of the radius to its parameters 15 to 45, which are x = 65 and 35.
    if (isLimited) made->SetSupportLimits(3, VekCrvLimits(15, 45, nullptr));
    const std::vector<BlendPiece> blends = model.Blend(std::move(made));
    ASSERT_EQ(blends.size(), 1u);
    const auto& border = *static_cast<const VekPCurve*>(blends[0].borders[0]);
    for (int k = 0; k <= 10; ++k) {
      VekCrvParam at;
      at.SetParam(k / 10., border.GetLimits());
      const VekMathPoint contact = border.EvalPoint(at);
      // The ratio is the distance from x = 80 divided by 60. In the middle, at x = 50, the contact
      // stands 7 from the edge.
      EXPECT_NEAR(contact[1], 4 + 6 * (80 - contact[0]) / 60, 1e-4) << contact[0];
      // At both ends of the border: the blend stops where the curve of the radius does, at 20 and
      // 80 or at 35 and 65, although the faces and the other spine go on.
      if (k % 10 == 0) {
        EXPECT_NEAR(std::fabs(contact[0] - 50), isLimited ? 15 : 30, 1e-4);
      }
    }
    // The piece knows both spines.
    VekCrvParam ends[2];
    int sense;
    // In this piece 2 is the spine across and 3 is the one of the radius.
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], sense, 3);
    EXPECT_NEAR(std::fabs(ends[1].GetParam() - ends[0].GetParam()), isLimited ? 30 : 60, 1e-4);
    // The two spines run against each other, so the piece must follow one of them forwards and the
    // other one backwards.
    EXPECT_EQ(blends[0].piece->GetContactOrientation(2), -blends[0].piece->GetContactOrientation(3));
  }
}

// Between the surfaces of a bracket, along the curves in which they meet.
TEST(VariableFillet, DoesNotDependOnItsPosition) {
  const AlignedModels model;
  BlendModel maker;
  constexpr const char* kSurfaces[] = {"plate", "wall", "boss", "cross bore", "countersink"};
  // Surfaces are looked up by name, so that the same pair is taken from both positions of the
  // part.
  const auto find = [](const AlignedPart& part, const std::string& name) {
    return std::find_if(part.surfaces.begin(), part.surfaces.end(), [&](const auto& it) { return it.name == name; })
        ->is;
  };
  const auto measure = [&](const AlignedPart& part, const char* first, const char* second, bool isAcross) {
    VekSurface *const a = find(part, first), *const b = find(part, second);
    std::vector<double> answer;
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, a, b, VekSkillRunNow));
    while (meeting->NextCurve()) {
      VekCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      // On a closed edge the size stays at 2, since one that grew to 3 would leap where the edge
      // closes. On an open one it may grow.
      VekLaw *const size = model.factory->CreateLinearLaw(0, 2, 1, edge->IsClosed() ? 2 : 3),
                    *const mapping = model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
      VekVariableFilletTool radius(model.newest, edge, size, mapping);
      VekVariableCircleFilletTool circle(model.newest, edge, edge, size, mapping);
      VekConnectTool& tool = isAcross ? static_cast<VekConnectTool&>(circle) : radius;
      // All four choices of sides are tried. Those without a blend are kept as well, as they must
      // have none in the other position, too.
      for (const int side1 : {1, -1})
        for (const int side2 : {1, -1}) {
          const std::vector<double> own = RunAndMeasure(*maker.Create({a, side1}, {b, side2}, tool), 2);
          // Each blend adds three numbers: how many pieces, and the two lengths.
          answer.insert(answer.end(), own.begin(), own.end());
        }
    }
    return answer;
  };
  int found = 0;
  for (const char* const* first = kSurfaces; first != std::end(kSurfaces); ++first)
    for (const char* const* second = first + 1; second != std::end(kSurfaces); ++second)
      for (const bool isAcross : {false, true}) {
        const std::vector<double> drawn = measure(model.drawn, *first, *second, isAcross),
                                  turned = measure(model.turned, *first, *second, isAcross);
        // Differs if the other position has another number of edges. Then the numbers could not be
        // compared one by one.
        ASSERT_EQ(drawn.size(), turned.size());
        for (size_t k = 0; k < drawn.size(); ++k) {
          EXPECT_NEAR(drawn[k], turned[k], 0.01) << *first << ", " << *second << ": " << k;
          // Every third number is a count of pieces. This counts the blends that found something.
          found += k % 3 == 0 && drawn[k] > 0;
        }
      }
  // Two empty answers agree with each other, so enough of them have to hold a blend for the
  // comparison to mean anything.
  EXPECT_GT(found, 40);
}
