/*
 * Differs from its base in passing true for ownership and in its name; evaluation is inherited.
 */
#pragma once

#include "VekMathPiecewiseX.h"

// Owns its pieces.
class PELMORA_EXPORT VekMathPiecewiseXDel : public VekMathPiecewiseX {
 public:
  VekMathPiecewiseXDel(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces)
      : VekMathPiecewiseX(nbPieces, bounds, pieces, true) {}
  const char* IsA() const override { return "VekMathPiecewiseXDel"; }
};
