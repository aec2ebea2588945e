#pragma once

#include <cstddef>
#include <vector>

#include "VekMathVector2D.h"

class VekClash2DStrips;

// What is left of a square of moves once places have refuted those that take them behind a side of the other body: a
// convex polygon. The teeth of gears refute a whole square together that none of them refutes alone.
class VekClash2DFreeMoves {
 public:
  // `strips`: what is left of the square already. Borrowed; null for all of it.
  VekClash2DFreeMoves(const VekMathVector2D& middle, double half, const VekClash2DStrips* strips);

  // Keeps the moves on one side of a line, whose normal `free` points there. `touch` numbers the line. Returns false
  // when none is left.
  bool Keep(const VekMathVector2D& on, const VekMathVector2D& free, int touch);
  bool Has(const VekMathVector2D& move, double near) const;
  bool IsBorder(int touch) const;  // whether its line bounds what is left
  // Whether the line through two moves reaches what is left.
  bool IsReached(const VekMathVector2D& from, const VekMathVector2D& to, double near) const;

 private:
  struct Corner {
    VekMathVector2D move;
    // Of the side that begins here.
    VekMathVector2D free;
    int touch;  // -1: of the square
  };
  std::vector<Corner> corners_;
  const VekClash2DStrips* const strips_;
};
