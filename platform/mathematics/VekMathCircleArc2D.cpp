/*
 * Finds the circle through three points by working relative to the first one, which reduces the
 * centre to two linear equations.
 */
#include "VekMathCircleArc2D.h"

#include <algorithm>

int VekMathCircleArc2D::Set(const VekMathPoint2D& a, const VekMathPoint2D& b, const VekMathPoint2D& c,
                            double tolerance) {
  const VekMathVector2D toB = b - a, toC = c - a;
  const double twiceArea = toB ^ toC, longest = std::max({toB.Norm(), toC.Norm(), b.DistanceTo(c)});
  if (!(std::fabs(twiceArea) > tolerance * longest)) return 0;  // the smallest height of the triangle
  const double squareB = toB.SquareNorm(), squareC = toC.SquareNorm();
  // For (0,0), (2,0), (0,2), twiceArea is 4 and both squares are 4, giving the centre (1,1).
  const VekMathVector2D toCenter((toC[1] * squareB - toB[1] * squareC) / (2 * twiceArea),
                                 (toB[0] * squareC - toC[0] * squareB) / (2 * twiceArea));
  center_ = a + toCenter;
  radius_ = toCenter.Norm();
  return 1;
}
