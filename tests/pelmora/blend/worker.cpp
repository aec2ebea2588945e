// A fillet that another process marches.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "BlendModel.h"
#include "SplineSurface.h"
#include "VekBasicTypes.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekMProcSlaveOperatorConnect.h"
#include "VekMathAxis.h"
#include "VekNurbsSurface.h"
#include "VekOzmStream.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

// Runs each fillet twice from equal arguments, once by Run and once by RunWithWorker, and holds
// the two against each other: number of inits, number of results, then the ends of each pair of
// pieces. The counts come first because the pieces are walked in step. Last,
// ExecuteConnectComputer is called directly with three bytes, which it must refuse with E_FAIL
// while leaving the length as it was.
extern "C" int ExecuteConnectComputer(char*& data, size_t& capacity, size_t& length);

// The same starts and the same pieces as without it, job after job.
TEST(BlendWorker, FindsWhatItsCallerWould) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -100, 150, 100);
  VekSurface* const hill = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u, y = 120 * v - 60;
        // For u and v from 0 to 1, y runs from -60 to 60 and the height from about -36 to 36, give
        // or take 8, so the hill passes through the floor at height 0.
        return VekMathPoint(x, y, 0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y));
      },
      100, 120);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const pipes[2] = {model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 6, -30, 30, 0, 6.2),
                                model.factory->CreateCylinder(VekMathAxis({}, y, z, x), 6, -50, 50, 0.3, 6.4)};
  const struct {
    VekSurface *first, *second;
    int side;
  } cases[] = {{floor, hill, 1}, {pipes[0], pipes[1], 1}, {pipes[0], pipes[1], -1}};  // the last ball is blocked
  VekConstantFilletTool tool(model.newest, 6);
  for (const auto& c : cases) {
    const std::unique_ptr<VekConnect> here = model.Create({c.first, c.side}, {c.second, c.side}, tool),
                                      apart = model.Create({c.first, c.side}, {c.second, c.side}, tool);
    here->Run();
    ASSERT_GT(here->GetNumberOfResults(), 0);
    RunWithWorker(*apart);
    EXPECT_EQ(apart->GetNumberOfInits(), here->GetNumberOfInits());
    ASSERT_EQ(apart->GetNumberOfResults(), here->GetNumberOfResults());
    for (here->Beginning(), apart->Beginning(); here->Next() && apart->Next();) {
      // Indexed by run, end and value: ends[1][0][5] is value 5 at the first end of the worker's
      // piece.
      double ends[2][2][14];
      here->GetPiece()->GetEndPoints(ends[0][0], ends[0][1]);
      apart->GetPiece()->GetEndPoints(ends[1][0], ends[1][1]);
      for (int end = 0; end < 2; ++end)
        for (int k = 0; k < 14; ++k) EXPECT_NEAR(ends[0][end][k], ends[1][end][k], 1e-9) << end << ", " << k;
    }
  }
  // From new[], since the call takes the pointer by reference and delete[] gets whatever it then
  // holds.
  char* data = new char[3]{1, 2, 3};
  size_t capacity = 3, length = 3;
  EXPECT_EQ(ExecuteConnectComputer(data, capacity, length), E_FAIL);
  EXPECT_EQ(length, 3u);
  delete[] data;
}
