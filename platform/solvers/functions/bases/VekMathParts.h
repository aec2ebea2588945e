#pragma once

#include <initializer_list>

#include "VekMathFunctionGeneral.h"
#include "VekMathSmallArray.h"
#include "VekOzmnull.h"

// The function 0. It replaces a null pointer that is given as a part, which is reported.
PELMORA_EXPORT void VekMathGetNeutralPart(const VekMathFunctionX*& part);
PELMORA_EXPORT void VekMathGetNeutralPart(const VekMathFunctionXY*& part);

// The functions that a composite is made of: borrowed, or owned when the caller wants that. A copy borrows them.
template <class F>
class VekMathParts {
 public:
  VekMathParts(int n, const F* const* parts, bool owned = false) : parts_(parts, n), owned_(owned) {
    VekMathGetNeutralPart(neutral_);
    for (const F*& part : parts_)
      if (!part) {
        VekOzmnull();
        part = neutral_;
      }
  }
  VekMathParts(std::initializer_list<const F*> parts, bool owned = false)
      : VekMathParts(static_cast<int>(parts.size()), parts.begin(), owned) {}
  VekMathParts(const VekMathParts& other) : parts_(other.parts_), neutral_(other.neutral_) {}
  VekMathParts& operator=(const VekMathParts&) = delete;
  ~VekMathParts() {
    if (owned_) DeleteAll();
  }

  int Size() const { return parts_.Size(); }
  const F& operator[](int i) const { return *parts_[i]; }
  const F* const* Data() const { return parts_.Data(); }
  // Replaces every part by a deep copy and owns the copies: what a deep duplicate does to itself.
  void OwnCopies(const VekTolerance* tolerance) {
    VekMathParts copies(*this);
    for (const F*& part : copies.parts_) part = neutral_;
    copies.owned_ = true;  // an error on the way unwinds the copies made so far
    for (int i = 0; i < Size(); ++i) copies.parts_[i] = parts_[i]->DeepDuplicateWithTol(tolerance);
    if (owned_) DeleteAll();
    parts_ = copies.parts_;
    owned_ = true;
    copies.owned_ = false;
  }

  // The orders that all parts compute by themselves.
  int NativeOptions() const {
    int native = 0xFF;
    for (const F* part : parts_) native &= VekMathNativeOptions(*part);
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
      bool seen = parts_[i] == neutral_;  // one function may stand in several places
      for (int k = 0; k < i; ++k) seen = seen || parts_[k] == parts_[i];
      if (!seen) delete parts_[i];
    }
  }
  VekMathSmallArray<const F*, 4> parts_;
  const F* neutral_ = nullptr;
  bool owned_ = false;
};
