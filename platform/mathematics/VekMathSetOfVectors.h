#pragma once

#include <vector>

#include "VekMathVector.h"

// Vectors in space by index, from 0.
class PELMORA_EXPORT VekMathSetOfVectors : public VekPooled {
 public:
  explicit VekMathSetOfVectors(int n = 0) : vectors_(n) {}
  int SetSize(int n) {  // 0 done; the first vectors stay, new ones are null
    if (n < 0) return 1;
    vectors_.resize(n);
    return 0;
  }
  int GetSize() const { return static_cast<int>(vectors_.size()); }
  VekMathVector& operator[](int i) { return vectors_[i]; }
  const VekMathVector& operator[](int i) const { return vectors_[i]; }

 private:
  std::vector<VekMathVector> vectors_;
};
