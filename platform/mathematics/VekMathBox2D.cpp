/*
 * Builds, tests and grows an axis-parallel rectangle, checking the empty flag before trusting the
 * corners, because an empty box still stores zeros there.
 */
#include "VekMathBox2D.h"

#include <algorithm>

VekMathBox2D::VekMathBox2D(const VekMathPoint2D& a, const VekMathPoint2D& b) : empty_(0) {
  for (int i = 0; i < 2; ++i) {
    low_[i] = std::min(a[i], b[i]);
    high_[i] = std::max(a[i], b[i]);
  }
}

int VekMathBox2D::IsContaining(const VekMathPoint2D& p, double tol) const {
  return !empty_ && p[0] >= low_[0] - tol && p[0] <= high_[0] + tol && p[1] >= low_[1] - tol && p[1] <= high_[1] + tol;
}

int VekMathBox2D::IsIntersecting(const VekMathBox2D& other, double tol) const {
  if (empty_ || other.empty_) return 0;
  for (int i = 0; i < 2; ++i)
    if (other.low_[i] > high_[i] + tol || low_[i] > other.high_[i] + tol) return 0;
  return 1;
}

int VekMathBox2D::Project(VekMathPoint2D& p) const {
  if (empty_ || IsContaining(p)) return 0;
  // Clamping each coordinate on its own gives the nearest point of the box; with corners (0,0) and
  // (2,2), (5,1) becomes (2,1).
  for (int i = 0; i < 2; ++i) p[i] = std::min(std::max(p[i], low_[i]), high_[i]);
  return 1;
}

void VekMathBox2D::AddInside(const VekMathPoint2D& p) { AddInside(VekMathBox2D(p, p)); }

void VekMathBox2D::AddInside(const VekMathBox2D& other) {
  if (other.empty_) return;
  // Merging with the stored zeros instead would pull the origin into the result.
  if (empty_) {
    *this = other;
    return;
  }
  for (int i = 0; i < 2; ++i) {
    low_[i] = std::min(low_[i], other.low_[i]);
    high_[i] = std::max(high_[i], other.high_[i]);
  }
}
