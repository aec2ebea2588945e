#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "VekBoxTree.h"
#include "VekMathBox.h"

// Boxes to which others are added all the time. Those near a point are found without testing all of them.
class VekGrowingBoxes {
 public:
  void Add(const VekMathBox& box) {
    boxes_.push_back(box);
    int first = GetSize() - 1;
    // Trees are joined when they are about equally large, so that there are few, and a box changes its tree seldom.
    while (!trees_.empty() && trees_.back().tree.GetSize() <= GetSize() - first)
      first = trees_.back().first, trees_.pop_back();
    std::vector<int> order(boxes_.size() - static_cast<size_t>(first));
    std::iota(order.begin(), order.end(), first);
    Arrange(order, 0, order.size());
    std::vector<VekMathBox> sorted;
    sorted.reserve(order.size());
    for (const int i : order) sorted.push_back((*this)[i]);
    trees_.push_back({first, std::move(order), VekBoxTree(sorted)});
  }
  int GetSize() const { return static_cast<int>(boxes_.size()); }

  // Calls visit(i) for the boxes within a distance of the point until it returns true. Returns whether it did.
  template <class Visit>
  bool FindNear(const VekMathPoint& point, double distance, const Visit& visit) const {
    bool isFound = false;
    for (const Tree& part : trees_) {
      part.tree.VisitNear(point, 0, part.tree.GetSize() - 1, distance * distance,
                          [&](int i) { return !(isFound = visit(part.order[static_cast<size_t>(i)])); });
      if (isFound) break;
    }
    return isFound;
  }

  // Calls visit(i) for the boxes that meet another one, in their order.
  template <class Visit>
  void VisitMeeting(const VekMathBox& box, const Visit& visit) const {
    const VekBoxTree single({box});
    std::vector<int> found;
    for (const Tree& part : trees_)
      for (const VekBoxTree::Pair& pair : VekBoxTree::FindNear(part.tree, single, 0))
        found.push_back(part.order[static_cast<size_t>(pair.first)]);
    std::sort(found.begin(), found.end());
    for (const int i : found) visit(i);
  }

 private:
  struct Tree {  // of the boxes from `first` up to the next tree
    int first;
    std::vector<int> order;  // in the tree
    VekBoxTree tree;
  };
  const VekMathBox& operator[](int i) const { return boxes_[static_cast<size_t>(i)]; }

  // Boxes come in any order, and a tree is good for searches only where those side by side in it are so in space, too.
  // A few are searched as quickly without.
  void Arrange(std::vector<int>& order, size_t first, size_t last) const {
    constexpr size_t kFew = 8;
    if (last - first <= kFew) return;
    size_t half = 1;  // as the tree has it
    while (2 * half < last - first) half *= 2;
    double low[3] = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high[3] = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    const auto getMiddle = [&](int i, int k) {  // twice as large
      double sides[6];
      (*this)[i].GetLimits(sides);
      const double sum = sides[2 * k] + sides[2 * k + 1];
      return std::isfinite(sum) ? sum : 0;  // of an endless box
    };
    for (size_t i = first; i < last; ++i)
      for (int k = 0; k < 3; ++k) {
        const double middle = getMiddle(order[i], k);
        low[k] = std::min(low[k], middle), high[k] = std::max(high[k], middle);
      }
    int widest = 0;
    for (int k = 1; k < 3; ++k)
      if (high[k] - low[k] > high[widest] - low[widest]) widest = k;
    const auto begin = order.begin() + static_cast<std::ptrdiff_t>(first);
    std::nth_element(begin, begin + static_cast<std::ptrdiff_t>(half),
                     order.begin() + static_cast<std::ptrdiff_t>(last), [&](int a, int b) {
                       const double middles[] = {getMiddle(a, widest), getMiddle(b, widest)};
                       return middles[0] != middles[1] ? middles[0] < middles[1] : a < b;
                     });
    Arrange(order, first, first + half), Arrange(order, first + half, last);
  }

  std::vector<VekMathBox> boxes_;
  std::vector<Tree> trees_;
};
