// Fillets of constant radius between an edge and a surface: the ball rolls on the surface and along the edge.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "GapEdge.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SolveFromRandomPlaces.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekConnectComputer.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTorus.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectG2Piece.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Rolls a ball over a surface and along an edge, and checks the blend that it leaves. A test makes
// its floor, faces and edge with the factory of a `Model`, and hands them to `Roll` with a radius
// or a tool. What it gets is a `VekConnect` that has yet to run; `Run`, `Blend` or `RunAndMeasure`
// makes the pieces. Their limits, reports and surfaces are then compared with places worked out by
// hand, with a blend of constant radius, or, in `ExpectRollingOn`, with the ball itself in many
// sections. The model owns the tools that its blends borrow, so it has to outlive them.
struct Model : BlendModel {
  using BlendModel::BlendModel;
  // A merged curve has parameters of its own. Where a test needs the same place on the curve it
  // was made from, it translates by `GetEquivalentParam`, as `HasTheRadiusOfItsOwnPlace` does,
  // rather than using the number as it is.
  VekEdgeCurve* Edge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(curve);
  }
  VekEdgeCurve* Segment(const VekMathPoint& from, const VekMathPoint& to) {
    return Edge(factory->CreateLine(from, to));
  }
  // The blend above the surface. `faces`: those of the edge, which may ask for a side.
  std::unique_ptr<VekConnect> Roll(VekEdgeCurve* edge, VekSurface* surface, double radius,
                                   const std::array<VekPCurve*, 2>& faces = {}, int side = 0) {
    // The radius is wrapped in a constant tool and goes through the other overload, so there is a
    // single place that keeps tools and asks for their interface.
    return Roll(edge, surface, std::make_unique<VekConstantFilletTool>(newest, radius), faces, side);
  }
  std::unique_ptr<VekConnect> Roll(VekEdgeCurve* edge, VekSurface* surface, std::unique_ptr<VekConnectTool> tool,
                                   const std::array<VekPCurve*, 2>& faces = {}, int side = 0) {
    // The tool is stored before anything refers to it. Growth of the vector moves the pointers and
    // not the tools, so a reference that a test took before it gave its tool away, as
    // `MayVaryItsRadiusAlongASpine` does, still holds afterwards.
    tools_.push_back(std::move(tool));
    // The interface is counted apart from the tool. This deleter gives it back by `Release` when
    // `Roll` is left, also if `CreateConnect` throws; the tool itself stays in `tools_`.
    const auto release = [](VekIPGMConnectTool* itf) { itf->Release(); };
    const std::unique_ptr<VekIPGMConnectTool, decltype(release)> itf(static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tools_.back().get(), IID_VekIPGMConnectTool, VekOzmItfKeep)));
    // Both faces get the same `side`, and 0 asks for none. The surface is taken with orientation
    // 1, so the ball lies where its normal points. The blend is created unrun: marks, starts,
    // limits and a point to reach have to be set between this call and `Run`.
    return std::unique_ptr<VekConnect>(CreateConnect(factory, newest, edge, faces[0], 1, side, faces[1], 1, side, 1,
                                                     surface, 1, itf.get(), VekSkillUnrun));
  }

 private:
  // Destroyed with the model. A test that declares its model first and its blend after it gets the
  // right order, since locals are destroyed in reverse.
  std::vector<std::unique_ptr<VekConnectTool>> tools_;  // blends borrow theirs
};

// In every section the ball above the contact on the surface touches the edge, and the blend is a part of it that
// leaves the surface tangentially. A tool whose radius varies tells it by the place of the spine that belongs to the
// section.
void ExpectRollingOn(const BlendPiece& blend, VekEdgeCurve* edge, VekSurface* surface, double radius,
                     const VekVariableFilletTool* tool = nullptr) {
  constexpr int kSections = 50;
  // Distances are judged by the tolerance object of the surface, not by a number of this file, so
  // the check keeps its meaning if the model's resolution changes.
  const double resolution = surface->GetToleranceObject().Resolution();
  VekCrvParam ends[2];
  int orientation;
  // Supports are told by number: 0 is the edge, 1 the surface, and 2 the spine of a varying tool.
  // The walk goes along the contact on the surface, so the limits asked for are those of support
  // 1.
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
  const auto* const guide = static_cast<const VekPCurve*>(blend.piece->GetGuide(1));
  for (int k = 0; k <= kSections; ++k) {
    // With 50 steps there are 51 sections, the first and the last exactly at the ends of the
    // piece. The ends matter most, as there the blend may degenerate or have been cut.
    VekCrvParam onGuide, onEdge;
    onGuide.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSections),
                     guide->GetParamReference());
    // `Report` translates a place on one support into the place of the same section on another.
    // The edge contact is taken from the piece and not searched for, so a report that pairs the
    // wrong places fails the distance checks below.
    blend.piece->Report(1, onGuide, 0, onEdge);
    VekSurParam uv;
    guide->GetSurParam(onGuide, uv);
    VekMathVector normal;
    ASSERT_TRUE(surface->EvalNormal(uv, normal));
    const VekMathPoint contacts[2] = {edge->EvalPoint(onEdge), surface->EvalPoint(uv)};
    // For a varying tool the argument `radius` is overwritten in each section by what the law
    // gives at the section's place on the spine. Callers therefore pass 0 for it.
    if (tool) {
      VekCrvParam onSpine;
      blend.piece->Report(1, onGuide, 2, onSpine);
      radius = tool->GetRadiusFunction()->Eval(onSpine.GetParam());
      // `to` leads from the spine to the ball's centre. In the smooth form the centre has to lie
      // in the normal plane of the spine. In the plain form the spine has to pass through the
      // plane of both contacts and the surface normal, and `across` is the normal of that plane.
      // Either way the product is a distance once `across` has length 1.
      const VekMathVector to = contacts[1] + normal * radius - tool->GetSpine()->EvalPoint(onSpine);
      VekMathVector across = tool->GetContinuityMode() == VekVariableFilletTool::G1
                                 ? tool->GetSpine()->EvalFirstDeriv(onSpine)
                                 : (contacts[0] - contacts[1]) ^ normal;
      across.Normalize();
      EXPECT_NEAR(to * across, 0, resolution) << k;
    }
    // `arm` leads from the edge to the ball's centre, which stands one radius above the contact on
    // the surface. A ball touches an edge if the arm is as long as the radius and at right angles
    // to the edge, and these are the next two checks.
    const VekMathVector arm = contacts[1] + normal * radius - contacts[0], along = edge->EvalFirstDeriv(onEdge);
    EXPECT_NEAR(arm.Norm(), radius, resolution) << k;
    EXPECT_NEAR(arm * along / along.Norm(), 0, resolution) << k;
    if (!tool) {
      // Contact directions are unit vectors from the centre to the contact. Toward the surface
      // that is the reversed normal, toward the edge the reversed arm divided by the radius. Both
      // errors are added up, hence twice the resolution.
      VekMathVector toSurface, toEdge;
      EXPECT_EQ(blend.piece->GetContactDirection(0, onEdge, toEdge), 0);
      EXPECT_EQ(blend.piece->GetContactDirection(1, onGuide, toSurface), 0);
      EXPECT_LT((toSurface + normal).Norm() + (toEdge * radius + arm).Norm(), 2 * resolution) << k;
    }
    for (const int i : {0, 1}) {
      VekSurParam onBlend;
      // Both contacts have to be found again on the blend's own surface, not only on the curves.
      // Otherwise a surface that is fitted badly between good guides would pass.
      ASSERT_TRUE(blend.surface->InvertPoint(contacts[i], onBlend)) << i << " at " << k;
      EXPECT_LE(blend.surface->EvalPoint(onBlend).DistanceTo(contacts[i]), resolution);
      VekMathVector own;
      // Normals are compared at the contact on the surface alone, since the blend isn't tangent to
      // anything at the edge. The end sections are left out, as is any place where the blend has
      // no normal.
      if (i == 0 || k == 0 || k == kSections || !blend.surface->EvalNormal(onBlend, own)) continue;
      EXPECT_GT(own * normal * blend.orientation, 1 - 1e-6) << k;
    }
  }
}

}  // namespace

TEST(RollingEdge, FollowsLinesAndCirclesAbovePlanes) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // The ring has a radius of 30 and the ball one of 10, so the ball fits inside it, too, and the
  // ring has its two blends as a line does.
  VekEdgeCurve* const circle = model.Edge(model.factory->CreateCircle(
      30, VekMathPlane(VekMathPoint(0, 0, 8), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI));
  // The centre of the ball is 10 above the floor, so it reaches an edge up to a height of about
  // 20. The third segment climbs from 8 to 28 and leaves that reach on its way, which shortens its
  // blends but leaves one on each side.
  for (VekEdgeCurve* const edge : {model.Segment({-50, 0, 8}, {50, 0, 8}), model.Segment({-50, 0, 4}, {50, 0, 14}),
                                   model.Segment({-50, 0, 8}, {50, 0, 28}), circle}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, floor, 10));
    ASSERT_EQ(blends.size(), 2u);  // on both sides of the edge
    for (const BlendPiece& blend : blends) {
      ExpectRollingOn(blend, edge, floor, 10);
      for (const VekGeometry* const border : blend.borders) EXPECT_NE(border, nullptr);
    }
  }
  // At a height of 28 the edge is 18 above the centre of a ball with radius 10, so there is no
  // contact at all and the answer is empty, not an error.
  EXPECT_TRUE(model.Blend(model.Roll(model.Segment({-50, 0, 28}, {50, 0, 28}), floor, 10)).empty());
}

// The wall below the edge leans away more and more: where it is tangent to the ball, this rolls over the edge.
TEST(RollingEdge, EndsWhereTheBallRollsOntoAFace) {
  // At a place u along the edge the wall goes from (0, 8) down to (8 * lean(u), 0) in the section.
  // The lean runs from -0.36 over 0 at u = 0.3 to 0.84, so the wall is tangent to the ball once on
  // either side of the edge.
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const top = model.Plane({0, 0, 8}, {1, 0, 8}, {0, 1, 8}, -50, -50, 0, 50);
  const auto lean = [](double u) { return (u - 0.3) * 1.2; };  // the tangent of the wall's angle
  VekSurface* const wall = MakeSplineSurface(
      model.factory, [&](double u, double v) { return VekMathPoint(lean(u) * 8 * v, -50 + 100 * u, 8 - 8 * v); }, 100,
      8);
  VekPLine* const onTop = model.factory->CreatePLine(top->CreateParam(0, -50), top->CreateParam(0, 50), top);
  VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(100, 0), wall);
  VekEdgeCurve* const edge = model.Edge(onTop);
  // The edge takes both curves, of the top and of the wall, within 1e-3. Their order in the
  // argument of `Roll` below counts: it gives the numbers by which `IsTangentToEdgeFace` is asked,
  // 0 for the top and 1 for the wall.
  static_cast<VekMergedCurve*>(edge)->MergeCurve(onTop, onTop->GetLimits(), onWall, onWall->GetLimits(), nullptr, 1e-3);

  // The ball stands 2 below the edge: there the wall's normal leads to its centre when it is as steep.
  constexpr double kRadius = 6;
  // From the edge the centre is 2 down and sqrt(36 - 4) = 5.657 aside. The arm is at right angles
  // to the wall if the lean is 2 / 5.657 = 0.354 in size. By `lean` that is at u = 0.005 and u =
  // 0.595, which is y = -49.5 and y = 9.5.
  const double steep = 2 / std::sqrt(kRadius * kRadius - 4);
  std::vector<double> ends;
  double length = 0;
  for (const BlendPiece& blend : model.Blend(model.Roll(edge, floor, kRadius, {onTop, onWall}))) {
    ExpectRollingOn(blend, edge, floor, kRadius);
    VekCrvParam at[2];
    int orientation, codes[2];
    blend.piece->GetSupportCurveLimits(at[0], at[1], orientation, 0);
    blend.piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
    length += edge->EvalPoint(at[0]).DistanceTo(edge->EvalPoint(at[1]));
    for (const int i : {0, 1}) {
      // Code 32 marks an end at which the ball has come onto a face of the edge, and 1 an ordinary
      // end at the border. The heights of the edge don't change, so the two places differ in y
      // alone.
      if (codes[i] == 32) ends.push_back(edge->EvalPoint(at[i]).GetY());
      // There it touches the wall, and nowhere else; it never touches the top.
      bool touchesTop, touchesWall;
      EXPECT_EQ(blend.piece->IsTangentToEdgeFace(0, 0, at[i], 0, touchesTop), 0);
      EXPECT_EQ(blend.piece->IsTangentToEdgeFace(1, 0, at[i], 0, touchesWall), 0);
      EXPECT_FALSE(touchesTop);
      EXPECT_EQ(codes[i], touchesWall ? 32 : 1);
    }
  }
  // The edge is 100 long and has two sides. The total shows that each blend is cut at the tangent
  // place and goes on behind it, and that nothing is lost between.
  EXPECT_NEAR(length, 200, 1e-2);  // on both sides, with the short stretches behind these ends
  // Without this check a result with no end of code 32 would pass, because the loop after it would
  // have nothing to look at.
  ASSERT_FALSE(ends.empty());
  for (const double y : ends) EXPECT_NEAR(std::fabs(lean((y + 50) / 100)), steep, 1e-4);
}

// The lower edge of a slab rises out of the ball's reach. There the blends of both sides meet right below the edge.
TEST(RollingEdge, KeepsToTheWantedSideOfItsEdge) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // Wall and slab share the line through (0, 0, 7.5) that rises by 9 on 80. The wall stands at
  // right angles to it and the slab goes off toward negative y. A ball of radius 5 reaches about
  // 10 high, so the edge leaves its reach some 22 behind the middle.
  VekSurface* const wall = model.Plane({0, 0, 7.5}, {80, 0, 16.5}, {-9, 0, 87.5}, -42, 0, 42, 30);
  VekSurface* const under = model.Plane({0, 0, 7.5}, {80, 0, 16.5}, {0, -1, 7.5}, -42, -30, 42, 0);
  VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(-40, 0), wall->CreateParam(40, 0), wall);
  VekPLine* const onSlab = model.factory->CreatePLine(under->CreateParam(-40, 0), under->CreateParam(40, 0), under);
  VekEdgeCurve* const edge = model.Edge(onWall);
  static_cast<VekMergedCurve*>(edge)->MergeCurve(onWall, onWall->GetLimits(), onSlab, onSlab->GetLimits(), nullptr,
                                                 1e-3);
  for (const int side : {1, -1}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, floor, 5, {onWall, onSlab}, side));
    EXPECT_EQ(blends.size(), 2u);  // beside the wall, and below the slab
    for (const BlendPiece& blend : blends) {
      // The sign of y at the middle of the contact on the floor tells on which side of the edge a
      // blend lies. The middle is used because near the place where both sides meet y goes to 0.
      VekCrvParam middle;
      middle.SetParam(0.5, blend.piece->GetGuide(1)->GetLimits());
      EXPECT_GT(blend.piece->GetGuide(1)->EvalPoint(middle).GetY() * side, 0);
    }
  }
}

// The upper edge of a wall rises out of the ball's reach. There the blends of both sides meet, and only one is wanted.
TEST(RollingEdge, EndsWhereItMeetsThatOfTheOtherSide) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const VekMathPoint ends[] = {{-40, 0, 3}, {40, 0, 12}};
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -50, 0, 50, 20);
  VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(-40, 3), wall->CreateParam(40, 12), wall);
  // The spine lies on the edge from end to end, and the mapping takes its parameter to 0..1. So
  // the varying radius is 4 at the low end and 5 at the high end.
  VekCurve* const spine = model.factory->CreateLine(ends[0], ends[1]);
  VekLaw* const mapping = model.factory->CreateLinearLaw(0, 0, spine->GetLimits().GetHighParam(), 1);
  for (const int side : {1, -1})
    for (const bool isVarying : {false, true}) {
      std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(model.newest, 5);
      if (isVarying)
        tool = std::make_unique<VekVariableFilletTool>(model.newest, spine, model.factory->CreateLinearLaw(0, 4, 1, 5),
                                                       mapping);
      const std::vector<BlendPiece> blends =
          model.Blend(model.Roll(model.Edge(onWall), floor, std::move(tool), {onWall, nullptr}, side));
      // The wall is upright, so the ball touches it where the edge is as high as its centre. With
      // the constant radius 5 that is at x = -22.2. With the varying one 4 + t = 3 + 9t gives t =
      // 1/8, which is x = -30. At that place the one blend is split into two.
      EXPECT_EQ(blends.size(), 2) << side << isVarying;  // before and behind the place where the ball touches the wall
      for (const BlendPiece& blend : blends) {
        VekCrvParam middle;
        middle.SetParam(0.5, blend.piece->GetGuide(1)->GetLimits());
        EXPECT_GT(blend.piece->GetGuide(1)->EvalPoint(middle).GetY() * side, 0) << isVarying;
      }
    }
}

// A start that the caller gives counts more than the side: the blend through it is made. The wall's upper edge is
// level, or leaves the ball's reach, where the blends of both sides meet.
TEST(RollingEdge, PassesThroughAGivenStartOnEitherSide) {
  constexpr double kRadius = 5, kHeight = 4;  // of the edge, beside the start
  for (const double slope : {0., 0.2})
    for (const int side : {1, -1}) {
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
      VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -50, -20, 50, 20);
      // The edge passes through (0, 0, 4) whatever its slope is, so the start below can be worked
      // out for that one point. With the slope 0.2 it runs from a height of -4 to one of 12 and
      // leaves the ball's reach above 10.
      VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(-40, kHeight - 40 * slope),
                                                          wall->CreateParam(40, kHeight + 40 * slope), wall);
      VekEdgeCurve* const edge = model.Edge(onWall);
      VekCrvParam there;
      ASSERT_TRUE(edge->InvertPoint(VekMathPoint(0, 0, kHeight), there));
      // The centre is 1 above the edge point. At right angles to an edge of slope s it has to
      // stand s lower along x, here 0 or -0.2. What remains of the radius is the distance aside:
      // sqrt(25 - 1) = 4.899, or sqrt(25 - 1 - 0.04) = 4.895.
      const double up = kRadius - kHeight, along = -up * slope;
      const double contacts[] = {there.GetParam(), along,
                                 side * std::sqrt(kRadius * kRadius - up * up - along * along)};
      // A start has as many numbers as there are unknowns: the place on the edge, then u and v on
      // the floor, which are x and y for this plane.
      VekMathSetOfPointsND start(3);
      start.AddPoint(contacts);
      // The side asked for is 1 in all cases, while the start lies on `side`. For -1 the two
      // contradict each other, and the blend through the start has to be there nevertheless.
      const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, kRadius, {onWall, nullptr}, 1);
      blend->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
      blend->Run();
      bool isThere = false;
      for (blend->Beginning(); blend->Next();) {
        const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
        VekCrvParam middle;
        middle.SetParam(0.5, contact->GetLimits());
        isThere = isThere || contact->EvalPoint(middle).GetY() * side > 0;
      }
      EXPECT_TRUE(isThere) << slope << " " << side;
      // Where start and wanted side agree there is one blend and no more. For the other side the
      // count is left open; only the blend through the start is asked for.
      if (side == 1) {
        EXPECT_EQ(blend->GetNumberOfResults(), 1) << slope;
      }
    }
}

// A leaning wall below an edge that rises: just before its end the ball touches the wall, and goes on on its other
// side.
TEST(RollingEdge, IsWholeWhereItTouchesAFaceBesideTheEndOfItsEdge) {
  constexpr double kRadius = 10, kRise = 0.02;
  for (const double behind : {0.2, 0.5, 1., 2.})  // of the edge
    for (const bool isReversed : {false, true}) {
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
      // At a height of 7 the centre is 3 above the edge and sqrt(140 - 49) = 9.539 aside. The wall
      // goes down by 1 and aside by 3 / 9.539, which is at right angles to that arm. The edge
      // reaches this height just `behind` before its end, so the ball touches the wall there.
      const double high = 7 + kRise * behind, aside = std::sqrt(2 * kRadius * 7 - 7 * 7);
      const VekMathPoint from(-50, 0, high - 100 * kRise), to(50, 0, high);
      VekSurface* const wall = model.Plane(from, from + (to - from) / (to - from).Norm(),
                                           from + VekMathVector(0, (kRadius - 7) / aside, -1), -10, 0, 110, 5);
      // The ends are inverted on the wall instead of being written down, so that the curve can run
      // either way along the same edge. The answer must not depend on that direction.
      VekSurParam ends[2];
      ASSERT_TRUE(wall->InvertPoint(isReversed ? to : from, ends[0]) &&
                  wall->InvertPoint(isReversed ? from : to, ends[1]));
      VekPLine* const onWall = model.factory->CreatePLine(ends[0], ends[1], wall);
      const std::vector<double> answer =
          RunAndMeasure(*model.Roll(model.Edge(onWall), floor, kRadius, {onWall, nullptr}), 1);
      // One side of the edge has a single blend. On the side to which the wall leans the blend is
      // split where the ball touches the wall, which makes three. The length is still that of both
      // sides, so even the last piece, as short as 0.2, has to be there.
      EXPECT_EQ(answer[0], 3) << behind << isReversed;
      EXPECT_NEAR(answer[1], 2 * (to - from).Norm(), 1e-2) << behind << isReversed;
    }
}

// An edge that pierces a ball: on its way the blend rolls over both faces, and it goes round both tips to the other
// side.
TEST(RollingEdge, IsWholeBehindItsFacesAndOnTheWantedSide) {
  Model model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis({}, z, x, y), 20);
  const VekMathPoint from(-8, -40, 15), to(-8, 40, 16);
  VekPCurve* faces[2];
  // The faces go up from the edge at 75 and 135 degrees in the plane across it. The planes begin
  // at the edge and are 10 wide, and each gives one curve of the merged edge.
  for (const int i : {0, 1}) {
    const double angle = (i == 0 ? 75 : 135) * VekPI / 180;
    VekSurface* const face = model.Plane(from, from + (to - from) / (to - from).Norm(),
                                         from + VekMathVector(-std::cos(angle), 0, std::sin(angle)), 0, 0, 100, 10);
    VekSurParam ends[2];
    ASSERT_TRUE(face->InvertPoint(from, ends[0]) && face->InvertPoint(to, ends[1]));
    faces[i] = model.factory->CreatePLine(ends[0], ends[1], face);
  }
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(faces[0], faces[1]);
  const VekCrvLimits on = edge->GetLimits();
  for (const bool isVariable : {false, true}) {
    // Gives the length of the blends along the edge. Each call needs a tool of its own because
    // `Roll` keeps the one it gets. The varying tool has the edge itself as its spine and a law
    // from 2 to 2, so it has to give the same lengths as the constant one.
    const auto measure = [&](const std::array<VekPCurve*, 2>& onFaces, int side) {
      std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(model.newest, 2);
      if (isVariable)
        tool = std::make_unique<VekVariableFilletTool>(
            model.newest, edge, model.factory->CreateLinearLaw(0, 2, 1, 2),
            model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      return RunAndMeasure(*model.Roll(edge, ball, std::move(tool), onFaces, side), 1)[1];
    };
    // Without faces there is no side and nothing to touch, so this length is the reference. With
    // both faces and no wanted side it has to stay the same, however the blends are split.
    const double whole = measure({}, 0);
    EXPECT_NEAR(measure({faces[0], faces[1]}, 0), whole, 1e-2) << isVariable;
    // The halves show that no part is told on both sides or on none, also where a blend goes round
    // a tip to the other side.
    for (const int side : {1, -1}) EXPECT_NEAR(measure({faces[0], faces[1]}, side), whole / 2, 1e-2) << isVariable;
  }
}

// The edge of a block passes a pipe at hardly less than the ball's radius: only for a short way the ball is beyond the
// edge, and hardly so.
TEST(RollingEdge, IsWholeWhereItHardlyRollsOntoAFace) {
  Model model;
  VekSurface* const pipe =
      model.factory->CreateCylinder(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10, -50, 50, 0, Vek2PI);
  const VekMathPoint from(-40, 12, 0), to(40, 18, 0);
  VekPCurve* faces[2];
  // One face goes straight down from the edge and the other goes away from the pipe, like two
  // faces of a block. The planes begin at the edge, so the ball is beyond a face as soon as its
  // contact would fall on the other side of that border.
  for (const int i : {0, 1}) {
    VekSurface* const face =
        model.Plane(from, from + (to - from) / (to - from).Norm(),
                    from + (i == 0 ? VekMathVector(0, 0, -1) : VekMathVector(0, 1, 0)), 0, 0, 90, 30);
    VekSurParam ends[2];
    ASSERT_TRUE(face->InvertPoint(from, ends[0]) && face->InvertPoint(to, ends[1]));
    faces[i] = model.factory->CreatePLine(ends[0], ends[1], face);
  }
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(faces[0], faces[1]);
  // Measures along the edge, as in the test before. The reference has no faces; a stretch that is
  // dropped or counted twice where the ball is hardly beyond the edge shows up as a difference to
  // it.
  const auto measure = [&](const std::array<VekPCurve*, 2>& onFaces, int side) {
    return RunAndMeasure(*model.Roll(edge, pipe, 5, onFaces, side), 1)[1];
  };
  const double whole = measure({}, 0);
  EXPECT_NEAR(measure({faces[0], faces[1]}, 0), whole, 1e-2);
  for (const int side : {1, -1}) EXPECT_NEAR(measure({faces[0], faces[1]}, side), whole / 2, 1e-2) << side;
}

// As high as the edge, it is tangent to an upright wall there: that is the fillet between floor and wall.
TEST(RollingEdge, LeavesABallThatTouchesAFaceToThatFace) {
  for (const double radius : {7., 8., 9.}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -50, 0, 50, 8);
    VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(-50, 8), wall->CreateParam(50, 8), wall);
    const auto blends = model.Blend(model.Roll(model.Edge(onWall), floor, radius, {onWall, nullptr}));
    // The wall is 8 high. With a radius of 8 the centre is level with the edge, and the ball is
    // tangent to the wall right there. A radius of 7 or 9 puts the centre 1 below or above the
    // edge, so the ball keeps to the edge and has its two blends.
    EXPECT_EQ(blends.size(), radius == 8 ? 0u : 2u) << radius;
    // Of old it belonged to both, above planes for longer than above other surfaces.
    VekSurface* const flat = MakeSplineSurface(
        model.factory, [](double u, double v) { return VekMathPoint(200 * u - 100, 200 * v - 100, 0); }, 200, 200, 4,
        4);
    // The table holds what results of older levels have to look like. The same flat floor, once as
    // a plane and once as a free-form surface, answers differently at the same level for a radius
    // of 8. Callers may depend on those counts, so none of these rows may be brought into line
    // with the newest level.
    const struct {
      VekSurface* surface;
      int level;
      size_t count;
    } cases[] = {{floor, 0, 2},
                 {floor, VekOzmVersionLevel_RollingEdge_MultiConstraints, 2},
                 {flat, VekOzmVersionLevel_RollingEdge_MultiConstraints, radius == 8 ? 0u : 2u}};
    for (const auto& [surface, level, count] : cases) {
      // The level is set on the configuration of the model, and it stays there until it is set
      // again. That is why the check at the newest level comes before this loop, and why each
      // radius has a new model.
      VekSetOzmLevel(model.newest, level);
      EXPECT_EQ(model.Blend(model.Roll(model.Edge(onWall), surface, radius, {onWall, nullptr})).size(), count)
          << radius << " " << level;
    }
  }
}

TEST(RollingEdge, RunsOnBeyondMarkedEdgesAndSurfaces) {
  for (const int marked : {0, 1}) {
    Model model;
    // In each case the marked support is the short one, with a half length of 30 against 80. If
    // the mark went to the other one, the blend would be 60 long and not 160.
    const double edgeEnd = marked == 0 ? 30 : 80, floorEnd = marked == 0 ? 80 : 30;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -floorEnd, -floorEnd, floorEnd, floorEnd);
    VekEdgeCurve* const edge = model.Segment({-edgeEnd, 0, 8}, {edgeEnd, 0, 8});
    std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, 10);
    blend->MarkSupport(marked);
    const std::vector<BlendPiece> blends = model.Blend(std::move(blend));
    ASSERT_EQ(blends.size(), 2u);
    for (const BlendPiece& piece : blends) {
      // This check also evaluates the edge or the floor beyond its own limits, since the contacts
      // there lie on what continues it.
      ExpectRollingOn(piece, edge, floor, 10);
      VekCrvParam ends[2];
      int orientation;
      piece.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      EXPECT_NEAR(edge->EvalPoint(ends[0]).DistanceTo(edge->EvalPoint(ends[1])), 160, 1e-6) << marked;
    }
  }
}

TEST(RollingEdge, RunsOnFreeFormSurfacesAndFromGivenStarts) {
  Model model;
  VekSurface* const hills = model.Hills();
  VekEdgeCurve* const edge = model.Segment({5, 45, 9}, {95, 60, 7});
  const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, hills, 12));
  ASSERT_GE(blends.size(), 2u);
  for (const BlendPiece& blend : blends) ExpectRollingOn(blend, edge, hills, 12);

  // A rough start is brought onto one of them, and the blend through it is made.
  for (const int kept : {0, -1}) {
    const std::unique_ptr<VekConnect> other = model.Roll(edge, hills, 12);
    const double middle = edge->GetLimits().GetLowParam() + 45;
    double start[3] = {middle, 52, 62}, param = 0;
    uchar isUnmoved = 1;
    ASSERT_TRUE(other->ReportInit(nullptr, kept, start, param, isUnmoved, nullptr));
    EXPECT_EQ(isUnmoved, 0);
    EXPECT_EQ(start[0] == middle, kept == 0);
    other->Run();
    ASSERT_EQ(other->GetNumberOfResults(), 1);
    // The start was changed in place by the first call, so it is now a solution, and the same call
    // has to leave it unmoved.
    EXPECT_TRUE(other->ReportInit(nullptr, -1, start, param, isUnmoved, nullptr));
    EXPECT_EQ(isUnmoved, 1);
  }
}

// The floor ends before the edge, or the edge before the floor: what is marked goes on.
TEST(RollingEdge, RunsOnOverMarkedSupports) {
  for (const int marked : {-1, 0, 1}) {
    Model model;
    // The three cases differ in what is short. For 0 the edge ends at x = 10 and is marked. For 1
    // and -1 the floor ends there, and only for 1 it is marked. So a blend ends at 50 if what is
    // short was marked, and at 10 if nothing was.
    const double width = marked == 0 ? 100 : 60;
    VekSurface* const floor = MakeSplineSurface(
        model.factory, [&](double u, double v) { return VekMathPoint(width * u - 50, 100 * v - 50, 0); }, width, 100);
    VekCurve* const line =
        model.factory->CreateLine(VekMathPoint(-50, 0, 8), VekMathPoint(marked == 0 ? 10 : 50, 0, 8));
    const std::unique_ptr<VekConnect> blend = model.Roll(model.Edge(line), floor, 10);
    if (marked >= 0) blend->MarkSupport(marked);
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), 2);
    for (blend->Beginning(); blend->Next();) {
      VekCrvParam ends[2];
      int orientation;
      blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      EXPECT_NEAR(blend->GetPiece()->GetGuide(0)->EvalPoint(ends[1]).GetX(), marked < 0 ? 10 : 50, 1e-3) << marked;
    }
  }
}

TEST(RollingEdge, MayVaryItsRadiusAlongASpine) {
  Model model;
  VekSurface* const hills = model.Hills();
  VekEdgeCurve* const edge = model.Segment({5, 45, 9}, {95, 60, 7});
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-20, 40, 5), VekMathPoint(120, 55, 5));
  const VekCrvLimits on = spine->GetLimits();
  for (const auto mode : {VekVariableFilletTool::Plain, VekVariableFilletTool::G1}) {
    // Made anew for each blend, since the model takes over the tool it is given. The law goes from
    // 10 to 18, over a spine that begins before the edge and ends behind it.
    const auto makeTool = [&] {
      auto tool = std::make_unique<VekVariableFilletTool>(
          model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, 18),
          model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      tool->SetContinuityMode(mode);
      return tool;
    };
    auto tool = makeTool();
    // Taken before the move below; the model then owns the tool, and `ExpectRollingOn` reads
    // radius, spine and mode from it.
    const VekVariableFilletTool& fillet = *tool;
    const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, hills, std::move(tool)));
    ASSERT_GE(blends.size(), 2u);
    for (const BlendPiece& blend : blends) {
      ExpectRollingOn(blend, edge, hills, 0, &fillet);
      VekCrvParam onSpine[2], onEdge[2], expected[2];
      int orientation;
      blend.piece->GetSpineLimits(onSpine[0], onSpine[1]);
      blend.piece->GetSupportCurveLimits(onEdge[0], onEdge[1], orientation, 0);
      // The limits on the spine follow the direction of the blend, those on the edge the direction
      // of the edge. Where the blend runs against the edge, orientation is negative and the two
      // have to be swapped before they are compared.
      for (const int i : {0, 1}) blend.piece->Report(0, onEdge[orientation < 0 ? 1 - i : i], 2, expected[i]);
      for (const int i : {0, 1}) EXPECT_NEAR(onSpine[i].GetParam(), expected[i].GetParam(), 1e-3) << i;

      // A start that is told by its contacts alone leads along the same blend.
      VekCrvParam middle, onHills;
      middle.SetParam(0.5, VekCrvLimits(onEdge[0], onEdge[1]));
      blend.piece->Report(0, middle, 1, onHills);
      VekSurParam place;
      static_cast<const VekPCurve*>(blend.piece->GetGuide(1))->GetSurParam(onHills, place);
      // A varying tool has a fourth unknown, the place on the spine. It is left out of this start
      // on purpose, so the blend has to find it from the contacts before it can march.
      const double contacts[3] = {middle.GetParam(), place.GetParamU(), place.GetParamV()};
      VekMathSetOfPointsND start(3);
      start.AddPoint(contacts);
      const std::unique_ptr<VekConnect> other = model.Roll(edge, hills, makeTool());
      other->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
      other->Run();
      EXPECT_EQ(other->GetNumberOfResults(), 1);
    }
  }
}

// Whoever asked for a part first and then for all of it gets borders as long as the surface, and none beyond.
TEST(RollingEdge, HasItsBordersOnTheSurfaceThatIsThere) {
  Model model;
  VekSurface* const hills = model.Hills();
  VekEdgeCurve* const edge = model.Segment({5, 45, 9}, {95, 60, 7});
  const std::unique_ptr<VekConnect> blend = model.Roll(edge, hills, 12);
  blend->Run();
  blend->Beginning();
  ASSERT_TRUE(blend->Next());
  VekConnectPieceCx2& piece = *blend->GetPiece();
  VekCrvParam ends[2], part[2];
  int orientation;
  piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  const VekCrvLimits whole(ends[0], ends[1]);
  // The part is the middle fifth of the way. It is asked for first, and the whole after it from
  // the same piece, so nothing of the first answer may be kept that is too short for the second,
  // and nothing may be longer than the surface.
  part[0].SetParam(0.4, whole), part[1].SetParam(0.6, whole);
  for (const VekCrvParam* const asked : {part, ends}) {
    BlendPiece made{&piece, nullptr, 0, {}};
    piece.CreateSurface(made.surface, made.orientation, asked[0], asked[1], 0, 15, made.borders.data());
    const VekSurface* const supports[] = {nullptr, hills};
    for (const size_t i : {0, 1, 2, 3}) {
      const auto* const border = dynamic_cast<const VekCurve*>(made.borders[i]);
      ASSERT_NE(border, nullptr) << i;
      for (const double ratio : {0., 0.3, 1.}) {
        // Borders 0 and 1 are the contacts on edge and floor, 2 and 3 the sections at the ends.
        // All four have to lie on the blend, and the first two on their support as well.
        VekCrvParam at, onEdge;
        VekSurParam place;
        at.SetParam(ratio, border->GetLimits());
        const VekMathPoint point = border->EvalPoint(at);
        EXPECT_TRUE(made.surface->InvertPoint(point, place)) << i << " at " << ratio;
        if (i < 2) {
          EXPECT_TRUE(supports[i] ? supports[i]->InvertPoint(point, place) : edge->InvertPoint(point, onEdge)) << i;
        }
      }
    }
  }
}

// The edge is the spine, too: no blend takes its radius from another place of it. Where a line meets the axis of a
// post, the sections in the plane of both hold the whole line; and those above a floor pass an ellipse twice.
TEST(RollingEdge, HasTheRadiusOfItsOwnPlace) {
  Model model;
  VekSurface* const surfaces[] = {model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, 0, Vek2PI),
                                  model.Plane({0, 0, -6}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100)};
  VekCurve* const spines[] = {model.factory->CreateLine(VekMathPoint(-50, 0, 0), VekMathPoint(50, 0, 0)),
                              model.factory->CreateEllipse(60, 30, VekMathPlane(), 0.2, 6)};
  for (const int i : {0, 1}) {
    VekEdgeCurve* const edge = model.Edge(spines[i]);
    const VekCrvLimits on = spines[i]->GetLimits();
    const std::vector<BlendPiece> blends =
        model.Blend(model.Roll(edge, surfaces[i],
                               std::make_unique<VekVariableFilletTool>(
                                   model.newest, spines[i], model.factory->CreateLinearLaw(0, 10, 1, 20),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1))));
    EXPECT_FALSE(blends.empty()) << i;
    for (const BlendPiece& blend : blends) {
      VekCrvParam ends[2], there;
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      const VekCrvParam middle = edge->CreateParam(0.5 * (ends[0].GetParam() + ends[1].GetParam()));
      // The middle is a parameter of the edge, but the law is defined over the spine. Though both
      // are the same curve, the place is translated first, and only then made a part of the spine.
      // Half way along it the radius has to be 15.
      edge->GetEquivalentParam(middle, edge, spines[i], there);
      double radius;
      blend.piece->GetFilletRadius(0, middle, radius);
      const double part = (there.GetParam() - on.GetLowParam()) / (on.GetHighParam() - on.GetLowParam());
      EXPECT_NEAR(radius, std::lerp(10, 20, part), 1e-3) << i;
    }
  }
}

// The limits of the spine may leave a short part of a long edge. The spine may run against the edge.
TEST(RollingEdge, IsFoundOnAShortPartOfItsOwnSpine) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -150, -100, 150, 100);
  const VekMathPoint ends[2] = {{-100, 0, 8}, {100, 0, 8}};
  VekEdgeCurve* const edge = model.Segment(ends[0], ends[1]);
  for (const bool isReversed : {false, true})
    for (const auto form : {VekVariableFilletTool::Plain, VekVariableFilletTool::G1})
      for (const double from : {0.07, 0.31, 0.77}) {
        VekCurve* const spine = model.factory->CreateLine(ends[isReversed], ends[!isReversed]);
        const VekCrvLimits on = spine->GetLimits();
        auto tool = std::make_unique<VekVariableFilletTool>(
            model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, 12),
            model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
        tool->SetContinuityMode(form);
        const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, std::move(tool));
        // The window on the spine is 1 long on a curve of 200, so a search that samples the edge
        // coarsely would step over it. It is set by `SetSupportLimits` with the number 2, which
        // stands for the spine.
        const double low = std::lerp(on.GetLowParam(), on.GetHighParam(), from);
        blend->SetSupportLimits(2, VekCrvLimits(low, low + 1, spine->GetParamReference()));
        const std::vector<double> answer = RunAndMeasure(*blend, 1);
        // One blend on each side, each as long as the window, gives 2 blends with a length of 2 in
        // all, for either direction of the spine and in both forms.
        EXPECT_EQ(answer[0], 2) << isReversed << form << " at " << from;
        EXPECT_NEAR(answer[1], 2, 1e-2) << isReversed << form << " at " << from;
      }
}

// A spine that crosses where the normals of an ellipse meet: the section runs back along it near both tips.
TEST(RollingEdge, RunsOneWayAlongItsSpine) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, -8}, {1, 0, -8}, {0, 1, -8}, -100, -100, 100, 100);
  VekEdgeCurve* const edge = model.Edge(model.factory->CreateEllipse(60, 30, VekMathPlane(), 0.2, VekPI - 0.2));
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-60, -10, 0), VekMathPoint(60, -10, 0));
  const VekCrvLimits on = spine->GetLimits();
  const std::vector<BlendPiece> blends =
      model.Blend(model.Roll(edge, floor,
                             std::make_unique<VekVariableFilletTool>(
                                 model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, 12),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1))));
  // The turns at both tips cut the arc into three stretches, and each has a blend on both sides.
  EXPECT_EQ(blends.size(), 6);
  for (const BlendPiece& blend : blends) {
    EXPECT_NE(blend.piece->GetContactOrientation(2), 0);
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    // At (60 cos t, 30 sin t) the normal of the ellipse crosses the line y = -10 at x = cos t *
    // (45 - 5 / sin t). This turns back where its derivative, 5 / sin^2 t - 45 sin t, is 0. So sin
    // t is the cube root of 1/9, or 0.481, and the turn lies at y = 14.4.
    const double turn = 30 * std::cbrt(1. / 9);
    // Each piece needs at least one end at a turn. The outer pieces have their other end at an end
    // of the arc, which is why the nearer of both ends is taken.
    EXPECT_NEAR(
        std::min(std::fabs(edge->EvalPoint(ends[0]).GetY() - turn), std::fabs(edge->EvalPoint(ends[1]).GetY() - turn)),
        0, 1e-3);
  }
}

// An edge that dips to the floor: on either side the ball rolls down, and up again until it hangs on the edge. There,
// in the plane of edge and spine, balls of any radius would do.
TEST(RollingEdge, EndsWhereTheBallHangsOnTheEdge) {
  struct {
    double length, lowest, bend, largest;  // of the edge, and the largest radius
  } const dips[] = {{60, 7, 0.1, 5}, {120, 2, 0.3, 6}, {160, 7, 0.05, 5}, {200, 1, 0.2, 5}};
  for (const auto& dip : dips) {
    Model model;
    const VekMathVector x(0.8, 0.6, 0), z(0, 0, 1);
    const double half = dip.length / 2, high = dip.bend * half * half;
    const auto at = [&](double along, double height) { return VekMathPoint() + x * along + z * height; };
    VekSurface* const floor = model.Plane({0, 0, 0}, {0.8, 0.6, 0}, {-0.6, 0.8, 0}, -half, -half, half, half);
    // With the middle pole as far below the lowest point as the outer ones are above it, the curve
    // is the parabola lowest + bend * s^2 over the way s. For the first row that is 7 in the
    // middle and 97 at the ends, far out of reach of a ball with radius 5.
    VekMathSetOfPoints poles(3);
    poles.Set(0, at(-half, dip.lowest + high)), poles.Set(1, at(0, dip.lowest - high)),
        poles.Set(2, at(half, dip.lowest + high));
    VekEdgeCurve* const edge =
        model.Edge(model.factory->CreateNurbsCurve(MakeKnots(2, {0, dip.length}), 0, poles, nullptr));
    // The spine lies on the floor right below the edge, so both are in one upright plane and the
    // blends of both sides mirror each other. Hence the lengths are compared with each other and
    // not with a number. The oblique direction keeps the plane from being one of the axes.
    VekCurve* const spine = model.factory->CreateLine(at(-half, 0), at(half, 0));
    const VekCrvLimits on = spine->GetLimits();
    const std::unique_ptr<VekConnect> blend =
        model.Roll(edge, floor,
                   std::make_unique<VekVariableFilletTool>(
                       model.newest, spine, model.factory->CreateLinearLaw(0, 4, 1, dip.largest),
                       model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1)));
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), 2);
    double lengths[2];
    for (double& length : lengths) {
      blend->Next();
      VekCrvParam ends[2];
      int orientation;
      blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      length = ends[1].GetParam() - ends[0].GetParam();
    }
    EXPECT_NEAR(lengths[0], lengths[1], 1e-2) << dip.length;
  }
}

// A steep edge through a wide floor that lies aslant: the ball rolls round it on either side.
TEST(RollingEdge, GoesRoundASteepEdge) {
  Model model;
  // Both vectors have length 1 and are at right angles, since 4 - 2 - 2 = 0, so x, y and z are the
  // axes of the tilted floor. In these axes the edge starts 30 below the floor and ends 50 above
  // it, and it pierces the floor at x = 9, where the radius is 5.1.
  const VekMathVector x = VekMathVector(2, -2, 1) / 3, y = VekMathVector(2, 1, -2) / 3, z = x ^ y;
  const VekMathPoint origin;
  VekSurface* const floor = model.Plane(origin, origin + x, origin + y, -100, -100, 100, 100);
  VekCurve* const line = model.factory->CreateLine(origin - z * 30, origin + x * 24 + z * 50);
  const VekCrvLimits on = line->GetLimits();
  const std::unique_ptr<VekConnect> blend =
      model.Roll(model.Edge(line), floor,
                 std::make_unique<VekVariableFilletTool>(
                     model.newest, line, model.factory->CreateLinearLaw(0, 4, 1, 7),
                     model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1)));
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2);
}

// With a constant law it is the constant one, along a ring, too, which every section passes twice.
TEST(RollingEdge, VariesAsItsLawDoes) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const VekMathPlane ground(VekMathPoint(0, 0, 8), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  VekCurve* const ring = model.factory->CreateCircle(30, ground, 0, Vek2PI);
  VekEdgeCurve* const edges[] = {model.Segment({-50, 0, 4}, {50, 0, 14}), model.Edge(ring)};
  // The spine of the straight edge is longer than the edge, from -90 to 90 against -50 to 50,
  // while the ring is its own spine.
  VekCurve* const spines[] = {model.factory->CreateLine(VekMathPoint(-90, 0, 4), VekMathPoint(90, 0, 14)), ring};
  for (const int i : {0, 1}) {
    const VekCrvLimits on = spines[i]->GetLimits();
    const std::vector<BlendPiece> constant = model.Blend(model.Roll(edges[i], floor, 10));
    const std::vector<BlendPiece> varying =
        model.Blend(model.Roll(edges[i], floor,
                               std::make_unique<VekVariableFilletTool>(
                                   model.newest, spines[i], model.factory->CreateLinearLaw(0, 10, 1, 10),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1))));
    ASSERT_EQ(varying.size(), constant.size());
    // Covering is tested both ways. One direction alone would pass a blend that is a mere part of
    // the other, or one that has more than it should.
    for (const BlendPiece& blend : varying) ExpectCovered(blend, constant);
    for (const BlendPiece& blend : constant) ExpectCovered(blend, varying);
  }
}

// A ring that rises out of the ball's reach: on either side of it the ball turns back, and there its sections run into
// the spine. Beside a spine close to the ring no section belongs to a far place of it.
TEST(RollingEdge, KeepsToThePlacesBesideIt) {
  for (const double slope : {0.5, 0.7, 1.}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    const VekMathVector x = VekMathVector(1, 0, slope) / std::hypot(1, slope), y(0, 1, 0);
    // The lowest point of the ring is 3 above the floor for each slope. Its top is 40 * x[2]
    // higher, 20.9 at the slope 0.5, and a ball of radius 8 reaches about 16. So the top part is
    // free of blends in all three cases.
    const VekMathPoint centre(0, 0, 3 + 20 * x[2]);
    VekEdgeCurve* const edge = model.Edge(model.factory->CreateCircle(20, VekMathPlane(centre, x, y), 0, Vek2PI));
    // The spine is hardly larger than the ring and a little shifted, so its places lie close to
    // those of the edge without being the same. Its law goes from 8 to 8, and the blend of
    // constant radius is the reference.
    VekCurve* const spine =
        model.factory->CreateCircle(20.5, VekMathPlane(centre + VekMathVector(0.3, 0.2, -0.5), x, y), 0, Vek2PI);
    const VekCrvLimits on = spine->GetLimits();
    const std::vector<double> expected = RunAndMeasure(*model.Roll(edge, floor, 8), 1);
    const std::vector<double> varying =
        RunAndMeasure(*model.Roll(edge, floor,
                                  std::make_unique<VekVariableFilletTool>(
                                      model.newest, spine, model.factory->CreateLinearLaw(0, 8, 1, 8),
                                      model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1))),
                      1);
    // Keeps the comparison from passing with two empty answers.
    EXPECT_GT(expected[1], 10) << slope;
    EXPECT_NEAR(varying[1], expected[1], 0.01) << slope;
  }
}

// The balls grow along a line on the floor, and reach it from the sinking edge only where x > 0. Before, places far
// ahead on that line have balls that would just hang down to the floor.
TEST(RollingEdge, EndsWhereItsBallsGetTooSmall) {
  for (const double aside : {0., 5., -5.}) {
    SCOPED_TRACE(aside);
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekEdgeCurve* const edge = model.Segment({-50, 0, 11}, {50, aside, 7});
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-60, 0, 0), VekMathPoint(60, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    const std::unique_ptr<VekConnect> blend =
        model.Roll(edge, floor,
                   std::make_unique<VekVariableFilletTool>(
                       model.newest, spine, model.factory->CreateLinearLaw(0, 2, 1, 7),
                       model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1)));
    // At x the radius is 4.5 + x / 24 and the edge is 9 - x / 25 high. The ball reaches it if
    // twice the radius is at least as much, which is so from x = 0 on. That leaves 50 on each
    // side; the tolerance is wide because edge and law are both tilted.
    EXPECT_NEAR(RunAndMeasure(*blend, 1)[1], 2 * 50, 10);
  }
}

// No ball reaches through the blend, and one touches each place of it. Above the floor their centres are known.
TEST(RollingEdge, LiesInItsSmoothFormOnWhatTheBallsSweep) {
  constexpr double kHeight = 8;
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -100, 120, 100);
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  auto tool = std::make_unique<VekVariableFilletTool>(
      model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, 30),
      model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  tool->SetContinuityMode(VekVariableFilletTool::G1);
  // Tells how far a point is outside the ball that belongs to x. The centre is as high as the
  // radius, and 8 high edge contact puts it sqrt(2 * r * 8 - 64) aside, which is 9.8 for r = 10.
  // The sign of y chooses the ball on the same side as the point.
  const auto measure = [](const VekMathPoint& point, double x) {
    const double radius = 10 + 0.2 * x, y = std::sqrt(2 * radius * kHeight - kHeight * kHeight);
    return point.DistanceTo(VekMathPoint(x, point.GetY() < 0 ? -y : y, radius)) - radius;
  };
  const std::vector<BlendPiece> blends =
      model.Blend(model.Roll(model.Segment({0, 0, kHeight}, {100, 0, kHeight}), floor, std::move(tool)));
  ASSERT_EQ(blends.size(), 2u);
  for (const BlendPiece& blend : blends)
    for (const double u : {0.2, 0.35, 0.5, 0.65, 0.8})
      for (const double v : {0.0, 0.2, 0.5, 0.8, 1.0}) {
        VekSurParam place;
        place.SetParam(u, v, blend.surface->GetLimits());
        const VekMathPoint point = blend.surface->EvalPoint(place);
        // Narrows the range by thirds to the smallest distance, which takes for granted that it
        // has a single minimum along x. If the minimum were negative a ball would cut through the
        // blend, and if it were positive none would touch it.
        double low = 0, high = 100;  // the nearest ball stands between them
        while (high - low > 1e-6) {
          const double a = low + (high - low) / 3, b = high - (high - low) / 3;
          (measure(point, a) < measure(point, b) ? high : low) = measure(point, a) < measure(point, b) ? b : a;
        }
        EXPECT_NEAR(measure(point, low), 0, 1e-4) << u << " " << v;
      }
}

// A ball in a valley touches an edge on its slope: on a face of that edge there is the fillet between both faces.
TEST(RollingEdge, IsNoneInItsSmoothFormOnAFaceOfItsEdge) {
  Model model;
  VekSurface* const valley = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double y = 60 * v - 30;
        return VekMathPoint(100 * u - 50, y, 0.03 * y * y);
      },
      100, 60);
  VekSurface* const wall = model.Plane({0, -10, 0}, {1, -10, 0}, {0, -10, 1}, -50, -20, 50, 20);
  // The second parameter 20 is y = -10, where the valley is 0.03 * 100 = 3 high. So this curve and
  // the one on the wall at height 3 are the same line, and the spine lies on it, too.
  VekPCurve* const onValley =
      model.factory->CreatePLine(valley->CreateParam(10, 20), valley->CreateParam(90, 20), valley);
  VekPCurve* const onWall = model.factory->CreatePLine(wall->CreateParam(-40, 3), wall->CreateParam(40, 3), wall);
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-50, -10, 3), VekMathPoint(50, -10, 3));
  const VekCrvLimits on = spine->GetLimits();
  for (const int level : {VekOzmVersionLevel_VariableRollingEdgeFilletG1Init - 1,
                          static_cast<int>(VekOzmVersionLevel_VariableRollingEdgeFilletG1Init)}) {
    VekSetOzmLevel(model.newest, static_cast<short>(level));
    auto tool = std::make_unique<VekVariableFilletTool>(
        model.newest, spine, model.factory->CreateLinearLaw(0, 20, 1, 22),
        model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    tool->SetContinuityMode(VekVariableFilletTool::G1);
    // The blend rolls on the valley, and the first face of the edge is the valley as well. This is
    // the case that the newer level answers with nothing.
    const std::unique_ptr<VekConnect> blend =
        model.Roll(model.Edge(onValley), valley, std::move(tool), {onValley, onWall});
    blend->Run();
    // Both levels are fixed here: no blend from
    // `VekOzmVersionLevel_VariableRollingEdgeFilletG1Init` on, and at least one just before it.
    // The comparison is of two truth values, so it fails if either level changes its answer.
    EXPECT_EQ(blend->GetNumberOfResults() == 0, level == VekOzmVersionLevel_VariableRollingEdgeFilletG1Init);
  }
}

// Beyond the centres of its bends the edge's normal planes come back.
TEST(RollingEdge, StaysWholeInItsSmoothFormAlongABend) {
  constexpr double kBend = 8;
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 200, 200);
  VekMathSetOfPointsND places(3);
  // The points lie on a chain line whose narrowest bend, at x = 0, has a radius of 8. Half way the
  // ball's radius is about 11.5, which puts its contact on the floor sqrt(2 * 11.5 * 5 - 25) = 9.5
  // aside. On the hollow side that is beyond the centre of the bend.
  for (int x = -20; x <= 20; ++x) {
    const double place[3] = {double(x), kBend * std::cosh(x / kBend), 5};
    places.AddPoint(place);
  }
  VekCurve* const bent = model.factory->CreateSpline(places);
  const VekCrvLimits limits = bent->GetLimits();
  auto tool = std::make_unique<VekVariableFilletTool>(
      model.newest, bent, model.factory->CreateLinearLaw(0, 10, 1, 13),
      model.factory->CreateLinearLaw(limits.GetLowParam(), 0, limits.GetHighParam(), 1));
  tool->SetContinuityMode(VekVariableFilletTool::G1);
  const std::unique_ptr<VekConnect> blend = model.Roll(model.Edge(bent), floor, std::move(tool));
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2);  // one on each side
}

// The spine is the edge itself, but runs at other speeds.
TEST(RollingEdge, TurnsATinyCornerOfALongEdge) {
  constexpr double kCorner = 0.5, kTurn = 1.5, kRadius = 1.5;
  for (const double arm : {20., 300.}) {
    Model model;
    // `t` is how far the arc's ends are from the corner of its tangents: 0.5 * tan(0.75) = 0.466.
    // The middle weight cos(kTurn / 2) makes the rational piece an exact arc. Each arm has three
    // poles, the last one shared with the arc, and `away` is read forward for one arm and backward
    // for the other.
    const double t = kCorner * std::tan(kTurn / 2), away[] = {arm + t, arm / 2 + t, t, 0};
    const double weights[] = {1, 1, 1, std::cos(kTurn / 2), 1, 1, 1}, arc = kCorner * kTurn;
    const VekMathVector ways[] = {{-1, 0, 0}, {std::cos(kTurn), std::sin(kTurn), 0}};
    VekMathSetOfPoints poles(7);
    for (int i = 0; i < 7; ++i) poles[i] = VekMathPoint(0, 0, 0.5) + ways[i > 3] * away[i > 3 ? 6 - i : i];
    // Only the knot span of the first arm depends on the argument, the poles stay the same. With 2
    // * arm the spine is the same curve as the edge, but its parameter runs twice as fast there,
    // so equal numbers don't mean equal places.
    const auto create = [&](double first) {
      return model.factory->CreateNurbsCurve(MakeKnots(2, {0, first, first + arc, first + arc + arm}, {2, 2}), 1, poles,
                                             weights);
    };
    VekEdgeCurve* const edge = model.Edge(create(arm));
    VekCurve* const spine = create(2 * arm);
    VekSurface* const ground = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -2 * arm, -2 * arm, 2 * arm, 2 * arm);
    auto tool = std::make_unique<VekVariableFilletTool>(
        model.newest, spine, model.factory->CreateConstantLaw(0, 1, kRadius),
        model.factory->CreateLinearLaw(0, 0, spine->GetLimits().GetHighParam(), 1));
    tool->SetContinuityMode(VekVariableFilletTool::G1);
    // The law is constant, so number of blends and both contact lengths have to agree with the
    // constant tool. The corner is 0.75 long beside arms of up to 300, and a march that steps over
    // it would lose length on one side.
    const std::vector<double> found = RunAndMeasure(*model.Roll(edge, ground, std::move(tool)), 2),
                              all = RunAndMeasure(*model.Roll(edge, ground, kRadius), 2);
    for (const size_t i : {0, 1, 2}) EXPECT_NEAR(found[i], all[i], 0.01) << arm;
  }
}

// The wall below the edge is lower in its middle than the ball's contact on it: there the ball rolls along the edge.
TEST(RollingEdge, GoesOnWhereAFilletLeavesItsWall) {
  constexpr double kRadius = 10;
  Model model;
  // The wall is 16 high at its ends and 6 in the middle. A ball of radius 10 touches an upright
  // wall at a height of 10, which the wall has up to x = 20.5 and again from x = 79.5. Fillets
  // between floor and wall exist there, and between them the ball has only the edge.
  const auto height = [](double u) { return 16 - 10 * std::sin(VekPI * u); };
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -50, 110, 50);
  VekSurface* const wall = MakeSplineSurface(
      model.factory, [&](double u, double v) { return VekMathPoint(100 * u, 0, height(u) * v); }, 100, 10);
  VekSurface* const top = MakeSplineSurface(
      model.factory, [&](double u, double v) { return VekMathPoint(100 * u, -30 * v, height(u)); }, 100, 30);
  VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(0, 10), wall->CreateParam(100, 10), wall);
  VekPLine* const onTop = model.factory->CreatePLine(top->CreateParam(0, 0), top->CreateParam(100, 0), top);
  VekEdgeCurve* const edge = model.Edge(onWall);
  static_cast<VekMergedCurve*>(edge)->MergeCurve(onWall, onWall->GetLimits(), onTop, onTop->GetLimits(), nullptr, 1e-3);
  VekMathVector normal;
  VekSurParam middle;
  middle.SetParam(0.5, 0.5, wall->GetLimits());
  wall->EvalNormal(middle, normal);
  // The normal of a free-form wall depends on how its parameters run, so it is looked up. The
  // fillets are to lie at positive y, away from the top.
  const int side = normal.GetY() > 0 ? 1 : -1;

  VekConstantFilletTool tool(model.newest, kRadius);
  const std::vector<BlendPiece> fillets = model.Blend({floor, 1}, {wall, side}, tool);
  ASSERT_EQ(fillets.size(), 2u);
  const auto getEnds = [](const BlendPiece& blend, int end) {
    // Borders 2 and 3 are the sections at the start and at the end of a piece, so this gives the
    // two points in which a blend ends.
    const auto& section = *static_cast<const VekCurve*>(blend.borders[size_t(2 + end)]);
    return std::array{section.EvalPoint(section.GetLimits().GetLow()),
                      section.EvalPoint(section.GetLimits().GetHigh())};
  };
  int meetings = 0;
  for (const BlendPiece& blend : model.Blend(model.Roll(edge, floor, kRadius, {onWall, onTop}))) {
    int codes[2];
    blend.piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
    for (const int i : {0, 1})
      for (const BlendPiece& fillet : fillets)
        for (const int k : {0, 1}) {
          const auto own = getEnds(blend, i), other = getEnds(fillet, k);
          // Two sections may run in opposite directions. So both ways of pairing their points are
          // tried, and the better one counts by its worse point; 2e-3 is what may remain between
          // two blends that were made apart.
          const double apart = std::min(std::max(own[0].DistanceTo(other[0]), own[1].DistanceTo(other[1])),
                                        std::max(own[0].DistanceTo(other[1]), own[1].DistanceTo(other[0])));
          if (apart > 2e-3) continue;
          ++meetings;
          EXPECT_EQ(codes[i], 16);
          EXPECT_NEAR(std::max(own[0].GetZ(), own[1].GetZ()), kRadius, 1e-3);
        }
  }
  EXPECT_EQ(meetings, 4);  // the other two begin where the ball would cut into the wall

  // Told no more than where a fillet has ended, it begins there, too, and ends where the other fillet begins.
  int told = 0;
  for (const BlendPiece& fillet : fillets)
    for (const int k : {0, 1}) {
      auto [below, above] = getEnds(fillet, k);
      if (below.GetZ() > above.GetZ()) std::swap(below, above);
      VekCrvParam t;
      VekSurParam uv;
      // A fillet also ends at the outer borders of the wall. There its upper point is at 10 and
      // the edge at 16, so it isn't on the edge and gives no start. One end of each fillet
      // remains, and with two choices of faces that makes four.
      if (!edge->InvertPoint(above, t) || !floor->InvertPoint(below, uv)) continue;
      const double start[3] = {t.GetParam(), uv.GetParamU(), uv.GetParamV()};
      VekMathSetOfPointsND starts(3);
      starts.AddPoint(start);
      // The second run leaves out the top. The blend has to stop at the fillets because of the
      // wall alone.
      for (VekPCurve* const other : {static_cast<VekPCurve*>(onTop), static_cast<VekPCurve*>(nullptr)}) {
        const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, kRadius, {onWall, other});
        blend->SetStartingPoints(&starts, VekIntersectionSignUnknown, false);
        blend->Run();
        ASSERT_EQ(blend->GetNumberOfResults(), 1);
        blend->Beginning(), blend->Next();
        int codes[2];
        blend->GetPiece()->GetStartAndEndDiagnostic(codes[0], codes[1]);
        EXPECT_EQ(codes[0], 16);
        EXPECT_EQ(codes[1], 16);
        ++told;
      }
    }
  EXPECT_EQ(told, 4);

  // A ball that grows leaves the wall where it is as high.
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  for (const auto mode : {VekVariableFilletTool::Plain, VekVariableFilletTool::G1}) {
    auto tool = std::make_unique<VekVariableFilletTool>(
        model.newest, spine, model.factory->CreateLinearLaw(0, kRadius, 1, kRadius + 5),
        model.factory->CreateLinearLaw(spine->GetLimits().GetLowParam(), 0, spine->GetLimits().GetHighParam(), 1));
    tool->SetContinuityMode(mode);
    for (const BlendPiece& blend : model.Blend(model.Roll(edge, floor, std::move(tool), {onWall, onTop}))) {
      VekCrvParam ends[2];
      int orientation, codes[2];
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      blend.piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
      for (const int i : {0, 1}) {
        const VekMathPoint end = edge->EvalPoint(ends[i]);
        // The radius at x is 10 + x / 20, as the spine is 100 long and the law adds 5. The ball
        // touches the wall at the height of its centre, so an end belongs to the wall if the edge
        // is just that high there.
        const bool isAsHigh = std::fabs(end.GetZ() - (kRadius + end.GetX() / 20)) < 1e-3;
        // The ends are in the order of the edge, the codes in that of the blend. For a blend that
        // runs against the edge the other code has to be read.
        EXPECT_EQ(codes[orientation < 0 ? 1 - i : i], isAsHigh ? 16 : 1) << end.GetX();
        bool touchesWall;
        EXPECT_EQ(blend.piece->IsTangentToEdgeFace(0, 0, ends[i], 0, touchesWall), 0);
        EXPECT_EQ(touchesWall, isAsHigh) << end.GetX();
      }
    }
  }
}

// In the wedge between edge and floor both sides meet: there the ball stands above the edge.
TEST(RollingEdge, EndsBeforeTheEdgeMeetsTheSurface) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  for (const double end : {30., 60.}) {  // at the floor, and below
    VekEdgeCurve* const edge = model.Segment({-50, 0, 8}, {end, 0, 0.1 * (30 - end)});
    const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, floor, 10));
    ASSERT_EQ(blends.size(), 2u) << end;
    for (const BlendPiece& blend : blends) {
      ExpectRollingOn(blend, edge, floor, 10);
      VekCrvParam ends[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      // In the last section the centre is right above the edge's plane of the wedge, and the ball
      // touches both the floor and the edge's line. From the tip each contact is r * tan(a / 2)
      // away, with tan a = 0.1, so the blend ends 0.499 before the edge gets to the floor.
      EXPECT_NEAR(edge->EvalPoint(ends[1]).DistanceTo(VekMathPoint(30, 0, 0)), 10 * std::tan(std::atan(0.1) / 2), 1e-5);
      int codes[2];
      blend.piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
      // The start is the ordinary end of the edge. Code 4 is what an end at the meeting of both
      // sides is told by, also when the edge goes on below the floor.
      EXPECT_EQ(codes[0], 1);
      EXPECT_EQ(codes[1], 4);
    }
  }
}

// The edge runs out on the floor, but for a gap: there the contacts shall meet. Its parameter goes from 0 to 1.
TEST(RollingEdge, ReachesTheEndOfAnEdgeThatRunsOut) {
  constexpr double kGap = 2e-3;
  for (const int kind : {0, 1, 2}) {  // constant, variable, variable and smooth
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -50, 120, 50);
    VekMathSetOfPoints poles(3);
    // The last two poles are equally high, so the edge ends level, 2e-3 above the floor. The blend
    // becomes ever narrower, but without help its contacts wouldn't meet.
    poles.Set(0, VekMathPoint(0, 0, 4)), poles.Set(1, VekMathPoint(50, 0, kGap)),
        poles.Set(2, VekMathPoint(100, 0, kGap));
    VekEdgeCurve* const edge = model.Edge(model.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, poles, nullptr));
    std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(model.newest, 5);
    if (kind > 0) {
      VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-20, 0, 0), VekMathPoint(120, 0, 0));
      auto varying = std::make_unique<VekVariableFilletTool>(
          model.newest, spine, model.factory->CreateLinearLaw(0, 5, 1, 8),
          model.factory->CreateLinearLaw(spine->GetLimits().GetLowParam(), 0, spine->GetLimits().GetHighParam(), 1));
      if (kind == 2) varying->SetContinuityMode(VekVariableFilletTool::G1);
      tool = std::move(varying);
    }
    const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, std::move(tool));
    // The point holds the place on the edge, the two on the floor, and last the one on the spine,
    // which starts at x = -20 and so has 120 at x = 100. Constant tools are given the same array.
    const double point[4] = {1, 100, 0, 120};
    blend->SetPointingPoint(point);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 2) << kind;
    for (blend->Beginning(); blend->Next();) {
      VekConnectPieceCx2& piece = *blend->GetPiece();
      EXPECT_TRUE(piece.IsPointingDeformed(1)) << kind;
      VekCrvParam ends[2], onFloor;
      int orientation;
      piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      piece.Report(0, ends[1], 1, onFloor);
      EXPECT_NEAR(edge->EvalPoint(ends[1]).GetX(), 100, 1e-6) << kind;
      EXPECT_LE(piece.GetGuide(1)->EvalPoint(onFloor).DistanceTo(edge->EvalPoint(ends[1])), kGap) << kind;
      // Meeting the point means that the end of the blend is bent. This bounds how sharply, so a
      // jump in the last step to the point would not pass.
      EXPECT_LE(piece.GetPointingDeformationInfo().maxSharpness, 2e-3) << kind;
    }
    // So does the one through a start that is told by its contacts.
    blend->Beginning(), blend->Next();
    // The start is read off a piece of the first run, so it has to be taken before `Run` is called
    // again on the same blend.
    const VekCrvParam middle = edge->CreateParam(0.4);
    VekCrvParam onFloor;
    VekSurParam place;
    blend->GetPiece()->Report(0, middle, 1, onFloor);
    static_cast<const VekPCurve*>(blend->GetPiece()->GetGuide(1))->GetSurParam(onFloor, place);
    const double contacts[3] = {middle.GetParam(), place.GetParamU(), place.GetParamV()};
    VekMathSetOfPointsND start(3);
    start.AddPoint(contacts);
    blend->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 1) << kind;
    EXPECT_TRUE(blend->HasPointingDeformation()) << kind;

    // Of old the end had to be narrow, and as good as closed where the radius varies.
    constexpr int kFirst = VekOzmVersionLevel_Connect_StablePointingDeformationCrvSur;
    // Older levels have to keep their answers: the level named here tells status 2, and the one
    // before it 0 for a constant radius and 10 for a varying one. The start set above is still in
    // force in both runs.
    for (const auto& [level, status] : {std::pair(kFirst, 2), std::pair(kFirst - 1, kind == 0 ? 0 : 10)}) {
      VekSetOzmLevel(model.newest, level);
      blend->Run();
      blend->Beginning(), blend->Next();
      EXPECT_EQ(blend->GetPiece()->GetPointingDeformationInfo().status, status) << kind << " " << level;
    }
    blend->SetStartingPoints(nullptr, VekIntersectionSignUnknown, false);  // nor was it done without a start
    blend->Run();
    EXPECT_FALSE(blend->HasPointingDeformation()) << kind;
  }
}

// Where the edge ends on the floor, and touches it there, the blends of both sides cross at a small angle.
TEST(RollingEdge, LiesOnBothSidesOfAnEdgeThatTouchesTheSurface) {
  for (const double radius : {3., 5., 10.}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -50, 120, 50);
    // The height is 2 * (1 - t)^2, so the edge comes down to the floor at its end and is tangent
    // to it. There both contacts fall together, and `ExpectRollingOn` checks that very section as
    // its last.
    const VekMathPoint poles[] = {{0, 0, 2}, {50, 0, 0}, {100, 0, 0}};
    VekEdgeCurve* const edge =
        model.Edge(model.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr));
    const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, floor, radius));
    EXPECT_EQ(blends.size(), 2u) << radius;
    for (const BlendPiece& blend : blends) ExpectRollingOn(blend, edge, floor, radius);
  }
}

// No step leads past a point that is near, whatever the units of the edge's parameter are.
TEST(RollingEdge, IsMarchedToItsPointInSmallSteps) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -50, 120, 50);
  const VekMathPoint ends[] = {{0, 0, 4}, {100, 0, 4}};
  VekEdgeCurve* const edge =
      model.Edge(model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1000}), 0, VekMathSetOfPoints(ends, 2), nullptr));
  const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, 5);
  // The edge has 1000 units on a length of 100, so 100 means x = 10 and 150 means x = 15. Beside
  // an edge at a height of 4 the contact of a ball of radius 5 is sqrt(40 - 16) = 4.899 away.
  // Start and point are only 5 apart, in a parameter where that looks like 50.
  const double contacts[] = {100, 10, 4.8989794855663558}, point[] = {150, 15, 4.8989794855663558};
  VekMathSetOfPointsND start(3);
  start.AddPoint(contacts);
  blend->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  blend->SetPointingPoint(point);
  // The computer is run by itself, because the points of its march can't be told from the finished
  // piece. Column 1 of a point is u on the floor, in units of length, so a bound on it doesn't
  // depend on the edge's parameter.
  VekConnectComputer& computer = *blend->CreateComputer();
  computer.Run();
  computer.Beginning();
  ASSERT_TRUE(computer.Next());
  const VekMathSetOfPointsND& track = *computer.GetResult().points;
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) EXPECT_LT(std::fabs(track[k][1] - track[k - 1][1]), 1) << k;
}

// Near the point the sections turn, and run back along the spine: there the blend is cut. Bent to the point it leaves
// no other piece on the way.
TEST(RollingEdge, LeavesNoPieceBeforeThePoint) {
  for (const auto& [mode, radius] : {std::pair(VekVariableFilletTool::Plain, 13),
                                     {VekVariableFilletTool::Plain, 8},
                                     {VekVariableFilletTool::G1, 13}}) {
    SCOPED_TRACE(testing::Message() << mode << " " << radius);
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -50, 120, 50);
    VekEdgeCurve* const edge = model.Segment({0, 0, 8}, {100, 5, 0});
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-10, 0, 5), VekMathPoint(110, 0, 5));
    const VekCrvLimits on = spine->GetLimits();
    auto tool = std::make_unique<VekVariableFilletTool>(
        model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, radius),
        model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    tool->SetContinuityMode(mode);
    const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, std::move(tool));
    // The spine begins at x = -10, so the tip at x = 100 has 110 on it. The other three numbers
    // are the edge's high end and the tip's place on the floor.
    const double point[4] = {edge->GetLimits().GetHighParam(), 100, 5, 110};
    blend->SetPointingPoint(point);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 2);  // one on each side
    for (blend->Beginning(); blend->Next();) EXPECT_TRUE(blend->GetPiece()->IsPointingDeformed(1));
  }
}

// A straight edge runs into the floor: the ball's contact there comes round to the point in a bend.
TEST(RollingEdge, ReachesThePointWhereAStraightEdgeMeetsTheSurface) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -50, 120, 50);
  const VekMathPoint tip(100, 0, 0);
  for (const double height : {2., 5., 8.})
    for (const bool isReversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << height << isReversed);
      const VekMathPoint top(0, 0, height);
      VekEdgeCurve* const edge = model.Segment(isReversed ? tip : top, isReversed ? top : tip);
      const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, 10);
      VekCrvParam end;
      ASSERT_TRUE(edge->InvertPoint(tip, end));
      // The tip is the low or the high end of the edge, depending on its direction, so its
      // parameter is inverted and not assumed. The same holds for `info.location` below, which is
      // 0 for the low end and 1 for the high one.
      const double point[3] = {end.GetParam(), 100, 0};
      blend->SetPointingPoint(point);
      blend->Run();
      EXPECT_EQ(blend->GetNumberOfResults(), 2);  // one on each side
      for (blend->Beginning(); blend->Next();) {
        const VekPointingDeformationInfo info = blend->GetPiece()->GetPointingDeformationInfo();
        ASSERT_EQ(info.location, isReversed ? 0 : 1);
        EXPECT_LE(info.maxSharpness, 10 * VekPI / 180);
        double gap, angle;
        EXPECT_TRUE(blend->GetPiece()->GetPointingParameters(gap, angle));
        // The angle told is that between edge and floor at the tip. For a height of 5 it is
        // atan(0.05), a little less than 3 degrees.
        EXPECT_NEAR(angle, std::atan(height / 100), 1e-9);
        VekCrvParam ends[2];
        int orientation;
        blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
        const VekCurve& contact = *blend->GetPiece()->GetGuide(1);
        const double apart = contact.EvalPoint(contact.CreateParam(ends[info.location].GetParam())).DistanceTo(tip);
        // The contact itself has to end in the tip, not only the limits that the piece reports.
        // That is why the guide is evaluated at the end that was moved.
        EXPECT_LE(apart, floor->GetToleranceObject().Resolution());
      }
    }
}

// First the piece makes a surface that is tangent to the floor; whoever derives one from it that continues the floor's
// curvature hands it in, and gets its borders.
TEST(RollingEdge, AnswersTheSurfaceThatWasDerived) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekEdgeCurve* const edge = model.Segment({-50, 0, 8}, {50, 0, 8});
  auto tool = std::make_unique<VekConstantFilletTool>(model.newest, 10);
  tool->SetG2Section();
  const std::unique_ptr<VekConnect> blend = model.Roll(edge, floor, std::move(tool));
  blend->Run();
  blend->Beginning();
  ASSERT_TRUE(blend->Next());
  VekConnectPieceCx2& piece = *blend->GetPiece();
  // The orientation goes in as well as out. `kMakeOnly` asks for the first surface without a
  // derived one, and the call replaces it by the real orientation, which `ExpectRollingOn` needs.
  BlendPiece made{&piece, nullptr, VekConnectPieceCx2::kMakeOnly, {}};
  VekCrvParam ends[2];
  int orientation;
  piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  piece.CreateSurface(made.surface, made.orientation, ends[0], ends[1], 0, 15, made.borders.data());
  ExpectRollingOn(made, edge, floor, 10);
  ASSERT_NE(piece.GetG2Piece(), nullptr);
  EXPECT_EQ(piece.GetG2Piece()->GetInitialSurface(nullptr), made.surface);

  const std::vector<BlendPiece> other = model.Blend(model.Roll(edge, floor, 10));
  // A blend of a plain constant tool on the same supports serves as the derived surface. All that
  // matters is that it is another object than the first, so that the answer can be told by its
  // address.
  piece.GetG2Piece()->SetG2BlendSurface(other[0].surface, 1);
  // The orientation is set to 0 in the call, because the first call has left its own answer there.
  // The piece then has to return the surface it was handed, with all four borders.
  piece.CreateSurface(made.surface, made.orientation = 0, ends[0], ends[1], 0, 15, made.borders.data());
  EXPECT_EQ(made.surface, other[0].surface);
  for (const VekGeometry* const border : made.borders) EXPECT_NE(border, nullptr);
}

// A place that is as good as an end counts as this.
TEST(RollingEdge, KnowsItsEndsWithinTheResolution) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const std::vector<BlendPiece> blends = model.Blend(model.Roll(model.Segment({-50, 0, 8}, {50, 0, 8}), floor, 10));
  ASSERT_FALSE(blends.empty());
  const VekConnectPieceCx2& piece = *blends[0].piece;
  for (const int support : {0, 1}) {
    VekCrvParam ends[2], beside, other, expected;
    int orientation;
    piece.GetSupportCurveLimits(ends[0], ends[1], orientation, support);
    piece.Report(support, ends[1], 1 - support, expected);
    const VekCurve* const contact = piece.GetGuide(support);
    // 5e-4 beyond the end gives exactly the answer of the end, and 5e-3 beyond it is refused with
    // an error. The border between both is the resolution, and a caller can rely on neither a
    // silent extrapolation nor an error for mere rounding.
    piece.Report(support, contact->CreateParam(ends[1].GetParam() + 5e-4), 1 - support, other);
    EXPECT_EQ(other.GetParam(), expected.GetParam()) << support;
    EXPECT_THROW(piece.Report(support, contact->CreateParam(ends[1].GetParam() + 5e-3), 1 - support, other),
                 VekError::ThrowSmartPtr);
  }
}

// Where the floor or the edge rises, the contacts follow.
TEST(RollingEdge, TellsHowFarItMayGape) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekEdgeCurve* const edge = model.Segment({-50, 0, 8}, {50, 0, 8});
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-60, 0, 0), VekMathPoint(60, 0, 0));
  for (const bool varies : {false, true}) {
    std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(model.newest, 10);
    if (varies)
      tool = std::make_unique<VekVariableFilletTool>(
          model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, 10),
          model.factory->CreateLinearLaw(spine->GetLimits().GetLowParam(), 0, spine->GetLimits().GetHighParam(), 1));
    const std::vector<BlendPiece> blends = model.Blend(model.Roll(edge, floor, std::move(tool)));
    ASSERT_EQ(blends.size(), 2u);
    for (const int support : {0, 1}) {
      const double up[3] = {0, 0, 0.01}, none[3] = {}, along[3] = {1, 0, 0};
      VekCrvParam start, end;
      int orientation;
      double gap = -1;
      blends[0].piece->GetSupportCurveLimits(start, end, orientation, support);
      EXPECT_TRUE(blends[0].piece->ComputeMaxGap(support, start, up, none, along, gap));
      // The centre is 2 above the edge and sqrt(96) aside. If the floor rises by 0.01 the ball
      // rises with it, and to stay on the edge it moves 0.01 * 2 / sqrt(96) sideways, so its
      // contact moves 0.0102. On the edge it is the bare 0.01. The tolerance of 1e-4 still tells
      // the two apart.
      EXPECT_NEAR(gap, support == 0 ? 0.01 : 0.01 * std::hypot(1, 2 / std::sqrt(96)), 1e-4);
    }
  }
}

TEST(RollingEdge, NamesItsTool) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  const std::vector<BlendPiece> blends = model.Blend(model.Roll(model.Segment({-50, 0, 8}, {50, 0, 8}), floor, 10));
  ASSERT_EQ(blends.size(), 2u);
  int code = -1, type = -1;
  blends[0].piece->GetCaracteristicInformation(101, &code);
  blends[0].piece->GetCaracteristicInformation(102, &type);
  EXPECT_EQ(code, 0);
  EXPECT_EQ(type, VekConstantFilletToolType);
  // Asking with no place for the answer is allowed for a known number, while an unknown number is
  // an error even if there is such a place.
  EXPECT_NO_THROW(blends[0].piece->GetCaracteristicInformation(101, nullptr));
  EXPECT_THROW(blends[0].piece->GetCaracteristicInformation(1, &code), VekError::ThrowSmartPtr);
}

// Round a hole that is too small for the ball its sections cross each other.
TEST(RollingEdge, TellsWhereItFolds) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekEdgeCurve* const ring = model.Edge(model.factory->CreateCircle(
      6, VekMathPlane(VekMathPoint(0, 0, 8), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI));
  int twisted = 0;
  for (const BlendPiece& blend : model.Blend(model.Roll(ring, floor, 10))) {
    VekCrvParam ends[2];
    int orientation, twist = 0;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    const bool isTwisted = blend.piece->TwistedSurface(ends[0], ends[1], 0, twist);
    EXPECT_EQ(isTwisted, twist != 0);
    twisted += twist != 0;
  }
  // The contact on the floor is sqrt(160 - 64) = 9.8 from a ring whose radius is only 6, so inside
  // the ring the sections pass the axis and cross. Outside they spread. One of the blends is
  // therefore twisted, and exactly one.
  EXPECT_EQ(twisted, 1);
}

// In a bend as round as the ball this stands still for a moment. A blend may turn back only there, and touch no border.
TEST(RollingEdge, ClosesInsideABend) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {0, 1, 0}, {-1, 0, 0}, -100, -100, 100, 100);
  const double tilt = 1. / 3;
  // The bow's radius of curvature goes from 15 * 15 / 40 = 5.6 at its tip to 40 * 40 / 15 = 107 at
  // its flat side, and its range holds both. Each of the three balls therefore finds a place on it
  // that is as round as itself.
  VekEdgeCurve* const bow = model.Edge(model.factory->CreateEllipse(
      40, 15,
      VekMathPlane(VekMathPoint(0, 0, 30), VekMathVector(std::cos(tilt), 0, -std::sin(tilt)),
                   VekMathVector(std::sin(tilt), 0, std::cos(tilt))),
      -0.3, 1.9));
  for (const double radius : {17., 18., 19.}) {  // with the last one both blends are one, but for a half turn
    const std::unique_ptr<VekConnect> blend = model.Roll(bow, floor, radius);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 4) << radius;
  }
}

// At a corner of the edge the ball leaps: there is a blend on each side of it. Faces of which one is missing, or that
// lie a little apart, change nothing.
TEST(RollingEdge, FollowsEdgesAsTheyAre) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekMathSetOfPoints corners(3);
  corners.Set(0, VekMathPoint(-50, -20, 8)), corners.Set(1, VekMathPoint(0, 0, 8)),
      corners.Set(2, VekMathPoint(50, -20, 8));
  VekEdgeCurve* const bent =
      model.Edge(model.factory->CreateNurbsCurve(MakeKnots(1, {0, 50, 100}), 0, corners, nullptr));
  const std::vector<BlendPiece> blends = model.Blend(model.Roll(bent, floor, 10));
  // The edge has a corner at its middle knot. Two straight stretches with two sides each make four
  // blends, and none goes round the corner.
  EXPECT_EQ(blends.size(), 4u);
  for (const BlendPiece& blend : blends) ExpectRollingOn(blend, bent, floor, 10);

  for (const unsigned seed : {1u, 2u, 3u, 4u}) {
    const double gap = seed % 2 * 5e-4;
    GapEdge gapped(model.factory, seed, gap);
    const VekCrvLimits on = gapped.edge->GetLimits();
    VekCrvParam middle;
    middle.SetParam(0.5, on);
    VekMathVector along = gapped.edge->EvalFirstDeriv(middle), away(0.3, 0.5, 0.7);
    along.Normalize();
    // The direction is freed of its part along the edge, for which `along` must have length 1. So
    // the surface is 6 from the edge's middle, straight across, and a ball of radius 8 surely
    // reaches it there.
    away = away - along * (away * along);
    away.Normalize();
    VekSurface* const beside = gapped.MakeSurface(gapped.edge->EvalPoint(middle) - away * 6, away);
    // With -1 both faces are given, otherwise the one of that number is left out. Odd seeds have
    // faces that are 5e-4 apart, even ones have faces that fit.
    for (const int missing : {-1, 0, 1}) {
      std::array<VekPCurve*, 2> faces = {gapped.curves[0], gapped.curves[1]};
      if (missing >= 0) faces[size_t(missing)] = nullptr;
      const std::vector<BlendPiece> some = model.Blend(model.Roll(gapped.edge, beside, 8, faces));
      EXPECT_FALSE(some.empty()) << seed << " " << missing;
      for (const BlendPiece& blend : some) ExpectRollingOn(blend, gapped.edge, beside, 8);
    }
  }
}

// Every ball that a search from random places finds belongs to a blend, on surfaces of all kinds.
TEST(RollingEdge, MissesNoBall) {
  int found = 0;
  for (unsigned seed = 0; seed < 60; ++seed) {
    Model model;
    RandomSurfaces random(model.factory, seed);
    const auto make = [&] { return random.MakeAny(); };
    VekSurface *const face = make(), *const surface = make();
    VekSurParam ends[2];
    for (VekSurParam& end : ends) end.SetParam(random.Number(0, 1), random.Number(0, 1), face->GetLimits());
    VekEdgeCurve* const edge = model.Edge(model.factory->CreatePLine(ends[0], ends[1], face));
    const double radius = random.Number(8, 40), resolution = model.factory->GetResolution();
    const std::unique_ptr<VekConnect> blend = model.Roll(edge, surface, radius);
    blend->Run();

    // The three unknowns are the place on the edge and the two on the surface. `centre` isn't a
    // point but the way from the edge contact to the ball's centre. The result is false where the
    // surface has no normal.
    const auto eval = [&](const double* x, VekMathPoint* contacts, VekMathVector& centre, VekMathVector& along) {
      const VekSurParam at = surface->CreateParam(x[1], x[2]);
      VekMathVector normal;
      if (!surface->EvalNormal(at, normal)) return false;
      contacts[0] = edge->EvalPoint(edge->CreateParam(x[0])), contacts[1] = surface->EvalPoint(at);
      along = edge->EvalFirstDeriv(edge->CreateParam(x[0]));
      along.Normalize();
      centre = contacts[1] + normal * radius - contacts[0];
      return true;
    };
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    VekMathPoint contacts[2];
    VekMathVector centre, along;
    // Two equations for three unknowns: the arm has the length of the radius and is at right
    // angles to the edge. Solutions form curves, and the random places land somewhere along them,
    // which is how blends are sampled without asking the code under test.
    const auto touches = [&](const double* y, double* f) {
      if (!eval(y, contacts, centre, along)) return false;
      f[0] = centre.Norm() - radius, f[1] = centre * along;
      return true;
    };
    const VekCrvLimits on = edge->GetLimits();
    const std::vector<std::array<double, 2>> box = {
        {on.GetLowParam(), on.GetHighParam()}, {low[0], high[0]}, {low[1], high[1]}};
    for (const std::vector<double>& x : SolveFromRandomPlaces(box, 200, touches)) {
      // `contacts`, `centre` and `along` are shared with `touches` and hold what its last call
      // left, so they are worked out again for this solution.
      eval(x.data(), contacts, centre, along);
      // A ball that is wider than a hollow touches its sides elsewhere.
      constexpr double kBeside = 1e-4;
      // Tells by small steps how the contact on the surface and the ball's centre move with u or
      // v. The edge contact stays where it is, so the change of the arm is that of the centre.
      const auto move = [&](int k) {
        double y[3] = {x[0], x[1], x[2]};
        y[k] += kBeside;
        VekMathPoint there[2];
        VekMathVector other, unused;
        eval(y, there, other, unused);
        return std::pair(there[1] - contacts[1], other - centre);
      };
      const auto u = move(1), v = move(2);
      const VekMathVector area = u.first ^ v.first;
      // Each main bend scales the centre's movement by 1 - r / R in a hollow of radius R. Their
      // product has to be clearly above 0, and so has their sum. A ball of radius 8 in a round
      // hollow of 5 has -0.6 twice: the product 0.36 looks fine, and only the sum tells that it
      // doesn't fit.
      if ((u.second ^ v.second) * area < 1e-3 * area.SquareNorm() ||
          ((u.second ^ v.first) + (u.first ^ v.second)) * area < 0 ||
          contacts[0].DistanceTo(contacts[1]) < 0.05 * radius)
        continue;
      ++found;
      bool isThere = false;
      for (blend->Beginning(); blend->Next() && !isThere;) {
        const VekConnectPieceCx2& piece = *blend->GetPiece();
        VekCrvParam range[2], onGuide;
        int orientation;
        piece.GetSupportCurveLimits(range[0], range[1], orientation, 0);
        // A piece is asked only within its own range on the edge, since `Report` throws beyond it,
        // as `KnowsItsEndsWithinTheResolution` shows. Pieces of the other side may cover the same
        // range, so all are tried until one has this contact.
        if (x[0] < range[0].GetParam() || x[0] > range[1].GetParam() || !piece.GetGuide(1)) continue;
        piece.Report(0, edge->CreateParam(x[0]), 1, onGuide);
        isThere = piece.GetGuide(1)->EvalPoint(onGuide).DistanceTo(contacts[1]) <= 10 * resolution;
      }
      EXPECT_TRUE(isThere) << seed << ": " << x[0] << ", " << x[1] << ", " << x[2];
    }
  }
  // Most random pairs may give nothing to check. This keeps the test from passing because the
  // filters above dropped all they found.
  EXPECT_GT(found, 30);
}

// A line touches a ball: from there blends lead both ways, on both sides, though no march can begin there.
TEST(RollingEdge, LeavesThePlaceWhereEdgeAndSurfaceTouch) {
  Model model;
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 10);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-50, 0, 10), VekMathPoint(50, 0, 10));
  const VekCrvLimits on = line->GetLimits();
  for (const bool varies : {false, true}) {
    std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(model.newest, 5);
    if (varies)
      tool = std::make_unique<VekVariableFilletTool>(
          model.newest, line, model.factory->CreateLinearLaw(0, 5, 1, 5),
          model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    const std::vector<double> answer = RunAndMeasure(*model.Roll(model.Edge(line), ball, std::move(tool)), 1);
    EXPECT_EQ(answer[0], 4) << varies;
    // On either side the ball starts on top of the touching place and goes down until its centre
    // hangs below the line, in the upright plane of it. There it is 15 from the ball's middle and
    // 5 below the line, so x is sqrt(225 - 25) = sqrt(200). Four such ways make the total.
    EXPECT_NEAR(answer[1], 4 * std::sqrt(200), 1e-2) << varies;
  }
}

// Edges and surfaces that touch, coincide or are as round as the ball have the same blends wherever the part stands.
static void ExpectSameInAnAlignedPart(const std::set<std::string>& wanted, bool varies) {
  const AlignedModels models;
  const std::vector<std::string> faults = models.Compare(
      &AlignedPart::curves, &AlignedPart::surfaces, 1e-2,
      [&](const AlignedPart& part, VekCurve* curve, VekSurface* surface) {
        std::vector<double> answers;
        if (std::none_of(part.curves.begin(), part.curves.end(),
                         [&](const auto& named) { return named.is == curve && wanted.count(named.name) > 0; }))
          return answers;
        const VekCrvLimits on = curve->GetLimits();
        std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(models.newest, 5);
        if (varies)
          tool = std::make_unique<VekVariableFilletTool>(
              models.newest, curve, models.factory->CreateLinearLaw(0, 4, 1, 6),
              models.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
        auto* const itf = static_cast<VekIPGMConnectTool*>(
            VekOzmItfProtectedServices::QueryInterface(tool.get(), IID_VekIPGMConnectTool, VekOzmItfKeep));
        VekEdgeCurve* const edge =
            VekGeoFactoryProtected::GetFactoryProtectedInterface(models.factory)->CreateMergedCurve(curve);
        for (const int side : {1, -1}) {
          const std::unique_ptr<VekConnect> blend(CreateConnect(models.factory, models.newest, edge, nullptr, 1, 0,
                                                                nullptr, 1, 0, 1, surface, side, itf, VekSkillUnrun));
          blend->Run();
          double length = 0;
          for (blend->Beginning(); blend->Next();) {
            VekCrvParam ends[2];
            int orientation;
            blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
            length += edge->EvalPoint(ends[0]).DistanceTo(edge->EvalPoint(ends[1]));
          }
          answers.push_back(blend->GetNumberOfResults()), answers.push_back(length);
        }
        // The interface is released after the loop, when both blends have been destroyed. The tool
        // goes after it, at the end of the function.
        itf->Release();
        return answers;
      });
  for (const std::string& fault : faults) ADD_FAILURE() << fault;
}

TEST(RollingEdge, IsTheSameInAnAlignedPart) {
  ExpectSameInAnAlignedPart({"seam of the boss", "edge of the plate", "quarter of it", "axis", "arch"}, false);
}

TEST(RollingEdge, VariesAlongItsOwnEdgeInAnAlignedPart) {
  ExpectSameInAnAlignedPart({"axis", "middle line of the ball"}, true);
}

// In the hole of a ring, where a line passes above its middle, balls roll on both sides alike: on the far side of the
// seam their blends touch no border.
TEST(RollingEdge, IsAsLongOnBothSidesOfARing) {
  Model model;
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 15, 0, Vek2PI, 5, 0, Vek2PI);
  // The ring is symmetric about x = 0, so a line that starts in the middle has half the blends of
  // the whole one. The check on `half` keeps two empty answers from passing.
  const std::vector<double> whole = RunAndMeasure(*model.Roll(model.Segment({-50, 0, 3}, {50, 0, 3}), ring, 5), 1),
                            half = RunAndMeasure(*model.Roll(model.Segment({0, 0, 3}, {50, 0, 3}), ring, 5), 1);
  EXPECT_GT(half[1], 20);
  EXPECT_NEAR(whole[1], 2 * half[1], 1e-2);
}

// Each of these blends touches the seam of the post, from the one side or the other.
TEST(RollingEdge, IsToldOnceWhereItTouchesASeam) {
  Model model;
  VekSurface* const post = model.factory->CreateCylinder(VekMathAxis(), 5, -30, 30, 0, Vek2PI);
  const auto measure = [&](double y) {
    return RunAndMeasure(*model.Roll(model.Segment({-15, y, 0}, {15, y, 0}), post, 3), 1)[1];
  };
  // The lines at y = 3 and y = -3 mirror each other, and so does the post, but the seam is met
  // from different sides. Equal lengths show that no stretch at the seam is lost or told twice.
  EXPECT_NEAR(measure(-3), measure(3), 1e-2);
}

TEST(RollingEdge, RollsOverEachOfManyWaves) {
  Model model;
  constexpr int kWaves = 60;
  // The edge overlaps the waves at either end. A ball of 1.8 is small against them, so each wave
  // has a short blend of its own on both sides, 120 in all; a search that is too coarse would miss
  // some.
  const auto blend = model.Roll(model.Segment({-5, 0, 5}, {10 * kWaves + 5, 0, 5}), model.Corrugation(kWaves), 1.8);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2 * kWaves);  // on both sides of the edge
}

TEST(RollingEdge, RefusesToolsOfOtherBlends) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekEdgeCurve* const edge = model.Segment({-50, 0, 8}, {50, 0, 8});
  // Creating and running stand in one expression, so the test doesn't say which of them refuses
  // the tool, only that no blend comes of it.
  EXPECT_ANY_THROW(model.Roll(edge, floor, std::make_unique<VekChordalFilletTool>(model.newest, 10))->Run());
  EXPECT_ANY_THROW(model.Roll(edge, floor, std::make_unique<VekFilletR1R2Tool>(model.newest, 10, 5))->Run());
}

TEST(RollingEdge, CanBeReplayed) {
  for (const bool varies : {false, true})
    CheckReplay("VekConnectCrvSur", [varies](bool isFirst) {
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
      VekSurface* const top = model.Plane({0, 0, 8}, {1, 0, 8}, {0, 1, 8}, -50, -50, 0, 50);
      VekPLine* const onTop = model.factory->CreatePLine(top->CreateParam(0, -50), top->CreateParam(0, 50), top);
      const double radius = isFirst ? 10 : 11;
      std::unique_ptr<VekConnectTool> tool = std::make_unique<VekConstantFilletTool>(model.newest, radius);
      if (varies) {
        VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -60, 0), VekMathPoint(0, 60, 0));
        const VekCrvLimits on = spine->GetLimits();
        tool = std::make_unique<VekVariableFilletTool>(
            model.newest, spine, model.factory->CreateLinearLaw(0, radius, 1, 15),
            model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      }
      model.Roll(model.Edge(onTop), floor, std::move(tool), {onTop, nullptr}, 1)->Run();
    });
}
