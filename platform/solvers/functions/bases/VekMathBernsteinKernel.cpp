/*
 * Evaluates, cuts, multiplies, converts and interpolates polynomials held as Bernstein
 * coefficients, and finds their zeros and monotone pieces. Three constant tables are built during
 * compilation, while the inverse matrices for interpolation are computed on first request and then
 * shared by all threads. Most inner loops go through RunFixed, which picks a copy compiled for the
 * degree. Working arrays are on the stack with room for kMostCoefficients numbers, so a higher
 * degree would overrun them; no function here checks it. MonotonePieces runs a Decomposer, which
 * judges a piece by the signs of its coefficient differences, locates nodes with FindZero and
 * halves with Split what it cannot yet judge.
 */
#include "VekMathBernsteinKernel.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numeric>
#include <vector>

#include "VekMathConstants.h"

namespace VekBernstein {
namespace {

// Pascal's triangle and its reciprocals. The reciprocals let ProductOf multiply where it would
// otherwise divide in its last loop.
struct BinomialTable {
  double c[kMostCoefficients][kMostCoefficients] = {}, inverse[kMostCoefficients][kMostCoefficients] = {};
  constexpr BinomialTable() {
    for (int n = 0; n < kMostCoefficients; ++n) {
      c[n][0] = 1.0;
      for (int k = 1; k <= n; ++k) c[n][k] = c[n - 1][k - 1] + (k < n ? c[n - 1][k] : 0.0);
      for (int k = 0; k <= n; ++k) inverse[n][k] = 1.0 / c[n][k];
    }
  }
};
constexpr BinomialTable kBinomial;

// The coefficients of u^i (u from -1 to 1) in degree n, for the first half of them; the others are the same up to the
// sign (-1)^i. Row i of degree n begins at offset[n] + i * (n / 2 + 1).
constexpr int CentredTableSize() {
  // Degree n has n + 1 powers with n / 2 + 1 stored coefficients each: degree 4 takes 5 * 3 = 15
  // numbers.
  int size = 0;
  for (int n = 0; n < kMostCoefficients; ++n) size += (n + 1) * (n / 2 + 1);
  return size;
}
struct CentredTable {
  static constexpr int kSize = CentredTableSize();
  double c[kSize] = {};
  int offset[kMostCoefficients] = {};
  constexpr CentredTable() {
    int at = 0;
    for (int n = 0; n < kMostCoefficients; ++n) {
      offset[n] = at;
      for (int i = 0; i <= n; ++i)
        for (int k = 0; k <= n / 2; ++k) {
          double sum = 0.0;  // exact: integers far below 2^53
          // Coefficient k is the mean, over all choices of i out of n factors, of their product,
          // where k factors are 1 and n - k are -1; j counts the chosen ones that are 1. For n =
          // 2, i = 2 this gives 1, -1 and by symmetry 1, which is (2s - 1)^2.
          for (int j = 0; j <= i; ++j)
            if (j <= k && i - j <= n - k)
              sum += ((i - j) % 2 ? -1.0 : 1.0) * kBinomial.c[k][j] * kBinomial.c[n - k][i - j];
          c[at++] = sum / kBinomial.c[n][i];
        }
    }
  }
};
constexpr CentredTable kCentred;

// Inverse collocation matrices, made at first use.
struct Collocation {
  // Lets several threads ask for the same matrix at once: one builds it and the others wait, after
  // which it is only read.
  std::once_flag made;
  std::vector<double> inverse;  // row i: what sample i adds to the coefficients
};

// Gauss-Jordan elimination with row exchanges, which destroys a. It works in long double so that
// the rounding to double at the end dominates where that type is wider.
void Invert(int size, std::vector<long double>& a, std::vector<double>& inverse) {
  std::vector<long double> b(size * size, 0.0L);
  for (int i = 0; i < size; ++i) b[i * size + i] = 1.0L;
  for (int column = 0; column < size; ++column) {
    int pivot = column;
    for (int i = column + 1; i < size; ++i)
      if (std::fabs(a[i * size + column]) > std::fabs(a[pivot * size + column])) pivot = i;
    for (int j = 0; j < size; ++j) {
      std::swap(a[pivot * size + j], a[column * size + j]);
      std::swap(b[pivot * size + j], b[column * size + j]);
    }
    const long double scale = 1.0L / a[column * size + column];
    for (int j = 0; j < size; ++j) a[column * size + j] *= scale, b[column * size + j] *= scale;
    for (int i = 0; i < size; ++i) {
      const long double factor = a[i * size + column];
      if (i == column || factor == 0.0L) continue;
      for (int j = 0; j < size; ++j) {
        a[i * size + j] -= factor * a[column * size + j];
        b[i * size + j] -= factor * b[column * size + j];
      }
    }
  }
  inverse.resize(b.size());
  // Stored transposed: the samples can then serve as the shares of SumRows, which adds up whole
  // rows.
  for (int k = 0; k < size; ++k)
    for (int i = 0; i < size; ++i) inverse[i * size + k] = b[k * size + i];
}

// The matrix for n points, of size n, or 2n with slopes. The pointer stays valid, as the tables
// are static and each vector is filled once.
const double* GetCollocation(int n, bool slopes) {
  static Collocation tables[2][kMostCoefficients + 1];
  Collocation& table = tables[slopes][n];
  std::call_once(table.made, [&] {
    const int size = slopes ? 2 * n : n, degree = size - 1;
    std::vector<long double> a(size * size);
    for (int i = 0; i < n; ++i) {
      const long double s = LobattoPoint(n, i);
      const auto basis = [s](int m, int k) -> long double {
        if (k < 0 || k > m) return 0.0L;
        // At the ends this relies on pow(0, 0) being 1, so that the first basis function is 1 at s
        // = 0 and the last one at s = 1.
        return kBinomial.c[m][k] * std::pow(s, static_cast<long double>(k)) *
               std::pow(1.0L - s, static_cast<long double>(m - k));
      };
      for (int k = 0; k < size; ++k) {
        a[i * size + k] = basis(degree, k);
        // Slope rows follow all the value rows, the order in which Interpolate lays out its
        // samples.
        if (slopes) a[(n + i) * size + k] = degree * (basis(degree - 1, k - 1) - basis(degree - 1, k));
      }
    }
    Invert(size, a, table.inverse);
  });
  return table.inverse.data();
}

// Entries within the noise are skipped, not counted as a sign of their own: 1, 0, -1 has one
// variation and 1, 0, 1 has none.
int SignVariations(const double* b, int count, double noise) {
  int variations = 0, last = 0;
  for (int i = 0; i < count; ++i) {
    const int sign = b[i] > noise ? 1 : b[i] < -noise ? -1 : 0;
    if (sign && last && sign != last) ++variations;
    if (sign) last = sign;
  }
  return variations;
}

// Cuts one polynomial into monotone pieces from left to right. Each finished piece appends its
// inner nodes and then its right end, so the list stays in increasing order. One object serves one
// decomposition, since the budget is used up across the whole recursion.
class Decomposer {
 public:
  Decomposer(int n, double low, double high, double noise, Nodes& nodes)
      : n_(n), low_(low), high_(high), noise_(noise), nodes_(nodes) {}

  // The part [s0, s1] with coefficients b; the node at s0 stands in the list already.
  bool Visit(const double* b, double s0, double s1, int depth) {
    double low = b[0], high = b[0];
    for (int i = 1; i <= n_; ++i) low = std::min(low, b[i]), high = std::max(high, b[i]);
    // The coefficients enclose the values, so a piece wholly outside the range or flatter than the
    // noise needs no search. The negated comparison also closes a piece whose spread is NaN.
    if (low > high_ || high < low_ || !(high - low > noise_)) return Close(b, s1);

    double d[kMostCoefficients], dd[kMostCoefficients], ddd[kMostCoefficients];
    for (int i = 0; i < n_; ++i) d[i] = b[i + 1] - b[i];
    // The differences are the derivative's coefficients up to the factor n. With no change of sign
    // the piece is monotone; n differences of at most noise / n each add up to no more than the
    // noise.
    if (SignVariations(d, n_, noise_ / n_) == 0) return Close(b, s1);
    for (int i = 0; i + 1 < n_; ++i) dd[i] = d[i + 1] - d[i];
    // The second derivative keeps its sign, so the first is monotone and has one zero at most.
    if (SignVariations(dd, n_ - 1, 0.0) == 0) {
      AddExtremum(b, d, 0.0, 1.0, s0, s1);
      return Close(b, s1);
    }
    for (int i = 0; i + 2 < n_; ++i) ddd[i] = dd[i + 1] - dd[i];
    // For degree 3 there is a single third difference, so cubics and lower degrees end here at the
    // latest and are never halved.
    if (SignVariations(ddd, n_ - 2, 0.0) == 0) {  // one inflection at most, and one extremum on each side of it
      // The end coefficients are the second derivative's values at the ends; opposite signs there
      // mean that the inflection lies inside.
      if (dd[0] * dd[n_ - 2] < 0.0) {
        const double z = FindZero(dd, n_ - 2, 0.0, 1.0, kNodeAccuracy);
        AddExtremum(b, d, 0.0, z, s0, s1);
        nodes_.Add({s0 + z * (s1 - s0), Eval(b, n_, z), Node::Inflection});
        AddExtremum(b, d, z, 1.0, s0, s1);
      } else {
        AddExtremum(b, d, 0.0, 1.0, s0, s1);
      }
      return Close(b, s1);
    }
    // Even when giving up, the right end is added, so the nodes still span the whole interval and
    // only monotonicity is lost.
    if (depth == kMaxDepth || --budget_ < 0) {
      Close(b, s1);
      return false;
    }
    double right[kMostCoefficients], left[kMostCoefficients];
    Split(b, n_, 0.5, left, right);
    const double middle = 0.5 * (s0 + s1);
    // The left half must come first to keep the nodes in order. The right half is visited even if
    // this one failed, because its nodes are needed too.
    const bool first = Visit(left, s0, middle, depth + 1);
    return Visit(right, middle, s1, depth + 1) && first;
  }

 private:
  static constexpr double kNodeAccuracy = 1e-9;  // its square is what an extremum's value loses
  static constexpr int kMaxDepth = 45;           // of halvings: below, all differences are noise

  bool Close(const double* b, double s1) {
    nodes_.Add({s1, b[n_], Node::Border});
    return true;
  }
  // The derivative (differences d) is monotone over [from, to].
  void AddExtremum(const double* b, const double* d, double from, double to, double s0, double s1) {
    // At 0 and 1 the end coefficients are the exact values, which saves an evaluation and its
    // rounding.
    const double a = from == 0.0 ? d[0] : Eval(d, n_ - 1, from), c = to == 1.0 ? d[n_ - 1] : Eval(d, n_ - 1, to);
    // A derivative that vanishes just at an end adds no node here.
    if (!(a * c < 0.0)) return;
    const double s = FindZero(d, n_ - 1, from, to, kNodeAccuracy);
    nodes_.Add({s0 + s * (s1 - s0), Eval(b, n_, s), Node::Extremum});
  }

  const int n_;
  const double low_, high_, noise_;
  Nodes& nodes_;
  // Halvings allowed in all. The depth alone would not bound the work, as both halves may go on
  // dividing.
  int budget_ = 400;
};

}  // namespace

const double* Binomials(int n) { return kBinomial.c[n]; }
const double* InverseBinomials(int n) { return kBinomial.inverse[n]; }

double LargestOf(const double* b, int n) {
  double largest = 0.0;
  for (int i = 0; i <= n; ++i) largest = std::max(largest, std::fabs(b[i]));
  return largest;
}

double Eval(const double* b, int n, double s) {
  // From the nearer end, in powers of s / (1 - s), which is at most 1 there; even and odd powers side by side.
  const double* c = kBinomial.c[n];
  int step = 1;
  // Reading the coefficients backwards mirrors the polynomial, so s is at most 0.5 from here on
  // and the division by 1 - s is harmless.
  if (s > 0.5) b += n, step = -1, s = 1.0 - s;
  const double r = 1.0 - s, x = s / r, xx = x * x;
  double sums[2] = {0.0, 0.0};
  int i = n;
  // Horner's scheme in x squared, two coefficients per round. For n = 3 the sums end as c3 b3 xx +
  // c1 b1 and c2 b2 xx + b0, and i ends at -1; for even n it ends at 0 with b[0] still to be
  // added.
  for (; i > 0; i -= 2) {
    sums[0] = sums[0] * xx + c[i] * b[i * step];
    sums[1] = sums[1] * xx + c[i - 1] * b[(i - 1) * step];
  }
  // sums[0] belongs to the powers of n's parity.
  double value = i == 0 ? sums[1] * x + (sums[0] * xx + b[0]) : sums[0] * x + sums[1];
  // Multiplies by (1 - s)^n through repeated squaring: n = 5 takes the factors r and r^4.
  for (double power = r; n > 0; n >>= 1, power *= power)
    if (n & 1) value *= power;
  return value;
}

namespace {

// The loops below over degrees known when compiling: hardly any polynomial has a higher one. Fixed<0> stands for those.
template <int N>
struct Fixed {
  static constexpr int kDegree = N;
  static constexpr int Get(int n) { return N > 0 ? N : n; }
};

// Tries 1 to 8 in turn and calls the loop with the match. Degree 0 and those above 8 get Fixed<0>,
// whose Get returns the degree given at run time.
template <int N = 1, class Loop>
auto RunFixed(int n, const Loop& loop) {
  if constexpr (N > 8)
    return loop(Fixed<0>());
  else
    return n == N ? loop(Fixed<N>()) : RunFixed<N + 1>(n, loop);
}

// Share i is C(n, i) s^i (1 - s)^(n - i). One pass upwards supplies the powers of s and one
// downwards those of 1 - s, with no division, so both ends of the interval work.
template <int N>
void SharesOf(int n, double s, double* shares) {
  n = Fixed<N>::Get(n);
  double low = 1, high = 1;
#pragma GCC unroll 9
  for (int i = 0; i <= n; ++i, low *= s) shares[i] = kBinomial.c[n][i] * low;
#pragma GCC unroll 9
  for (int i = n; i >= 0; --i, high *= 1 - s) shares[i] *= high;
}

typedef double Pair __attribute__((vector_size(16), aligned(8), may_alias));  // two doubles at once

// The first M + 1 sums, which stay in registers.
template <int M>
void SumColumns(const double* b, int n, int step, const double* shares, double* sums) {
  Pair pairs[M / 2 + 1] = {};
  double last = 0;
  for (int i = 0; i <= n; ++i, b += step) {
#pragma GCC unroll 4
    for (int k = 0; k < M; k += 2) pairs[k / 2] += shares[i] * reinterpret_cast<const Pair&>(b[k]);
    // M + 1 columns are an odd number when M is even, so the last one has no partner and is summed
    // alone.
    if (M % 2 == 0) last += shares[i] * b[M];
  }
#pragma GCC unroll 4
  for (int k = 0; k < M; k += 2) reinterpret_cast<Pair&>(sums[k]) = pairs[k / 2];
  if (M % 2 == 0) sums[M] = last;
}

}  // namespace

[[gnu::flatten]] void GetShares(int n, double s, double* shares) {
  RunFixed(n, [&](auto fixed) { SharesOf<fixed.kDegree>(n, s, shares); });
}

// Takes eight columns at a time until at most nine are left: m = 24 means 25 columns, done as 8 +
// 8 + 9. The rest has m from 0 to 8, so Fixed<0> stands here for exactly one column.
void SumRows(const double* b, int n, int step, int m, const double* shares, double* sums) {
  for (; m > 8; m -= 8, b += 8, sums += 8) SumColumns<7>(b, n, step, shares, sums);
  RunFixed(m, [&](auto fixed) { SumColumns<fixed.kDegree>(b, n, step, shares, sums); });
}

double SumPatch(const double* b, const int degree[2], const double* u, const double* v) {
  double line[kMostCoefficients], sum = 0;
  SumRows(b, degree[0], degree[1] + 1, degree[1], u, line);
  for (int k = 0; k <= degree[1]; ++k) sum += v[k] * line[k];
  return sum;
}

// With u fixed, whole rows are combined into one; with v fixed, each row collapses to one number.
// The result has the degree of the other variable.
void FixInPatch(const double* b, const int degree[2], int fixed, double s, double* line) {
  const int row = degree[1] + 1;
  double shares[kMostCoefficients];
  GetShares(degree[fixed], s, shares);
  if (fixed == 0) return SumRows(b, degree[0], row, degree[1], shares, line);
  for (int i = 0; i <= degree[0]; ++i) line[i] = std::inner_product(shares, shares + row, b + i * row, 0.0);
}

// Stops de Casteljau's scheme one step before its end: the two remaining points give the value by
// interpolation and the slope by n times their difference.
void EvalWithSlope(const double* b, int n, double s, double& value, double& slope) {
  if (n == 0) {
    value = b[0], slope = 0.0;
    return;
  }
  const double first = Eval(b, n - 1, s), second = Eval(b + 1, n - 1, s);
  value = first + s * (second - first);
  slope = n * (second - first);
}

namespace {

// The basis of degree n and its derivative at a quarter; at three quarters they come in reverse.
struct QuarterTable {
  double value[kMostCoefficients][kMostCoefficients] = {}, slope[kMostCoefficients][kMostCoefficients] = {};
  constexpr QuarterTable() {
    for (int n = 0; n < kMostCoefficients; ++n) {
      for (int k = 0; k <= n; ++k) {
        // The product of k factors 1/4 and n - k factors 3/4; for n = 2 the weights are 9/16, 6/16
        // and 1/16.
        double weight = kBinomial.c[n][k];
        for (int i = 0; i < n; ++i) weight *= i < k ? 0.25 : 0.75;
        value[n][k] = weight;
      }
      for (int k = 0; k <= n && n > 0; ++k)
        slope[n][k] = n * ((k > 0 ? value[n - 1][k - 1] : 0.0) - (k < n ? value[n - 1][k] : 0.0));
    }
  }
};
constexpr QuarterTable kQuarter;

}  // namespace

// Three quarters is one quarter of the mirrored polynomial, hence the reversed coefficients and,
// for the slope, the opposite sign.
void EvalQuarters(const double* b, int n, double values[2], double slopes[2]) {
  const double *w = kQuarter.value[n], *d = kQuarter.slope[n];
  values[0] = values[1] = slopes[0] = slopes[1] = 0.0;
  for (int k = 0; k <= n; ++k) {
    values[0] += w[k] * b[k], values[1] += w[k] * b[n - k];
    slopes[0] += d[k] * b[k], slopes[1] -= d[k] * b[n - k];
  }
}

void EvalTwoDerivatives(const double* b, int n, double s, double out[3]) {
  if (n < 2) {
    EvalWithSlope(b, n, s, out[0], out[1]);
    out[2] = 0.0;
    return;
  }
  // The same idea as in EvalWithSlope, but two steps before the end: three points yield the value
  // and both derivatives.
  const double p0 = Eval(b, n - 2, s), p1 = Eval(b + 1, n - 2, s), p2 = Eval(b + 2, n - 2, s);
  const double q0 = p0 + s * (p1 - p0), q1 = p1 + s * (p2 - p1);
  out[0] = q0 + s * (q1 - q0);
  out[1] = n * (q1 - q0);
  out[2] = n * (n - 1) * (p0 - 2.0 * p1 + p2);
}

namespace {

void Load(const double* from, int, double& x) { x = *from; }
void Load(const double* from, int apart, Pair& x) { x = Pair{*from, from[apart]}; }
void Store(double x, int, double* to) { *to = x; }
void Store(const Pair& x, int apart, double* to) { *to = x[0], to[apart] = x[1]; }

// Number: double, or Pair for two polynomials at once, so far `apart`. Each coefficient stands a step behind the last
// one.
template <int N, class Number>
void SplitOf(const double* b, int n, int step, double s, double* left, double* right, int apart = 0) {
  n = Fixed<N>::Get(n);
  Number c[N > 0 ? N + 1 : kMostCoefficients];
#pragma GCC unroll 9
  // Everything is copied before the first store, which is what allows the left result to overwrite
  // b.
  for (int i = 0; i <= n; ++i) Load(b + i * step, apart, c[i]);
#pragma GCC unroll 9
  for (int level = 0; level <= n; ++level) {
    // Each level of de Casteljau's scheme yields one coefficient of either half. For 0, 0, 4 at s
    // = 0.5 the levels are 0 0 4, then 0 2, then 1: left is 0, 0, 1 and right is 1, 2, 4. The last
    // level goes to both, so the halves meet exactly.
    Store(c[0], apart, left + level * step), Store(c[n - level], apart, right + (n - level) * step);
#pragma GCC unroll 9
    for (int i = 0; i < n - level; ++i) c[i] += s * (c[i + 1] - c[i]);
  }
}

}  // namespace

void Split(const double* b, int n, double s, double* left, double* right) {
  RunFixed(n, [&](auto fixed) { SplitOf<fixed.kDegree, double>(b, n, 1, s, left, right); });
}

// A cut across u treats each column as a polynomial, whose coefficients lie a row apart; a cut
// across v treats each row as one. They are taken in pairs: degree 2 in the other variable means
// three polynomials, a pair and then a single one at k == 0.
void SplitPatch(const double* b, const int degree[2], int across, double s, double* left, double* right) {
  const int n = degree[across], row = degree[1] + 1, step = across == 0 ? row : 1, next = across == 0 ? 1 : row;
  RunFixed(n, [&](auto fixed) {
    int k = degree[1 - across];  // the last one of the polynomials, each `next` behind another one
    for (; k > 0; k -= 2, b += 2 * next, left += 2 * next, right += 2 * next)
      SplitOf<fixed.kDegree, Pair>(b, n, step, s, left, right, next);
    if (k == 0) SplitOf<fixed.kDegree, double>(b, n, step, s, left, right);
  });
}

// Raises the degree by one per round; m == n merely copies. The coefficients 0, 2 become 0, 1, 2
// in degree 2.
void Elevate(const double* b, int n, int m, double* out) {
  if (out != b)
    for (int i = 0; i <= n; ++i) out[i] = b[i];
  for (int k = n + 1; k <= m; ++k) {
    out[k] = out[k - 1];
    // Runs downwards because out[i - 1] must still be the coefficient of the lower degree.
    for (int i = k - 1; i > 0; --i) out[i] = out[i] + (static_cast<double>(i) / k) * (out[i - 1] - out[i]);
  }
}

namespace {

// With the binomials multiplied in, the product is a plain convolution, and the binomials of
// degree n + m are then taken out. s times 1 - s, from 0, 1 and 1, 0, sums to 0, 1, 0 and gives 0,
// 0.5, 0. The inputs are copied first, so out may be either of them.
template <int N>
void ProductOf(const double* a, int n, const double* b, int m, double* out) {
  n = Fixed<N>::Get(n), m = Fixed<N>::Get(m);
  double x[N > 0 ? N + 1 : kMostCoefficients], y[N > 0 ? N + 1 : kMostCoefficients],
      sum[N > 0 ? 2 * N + 1 : kMostCoefficients];
  const double *p = kBinomial.c[n], *q = kBinomial.c[m], *r = kBinomial.inverse[n + m];
  for (int i = 0; i <= n; ++i) x[i] = a[i] * p[i];
  for (int i = 0; i <= m; ++i) y[i] = b[i] * q[i];
  for (int k = 0; k <= n + m; ++k) sum[k] = 0.0;
  for (int i = 0; i <= n; ++i)
    for (int j = 0; j <= m; ++j) sum[i + j] += x[i] * y[j];
  for (int k = 0; k <= n + m; ++k) out[k] = sum[k] * r[k];
}

// Rewrites the polynomial in u, which runs from -1 to 1 over the interval, then adds up the
// tabulated coefficients of each power. For x^2 from 0 to 2 the powers of u get 1, 2, 1, and the
// result is 0, 0, 4.
template <int N>
void FromPowersOf(const double* c, int n, double shift, double half, double* b) {
  n = Fixed<N>::Get(n);
  double a[N > 0 ? N + 1 : kMostCoefficients];
  for (int k = 0; k <= n; ++k) a[k] = c[k];
  // Repeated synthetic division moves the origin to the middle. Going down in k matters: each step
  // uses the neighbour already updated in this round.
  for (int i = 0; i < n; ++i)
    for (int k = n - 1; k >= i; --k) a[k] += shift * a[k + 1];
  double power = half;
  for (int k = 1; k <= n; ++k, power *= half) a[k] *= power;

  const double* row = kCentred.c + kCentred.offset[n];
  const int room = n / 2 + 1;
  double even[N > 0 ? N / 2 + 1 : kMostCoefficients / 2 + 1], odd[N > 0 ? N / 2 + 1 : kMostCoefficients / 2 + 1];
  // The power 0 has all coefficients 1, so its row in the table is passed over and a[0] is filled
  // in directly.
  for (int k = 0; k < room; ++k) even[k] = a[0], odd[k] = 0.0;
  for (int i = 1; i <= n; ++i) {
    row += room;
    double* sum = i % 2 ? odd : even;
    for (int k = 0; k < room; ++k) sum[k] += a[i] * row[k];
  }
  // Odd powers change sign in the mirrored half. For even n the middle coefficient is written
  // twice with the same value, as its odd part is 0.
  for (int k = 0; k < room; ++k) {
    b[n - k] = even[k] - odd[k];
    b[k] = even[k] + odd[k];
  }
}

}  // namespace

void Product(const double* a, int n, const double* b, int m, double* out) {
  // A fixed copy takes both degrees to be N, so it may serve only when they are equal.
  RunFixed(n == m ? n : 0, [&](auto fixed) { ProductOf<fixed.kDegree>(a, n, b, m, out); });
}

void FromPowers(const double* c, int n, double low, double high, double* b) {
  RunFixed(n, [&](auto fixed) { FromPowersOf<fixed.kDegree>(c, n, 0.5 * low + 0.5 * high, 0.5 * (high - low), b); });
}

// Increasing order reads b[i + 1] before it is overwritten, so out may be b.
void Derivative(const double* b, int n, double* out) {
  if (n == 0) out[0] = 0.0;
  for (int i = 0; i < n; ++i) out[i] = n * (b[i + 1] - b[i]);
}

double LobattoPoint(int n, int i) {
  constexpr double kNine[9] = {0.0, 0.038060233744356624, 0.14644660940672624, 0.30865828381745511,
                               0.5, 0.69134171618254489,  0.85355339059327376, 0.96193976625564338,
                               1.0};
  // For 2, 3, 5 and 9 points all come from one table, so the points of a smaller set are exactly
  // those of the larger ones: point 1 of 5 is point 2 of 9.
  if (n > 1 && 8 % (n - 1) == 0) return kNine[i * (8 / (n - 1))];
  if (i == 0) return 0.0;
  if (i == n - 1) return 1.0;
  if (2 * i == n - 1) return 0.5;
  // The square of a sine keeps points near 0 accurate, where one minus a cosine would cancel
  // digits.
  const double sine = std::sin(VekPIBY2 * i / (n - 1));
  return sine * sine;
}

// The samples are copied before b is written, so b may be the array of values. Slopes need no
// correction for the mean, because a constant has none.
void Interpolate(const double* values, const double* slopes, int n, double* b) {
  const int size = slopes ? 2 * n : n;
  // The mean is left out of the sums, so that a function that hardly varies keeps the digits of its variation.
  const double first = values[0], last = values[n - 1], mean = 0.5 * (first + last);
  double samples[kMostCoefficients];
  for (int i = 0; i < n; ++i) samples[i] = values[i] - mean;
  if (slopes) std::copy_n(slopes, n, samples + n);
  SumRows(GetCollocation(n, slopes != nullptr), size - 1, size, size - 1, samples, b);
  for (int k = 0; k < size; ++k) b[k] += mean;
  // A Bernstein polynomial takes its first and last coefficients as end values, so these are set
  // to the samples themselves: neighbouring pieces with a common sample join without a gap.
  b[0] = first, b[size - 1] = last;
}

// Interpolates along v in each row, then along u in each column of the results. The columns go
// through separate arrays because their entries are not contiguous.
void InterpolatePatch(const double* values, const int degree[2], double* b) {
  const int n = degree[0] + 1, row = degree[1] + 1;
  double line[kMostCoefficients] = {}, out[kMostCoefficients];
  for (int i = 0; i < n; ++i) Interpolate(values + i * row, nullptr, row, b + i * row);
  for (int j = 0; j < row; ++j) {
    for (int i = 0; i < n; ++i) line[i] = b[i * row + j];
    Interpolate(line, nullptr, n, out);
    for (int i = 0; i < n; ++i) b[i * row + j] = out[i];
  }
}

int CountClearChanges(const double* b, int n, double band) {
  int changes = 0;
  for (int k = 0; k <= n; ++k) {
    // Written as a negation so that a NaN coefficient also gives -1.
    if (!(std::fabs(b[k]) > band)) return -1;
    if (k > 0 && (b[k] > 0.0) != (b[k - 1] > 0.0)) ++changes;
  }
  return changes;
}

bool MonotonePieces(const double* b, int n, double low, double high, double noise, Nodes& nodes) {
  // Visit adds only right ends, so the left end of the interval has to be entered first.
  nodes.Add({0.0, b[0], Node::Border});
  if (n == 0) {
    nodes.Add({1.0, b[0], Node::Border});
    return true;
  }
  return Decomposer(n, low, high, noise, nodes).Visit(b, 0.0, 1.0, 0);
}

// Newton's method kept inside a bracket whose ends have opposite signs, with bisection whenever a
// step leaves the bracket or shrinks too slowly.
double FindZero(const double* b, int n, double s0, double s1, double accuracy, double* slope) {
  double v0 = s0 == 0.0 ? b[0] : Eval(b, n, s0), v1 = s1 == 1.0 ? b[n] : Eval(b, n, s1);
  double s = s0 + (s1 - s0) * (v0 / (v0 - v1));
  if (s0 == 0.0 && s1 == 1.0 && n > 1) {  // where the control polygon crosses
    int k = 1;
    while (k < n && (b[k] > 0.0) == (v0 > 0.0)) ++k;
    // For 1, 1, -1 the polygon crosses between its second and third points, so the start is (1 +
    // 1/2) / 2 = 0.75. The zero is near 0.707, while the line between the ends would give 0.5.
    s = (k - 1 + b[k - 1] / (b[k - 1] - b[k])) / n;
  }
  // Also catches a NaN start, and one on an end, where the bracket could not shrink.
  if (!(s > s0 && s < s1)) s = 0.5 * (s0 + s1);
  double before = s1 - s0;
  for (int i = 0; i < 80; ++i) {
    double v, d;
    EvalWithSlope(b, n, s, v, d);
    // This is the slope at the last point evaluated, which may differ from the point returned by
    // the last step.
    if (slope) *slope = d;
    if (v == 0.0) return s;
    ((v > 0.0) == (v0 > 0.0) ? s0 : s1) = s;
    const double step = v / d;
    double next = s - step;
    // One that leads back to an end has found the zero there, as far as rounding tells.
    const bool isNewton = next >= s0 && next <= s1 && std::fabs(step) <= 0.5 * before;
    // A zero slope makes the step infinite or NaN; the comparisons above then fail and the bracket
    // is halved instead.
    if (!isNewton) next = 0.5 * (s0 + s1);
    before = std::fabs(next - s);
    // The step after one of Newton's would be about its square.
    if (before <= std::max(accuracy, 1e-16 + 2.3e-16 * s) || (isNewton && before * before <= 0.01 * accuracy))
      return next;
    s = next;
  }
  return s;
}

}  // namespace VekBernstein
