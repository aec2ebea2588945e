#pragma once

#include <vector>

#include "VekClashEdge.h"

// A place of one body that comes to lie on the outline of the other one, or a curve that touches it. Between the ends
// of a chord of the outline it slides.
struct VekClash2DTouch {
  const VekClashEdge *edge, *other;
  double low, high;           // of the place: on a curve it may slide between these, else both are the place
  int sense;                  // of the move against the place's own: the first body moves
  double t[2], u[2]{};        // the place, and where it comes to lie, at both ends
  VekMathVector2D move[2]{};  // that takes it there

  bool Slides() const { return low < high; }
  bool IsExact() const { return !Slides() && other->GetType() == VekClashEdge::Line; }
  void Measure() {
    for (int end = 0; end < 2; ++end) move[end] = sense * (other->EvalPoint2D(u[end]) - edge->EvalPoint2D(t[end]));
  }
};

// Those after moves from a square, unless there are too many.
struct VekClash2DTouches {
  std::vector<VekClash2DTouch> touches;
  bool areMany;
};
