/*
 * Scales a plane vector to unit length, giving a null one a fixed direction.
 */
#include "VekMathVector2D.h"

void VekMathVector2D::Normalize() {
  if (SquareNorm() == 1) return;
  const double norm = Norm();
  *this = norm == 0 ? VekMathVector2D(1, 0) : *this / norm;
}
