// Surfaces, given as geometry or by functions, replaced by one NURBS surface.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

using Approximation = std::unique_ptr<VekFrFApproxSurface>;

// The largest distance between points of equal parameters on a grid of (n + 1) by (n + 1), so 158
// by 158 by default. Both surfaces must share one parametrization: where the same shape is run
// through at another pace, this counts as distance too.
double MeasureDensely(const VekSurface& a, const VekSurface& b, const VekSurLimits& limits, int n = 157) {
  double u0, v0, u1, v1, largest = 0;
  limits.GetExtremities(u0, v0, u1, v1);
  for (int i = 0; i <= n; ++i)
    for (int j = 0; j <= n; ++j) {
      const double u = u0 + (u1 - u0) * i / n, v = v0 + (v1 - v0) * j / n;
      largest = std::max(largest, a.EvalPoint(a.CreateParam(u, v)).DistanceTo(b.EvalPoint(b.CreateParam(u, v))));
    }
  return largest;
}

TEST(ApproxSurface, HoldsItsToleranceOnEveryKindOfSurface) {
  for (const double s : {1.0, 0.01})
    for (const std::string& kind : RandomSurfaces::Kinds())
      for (const double tolerance : {0.1 * s, 1e-3 * s}) {
        SCOPED_TRACE(kind + " " + std::to_string(tolerance));
        const TestModel model(s);
        // The size shrinks with the model's scale just as the tolerance does: 100 with 0.1 and
        // 1e-3 at scale 1, 1 with 1e-3 and 1e-5 at scale 0.01. The demand relative to the size is
        // therefore the same.
        RandomSurfaces random(model.factory, 3, 100 * s);
        const VekSurface* surface = random.Make(kind);
        const VekSurLimits limits = surface->GetLimits();
        const Approximation op(
            VekCreateFrFApproxSurface(model.factory, model.newest, surface, limits, tolerance, VekSkillRunNow));
        ASSERT_TRUE(op->GetResult());
        const double found = MeasureDensely(*surface, *op->GetResult(), limits);
        EXPECT_LE(found, tolerance);
        // Nothing was set for continuity, so 2 is what the operator has to keep by default in both
        // directions.
        EXPECT_GE(op->GetResult()->GetKnotVectorU()->GetContinuity(), 2);
        EXPECT_GE(op->GetResult()->GetKnotVectorV()->GetContinuity(), 2);
      }
}

TEST(ApproxSurface, KeepsToDegreesAndPatches) {
  const TestModel model;
  RandomSurfaces random(model.factory, 9, 100);
  const VekSurface* surface = random.Make("torus");
  constexpr int kCases[][2] = {{3, 2}, {5, 2}, {5, 4}, {8, 2}, {8, 3}};
  for (const auto& [degree, continuity] : kCases) {
    SCOPED_TRACE(testing::Message() << degree << ", " << continuity);
    // Created unrun, because the degree and the continuity have to be set before Run.
    const Approximation op(
        VekCreateFrFApproxSurface(model.factory, model.newest, surface, surface->GetLimits(), 1e-2, VekSkillUnrun));
    op->SetMaxDegree(degree, degree, true);
    op->SetInternalContinuity(continuity, continuity);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_LE(op->GetResult()->GetDegreeU(), degree);
    EXPECT_GE(op->GetResult()->GetKnotVectorU()->GetContinuity(), continuity);
    EXPECT_LE(MeasureDensely(*surface, *op->GetResult(), surface->GetLimits()), 1e-2);
  }
  // Too few patches: the result tells how far it is off.
  const Approximation op(
      VekCreateFrFApproxSurface(model.factory, model.newest, surface, surface->GetLimits(), 1e-6, VekSkillUnrun));
  // Two patches each way cannot follow the torus to 1e-6. Run still succeeds, so a caller learns
  // of the miss from GetDeviation and not from the return value.
  op->SetMaxNbPatches(2, 2);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_GT(op->GetDeviation(), 1e-6);
  // The grid rarely hits the very worst point, hence the margin of 2 percent: a deviation of 0.5
  // may differ from the measured one by 0.01.
  EXPECT_NEAR(op->GetDeviation(), MeasureDensely(*surface, *op->GetResult(), surface->GetLimits()),
              0.02 * op->GetDeviation());
  // A degree of 0 is refused by the next Run, although the same operator has just run well.
  op->SetMaxDegree(0, 5, true);
  EXPECT_EQ(op->Run(), 1);
}

TEST(ApproxSurface, CutsBesideForbiddenZones) {
  const TestModel model;
  const VekSurface* surface = RandomSurfaces(model.factory, 9, 100).Make("torus");
  // Index 0 is U and index 1 is V, here and in the arrays below.
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const Approximation op(
      VekCreateFrFApproxSurface(model.factory, model.newest, surface, surface->GetLimits(), 1e-2, VekSkillUnrun));
  VekRawColldouble centres[2], radii[2];
  // One zone in the middle of each direction, reaching a twentieth of the range to either side.
  // With limits 0 and 20, the centre is 10 and the radius 1, so no knot may lie between 9 and 11.
  for (const int k : {0, 1}) centres[k].Append((low[k] + high[k]) / 2), radii[k].Append((high[k] - low[k]) / 20);
  op->SetForbiddenCutZones(centres[0], radii[0], centres[1], radii[1]);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_LE(MeasureDensely(*surface, *op->GetResult(), surface->GetLimits()), 1e-2);
  const VekKnotVector* const knots[] = {op->GetResult()->GetKnotVectorU(), op->GetResult()->GetKnotVectorV()};
  for (const int k : {0, 1})
    for (int i = 0; i < knots[k]->GetNumberOfKnots(); ++i)
      EXPECT_GE(std::fabs(knots[k]->GetKnots()[i] - centres[k][1]), radii[k][1] - 1e-9);
}

TEST(ApproxSurface, KeepsACreaseAtEveryDegree) {
  const TestModel model;
  const VekSurface* surface = RandomSurfaces(model.factory, 3, 100).Make("creased NURBS");
  for (const int degree : {3, 5}) {
    SCOPED_TRACE(degree);
    const Approximation op(
        VekCreateFrFApproxSurface(model.factory, model.newest, surface, surface->GetLimits(), 1e-2, VekSkillUnrun));
    op->SetMaxDegree(degree, degree, true);
    // Allows knots without a common tangent, which the crease needs at degree 3 as well as at 5.
    op->SetC0Knots();
    ASSERT_EQ(op->Run(), 0);
    EXPECT_LE(MeasureDensely(*surface, *op->GetResult(), surface->GetLimits()), 1e-2);
  }
}

// Of a turned or extruded profile with two corners.
TEST(ApproxSurface, CutsWhereAProfileBends) {
  const TestModel model;
  // With degree 1 the poles are the corners themselves. The two inner knots, 5 and 13, are where
  // the profile bends.
  const VekMathPoint corners[] = {{60, 0, 0}, {62, 0, 5}, {70, 0, 5}, {72, 0, 10}};
  VekCurve* const profile =
      model.factory->CreateNurbsCurve(MakeKnots(1, {0, 5, 13, 18}), 0, VekMathSetOfPoints(corners, 4), nullptr);
  // The profile turned from 0 to 1 about the default axis, and the same profile swept from 0 to 9
  // along Y.
  for (const VekSurface* surface : std::initializer_list<const VekSurface*>{
           model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 1),
           model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 9)}) {
    SCOPED_TRACE(surface->IsA());
    const Approximation op(
        VekCreateFrFApproxSurface(model.factory, model.newest, surface, surface->GetLimits(), 1e-3, VekSkillUnrun));
    op->SetC0Knots();
    ASSERT_EQ(op->Run(), 0);
    int patches[2];
    op->GetResult()->GetNumberOfPatches(patches[0], patches[1]);
    // One patch for each straight stretch of the profile, 0 to 5, 5 to 13 and 13 to 18. More would
    // mean cuts away from the corners, fewer a corner inside a patch.
    EXPECT_EQ(patches[0], 3);
    EXPECT_LE(MeasureDensely(*surface, *op->GetResult(), surface->GetLimits()), 1e-3);
  }
}

TEST(ApproxSurface, IsRecordedAndReplayed) {
  // The flag picks one of two different tori, so that the input depends on which call it is.
  CheckReplay("VekFrFApproxSurfaceCx2", [](bool first) {
    const TestModel model;
    const VekSurface* surface = RandomSurfaces(model.factory, first ? 9 : 10, 100).Make("torus");
    const Approximation op(
        VekCreateFrFApproxSurface(model.factory, model.newest, surface, surface->GetLimits(), 1e-2, VekSkillRunNow));
  });
}

}  // namespace
