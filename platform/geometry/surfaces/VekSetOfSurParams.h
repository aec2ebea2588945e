/*
 * A growing array of surface parameters: setting past the end or appending lengthens it, while Get
 * expects an index below the current count.
 */
#pragma once

#include <vector>

#include "VekSurParam.h"

// Surface parameters counted from 0; grows when a parameter is set beyond the end.
class PELMORA_EXPORT VekSetOfSurParams : public VekPooled {
 public:
  explicit VekSetOfSurParams(int size = 0) : params_(static_cast<size_t>(size > 0 ? size : 0)) {}
  // Set(4, p) on two parameters leaves five, with 2 and 3 default-constructed; a negative index
  // changes nothing.
  void Set(int i, const VekSurParam& param) {
    if (i < 0) return;
    if (i >= GetNumberOfParams()) params_.resize(static_cast<size_t>(i) + 1);
    params_[static_cast<size_t>(i)] = param;
  }
  void Add(const VekSurParam& param) { params_.push_back(param); }
  const VekSurParam& Get(int i) const { return params_[static_cast<size_t>(i)]; }
  int GetNumberOfParams() const { return static_cast<int>(params_.size()); }

 private:
  std::vector<VekSurParam> params_;
};
