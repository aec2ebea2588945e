#pragma once

#include <vector>

#include "VekMathPoint2D.h"
#include "VekMathVector2D.h"

class VekClashBody;

// What is left of a square of moves once many places have refuted strips of it. A needle that lies in another one
// refutes only the moves within half its width, but over their whole length: many of them refute the square together.
class VekClash2DStrips {
 public:
  VekClash2DStrips(const VekMathVector2D& middle, double half) : middle_(middle), half_(half) {}

  // Leaves out strips after whose moves corners of a body lie in the other one. Returns whether nothing is left.
  bool Refute(const VekClashBody& first, const VekClashBody& second);

 private:
  struct Range {
    double low, high;
  };
  bool IsNothingLeft() const { return length_ > 0 && left_.empty(); }
  // The same for one place. Returns whether it refutes any.
  bool Refute(const VekClashBody& other, const VekMathPoint2D& place, int sense);
  // Where the square holds what lies between two moves or beside them, across the strips. Both count from its middle.
  bool Clip(const VekMathVector2D& from, const VekMathVector2D& to, double beside, Range& across) const;

  VekMathVector2D middle_;
  double half_;
  VekMathVector2D along_{0, 0};  // the strips; unknown until a place has some
  double length_ = 0;            // half of that of a strip, and of the width of all
  std::vector<Range> left_;      // across the strips, from the middle
  bool isLarge_ = false;         // too many needles for one square
};
