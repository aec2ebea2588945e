/*
 * Adds the norm, inverse, division and eigenvectors to a matrix stored by rows, mostly by treating
 * its columns as vectors. Eigenvectors come from the general symmetric solver, whose columns are
 * copied out as vectors.
 */
#include "VekMath3x3Matrix.h"

#include <algorithm>

#include "VekMathNxNFullSymMatrix.h"

VekMath3x3Matrix::VekMath3x3Matrix(const double* nine) { std::copy_n(nine, 9, &m_[0][0]); }

double VekMath3x3Matrix::InfiniteNorm() const {
  double largest = 0;
  for (const auto& row : m_) largest = std::max(largest, std::fabs(row[0]) + std::fabs(row[1]) + std::fabs(row[2]));
  return largest;
}

int VekMath3x3Matrix::Inverse(VekMath3x3Matrix& out) const {
  constexpr double kSingular = 1e-12;
  const VekMathVector a = GetColumn(0), b = GetColumn(1), c = GetColumn(2);
  // The rows of the inverse are these products over the determinant: bc times a is the
  // determinant, bc times b or c is 0. All is computed from copies, so `out` may be this matrix.
  const VekMathVector bc = b ^ c, ca = c ^ a, ab = a ^ b;
  const double det = a * bc;
  // Negated, so that a determinant that is no number is refused as well.
  if (!(std::fabs(det) > kSingular * a.Norm() * b.Norm() * c.Norm())) return 0;
  for (int j = 0; j < 3; ++j) {
    out.m_[0][j] = bc[j] / det;
    out.m_[1][j] = ca[j] / det;
    out.m_[2][j] = ab[j] / det;
  }
  return 1;
}

VekMath3x3Matrix VekMath3x3Matrix::operator/(double divisor) const {
  return {GetColumn(0) / divisor, GetColumn(1) / divisor, GetColumn(2) / divisor};
}

void VekMath3x3Matrix::EigenVectors(int& n, double* values, unsigned char* hasVector, VekMathVector* vectors,
                                    unsigned char& ok) const {
  VekMathNxNFullSymMatrix symmetric(3);
  VekMathNxNMatrix columns(3);
  // SetData answers 0 on success, so the solver sees only a matrix that was accepted.
  ok = symmetric.SetData(*this) == 0 && symmetric.EvalEigenVal(columns, values, 0, 1) == VekMathOK;
  if (!ok) return;
  n = 3;
  for (int k = 0; k < 3; ++k) {
    hasVector[k] = 1;
    vectors[k].SetCoord(columns.GetCoef(0, k), columns.GetCoef(1, k), columns.GetCoef(2, k));
  }
}
