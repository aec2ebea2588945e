/*
 * Solves small dense systems stored row by row in fixed arrays on the stack, so no dimension may
 * exceed kRoom. Square systems are factored once and can then be solved for several right-hand
 * sides. For systems of other shapes or of deficient rank, the least-norm solver first tries a
 * cheap orthogonalization of the rows, and turns to singular values when there are more rows than
 * unknowns or the rows are too close to dependent.
 */
#include "VekMathSmallLinear.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// The commonest sizes are known when compiling, so that the loops are unrolled.
template <int N>
bool VekMathSmallLu::FactorSized(const double* a) {
  // N = 0 stands for a size known only at run time.
  const int n = N > 0 ? N : n_;
  // Both stay 0 on an early return, which marks the matrix as singular.
  sign_ = 0;
  ratio_ = 0;
  double columns[kRoom] = {};  // the largest value of each, in rows of one magnitude
#pragma GCC unroll 4
  for (int i = 0; i < n; ++i) {
    double largest = 0;
#pragma GCC unroll 4
    for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(a[i * n + k]));
    // Refuses a row of zeros, which has no scale, and one with an infinite entry.
    if (!(largest > 0 && largest <= DBL_MAX)) return false;
    rows_[i] = 1 / largest;
#pragma GCC unroll 4
    for (int k = 0; k < n; ++k) columns[k] = std::max(columns[k], std::fabs(a[i * n + k]) * rows_[i]);
  }
#pragma GCC unroll 4
  for (int k = 0; k < n; ++k) {
    if (!(columns[k] > 0)) return false;
    columns_[k] = 1 / columns[k];
  }
#pragma GCC unroll 4
  for (int i = 0; i < n; ++i) {
    order_[i] = i;
#pragma GCC unroll 4
    // After both scalings no entry exceeds 1 beyond rounding, so pivots can be compared whatever
    // the units. The rows (1e6, 2e6) and (1, 3) become (1, 1) and (2/3, 1).
    for (int k = 0; k < n; ++k) lu_[i * n + k] = a[i * n + k] * rows_[i] * columns_[k];
  }
  int sign = 1;
  double smallest = DBL_MAX, largest = 0;
#pragma GCC unroll 4
  for (int k = 0; k < n; ++k) {
    int pivot = k;
    double size = std::fabs(lu_[k * n + k]);
#pragma GCC unroll 4
    for (int i = k + 1; i < n; ++i)
      if (const double other = std::fabs(lu_[i * n + k]); other > size) size = other, pivot = i;
    const double value = lu_[pivot * n + k];
    // Thanks to the scaling a fixed threshold will do, about 5.7e-14 for n = 4. The negated test
    // also stops on a NaN.
    if (!(size > 64 * n * DBL_EPSILON)) return false;
    smallest = std::min(smallest, size);
    largest = std::max(largest, size);
    if (pivot != k) {
      std::swap(order_[pivot], order_[k]);
#pragma GCC unroll 4
      for (int j = 0; j < n; ++j) std::swap(lu_[k * n + j], lu_[pivot * n + j]);
      sign = -sign;
    }
    // The sign of the determinant flips with each exchange of rows and each negative pivot; the
    // scale factors are positive and don't affect it.
    if (value < 0) sign = -sign;
#pragma GCC unroll 4
    for (int i = k + 1; i < n; ++i) {
      // The factor is kept below the diagonal, where SolveSized needs it for the forward pass.
      const double factor = lu_[i * n + k] /= value;
#pragma GCC unroll 4
      for (int j = k + 1; j < n; ++j) lu_[i * n + j] -= factor * lu_[k * n + j];
    }
  }
  sign_ = sign;
  ratio_ = smallest / largest;
  return true;
}

bool VekMathSmallLu::Factor(int n, const double* a) {
  n_ = n;
  return n == 4 ? FactorSized<4>(a) : n == 3 ? FactorSized<3>(a) : FactorSized<0>(a);
}

template <int N>
void VekMathSmallLu::SolveSized(const double* b, double* x) const {
  const int n = N > 0 ? N : n_;
  double y[kRoom];
#pragma GCC unroll 4
  for (int i = 0; i < n; ++i) {
    // order_ leads from a place in the factors to the original row, and rows_ is indexed by the
    // original row.
    double sum = b[order_[i]] * rows_[order_[i]];
#pragma GCC unroll 4
    for (int k = 0; k < i; ++k) sum -= lu_[i * n + k] * y[k];
    y[i] = sum;
  }
#pragma GCC unroll 4
  for (int i = n - 1; i >= 0; --i) {
    double sum = y[i];
#pragma GCC unroll 4
    for (int k = i + 1; k < n; ++k) sum -= lu_[i * n + k] * y[k];
    y[i] = sum / lu_[i * n + i];
  }
#pragma GCC unroll 4
  // Undoes the scaling of the columns. x is written only here, after b has been read, so both may
  // be the same array.
  for (int i = 0; i < n; ++i) x[i] = y[i] * columns_[i];
}

void VekMathSmallLu::Solve(const double* b, double* x) const {
  n_ == 4 ? SolveSized<4>(b, x) : n_ == 3 ? SolveSized<3>(b, x) : SolveSized<0>(b, x);
}

// One-sided rotations make the columns of a v orthogonal; their lengths are the singular values.
void VekMathSmallSvd(int m, int n, const double* a, double* w, double* v) {
  constexpr int room = VekMathSmallLu::kRoom;
  constexpr int maxSweeps = 30;  // a handful suffice; each makes the remaining angles quadratically smaller
  double columns[room][room] = {}, right[room][room] = {};  // column by column
  for (int k = 0; k < n; ++k) {
    for (int i = 0; i < m; ++i) columns[k][i] = a[i * n + k];
    right[k][k] = 1;
  }
  for (int sweep = 0; sweep < maxSweeps; ++sweep) {
    bool turned = false;
    for (int p = 0; p + 1 < n; ++p)
      for (int q = p + 1; q < n; ++q) {
        const double pp = VekMathDot(m, columns[p], columns[p]), qq = VekMathDot(m, columns[q], columns[q]);
        const double pq = VekMathDot(m, columns[p], columns[q]);
        // Pairs that are already orthogonal to rounding are left alone. This also keeps pq = 0, as
        // with a column of zeros, out of the division below.
        if (!(std::fabs(pq) > DBL_EPSILON * std::max(pp, qq))) continue;
        turned = true;
        const double zeta = (qq - pp) / (2 * pq);
        // The smaller of the two possible tangents, so the turn is at most 45 degrees; columns of
        // equal length give zeta = 0 and t = 1.
        const double t = (zeta >= 0 ? 1 : -1) / (std::fabs(zeta) + std::sqrt(1 + zeta * zeta));
        const double c = 1 / std::sqrt(1 + t * t), s = c * t;
        for (int i = 0; i < m; ++i) {
          const double x = columns[p][i], y = columns[q][i];
          columns[p][i] = c * x - s * y;
          columns[q][i] = s * x + c * y;
        }
        // The same turn applied to the right-hand vectors keeps columns equal to a times right.
        for (int i = 0; i < n; ++i) {
          const double x = right[p][i], y = right[q][i];
          right[p][i] = c * x - s * y;
          right[q][i] = s * x + c * y;
        }
      }
    if (!turned) break;
  }
  int order[room];
  double length[room];
  for (int k = 0; k < n; ++k) {
    order[k] = k;
    length[k] = VekMathNorm(m, columns[k]);
  }
  // Callers rely on the largest value coming first.
  std::stable_sort(order, order + n, [&](int i, int k) { return length[i] > length[k]; });
  for (int k = 0; k < n; ++k) {
    w[k] = length[order[k]];
    for (int i = 0; i < n; ++i) v[i * n + k] = right[order[k]][i];
  }
}

// Makes the rows orthogonal one by one, what is left the longest first, and adds the part of x that each of them
// determines. False where a singular value might be below `cut` times the largest one.
static bool SolveIndependent(int m, int n, const double* a, const double* b, double* x, double cut) {
  constexpr int room = VekMathSmallLu::kRoom;
  double rows[room * room], rhs[room];
  std::copy_n(a, m * n, rows), std::copy_n(b, m, rhs);
  // The smallest singular value is at least 2^-m times the length that is left of the last row.
  const double least = std::ldexp(cut * VekMathNorm(m * n, a), m);
  std::fill_n(x, n, 0.0);
  for (int k = 0; k < m; ++k) {
    int longest = k;
    double square = 0;
    for (int i = k; i < m; ++i)
      if (const double own = VekMathDot(n, rows + i * n, rows + i * n); own > square) square = own, longest = i;
    if (!(square > least * least)) return false;
    double* const row = rows + k * n;
    if (longest != k) std::swap_ranges(row, row + n, rows + longest * n), std::swap(rhs[k], rhs[longest]);
    const double part = rhs[k] / square;
    for (int j = 0; j < n; ++j) x[j] += part * row[j];
    for (int i = k + 1; i < m; ++i) {
      double* const other = rows + i * n;
      const double common = VekMathDot(n, other, row);
      for (int j = 0; j < n; ++j) other[j] -= common / square * row[j];
      // Removes what x already contributes to this equation. The rows left are orthogonal to the
      // one just used, so later steps don't disturb it.
      rhs[i] -= common * part;
    }
  }
  return true;
}

// Returns the rank used. x is the shortest solution, or the shortest least-squares one of the
// scaled rows where they can't all be met, within the directions that pass the cut.
int VekMathLeastNorm(int m, int n, const double* a, const double* b, double* x, double cut, bool areOfOneKind) {
  constexpr int room = VekMathSmallLu::kRoom;
  constexpr double kLeastCut = 1e-5;  // rows that are nearly dependent lose as many digits
  double scaled[room * room], rhs[room], w[room], v[room * room];
  for (int i = 0; i < m; ++i) {
    double largest = 0;
    for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(a[i * n + k]));
    // Rows in different units are brought to a largest entry of 1, so that none decides the rank
    // by its scale alone; a row of zeros drops out together with its right-hand side.
    const double factor = areOfOneKind ? 1 : largest > 0 ? 1 / largest : 0;
    for (int k = 0; k < n; ++k) scaled[i * n + k] = a[i * n + k] * factor;
    rhs[i] = b[i] * factor;
  }
  // A refusal can leave x partly filled, which is why it is cleared again below.
  if (m <= n && SolveIndependent(m, n, scaled, rhs, x, std::max(cut, kLeastCut))) return m;
  VekMathSmallSvd(m, n, scaled, w, v);
  for (int k = 0; k < n; ++k) x[k] = 0;
  int rank = 0;
  for (int k = 0; k < n && k < m; ++k) {
    // The values decrease, so the first one too small ends the sum. With values 4, 1, 1e-9 and cut
    // 1e-6 the limit is 4e-6 and the rank 2; a zero matrix gives rank 0 and x = 0.
    if (!(w[k] > cut * w[0])) break;
    ++rank;
    double left = 0;  // (a v_k) . b / w_k^2
    for (int i = 0; i < m; ++i) {
      double sum = 0;
      for (int j = 0; j < n; ++j) sum += scaled[i * n + j] * v[j * n + k];
      left += sum * rhs[i];
    }
    left /= w[k] * w[k];
    for (int j = 0; j < n; ++j) x[j] += left * v[j * n + k];
  }
  return rank;
}
