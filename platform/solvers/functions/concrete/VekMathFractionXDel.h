#pragma once

#include "VekMathFractionX.h"

// A fraction that owns its two functions.
class PELMORA_EXPORT VekMathFractionXDel : public VekMathFractionX {
 public:
  VekMathFractionXDel(VekMathFunctionX* num, VekMathFunctionX* den, const VekTolerance& tolerance)
      : VekMathFractionX(num, den, tolerance, true) {}
  const char* IsA() const override { return "VekMathFractionXDel"; }
};
