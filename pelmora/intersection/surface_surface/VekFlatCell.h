#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekSurface;
struct VekSmoothCell;

// A cell of a surface that lies in one plane and has four straight sides, as those of folded sheets do. Its parameters
// divide opposite sides evenly. It is evaluated by its own formula, also a hair beyond its sides: so no fold matters.
class VekFlatCell {
 public:
  // Nothing for other cells.
  static std::optional<VekFlatCell> Find(const VekSurface& surface, const VekSmoothCell& cell, double resolution);

  double GetLow(int d) const { return low_[d]; }
  double GetHigh(int d) const { return high_[d]; }
  double GetSpeed(int d) const { return across_[d].Norm() / (high_[d] - low_[d]); }  // in space, about
  const VekMathVector& GetNormal() const { return normal_; }                          // of unit length
  VekMathPoint EvalPoint(const double* uv) const;
  void EvalDerivatives(const double* uv, VekMathVector& u, VekMathVector& v, VekMathVector& uv2) const;
  void Invert(const VekMathPoint& place, double* uv) const;  // the nearest one
  VekMathBox GetBox() const;

 private:
  double low_[2], high_[2];
  VekMathPoint origin_;
  VekMathVector across_[2], twist_;  // a place is origin + s across[0] + t across[1] + s t twist
  VekMathVector normal_;
};

// A corner of what two cells share: (u1, v1, u2, v2), and the unknown that is constant from there to the next corner.
struct VekSharedCorner {
  std::array<double, 4> x;
  int constant;
};

// The common part of two cells that are one: corners with the part on the left, as seen on the first cell. Empty for
// cells that only cross or touch: that are farther apart than the resolution anywhere on their common part.
std::vector<VekSharedCorner> VekFindCommonPart(const VekFlatCell& a, const VekFlatCell& b, double resolution);
