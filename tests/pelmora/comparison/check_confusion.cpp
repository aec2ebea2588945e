// Curves of a surface that run together.

#include <gtest/gtest.h>

#include "MakeSine.h"
#include "Notched.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/comparison/VekCheckConfusion.h"

// Checks the number that VekCheckConfusion returns for two p-curves on one plane at a tolerance of
// 0.1: 2 or 1 where they run together, 0 where they don't. The first test shifts, reverses,
// shortens and lengthens a line beside a base line. The others hold a line of length 100 against a
// curve that may leave it between its ends, so agreement at the ends isn't enough.
TEST(CheckConfusion, LinesAtADistance) {
  TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const auto line = [&](double u0, double u1, double v) {
    return model.factory->CreatePLine(plane->CreateParam(u0, v), plane->CreateParam(u1, v), plane);
  };
  const auto check = [&](const VekPCurve* a, const VekPCurve* b) {
    const VekCrvLimits la = a->GetLimits(), lb = b->GetLimits();
    return VekCheckConfusion(model.factory, nullptr, 0.1, a, la.GetLow(), la.GetHigh(), b, lb.GetLow(), lb.GetHigh());
  };
  const VekPCurve* const base = line(0, 10, 0);
  const struct {
    double from, to, aside;
    int expected;
  } cases[] = {{0, 10, 0, 2}, {10, 0, 0.04, 2}, {0, 10, 0.08, 1}, {0, 10, 0.2, 0}, {0, 8, 0, 0}, {-2, 12, 0, 0}};
  // Reversing the line does no harm, but .08 aside, still within the tolerance, gives 1 instead of
  // 2. Ends that miss by 2 give 0, although the lines lie on each other.
  for (const auto& c : cases)
    EXPECT_EQ(check(base, line(c.from, c.to, c.aside)), c.expected) << c.from << " to " << c.to << ", " << c.aside;
}

TEST(CheckConfusion, ANotchInAShortArcIsSeen) {
  const TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekPCurve* const line = model.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(100, 0), plane);
  // Depth 0 is the control: the same construction without a notch must give 2.
  for (const double depth : {0., 0.3}) {
    const VekPCurve* const curve = Notched{.depth = depth}.MakePCurve(model.factory, plane);
    EXPECT_EQ(VekCheckConfusion(model.factory, nullptr, 0.1, line, line->GetStartLimit(), line->GetEndLimit(), curve,
                                curve->GetStartLimit(), curve->GetEndLimit()),
              depth == 0 ? 2 : 0);
  }
}

TEST(CheckConfusion, WavesOfOneFormulaAreSeen) {
  const TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane());
  const VekPCurve* const line = model.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(100, 0), plane);
  // 144 is 9 x 16, so for sines with these numbers of half waves, samples in 16 equal steps would
  // meet nothing but zeros and take the wave for the line.
  for (const int halfWaves : {16, 144}) {
    const VekPCurve* const wave = MakeSine(model.factory, plane, halfWaves, 0.5);
    EXPECT_EQ(VekCheckConfusion(model.factory, nullptr, 0.1, line, line->GetStartLimit(), line->GetEndLimit(), wave,
                                wave->GetStartLimit(), wave->GetEndLimit()),
              0);
  }
}
