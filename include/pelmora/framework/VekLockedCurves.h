#pragma once

#include "VekLockCurve.h"

class VekOzmOperator;

// Holds the locks of one or two curves until the end of a scope, also when an error leaves it.
class VekLockedCurves {
 public:
  VekLockedCurves(const VekCurve* curve, const VekOzmOperator* owner) : VekLockedCurves(curve, nullptr, owner) {}
  VekLockedCurves(const VekCurve* curve1, const VekCurve* curve2, const VekOzmOperator* owner)
      : curves_{curve1, curve2}, owner_(owner) {
    for (const VekCurve* curve : curves_) VekLockCurve(curve, owner_);
  }
  ~VekLockedCurves() {
    for (const VekCurve* curve : curves_) VekUnlockCurve(curve, owner_);
  }
  VekLockedCurves(const VekLockedCurves&) = delete;
  VekLockedCurves& operator=(const VekLockedCurves&) = delete;

 private:
  const VekCurve* const curves_[2];
  const VekOzmOperator* const owner_;
};
