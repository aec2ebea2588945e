#pragma once

#include <cstddef>
#include <iterator>
#include <map>

// Values that belong to numbered objects. Those near another value are found without asking all.
class VekNumberedValues {
 public:
  void Add(double value, size_t number) { numbers_.emplace(value, number); }
  void Remove(double value, size_t number) {  // the same value as it was added with
    const auto [first, last] = numbers_.equal_range(value);
    for (auto at = first; at != last; ++at)
      if (at->second == number) return void(numbers_.erase(at));
  }
  void Clear() { numbers_.clear(); }

  // Calls visit(number) for all values within a distance, from the lowest to the highest.
  template <class Visit>
  void VisitNear(double value, double distance, const Visit& visit) const {
    for (auto at = numbers_.lower_bound(value - distance); at != numbers_.end() && at->first <= value + distance; ++at)
      visit(at->second);
  }

  // Returns whether test(number) holds for one of the two next to a value. The lowest one follows the highest.
  template <class Test>
  bool IsNextTo(double value, const Test& test) const {
    if (numbers_.empty()) return false;
    const auto above = numbers_.lower_bound(value);
    return test((above == numbers_.end() ? numbers_.begin() : above)->second) ||
           test(std::prev(above == numbers_.begin() ? numbers_.end() : above)->second);
  }

  // Calls goesOn(number) for the values from a value on upwards, then for those below it downwards, each time until it
  // returns false. The lowest one follows the highest.
  template <class GoesOn>
  void VisitAround(double value, const GoesOn& goesOn) const {
    const auto start = numbers_.lower_bound(value);
    size_t left = numbers_.size();
    for (auto at = start; left > 0; ++at, --left) {
      if (at == numbers_.end()) at = numbers_.begin();
      if (!goesOn(at->second)) break;
    }
    for (auto at = start; left > 0; --left) {
      if (at == numbers_.begin()) at = numbers_.end();
      if (!goesOn((--at)->second)) break;
    }
  }

 private:
  std::multimap<double, size_t> numbers_;
};
