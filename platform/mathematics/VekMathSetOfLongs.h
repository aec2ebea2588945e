#pragma once

#include <algorithm>
#include <vector>

#include "PelmoraExport.h"
#include "VekPooled.h"

// A list of 32-bit values, not a mathematical set: the order stays, duplicates are allowed, negative values have
// meaning. Elements count from 0.
class PELMORA_EXPORT VekMathSetOfLongs : public VekPooled {
 public:
  explicit VekMathSetOfLongs(int capacity = 0) { values_.reserve(std::max(capacity, 0)); }
  int GetNumberOfElements() const { return static_cast<int>(values_.size()); }
  void Reset() { values_.clear(); }  // the room stays
  int GetElement(int i) const { return values_[i]; }
  void SetElement(int i, int v) { values_[i] = v; }
  void AddElement(int v) { values_.push_back(v); }
  void InsertElement(int v, int index) { values_.insert(values_.begin() + index, v); }
  void RemoveElement(int index) { values_.erase(values_.begin() + index); }
  int Find(int value) const {  // the first index, or -1
    const auto found = std::find(values_.begin(), values_.end(), value);
    return found == values_.end() ? -1 : static_cast<int>(found - values_.begin());
  }
  int GetFirst() const { return values_.front(); }
  int GetLast() const { return values_.back(); }
  void AddSet(const VekMathSetOfLongs& other) {
    const size_t n = other.values_.size();  // `other` may be this list
    for (size_t i = 0; i < n; ++i) values_.push_back(int{other.values_[i]});
  }
  void Invert() { std::reverse(values_.begin(), values_.end()); }

 private:
  std::vector<int> values_;
};
