#pragma once

#include "VekMathNxNMatrix.h"

// The Jacobian that equations fill element by element. A marched system of N - 1 equations in N unknowns uses an N x N
// matrix, rows 0 to N - 2; the last row is free for the solver's closing equation.
class PELMORA_EXPORT VekMathNxNFullMatrix : public VekMathNxNMatrix {
 public:
  explicit VekMathNxNFullMatrix(int n) : VekMathNxNMatrix(n) {}
};
