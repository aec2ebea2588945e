#pragma once

#include <vector>

#include "VekCrvParam.h"

// Parameters of one curve, counted from 0.
class PELMORA_EXPORT VekSetOfCrvParams : public VekPooled {
 public:
  explicit VekSetOfCrvParams(int size = 0);
  void Set(int i, const VekCrvParam& param);  // grows to hold rank i
  void Add(const VekCrvParam& param);
  const VekCrvParam& Get(int i) const;  // a rank that does not exist raises the input error
  int GetNumberOfParams() const;

 private:
  std::vector<VekCrvParam> params_;
};
