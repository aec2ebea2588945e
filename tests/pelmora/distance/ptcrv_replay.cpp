/*
 * Hands CheckReplay the name of an operator and a function that builds a fresh model, runs the
 * operator on it and checks the answer. The flag passed to that function shifts the input
 * slightly, so the two variants yield different results. Nothing is shared between calls, as each
 * makes its own model. A further test sweeps closed circles through three scales and demands the
 * exact lower limit at the closing point.
 */
#include <gtest/gtest.h>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"

namespace {

struct Model : TestModel {
  // An arc from 0.3 to 4.5 radians, open and away from the origin, in a plane of constant x.
  VekCurve* ellipse = factory->CreateEllipse(
      120, 45, VekMathPlane(VekMathPoint(300, -20, 7), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 0.3, 4.5);
};

}  // namespace

TEST(PointCurveReplay, DistancesAreRecordedAndCompared) {
  CheckReplay("VekDistanceMinPtCrv", [](bool first) {
    Model model;
    VekDistanceMinPtCrvCx2 op(model.factory, model.newest, VekMathPoint(310, first ? 20 : 21, 9), model.ellipse);
    // The bound cannot cut anything off: the point is about 42 from the centre and the ellipse
    // reaches at most 120 from it.
    op.SetMaxDistance(500);
    EXPECT_EQ(op.Run(), 0);
  });
}

// Both ends of a closed curve are one place: the lower one is given, whatever the rounding.
TEST(PointCurveReplay, ClosedCurvesAnswerAlikeAtEveryScale) {
  for (const double scale : {0.01, 1., 100.}) {
    const TestModel model(scale);
    for (int i = 0; i < 50; ++i) {
      const double start = 0.1 * i;
      const VekMathPlane plane(VekMathPoint(scale, 2 * scale, 3 * scale), VekMathVector(0.6, 0.8, 0),
                               VekMathVector(0, 0, 1));
      const VekCurve* const circle = model.factory->CreateCircle((3 + 0.37 * i) * scale, plane, start, start + Vek2PI);
      const VekCrvParam low = circle->GetLimits().GetLow();
      // The point is evaluated at the low limit, where the circle also ends, so both limits are
      // equally near but for rounding. The comparison below is exact: a parameter merely close to
      // the limit fails.
      VekDistanceMinPtCrvCx2 op(model.factory, model.newest, circle->EvalPoint(low), circle);
      op.Run();
      const VekCrvParam found = op.GetParam();
      EXPECT_EQ(found.GetParam(), low.GetParam()) << i << " at scale " << scale;
    }
  }
}

TEST(PointCurveReplay, InclusionsAreRecordedAndCompared) {
  CheckReplay("VekInclusionPtCrv", [](bool first) {
    Model model;
    const VekMathPoint point = model.ellipse->EvalPoint(model.ellipse->CreateParam(first ? 150 : 151));
    VekInclusionPtCrvImp op(model.factory, model.newest, point, model.ellipse, model.factory->GetResolution());
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 1);
  });
}
