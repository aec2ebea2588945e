// The distance of two curves as a function on the first one.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "SolveFunctionX.h"
#include "VekCircle.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekFunctionDistCrvCrv.h"

TEST(GapOfCurves, IsMeasuredAtTheFootAndSolved) {
  VekGeoFactory* factory = VekCreateOzmContainer();
  const VekMathPlane plane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const VekCurve* line = factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(10, 20, 0));  // a tangent
  const VekCurve* circle = factory->CreateCircle(10, plane, 0, VekPIBY2);
  const VekMathInterval onLine(0, 20), onCircle(0, 5 * VekPI);
  {
    const double gap = 0.5;
    VekFunctionDistCrvCrv f(nullptr, factory->GetToleranceObject(), line, onLine, circle, onCircle, gap);
    const auto expected = [&](double t) { return std::hypot(10, t) - 10 - gap; };
    f.SetInit(1, 1);
    for (const double t : {1., 3., 12., 0.2, 19.}) {
      EXPECT_NEAR(f.Eval(t), expected(t), 1e-10) << t;
      EXPECT_NEAR(f.EvalFirstDeriv(t), t / std::hypot(10, t), 1e-8) << t;
      EXPECT_NEAR(f.GetLastInclParam(), 10 * std::atan(t / 10), 1e-6) << t;
    }
    double t = 12, u;
    EXPECT_EQ(SolveNewtonFunctionX(f, onLine, VekMathInterval(-gap, 10), 1, t, factory->GetToleranceObject(), nullptr,
                                   nullptr),
              VekMathOK);
    EXPECT_NEAR(t, std::sqrt(10.5 * 10.5 - 100), 1e-6);

    // A copy goes on from where the function stands, a duplicate starts anew; both measure alike.
    f.SetInit(7, 6);
    const VekFunctionDistCrvCrv copy(f);
    copy.GetLastData(t, u);
    EXPECT_EQ(t, 7);
    EXPECT_NEAR(u, 10 * std::atan(0.7), 1e-6);
    const std::unique_ptr<VekMathFunctionX> duplicate(f.Duplicate());
    EXPECT_NEAR(duplicate->Eval(5), expected(5), 1e-10);

    // Nothing of this arc faces the end of the line.
    VekFunctionDistCrvCrv none(nullptr, factory->GetToleranceObject(), line, onLine, circle, VekMathInterval(0, 2),
                               gap);
    none.SetInit(19, 1);
    EXPECT_EQ(none.Eval(19), -VekMathInfinite);
  }
  VekCloseOzmContainer(factory);
}
