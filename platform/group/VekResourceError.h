#pragma once

#include "VekError.h"

// Errors about memory, files or other means that ran out.
class PELMORA_EXPORT VekResourceError : public VekErrorClass<VekResourceError, VekError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekResourceError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
