// Surfaces without short restless arcs, and edges that follow each other.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathVector2D.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/analysis/VekCleanedLocalAnalysis2D.h"
#include "pelmora/analysis/VekConcatenateEdgeCurves.h"
#include "pelmora/factories/AnalysisFactories.h"

// Nearly flat; at low u an arc of 0.05 with a pole a little off, which bends it sharply.
static const VekSurface* MakeRestless(const TestModel& model, double off) {
  // Every length is multiplied by the scale, knots as well as poles, so that models of different
  // scale have the same shape.
  const double s = model.s;
  const VekKnotVector u = MakeKnots(3, {0, 0.05 * s, 10 * s, 20 * s}), v = MakeKnots(3, {0, 10 * s});
  const int nU = u.GetNumberOfControlPoints(), nV = v.GetNumberOfControlPoints();
  VekMathGridOfPoints poles(nU, nV);
  // Each place is the mean of three successive knots, such as (0 + 0.05 + 10) / 3 for the third.
  // With poles there, x equals the parameter u exactly, and the surface is a plain plane but for
  // the row that is off. They belong to the knots above and must change with them.
  const double places[] = {0, 0.05 / 3, 10.05 / 3, 10.0167, 16.6667, 20};
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j)
      poles(i, j) = VekMathPoint(s * places[i], s * 10.0 * j / (nV - 1), i == 1 ? s * off : 0);
  return model.factory->CreateNurbsSurface(u, v, 0, poles, nullptr);
}

// The largest curvature in the short arc, in a model of scale 1.
static double GetLargest(const TestModel& model, const VekSurface* surface) {
  const std::unique_ptr<VekCleanedLocalAnalysis2D> op(
      CreateCleanedLocalAnalysis2D(model.factory, model.newest, surface, 0));
  double kmin, kmax;
  VekMathVector2D min2D, max2D;
  VekMathVector min3D, max3D;
  // The place is inside the short arc, at 0.0435 of 0.05. The second derivative of the height is
  // about 314 times off there, so an off of 1e-4 alone would give a curvature of 0.03.
  op->GetMinMaxCurvaturesAndDirections(surface->CreateParam(0.0435 * model.s, 5 * model.s), kmin, kmax, min2D, max2D,
                                       min3D, max3D);
  // Curvature goes with one over the length, so the factor takes the scale out again. Both are
  // signed, and the stronger bend may be the negative one.
  return model.s * std::max(std::fabs(kmin), std::fabs(kmax));
}

TEST(CleanedAnalysis, ShortArcsAtABorderDoNotCount) {
  for (const double scale : {1e-4, 1., 1e4}) {
    const TestModel model(scale);
    // Below the 0.03 that the arc has by itself, so this fails if the arc is still counted.
    EXPECT_LT(GetLargest(model, MakeRestless(model, 1e-4)), 1e-2) << scale;
    EXPECT_GT(GetLargest(model, MakeRestless(model, 1)), 1) << scale;  // that is its shape
  }
  const TestModel model;
  const VekSurface *const restless = MakeRestless(model, 1e-4), *const bent = MakeRestless(model, 1);
  // Taken after the surfaces are made, so that only what the operator leaves behind can change the
  // number.
  const int before = model.factory->GetNumberOfObjects();
  const std::unique_ptr<VekCleanedLocalAnalysis2D> op(
      CreateCleanedLocalAnalysis2D(model.factory, model.newest, restless, 0));
  // Static, because the handler captures nothing and still has to reach it.
  static int left;
  op->EnableInterrupt([](int, int) -> unsigned char { return left-- <= 0; });
  int at = 0;
  // Stops the same operator at its first question, then at its second, and so on, until a run gets
  // through. After each stop the factory must hold as many objects as before.
  for (bool isStopped = true; isStopped; ++at) {
    left = at;
    try {
      op->Run();
      isStopped = false;
    } catch (const VekError::ThrowSmartPtr&) {
      EXPECT_EQ(model.factory->GetNumberOfObjects(), before) << at;
    }
  }
  // The counter also grows after the run that gets through, so more than 3 means at least three
  // stopped runs.
  EXPECT_GT(at, 3);
  CheckReplay("VekCleanedLocalAnalysis2D", [&](bool isFirst) { GetLargest(model, isFirst ? restless : bent); });
}

TEST(ConcatenatedEdges, ChainsOnTheSameLines) {
  TestModel model;
  VekGeoFactoryProtected& inner = *VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory);
  VekSurface* planes[2];
  // The planes y and x, z and x: they share the x axis, on which all the edges lie.
  for (const int i : {0, 1})
    planes[i] =
        model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1 - i, i)));
  // Edge k runs from ends[k] to ends[k + 1], so each begins where the last one ended.
  const double ends[] = {0, 10, 25, 40};
  VekConcatenateEdgeCurves joined(model.factory, model.newest), gap(model.factory, model.newest);
  VekEdgeCurve* edges[3];
  for (const int k : {0, 1, 2}) {
    VekPCurve* curves[2];
    for (const int i : {0, 1})
      curves[i] = model.factory->CreatePLine(planes[i]->CreateParam(ends[k], 0), planes[i]->CreateParam(ends[k + 1], 0),
                                             planes[i]);
    edges[k] = inner.CreateIntCurve(curves[0], curves[1]);
    VekPointOnEdgeCurve* const start =
        model.factory->CreatePointOnEdgeCurve(edges[k], edges[k]->GetStartLimit(), edges[k]);
    VekPointOnEdgeCurve* const end = model.factory->CreatePointOnEdgeCurve(edges[k], edges[k]->GetEndLimit(), edges[k]);
    joined.AddInput(edges[k], start, end);
    // Without the middle edge, the stretch from 10 to 25 is missing and the other two do not
    // touch.
    if (k != 1) gap.AddInput(edges[k], start, end);
  }
  ASSERT_EQ(joined.Run(), 1);
  const VekEdgeCurve* const result = joined.GetResult();
  // One curve on each of the two planes, not one for each edge.
  EXPECT_EQ(result->GetNumberOfCurves(), 2);
  EXPECT_LT(result->EvalPoint(result->GetLimits().GetLow()).DistanceTo(VekMathPoint(0, 0, 0)), 1e-6);
  EXPECT_LT(result->EvalPoint(result->GetLimits().GetHigh()).DistanceTo(VekMathPoint(40, 0, 0)), 1e-6);
  VekMathTransformation1D map;
  // The map leads from the parameters of an edge to those of the result. The last edge runs from
  // 25 to 40, so its middle must come out at x = 32.5.
  joined.GetCorrespondingTransformation1D(edges[2], map);
  const double middle = 0.5 * (edges[2]->GetLimits().GetLowParam() + edges[2]->GetLimits().GetHighParam());
  EXPECT_LT(result->EvalPoint(result->CreateParam(map.Apply(middle))).DistanceTo(VekMathPoint(32.5, 0, 0)), 1e-6);
  EXPECT_EQ(gap.Run(), 0);
  EXPECT_EQ(gap.GetResult(), nullptr);
  // The oldest levels join edges on the very same curves alone.
  const auto follows = [&](VekSoftwareConfiguration* configuration) {
    VekPointOnEdgeCurve* points[4];
    for (const int i : {0, 1, 2, 3}) {
      // Points 0 and 1 are the start and end of the first edge, 2 and 3 those of the second.
      VekEdgeCurve* const edge = edges[i / 2];
      points[i] =
          model.factory->CreatePointOnEdgeCurve(edge, i % 2 ? edge->GetEndLimit() : edge->GetStartLimit(), edge);
    }
    return VekConcatenateEdgeCurves::IsConcatenable(edges[0], points[0], points[1], edges[1], points[2], points[3],
                                                    configuration, nullptr, nullptr, nullptr);
  };
  EXPECT_TRUE(follows(model.newest));
  EXPECT_FALSE(follows(nullptr));
}

// Stretches of one circle, as far as they make one stretch of it: not across its start.
TEST(ConcatenatedEdges, StretchesOfARing) {
  const TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  VekPCurve* const circle = model.factory->CreatePCircle(10, plane->CreateParam(0, 0), plane);
  VekEdgeCurve* const ring =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(circle, nullptr);
  // Each case has the start and end of two stretches, as angles. The second is the first run
  // backwards. The third covers the circle from 0 to the full turn and so is one stretch, though
  // its pieces meet at 2. The last would have to go on from the full turn to 0.
  const struct {
    double angles[4], whole;  // whole: 0 for none
  } cases[] = {{{1, 2, 2, 4}, 3}, {{4, 2, 2, 1}, 3}, {{2, Vek2PI, 0, 2}, Vek2PI}, {{5, Vek2PI, 0, 1}, 0}};
  for (const auto& [angles, whole] : cases) {
    // The capture holds a pointer to the angles of the case, which outlive the lambda.
    const auto at = [&, angles = angles](int i) {
      // The parameter of the circle is a length, radius 10 times the angle; the expected length
      // below has the same factor.
      return model.factory->CreatePointOnEdgeCurve(circle, circle->CreateParam(10 * angles[i]), ring);
    };
    VekConcatenateEdgeCurves joined(model.factory, model.newest);
    joined.AddInput(ring, at(0), at(1));
    joined.AddInput(ring, at(2), at(3));
    EXPECT_EQ(joined.Run(), whole > 0) << angles[0];
    if (whole == 0 || !joined.GetResult()) continue;
    const VekCrvLimits limits = joined.GetResult()->GetLimits();
    EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), 10 * whole, 1e-6) << angles[0];
  }
}
