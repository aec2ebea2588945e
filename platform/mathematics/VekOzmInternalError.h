#pragma once

#include "VekInternalError.h"

// Base of the library's errors about a state that the code did not expect.
class PELMORA_EXPORT VekOzmInternalError : public VekErrorClass<VekOzmInternalError, VekInternalError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekOzmInternalError"; }
};
