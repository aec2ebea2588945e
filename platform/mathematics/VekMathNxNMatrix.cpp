#include "VekMathNxNMatrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

VekMathNxNMatrix::VekMathNxNMatrix(int n, const double* rowMajor) : VekMathMxNMatrix(n, n) {
  std::copy_n(rowMajor, static_cast<size_t>(n) * n, GetData());
}

namespace {

constexpr int kOnStack = 8;

// Triangular factors of a square matrix with partial pivoting. Rows are compared as if each were divided by its largest
// element, without rounding any: the factors are those of the matrix itself. N is the size when the compiler shall know
// it, else 0.
template <int N>
class Factors {
 public:
  // `lu` (n x n), `weight` and `row` (n each) are the caller's room. The matrix is copied.
  Factors(const double* matrix, int n, double* lu, double* weight, int* row) : n_(n), lu_(lu), row_(row) {
    const int size = Size();
    std::copy_n(matrix, size * size, lu);
    for (int i = 0; i < size; ++i) {
      double largest = 0;
      for (int j = 0; j < size; ++j) largest = std::max(largest, std::fabs(lu[i * size + j]));
      weight[i] = largest > 0 ? 1 / largest : 0;
      row[i] = i;
    }
    const double smallest = 64 * std::numeric_limits<double>::epsilon() * size;
    for (int k = 0; k < size; ++k) {
      int best = k;
      double pivot = std::fabs(At(k, k)) * weight[k];
      for (int i = k + 1; i < size; ++i) {
        const double candidate = std::fabs(At(i, k)) * weight[i];
        if (candidate > pivot) pivot = candidate, best = i;
      }
      if (!(pivot > smallest)) isSingular_ = true;
      if (best != k) {
        for (int j = 0; j < size; ++j) std::swap(At(k, j), At(best, j));
        std::swap(weight[k], weight[best]);
        std::swap(row[k], row[best]);
        sign_ = -sign_;
      }
      if (At(k, k) == 0) continue;
      for (int i = k + 1; i < size; ++i) {
        const double factor = At(i, k) /= At(k, k);
        if (factor == 0) continue;
        for (int j = k + 1; j < size; ++j) At(i, j) -= factor * At(k, j);
      }
    }
  }

  bool IsSingular() const { return isSingular_; }
  double Determinant() const {
    double product = sign_;
    for (int k = 0; k < Size(); ++k) product *= At(k, k);
    return product;
  }
  void Solve(const double* rhs, double* x) const {  // x is not rhs
    const int size = Size();
    for (int i = 0; i < size; ++i) {
      double sum = rhs[row_[i]];
      for (int j = 0; j < i; ++j) sum -= At(i, j) * x[j];
      x[i] = sum;
    }
    for (int i = size - 1; i >= 0; --i) {
      for (int j = i + 1; j < size; ++j) x[i] -= At(i, j) * x[j];
      x[i] /= At(i, i);
    }
  }

 private:
  int Size() const { return N ? N : n_; }
  double& At(int i, int j) const { return lu_[i * Size() + j]; }

  int n_;
  double* lu_;
  int* row_;
  double sign_ = 1;
  bool isSingular_ = false;
};

// Takes away the error that the elimination left in x.
template <int N>
void Refine(const Factors<N>& factors, const double* matrix, int n, const double* rhs, double* x, double* rest,
            double* correction) {
  for (int i = 0; i < n; ++i) {
    double sum = rhs[i];
    for (int j = 0; j < n; ++j) sum -= matrix[i * n + j] * x[j];
    rest[i] = sum;
  }
  factors.Solve(rest, correction);
  for (int i = 0; i < n; ++i) x[i] += correction[i];
}

// Room for one factorisation and its solutions: on the stack for the sizes of marched systems.
class Room {
 public:
  explicit Room(int n) {
    if (n > kOnStack) {
      heap_.resize(static_cast<size_t>(n) * (n + 4));
      heapRows_.resize(n);
      lu = heap_.data();
      rows = heapRows_.data();
    }
    weight = lu + static_cast<size_t>(n) * n;
    x = weight + n;
    rest = x + n;
    correction = rest + n;
  }
  double* lu = stack_;
  int* rows = stackRows_;
  double *weight, *x, *rest, *correction;

 private:
  double stack_[kOnStack * (kOnStack + 4)];
  int stackRows_[kOnStack];
  std::vector<double> heap_;
  std::vector<int> heapRows_;
};

template <int N>
VekMathDiagnostic SolveSize(const double* matrix, int n, const double* rhs, double* x) {
  Room room(n);
  const Factors<N> factors(matrix, n, room.lu, room.weight, room.rows);
  if (factors.IsSingular()) return VekMathSingularSystem;
  factors.Solve(rhs, room.x);
  if (n >= 4) Refine(factors, matrix, n, rhs, room.x, room.rest, room.correction);
  std::copy_n(room.x, n, x);
  return VekMathOK;
}

}  // namespace

VekMathDiagnostic VekMathNxNMatrix::Solve(double* rhsAndSolution, int mode) const {
  return Solve(rhsAndSolution, rhsAndSolution, mode);
}

VekMathDiagnostic VekMathNxNMatrix::Solve(const double* rhs, double* x, int) const {
  const int n = GetRows();
  switch (n) {
    case 1:
      return SolveSize<1>(GetData(), n, rhs, x);
    case 2:
      return SolveSize<2>(GetData(), n, rhs, x);
    case 3:
      return SolveSize<3>(GetData(), n, rhs, x);
    case 4:
      return SolveSize<4>(GetData(), n, rhs, x);
    default:
      return SolveSize<0>(GetData(), n, rhs, x);
  }
}

double VekMathNxNMatrix::Determinant() const {
  const int n = GetRows();
  Room room(n);
  return Factors<0>(GetData(), n, room.lu, room.weight, room.rows).Determinant();
}

double VekMathNxNMatrix::DeterminantFast() const {
  const double* a = GetData();
  switch (GetRows()) {
    case 1:
      return a[0];
    case 2:
      return a[0] * a[3] - a[1] * a[2];
    case 3:
      return a[0] * (a[4] * a[8] - a[5] * a[7]) - a[1] * (a[3] * a[8] - a[5] * a[6]) +
             a[2] * (a[3] * a[7] - a[4] * a[6]);
    default:
      return Determinant();
  }
}

VekMathDiagnostic VekMathNxNMatrix::Inverse(VekMathNxNMatrix& out) const {
  const int n = GetRows();
  Room room(n);
  const Factors<0> factors(GetData(), n, room.lu, room.weight, room.rows);
  if (factors.IsSingular()) return VekMathSingularSystem;
  VekMathNxNMatrix inverse(n);
  std::vector<double> unit(n);
  for (int j = 0; j < n; ++j) {
    unit[j] = 1;
    factors.Solve(unit.data(), room.x);
    Refine(factors, GetData(), n, unit.data(), room.x, room.rest, room.correction);
    for (int i = 0; i < n; ++i) inverse.SetCoef(i, j, room.x[i]);
    unit[j] = 0;
  }
  out = inverse;
  return VekMathOK;
}
