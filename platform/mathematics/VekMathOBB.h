#pragma once

#include "VekMathOBBBase.h"

class VekMathBox;

// An oriented box.
class PELMORA_EXPORT VekMathOBB : public VekMathOBBBase {
 public:
  VekMathOBB(const VekMathBox&);  // of an empty box: the point at the origin
  VekMathOBB(const VekMathPoint& center, const VekMathVector axes[3], const double half[3]);
  // Gives the corners of one face in turn, then those opposite to them, in the same order.
  void GetCorners(VekMathPoint* eight) const;
  VekMathPoint GetCenter() const { return center_; }
};
