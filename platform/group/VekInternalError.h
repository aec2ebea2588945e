#pragma once

#include "VekError.h"

// Errors about a state that the code did not expect.
class PELMORA_EXPORT VekInternalError : public VekErrorClass<VekInternalError, VekError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekInternalError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
