/*
 * Builds a box from a centre, three axes and half lengths, and derives its eight corners from
 * them.
 */
#include "VekMathOBB.h"

#include "VekMathBox.h"

VekMathOBB::VekMathOBB(const VekMathBox& box) {
  if (box.IsEmpty()) return;
  double six[6];
  box.GetLimits(six);
  center_ = box.GetBoxCenter();
  // The limits come in pairs per axis, lower before upper.
  for (int i = 0; i < 3; ++i) half_[i] = 0.5 * (six[2 * i + 1] - six[2 * i]);
}

VekMathOBB::VekMathOBB(const VekMathPoint& center, const VekMathVector axes[3], const double half[3]) {
  center_ = center;
  for (int i = 0; i < 3; ++i) {
    axes_[i] = axes[i];
    half_[i] = half[i];
  }
}

void VekMathOBB::GetCorners(VekMathPoint* eight) const {
  constexpr int kAround[4][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  // Corners k and k + 4 differ only in the sign along the third axis: 1 is (+, -, -) and 5 is (+,
  // -, +).
  for (int k = 0; k < 8; ++k)
    eight[k] = center_ + axes_[0] * (kAround[k % 4][0] * half_[0]) + axes_[1] * (kAround[k % 4][1] * half_[1]) +
               axes_[2] * ((k < 4 ? -1 : 1) * half_[2]);
}
