#include "VekMathTransformation.h"

#include "VekMathConstants.h"
#include "VekMathLine.h"

VekMathTransformation::VekMathTransformation(double angle, const VekMathLine& axis) {
  const VekMathVector d = axis.GetDirection();
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const double half = std::sin(0.5 * angle), versine = 2 * half * half;  // 1 - cosine, exact for small angles too
  const auto turned = [&](const VekMathVector& v) { return v * cosine + (d ^ v) * sine + d * (d * v * versine); };
  m_ = VekMath3x3Matrix(turned(VekMathI), turned(VekMathJ), turned(VekMathK));
  // Of the axis point only the part across the axis moves: the translation then holds no error along it.
  VekMathVector across = axis.GetOrigin() - VekMathO;
  across -= d * (d * across);
  t_ = across * versine - (d ^ across) * sine;
}

void VekMathTransformation::Set(const VekMathAxis& from, const VekMathAxis& to) {
  const VekMath3x3Matrix source(from.GetFirstDirection(), from.GetSecondDirection(), from.GetThirdDirection());
  const VekMath3x3Matrix target(to.GetFirstDirection(), to.GetSecondDirection(), to.GetThirdDirection());
  VekMath3x3Matrix inverse;
  source.Inverse(inverse);  // an axis system is never flat
  m_ = target * inverse;
  t_ = (to.GetOrigin() - VekMathO) - m_ * (from.GetOrigin() - VekMathO);
}

int VekMathTransformation::Inverse(VekMathTransformation& out) const {
  VekMath3x3Matrix inverse;
  if (!m_.Inverse(inverse)) return 0;
  out = VekMathTransformation(inverse, -(inverse * t_));
  return 1;
}
