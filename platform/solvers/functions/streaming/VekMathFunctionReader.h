#pragma once

#include "VekMathFunctionGeneral.h"

// Reads the platform's own functions. Each type id is a class for good: new ones are added, none is changed.
class VekMathFunctionReader {
 public:
  enum Type : short {
    PolynomX = 1,
    LinearX,
    CubicX,
    QuinticX,
    CombinationX,
    CompositionX,
    CompositionXYToX,
    SumSquareX,
    FractionX,
    ScaleFunctionX,
    TrigonometricX,
    ArctanCosX,
    Transfo2DFunctionX,
    FunctionXYToX,
    PiecewiseX,
    PolynomXY = 101,
    CombinationXY,
    FractionXY,
    PiecewiseXY,
    ScaleFunctionXY,
    SingleMemoryXY,
    SquareDistXYs
  };
  static short GetType(const char* className);  // 0: not one of the platform's

  // A new function, or null for an unknown type. Wrong data throws.
  static VekMathFunctionX* ReadX(VekMathStream&, short type, const VekTolerance&);
  static VekMathFunctionXY* ReadXY(VekMathStream&, short type, const VekTolerance&);
};
