#pragma once

#include "VekInputError.h"

// Base of the library's errors about wrong data given by the caller.
class PELMORA_EXPORT VekOzmInputError : public VekErrorClass<VekOzmInputError, VekInputError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekOzmInputError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
