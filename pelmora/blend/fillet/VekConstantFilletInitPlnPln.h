#pragma once

#include "VekMathVector.h"

class VekBlendSide;
class VekMathSetOfPointsND;
class VekSurface;
class VekSurLimits;

// The balls that touch two planes: their contacts x + t d in the parameters of both planes, t a length along the line
// in which these meet. Each plane may have a ball of its own size, around one centre.
class VekConstantFilletInitPlnPln {
 public:
  static bool IsPossible(const VekSurface& first, const VekSurface& second);  // planes that meet
  VekConstantFilletInitPlnPln(const VekBlendSide& first, const VekBlendSide& second, double radius1, double radius2);

  // Appends one start, in the middle of where both contacts lie inside the limits. False when there is none.
  bool ComputeInit(const VekSurLimits* limits, VekMathSetOfPointsND& starts) const;

  struct Stretch {
    double low, high;       // empty unless low < high
    bool isBounded = true;  // false: the limits are those of the whole model
  };
  Stretch Clip(int plane, const VekSurLimits& limits) const;  // where the contact on that plane lies inside the limits
  void Eval(double t, double* x) const;
  const double* GetDirection() const { return direction_; }
  const VekMathVector& GetLine() const { return line_; }  // unit

 private:
  const VekSurface* const surface_;  // has the tolerance
  VekMathVector line_;
  double point_[4], direction_[4];
};
