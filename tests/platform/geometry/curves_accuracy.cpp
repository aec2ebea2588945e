// Values and derivatives against closed forms and the recursion of B-splines, both in extended precision.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "MakeKnots.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekHelix.h"
#include "VekHyperbola.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"

namespace {

using Long = long double;

// One coordinate of a B-spline and its derivatives by de Boor's recursion on an arc's own control points.
void EvalLong(const std::vector<double>& knots, int degree, int span, std::vector<Long> poles, Long t,
              Long derivatives[4]) {
  // poles comes in by value because each pass overwrites it: a pass evaluates at degree p, then
  // turns the points into those of the next derivative, which are one fewer. With degree 1, orders
  // 2 and 3 have p < 0 and stay zero.
  for (int order = 0; order < 4; ++order) {
    const int p = degree - order;
    derivatives[order] = 0;
    if (p < 0) continue;
    std::vector<Long> d(poles.begin() + span - degree, poles.begin() + span - degree + p + 1);
    for (int r = 1; r <= p; ++r)
      for (int j = p; j >= r; --j) {
        // As r <= j <= p, low stands at index span or before it and high at span + 1 or after it.
        // The divisor therefore covers the arc's own span and is not zero while that span has a
        // length.
        const Long low = knots[span - p + j], high = knots[span + 1 + j - r], a = (t - low) / (high - low);
        d[j] = (1 - a) * d[j - 1] + a * d[j];
      }
    derivatives[order] = d[p];
    // Control points of the next derivative, counted from the same place.
    for (int i = span - degree; i < span - degree + p; ++i)
      poles[i] = p * (poles[i + 1] - poles[i]) / (Long(knots[i + degree + 1]) - Long(knots[i + order + 1]));
  }
}

struct Case {
  int degree;
  bool isRational;
  double offset;  // of the control points from the origin
};

class NurbsAccuracy : public testing::TestWithParam<Case> {};

// Each case builds one curve of four arcs and holds both EvalArc and the functions from
// GetArcEquation against EvalLong.
TEST_P(NurbsAccuracy, StaysNearTheRoundingOfTheControlPolygon) {
  const auto [degree, isRational, offset] = GetParam();
  VekGeoFactory* factory = VekCreateOzmContainer();
  const double distinct[] = {-1, 0, 0.3, 2, 50};
  // The inner knots run from a simple one to one of full multiplicity, where the curve need only
  // be continuous. For degree 3 the flat knots are -1 four times, 0 once, 0.3 twice, 2 three times
  // and 50 four times: 14 knots, hence 10 control points.
  const int multiplicities[] = {degree + 1, 1, std::min(2, degree), degree, degree + 1};
  VekKnotVector knots(degree);
  knots.SetNonUniformKnotVector(degree, 5, distinct, multiplicities);
  const int n = knots.GetNumberOfControlPoints();
  std::mt19937 random(degree);
  std::uniform_real_distribution<> uniform(-1, 1);
  VekMathSetOfPoints poles(n);
  std::vector<double> weights;
  std::vector<Long> columns[4];
  for (int i = 0; i < n; ++i) {
    poles[i] = VekMathPoint(offset + uniform(random), uniform(random), offset - 10 * uniform(random));
    weights.push_back(isRational ? 1.5 + uniform(random) : 1);
    // The recursion is linear, so it runs on the products of weight and coordinate, with the
    // weights as a fourth column, and the division comes last. The products are formed in Long to
    // keep the reference free of double rounding.
    for (int c = 0; c < 3; ++c) columns[c].push_back(Long(weights[i]) * poles[i][c]);
    columns[3].push_back(weights[i]);
  }
  const VekCurve* curve = factory->CreateNurbsCurve(knots, isRational, poles, isRational ? weights.data() : nullptr);
  const std::vector<double> flat = knots.GetFlatKnots();
  // Exceeds every coordinate of the control points, as z reaches at most offset + 10.
  const double size = offset + 11;
  for (int arc = 1; arc <= 4; ++arc) {
    const double start = distinct[arc - 1], length = distinct[arc] - start;
    // The last knot equal to start opens the span, so repeated knots never give an empty one. For
    // degree 3 and start 0.3, upper_bound finds index 7 and span is 6.
    const int span = static_cast<int>(std::upper_bound(flat.begin(), flat.end(), start) - flat.begin()) - 1;
    const VekMathFunctionX* f[3];
    curve->GetArcEquation(arc, f[0], f[1], f[2]);
    // EvalLong keeps the span of this arc even at i = 16, so at a knot its derivatives are those
    // from the left.
    for (int i = 0; i <= 16; ++i) {
      const double local = length * i / 16;
      double rows[12];
      curve->EvalArc(arc, &local, 1, VekCrvEvalCommand::EvalUpToThirdDerivative, rows);
      Long w[4];
      EvalLong(flat, degree, span, columns[3], Long(start) + local, w);
      for (int c = 0; c < 3; ++c) {
        Long a[4], r[4];
        EvalLong(flat, degree, span, columns[c], Long(start) + local, a);
        // With a = w * r differentiated by the product rule, each order is solved for the highest
        // derivative of r. It needs the lower ones, so the four lines must stay in this order.
        r[0] = a[0] / w[0];
        r[1] = (a[1] - w[1] * r[0]) / w[0];
        r[2] = (a[2] - 2 * w[1] * r[1] - w[2] * r[0]) / w[0];
        r[3] = (a[3] - 3 * w[1] * r[2] - 3 * w[2] * r[1] - w[3] * r[0]) / w[0];
        // The bound grows with the order, since each differentiation multiplies differences of
        // control points by about degree / length. For degree 3 without weights or offset it
        // starts at 4e-16 * 3 * 11 = 1.3e-14, and on the first arc, of length 1, each order
        // multiplies it by 6.
        double allowed = (isRational ? 5 : 1) * 4e-16 * degree * size;
        EXPECT_NEAR(f[c]->Eval(local), static_cast<double>(r[0]), allowed + 1e-8) << "function of arc " << arc;
        for (int o = 0; o < 4; ++o, allowed *= (isRational ? 4 : 2) * degree / length)
          EXPECT_NEAR(rows[3 * o + c], static_cast<double>(r[o]), allowed)
              << "order " << o << " arc " << arc << " " << i;
      }
    }
  }
  VekCloseOzmContainer(factory);
}

INSTANTIATE_TEST_SUITE_P(Degrees, NurbsAccuracy,
                         testing::Values(Case{1, false, 0}, Case{3, false, 0}, Case{3, false, 1e5}, Case{3, true, 0},
                                         Case{5, false, 0}, Case{7, true, 10}, Case{9, false, 0}, Case{12, false, 0},
                                         Case{20, false, 0}, Case{30, true, 1e5}));

// What a weight leaves of a coordinate far from the origin must not be lost: the curve begins at its first point.
TEST(NurbsFarAway, SmallWeightsLoseNoDigits) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  for (const int degree : {2, 5, 9}) {
    VekMathSetOfPoints poles(degree + 1);
    std::vector<double> weights(static_cast<size_t>(degree) + 1, 1e3);
    // Products with the large weights reach about 1e3 * 9e5 = 9e8, where doubles lie about 1e-7
    // apart. Such an error divided by 1e-3 would move the start by about 1e-4, far beyond what is
    // allowed below.
    weights[0] = 1e-3;
    for (int i = 0; i <= degree; ++i) poles[i] = VekMathPoint(9e5 + 10 * i, i % 2 * 7, 3);
    const VekCurve* const curve = factory->CreateNurbsCurve(MakeKnots(degree, {0, 100}), 1, poles, weights.data());
    EXPECT_LT(curve->EvalPoint(curve->GetStartLimit()).DistanceTo(poles[0]), 1e-7) << degree;
    const VekMathFunctionX* f[3];
    curve->GetEquation(f[0], f[1], f[2]);
    EXPECT_NEAR(f[0]->Eval(0), poles[0][0], 1e-9) << degree;
  }
  VekCloseOzmContainer(factory);
}

// A search far from the origin may not need more cells than one beside it.
TEST(NurbsFarAway, EnclosuresOfQuotientsStayClose) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const auto getRange = [&](double away) {
    VekMathSetOfPoints poles(4);
    for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(away + 10 * i, i % 2 * 7, 3);
    constexpr double kWeights[] = {1, 2, 0.5, 1};
    const VekCurve* const curve = factory->CreateNurbsCurve(MakeKnots(3, {0, 30}), 1, poles, kWeights);
    const VekMathFunctionX* f[3];
    curve->GetEquation(f[0], f[1], f[2]);
    // Moving the curve along x leaves its derivative as it is, so a wider interval at 1e5 can only
    // come from the way the quotient is enclosed.
    return f[0]->EvalFirstDeriv(VekMathInterval(10, 12)).Length();
  };
  EXPECT_LT(getRange(1e5), 1.1 * getRange(0));
  VekCloseOzmContainer(factory);
}

TEST(ConicAccuracy, IsThatOfTheClosedForm) {
  VekGeoFactory* factory = VekCreateOzmContainer();
  const double a = 3, b = 1.7, pitch = 0.9;
  // The closed forms of ellipse and hyperbola below divide the parameter by hypot(a, b), about
  // 3.448, to get the angle, whereas circle and helix divide by the radius a.
  const Long unit = std::hypot(Long(a), Long(b));
  const VekMathPlane plane;
  struct {
    VekCurve* curve;
    std::function<Long(Long t, int c)> point;
  } cases[] = {
      {factory->CreateCircle(a, plane),
       [&](Long t, int c) { return c == 2 ? 0 : a * (c ? std::sin(t / a) : std::cos(t / a)); }},
      {factory->CreateEllipse(a, b, plane, 0, 6),
       [&](Long t, int c) { return c == 2 ? 0
                                   : c    ? b * std::sin(t / unit)
                                          : a * std::cos(t / unit); }},
      {factory->CreateHyperbola(a, b, plane, -1, 2),
       [&](Long t, int c) { return c == 2 ? 0
                                   : c    ? b * std::sinh(t / unit)
                                          : a * std::cosh(t / unit); }},
      {factory->CreateHelix(VekMathAxis(), VekMathPoint(a, 0, 0), pitch, 0, 20),
       [&](Long t, int c) {
         // One turn takes 2 PI * a of the parameter, about 18.85, and rises by pitch. The constant
         // is written out in Long because one of double precision would spoil the reference.
         return c == 2 ? pitch * t / (a * 2 * 3.14159265358979323846264L) : a * (c ? std::sin(t / a) : std::cos(t / a));
       }},
  };
  for (const auto& test : cases)
    for (int i = 0; i <= 30; ++i) {
      VekCrvParam param;
      param.SetParam(i / 30., test.curve->GetLimits());
      const VekMathPoint point = test.curve->EvalPoint(param);
      // The closed form takes the parameter read back from param, not i / 30., so both sides start
      // from the same rounded number. The bound grows with the parameter because its rounding does
      // too.
      for (int c = 0; c < 3; ++c)
        EXPECT_NEAR(point[c], static_cast<double>(test.point(param.GetParam(), c)),
                    2e-15 * (1 + std::fabs(param.GetParam())))
            << test.curve->IsA() << " " << i;
    }
  VekCloseOzmContainer(factory);
}

// Searches stand on the enclosures of arcs: nothing of an arc lies outside, and nothing is given away.
TEST(ConicAccuracy, EnclosuresEndWhereTheArcDoes) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const VekMathPlane plane(VekMathPoint(4, -7, 1), VekMathVector(0.6, 0, 0.8), VekMathVector(0, 1, 0));
  for (const VekCurve* const curve : {static_cast<VekCurve*>(factory->CreateCircle(3, plane)),
                                      static_cast<VekCurve*>(factory->CreateEllipse(3, 1.7, plane, 0, 6))})
    for (const double from : {0.0, 0.7, 5.5, -8.0})
      for (const double width : {0.01, 2.0, 6.0, 9.5, 25.0}) {
        // The width 25 exceeds a full period of either curve, 18.85 for the circle and about 21.67
        // for the ellipse, so the enclosure must then hold whole oscillations. Starts such as -8
        // lie before the ellipse's own limits.
        VekMathInterval images[18];
        curve->EvalInterval(1, from, from + width, 63, images);
        constexpr int kSteps = 1000;
        double low[18], high[18], rows[18];
        std::fill(low, low + 18, HUGE_VAL), std::fill(high, high + 18, -HUGE_VAL);
        for (int i = 0; i <= kSteps; ++i) {
          curve->EvalLocal(1, from + i * width / kSteps, 63, rows);
          for (int k = 0; k < 18; ++k) low[k] = std::min(low[k], rows[k]), high[k] = std::max(high[k], rows[k]);
        }
        // Samples can pass an extremum by an amount that shrinks with the square of the step:
        // width 2 allows 3 * 4 / 1e6 = 1.2e-5. Containment below gets only the rounding, while
        // tightness gets this larger allowance.
        const double rounding = 1e-14, missed = rounding + 3 * width * width / (kSteps * kSteps);  // between steps
        for (int k = 0; k < 18; ++k) {
          EXPECT_LE(images[k].GetMin(), low[k] + rounding) << k << " from " << from << " over " << width;
          EXPECT_GE(images[k].GetMax(), high[k] - rounding) << k << " from " << from << " over " << width;
          EXPECT_GE(images[k].GetMin(), low[k] - missed) << k << " from " << from << " over " << width;
          EXPECT_LE(images[k].GetMax(), high[k] + missed) << k << " from " << from << " over " << width;
        }
      }
  VekCloseOzmContainer(factory);
}

}  // namespace
