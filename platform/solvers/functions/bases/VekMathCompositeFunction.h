#pragma once

#include <memory>

#include "VekMathParts.h"

// What functions made of others have in common. `Self` is the function, `Base` the kind of evaluation it has,
// `Function` the kind of function that copies are, `Part` that of its parts.
template <class Self, class Base, class Function, class Part = Function>
class VekMathCompositeFunction : public Base {
 public:
  int IsATypeOf(int kind) const override { return kind == VekMathKindComposite; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override {
    return parts_.Components(n, components);
  }
  Function* Duplicate() const override { return new Self(static_cast<const Self&>(*this)); }
  Function* DeepDuplicateWithTol(const VekTolerance* tolerance) const override {
    auto copy = std::make_unique<Self>(static_cast<const Self&>(*this));
    copy->parts_.OwnCopies(tolerance);
    return copy.release();
  }
  const VekTolerance& GetTolerance() const override {
    return parts_.Size() ? parts_[0].GetTolerance() : Base::GetTolerance();
  }

 protected:
  explicit VekMathCompositeFunction(int n, const Part* const* parts) : parts_(n, parts) {}
  explicit VekMathCompositeFunction(std::initializer_list<const Part*> parts, bool owned = false)
      : parts_(parts, owned) {}

  VekMathParts<Part> parts_;
};
