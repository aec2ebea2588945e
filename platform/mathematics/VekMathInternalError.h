#pragma once

#include "VekOzmInternalError.h"

// A mathematical service met a state that it did not expect.
class PELMORA_EXPORT VekMathInternalError : public VekErrorClass<VekMathInternalError, VekOzmInternalError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekMathInternalError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
