#pragma once

#include "VekMathAttribute.h"

// A number in the units of the model: solvers use it as it stands. It may be changed between two solves.
class PELMORA_EXPORT VekMathAttrDoubleValue : public VekMathAttribute {
 public:
  VekMathAttrDoubleValue(const char* name, double value, int /*count*/ = 1) : VekMathAttribute(name), value_(value) {}
  void SetValue(double value) { value_ = value; }
  double GetValue() const { return value_; }
  void SetOKReviewed() { reviewed_ = true; }  // a mark for readers; changes no result
  bool IsOKReviewed() const { return reviewed_; }

 private:
  double value_;
  bool reviewed_ = false;
};
