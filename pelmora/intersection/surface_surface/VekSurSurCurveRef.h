#pragma once

#include <utility>

#include "pelmora/intersection/VekSurSurResultCurve.h"

// One hold on a result curve; the last one deletes it.
class VekSurSurCurveRef {
 public:
  explicit VekSurSurCurveRef(VekSurSurResultCurve* made = nullptr) : curve_(made) {}  // takes over its first count
  static VekSurSurCurveRef Share(VekSurSurResultCurve* held) {
    held->IncrementUseCount();
    return VekSurSurCurveRef(held);
  }
  VekSurSurCurveRef(VekSurSurCurveRef&& other) noexcept : curve_(std::exchange(other.curve_, nullptr)) {}
  VekSurSurCurveRef& operator=(VekSurSurCurveRef&& other) noexcept {
    std::swap(curve_, other.curve_);
    return *this;
  }
  ~VekSurSurCurveRef() {
    if (!curve_) return;
    if (curve_->IsUsedOnce())
      delete curve_;
    else
      curve_->DecrementUseCount();
  }
  VekSurSurResultCurve* Get() const { return curve_; }
  VekSurSurResultCurve* operator->() const { return curve_; }
  VekSurSurResultCurve* Release() { return std::exchange(curve_, nullptr); }  // the caller holds it now

 private:
  VekSurSurResultCurve* curve_;
};
