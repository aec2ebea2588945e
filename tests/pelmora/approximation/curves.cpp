// Curves, given as geometry or by functions, replaced by NURBS.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTrigonometricX.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "pelmora/approximation/VekFrFApproxCurveCx2.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

using Approximation = std::unique_ptr<VekFrFApproxCurve>;

// The largest distance between two curves at equal parameters, at places that no solver chose.
double MeasureDensely(const VekCurve& a, const VekCurve& b, double low, double high, int n = 3001) {
  double largest = 0;
  // Both ends count, so n steps look at n + 1 places. The result is a lower bound: a peak narrower
  // than a step can slip through, which is why tests with short arcs ask for more steps. Over a
  // range of 100, the default step is 0.033, and 200001 steps are 0.0005 each.
  for (int i = 0; i <= n; ++i) {
    const double t = low + (high - low) * i / n;
    largest = std::max(largest, a.EvalPoint(a.CreateParam(t)).DistanceTo(b.EvalPoint(b.CreateParam(t))));
  }
  return largest;
}

int CountArcs(const VekCurve* curve) { return curve->GetKnotVector()->GetNumberOfArcs(); }

struct Scene : TestModel {
  using TestModel::TestModel;
  // The operator comes back unrun, so that a test can still set degrees, knots or cuts before it
  // calls Run. It covers the whole curve; tests that need a part of one call the factory function
  // themselves.
  Approximation Make(const VekCurve* curve, double tolerance, int inSpace = 0) const {
    return Approximation(
        VekCreateFrFApproxCurve(factory, newest, curve, curve->GetLimits(), tolerance, inSpace, VekSkillUnrun));
  }
  // A polygon with one corner: straight to the corner at half the length, then up.
  VekNurbsCurve* MakeCorner(double length, double range = 0) const {
    // Without a range, the parameter is the length along the polygon: for 100, the corner lies at
    // parameter 50 and the speed is 1. With a range of 1, the same polygon has its corner at 0.5
    // and a speed of 100.
    if (range == 0) range = length;
    VekMathSetOfPoints poles(3);
    poles[1] = VekMathPoint(length / 2, 0, 0), poles[2] = VekMathPoint(length / 2, length / 2, 0);
    return factory->CreateNurbsCurve(MakeKnots(1, {0, range / 2, range}), 0, poles, nullptr);
  }
};

TEST(ApproxCurve, HoldsItsToleranceOnEveryKindOfCurve) {
  // The scale goes into the scene, the size of the curves and the tolerances alike, so both rounds
  // ask for the same relative accuracy.
  for (const double s : {1.0, 0.01})
    for (const std::string& kind : RandomCurves::Kinds()) {
      Scene scene(s);
      RandomCurves random(scene.factory, 5, 100 * s);
      for (const double tolerance : {0.5 * s, 1e-3 * s}) {
        const VekCurve* curve = random.Make(kind);
        SCOPED_TRACE(kind + " " + std::to_string(tolerance));
        const Approximation op = scene.Make(curve, tolerance, 1);
        const VekCrvLimits limits = curve->GetLimits();
        ASSERT_EQ(op->Run(), 0);
        const VekCurve* result = op->GetCurve();
        const double found = MeasureDensely(*curve, *result, limits.GetLowParam(), limits.GetHighParam());
        EXPECT_LE(found, tolerance);
        // The operator may report more than is found here but hardly less: 2 percent are allowed
        // for peaks between the places it looked at, and the last term for rounding.
        EXPECT_LE(found, op->GetDeviation() * 1.02 + 1e-12 * s);
        EXPECT_GE(result->GetKnotVector()->GetContinuity(), 2);
        // The result must keep the parameters of the curve, since distances are taken at equal
        // parameters.
        EXPECT_NEAR(result->GetMaxLimits().GetLowParam(), limits.GetLowParam(), 1e-9 * s);
        EXPECT_NEAR(result->GetMaxLimits().GetHighParam(), limits.GetHighParam(), 1e-9 * s);
      }
    }
}

// People type 0 where they want all that is possible.
TEST(ApproxCurve, ComesNearWithoutATolerance) {
  Scene scene(1);
  // No NURBS can follow a helix exactly, so some deviation has to remain. With 0 or a negative
  // number as the tolerance, the operator must still come to an end and get below 1e-9.
  const VekCurve* const spring = scene.factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 15, 0, 6);
  for (const double tolerance : {0., -1.}) {
    const Approximation op = scene.Make(spring, tolerance, 1);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_LT(op->GetDeviation(), 1e-9) << tolerance;
  }
}

// Rounding may put the border of a patch a little inside the stretch: no place to cut.
TEST(ApproxCurve, StretchesMayEndWherePatchesDo) {
  const Scene scene;
  VekSurface* const waves = MakeSplineSurface(
      scene.factory,
      [](double u, double v) { return VekMathPoint(80 * u, 40 * v, 500 * std::sin(40 * u) * std::cos(40 * v)); }, 1, 1,
      9, 9);
  // The line runs through the parameters of the surface from corner to corner, so it crosses the
  // border at knot k where its own parameter is k * length.
  const VekCurve* const line = scene.factory->CreatePLine(waves->CreateParam(0, 0), waves->CreateParam(1, 1), waves);
  const double length = line->GetLimits().GetHighParam();
  const double* const knots = waves->GetKnotVectorU()->GetKnots();
  for (int i = 0; i + 1 < waves->GetKnotVectorU()->GetNumberOfKnots(); ++i) {
    // The part begins 1e-12 before the border and so has a sliver of the patch before it. A cut at
    // that border would leave an arc of 1e-12.
    const VekCrvLimits part(knots[i] * length - 1e-12, knots[i + 1] * length, line->GetParamReference());
    const Approximation op(VekCreateFrFApproxCurve(scene.factory, scene.newest, line, part, 1e-3, 1, VekSkillRunNow));
    EXPECT_LE(op->GetDeviation(), 1e-3) << i;
  }
}

TEST(ApproxCurve, CutsACornerWhereItLies) {
  const Scene scene;
  for (const double range : {100., 1.}) {
    const VekNurbsCurve* corner = scene.MakeCorner(100, range);
    // Two operators for the same corner: smooth has to round it off, sharp may keep it.
    const Approximation smooth = scene.Make(corner, 2e-4), sharp = scene.Make(corner, 2e-4);
    sharp->SetC0Knots();
    ASSERT_EQ(smooth->Run(), 0);
    ASSERT_EQ(sharp->Run(), 0);
    ASSERT_EQ(CountArcs(sharp->GetCurve()), 2);
    // The knot must be the very number 50 or 0.5, not one near it. Both legs are straight, so with
    // the cut exactly there nothing but rounding is left of the deviation.
    EXPECT_EQ(sharp->GetCurve()->GetKnotVector()->GetKnots()[1], range / 2);
    EXPECT_LT(MeasureDensely(*corner, *sharp->GetCurve(), 0, range), 1e-12);
    // Round the corner: an arc across it, and nothing else is cut.
    EXPECT_EQ(CountArcs(smooth->GetCurve()), 3);
    // The arc across the corner is short, so the steps have to be much finer than the default.
    EXPECT_LE(MeasureDensely(*corner, *smooth->GetCurve(), 0, range, 200001), 2e-4);
  }
}

TEST(ApproxCurve, KeepsACornerAtLowDegrees) {
  const Scene scene;
  const VekNurbsCurve* corner = scene.MakeCorner(100);
  const Approximation op = scene.Make(corner, 1e-3);
  op->SetMaximumDegree(3, true);
  op->SetC0Knots();
  ASSERT_EQ(op->Run(), 0);
  // Each leg is straight and fits into one arc at any degree. A low maximum degree must therefore
  // not bring in more cuts than the one at the corner.
  EXPECT_EQ(CountArcs(op->GetCurve()), 2);
  EXPECT_LE(MeasureDensely(*corner, *op->GetCurve(), 0, 100), 1e-3);
}

TEST(ApproxCurve, FollowsBreaksAtLowDegrees) {
  const Scene scene;
  const VekCurve* curve = RandomCurves(scene.factory, 2, 100).Make("long NURBS");  // has corners and jumps of curvature
  for (const int degree : {3, 4}) {
    SCOPED_TRACE(degree);
    const Approximation op = scene.Make(curve, 0.05);
    op->SetMaximumDegree(degree, true);
    ASSERT_EQ(op->Run(), 0);
    // At degree 3, a continuity of 2 leaves room for simple inner knots alone (3 - 1 = 2). The
    // corners of the curve thus have to be rounded off within the tolerance of 0.05.
    EXPECT_GE(op->GetCurve()->GetKnotVector()->GetContinuity(), 2);
    const VekCrvLimits limits = curve->GetLimits();
    EXPECT_LE(MeasureDensely(*curve, *op->GetCurve(), limits.GetLowParam(), limits.GetHighParam(), 50001), 0.05);
  }
}

TEST(ApproxCurve, HasRoomForAnArcAcrossEveryCorner) {
  const Scene scene;
  constexpr int kCorners = 30;
  // With degree 1 there is one knot for each pole: 32 poles at the parameters 0, 10, ... 310. All
  // but the two at the ends are corners, which makes 30.
  VekMathSetOfPoints poles(kCorners + 2);
  std::vector<double> knots;
  for (int i = 0; i < kCorners + 2; ++i) poles[i] = VekMathPoint(10 * i, i % 2 * 5, 0), knots.push_back(10 * i);
  const VekCurve* zigzag = scene.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  const Approximation op = scene.Make(zigzag, 1e-3);
  // An arc across each of the 30 corners and one for each of the 31 legs come to 61, more than the
  // 40 set here. The tolerance has to be kept all the same.
  op->SetMaximumNumberOfSegments(40);
  op->SetDoubleInsertion();
  ASSERT_EQ(op->Run(), 0);
  EXPECT_LE(MeasureDensely(*zigzag, *op->GetCurve(), 0, knots.back(), 200001), 1e-3);
}

TEST(ApproxCurve, MayHaveAsManyArcsAsALongCurveNeeds) {
  const Scene scene;
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= 20000; ++i) {
    // Eight places make one wave, so 20000 steps give 2500 waves.
    const double place[] = {1.25 * i, 2 * std::sin(i * M_PI / 4), 0};
    places.AddPoint(place);
  }
  // The spline tells how many arcs it has, the coil nothing.
  VekCurve* const coil = scene.factory->CreateHelix(VekMathAxis(), VekMathPoint(10, 0, 0), 5, 0, 2 * M_PI * 10000);
  // The cast gives both entries the same type, which the list in braces needs.
  for (const VekCurve* const curve : {static_cast<VekCurve*>(scene.factory->CreateSpline(places)), coil}) {
    const Approximation op = scene.Make(curve, 1e-2);
    op->SetMaximumNumberOfSegments(0);
    ASSERT_EQ(op->Run(), 0);
    // This is the check that counts: Run also returns 0 when the arcs run out before the tolerance
    // is reached, as KeepsToDegreesKnotsAndEnds shows.
    EXPECT_LE(op->GetDeviation(), 1e-2);
  }
}

TEST(ApproxCurve, SeesBreaksBetweenTheCutsAskedFor) {
  const Scene scene(100);
  const VekCurve* curve = RandomCurves(scene.factory, 118, 1e4).Make("rational NURBS");
  const VekCrvLimits all = curve->GetLimits();
  // The stretch begins and ends at odd fractions of the curve, and the cuts below are fractions of
  // the stretch. Breaks of the curve can thus lie anywhere between the cuts.
  const double low = all.GetLowParam() + 0.1234 * (all.GetHighParam() - all.GetLowParam()),
               high = all.GetLowParam() + 0.87 * (all.GetHighParam() - all.GetLowParam());
  const Approximation op(VekCreateFrFApproxCurve(
      scene.factory, scene.newest, curve, VekCrvLimits(low, high, curve->GetParamReference()), 10, 1, VekSkillUnrun));
  VekRawColldouble cuts;
  for (const double part : {0.2, 0.41, 0.62}) cuts.Append(low + part * (high - low));
  op->SetPreferenceCuts(cuts);
  ASSERT_EQ(op->Run(), 0);
  // Measured here and not read from GetDeviation, because an operator that overlooks a break could
  // also report too little.
  EXPECT_LE(MeasureDensely(*curve, *op->GetCurve(), low, high), 10);
}

TEST(ApproxCurve, MakesNoShorterArcsThanAllowedForTheSakeOfACut) {
  const Scene scene;
  const VekCurve* circle = scene.factory->CreateCircle(10, VekMathPlane());
  const double end = circle->GetLimits().GetHighParam();
  for (const double least : {1e-3, 1.0}) {  // the first is the tolerance, which counts by default
    const Approximation op = scene.Make(circle, 1e-3);
    VekRawColldouble cuts;
    // Each of these cuts except 30 is only half the least length away from an end or from another
    // cut. For 1.0 they are 0.5, 30, 30.5 and end - 0.5, and to make them all would leave arcs of
    // 0.5.
    for (const double cut : {0.5 * least, 30.0, 30 + 0.5 * least, end - 0.5 * least}) cuts.Append(cut);
    op->SetPreferenceCuts(cuts);
    // The first round sets no least length and so tests the default.
    if (least == 1) op->SetInternalMinLength(1);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_LE(op->GetDeviation(), 1e-3);
    const VekKnotVector& knots = *op->GetCurve()->GetKnotVector();
    for (int i = 0; i < knots.GetNumberOfArcs(); ++i) EXPECT_GE(knots.GetKnots()[i + 1] - knots.GetKnots()[i], least);
  }
}

TEST(ApproxCurve, CutsOfFirstRankAreMadeThoughTheToleranceNeedsNone) {
  const Scene scene;
  const VekCurve* circle = scene.factory->CreateCircle(10, VekMathPlane());
  const double end = circle->GetLimits().GetHighParam();
  for (const int degree : {3, 5, 8}) {
    // The tolerance is a tenth of the radius, so coarse that the deviation gives little reason to
    // cut.
    const Approximation op = scene.Make(circle, 1);
    VekRawColldouble cuts;
    for (const double cut : {7.0, 19.0, end - 0.5}) cuts.Append(cut);  // the last one leaves too short an arc
    op->SetFirstRankPreferenceCuts(cuts);
    op->SetMaximumDegree(degree, true);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_LE(op->GetDeviation(), 1);
    const VekKnotVector& knots = *op->GetCurve()->GetKnotVector();
    // The set compares exactly, so a cut moved by rounding alone would count as missing.
    const std::set<double> all(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
    EXPECT_TRUE(all.contains(7) && all.contains(19) && !all.contains(end - 0.5)) << degree;
  }
  // At a corner, too, which a short arc rounds off.
  const VekNurbsCurve* const corner = scene.MakeCorner(100);
  const Approximation op = scene.Make(corner, 1e-3);
  VekRawColldouble cut;
  cut.Append(50);
  op->SetFirstRankPreferenceCuts(cut);
  ASSERT_EQ(op->Run(), 0);
  // Without the cut there are three arcs: leg, rounding, leg. The cut at 50 splits the rounding in
  // two, which makes four arcs and five knots, with 50 in the middle at index 2.
  ASSERT_EQ(CountArcs(op->GetCurve()), 4);
  EXPECT_EQ(op->GetCurve()->GetKnotVector()->GetKnots()[2], 50);
  EXPECT_LE(MeasureDensely(*corner, *op->GetCurve(), 0, 100, 200001), 1e-3);
}

TEST(ApproxCurve, LeavesSimpleCurvesInOneArc) {
  const Scene scene;
  VekMathSetOfPoints poles(4);
  poles[1] = VekMathPoint(10, 20, 0), poles[2] = VekMathPoint(30, -20, 5), poles[3] = VekMathPoint(40, 0, 9);
  const VekCurve* cubic = scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 40}), 0, poles, nullptr);
  // Poles at equal distances on a line make a cubic that runs straight and at constant speed.
  // Degree 1 describes it exactly, and the operator has to find that out.
  poles[1] = VekMathPoint(1, 2, 3), poles[2] = VekMathPoint(2, 4, 6), poles[3] = VekMathPoint(3, 6, 9);
  const VekCurve* line = scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 11}), 0, poles, nullptr);
  // Both directions of the degree count: the cubic must not lose its shape, and the line must not
  // keep a degree it has no use for.
  for (const auto& [curve, degree] : {std::pair{cubic, 3}, {line, 1}}) {
    const Approximation op = scene.Make(curve, 1e-3);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(CountArcs(op->GetCurve()), 1);
    EXPECT_EQ(op->GetCurve()->GetKnotVector()->GetDegree(), degree);
  }
}

TEST(ApproxCurve, EndsStayWhereTheyAreThoughTheToleranceIsCoarse) {
  const Scene scene;
  const VekCurve* const circle = scene.factory->CreateCircle(100, VekMathPlane());
  // The shortest stretch, 2, is smaller than the tolerance of 10, so almost any curve nearby would
  // do if the ends were not held to 1e-5.
  for (const double length : {2., 20., 100.}) {
    const Approximation op(VekCreateFrFApproxCurve(scene.factory, scene.newest, circle,
                                                   VekCrvLimits(circle->CreateParam(0), circle->CreateParam(length)),
                                                   10, 1, VekSkillRunNow));
    // The operator ran while it was made and there is no return value to look at, so the curve
    // itself tells whether it succeeded.
    ASSERT_TRUE(op->GetCurve());
    for (const double t : {0., length})
      EXPECT_LT(op->GetCurve()
                    ->EvalPoint(op->GetCurve()->CreateParam(t))
                    .DistanceTo(circle->EvalPoint(circle->CreateParam(t))),
                1e-5);
  }
}

TEST(ApproxCurve, KeepsToDegreesKnotsAndEnds) {
  const Scene scene;
  const VekMathTrigonometricX x(0, 30, 0, 0.1, VekGetDefaultTolerance()), y(7, 20, 0, 0.13, VekGetDefaultTolerance());
  constexpr double kRise[] = {0, 0.2};
  const VekMathPolynomX z(1, kRise);
  const VekMathInterval interval(0, 100);
  // Compares with the functions themselves, as there is no curve to measure against here. Steps of
  // 0.0173 give 5781 places.
  const auto distance = [&](const VekCurve& curve) {
    double largest = 0;
    for (double t = 0; t <= 100; t += 0.0173)
      largest = std::max(largest, curve.EvalPoint(curve.CreateParam(t)).DistanceTo({x.Eval(t), y.Eval(t), z.Eval(t)}));
    return largest;
  };
  // Every case starts from a new operator, so that no setting of the case before is left in it.
  const auto make = [&] {
    return std::make_unique<VekFrFApproxCurveCx2>(scene.factory, scene.newest, &x, &y, &z, interval, 1e-2);
  };
  // Pairs of highest degree and least inner continuity. The continuity stays below the degree;
  // where it is just one less, as in {3, 2} and {5, 4}, inner knots can be no more than simple.
  constexpr int kCases[][2] = {{3, 2}, {4, 2}, {5, 2}, {5, 4}, {6, 2}, {7, 3}, {9, 2}, {9, 5}, {14, 2}};
  for (const auto& [degree, continuity] : kCases) {
    SCOPED_TRACE(testing::Message() << degree << ", " << continuity);
    auto op = make();
    op->SetMaximumDegree(degree, true);
    op->SetInternalContinuity(continuity);
    ASSERT_EQ(op->Run(), 0);
    const VekKnotVector* knots = op->GetCurve()->GetKnotVector();
    EXPECT_LE(knots->GetDegree(), degree);
    EXPECT_GE(knots->GetContinuity(), continuity);
    EXPECT_LE(distance(*op->GetCurve()), 1e-2);
  }
  auto op = make();
  op->SetSideContinuity(2);
  ASSERT_EQ(op->Run(), 0);
  for (const double t : {0.0, 100.0}) {
    VekMathVector d1, d2;
    op->GetCurve()->Eval(op->GetCurve()->CreateParam(t), VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1,
                         &d2);
    // The third component is the slope of z, 0.2, and its second derivative is 0. The bound is far
    // below the tolerance of 1e-2, so a merely close curve does not pass.
    EXPECT_LT((d1 - VekMathVector(x.EvalFirstDeriv(t), y.EvalFirstDeriv(t), 0.2)).Norm(), 1e-10);
    EXPECT_LT((d2 - VekMathVector(x.EvalSecondDeriv(t), y.EvalSecondDeriv(t), 0)).Norm(), 1e-10);
  }
  op = make();
  // These knots run from 0 to 8, the functions from 0 to 100. The distance is taken at parameters
  // of the functions, so it agrees with the reported deviation only if the result lies on their
  // interval.
  const VekKnotVector wanted = MakeKnots(5, {0, 1, 2, 3, 4, 5, 6, 7, 8});
  op->SetKnotVector(&wanted, 1);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(CountArcs(op->GetCurve()), 8);
  EXPECT_EQ(op->GetCurve()->GetKnotVector()->GetKnotMultiplicity(2), 1);
  EXPECT_NEAR(op->GetDeviation(), distance(*op->GetCurve()), 0.05 * op->GetDeviation());

  op = make();  // too few arcs: the result tells how far it is off
  op->SetMaximumNumberOfSegments(2);
  ASSERT_EQ(op->Run(), 0);
  // A return value of 0 does not mean that the tolerance is kept. Whoever limits the arcs has to
  // ask for the deviation.
  EXPECT_GT(op->GetDeviation(), 1e-2);
  EXPECT_NEAR(op->GetDeviation(), distance(*op->GetCurve()), 0.05 * op->GetDeviation());
}

// On given knots, the distance has many peaks, narrower than the places at which it is looked at.
TEST(ApproxCurve, TellsHowFarGivenKnotsLeadItAway) {
  Scene scene;
  const VekMathPoint poles[] = {{0, 0, 0}, {4, 9, 3}, {-5, 12, -3}, {7, 20, 8}, {0, 0, 1}};
  const VekCurve* const curve =
      scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 0.3, 1}), 0, VekMathSetOfPoints(poles, 5), nullptr);
  const Approximation op = scene.Make(curve, 1e-4);
  // Degree 6 with inner knots of multiplicity 4 gives a continuity of 2. The curve has its own
  // inner knot at 0.3 of its range, which is 1.2 on this scale and so lies between two of the
  // given knots, where the result cannot follow the jump.
  const VekKnotVector wanted = MakeKnots(6, {0, 1, 2, 3, 4}, {4, 4, 4});
  op->SetKnotVector(&wanted, 1);
  ASSERT_EQ(op->Run(), 0);
  // Checked to both sides: a deviation reported too small hides an error, one too large is no use
  // either.
  EXPECT_NEAR(op->GetDeviation(), MeasureDensely(*curve, *op->GetCurve(), 0, 1), 0.02 * op->GetDeviation());
}

// A wire of 40 m whose knots run from 0 to 1: 20 mm of it are a short range, but no short curve.
TEST(ApproxCurve, ServesShortRangesOfParameters) {
  Scene scene;
  const VekMathPoint poles[] = {{0, 0, 0}, {10000, 9000, 3000}, {20000, -5000, 0}, {40000, 0, 1000}};
  const VekCurve* const wire =
      scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, VekMathSetOfPoints(poles, 4), nullptr);
  // The range of 0.0005 is smaller than the tolerance of 1e-2, yet the wire moves at about 39000
  // per unit of parameter here, which makes 19.5 of length. Whoever compares the range with the
  // tolerance takes the stretch for a point.
  const double low = 0.5, high = 0.5005;
  const Approximation op(VekCreateFrFApproxCurve(scene.factory, scene.newest, wire,
                                                 VekCrvLimits(wire->CreateParam(low), wire->CreateParam(high)), 1e-2, 0,
                                                 VekSkillUnrun));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_LE(MeasureDensely(*wire, *op->GetCurve(), low, high), 1e-2);
}

// A wire of 10 m whose knots run from 0 to 1: a parameter beside a knot is a place far from it.
TEST(ApproxCurve, IsMeasuredWhereItLiesOnFastCurves) {
  const Scene scene(100);
  VekMathSetOfPointsND places(3);
  std::vector<double> params;
  constexpr int kArcs = 60;
  for (int i = 0; i <= kArcs; ++i) {
    // At the start the speed is hypot(10000, 18000), about 20600. A parameter that is off by 1e-6
    // is therefore off by 0.02 in space, twice the tolerance.
    const double t = double(i) / kArcs, place[] = {10000 * t, 2000 * std::sin(9 * t), 1000 * std::cos(7 * t)};
    places.AddPoint(place), params.push_back(t);
  }
  // The parameters are given, so that the spline passes place i at i / 60 and its knots stay
  // within 0 and 1.
  const VekCurve* const wire = scene.factory->CreateSpline(places, 0, 1, 2, params.data());
  const double tolerance = 0.01;
  const Approximation op = scene.Make(wire, tolerance);
  op->SetMaximumDegree(3, false);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_LE(MeasureDensely(*wire, *op->GetCurve(), 0, 1), tolerance);
  EXPECT_LE(op->GetDeviation(), tolerance);
}

// The same for a polygon, whose speed leaps at its middle knot.
TEST(ApproxCurve, IsMeasuredOnTheRightSideOfALeap) {
  const Scene scene;
  VekMathSetOfPoints corners(3);
  // The third pole stays at the origin, so the polygon is straight and just its speed changes:
  // 1000 in the first half of the range, 2000 in the second, or 2000 and 4000 per unit. Taking the
  // speed from the wrong side of 0.5 is thus wrong by a factor of two.
  corners[0] = VekMathPoint(0, 3000, 0), corners[1] = VekMathPoint(0, 2000, 0);
  const VekCurve* const wire = scene.factory->CreateNurbsCurve(MakeKnots(1, {0, 0.5, 1}), 0, corners, nullptr);
  const double tolerance = 1e-3;
  const Approximation op = scene.Make(wire, tolerance);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_LE(MeasureDensely(*wire, *op->GetCurve(), 0, 1), tolerance);
  EXPECT_LE(op->GetDeviation(), tolerance);
}

TEST(ApproxCurve, StaysOnTheSupport) {
  Scene scene;
  RandomCurves random(scene.factory, 11);
  for (const std::string& kind : RandomCurves::OnSurfaceKinds()) {
    VekSurface* surface = random.MakeSurface("cylinder");
    const auto* curve = static_cast<const VekPCurve*>(random.MakeOn(kind, surface));
    SCOPED_TRACE(kind);
    const Approximation op = scene.Make(curve, 1e-3);
    // The check at the end measures distances between points in space, so the tolerance has to be
    // meant in the same way.
    op->SetToleranceIn3D();
    ASSERT_EQ(op->Run(), 0);
    // This has to come before the cast in the next check, which relies on the type.
    ASSERT_TRUE(op->GetCurve()->IsATypeOf(VekPNurbs::kType));
    // It must be the same surface object, not an equal one.
    EXPECT_EQ(static_cast<VekPCurve*>(op->GetCurve())->GetSurface(), surface);
    const VekCrvLimits limits = curve->GetLimits();
    EXPECT_LE(MeasureDensely(*curve, *op->GetCurve(), limits.GetLowParam(), limits.GetHighParam()), 1e-3);
  }
}

// The groove of a drum, a wave of two and a half turns from before the seam. One that leaves the drum at its end fails.
TEST(ApproxCurve, FollowsFunctionsOverTheSeamOfTheirSupport) {
  const Scene scene;
  constexpr double kRadius = 15, kStart = -20, kLength = 5 * M_PI * kRadius;
  VekSurface* const drum = scene.factory->CreateCylinder(VekMathAxis(), kRadius, 0, 30, 0, 2 * M_PI);
  const double along[] = {kStart, 1};
  // The function is kStart + t: it starts 20 before the seam and crosses it at t = 20, then again
  // after each full turn of 94.2.
  const VekMathPolynomX u(1, along);
  for (const double height : {10., 20.}) {
    // The wave swings about 15, the middle of the drum. With a height of 10 it stays between 5 and
    // 25, with 20 it would go from -5 to 35, beyond the ends at 0 and 30.
    const VekMathTrigonometricX v(0, height, 15, 0.05, VekGetDefaultTolerance());
    const Approximation op(VekCreateFrFApproxCurve(scene.factory, scene.newest, &u, &v, VekMathInterval(0, kLength),
                                                   drum, 1e-3, VekSkillUnrun));
    // The comparison stands for the return value: 0 for the wave that fits, 1 for the one that
    // leaves the drum.
    ASSERT_EQ(op->Run(), height > 15);
    if (height > 15) continue;
    // The places lie at -20, at -1 just before the seam, at 80 and at the end, 215.6, in the third
    // turn.
    for (const double t : {0., 19., 100., kLength})
      EXPECT_LE(op->GetCurve()
                    ->EvalPoint(op->GetCurve()->CreateParam(t))
                    .DistanceTo(drum->EvalPoint(drum->CreateParam(kStart + t, v.Eval(t)))),
                1e-3);
  }
}

TEST(ApproxCurve, IsRecordedAndReplayed) {
  // The two calls differ in one number, 20 or 25 in y, so a replay that mixes up their inputs
  // gives another curve. Each call builds its own scene and functions.
  CheckReplay("VekFrFApproxCurveCx2", [](bool first) {
    const Scene scene;
    const VekMathTrigonometricX x(0, 30, 0, 0.1, VekGetDefaultTolerance()),
        y(0, first ? 20 : 25, 0, 0.13, VekGetDefaultTolerance());
    const VekMathPolynomX z;
    VekFrFApproxCurveCx2 op(scene.factory, scene.newest, &x, &y, &z, VekMathInterval(0, 100), 1e-2);
    op.SetMaximumDegree(7, false);
    op.Run();
  });
}

}  // namespace
