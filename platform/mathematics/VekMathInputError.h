#pragma once

#include "VekOzmInputError.h"

// Wrong data given to a mathematical service.
class PELMORA_EXPORT VekMathInputError : public VekErrorClass<VekMathInputError, VekOzmInputError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekMathInputError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
