#pragma once

#include <cmath>
#include <deque>
#include <memory>

#include "VekBoxTree.h"

class VekSurface;
class VekSurLimits;

// A value known up to a radius.
struct VekRange {
  double m = 0, r = 0;
};
inline VekRange operator+(VekRange a, VekRange b) { return {a.m + b.m, a.r + b.r}; }
inline VekRange operator-(VekRange a, VekRange b) { return {a.m - b.m, a.r + b.r}; }
inline VekRange operator*(VekRange a, VekRange b) {
  return {a.m * b.m, std::fabs(a.m) * b.r + a.r * (std::fabs(b.m) + b.r)};
}
inline VekRange operator*(double f, VekRange a) { return {f * a.m, std::fabs(f) * a.r}; }

struct VekRange3 {
  VekRange c[3];
};
inline VekRange3 Cross(const VekRange3& a, const VekRange3& b) {
  return {{a.c[1] * b.c[2] - a.c[2] * b.c[1], a.c[2] * b.c[0] - a.c[0] * b.c[2], a.c[0] * b.c[1] - a.c[1] * b.c[0]}};
}
inline VekRange Dot(const VekRange3& a, const VekRange3& b) {
  return a.c[0] * b.c[0] + a.c[1] * b.c[1] + a.c[2] * b.c[2];
}
inline VekRange3 Mix(double f, const VekRange3& a, double g, const VekRange3& b) {
  return {{f * a.c[0] + g * b.c[0], f * a.c[1] + g * b.c[1], f * a.c[2] + g * b.c[2]}};
}
inline VekRange3 operator+(const VekRange3& a, const VekRange3& b) { return Mix(1, a, 1, b); }

// A part of a patch: the surface there is P + Su du + Sv dv up to `bend`, its derivatives known up to a radius.
struct VekSurfaceCell {
  int i, j;           // patch
  double c[2], h[2];  // centre, half widths
  double P[3];        // at the centre
  double low[3], high[3];
  double bend[3];
  VekRange3 first[2], second[3];
  double size[2];         // half lengths in space along u and v
  double need[2];         // how much is gained by halving it there
  int child = -1;         // the first of two
  bool isSmooth = false;  // else second derivatives hold on either side of a break only
  bool isFilled = false;  // else only the patch and the widths are known
};

// Whether enclosures show that two parts stay farther from each other than a margin.
bool AreApart(const VekSurfaceCell& a, const VekSurfaceCell& b, double margin);

// The patches of a surface, or of one line on it, and their halves, each made once when first asked for. Complete
// searches walk them.
class VekSurfaceCells {
 public:
  // With `fixed` 0 or 1 only the line at the value of that parameter.
  VekSurfaceCells(const VekSurface* surface, const VekSurLimits& limits, int fixed = -1, double value = 0);

  const VekBoxTree& GetTree() const { return *tree_; }  // of the patches, which are the first cells
  const VekSurfaceCell& operator[](int i) {
    VekSurfaceCell& cell = cells_[static_cast<size_t>(i)];
    if (!cell.isFilled) Fill(cell);
    return cell;
  }
  int GetChildren(int i);  // the first; the second follows it
  // Parts are halved across the direction in which they bend, not across the longer one: then a cylinder in a slightly
  // wider one stays whole along its axis.
  void HalveBends() { halvesBends_ = true; }

 private:
  void Fill(VekSurfaceCell& cell) const;

  const VekSurface* const surface_;
  bool halvesBends_ = false;
  std::deque<VekSurfaceCell> cells_;
  std::unique_ptr<VekBoxTree> tree_;
};
