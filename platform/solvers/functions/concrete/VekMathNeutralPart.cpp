/*
 * Points a part at a shared zero function, made on first use and kept for the program's run.
 */
#include "VekMathLinearX.h"
#include "VekMathParts.h"
#include "VekMathPolynomXY.h"

void VekMathGetNeutralPart(const VekMathFunctionX*& part) {
  static const VekMathPolynomX zero;
  part = &zero;
}

void VekMathGetNeutralPart(const VekMathFunctionXY*& part) {
  static const double c[1] = {0.0};
  static const VekMathPolynomXY zero(0, 0, c, 0.0, 0.0);
  part = &zero;
}
