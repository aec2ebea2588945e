#pragma once

#include <vector>

#include "VekMathAttribute.h"

// Splits the unknowns of a marched system into consecutive groups, one per support. Every length (chord error, step,
// distance) is measured in each group alone and the largest counts.
class PELMORA_EXPORT VekMathAttrDecomposition : public VekMathAttribute {
 public:
  VekMathAttrDecomposition(int nbGroups, const int* sizes);  // copies the sizes; they sum up to the number of unknowns
  int GetNumberOfGroups() const { return static_cast<int>(sizes_.size()); }
  int GetSize(int group) const { return sizes_[static_cast<size_t>(group)]; }

 private:
  std::vector<int> sizes_;
};
