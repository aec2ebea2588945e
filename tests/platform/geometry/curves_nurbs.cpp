// NURBS edits leave the curve where it was, and conversions are exact.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "VekCircle.h"
#include "VekCrvContAnalysis.h"
#include "VekEllipse.h"
#include "VekFrFBezierCrvAnalysis.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekProcCurve.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

// Applies one edit or conversion after another to NURBS forms and samples the result against the
// form it came from, an analytic curve or a brute-force search. Most forms come from the helpers:
// a knot vector is built first, its number of control points sizes the poles, and points are then
// read back by global parameter. Edits work in place, so a test copies the form before it changes
// it and keeps the original for comparison. Curves and surfaces made on the way belong to the
// factory, which is closed after each test.
class Nurbs : public testing::Test {
 protected:
  VekGeoFactory* factory = VekCreateOzmContainer();
  ~Nurbs() override { VekCloseOzmContainer(factory); }
  const VekTolerance& tolerance = VekGetDefaultTolerance();

  // Gives both end knots the multiplicity degree + 1 and copies the inner ones between them, so
  // inner must hold two entries fewer than knots. Degree 3 with knots 0, 1, 2, 4 and inner 1, 1
  // becomes 4, 1, 1, 4, which makes 10 - 4 = 6 control points.
  static VekKnotVector Knots(int degree, std::vector<double> knots, std::vector<int> inner) {
    std::vector<int> all(knots.size(), degree + 1);
    std::copy(inner.begin(), inner.end(), all.begin() + 1);
    VekKnotVector vector(degree);
    vector.SetNonUniformKnotVector(degree, static_cast<int>(knots.size()), knots.data(), all.data());
    return vector;
  }
  // The poles follow no low-degree polynomial, so derivatives really leap at the knots as far as
  // the multiplicities allow. A small kink flattens the wave in Y, for tests that need a curve
  // which is easier to approximate.
  VekFrFNurbsMultiForm Wave(int degree, const VekKnotVector& knots, double kink = 1) {
    VekMathSetOfPoints poles(knots.GetNumberOfControlPoints());
    for (int i = 0; i < poles.GetSize(); ++i)
      poles[i] = VekMathPoint(i, kink * std::sin(2. * i), std::cos(3. * i + degree));
    return VekFrFNurbsMultiForm(poles, 0, knots, 3, 1, nullptr, tolerance);
  }
  // A form is evaluated by arc and local parameter, so the global one has to be split by the knot
  // vector first.
  static VekMathPoint At(const VekMathNurbsMultiForm& form, double t) {
    int arc;
    double local;
    form.GetKnotVector()->SearchArcFromParameter(t, arc, local);
    VekMathPoint point;
    form.Eval(local, arc, VekCrvEvalCommand::EvalPoint, &point);
    return point;
  }
};

TEST_F(Nurbs, EditsKeepACircleRound) {
  VekCircle* circle = factory->CreateCircle(1, VekMathPlane(), 0, VekPIBY2);
  const VekCrvLimits limits = circle->GetLimits();
  VekFrFNurbsMultiForm form(circle, &limits, tolerance);
  // Samples 51 places between the first and last knot and measures their distance from the origin,
  // so it holds for any part of the unit circle, however the form is parameterized. With n arcs
  // the last knot stands at index n.
  const auto isRound = [](const VekMathNurbsMultiForm& f, const char* when) {
    const double low = f.GetKnotVector()->GetKnots()[0];
    const double high = f.GetKnotVector()->GetKnots()[f.GetKnotVector()->GetNumberOfArcs()];
    for (int i = 0; i <= 50; ++i)
      EXPECT_NEAR((At(f, low + (high - low) * i / 50) - VekMathPoint()).Norm(), 1, 1e-13) << when;
  };
  // 0.7 and 0.70001 are much further apart than the tolerance of 1e-9, so they must stay two knots
  // and leave a very short arc between them.
  const double values[] = {0.1, 0.2, 0.7, 0.70001, 1.5};
  const int multiplicities[] = {1, 2, 1, 1, 1};
  form.MultipleKnotInsertion(values, multiplicities, 5, 1e-9);
  // Knots are counted from 1 here: 0 is the first, 0.1 the second and 0.2 the third.
  EXPECT_EQ(form.GetKnotVector()->GetKnotMultiplicity(3), 2);
  isRound(form, "inserted");
  form.IncreaseDegree(4);
  EXPECT_EQ(form.GetKnotVector()->GetDegree(), 6);
  // Raising the degree by 4 adds 4 to the multiplicity of a knot as well, so 0.1 goes from 1 to 5
  // and the continuity there is the same as before.
  EXPECT_EQ(form.GetKnotVector()->GetKnotMultiplicity(2), 5);
  isRound(form, "raised");
  VekFrFNurbsMultiForm low(form), high(form);
  const double first[] = {0, 0.7}, second[] = {0.7, VekPIBY2};
  // Splitting cuts the form itself down, hence one copy for either side of 0.7.
  low.ActiveSplit(first, 1e-9);
  high.ActiveSplit(second, 1e-9);
  const VekFrFNurbsMultiForm* const pieces[] = {&low, &high};
  VekFrFNurbsMultiForm joined(pieces, 2, 1e-9, tolerance);
  isRound(joined, "joined");
  // The result is the number of knots taken out. Nine is more than degree 6 allows at one place;
  // six can go because the circle is smooth at the joint.
  EXPECT_EQ(joined.NaturalKnotRemoval(0.7, 9), 6);
  isRound(joined, "removed");
  joined.Invert();
  // After the inversion the parameter 0 lies on the former end, at a quarter turn.
  EXPECT_LT(At(joined, 0).DistanceTo(VekMathPoint(0, 1, 0)), 1e-13);
}

// Offsets count the arcs of a part that an extension had added, also when it has no others.
TEST_F(Nurbs, PartsOfAnExtendedCurveKnowWhatWasAdded) {
  VekKnotVector knots = MakeKnots(1, {0, 1, 2, 3, 4});
  // Of the four arcs, the first two count as added on the left and the last one as added on the
  // right, so the curve before its extension was the stretch from 2 to 3.
  knots.SetIndexOffset(2), knots.SetRightIndexOffset(1);
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(i, i * i, 0));
  const VekFrFNurbsMultiForm whole(poles, 0, knots, 3, 1, nullptr, tolerance);
  // For example, 0.5 to 1 lies wholly within the second added arc and so keeps one on the left; 1
  // to 3.5 keeps one whole added arc on the left and half of the one on the right.
  const struct {
    double ends[2];
    int left, right;
  } cases[] = {{{0, 4}, 2, 1}, {{0, 1.5}, 2, 0}, {{0.5, 1}, 1, 0}, {{2, 3}, 0, 0}, {{3.2, 4}, 0, 1}, {{1, 3.5}, 1, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.ends[0]);
    VekFrFNurbsMultiForm part(whole);
    part.ActiveSplit(c.ends, 1e-9);
    EXPECT_TRUE(part.GetKnotVector()->IsSound());
    // An offset may be negative when arcs have been cut off, which here means the same as nothing
    // added.
    EXPECT_EQ(std::max(part.GetKnotVector()->GetIndexOffset(), 0), c.left);
    EXPECT_EQ(std::max(part.GetKnotVector()->GetRightIndexOffset(), 0), c.right);
  }
}

TEST_F(Nurbs, APartOfAPartKeepsTheNumbersOfItsArcs) {
  VekMathSetOfPoints poles(6);
  for (int i = 0; i < 6; ++i) poles.Set(i, VekMathPoint(i, i * i, 0));
  VekFrFNurbsMultiForm part(poles, 0, MakeKnots(1, {0, 1, 2, 3, 4, 5}), 3, 1, nullptr, tolerance);
  const double longer[] = {1, 5}, shorter[] = {2, 3};
  // The first cut drops arc 1, the second drops arc 2 and, on the right, arcs 4 and 5. Both
  // offsets therefore end at -2, and the remaining arc is still number 3.
  part.ActiveSplit(longer, 1e-9), part.ActiveSplit(shorter, 1e-9);
  EXPECT_EQ(part.GetKnotVector()->GetIndexOffset(), -2);
  EXPECT_EQ(part.GetKnotVector()->GetRightIndexOffset(), -2);
  EXPECT_EQ(part.GetKnotVector()->GetFirstArc(), 3);
}

TEST_F(Nurbs, RemovalStopsWhereTheCurveWouldMove) {
  VekFrFNurbsMultiForm form = Wave(3, Knots(3, {0, 1, 2, 4}, {1, 1}));
  // Brings the knot 1 to multiplicity 3 without moving the curve. Two of these can be taken out
  // again; the last one carries a real leap of the third derivative, so the third removal must be
  // refused.
  form.KnotInsertion(1, 3, 1e-9);
  EXPECT_EQ(form.NaturalKnotRemoval(1, 3), 2);
  EXPECT_EQ(form.GetKnotVector()->GetKnotMultiplicity(2), 1);
}

TEST_F(Nurbs, UnevenSpansLoseNoDigits) {
  const VekKnotVector knots = Knots(5, {0, 1e-5, 1, 1.0001, 100}, {1, 2, 1});
  // The spans are 1e-5, about 1, 1e-4 and about 99 long, so any step that divides by one span and
  // multiplies by another has ratios up to about 1e7 to cope with.
  const VekFrFNurbsMultiForm form = Wave(5, knots);
  VekFrFNurbsMultiForm raised(form);
  raised.IncreaseDegree(2);
  // At least one sample falls in each span, the two tiny ones included.
  for (double t : {0., 5e-6, 1e-5, 0.3, 1., 1.00005, 7., 99.})
    EXPECT_LT(At(raised, t).DistanceTo(At(form, t)), 1e-12) << t;
}

// Degrees at which knots cannot be taken out again without losing all digits.
TEST_F(Nurbs, HighDegreesAreRaisedInPlace) {
  for (const int degree : {12, 25}) {
    // The multiplicities range from 1 up to the degree, where the curve is merely continuous, so
    // raising has to cope with smooth and sharp joints in one pass.
    const VekFrFNurbsMultiForm form = Wave(degree, Knots(degree, {0, 1, 1.5, 4, 4.2, 9}, {1, 3, degree, 1}));
    VekFrFNurbsMultiForm raised(form);
    raised.IncreaseDegree(2);
    // The knot at 1 had multiplicity 1 and gains the two degrees.
    EXPECT_EQ(raised.GetKnotVector()->GetKnotMultiplicity(2), 3);
    for (double t = 0; t <= 9; t += 0.1) EXPECT_LT(At(raised, t).DistanceTo(At(form, t)), 1e-12) << degree << " " << t;
  }
}

TEST_F(Nurbs, LowerDegreeKeepsEndsAndStaysNear) {
  const VekFrFNurbsMultiForm form = Wave(5, Knots(5, {0, 1, 2, 3}, {1, 1}), 0.1);
  VekFrFNurbsMultiForm same(form);
  same.IncreaseDegree(2);
  // The raised form holds nothing beyond degree 5, so lowering it by two has an exact answer, and
  // the samples below may be compared tightly.
  same.DecreaseDegree(2, 1, 1);  // back where it came from
  VekFrFNurbsMultiForm lower(form);
  lower.DecreaseDegree(1, 2, 1);
  EXPECT_EQ(lower.GetKnotVector()->GetDegree(), 4);
  VekMathPoint p, q;
  VekMathVector d, e, s, r;
  // Local parameter 0 on arc 1 is the start of the curve; position, first and second derivative
  // must all survive there.
  form.Eval(0, 1, VekCrvEvalCommand::EvalUpToSecondDerivative, &p, &d, &s);
  lower.Eval(0, 1, VekCrvEvalCommand::EvalUpToSecondDerivative, &q, &e, &r);
  EXPECT_LT(p.DistanceTo(q) + (d - e).Norm() + (s - r).Norm(), 1e-11);
  double deviation = 0;
  for (double t = 0; t <= 3; t += 0.05) {
    EXPECT_LT(At(same, t).DistanceTo(At(form, t)), 1e-10);
    deviation = std::max(deviation, At(lower, t).DistanceTo(At(form, t)));
  }
  EXPECT_LT(deviation, 0.2);
  // The lower bound proves that something was really lost: a wave of degree 5 has no exact form of
  // degree 4, so a deviation of zero would mean the comparison is empty.
  EXPECT_GT(deviation, 1e-6);
}

TEST_F(Nurbs, InterpolationBecomesOneCurve) {
  // One set each for points, first and second derivatives, with a row for each parameter.
  VekMathSetOfPointsND sets[3] = {VekMathSetOfPointsND(3), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3)};
  const std::vector<double> params = {0, 0.1, 2, 3};
  for (double t : params)
    for (int k = 0; k < 3; ++k) {
      // Adding k quarter turns differentiates sine and cosine k times. The third coordinate is t
      // itself, so its derivatives are 1 and then 0.
      const double row[3] = {std::sin(t + k * VekPIBY2), std::cos(t + k * VekPIBY2), k == 0 ? t : k == 1};
      sets[k].AddPoint(row);
    }
  for (int degree : {5, 7}) {
    const VekFrFNurbsMultiForm form(Knots(degree, params, {1, 1}), sets[0], sets[1], sets[2], tolerance);
    // Multiplicity degree - 2 leaves two continuous derivatives, just what the given data fix at a
    // node: 3 for degree 5 and 5 for degree 7.
    EXPECT_EQ(form.GetKnotVector()->GetKnotMultiplicity(2), degree - 2);
    for (size_t i = 0; i < params.size(); ++i) {
      VekMathPoint p;
      VekMathVector d, s;
      // The last node starts no arc, so it is read at the end of arc 3, which runs from 2 to 3 and
      // so has the local parameter 1 there.
      const int arc = i < 3 ? static_cast<int>(i) + 1 : 3;
      form.Eval(i < 3 ? 0 : 1, arc, VekCrvEvalCommand::EvalUpToSecondDerivative, &p, &d, &s);
      EXPECT_LT(p.DistanceTo(VekMathPoint(sets[0][i])) + (d - VekMathVector(sets[1][i])).Norm(), 1e-12);
      EXPECT_LT((s - VekMathVector(sets[2][i])).Norm(), 1e-10);
    }
  }
}

TEST_F(Nurbs, EquationsAndPolesAreOneCurve) {
  const VekKnotVector knots = Knots(4, {0, 1, 2.5, 3}, {2, 1});
  const VekFrFNurbsMultiForm form = Wave(4, knots);
  // First index the coordinate, second the arc: each row is filled by one argument of the call
  // below. The polynomials belong to the caller, who deletes them at the end.
  VekMathPolynomX* f[3][3];
  ASSERT_EQ(form.GetEquations(0, f[0], f[1], f[2], nullptr), 3);
  // Coefficients are laid out by arc, then by power, then by coordinate: 3 arcs of 5 powers in 3
  // coordinates are 45 numbers. The poles need just 3 numbers for each control point.
  std::vector<double> coefficients, poles(3 * form.GetNumberOfCPs());
  for (int arc = 0; arc < 3; ++arc) {
    // The polynomial of an arc takes the distance from its first knot, so 0.3 stands for knot +
    // 0.3 on the curve.
    EXPECT_NEAR(f[1][arc]->Eval(0.3), At(form, knots.GetKnots()[arc] + 0.3).GetY(), 1e-13);
    for (int k = 0; k <= 4; ++k)
      for (int c = 0; c < 3; ++c) coefficients.push_back(f[c][arc]->GetCoefficients()[k]);
  }
  FromPolynomialBasisToNurbsBasis(knots, coefficients.data(), 3, poles.data());
  for (int i = 0; i < form.GetNumberOfCPs(); ++i)
    EXPECT_LT(form.GetControlPoints()[i].DistanceTo(VekMathPoint(poles.data() + 3 * i)), 1e-11);
  for (auto& column : f)
    for (VekMathPolynomX* polynomial : column) delete polynomial;
}

TEST_F(Nurbs, BreaksAreFoundAndCut) {
  // Multiplicities leave room for breaks of order 1, 2 and 3; at the last knot there is room but no break.
  VekFrFNurbsMultiForm form = Wave(3, Knots(3, {0, 1, 2, 3, 4}, {2, 3, 1}));
  // Raises the multiplicity at 3 to the degree while the curve stays smooth there. A search that
  // looked at multiplicities alone would report a break.
  form.KnotInsertion(3, 3, 1e-9);
  VekNurbsCurve* curve = form.ConvertToNurbsCurve(factory);
  const std::unique_ptr<VekCrvContAnalysis> analysis(VekCreateCrvContAnalysis(nullptr, curve, curve->GetLimits()));
  // An order is one more than the derivative it speaks of, so 3 stops at the second derivative and
  // the leaps of the third are not reported.
  analysis->SetOrder(3);
  EXPECT_EQ(analysis->Run(), 0);
  ASSERT_EQ(analysis->GetNumberOfDiscontinuities(), 2);
  // Multiplicity 2 at the knot 1 breaks the second derivative, so order 3; multiplicity 3 at the
  // knot 2 breaks the tangent, so order 2.
  const int orders[] = {3, 2};
  for (int i = 0; i < 2; ++i) {
    int order;
    VekCrvParam param;
    double value;
    analysis->GetDiscontinuity(i, order, param, value);
    EXPECT_EQ(order, orders[i]);
    EXPECT_EQ(param.GetParam(), i + 1);
    EXPECT_GT(value, 0.01);
  }
  int n = 0;
  // The array is the caller's to free, the curves in it belong to the factory. The cuts at 1 and 2
  // leave the stretches 0 to 1, 1 to 2 and 2 to 4.
  const std::unique_ptr<VekNurbsCurve*[]> pieces(form.ConvertToC2NurbsCurves(factory, n, -1));
  ASSERT_EQ(n, 3);
  for (int i = 0; i < n; ++i) {
    const VekKnotVector& knots = *pieces[i]->GetKnotVector();
    // Judged from the knots alone, so the surplus multiplicity at 3 must be gone from the last
    // piece, not just harmless.
    EXPECT_TRUE(knots.IsContinuousOnDomain(2, knots.GetFirstArc(), knots.GetLastArc()));
    const double t = pieces[i]->GetLimits().GetLowParam() + 0.5;
    EXPECT_LT(pieces[i]->EvalPoint(pieces[i]->CreateParam(t)).DistanceTo(At(form, t)), 1e-13);
  }

  // Far from the origin, rounding is no break.
  VekFrFNurbsMultiForm far = Wave(3, Knots(3, {0, 1, 2, 3, 4}, {1, 1, 1}));
  for (int i = 1; i <= far.GetNumberOfCPs(); ++i) {
    VekMathPoint point;
    far.GetOneControlPoint(i, 1, point);
    far.SetOneControlPoint(i, 1, point + VekMathVector(123456.7, -54321.9, 98765.4));
  }
  // Control points of size 1e5 are rounded by about 1e-11, and differences over the arcs enlarge
  // that. The conversion must take such noise for what it is and return one curve.
  for (const double knot : {1, 2, 3}) far.KnotInsertion(knot, 3, 1e-9);
  const std::unique_ptr<VekNurbsCurve*[]> whole(far.ConvertToC2NurbsCurves(factory, n, -1));
  EXPECT_EQ(n, 1);
}

TEST_F(Nurbs, CurvesBreakOnTheRidgeOfTheirSurface) {
  VekMathGridOfPoints grid(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) grid(i, j) = VekMathPoint(i, 2 * j, i == 1);
  // Two flat slopes that rise to height 1 at u = 1 and fall again, so the surface has a crease
  // along that line.
  VekSurface* roof = factory->CreateNurbsSurface(Knots(1, {0, 1, 2}, {1}), Knots(1, {0, 2}, {}), 0, grid, nullptr);
  struct {
    double u0, v0, u1, v1;
    int breaks;
    double at;
  } cases[] = {{0.2, 0, 1.7, 2, 1, 1}, {1, 0, 1, 2, 0, 0}, {0.2, 1, 0.9, 1, 0, 0}};
  for (const auto& c : cases) {
    VekPLine* line = factory->CreatePLine(roof->CreateParam(c.u0, c.v0), roof->CreateParam(c.u1, c.v1), roof);
    VekCrvContAnalysis analysis(line, line->GetLimits());
    analysis.Run();
    ASSERT_EQ(analysis.GetNumberOfDiscontinuities(), c.breaks);
    if (c.breaks == 0) continue;
    int order;
    VekCrvParam param;
    double value;
    analysis.GetDiscontinuity(0, order, param, value);
    VekSurParam p;
    line->GetSurParam(param, p);
    EXPECT_NEAR(p.GetParamU(), c.at, 1e-12);
    EXPECT_EQ(order, 2);
    // The line covers 1.5 in u and 2 in v, a length of 2.5, so u advances 1.5 / 2.5 = 0.6 for each
    // unit of the parameter and the height goes from +0.6 to -0.6.
    EXPECT_NEAR(value, 2 * 0.6, 1e-6);  // the slope across the ridge turns from 1 to -1
  }
}

// The curve (t, (t - 1)^4 from t = 1 on): its fourth derivative leaps by 24 there. So does that of a line on its
// extrusion, and the third one of the profile of an offset.
TEST_F(Nurbs, HighBreaksHaveTheirSize) {
  const VekKnotVector knots = Knots(4, {0, 1, 2}, {1});
  VekMathSetOfPoints poles(6);
  // X follows the parameters that belong to the control points, which makes it equal to t. The
  // last basis function is the only one with a height, and on the second arc it is (t - 1)^4.
  for (int i = 0; i < 6; ++i) poles[i] = VekMathPoint(knots.ParameterAssociatedToVertexRank(i + 1), i == 5, 0);
  VekCurve* wave = factory->CreateNurbsCurve(knots, 0, poles, nullptr);
  const VekMathDirection upwards(VekMathVector(0, 0, 1));
  VekSurface* wall = factory->CreateTabulatedCylinder(wave, wave->GetLimits(), upwards, 0, 5);
  // The fourth derivative of (t - 1)^4 is 24, reported as order 5. An offset uses the normal and
  // so loses one derivative: at t = 1 the slope is 0, and the leap is 24 times the distance 0.25,
  // that is 6.
  const struct {
    VekCurve* curve;
    int order;
    double value;
  } cases[] = {{wave, 5, 24},
               {factory->CreatePLine(wall->CreateParam(0.2, 3), wall->CreateParam(1.9, 3), wall), 5, 24},
               {VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateProcCurve(
                    new VekProcOffsetTabProfileDef(wave, upwards, 0.25, 0, 0)),
                4, 6}};
  for (const auto& c : cases) {
    VekCrvContAnalysis analysis(c.curve, c.curve->GetLimits());
    // Without the higher order the search would have no reason to look as far as the fourth
    // derivative.
    analysis.SetOrder(5);
    analysis.Run();
    ASSERT_EQ(analysis.GetNumberOfDiscontinuities(), 1) << c.curve->IsA();
    int order;
    VekCrvParam param;
    double value;
    analysis.GetDiscontinuity(0, order, param, value);
    EXPECT_EQ(order, c.order) << c.curve->IsA();
    EXPECT_NEAR(param.GetParam(), 1, 1e-12);
    EXPECT_NEAR(value, c.value, 1e-6);
  }
}

TEST_F(Nurbs, DefectsAreFoundArcByArc) {
  // Cubic Bezier arcs: a cusp inside the first, a null tangent at the end of the second, a third shrunk to a point.
  const double x[][2] = {{0, 0}, {3, 3}, {0, 3}, {3, 0}, {5, 0}, {7, 1}, {7, 1}, {7, 1}, {7, 1}, {7, 1}};
  VekMathSetOfPoints poles(10);
  // On the first arc the steps between poles are (3, 3), (-3, 0) and (3, -3); weighted 1/4, 1/2,
  // 1/4 at the middle they cancel, which puts the cusp at 0.5.
  for (int i = 0; i < 10; ++i) poles[i] = VekMathPoint(x[i][0], x[i][1], 0);
  const VekFrFNurbsMultiForm form(poles, 0, Knots(3, {0, 1, 2, 3}, {3, 3}), 3, 1, nullptr, tolerance);
  VekFrFBezierCrvAnalysis analysis(&form, factory);
  EXPECT_EQ(analysis.Run(), 0);
  // Results start at index 1 of these lists, so a size of 2 means one finding.
  ASSERT_EQ(analysis.GetILParamInnerCusp().Size(), 2);
  EXPECT_NEAR(analysis.GetILParamInnerCusp()[1], 0.5, 1e-3);
  ASSERT_EQ(analysis.GetINumOfDegeneratedArcsOrPatchs().Size(), 1);
  // The arc that shrinks to a point is the third; this list counts arcs from 0.
  EXPECT_EQ(analysis.GetINumOfDegeneratedArcsOrPatchs()[1], 2);
  ASSERT_EQ(analysis.GetINumOfArcsOrPatchsWithNullTangents().Size(), 3);
  EXPECT_EQ(analysis.GetINumOfArcsOrPatchsWithNullTangents()[1], 2);
  EXPECT_EQ(analysis.GetINumOfArcsOrPatchsWithNullTangents()[2], -3);
}

TEST_F(Nurbs, ArcsNearAPointAreThoseWhoseBoxesAre) {
  constexpr int kArcs = 37;
  VekMathSetOfPointsND points(3);
  // A screw line of radius 10 that climbs one unit per point, so 38 points give 37 arcs with boxes
  // spread in all directions.
  for (int i = 0; i <= kArcs; ++i) {
    const double row[] = {10 * std::cos(i), 10 * std::sin(i), 1.0 * i};
    points.AddPoint(row);
  }
  const VekCurve* const curve = factory->CreateSpline(points);
  const VekMathPoint place(6, 3, 20);
  // Reach 0 asks for boxes that hold the place itself, and 100 takes in the whole curve.
  for (const double reach : {0.0, 4.0, 9.0, 100.0})
    for (const auto& [first, last] : {std::pair{1, kArcs}, {5, 20}, {-3, 2}}) {
      std::vector<int> expected, visited;
      // The range may start below the first arc, as -3 does; such numbers are to be skipped, not
      // visited.
      for (int arc = std::max(first, 1); arc <= last; ++arc) {
        VekMathBox box;
        curve->GetArcBox(arc, box);
        if (box.SquareDistanceTo(place) <= reach * reach) expected.push_back(arc);
      }
      curve->VisitArcsNear(place, first, last, reach * reach, [&](int arc) {
        visited.push_back(arc);
        return true;
      });
      // No order of visits is required. An arc visited twice would still fail the comparison.
      std::sort(visited.begin(), visited.end());
      EXPECT_EQ(visited, expected) << reach << " " << first;
    }

  // And near another curve.
  const VekCurve* const other = factory->CreateLine(VekMathPoint(6, 3, -5), VekMathPoint(7, 2, 30));
  const std::pair<const VekCurve*, const VekCurve*> pairs[] = {{curve, other}, {other, curve}, {curve, curve}};
  for (const auto& [first, second] : pairs)
    for (const double reach : {0.0, 4.0}) {
      std::vector<std::pair<int, int>> expected, found;
      for (int i = 3; i <= 30; ++i)
        for (int k = 1; k <= kArcs; ++k) {
          VekMathBox a, b;
          first->GetArcBox(i, a), second->GetArcBox(k, b);
          if (a.SquareDistanceTo(b) <= reach * reach) expected.push_back({i, k});
        }
      // Takes the plain distance, where the visit above takes its square. Ranges such as -1 to 99
      // are cut to the arcs that exist, and the pairs must come sorted by first and then second
      // arc, since they are compared as they stand.
      for (const VekCurve::ArcPair& near : VekCurve::FindArcsNear({first, 3, 30}, {second, -1, 99}, reach))
        found.push_back({near.first, near.second});
      EXPECT_EQ(found, expected) << reach;
    }
}

}  // namespace
