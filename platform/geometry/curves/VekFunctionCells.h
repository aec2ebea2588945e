#pragma once

#include <vector>

#include "VekMathBernstein.h"

class VekMathFunctionX;

// Polynomial forms of a smooth function over even cells of a range, interpolated once and kept with their measured
// errors: solvers then work on it as fast as on a polynomial of low degree.
struct VekFunctionCells {
  double low = 0, high = 0;
  std::vector<VekMathBernstein> cells;  // none where the function is not smooth enough

  // `unit`: the size of values that counts as a length of the model.
  static VekFunctionCells Interpolate(const VekMathFunctionX& f, double low, double high, double unit);
  // The form over an interval that lies inside one cell, up to rounding; else false.
  bool GetBernstein(double from, double to, VekMathBernstein& out) const;
};
