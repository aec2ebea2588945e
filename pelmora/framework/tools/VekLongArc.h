#pragma once

#include <cstddef>
#include <vector>

#include "VekArcStretches.h"

// An arc that is near to many others or to many places, as a spring is, which winds around them, or a long wave: each
// of them is near to a part of it. Boxes of such parts are made where they are asked for.
class VekLongArc {
 public:
  VekLongArc(const VekCurve* curve, const VekArcStretch& whole);

  // Whether it has two turns or more. A ring is 1.6 times as long as its box is large.
  bool IsCoil() const;

  // Returns the stretches of the arc that come within a distance of the box, in their order. To part one turn from the
  // next takes shorter parts, and a box that is near in each coordinate may still be too far away.
  std::vector<VekArcStretch> FindNear(const VekMathBox& box, double distance, bool byTurn);

  static double GetSize(const VekMathBox& box);

 private:
  struct Part {
    double low, high;
    VekMathBox box;
    size_t halves = 0;  // the first of them; 0: not made yet
  };
  bool Halve(size_t i);

  const VekCurve* curve_;
  int arc_;
  std::vector<Part> parts_;
};
