#pragma once

#include "VekMathAttribute.h"

// Borrows what it points to; the name tells its type.
class PELMORA_EXPORT VekMathAttrPointerValue : public VekMathAttribute {
 public:
  VekMathAttrPointerValue(const char* name, void* pointer, int /*count*/ = 1)
      : VekMathAttribute(name), pointer_(pointer) {}
  void* GetValue() const { return pointer_; }

 private:
  void* pointer_;
};
