#pragma once

#include "VekMathVector2D.h"

// A unit vector in a plane; (1, 0) by default. Every constructor normalises, SetCoord stores what it is given.
class PELMORA_EXPORT VekMathDirection2D : public VekMathVector2D {
 public:
  constexpr VekMathDirection2D() : VekMathVector2D(1, 0) {}
  VekMathDirection2D(double x, double y) : VekMathVector2D(x, y) { Normalize(); }
  VekMathDirection2D(const VekMathVector2D& v) : VekMathVector2D(v) { Normalize(); }
};
