/*
 * Hands a solver a named row of numbers, read through a pointer and a size.
 */
#pragma once

#include "VekMathAttribute.h"
#include "VekMathSmallArray.h"

// Copies its values.
class PELMORA_EXPORT VekMathAttrDoubleArray : public VekMathAttribute {
 public:
  // The last parameter is ignored; n alone sets the size.
  VekMathAttrDoubleArray(const char* name, int n, const double* values, int /*count*/ = 1)
      : VekMathAttribute(name), values_(values, n) {}
  int GetSize() const { return values_.Size(); }
  const double* GetValues() const { return values_.Data(); }

 private:
  VekMathSmallArray<double, 16> values_;
};
