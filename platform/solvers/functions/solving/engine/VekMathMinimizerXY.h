#pragma once

#include "VekMathDiagnostic.h"

class VekMathAttrList;
class VekMathFunctionXY;
class VekMathInterval2D;
class VekMathSetOfPointsND;

// The global search behind MinimizeFunctionXY (sign 1) and MaximizeFunctionXY (sign -1).
class VekMinimizerXY {
 public:
  static VekMathDiagnostic Minimize(const VekMathFunctionXY&, const VekMathInterval2D&, VekMathSetOfPointsND& minima,
                                    const VekMathAttrList*, double sign);
};
