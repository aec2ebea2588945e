// Parameters, limits and arcs: the circle's conventions, intervals, knots, and what an extension leaves valid.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "MakeKnots.h"
#include "MakeSine.h"
#include "VekCircle.h"
#include "VekFindFoot.h"
#include "VekFormulaBreaks.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeoObInError.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmComputeAngleScaleSafe.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekSurLimits.h"
#include "VekTolerance.h"

namespace {

// Checks how curves number their arcs and measure their parameters, and that parameters, limits
// and functions obtained earlier stay right when a curve is relimited, extended, cut or rewritten.
// Many cases use the cubic (t, t^2, t^3) or the parabola (t, t^2), whose points are known at each
// parameter, beyond the ends too. The usual course is to build a curve, take a parameter from it,
// change the curve in place and evaluate the old parameter again. The last test turns to refused
// input, which must leave the factory and the curve as they were.
class CurveParameters : public testing::Test {
 protected:
  VekGeoFactory* factory = VekCreateOzmContainer();
  ~CurveParameters() override { VekCloseOzmContainer(factory); }

  // Rows (t, t^2, t^3) with their derivatives: quintic arcs carry them exactly.
  static void AddRow(double t, VekMathSetOfPointsND* sets) {
    // Row k is the k-th derivative of (t, t^2, t^3). The caller passes four sets, one coordinate
    // wide for the parameter and three wide for the rest; rows must be added in the order of the
    // nodes.
    const double rows[3][3] = {{t, t * t, t * t * t}, {1, 2 * t, 3 * t * t}, {0, 2, 6 * t}};
    sets[0].AddPoint(&t);
    for (int k = 0; k < 3; ++k) sets[k + 1].AddPoint(rows[k]);
  }
  VekSplineCurve* Cubic(std::initializer_list<double> params) {
    VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3),
                                    VekMathSetOfPointsND(3)};
    for (double t : params) AddRow(t, sets);
    return factory->CreateSpline(sets[0], sets[1], sets[2], sets[3]);
  }
};

TEST_F(CurveParameters, CirclesCountArcLengthFromTheirStartAngle) {
  const VekMathPlane plane;
  // The parameter is the radius times the angle: 2 * 1.5 pi = 3 pi up to 2 * 2.5 pi = 5 pi. A full
  // turn is therefore 4 pi long.
  VekCircle* circle = factory->CreateCircle(2, plane, 1.5 * VekPI, 2.5 * VekPI);
  EXPECT_DOUBLE_EQ(circle->GetLimits().GetLowParam(), 3 * VekPI);
  EXPECT_DOUBLE_EQ(circle->GetLimits().GetHighParam(), 5 * VekPI);
  EXPECT_DOUBLE_EQ(circle->GetMaxLimits().GetHighParam() - circle->GetMaxLimits().GetLowParam(), 4 * VekPI);
  VekCrvParam param;
  // The point lies at angle 0, but the answer has to fall within the limits, so it is found one
  // turn later, at 2 * 2 pi.
  EXPECT_EQ(circle->InvertPoint(VekMathPoint(2, 0, 0), param), 1);
  EXPECT_DOUBLE_EQ(param.GetParam(), 4 * VekPI);
  EXPECT_FALSE(circle->IsClosed());

  circle->SetLimits(circle->GetMaxLimits());
  EXPECT_TRUE(circle->IsClosed());
  // On the full circle this point is the seam and has two parameters, 3 pi and 7 pi; the low one
  // is returned in param.
  EXPECT_EQ(circle->InvertPoint(VekMathPoint(0, -2, 0), param), 2);
  EXPECT_DOUBLE_EQ(param.GetParam(), 3 * VekPI);
  // Limits a whole turn away mean the same arc.
  circle->SetLimits(VekCrvLimits(7.5 * VekPI, 8.5 * VekPI, circle->GetParamReference()));
  EXPECT_NEAR(circle->GetLimits().GetLowParam(), 3.5 * VekPI, 1e-12);
  // Just one turn long, but it starts away from the seam and would run past 7 pi, so it is refused
  // and the limits set before remain.
  EXPECT_THROW(circle->SetLimits(VekCrvLimits(4 * VekPI, 8 * VekPI, circle->GetParamReference())),
               VekGeoObInError::ThrowSmartPtr);
  EXPECT_NEAR(circle->GetLimits().GetLowParam(), 3.5 * VekPI, 1e-12);

  const std::unique_ptr<VekMathCurve> form(circle->CreateMathCurve());
  // 10 and 15 lie outside the current limits, about 11 to 14.1, and still agree: the mathematical
  // form shares the parameters, not the limits.
  for (double t : {10., 11., 15.})
    EXPECT_LT(form->EvalPoint(t).DistanceTo(circle->EvalPoint(circle->CreateParam(t))), 1e-14);
}

TEST(CurveLimits, AreClosedIntervals) {
  const auto limits = [](double low, double high) { return VekCrvLimits(low, high, nullptr); };
  struct {
    VekCrvLimits a, b;
    int state;
    // State 0 means that the two have something in common, and the last two numbers are that part.
    double low, high;
  } cases[] = {{limits(0, 2), limits(1, 3), 0, 1, 2},
               {limits(0, 1), limits(1, 3), 0, 1, 1},  // touching: one point
               {limits(0, 5), limits(1, 3), 0, 1, 3},
               {limits(0, 1), limits(2, 3), 1, 0, 0},
               {VekCrvLimits(), limits(2, 3), 1, 0, 0}};
  for (auto& c : cases) {
    // Asked before the intersection is taken, because that overwrites a.
    EXPECT_EQ(c.a.IsIntersecting(c.b), c.state == 0);
    EXPECT_EQ(c.a.SetToIntersection(c.b) != 0, c.state != 0);
    EXPECT_TRUE(c.state != 0 || c.a == limits(c.low, c.high));
  }
  // Limits start out empty, so the first stretch added becomes the hull, and the single parameter
  // 1 then widens it from 4 to 5 into 1 to 5.
  VekCrvLimits hull;
  hull.AddInside(limits(4, 5));
  hull.AddInside(VekCrvParam(1, 1, nullptr));
  EXPECT_EQ(hull, limits(1, 5));
  const VekCrvParam one(1, 1, nullptr), two(2, 1, nullptr);
  // With 1 as the last argument the ends are put in order; with 0 they stay as given, even the
  // wrong way round.
  EXPECT_EQ(VekCrvLimits(two, one, 1), limits(1, 2));
  EXPECT_EQ(VekCrvLimits(two, one, 0).GetLowParam(), 2);

  // An iso curve over the upper quarter of a patch, extended to twice the patch.
  VekCrvLimits whole;
  // The surface limits list low u, low v, high u, high v. Here v = 3 to 4 corresponds to 10 to 11,
  // so going down to v = 0 leads 3 further back, to 7, and the upper end stays.
  limits(10, 11).GetEquivalentLimits(VekSurLimits(0, 3, 1, 4, nullptr), VekSurLimits(0, 0, 1, 4, nullptr), VekIsoU,
                                     whole);
  EXPECT_EQ(whole, limits(7, 11));
}

// A stretch of no length at a knot, its low end on the later arc: walks over its arcs must meet one.
TEST_F(CurveParameters, AKnotToldFromBothSidesIsOnePlace) {
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(10 * i, i * i, 0));
  const VekCurve* const curve = factory->CreateNurbsCurve(MakeKnots(3, {0, 10, 20}), 0, poles, nullptr);
  // Local 0 on arc 2 and local 10 on arc 1 are both the knot 10.
  const VekCrvLimits limits(curve->CreateParam(0, 2), curve->CreateParam(10, 1));
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  // Both ends are brought to the later arc, so a loop from first to last runs once instead of not
  // at all.
  EXPECT_EQ(std::vector({first, last}), std::vector({2, 2}));
  EXPECT_EQ(low, high);
}

TEST(AngleInRange, MovesByWholeTurnsAndSnapsToTheEnds) {
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  // Each row holds the value, the low end, the length of one turn and the answer. With low end 1
  // and turn 4 the range is 1 to 5: 7 - 4 = 3 and -1 + 4 = 3, while 5 stays 5. Values a hair
  // outside take the end exactly, not the place one turn away.
  const double cases[][4] = {{7, 1, 4, 3},        {-1, 1, 4, 3},       {5, 1, 4, 5},
                             {1 - 1e-9, 1, 4, 1}, {5 + 1e-9, 1, 4, 5}, {2, 1, 4, 2}};
  for (const auto& c : cases) EXPECT_EQ(VekOzmComputeAngleScaleSafe(tolerance, c[0], c[1], c[2]), c[3]) << c[0];
}

// Also of places near the centre of a bend, and of those so far outside that the tangent there leads past the foot.
TEST_F(CurveParameters, AreFoundFromAGuess) {
  const VekCircle* const circle = factory->CreateCircle(5, VekMathPlane());
  // The guess is half a radian past the foot, 2.5 along the circle. The places go from near the
  // centre over the circle itself, at 5, to far outside.
  for (const double away : {0.5, 4.99, 5., 9., 10., 30.})
    EXPECT_NEAR(VekFindFoot(*circle, VekMathPoint(0, away, 0), 5 * (VekPIBY2 + 0.5), 5 * VekPI, 0, 1e-10), 5 * VekPIBY2,
                1e-9)
        << away;
}

TEST_F(CurveParameters, SurviveExtensionsAtEitherEnd) {
  VekSplineCurve* curve = Cubic({0, 1, 3, 4});
  EXPECT_EQ(curve->CreateParam(1.).GetArc(), 2);  // an inner knot belongs to the arc that starts there
  EXPECT_EQ(curve->CreateParam(4.).GetArc(), 3);
  EXPECT_EQ(curve->CreateParam(9.).GetArc(), 3);
  const VekCrvParam old = curve->CreateParam(3.25);
  // Keeps the functions taken below alive through the extension, which changes the arcs they came
  // from.
  curve->Lock();
  const VekMathFunctionX *x, *y, *z;
  curve->GetArcEquation(2, x, y, z);

  VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3),
                                  VekMathSetOfPointsND(3)};
  // The rows run from the far low end to the far high end, and 0 repeats the node where the curve
  // begins. This adds the arcs -3 to -1 and -1 to 0 in front and 4 to 6 behind.
  for (double t : {-3., -1., 0., 6.}) AddRow(t, sets);
  sets[3].SetCoordAtPoint(2, 0, 99);  // the end node keeps its own second derivative
  curve->AddPoints(sets[0], sets[1], sets[2], sets[3], 0, 1, 2);
  EXPECT_EQ(curve->GetNumberOfArcs(), 6);
  EXPECT_EQ(curve->GetLimits(), VekCrvLimits(-3., 6., curve->GetParamReference()));
  // Numbers from before keep their meaning: node 1 is still at 0, and the new ones in front count
  // downwards, node 0 at -1 and node -1 at -3. Arcs do the same.
  EXPECT_EQ(curve->GetOneParam(1), 0);
  EXPECT_EQ(curve->GetOneParam(-1), -3);
  EXPECT_TRUE(curve->IsExtrapolated(VekCrvSideLow) && curve->IsExtrapolated(VekCrvSideHigh));
  EXPECT_EQ(curve->CreateParam(-2.).GetArc(), -1);
  EXPECT_EQ(curve->CreateParam(-0.5).GetArc(), 0);
  // The samples run over old and new arcs and the joints between them; a wrong second derivative
  // taken over at 0 would show just beside it.
  for (double t = -3; t <= 6; t += 0.25) {
    const VekMathPoint point = curve->EvalPoint(curve->CreateParam(t));
    EXPECT_LT(point.DistanceTo(VekMathPoint(t, t * t, t * t * t)), 1e-12) << t;
  }
  EXPECT_NEAR(curve->EvalPoint(old).GetX(), 3.25, 1e-14);
  // Arc 2 starts at 1, so local 0.5 is t = 1.5, and 1.5^3 = 3.375.
  EXPECT_NEAR(z->Eval(0.5), 3.375, 1e-13);  // functions taken before still answer
  curve->Unlock();
  VekCrvLimits none;
  // The lowest arc is now -1; asking for one below it gives empty limits, not an error.
  curve->GetArcLimits(-2, none);
  EXPECT_TRUE(none.IsEmpty());
}

TEST_F(CurveParameters, StretchesBeyondTheEndsAreEnclosed) {
  const VekCurve* const curve = Cubic({0, 1, 3});
  // One stretch ends where the curve begins, one crosses its start, one covers it with a piece at
  // either side, and one begins at its end.
  for (const auto& [low, high] : {std::pair(-2., 0.), {-1., 0.05}, {-2., 4.}, {3., 4.}}) {
    VekMathBox box;
    const VekCrvLimits limits(curve->CreateParam(low), curve->CreateParam(high));
    curve->GetBoundingBox(limits, box);
    for (int i = 0; i <= 10; ++i) {
      // Outside 0 to 3 the end arcs go on as the same polynomials, so the cubic is still the exact
      // answer.
      const double t = low + (high - low) * i / 10;
      EXPECT_TRUE(box.IsContaining(VekMathPoint(t, t * t, t * t * t), 1e-11)) << low << " " << t;
    }
  }
}

TEST_F(CurveParameters, NurbsExtensionsKeepTheInitialDefinition) {
  VekError* error = nullptr;
  const double knots[] = {0, 1, 2};
  const int multiplicities[] = {4, 1, 4};
  // Degree 3 with multiplicities 4, 1, 4 has 9 - 4 = 5 control points, the size of the pole set
  // below.
  const VekKnotVector vector(VekGetDefaultTolerance(), error, 3, 0, 3, knots, multiplicities);
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(i, i % 2, 0);
  VekNurbsCurve* curve = factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  const VekCrvParam old = curve->CreateParam(0.5);
  const VekMathPoint before = curve->EvalPoint(old);

  // A straight piece in front, as an extension builds it: new knots of full multiplicity, six more control points.
  VekKnotVector longer(vector);
  const double added[] = {-2, -1};
  // A 0 stands for full multiplicity, so each of the two new arcs brings three control points of
  // its own.
  const int full[] = {0, 0};
  longer.Extrapol(2, added, full);
  ASSERT_EQ(longer.GetNumberOfControlPoints(), vector.GetNumberOfControlPoints() + 6);
  VekMathSetOfPoints more(11);
  // The six new points run from -6 to -1 on the X axis, and the old ones follow unchanged. The old
  // curve starts at the origin, where the straight piece arrives.
  for (int i = 0; i < 11; ++i) more[i] = i < 6 ? VekMathPoint(i - 6, 0, 0) : poles[i - 6];
  const VekFrFNurbsMultiForm form(more, 0, longer, 3, 1, nullptr, VekGetDefaultTolerance());
  // The curve is changed in place, with the form as the source; the parameter taken earlier has to
  // survive this.
  form.ExtrapolANurbsCurve(curve);
  VekCrvLimits kept;
  curve->GetKeptLimits(kept);
  // The kept limits still describe the stretch of the first definition, while the largest limits
  // have grown to -2.
  EXPECT_EQ(kept, VekCrvLimits(0., 2., curve->GetParamReference()));
  EXPECT_EQ(curve->GetMaxLimits().GetLowParam(), -2);
  EXPECT_EQ(old.GetArc(), curve->CreateParam(0.5).GetArc());
  EXPECT_LT(curve->EvalPoint(old).DistanceTo(before), 1e-15);
  // The new arcs are 0, from -1 to 0, and -1, from -2 to -1, so the old first arc remains number
  // 1.
  EXPECT_EQ(curve->CreateParam(-1.5).GetArc(), -1);
}

TEST_F(CurveParameters, ManyWavesOfOneFormulaAreParted) {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // Each row pairs the number of half waves with the expected breaks. Forty half waves are parted
  // into forty pieces by 39 breaks; up to four are left whole.
  const size_t breaksOf[][2] = {{1, 0}, {2, 0}, {4, 0}, {40, 39}};  // one wave is looked at like an arc
  for (const auto& [halfWaves, expected] : breaksOf) {
    std::vector<double> breaks;
    VekAddFormulaBreaks(MakeSine(factory, plane, static_cast<int>(halfWaves), 10), 0, 100, breaks);
    EXPECT_EQ(breaks.size(), expected) << halfWaves;
  }
}

// Far from the origin, rounding is larger than the distance from the line.
TEST_F(CurveParameters, CurvesThatLeaveALineBetweenPatchesSlowlyAreNotCutToPieces) {
  // The patches meet at u = 1e5, and the curves below are parabolas in u that stay within 0.02 of
  // that line.
  const VekKnotVector lines = MakeKnots(1, {0, 1e5, 2e5});
  VekSurface* const surface = factory->CreateNurbsSurface(lines, lines, 0, VekMathGridOfPoints(3, 3), nullptr);
  // With poles 0.01, -0.01, 0.01 the offset is 0.01 (1 - 2t)^2, which touches the line and turns
  // back, so no crossing. With -0.02 in the middle it is 0.01 (1 - 6t + 6t^2), below zero at t =
  // 0.5, so there are two.
  const struct {
    double first, middle, last;
    size_t crossings;
  } cases[] = {{0, 0, 0.01, 0}, {0.01, 0, 0, 0}, {0.01, -0.01, 0.01, 0}, {-0.01, 0, 0.02, 1}, {0.01, -0.02, 0.01, 2}};
  for (const auto& [first, middle, last, crossings] : cases) {
    const double poles[] = {1e5 + first, 10, 1e5 + middle, 20, 1e5 + last, 30};
    std::vector<double> places;
    VekAddPatchCrossings(factory->CreatePNurbs(MakeKnots(2, {0, 1}), 0, poles, nullptr, surface), 0, 1, places);
    EXPECT_EQ(places.size(), crossings) << first << ' ' << middle << ' ' << last;
  }
}

TEST_F(CurveParameters, LinesInParameterPlanesAreTheirCoordinate) {
  VekPlane* plane = factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-10, -20, 10, 20, plane->GetParamReference()));
  // A line along one axis takes that coordinate as its parameter. Run backwards, from v = 7 to 3,
  // it gets the negative one, -7 to -3, so that the parameter still grows. A slanting line is
  // measured by length: 3 and 4 give 5.
  struct {
    double u0, v0, u1, v1, low, high;
    int iso;
  } cases[] = {{2, 3, 2, 7, 3, 7, 1}, {2, 7, 2, 3, -7, -3, 1}, {-1, 5, 4, 5, -1, 4, 2}, {0, 0, 3, 4, 0, 5, 0}};
  for (const auto& c : cases) {
    VekPLine* line = factory->CreatePLine(plane->CreateParam(c.u0, c.v0), plane->CreateParam(c.u1, c.v1), plane);
    EXPECT_EQ(line->GetLimits(), VekCrvLimits(c.low, c.high, line->GetParamReference()));
    EXPECT_EQ(line->GetIsoParameter(), c.iso);
    VekSurParam end;
    line->GetSurParam(line->GetLimits().GetHigh(), end);
    // Compared without a tolerance: the end has to be the given number itself, not one rebuilt
    // from a direction and a length.
    EXPECT_TRUE(end.GetParamU() == c.u1 && end.GetParamV() == c.v1);
    EXPECT_TRUE(line->GetMaxLimits().IsContaining(line->GetLimits()));
  }
  VekPLine* line = factory->CreatePLine(plane->CreateParam(2, 3), plane->CreateParam(2, 7), plane);
  const VekMathFunctionX *u, *v;
  line->GetEquationUV(u, v);
  // Rewrites the same object and returns 1. The new line has v = 1, so its parameter is u, and the
  // held function gives u = 3 at 3.
  EXPECT_EQ(line->Set(plane->CreateParam(1, 1), plane->CreateParam(5, 1), plane), 1);
  EXPECT_EQ(u->Eval(3), 3);  // functions held meanwhile are those of the new line
  // Two equal ends make no line: the result is 0 and the line set before is still there.
  EXPECT_EQ(line->Set(plane->CreateParam(1, 1), plane->CreateParam(1, 1), plane), 0);
  EXPECT_EQ(line->GetLimits().GetHighParam(), 5);
}

TEST_F(CurveParameters, ASplineThroughThreePointsIsTheirParabola) {
  // The nodes are unevenly spaced, so the spline has to use these parameters; with others, t = 1
  // would not give the point (1, 1).
  const double params[] = {0, 2, 5};
  VekMathSetOfPointsND points(3);
  for (const double t : params) {
    const double p[] = {t, t * t, 0};
    points.AddPoint(p);
  }
  const VekCurve* const spline = factory->CreateSpline(points, 0, 1, 2, params);
  for (const double t : {0., 1., 3.7, 5.})
    EXPECT_LT(spline->EvalPoint(spline->CreateParam(t)).DistanceTo(VekMathPoint(t, t * t, 0)), 1e-13);
}

TEST_F(CurveParameters, PSplinesAreRewrittenNodeByNode) {
  VekPlane* plane = factory->CreatePlane(VekMathPlane());
  VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3),
                                  VekMathSetOfPointsND(3)};
  for (double t : {0., 1., 3.}) AddRow(t, sets);
  VekPSpline* spline = factory->CreatePSpline(sets[0], sets[1], sets[2], sets[3], 0, 1, plane);
  // Reversed: parameters 0, 2, 3, with every state in between standing out of order.
  struct {
    VekSurParam p;
    VekMathVector2D d1, d2;
  } nodes[3];
  // Everything is read before anything is written, since the same nodes are overwritten below.
  // Nodes count from 1, so nodes[0] receives node 3.
  for (int i = 0; i < 3; ++i) {
    spline->GetOnePoint(3 - i, nodes[i].p);
    spline->GetOneTangent(3 - i, nodes[i].d1);
    spline->GetOneSecondDeriv(3 - i, nodes[i].d2);
  }
  const double params[] = {0, 2, 3};
  for (int i = 3; i >= 1; --i) {
    // Gives 1, 3 and 5 for nodes 3, 2 and 1, a falling order. The spline must put up with this
    // until the final parameters are set.
    spline->SetOneParam(i, 7 - 2 * i);
    spline->SetOnePoint(i, nodes[i - 1].p);
    // Walking the curve backwards turns the first derivative round; the second is differentiated
    // twice and keeps its sign.
    spline->SetOneTangent(i, -nodes[i - 1].d1);
    spline->SetOneSecondDeriv(i, nodes[i - 1].d2);
  }
  for (int i = 1; i <= 3; ++i) spline->SetOneParam(i, params[i - 1]);
  EXPECT_EQ(spline->GetLimits(), VekCrvLimits(0., 3., spline->GetParamReference()));
  for (double t = 0; t <= 3; t += 0.125) {
    VekSurParam p;
    spline->GetSurParam(spline->CreateParam(t), p);
    // The parameter t of the reversed curve is 3 - t of the old one.
    EXPECT_NEAR(p.GetParamU(), 3 - t, 1e-13);
    EXPECT_NEAR(p.GetParamV(), (3 - t) * (3 - t), 1e-13);
  }
}

// Cut inside an arc: what is left stays, arcs keep their numbers, and parameters from before give the same points,
// those beyond the new end too.
TEST_F(CurveParameters, CuttingBackMovesNothing) {
  VekPlane* plane = factory->CreatePlane(VekMathPlane());
  VekMathSetOfPointsND sets[4] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3),
                                  VekMathSetOfPointsND(3)};
  for (double t : {0., 2., 3., 5.}) AddRow(t, sets);
  VekPSpline* spline = factory->CreatePSpline(sets[0], sets[1], sets[2], sets[3], 0, 1, plane);
  VekKnotVector knots(2);
  // For a parabola the second coordinate of a pole is the product of its two neighbouring knots
  // and the first is their mean: knots 2 and 3 give (2.5, 6), and 3 and 5 give (4, 15).
  const double values[] = {0, 2, 3, 5}, poles[] = {0, 0, 1, 0, 2.5, 6, 4, 15, 5, 25};  // (t, t^2)
  const int multiplicities[] = {3, 1, 1, 3};
  knots.SetNonUniformKnotVector(2, 4, values, multiplicities);
  VekPNurbs* nurbs = factory->CreatePNurbs(knots, 0, poles, nullptr, plane);
  for (VekPCurve* const curve : {static_cast<VekPCurve*>(spline), static_cast<VekPCurve*>(nurbs)}) {
    std::vector<VekCrvParam> params;
    // 1.75 lies before and 4.8 behind the part that is kept, so these two are evaluated where the
    // curve no longer is.
    for (double t : {1.75, 2.1, 2.5, 3., 4.2, 4.8}) params.push_back(curve->CreateParam(t));
    const VekCrvLimits part(2.25, 4.5, curve->GetParamReference()), whole(0, 5, curve->GetParamReference());
    const auto relimit = [&](const VekCrvLimits& limits) {
      return curve == nurbs ? nurbs->Relimit(limits, 1) : spline->Relimit(limits, 1);
    };
    EXPECT_EQ(relimit(part), 1);
    EXPECT_EQ(curve->GetMaxLimits(), part);
    // Arc 1 has been cut off whole, and the arc holding 2.5 is still number 2.
    EXPECT_EQ(curve->CreateParam(2.5).GetArc(), 2);
    for (const VekCrvParam& param : params) {
      VekSurParam p;
      curve->GetSurParam(param, p);
      EXPECT_NEAR(p.GetParamV(), param.GetParam() * param.GetParam(), 1e-12) << curve->IsA() << param.GetParam();
      EXPECT_NEAR(curve->EvalPoint(param)[0], param.GetParam(), 1e-12);
    }
    // Relimiting cuts back but does not bring the lost ends back, so asking for the whole returns
    // 0.
    EXPECT_EQ(relimit(whole), 0);
  }
  // Extended again from there, arcs are still counted from where they began.
  VekPNurbs* const again = factory->CreatePNurbs(knots, 0, poles, nullptr, plane);
  VekFrFNurbsMultiForm form(again, nullptr, VekGetDefaultTolerance());
  // The form gets a knot where the cut curve begins, so that one of its arcs starts exactly there.
  form.KnotInsertion(2.25, 1, 1e-9);
  form.ExtrapolAPNurbs(nurbs);
  EXPECT_EQ(nurbs->GetMaxLimits().GetLowParam(), 0);
  // In the form, 2.5 lies on the third arc, after 0 to 2 and 2 to 2.25. The curve still calls it
  // 2, so the new arcs in front take the lower numbers.
  EXPECT_EQ(nurbs->CreateParam(2.5).GetArc(), 2);
  EXPECT_EQ(nurbs->CreateParam(3.5).GetArc(), 3);
}

TEST_F(CurveParameters, WrongDataEndInTheNamedError) {
  VekPlane* plane = factory->CreatePlane(VekMathPlane());
  VekError* error = nullptr;
  const double knots[] = {0, 1}, poles[] = {0, 0, 1, 1}, bad[] = {0, 0, NAN, 1}, zero[] = {1, 0}, negative[] = {1, -2};
  const int multiplicities[] = {2, 2};
  const VekKnotVector vector(VekGetDefaultTolerance(), error, 1, 0, 2, knots, multiplicities);
  // In turn: no surface, a pole that is not a number, a weight of zero, a negative weight, a
  // negative radius, missing equations and a spline without data.
  const std::function<void()> calls[] = {
      [&] { VekMakeGeometry<VekPNurbs>(factory, nullptr, vector, 0, poles, nullptr); },
      [&] { VekMakeGeometry<VekPNurbs>(factory, plane, vector, 0, bad, nullptr); },
      [&] { VekMakeGeometry<VekPNurbs>(factory, plane, vector, 1, poles, zero); },
      [&] { VekMakeGeometry<VekPNurbs>(factory, plane, vector, 1, poles, negative); },
      [&] { VekMakeGeometry<VekCircle>(factory, VekMathPlane(), -1., 0., 1.); },
      [&] { VekMakeGeometry<VekPCurveEquation>(factory, plane, nullptr, nullptr, 0., 1., 0., 1.); },
      [&] { VekMakeGeometry<VekSplineCurve>(factory, VekSplineData()); },
  };
  const int before = factory->GetNumberOfObjects();
  for (const auto& call : calls) EXPECT_THROW(call(), VekGeometricObjectsInputError::ThrowSmartPtr) << &call - calls;
  // A construction that throws must not leave a half-made object behind in the factory.
  EXPECT_EQ(factory->GetNumberOfObjects(), before);

  // Knots that fall, knots closer than the tolerance, and a multiplicity of 4 where degree 2
  // allows 3 at most.
  const double decreasing[] = {0, 2, 1}, close[] = {0, 1, 1 + 1e-13}, fine[] = {0, 1, 2};
  const int ones[] = {3, 1, 3}, many[] = {3, 4, 3};
  const struct {
    const double* knots;
    const int* multiplicities;
  } vectors[] = {{decreasing, ones}, {close, ones}, {fine, many}};
  for (const auto& v : vectors) {
    // Bad knots are reported through the error pointer, not thrown, so each case looks at the
    // pointer and then flushes it.
    const VekKnotVector refused(VekGetDefaultTolerance(), error, 2, 0, 3, v.knots, v.multiplicities);
    EXPECT_NE(error, nullptr);
    Flush(error);
  }
  VekCurve* line = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0));
  // Refused limits throw a different error from bad construction data, and the line keeps its end
  // at 1.
  EXPECT_THROW(line->SetLimits(VekCrvLimits(0, 1e9, line->GetParamReference())), VekGeoObInError::ThrowSmartPtr);
  EXPECT_EQ(line->GetLimits().GetHighParam(), 1);
}

}  // namespace
