// Surfaces and limits that are widened until they reach something else.

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/extension/VekContextualSurfaceExtrapol.h"
#include "pelmora/extension/VekExtrapolSurfaces.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

// Adds one builder to the scaled test model. Sheet takes its corner and edge vectors unscaled and
// multiplies the resulting position by s, but it passes range on as it is. Callers that want
// parameters to run like lengths therefore write 100 * scale themselves, and callers that want
// unit knots pass 1.
struct Model : TestModel {
  using TestModel::TestModel;
  // A flat sheet from a corner, 100 long along both sides, with knots up to `range`.
  VekNurbsSurface* Sheet(const VekMathPoint& corner, const VekMathVector& a, const VekMathVector& b,
                         double range) const {
    // Subtracting the default point turns the corner into a vector, so that corner and edges can
    // be added and scaled together before the sum becomes a point again.
    return MakeSplineSurface(
        factory, [&](double u, double v) { return VekMathPoint() + (corner - VekMathPoint() + a * u + b * v) * s; },
        range, range, 5, 5);
  }
};

// low u, low v, high u, high v
std::array<double, 4> Read(const VekSurLimits& limits) {
  std::array<double, 4> ends;
  limits.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  return ends;
}

}  // namespace

// The roof lies at height 180 and the wall stands from height 0 to 100 below it, so the wall must
// grow upwards to meet it. The same wall and the same operator serve both directions, and the
// results are read from the operator as well as from the surfaces.
TEST(ContextualSurfaceExtrapol, TheSecondSurfaceReachesTheFirst) {
  for (const double scale : {1., 1e-2, 1e2})
    for (const bool hasUnitKnots : {false, true}) {
      SCOPED_TRACE("scale " + std::to_string(scale) + (hasUnitKnots ? ", unit knots" : ""));
      const Model m(scale);
      // At scale 0.01 both choices come to a range of 1. Only the scales 1 and 100 really tell
      // unit knots from knots that run like lengths.
      const double range = hasUnitKnots ? 1 : 100 * scale;
      VekNurbsSurface* const roof = m.Sheet({-200, -200, 180}, {500, 0, 0}, {0, 500, 0}, range);
      VekNurbsSurface* const wall = m.Sheet({0, 0, 0}, {100, 0, 0}, {0, 0, 100}, range);
      const VekMathBox all(VekMathPoint(-500 * scale, -500 * scale, -500 * scale),
                           VekMathPoint(500 * scale, 500 * scale, 500 * scale));
      VekContextualSurfaceExtrapol op(m.factory, m.newest);
      // The sideways direction has to come first. It leaves the wall at its old height, which the
      // check against range needs; after the upward run the wall would already end at 2.16 times
      // range.
      for (const bool isAside : {true, false}) {
        // The upward vector has length 2, yet the expected height is the same as for a unit
        // vector: its length must not enter the result.
        const VekMathVector way = isAside ? VekMathVector(0, 1, 0) : VekMathVector(0, 0, 2);
        op.SetDraftNeutralContext(roof, roof->GetLimits(), wall, wall->GetLimits(), all, way, 0.1);
        // Zero is returned in both directions, also when the wall has grown, so success has to be
        // read from the limits.
        EXPECT_EQ(op.Run(), 0);
        VekSurLimits onRoof, onWall;
        op.GetLimits(roof, onRoof), op.GetLimits(wall, onWall);
        const auto there = Read(onWall);
        // The new limits are set on the wall itself and not merely reported.
        EXPECT_EQ(onWall, wall->GetLimits());
        EXPECT_EQ(onRoof, roof->GetLimits());  // all that it has: it never grows
        if (isAside) {
          EXPECT_DOUBLE_EQ(there[3], range);  // nothing was hit
          continue;
        }
        // The wall's v runs from 0 to range over a height of 100, so the roof at 180 is met at 1.8
        // * range. A fifth of that way is added: 1.8 + 0.36 = 2.16, which is height 216.
        EXPECT_NEAR(there[3], (1.8 + 0.2 * 1.8) * range, 1e-3 * range);
        EXPECT_NEAR(wall->EvalPoint(onWall.GetHigh())[2], 216 * scale, 0.1 * scale);
      }
    }
}

// The planes are bounded only by limits, and the parameters of the wall are lengths: v is the
// height. The wall ends at 30 and the roof lies at 50, so it has to grow by its limits alone.
TEST(ContextualSurfaceExtrapol, APlaneGetsWiderLimits) {
  const Model m(1);
  const auto plane = [&](const VekMathPoint& corner, const VekMathVector& v, double size) {
    VekPlane* const made = m.factory->CreatePlane(VekMathPlane(corner, VekMathVector(1, 0, 0), v));
    made->SetLimits(VekSurLimits(0, 0, size, size, made->GetParamReference()));
    return made;
  };
  VekPlane *const roof = plane({-100, -100, 50}, {0, 1, 0}, 200), *const wall = plane({0, 0, 0}, {0, 0, 1}, 30);
  VekContextualSurfaceExtrapol op(m.factory, m.newest);
  op.SetDraftNeutralContext(roof, roof->GetLimits(), wall, wall->GetLimits(), VekMathBox(), VekMathVector(0, 0, 1), 0);
  op.Run();
  VekSurLimits limits;
  op.GetLimits(wall, limits);
  // The margin here is a tenth of the way, 50 + 5 = 55, whereas the spline wall above gets a
  // fifth.
  EXPECT_DOUBLE_EQ(Read(limits)[3], 50 + 0.1 * 50);
  EXPECT_EQ(limits, wall->GetLimits());
}

// A part of the floor, x from 20 to 40 and y from 20 to 60, has to reach a wall at x = 70. The
// wall is a spline sheet that covers the floor's whole width already, or a plane whose limits are
// too small and must grow as well.
TEST(ExtrapolSurfaces, LimitsReachTheOtherSurface) {
  for (const double scale : {1., 1e-2})
    for (const bool hasUnitKnots : {false, true})
      for (const bool isPlane : {false, true}) {
        SCOPED_TRACE("scale " + std::to_string(scale) + (hasUnitKnots ? ", unit knots" : "") +
                     (isPlane ? ", plane" : ""));
        const Model m(scale);
        const double range = hasUnitKnots ? 1 : 100 * scale;
        VekNurbsSurface* const floor = m.Sheet({0, 0, 0}, {100, 0, 0}, {0, 100, 0}, range);
        VekSurface* wall = m.Sheet({70, -50, -50}, {0, 200, 0}, {0, 0, 200}, range);
        if (isPlane)
          wall = m.factory->CreatePlane(
              VekMathPlane(VekMathPoint(70 * scale, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
        // The limits are given as low u, low v, high u, high v. Only the high u end faces the
        // wall; the other three must come out unchanged.
        const VekSurLimits part(0.2 * range, 0.2 * range, 0.4 * range, 0.6 * range, floor->GetParamReference());
        VekSurLimits small = wall->GetLimits();
        // On the plane u runs along y and starts at 0, so these limits end at y = 30 while the
        // floor part goes on to 60.
        if (isPlane) small = VekSurLimits(0, 0, 30 * scale, scale, wall->GetParamReference());
        const std::unique_ptr<VekExtrapolSurfaces> op(
            VekCreateExtrapolSurfaces(m.factory, m.newest, wall, &small, floor, &part));
        EXPECT_EQ(op->Run(), 1);
        VekSurLimits onWall, onFloor;
        // The order is that of the creation call: the wall was passed first, so its limits come
        // first.
        op->GetLimits(onWall, onFloor);
        const auto ends = Read(onFloor);
        EXPECT_DOUBLE_EQ(ends[0], 0.2 * range);
        EXPECT_DOUBLE_EQ(ends[1], 0.2 * range);
        // The margin of 5 * scale is added to the parameter and then cut at the end of the floor.
        // With range 100 this gives 75; with unit knots at scale 1 it would be 5.7 and is held at
        // 1; at scale 0.01 it is 0.75.
        EXPECT_NEAR(ends[2], std::min(range, 0.7 * range + 5 * scale), 1e-6 * range);
        EXPECT_DOUBLE_EQ(ends[3], 0.6 * range);
        if (!isPlane) {
          EXPECT_EQ(onWall, small);
          continue;
        }
        const auto behind = Read(onWall);
        EXPECT_DOUBLE_EQ(behind[0], 0);
        // The far end of the floor part at 60 plus the margin of 5 gives 65. The low end stays at
        // 0, which lies before 20 already.
        EXPECT_NEAR(behind[2], 65 * scale, scale);  // the floor reaches from 20 to 60
      }
}

// The lowest place of a wavy border has the longest way to the roof. So has each turn of a lying spring.
TEST(ExtrapolSurfaces, LimitsReachAPlaneFromEachOfManyWaves) {
  // Both profiles have their lowest place at -3, so the two walls share one expected result though
  // one is a spline and the other a helix.
  const Model m;
  constexpr int kWaves = 40, kLowest = 17, kTurns = 63;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 16 * kWaves; ++i) {
    // Integer division gives the number of the wave. Only wave 17 is three times as deep, down to
    // -3; if it were missed, the others would give 20 + 1 + 5 = 26 instead of 28.
    const double a = Vek2PI * i / 16, place[] = {a, 0, (i / 16 == kLowest ? 3 : 1) * std::sin(a)};
    points.AddPoint(place);
  }
  // The third vector is the axis of the helix, so the spring lies along x. Its start is 3 away
  // from that axis, hence each turn dips to z = -3.
  const VekMathAxis lying(VekMathPoint(0, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1),
                          VekMathVector(1, 0, 0));
  VekCurve* const profiles[] = {
      m.factory->CreateSpline(points),
      m.factory->CreateHelix(lying, VekMathPoint(0, 3, 0), 5, 0, Vek2PI * kTurns),
  };
  for (VekCurve* const profile : profiles) {
    VekSurface* const wall =
        m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 100);
    VekSurface* const roof =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 20), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    // The part spans the whole profile but stops at v = 4. Even the highest places then end at 3 +
    // 4 = 7, well short of the roof at 20.
    const VekSurLimits part(0, 0, wall->GetLimits().GetHigh().GetParamU(), 4, wall->GetParamReference()),
        all = roof->GetLimits();
    const std::unique_ptr<VekExtrapolSurfaces> op(
        VekCreateExtrapolSurfaces(m.factory, m.newest, wall, &part, roof, &all));
    op->Run();
    VekSurLimits onWall, onRoof;
    op->GetLimits(onWall, onRoof);
    EXPECT_NEAR(onWall.GetHigh().GetParamV(), 20 + 3 + 5, 0.1) << profile->IsA();  // and a margin
  }
}

// Upright lines pierce the floor's plane inside the floor, beside it, far away or not at all. The
// floor has unit knots over a length of 100, so a line at x = 150 is met at u = 1.5.
TEST(ExtrapolSurfaces, GrowthIsPredicted) {
  const Model m;
  VekNurbsSurface* const floor = m.Sheet({0, 0, 0}, {100, 0, 0}, {0, 100, 0}, 1);
  const VekSurParam middle = floor->CreateParam(0.5, 0.5);
  // The expected ratios fit 1.2 times the range that is needed: 1.2 * 1.5 = 1.8 for x = 150 and
  // 1.2 * 1.3 = 1.56 for y = -30. Far away the ratio is held at 100, and it is 0 where no growth
  // is needed.
  const struct {
    double x, y, ratio;
    bool isFound;
  } cases[] = {{150, 50, 1.8, true}, {50, -30, 1.56, true}, {40, 80, 0, true}, {5e4, 50, 100, true}, {0, 0, 0, false}};
  for (const auto& c : cases)
    for (VekSoftwareConfiguration* const configuration : {m.newest, (VekSoftwareConfiguration*)nullptr}) {
      // The unfound line ends at z = -10, below the floor, while the others cross it.
      const VekMathPoint foot(c.x, c.y, -40), top(c.x, c.y, c.isFound ? 40 : -10);
      VekLine* const line = m.factory->CreateLine(foot, top);
      VekSurParam predicted;
      // The start value of -1 differs from all expected ratios, so the call must write the ratio
      // even when it finds nothing.
      double ratio = -1;
      if (!c.isFound && !configuration) continue;  // the older rule takes the whole straight line
      EXPECT_EQ(GetExtrapolSurfaceHeuristicRatio(floor, floor->GetLimits(), line, nullptr, middle, predicted, ratio,
                                                 configuration),
                c.isFound);
      EXPECT_NEAR(ratio, c.ratio, 1e-6);
      if (c.isFound) {
        // The predicted place is not held back with the ratio: for x = 5e4 it is u = 500.
        EXPECT_NEAR(predicted.GetParamU(), c.x / 100, 1e-6);
      }
    }
}

TEST(ExtrapolSurfaces, IsRecordedAndReplayed) {
  // Everything is built anew inside the callback, so a call does not depend on what an earlier one
  // lengthened. The flag moves the wall between x = 60 and x = 80, both beyond the floor part's
  // end at 40.
  CheckReplay("VekExtrapolSurfaces", [](bool isFar) {
    const Model m;
    VekNurbsSurface* const floor = m.Sheet({0, 0, 0}, {100, 0, 0}, {0, 100, 0}, 100);
    VekNurbsSurface* const wall = m.Sheet({isFar ? 80. : 60., -50, -50}, {0, 200, 0}, {0, 0, 200}, 100);
    const VekSurLimits part(20, 20, 40, 60, floor->GetParamReference()), whole = wall->GetLimits();
    const std::unique_ptr<VekExtrapolSurfaces> op(
        VekCreateExtrapolSurfaces(m.factory, m.newest, wall, &whole, floor, &part));
    op->Run();
  });
}
