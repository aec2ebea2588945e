// Fourth derivatives of surfaces, twice in u and twice in v.
#include <gtest/gtest.h>

#include <cmath>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPolynomXY.h"
#include "VekNurbsSurface.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/curve_tools/VekComputeDu2Dv2.h"

TEST(SurfaceDerivatives, TwiceInEachDirection) {
  TestModel m;
  // z = 100 u^2 v^2 on [0, 1] x [0, 1].
  const VekKnotVector knots = MakeKnots(2, {0, 1});
  // With one arc of degree 2 the last basis function in each direction is the square of the
  // parameter. Only the last pole is raised, to 100, which gives z = 100 u^2 v^2. Evenly spaced x
  // and y stay linear, so they add nothing to the fourth derivative, and z gives 100 * 2 * 2 = 400
  // everywhere.
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(i * 50, j * 50, i == 2 && j == 2 ? 100 : 0);
  double weights[9] = {1, 1, 1, 1, 1, 1, 1, 1, 1};
  const double u = 0.4, v = 0.7;
  VekMathVector d;

  VekSurface* const polynomial = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurParam at = polynomial->CreateParam(u, v);
  VekComputeDu2Dv2(polynomial, &at, d, 0, 0);
  EXPECT_LT((d - VekMathVector(0, 0, 400)).Norm(), 1e-9);

  // The weight 2 of the raised pole turns the denominator into 1 + s and the numerator of z into
  // 200 s.
  weights[8] = 2;
  VekSurface* const rational = m.factory->CreateNurbsSurface(knots, knots, 1, poles, weights);
  at = rational->CreateParam(u, v);
  VekComputeDu2Dv2(m.newest, rational, &at, d, 1, 1);
  // z = 200 s / (1 + s) with s = u^2 v^2: differentiated term by term as a series.
  double series = 0;
  // The term of order k holds (u v)^(2k). Differentiating twice in u gives the factor 2k(2k - 1),
  // and twice in v gives it again, hence the square. With u v = 0.28 the terms vanish long before
  // k = 60.
  for (int k = 1; k < 60; ++k)
    series -= std::pow(-1, k) * 200 * std::pow(2 * k * (2 * k - 1), 2) * std::pow(u * v, 2 * k - 2);
  EXPECT_NEAR(d[2], series, 1e-9 * std::fabs(series));

  VekSurface* const torus = m.factory->CreateTorus(VekMathAxis(), 30, 0, Vek2PI, 10, 0, Vek2PI);
  const VekSurParam low = torus->GetLimits().GetLow();
  const double h = 0.01;
  VekMathVector uu[3], uv, vv;
  // Three second derivatives in u at places h apart in v. Their second difference, divided by h^2,
  // stands for the fourth derivative at the middle one, where k is 1.
  for (int k = 0; k < 3; ++k) {
    at = torus->CreateParam(low.GetParamU() + 7, low.GetParamV() + 5 + (k - 1) * h);
    torus->EvalSecondDeriv(at, uu[k], uv, vv);
    if (k == 1) VekComputeDu2Dv2(torus, &at, d, 0, 0);
  }
  const VekMathVector expected = (uu[0] + uu[2] - uu[1] * 2) * (1 / (h * h));
  // Makes sure that the relative comparison below is not one with nearly nothing.
  EXPECT_GT(expected.Norm(), 1e-5);
  EXPECT_LT((d - expected).Norm(), 1e-5 * expected.Norm());

  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekComputeDu2Dv2(tube, nullptr, d, 0, 0);  // zero everywhere
  EXPECT_EQ(d.Norm(), 0);
}

TEST(SurfaceDerivatives, OfAFunctionByDifferences) {
  // The coefficients are ordered by powers of x, then of y. Only the terms with x^2 y^2 and x^3
  // y^2 survive two derivatives each way: 9 * 4 = 36 and 12 x.
  const double c[12] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 0, 1};  // ... + 9 x^2 y^2 + x^3 y^2
  const VekMathPolynomXY f(3, 2, c, 0, 0);
  const double x = 2, y = 3;
  for (const double scale : {1., 100.}) {
    TestModel m(scale);
    for (const int a : {0, 1, -1}) {
      double result;
      // With a not 0 the result belongs to a place moved by 1e-4 * scale. At scale 100 and a = 1
      // that is 36 + 12 * 2.01 = 60.12. A shift in y leaves no trace, as y enters no higher than
      // squared.
      VekComputeGenDu2Dv2(m.newest, &f, &x, &y, result, a, a, m.factory->GetToleranceObject());
      EXPECT_NEAR(result, 36 + 12 * (x + a * 1e-4 * scale), 1e-4);
    }
  }
}
