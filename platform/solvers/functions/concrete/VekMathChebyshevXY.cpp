/*
 * Approximates a function on a rectangle by a polynomial in powers of the distance from its
 * middle. It samples a grid of Chebyshev zeros, transforms the table along y and then x into
 * Chebyshev coefficients, and drops high degrees that the tolerance allows. What remains is
 * converted to powers and rescaled from [-1, 1] to the real widths. Entry (i, j) stands at i * ny
 * + j until the table is compacted, so the stride selects a row or a column.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathConstants.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathPolynomXY.h"

namespace {

// Values at the zeros of a Chebyshev polynomial to coefficients, along one line of a table.
void Transform(int n, double* values, int stride, const std::vector<double>& cosines) {
  // A separate result is needed because every coefficient reads all n old values.
  std::vector<double> result(n);
  for (int k = 0; k < n; ++k) {
    double sum = 0.0;
    for (int i = 0; i < n; ++i) sum += values[i * stride] * cosines[k * n + i];
    // The constant term is the plain mean of the values; the others weigh twice as much.
    result[k] = sum * (k == 0 ? 1.0 : 2.0) / n;
  }
  for (int k = 0; k < n; ++k) values[k * stride] = result[k];
}

// Row k holds the polynomial of degree k at the n zeros, computed once and shared by all lines of
// the table.
std::vector<double> Cosines(int n) {
  std::vector<double> result(n * n);
  for (int k = 0; k < n; ++k)
    for (int i = 0; i < n; ++i) result[k * n + i] = std::cos(VekPI * k * (i + 0.5) / n);
  return result;
}

// From Chebyshev polynomials to powers, along one line of n + 1 coefficients.
void ToPowers(int n, double* c, int stride) {
  // By Clenshaw's recurrence on polynomials: b = 2 u b1 - b2 + c.
  std::vector<double> b1(n + 2, 0.0), b2(n + 2, 0.0), b(n + 2, 0.0);
  // Coefficients 0, 0, 1 give b = 1, then 2u, and the closing step below makes 2u^2 - 1.
  for (int k = n; k > 0; --k) {
    for (int i = 0; i <= n; ++i) b[i] = (i > 0 ? 2.0 * b1[i - 1] : 0.0) - b2[i];
    b[0] += c[k * stride];
    b2 = b1, b1 = b;
  }
  // The closing step multiplies by u, not 2u, and adds the constant coefficient.
  for (int i = n; i >= 0; --i) b[i] = (i > 0 ? b1[i - 1] : 0.0) - b2[i];
  b[0] += c[0];
  for (int i = 0; i <= n; ++i) c[i * stride] = b[i];
}

}  // namespace

VekMathFunctionXY* VekMathFunctionXY::ChebyshevApproximation(const VekMathInterval& x, const VekMathInterval& y,
                                                             int degreeX, int degreeY, double tolerance) const {
  // Limits the degree to 0 to 60 per variable, so there is at least one sample.
  const int nx = std::clamp(degreeX, 0, 60) + 1, ny = std::clamp(degreeY, 0, 60) + 1;
  std::vector<double> px(nx), py(ny), c(nx * ny);
  const double halfX = 0.5 * x.Length(), halfY = 0.5 * y.Length(), middleX = x.Middle(), middleY = y.Middle();
  for (int i = 0; i < nx; ++i) px[i] = middleX + halfX * std::cos(VekPI * (i + 0.5) / nx);
  for (int j = 0; j < ny; ++j) py[j] = middleY + halfY * std::cos(VekPI * (j + 0.5) / ny);
  EvalGrid(nx, px.data(), ny, py.data(), 1, c.data(), nullptr, nullptr, nullptr, nullptr, nullptr);
  const std::vector<double> cosinesX = Cosines(nx), cosinesY = Cosines(ny);
  for (int i = 0; i < nx; ++i) Transform(ny, c.data() + i * ny, 1, cosinesY);
  for (int j = 0; j < ny; ++j) Transform(nx, c.data() + j, ny, cosinesX);

  // No Chebyshev polynomial exceeds 1, so whole rows and columns go as long as their sum stays below the tolerance.
  int n = nx - 1, m = ny - 1;
  // Total of what was removed so far. The tolerance bounds this sum, not the error of the
  // interpolation itself. With tolerance 0.001, rows of 0.0004 and 0.0005 may go, but another
  // 0.0002 may not.
  double dropped = 0.0;
  for (;;) {
    double row = 0.0, column = 0.0;
    for (int j = 0; j <= m; ++j) row += std::fabs(c[n * ny + j]);
    for (int i = 0; i <= n; ++i) column += std::fabs(c[i * ny + m]);
    if (n > 0 && (row <= column || m == 0) && dropped + row <= tolerance)
      dropped += row, --n;
    else if (m > 0 && dropped + column <= tolerance)
      dropped += column, --m;
    else if (n > 0 && dropped + row <= tolerance)
      dropped += row, --n;
    else
      break;
  }
  std::vector<double> powers((n + 1) * (m + 1));
  // Packs the kept corner to a row length of m + 1, the stride used from here on.
  for (int i = 0; i <= n; ++i) std::copy_n(c.data() + i * ny, m + 1, powers.data() + i * (m + 1));
  for (int i = 0; i <= n; ++i) ToPowers(m, powers.data() + i * (m + 1), 1);
  for (int j = 0; j <= m; ++j) ToPowers(n, powers.data() + j, m + 1);
  double scaleX = 1.0;
  // Power i of (x - middleX) / halfX needs a division by halfX^i. A width of zero keeps the
  // constant term and clears the higher ones instead of dividing by zero.
  for (int i = 0; i <= n; ++i, scaleX = halfX != 0.0 ? scaleX / halfX : 0.0) {
    double scale = scaleX;
    for (int j = 0; j <= m; ++j, scale = halfY != 0.0 ? scale / halfY : 0.0) powers[i * (m + 1) + j] *= scale;
  }
  return new VekMathPolynomXY(n, m, powers.data(), middleX, middleY);
}
