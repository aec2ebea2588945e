#include "VekMathSmallLinear.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

// The loops below take their count as a type where it is known: a curve that is marched on a surface has three
// unknowns, and the compiler then writes out all steps.
template <int N>
struct Count {
  constexpr operator int() const { return N; }
};

template <class Steps>
bool WithCount(int n, const Steps& steps) {
  return n == 3 ? steps(Count<3>()) : n == 4 ? steps(Count<4>()) : steps(n);
}

}  // namespace

bool VekMathSmallLu::Factor(int count, const double* a) {
  n_ = count;
  sign_ = 0;
  ratio_ = 0;
  return WithCount(count, [&](const auto n) {
    for (int i = 0; i < n; ++i) {
      double largest = 0;
      for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(a[i * n + k]));
      if (!(largest > 0 && largest <= DBL_MAX)) return false;
      rows_[i] = 1 / largest;
    }
    for (int k = 0; k < n; ++k) {
      double largest = 0;
      for (int i = 0; i < n; ++i) largest = std::max(largest, std::fabs(a[i * n + k]) * rows_[i]);
      if (!(largest > 0)) return false;
      columns_[k] = 1 / largest;
    }
    for (int i = 0; i < n; ++i) {
      order_[i] = i;
      for (int k = 0; k < n; ++k) lu_[i * n + k] = a[i * n + k] * rows_[i] * columns_[k];
    }
    int sign = 1;
    double smallest = DBL_MAX, largest = 0;
    for (int k = 0; k < n; ++k) {
      int pivot = k;
      for (int i = k + 1; i < n; ++i)
        if (std::fabs(lu_[i * n + k]) > std::fabs(lu_[pivot * n + k])) pivot = i;
      const double value = lu_[pivot * n + k], size = std::fabs(value);
      if (!(size > 64 * n * DBL_EPSILON)) return false;
      smallest = std::min(smallest, size);
      largest = std::max(largest, size);
      if (pivot != k) {
        std::swap(order_[pivot], order_[k]);
        std::swap_ranges(lu_ + k * n, lu_ + k * n + n, lu_ + pivot * n);
        sign = -sign;
      }
      if (value < 0) sign = -sign;
      for (int i = k + 1; i < n; ++i) {
        const double factor = lu_[i * n + k] /= value;
        if (factor == 0) continue;
        for (int j = k + 1; j < n; ++j) lu_[i * n + j] -= factor * lu_[k * n + j];
      }
    }
    sign_ = sign;
    ratio_ = smallest / largest;
    return true;
  });
}

void VekMathSmallLu::Solve(const double* b, double* x) const {
  WithCount(n_, [&](const auto n) {
    double y[kRoom];
    for (int i = 0; i < n; ++i) {
      double sum = b[order_[i]] * rows_[order_[i]];
      for (int k = 0; k < i; ++k) sum -= lu_[i * n + k] * y[k];
      y[i] = sum;
    }
    for (int i = n - 1; i >= 0; --i) {
      double sum = y[i];
      for (int k = i + 1; k < n; ++k) sum -= lu_[i * n + k] * y[k];
      y[i] = sum / lu_[i * n + i];
    }
    for (int i = 0; i < n; ++i) x[i] = y[i] * columns_[i];
    return true;
  });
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
        if (!(std::fabs(pq) > DBL_EPSILON * std::max(pp, qq))) continue;
        turned = true;
        const double zeta = (qq - pp) / (2 * pq);
        const double t = (zeta >= 0 ? 1 : -1) / (std::fabs(zeta) + std::sqrt(1 + zeta * zeta));
        const double c = 1 / std::sqrt(1 + t * t), s = c * t;
        for (int i = 0; i < m; ++i) {
          const double x = columns[p][i], y = columns[q][i];
          columns[p][i] = c * x - s * y;
          columns[q][i] = s * x + c * y;
        }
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
    length[k] = std::sqrt(VekMathDot(m, columns[k], columns[k]));
  }
  std::stable_sort(order, order + n, [&](int i, int k) { return length[i] > length[k]; });
  for (int k = 0; k < n; ++k) {
    w[k] = length[order[k]];
    for (int i = 0; i < n; ++i) v[i * n + k] = right[order[k]][i];
  }
}

// Makes the rows orthogonal one by one, what is left the longest first, and adds what each of them asks of x. False
// where a singular value might be below `cut` times the largest one.
static bool SolveIndependent(int m, int n, const double* a, const double* b, double* x, double cut) {
  constexpr int room = VekMathSmallLu::kRoom;
  double rows[room * room], rhs[room];
  std::copy_n(a, m * n, rows), std::copy_n(b, m, rhs);
  // The smallest singular value is at least 2^-m times the length that is left of the last row.
  const double least = std::ldexp(cut * std::sqrt(VekMathDot(m * n, a, a)), m);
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
      rhs[i] -= common * part;
    }
  }
  return true;
}

int VekMathLeastNorm(int m, int n, const double* a, const double* b, double* x, double cut) {
  constexpr int room = VekMathSmallLu::kRoom;
  constexpr double kLeastCut = 1e-5;  // rows that are nearly dependent lose as many digits
  double scaled[room * room], rhs[room], w[room], v[room * room];
  for (int i = 0; i < m; ++i) {
    double largest = 0;
    for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(a[i * n + k]));
    const double factor = largest > 0 ? 1 / largest : 0;
    for (int k = 0; k < n; ++k) scaled[i * n + k] = a[i * n + k] * factor;
    rhs[i] = b[i] * factor;
  }
  if (m <= n && SolveIndependent(m, n, scaled, rhs, x, std::max(cut, kLeastCut))) return m;
  VekMathSmallSvd(m, n, scaled, w, v);
  for (int k = 0; k < n; ++k) x[k] = 0;
  int rank = 0;
  for (int k = 0; k < n && k < m; ++k) {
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
