#pragma once

#include <vector>

#include "VekMathVector.h"

// Flat shapes as seen on the screen: x to the right, y up, z towards the eye. A shape with two corners is a line.
struct VekSeenShape {
  std::vector<VekMathVector> corners;
  double nearer =
      0;  // what lies on a surface is moved towards the eye by this much, so that the surface does not hide it
};

// Returns the order in which the shapes are painted, so that near ones cover far ones. Two shapes are compared in a
// place where they cover each other; shapes that cover each other in a ring begin with the one whose middle is
// farthest.
std::vector<int> VekFindPaintOrder(const std::vector<VekSeenShape>& shapes);
