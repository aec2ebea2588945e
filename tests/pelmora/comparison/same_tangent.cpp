// Where the tangent of a curve runs along a direction.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "MakeKnots.h"
#include "MakeRing.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/comparison/VekExtractSameTangentVORNE.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// Looks for the places where the tangent of a curve runs along a given direction. An operator gets
// its option and limits before Run and holds the places found until they are walked through.
// BeginningPoint starts that walk, and GetParam reads the place that NextPoint has just reached,
// so it belongs inside the loop. Expected places are curve parameters, which on the circles are
// arc lengths.
std::vector<double> Read(VekExtractSameTangent& op) {
  std::vector<double> params;
  for (op.BeginningPoint(); op.NextPoint();) {
    VekCrvParam param;
    op.GetParam(param);
    params.push_back(param.GetParam());
  }
  return params;
}

}  // namespace

TEST(SameTangent, IsFoundOnceAtEveryPlace) {
  for (const double scale : {1., 100.}) {
    TestModel m(scale);
    // The circumference for radius 10, about 62.8 at scale 1. A quarter of it, 15.7, is where the
    // tangent points against x; opposite directions count as well.
    const double turn = 20 * VekPI * scale;
    VekCurve* const circle = m.factory->CreateCircle(10 * scale, VekMathPlane());
    const VekMathPoint poles[] = {
        {}, {0, 10 * scale, 0}, {10 * scale, 10 * scale, 0}, {10 * scale, 0, 5 * scale}, {20 * scale, 0, 0}};
    VekCurve* const bent =
        m.factory->CreateNurbsCurve(MakeKnots(3, {0, 0.5, 1}), 0, VekMathSetOfPoints(poles, 5), nullptr);
    // Taken just beyond the inner knot at 0.5, so the place to be found lies only 0.0001 inside
    // the second span.
    const VekMathVector beyondKnot = bent->EvalFirstDeriv(bent->CreateParam(0.5001));
    const struct {
      VekCurve* curve;
      VekMathVector direction;
      // False compares directions as seen in the plane of the curve, where {1, 0, 1} acts like {1,
      // 0, 0}; true compares them in space, where it matches no tangent of this circle.
      bool isIn3D;
      double low, high;
      std::vector<double> at;
    } cases[] = {{circle, {1, 0, 0}, false, 0, turn, {turn / 4, turn * 3 / 4}},
                 {circle, {0, 1, 0}, false, 0, turn, {0, turn / 2}},  // the seam counts once
                 {circle, {0, 1, 0}, true, 0, turn, {0, turn / 2}},
                 {circle, {1, 0, 1}, false, 0, turn / 2, {turn / 4}},  // seen along the direction
                 {circle, {1, 0, 1}, true, 0, turn / 2, {}},
                 {circle, {0, 0, 1}, false, 0, turn, {}},
                 {circle, {1, 0, 0}, false, turn / 4, turn / 2, {turn / 4}},
                 {bent, beyondKnot, true, 0, 1, {0.5001}}};
    int rank = 0;
    for (const auto& c : cases) {
      VekExtractSameTangentVORNE op(m.factory, m.newest, c.curve, VekMathDirection(c.direction));
      op.SetOption(c.isIn3D);
      // The ends belong to the search: between turn / 4 and turn / 2 the place at turn / 4 is
      // still found.
      op.SetLimits(VekCrvLimits(c.low, c.high, c.curve->GetParamReference()));
      op.Run();
      const std::vector<double> found = Read(op);
      ASSERT_EQ(found.size(), c.at.size()) << rank;
      for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], c.at[i], 1e-5 * scale) << rank;
      ++rank;
    }
  }
}

TEST(SameTangent, IsFoundWhereArcsMeet) {
  TestModel m;
  constexpr double kRadius = 15;
  for (int turn = 1; turn <= 40; ++turn) {
    const VekMathVector x(std::cos(turn), std::sin(turn) * 0.6, std::sin(turn) * 0.8),
        y(-std::sin(turn), std::cos(turn) * 0.6, std::cos(turn) * 0.8);
    VekCurve* const ring = MakeRing(m.factory, VekMathPoint(500, -300, 20), x, y, kRadius);
    VekExtractSameTangentVORNE op(m.factory, m.newest, ring, VekMathDirection(x));
    op.Run();
    const std::vector<double> found = Read(op);
    ASSERT_EQ(found.size(), 2u) << turn;
    // At angle t the tangent is y * cos(t) - x * sin(t), which is parallel to x at 90 and 270
    // degrees. The count of two also rules out one place told twice.
    EXPECT_NEAR(found[0], kRadius * VekPI / 2, 1e-5);
    EXPECT_NEAR(found[1], kRadius * VekPI * 1.5, 1e-5);
  }
}

TEST(SameTangent, NeedsAPlane) {
  TestModel m;
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane());
  VekCurve* const inPlane = m.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(3, 4), plane);
  VekExtractSameTangentVORNE along(m.factory, m.newest, inPlane, VekMathDirection(VekMathVector(3, 4, 0)));
  along.Run();
  // The whole segment runs along (3, 4), so there is no single place to list, and GetParam has
  // nothing to read.
  EXPECT_EQ(along.GetNumberOfPoints(), 0);
  VekCrvParam param;
  EXPECT_THROW(along.GetParam(param), VekGeoOpeInputError::ThrowSmartPtr);

  VekCurve* const line = m.factory->CreateLine(VekMathPoint(), VekMathPoint(3, 4, 0));
  VekExtractSameTangentVORNE planeless(m.factory, m.newest, line, VekMathDirection(VekMathVector(1, 0, 0)));
  // A straight line in space lies in many planes, so none can be derived from it and Run throws.
  EXPECT_THROW(planeless.Run(), VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(SameTangent, IsReplayed) {
  CheckReplay("VekExtractSameTangent", [](bool isFirst) {
    TestModel m;
    VekCurve* const circle = m.factory->CreateCircle(10, VekMathPlane());
    VekExtractSameTangentVORNE(m.factory, m.newest, circle, VekMathDirection(VekMathVector(1, isFirst, 0))).Run();
  });
}
