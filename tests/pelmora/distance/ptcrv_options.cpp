// What callers set on the point operators and equations, and what they may rely on.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval2D.h"
#include "VekMathNurbsMultiForm.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathStream.h"
#include "VekNurbsCurve.h"
#include "VekPNurbs.h"
#include "VekPointOnCurve.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/projection/VekEquationProjectionPtCrv.h"
#include "pelmora/projection/VekEquationsProjectionPtSur.h"
#include "pelmora/projection/VekFunctionInitProjIsopar.h"

namespace {

// The ellipse lies in the plane z = 0 around the origin, with half axes of 100 along x and 40
// along y. Its initialiser reads flat and the factory of the base, so flat has to stay declared
// before it.
struct Model : TestModel {
  const VekMathPlane flat{VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)};
  VekCurve* ellipse = factory->CreateEllipse(100, 40, flat, 0, Vek2PI);
};

}  // namespace

// Run answers 0 when a place lies within the bound and 1 when none does. A distance can be read
// after either answer, but after a 1 it need not be the least: from the centre of the ellipse the
// nearest places are 40 away, yet with a bound of 39 the test expects 100, at the point where the
// ellipse starts.
TEST(PointCurveOptions, TheRunTellsWhatItFoundWithinTheBound) {
  Model model;
  const VekCurve* line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0));
  const VekCurve* circle = model.factory->CreateCircle(5, model.flat, 0, Vek2PI);
  const struct {
    const char* name;
    const VekCurve* curve;
    VekMathPoint point;
    double bound;
    int answer;
    // Worked by hand. From (13, 4) to the end of the line at (10, 0) the legs are 3 and 4, so 5.
    // From a height of 12 over the centre of a circle of radius 5 each place is 13 away, and the
    // tie goes to the start, where x is 5.
    double distance, x;  // of the nearest point
  } cases[] = {
      {"above a line", line, {3, 4, 0}, 5, 0, 4, 3},
      {"above a line, too far", line, {3, 4, 0}, 3.9, 1, 4, 3},
      {"beyond the end of a line", line, {13, 4, 0}, 100, 0, 5, 10},
      {"on the axis of a circle: its start", circle, {0, 0, 12}, 100, 0, 13, 5},
      {"outside an ellipse", model.ellipse, {130, 0, 0}, 100, 0, 30, 100},
      {"the middle of an ellipse, nothing that near", model.ellipse, {0, 0, 0}, 39, 1, 100, 100},
  };
  for (const auto& c : cases) {
    VekDistanceMinPtCrvCx2 op(model.factory, model.newest, c.point, c.curve);
    // Until the first run the squared distance is -1, a value no real distance can have, so it
    // marks an operator that has not run yet.
    EXPECT_EQ(op.GetSquareDistance(), -1);
    op.SetMaxDistance(c.bound);
    EXPECT_EQ(op.Run(), c.answer) << c.name;
    EXPECT_NEAR(op.GetDistance(), c.distance, 1e-9) << c.name;
    EXPECT_NEAR(op.GetPointOnCurve()->GetMathPoint().GetX(), c.x, 1e-6) << c.name;
  }
}

// Searches that improve on each other pass on the distance they have: what is as near as that still counts.
TEST(PointCurveOptions, ABoundMayBeTheDistanceItself) {
  Model model;
  for (int i = 0; i < 50; ++i) {
    // The points climb a spiral around the ellipse, on half axes 130 and 70 against its 100 and
    // 40, so the distances are well above zero and have no round values.
    const VekMathPoint point(130 * std::cos(0.1 * i), 70 * std::sin(0.1 * i), 3 * i);
    VekDistanceMinPtCrvCx2 op(model.factory, model.newest, point, model.ellipse);
    op.Run();
    // The bound is exactly the number the first run computed. A strict comparison, or a second run
    // that rounds a little differently without allowing for it, would lose the solution here.
    op.SetMaxDistance(op.GetDistance());
    op.Run();
    EXPECT_TRUE(op.IsSolution()) << i;
  }
}

TEST(PointCurveOptions, AStartLeadsToTheFootNearIt) {
  Model model;
  const VekMathPoint point(0, 5, 0);  // two feet: above and, farther, below
  VekDistanceMinPtCrvCx2 op(model.factory, model.newest, point, model.ellipse);
  // One quarter of the high parameter is the place (0, 40) and three quarters is (0, -40). Starts
  // at 0.9 and 1.2 quarters therefore belong to the upper foot, 35 away, and 2.9 and 3.1 to the
  // lower one, 45 away.
  const double quarter = model.ellipse->GetLimits().GetHighParam() / 4;
  for (const auto& [start, y] : {std::pair{0.9, 40.0}, {1.2, 40.0}, {2.9, -40.0}, {3.1, -40.0}}) {
    op.SetPointWithInit(point, model.ellipse->CreateParam(start * quarter));
    // After a run from a given start the answer is 1 even though a solution exists, unlike the 0
    // of a run without one. With a start, IsSolution is what tells success.
    EXPECT_EQ(op.Run(), 1);
    EXPECT_TRUE(op.IsSolution());
    EXPECT_NEAR(model.ellipse->EvalPoint(op.GetParam()).GetY(), y, 1e-6) << start;
  }
  // Across the place where the curve closes, in both directions.
  for (const auto& [start, foot] : {std::pair{3.98, 0.1}, {0.02, 3.9}}) {
    // The point lies on the ellipse itself, so a distance of zero proves that the right foot was
    // reached. From 3.98 to 0.1 quarters the way over the closing point is 0.12 long, the way back
    // through the whole curve 3.88.
    const VekMathPoint on = model.ellipse->EvalPoint(model.ellipse->CreateParam(foot * quarter));
    op.SetPointWithInit(on, model.ellipse->CreateParam(start * quarter));
    op.Run();
    EXPECT_NEAR(op.GetDistance(), 0, 1e-9) << start;
  }
  // The same operator, asked again without a start, answers as a new one.
  op.SetPoint(point);
  // SetPoint has to drop the earlier start. If it lingered at 0.02 quarters, the search would
  // again be a local one, and its answer would be 1 instead of 0.
  EXPECT_EQ(op.Run(), 0);
  EXPECT_NEAR(op.GetDistance(), 35, 1e-9);
  // Limits beyond the curve's definition count too.
  const VekCurve* line = model.factory->CreateParabola(10, model.flat, -5, 5);
  // The variable called line holds a parabola limited to -5 and 5, and the point is its place at
  // 8, beyond that end.
  VekDistanceMinPtCrvCx2 beyond(model.factory, model.newest, line->EvalPoint(line->CreateParam(8)), line);
  // The limits are handed over high end first, 9 and then -9, and must still take in the place at
  // 8. Were the search to keep to the curve's own limits, the distance would not be zero.
  beyond.SetLimits(VekCrvLimits(9, -9, line->GetParamReference()));
  beyond.Run();
  EXPECT_NEAR(beyond.GetDistance(), 0, 1e-6);
}

// An end of the curve is nearer than the foot beside the start. From that end, the way leads down to another foot.
TEST(PointCurveOptions, EachRunBeginsAtTheGivenStart) {
  Model model;
  VekMathSetOfPointsND wave(3);
  constexpr double kPlaces[][3] = {{0, 12, 0}, {6, 8, 0}, {12, 20, 0}, {16, 8, 0}, {24, 20, 0}};
  for (const auto& place : kPlaces) wave.AddPoint(place);
  const VekCurve* const curve = model.factory->CreateSpline(wave);
  VekDistanceMinPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), curve);
  // The start is beside the dip at (16, 8), about 17.9 from the origin. The beginning of the
  // spline at (0, 12) is nearer, so the expected answer is 12.
  op.SetPointWithInit(VekMathPoint(), curve->CreateParam(0.7 * curve->GetEndLimit().GetParam()));
  // The second run repeats the first without setting anything. If it went on from the end found
  // before, it would slide down towards (6, 8), which is only 10 away, and the distance would drop
  // below 12.
  for (int run = 0; run < 2; ++run) {
    op.Run();
    EXPECT_NEAR(op.GetDistance(), 12, 1e-9) << run;
  }
}

TEST(PointCurveOptions, AMultiFormIsACurveWithoutAnObject) {
  Model model;
  const double knots[] = {0, 3, 7, 12};
  const int multiplicities[] = {4, 1, 1, 4};
  // Degree 3 with multiplicities 4, 1, 1 and 4 makes ten knots, and 10 - 3 - 1 = 6 is the number
  // of poles and weights below. Changing one of these means changing the others.
  VekKnotVector vector(3);
  vector.SetNonUniformKnotVector(3, 4, knots, multiplicities);
  VekMathSetOfPoints poles(6);
  for (int i = 0; i < 6; ++i) poles[i] = VekMathPoint(2 * i, 3 * std::sin(2 * i), i % 2);
  const double weights[] = {1, 2, 0.5, 1, 3, 1};
  const VekMathSetOfPoints* sets[] = {&poles};
  // Once without weights and once with them; the non-rational round passes null for the weights to
  // both the form and the curve.
  for (const int isRational : {0, 1}) {
    VekMathNurbsMultiForm form(sets, isRational, vector, 3, 1, isRational ? weights : nullptr,
                               VekGetDefaultTolerance());
    const VekCurve* curve = model.factory->CreateNurbsCurve(vector, isRational, poles, isRational ? weights : nullptr);
    for (const VekMathPoint& point : {VekMathPoint(5, 1, 2), VekMathPoint(-4, 0, 0), VekMathPoint(8, -9, 3)}) {
      // The form is passed by address and is no object of the factory, so the parameter is read
      // with GetMultiFormParam as a plain number. The curve made from the same knots, poles and
      // weights serves as the reference.
      VekDistanceMinPtCrvCx2 onForm(model.factory, model.newest, point, &form);
      VekDistanceMinPtCrvCx2 onCurve(model.factory, model.newest, point, curve);
      EXPECT_EQ(onForm.Run(), 0);
      onCurve.Run();
      EXPECT_NEAR(onForm.GetDistance(), onCurve.GetDistance(), 1e-9);
      EXPECT_NEAR(onForm.GetMultiFormParam(), onCurve.GetParam().GetParam(), 1e-6);
    }
  }
}

TEST(PointCurveOptions, InclusionsKnowWhereTheyLie) {
  Model model;
  const double high = model.ellipse->GetLimits().GetHighParam();
  // The point (100, 0, 0) is both the start and the end of the closed ellipse, so one place in
  // space gives two solutions that differ in their parameter.
  VekInclusionPtCrvImp op(model.factory, model.newest, VekMathPoint(100, 0, 0), model.ellipse, 1e-3);
  op.Run();
  ASSERT_EQ(op.GetNumberOfPoints(), 2);  // the seam: the last found comes first
  // Solutions are read through a cursor that stands before the first one after a run, so the
  // position is unset until NextPoint has been called.
  EXPECT_EQ(op.GetPositionOnCurve(), VekPointPositionOnCurveUnset);
  EXPECT_TRUE(op.NextPoint());
  EXPECT_EQ(op.GetPositionOnCurve(), VekPointPositionOnCurveEnd);
  EXPECT_TRUE(op.NextPoint());
  EXPECT_EQ(op.GetPositionOnCurve(), VekPointPositionOnCurveBegin);
  EXPECT_FALSE(op.NextPoint());
  // Cutting a tenth off each end removes both solutions at the seam. If the earlier results were
  // kept, the count would be 2 instead of 0.
  op.SetLimits(VekCrvLimits(0.1 * high, 0.9 * high, model.ellipse->GetParamReference()));
  op.Run();  // a run starts empty
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
  op.SetPoint(VekMathPoint(0, 40, 0));
  op.Run();
  ASSERT_TRUE(op.NextPoint());
  EXPECT_EQ(op.GetPositionOnCurve(), VekPointPositionOnCurveInterior);
  EXPECT_NEAR(op.GetParam().GetParam(), high / 4, 1e-6);
}

// Whatever the speed of the curve there, and at ends of arcs.
TEST(PointCurveOptions, OnePassageIsOneInclusion) {
  Model model;
  // The first arc covers 10 units of length in 1 of parameter, the second 1 unit in 10, so the
  // speed drops from 10 to 0.1 at the joint. A rule that merged neighbouring solutions by their
  // parameters would fail on one side of it.
  const double knots[] = {0, 1, 11};
  const int multiplicities[] = {2, 1, 2};
  VekKnotVector vector(1);
  vector.SetNonUniformKnotVector(1, 3, knots, multiplicities);
  VekMathSetOfPoints corners(3);
  for (int i = 0; i < 3; ++i) corners.Set(i, VekMathPoint(i == 0 ? 0 : 9 + i, 0, 0));
  const VekCurve* line = model.factory->CreateNurbsCurve(vector, 0, corners, nullptr);  // fast, then slow
  // The ellipse stops 0.02 short of closing at either end, so its two ends face each other across
  // a small gap at (10, 0). They are near each other in space but far apart along the curve.
  const VekCurve* open = model.factory->CreateEllipse(10, 1, model.flat, 0.02, Vek2PI - 0.02);
  const struct {
    const char* name;
    const VekCurve* curve;
    VekMathPoint point;
    double tolerance;
    // Beside the joint, the point (10.3, 0.5) is 0.58 from the corner at x = 10, so with a
    // tolerance of 1 both arcs hold places near enough, and they still count as one passage. For
    // the open ellipse each end is about 1.002 from (11, 0), and those are two passages.
    int passages;
  } cases[] = {
      {"beside the joint of two arcs", line, {10.3, 0.5, 0}, 1, 1},
      {"at the joint", line, {10, 0.5, 0}, 1, 1},
      {"two slow ends with the whole curve between them", open, {11, 0, 0}, 3.5, 2},
  };
  for (const auto& c : cases) {
    VekInclusionPtCrvImp op(model.factory, model.newest, c.point, c.curve, c.tolerance);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), c.passages) << c.name;
    while (op.NextPoint()) EXPECT_LT(op.GetDistance(), 1.01) << c.name;
  }
}

TEST(PointCurveOptions, InclusionsFindPlacesOnAFoldedSupport) {
  Model model;
  VekMathSetOfPoints corners(5);
  // The corners go up to 30 and down to 2 and 4 in turn, which gives the surface sharp edges at
  // the inner knots 20, 50 and 70.
  for (int i = 0; i < 5; ++i) corners.Set(i, VekMathPoint(20 * i, i % 2 ? 30 : i, 0));
  VekCurve* profile = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 20, 50, 70, 100}), 0, corners, nullptr);
  VekSurface* folded = model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(),
                                                              VekMathDirection(VekMathVector(0, 0, 1)), 0, 50);
  // Two arcs that cross one and two edges.
  const double poles[] = {5, 2, 30, 10, 60, 30, 95, 45};
  // The two arcs of the curve meet at 0.6 * (30, 10) + 0.4 * (60, 30) = (42, 18). The first runs
  // from u = 5 to 42 over the edge at 20, the second on to 95 over those at 50 and 70, so space
  // curves with kinks inside an arc are met.
  const VekCurve* curve = model.factory->CreatePNurbs(MakeKnots(2, {0, 40, 100}), 0, poles, nullptr, folded);
  // About 2000 places are tried. The offset of 0.015 keeps the samples off the joint at 40, where
  // a place would belong to two arcs.
  for (double t = 0.015; t < 100; t += 0.05) {
    VekInclusionPtCrvImp op(model.factory, model.newest, curve->EvalPoint(curve->CreateParam(t)), curve, 1e-3);
    op.Run();
    ASSERT_TRUE(op.NextPoint()) << t;
    EXPECT_NEAR(op.GetParam().GetParam(), t, 1e-6);
  }
}

TEST(PointCurveOptions, FactoriesAnswerNullForWhatIsMissing) {
  Model model;
  const VekMathPoint point;
  // The cast gives null the type of a curve, so that the call names one overload of the factory
  // function.
  EXPECT_EQ(VekCreateDistanceMin(model.factory, model.newest, point, static_cast<VekCurve*>(nullptr), VekSkillRunNow),
            nullptr);
  EXPECT_EQ(VekCreateInclusion(model.factory, model.newest, static_cast<VekPoint*>(nullptr), model.ellipse, 1e-3,
                               VekSkillRunNow),
            nullptr);
  // A null second argument is accepted here, and the result can be read without calling Run
  // because VekSkillRunNow was given. Seen from the centre, the nearest places of the ellipse are
  // 40 away. The caller owns the operator.
  const std::unique_ptr<VekDistanceMinPtCrv> run(
      VekCreateDistanceMin(model.factory, nullptr, point, model.ellipse, VekSkillRunNow));
  EXPECT_NEAR(run->GetDistance(), 40, 1e-9);
}

// --- The equations behind them

TEST(PointEquations, DerivativesAgreeWithDifferencesAndCopiesWithTheirModel) {
  Model model;
  RandomCurves random(model.factory, 2);
  const VekMathFunctionX* c[3];
  random.Make("rational NURBS")->GetArcEquation(1, c[0], c[1], c[2]);
  const VekSurface* sphere = model.factory->CreateSphere(VekMathAxis(), 30);
  const VekMathFunctionXY* s[3];
  sphere->GetEquation(s[0], s[1], s[2]);
  // The functions for surface lines take an array of pointers to non-const, while GetEquation
  // hands out const ones, hence the casts.
  VekMathFunctionXY* const surface[3] = {const_cast<VekMathFunctionXY*>(s[0]), const_cast<VekMathFunctionXY*>(s[1]),
                                         const_cast<VekMathFunctionXY*>(s[2])};
  const double p[3] = {50, 20, -30}, direction[3] = {0, 0.6, 0.8};
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  const VekEquationDistancePtCrv distance(model.newest, VekMathPoint(p), c[0], c[1], c[2], tolerance);
  const VekEquationProjectionPtCrv projection(model.newest, p, c[0], c[1], c[2], tolerance);
  const VekFunctionInitProjIsopar alongU(model.newest, surface, p, nullptr, 7, 1, tolerance);
  const VekFunctionInitProjIsopar alongV(model.newest, surface, p, direction, 7, 2, tolerance);
  // A central difference errs by something of the order of h squared, about 1e-8 here, while
  // rounding is divided by h. A much smaller step would let rounding spoil the comparison, a much
  // larger one the curvature.
  const double t = 2.3, h = 1e-4;
  // The list needs its type spelled out, since addresses of different classes do not let the
  // compiler deduce a common one.
  for (const VekMathFunctionX* f :
       std::initializer_list<const VekMathFunctionX*>{&distance, &projection, &alongU, &alongV}) {
    const double slope = (f->Eval(t + h) - f->Eval(t - h)) / (2 * h);
    const double bend = (f->EvalFirstDeriv(t + h) - f->EvalFirstDeriv(t - h)) / (2 * h);
    EXPECT_NEAR(f->EvalFirstDeriv(t), slope, 1e-5 * (1 + std::fabs(slope))) << f->IsA();
    // The second derivative is compared just for functions that report this option; the others are
    // held to value and first derivative.
    if (f->IsOption(0x77)) {
      EXPECT_NEAR(f->EvalSecondDeriv(t), bend, 1e-5 * (1 + std::fabs(bend))) << f->IsA();
    }
    // The duplicate belongs to the caller. Its value has to be equal to the last bit, because the
    // same numbers should go through the same arithmetic.
    const std::unique_ptr<VekMathFunctionX> copy(f->DeepDuplicate());
    EXPECT_EQ(copy->Eval(t), f->Eval(t)) << f->IsA();
  }
  // Enclosures hold what lies in them.
  for (const VekMathFunctionX* f : std::initializer_list<const VekMathFunctionX*>{&distance, &projection})
    for (double x = 2; x <= 2.5; x += 0.05) {
      // Evaluated on an interval, a function gives a range that must hold its value at each
      // sample. The loop stops at x <= 2.5, so a sample does not leave the interval even when the
      // steps of 0.05 round upwards.
      const VekMathInterval range(2, 2.5);
      EXPECT_TRUE(f->Eval(range).Contains(f->Eval(x)) && f->EvalFirstDeriv(range).Contains(f->EvalFirstDeriv(x)) &&
                  f->EvalSecondDeriv(range).Contains(f->EvalSecondDeriv(x)))
          << f->IsA();
    }
}

TEST(PointEquations, TheFootOnASurfaceIsARoot) {
  Model model;
  const VekSurface* sphere = model.factory->CreateSphere(VekMathAxis(), 30);
  const VekMathFunctionXY* s[3];
  sphere->GetEquation(s[0], s[1], s[2]);
  VekEquationsProjectionPtSur system(model.newest, VekMathPoint(50, 20, -30), s[0], s[1], s[2],
                                     model.factory->GetToleranceObject());
  double u = 10, v = -10;
  // The parameters u and v are both the starting guess and the result: the solver overwrites them,
  // and is to stay within the box.
  ASSERT_TRUE(system.SolveSafeNewton(u, v, VekMathInterval2D({0, 90}, {-40, 40})));
  const VekMathVector foot = sphere->EvalPoint(sphere->CreateParam(u, v)) - VekMathPoint();
  // The centre is the origin, so the foot and the given point have to lie on one line through it,
  // and their cross product vanishes.
  EXPECT_LT((foot ^ VekMathVector(50, 20, -30)).Norm(), 1e-6);
  // Grids are points; derivatives are differences.
  const int counts[2] = {2, 3};
  // Two values of u, 5 and 7, by three of v, 1, 3 and 5, with v running fastest. Index 4 = 1 * 3 +
  // 1 is therefore the place (7, 3), the one compared below.
  double f[6], fu[6], fv[6], g[6], gu[6], gv[6];
  system.EvalF(VekMathInterval2D({5, 7}, {1, 5}), counts, 3, f, fu, fv);
  system.EvalG(VekMathInterval2D({5, 7}, {1, 5}), counts, 3, g, gu, gv);
  EXPECT_DOUBLE_EQ(f[4], system.EvalF(7, 3));
  EXPECT_DOUBLE_EQ(g[4], system.EvalG(7, 3));
  const double h = 1e-4;
  EXPECT_NEAR(fu[4], (system.EvalF(7 + h, 3) - system.EvalF(7 - h, 3)) / (2 * h), 1e-5);
  EXPECT_NEAR(gv[4], (system.EvalG(7, 3 + h) - system.EvalG(7, 3 - h)) / (2 * h), 1e-5);
  // The mixed derivative is checked by stepping the first derivative in u along v, and the second
  // derivative of G by stepping its own first one along u.
  EXPECT_NEAR(system.EvalSecondDerivFXY(7, 3),
              (system.EvalFirstDerivFX(7, 3 + h) - system.EvalFirstDerivFX(7, 3 - h)) / (2 * h), 1e-5);
  EXPECT_NEAR(system.EvalSecondDerivGX2(7, 3),
              (system.EvalFirstDerivGX(7 + h, 3) - system.EvalFirstDerivGX(7 - h, 3)) / (2 * h), 1e-5);
}

TEST(PointEquations, ComeBackFromAStream) {
  const double x[] = {1, 2, 0.5}, y[] = {0, -1}, z[] = {3};
  // The degrees 2, 1 and 0 differ on purpose of the check: a reader that assumed one length for
  // the coefficients of the three coordinates would fail.
  const VekMathPolynomX fx(2, x), fy(1, y), fz(0, z);
  const double p[3] = {1, 2, 3};
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  const VekEquationDistancePtCrv distance(nullptr, VekMathPoint(p), &fx, &fy, &fz, tolerance);
  const VekEquationProjectionPtCrv projection(nullptr, p, &fx, &fy, &fz, tolerance);
  for (const VekMathFunctionX* f : std::initializer_list<const VekMathFunctionX*>{&distance, &projection}) {
    VekMathStream out;
    f->Stream(out);
    // The length has to be asked after writing and before copying, as the buffer is sized by it.
    std::vector<unsigned char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    VekMathStream in(bytes.data(), bytes.size());
    VekMathFunctionX* read = nullptr;
    VekMathFunctionGeneral::UnStream(in, read, tolerance);
    // The object read from the stream is owned before the assertion below, which returns from the
    // test on failure, so it is freed on that way too.
    const std::unique_ptr<VekMathFunctionX> owner(read);
    ASSERT_NE(read, nullptr) << f->IsA();
    // Reading goes through the base class, so the name shows that the object came back as the
    // class that was written, and the exact value that no digit was lost.
    EXPECT_STREQ(read->IsA(), f->IsA());
    EXPECT_EQ(read->Eval(0.7), f->Eval(0.7));
  }
}
