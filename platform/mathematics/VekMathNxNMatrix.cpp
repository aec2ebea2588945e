/*
 * Solves square systems, inverts matrices and computes determinants by elimination with scaled
 * partial pivoting. The public methods pass their size through a dispatcher, which turns 1 to 8
 * into compile-time constants and sends the rest to a heap version. Sizes 2 and 3 are solved by
 * written-out elimination; the others fill a workspace with triangular factors, which must exist
 * before a solution or a refinement can use them. Solutions reach the caller's array only after
 * the singularity test has passed.
 */
#include "VekMathNxNMatrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>
#include <vector>

// The source must hold n * n values, row after row.
VekMathNxNMatrix::VekMathNxNMatrix(int n, const double* rowMajor) : VekMathMxNMatrix(n, n) {
  std::copy_n(rowMajor, static_cast<size_t>(n) * n, GetData());
}

namespace {

// Room for one factorisation and its solutions: on the stack for the sizes of marched systems. N is the size when the
// compiler shall know it, else 0.
template <int N>
struct Room {
  explicit Room(int) {}
  double lu[N * N], inverse[N], weight[N], x[N], rest[N], correction[N];
  int row[N];
};
template <>
struct Room<0> {
  explicit Room(int n)
      : values(static_cast<size_t>(n) * (n + 5)),
        rows(n),
        lu(values.data()),
        inverse(lu + static_cast<size_t>(n) * n),
        weight(inverse + n),
        x(weight + n),
        rest(x + n),
        correction(rest + n),
        row(rows.data()) {}
  // The vectors must stay declared before the pointers: members are initialised in order of
  // declaration, and the pointers are taken from the vectors' storage.
  std::vector<double> values;
  std::vector<int> rows;
  double *lu, *inverse, *weight, *x, *rest, *correction;
  int* row;
};

// Triangular factors of a square matrix with partial pivoting. Rows are compared as if each were divided by its largest
// element, without rounding any: the factors are those of the matrix itself.
template <int N>
class Factors {
 public:
  Factors(const double* matrix, int n, Room<N>& room) : n_(n), room_(room) {
    const int size = Size();
    double* const lu = room.lu;
    double* const weight = room.weight;
    for (int i = 0; i < size; ++i) {
      double largest = 0;
      for (int j = 0; j < size; ++j) {
        const double value = matrix[i * size + j];
        lu[i * size + j] = value;
        largest = std::max(largest, std::fabs(value));
      }
      // A row of zeros gets weight 0, so it can never win as a pivot and the matrix ends up
      // singular without a division by zero.
      weight[i] = largest > 0 ? 1 / largest : 0;
      room.row[i] = i;
    }
    const double smallest = 64 * std::numeric_limits<double>::epsilon() * size;
    for (int k = 0; k < size; ++k) {
      int best = k;
      double pivot = std::fabs(lu[k * size + k]) * weight[k];
      for (int i = k + 1; i < size; ++i) {
        const double candidate = std::fabs(lu[i * size + k]) * weight[i];
        if (candidate > pivot) pivot = candidate, best = i;
      }
      // Written as a negation so that a NaN pivot counts as singular too. The elimination goes on
      // regardless, because the determinant needs the whole diagonal.
      if (!(pivot > smallest)) isSingular_ = true;
      // The weight and the original row number must move with the row: later pivot choices read
      // the one, the solution reads the other to permute the right-hand side. Each exchange also
      // flips the sign of the determinant. For the rows (0, 1) and (1, 0) one exchange leaves the
      // diagonal 1, 1 and the sign -1, hence -1.
      if (best != k) {
        for (int j = 0; j < size; ++j) std::swap(lu[k * size + j], lu[best * size + j]);
        std::swap(weight[k], weight[best]);
        std::swap(room.row[k], room.row[best]);
        sign_ = -sign_;
      }
      const double diagonal = lu[k * size + k];
      room.inverse[k] = diagonal != 0 ? 1 / diagonal : 0;
      for (int i = k + 1; i < size; ++i) {
        // The factor stays where the elimination made a zero, so the lower triangle ends up
        // holding the multipliers that the forward substitution needs. Its diagonal of ones is not
        // stored.
        const double factor = lu[i * size + k] *= room.inverse[k];
        for (int j = k + 1; j < size; ++j) lu[i * size + j] -= factor * lu[k * size + j];
      }
    }
  }

  bool IsSingular() const { return isSingular_; }
  // Does not look at the singularity flag: a nearly singular matrix still gives its small product.
  double Determinant() const {
    double product = sign_;
    for (int k = 0; k < Size(); ++k) product *= room_.lu[k * Size() + k];
    return product;
  }
  void Solve(const double* rhs, double* x) const {  // x is not rhs
    const int size = Size();
    const double* const lu = room_.lu;
    // Reads the right-hand side in pivot order while writing x in natural order, which is why the
    // two must not overlap.
    for (int i = 0; i < size; ++i) x[i] = rhs[room_.row[i]];
    // Column by column: the subtractions do not wait for each other.
    for (int j = 0; j < size; ++j)
      for (int i = j + 1; i < size; ++i) x[i] -= lu[i * size + j] * x[j];
    for (int j = size - 1; j >= 0; --j) {
      x[j] *= room_.inverse[j];
      for (int i = 0; i < j; ++i) x[i] -= lu[i * size + j] * x[j];
    }
  }
  // Takes away the error that the elimination left in x.
  void Refine(const double* matrix, const double* rhs, double* x) const {
    // Needs the unfactored matrix and right-hand side: what they leave over at x is solved with
    // the same factors and added as a correction. The room's rest and correction are overwritten,
    // so x must be neither of them.
    const int size = Size();
    for (int i = 0; i < size; ++i) {
      double sum = rhs[i];
      for (int j = 0; j < size; ++j) sum -= matrix[i * size + j] * x[j];
      room_.rest[i] = sum;
    }
    Solve(room_.rest, room_.correction);
    for (int i = 0; i < size; ++i) x[i] += room_.correction[i];
  }

 private:
  int Size() const { return N ? N : n_; }

  const int n_;
  Room<N>& room_;
  double sign_ = 1;
  bool isSingular_ = false;
};

template <int N>
VekMathDiagnostic SolveSize(const double* matrix, int n, const double* rhs, double* x) {
  Room<N> room(n);
  const Factors<N> factors(matrix, n, room);
  if (factors.IsSingular()) return VekMathSingularSystem;
  // The solution is built in the room and copied last, since the refinement reads the right-hand
  // side again and the caller may have passed one array for both.
  factors.Solve(rhs, room.x);
  if (N == 0 || N >= 4) factors.Refine(matrix, rhs, room.x);
  std::copy_n(room.x, n, x);
  return VekMathOK;
}

// The smallest sizes, written out with the same weights and the same bound. A row is its coefficients, its right-hand
// side and its largest element; rows are compared by cross products instead of quotients.
constexpr double kPivotBound = 64 * std::numeric_limits<double>::epsilon();

template <>
VekMathDiagnostic SolveSize<2>(const double* m, int, const double* rhs, double* x) {
  struct Row {
    double a, b, rhs, size;
  };
  Row p{m[0], m[1], rhs[0], std::max(std::fabs(m[0]), std::fabs(m[1]))};
  Row q{m[2], m[3], rhs[1], std::max(std::fabs(m[2]), std::fabs(m[3]))};
  // Compares |q.a| / q.size with |p.a| / p.size without dividing. For the rows (1, 1000) and (1,
  // 1) this is 1 * 1000 > 1 * 1, so the second row becomes the pivot although the first elements
  // are equal.
  if (std::fabs(q.a) * p.size > std::fabs(p.a) * q.size) std::swap(p, q);
  // With p.a = 0 these become infinite or NaN, but the test below then fails on p.a and none of
  // them reaches x.
  const double inverse = 1 / p.a, factor = q.a * inverse, pivot = q.b - factor * p.b;
  constexpr double kSmallest = 2 * kPivotBound;
  if (!(std::fabs(p.a) > kSmallest * p.size && std::fabs(pivot) > kSmallest * q.size)) return VekMathSingularSystem;
  const double y = (q.rhs - factor * p.rhs) / pivot;
  x[0] = (p.rhs - p.b * y) * inverse;
  x[1] = y;
  return VekMathOK;
}

template <>
VekMathDiagnostic SolveSize<3>(const double* m, int, const double* rhs, double* x) {
  struct Row {
    double a, b, c, rhs, size;
    // The size is computed from a, b and c, so it must stay declared after them. It keeps the
    // magnitude of the original row through the elimination, as the singularity test requires.
    Row(const double* row, double value)
        : a(row[0]),
          b(row[1]),
          c(row[2]),
          rhs(value),
          size(std::max(std::fabs(a), std::max(std::fabs(b), std::fabs(c)))) {}
    void Subtract(double factor, const Row& other) {
      b -= factor * other.b;
      c -= factor * other.c;
      rhs -= factor * other.rhs;
    }
  };
  Row p(m, rhs[0]), q(m + 3, rhs[1]), r(m + 6, rhs[2]);
  if (std::fabs(q.a) * p.size > std::fabs(p.a) * q.size) std::swap(p, q);
  // Compares with the winner of the first exchange, so p ends up with the relatively largest first
  // element of the three.
  if (std::fabs(r.a) * p.size > std::fabs(p.a) * r.size) std::swap(p, r);
  const double inverseA = 1 / p.a;
  q.Subtract(q.a * inverseA, p);
  r.Subtract(r.a * inverseA, p);
  if (std::fabs(r.b) * q.size > std::fabs(q.b) * r.size) std::swap(q, r);
  const double inverseB = 1 / q.b;
  r.Subtract(r.b * inverseB, q);
  constexpr double kSmallest = 3 * kPivotBound;
  if (!(std::fabs(p.a) > kSmallest * p.size && std::fabs(q.b) > kSmallest * q.size &&
        std::fabs(r.c) > kSmallest * r.size))
    return VekMathSingularSystem;
  const double z = r.rhs / r.c, y = (q.rhs - q.c * z) * inverseB;
  x[0] = (p.rhs - p.b * y - p.c * z) * inverseA;
  x[1] = y;
  x[2] = z;
  return VekMathOK;
}

// Calls the action with the size as a constant, 0 for the large ones.
template <class Action>
auto WithSize(int n, Action action) {
  using std::integral_constant;
  // The size travels as the type of the argument, so the action can use it as a template argument.
  // All branches must return the same type.
  switch (n) {
    case 1:
      return action(integral_constant<int, 1>());
    case 2:
      return action(integral_constant<int, 2>());
    case 3:
      return action(integral_constant<int, 3>());
    case 4:
      return action(integral_constant<int, 4>());
    case 5:
      return action(integral_constant<int, 5>());
    case 6:
      return action(integral_constant<int, 6>());
    case 7:
      return action(integral_constant<int, 7>());
    case 8:
      return action(integral_constant<int, 8>());
    default:
      return action(integral_constant<int, 0>());
  }
}

}  // namespace

VekMathDiagnostic VekMathNxNMatrix::Solve(double* rhsAndSolution, int mode) const {
  // One array may serve as both input and output because each solver finishes reading the
  // right-hand side before it writes x.
  return Solve(rhsAndSolution, rhsAndSolution, mode);
}

VekMathDiagnostic VekMathNxNMatrix::Solve(const double* rhs, double* x, int) const {
  return WithSize(GetRows(), [&](auto size) { return SolveSize<size()>(GetData(), GetRows(), rhs, x); });
}

double VekMathNxNMatrix::Determinant() const {
  return WithSize(GetRows(), [&](auto size) {
    Room<size()> room(GetRows());
    return Factors<size()>(GetData(), GetRows(), room).Determinant();
  });
}

// The cofactor formulas use neither pivoting nor division; larger sizes fall back to the
// factorisation.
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
  // Uses the heap version for every size. One factorisation serves all n columns.
  Room<0> room(n);
  const Factors<0> factors(GetData(), n, room);
  if (factors.IsSingular()) return VekMathSingularSystem;
  VekMathNxNMatrix inverse(n);
  std::vector<double> unit(n);
  for (int j = 0; j < n; ++j) {
    // Column j of the inverse solves the system for unit vector j. The 1 is taken back at the end
    // of each pass, so that the next vector is a unit vector again.
    unit[j] = 1;
    factors.Solve(unit.data(), room.x);
    factors.Refine(GetData(), unit.data(), room.x);
    for (int i = 0; i < n; ++i) inverse.SetCoef(i, j, room.x[i]);
    unit[j] = 0;
  }
  // Assigned last, because `out` may be this very matrix, whose coefficients each refinement still
  // reads.
  out = inverse;
  return VekMathOK;
}
