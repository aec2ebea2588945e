// What callers that follow curves over grids of surfaces ask.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "pelmora/projection/VekMultiSurfaceCells.h"
#include "pelmora/projection/VekMultiSurfaceShapes.h"
#include "pelmora/projection/VekSetOfLayDownPoint.h"

namespace {
const double kPi = std::acos(-1.0);
const VekMathAxis kAxis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
}  // namespace

// A line above a cylinder in two halves crosses the border between them where its foot does.
TEST(GridTools, BorderCrossings) {
  TestModel model;
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  // Both halves keep their own limits; the border under test is where the first ends and the
  // second begins, at angle pi, which is x = -10, y = 0.
  VekMultiSurface grid(2, 1);
  for (const int i : {0, 1}) {
    VekSurface* const half = model.factory->CreateCylinder(kAxis, 10, 0, 50, i * kPi, (i + 1) * kPi);
    grid.SetSurface(i, 0, half, half->GetLimits());
  }
  // At that third the line is at (-20, 0, 20), and the nearest place on the cylinder is (-10, 0,
  // 20).
  const VekMathPoint from(-20, 3, 10), to(-20, -6, 40);  // y is null after a third of it
  const VekCurve* const line = model.factory->CreateLine(from, to);
  const double low = line->GetLimits().GetLowParam(), high = line->GetLimits().GetHighParam();
  double a[4];
  grid.GetInternalGlobalLimits(0, 0, a[0], a[1], a[2], a[3]);
  // The estimate is on the border but takes the middle of the line, not the third, so the crossing
  // has to be worked out.
  const double estimate[3] = {a[2], 25, 0.5 * (low + high)};
  constexpr int kCell[2] = {0, 0};
  double onCell[3], onNeighbour[3], residual;
  ASSERT_TRUE(VekComputeBorderCrossing(line, &grid, model.newest, tolerance, 1e-3, estimate, kCell, 2, 0, low, high,
                                       onCell, onNeighbour, residual));
  for (const int i : {0, 1}) {
    // Each answer is in the parameters of its own half, so it must be evaluated there; both have
    // to give one place in space and one parameter on the line.
    const double* const x = i ? onNeighbour : onCell;
    VekSurLimits unused;
    const VekSurface* const half = grid.GetSurface(i, 0, unused);
    EXPECT_LT(half->EvalPoint(half->CreateParam(x[0], x[1])).DistanceTo(VekMathPoint(-10, 0, 20)), 1e-6) << i;
    EXPECT_NEAR(x[2], std::lerp(low, high, 1 / 3.), 1e-6) << i;
  }
  // The first tenth of the line ends at y = 2.1, before the border is reached, so there is no
  // crossing in this range.
  EXPECT_FALSE(VekComputeBorderCrossing(line, &grid, model.newest, tolerance, 1e-3, estimate, kCell, 2, 1, low,
                                        0.9 * low + 0.1 * high, onCell, onNeighbour, residual));

  // Sides are numbered as their bounds are stored: 0 and 1 are the low u and v, 2 and 3 the high
  // ones.
  constexpr double kBounds[4] = {0, 0, 10, 20};
  const struct {
    double from[2], to[2];
    // From (1, 1), sides 0 and 1 are equally near. The point alone yields 0, while the segment
    // takes the side it stays beside: 1 on the way to (5, 1), 0 on the way to (1, 5). In the last
    // case the start decides: it is 2 from side 3, though the far end is only 1 from side 1.
    int side, onSegment;
  } cases[] = {{{1, 1}, {5, 1}, 0, 1}, {{1, 1}, {1, 5}, 0, 0}, {{9, 8}, {9, 1}, 2, 2}, {{4, 18}, {4, 1}, 3, 3}};
  for (const auto& c : cases) {
    int side;
    double bound;
    VekNearestCellSide(c.from, kBounds, side);
    EXPECT_EQ(side, c.side);
    VekNearestCellSideOnSegment(1e-6, c.from, c.to, kBounds, side, bound);
    EXPECT_EQ(side, c.onSegment);
    EXPECT_EQ(bound, kBounds[side]);
  }
  // Cell (0, 0) of a 2 by 1 grid has a neighbour only across its high u, which is side 2.
  EXPECT_FALSE(VekIsInternalCellSide(0, kCell, 2, 1));
  EXPECT_TRUE(VekIsInternalCellSide(2, kCell, 2, 1));
  int inU, inV;
  VekHasEqualHalves(&grid, inU, inV);
  EXPECT_TRUE(inU && !inV);
}

TEST(GridTools, SimpleShapes) {
  TestModel model;
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  const auto makeGrid = [](std::initializer_list<VekSurface*> cells, bool inV) {
    const int n = static_cast<int>(cells.size());
    auto grid = std::make_unique<VekMultiSurface>(inV ? 1 : n, inV ? n : 1);
    int i = 0;
    // A grid handed over by get() below is a temporary that lives until the end of the full
    // expression, long enough for the check.
    for (VekSurface* cell : cells) grid->SetSurface(inV ? 0 : i, inV ? i : 0, cell, cell->GetLimits()), ++i;
    return grid;
  };
  // Turning both y and z keeps the axis system right-handed; the cone made on it opens the other
  // way from the same origin.
  const VekMathAxis down(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, -1, 0), VekMathVector(0, 0, -1));
  const auto cone = [&](const VekMathAxis& axis) { return model.factory->CreateCone(axis, 0, kPi / 6, 0, kPi, 0, 50); };
  const auto quarter = [&](int i, double gap) {
    return model.factory->CreateSphere(kAxis, 10, i * kPi / 2 + gap, (i + 1) * kPi / 2 + gap, 0, 1);
  };
  bool hasBothHalves = false;
  EXPECT_TRUE(VekIsSingleCone(makeGrid({cone(kAxis), cone(down)}, true).get(), hasBothHalves, tolerance));
  EXPECT_TRUE(hasBothHalves);
  // The same piece twice is refused, so lying on one cone is not enough.
  EXPECT_FALSE(VekIsSingleCone(makeGrid({cone(kAxis), cone(kAxis)}, true).get(), hasBothHalves, tolerance));
  EXPECT_TRUE(VekIsFullRevolutionMultiSurface(
      makeGrid({quarter(0, 0), quarter(1, 0), quarter(2, 0), quarter(3, 0)}, false).get(), tolerance));
  // Shifting the third quarter by 0.1 opens a gap before it and an overlap after it. The angles
  // still add up to a full turn, so the borders themselves must be compared.
  EXPECT_FALSE(VekIsFullRevolutionMultiSurface(
      makeGrid({quarter(0, 0), quarter(1, 0), quarter(2, 0.1), quarter(3, 0)}, false).get(), tolerance));
  const auto cylinder = [&](double radius) { return model.factory->CreateCylinder(kAxis, radius, 0, 50, 0, kPi); };
  EXPECT_TRUE(VekIsCoaxialMultiSurface(makeGrid({cylinder(10), cylinder(10)}, false).get(), tolerance));
  // A shared axis does not suffice: radii of 10 and 11 are refused.
  EXPECT_FALSE(VekIsCoaxialMultiSurface(makeGrid({cylinder(10), cylinder(11)}, false).get(), tolerance));
}

TEST(GridTools, SetsOfPoints) {
  VekSetOfLayDownPoint points(nullptr, 1);
  for (const double w : {0., 2.}) points.AddPoint(VekLayDownPoint(0, 0, w));
  VekLayDownPoint between(0, 0, 1);
  between.SetValue(4), between.SetLocalParam({5, 6, 1, 0});
  // Inserting at index 1 keeps the points in order of w: 0, 1, 2.
  points.InsertPoint(1, between);
  // The cut is recorded at the current number of points, so it must follow the insertion to get
  // position 3.
  points.AddCut(2);
  for (int i = 0; i < 3; ++i) {
    double u, v, w;
    points.GetPointParams(i, u, v, w);
    EXPECT_EQ(w, i);
    EXPECT_EQ(VekGetLayDownPointFlag(i, points), i < 2);
  }
  // The 4 arrived through InsertPoint, so insertion has to count towards the maximum.
  EXPECT_EQ(points.GetMaxValue(), 4);
  VekSetOfLayDownPoint copy(points);
  copy.Reset();
  EXPECT_EQ(copy.GetNumberOfPoints(), 0);
  int count, *positions, *sides;
  // Reset drops the points but keeps the cuts. The caller owns both arrays and frees them with
  // delete[]; the assertion stops the test before unset pointers could be read.
  ASSERT_TRUE(copy.GetCuts(count, positions, sides));
  EXPECT_EQ(count, 1);
  EXPECT_EQ(positions[0], 3);
  EXPECT_EQ(sides[0], 2);
  delete[] positions;
  delete[] sides;
}

// Also among patches that an extension has added before the first one.
TEST(GridTools, PatchesAroundAPoint) {
  TestModel model;
  VekKnotVector u = MakeKnots(1, {0, 10, 20, 30});
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
  for (const int added : {0, 2}) {
    // Only the numbering of the knots changes, not their values, so both rounds expect the same
    // limits. The offset must be set before the surface is made from u.
    u.SetIndexOffset(added);
    const VekSurface* const surface = model.factory->CreateNurbsSurface(u, MakeKnots(1, {0, 10}), 0, poles, nullptr);
    VekSurLimits near;
    // The point is 0.5 above the first patch, within the distance of 1, while the next patch
    // begins 5 away at x = 10.
    VekGetPatchLimitsAroundPoint(surface, 1, VekMathPoint(5, 5, 0.5), surface->GetLimits(), near);
    double low[2], high[2];
    ASSERT_FALSE(near.IsEmpty());
    near.GetExtremities(low[0], low[1], high[0], high[1]);
    EXPECT_EQ(low[0], 0);
    EXPECT_EQ(high[0], 10);
    // At height 2 no patch is within 1. The variable still holds the former limits, so the call
    // has to empty it.
    VekGetPatchLimitsAroundPoint(surface, 1, VekMathPoint(5, 5, 2), surface->GetLimits(), near);
    EXPECT_TRUE(near.IsEmpty());
  }
}
