#pragma once

#include <numeric>
#include <vector>

// Which of many things belong together, told pair by pair. One of them stands for each group.
class VekGroups {
 public:
  explicit VekGroups(size_t size = 0) : next_(size) { std::iota(next_.begin(), next_.end(), size_t(0)); }
  void Add() { next_.push_back(next_.size()); }  // one that is alone
  size_t GetSize() const { return next_.size(); }
  size_t Find(size_t i) const {  // the one that stands for its group
    while (next_[i] != i) i = next_[i] = next_[next_[i]];
    return i;
  }
  void Join(size_t i, size_t to) { next_[Find(i)] = Find(to); }  // what stands for the latter stands for both

 private:
  mutable std::vector<size_t> next_;  // leads there
};
