/*
 * Checks helpers that find, follow and accept feet of perpendiculars on circles, spheres and
 * planes, where plain geometry gives the answer. Each test builds its own TestModel, makes its
 * shapes through the model's factory and shares nothing with the others. Expected values come from
 * points, derivatives and products of vectors, not from a second projection.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekFootFunctions.h"
#include "pelmora/projection/VekProjCrvSurFitness.h"

// The foot on a sphere of a point at a distance moves as fast as the shadow of the point.
TEST(FootFunctions, FeetMoveWithTheirPoints) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const sphere = model.factory->CreateSphere(axis, 10, 0, 3, -1, 1);
  const VekSurParam at = sphere->CreateParam(7, 3);
  VekMathVector along[2];
  sphere->EvalFirstDeriv(at, along[0], along[1]);
  const VekMathPoint foot = sphere->EvalPoint(at);
  // P is 15 from the centre, on the ray through the foot at radius 10, so the foot moves at 1 /
  // 1.5 of the part of T tangent to the sphere.
  const double uv[2] = {7, 3}, P[3] = {1.5 * foot[0], 1.5 * foot[1], 1.5 * foot[2]}, T[3] = {1, -2, 0.5};
  const VekMathFunctionXY* s[3];
  sphere->GetEquation(s[0], s[1], s[2]);
  double out[3];
  VekComputeFootTangent(s, uv, P, T, out);
  // The result is homogeneous: out[0] and out[1] become rates of u and v only after division by
  // out[2].
  const VekMathVector velocity = along[0] * (out[0] / out[2]) + along[1] * (out[1] / out[2]);
  const VekMathVector t(T[0], T[1], T[2]), up = (foot - VekMathPoint()) * 0.1;
  EXPECT_LT((velocity - (t - up * (t * up)) * (1 / 1.5)).Norm(), 1e-9);
}

TEST(FootFunctions, FeetOnCurvesAndSigns) {
  TestModel model;
  VekCurve* const circle = model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  double tangent[3], t;
  VekGetCurveTangent(circle, 4, tangent);
  const VekMathPoint on = circle->EvalPoint(circle->CreateParam(4));
  EXPECT_NEAR(tangent[0] * on[0] + tangent[1] * on[1] + tangent[2] * on[2], 0, 1e-9);
  const double point[3] = {1.2 * on[0], 1.2 * on[1], 1.2 * on[2]};
  // The point is 6 from the centre, so 1 from the circle: 1.1 admits the foot, 0.9 and 0 do not.
  // With 1.1 first, t holds 4 before the refusals, so the 2 shows that a failed call writes t too.
  for (const double distance : {1.1, 0.9, 0.}) {
    EXPECT_EQ(VekProjectPointOnCurveNewton(nullptr, circle, 2, 7, point, distance, t, VekGetDefaultTolerance()),
              distance > 1);
    EXPECT_NEAR(t, distance > 1 ? 4 : 2, 1e-9);
  }
  const double a[3] = {1, -1, 0}, minus = -1;
  double b[3] = {2, 3, 4}, one = 1;
  EXPECT_TRUE(VekKeepSameSignEntries(3, a, b, 1e-9));
  EXPECT_TRUE(b[0] == 2 && b[1] == 0 && b[2] == 0);
  // With no entry left to keep, the call returns false and leaves the array alone instead of
  // clearing it.
  EXPECT_FALSE(VekKeepSameSignEntries(1, &minus, &one, 1e-9));
  EXPECT_EQ(one, 1);
}

// A search without a start ends where a line projects on a sphere: both places lie on one ray from the centre.
TEST(FootFunctions, FitnessLeadsToAFoot) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const sphere = model.factory->CreateSphere(axis, 10, 0, 3, -1, 1);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-12, 12, 1), VekMathPoint(12, 12, 3));
  const std::unique_ptr<VekProjCrvSurSystem> system(VekCreateProjCrvSurSystem(model.newest, sphere, line));
  VekProjCrvSurFitness search(system.get());
  double u[2], v[2], x[3];
  sphere->GetLimits().GetExtremities(u[0], v[0], u[1], v[1]);
  // GetExtremities gives both lows before both highs, while the box wants low and high side by
  // side for each of u, v and w.
  const double box[6] = {u[0], u[1], v[0], v[1], line->GetLimits().GetLowParam(), line->GetLimits().GetHighParam()};
  search.SetParameters(3, VekMathIntervalND(3, box));
  ASSERT_EQ(search.Run(), 0);
  EXPECT_LT(search.GetOptimum(x), 1e-8);
  const VekMathVector foot = sphere->EvalPoint(sphere->CreateParam(x[0], x[1])) - VekMathPoint();
  const VekMathVector above = line->EvalPoint(line->CreateParam(x[2])) - VekMathPoint();
  EXPECT_LT((foot ^ above).Norm(), 1e-2);
  // Parallel vectors could also point to opposite sides of the sphere; the sign rules that out.
  EXPECT_GT(foot * above, 0);
}

// Over a line that stands almost upright a march takes no step past a change of bend.
TEST(FootFunctions, StepsHaveOneBend) {
  TestModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(), VekMathPoint(0, 0, 9));
  const std::unique_ptr<VekProjCrvSurSystem> newest(VekCreateProjCrvSurSystem(model.newest, plane, line)),
      former(VekCreateProjCrvSurSystem(nullptr, plane, line));
  const double from[3] = {0, 0, 1}, to[3] = {0.1, 0, 2}, steep[3] = {0.2, 0, 0.98}, upright[3] = {0, 0, 1},
               flat[3] = {0.98, 0, 0.2};
  EXPECT_TRUE(newest->ValidateNextPoint(from, to, steep, upright));
  // The chord gains 0.1 in u per unit of w. Slopes of 0.2 and 0 at the ends enclose that, but 0.2
  // at both ends needs a change of bend between them.
  EXPECT_FALSE(newest->ValidateNextPoint(from, to, steep, steep));
  // The chord lies outside these slopes as well, yet the step passes: the rule concerns steep
  // directions only.
  EXPECT_TRUE(newest->ValidateNextPoint(from, to, flat, flat));
  EXPECT_TRUE(former->ValidateNextPoint(from, to, steep, steep));
}
