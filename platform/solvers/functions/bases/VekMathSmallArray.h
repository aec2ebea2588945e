/*
 * Stores a short array in a buffer inside the object and moves it to the heap once it outgrows N.
 * data_ points to whichever storage is in use, and comparing it with inside_ decides whether there
 * is something to delete. Capacity never shrinks, so Clear and smaller sizes keep the storage for
 * reuse.
 */
#pragma once

#include <algorithm>
#include <type_traits>

// A resizable array of plain values whose first N elements lie inside the object: short ones cost no allocation.
template <class T, int N>
class VekMathSmallArray {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  explicit VekMathSmallArray(int size = 0) { Resize(size); }
  VekMathSmallArray(const T* values, int size) { Assign(values, size); }
  // Copies the elements, not the pointer: a copied data_ could point into the other object's
  // inside_.
  VekMathSmallArray(const VekMathSmallArray& other) { Assign(other.data_, other.size_); }
  VekMathSmallArray& operator=(const VekMathSmallArray& other) {
    if (this != &other) Assign(other.data_, other.size_);
    return *this;
  }
  ~VekMathSmallArray() {
    if (data_ != inside_) delete[] data_;
  }

  // A null values leaves size zeros, since size_ = 0 makes Resize clear them all.
  void Assign(const T* values, int size) {
    size_ = 0;
    Resize(size);
    if (values) std::copy_n(values, size_, data_);
  }
  // Keeps the first elements; new ones are zero.
  void Resize(int size) {
    size = std::max(size, 0);
    if (size > capacity_) Grow(size);
    for (int i = size_; i < size; ++i) data_[i] = T{};
    size_ = size;
  }
  void Add(const T& value) {
    // value may refer to an element of this array, which Grow would delete.
    const T kept = value;
    if (size_ == capacity_) Grow(size_ + 1);
    data_[size_++] = kept;
  }

  void Clear() { size_ = 0; }
  int Size() const { return size_; }
  T* Data() { return data_; }
  const T* Data() const { return data_; }
  T& operator[](int i) { return data_[i]; }
  const T& operator[](int i) const { return data_[i]; }
  T* begin() { return data_; }
  T* end() { return data_ + size_; }
  const T* begin() const { return data_; }
  const T* end() const { return data_ + size_; }

 private:
  void Grow(int size) {
    // Doubling keeps repeated Add cheap: a ninth element after 8 makes room for 16. Earlier
    // pointers into the array become invalid.
    const int room = std::max(size, 2 * capacity_);
    T* larger = new T[room];
    std::copy_n(data_, size_, larger);
    if (data_ != inside_) delete[] data_;
    data_ = larger;
    capacity_ = room;
  }

  int size_ = 0;
  int capacity_ = N;
  T inside_[N];
  T* data_ = inside_;
};
