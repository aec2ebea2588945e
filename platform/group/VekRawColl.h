#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

// A list counted from 1. Copying copies the elements; what pointers name is never owned.
// Appending while iterating by index is allowed, keeping a reference across an Append is not.
template <class T>
class VekRawColl {
 public:
  enum MemoryHandling { KeepMemory = 0, ReleaseMemory = 1 };

  explicit VekRawColl(int initialCapacity = 0) {
    if (initialCapacity > 0) items_.reserve(static_cast<size_t>(initialCapacity));
  }

  int Size() const { return static_cast<int>(items_.size()); }
  T& operator[](int i) { return items_[static_cast<size_t>(i - 1)]; }
  const T& operator[](int i) const { return items_[static_cast<size_t>(i - 1)]; }

  void Append(const T& value) { items_.push_back(value); }
  void Append(const VekRawColl& other) {
    const size_t count = other.items_.size();  // `other` may be this list
    if (items_.capacity() < items_.size() + count) items_.reserve(std::max(items_.size() + count, 2 * items_.size()));
    for (size_t i = 0; i < count; ++i) items_.push_back(other.items_[i]);
  }
  void Insert(int position, const T& value) { items_.insert(items_.begin() + (position - 1), T(value)); }

  // Position of the first equal element at or behind `from`; 0 when there is none.
  int Locate(const T& value, int from = 1) const {
    for (int i = std::max(from, 1); i <= Size(); ++i)
      if ((*this)[i] == value) return i;
    return 0;
  }
  void RemovePosition(int i) { items_.erase(items_.begin() + (i - 1)); }
  // Removes the first equal element; returns its former position or 0.
  int RemoveValue(const T& value) {
    const int position = Locate(value);
    if (position != 0) RemovePosition(position);
    return position;
  }
  void RemoveAll(MemoryHandling handling = KeepMemory) {
    items_.clear();
    if (handling == ReleaseMemory) items_.shrink_to_fit();
  }
  // Keeps the first of equal elements, in their order; returns how many were removed.
  int RemoveDuplicate() {
    const int before = Size();
    std::vector<T> kept;
    kept.reserve(items_.size());
    for (const T& item : items_)
      if (std::find(kept.begin(), kept.end(), item) == kept.end()) kept.push_back(item);
    items_ = std::move(kept);
    return before - Size();
  }
  // `compare` returns <0, 0 or >0; equal elements keep their order.
  void QuickSort(int (*compare)(const T&, const T&)) {
    std::stable_sort(items_.begin(), items_.end(), [compare](const T& a, const T& b) { return compare(a, b) < 0; });
  }
  void QuickSort(int (*compare)(T, T)) requires std::is_pointer_v<T> {
    std::stable_sort(items_.begin(), items_.end(), [compare](T a, T b) { return compare(a, b) < 0; });
  }

  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::vector<T> items_;
};

using VekRawColldouble = VekRawColl<double>;
using VekRawCollint = VekRawColl<int>;
using VekRawCollPV = VekRawColl<void*>;

template <class T>
class VekListPtr : public VekRawColl<T*> {  // pointers, never owned by the list
 public:
  using VekRawColl<T*>::VekRawColl;
};
template <class T>
class VekListVal : public VekRawColl<T> {
 public:
  using VekRawColl<T>::VekRawColl;
};
