#pragma once

#include <vector>

#include "VekGeoFactory.h"

// Geometry that is made on the way. At the end of the scope it goes again, the newest first, unless it is wanted. With
// it goes the implicit geometry that only it is built on: lock inputs that may be such.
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
