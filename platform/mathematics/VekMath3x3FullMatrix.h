#pragma once

#include "VekMathNxNFullMatrix.h"

// The Jacobian of three equations in three unknowns.
class PELMORA_EXPORT VekMath3x3FullMatrix : public VekMathNxNFullMatrix {
 public:
  VekMath3x3FullMatrix() : VekMathNxNFullMatrix(3) {}
};
