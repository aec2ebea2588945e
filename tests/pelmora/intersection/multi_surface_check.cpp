// Soundness of grids of surfaces.

#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekMathPlane.h"
#include "VekMultiSurface.h"
#include "VekPlane.h"
#include "pelmora/intersection/VekCheckMultiSurface.h"

// Tiles one plane with two by two cells, each 10 wide and 5 high and starting where its neighbour
// ends, and expects the check to pass. Then it replaces the last cell by one 5.1 high, which must
// fail, as must a null grid.
TEST(MultiSurfaceCheck, CellsFillTheirRowsAndColumns) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const auto area = [&](double u, double v, double width, double height) {
    return VekSurLimits(u, v, u + width, v + height, plane->GetParamReference());
  };
  VekMultiSurface grid(2, 2);
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) grid.SetSurface(i, j, plane, area(10 * i, 5 * j, 10, 5));
  EXPECT_TRUE(VekCheckMultiSurface(&grid, m.factory, m.newest));
  grid.SetSurface(1, 1, plane, area(10, 5, 10, 5.1));
  EXPECT_FALSE(VekCheckMultiSurface(&grid, m.factory, m.newest));
  EXPECT_FALSE(VekCheckMultiSurface(nullptr, m.factory, m.newest));
}
