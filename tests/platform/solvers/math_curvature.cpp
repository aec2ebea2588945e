// Curvatures against the closed forms of a torus, in parameters that are skew and of any unit.
#include <gtest/gtest.h>

#include "VekBasicTypes.h"
#include "VekMathCurvature.h"

namespace {

TEST(MathCurvature, PrincipalCurvaturesOfATorus) {
  const double R = 5, r = 2;
  for (const double s : {1e-4, 1.0, 1e4})
    for (const double v : {0.3, 1.9, 3.0}) {
      // Parameters (a, b) are lengths: the ring angle is (a + b / 2) / s, the tube angle b / s.
      const double cu = std::cos(0.7), su = std::sin(0.7), cv = std::cos(v), sv = std::sin(v), w = (R + r * cv) * s;
      const VekMathVector A(-w * su, w * cu, 0), B = VekMathVector(-r * sv * cu, -r * sv * su, r * cv) * s;
      const VekMathVector AA(-w * cu, -w * su, 0), AB = VekMathVector(r * sv * su, -r * sv * cu, 0) * s,
                                                   BB = VekMathVector(-r * cv * cu, -r * cv * su, -r * sv) * s;
      const VekMathVector Su = A / s, Sv = (A * 0.5 + B) / s, Suu = AA / (s * s), Suv = (AA * 0.5 + AB) / (s * s),
                          Svv = (AA * 0.25 + AB + BB) / (s * s);
      // The normal Su x Sv points outwards, away from the tube: both bends are negative on the outer side.
      const double tube = -1 / (r * s), ring = -cv / w;
      double k1, k2, k;
      VekMathDirection2D d1, d2;
      ASSERT_EQ(ComputePrincipalCurvatures(Su, Sv, Suu, Suv, Svv, k1, d1, k2, d2), S_OK);
      EXPECT_NEAR(k1 * s, ring * s, 1e-12);
      EXPECT_NEAR(k2 * s, tube * s, 1e-12);
      EXPECT_NEAR(GaussianCurvature(Su, Sv, Suu, Suv, Svv) * s * s, tube * ring * s * s, 1e-12);
      EXPECT_NEAR(MeanCurvature(Su, Sv, Suu, Suv, Svv) * s, 0.5 * (tube + ring) * s, 1e-12);
      ASSERT_EQ(NormalCurvature(Su, Sv, Suu, Suv, Svv, d2, k), S_OK);
      EXPECT_NEAR(k * s, tube * s, 1e-12);
      EXPECT_NEAR(d1.GetY(), 0, 1e-12);  // the ring runs along the first parameter
      EXPECT_NEAR((Su * d1[0] + Sv * d1[1]) * (Su * d2[0] + Sv * d2[1]), 0, 1e-12);
    }
}

// Of an upright cylinder: rounding leaves a mixed term of either sign.
TEST(MathCurvature, DirectionsAreNotTurnedOverByRounding) {
  const VekMathVector Su(1, 0, 0), Sv(0, 1, 0), up(0, 0, 1);
  for (const double rounding : {-1e-17, 0., 1e-17}) {
    double k1, k2;
    VekMathDirection2D d1, d2;
    ASSERT_EQ(ComputePrincipalCurvatures(Su, Sv, up * -0.1, up * rounding, VekMathVector(), k1, d1, k2, d2), S_OK);
    EXPECT_NEAR(d1[1], 1, 1e-12) << rounding;
    EXPECT_NEAR(d2[0], -1, 1e-12) << rounding;
  }
}

TEST(MathCurvature, UmbilicsAndSingularPointsAreOrdinary) {
  const VekMathVector Su(2, 0, 0), Sv(1, 1, 0), up(0, 0, 1);
  double k1, k2;
  VekMathDirection2D d1(0, 1), d2;
  // z = (x^2 + y^2) / 2 over skew parameters: bends towards the normal, equally in all directions.
  ASSERT_EQ(ComputePrincipalCurvatures(Su, Sv, up * 4, up * 2, up * 2, k1, d1, k2, d2), S_OK);
  EXPECT_TRUE(k1 == 1 && k2 == 1 && d1[0] == 1);
  EXPECT_NEAR(Su * (Su * d2[0] + Sv * d2[1]), 0, 1e-15);
  // A plane whose parameters run unevenly: no direction is more curved than another.
  const VekMathVector tilt(0.1, 0.2, 0.3), aside(0.3, -1, 0.7);
  for (const double f : {0.1, 0.3, 0.7, 1.1}) {
    const VekMathVector Suu = tilt + aside * f, Suv = aside - tilt * f;
    ASSERT_EQ(ComputePrincipalCurvatures(tilt, aside, Suu, Suv, tilt * f, k1, d1, k2, d2), S_OK);
    EXPECT_LT(std::fabs(k1) + std::fabs(k2), 1e-14);
    EXPECT_EQ(d1[0], 1);
  }
  ASSERT_EQ(ComputePrincipalCurvatures(Su, Su * 3, up, up, up, k1, d1, k2, d2), E_FAIL);
  EXPECT_TRUE(k1 == 0 && k2 == 0 && d1[0] == 1);
  const VekMathVector nothing(1e-15, -3e-15, 2e-15);  // as computed at a pole
  EXPECT_FALSE(IsARegularParam(nothing, Sv) || IsARegularParam(Su, nothing));

  VekMathVector T, N;
  EXPECT_EQ(ComputeFrenetBasis(Su, VekMathVector(1e6, 1, 0), T, N, 1e-12, 1), 1);
  EXPECT_NEAR(T * N, 0, 1e-15);
  EXPECT_EQ(N[1], 1);
  EXPECT_EQ(ComputeFrenetBasis(Su, Su, T, N, 1e-12, 1), 0);
}

}  // namespace
