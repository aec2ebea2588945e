/*
 * Moves a plane map to and from six coefficients, and inverts it.
 */
#include "VekMathTransformation2D.h"

void VekMathTransformation2D::GetCoef(double c[6]) const {
  // The matrix takes rows, so a12 comes from c[2] and a21 from c[1].
  m_.GetCoef(c[0], c[2], c[1], c[3]);
  t_.GetCoord(c[4], c[5]);
}

void VekMathTransformation2D::SetCoef(const double c[6]) {
  m_.SetCoef(c[0], c[2], c[1], c[3]);
  t_.SetCoord(c[4], c[5]);
}

int VekMathTransformation2D::Inverse(VekMathTransformation2D& out) const {
  VekMath2x2Matrix inverse;
  if (!m_.Inverse(inverse)) return 0;
  // Solving x' = M x + T for x gives M^-1 x' - M^-1 T.
  out = VekMathTransformation2D(inverse, -(inverse * t_));
  return 1;
}
