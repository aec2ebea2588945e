#pragma once

#include "VekMathAttribute.h"

// A named switch; the value 0 turns it off.
class PELMORA_EXPORT VekMathAttrString : public VekMathAttribute {
 public:
  explicit VekMathAttrString(const char* name, int value = 1) : VekMathAttribute(name), value_(value) {}
  int GetValue() const { return value_; }

 private:
  int value_;
};
