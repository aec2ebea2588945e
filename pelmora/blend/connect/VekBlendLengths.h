#pragma once

#include "VekBlendSides.h"
#include "VekMathImplicitSystem.h"

// Measures ways of all unknowns of a blend by the lengths that they stand for, whatever the parameters of its supports
// are.
class VekBlendLengths {
 public:
  VekBlendLengths(const VekBlendSides& sides, int unknowns) : unknowns_(unknowns) {
    sides.FindLengths(unknowns, squares_);
    for (int k = 0; k < unknowns; ++k) squares_[k] *= squares_[k];
  }
  double GetSquare(int unknown) const { return squares_[unknown]; }  // of what its unit is worth
  double Dot(const double* a, const double* b) const {
    double sum = 0;
    for (int k = 0; k < unknowns_; ++k) sum += squares_[k] * a[k] * b[k];
    return sum;
  }
  // Of the way between two places, and another one.
  double Dot(const double* from, const double* to, const double* other) const {
    double sum = 0;
    for (int k = 0; k < unknowns_; ++k) sum += squares_[k] * (to[k] - from[k]) * other[k];
    return sum;
  }
  double MeasureSquare(const double* from, const double* to) const {
    double sum = 0;
    for (int k = 0; k < unknowns_; ++k) sum += squares_[k] * (to[k] - from[k]) * (to[k] - from[k]);
    return sum;
  }

 private:
  const int unknowns_;
  double squares_[kVekUnknowns];
};
