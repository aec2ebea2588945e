// Edge curves that run on into each other along a curve of both.
#include <gtest/gtest.h>

#include <memory>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekOzmnull.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/curve_tools/VekContinuousBySamePCrv.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

struct Model : TestModel {
  // With radius 10 the parameters are arc lengths from 0 to 20 pi, so differences between them can
  // be compared with gaps directly.
  VekCurve* Circle(double height) {
    return factory->CreateCircle(10, VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), {0, 1, 0}));
  }
  // An edge curve whose reference curve runs at a height over the given one.
  VekEdgeCurve* Edge(VekCurve* curve, double height) {
    VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
    // Without a height the given curve is itself the reference curve, so that case works for lines
    // as well as circles.
    if (height == 0) return maker->CreateMergedCurve(curve);
    VekCurve* const above = Circle(height);
    // The pairs tie equal parameters of both curves together at their two ends. This is right only
    // over a circle made by Circle, which has the same radius and range as the raised one.
    VekMathSetOfPointsND pairs(2);
    for (const double end : {above->GetLimits().GetLowParam(), above->GetLimits().GetHighParam()}) {
      const double pair[] = {end, end};
      pairs.AddPoint(pair);
    }
    return maker->CreateMergedCurve(above, above->GetLimits(), curve, curve->GetLimits(), pairs, height);
  }
  std::unique_ptr<VekContinuousBySamePCrv> Make(VekEdgeCurve* a, VekEdgeCurve* b, double atA, double atB) {
    // The point lies on the reference curve of the edge, so for a raised edge its parameter counts
    // along the upper circle.
    const auto point = [&](VekEdgeCurve* edge, double at) {
      VekCurve* const curve = edge->GetRefCurve();
      return factory->CreatePointOnEdgeCurve(curve, curve->CreateParam(at), edge);
    };
    return std::unique_ptr<VekContinuousBySamePCrv>(
        VekCreateContinuousBySamePCrv(factory, newest, a, b, point(a, atA), point(b, atB)));
  }
};

}  // namespace

TEST(ContinuousEdges, MeetOnASharedCurveWithinTheirGaps) {
  Model m;
  VekCurve* const shared = m.Circle(0);
  // Both edges lie on the same circle. With a height of 0.5, points 0.3 apart still count as one
  // place, while without it 5 is too far. The ends of the closed circle coincide in the model but
  // are a whole turn apart in parameters, and they must not count as continuous.
  const struct {
    const char* name;
    double height, at1, at2;
    int continuity;
  } cases[] = {
      {"one place", 0, 20, 20, 1},
      {"one point of the model", 0, 20, 20.0005, 1},
      {"apart", 0, 20, 25, 0},
      {"apart by less than the gap", 0.5, 20, 20.3, 1},
      {"the two ends of a closed curve", 0, 0, 20 * VekPI, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto op = m.Make(m.Edge(shared, c.height), m.Edge(shared, 0), c.at1, c.at2);
    // The answer is 0 before the run, so a 0 afterwards is no sign that anything was computed.
    EXPECT_EQ(op->GetPCurveContinuity(), 0);
    op->Run();
    EXPECT_EQ(op->GetPCurveContinuity(), c.continuity);
  }

  // Straight curves are as long as the way from point to point.
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(21, 32, 43));
  const auto ends = m.Make(m.Edge(line, 0), m.Edge(line, 0), 0, line->GetLimits().GetHighParam());
  ends->Run();
  EXPECT_EQ(ends->GetPCurveContinuity(), 0);

  // The two circles coincide but are separate objects. Continuity requires one common curve, not
  // just the same place.
  const auto strangers = m.Make(m.Edge(shared, 0), m.Edge(m.Circle(0), 0), 20, 20);
  strangers->Run();
  EXPECT_EQ(strangers->GetPCurveContinuity(), 0);
  const int faults = VekOzmGetFaultCount();
  strangers->Run();  // once only
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
}

TEST(ContinuousEdges, Replay) {
  CheckReplay("VekContinuousBySamePCrv", [](bool other) {
    Model m;
    VekCurve* const shared = m.Circle(0);
    // The points are 0.3 or 15 apart against a gap of 0.5, so the two variants end in different
    // answers.
    m.Make(m.Edge(shared, 0.5), m.Edge(shared, 0), 20, other ? 35 : 20.3)->Run();
  });
}
