/*
 * Carries a named whole number to a solver; VekMathAttrList::GetInteger finds it by name and reads
 * its current value.
 */
#pragma once

#include "VekMathAttribute.h"

class PELMORA_EXPORT VekMathAttrIntegerValue : public VekMathAttribute {
 public:
  VekMathAttrIntegerValue(const char* name, int value, int /*count*/ = 1) : VekMathAttribute(name), value_(value) {}
  void SetValue(int value) { value_ = value; }
  int GetValue() const { return value_; }

 private:
  int value_;
};
