// Several curves on common knots, and approximations that are cut where their input is not smooth.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "pelmora/approximation/VekFrFMultiCurveApprox.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingCurve.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingSurface.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

// Each test creates an operator that has not run yet, sets its options, calls Run and then samples
// the result against the input geometry. For the multi-curve operator, Run gives 0 on success, and
// the fitted forms are fetched afterwards by an index that starts at 1. For the cutting operators,
// Run gives the number of pieces instead, so 0 there means that nothing was produced. Pieces keep
// the parameters of their input, which lets both be evaluated at the same values.
TEST(ApproxSeveral, CurvesShareTheirKnots) {
  const TestModel model;
  RandomCurves random(model.factory, 2, 100);
  VekListPtrVekCurve curves;
  VekListPtrVekCrvLimits limits;
  std::vector<VekCrvLimits> kept;
  for (const char* kind : {"ellipse", "NURBS", "helix"}) curves.Append(random.Make(kind));
  for (const VekCurve* curve : curves) kept.push_back(curve->GetLimits());
  // The list holds pointers into kept, so this loop must wait until kept is full: a later
  // push_back could move the elements and leave the pointers dangling.
  for (VekCrvLimits& range : kept) limits.Append(&range);
  for (const int degree : {2, 3, 4, 5}) {
    SCOPED_TRACE(degree);
    const std::unique_ptr<VekFrFMultiCurveApprox> op(
        VekCreateMultiCurveApprox(model.factory, model.newest, 1e-2, curves, limits, VekListPtrVekMathCurveFunction(),
                                  VekRawColldouble(), VekSkillUnrun));
    // Element 2, the NURBS curve, is run through backwards, and element 3, the helix, gets a
    // tighter tolerance than the 1e-2 of the others. The checks at i == 1 and i == 2 below depend
    // on these two calls.
    op->SetElementOrientation(-1, 2);
    op->SetElementTolerance(1e-4, 3);
    op->SetMaxDegree(degree);
    op->SetMaxNbSegments(1000);
    ASSERT_EQ(op->Run(), 0);
    std::unique_ptr<VekFrFNurbsMultiForm> forms[3];
    for (int i = 0; i < 3; ++i) {
      forms[i].reset(op->GetResult(i + 1));
      ASSERT_TRUE(forms[i]);
      EXPECT_TRUE(*forms[i]->GetKnotVector() == *forms[0]->GetKnotVector());
      const VekKnotVector& knots = *forms[i]->GetKnotVector();
      EXPECT_LE(knots.GetDegree(), degree);
      // Degree 2 can only be asked for continuity 1 across its knots; degrees 3 to 5 must reach 2.
      EXPECT_GE(knots.GetContinuity(), std::min(2, degree - 1));
      double largest = 0;
      for (int k = 0; k <= 5000; ++k) {
        const double part = k / 5000.0, low = kept[i].GetLowParam(), high = kept[i].GetHighParam();
        int arc;
        double local;
        // The common knots span the range of the first curve, so all forms are evaluated there,
        // while each input curve is read at the same fraction of its own range. At part = 0.25 the
        // reversed curve is read at 0.75 of its range.
        knots.SearchArcFromParameter(kept[0].GetLowParam() + part * (kept[0].GetHighParam() - kept[0].GetLowParam()),
                                     arc, local);
        VekMathPoint point;
        forms[i]->Eval(local, arc, VekCrvEvalCommand::EvalPoint, &point);
        const VekCurve* curve = curves[i + 1];
        largest = std::max(
            largest,
            point.DistanceTo(curve->EvalPoint(curve->CreateParam(low + (i == 1 ? 1 - part : part) * (high - low)))));
      }
      EXPECT_LE(largest, i == 2 ? 1e-4 : 1e-2);
      // The reported deviation may fall short of the sampled one by about 2 percent at most.
      EXPECT_LE(largest, 1.02 * op->GetElementDeviation(i + 1));
    }
  }
}

TEST(ApproxSeveral, CutsKeepTheirMargin) {
  const TestModel model;
  VekListPtrVekCurve curves;
  RandomCurves random(model.factory, 2, 100);
  curves.Append(random.Make("ellipse"));
  curves.Append(random.Make("ellipse"));
  VekCrvLimits ranges[] = {curves[1]->GetLimits(), curves[2]->GetLimits()};
  VekListPtrVekCrvLimits limits;
  limits.Append(&ranges[0]), limits.Append(&ranges[1]);
  for (const bool bySmallest : {false, true}) {
    const std::unique_ptr<VekFrFMultiCurveApprox> op(
        VekCreateMultiCurveApprox(model.factory, model.newest, 1e-3, curves, limits, VekListPtrVekMathCurveFunction(),
                                  VekRawColldouble(), VekSkillUnrun));
    // With this, element 1 has two tolerances that are far apart, 1e-3 and 1e4, and the result
    // shows which one counted.
    op->SetElementSecondTolerance(1e4, 1);  // longer than the ellipse
    op->SetCombineByMinimum(bySmallest);
    ASSERT_EQ(op->Run(), 0);
    const std::unique_ptr<VekFrFNurbsMultiForm> form(op->GetResult(1));
    // Comparing with == tests both directions: the loose tolerance must leave a single arc, and
    // the minimum must force more than one.
    EXPECT_EQ(form->GetKnotVector()->GetNumberOfArcs() == 1, !bySmallest);
    EXPECT_EQ(op->GetDeviation() > 1e-3, !bySmallest);
  }
}

TEST(ApproxAndCutting, PiecesEndAtTheCorners) {
  const TestModel model;
  VekMathSetOfPoints poles(4);
  poles[1] = VekMathPoint(50, 0, 0), poles[2] = VekMathPoint(50, 40, 0), poles[3] = VekMathPoint(0, 40, 30);
  const VekCurve* polygon = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 50, 90, 150}), 0, poles, nullptr);
  const std::unique_ptr<VekRegularApproxAndCuttingCurve> op(
      VekCreateApproxAndCuttingCurve(model.factory, model.newest, polygon, polygon->GetLimits(), 2, 1, 1e-3));
  // The polygon bends at its inner knots 50 and 90, and two cuts make three pieces.
  ASSERT_EQ(op->Run(), 3);
  int count;
  double* cuts;
  op->GetCuts(count, cuts);
  ASSERT_EQ(count, 2);
  // The comparison is exact because a cut has to lie on the knot itself; beside it, one piece
  // would still contain the corner.
  EXPECT_EQ(cuts[0], 50);
  EXPECT_EQ(cuts[1], 90);
  VekCurve** pieces;
  op->GetCurves(count, pieces);
  // There is one piece more than there are cuts, hence <= count.
  for (int i = 0; i <= count; ++i)
    for (double t = pieces[i]->GetLimits().GetLowParam(); t <= pieces[i]->GetLimits().GetHighParam(); t += 0.7)
      EXPECT_LT(pieces[i]->EvalPoint(pieces[i]->CreateParam(t)).DistanceTo(polygon->EvalPoint(polygon->CreateParam(t))),
                1e-3);
  // Between 10 and 70 only the corner at 50 remains, which gives two pieces.
  op->SetLimits(VekCrvLimits(10, 70, polygon->GetParamReference()));
  EXPECT_EQ(op->Run(), 2);
  op->ForbidCutting();
  EXPECT_EQ(op->Run(), 1);  // rounds the corners
  // Cutting is allowed again so that the 0 below can come only from the limits: the polygon ends
  // at 150.
  op->AllowCutting();
  op->SetLimits(VekCrvLimits(100, 160, polygon->GetParamReference()));  // reaches farther than the input
  EXPECT_EQ(op->Run(), 0);
}

// Whether a corner can be rounded within the tolerance does not depend on the sense of the curve.
TEST(ApproxAndCutting, CornersAreTheSameFromBothSides) {
  const TestModel model;
  const VekMathPoint corners[] = {VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0), VekMathPoint(20, 10, 10)};
  for (const bool isReversed : {false, true}) {
    VekMathSetOfPoints poles(3);
    // Reversing the poles also swaps the speeds at the corner, since both segments take 10 in
    // parameter but are 10 and about 17.3 long.
    for (int i = 0; i < 3; ++i) poles[i] = corners[isReversed ? 2 - i : i];
    const VekCurve* const bent = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, poles, nullptr);
    const std::unique_ptr<VekRegularApproxAndCuttingCurve> op(
        VekCreateApproxAndCuttingCurve(model.factory, model.newest, bent, bent->GetLimits(), 2, 1, 1e-2));
    EXPECT_EQ(op->Run(), 1) << isReversed;
  }
}

// A half circle of two rational arcs, whose second derivative jumps between them; with rounded weights the first one
// does, too.
TEST(ApproxAndCutting, ParametersMayBeShort) {
  const TestModel model;
  for (const double h : {std::sqrt(0.5), 0.707})
    for (const double radius : {10.0, 500.0})
      for (const double range : {3 * radius, 1.0}) {
        // Only the first arc gets h. With h = 0.707, radius 500 and range 1, the first derivative
        // jumps at the joint by 2 * 0.000107 * 500 / 0.5, about 0.21; with radius 10 and range 30
        // it is only about 0.00014.
        const double weights[] = {1, h, 1, std::sqrt(0.5), 1};
        VekMathSetOfPoints poles(5);
        // The poles run (r, 0), (r, r), (0, r), (-r, r), (-r, 0), so the arcs meet at the top with
        // a common tangent.
        for (int i = 0; i < 5; ++i)
          poles[i] = VekMathPoint(i < 2 ? radius : i > 2 ? -radius : 0, i % 4 ? radius : 0, 0);
        const VekCurve* arc =
            model.factory->CreateNurbsCurve(MakeKnots(2, {0, range / 2, range}, {2}), 1, poles, weights);
        const std::unique_ptr<VekRegularApproxAndCuttingCurve> op(
            VekCreateApproxAndCuttingCurve(model.factory, model.newest, arc, arc->GetLimits(), 2, 2, 1e-2));
        EXPECT_EQ(op->Run(), 1) << h << ", " << radius << ", " << range;
        EXPECT_LE(op->GetDeviation(), 1e-2);
      }
}

TEST(ApproxAndCutting, PiecesEndAtTheCrease) {
  const TestModel model;
  const VekSurface* surface = RandomSurfaces(model.factory, 3, 100).Make("creased NURBS");
  const std::unique_ptr<VekRegularApproxAndCuttingSurface> op(
      VekCreateApproxAndCuttingSurface(model.factory, model.newest, surface, surface->GetLimits(), 2, 1, 1e-2));
  const int n = op->Run();
  // The surface is random, so the number of pieces is not fixed, but a crease must cause at least
  // one cut.
  ASSERT_GT(n, 1);
  int cutsU, cutsV;
  VekSurface*** pieces;
  op->GetSurfaces(cutsU, cutsV, pieces);
  // Cuts go right across the surface, so the pieces form a full grid, indexed by U first.
  ASSERT_EQ((cutsU + 1) * (cutsV + 1), n);
  for (int i = 0; i <= cutsU; ++i)
    for (int j = 0; j <= cutsV; ++j) {
      const VekSurface& piece = *pieces[i][j];
      EXPECT_GE(piece.GetKnotVectorU()->GetContinuity(), 1);
      EXPECT_GE(piece.GetKnotVectorV()->GetContinuity(), 1);
      double u0, v0, u1, v1;
      piece.GetLimits().GetExtremities(u0, v0, u1, v1);
      for (int k = 0; k <= 50; ++k)
        for (int l = 0; l <= 50; ++l) {
          // Both ends are included, so the borders along the cuts are measured from the pieces on
          // either side.
          const double u = u0 + (u1 - u0) * k / 50, v = v0 + (v1 - v0) * l / 50;
          EXPECT_LE(piece.EvalPoint(piece.CreateParam(u, v)).DistanceTo(surface->EvalPoint(surface->CreateParam(u, v))),
                    1e-2);
        }
    }
}

}  // namespace
