/*
 * Turns differences of length powers into one factor for the value and one for the variable.
 */
#include "VekCreateScaledFunction.h"

#include <cmath>

#include "VekMathAttrScaleOption.h"
#include "VekMathScaleFunctionX.h"

VekMathFunctionX* VekCreateScaledFunction(double s, const VekMathFunctionX* f, const VekMathAttrScaleOption& from,
                                          const VekMathAttrScaleOption& to) {
  const int value = to.GetCoordPowerScaleF(0) - from.GetCoordPowerScaleF(0);
  const int variable = to.GetCoordPowerScaleX(0) - from.GetCoordPowerScaleX(0);
  // With s = 10 and both differences 1, this is 10 f(y / 10).
  return new VekMathScaleFunctionX(f, std::pow(s, value), std::pow(s, -variable));
}
