#include "VekMathMxNMatrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

VekMathMxNMatrix::VekMathMxNMatrix(int rows, int columns) { Resize(rows, columns); }

VekMathMxNMatrix::VekMathMxNMatrix(const VekMathMxNMatrix& other) : VekPooled(other) {
  Adopt(other.rows_, other.columns_);
  std::copy_n(other.data_, static_cast<size_t>(rows_) * columns_, data_);
}

VekMathMxNMatrix& VekMathMxNMatrix::operator=(const VekMathMxNMatrix& other) {
  if (this == &other) return *this;
  Adopt(other.rows_, other.columns_);
  std::copy_n(other.data_, static_cast<size_t>(rows_) * columns_, data_);
  return *this;
}

VekMathMxNMatrix::~VekMathMxNMatrix() {
  if (data_ != own_) delete[] data_;
}

void VekMathMxNMatrix::Adopt(int rows, int columns) {
  const size_t size = static_cast<size_t>(rows) * columns;
  if (size != static_cast<size_t>(rows_) * columns_) {
    double* room = size <= kInside ? own_ : new double[size];
    if (data_ != own_) delete[] data_;
    data_ = room;
  }
  rows_ = rows;
  columns_ = columns;
}

void VekMathMxNMatrix::Resize(int rows, int columns) {
  Adopt(rows, columns);
  std::fill_n(data_, static_cast<size_t>(rows_) * columns_, 0.0);
}

double VekMathMxNMatrix::SchurNorm() const {
  const size_t size = static_cast<size_t>(rows_) * columns_;
  double largest = 0, sum = 0;
  for (size_t k = 0; k < size; ++k) largest = std::max(largest, std::fabs(data_[k]));
  if (largest == 0) return 0;
  for (size_t k = 0; k < size; ++k) sum += (data_[k] / largest) * (data_[k] / largest);
  return largest * std::sqrt(sum);
}

namespace {

// Columns of equal length, one after the other: what rotations and reflections of columns want.
class Columns {
 public:
  Columns(int length, int count) : length_(length), values_(static_cast<size_t>(length) * count) {}
  double* operator[](int j) { return values_.data() + static_cast<size_t>(j) * length_; }
  const double* operator[](int j) const { return values_.data() + static_cast<size_t>(j) * length_; }

 private:
  int length_;
  std::vector<double> values_;
};

double Dot(const double* a, const double* b, int n) {
  double sum = 0;
  for (int i = 0; i < n; ++i) sum += a[i] * b[i];
  return sum;
}

void Rotate(double* a, double* b, int n, double cosine, double sine) {
  for (int i = 0; i < n; ++i) {
    const double x = a[i], y = b[i];
    a[i] = cosine * x - sine * y;
    b[i] = sine * x + cosine * y;
  }
}

// Householder reduction of m x n columns (m > n) to an upper triangle. The reflections stay below the diagonal, their
// first components in `heads`.
void ReduceToTriangle(Columns& a, int m, int n, std::vector<double>& heads) {
  heads.assign(n, 0);
  for (int k = 0; k < n; ++k) {
    double* v = a[k] + k;
    const double norm = std::sqrt(Dot(v, v, m - k));
    if (norm == 0) continue;
    const double diagonal = v[0] > 0 ? -norm : norm;
    v[0] -= diagonal;
    const double square = Dot(v, v, m - k);
    for (int j = k + 1; j < n; ++j) {
      double* column = a[j] + k;
      const double factor = 2 * Dot(v, column, m - k) / square;
      for (int i = 0; i < m - k; ++i) column[i] -= factor * v[i];
    }
    heads[k] = v[0];
    v[0] = diagonal;
  }
}

// Applies the reflections of ReduceToTriangle to a column of length m, last first: from the triangle's space back.
void ApplyReflections(const Columns& a, int m, int n, const std::vector<double>& heads, double* column) {
  for (int k = n - 1; k >= 0; --k) {
    if (heads[k] == 0) continue;
    const double* v = a[k] + k;
    const double head = heads[k];
    const double square = head * head + Dot(v + 1, v + 1, m - k - 1);
    const double factor = 2 * (head * column[k] + Dot(v + 1, column + k + 1, m - k - 1)) / square;
    column[k] -= factor * head;
    for (int i = 1; i < m - k; ++i) column[k + i] -= factor * v[i];
  }
}

// Rotates pairs of columns until all are orthogonal (one-sided Jacobi), and `v` along with them. False when the sweeps
// run out, which finite numbers do not reach.
bool Orthogonalise(Columns& a, int m, int n, Columns& v) {
  constexpr int kSweeps = 60;
  const double orthogonal = std::numeric_limits<double>::epsilon() * (m + 2);  // the rounding of a sum of m products
  for (int sweep = 0; sweep < kSweeps; ++sweep) {
    bool changed = false;
    double largest = 0;
    for (int j = 0; j < n; ++j) largest = std::max(largest, Dot(a[j], a[j], m));
    const double nothing = largest * 1e-34;  // a column of rounding errors has no direction
    for (int p = 0; p + 1 < n; ++p)
      for (int q = p + 1; q < n; ++q) {
        const double pp = Dot(a[p], a[p], m), qq = Dot(a[q], a[q], m), pq = Dot(a[p], a[q], m);
        if (!std::isfinite(pp + qq)) return false;
        if (std::fabs(pq) <= orthogonal * std::sqrt(pp) * std::sqrt(qq) || std::min(pp, qq) <= nothing) continue;
        changed = true;
        const double ratio = (qq - pp) / (2 * pq);
        const double tangent = std::copysign(1 / (std::fabs(ratio) + std::sqrt(1 + ratio * ratio)), ratio);
        const double cosine = 1 / std::sqrt(1 + tangent * tangent), sine = tangent * cosine;
        Rotate(a[p], a[q], m, cosine, sine);
        Rotate(v[p], v[q], n, cosine, sine);
      }
    if (!changed) return true;
  }
  return false;
}

// Gives column k a unit vector orthogonal to the columns before it: of all axes the one least covered by them.
void CompleteColumn(Columns& u, int m, int k) {
  int axis = 0;
  double least = 2;
  for (int i = 0; i < m; ++i) {
    double covered = 0;
    for (int j = 0; j < k; ++j) covered += u[j][i] * u[j][i];
    if (covered < least) least = covered, axis = i;
  }
  double* column = u[k];
  std::fill_n(column, m, 0.0);
  column[axis] = 1;
  for (int pass = 0; pass < 2; ++pass)
    for (int j = 0; j < k; ++j) {
      const double part = Dot(u[j], column, m);
      for (int i = 0; i < m; ++i) column[i] -= part * u[j][i];
    }
  const double norm = std::sqrt(Dot(column, column, m));
  for (int i = 0; i < m; ++i) column[i] /= norm;
}

}  // namespace

VekMathDiagnostic VekMathMxNMatrix::SVD(VekMathMxNMatrix& U, double* W, VekMathMxNMatrix& V) const {
  const int n = columns_, count = std::min(rows_, columns_);
  const double size = SchurNorm();
  if (!std::isfinite(size)) return VekMathNoConvergence;
  const double unit = size > 0 ? size : 1;
  // A wide matrix gets rows of zeros: V then comes out complete. A tall one is brought to a triangle first.
  const int m = std::max(rows_, columns_);
  const bool isTall = rows_ > columns_ + columns_ / 2;
  Columns tall(m, n), v(n, n);
  for (int j = 0; j < n; ++j) {
    for (int i = 0; i < rows_; ++i) tall[j][i] = GetCoef(i, j) / unit;
    v[j][j] = 1;
  }
  std::vector<double> heads;
  const int length = isTall ? n : m;
  Columns small(length, n);
  if (isTall) ReduceToTriangle(tall, m, n, heads);
  for (int j = 0; j < n; ++j) std::copy_n(tall[j], isTall ? j + 1 : m, small[j]);
  if (!Orthogonalise(small, length, n, v)) return VekMathNoConvergence;

  std::vector<double> norms(n);
  std::vector<int> order(n);
  for (int j = 0; j < n; ++j) {
    norms[j] = std::sqrt(Dot(small[j], small[j], length));
    order[j] = j;
  }
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return norms[a] > norms[b]; });

  Columns u(rows_, count);
  std::vector<double> column(m);
  constexpr double kNull = 1e-15;  // below, a column has no direction of its own
  for (int k = 0; k < count; ++k) {
    const double norm = norms[order[k]];
    if (norm <= kNull) {
      CompleteColumn(u, rows_, k);
      continue;
    }
    std::fill(column.begin(), column.end(), 0.0);
    for (int i = 0; i < length; ++i) column[i] = small[order[k]][i] / norm;
    if (isTall) ApplyReflections(tall, m, n, heads, column.data());
    std::copy_n(column.data(), rows_, u[k]);
  }
  const int rows = rows_;
  for (int k = 0; k < count; ++k) W[k] = norms[order[k]] * unit;
  U.Resize(rows, count);  // this matrix may be U or V: it is not read any more
  V.Resize(n, n);
  for (int k = 0; k < count; ++k)
    for (int i = 0; i < rows; ++i) U.SetCoef(i, k, u[k][i]);
  for (int k = 0; k < n; ++k)
    for (int i = 0; i < n; ++i) V.SetCoef(i, k, v[order[k]][i]);
  return VekMathOK;
}
