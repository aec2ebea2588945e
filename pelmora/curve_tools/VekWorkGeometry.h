#pragma once

#include <vector>

#include "VekGeoFactory.h"

// Temporary geometry. At the end of the scope it is removed, the newest first, unless it is kept. Implicit geometry
// that only it is built on is removed with it, so lock inputs that may be implicit.
class VekWorkGeometry {
 public:
  explicit VekWorkGeometry(VekGeoFactory* factory) : factory_(factory) {}
  VekWorkGeometry(const VekWorkGeometry&) = delete;
  VekWorkGeometry& operator=(const VekWorkGeometry&) = delete;
  ~VekWorkGeometry() {
    for (size_t i = made_.size(); i-- > 0;) factory_->Remove(made_[i], 1);
  }
  template <class T>
  T* Keep(T* object) {
    if (object) made_.push_back(object);
    return object;
  }
  void Release() { made_.clear(); }  // all of it stays

 private:
  VekGeoFactory* const factory_;
  std::vector<VekGeometry*> made_;
};
