#pragma once

#include "PelmoraExport.h"

class VekGeometry;

// A pointer to an object that the holder is built on. `Hold` defines what holding does. The complete type of the target
// is needed only where a pointer is put in.
template <class T, class Hold>
class VekHeldGeometry : Hold {
 public:
  VekHeldGeometry() = default;
  VekHeldGeometry(T* target) : target_(target), base_(target) { Hold::Add(base_); }
  VekHeldGeometry(const VekHeldGeometry& other) noexcept : target_(other.target_), base_(other.base_) {
    Hold::Add(base_);
  }
  VekHeldGeometry(VekHeldGeometry&& other) noexcept : target_(other.target_), base_(other.base_) {
    other.target_ = nullptr;
    other.base_ = nullptr;
  }
  VekHeldGeometry& operator=(VekHeldGeometry other) noexcept {  // the new target is held before the old one is let go
    T* target = target_;
    const VekGeometry* base = base_;
    target_ = other.target_, base_ = other.base_;
    other.target_ = target, other.base_ = base;
    return *this;
  }
  ~VekHeldGeometry() { Hold::Release(base_); }

  static VekHeldGeometry Name(T* target) {  // without holding it
    VekHeldGeometry named;
    named.target_ = target;
    return named;
  }

  T* Get() const { return target_; }
  operator T*() const { return target_; }
  T* operator->() const { return target_; }

 private:
  T* target_ = nullptr;
  const VekGeometry* base_ = nullptr;
};

class PELMORA_EXPORT VekGeometryUseBase {
 protected:
  static void Add(const VekGeometry* target) noexcept;
  static void Release(const VekGeometry* target) noexcept;
};
// The target cannot vanish while it is held: its removal waits.
template <class T>
using VekGeometryUse = VekHeldGeometry<T, VekGeometryUseBase>;
