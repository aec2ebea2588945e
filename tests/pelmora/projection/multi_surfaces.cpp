// Points on grids of surfaces.
#include <gtest/gtest.h>

#include <memory>

#include "ReplayChecks.h"
#include "TemporaryFolder.h"
#include "TestModel.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathPlane.h"
#include "VekMultiSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekPlane.h"
#include "pelmora/projection/VekDistanceMinPtMultiSurf.h"
#include "pelmora/projection/VekInclusionPtMultiSurf.h"

// Checks on two grids of 10 by 10 plane cells, first that each cell holding a point yields a
// solution, then that the nearest cell is found. Here the cells meet at x = 10, so a point there
// belongs to both. The second test reruns one operator while the planes under it change.
TEST(MultiSurfaces, PointsOnTheirCells) {
  TestModel model;
  VekMultiSurface grid(2, 1);
  for (const int i : {0, 1}) {
    VekSurface* const plane =
        model.factory->CreatePlane(VekMathPlane(VekMathPoint(10 * i, 0, 0), VekMathVector(0, 0, 1)));
    grid.SetSurface(i, 0, plane, VekSurLimits(0, 0, 10, 10, plane->GetParamReference()));
  }
  VekSurLimits limits;
  // GetSurface also fills limits, which the one-cell grid further down takes along with the
  // surface.
  VekSurface* const first = grid.GetSurface(0, 0, limits);
  const VekMathPoint inner = first->EvalPoint(first->CreateParam(4, 5)),
                     border = first->EvalPoint(first->CreateParam(10, 5));
  // A count alone would not show that a solution names the right cell, so the surface at (iu, iv)
  // is evaluated at (u, v) and must lead back to the point.
  const auto count = [&](const VekMathPoint& point, VekMultiSurface& surfaces, bool sorts) {
    VekInclusionPtMultiSurf op(model.factory, model.newest, point, &surfaces);
    op.SetPatchSearch(sorts, false);
    op.Run();
    int found = 0, iu, iv;
    double u, v;
    for (op.BeginningPoint(); op.NextPoint(); ++found) {
      op.GetSolution(iu, iv, u, v);
      VekSurLimits own;
      const VekSurface* const surface = surfaces.GetSurface(iu, iv, own);
      EXPECT_LT(surface->EvalPoint(surface->CreateParam(u, v)).DistanceTo(point), 1e-3);
    }
    return found;
  };
  EXPECT_EQ(count(inner, grid, false), 1);
  EXPECT_EQ(count(border, grid, false), 2);  // on both cells
  EXPECT_EQ(count(inner + VekMathVector(0, 0, 1), grid, false), 0);
  VekMultiSurface single(first, limits);
  EXPECT_EQ(count(inner, single, true), 1);

  // The point floats 5e-4 above the first cell. The default tolerance accepts that, but with 1e-4
  // the same result, without another Run, has to fail the check.
  VekInclusionPtMultiSurf beside(model.factory, model.newest, inner + VekMathVector(0, 0, 5e-4), &grid);
  beside.Run();
  VekOzmOutput out(VekOzmOutput::Memory);
  EXPECT_EQ(beside.CheckOutput(out), VekOzmOperator::VekCheckOK);
  beside.SetTolerance(1e-4);
  EXPECT_EQ(beside.CheckOutput(out), VekOzmOperator::VekCheckError);

  const TemporaryFolder folder;  // without surfaces there is nothing to find, recorded or not
  VekOzmReplayRecord::Arm(folder.path.c_str(), "VekInclusionPtMultiSurf");
  VekInclusionPtMultiSurf none(model.factory, model.newest, inner, nullptr);
  none.Run();
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  EXPECT_EQ(none.GetNumberOfSolutions(), 0);
  CheckReplay("VekInclusionPtMultiSurf", [&](bool isFirst) { count(isFirst ? inner : border, grid, false); });
}

TEST(MultiSurfaces, ACellThatCameNearIsTheNearest) {
  TestModel model;
  VekMultiSurface grid(2, 1);
  VekPlane* cells[2];
  for (const int i : {0, 1}) {
    cells[i] = model.factory->CreatePlane(VekMathPlane(VekMathPoint(10 * i, 0, 0), VekMathVector(0, 0, 1)));
    grid.SetSurface(i, 0, cells[i], VekSurLimits(0, 0, 10, 10, cells[i]->GetParamReference()));
  }
  const VekMathPoint point = cells[0]->EvalPoint(cells[0]->CreateParam(5, 5)) + VekMathVector(0, 0, 3);
  VekDistanceMinPtMultiSurf nearest(model.factory, model.newest, point, &grid);
  for (const int cell : {0, 1}) {
    // The second plane moves over the first at z = 2, and its unchanged limits now cover the
    // point, so 3 - 2 = 1 beats 3. Nothing tells the operator, so Run has to read the planes anew.
    if (cell == 1) cells[1]->SetPlane(VekMathPlane(VekMathPoint(0, 0, 2), VekMathVector(0, 0, 1)));
    nearest.Run();
    double distance, u, v;
    int iu, iv;
    nearest.GetResult(distance, iu, iv, u, v);
    EXPECT_NEAR(distance, cell == 0 ? 3 : 1, 1e-9);
    EXPECT_EQ(iu, cell);
  }
  // The grid still refers to the removed plane, and Run must raise an error instead of measuring
  // to the remaining cell.
  model.factory->Remove(cells[0]);
  EXPECT_THROW(nearest.Run(), VekGeometricObjectsInputError::ThrowSmartPtr);
}
