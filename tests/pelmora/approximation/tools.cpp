// Edits of NURBS curves and surfaces.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekLine.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmContainer.h"
#include "VekPNurbs.h"
#include "pelmora/approximation/VekNurbsCurveTools.h"
#include "pelmora/approximation/VekNurbsSurfaceTools.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

// Unevenly spaced, so that a mix-up of ranks and values shows. Ranks count from 1: rank 3 is the
// knot 2.5, rank 4 the knot 4.
const std::vector<double> kValues{0, 1, 2.5, 4, 7};

// A model with a NURBS curve and a NURBS surface that have the same knots along the curve and
// along U. Results expected of one can thus be carried over to the other.
struct Scene : TestModel {
  using TestModel::TestModel;
  // Degree 5 with inner knots of multiplicity 2, 1 and 3, which makes 5 + 1 + 6 = 12 control
  // points. The knot 4 is the least smooth one, with continuity 5 - 3 = 2.
  VekNurbsCurve* MakeCurve(bool isRational) const {
    const VekKnotVector knots = MakeKnots(5, kValues, {2, 1, 3});
    const int count = knots.GetNumberOfControlPoints();
    VekMathSetOfPoints poles(count);
    std::vector<double> weights;
    for (int i = 0; i < count; ++i) {
      poles[i] = VekMathPoint(10 * i * s, 20 * std::sin(i) * s, 15 * std::cos(2 * i) * s);
      // Stays between 0.7 and 1.3, so weights are positive and differ enough to matter. They are
      // handed over for a non-rational curve too, where the flag decides.
      weights.push_back(1 + 0.3 * std::sin(3 * i));
    }
    return factory->CreateNurbsCurve(knots, isRational, poles, weights.data());
  }
  // 12 rows along U, as for the curve, and 4 + 1 + 1 = 6 columns along V, whose single inner knot
  // is 2. The limits are 0 to 7 and 0 to 3.
  VekNurbsSurface* MakeSurface(bool isRational) const {
    const VekKnotVector u = MakeKnots(5, kValues, {2, 1, 3}), v = MakeKnots(4, {0, 2, 3});
    const int rows = u.GetNumberOfControlPoints(), columns = v.GetNumberOfControlPoints();
    VekMathGridOfPoints poles(rows, columns);
    std::vector<double> weights;
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j) {
        poles(i, j) = VekMathPoint(10 * i * s, 12 * j * s, 8 * std::sin(i + 2 * j) * s);
        // Between 0.7 and 1.3 again. Which pole gets which weight does not matter, since results
        // are compared with this same surface.
        weights.push_back(1 + 0.3 * std::sin(3 * i + j));
      }
    return factory->CreateNurbsSurface(u, v, isRational, poles, weights.data());
  }
};

using Edit = std::function<int(VekNurbsCurveTools&)>;

TEST(NurbsCurveTools, ShapesStayWhereEditsDoNotMoveThem) {
  // An edit with the degree and the number of points it must lead to. The range from low to high
  // is the part of the input that is left, in parameters of the input.
  struct Case {
    const char* name;
    Edit edit;
    int degree, points;  // of the result
    double low = 0, high = 7;
    bool isReversed = false;
  };
  const double twoValues[] = {0.5, 5};
  // The counts start from 12. A knot inserted without a multiplicity comes in three times, since 5
  // - 3 leaves continuity 2, so two of them give 18. Raising the degree by 2 adds 2 to each inner
  // multiplicity: 8 + 4 + 3 + 5 = 20. The split keeps the knots 1 and 2.5 inside, 6 + 2 + 1 = 9,
  // as 4 becomes an end.
  const Case cases[] = {
      {"insertion", [](auto& op) { return op.KnotInsertion(3, 2); }, 5, 14},
      {"insertion, as smooth as allowed", [](auto& op) { return op.KnotInsertion(3); }, 5, 15},
      {"several insertions", [&](auto& op) { return op.MultipleKnotInsertion(2, twoValues, nullptr); }, 5, 18},
      {"multiplicity", [](auto& op) { return op.ImposeMultiplicity(3, 3); }, 5, 14},
      {"degree", [](auto& op) { return op.ImposeDegree(7, 0, 0); }, 7, 20},
      {"split", [](auto& op) { return op.ActiveSplit(0.5, 4); }, 5, 9, 0.5, 4},
      {"inversion", [](auto& op) { return op.Invert(); }, 5, 12, 0, 7, true},
  };
  for (const double s : {1.0, 0.01})
    for (const bool isRational : {false, true})
      for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.name) + (isRational ? ", rational" : ""));
        const Scene scene(s);
        const VekCurve* curve = scene.MakeCurve(isRational);
        const std::unique_ptr<VekNurbsCurveTools> op(VekCreateNurbsCurveTools(scene.factory, scene.newest, curve));
        EXPECT_EQ(c.edit(*op), VekNurbsToolsOk);
        // Edits take effect in the operator at once, so these are known before Run, which only
        // makes the curve.
        int degree = 0, points = 0;
        op->GetDegree(degree);
        op->GetNumberOfControlPoints(points);
        EXPECT_EQ(std::pair(degree, points), std::pair(c.degree, c.points));
        EXPECT_EQ(op->Run(), 0);
        const VekCurve* result = op->GetResultCurve();
        ASSERT_NE(result, nullptr);
        EXPECT_NEAR(result->GetMaxLimits().GetHighParam(), c.high, 1e-12);
        double largest = 0;
        for (int i = 0; i <= 100; ++i) {
          const double t = c.low + (c.high - c.low) * i / 100;
          // A reversed curve passes the place of t at low + high - t: what was at 2 is found at 5.
          const double there = c.isReversed ? c.high + c.low - t : t;
          largest = std::max(
              largest,
              result->EvalPoint(result->CreateParam(there)).DistanceTo(curve->EvalPoint(curve->CreateParam(t))));
        }
        EXPECT_LT(largest, 1e-10 * s);
        // With no edit in between there is nothing more to convert, and a second Run says so by
        // failing.
        EXPECT_NE(op->Run(), 0);
        EXPECT_EQ(op->GetStatus(), VekNurbsToolsAlreadyConverted);
      }
}

// For edits that cannot keep the shape, the reported deformation is held between two bounds taken
// from distances at equal parameters.
TEST(NurbsCurveTools, DeformationsAreMeasuredAndKeepTheEnds) {
  // Same ends as the scene's curve but single knots inside, so the change to them moves the curve.
  const VekKnotVector knots = MakeKnots(5, {0, 1, 2, 3, 4, 5, 6, 7});
  // By rank: the double knot 1 goes, 2.5 moves to 3, and the triple knot 4 becomes a single one.
  // The trailing 1, 1 ask for the ends to be held.
  const std::pair<const char*, Edit> cases[] = {
      {"removal", [](auto& op) { return op.KnotRemoval(2); }},
      {"replacement", [](auto& op) { return op.KnotReplace(3, 3, 1, 1); }},
      {"lower degree", [](auto& op) { return op.ImposeDegree(4, 1, 1); }},
      {"other knots", [&](auto& op) { return op.ChangeKnotVector(&knots, 1, 1); }},
      {"multiplicity", [](auto& op) { return op.ImposeMultiplicity(4, 1); }},
  };
  for (const auto& [name, edit] : cases) {
    SCOPED_TRACE(name);
    const Scene scene;
    const VekCurve* curve = scene.MakeCurve(false);
    const std::unique_ptr<VekNurbsCurveTools> op(VekCreateNurbsCurveTools(scene.factory, scene.newest, curve));
    EXPECT_TRUE(IsOK(static_cast<VekNurbsToolsInfo>(edit(*op))));
    double deformation = -1, param = -1;
    // Asked for before Run, as the operator can compare its edited state with the input by itself.
    op->ComputeDeformation(deformation, param);
    op->Run();
    const VekCurve* result = op->GetResultCurve();
    double largest = 0;  // at the same parameters: never less than the distance between the curves
    for (int i = 0; i <= 1000; ++i) {
      const double t = 7 * i / 1000.0;
      const double distance =
          result->EvalPoint(result->CreateParam(t)).DistanceTo(curve->EvalPoint(curve->CreateParam(t)));
      largest = std::max(largest, distance);
      // The first and the last sample, t = 0 and t = 7. The ends must stay although the inside
      // moves.
      if (i == 0 || i == 1000) {
        EXPECT_LT(distance, 1e-10);
      }
    }
    // The small excess covers a peak that falls between two of the 1001 samples, and rounding.
    EXPECT_LE(deformation, largest * 1.0001 + 1e-9);
    // The other bound is loose, as points may slide along the curve without moving it much. With a
    // largest distance of 2, the deformation must lie between 0.2 and about 2. Below 0.1 the
    // sliding could make up nearly everything, so nothing is asked.
    if (largest > 0.1) {
      EXPECT_GT(deformation, 0.1 * largest);
    }
  }
}

// Lowering a multiplicity by 2 takes away 2 control points, here 12 - 2 = 10.
TEST(NurbsTools, AKnotBecomesAsSmoothAsAskedThoughTheShapeMoves) {
  const Scene scene;
  const std::unique_ptr<VekNurbsCurveTools> onCurve(
      VekCreateNurbsCurveTools(scene.factory, scene.newest, scene.MakeCurve(false)));
  int before, after, other;
  onCurve->GetNumberOfControlPoints(before);
  EXPECT_EQ(onCurve->ImposeMultiplicity(4, 1), VekNurbsToolsOk);  // it was 3
  onCurve->GetNumberOfControlPoints(after);
  EXPECT_EQ(after, before - 2);
  const std::unique_ptr<VekNurbsSurfaceTools> onSurface(
      VekCreateNurbsSurfaceTools(scene.factory, scene.newest, scene.MakeSurface(false)));
  EXPECT_EQ(onSurface->ImposeMultiplicityU(4, 1), VekNurbsToolsOk);
  onSurface->GetNumberOfControlPoints(after, other);
  // The count of the curve serves for the surface as well, since both have the same knots in this
  // direction. The other direction is read but not checked.
  EXPECT_EQ(after, before - 2);
}

// Inserts 3002 knots in one call and compares the time with that of 30 single insertions. Were the
// poles moved anew for each knot, the one call would take about a hundred times as long.
TEST(NurbsTools, ThousandsOfKnotsAreInsertedAtOnce) {
  constexpr int kKnots = 3000;
  const TestModel model;
  std::vector<VekMathPoint> poles;
  std::vector<double> old, fresh;
  // A zigzag of 3004 poles, as many as a cubic with 3000 single inner knots has.
  for (int i = 0; i < kKnots + 4; ++i) poles.emplace_back(10 * i, i % 2 * 5, 0);
  for (int i = 0; i <= kKnots + 1; ++i) old.push_back(10 * i), fresh.push_back(10 * i + 4);
  // Takes the place of 30014, which would lie beyond the last knot, 30010. It becomes 74.00001, so
  // close to the new knot 74 that it must count as the same knot and not spoil the call.
  fresh[kKnots + 1] = fresh[7] + 1e-5;  // one that is there by then
  VekCurve* const wave = model.factory->CreateNurbsCurve(
      MakeKnots(3, old), 0, VekMathSetOfPoints(poles.data(), static_cast<int>(poles.size())), nullptr);
  // Each measurement starts from a new operator on the same curve, made outside the stretch of
  // time that is taken.
  const auto measure = [&](bool isAtOnce) {
    const std::unique_ptr<VekNurbsCurveTools> op(VekCreateNurbsCurveTools(model.factory, model.newest, wave));
    const double time = TimeOf([&] {
      if (isAtOnce)
        EXPECT_EQ(op->MultipleKnotInsertion(kKnots + 2, fresh.data(), nullptr), VekNurbsToolsOk);
      else
        for (int i = 0; i < kKnots / 100; ++i) op->KnotInsertion(fresh[static_cast<size_t>(i)]);
    });
    int knots = 0;
    op->GetNumberOfKnots(knots);
    // 3002 knots to begin with. In one call 3001 are added, one less than given because of the
    // near duplicate; one at a time it is 30.
    EXPECT_EQ(knots, kKnots + 2 + (isAtOnce ? kKnots + 1 : kKnots / 100));
    return time;
  };
  EXPECT_TRUE(GrowsWithin(10, measure, false, true));  // than a hundredth of them one at a time
}

TEST(NurbsTools, ParametersOfAnotherCurveAreTakenOver) {
  const Scene scene;
  const VekKnotVector knots = MakeKnots(5, {10, 13, 17.5, 22, 31}, {2, 1, 3});  // 10 + 3 t for each knot t of the scene
  VekMathSetOfPoints poles(knots.GetNumberOfControlPoints());
  // Any poles will do: only the knots of this curve are taken over.
  for (int i = 0; i < knots.GetNumberOfControlPoints(); ++i) poles[i] = VekMathPoint(i, 0, 0);
  const VekCurve* other = scene.factory->CreateNurbsCurve(knots, 0, poles, nullptr);
  const VekCurve* curve = scene.MakeCurve(true);
  const std::unique_ptr<VekNurbsCurveTools> onCurve(VekCreateNurbsCurveTools(scene.factory, scene.newest, curve));
  // The new knots are a linear image of the old ones with equal multiplicities, so the shape can
  // be kept exactly and only the parameters change.
  EXPECT_EQ(onCurve->ImposeParametrization(other, 1, 1), VekNurbsToolsOk);
  // CreateCurve gives the edited curve without a Run before it.
  const VekCurve* moved = onCurve->CreateCurve();
  const VekSurface* surface = scene.MakeSurface(true);
  const std::unique_ptr<VekNurbsSurfaceTools> onSurface(
      VekCreateNurbsSurfaceTools(scene.factory, scene.newest, surface));
  EXPECT_EQ(onSurface->ImposeParametrizationU(other, 1, 1), VekNurbsToolsOk);
  const VekSurface* movedSurface = onSurface->CreateSurface();
  // Steps of 0.25 are exact in binary, so t = 7 is reached. What was at 2.5 must now be found at
  // 17.5.
  for (double t = 0; t <= 7; t += 0.25) {
    EXPECT_LT(moved->EvalPoint(moved->CreateParam(10 + 3 * t)).DistanceTo(curve->EvalPoint(curve->CreateParam(t))),
              1e-9);
    // V keeps its parameters, hence the same 1 on both sides.
    EXPECT_LT(movedSurface->EvalPoint(movedSurface->CreateParam(10 + 3 * t, 1))
                  .DistanceTo(surface->EvalPoint(surface->CreateParam(t, 1))),
              1e-9);
  }
}

TEST(NurbsCurveTools, OnlyTheStretchThatIsLeftIsMeasured) {
  // The first end cuts the curve off before the new knot at 3.1, the second keeps it inside.
  for (const double end : {2.5, 7.0}) {
    const Scene scene;
    const std::unique_ptr<VekNurbsCurveTools> op(
        VekCreateNurbsCurveTools(scene.factory, scene.newest, scene.MakeCurve(false)));
    // The new knot becomes the fourth, between 2.5 and 4, which is the rank the next call means.
    EXPECT_EQ(op->KnotInsertion(3.1, 3), VekNurbsToolsOk);
    EXPECT_EQ(op->ImposeMultiplicity(4, 1), VekNurbsToolsOk);  // moves nothing, as the knot was only just made
    // The parts cut off are not a deformation. If they were measured, the missing start up to 0.5
    // alone would exceed the limit below by far.
    EXPECT_EQ(op->ActiveSplit(0.5, end), VekNurbsToolsOk);
    double deformation = -1, param;
    op->ComputeDeformation(deformation, param);
    EXPECT_LT(deformation, 1e-6);
  }
}

TEST(NurbsTools, TangentBreaksAreKeptOutUnlessTheModelHasThem) {
  const Scene scene;
  const VekCurve* curve = scene.MakeCurve(false);
  // Each call starts from the untouched curve. Multiplicity 4 at degree 5 would leave continuity
  // 1. The check of the knots passes even after a refusal, as a refused insertion leaves none
  // behind.
  const auto insert = [&] {
    const std::unique_ptr<VekNurbsCurveTools> op(VekCreateNurbsCurveTools(scene.factory, scene.newest, curve));
    const int info = op->KnotInsertion(3, 4);
    EXPECT_EQ(op->CheckKnots(), VekNurbsToolsOk);
    return info;
  };
  EXPECT_EQ(insert(), VekNurbsToolsContinuityLost);
  // Set for the factory and not for one operator, so it holds for the operators made from here on.
  VekOzmSetC1Modeler(scene.factory, 1);
  EXPECT_EQ(insert(), VekNurbsToolsOk);

  // A double knot in a cubic leaves continuity 3 - 2 = 1. With 3 + 1 + 2 = 6 points in this
  // direction and 4 in the other, it fits the grid below.
  const VekKnotVector smooth = MakeKnots(3, {0, 1}), angular = MakeKnots(3, {0, 1, 2}, {2});
  VekMathGridOfPoints poles(6, 4);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(i, j, i * j);
  const std::unique_ptr<VekNurbsSurfaceTools> op(VekCreateNurbsSurfaceTools(
      scene.factory, scene.newest, scene.factory->CreateNurbsSurface(angular, smooth, 0, poles, nullptr)));
  // The knots came with the input and not from an edit. CheckKnots reports them in this surface
  // although the setting above is on.
  EXPECT_EQ(op->CheckKnots(), VekNurbsToolsWrongMultiplicity);
}

// One operator takes a row of impossible edits, each answered by its own code. That none left a
// trace is seen at the end, where Run finds nothing to do.
TEST(NurbsCurveTools, WhatCannotBeDoneIsSaidAndChangesNothing) {
  const Scene scene;
  const VekCurve* curve = scene.MakeCurve(false);
  const std::unique_ptr<VekNurbsCurveTools> op(VekCreateNurbsCurveTools(scene.factory, scene.newest, curve));
  const VekKnotVector angular = MakeKnots(3, {0, 1, 2}, {2}), decreasing = MakeKnots(3, {0, 1, 0.5});
  // The knots end at 7.
  EXPECT_EQ(op->KnotInsertion(8), VekNurbsToolsOutsideKnots);
  EXPECT_EQ(op->KnotInsertion(2.5), VekNurbsToolsKnotExists);
  // 5 - 4 leaves continuity 1, less than the model allows without the C1 setting.
  EXPECT_EQ(op->KnotInsertion(3, 4), VekNurbsToolsContinuityLost);
  // Rank 1 is an end of the curve, and rank 9 is past the fifth and last knot.
  EXPECT_EQ(op->KnotRemoval(1), VekNurbsToolsEndKnot);
  EXPECT_EQ(op->KnotRemoval(9), VekNurbsToolsNoSuchRank);
  // Would move the knot 1 onto 4, where there is one already.
  EXPECT_EQ(op->KnotReplace(2, 4, 0, 0), VekNurbsToolsKnotExists);
  EXPECT_EQ(op->ChangeKnotVector(&angular, 0, 0), VekNurbsToolsContinuityLost);
  EXPECT_EQ(op->ChangeKnotVector(nullptr, 0, 0), VekNurbsToolsMissingArgument);
  EXPECT_EQ(op->ChangeKnotVector(&decreasing, 0, 0), VekNurbsToolsWrongArguments);
  EXPECT_EQ(op->ImposeDegree(12, 0, 0), VekNurbsToolsWrongDegree);
  EXPECT_EQ(op->ImposeDegree(4, 0, 3), VekNurbsToolsWrongOrder);
  // A split needs a stretch of some length, and here both ends are equal.
  EXPECT_EQ(op->ActiveSplit(3, 3), VekNurbsToolsWrongArguments);
  EXPECT_EQ(op->SetTolerance(1e-9), VekNurbsToolsToleranceKept);
  // No curve before Run, and the status tells that from a failure.
  EXPECT_EQ(op->GetResultCurve(), nullptr);
  EXPECT_EQ(op->GetStatus(), VekNurbsToolsNoResultYet);
  // Running without an accepted edit is not an error.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetStatus(), VekNurbsToolsNothingToDo);

  // A single quartic arc, which has five points and no inner knot.
  VekMathSetOfPoints arc(5);
  for (int i = 0; i < 5; ++i) arc[i] = VekMathPoint(i, i * i * i, 0);
  const std::unique_ptr<VekNurbsCurveTools> single(VekCreateNurbsCurveTools(
      scene.factory, scene.newest, scene.factory->CreateNurbsCurve(MakeKnots(4, {0, 1}), 0, arc, nullptr)));
  EXPECT_EQ(single->ImposeDegree(3, 1, 2), VekNurbsToolsTooFewPoints);  // a cubic has four points for five conditions

  // The curve without its knot would need a weight below 0.
  const double weights[] = {1, 0.01, 0.01, 0.01, 1};
  // Halving a single arc puts the second weight midway between its first two: (1 + a) / 2 = 0.01,
  // so a would be 2 * 0.01 - 1 = -0.98. The other end is the same.
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(i, i * i, 0);
  const std::unique_ptr<VekNurbsCurveTools> uneven(VekCreateNurbsCurveTools(
      scene.factory, scene.newest, scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 1, 2}), 1, poles, weights)));
  EXPECT_EQ(uneven->KnotRemoval(2), VekNurbsToolsNoPositiveWeights);
  // After the refusal the operator is still usable and holds the curve as it came.
  EXPECT_EQ(uneven->Run(), 0);

  // An operator is made even for a curve of the wrong kind. It carries the reason in its status,
  // answers edits with the same code and fails to run.
  const VekCurve* line = scene.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0));
  const std::unique_ptr<VekNurbsCurveTools> wrong(VekCreateNurbsCurveTools(scene.factory, scene.newest, line));
  EXPECT_EQ(wrong->GetStatus(), VekNurbsToolsNoNurbs);
  EXPECT_EQ(wrong->Invert(), VekNurbsToolsNoNurbs);
  EXPECT_NE(wrong->Run(), 0);
}

TEST(NurbsSurfaceTools, BothDirectionsAreEdited) {
  // As for curves, with the part of the surface that is left in each direction. A reversal
  // concerns V alone.
  struct Case {
    const char* name;
    std::function<int(VekNurbsSurfaceTools&)> edit;
    double u[2] = {0, 7}, v[2] = {0, 3};
    bool isReversed = false, isExchanged = false;
  };
  // Adding two return codes works because VekNurbsToolsOk is 0. In the last case degree 6 is
  // possible for U but 99 is not for V. The whole call must answer with the error, which the
  // subtraction turns into 0, and the surface must stay as it is.
  const Case cases[] = {
      {"insertion", [](auto& op) { return op.KnotInsertionU(3) + op.KnotInsertionV(1, 1); }},
      {"degrees", [](auto& op) { return op.ImposeDegree(6, 7, 0, 0, 0, 0); }},
      {"split", [](auto& op) { return op.ActiveSplit(0.5, 4, 1, 2.5); }, {0.5, 4}, {1, 2.5}},
      {"inversion", [](auto& op) { return op.InvertV(); }, {0, 7}, {0, 3}, true},
      {"exchange", [](auto& op) { return op.ExchangeUV(); }, {0, 7}, {0, 3}, false, true},
      {"nothing left of half an edit",
       [](auto& op) { return op.ImposeDegree(6, 99, 0, 0, 0, 0) - VekNurbsToolsWrongDegree; }},
  };
  for (const bool isRational : {false, true})
    for (const Case& c : cases) {
      SCOPED_TRACE(c.name);
      const Scene scene;
      const VekSurface* surface = scene.MakeSurface(isRational);
      const std::unique_ptr<VekNurbsSurfaceTools> op(VekCreateNurbsSurfaceTools(scene.factory, scene.newest, surface));
      EXPECT_EQ(c.edit(*op), VekNurbsToolsOk);
      EXPECT_EQ(op->Run(), 0);
      const VekSurface* result = op->GetResultSurface();
      ASSERT_NE(result, nullptr);
      double largest = 0;
      for (int i = 0; i <= 20; ++i)
        for (int j = 0; j <= 20; ++j) {
          const double u = c.u[0] + (c.u[1] - c.u[0]) * i / 20, v = c.v[0] + (c.v[1] - c.v[0]) * j / 20;
          // What was at v = 1 is found at 3 - 1 = 2 after the inversion.
          const double there = c.isReversed ? c.v[0] + c.v[1] - v : v;
          // After the exchange the old V comes first.
          const VekSurParam param = c.isExchanged ? result->CreateParam(there, u) : result->CreateParam(u, there);
          largest =
              std::max(largest, result->EvalPoint(param).DistanceTo(surface->EvalPoint(surface->CreateParam(u, v))));
        }
      EXPECT_LT(largest, 1e-10);
      double deformation, u, v;
      op->ComputeDeformation(deformation, u, v);
      // Exactly 0 and not merely small: edits that keep the shape add nothing to the deformation.
      EXPECT_EQ(deformation, 0);
    }
  const Scene scene;
  const std::unique_ptr<VekNurbsSurfaceTools> op(
      VekCreateNurbsSurfaceTools(scene.factory, scene.newest, scene.MakeSurface(false)));
  // For contrast, taking out the single knot 2.5 does move the surface, and the deformation must
  // tell.
  EXPECT_EQ(op->KnotRemovalU(3), VekNurbsToolsOk);
  double deformation, u, v;
  op->ComputeDeformation(deformation, u, v);
  EXPECT_GT(deformation, 0.01);
}

TEST(NurbsTools, EditsAndConversionsAreReplayed) {
  // Indexed by the flag handed to the replayed function, so the two calls differ in their knots,
  // as they do in being rational or not.
  const VekKnotVector knots[] = {MakeKnots(5, {0, 2, 7}), MakeKnots(5, {1, 3, 5, 6})};
  for (const bool isConversion : {false, true}) {
    CheckReplay("VekNurbsCurveToolkit", [&](bool first) {
      const Scene scene;
      const std::unique_ptr<VekNurbsCurveTools> op(
          VekCreateNurbsCurveTools(scene.factory, scene.newest, scene.MakeCurve(first)));
      // An operator that is only run converts its input without any edit, which has to be recorded
      // as well.
      isConversion ? op->Run() : op->ChangeKnotVector(&knots[first], 1, 0);
    });
    // The same for a surface, with the knots changed along V.
    CheckReplay("VekNurbsSurfaceToolkit", [&](bool first) {
      const Scene scene;
      const std::unique_ptr<VekNurbsSurfaceTools> op(
          VekCreateNurbsSurfaceTools(scene.factory, scene.newest, scene.MakeSurface(first)));
      isConversion ? op->Run() : op->ChangeKnotVectorV(&knots[first], 1, 0);
    });
  }
}

TEST(NurbsTools, DeformationsOfShortArcsAreMeasured) {
  const Scene scene;
  const Notched notched;
  // A single parabola from 0 to 100 in place of the original knots.
  const VekKnotVector knots = MakeKnots(2, {0, 100});  // flattens the notch, but for what one arc can follow
  const std::unique_ptr<VekNurbsCurveTools> onCurve(
      VekCreateNurbsCurveTools(scene.factory, scene.newest, notched.MakeLine(scene.factory)));
  const std::unique_ptr<VekNurbsSurfaceTools> onSurface(
      VekCreateNurbsSurfaceTools(scene.factory, scene.newest, notched.MakeSheet(scene.factory)));
  EXPECT_TRUE(IsOK(onCurve->ChangeKnotVector(&knots, 0, 0)));
  EXPECT_TRUE(IsOK(static_cast<VekNurbsToolsInfo>(onSurface->ChangeKnotVectorU(&knots, 0, 0))));
  double deformation, u, v;
  onCurve->ComputeDeformation(deformation, u);
  const VekCurve* const curve = onCurve->CreateCurve();
  // What is missing at the middle of the notch once it is flattened. If the new curve still rose
  // to 0.1 of a depth of 1, this would be 0.9. A measurement with samples too far apart would step
  // over the notch and report less.
  const double left = notched.depth - curve->EvalPoint(curve->CreateParam(notched.place + notched.width / 2)).GetY();
  EXPECT_NEAR(deformation, left, 1e-4);
  onSurface->ComputeDeformation(deformation, u, v);
  // The sheet must lose as much as the line, so the same number is expected.
  EXPECT_NEAR(deformation, left, 1e-4);
}

// Whatever its current limits are, and though it was converted before the last edit.
TEST(NurbsTools, DeformationsAreMeasuredAgainstTheWholeInput) {
  // Index 0 is the plain case, index 1 the one with narrowed limits and an early conversion.
  double onCurve[2], onSurface[2];
  for (const bool isLimited : {false, true}) {
    const Scene scene;
    VekCurve* const curve = scene.MakeCurve(false);
    VekSurface* const surface = scene.MakeSurface(false);
    if (isLimited) {
      // From 1 to 2, which leaves out the knot 2.5 that is removed below. Measuring within these
      // limits alone could miss the largest deviation.
      curve->SetLimits(VekCrvLimits(curve->CreateParam(1), curve->CreateParam(2)));
      surface->SetLimits(VekSurLimits(surface->CreateParam(1, 1), surface->CreateParam(2, 2)));
    }
    const std::unique_ptr<VekNurbsCurveTools> line(VekCreateNurbsCurveTools(scene.factory, scene.newest, curve));
    const std::unique_ptr<VekNurbsSurfaceTools> sheet(VekCreateNurbsSurfaceTools(scene.factory, scene.newest, surface));
    // Converts before the edit. The later edit must still be measured from the input as it was
    // given.
    if (isLimited) line->Run(), sheet->Run();
    line->KnotRemoval(3), sheet->KnotRemovalU(3);
    double u, v;
    line->ComputeDeformation(onCurve[isLimited], u);
    sheet->ComputeDeformation(onSurface[isLimited], u, v);
  }
  // Makes sure that the comparison below is not between two zeros.
  EXPECT_GT(onCurve[0], 0.01);
  EXPECT_NEAR(onCurve[0], onCurve[1], 1e-9);
  EXPECT_NEAR(onSurface[0], onSurface[1], 1e-9);
}

}  // namespace
