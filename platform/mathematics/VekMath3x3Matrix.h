#pragma once

#include "VekMathVector.h"

// A 3x3 matrix; the identity by default.
class PELMORA_EXPORT VekMath3x3Matrix : public VekPooled {
 public:
  constexpr VekMath3x3Matrix() : m_{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}} {}
  explicit VekMath3x3Matrix(const double* nineRowMajor);
  constexpr VekMath3x3Matrix(const VekMathVector& c1, const VekMathVector& c2, const VekMathVector& c3)  // the columns
      : m_{{c1[0], c2[0], c3[0]}, {c1[1], c2[1], c3[1]}, {c1[2], c2[2], c3[2]}} {}

  double GetCoef(int i, int j) const { return m_[i][j]; }  // from 0
  void SetCoef(int i, int j, double value) { m_[i][j] = value; }
  VekMathVector GetColumn(int j) const { return {m_[0][j], m_[1][j], m_[2][j]}; }
  double InfiniteNorm() const;  // the largest sum of absolute values of a row
  double Determinant() const { return GetColumn(0) * (GetColumn(1) ^ GetColumn(2)); }
  int Inverse(VekMath3x3Matrix& out) const;  // 1, or 0 as VekMath2x2Matrix::Inverse
  VekMath3x3Matrix operator/(double) const;
  VekMathVector operator*(const VekMathVector& v) const {
    return {m_[0][0] * v[0] + m_[0][1] * v[1] + m_[0][2] * v[2], m_[1][0] * v[0] + m_[1][1] * v[1] + m_[1][2] * v[2],
            m_[2][0] * v[0] + m_[2][1] * v[1] + m_[2][2] * v[2]};
  }
  VekMath3x3Matrix operator*(const VekMath3x3Matrix& n) const {
    return {*this * n.GetColumn(0), *this * n.GetColumn(1), *this * n.GetColumn(2)};
  }

  // Of a symmetric matrix: n = 3 eigenvalues, ascending, each with a unit vector; the vectors are orthonormal. `ok` is
  // 0, and nothing else is written, when the matrix is not symmetric.
  void EigenVectors(int& n, double* values, unsigned char* hasVector, VekMathVector* vectors, unsigned char& ok) const;

 private:
  double m_[3][3];
};
