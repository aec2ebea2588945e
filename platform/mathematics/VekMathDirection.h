#pragma once

#include "VekMathVector.h"

// A unit vector; (1, 0, 0) by default. Every constructor normalises (VekMathVector::Normalize). SetCoord stores what it
// is given: (0, 0, 0) then stands for "no direction".
class PELMORA_EXPORT VekMathDirection : public VekMathVector {
 public:
  constexpr VekMathDirection() : VekMathVector(1, 0, 0) {}
  VekMathDirection(double x, double y, double z) : VekMathVector(x, y, z) { Normalize(); }
  VekMathDirection(const VekMathVector& v) : VekMathVector(v) { Normalize(); }
};
