#pragma once

#include "VekMathVector.h"

// A way from one point and direction to another: an arc, a straight stretch and an arc, each tangent to the next. No
// arc turns by more than a half turn.
struct VekBendPath {
  VekMathVector side0, side1;     // unit vectors from the first and from the last point to the centres of their arcs
  double angle0 = 0, angle1 = 0;  // by how much they turn
  VekMathVector straight;         // from the end of the first arc to the start of the second

  // The shortest way over `chord`, with unit directions at its ends; false when none was found. Directions that are
  // parallel have closed forms of their own, and whole families of ways: they don't belong here.
  bool Find(const VekMathVector& chord, const VekMathVector& start, const VekMathVector& end, double radius,
            double resolution);
};
