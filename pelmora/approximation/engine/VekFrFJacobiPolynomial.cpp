/*
 * Builds a polynomial on -1 to 1, as coefficients of the powers of t, from end data and samples at
 * Gauss points. HermiteCoefficients must run first: it writes the part fixed by the ends, which
 * AddResidual reads back, subtracts from the samples and completes with higher members in the same
 * array. Points and Hermite matrices are built once and shared by all instances.
 */
#include "VekFrFJacobiPolynomial.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VekMathJacobiPolynomialXWeights.h"
#include "VekMathSmallLinear.h"

namespace {

constexpr int kRules[] = {8, 10, 15, 20, 25, 30, 40, 50, 61};

// Newton's method on the Legendre polynomial of degree n. The minus sign makes the roots ascend,
// which the pairing of points in AddResidual relies on.
std::vector<double> FindGaussAbscissae(int n) {
  std::vector<double> out(n);
  for (int k = 0; k < n; ++k) {
    double t = -std::cos(std::numbers::pi * (k + 0.75) / (n + 0.5));
    double move = 1;
    for (bool isLast = false; !isLast;) {
      isLast = std::fabs(move) < 1e-8;  // the next step is about its square
      double before = 1, current = t;
      for (int i = 2; i <= n; ++i) {
        const double next = ((2 * i - 1) * t * current - (i - 1) * before) / i;
        before = current, current = next;
      }
      move = current * (t * t - 1) / (n * (t * current - before));
      t -= move;
    }
    out[k] = t;
  }
  return out;
}

// The abscissae of the smallest rule for a fit. The products under the integral have twice the degree, and a few more
// points show the error of the fit.
const std::vector<double>& GetGaussAbscissae(int maxDegree) {
  static const std::vector<double> rules[] = {FindGaussAbscissae(10), FindGaussAbscissae(20), FindGaussAbscissae(30)};
  static_assert(VekFrFJacobiPolynomial::kMaxDegree + 5 <= 30);
  // Degrees up to 5 get 10 points, up to 15 get 20, up to 25 get 30. A maxDegree within kMaxDegree
  // keeps the search inside the array.
  int k = 0;
  while (static_cast<int>(rules[k].size()) < maxDegree + 5) ++k;
  return rules[k];
}

// Powers of t from the end data: the inverse of the matrix of the powers' derivatives at both ends.
struct HermiteBasis {
  double rows[6][6];
  explicit HermiteBasis(int order) {
    const int n = 2 * order + 2;
    double matrix[36];
    for (int end = 0; end < 2; ++end)
      for (int k = 0; k <= order; ++k)
        for (int j = 0; j < n; ++j) {
          // Derivative k of t^j at 1 is j(j-1)...(j-k+1); at -1 its sign flips when j-k is odd.
          // For order 1, the row of the left first derivative is 0, 1, -2, 3.
          double value = j < k ? 0 : 1;
          for (int i = 0; i < k; ++i) value *= j - i;
          if (end == 0 && (j - k) % 2 != 0) value = -value;
          matrix[(end * (order + 1) + k) * n + j] = value;
        }
    VekMathSmallLu lu;
    lu.Factor(n, matrix);
    for (int datum = 0; datum < n; ++datum) {
      double unit[6] = {}, column[6];
      unit[datum] = 1;
      lu.Solve(unit, column);
      for (int j = 0; j < n; ++j) rows[j][datum] = column[j];
    }
  }
};

const HermiteBasis& GetHermiteBasis(int order) {
  static const HermiteBasis bases[] = {HermiteBasis(0), HermiteBasis(1), HermiteBasis(2)};
  return bases[order];
}

}  // namespace

VekFrFJacobiPolynomial::VekFrFJacobiPolynomial(int order, int maxDegree)
    : order_(order),
      maxDegree_(maxDegree),
      abscissae_(GetGaussAbscissae(maxDegree)),
      weights_(VekMathJacobiPolynomialXWeights::GetWeightsDB(order)) {
  for (const int rule : kRules) {
    // The table holds one block per rule. For order 2 and 20 points, those of 8, 10 and 15 are
    // skipped: 8 + 20 + 63 = 91 numbers.
    if (rule == static_cast<int>(abscissae_.size())) break;
    weights_ += (rule - 2 - 2 * order) * (rule / 2);
  }
}

// The data in ends are the value and derivatives by t at -1, then those at 1.
void VekFrFJacobiPolynomial::HermiteCoefficients(int dimension, const double* const* ends, double* coefficients) const {
  const int n = 2 * order_ + 2;
  const HermiteBasis& basis = GetHermiteBasis(order_);
  for (int j = 0; j < n; ++j)
    for (int k = 0; k < dimension; ++k) {
      double sum = 0;
      for (int datum = 0; datum < n; ++datum) sum += basis.rows[j][datum] * ends[datum][k];
      coefficients[j * dimension + k] = sum;
    }
}

int VekFrFJacobiPolynomial::AddResidual(int dimension, const double* values, double negligible,
                                        double* coefficients) const {
  const int ends = 2 * order_ + 2, count = maxDegree_ - ends + 1;
  const int n = static_cast<int>(abscissae_.size()), half = n / 2;
  if (count <= 0) return ends - 1;
  std::vector<double> sums(count * dimension), low(dimension), high(dimension);
  for (int k = 0; k < half; ++k) {
    const int right = half + k, left = half - 1 - k;
    VekFrFEvalPolynomial(abscissae_[left], ends - 1, dimension, coefficients, low.data());
    VekFrFEvalPolynomial(abscissae_[right], ends - 1, dimension, coefficients, high.data());
    for (int c = 0; c < dimension; ++c) {
      const double a = values[left * dimension + c] - low[c], b = values[right * dimension + c] - high[c];
      // Even members are equal at both points of a pair and odd ones opposite, so half the weights
      // suffice. Since ends is even, i has the parity of the member's degree.
      for (int i = 0; i < count; ++i) sums[i * dimension + c] += weights_[i * half + k] * (i % 2 ? b - a : b + a);
    }
  }
  int used = count;
  const double* largest = VekMathJacobiPolynomialXWeights::GetMaxValuesDB(order_);
  std::vector<double>& dropped = low;
  std::fill(dropped.begin(), dropped.end(), 0.0);
  for (; used > 0; --used) {
    bool matters = false;
    for (int c = 0; c < dimension; ++c) {
      dropped[c] += std::fabs(sums[(used - 1) * dimension + c]) * largest[used - 1];
      // Bounds add up from the top degree down: with 0.01 negligible, 0.004 and 0.005 are dropped,
      // but a further 0.003 makes 0.012 and stays. The negated test also stops at NaN.
      matters |= !(dropped[c] <= negligible);
    }
    if (matters) break;
  }
  constexpr int kRow = 31;
  const double* powers = VekMathJacobiPolynomialXWeights::GetTransMatrix(order_);
  std::fill(coefficients + ends * dimension, coefficients + (maxDegree_ + 1) * dimension, 0.0);
  for (int i = 0; i < used; ++i) {
    const int member = ends + i, parity = member % 2;
    // Even members come first, then odd ones, with only powers of their own parity. Member 7
    // starts at 961 + 3 * 31 = 1054 and fills powers 1, 3, 5 and 7.
    const double* row = powers + parity * kRow * kRow + member / 2 * kRow;
    for (int power = parity; power <= member; power += 2)
      for (int c = 0; c < dimension; ++c)
        coefficients[power * dimension + c] += row[power / 2] * sums[i * dimension + c];
  }
  return ends - 1 + used;
}

// Horner's scheme from the highest row down: 1, 2, 3 at t = 2 gives 3, 8, 17. value must not
// overlap coefficients.
void VekFrFEvalPolynomial(double t, int degree, int dimension, const double* coefficients, double* value) {
  const double* row = coefficients + degree * dimension;
  for (int k = 0; k < dimension; ++k) value[k] = row[k];
  for (int power = degree - 1; power >= 0; --power) {
    row -= dimension;
    for (int k = 0; k < dimension; ++k) value[k] = value[k] * t + row[k];
  }
}
