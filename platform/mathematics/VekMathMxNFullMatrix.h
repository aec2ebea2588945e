#pragma once

#include "VekMathMxNMatrix.h"

// A matrix of any size with all its coefficients stored.
class PELMORA_EXPORT VekMathMxNFullMatrix : public VekMathMxNMatrix {
 public:
  VekMathMxNFullMatrix(int rows, int columns) : VekMathMxNMatrix(rows, columns) {}
};
