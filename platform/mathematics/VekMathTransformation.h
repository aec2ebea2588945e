#pragma once

#include "VekMath3x3Matrix.h"
#include "VekMathPoint.h"

class VekMathAxis;
class VekMathLine;

// An affine map of space, x' = M x + T; the identity by default.
class PELMORA_EXPORT VekMathTransformation : public VekPooled {
 public:
  constexpr VekMathTransformation() = default;
  constexpr VekMathTransformation(const VekMath3x3Matrix& m, const VekMathVector& t) : m_(m), t_(t) {}
  VekMathTransformation(double angle, const VekMathLine& axis);  // rotation by the right-hand rule, in radians
  // Maps the frame `from` onto the frame `to`. With the absolute frame as `to` it gives coordinates in `from`.
  VekMathTransformation(const VekMathAxis& from, const VekMathAxis& to) { Set(from, to); }
  void Set(const VekMathAxis& from, const VekMathAxis& to);

  void GetMatrix(VekMath3x3Matrix& m) const { m = m_; }
  void GetVector(VekMathVector& t) const { t = t_; }
  int Inverse(VekMathTransformation& out) const;  // 1, or 0 when singular, the output untouched

  VekMathPoint operator*(const VekMathPoint& p) const {
    const VekMathVector moved = m_ * VekMathVector(p[0], p[1], p[2]) + t_;
    return {moved[0], moved[1], moved[2]};
  }
  VekMathVector operator*(const VekMathVector& v) const { return m_ * v; }  // without T, not normalised
  VekMathTransformation operator*(const VekMathTransformation& g) const {   // (f * g)(x) = f(g(x))
    return {m_ * g.m_, m_ * g.t_ + t_};
  }

 private:
  VekMath3x3Matrix m_;
  VekMathVector t_;
};
