// Straight lines across a grid of surfaces.
#include <gtest/gtest.h>

#include <memory>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekIPGMPLineOnMultiSurface.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMultiSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "pelmora/curve_tools/VekPLineOnMultiSurface.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

// Two by two squares of 10 in one plane, each a plane of its own.
struct Model : TestModel {
  VekMultiSurface grid{2, 2};
  Model() {
    for (const int i : {0, 1})
      for (const int j : {0, 1}) {
        // Each plane has its origin at its own corner, so its parameters run from 0 to 10 again.
        // The point (13, 4) of the grid is (3, 4) on the surface (1, 0).
        VekSurface* const plane =
            factory->CreatePlane(VekMathPlane(VekMathPoint(10 * i, 10 * j, 0), VekMathVector(1, 0, 0), {0, 1, 0}));
        VekSurParam low, high;
        plane->CreateParam(0, 0, low);
        plane->CreateParam(10, 10, high);
        grid.SetSurface(i, j, plane, VekSurLimits(low, high));
      }
  }
  // Start and end are in coordinates of the whole grid. The operator gets the address of the grid,
  // so the tests declare the model first and it outlives the operator.
  std::unique_ptr<VekPLineOnMultiSurface> Make(VekMathPoint2D start, VekMathPoint2D end) {
    return std::unique_ptr<VekPLineOnMultiSurface>(VekCreatePLineOnMultiSurface(factory, newest, &grid, start, end));
  }
};

}  // namespace

// The third line crosses three squares because it passes beside the centre: it rises 10 over 16,
// meets y = 10 at x = 8.4 and only then x = 10 at y = 11.
TEST(LinesOnGrids, GiveACurveForEachSurfaceCrossed) {
  Model m;
  const struct {
    VekMathPoint2D start, end;
    int count;
  } cases[] = {{{1, 1}, {9, 4}, 1}, {{2, 3}, {18, 7}, 2}, {{2, 6}, {18, 16}, 3}};
  VekListPtrVekPCurve all;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.count);
    const auto op = m.Make(c.start, c.end);
    op->SetEndPoints3D(VekMathPoint(5, 5, 5), VekMathPoint(6, 6, 6));  // moves nothing
    op->Run();
    op->Run();  // the same again, not twice as many
    // The list is shared by all rows and GetPCurves appends to it, so only the entries behind this
    // count belong to the row. It counts from 1.
    const int before = all.Size();
    op->GetPCurves(&all);
    ASSERT_EQ(all.Size(), before + c.count);
    // Walks along the line: each curve must begin where the one before ended, which also checks
    // their order and direction.
    VekMathPoint at(c.start[0], c.start[1], 0);
    for (int i = before + 1; i <= all.Size(); ++i) {
      const VekCrvLimits limits = all[i]->GetLimits();
      EXPECT_LT(all[i]->EvalPoint(limits.GetLow()).DistanceTo(at), 1e-9);
      at = all[i]->EvalPoint(limits.GetHigh());
    }
    EXPECT_LT(at.DistanceTo(VekMathPoint(c.end[0], c.end[1], 0)), 1e-9);
  }

  const auto op = m.Make({1, 1}, {15, 1});
  auto* const itf = static_cast<VekIPGMPLineOnMultiSurface*>(static_cast<VekOzmVirtualItf*>(
      VekOzmItfProtectedServices::QueryInterface(op.get(), IID_VekIPGMPLineOnMultiSurface, VekOzmItfKeep)));
  ASSERT_NE(itf, nullptr);  // hosts run it under its interface
  itf->Run();
  VekListPtrVekPCurve found;
  itf->GetPCurves(&found);
  EXPECT_EQ(found.Size(), 2);
  itf->Release();

  const int faults = VekOzmGetFaultCount();
  VekMathPoint2D start(1, 1), end(2, 2);
  // Calls the creation function itself, since Make always passes a grid. Without one there is
  // still an operator, but the fault is counted and CheckOutput reports an error.
  const std::unique_ptr<VekPLineOnMultiSurface> none(
      VekCreatePLineOnMultiSurface(m.factory, m.newest, nullptr, start, end));
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
  EXPECT_EQ(none->Run(), 0);
  VekOzmOutput out;
  EXPECT_EQ(none->CheckOutput(out), VekOzmOperator::VekCheckError);
}

TEST(LinesOnGrids, Replay) {
  CheckReplay("VekPLineOnMultiSurface", [](bool other) {
    Model m;
    // The other input still crosses three surfaces, so the two runs differ in their places and not
    // in the number of curves.
    const auto op = m.Make({2, 6}, {18, other ? 17. : 16.});
    op->SetEndPoints3D(VekMathPoint(2, 6, 0), VekMathPoint(18, 16, 0));
    op->Run();
  });
}
