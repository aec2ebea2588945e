#pragma once

#include "PelmoraExport.h"

class VekGeometry;

class PELMORA_EXPORT VekGeometryUseBase {
 protected:
  static void Add(const VekGeometry* target) noexcept;
  static void Release(const VekGeometry* target) noexcept;
};

// A pointer to an object that the holder is built on. The target cannot vanish while it is held: its removal waits.
// The complete type of the target is needed only where a pointer is put in.
template <class T>
class VekGeometryUse : VekGeometryUseBase {
 public:
  VekGeometryUse() = default;
  VekGeometryUse(T* target) : target_(target), base_(target) { Add(base_); }
  VekGeometryUse(const VekGeometryUse& other) noexcept : target_(other.target_), base_(other.base_) { Add(base_); }
  VekGeometryUse(VekGeometryUse&& other) noexcept : target_(other.target_), base_(other.base_) {
    other.target_ = nullptr;
    other.base_ = nullptr;
  }
  VekGeometryUse& operator=(VekGeometryUse other) noexcept {  // the new target is held before the old one is let go
    T* target = target_;
    const VekGeometry* base = base_;
    target_ = other.target_, base_ = other.base_;
    other.target_ = target, other.base_ = base;
    return *this;
  }
  ~VekGeometryUse() { Release(base_); }

  T* Get() const { return target_; }
  operator T*() const { return target_; }
  T* operator->() const { return target_; }

 private:
  T* target_ = nullptr;
  const VekGeometry* base_ = nullptr;
};
