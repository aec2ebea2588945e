#pragma once

#include "VekMathFunctionGeneral.h"
#include "VekMathSmallArray.h"
#include "VekOzmnull.h"

// The functions that a composite is made of: borrowed, or owned when it was told so. A copy borrows.
template <class F>
class VekMathParts {
 public:
  VekMathParts(int n, const F* const* parts, bool owned = false) : parts_(parts, n), owned_(owned) {
    for (const F* part : parts_)
      if (!part) VekOzmnull();
  }
  VekMathParts(const VekMathParts& other) : parts_(other.parts_) {}
  VekMathParts& operator=(const VekMathParts&) = delete;
  ~VekMathParts() {
    if (owned_) DeleteAll();
  }

  int Size() const { return parts_.Size(); }
  const F& operator[](int i) const { return *parts_[i]; }
  const F* const* Data() const { return parts_.Data(); }
  bool IsComplete() const {
    for (const F* part : parts_)
      if (!part) return false;
    return true;
  }

  // Replaces every part by a deep copy and owns the copies: what a deep duplicate does to itself.
  void OwnCopies() {
    VekMathParts copies(*this);
    copies.owned_ = true;
    for (int i = 0; i < Size(); ++i) copies.parts_[i] = nullptr;
    for (int i = 0; i < Size(); ++i) copies.parts_[i] = parts_[i] ? parts_[i]->DeepDuplicate() : nullptr;
    if (owned_) DeleteAll();
    parts_ = copies.parts_;
    owned_ = true;
    copies.owned_ = false;
  }

  // The orders that all parts compute by themselves.
  int NativeOptions() const {
    int native = 0xFF;
    for (const F* part : parts_) native &= part ? VekMathNativeOptions(*part) : 0xFF;
    return native;
  }
  int Components(int n, const VekMathFunctionGeneral** components) const {
    if (components && n >= Size())
      for (int i = 0; i < Size(); ++i) components[i] = parts_[i];
    return Size();
  }

 private:
  void DeleteAll() {
    for (int i = 0; i < Size(); ++i) {
      bool seen = false;  // one function may stand in several places
      for (int k = 0; k < i; ++k) seen = seen || parts_[k] == parts_[i];
      if (!seen) delete parts_[i];
    }
  }
  VekMathSmallArray<const F*, 4> parts_;
  bool owned_ = false;
};
