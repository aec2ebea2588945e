#pragma once

#include "VekCrvParam.h"
#include "pelmora/framework/VekChainedItem.h"

// A solution between two curves: its parameter on each. Chains are sorted by the parameter on the first curve.
class PELMORA_EXPORT VekCornerResult : public VekChainedItem {
 public:
  VekCornerResult(const VekCrvParam& first, const VekCrvParam& second) : params_{first, second} {}

  // Inserts a solution into a chain, after those with the same first parameter, and returns the new head.
  static VekCornerResult* InsertSorted(VekCornerResult* head, const VekCrvParam& first, const VekCrvParam& second);

  VekCornerResult* GetNext() const { return static_cast<VekCornerResult*>(VekChainedItem::GetNext()); }
  void GetParam(VekCrvParam& param, int index) const { param = params_[index == 1 ? 0 : 1]; }
  // Whether the arc was shorter than the resolution and was replaced by a full circle.
  bool IsCircleTooShort() const { return isTooShort_; }
  void SetCircleTooShort(bool isTooShort) { isTooShort_ = isTooShort; }
  bool IsHalfCircle() const { return isHalfCircle_; }
  void SetHalfCircle() { isHalfCircle_ = true; }

 private:
  VekCrvParam params_[2];
  bool isTooShort_ = false, isHalfCircle_ = false;
};
