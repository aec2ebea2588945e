#pragma once

#include "VekMathVector2D.h"

class VekTolerance;

// A 2x2 matrix; the identity by default. Coefficients are given BY ROWS (VekMathTransformation2D's by columns).
class PELMORA_EXPORT VekMath2x2Matrix : public VekPooled {
 public:
  constexpr VekMath2x2Matrix() : m_{{1, 0}, {0, 1}} {}
  constexpr VekMath2x2Matrix(double a11, double a12, double a21, double a22) : m_{{a11, a12}, {a21, a22}} {}
  VekMath2x2Matrix(const VekMathVector2D&, const VekMathVector2D&, int flag);  // 0: the columns, 1: the rows

  void SetCoef(double a11, double a12, double a21, double a22) { *this = VekMath2x2Matrix(a11, a12, a21, a22); }
  void GetCoef(double& a11, double& a12, double& a21, double& a22) const {
    a11 = m_[0][0], a12 = m_[0][1], a21 = m_[1][0], a22 = m_[1][1];
  }
  double GetCoef(int i, int j) const { return m_[i][j]; }  // from 0
  constexpr double Determinant() const { return m_[0][0] * m_[1][1] - m_[0][1] * m_[1][0]; }
  // 1, or 0 for a singular matrix: |det| within the relative epsilon of the product of the column norms, whatever the
  // units. The output is then untouched.
  int Inverse(VekMath2x2Matrix& out) const;
  VekMathVector2D operator*(const VekMathVector2D& v) const {
    return {m_[0][0] * v[0] + m_[0][1] * v[1], m_[1][0] * v[0] + m_[1][1] * v[1]};
  }
  VekMath2x2Matrix operator*(const VekMath2x2Matrix& n) const {
    return {m_[0][0] * n.m_[0][0] + m_[0][1] * n.m_[1][0], m_[0][0] * n.m_[0][1] + m_[0][1] * n.m_[1][1],
            m_[1][0] * n.m_[0][0] + m_[1][1] * n.m_[1][0], m_[1][0] * n.m_[0][1] + m_[1][1] * n.m_[1][1]};
  }

  // The real eigenvalues of a general matrix, ascending: 0 (complex pair), 1 or 2, with a unit vector where there is
  // one. Two values closer than `parameter` (0: the relative epsilon) times the matrix' largest coefficient count as
  // one; a multiple of the identity then has the vector (1, 0).
  int EigenVectors(const VekTolerance&, double parameter, double* values, unsigned char* hasVector,
                   VekMathVector2D* vectors) const;

 private:
  double m_[2][2];
};
