/*
 * Packs the powers of length into three rows: values, variables, constraints.
 */
#include "VekMathAttrScaleOption.h"

#include <algorithm>

VekMathAttrScaleOption::VekMathAttrScaleOption(int valuePower, int variablePower) : VekMathAttribute("ScaleOption") {
  // One power a row is enough, since Get repeats the last; row 2 stays empty and reads as 1.
  Set(0, 1, &valuePower);
  Set(1, 1, &variablePower);
}

VekMathAttrScaleOption::VekMathAttrScaleOption(int nF, const int* powersF, int nX, const int* powersX, int nG,
                                               const int* powersG)
    : VekMathAttribute("ScaleOption") {
  Set(0, nF, powersF);
  Set(1, nX, powersX);
  Set(2, nG, powersG);
}

void VekMathAttrScaleOption::Set(int group, int n, const int* powers) {
  // A null array empties its row; a count of 20 keeps 16 powers.
  counts_[group] = powers ? static_cast<signed char>(std::clamp(n, 0, kRoom)) : 0;
  for (int i = 0; i < counts_[group]; ++i)
    powers_[group][i] = static_cast<signed char>(std::clamp(powers[i], -100, 100));
}
