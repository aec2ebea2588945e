#pragma once

#include "PelmoraExport.h"

class VekMathFunctionX;
class VekMathInterval;

// Checks a function's derivatives against differences.
struct PELMORA_EXPORT VekMathCheckFunctionX {
  VekMathCheckFunctionX(const VekMathFunctionX&, double tolerance);
  // Checks at x and at n samples of the interval. Returns 0, or the order of the first derivative that disagrees.
  int CheckAll(double x, const VekMathInterval&, int n);

 private:
  const VekMathFunctionX& f_;
  double tolerance_;
};
