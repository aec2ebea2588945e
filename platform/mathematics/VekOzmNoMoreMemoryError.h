#pragma once

#include "VekResourceError.h"

// A failed allocation. Operators never catch and hide this error.
class PELMORA_EXPORT VekOzmNoMoreMemoryError : public VekErrorClass<VekOzmNoMoreMemoryError, VekResourceError> {
 public:
  explicit VekOzmNoMoreMemoryError(size_t bytes);
  static const char* ClassName() { return "VekOzmNoMoreMemoryError"; }
};
