#pragma once

#include "VekMath2x2Matrix.h"
#include "VekMathPoint2D.h"

// An affine map of the plane, x' = M x + T; the identity by default. Its six coefficients run BY COLUMNS: a11, a21,
// a12, a22, t1, t2 (those of VekMath2x2Matrix by rows).
class PELMORA_EXPORT VekMathTransformation2D : public VekPooled {
 public:
  constexpr VekMathTransformation2D() = default;
  constexpr VekMathTransformation2D(const VekMath2x2Matrix& m, const VekMathVector2D& t) : m_(m), t_(t) {}

  void GetCoef(double c[6]) const;
  void SetCoef(const double c[6]);
  void GetMatrix(VekMath2x2Matrix& m) const { m = m_; }
  void GetVector(VekMathVector2D& t) const { t = t_; }
  double Determinant() const { return m_.Determinant(); }
  int Inverse(VekMathTransformation2D& out) const;  // 1, or 0 when singular, the output untouched

  VekMathPoint2D operator*(const VekMathPoint2D& p) const {
    const VekMathVector2D moved = m_ * VekMathVector2D(p[0], p[1]) + t_;
    return {moved[0], moved[1]};
  }
  VekMathVector2D operator*(const VekMathVector2D& v) const { return m_ * v; }  // without T, not normalised
  VekMathTransformation2D operator*(const VekMathTransformation2D& g) const {   // (f * g)(x) = f(g(x))
    return {m_ * g.m_, m_ * g.t_ + t_};
  }

 private:
  VekMath2x2Matrix m_;
  VekMathVector2D t_;
};
