#pragma once

#include "VekGeometry.h"

// What the memory of a removed object contains: its former class, its tag and the fact that it is removed. Counting
// references on it has no effect, so a late release or unlock is harmless.
class VekRemovedGeometry final : public VekGeometry {
 public:
  VekRemovedGeometry(unsigned type, const char* name, uint32_t tag) : VekGeometry(nullptr), name_(name), type_(type) {
    tag_ = tag;
    // Far from any end of a count.
    holds_.store((uint64_t{1} << 63) | (uint64_t{1} << 30), std::memory_order_relaxed);
  }
  int IsATypeOf(unsigned typeId) const override { return typeId == type_ || VekGeometry::IsATypeOf(typeId); }
  unsigned GetType() const override { return type_; }
  const char* IsA() const override { return name_; }
  unsigned GetState() const override { return kRemoved; }
  int GetUseCount() const override { return 0; }
  VekGeometry* GetFace() const override { return nullptr; }
  void Write(VekGeometryWriter&) const override {}

 private:
  const char* name_;
  unsigned type_;
};
