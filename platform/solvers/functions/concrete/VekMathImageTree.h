#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathInterval.h"

// Enclosures over pieces that follow each other, the same number for each piece, and above them a tree of the hulls of
// two neighbours each. So a long run of pieces is enclosed in a few steps.
class VekMathImageTree {
 public:
  static constexpr int kWorthwhile = 4;    // pieces: enclosures of fewer pieces are computed for each query
  static constexpr double kSliver = 1e-9;  // of a piece that is all but whole

  template <class Enclose>  // enclose(piece, images) writes the enclosures of a piece
  VekMathImageTree(int pieces, int width, const Enclose& enclose) : width_(width) {
    while (leaves_ < pieces) leaves_ *= 2;
    nodes_.assign(static_cast<size_t>(2 * leaves_ * width_), VekMathInterval(HUGE_VAL, -HUGE_VAL));
    for (int i = 0; i < pieces; ++i) enclose(i, &nodes_[Rank(leaves_ + i)]);
    for (int i = leaves_ - 1; i > 0; --i)
      for (const int half : {2 * i, 2 * i + 1})
        for (int k = 0; k < width_; ++k) Widen(nodes_[Rank(i) + static_cast<size_t>(k)], half, k);
  }

  // Widens a hull by enclosure `k` of the pieces from `first` to `last`.
  void AddTo(VekMathInterval& hull, int k, int first, int last) const {
    for (int left = leaves_ + first, right = leaves_ + last + 1; left < right; left /= 2, right /= 2) {
      if (left & 1) Widen(hull, left++, k);
      if (right & 1) Widen(hull, --right, k);
    }
  }

 private:
  size_t Rank(int node) const { return static_cast<size_t>(node * width_); }
  void Widen(VekMathInterval& hull, int node, int k) const {
    const VekMathInterval& other = nodes_[Rank(node) + static_cast<size_t>(k)];
    hull = VekMathInterval(std::min(hull.GetMin(), other.GetMin()), std::max(hull.GetMax(), other.GetMax()));
  }

  // Node 1 is the root, node i has the children 2i and 2i + 1, and the pieces begin at `leaves_`, a power of 2.
  int width_, leaves_ = 1;
  std::vector<VekMathInterval> nodes_;
};
