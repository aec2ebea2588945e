// How places, curves and faces lie to the borders of surfaces.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "Bodies.h"
#include "MakeKnots.h"
#include "VekCircle.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMergedCurve.h"
#include "VekPNurbs.h"
#include "VekPointOnEdgeCurve.h"
#include "VekRevolutionSurface.h"
#include "pelmora/analysis/VekCheckFilletQuality.h"
#include "pelmora/analysis/VekOzmSharpnessEvaluator.h"
#include "pelmora/analysis/VekPositionVsSurfaceBorder.h"
#include "pelmora/analysis/VekSurfaceValidMaxBox.h"

using Position = VekPositionVsSurfaceBorder;

// Builds a full cylinder, which closes in u alone, and asks about it in three ways: for a place,
// for a curve on the surface, and for an edge made of two such curves along the seam.
TEST(Borders, PlacesCurvesAndSeams) {
  Bodies model;
  VekSurface* const wall = model.factory->CreateCylinder(kTilted, 30, 0, 50, 0, 2 * VekPI);
  const std::vector<Edge> loop = model.Around(wall);  // v low, u high, v high, u low
  // Read from the surface, so that the test need not know how an angle becomes a parameter.
  const double width = wall->GetLimits().GetHigh().GetParamU();
  short flags[4], sense, orientation, side;
  EXPECT_EQ(Position::IsBorder(wall->CreateParam(0, 50), flags, wall, nullptr), 2);
  // The flags stand for u low, u high, v low and v high, in this order. The place (0, 50) is a
  // corner, so the first and the last are set and the answer counts two borders.
  EXPECT_TRUE(flags[0] && !flags[1] && !flags[2] && flags[3]);
  EXPECT_EQ(Position::IsBorder(wall->CreateParam(10, 20), flags, wall, nullptr), 0);
  // Run round anticlockwise, the surface lies to the left of every border.
  constexpr int kBorders[] = {2, 1, 3, 0};
  // The loop begins at v low, whose flag is number 2, then comes u high with number 1, and so on:
  // kBorders turns the order of the loop into that of the flags.
  for (const int i : {0, 1, 2, 3}) {
    EXPECT_EQ(Position::IsBorder(loop[i].curve, wall, flags, &sense, nullptr, nullptr), 1) << i;
    EXPECT_NE(flags[kBorders[i]], 0) << i;
    EXPECT_EQ(sense, -1) << i;
    // Only u closes.
    EXPECT_EQ(Position::GetClosureNumber(loop[i].curve, &orientation, &side, nullptr, nullptr, nullptr), i % 2) << i;
  }
  VekPCurve* const inside = model.factory->CreatePLine(wall->CreateParam(10, 0), wall->CreateParam(10, 50), wall);
  // The line starts and ends on borders but runs along none of them, so touching is not enough.
  EXPECT_EQ(Position::IsBorder(inside, wall, flags, &sense, nullptr, nullptr), 0);
  VekIsoParameter kind;
  double value, values[2];
  EXPECT_EQ(Position::IsIsoParametric(inside, kind, value, &sense), 1);
  EXPECT_EQ(kind, VekIsoU);
  EXPECT_EQ(value, 10);

  // Older levels know no NURBS along a border.
  const double poles[] = {0, 0, 0, 50};
  // A straight line from (0, 0) to (0, 50), and so along the border at u low, but written as a
  // NURBS.
  VekPCurve* const nurbs = model.factory->CreatePNurbs(MakeKnots(1, {0, 50}), 0, poles, nullptr, wall);
  EXPECT_EQ(Position::IsBorder(nurbs, wall, flags, &sense, nullptr, model.newest), 1);
  EXPECT_EQ(Position::IsBorder(nurbs, wall, flags, &sense, nullptr, nullptr), 0);

  // The edge on the seam has a curve on either side.
  VekPCurve* const low = model.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(0, 50), wall);
  // At u = 0 and at u = width the cylinder has the same points in space, so both lines describe
  // one and the same edge.
  VekPCurve* const high = model.factory->CreatePLine(wall->CreateParam(width, 0), wall->CreateParam(width, 50), wall);
  VekEdgeCurve* const seam =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(low, high);
  // Both curves of the edge lie on this wall, so there are two values to return, and the array
  // must have room for them.
  EXPECT_EQ(Position::IsIsoParametric(seam, wall, kind, values, &sense), 2);
  VekPCurve* curves[4];
  EXPECT_EQ(Position::IsBorder(seam, wall, curves, nullptr, nullptr), 2);
  EXPECT_TRUE(curves[0] == low && curves[1] == high);
  const VekPointOnEdgeCurve* const point = model.factory->CreatePointOnEdgeCurve(low, low->CreateParam(20), seam);
  EXPECT_NE(Position::GetPosVsClosure(point, wall, 1, nullptr, nullptr), 0);
  EXPECT_NE(Position::NextClosure(point, nullptr, nullptr, nullptr, nullptr, nullptr), nullptr);
}

// Lays a second surface against the plane z = 0 along the x axis and compares what each kind of
// evaluator says of the edge between them. A sharpness of 2 is a smooth edge and 1 a sharp one.
// The connect checker has a column of its own, because it also calls edges smooth where the
// surfaces fold back onto each other.
TEST(Borders, SharpnessOfEdges) {
  Bodies model;
  VekGeoFactoryProtected& inner = *VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory);
  const auto makePlane = [&](double a) {
    return model.factory->CreatePlane(
        VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, std::cos(a), std::sin(a))));
  };
  // Touches the plane along the edge from above (1) or below (-1).
  const auto makeTube = [&](int side) {
    // The centre lies 10 above or below the origin and the first direction points back to it, so
    // with radius 10 the angle 0 falls on the x axis. The range from -1 to 1 keeps the edge inside
    // the surface.
    const VekMathAxis axis(VekMathPoint(0, 0, 10 * side), VekMathVector(0, 0, -side), VekMathVector(0, side, 0),
                           VekMathVector(1, 0, 0));
    return model.factory->CreateCylinder(axis, 10, 0, 40, -1, 1);
  };
  // The orientation belongs to the other surface. With it, both tubes count as folded back: the
  // normal of the upper one points down by itself, that of the lower one points up and is turned
  // by -1.
  const struct {
    VekSurface* other;
    short orientation, sharpness, byChecker, convexity;
  } cases[] = {
      {makePlane(0), 1, 2, 2, 0},
      {makePlane(0.01 + 1e-9), 1, 2, 2, 0},  // the tolerance, but for rounding
      {makePlane(0.3), 1, 1, 1, -1},
      {makePlane(-0.3), 1, 1, 1, 1},
      // Folded back; a tube bends away to the side where a plane that is nearly folded back lies.
      {makePlane(VekPI), 1, 1, 2, 0},
      {makePlane(VekPI + 0.3), 1, 1, 1, 1},
      {makeTube(1), 1, 1, 2, 1},
      {makePlane(VekPI - 0.3), 1, 1, 1, -1},
      {makeTube(-1), -1, 1, 2, -1},
  };
  for (const auto& c : cases) {
    VekSurface* const surfaces[2] = {makePlane(0), c.other};
    VekPCurve* curves[2];
    for (const int i : {0, 1})
      curves[i] =
          model.factory->CreatePLine(surfaces[i]->CreateParam(0, 0), surfaces[i]->CreateParam(40, 0), surfaces[i]);
    // A plane has the x axis along u, a tube has it along v. Without this exchange the two curves
    // would not run through the same points from x = 0 to x = 40.
    if (c.other->IsATypeOf(VekCylinderType))
      curves[1] = model.factory->CreatePLine(c.other->CreateParam(0, 0), c.other->CreateParam(0, 40), c.other);
    VekIntCurve* const edge = inner.CreateIntCurve(curves[0], curves[1]);
    const VekCrvParam ends[] = {edge->GetStartLimit(), edge->GetEndLimit()};
    VekPointOnEdgeCurve* const points[] = {model.factory->CreatePointOnEdgeCurve(edge, ends[0], edge),
                                           model.factory->CreatePointOnEdgeCurve(edge, ends[1], edge)};
    const short orientations[] = {1, 1}, own[] = {1, c.orientation};
    for (const auto kind : {VekSharpnessSampling, VekSharpnessQuickSampling, VekSharpnessConnectChecker}) {
      const auto make = [&] {
        return std::unique_ptr<VekOzmSharpnessEvaluator>(VekOzmSharpnessEvaluator::CreateSharpnessEvaluator(
            kind, model.newest, 0.01, points, ends, 1, edge, curves, 1, orientations, own, surfaces, 1, 0));
      };
      const auto op = make();
      VekTopSharpness found;
      // There is no answer before Evaluate has run.
      EXPECT_FALSE(op->GetSharpness(found));
      op->Evaluate();
      ASSERT_TRUE(op->GetSharpness(found));
      // The difference of addresses gives the number of the case; this needs c to be a reference
      // into the array, not a copy.
      const int index = static_cast<int>(&c - cases);
      EXPECT_EQ(found.sharpness, kind == VekSharpnessConnectChecker ? c.byChecker : c.sharpness)
          << index << " " << kind;
      // The checker does not tell convex from concave and leaves 0, even where the edge is sharp.
      EXPECT_EQ(found.convexity, kind == VekSharpnessConnectChecker ? 0 : c.convexity) << index << " " << kind;

      // The switch is shared by all evaluators and is read when one is made: the forced one still
      // answers like the checker after the reset. Without the reset, the evaluators of the next
      // round would be forced too.
      VekOzmSharpnessEvaluator_CONNECT_CHECKER::SetForced();
      const auto forced = make();
      VekOzmSharpnessEvaluator_CONNECT_CHECKER::ResetForced();
      forced->Evaluate();
      ASSERT_TRUE(forced->GetSharpness(found));
      EXPECT_EQ(found.sharpness, c.byChecker) << index << " " << kind;
    }
  }
}

TEST(Borders, FilletsAgainstTheirSupports) {
  Bodies model;
  // A quarter of a tube between the floor and a wall; then the same, lifted and so no longer tangent.
  VekSurface* const floor =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  VekSurface* const wall =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  for (const double lift : {0.0, 0.5}) {
    // The axis runs along x at a distance of 5 from the wall and 5 + lift from the floor. At angle
    // 0 the tube is at height lift, at a quarter turn it reaches the wall at y = 0.
    const VekMathAxis axis(VekMathPoint(0, 5, 5 + lift), VekMathVector(0, 0, -1), VekMathVector(0, -1, 0),
                           VekMathVector(-1, 0, 0));
    VekSurface* const fillet = model.factory->CreateCylinder(axis, 5, 0, 40, 0, VekPIBY2);
    double distance[2], angle[2], time[2] = {0, 0};
    VekCheckFilletQuality(model.factory, floor, wall, fillet, distance, angle, time, model.newest);
    EXPECT_NEAR(distance[0], lift, 1e-6);
    EXPECT_NEAR(distance[1], 0.5 * lift, 1e-6);
    // Lifting moves the tube without tilting it, so along the floor it stays parallel and only the
    // distance grows.
    EXPECT_NEAR(angle[0], 0, 1e-6);
  }
}

TEST(Borders, WhereSurfacesOfRevolutionFold) {
  Bodies model;
  // A circle that crosses the axis: the surface is sound between the crossings.
  const VekMathPlane plane(VekMathPoint(3, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  // Centre at x = 3 and radius 5: the circle meets the axis where 3 + 5 cos(t) = 0, at about 127
  // and 233 degrees.
  VekCurve* const profile = model.factory->CreateCircle(5, plane);
  VekSurface* const surface =
      model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 2 * VekPI);
  const VekSurLimits whole = surface->GetLimits();
  VekSurLimits box;
  int reduced[4];
  // The search grows from the low corner, where the circle is at x = 8. It has to stop at the
  // first crossing, after about 0.35 of the turn, hence less than half.
  ProtectedGetSurfaceValidMaxBox(model.factory, surface, whole.GetLow(), box, reduced, 0, model.newest, nullptr);
  EXPECT_LT(box.GetHigh().GetParamU(), 0.5 * whole.GetHigh().GetParamU());
  // The second entry belongs to the high end of u, the one that was cut back.
  EXPECT_EQ(reduced[1], 1);
}
