#include "VekMathCurvature.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekBasicTypes.h"

int ComputeFrenetBasis(const VekMathVector& d1, const VekMathVector& d2, VekMathVector& T, VekMathVector& N,
                       double squareTol, double squareUnit) {
  const double smallest = squareTol * squareUnit;
  if (!(d1.SquareNorm() > smallest)) return 0;
  const VekMathVector tangent = d1 / d1.Norm();
  VekMathVector normal = d2 - tangent * (d2 * tangent);
  normal -= tangent * (normal * tangent);  // what rounding left of a long tangential part
  if (!(normal.SquareNorm() > smallest)) return 0;
  T = tangent;
  N = normal / normal.Norm();
  return 1;
}

void FirstFundamentalForm(const VekMathVector& Su, const VekMathVector& Sv, double& E, double& F, double& G) {
  E = Su * Su;
  F = Su * Sv;
  G = Sv * Sv;
}

int IsARegularParam(const VekMathVector& Su, const VekMathVector& Sv) {
  constexpr double kSquareSine = VekMathVector::kParallelSine * VekMathVector::kParallelSine;
  // A tangent so much shorter than the other one is the rounding error of a null vector, as at poles of NURBS.
  constexpr double kSquareNoise = 1e-16;
  const double su = Su.SquareNorm(), sv = Sv.SquareNorm(), longest = std::max(su, sv);
  return (Su ^ Sv).SquareNorm() > std::max(kSquareSine * su * sv, kSquareNoise * longest * longest);
}

int SecondFundamentalForm(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                          const VekMathVector& Suv, const VekMathVector& Svv, double& L, double& M, double& N) {
  if (!IsARegularParam(Su, Sv)) return E_FAIL;
  VekMathVector normal = Su ^ Sv;
  normal /= normal.Norm();
  L = Suu * normal;
  M = Suv * normal;
  N = Svv * normal;
  return S_OK;
}

namespace {

// The second form in the orthonormal frame (Su / |Su|, the direction across it): a symmetric matrix whose eigenvalues
// are the principal curvatures, free of the units and of the skewness of the parameters.
struct ShapeOperator {
  ShapeOperator(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu, const VekMathVector& Suv,
                const VekMathVector& Svv) {
    double L, M, N;
    isRegular = SecondFundamentalForm(Su, Sv, Suu, Suv, Svv, L, M, N) == S_OK;
    if (!isRegular) return;
    alongU = 1 / Su.Norm();
    skew = Su * Sv * alongU * alongU;  // Sv - skew Su is orthogonal to Su
    acrossU = Su.Norm() / (Su ^ Sv).Norm();
    a = L * alongU * alongU;
    b = (M - skew * L) * alongU * acrossU;
    d = (N - 2 * skew * M + skew * skew * L) * acrossU * acrossU;
    constexpr double kRounding = 8 * std::numeric_limits<double>::epsilon();
    noise =
        kRounding * (Suu.Norm() * alongU * alongU + (Suv.Norm() + std::fabs(skew) * Suu.Norm()) * alongU * acrossU +
                     (Svv.Norm() + 2 * std::fabs(skew) * Suv.Norm() + skew * skew * Suu.Norm()) * acrossU * acrossU);
  }
  // The parameter direction of x times the first and y times the second direction of the frame.
  VekMathDirection2D Direction(double x, double y) const {
    return VekMathDirection2D(x * alongU - y * skew * acrossU, y * acrossU);
  }

  bool isRegular;
  double a = 0, b = 0, d = 0;
  double alongU = 0, skew = 0, acrossU = 0;
  double noise = 0;  // the rounding error of a, b and d: second derivatives may run almost wholly along the surface
};

}  // namespace

double GaussianCurvature(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                         const VekMathVector& Suv, const VekMathVector& Svv) {
  const ShapeOperator shape(Su, Sv, Suu, Suv, Svv);
  return shape.a * shape.d - shape.b * shape.b;
}

double MeanCurvature(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                     const VekMathVector& Suv, const VekMathVector& Svv) {
  const ShapeOperator shape(Su, Sv, Suu, Suv, Svv);
  return 0.5 * (shape.a + shape.d);
}

int ComputePrincipalCurvatures(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                               const VekMathVector& Suv, const VekMathVector& Svv, double& k1, VekMathDirection2D& dir1,
                               double& k2, VekMathDirection2D& dir2) {
  constexpr double kUmbilic = 1e-12;  // a smaller relative difference of the curvatures is rounding error too
  k1 = k2 = 0;
  const ShapeOperator shape(Su, Sv, Suu, Suv, Svv);
  if (!shape.isRegular) return E_FAIL;
  const double mean = 0.5 * (shape.a + shape.d), half = 0.5 * (shape.a - shape.d), root = std::hypot(half, shape.b);
  k1 = mean + root;
  k2 = mean - root;
  double x = 1, y = 0;
  if (root > std::max(shape.noise, kUmbilic * std::max(std::fabs(shape.a), std::fabs(shape.d)))) {
    // The eigenvector of k1, from the row without cancellation.
    x = half >= 0 ? half + root : shape.b;
    y = half >= 0 ? shape.b : root - half;
    // Both senses are as good; rounding must not choose between them where x vanishes.
    const double small = VekMathVector::kParallelSine * std::hypot(x, y);
    if (x < -small || (x <= small && y < 0)) x = -x, y = -y;
  }
  dir1 = shape.Direction(x, y);
  dir2 = shape.Direction(-y, x);
  return S_OK;
}

int NormalCurvature(const VekMathVector& Su, const VekMathVector& Sv, const VekMathVector& Suu,
                    const VekMathVector& Suv, const VekMathVector& Svv, const VekMathVector2D& direction, double& k) {
  k = 0;
  double L, M, N;
  if (direction.Norm() == 0 || SecondFundamentalForm(Su, Sv, Suu, Suv, Svv, L, M, N) != S_OK) return E_FAIL;
  const double u = direction[0], v = direction[1];
  k = (L * u * u + 2 * M * u * v + N * v * v) / (Su * u + Sv * v).SquareNorm();
  return S_OK;
}
