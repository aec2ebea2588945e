#pragma once

#include "VekMathAttribute.h"

// Borrows the object that it points to. The name implies its type.
class PELMORA_EXPORT VekMathAttrPointerValue : public VekMathAttribute {
 public:
  VekMathAttrPointerValue(const char* name, void* pointer, int /*count*/ = 1)
      : VekMathAttribute(name), pointer_(pointer) {}
  void* GetValue() const { return pointer_; }

 private:
  void* pointer_;
};
