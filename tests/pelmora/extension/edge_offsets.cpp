// Surfaces that leave an edge along the normals of its faces.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/extension/VekExtrapolSurfacesForOffset.h"
#include "pelmora/extension/VekPCurvesOffset.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

// A cylinder cut by a slanted plane; the curves run by the length along the cylinder's circle.
struct Edge : TestModel {
  // The cutting plane is z = kSlope * x, so a point at angle a on the circle has height 0.5 * 20 *
  // cos(a). That is at most 10 in size and stays well inside the cylinder's heights of -50 to 50.
  static constexpr double kRadius = 20, kSlope = 0.5;
  // curves[0] lies on the cylinder and curves[1] on the plane. The same t gives the same place in
  // space on both, and the tests rely on this when they compare the two at one t.
  VekPCurve* curves[2];
  VekEdgeCurve* edge;
  Edge() {
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const double stretch = std::hypot(1, kSlope);
    VekSurface* cylinder = factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), kRadius, -50, 50, 0, 6.28);
    VekSurface* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, kSlope) / stretch, y));
    VekMathSetOfPointsND params(1), points(4), d1(4), d2(4);
    // The steps are whole numbers, so t hits 60 exactly and there are 41 points, from angle 1 to
    // angle 3. That range keeps clear of the cylinder's seam at 0 and 6.28.
    for (double t = 20; t <= 60; t += 1) {
      const double a = t / kRadius, c = std::cos(a), s = std::sin(a), r = kRadius;
      // One row serves both curves: the first two numbers are the place on the cylinder (length
      // along the circle, height), the last two the place on the plane. The plane's first axis has
      // unit length, so x = r * c turns into stretch * r * c there. v and w are the first and
      // second derivatives by t, with da/dt = 1 / r; a change to p has to be carried through both.
      const double p[] = {t, kSlope * r * c, stretch * r * c, r * s}, v[] = {1, -kSlope * s, -stretch * s, c},
                   w[] = {0, -kSlope * c / r, -stretch * c / r, -s / r};
      params.AddPoint(&t), points.AddPoint(p), d1.AddPoint(v), d2.AddPoint(w);
    }
    // The pair of numbers before the surface picks the columns of the shared rows: 0 and 1 for the
    // cylinder, 2 and 3 for the plane.
    curves[0] = factory->CreatePSpline(params, points, d1, d2, 0, 1, cylinder);
    curves[1] = factory->CreatePSpline(params, points, d1, d2, 2, 3, plane);
    edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateIntCurve(curves[0], curves[1]);
  }
};

// Gives the normal that the operator itself works with at parameter t, so the tests expect the
// same orientation as the rules have. The point is filled in too but dropped, and the derivatives
// are not asked for.
VekMathVector GetNormal(const VekPCurve* curve, double t) {
  VekMathPoint point;
  VekMathVector normal;
  VekPCurvesOffset::EvalConstraintsData(curve, curve->CreateParam(t), point, normal, nullptr, nullptr);
  return normal;
}

// For each choice, checks the finished surface and its rules at places along the edge, starting
// from either curve. Choice 1 takes the normal of the first face, choice 2 that of the second, and
// the others are all expected to give the bisector of the two.
TEST(PCurvesOffset, RulesLieBetweenTheNormals) {
  for (const int choice : {0, 1, 2, 3, 4}) {
    const Edge scene;
    const std::unique_ptr<VekPCurvesOffset> op(
        CreatePCurvesOffset(scene.factory, scene.newest, scene.edge, scene.curves[0], scene.curves[1],
                            scene.curves[0]->GetLimits(), scene.curves[1]->GetLimits(), -3, 5));
    op->SetChoiceOfSurface(choice);
    // What comes back is an index into the two surfaces and not the number that was set: 2 reads
    // back as 1, and the rest as 0.
    EXPECT_EQ(op->GetChoiceOfSurface(), choice == 2 ? 1 : 0);
    op->Run();
    const VekSurface* surface = op->GetSurface();
    ASSERT_NE(surface, nullptr);
    // The step of 0.77 puts most samples between the whole-numbered points the curves were built
    // from, so the surface is tested where it had to interpolate.
    for (double t = 21; t < 59; t += 0.77) {
      const VekMathVector a = GetNormal(scene.curves[0], t), b = GetNormal(scene.curves[1], t);
      // Dividing the sum by its length gives a unit bisector. It needs normals that are not
      // opposite; here their cosine stays within about 0.45 of zero, so the sum is never short.
      const VekMathVector along = choice == 1 ? a : choice == 2 ? b : (a + b) / (a + b).Norm();
      const VekMathPoint point = scene.curves[0]->EvalPoint(scene.curves[0]->CreateParam(t));
      for (VekPCurve* curve : scene.curves) {
        VekSurParam on;
        // Places on either curve must lead to the same point of the surface, although the surface
        // has only one parameter along the edge.
        op->GetSurParamFromCrvParam(curve->CreateParam(t), curve, on);
        EXPECT_LT(surface->EvalPoint(on).DistanceTo(point), 1e-3);
        const VekPLine* rule = op->CreateRuleLine(curve->CreateParam(t), curve);
        ASSERT_NE(rule, nullptr);
        // The rule's limits are the signed offsets, so the low end lies 3 behind the edge and the
        // high end 5 in front of it.
        EXPECT_LT(rule->EvalPoint(rule->GetLimits().GetLow()).DistanceTo(point - along * 3), 1e-3);
        EXPECT_LT(rule->EvalPoint(rule->GetLimits().GetHigh()).DistanceTo(point + along * 5), 1e-3);
      }
    }
    EXPECT_TRUE(op->IsLengthValid(-3, 5));
    if (choice == 1) {
      // From a radius of 20 a length of -25 passes the axis, where all rules would cross, while -3
      // stops 17 short of it.
      EXPECT_FALSE(op->IsLengthValid(-25, 5));  // the normals of a cylinder meet on its axis
    }
  }
}

// Two faces whose curves run against each other, and no edge that says so.
TEST(PCurvesOffset, FindsPlacesOfTheOtherCurveWithoutAnEdge) {
  const TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface *const floor = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y)),
                    *const wall = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, z));
  VekPCurve *const there = model.factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(10, 0), floor),
                   *const back = model.factory->CreatePLine(wall->CreateParam(10, 0), wall->CreateParam(0, 0), wall);
  const std::unique_ptr<VekPCurvesOffset> op(CreatePCurvesOffset(model.factory, model.newest, nullptr, there, back,
                                                                 there->GetLimits(), back->GetLimits(), 0, 5));
  // Taking the floor's normal alone builds the surface from the first curve, so the places asked
  // for on the second one really have to be translated.
  op->SetChoiceOfSurface(1);
  op->Run();
  for (const VekCrvParam& end : {back->GetStartLimit(), back->GetEndLimit()}) {
    VekSurParam on;
    op->GetSurParamFromCrvParam(end, back, on);
    EXPECT_LT(op->GetSurface()->EvalPoint(on).DistanceTo(back->EvalPoint(end)), 1e-6);
  }
}

// Parallel rules along a line should give a true plane, and rules along a circle in a plane a true
// cylinder, not a spline that comes close. Only the diagonal of a bent surface is left to the
// general type. Each case has a single curve, with a null partner and empty limits in its place.
TEST(PCurvesOffset, SimpleRulesGiveSimpleSurfaces) {
  const TestModel model;
  VekSurface* plane = model.factory->CreatePlane(VekMathPlane());
  VekPCurve* line = model.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(10, 0), plane);
  VekPCurve* circle = model.factory->CreatePCircle(7, plane->CreateParam(1, 2), 0, 2, plane);
  VekPCurve* whole = model.factory->CreatePCircle(7, plane->CreateParam(1, 2), plane);
  RandomSurfaces random(model.factory, 3);
  VekSurface* bent = random.Make("NURBS");
  double u0, v0, u1, v1;
  bent->GetLimits().GetExtremities(u0, v0, u1, v1);
  // The line joins opposite corners of the parameter range, so it follows no parameter line and
  // the normal varies along it in both directions.
  VekPCurve* onBent = model.factory->CreatePLine(bent->CreateParam(u0, v0), bent->CreateParam(u1, v1), bent);
  const std::pair<VekPCurve*, unsigned> cases[] = {
      {line, VekPlaneType}, {circle, VekCylinderType}, {whole, VekCylinderType}, {onBent, VekSpecSurfaceType}};
  for (const auto& [curve, type] : cases) {
    VekPCurvesOffset op(model.factory, model.newest, nullptr, curve, nullptr, curve->GetLimits(), VekCrvLimits(), -1,
                        4);
    op.Run();
    ASSERT_NE(op.GetSurface(), nullptr);
    EXPECT_EQ(op.GetSurface()->GetType(), type);
    const VekCrvLimits limits = curve->GetLimits();
    if (type == VekCylinderType) {  // a whole circle covers it all, seam to seam
      VekSurLimits box;
      // For the whole circle both ends are the same point in space. A box made from the end points
      // alone could shrink to nothing at the seam, so its width has to equal the curve's full
      // parameter range.
      op.GetUVBox(curve, limits, box);
      EXPECT_NEAR(box.GetHigh().GetParamU() - box.GetLow().GetParamU(), limits.GetHighParam() - limits.GetLowParam(),
                  1e-9);
    }
    // Both ends are included, which for the whole circle tests the seam from either side.
    for (int i = 0; i <= 20; ++i) {
      const double t = limits.GetLowParam() + (limits.GetHighParam() - limits.GetLowParam()) * i / 20;
      const VekPLine* rule = op.CreateRuleLine(curve->CreateParam(t), curve);
      ASSERT_NE(rule, nullptr);
      // The expected end is computed straight from the curve and its normal, not from the surface,
      // with the high offset of 4.
      const VekMathPoint end = curve->EvalPoint(curve->CreateParam(t)) + GetNormal(curve, t) * 4;
      EXPECT_LT(rule->EvalPoint(rule->GetLimits().GetHigh()).DistanceTo(end), 1e-3);
    }
  }
}

// The notch takes up little of the curve's length, so a surface fitted to widely spaced samples
// would pass straight over it. The check therefore asks for a place inside the notch, 0.45 past
// where it is set.
TEST(PCurvesOffset, AWallFollowsANotchInAShortArc) {
  const TestModel model;
  VekPCurve* const curve = Notched{.place = 42.4}.MakePCurve(model.factory, model.factory->CreatePlane(VekMathPlane()));
  VekPCurvesOffset op(model.factory, model.newest, nullptr, curve, nullptr, curve->GetLimits(), VekCrvLimits(), 0, 4);
  op.Run();
  const VekCrvParam bottom = curve->CreateParam(42.85);
  VekSurParam on;
  op.GetSurParamFromCrvParam(bottom, curve, on);
  // The offsets start at 0, so the curve itself lies on the surface and the mapped place must fall
  // back onto it.
  EXPECT_LT(op.GetSurface()->EvalPoint(on).DistanceTo(curve->EvalPoint(bottom)), 1e-3);
}

TEST(PCurvesOffset, RulesMayCrossInAShortPatchOnly) {
  const TestModel model;
  const Notched notched{.width = 0.6, .isSmooth = true};
  // The term with row * x shears the sheet as it rises, so it is not a plain extrusion of the
  // notch.
  VekSurface* const sheet = notched.MakeSurface(model.factory, 2, [](double x, double notch, int row) {
    return VekMathPoint(x, notch + 0.05 * row * x, 40 * row);
  });
  // The curve climbs from 0.3 to 0.7 across the sheet, so it follows neither border.
  VekPCurve* const curve = model.factory->CreatePLine(sheet->CreateParam(0, 0.3), sheet->CreateParam(100, 0.7), sheet);
  VekPCurvesOffset op(model.factory, model.newest, nullptr, curve, nullptr, curve->GetLimits(), VekCrvLimits(), 0, 1);
  op.Run();
  // The lengths asked about need not be those of the run, which were 0 to 1. With a bending radius
  // of 0.05, rules of 0.01 end before they can cross, while rules of 1 go 20 times past that
  // radius.
  EXPECT_TRUE(op.IsLengthValid(-0.01, 0.01));
  EXPECT_FALSE(op.IsLengthValid(-1, 1));  // the notch bends with a radius of 0.05
}

// A plane and a surface that turns away from it in one short patch share a straight border.
TEST(PCurvesOffset, SeesAShortTurnOfEitherSurface) {
  const TestModel model;
  VekSurface* const plane =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  const Notched notched{.place = 20.4, .depth = 20};
  // Row 0 gives (x, 0, 0) whatever the notch, so the border stays straight and only the surface
  // above it leans. Nothing in the shape of the curve hints at the turn; it shows in the normals
  // alone.
  VekSurface* const turning = notched.MakeSurface(
      model.factory, 2, [](double x, double notch, int row) { return VekMathPoint(x, notch * row, 40 * row); });
  VekPCurve* const curves[2] = {
      model.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(100, 0), plane),
      model.factory->CreatePLine(turning->CreateParam(0, 0), turning->CreateParam(100, 0), turning)};
  // Each surface takes its turn as the first one, so the short turn has to be noticed in whichever
  // place it is passed.
  for (const int first : {0, 1}) {
    VekPCurve *const a = curves[first], *const b = curves[1 - first];
    VekPCurvesOffset op(model.factory, model.newest, nullptr, a, b, a->GetLimits(), b->GetLimits(), -1, 4);
    op.Run();
    // 10 and 60 lie far from the notch, where the two surfaces go on alike; 20.85 and 21.1 lie
    // just past its place at 20.4, where the normals part.
    for (const double t : {10., 20.85, 21.1, 60.}) {
      const VekMathVector along = GetNormal(a, t) + GetNormal(b, t);
      const VekPLine* const rule = op.CreateRuleLine(a->CreateParam(t), a);
      ASSERT_NE(rule, nullptr);
      // No choice was set, so the bisector is expected. Both lines run by x, so parameter t is the
      // point (t, 0, 0), and the factor stretches the sum of the normals to the length 4.
      const VekMathPoint end = VekMathPoint(t, 0, 0) + along * (4 / along.Norm());
      EXPECT_LT(rule->EvalPoint(rule->GetLimits().GetHigh()).DistanceTo(end), 1e-3) << first << " " << t;
    }
  }
}

// Demands the plane's normal at the high end, where the rule would otherwise follow the bisector.
// The two directions differ by more than 30 degrees, which moves the tip of a rule of length 5 by
// over 2.5, so a constraint that was ignored cannot pass.
TEST(PCurvesOffset, KeepsItsConstraints) {
  const Edge scene;
  const VekPCurve* curve = scene.curves[0];
  const VekCrvLimits limits = curve->GetLimits();
  const VekMathPoint point = curve->EvalPoint(limits.GetHigh());
  const VekMathVector wanted = GetNormal(scene.curves[1], limits.GetHighParam());
  const std::unique_ptr<VekPCurvesOffset> op(CreatePCurvesOffset(scene.factory, scene.newest, scene.edge,
                                                                 scene.curves[0], scene.curves[1], limits,
                                                                 scene.curves[1]->GetLimits(), -3, 5));
  // The third argument is the side: 0 for the low end of the curve, 1 for the high end.
  // Constraints are given before Run, which builds the surface from them.
  op->SetConstraintsAtExtremities(point, wanted, 1, nullptr, nullptr);
  op->Run();
  const VekSurface* surface = op->GetSurface();
  // The surface takes the first curve's parameter along the edge and the signed length along the
  // rule across it, so (high, 5) is the tip of the last rule.
  EXPECT_LT(surface->EvalPoint(surface->CreateParam(limits.GetHighParam(), 5)).DistanceTo(point + wanted * 5), 1e-3);
}

// Both ends ask for a normal that is tilted slightly from the natural one. The cylinder's normals
// are horizontal, so adding 0.01 in z turns them by about 0.01 radians, and the tip of a rule of
// length 5 moves by 0.05. An allowance of 0.001 is too small for this and the tilt is kept; with
// 0.1 the first end returns to the natural normal.
TEST(PCurvesOffset, NeedNotKeepWhatIsNearlySo) {
  const VekMathVector tilt(0, 0, 0.01);
  for (const double allowed : {0.001, 0.1}) {
    const Edge scene;
    const VekPCurve* curve = scene.curves[0];
    const VekCrvLimits limits = curve->GetLimits();
    VekPCurvesOffset op(scene.factory, scene.newest, nullptr, scene.curves[0], nullptr, limits, VekCrvLimits(), 0, 5);
    VekMathPoint points[2];
    VekMathVector normals[2], dPoint, dNormal;
    for (const short side : {0, 1}) {
      // The derivatives are those of the untilted normal and are passed on unchanged; only the
      // direction itself departs from what the surface would have by itself.
      VekPCurvesOffset::EvalConstraintsData(curve, side == 0 ? limits.GetLow() : limits.GetHigh(), points[side],
                                            normals[side], &dPoint, &dNormal);
      const VekMathVector wanted = (normals[side] + tilt) / (normals[side] + tilt).Norm();
      op.SetConstraintsAtExtremities(points[side], wanted, side, &dPoint, &dNormal);
    }
    op.SetAlphaUserG0(allowed);
    op.SetAlphaUserG1(allowed);
    // A refused value must not disturb the one set before, since the run below is still judged by
    // allowed.
    EXPECT_THROW(op.SetAlphaUserG1(1.6), VekError::ThrowSmartPtr);
    op.Run();
    for (const int side : {0, 1}) {  // only the first end may be let go
      const VekSurface* surface = op.GetSurface();
      const VekMathPoint top =
          surface->EvalPoint(surface->CreateParam(side == 0 ? limits.GetLowParam() : limits.GetHighParam(), 5));
      const double moved = top.DistanceTo(points[side] + normals[side] * 5);
      EXPECT_NEAR(moved, side == 0 && allowed > 0.01 ? 0 : 0.05, 1e-3) << side << " " << allowed;
    }
  }
}

// A floor and a wall that stands on its border y = 0, at an angle to the floor; positive offsets go down, and away from
// the room.
struct Room : TestModel {
  VekSurface* sheets[2];
  VekEdgeCurve* edge;
  // Declared in the derived part, so it is destroyed before the model whose factory it was given.
  std::unique_ptr<VekExtrapolSurfacesForOffset> op;
  explicit Room(double offset, double bend = 0, double scale = 1, double angle = VekPIBY2) : TestModel(scale) {
    const VekKnotVector along = MakeKnots(1, {0, 10 * s}), across = MakeKnots(3, {0, 10 * s});
    VekPCurve* curves[2];
    for (int k = 0; k < 2; ++k) {
      VekMathGridOfPoints poles(2, 4);
      for (int i = 0; i < 2; ++i)
        for (int j = 0; j < 4; ++j) {
          // Four evenly spaced poles make the parameter across equal to the distance out from the
          // edge. The rise is 0, 2, 2, 0 times bend, which leaves the border in place and gives a
          // slope of 0.6 * bend there. A positive bend bulges both sheets into the room.
          const double out = 10. / 3 * j * s, up = bend * j * (3 - j) * s;
          // The floor's poles run against x and the wall's along it. This turns the floor's normal
          // down and the wall's out of the room, so that one sign of offset means the same for
          // both.
          poles(i, j) = k == 0 ? VekMathPoint(10 * s * (1 - i), out, up)
                               : VekMathPoint(10 * s * i, out * std::cos(angle) + up * std::sin(angle),
                                              out * std::sin(angle) - up * std::cos(angle));
        }
      sheets[k] = factory->CreateNurbsSurface(along, across, 0, poles, nullptr);
      // Starting the floor's line at its high end undoes the reversed poles: both lines then run
      // from x = 0 to x = 10 * s, as the merged edge needs.
      const double from = k == 0 ? 10 * s : 0;
      curves[k] =
          factory->CreatePLine(sheets[k]->CreateParam(from, 0), sheets[k]->CreateParam(10 * s - from, 0), sheets[k]);
    }
    edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits());
    op.reset(CreateExtrapolationForOffset(factory, newest, edge, edge->GetLimits(), sheets[0], sheets[1], offset * s,
                                          offset * s, VekSkillRunNow));
  }
};

// At a right angle, offsets of 2 meet at y = -2, z = -2, outside both sheets, so each has to grow
// past its low border. Offsets of -2 meet at y = 2, z = 2, over the sheets as they are, and
// nothing is extended.
TEST(ExtrapolSurfacesForOffset, SurfacesReachWhereTheirOffsetsMeet) {
  for (const double offset : {2.0, -2.0}) {
    const Room room(offset);
    EXPECT_EQ(room.op->GetNumberOfPoints(), 33);
    for (int k = 0; k < 2; ++k) {
      int sides;
      const int diagnostic = room.op->GetDiagnosticForSurface(k, sides);
      const double low = room.sheets[k]->GetMaxLimits().GetLow().GetParamV();
      EXPECT_EQ(sides, offset > 0 ? VekExtrapolSurfacesForOffset::SideLowV : 0);
      EXPECT_EQ(diagnostic, offset > 0 ? VekExtrapolSurfacesForOffset::BeyondLimits
                                       : VekExtrapolSurfacesForOffset::NoExtrapolation);
      // The second condition matters for -2: an unchanged border at 0 is also below 2, and only
      // the comparison with 0 tells that the sheet did not grow.
      EXPECT_EQ(low < -offset && low<0, offset> 0);
    }
    VekSurLimits boxes[2];
    room.op->GetBoxOnSurfaces(boxes[0], boxes[1]);
    // The box covers just the places under the meeting line, not the sheet, so for an offset of -2
    // its low side is at +2.
    EXPECT_NEAR(boxes[0].GetLow().GetParamV(), -offset, 1e-9);
  }
}

// The wall goes on from the floor but for a third of a degree.
TEST(ExtrapolSurfacesForOffset, OffsetsMeetBesideAnAlmostSmoothEdge) {
  constexpr double kTurn = 0.006;
  const Room room(5, 0, 1, VekPI - kTurn);
  VekSurLimits boxes[2];
  room.op->GetBoxOnSurfaces(boxes[0], boxes[1]);
  for (const int k : {0, 1}) {
    // Two planes that turn by an angle and move out by d meet d * tan(turn / 2) beyond the edge.
    // For a right angle that is d itself; here it is 5 * tan(0.003), about 0.015. The offset
    // planes are nearly parallel, which makes their meeting line hard to place.
    EXPECT_NEAR(boxes[k].GetLow().GetParamV(), -5 * std::tan(kTurn / 2), 1e-6);
    EXPECT_LT(room.sheets[k]->GetMaxLimits().GetLow().GetParamV(), -5 * std::tan(kTurn / 2));
  }
}

TEST(ExtrapolSurfacesForOffset, BentSurfacesReachFarEnough) {
  // The slopes at the edge are -0.9 and 0.6. With -1.5 the sheets open to about 174 degrees and
  // are almost smooth across the edge; with 1.0 they close to about 28 degrees.
  for (const double bend : {-1.5, 1.0}) {
    const Room room(3, bend), large(3, bend, 100);
    VekSurLimits own[2], scaled[2];
    room.op->GetBoxOnSurfaces(own[0], own[1]), large.op->GetBoxOnSurfaces(scaled[0], scaled[1]);
    // A room 100 times as large must give the same answer 100 times as large, so no fixed length
    // may decide how far the search goes.
    EXPECT_NEAR(own[0].GetLow().GetParamV(), scaled[0].GetLow().GetParamV() / 100, 1e-6) << bend;
    VekExtrapolSurfacesForOffset again(room.factory, room.newest, room.edge, room.edge->GetLimits(), room.sheets[0],
                                       room.sheets[1], 3, 3);
    // The room's own run has already extended the sheets. A second operator that is given their
    // present limits should find them large enough.
    for (int k = 0; k < 2; ++k)
      again.SetLimits(k, room.sheets[k]->GetMaxLimits(), VekExtrapolSurfacesForOffset::SidesAll);
    again.Run();
    for (int k = 0; k < 2; ++k) {
      int sides;
      EXPECT_EQ(again.GetDiagnosticForSurface(k, sides), VekExtrapolSurfacesForOffset::NoExtrapolation) << bend;
    }
    // Narrow limits count only on sides that must stay as they are.
    for (const int allowed : {int{VekExtrapolSurfacesForOffset::SidesAll}, 0}) {
      // The limits are cut back to the original 10 by 10. If all sides may move, the sheet behind
      // them still reaches far enough; if none may, the same need cannot be met. The operator is
      // reused, so each Run has to start from the limits set last.
      for (int k = 0; k < 2; ++k)
        again.SetLimits(k, VekSurLimits(0, 0, 10, 10, room.sheets[k]->GetParamReference()), allowed);
      again.Run();
      int sides;
      EXPECT_EQ(again.GetDiagnosticForSurface(0, sides), allowed ? VekExtrapolSurfacesForOffset::NoExtrapolation
                                                                 : VekExtrapolSurfacesForOffset::CannotExtrapolate);
    }
  }
}

TEST(ExtrapolSurfacesForOffset, BoxesCoverTheWholeEdge) {
  const TestModel model;
  VekSurface* const floor = model.factory->CreatePlane(VekMathPlane());
  VekMathSetOfPointsND points(2);
  for (int i = 0; i <= 20; ++i) {  // straight but for one bay
    // The point at x = 4 stands 3 out while its neighbours at 3.5 and 4.5 are back on the line, so
    // the bay takes up about a tenth of the edge.
    const double uv[] = {i / 2., i == 8 ? 3. : 0.};
    points.AddPoint(uv);
  }
  VekPCurve* const foot = model.factory->CreatePSpline(points, 0, 1, floor);
  VekSurface* const wall =
      model.factory->CreateTabulatedCylinder(foot, foot->GetLimits(), VekMathDirection(0, 0, 1), 0, 10);
  const VekSurLimits area = wall->GetLimits();
  VekPCurve* const line = model.factory->CreatePLine(
      area.GetLow(), wall->CreateParam(area.GetHigh().GetParamU(), area.GetLow().GetParamV()), wall);
  const VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(foot, line);
  VekExtrapolSurfacesForOffset op(model.factory, model.newest, edge, edge->GetLimits(), floor, wall, 0.01, 0.01);
  op.Run();
  VekSurLimits onFloor, onWall;
  op.GetBoxOnSurfaces(onFloor, onWall);
  // An offset of 0.01 hardly moves the edge, so the box has to reach almost the full 3. Samples
  // that miss the bay would leave it near 0.
  EXPECT_GT(onFloor.GetHigh().GetParamV(), 2.99);
}

// The border of two wavy sheets that lean on each other at 45 degrees is straight on both, but that of their offsets is
// not: it comes farthest where the waves are steepest, which may be in one of them only.
TEST(ExtrapolSurfacesForOffset, BoxesCoverTheEdgeOfWaves) {
  const TestModel model;
  constexpr int kWaves = 40;
  constexpr double kSteepest = 2, kOffset = 0.01;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 40 * kWaves; ++i) {
    // The argument a runs over 40 full waves and is 0 at i = 920, away from the middle. The slope
    // there is 2, while the exponential has died out on the other waves, whose slope stays at 1 or
    // less.
    const double a = Vek2PI * (i / 40. - 23), place[] = {a, 0, (1 + (kSteepest - 1) * std::exp(-a * a)) * std::sin(a)};
    points.AddPoint(place);
  }
  VekCurve* const wave = model.factory->CreateSpline(points);
  VekSurface* sheets[2];
  VekPCurve* borders[2];
  for (const int k : {0, 1}) {
    // For k = 0 the wave is swept along y, for k = 1 along y and z alike, so the sheets share the
    // wave and lean apart by 45 degrees.
    sheets[k] = model.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(0, 1, k), 0, 10);
    const VekSurLimits area = sheets[k]->GetLimits();
    borders[k] = model.factory->CreatePLine(
        area.GetLow(), sheets[k]->CreateParam(area.GetHigh().GetParamU(), area.GetLow().GetParamV()), sheets[k]);
  }
  const VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(borders[0], borders[1]);
  VekExtrapolSurfacesForOffset op(model.factory, model.newest, edge, edge->GetLimits(), sheets[0], sheets[1], kOffset,
                                  0);
  op.Run();
  VekSurLimits boxes[2];
  op.GetBoxOnSurfaces(boxes[0], boxes[1]);
  // The side on which the offsets meet depends on the normal's direction, so sizes are compared
  // instead of signed values.
  const double reached[] = {std::fabs(boxes[0].GetLow().GetParamV()), std::fabs(boxes[0].GetHigh().GetParamV())};
  EXPECT_NEAR(std::min(reached[0], reached[1]), kOffset, 2e-4);
  // Moving the first sheet by d along its normal lifts it by d * hypot(1, slope), and the second
  // sheet, rising as fast as y, meets it at that y. Crests give 0.01, ordinary waves at most
  // 0.0141, and the steep one 0.0224. The tolerance of 2e-4 tells these apart.
  EXPECT_NEAR(std::max(reached[0], reached[1]), std::hypot(1, kSteepest) * kOffset, 2e-4);
}

// Each function builds its own model and runs the operator once, with first choosing between two
// sets of inputs, so that two runs of one kind differ in their values or in the settings used.
TEST(EdgeOffsets, RunsAreReplayed) {
  CheckReplay("VekExtrapolSurfacesForOffset", [](bool first) { Room room(first ? 2 : 3); });
  CheckReplay("VekExtrapolSurfacesForOffset", [](bool first) {  // planes that end at their edge
    const TestModel model;
    const VekMathVector x(1, 0, 0), sides[] = {VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)};
    VekPlane* planes[2];
    VekPCurve* lines[2];
    for (int k = 0; k < 2; ++k) {
      planes[k] = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, sides[k]));
      // Cutting the planes to 0 to 10 puts the edge on their low border, so the run has to extend
      // them.
      planes[k]->SetLimits(VekSurLimits(0, 0, 10, 10, planes[k]->GetParamReference()));
      lines[k] = model.factory->CreatePLine(planes[k]->CreateParam(0, 0), planes[k]->CreateParam(10, 0), planes[k]);
    }
    const VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
            ->CreateMergedCurve(lines[0], lines[0]->GetLimits(), lines[1], lines[1]->GetLimits());
    // The offsets have opposite signs because the first plane's normal points up into the corner
    // and the second's points out of it. The pair -2 and 2 moves both planes outwards, to z = -2
    // and y = -2.
    VekExtrapolSurfacesForOffset(model.factory, model.newest, edge, edge->GetLimits(), planes[0], planes[1],
                                 first ? -2 : -3, first ? 2 : 3)
        .Run();
  });
  CheckReplay("VekPCurvesOffset", [](bool first) {
    const Edge scene;
    const std::unique_ptr<VekPCurvesOffset> op(
        CreatePCurvesOffset(scene.factory, scene.newest, scene.edge, scene.curves[0], scene.curves[1],
                            scene.curves[0]->GetLimits(), scene.curves[1]->GetLimits(), -3, 5));
    op->SetChoiceOfSurface(first ? 1 : 3);
    if (first) op->SetAlphaUserG1(0.1);
    op->Run();
  });
  CheckReplay("VekPCurvesOffset", [](bool first) {
    const Edge scene;
    VekPCurvesOffset op(scene.factory, scene.newest, nullptr, scene.curves[0], nullptr, scene.curves[0]->GetLimits(),
                        VekCrvLimits(), -3, 5);
    VekSurface* plane = scene.factory->CreatePlane(VekMathPlane());
    if (first)
      op.ForceSurface(plane, plane->GetLimits());
    else
      op.ForceThroughPoint(scene.curves[0]->EvalPoint(scene.curves[0]->GetLimits().GetLow()));
    op.Run();
  });
  CheckReplay("VekPCurvesOffset", [](bool first) {  // the result is a plane that was there before
    const TestModel model;
    const VekMathVector x(1, 0, 0), z(0, 0, 1);
    VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
    VekPCurve* const line = model.factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(10, 0), floor);
    VekPCurvesOffset op(model.factory, model.newest, nullptr, line, nullptr, line->GetLimits(), VekCrvLimits(), -1, 4);
    // The plane spanned by z and x through this point is y = 0, just where the rules of the line
    // lie. Only its origin differs from a plane built on the line: with -3, the line's start is at
    // -7 along z and 3 along x, so parameters must be converted and not taken over.
    op.SetPreviousSurface(model.factory->CreatePlane(VekMathPlane(VekMathPoint(first ? -3 : -4, 0, 7), z, x)));
    op.Run();
  });
}

}  // namespace
