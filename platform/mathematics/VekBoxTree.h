#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "VekMathBox.h"

// Boxes in a row, and above them a tree of the boxes around two neighbours each. The tree finds the boxes near a point,
// or near the boxes of another row, without testing all of them. Empty boxes are never near.
class VekBoxTree {
 public:
  explicit VekBoxTree(const std::vector<VekMathBox>& boxes);

  int GetSize() const { return size_; }
  const VekMathBox& operator[](int i) const { return Get(leaves_ + i); }
  // Enlarges a box by those from `first` to `last`, which may lie outside the row.
  void AddTo(VekMathBox& box, int first, int last) const;

  // Calls visit(i) for the boxes from `first` to `last` that come within a distance of the point, near ones before far
  // ones as far as their neighbourhood allows. `squareReach` is the square of the distance and is read again after each
  // call. `visit` returns false to end the walk.
  template <class Visit>
  void VisitNear(const VekMathPoint& point, int first, int last, const double& squareReach, const Visit& visit) const;

  // How far from a centre the contents of each box are, at least and at most. The turns of a flat coil have much the
  // same boxes, but other ranges.
  struct Range {
    double low = HUGE_VAL, high = -HUGE_VAL;
  };
  // Takes the ranges of all boxes and adds those of the tree above them.
  std::vector<Range> JoinRanges(const std::vector<Range>& ranges) const;

  // A line beside which the contents of a box lie. The boxes of slanted lines side by side hold each other.
  struct Slant {
    VekMathPoint from, to;
    double aside = HUGE_VAL;  // how far from the line they are at most

    double GetDistanceTo(const Slant& other) const;  // from line to line
  };
  // The same for slants.
  std::vector<Slant> JoinSlants(const std::vector<Slant>& slants) const;

  // The boxes of two runs that come within a distance of each other, by the first and then the second run. Ranges, if
  // given for both runs, are about the same centre. When there are more than `most`, some of them, in any order.
  struct Run {
    const VekBoxTree& tree;
    int first, last;
    const std::vector<Range>* ranges = nullptr;
    const std::vector<Slant>* slants = nullptr;
  };
  struct Pair {
    int first, second;
  };
  static std::vector<Pair> FindNear(const Run& a, const Run& b, double distance, size_t most = SIZE_MAX);
  // Gives up when there are more than `most`, or when the trees have to be searched for many times as long.
  static std::optional<std::vector<Pair>> FindFewNear(const Run& a, const Run& b, double distance, size_t most);
  static std::vector<Pair> FindNear(const VekBoxTree& a, const VekBoxTree& b, double distance) {
    return FindNear({a, 0, a.size_ - 1}, {b, 0, b.size_ - 1}, distance);
  }

  // Calls visit(i, k) for those boxes of two rows that pass. `passes(a, b)` may be false for boxes only when it is
  // false for all pairs from inside them. `visit` returns false to end the walk, which then returns false, too.
  template <class Test, class Visit>
  static bool VisitPairsWhere(const VekBoxTree& a, const VekBoxTree& b, const Test& passes, const Visit& visit) {
    return VisitPairsWhere(a, 1, b, 1, passes, visit);
  }

 private:
  // Returns false when it has found or looked at more than allowed.
  static bool FindNear(const Run& a, const Run& b, double distance, size_t most, size_t mostLooks,
                       std::vector<Pair>& found);

  const VekMathBox& Get(int node) const { return nodes_[static_cast<size_t>(node)]; }

  template <class Test, class Visit>
  static bool VisitPairsWhere(const VekBoxTree& a, int x, const VekBoxTree& b, int y, const Test& passes,
                              const Visit& visit);

  // Node 1 is the root, node i has the children 2i and 2i + 1, and the boxes begin at `leaves_`, a power of 2.
  int size_, leaves_ = 1;
  std::vector<VekMathBox> nodes_;
};

template <class Visit>
void VekBoxTree::VisitNear(const VekMathPoint& point, int first, int last, const double& squareReach,
                           const Visit& visit) const {
  last = std::min(last, size_ - 1);
  // A node with the boxes below it, and how far its own is.
  struct Node {
    int index, start, count;
    double distance;
  };
  constexpr int kMostLevels = 32;
  Node stack[kMostLevels + 2];
  int top = 0;
  const auto push = [&](int index, int start, int count) {
    if (start > last || start + count <= first) return;
    const double distance = Get(index).SquareDistanceTo(point);  // far when empty
    if (distance <= squareReach) stack[top++] = {index, start, count, distance};
  };
  push(1, 0, leaves_);
  while (top > 0) {
    const Node node = stack[--top];
    if (node.distance > squareReach) continue;
    if (node.count == 1) {
      if (!visit(node.start)) return;
      continue;
    }
    const int half = node.count / 2, before = top;
    push(2 * node.index, node.start, half);
    push(2 * node.index + 1, node.start + half, half);
    if (top == before + 2 && stack[before].distance < stack[before + 1].distance)
      std::swap(stack[before], stack[before + 1]);  // the nearer one is taken first
  }
}

template <class Test, class Visit>
bool VekBoxTree::VisitPairsWhere(const VekBoxTree& a, int x, const VekBoxTree& b, int y, const Test& passes,
                                 const Visit& visit) {
  if (a.Get(x).IsEmpty() || b.Get(y).IsEmpty() || !passes(a.Get(x), b.Get(y))) return true;
  const bool isLast[2] = {x >= a.leaves_, y >= b.leaves_};
  if (isLast[0] && isLast[1]) return visit(x - a.leaves_, y - b.leaves_);
  // The larger part is cut first.
  if (isLast[1] || (!isLast[0] && x <= y))
    return VisitPairsWhere(a, 2 * x, b, y, passes, visit) && VisitPairsWhere(a, 2 * x + 1, b, y, passes, visit);
  return VisitPairsWhere(a, x, b, 2 * y, passes, visit) && VisitPairsWhere(a, x, b, 2 * y + 1, passes, visit);
}
