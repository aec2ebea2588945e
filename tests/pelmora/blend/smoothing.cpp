// What a library that smooths the ends of blends gets to work on.
#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekMathFunctionX.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/blend/VekConnectSmooth.h"

namespace {

// Gives the abstract steps the least they need, and opens protected state to the tests, which read
// it directly.
struct Smoother : VekConnectSmooth {
  using VekConnectSmooth::VekConnectSmooth;
  int Run() override {
    const double slope = 2;
    // A polynomial of degree 0 has one coefficient, so this is 2 at whatever parameter it is
    // evaluated.
    planeDirection_[2] = std::make_unique<VekMathPolynomX>(0, &slope);
    return 0;
  }
  VekConnectSmooth* Clone() override { return new Smoother(*this); }
  // Component 0 is the first surface parameter. The test's lines keep it constant, at 3 and 7, so
  // the result tells which curve was taken, whatever `t` is.
  double U(int curve, double t) const { return curveFunctions_[curve][0]->Eval(t); }
  using VekConnectSmooth::lastPoint_;
  using VekConnectSmooth::tolerances_;
};

}  // namespace

TEST(Smoothing, KeepsTheFirstDataAndLetsGoOfThem) {
  TestModel model(100);
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  VekPCurve *const curve1 = model.factory->CreatePLine(plane->CreateParam(3, 0), plane->CreateParam(3, 5), plane),
                   *const curve2 =
                       model.factory->CreatePLine(plane->CreateParam(7, 0), plane->CreateParam(7, 5), plane);
  VekMathSetOfPointsND points(1);
  for (const double t : {1., 2., 3.}) points.AddPoint(&t);
  {
    // The inner block ends the smoother's life before the lock count is read again.
    Smoother smoother(model.factory, model.newest);
    EXPECT_DOUBLE_EQ(smoother.tolerances_[0], 5);
    smoother.SetData(plane, 1, plane, -1, nullptr, curve1, curve2, nullptr, &points);
    // Were this second call to count, U(0, 1) would be 7 instead of 3.
    smoother.SetData(plane, 1, plane, -1, nullptr, curve2, curve2, nullptr, nullptr);
    EXPECT_DOUBLE_EQ(smoother.U(0, 1), 3);
    EXPECT_DOUBLE_EQ(smoother.U(1, 1), 7);
    // The index of the last of three points, counted from 0.
    EXPECT_EQ(smoother.lastPoint_, 2);
    EXPECT_GT(curve1->GetLockCount(), 0);
  }
  EXPECT_EQ(curve1->GetLockCount(), 0);

  // A copy outlives its original.
  auto original = std::make_unique<Smoother>(model.factory, model.newest);
  original->SetData(plane, 1, plane, -1, nullptr, curve1, curve2, nullptr, &points);
  original->SetTolerance(0.1, 0.2);
  original->Run();
  const std::unique_ptr<VekConnectSmooth> copy(original->Clone());
  // The original goes before anything is read, so the copy must not lean on data that die with it.
  original.reset();
  const VekMathFunctionX* direction[3];
  copy->GetPlaneDirEquations(direction[0], direction[1], direction[2]);
  EXPECT_DOUBLE_EQ(direction[2]->Eval(7), 2);
  EXPECT_DOUBLE_EQ(static_cast<Smoother&>(*copy).U(1, 1), 7);
  EXPECT_EQ(static_cast<Smoother&>(*copy).lastPoint_, 2);
  EXPECT_DOUBLE_EQ(static_cast<Smoother&>(*copy).tolerances_[1], 0.2);
}
