/*
 * Interpolates a function over the unit square by a bicubic spline surface. The function is
 * sampled at the means of three knots in both directions, and the inverted basis matrices turn the
 * samples into poles, first along u, then along v. Only the final knots are stretched to width and
 * height. Both n and m must be at least 4, because n - 3 and m - 3 are divisors.
 */
#include "SplineSurface.h"

#include <cmath>
#include <vector>

#include "MakeKnots.h"
#include "VekGeoFactory.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"

namespace {
// Cubic splines with n poles over [0, 1]: the matrix of the basis at the means of three knots, inverted.
struct Basis {
  explicit Basis(int n) : n(n), knots(n + 4), places(n) {
    // With n = 5 the knots are 0 0 0 0 0.5 1 1 1 1.
    for (int i = 0; i < n + 4; ++i) knots[i] = std::min(1., std::max(0., (i - 3.) / (n - 3.)));
    std::vector<std::vector<double>> a(n, std::vector<double>(2 * n, 0.));
    for (int i = 0; i < n; ++i) {
      places[i] = (knots[i + 1] + knots[i + 2] + knots[i + 3]) / 3;
      for (int j = 0; j < n; ++j) a[i][j] = Eval(j, 3, places[i]);
      // The right half starts as the identity; elimination turns it into the inverse, up to the
      // pivots divided out below.
      a[i][n + i] = 1;
    }
    // The matrix of B-splines at these places is totally positive, so no rows need to be
    // exchanged.
    for (int i = 0; i < n; ++i)
      for (int k = 0; k < n; ++k) {
        if (k == i) continue;
        const double f = a[k][i] / a[i][i];
        for (int j = i; j < 2 * n; ++j) a[k][j] -= f * a[i][j];
      }
    for (int i = 0; i < n; ++i) {
      inverse.emplace_back();
      for (int j = 0; j < n; ++j) inverse[i].push_back(a[i][n + j] / a[i][i]);
    }
  }
  double Eval(int i, int degree, double t) const {
    // The last span that is not empty also takes t = 1; otherwise the whole basis would be 0
    // there.
    if (degree == 0) return (t >= knots[i] && t < knots[i + 1]) || (t == 1 && knots[i] < 1 && knots[i + 1] == 1);
    const double a = knots[i + degree] - knots[i], b = knots[i + degree + 1] - knots[i + 1];
    return (a > 0 ? (t - knots[i]) / a * Eval(i, degree - 1, t) : 0) +
           (b > 0 ? (knots[i + degree + 1] - t) / b * Eval(i + 1, degree - 1, t) : 0);
  }
  int n;
  std::vector<double> knots, places;
  std::vector<std::vector<double>> inverse;
};
}  // namespace

VekNurbsSurface* MakeSplineSurface(VekGeoFactory* factory, const std::function<VekMathPoint(double, double)>& f,
                                   double width, double height, int n, int m) {
  const Basis u(n), v(m);
  std::vector<VekMathVector> values(static_cast<size_t>(n) * m), half(values.size());
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j) values[i * m + j] = VekMathVector(VekMathPoint(), f(u.places[i], v.places[j]));
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j)
      for (int k = 0; k < n; ++k) half[i * m + j] += values[k * m + j] * u.inverse[i][k];
  VekMathGridOfPoints poles(n, m);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j) {
      VekMathVector sum;
      for (int k = 0; k < m; ++k) sum += half[i * m + k] * v.inverse[j][k];
      poles(i, j) = VekMathPoint() + sum;
    }
  std::vector<double> knotsU, knotsV;
  // Each knot once, without the repeated ends: n = 5 and width 10 give 0, 5, 10.
  for (int i = 0; i <= n - 3; ++i) knotsU.push_back(width * i / (n - 3));
  for (int j = 0; j <= m - 3; ++j) knotsV.push_back(height * j / (m - 3));
  return factory->CreateNurbsSurface(MakeKnots(3, knotsU), MakeKnots(3, knotsV), 0, poles, nullptr);
}
