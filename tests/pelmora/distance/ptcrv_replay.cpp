#include <gtest/gtest.h>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekEllipse.h"
#include "VekMathPlane.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"

namespace {

struct Model : TestModel {
  VekCurve* ellipse = factory->CreateEllipse(
      120, 45, VekMathPlane(VekMathPoint(300, -20, 7), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 0.3, 4.5);
};

}  // namespace

TEST(PointCurveReplay, DistancesAreRecordedAndCompared) {
  CheckReplay("VekDistanceMinPtCrv", [](bool first) {
    Model model;
    VekDistanceMinPtCrvCx2 op(model.factory, model.newest, VekMathPoint(310, first ? 20 : 21, 9), model.ellipse);
    op.SetMaxDistance(500);
    EXPECT_EQ(op.Run(), 0);
  });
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
