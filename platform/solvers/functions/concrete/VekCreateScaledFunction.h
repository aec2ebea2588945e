#pragma once

#include "PelmoraExport.h"

class VekMathAttrScaleOption;
class VekMathFunctionX;

// A function whose value and variable have the powers of length `from`, in a model scaled by s and with the powers
// `to`: y -> s^(toF - fromF) f(y / s^(toX - fromX)). Borrows f; the caller owns the result.
PELMORA_EXPORT VekMathFunctionX* VekCreateScaledFunction(double s, const VekMathFunctionX* f,
                                                         const VekMathAttrScaleOption& from,
                                                         const VekMathAttrScaleOption& to);
