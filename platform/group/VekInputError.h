#pragma once

#include "VekError.h"

// Errors about wrong data given by the caller.
class PELMORA_EXPORT VekInputError : public VekErrorClass<VekInputError, VekError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekInputError"; }
};
