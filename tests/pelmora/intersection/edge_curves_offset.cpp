// Edge curves carried over to the offsets of their surfaces; the curves of an edge are up to 100 resolutions apart.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "GapEdge.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInternalError.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekOffsetSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekEdgeCurveOffset.h"

namespace {

constexpr double kGaps[] = {0, 1e-4, 1.5e-3, 1e-2, 1e-1};
constexpr double kResolution = 1e-3;

// The offset covers the full limits of its surface. Its positive side is that of the surface
// normal, as EvalOffset below assumes too. The result is a new object of the factory, so make it
// before counting objects.
VekOffsetSurface* Offset(VekSurface* surface, double distance) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(surface->GetFactory())
      ->CreateOffsetSurface(distance, surface, surface->GetLimits());
}

// A point of a curve on a surface, and what it becomes on the offset.
VekMathPoint EvalOffset(const VekPCurve* curve, const VekCrvParam& at, double distance) {
  // The parameter must belong to this very curve. The normal is multiplied by the distance as it
  // is, which needs a normal of length 1; a negative distance goes to the other side.
  VekSurParam place;
  VekMathVector normal;
  curve->GetSurParam(at, place);
  curve->GetSurface()->EvalNormal(place, normal);
  return curve->EvalPoint(at) + normal * distance;
}

// The edge of two curves that run alike.
VekEdgeCurve* Join(VekPCurve* const curves[2], double gap) {
  VekMathSetOfPointsND pairs(2);
  for (const double ratio : {0., 1.}) {
    double row[2];
    // Low limits are paired with low ones and high with high: ranges 0 to 10 and 0 to 20 give the
    // rows (0, 0) and (10, 20). Curves running in opposite directions would have their wrong ends
    // tied together.
    for (int k = 0; k < 2; ++k)
      row[k] = std::lerp(curves[k]->GetLimits().GetLowParam(), curves[k]->GetLimits().GetHighParam(), ratio);
    pairs.AddPoint(row);
  }
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(curves[0]->GetFactory())
      ->CreateMergedCurve(curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), pairs, gap);
}

}  // namespace

TEST(EdgeCurveOffsets, EveryCurveGoesWithItsSurface) {
  for (const bool isNewest : {false, true})
    for (unsigned seed = 0; seed < 30; ++seed)
      for (const double gap : kGaps) {
        SCOPED_TRACE(testing::Message() << seed << " gap " << gap << " newest " << isNewest);
        const TestModel m;
        const GapEdge edge(m.factory, seed, gap);
        // Side and number of offsets change with different periods, 2 and 3, so six seeds in a row
        // contain every combination: seed 0 has -5 with one offset, 1 has 5 with two, 2 has -5
        // with two, 3 has 5 with one.
        const double distance = seed % 2 ? 5 : -5;
        const bool hasBoth = seed % 3 != 0;
        // Without a second offset the result carries only the first curve, so the expected number
        // of curves below depends on this choice.
        VekOffsetSurface* const offsets[2] = {Offset(edge.surfaces[0], distance),
                                              hasBoth ? Offset(edge.surfaces[1], distance) : nullptr};
        const std::unique_ptr<VekEdgeCurveOffset> op(VekCreateEdgeCurveOffset(
            m.factory, isNewest ? m.newest : nullptr, edge.edge, offsets[0], offsets[1], VekSkillRunNow));
        VekEdgeCurve* const result = op->GetEdgeCurveOffset();
        ASSERT_NE(result, nullptr);
        EXPECT_EQ(result->GetNumberOfCurves(), hasBoth ? 2 : 1);
        EXPECT_EQ(op->GetRelativeOrientation(), 1);
        EXPECT_EQ(op->CheckECOffset(), VekEdgeCurveOffset::Valid);
        // The flag counts as 0 or 1, so the loop looks at the second curve only if it has an
        // offset.
        for (int k = 0; k <= hasBoth; ++k) {
          // Set to null first, so that a call that reports nothing is noticed.
          VekPCurve* moved = nullptr;
          op->ReportPCurve(edge.curves[k], moved);
          ASSERT_NE(moved, nullptr);
          EXPECT_EQ(moved->GetSurface(), offsets[k]);
          for (const double ratio : {0., 0.3, 0.77, 1.}) {
            VekCrvParam onEdge, onGiven, onResult, onMoved;
            onEdge.SetParam(ratio, edge.edge->GetLimits());
            // Two ways lead from one place on the edge to points that must agree. One goes to the
            // given curve and is offset by hand. The other goes through Report to the new edge and
            // from there to the moved curve.
            edge.edge->GetEquivalentParam(onEdge, edge.edge, edge.curves[k], onGiven);
            op->Report(onEdge, onResult);
            result->GetEquivalentParam(onResult, result, moved, onMoved);
            // The gap is not part of the bound. Each curve has to follow its own surface exactly,
            // even where the two curves are 0.1 apart.
            EXPECT_LE(moved->EvalPoint(onMoved).DistanceTo(EvalOffset(edge.curves[k], onGiven, distance)), kResolution);
          }
        }
      }
}

TEST(EdgeCurveOffsets, OffsetsMayBeApproximated) {
  constexpr double kTolerance = 0.05, kDistance = 5;
  for (unsigned seed = 0; seed < 10; ++seed) {
    SCOPED_TRACE(seed);
    const TestModel m;
    // With a gap of 0, what deviation there is comes from the approximated surfaces.
    const GapEdge edge(m.factory, seed, 0);
    VekSurface* offsets[2];
    for (int k = 0; k < 2; ++k) {
      const std::unique_ptr<VekOffsetOperator> offset(
          VekCreateOffsetOperator(m.factory, m.newest, edge.surfaces[k], kDistance));
      // The tolerance has to be set before the run. It is 50 times the resolution, so the offsets
      // may differ visibly from exact ones.
      offset->SetApproximation(kTolerance, 2);
      offset->Run();
      offset->GetResult(offsets[k]);
    }
    // The offsets are plain surfaces here, so the surfaces they belong to are passed along with
    // them, in the same order.
    VekEdgeCurveOffset op(m.factory, m.newest, edge.edge, edge.surfaces[0], edge.surfaces[1], offsets[0], offsets[1]);
    ASSERT_NE(op.CreateEdgeCurve(), nullptr);
    for (int k = 0; k < 2; ++k) {
      VekPCurve* moved = nullptr;
      op.ReportPCurve(edge.curves[k], moved);
      VekCrvParam middle;
      middle.SetParam(0.5, edge.curves[k]->GetLimits());
      // The parameter of the given curve is used on the moved one as it is. This counts on both
      // curves running alike, where the test above goes through Report.
      EXPECT_LE(moved->EvalPoint(moved->CreateParam(middle.GetParam()))
                    .DistanceTo(EvalOffset(edge.curves[k], middle, kDistance)),
                kTolerance);
    }
  }
}

// A cylinder that leaves a plane smoothly: the offsets stay as close as the surfaces are.
TEST(EdgeCurveOffsets, SmoothEdgesKeepTheirGap) {
  for (const double gap : kGaps) {
    SCOPED_TRACE(gap);
    const TestModel m;
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
    // The axis runs along y, and angle 0 points up. The top line of the cylinder is at z = (gap -
    // 20) + 20 = gap, right above the line x = 0 of the plane, and both normals are parallel
    // there. An offset of 4 lifts both lines by 4, and their distance remains the gap.
    VekCylinder* const round = m.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(0, 0, gap - 20), {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), 20, 0, 30, -1, 1);
    VekSurParam ends[2];
    ASSERT_TRUE(round->InvertPoint(VekMathPoint(0, 0, gap), ends[0]));
    ASSERT_TRUE(round->InvertPoint(VekMathPoint(0, 30, gap), ends[1]));
    VekSurParam onPlane[2];
    plane->InvertPoint(VekMathPoint(), onPlane[0]), plane->InvertPoint(VekMathPoint(0, 30, 0), onPlane[1]);
    VekPCurve* const curves[2] = {m.factory->CreatePLine(onPlane[0], onPlane[1], plane),
                                  m.factory->CreatePLine(ends[0], ends[1], round)};
    VekEdgeCurve* const edge = Join(curves, gap);
    VekEdgeCurveOffset op(m.factory, m.newest, edge, Offset(plane, 4), Offset(round, 4));
    // Five units are cut off at both ends of an edge that runs from y = 0 to y = 30, so the result
    // has to start at y = 5. The limits must be set before the curve is created.
    VekCrvLimits useful(edge->GetLimits().GetLowParam() + 5, edge->GetLimits().GetHighParam() - 5,
                        edge->GetParamReference());
    op.SetUsefulLimits(useful);
    ASSERT_NE(op.CreateEdgeCurve(), nullptr);
    EXPECT_LE(op.GetEdgeCurveOffset()->ComputeMaxGap(), gap + kResolution);
    EXPECT_NEAR(op.GetEdgeCurveOffset()->EvalPoint(op.GetEdgeCurveOffset()->GetStartLimit())[1], 5, kResolution);
    // Useful limits that begin before the edge does are refused at once, not at the next run.
    VekCrvLimits outside(-50, 5, edge->GetParamReference());
    EXPECT_THROW(op.SetUsefulLimits(outside), VekGeometricObjectsInternalError::ThrowSmartPtr);
  }
}

TEST(EdgeCurveOffsets, BadInputAndReplay) {
  const TestModel m;
  const GapEdge edge(m.factory, 1, 0);
  // The first offset is required, while the second one may be null, as the first test shows.
  EXPECT_THROW(VekCreateEdgeCurveOffset(m.factory, m.newest, edge.edge, static_cast<VekOffsetSurface*>(nullptr),
                                        nullptr, VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);
  // A surface that carries none of its curves.
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekOffsetSurface* const offset = Offset(plane, 1);
  // Taken after the offset is made, so that any difference comes from the operator.
  const int objects = m.factory->GetNumberOfObjects();
  VekEdgeCurveOffset op(m.factory, m.newest, edge.edge, offset, nullptr);
  op.Run();
  // The run does not throw when the edge has no curve on the surface. The missing result is the
  // only sign, and nothing new stays in the factory.
  EXPECT_EQ(op.GetEdgeCurveOffset(), nullptr);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), objects);
  // One of the surfaces has an offset, the other one something else in its place.
  VekPlane* const walls[2] = {plane, m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0)))};
  VekPCurve* lines[2];
  for (int k = 0; k < 2; ++k) {
    VekSurParam ends[2];
    walls[k]->InvertPoint(VekMathPoint(), ends[0]), walls[k]->InvertPoint(VekMathPoint(20, 0, 0), ends[1]);
    lines[k] = m.factory->CreatePLine(ends[0], ends[1], walls[k]);
  }
  VekEdgeCurve* const corner = Join(lines, 0);
  // Its axis is 30 away from the plane y = 0 and its radius is 20, so it stays at least 10 away
  // and is curved: it cannot be an offset of that plane.
  VekCylinder* const round = m.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(10, 30, 0), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 20, -30, 30, -3, 3);
  const int before = m.factory->GetNumberOfObjects();
  // The first curve could be carried over, the second one could not. The operator has to give all
  // or nothing, so no result and no leftover of the first curve are allowed.
  VekEdgeCurveOffset half(m.factory, m.newest, corner, walls[0], walls[1], offset, round);
  half.Run();
  EXPECT_EQ(half.GetEdgeCurveOffset(), nullptr);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before);

  CheckReplay("VekEdgeCurveOffset", [](bool other) {
    const TestModel model;
    const GapEdge given(model.factory, 2, 0.01);
    // The flag changes the first distance only, so in one of the two variants the surfaces have
    // unequal offsets.
    VekEdgeCurveOffset run(model.factory, model.newest, given.edge, Offset(given.surfaces[0], other ? 3 : 2),
                           Offset(given.surfaces[1], 2));
    run.Run();
  });
}
