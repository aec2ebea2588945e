/*
 * Computes torsion and regularity at one place of a curve from its derivatives alone.
 */
#include "VekCrvDerivatives.h"

#include "VekMathVector.h"
#include "VekTolerance.h"

double Torsion(const VekMathVector& d1, const VekMathVector& d2, const VekMathVector& d3) {
  const VekMathVector binormal = d1 ^ d2;
  const double square = binormal.SquareNorm(), size = d1.SquareNorm() * d2.SquareNorm();
  // The square equals size times sin^2 of the angle between d1 and d2, so the test measures that
  // angle. Null derivatives fail it and give 0.
  return square > VekGetDefaultTolerance().SquareRelativeEpsilon() * size ? (binormal * d3) / square : 0;
}

int IsARegularCrvParam(const VekMathVector& d1, const VekMathVector& d2) {
  constexpr double kCusp = 1e-9;  // a first derivative this small beside the second belongs to a cusp
  const double speed = d1.Norm();
  return speed > VekGetDefaultTolerance().MinLength() && speed > kCusp * d2.Norm();
}
