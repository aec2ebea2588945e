#pragma once

#include "VekMathAttribute.h"

// The power of length of each value, variable and constraint: a squared distance over a length is (2, 1), the sine of
// an angle (0, 1), a curvature (-1, 1). A solver multiplies its own default thresholds by the model scale to that
// power.
class PELMORA_EXPORT VekMathAttrScaleOption : public VekMathAttribute {
 public:
  VekMathAttrScaleOption(int valuePower, int variablePower);
  // Equations, unknowns, constraints. At most 16 of each; beyond, the last power given holds.
  VekMathAttrScaleOption(int nF, const int* powersF, int nX, const int* powersX, int nG, const int* powersG);
  int GetCoordPowerScaleF(int i) const { return Get(0, i); }
  int GetCoordPowerScaleX(int i) const { return Get(1, i); }
  int GetCoordPowerScaleG(int i) const { return Get(2, i); }
  int _IsActive = 0;  // kept for its readers; an option in a list counts whatever it says

 private:
  static constexpr int kRoom = 16;
  void Set(int group, int n, const int* powers);
  int Get(int group, int i) const {
    const int n = counts_[group];
    return n == 0 ? 1 : powers_[group][i < 0 ? 0 : i < n ? i : n - 1];
  }
  signed char counts_[3] = {0, 0, 0};
  signed char powers_[3][kRoom] = {};
};
