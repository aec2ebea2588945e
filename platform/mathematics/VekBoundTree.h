#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <vector>

// Bounds in a row, and above them a tree of the joint bounds of two neighbours each. The tree finds the bounds that
// pass a test without testing all of them.
//
// A bound has an operation `Join`, which widens it so that it holds for another one, too.
template <class Bound>
class VekBoundTree {
 public:
  VekBoundTree() : size_(0) {}
  explicit VekBoundTree(const std::vector<Bound>& bounds) : size_(bounds.size()) {
    if (size_ == 0) return;
    while (leaves_ < size_) leaves_ *= 2;
    nodes_.assign(2 * leaves_, bounds.back());
    std::copy(bounds.begin(), bounds.end(), nodes_.begin() + static_cast<std::ptrdiff_t>(leaves_));
    for (size_t i = leaves_ - 1; i > 0; --i) nodes_[i] = nodes_[2 * i], nodes_[i].Join(nodes_[2 * i + 1]);
  }

  // Replaces a bound, or adds one behind the last. Takes as long as finding one.
  void Set(size_t i, const Bound& bound) {
    if (i == size_) ++size_;
    if (nodes_.empty() || size_ > leaves_) {
      std::vector<Bound> bounds;
      for (size_t k = 0; k + 1 < size_; ++k) bounds.push_back((*this)[k]);
      bounds.push_back(bound);
      *this = VekBoundTree(bounds);
      return;
    }
    nodes_[leaves_ + i] = bound;
    for (size_t node = (leaves_ + i) / 2, count = 2; node > 0; node /= 2, count *= 2) {
      nodes_[node] = nodes_[2 * node];
      if (node * count - leaves_ + count / 2 < size_) nodes_[node].Join(nodes_[2 * node + 1]);
    }
  }
  void RemoveLast() {
    if (--size_ > 0) Set(size_ - 1, (*this)[size_ - 1]);
  }

  size_t GetSize() const { return size_; }
  const Bound& operator[](size_t i) const { return nodes_[leaves_ + i]; }

  // Calls visit(i) for the bounds that pass, in their order. `passes(bound)` may be false for a joint bound only when
  // it is false for all bounds in it.
  template <class Test, class Visit>
  void VisitWhere(const Test& passes, const Visit& visit) const {
    Walk(1, 0, leaves_, passes, visit);
  }

  // Bounds next to each other that have a joint one, for those who walk through several trees at once.
  struct Part {
    size_t node, start, count;
  };
  Part GetWhole() const { return {1, 0, leaves_}; }
  const Bound& Get(const Part& part) const { return nodes_[part.node]; }
  // Of a part with more than one. What stands behind the last bound is left out: the second half may be empty.
  std::array<Part, 2> GetHalves(const Part& part) const {
    const size_t half = part.count / 2, second = part.start + half;
    return {Part{2 * part.node, part.start, half}, Part{2 * part.node + 1, second, second < size_ ? half : 0}};
  }

 private:
  // Where most bounds pass, each joint one is tested in vain: those of eight stand for the others below them.
  static bool IsTested(size_t node, size_t count) { return node == 1 || std::countr_zero(count) % 3 == 0; }
  template <class Test, class Visit>
  void Walk(size_t node, size_t start, size_t count, const Test& passes, const Visit& visit) const {
    if (start >= size_ || (IsTested(node, count) && !passes(nodes_[node]))) return;
    if (count == 1) {
      visit(start);
      return;
    }
    Walk(2 * node, start, count / 2, passes, visit);
    Walk(2 * node + 1, start + count / 2, count / 2, passes, visit);
  }

  // Node 1 is the root, node i has the children 2i and 2i + 1, and the bounds begin at `leaves_`, a power of 2. What
  // stands behind the last one widens nothing.
  size_t size_, leaves_ = 1;
  std::vector<Bound> nodes_;
};
